#pragma once

// Main guns: the barrel with its muzzle device, breech, recoil gear, the howitzer's
// pedestal and the drives that lay a gun.
//
// `muzzle()`, `muzzle_device()` and `breech_travel()` build nothing: a battle without pictures
// asks them too. How far a barrel recoils says `WeaponProfile::stroke`.

#include <array>
#include <string_view>

#include "engine/core/kind_table.hpp"
#include "vehicle/model/common/machined.hpp"
#include "vehicle/model/guns/weapon_lane.hpp"
#include "vehicle/modules/gun_parts.hpp"
#include "vehicle/weapons/mantlet.hpp"

namespace tess::GunArt {

// Values of a gun's `muzzle_device`.
enum Device { BY_PATTERN, NO_BRAKE, SINGLE_CHAMBER, DOUBLE_CHAMBER, RING_OF_PORTS };
inline constexpr PerKind<Device, std::string_view> MUZZLE_DEVICES({"随母胚", "无制退器", "单室双侧",
                                                                   "双室双侧", "环形多孔"});
Device muzzle_device(const Dict& gun);  // never BY_PATTERN
Muzzle muzzle(const Dict& gun);         // in the barrel's frame

// Adds to the node that recoils and answers the muzzle's marker. A rebuilt barrel needs an
// empty node.
Node3D& barrel(Node& slide, const Dict& gun, const Mantlet::Fit& fit, const Metals& metals);

struct Breech {
  Handle<Node3D> action;  // the mechanism, which opens for a new round
  int style = 0;          // of Arms::BREECHES
  Vec3 size{0.0};         // m, all of it
};
Breech breech(Node& block, const Design::GunPiece& piece, const Metals& metals);
// The mechanism's pose, 0 closed … 1 open.
Transform breech_travel(int style, const Vec3& size, double open);

// Answers the piston rods, which follow the barrel for a share of its way.
inline constexpr double ROD_TRAVEL = 0.82;
Node3D& recuperator(Node& block, const Design::GunPiece& piece, const Metals& metals);

// Below the mount of a howitzer that stands on the deck; `sunk`: so far down its ring meets a curved roof, m.
void howitzer_carriage(Node& mount, Node& turning, const Dict& gun, double sunk, const Metals& metals);

// Each fills a module's box.
void traverse_motor(Node& parent, const Vec3& size, const Metals& metals);
void elevation_motor(Node& parent, const Vec3& size, const Metals& metals);

}  // namespace tess::GunArt
