/*
 * Plays the complete game through its screens, finding buttons by their text and pressing them by
 * mouse or finger. WholeGame starts the game and offers the steps that the tests share: waiting
 * for a text, pressing it, fetching the current screen and fighting a whole battle. Along the way
 * it collects node counts and handles to battles, ranges and vehicles, which the tests compare at
 * the end to see that nothing is left behind. EmptyHull adds the building of a vehicle from
 * nothing, with undo, saving and new starts of the game.
 */
#include "battle/encounter.hpp"
#include "main/real_screens.hpp"
#include "online/room/players.hpp"
#include "range/test_range.hpp"
#include "ui/kit/fresh_stage.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {
namespace {

// The game as it is delivered, played by somebody who only sees, clicks and presses keys.
class WholeGame : public FreshStage {
 protected:
  WholeGame() {
    Players(stage.tree()).add(MatchService::NAME);
    start_game();
  }
  void start_game() {
    // A second call stands for a new start: the old game goes, the stage stays. What the new one
    // still knows must have been stored outside Root.
    if (root) root->free();
    root = &stage.add<Root>("Root");
    pass(5);  // the intro
  }

  bool wait_for(std::string_view what) {
    // Looks before it waits, so a text already on screen costs no time; after 600 passes of 0.1 s,
    // one minute, it gives up.
    for (int i = 0; i < 600 && !stage.find(what); ++i) pass(0.1);
    return stage.find(what);
  }
  void press(std::string_view what, bool by_finger) { by_finger ? stage.tap(what) : stage.click(what); }
  void press_first(std::string_view what, bool by_finger) {  // of many with that text
    for (const Control* button : stage.tree().top().below<Control>()) {
      // Hidden controls can carry the same text, and pressing at their place would hit something
      // else.
      if (button->text() != what || !button->visible_in_tree()) continue;
      const Vec2 at = button->screen_rect().center();
      return by_finger ? stage.tap(at) : stage.click(at);
    }
    // Reached only if nothing visible has that text. The failure is recorded, but the caller goes
    // on.
    ADD_FAILURE() << what;
  }
  // The screen that is shown, as a T. Throws if it is another one, which ends the test as failed.
  // The reference must not be used after that screen has been left.
  template <class T>
  T& now() {
    auto* screen = dynamic_cast<T*>(root->screen());
    if (!screen) throw std::runtime_error("another screen is shown");
    return *screen;
  }

  // From the main menu and back to it.
  enum class With { ONE_OF_THE_GAME, HIS_OWN };
  void fight(bool by_finger, With chosen = With::ONE_OF_THE_GAME) {
    ASSERT_TRUE(wait_for("进入战斗"));
    press("进入战斗", by_finger);
    ASSERT_TRUE(wait_for("遭遇战"));
    pass(2);  // covers go
    // Counted at the same point of each round, after the covers have gone; otherwise the numbers
    // could not be compared.
    nodes.push_back(stage.tree().top().below<Node>().size());
    if (chosen == With::HIS_OWN) {
      press_first("更换载具", by_finger);
      pass(0.4);
      press_first("选择", by_finger);  // the archive comes first
      pass(0.4);
    }
    press("遭遇战", by_finger);
    ASSERT_TRUE(wait_for("选择首发载具"));
    press("确认出击", by_finger);
    auto& battle = now<Encounter>();
    // Up to 20 s for the countdown.
    for (int i = 0; i < 200 && battle.phase() != Encounter::Phase::LIVE; ++i) pass(0.1);
    ASSERT_EQ(battle.phase(), Encounter::Phase::LIVE);
    const Vec3 start = battle.player().vehicle->world_position();
    stage.key_down(KeyCode::W);
    pass(4);
    stage.key_up(KeyCode::W);
    EXPECT_GT(distance(battle.player().vehicle->world_position(), start), 5);
    stage.key(KeyCode::SPACE);
    pass(0.5);
    // One press of the key must give exactly one shot.
    EXPECT_EQ(battle.player().shots, 1);
    // Leaves the battle one more second, so that the result screen comes up without playing the
    // full time.
    battle.rules.kind.time_limit = battle.rules.elapsed + 1;
    ASSERT_TRUE(wait_for("返回主菜单"));
    // The handles have to be taken while the battle is still there, as its fleet can't be asked
    // afterwards. A handle turns false once its node is gone.
    gone.push_back(battle);
    for (const auto& vehicle : battle.fleet.vehicles()) gone.push_back(vehicle);
    press("返回主菜单", by_finger);
  }

