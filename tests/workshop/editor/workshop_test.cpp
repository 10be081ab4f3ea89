/*
 * Works the editor the way a player does, through buttons, sliders and typed text, and checks
 * production, findings, history, saving and number entry. enter() puts a workshop with a given
 * design on the stage, and the only form registered edits the hull's length, so that one number
 * serves as the trace of most edits. Edits written straight into the record must be followed by
 * changed(), which makes them known to the history and to production. A blueprint released for
 * driving arrives in driven through a signal.
 */
#include "workshop/editor/workshop.hpp"

#include "engine/core/text.hpp"
#include "sharing/library.hpp"
#include "ui/kit/fresh_stage.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/design/module_kind.hpp"
#include "vehicle/design/record.hpp"
#include "workshop/editor/numeric_text.hpp"
#include "workshop/editor/report_text.hpp"

namespace tess {
namespace {

// A page with one number of the hull.
class LengthForm : public Form {
 public:
  using Form::Form;
  void draw() override {
    static constexpr FieldSpec FIELDS[]{{"length", "车长", 2.8, 8.5, 0.05, " m"}};
    editor.kit.fields(editor.design.dict("hull"), FIELDS);
  }
};

class WorkshopTest : public FreshStage {
 protected:
  // The register of forms is static and outlives the fixture, so the destructor has to empty it or
  // the next test would find the form entered already.
  WorkshopTest() { Forms::join<LengthForm>({"hull"}); }
  ~WorkshopTest() override { Forms::entries.clear(); }

  Workshop& enter(const Dict& design) {
    auto made = std::make_unique<Workshop>();
    made->design = design;
    auto& workshop = stage.tree().top().add(std::move(made));
    // Connected before the first frames run, so no request can be missed.
    workshop.test_requested.connect([this](const Shared<Blueprint>& blueprint) { driven = blueprint; });
    stage.frames(2);
    return workshop;
  }
  static double length(const Workshop& workshop) { return workshop.design.dict("hull").real("length"); }

