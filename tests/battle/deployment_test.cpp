/*
 * Drives the deployment screen as a player would, by clicks and keys, and checks what it shows,
 * stores and hands over. Archived vehicles, the line-up and the computer's pool go through real
 * files, so a test writes them before enter() builds the screen. The fixture listens to the
 * screen's two signals and keeps the number of ways back, the plan and the map for the tests to
 * read. A battle comes only after a preparation, which wait_for_battle() sits out.
 */
#include "battle/deployment.hpp"

#include <thread>

#include "ui/kit/fresh_stage.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess {
namespace {

constexpr int FIT = -12;  // a vehicle of the game's own

class DeploymentTest : public FreshStage {
 protected:
  DeploymentTest() {
    // Replaces the maker of the encounter screen by one that makes nothing. The hook is static and
    // outlives the test, so the destructor has to clear it again.
    Screens::encounter = [](const auto&) { return nullptr; };
    open_map(true);
  }
  ~DeploymentTest() override { Screens::encounter = nullptr; }

  // Registers a loader for the scene of "range" that gives an empty resource or, if not readable,
  // null, which the screen must take as a failed read. A second call changes the outcome, as
  // TellsWhyItDoesNotStart does halfway.
  static void open_map(bool readable) {
    Loader::add(BattleMaps::find("range")->scene(),
                [readable](const auto&) { return readable ? std::make_shared<Resource>() : nullptr; });
  }
  static void archive(int slot, const char* name, bool armed = true) {
    Dict design = Samples::read(FIT)->design;
    design.make_dict("warehouse").set("name", name);
    // Without any hatch the design can be stored but is not fit for battle.
    if (!armed) design.array("hatches").clear();
    ASSERT_EQ(Design::save_slot(slot, design), FileError::NONE);
  }
  Deployment& enter(bool again = false) {
    auto made = std::make_unique<Deployment>();
    made->prepare_again = again;
    auto& screen = *made;
    screen.back_requested.connect([this] { ++backs; });
    screen.match_requested.connect([this](const EncounterPlanRef& p, const LoadedMap& m) {
      plan = p;
      map = m;
    });
    stage.tree().top().add(std::move(made));
    stage.frames(2);
    return screen;
  }
  // Longer than any preparation takes. The map is read meanwhile, in real time.
  void wait_for_battle() {
    // The first pass lets the screen start reading. The loader works in real time, which stage
    // time does not hurry, so the loop waits for it before the rest of the preparation is played.
    pass(1);
    while (Loader::state(BattleMaps::find("range")->scene()) == Loader::State::RUNNING)
      std::this_thread::yield();
    pass(15);
  }
  int count(const char* text) {
    // Counts only what can be seen, since hidden controls may carry the same text.
    return int(std::ranges::count_if(stage.tree().top().below<Control>(), [&](auto* control) {
      return control->text() == text && control->visible_in_tree();
    }));
  }

