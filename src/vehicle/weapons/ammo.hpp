#pragma once

// Ammunition stowage: racks, single rounds on walls and the two autoloaders.

#include <map>
#include <optional>
#include <string_view>
#include <vector>

#include "vehicle/weapons/arms.hpp"

namespace tess {

enum class ModuleKind;

// One round in a module: its centre in the module's frame, lying along z with
// its tip at −z.
struct StowedRound {
  RoundKind kind{};
  Vec3 at{0.0};
  int cell = -1;     // autoloaders: the slot
  Basis basis{1.0};  // carousels: the slot's turn
};
using Magazine = std::vector<StowedRound>;  // in loading order

}  // namespace tess

namespace tess::Ammo {

inline constexpr Vec3 RACK_SIZE{0.66, 0.56, 0.67};  // m
// m of a side. The garage offers 1.8; racks of old vehicles have grown with what they held, up to
// 3.5 for a full load of the largest rounds.
inline constexpr double MAX_RACK = 4;
inline constexpr int MAX_LOAD = 120;
inline constexpr double CAROUSEL_TAIL = 0.468;

double caliber(const Dict& design, const Dict& part);  // mm, of the gun served
Vec3 dimensions(double mm, RoundKind kind);            // m: diameter, diameter, length
double mass(double mm, RoundKind kind);                // kg
Vec3 rack_size(const Dict& part);
Vec3 loader_size(ModuleKind loader, double mm);
Vec3 single_deck_carousel_size(double mm);

struct Grid {
  Vec3 pitch{0.0};  // m between cells
  std::array<int, 3> cells{};
  int capacity = 0;
};
Grid grid(const Dict& part, double mm, const Dict& gun = {});
int storage_limit(const Dict& part, double mm, const Dict& gun);
std::vector<RoundKind> mix_types(const Dict& part, const Dict& gun);
Magazine contents(const Dict& design, const Dict& part);

// A carousel stows projectile and charge apart; no kind means the charge.
Magazine loader_slots(ModuleKind loader, double mm);  // empty slots: kinds mean nothing
Vec3 carousel_piece_size(double mm, std::optional<RoundKind> projectile);
Transform carousel_piece_pose(const StowedRound& slot, const Vec3& size, const Vec3& charge, double deck,
                              bool upper);

}  // namespace tess::Ammo
