/*
 * Edits the axle and the wheel that editor_.selected and editor_.side point to. The Dicts it reads
 * are handles into the design, so set() on them changes the design itself. Wheel values go through
 * set_wheel(), which keeps both sides alike while the road gear's mirror flag is on. Adding,
 * copying and removing change the axle list first, then put the selection right, and only then
 * report to the editor. Controls whose value decides what others show or allow rebuild the form.
 */
#include "workshop/pages/running/axle_settings.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "engine/ui/controls/color_button.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/wheel_clearance.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/running/road_choices.hpp"
#include "workshop/pages/running/track_gear.hpp"

namespace tess {

namespace {

// The key has to be one of the list's, since the entry found is returned without a test for a
// miss.
template <class Limits>
const RoadLayout::Limit& limit(const Limits& limits, std::string_view key) {
  return *std::ranges::find(limits, key, &RoadLayout::Limit::key);
}

// An infinite value gives the end of the range, which move_outside() uses to learn the largest
// offset.
double limited(std::string_view key, double value) {
  const RoadLayout::Limit& range = limit(RoadLayout::WHEEL_LIMITS, key);
  return std::clamp(value, range.low, range.high);
}

// Left is negative x in vehicle space. Multiplying by this makes a sideways position count away
// from the middle on both sides.
double outward(int side) {
  return side == 0 ? -1 : 1;
}

}  // namespace

// Starts from a place one clearance behind the last axle, kept within the limits, and gives it up
// for the middle of the widest gap that is wide enough. For axles at -1.5, 0 and 1 with a
// clearance of 0.5, a gap must exceed 0.925; the first, of 1.5, does, so the result is -0.75. The
// first axle of all goes to 0.
double next_axle_place(const Array& axles, double clearance) {
  constexpr double WIDE = 1.85;  // clearances
  std::vector<double> taken;
  for (const Dict& axle : records(axles)) taken.push_back(axle.real("z"));
  if (taken.empty()) return 0;
  // The list is in order of installation, not of position, so it has to be sorted before
  // neighbours are compared and back() is the rearmost.
  std::ranges::sort(taken);
  double widest = WIDE * clearance;
  // The first entry of AXLE_LIMITS serves as the range of z, so its order matters here.
  const auto [low, high] = std::pair(RoadLayout::AXLE_LIMITS[0].low, RoadLayout::AXLE_LIMITS[0].high);
  double place = std::clamp(taken.back() + clearance, low, high);
  for (std::size_t i = 1; i < taken.size(); ++i) {
    // Since widest grows with each gap taken, later ones must beat it; of equal gaps the first is
    // kept.
    if (taken[i] - taken[i - 1] <= widest) continue;
    widest = taken[i] - taken[i - 1];
    place = (taken[i] + taken[i - 1]) / 2;
  }
  return place;
}

// ---- What is selected

Dict AxleSettings::road() const {
  return editor_.design.dict("road");
}
Dict AxleSettings::axle() const {
  // A negative selection must not reach the cast to std::size_t, where it would turn into a huge
  // index.
  return editor_.selected < 0 ? Dict() : road().array("axles").dict(std::size_t(editor_.selected));
}
Dict AxleSettings::wheel() const {
  return axle().array("wheels").dict(std::size_t(editor_.side));
}

// Only stores the value. Callers such as the hub options have to call changed() themselves
// afterwards.
void AxleSettings::set_wheel(std::string_view key, const Value& value) {
  const Array wheels = axle().array("wheels");
  const bool both = road().flag("mirror");
  for (const int side : {0, 1})
    if (both || side == editor_.side) wheels.dict(std::size_t(side)).set(key, value);
}

// Turns a wanted position of the wheel's middle into the offsets that are stored relative to its
// axle. Each is clamped to its own limit, so the wheel may stop short of the wanted place.
void AxleSettings::move_wheel(int axis, double to) {
  constexpr double GRID = 0.025;  // m
  // Snaps the position in vehicle space, before the axle's share is taken off, so wheels of
  // different axles meet the same grid.
  if (editor_.snap_enabled) to = snap(to, GRID);
  const Dict axle = this->axle(), wheel = this->wheel();
  if (axis == 0) {
    // Half the gauge is already the axle's share. With a gauge of 2.4, a right wheel moved to 1.3
    // and a left one moved to -1.3 both store 0.1.
    set_wheel("x", limited("x", to * outward(editor_.side) - axle.real("gauge") / 2));
  } else if (axis == 1) {
    // The wheel's middle hangs below the axle's height by the rest length less a quarter of the
    // travel. With a height of 1, a rest of 0.5 and a travel of 0.4 it hangs 0.4, so moving it to
    // 0.5 stores 0.5 - 1 + 0.4 = -0.1.
    const double hangs = RoadLayout::rest(axle, wheel) - RoadLayout::travel(axle, wheel) / 4;
    set_wheel("y", limited("y", to - axle.real("y") + hangs));
  } else {
    set_wheel("z", limited("z", to - axle.real("z")));
  }
}

// Never inward, and only a wheel that strikes the hull.
void AxleSettings::move_outside() {
  // room is what is left between the present offset and the largest one allowed.
  const double now = wheel().real("x"), room = limited("x", INF) - now;
  const std::optional<double> way = WheelClearance::way_out(editor_.context(), axle(), editor_.side, room);
  // An empty optional doesn't equal 0, so the case in which no way out was found goes on below.
  if (way == 0) return editor_.message("所选轮位未碰到车体，无需外移。");
  // Without a way out the wheel takes all the room there is, and the message then says that it
  // still strikes the hull.
  set_wheel("x", now + way.value_or(room));
  editor_.installed(way ? "已按运动包络向外调整所选轮位。"
                        : "已移到最外侧，车轮仍碰到车体。可缩小车轮，或在车体上开避让口。");
}

// ---- Axles come and go

void AxleSettings::install(const Dict& axle, std::string_view said) {
  // `next` holds the id for the next axle. The callers have already put its present value into the
  // new axle, so it is raised here, and ids aren't used again after a removal.
  Dict road = this->road();
  Array axles = road.array("axles");
  road.set("next", road.real("next") + 1);
  axles.push(axle);
  // Read after the push, so the new axle is the selected one: with 5 axles in the list this is 4.
  editor_.selected = int(axles.size()) - 1;
  editor_.installed(said, "mount");
}

void AxleSettings::add() {
  const Array axles = road().array("axles");
  if (axles.size() >= RoadLayout::MAX_AXLES) return;
  constexpr double RADIUS = 0.45, WIDTH = 0.3;  // m
  constexpr int FIXED = 0, ALL_TERRAIN = 1;
  const Dict hull = editor_.design.dict("hull");
  // The spacing follows the hull but is at least 0.46 m: a hull of 6 m asks for 1.08, one of 2 m
  // would give 0.36 and gets 0.46.
  const double place = next_axle_place(axles, std::max(0.46, hull.real("length") * 0.18));
  install(RoadLayout::axle(hull, int(road().whole("next")), place, FIXED, RADIUS, WIDTH, ALL_TERRAIN,
                           RoadLayout::WISHBONE),
          "已安装车轴，可拖动车轮或调整轴距。");
}

void AxleSettings::duplicate() {
  const Array axles = road().array("axles");
  if (axles.size() >= RoadLayout::MAX_AXLES) return;
  // A true copy is needed here, since setting the id and the place through the handle would change
  // the selected axle.
  Dict copy = axle().copy();
  const double diameter = 2 * copy.array("wheels").dict(0).real("radius");
  copy.set("id", road()["next"]);
  // Leaves 0.05 m between tyres, judged by the left wheel: a radius of 0.45 asks for 0.95.
  copy.set("z", next_axle_place(axles, std::max(0.43, diameter + 0.05)));
  install(copy, "已复制车轴及左右车轮设置。");
}

void AxleSettings::remove() {
  Array axles = road().array("axles");
  if (axle().empty()) return;
  axles.remove(std::size_t(editor_.selected));
  // The place stays, so the axle that followed becomes the selected one. After the last of 3 is
  // removed, 2 becomes 1, and with none left it is 0.
  editor_.selected = std::clamp(editor_.selected, 0, std::max(0, int(axles.size()) - 1));
  editor_.installed("已拆除所选车轴及两侧车轮。", "remove");
}

// ---- The page

void AxleSettings::draw() {
  std::vector<std::string> entries;
  for (const Dict& axle : records(road(), "axles")) {
    // The size is read before the entry is added, so numbering starts at 1.
    entries.push_back(Text::format("轴 %d · %s · %s", entries.size() + 1,
                                   axle.flag("drive") ? "驱动" : "从动",
                                   RoadLayout::STEERING[axle.whole("steer")]));
  }
  UI::options(editor_.sections(), entries, editor_.selected, [this](int entry) {
    editor_.selected = entry;
    editor_.rebuild_form();
    editor_.refresh_preview();
  }).set_name("Axle");
  draw_actions();
  draw_axle();
  draw_side();
  draw_wheel();
}

void AxleSettings::draw_actions() {
  Row& row = UI::row(editor_.sections());
  const bool full = road().array("axles").size() >= RoadLayout::MAX_AXLES;
  // The local `add` already hides the method inside its own initializer, hence `this->`; the same
  // goes for `remove`.
  Button& add = UI::button(row, "加轴", [this] { this->add(); });
  Button& copy = UI::button(row, "复制", [this] { duplicate(); });
  Button& remove = UI::button(row, "拆除", [this] { this->remove(); });
  remove.set_name("RemoveAxle");
  for (Button* button : {&add, &copy, &remove}) button->expand();
  // The same limit at which add() and duplicate() return without doing anything.
  add.set_disabled(full);
  copy.set_disabled(full);
}

// The handler holds the axle it was drawn for, so a later change of selection doesn't redirect it.
// It also keeps `key` as a view, so callers have to pass text that outlives the slider, such as a
// literal.
void AxleSettings::axle_slider(std::string_view key, std::string_view title, double step,
                               std::string_view unit) {
  const RoadLayout::Limit& range = limit(RoadLayout::AXLE_LIMITS, key);
  editor_.kit.slider({.title = std::string(title),
                      .value = axle().real(key),
                      .low = range.low,
                      .high = range.high,
                      .step = step,
                      .unit = std::string(unit),
                      .apply = [axle = axle(), key](double value) mutable { axle.set(key, value); }});
}

void AxleSettings::draw_axle() {
  Column& page = editor_.sections();
  Dict axle = this->axle();
  Switch& drive = page.add<Switch>("AxleDrive", "本轴参与驱动");
  drive.set_minimum_size({0, 42});
  drive.set_on(axle.flag("drive"));
  drive.toggled.connect([this, axle](bool on) mutable {
    axle.set("drive", on);
    editor_.changed();
    // The list of axles names the drive and the steering of each, so its entries have to be made
    // again.
    editor_.rebuild_form();
  });
  UI::options(page, RoadLayout::STEERING, int(axle.whole("steer")), [this, axle](int steer) mutable {
    axle.set("steer", double(steer));
    editor_.changed();
    editor_.rebuild_form();
  }).set_name("AxleSteering");
  // A fixed axle gets no slider for the angle; the rebuild after a change of steering makes it
  // come and go.
  if (axle.whole("steer") != 0) axle_slider("angle", "最大转角", 1, "°");
  axle_slider("z", "车轴前后位置", 0.02, " m");
  axle_slider("y", "车轴安装高度", 0.01, " m");
  axle_slider("gauge", "车轴轮距", 0.01, " m");
  RoadChoices::draw_suspension(editor_, {axle});
  axle_slider("rest", "悬挂静长度", 0.01, " m");
  axle_slider("travel", "上下行程", 0.01, " m");
  axle_slider("spring", "弹簧刚度倍率", 0.05, "×");
  axle_slider("damping", "减振阻尼倍率", 0.05, "×");
}

void AxleSettings::draw_side() {
  Column& page = editor_.sections();
  UI::line(page);
  Row& sides = UI::row(page);
  constexpr std::string_view NAMES[]{"左轮", "右轮"};
  for (const int side : {0, 1}) {
    Button& button = UI::button(sides, NAMES[side], [this, side] {
      editor_.side = side;
      TrackGear::look_from_side(editor_);
      editor_.rebuild_form();
      editor_.refresh_preview();
    });
    button.expand();
    button.set_toggles(true);
    button.set_on(side == editor_.side);
  }
  Switch& mirror = page.add<Switch>("WheelsInStep", "同步另一侧车轮");
  mirror.set_minimum_size({0, 42});
  mirror.set_on(road().flag("mirror"));
  mirror.toggled.connect([this](bool on) {
    // Affects later edits only: wheels that differ at this moment stay different until a value is
    // set.
    road().set("mirror", on);
    editor_.changed(false);
    editor_.refresh_buttons();
  });
}

// ---- The wheel

void AxleSettings::draw_wheel() {
  Column& page = editor_.sections();
  RoadChoices::draw_tires(editor_, "单轮轮胎", wheel(),
                          [this](int tire) { set_wheel("tire", double(tire)); });
  UI::options(page, RoadLayout::HUBS, int(wheel().whole("rim")), [this](int hub) {
    set_wheel("rim", double(hub));
    editor_.changed();
  }).set_name("WheelHub");
  draw_colors();
  draw_tire_size();
  wheel_slider("width", "轮胎宽度", 0.01, " m");
  wheel_slider("x", "离车体横向偏移", 0.01, " m");
  wheel_slider("y", "单轮高度偏移", 0.01, " m");
  wheel_slider("z", "单轮前后偏移", 0.01, " m");
  wheel_slider("rest", "单轮静长度修正", 0.01, " m");
  wheel_slider("travel", "单轮行程倍率", 0.05, "×");
  wheel_slider("spring", "单轮刚度倍率", 0.05, "×");
  wheel_slider("damping", "单轮阻尼倍率", 0.05, "×");
  UI::button(page, "建议向外避让", [this] { move_outside(); });
}

void AxleSettings::draw_colors() {
  Row& row = UI::row(editor_.sections());
  const auto chip = [&](std::string_view title, const char* key) {
    UI::label(row, title, 15, UI::MUTED).expand(true, false);
    ColorButton& color = row.add<ColorButton>(key);
    color.set_minimum_size({44, 36});
    color.set_spoken_name(title);
    color.set_color(hex_color(wheel().text(key)));
    // Opening and closing the picker bracket one edit of the history, while each colour tried in
    // between is applied at once.
    color.opened.connect([this] { editor_.history.begin_edit(); });
    color.changed.connect([this, key](const Color& chosen) {
      set_wheel(key, chosen.hex());
      editor_.changed();
    });
    color.closed.connect([this] { editor_.history.finish_edit(); });
  };
  chip("轮毂", "color");
  chip("橡胶", "rubber");
}

// Both sliders show diameters, while the design stores a radius and the hub as a share of it. With
// a radius of 0.45 and a hub of 0.5, they show 0.9 m and 0.45 m.
void AxleSettings::draw_tire_size() {
  const double radius = wheel().real("radius");
  const RoadLayout::Limit &sizes = limit(RoadLayout::WHEEL_LIMITS, "radius"),
                          &hubs = limit(RoadLayout::WHEEL_LIMITS, "hub");
  editor_.kit.slider({.title = "轮胎外径",
                      .value = 2 * radius,
                      .low = 2 * sizes.low,
                      .high = 2 * sizes.high,
                      .step = 0.02,
                      .unit = " m",
                      .apply = [this](double diameter) { set_wheel("radius", diameter / 2); },
                      .after_edit = [this] { editor_.rebuild_form(); }});  // the hub's range follows
  editor_.kit.slider({.title = "轮毂直径",
                      .value = 2 * radius * wheel().real("hub"),
                      .low = 2 * radius * hubs.low,
                      .high = 2 * radius * hubs.high,
                      .step = 0.002,
                      .unit = " m",
                      .apply = [this](double diameter) {
                        // The radius is read again because it may have changed since the slider
                        // was drawn. A diameter of 0.54 m on a radius of 0.45 stores 0.6.
                        set_wheel("hub", limited("hub", diameter / (2 * wheel().real("radius"))));
                      }});
}

// Unlike axle_slider(), the handler goes through set_wheel(), so it writes to the wheel selected
// at that time and to its partner while they are in step.
void AxleSettings::wheel_slider(std::string_view key, std::string_view title, double step,
                                std::string_view unit) {
  const RoadLayout::Limit& range = limit(RoadLayout::WHEEL_LIMITS, key);
  editor_.kit.slider({.title = std::string(title),
                      .value = wheel().real(key),
                      .low = range.low,
                      .high = range.high,
                      .step = step,
                      .unit = std::string(unit),
                      .apply = [this, key](double value) { set_wheel(key, value); }});
}

}  // namespace tess
