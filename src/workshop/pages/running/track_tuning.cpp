/*
 * Offers the fine settings of a tracked gear and reports what the belts measure as a result.
 * Controls write into the design's "running" record; the two text lines instead read the built
 * vehicle model, so they show the outcome and not the input. draw() creates those lines empty and
 * refresh() fills them, both at once and whenever the page is refreshed later.
 */
#include "workshop/pages/running/track_tuning.hpp"

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/running/power.hpp"
#include "vehicle/running/wheels.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

namespace {

// A row holds the key in "running", the title, the lowest and highest value, the step and the
// unit. A row without a unit is a plain number.
constexpr FieldSpec THICKNESS[]{{"belt_thickness", "履带厚度", 0.025, 0.13, 0.005, " m"}};
// The trims run equally far either way around zero, so zero leaves the place unchanged.
constexpr FieldSpec END_WHEELS[]{{"drive_radius", "主动轮半径", 0.23, 0.67, 0.01, " m"},
                                 {"idler_radius", "诱导轮半径", 0.23, 0.67, 0.01, " m"},
                                 {"drive_lift", "主动轮抬高", 0.06, 0.6, 0.01, " m"},
                                 {"idler_lift", "诱导轮抬高", 0.06, 0.6, 0.01, " m"},
                                 {"end_gap", "端轮外伸距离", 0.36, 1.1, 0.01, " m"},
                                 {"drive_trim", "主动轮外伸微调", -0.35, 0.35, 0.01, " m"},
                                 {"idler_trim", "诱导轮外伸微调", -0.35, 0.35, 0.01, " m"},
                                 {"roller_trim", "托带轮高度微调", -0.18, 0.18, 0.01, " m"}};
constexpr FieldSpec RUNNING[]{
    {"offset", "轮组侧偏", 0.75, 2.8, 0.01, " m"}, {"mount_y", "悬挂安装高度", -0.18, 0.18, 0.01, " m"},
    {"rest", "悬挂静长度", 0.23, 0.7, 0.01, " m"}, {"travel", "悬挂行程", 0.08, 0.42, 0.01, " m"},
    {"spring", "弹簧刚度", 75, 420, 1, " kN/m"},   {"damper", "悬挂阻尼", 5, 38, 0.5, " kNs/m"},
    {"grip", "履带抓地", 0.45, 1.35, 0.01},        {"speed", "传动限速", 4.0, 19.0, 0.2, " m/s"},
    {"gear", "终传动比", 3.0, 17.0, 0.2}};

}  // namespace

void TrackTuning::draw() {
  Column& page = editor_.sections();
  Dict running = editor_.design.dict("running");
  UI::label(page, "履带与端轮", 17, UI::ACCENT);
  // The index in belts_ is the side, which refresh() relies on.
  for (Handle<Label>& belt : belts_) {
    Label& line = UI::notice(page, "");
    UI::set_font_size(line, 13);
    belt = &line;
  }
  // Has to follow the loop, since it writes only to lines whose handles are set.
  refresh();
  editor_.kit.fields(running, THICKNESS);
  draw_shoes();
  // The flag doubles as the index of the chosen option: false is 0, the front, and true is 1, the
  // rear.
  UI::options(page, {"主动轮前置", "主动轮后置"}, running.flag("rear_drive"),
              [this, running](int end) mutable {
                running.set("rear_drive", end == 1);
                editor_.installed("已调整主动轮安装端。");
              })
      .set_name("DriveEnd");
  TrackGear::draw_roller_count(editor_);
  editor_.kit.fields(running, END_WHEELS);
  draw_wheel_style();
  UI::label(page, "悬挂与传动", 17, UI::ACCENT);
  editor_.kit.fields(running, RUNNING);
}

// The slider asks Tracks::shoe_length for the length in use instead of reading the field, because
// the field may hold 0, which the button below writes to return to the pattern's own length.
void TrackTuning::draw_shoes() {
  Dict running = editor_.design.dict("running");
  editor_.kit.slider({.title = "单节履带板长度",
                      .value = Tracks::shoe_length(running),
                      .low = Tracks::MIN_SHOE_LENGTH,
                      .high = Tracks::MAX_SHOE_LENGTH,
                      .step = 0.005,
                      .unit = " m",
                      .apply = [running](double length) mutable { running.set("shoe_length", length); }});
  UI::button(editor_.sections(), "恢复母胚履带板长度", [this, running]() mutable {
    running.set("shoe_length", 0.0);
    editor_.installed("已恢复母胚的履带板长度。");
  });
}

void TrackTuning::draw_wheel_style() {
  Column& page = editor_.sections();
  Dict running = editor_.design.dict("running");
  UI::line(page);
  UI::label(page, "基础轮型与默认轮径", 15, UI::MUTED);
  const int chosen = int(running.whole("wheel_style"));
  // Makes the whole gear uniform again. The new style becomes the default, each wheel loses its
  // own "style" and so falls back on it, and the radius is set for all, overwriting diameters
  // chosen wheel by wheel.
  UI::options(page, UI::names(Power::WHEELS), chosen, [this, running](int style) mutable {
    const double radius = Power::WHEELS[style].radius;
    running.merge({{"wheel_style", double(style)}, {"layout_radius", radius}});
    for (const Value& side : editor_.design.array("wheels"))
      for (Dict wheel : records(side.array())) wheel.remove("style");
    TrackGear::set_road_radius(editor_.design, radius);
    editor_.installed("已更新基础轮型与轮径。");
  }).set_name("WheelPreset");
}

void TrackTuning::refresh() {
  const VehicleModel* model = editor_.space().model();
  // Without a model there is nothing to measure, and the lines keep their text.
  if (!model) return;
  const Dict running = editor_.design.dict("running");
  for (const int side : {0, 1}) {
    Label* line = belts_[side].get();
    const RunningSide* gear = model->running_sides[side];
    // Sides are handled separately: a missing line or gear on one does not hold up the other.
    if (!line || !gear) continue;
    const std::string_view name = Design::SIDE_NAMES[side];
    // Leaves before the belt's lengths are read, as back() on an empty list would be undefined.
    if (!gear->has_belt()) {
      line->set_text(Text::format("%s侧履带  未安装", name));
      continue;
    }
    // The last entry serves as the length of the whole belt, and the mass is worked out from it
    // for one side, not for the pair.
    const double length = gear->belt.lengths.back();
    const double mass =
        Tracks::mass_kg(length, gear->track_width, gear->track_thickness, int(running.whole("track_style")));
    // The link size is in metres and shown in centimetres: 0.15 appears as 15.0 cm.
    line->set_text(Text::format("%s侧履带  %.2f m · %d 节\n每节 %.1f cm · %.0f kg（整侧）", name, length,
                                gear->link_count(), gear->link_size.z * 100, mass));
  }
}

}  // namespace tess
