/*
 * Gives armour pages their pickers for material and joint, and a switch that colours the vehicle
 * by plate thickness. The switch flips selection.armor_heat and rebuilds the form, so
 * draw_thickness_switch() runs again and adds or omits the legend. show_thickness() passes the
 * same flag to the model and fills the label that the switch returned.
 */
#include "workshop/pages/armor_choices.hpp"

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/structure/armor.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

namespace {

class ColorStrip : public Control {
 public:
  ColorStrip() {
    set_touch(Touch::IGNORE);
    set_minimum_size({0, 10});
  }

 private:
  void draw(Canvas& canvas) override {
    // The ramp is sampled at both ends and the middle of a range from 0 to 1, so the legend needs
    // no vehicle.
    const Color stops[]{Armor::zone_color(0, {0, 1}), Armor::zone_color(0.5, {0, 1}),
                        Armor::zone_color(1, {0, 1})};
    canvas.gradient(bounds(), stops);
  }
};

}  // namespace

void draw_armor_choices(Workshop& editor, int material, int joint,
                        std::function<void(Armor::Column, int)> apply) {
  UI::options(editor.sections(), Armor::MATERIALS, material,
              [apply](int entry) { apply(Armor::MATERIAL, entry); });
  UI::options(editor.sections(), Armor::JOINTS, joint, [apply](int entry) { apply(Armor::JOINT, entry); });
}

Label* draw_thickness_switch(Workshop& editor) {
  Column& page = editor.sections();
  Button& button = UI::button(page, "厚度分布", [&editor] {
    editor.selection.armor_heat = !editor.selection.armor_heat;
    editor.rebuild_form();
    editor.refresh_preview();
  });
  button.set_toggles(true);
  button.set_on(editor.selection.armor_heat);
  if (!editor.selection.armor_heat) return nullptr;
  page.add<ColorStrip>("ThicknessLegend");
  return &UI::notice(page, "");
}

void show_thickness(Workshop& editor, Label* scale) {
  VehicleModel* model = editor.space().model();
  if (!model) return;
  model->armor_display.show_thickness(
      editor.selection.armor_heat,
      {.cutaway = editor.interior_open, .view = CutawayView(editor.interior_view)});
  // The model has been told by now, so a null scale, as returned while the switch is off, still
  // turns the colouring off.
  if (!scale) return;
  const Vec2 limits = StructuralArmor::limits(editor.context());
  scale->set_text(
      Text::format("薄 %.0f mm   ·   厚 %.0f mm\n颜色仅表示本车的相对厚度。", limits.x, limits.y));
}

}  // namespace tess
