#pragma once

// What the screens around a battle have in common.

#include "engine/ui/layer.hpp"
#include "maps/battle_maps.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

struct BattleKind;
struct Blueprint;
struct StoredVehicle;

namespace BattleUi {

// The sides, as the player sees them. Who belongs to neither sees the blue and the red one.
using UI::ENEMY, UI::FRIEND;

// ---- Maps

TextureRef map_preview(const BattleMaps::Entry& map);  // else its minimap; null without either
TextureRef minimap(const BattleMaps::Entry& map);
TextureRef preview_for_scene(std::string_view path);
TextureRef backdrop();  // of the first map that has a picture

// A picture behind all that is on the layer, darkened; without one the layer is dark.
void cover(Layer& layer, double shade, TextureRef picture);

// A picture and a few words about the map that is chosen in `choice`, whose entries are
// `maps`; null stands for no particular one. Without descriptions it hides where there is
// nothing to tell.
void map_detail(Node& parent, OptionPicker& choice, std::vector<const BattleMaps::Entry*> maps,
                bool show_description = false);

// ---- Vehicles

TextureRef vehicle_picture(const StoredVehicle& vehicle);  // null while there is none

struct VehicleCard {
  int slot = 0;                          // from 0
  const StoredVehicle* entry = nullptr;  // null: nothing is chosen
  const Blueprint* blueprint = nullptr;
  TextureRef picture;
  std::string state, action;  // what is the matter with it; the text of its button
  bool ready = false;         // for battle
  bool enabled = true, highlighted = false;
};
Button& vehicle_card(Node& parent, const VehicleCard& card, UI::Action select);  // its button

std::string aim_text(const BattleKind& kind);  // how a battle is won
std::string time_text(double seconds);         // "09:59"; begun seconds count whole

}  // namespace BattleUi
}  // namespace tess
