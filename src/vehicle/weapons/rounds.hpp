#pragma once

// Round kinds and the record of one fired round.

#include <optional>
#include <string_view>

#include "engine/core/color.hpp"
#include "engine/core/math.hpp"

namespace tess {

// Designs and messages name a kind by its text, see Arms::key and Arms::round_kind.
enum class RoundKind {
  AP,
  APCBC,
  APCR,
  HE,
  HEAT,
  APDS,
  APFSDS,
  HESH,
  SMOKE,
  APHE,
  AP_TRACER,
  MG,
  MG_AP,
  MG_TRACER
};

// One round on its way from the muzzle to whatever it strikes.
struct Round {
  RoundKind kind = RoundKind::AP;
  double caliber = 0;      // mm
  double speed = 0;        // m/s at the muzzle
  double drag = 0;         // 1/s
  double flight_mass = 0;  // kg
  double gravity_scale = 1;
  std::optional<double> flight_life;  // s; machine-gun rounds have none of their own
  double pen = 0;                     // mm of steel at muzzle speed
  double damage = 0;                  // points
  double impulse = 0;                 // N·s on the gun
  bool machine_gun = false;
  bool tracer = false;
  Color color;
  std::string_view flight_art;  // "flight_" + this is its model; empty for the generic shell

  // Set on the way.
  std::optional<int> auto_side;      // the feed lane that fired
  int shot_index = 0;                // of that lane
  std::optional<double> fuse_left;   // m that it still flies, once a delay fuse is armed
  std::optional<RoundKind> warhead;  // what reactive armour meets, when not `kind`
  double blast_factor = 0.7;         // of a fused round's burst
};

}  // namespace tess