  Shared<Blueprint> driven;
};

TEST_F(WorkshopTest, AVehicleIsGeneratedDrivenAndOutdatedByTheNextEdit) {
  Workshop& workshop = enter(Samples::read(-12)->design);
  const auto disabled = [&](const char* button) { return workshop.find<Button>(button)->disabled(); };
  EXPECT_TRUE(disabled("TestButton"));
  stage.click("生成车辆");
  EXPECT_TRUE(workshop.production.shown().find("车辆已生成") != std::string::npos)
      << workshop.production.shown();
  stage.click("进入试车");
  ASSERT_TRUE(driven);

  // The temporary Dict is a handle on the hull's own record, so the value lands in the design. The
  // finished blueprint is then out of date and must not be driven any more.
  Dict(workshop.design.dict("hull")).set("length", length(workshop) + 0.1);
  workshop.changed();
  EXPECT_TRUE(disabled("TestButton"));
}

TEST_F(WorkshopTest, ABlankChassisIsRefusedAndItsIssuesLeadSomewhere) {
  Workshop& workshop = enter(Design::blank());
  stage.click("生成车辆");
  EXPECT_TRUE(workshop.production.shown().starts_with("制造未通过")) << workshop.production.shown();
  EXPECT_TRUE(workshop.production.lists_issues());
  EXPECT_FALSE(workshop.production.blueprint());

  const Dict draft = workshop.design.copy();
  // Works on the copy: the proposal shows a turret that the design itself does not have yet.
  Mounts::install_turret(draft);
  workshop.proposal.present_install(draft, "turrets", 0, "炮塔");
  stage.frames(2);
  // The finding is itself a button that opens the page where it can be mended.
  stage.click("左侧需安装悬挂、至少两个负重轮和履带。");
  EXPECT_EQ(workshop.page, "running");
  EXPECT_FALSE(workshop.proposal) << "it belongs to another page";

  bool left = false;
  workshop.home_requested.connect([&] { left = true; });
  EXPECT_TRUE(workshop.production.shows_list());
  // One step back closes one layer. The list is open, so it goes first and home must not be asked
  // for yet.
  workshop.go_back();
  EXPECT_FALSE(workshop.production.shows_list() || left) << "what lies on top closes first";
}

TEST_F(WorkshopTest, WhatMakesAVehicleUselessIsSaidFirst) {
  Workshop& workshop = enter(Samples::read(-12)->design);
  workshop.design.array("optics").clear();
  // A rack this small holds no round, which adds a second grave finding to the missing optics.
  for (Dict module : records(workshop.design, "modules"))
    if (module_kind(module) == ModuleKind::AMMO) module.set("rack_size", Array{0.3, 0.3, 0.3});
  workshop.changed();
  stage.click("生成车辆");
  const std::string said = workshop.production.shown();
  EXPECT_TRUE(said.starts_with("驾驶员缺少可用观察装置，车辆无法正常行驶。\n")) << said;
  // Both findings must come before the note that the vehicle can be test-driven, or the player
  // would read that first.
  EXPECT_LT(said.find("没有炮弹，弹药架装不下它的炮弹。"), said.find("可试车"));
}

TEST_F(WorkshopTest, FindingsThatAreAlikeAreOneRowThatLeadsToEach) {
  Workshop& workshop = enter(Samples::read(-12)->design);
  // One outsized radius on all wheels of both sides gives many findings of the same wording.
  for (int side = 0; side < 2; ++side)
    for (Dict wheel : records(workshop.design.array("wheels").array(side))) wheel.set("radius", 0.6);
  workshop.changed();
  stage.click("生成车辆");
  Button* row = nullptr;
  // The row that stands for several findings is known by the count in its text.
  for (Button* each : workshop.below<Button>())
    if (each->text().find(" 处 · ") != std::string::npos) row = each;
  ASSERT_TRUE(row) << workshop.production.shown();
  row->pressed.emit();
  // Noted before the second press, which moves the same preview on to the next place.
  const int first = workshop.preview.issue.index;
  row->pressed.emit();
  EXPECT_NE(workshop.preview.issue.index, first);
}

TEST_F(WorkshopTest, WhatIsSaidEndsWhereThePictureDoes) {
  Workshop& workshop = enter(Design::blank());
  DetailDrawer& drawer = workshop.navigation.drawer();
  // The message is first laid out with the drawer closed. Opening it afterwards takes width away,
  // and the long text has to give way.
  drawer.set_expanded(false, false);
  stage.frames(2);
  std::string text = "没有找到位置的部件：";
  for (int i = 0; i < 12; ++i) text += "车长指挥塔、";
  workshop.message(text);
  stage.frames(2);
  drawer.set_expanded(true, false);
  stage.frames(2);
  EXPECT_LE(stage.find("Status")->screen_rect().high.x, drawer.screen_rect().low.x);
}

TEST(ReportText, CountsGearsAndTellsShellsFromCartridges) {
  Blueprint made = Compiler::compile(Samples::read(-12)->design);
  ASSERT_TRUE(made.ready());
  // The report is shared and read-only, so a copy is changed and put in its place.
  const auto report = std::make_shared<Report>(*made.report);
  report->drive.forward = 5;
  made.report = report;
  const std::string text = ReportText::generated(made);
  EXPECT_NE(text.find("五挡传动"), std::string::npos) << text;
  int shells = 0;
  // Magazines hold shells only, while ammo counts cartridges too. With 40 shells in an ammo of
  // 1040, the text would have to end with 1000 cartridges.
  for (const auto& [module, rounds] : made.report->magazines) shells += int(rounds.size());
  EXPECT_NE(text.find(Text::format("弹药 %d\n", shells)), std::string::npos) << text;
  EXPECT_TRUE(text.ends_with(Text::format("机枪弹 %d", made.report->ammo - shells))) << text;
}

TEST_F(WorkshopTest, EveryGestureIsOneStepAndUndoGivesBackTheVeryRecord) {
  Workshop& workshop = enter(Design::blank());
  // A second handle on the same record, not a copy; same() below can therefore tell whether undo
  // kept the record or put another in its place.
  const Dict root_record = workshop.design;
  const double before = length(workshop);
  SliderRow& row = *workshop.sections().find<SliderRow>("车长");
  // Grab, twenty changes and release make one gesture: 20 times 0.05 adds 1 m.
  row.slider().grabbed.emit();
  for (int i = 1; i <= 20; ++i) row.slider().changed.emit(before + i * 0.05);
  row.slider().released.emit(true);
  EXPECT_DOUBLE_EQ(length(workshop), before + 1);

  workshop.history.undo();
  EXPECT_DOUBLE_EQ(length(workshop), before);
  // A single undo has used up the history, so the changes in between left no steps of their own.
  EXPECT_FALSE(workshop.history.can_undo());
  workshop.history.redo();
  EXPECT_DOUBLE_EQ(length(workshop), before + 1);
  EXPECT_TRUE(workshop.design.same(root_record));

  // Every call is a step of its own here. There are more than the history keeps, so the oldest
  // drop out and exactly MOST can be undone.
  for (int i = 0; i < 60; ++i) {
    Dict(workshop.design.dict("hull")).set("length", 3 + i * 0.05);
    workshop.changed(false);
  }
  int steps = 0;
  while (workshop.history.can_undo()) workshop.history.undo(), ++steps;
  EXPECT_EQ(steps, DesignSteps::MOST);
}

TEST_F(WorkshopTest, SavingNeverWritesOverAVehicleThatHasTheNumberOfADeletedOne) {
  Workshop& workshop = enter(Design::hull_template(0));
  const double first = length(workshop), second = first + 1;
  stage.click("保存");
  // This edit is not saved; it stays in the history, where redo finds it later.
  Dict(workshop.design.dict("hull")).set("length", second);
  workshop.changed();
  workshop.drafts.replace(Design::hull_template(2), "");
  const double other = length(workshop);
  stage.click("仓库");
  stage.click("删除");
  stage.click("确认删除");
  workshop.go_back();
  stage.frames(2);
  // The number 1 has become free, and the other vehicle takes it.
  stage.click("保存");
  ASSERT_EQ(Library::ids(), std::vector{1});

  while (length(workshop) != first) workshop.history.undo();
  // Undo has brought back the deleted vehicle, and number 1 now belongs to the other. It must be
  // stored anew instead of being written over it.
  stage.click("保存");
  workshop.history.redo();
  stage.click("保存");
  std::vector<double> stored;
  for (const int id : Library::ids()) stored.push_back(Library::read(id)->design.dict("hull").real("length"));
  // Three saves have left three records, with the latest first and the other vehicle untouched.
  EXPECT_EQ(stored, (std::vector{second, first, other}));
}

TEST_F(WorkshopTest, TypedNumbersAreTakenAsTypedOrRefused) {
  Workshop& workshop = enter(Design::blank());
  const auto type = [&](const char* text) {
    workshop.kit.open_numeric_value(*workshop.sections().find<SliderRow>("车长"));
    stage.frames(1);
    stage.type(text);
    stage.click("应用");
    stage.frames(2);
  };
  // The full-width comma counts as a decimal point. The slider's step of 0.05 would have made 4.1
  // or 4.15 of it.
  type("4，123");
  EXPECT_DOUBLE_EQ(length(workshop), 4.123);  // between the slider's steps
  type("99");
  EXPECT_TRUE(workshop.kit.typing());  // beyond the range: it stays open
  EXPECT_DOUBLE_EQ(length(workshop), 4.123);
  // Stepping back closes the entry and drops the refused number.
  workshop.go_back();
  EXPECT_FALSE(workshop.kit.typing());
  {
    // The switch acts only within this block. The dialog then sits centred at the upper edge, 24
    // from the top.
    const FeatureSwitch phone("mobile", true);  // where it leaves the keyboard its room
    workshop.kit.open_numeric_value(*workshop.sections().find<SliderRow>("车长"));
    stage.frames(1);
    const Rect shown = workshop.below<Dialog>().back()->screen_rect();
    EXPECT_NEAR(shown.center().x, 640, 1);
    EXPECT_NEAR(shown.low.y, 24, 1);
    workshop.go_back();
  }

  // Full-width signs, the ideographic full stop and typographic minus signs are made plain and
  // blanks removed. Text that is still no number gives an empty result instead of a partly read
  // value.
  constexpr std::pair<const char*, std::optional<double>> WRITTEN[]{
      {" 1，5 ", 1.5}, {"1。5", 1.5}, {"−2", -2.0}, {"－2", -2.0}, {"1.2.3", {}}, {"abc", {}}};
  for (const auto& [text, value] : WRITTEN)
    EXPECT_EQ(NumericText::number(NumericText::normalized(text)), value) << text;
  EXPECT_EQ(NumericText::text(5), "5");
  EXPECT_EQ(NumericText::text(-0.18), "-0.18");
  // A tiny negative value rounds to zero and must not keep its sign.
  EXPECT_EQ(NumericText::text(-0.0000001), "0");
}

}  // namespace
}  // namespace tess
