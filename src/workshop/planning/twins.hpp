#pragma once

// What the files of Edit share: which parts are twins, and left for right.

#include <span>
#include <string_view>

#include "vehicle/design/record.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Edit {

inline constexpr double CENTER_LINE = 0.025;  // m: what lies nearer has no twin

inline double pair_of(const Dict& record) {
  return record.real("pair");  // 0 for none
}
double next_pair(const Array& items);

// The twin's place in the list, −1 for none. `before` is the record to look for it from, if not
// as it is now; `origin` is what its own x has to be moved by to be seen from the middle.
int part_peer(const Array& items, int index, double origin = 0, const Dict& before = {});

// The mirror partner of a turret or gun, or the same one.
inline int twin_turret(const Dict& design, int id) {
  return WeaponLayout::paired_id(design.array("turrets"), id);
}
inline int twin_gun(const Dict& design, int id) {
  return WeaponLayout::paired_id(design.array("guns"), id);
}

void negate(Dict record, std::string_view key);                    // a number, where there is one
void negate(Dict record, std::string_view key, std::size_t part);  // one of a list, where there is one
void mirror_angles(Dict record);
void mirror_shield(Dict gun);
void mirror_wall(Dict module);
inline void set_point(Dict record, const Vec3& at) {
  record.set("p", numbers(at));
}

bool sync_station(Dict design, std::string_view list, int index);
std::string remove_station(Dict design, std::string_view list, int index, bool mirror);

}  // namespace tess::Edit
