#pragma once

#include <span>

#include "vehicle/compiler/design.hpp"
#include "vehicle/design/issue.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/running/wheels.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

// A hull template on tracks, with a turret (id 1) and a gun (id 2) in it.
inline Dict armed_hull(int hull) {
  Dict design = Design::hull_template(hull);
  WeaponLayout::insert(design, "turrets", WeaponLayout::new_turret());
  WeaponLayout::insert(design, "guns", WeaponLayout::new_gun(1));
  design.set("suspension", Array{true, true});
  design.set("tracks", Array{true, true});
  for (const int side : {0, 1})
    for (int i = 0; i < 3; ++i) Design::add_wheel(design, side);
  return design;
}

inline void add_modules(const Dict& design, std::initializer_list<ModuleKind> kinds) {
  for (const ModuleKind kind : kinds) Design::add_module(design, {.kind = kind});
}

// Puts in all that it needs to drive and fight.
inline Dict equipped(const Dict& design) {
  using enum ModuleKind;
  add_modules(design, {TRAVERSE_UNIT, ELEVATION_UNIT, DRIVER, GUNNER, COMMANDER, LOADER, ENGINE, GEARBOX,
                       RADIATOR, FUEL, AMMO});
  design.array("accessories").push(Dict{{"type", "exhaust_box"}, {"p", numbers(Vec3(0, 0, 3))}});
  return design;
}
inline Dict sample_tank(int hull = 1) {
  return equipped(armed_hull(hull));
}

// A line each; "!" before what blocks.
inline std::string texts(std::span<const Issue> issues) {
  std::string all;
  for (const Issue& issue : issues) all += (issue.blocking ? "! " : "") + issue.text + "\n";
  return all;
}

}  // namespace tess
