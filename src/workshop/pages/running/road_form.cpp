/*
 * Switches a vehicle between tracks and wheels and builds the page for its wheels. Changes of the
 * whole running gear are worked out on a copy of the design and offered as a plan through
 * editor_.proposal, while single values are written straight to the design. The flag one_by_one_
 * decides whether the page hands over to axle_ or edits all wheels together. refresh() fills the
 * readouts and the diagram, so draw_page() has to create them first.
 */
#include "workshop/pages/running/road_form.hpp"

#include <algorithm>
#include <cmath>
#include <set>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/wheel_clearance.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/hall/aids.hpp"
#include "workshop/pages/running/road_choices.hpp"
#include "workshop/planning/road_plans.hpp"

namespace tess {

namespace {

constexpr std::string_view ARCH_STYLES[]{"圆弧", "半圆", "梯形", "多边形", "连续避让槽"};

// The Dicts returned are handles, not copies: the group edits write to the design through them.
std::vector<Dict> axles_of(const Dict& design) {
  std::vector<Dict> axles;
  for (const Dict& axle : records(design.dict("road"), "axles")) axles.push_back(axle);
  return axles;
}

std::vector<Dict> wheels_of(const Dict& design) {
  std::vector<Dict> wheels;
  for (const Dict& axle : axles_of(design))
    for (const Dict& wheel : records(axle, "wheels")) wheels.push_back(wheel);
  return wheels;
}

}  // namespace

// ---- Tracks or wheels

bool RoadForm::draw() {
  const bool active = RoadLayout::active(editor_.design);
  UI::options(editor_.sections(), {"履带式行走", "轮式行走"}, active, [this](int entry) {
    switch_to(entry == 1);
  }).set_name("RunningMode");
  if (active) draw_page();
  return active;
}

void RoadForm::switch_to(bool wheels) {
  // Choosing the mode that is already active must not bring up a plan.
  if (wheels == RoadLayout::active(editor_.design)) return;
  Dict next = editor_.design.copy();
  EngineeringPlan plan;
  // Only a design without any road gear gets a new layout, of two axles, along with its arches.
  // Otherwise just the flag changes, so axles that were set up earlier come back as they were.
  if (wheels && next.dict("road").empty()) {
    next.set("road", RoadLayout::quick(next.dict("hull"), 2));
    const std::string layout = RoadLayout::drive_label(next.dict("road"));
    plan = Plan::wheel_arches(next, Text::format("启用 %s 轮式行走，停用现有履带机构。", layout), true);
  } else {
    next.dict("road").set("active", wheels);
    plan = Plan::running_gear(
        next, Text::format("%s行走将接管车辆动力。现有行走机构配置可切回恢复。", wheels ? "轮式" : "履带式"));
  }
  // Read before the plan is moved from, as the order in which arguments are evaluated isn't one to
  // rely on.
  const std::string warning = plan.warning;
  // If the plan isn't presented, the form is rebuilt so that the options show the mode still in
  // force.
  if (!editor_.proposal.present(std::move(plan), warning)) editor_.rebuild_form();
}

// Replaces all axles with a quick layout, so changes made to single axles and wheels don't carry
// over. Only the style and the arc of the arches are taken from the road gear before it.
void RoadForm::take_layout(int axles) {
  Dict next = editor_.design.copy(), before = next.dict("road");
  Dict road = RoadLayout::quick(next.dict("hull"), axles);
  for (const char* kept : {"arch_style", "arch_arc"}) road.set(kept, before[kept]);
  next.set("road", road);
  EngineeringPlan plan = Plan::wheel_arches(
      next, Text::format("用 %s 快捷布局替换当前车轴配置。", RoadLayout::drive_label(road)), true);
  const std::string warning = plan.warning;
  editor_.proposal.present(std::move(plan), warning);
}

// ---- The page

void RoadForm::draw_page() {
  Column& page = editor_.sections();
  draw_layouts();
  clearance_ = &UI::notice(page, "", UI::ACCENT);
  mobility_ = &UI::notice(page, "");
  draw_views();
  diagram_ = &page.add<AxleDiagram>("AxleDiagram");
  diagram_->wheel_picked.connect([this](int axle, int side) { pick_wheel(axle, side); });
  draw_tools();
  if (one_by_one_) draw_arches();

  const int axles = int(axles_of(editor_.design).size());
  // Has to come before refresh(), which passes the selection to the diagram. If the list shrank
  // from 4 axles to 2, a selection of 3 becomes 1.
  editor_.selected = std::clamp(editor_.selected, 0, std::max(0, axles - 1));
  refresh();
  if (axles == 0)
    UI::button(page, "添加车轴", [this] { axle_.add(); });
  else if (one_by_one_)
    axle_.draw();
  else
    draw_vehicle();
}

void RoadForm::draw_layouts() {
  Row& row = UI::row(editor_.sections());
  constexpr std::string_view LAYOUTS[]{"4×4", "6×6", "8×8"};
  // The buttons 0, 1 and 2 stand for 2, 3 and 4 axles, two wheels on each.
  for (int i = 0; i < 3; ++i) UI::button(row, LAYOUTS[i], [this, i] { take_layout(i + 2); }).expand();
}

void RoadForm::draw_views() {
  Row& row = UI::row(editor_.sections());
  Button& room = UI::button(row, "轮胎运动空间", [this] {
    envelopes_ = !envelopes_;
    editor_.refresh_preview();
  });
  Button& single = UI::button(row, "逐轴编辑", [this] {
    one_by_one_ = !one_by_one_;
    editor_.rebuild_form();
    editor_.refresh_preview();
  });
  for (Button* button : {&room, &single}) {
    button->expand();
    button->set_toggles(true);
  }
  room.set_on(envelopes_);
  single.set_on(one_by_one_);
}

void RoadForm::draw_tools() {
  Row& row = UI::row(editor_.sections());
  UI::prominent(UI::button(row, "预览轮拱", [this] {
    EngineeringPlan plan =
        Plan::wheel_arches(editor_.design.copy(), "按现有车轴的转向与悬挂行程更新避让开口。", false);
    // Taken before the move, as in switch_to().
    const std::string warning = plan.warning;
    editor_.proposal.present(std::move(plan), warning);
  })).expand();
  UI::button(row, "估算机动", [this] { estimate(); }).expand();
}

void RoadForm::draw_arches() {
  Dict road = editor_.design.dict("road");
  UI::options(editor_.sections(), ARCH_STYLES, int(road.whole("arch_style")),
              [this, road](int style) mutable {
                road.set("arch_style", double(style));
                editor_.changed(false);
              })
      .set_name("ArchStyle");
  editor_.kit.slider({.title = "轮拱弧度",
                      .value = road.real("arch_arc", 1),
                      .low = 0.5,
                      .high = 2,
                      .step = 0.05,
                      .apply = [road](double arc) mutable { road.set("arch_arc", arc); }});
}

void RoadForm::pick_wheel(int axle, int side) {
  // Set before the rebuild, which reads it to choose the page for a single axle.
  one_by_one_ = true;
  editor_.selection.select(axle);
  editor_.side = side;
  editor_.rebuild_form();
  editor_.refresh_preview();
}

// ---- What all wheels share

void RoadForm::draw_vehicle() {
  // front() needs a wheel to exist; draw_page() comes here only when there is an axle.
  RoadChoices::draw_tires(editor_, "整车轮胎", wheels_of(editor_.design).front(), [this](int tire) {
    // Fetches the wheels again on each choice, so those of axles added since are included.
    for (Dict wheel : wheels_of(editor_.design)) wheel.set("tire", double(tire));
  });
  UI::notice(editor_.sections(), "整组尺寸 · 修改所选尺寸会同步至全车车轮", UI::ACCENT);
  group_slider("整组轮胎外径", "radius", 2, 0.02, " m");
  group_slider("整组轮胎宽度", "width", 1, 0.01, " m");
  group_slider("整组轮毂直径 / 外径", "hub", 100, 1, "%");
  group_slider("整组轮距", "gauge", 1, 0.01, " m");
  RoadChoices::draw_suspension(editor_, axles_of(editor_.design));
}

// Shows the mean; `factor` is between what is stored and what is shown.
void RoadForm::group_slider(std::string_view title, std::string_view key, double factor, double step,
                            std::string_view unit) {
  // The gauge belongs to the axle; the other keys used here are stored on each wheel. Both the
  // mean and the edit go through this, so they cover the same Dicts.
  const auto owners = [key](const Dict& design) {
    return key == "gauge" ? axles_of(design) : wheels_of(design);
  };
  const std::vector<Dict> all = owners(editor_.design);
  double sum = 0;
  for (const Dict& one : all) sum += one.real(key);
  const auto find = [key](const auto& limits) {
    return std::ranges::find(limits, key, &RoadLayout::Limit::key);
  };
  const RoadLayout::Limit& range =
      key == "gauge" ? *find(RoadLayout::AXLE_LIMITS) : *find(RoadLayout::WHEEL_LIMITS);
  // Radii of 0.4 and 0.5 with a factor of 2 show a mean diameter of 0.9 m. Moving the slider to
  // 1.0 stores 0.5 on every wheel, which ends their differences.
  editor_.kit.slider({.title = std::string(title),
                      .value = factor * sum / double(all.size()),
                      .low = factor * range.low,
                      .high = factor * range.high,
                      .step = step,
                      .unit = std::string(unit),
                      .apply = [this, owners, key, factor](double value) {
                        for (Dict one : owners(editor_.design)) one.set(key, value / factor);
                      }});
}

// ---- Readouts

void RoadForm::refresh() {
  // Nothing to fill before the page has been drawn, or while the vehicle runs on tracks.
  if (!clearance_ || !RoadLayout::active(editor_.design)) return;
  const Dict road = editor_.design.dict("road");
  // The key is an axle's id with a side, so size() counts the wheels affected, not their contacts.
  const std::map<std::pair<int, int>, int> conflicts = WheelClearance::conflicts(editor_.context());
  clearance_->set_text(Text::format(
      "%s · %d 根车轴\n%s", RoadLayout::drive_label(road), road.array("axles").size(),
      conflicts.empty() ? "轮胎运动空间充足" : Text::format("%d 个轮位需扩大避让空间", conflicts.size())));
  clearance_->set(Look::TEXT, conflicts.empty() ? UI::ACCENT : UI::WARN);

  double load = 0;
  // The sum is in kilograms and shown in tonnes: 8 wheels rated at 1500 give 12.0 t.
  for (const Dict& wheel : wheels_of(editor_.design)) load += RoadLayout::rated_load(wheel);
  const double radius = RoadLayout::turning(road).radius;
  mobility_->set_text(Text::format(
      "额定总承载 %.1f t · %s", load * 0.001,
      std::isfinite(radius) ? Text::format("转弯半径约 %.1f m", radius) : std::string("缺少有效转向轴")));
  diagram_->setup(editor_.design, editor_.selected, editor_.side, conflicts);
  if (!envelopes_) return;
  std::set<std::pair<int, int>> blocked;
  // The drawing needs only which wheels are blocked, so the contacts are dropped.
  for (const auto& [wheel, contacts] : conflicts) blocked.insert(wheel);
  // While all wheels are edited together, -1 is passed in place of a selected axle.
  road_envelopes(editor_.space(), blocked, one_by_one_ ? editor_.selected : -1);
}

void RoadForm::estimate() {
  const Blueprint made = Compiler::compile(editor_.design, {.draft_report = true});
  // The compile may yield no report, or one without a part for the road gear; both have to be
  // ruled out before the figures are read.
  if (!made.report || !made.report->road) return editor_.message("暂时无法计算轮式车辆性能。");
  const RoadReport& road = *made.report->road;
  editor_.message(Text::format(
      "%.1f t · 估算硬路 %.0f km/h · 离地 %.0f cm\n总承载 %.1f t · 硬路 / 野地抓地系数 %.2f / %.2f",
      made.report->mass * 0.001, made.report->estimated_kph, road.clearance * 100, road.capacity * 0.001,
      road.road_grip, road.field_grip));
}

// ---- Handles

Component RoadForm::component() const {
  const Dict axle = axle_.axle();
  // Handles belong to one wheel, so there are none while the vehicle is edited as a whole, without
  // direct selection or without an axle.
  if (!one_by_one_ || !editor_.selection.direct || axle.empty()) return {};
  return {.kind = "road_wheels",
          .part = axle_.wheel(),
          .point = RoadLayout::center(axle, editor_.side),
          .own = true};
}

void RoadForm::drag(int axis, double meters) {
  // The distance is added to the starting place, not to the present one, so snapping and clamping
  // don't add up over a drag. From 1.2, calls with 0.05 and then 0.12 ask for 1.25 and 1.32.
  axle_.move_wheel(axis, start_[axis] + meters);
  editor_.part_moved("road_wheels");
}

}  // namespace tess
