/*
 * Draws the controls for the wheels on one side of a tracked running gear and writes each change
 * into the design's records. Road wheels are passed in by the caller and written directly, while
 * the other roles are looked up through the role and slot in the shared view. Both paths wrap
 * their storing in a Write callback, so the model, size and finish controls need not know which
 * kind of wheel they edit. An empty Value passed to that callback removes the key, which puts the
 * wheel back on its default. Exchanging a model is left to the picker.
 */
#include "workshop/pages/running/wheel_details.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/track_wheel_catalog.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/running/wheel_picker.hpp"
#include "workshop/planning/edit.hpp"

namespace tess {

using TrackWheels::Role;

// ---- A side

void WheelDetails::draw_placement() {
  using TrackWheels::Arrangement;
  Column& page = editor_.sections();
  const int active = int(TrackWheels::arrangement(editor_.design.dict("running"), editor_.side));
  UI::options(page, TrackWheels::ARRANGEMENTS, active, [this](int entry) {
    TrackWheels::set_arrangement(editor_.design, editor_.side, Arrangement(entry));
    // With mirroring on, the other side takes the same arrangement, so the two do not drift apart.
    // Sides are 0 and 1, so 1 - side is the opposite one.
    if (editor_.mirror_enabled)
      TrackWheels::set_arrangement(editor_.design, 1 - editor_.side, Arrangement(entry));
    editor_.installed(Text::format("已应用%s。", TrackWheels::ARRANGEMENTS[TrackWheels::Arrangement(entry)]));
  }).set_name("WheelArrangement");
  UI::options(page, TrackWheelCatalog::ROLES, int(view_.role), [this](int entry) {
    view_.role = Role(entry);
    // The slot counts within one role, so it starts again at 0 when the role changes.
    view_.slot = 0;
    editor_.rebuild_form();
    editor_.selection.refresh();
  }).set_name("TrackWheelStation");
}

// ---- Model and finish

void WheelDetails::draw_model(const Dict& wheel, int slot) {
  // A wheel whose model id is not in the catalog goes by the name of the classic wheel. The button
  // opens the picker for this one slot, not for the whole vehicle.
  const TrackWheelCatalog::Model* model = TrackWheelCatalog::find(wheel.text("model"));
  const std::string name(model ? model->name : "经典轮型");
  UI::button(editor_.sections(), "更换 · " + name, [this, slot] {
    picker_.launch(view_.role, slot, false);
  }).set_name("ChangeWheelModel");
}

void WheelDetails::draw_finish(const Dict& wheel, const Write& write) {
  const TrackWheelCatalog::Model* model = TrackWheelCatalog::find(wheel.text("model"));
  // Gap, rubber and disc layout are measured against a catalog model, so a wheel without one gets
  // none of these controls.
  if (!model) return;
  if (view_.role == Role::ROAD) draw_disc_layout(wheel, write);

  // Shows a stored fraction as a percentage: a rubber value of 0.8 appears as 80, and a slider at
  // 75 writes 0.75. The step is already in percent and is not scaled. The callback holds its own
  // copy of write because the slider is used after this method has returned.
  const auto share = [&](std::string_view title, const char* key, double usual, double low, double high,
                         double step) {
    editor_.kit.slider({.title = std::string(title),
                        .value = wheel.real(key, usual) * 100,
                        .low = low * 100,
                        .high = high * 100,
                        .step = step,
                        .unit = "%",
                        .apply = [write, key](double percent) { write(key, percent / 100); }});
  };
  if (TrackWheels::paired(wheel)) {
    share("双轮间隙 / 总宽", "gap", TrackWheelCatalog::NEUTRAL_GAP, TrackWheels::GAP_MIN,
          TrackWheels::GAP_MAX, 1);
  }
  // The rubber value is a factor on the model's own rim, with 1 as the default, so it is offered
  // only where the model has rubber to scale.
  if (model->rubber > 0)
    share("橡胶缘厚度 / 母胚", "rubber", 1, TrackWheels::RUBBER_MIN, TrackWheels::RUBBER_MAX, 2.5);
}

void WheelDetails::draw_disc_layout(const Dict& wheel, const Write& write) {
  static constexpr std::string_view NAMES[]{"母胚轮盘", "单排轮", "并列双轮"};
  static constexpr std::string_view LAYOUTS[]{"", "single", "twin"};
  // The two lists run in parallel, with entry 0 for the model's own disc. A layout text that is
  // not in the list also shows as entry 0, and choosing entry 0 removes the key instead of storing
  // an empty text.
  const auto known = std::ranges::find(LAYOUTS, wheel.text("disc_layout"));
  const int active = known == std::end(LAYOUTS) ? 0 : int(known - std::begin(LAYOUTS));
  UI::options(editor_.sections(), NAMES, active, [this, write](int entry) {
    write("disc_layout", entry == 0 ? Value() : Value(LAYOUTS[entry]));
    editor_.installed("已调整轮盘结构。");
  }).set_name("DiscLayout");
}

// ---- Road wheels

void WheelDetails::draw_road(Dict wheel) {
  draw_model(wheel, editor_.selected);
  // The captured Dict refers to the record in the design, so setting a key here edits the design
  // itself. The sync afterwards passes the change on from the selected wheel, which is why this
  // path has no loop over the sides as write_fixed() has.
  const Write write = [this, wheel](std::string_view key, const Value& value) mutable {
    if (value.kind() == Kind::NONE)
      wheel.remove(key);
    else
      wheel.set(key, value);
    editor_.selection.sync_component();
  };
  editor_.kit.slider({.title = "单轮总宽",
                      .value = TrackWheels::road_width(editor_.design.dict("running"), wheel),
                      .low = 0.07,
                      .high = 0.91,
                      .unit = " m",
                      .apply = [write](double width) { write("width", width); }});
  draw_finish(wheel, write);
}

// ---- Sprockets, idlers and rollers

void WheelDetails::write_fixed(std::string_view key, const Value& value) {
  // Writes to the side under edit and then, with mirroring on, to the same slot on the other side
  // if a wheel stands there. For slot 2 with only two rollers opposite, 2 < 2 fails and the twin
  // is skipped. The edited side is not checked, because draw_fixed() has already brought the slot
  // into range.
  const Dict design = editor_.design;
  for (const int side : {editor_.side, 1 - editor_.side}) {
    const bool twin = side != editor_.side;
    const bool stands = view_.slot < TrackWheels::wheel_count(design, view_.role, side);
    if (twin && !(editor_.mirror_enabled && stands)) continue;
    const bool removes = value.kind() == Kind::NONE;
    // The last argument is true only when a value is to be stored; a removal has nothing that
    // would need a record.
    Dict wheel = TrackWheels::fixed_record(design.dict("running"), side, view_.role, view_.slot, !removes);
    if (removes)
      wheel.remove(key);
    else
      wheel.set(key, value);
  }
}

void WheelDetails::draw_fixed() {
  Column& page = editor_.sections();
  const Dict design = editor_.design;
  const int count = TrackWheels::wheel_count(design, view_.role, editor_.side);
  // This return must come before the clamp below, whose upper bound would be -1 with no wheels.
  if (count == 0) {
    const bool belt = TrackWheels::has_belt(design, editor_.side);
    UI::notice(page,
               view_.role == Role::ROLLER && belt ? "当前未安装托带轮。" : "装配本侧履带后可调整该轮组。");
    return;
  }
  // The slot may be left over from a side or arrangement with more wheels: slot 4 with three
  // wheels becomes 2.
  view_.slot = std::clamp(view_.slot, 0, count - 1);
  if (view_.role == Role::ROLLER) {
    UI::options(page, Edit::numbered(count, "托带轮"), view_.slot, [this](int slot) {
      view_.slot = slot;
      editor_.rebuild_form();
    }).set_name("ReturnRoller");
  }
  const Dict wheel = TrackWheels::fixed_record(design.dict("running"), editor_.side, view_.role, view_.slot);
  const Write write = [this](std::string_view key, const Value& value) { write_fixed(key, value); };
  draw_model(wheel, view_.slot);
  draw_fixed_size(wheel, write);
  draw_finish(wheel, write);
  // Offered only while the record holds a size of its own. Removing both keys restores the
  // defaults and leaves the position trims as they are.
  if (wheel.has("width") || wheel.has("radius")) {
    UI::button(page, "恢复默认轮组尺寸", [this] {
      for (const char* key : {"width", "radius"}) write_fixed(key, {});
      editor_.installed("已恢复轮组默认尺寸。");
    });
  }
}

void WheelDetails::draw_fixed_size(const Dict& wheel, const Write& write) {
  const Dict running = editor_.design.dict("running");
  const bool roller = view_.role == Role::ROLLER;
  // The radius that applies while the wheel has none of its own. The slider works in diameters and
  // the record in radii: a roller without a radius shows 0.34 m, and choosing 0.40 m stores 0.20.
  const double usual = roller                      ? 0.17
                       : view_.role == Role::DRIVE ? running.real("drive_radius")
                                                   : running.real("idler_radius");
  editor_.kit.slider({.title = "单轮直径",
                      .value = 2 * wheel.real("radius", usual),
                      .low = roller ? 0.18 : 0.44,
                      .high = roller ? 0.56 : 1.36,
                      .step = 0.02,
                      .unit = " m",
                      .apply = [write](double diameter) { write("radius", diameter / 2); }});
  editor_.kit.slider({.title = "单轮总宽",
                      .value = TrackWheels::fixed_width(running, wheel),
                      .low = 0.07,
                      .high = 0.91,
                      .unit = " m",
                      .apply = [write](double width) { write("width", width); }});
  static constexpr FieldSpec TRIMS[]{{"z_trim", "前后偏移"}, {"y_trim", "高度偏移"}, {"x_trim", "横向偏移"}};
  for (const FieldSpec& trim : TRIMS) {
    editor_.kit.slider({.title = std::string(trim.title),
                        .value = wheel.real(trim.key),
                        .low = -0.36,
                        .high = 0.36,
                        .unit = " m",
                        .apply = [write, key = trim.key](double meters) { write(key, meters); }});
  }
}

}  // namespace tess