  int backs = 0;
  EncounterPlanRef plan;
  LoadedMap map;
};

TEST_F(DeploymentTest, BeginsWithThreeThatMayFightAndLeadsIntoBattle) {
  auto& screen = enter();
  EXPECT_EQ(count("可出击"), 3);
  stage.click("遭遇战");
  EXPECT_TRUE(stage.find("正在做最后装备……"));
  stage.key(KeyCode::ESCAPE);
  screen.go_back();
  EXPECT_EQ(backs, 0) << "no way back from here";
  pass(5);
  EXPECT_FALSE(plan) << "never at once";
  wait_for_battle();
  ASSERT_TRUE(plan);
  EXPECT_EQ(map.path, BattleMaps::find("range")->scene());
  EXPECT_TRUE(map.scene);
  EXPECT_TRUE(plan->player().player);
}

TEST_F(DeploymentTest, TellsWhyItDoesNotStart) {
  open_map(false);
  // No click follows: prepare_again alone starts the preparation, and the message below shows that
  // it has run and failed.
  enter(true);
  wait_for_battle();
  EXPECT_FALSE(plan);
  EXPECT_TRUE(stage.find("无法读取《试车场》，请返回备战界面重试。"));
  EXPECT_FALSE(stage.find("正在做最后装备……"));
  open_map(true);
  stage.click("遭遇战");
  wait_for_battle();
  EXPECT_TRUE(plan);
}

TEST_F(DeploymentTest, MendsALineUpWhoseVehiclesAreGone) {
  archive(3, "铁壁");
  // Slot 8 was never archived, so it stands for a deleted vehicle. The line-up keeps FIT and 3 and
  // gets 0 in its place; the pool keeps just 3, for FIT is dropped there too.
  ASSERT_EQ(Formation::save_slots({FIT, 3, 8}), FileError::NONE);
  ASSERT_EQ(Formation::save_ai_pool({8, 3, FIT}), FileError::NONE);
  enter();
  EXPECT_TRUE(stage.find("已清空被删除的载具槽位，请为该槽位重新选择车辆。"));
  EXPECT_TRUE(stage.find("铁壁"));
  EXPECT_EQ(count("空槽位"), 1);
  // A new Formation reads what is stored, so the screen must have saved the mended line-up and not
  // merely shown it.
  EXPECT_EQ(Formation().load_slots({}), (Formation::LineUp{FIT, 3, 0}));
  EXPECT_EQ(Formation::load_ai_pool(), std::vector{3});
  stage.click("遭遇战");
  EXPECT_TRUE(stage.find("请选择槽位 03 的载具。"));
}

TEST_F(DeploymentTest, TellsOfAVehicleThatAnotherGameHasDeleted) {
  archive(3, "铁壁");
  enter();
  // The file goes after the screen was built, so the list still offers the vehicle and the choice
  // itself has to notice.
  Files::remove(Design::slot_file(3));
  stage.click("更换载具");
  stage.click("铁壁");
  EXPECT_TRUE(stage.find("这辆车已不在车辆仓库中。"));
  stage.click("遭遇战");
  EXPECT_TRUE(stage.find("槽位 03 · 这辆车已不在车辆仓库中。"));
}

TEST_F(DeploymentTest, TakesAnUnfitVehicleButDoesNotStartWithIt) {
  archive(3, "无门", false);
  enter();
  stage.click("更换载具");
  ASSERT_TRUE(stage.find("更换载具  03")) << "the topmost of the three buttons is the last one";
  auto* choice = stage.find("无门");
  ASSERT_TRUE(choice);
  choice->grab_focus();  // scrolls it into view
  stage.frames(30);
  stage.key(KeyCode::ENTER);
  EXPECT_TRUE(stage.find("需调整"));
  const std::string reason = "该车辆不符合参战条件：至少需要安装一个乘员舱门。";
  EXPECT_TRUE(stage.find(reason));
  // Index 2 is the slot shown as 03. The unfit choice is saved all the same; only the start is
  // refused.
  EXPECT_EQ(Formation().load_slots({})[2], 3);
  stage.click("遭遇战");
  EXPECT_TRUE(stage.find("槽位 03 · " + reason));
}

TEST_F(DeploymentTest, LetsTheComputerUseArchivedVehicles) {
  archive(3, "无门", false);
  archive(4, "铁壁");
  ASSERT_EQ(Formation::save_ai_pool({3}), FileError::NONE);
  enter();
  stage.click("AI 车辆池 +1");
  stage.click("铁壁");
  EXPECT_EQ(Formation::load_ai_pool(), (std::vector{3, 4}));
  // The first click takes 3 out of the pool; the second would put it back, but without a hatch it
  // is refused, which leaves {4}.
  stage.click("无门");
  stage.click("无门");
  EXPECT_EQ(Formation::load_ai_pool(), std::vector{4}) << "out, but not in again";

  // A folder in the file's place cannot be replaced.
  const std::string file = Files::user("encounter_ai_pool.cfg");
  Files::remove(file);
  ASSERT_EQ(Files::make_folder(file + "/x"), FileError::NONE);
  stage.click("铁壁");
  EXPECT_TRUE(stage.find("无法保存 AI 车辆池，请检查存档目录。"));
  // The click would have switched 铁壁 off. As saving failed, it stays on, and the label below still
  // counts one.
  EXPECT_TRUE(dynamic_cast<Button&>(*stage.find("铁壁")).on());
  // The first press closes the list only, the second leaves the screen.
  stage.key(KeyCode::ESCAPE);
  EXPECT_TRUE(stage.find("AI 车辆池 +1"));
  EXPECT_EQ(backs, 0);
  stage.key(KeyCode::ESCAPE);
  EXPECT_EQ(backs, 1);
}

}  // namespace
}  // namespace tess
