#pragma once

// The breech and recoil gear of a gun, and the room they sweep.

#include <array>
#include <map>
#include <vector>

#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess {
struct WeaponProfile;
}

namespace tess::Design {

struct GunPiece {
  Vec3 center{0.0}, size{0.0};        // m, gun frame
  int style = 0;                      // of Arms::BREECHES or RECUPERATORS
  std::string_view art;               // the family's own look; empty for rifled guns
  std::optional<double> cradle_axis;  // a twin cradle: how far its cylinders stand from the middle, m
};
struct GunPieces {
  GunPiece breech, recoil_unit;
};
GunPieces weapon_parts(const Dict& gun, const Dict& design);
// How the mass of a gun without its shield is spread: barrel, breech and recoil unit, gun frame.
std::array<MassSample, 3> gun_weights(const Dict& gun, const GunPieces& pieces, double mass);
Vec3 breech_point(const DesignContext& context, const Dict& gun);  // vehicle space, where crews load it

// Every gun's parts at depression, level and elevation, lengthened by the recoil:
// six entries a gun. Without profiles the gun records count. `aside`: also where
// guns turn to on their own mounts.
struct SweptBox {
  Box box;
  Transform pose;  // vehicle space
};
std::vector<SweptBox> gun_sweep_parts(const DesignContext& context,
                                      const std::map<int, WeaponProfile>& weapons = {}, bool aside = false);
std::vector<Box> gun_sweep(const DesignContext& context, const std::map<int, WeaponProfile>& weapons = {},
                           bool aside = false);

}  // namespace tess::Design
