#pragma once

// What of the vehicle lies under a place on the screen. All answer by what is shown, and
// nothing without a vehicle.

#include <vector>

#include "workshop/hall/workshop_space.hpp"

namespace tess {

// The nearest thing of any kind; `through_armor`: as if the vehicle were cut open.
ScenePick pick_part(const WorkshopSpace& space, const Vec2& at, bool through_armor = false);
// Of `armor`, but for composite modules; through everything else. For a page that wants nothing but added
// plates. Those of the game take whatever is nearest, by pick_part().
ScenePick pick_addon(const WorkshopSpace& space, const Vec2& at);
// The structure's armour: the outer skin from both sides, or the walls of the open cabins.
ScenePick pick_armor(const WorkshopSpace& space, const Vec2& at, const VehicleSight& sight);
inline ScenePick pick_armor(const WorkshopSpace& space, const Vec2& at) {
  return pick_armor(space, at, space.sight());
}

// All parts that can be picked, one entry for each of their nodes that can be seen.
std::vector<ScenePick> pickable_parts(const WorkshopSpace& space);

// The boxes of parts that an analysis names, vehicle space; `collection` may also be "hull",
// "turrets", "armor" or "tracks".
struct PartName {
  std::string collection;
  int index = 0, side = -1;
};
std::vector<Box> engineering_bounds(const WorkshopSpace& space, const std::vector<PartName>& parts);

}  // namespace tess