  // The crew stops, puts out the fire and repairs what it has left.
  void burn_and_mend(Vehicle& vehicle) {
    CombatResult result{.type = CombatResult::Type::FIRE};
    vehicle.damage.ignite(vehicle.report.engine_index, "发动机", result);
    stage.key_down(KeyCode::X);
    pass(5);
    stage.key_up(KeyCode::X);
    // The fire is set by the module's index, but the condition is kept by its key.
    const PartKey engine = vehicle.damage.damage.module_zone(vehicle.report.engine_index)->key;
    const double left = vehicle.condition.health(engine);
    EXPECT_LT(left, 1);
    stage.key(KeyCode::K);
    for (int i = 0; i < 200 && !vehicle.damage.fires.empty(); ++i) pass(0.1);
    EXPECT_TRUE(vehicle.damage.fires.empty());
    for (int i = 0; i < 100 && vehicle.condition.health(engine) < DamageControl::REPAIR_LIMIT; ++i) {
      // Pressed only while no work is under way, so that a running repair is not disturbed.
      if (vehicle.work.mode == BattleWork::NONE) stage.key(KeyCode::F);
      pass(1);
    }
    // Never asks for more than the limit of repairs. If that were 0.6, an engine left at 0.9 would
    // need 0.6, and one left at 0.3 would need at least 0.3.
    EXPECT_GE(vehicle.condition.health(engine), std::min(left, DamageControl::REPAIR_LIMIT));
  }

