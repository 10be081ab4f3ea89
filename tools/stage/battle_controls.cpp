// What players touch in a battle, and where they arrange it.

#include "battle/map_selection.hpp"
#include "maps/map_scenes.hpp"
#include "pages.hpp"
#include "ui/kit/direction_pad.hpp"
#include "ui/kit/hit_feedback.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/touch_action.hpp"
#include "ui/pages/combat_layout_screen.hpp"

namespace tess {

namespace {

// Something like a landscape behind them.
Layer& battle(Stage& stage) {
  auto& layer = stage.add<Layer>("hud", 2);
  layer.add<ColorRect>({}, rgb(0x6d6f5c)).fill_parent();
  return layer;
}

// Sticks and pad have fixed places in the upper part; the action buttons flow in rows below them,
// in the order of the layout's table.
void show_controls(Stage& stage) {
  auto& hud = battle(stage);
  const auto place = [](Control& control, const Vec2& corner, const Vec2& size) {
    control.set_size(size);
    control.set_position(corner);
  };
  place(hud.add<Stick>("stick"), {40, 60}, {176, 176});
  place(hud.add<Stick>("small"), {260, 82}, {132, 132});
  place(hud.add<DirectionPad>("pad"), {440, 60}, {176, 176});
  Vec2 corner{40, 300};
  for (const auto& control : CombatLayout::CONTROLS) {
    const Vec2 size = control.geometry.size;
    // Steering is shown by the sticks above, so it gets no button.
    if (control.id == std::string_view("move")) continue;
    // A button that would pass 1200 starts a new row: at x = 1150 one of 100 would end at 1250, so
    // it goes to x = 40 and 114 further down. The step is fixed, so buttons must stay lower than
    // that.
    if (corner.x + size.x > 1200) corner = {40, corner.y + 114};
    auto& button = hud.add<TouchAction>(control.id, control.label);
    button.set_theme(UI::theme());
    place(button, corner, size);
    corner.x += size.x + 12;
  }
}

void show_hit(Stage& stage, HitGrade grade) {
  // The grade is offered at once, without any shot, so the badge's time runs from the start of the
  // page.
  battle(stage).add<HitFeedback>().offer(grade);
}

void show_maps(Stage& stage) {
  // Must come before the selection is made, as it comes before a map is looked up in
  // battlefield.cpp.
  join_maps();
  std::vector<StoredVehicle> vehicles;
  // Only the names are filled in; no design is loaded for them.
  for (const char* name : {"突击坦克", "支援坦克歼击车", "多用途突击坦克（改进型）"})
    vehicles.push_back({.name = name});
  stage.add<MapSelection>({}, vehicles);
}

const Page CONTROLS{"battle-controls", "stick, direction pad and action buttons", show_controls};
const Page HIT{"hit", "the badge after a hit; --wait 0.3",
               [](Stage& stage) { show_hit(stage, HitGrade::HIT); }};
const Page DAMAGED{"hit-damaged", "… that damaged something",
                   [](Stage& stage) { show_hit(stage, HitGrade::DAMAGED); }};
const Page DESTROYED{"hit-destroyed", "… that destroyed its target",
                     [](Stage& stage) { show_hit(stage, HitGrade::DESTROYED); }};
const Page MAPS{"maps", "where and with what to drive freely", show_maps};
const Page LAYOUT{"combat-layout", "where the controls of a battle stand",
                  [](Stage& stage) { stage.add<CombatLayoutScreen>(); }};

}  // namespace

}  // namespace tess
