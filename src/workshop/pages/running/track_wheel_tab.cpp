/*
 * Edits the wheels of one side singly. The side chosen at the top governs everything below it, and
 * the role in view_ decides between the list of road wheels and the fixed wheels. Changes to a
 * road wheel are written to its record first, and the selection's component is synced after that,
 * so that it is taken from the new values.
 */
#include "workshop/pages/running/track_wheel_tab.hpp"

#include "ui/kit/widgets.hpp"
#include "vehicle/running/power.hpp"
#include "vehicle/running/wheels.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/planning/edit.hpp"

namespace tess {

void TrackWheelTab::draw() {
  UI::options(editor_.sections(), {"左侧轮组", "右侧轮组"}, editor_.side, [this](int side) {
    // The side is set first because look_from_side reads it. The index returns to 0 since the
    // other side may have fewer wheels, and only then is the form rebuilt.
    editor_.side = side;
    TrackGear::look_from_side(editor_);
    editor_.selected = 0;
    editor_.rebuild_form(true);
    editor_.selection.refresh();
  }).set_name("WheelSide");
  install_.draw();
  details_.draw_placement();
  // Road wheels have their own list and controls, so the part for fixed wheels below is skipped.
  if (view_.role == TrackWheels::Role::ROAD) return draw_road_wheels();
  if (view_.role == TrackWheels::Role::ROLLER) TrackGear::draw_roller_count(editor_);
  details_.draw_fixed();
}

void TrackWheelTab::add_wheel() {
  const Dict design = editor_.design;
  const std::size_t side = std::size_t(editor_.side);
  if (!design.array("suspension").flag(side)) return editor_.message("请先安装本侧悬挂。");
  // Nothing was added, so neither the selection nor the design changes further.
  if (!Design::add_wheel(design, editor_.side)) return;
  // The new wheel is taken to be the last in the list: with 6 wheels after adding, index 5 is
  // selected.
  editor_.selection.select(int(design.array("wheels").array(side).size()) - 1);
  editor_.selection.sync_component();
  editor_.installed("负重轮已装入本侧轮组的空位。", "mount");
}

void TrackWheelTab::draw_road_wheels() {
  UI::button(editor_.sections(), "加负重轮", [this] { add_wheel(); }).set_name("AddRoadWheel");
  const Array wheels = editor_.design.array("wheels").array(std::size_t(editor_.side));
  Dict wheel = editor_.kit.list(wheels, Edit::numbered(int(wheels.size()), "负重轮"));
  // The list is drawn even when empty, but there is then no wheel for the controls below to edit.
  if (wheels.empty()) return;
  details_.draw_road(wheel);
  draw_size(wheel);
  draw_place(wheel);
  // Offered only if the wheel has a width of its own; removing the key brings back the base width.
  if (wheel.has("width")) {
    UI::button(editor_.sections(), "恢复基础轮宽", [this, wheel]() mutable {
      wheel.remove("width");
      editor_.selection.sync_component();
      editor_.installed("已恢复基础轮宽。");
    });
  }
  editor_.kit.remove("拆除选中轮");
}

void TrackWheelTab::draw_size(Dict wheel) {
  if (wheel.text("model").empty()) {  // a classic one
    const std::int64_t base = editor_.design.dict("running").whole("wheel_style");
    // A wheel without its own style shows the one set for the whole gear.
    const int chosen = int(wheel.whole("style", base));
    UI::options(editor_.sections(), UI::names(Power::WHEELS), chosen, [this, wheel](int style) mutable {
      // The style brings its radius along, so a diameter set by hand is replaced. The form is
      // rebuilt afterwards to let the slider below start from the new value.
      wheel.merge({{"style", double(style)}, {"radius", Power::WHEELS[style].radius}});
      editor_.selection.sync_component();
      editor_.changed();
      editor_.rebuild_form();
    }).set_name("SingleWheelPreset");
  }
  editor_.kit.slider({.title = "单轮直径",
                      .value = 2 * wheel.real("radius"),
                      .low = 0.36,
                      .high = 1.3,
                      .step = 0.02,
                      .unit = " m",
                      .apply = [this, wheel](double diameter) mutable {
                        // Diameter on the slider, radius in the record: 0.36 m is stored as 0.18.
                        wheel.set("radius", diameter / 2);
                        editor_.selection.sync_component();
                      }});
}

// Builds one slider for each row. A key that the wheel lacks shows the row's usual value, such as
// 1 for spring_scale, and is written only once the slider is moved.
void TrackWheelTab::draw_place(Dict wheel) {
  static constexpr FieldSpec FIELDS[]{{"z", "前后位置 / 车长", -0.49, 0.49, 0.01},
                                      {"y", "轮轴高度偏移", -0.3, 0.3, 0.01, " m"},
                                      {"x_trim", "车轮侧向微调", -0.22, 0.22, 0.01, " m"},
                                      {"rest_trim", "单轮悬挂长度微调", -0.15, 0.16, 0.01, " m"},
                                      {"spring_scale", "单轮悬挂刚度倍率", 0.6, 1.8, 0.05, "", 1}};
  for (const FieldSpec& field : FIELDS) {
    SliderSpec spec = field.slider(wheel.real(field.key, field.usual));
    // The key is captured by value, as the callback runs after this loop has ended.
    spec.apply = [this, wheel, key = field.key](double value) mutable {
      wheel.set(key, value);
      editor_.selection.sync_component();
    };
    editor_.kit.slider(std::move(spec));
  }
}

}  // namespace tess
