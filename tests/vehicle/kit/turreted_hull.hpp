/*
 * Builds a blank design with one turret and measures armour panels, in total or just those marked
 * as ports.
 */
#pragma once

#include "vehicle/compiler/design.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

// A wide hull with a turret of that form on it.
inline Dict turreted_hull(int form = 1) {
  const Dict design = Design::blank();
  const Dict turret = WeaponLayout::new_turret();
  WeaponLayout::insert(design, "turrets", turret);
  // The turret is already in the design; changing the form through this handle changes it there.
  WeaponLayout::turret_form(turret, form);
  return design;
}

inline double area(std::span<const ArmorPanel> panels) {
  double sum = 0;
  for (const ArmorPanel& panel : panels) sum += Armor::area_center(panel.points, panel.triangles).area;
  return sum;
}

// Takes its list by value, so dropping the other panels leaves the caller's list whole.
inline double port_area(ArmorPanels panels) {
  std::erase_if(panels, [](const ArmorPanel& panel) { return !panel.port; });
  return area(panels);
}

}  // namespace tess
