// The page of the running gear, used as a player would.

#include "vehicle/design/record.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/track_wheels.hpp"
#include "vehicle/simulation/field.hpp"
#include "workshop/pages/running/axle_diagram.hpp"
#include "workshop/pages/running/axle_settings.hpp"
#include "workshop/pages/shop.hpp"

namespace tess {
namespace {

// The running gear is built, changed and driven through the controls of its page, for tracks as
// well as for road wheels. Helpers read the lists of each side from the design, imitate a slider
// drag by its signals, and push numbers to their limits while checking that the design still
// decodes. Edits made directly in the design bypass the page, so tests that do so afterwards
// restart the history and, where the page must show them, rebuild the form. Driving puts the
// result into a simulated field and therefore ends a test.
class RunningPage : public Shop {
 protected:
  // The returned array shares its contents with the design, so setting a value in one of its
  // wheels changes the design itself.
  Array wheels(int side) const { return shop->design.array("wheels").array(std::size_t(side)); }
  bool has(const char* part, int side) const { return shop->design.array(part).flag(std::size_t(side)); }
  void drag(std::string_view title, std::initializer_list<double> values) {
    SliderRow& slider = row(title);
    // One grab, several values and one release make a single gesture. The page has to cope with
    // the values between as well as with the last.
    slider.slider().grabbed.emit();
    for (const double value : values) slider.slider().changed.emit(value);
    slider.slider().released.emit(true);
    stage.frames(1);
  }
  // Every number of the page at both of its ends.
  void push_all_sliders() {
    // Names are collected first and each slider is looked up again before use, because entering a
    // number may rebuild the page and leave earlier pointers dangling.
    std::vector<std::string> titles;
    for (const SliderRow* slider : shop->sections().below<SliderRow>()) titles.push_back(slider->name());
    EXPECT_FALSE(titles.empty());
    for (const std::string& title : titles) {
      for (const bool high : {false, true}) {
        auto* slider = shop->sections().find<SliderRow>(title);
        if (!slider) continue;  // the page has changed with the last number
        SCOPED_TRACE(title + (high ? " high" : " low"));
        slider->enter(high ? slider->spec().high : slider->spec().low);
        expect_it_loads();
      }
    }
  }
  // Comes last: the field takes the stage's place.
  double drive(const Dict& design, double seconds) {
    Field field;
    Vehicle& vehicle = field.place(design);
    // Three seconds to settle come before the start is noted, so that coming to rest on the ground
    // doesn't count as driving.
    field.run(3);
    const Vec3 start = vehicle.position();
    EXPECT_TRUE(vehicle.set_engine(true));
    vehicle.controls = {0, 1};
    field.run(seconds);
    // This is the straight distance from the start and not the length of the path: a vehicle that
    // drives in a circle gets little for it.
    return distance(start, vehicle.position());
  }
};

TEST_F(RunningPage, GeneratesAGearThatDrives) {
  enter(Design::blank(), "running");
  EXPECT_EQ(wheels(0).size(), 0u);
  press("生成车辆");
  press("左侧需安装悬挂、至少两个负重轮和履带。");  // leads to what installs all of that
  press("GenerateTrackedGear");
  for (const int side : {0, 1}) {
    EXPECT_EQ(wheels(side).size(), 8u);
    EXPECT_TRUE(has("tracks", side) && has("suspension", side));
  }
  // With both sides complete there is nothing left to generate.
  EXPECT_TRUE(dynamic_cast<Button*>(stage.find("GenerateTrackedGear"))->disabled());
  expect_it_loads();
  shop->history.undo();
  EXPECT_TRUE(wheels(0).empty());

  // A whole vehicle whose gear is taken off and generated anew.
  shop->design.clear();
  // The contents are exchanged within the same design. The history then starts from here, and the
  // form is rebuilt, as it still shows the gear of before.
  shop->design.merge(sample("offensive_tank"));
  forget_steps();
  shop->mirror_enabled = true;
  shop->rebuild_form();
  press("TrackWheelsTab");
  press("安装与拆除");
  press("RemoveTrackedGear");
  EXPECT_TRUE(wheels(0).empty() && wheels(1).empty());
  press("GenerateTrackedGear");
  EXPECT_GT(drive(shop->design, 10), 30);
}

TEST_F(RunningPage, ADragUpAndBackLeavesEveryWheelAsItWas) {
  enter(sample("offensive_tank"), "running");
  // One wheel gets a trim of its own, so that a wheel made anew with default values would show up
  // in the comparison.
  wheels(0).dict(2).set("x_trim", 0.05);
  forget_steps();
  const Dict before = shop->design.copy();
  const double count = double(wheels(0).size());
  // The drag passes through more wheels and then only three before it returns. With 6 wheels the
  // values are 7, 12, 3 and 6, and the wheels lost on the way must come back with their own
  // numbers.
  drag("每侧负重轮数量", {count + 1, 12, 3, count});
  EXPECT_EQ(shop->design["wheels"], before["wheels"]);
  press("TrackTuningTab");
  const double rollers = TrackWheels::roller_count(before.dict("running"));
  // The same for the rollers, which vanish altogether at 0 before the first number is restored.
  drag("每侧托带轮数量", {0, 4, rollers});
  EXPECT_EQ(shop->design.dict("running")["end_wheels"], before.dict("running")["end_wheels"]);
}

TEST_F(RunningPage, SidesFollowEachOtherWhileMirroring) {
  enter(Design::blank(), "running");
  press("TrackWheelsTab");
  press("ToggleSideTrack");
  // A track needs suspension and two road wheels, and a road wheel needs suspension. Pressing too
  // early only brings a message that names what is missing.
  EXPECT_EQ(shop->production.shown(), "请先安装本侧悬挂和至少两个负重轮。");
  press("AddRoadWheel");
  EXPECT_EQ(shop->production.shown(), "请先安装本侧悬挂。");

  shop->mirror_enabled = true;
  press("ToggleSideSuspension");
  EXPECT_TRUE(has("suspension", 0) && has("suspension", 1));
  press("AddRoadWheel");
  press("AddRoadWheel");
  EXPECT_EQ(wheels(1).size(), 2u);
  press("ToggleSideSuspension");
  // Taking apart goes the other way round: suspension stays as long as wheels hang on it.
  EXPECT_EQ(shop->production.shown(), "请先拆除本侧负重轮，再拆悬挂。");
  drag("车轮侧向微调", {0.1});
  // The number was entered for one side only, and the wheel at the same index on the other side
  // must have it too.
  EXPECT_EQ(wheels(1).dict(std::size_t(shop->selected)).real("x_trim"), 0.1);
  press("ToggleSideTrack");
  EXPECT_TRUE(TrackWheels::has_belt(shop->design, 0) && TrackWheels::has_belt(shop->design, 1));

  choose("TrackWheelStation", int(TrackWheels::Role::IDLER));
  drag("横向偏移", {0.06});
  for (const int side : {0, 1}) {
    const Dict idler =
        TrackWheels::fixed_record(shop->design.dict("running"), side, TrackWheels::Role::IDLER);
    EXPECT_EQ(idler.real("x_trim"), 0.06);
  }
  expect_it_loads();
}

TEST_F(RunningPage, WheelModelsAreTriedBeforeTheyAreExchanged) {
  enter(sample("offensive_tank"), "running");
  // Both sides start with one and the same model, so that the exchange concerns each wheel and the
  // count in the messages is known.
  for (const Value& side : shop->design.array("wheels"))
    for (Dict wheel : records(side.array())) wheel.set("model", "RW11");
  forget_steps();
  const Dict before = shop->design.copy();
  const std::size_t all = wheels(0).size() + wheels(1).size();
  press("BatchTrackWheels");
  // The label is searched for at each call, since choosing a model may have replaced it.
  const auto outcome = [&] { return stage.find("TrackWheelPreviewStatus")->text(); };
  EXPECT_EQ(outcome(), "当前选择已应用。");
  press("RW05");
  EXPECT_EQ(outcome(), "德制大型盘状 · 预览 " + std::to_string(all) + " 组");
  EXPECT_EQ(shop->design, before);
  // The trial lives in the design that the space shows, while the workshop's own design stays as
  // it was.
  EXPECT_EQ(shop->space().design().array("wheels").array(1).dict(0).text("model"), "RW05");

  shop->production.generate();  // of the design as it is
  EXPECT_FALSE(stage.find("TrackWheelPreviewStatus"));
  EXPECT_EQ(shop->space().design().array("wheels").array(1).dict(0).text("model"), "RW11");

  press("BatchTrackWheels");
  press("RW05");
  press("ApplyTrackWheelSwap");
  EXPECT_EQ(wheels(1).dict(0).text("model"), "RW05");
  EXPECT_EQ(shop->production.shown(), "已更换 " + std::to_string(all) + " 组负重轮。");
  shop->history.undo();
  EXPECT_EQ(shop->design, before);
}

TEST_F(RunningPage, ATrackedVehicleComesOntoWheelsAndBack) {
  enter(sample("heavy_assault_tank"), "running");
  const Dict before = shop->design.copy();
  choose("RunningMode", 1);
  ASSERT_TRUE(shop->proposal) << shop->production.shown();
  press("取消预览");
  EXPECT_EQ(shop->design, before);
  // Cancelling must also set the picker back, which had already been moved to the other mode.
  EXPECT_EQ(dynamic_cast<OptionPicker*>(stage.find("RunningMode"))->selected(), 0);

  choose("RunningMode", 1);
  press("应用轮组并保留车体");
  EXPECT_EQ(shop->design["hull"], before["hull"]);
  press("6×6");
  ASSERT_TRUE(shop->proposal) << shop->production.shown();
  press("确认应用");
  EXPECT_EQ(RoadLayout::drive_label(shop->design.dict("road")), "6×6");
  EXPECT_TRUE(shop->design.dict("hull").has("engineering"));  // the arches
  expect_it_loads();

  const Dict road = shop->design.dict("road").copy();
  // Onto tracks and back onto wheels. Neither change may touch the road layout, which is compared
  // with its copy afterwards.
  for (const int mode : {0, 1}) {
    choose("RunningMode", mode);
    EXPECT_TRUE(shop->proposal.plan().running_only);
    press("确认应用");
    EXPECT_EQ(RoadLayout::active(shop->design), mode == 1);
  }
  EXPECT_EQ(shop->design.dict("road"), road);
  EXPECT_GT(drive(shop->design, 15), 50);
}

TEST_F(RunningPage, AWheelIsPickedInTheDiagramAndMovedByItsHandles) {
  Dict design = sample("security_tank_a");
  design.set("road", RoadLayout::quick(design.dict("hull"), 3));
  enter(design, "running");
  auto* diagram = stage.find("AxleDiagram");
  ASSERT_TRUE(diagram);
  const Vec2 middle = diagram->screen_rect().center() + Vec2(0, 3);
  const Vec2 meters = RoadLayout::dimensions(design), room = diagram->size() - Vec2(25, 28);
  // The smaller ratio makes the whole vehicle fit. In a room of 200 by 300 pixels, 3 by 6 metres
  // give 66.7 and 50, so 50 pixels stand for a metre. This has to agree with how the diagram
  // draws, or the click misses the wheel.
  const double scale = std::min(room.x / meters.x, room.y / meters.y);
  const auto place = [&](int axle, int side) {
    const Vec3 wheel = RoadLayout::center(design.dict("road").array("axles").dict(std::size_t(axle)), side);
    return middle + Vec2(wheel.x, wheel.z) * scale;
  };
  stage.click(place(2, 1));
  EXPECT_EQ(shop->selected, 2);
  EXPECT_EQ(shop->side, 1);

  const Component wheel = shop->selection.component();
  ASSERT_EQ(wheel.kind, "road_wheels");
  Form& form = *shop->form();
  const double gauge = shop->design.dict("road").array("axles").dict(2).real("gauge");
  form.take(wheel, 0);
  // The handle expects a way and not a place, so the present x is subtracted. With a gauge of 2.4
  // and the wheel at 1.2, the way is 1.2 + 0.301 - 1.2 = 0.301.
  form.drag(wheel, 0, gauge / 2 + 0.301 - wheel.point.x, 0);
  form.drop(wheel);
  EXPECT_NEAR(row("离车体横向偏移").value(), 0.3, 0.0126);
  const Array pair = shop->design.dict("road").array("axles").dict(2).array("wheels");
  EXPECT_NEAR(pair.dict(1).real("x"), 0.3, 0.0126);  // in steps of the grid
  // Only one wheel was dragged, but both wheels of the axle must have the same offset.
  EXPECT_EQ(pair.dict(0).real("x"), pair.dict(1).real("x"));
  expect_it_loads();

  shop->selection.delete_component();
  EXPECT_EQ(shop->design.dict("road").array("axles").size(), 2u);
  // Of three axles one is gone already; these two calls remove the rest, so that adding starts
  // from an empty list.
  shop->selection.delete_component();
  shop->selection.delete_component();
  stage.frames(1);
  press("添加车轴");
  EXPECT_EQ(shop->design.dict("road").array("axles").size(), 1u);
  expect_it_loads();
}

TEST_F(RunningPage, NoNumberSpoilsTheDesign) {
  enter(sample("offensive_tank"), "running");
  shop->mirror_enabled = true;
  push_all_sliders();
  press("TrackWheelsTab");
  for (int role = 0; role < 4; ++role) {
    choose("TrackWheelStation", role);
    push_all_sliders();
  }
  press("TrackTuningTab");
  push_all_sliders();

  // The temporary Dict shares its contents with the design, so the road layout is set in the
  // design itself.
  Dict(shop->design).set("road", RoadLayout::quick(shop->design.dict("hull"), 4));
  forget_steps();
  shop->invalidate();
  shop->rebuild_form();
  push_all_sliders();
  press("逐轴编辑");
  push_all_sliders();
}

TEST(NextAxlePlace, IsTheWidestGapOrBehindTheLast) {
  const auto place = [](std::initializer_list<double> taken) {
    Array axles;
    for (const double z : taken) axles.push(Dict{{"z", z}});
    // The second argument is the least distance between axles. Without axles the place is 0;
    // behind a single one at 0 it is 0.5. Between 2 and -2 the middle is free, but between 0 and
    // 0.9 it would be only 0.45 from each, so the place is 0.9 + 0.5 = 1.4. From 5.8 the sum would
    // be 6.3, and the result stops at 6.
    return next_axle_place(axles, 0.5);
  };
  EXPECT_EQ(place({}), 0);
  EXPECT_EQ(place({0}), 0.5);
  EXPECT_EQ(place({2, -2}), 0);
  EXPECT_EQ(place({5.8}), 6);
  EXPECT_EQ(place({0, 0.9}), 1.4);  // the gap is too narrow
}

}  // namespace
}  // namespace tess