  // Members are made before the constructor's body runs, so this is in place when start_game()
  // adds Root.
  const RealScreens screens;
  Root* root = nullptr;
  std::vector<std::size_t> nodes;  // on the stage before each battle
  std::vector<Handle<Node>> gone;  // what should be, after it
};

TEST_F(WholeGame, BattlesCanBePlayedOneAfterTheOtherAndLeaveNothingBehind) {
  for (const bool by_finger : {false, true, false}) fight(by_finger);
  ASSERT_TRUE(wait_for("进入战斗"));
  // All three counts must equal the first; a round that ended before its count makes the vector
  // too short and fails too.
  EXPECT_EQ(nodes, std::vector(3, nodes[0]));
  // At least the battle and four vehicles from each of the three rounds. Without this, the loop
  // below could pass by having nothing to look at.
  EXPECT_GE(gone.size(), 3u * 5);
  for (const auto& node : gone) EXPECT_FALSE(node) << node->name();
}

TEST_F(WholeGame, AVehicleIsBuiltDrivenAndBroughtBackToTheWorkshop) {
  ASSERT_TRUE(wait_for("制造车间"));
  stage.click("制造车间");
  ASSERT_TRUE(wait_for("选择预设"));
  stage.click("选择预设");
  ASSERT_TRUE(wait_for("载入样车"));
  press_first("载入样车", false);
  pass(1);
  for (int visit = 0; visit < 3; ++visit) {
    stage.click("生成车辆");
    pass(1);
    stage.click("进入试车");
    ASSERT_TRUE(wait_for("返回车间"));
    pass(1);
    auto& range = now<TestRange>();
    const Vec3 start = range.driven()->world_position();
    stage.key_down(KeyCode::W);
    pass(4);
    stage.key_up(KeyCode::W);
    EXPECT_GT(distance(range.driven()->world_position(), start), 5);
    // The number is copied before the shot, to be compared with what is left after it.
    const int rounds = range.driven()->gunnery.ammo;
    stage.key(KeyCode::SPACE);
    pass(0.5);
    EXPECT_EQ(range.driven()->gunnery.ammo, rounds - 1);
    if (visit == 0) burn_and_mend(*range.driven());
    gone.push_back(range);
    for (const auto& vehicle : range.fleet.vehicles()) gone.push_back(vehicle);
    stage.click("返回车间");
    ASSERT_TRUE(wait_for("生成车辆"));
    pass(2);
    nodes.push_back(stage.tree().top().below<Node>().size());
  }
  EXPECT_EQ(nodes, std::vector(3, nodes[0]));
  EXPECT_GE(gone.size(), 3u * 2);
  for (const auto& node : gone) EXPECT_FALSE(node) << node->name();
}

TEST_F(WholeGame, ARoomLeadsIntoABattleAndBackToTheMenu) {
  ASSERT_TRUE(wait_for("多人对战"));
  stage.click("多人对战");
  pass(1);
  stage.click("创建房间");
  // Chosen by its place in the list, so this depends on the order of the options.
  dynamic_cast<OptionPicker&>(*stage.find("开始条件")).menu().choose(2);  // against the computer's crews
  stage.click("创建并进入");
  ASSERT_TRUE(wait_for("准备"));
  stage.click("准备");
  stage.click("开始战斗");
  ASSERT_TRUE(wait_for("选择首发载具"));
  stage.click("确认出击");
  auto& battle = now<Encounter>();
  for (int i = 0; i < 200 && battle.phase() != Encounter::Phase::LIVE; ++i) pass(0.1);
  EXPECT_EQ(battle.phase(), Encounter::Phase::LIVE);
  EXPECT_EQ(battle.members().size(), 6u);
  root->go_back();
  pass(0.1);
  stage.click("确认离开");
  // Leaving an online battle leads to the room first; the main menu is one step further.
  ASSERT_TRUE(wait_for("房间大厅"));
  stage.click("返回主菜单");
  EXPECT_TRUE(wait_for("制造车间"));
}

class EmptyHull : public WholeGame, public testing::WithParamInterface<bool> {
 protected:
  // Presses the texts in the given order, each only once it is there. The parameter of the test
  // decides between finger and mouse.
  void choose(const std::vector<std::string_view>& steps) {
    for (const std::string_view step : steps) {
      ASSERT_TRUE(wait_for(step)) << step;
      press(step, GetParam());
      pass(0.4);
    }
  }
  // To keep a state for later, callers take a copy(), since the workshop goes on changing its
  // design.
  Dict design() { return now<Workshop>().design; }
  void step_to(const Dict& wanted, KeyCode back_or_forth) {
    // Stops at the first match, so the test needn't know how many steps the building took; 100 is
    // the most it tries.
    for (int i = 0; i < 100 && design() != wanted; ++i) stage.key(back_or_forth, true);
    EXPECT_EQ(design(), wanted);
  }
  void press_roof_beside_driver() {
    Workshop& workshop = now<Workshop>();
    Vec3 seat{0.0};
    for (const Dict& part : records(workshop.design.array("modules")))
      if (module_kind(part) == ModuleKind::DRIVER) seat = part.vec3("p");
    // Looks straight down from a height of 5 over a length of 9, at the driver's place mirrored to
    // the other side of the hull (x 1 becomes -1), to find the point of the roof there.
    const auto roof =
        ReactiveMounts::cast(*ReactiveMounts::frames(workshop.context()), {-seat.x, 5, seat.z}, -UP, 9);
    ASSERT_TRUE(roof);
    const WorkshopSpace& space = workshop.space();
    // The hit is in the hull's own coordinates; it has to go through the world to the screen
    // before it can be pressed.
    const Vec2 at = space.camera.to_screen(space.model()->body().world() * roof->point);
    GetParam() ? stage.tap(at) : stage.click(at);
    pass(0.4);
  }
};
INSTANTIATE_TEST_SUITE_P(MouseAndFinger, EmptyHull, testing::Bool());

TEST_P(EmptyHull, BecomesAVehicleThatDrivesFightsAndStaysAsItWasLeft) {
  choose({"制造车间", "从零开始"});
  const Dict empty = design().copy();
  choose({"动力与行走", "轮组与悬挂", "生成行走系统"});
  choose({"动力与行走", "动力舱", "预览整体动力包", "确认应用"});
  choose({"杂项", "排气系统", "自动安装"});
  choose({"车体结构", "炮塔座圈", "加装炮塔", "确认安装"});
  choose({"战斗系统", "火炮", "加装线膛炮", "确认安装"});
  choose({"战斗系统", "弹药", "添加", "确认安装"});
  choose({"车组成员", "成员岗位", "添加", "确认安装", "添加", "确认安装"});  // a driver and a gunner
  choose({"车体结构", "观察", "为驾驶员自动安装", "车体结构", "舱门", "安装"});
  press_roof_beside_driver();
  // Only the run by finger paints the vehicle, so the other one covers a vehicle without a livery.
  const bool painted = GetParam();
  if (painted) choose({"杂项", "车辆涂装", LiveryCatalog::presets()[0].name, "应用"});

  const Dict built = design().copy();
  // All the way back to the empty hull and forward again: every step of the building must be
  // undone and redone without loss.
  step_to(empty, KeyCode::Z);
  step_to(built, KeyCode::Y);

  choose({"生成车辆", "进入试车"});
  ASSERT_TRUE(wait_for("返回车间"));
  pass(1);
  const Vehicle& vehicle = *now<TestRange>().driven();
  const Vec3 start = vehicle.world_position();
  stage.key_down(KeyCode::W);
  pass(4);
  stage.key_up(KeyCode::W);
  EXPECT_GT(distance(vehicle.world_position(), start), 5) << vehicle.operation_fault();
  choose({"返回车间", "进入试车"});  // it is still generated
  ASSERT_TRUE(wait_for("返回车间"));
  choose({"返回车间", "保存"});
  const Dict saved = design().copy();
  choose({"返回"});

  fight(GetParam(), With::HIS_OWN);
  choose({"制造车间"});
  EXPECT_EQ(design(), saved);
  // The steps can still be undone after saving, a battle and a return to the workshop.
  step_to(empty, KeyCode::Z);
  step_to(saved, KeyCode::Y);
  // One step back without saving, so that the new start has to bring back this state and not the
  // saved one.
  choose({"撤销"});
  const Dict left = design().copy();
  EXPECT_NE(left, saved);

  start_game();
  choose({"制造车间"});
  EXPECT_EQ(design(), left) << "after a new start";
  choose({"保存"});
  const Dict kept = design().copy();
  start_game();
  choose({"制造车间", "打开我的车辆", "继续编辑"});
  EXPECT_EQ(design(), kept);
}

}  // namespace
}  // namespace tess
