#pragma once

// Kinds of rounds, what each of them is, and the record of one fired round.

#include <array>
#include <optional>
#include <string_view>

#include "engine/core/color.hpp"
#include "engine/core/math.hpp"
#include "vehicle/design/weapon_kind.hpp"

namespace tess {

// Their order means nothing. What a kind is stands in its row in rounds.cpp; how it looks in flight
// and where it strikes, in ballistics/terminal_style.cpp.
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

namespace tess::Arms {

// What a round does when it meets armour.
enum class TerminalFamily { PROJECTILE, DART, FUSED, JET, SCAB, BURST, SMOKE };

struct ImpactTraits {
  Vec2 bounce{0.0};          // obliquity at which ricochets begin and are certain
  double normalization = 0;  // share of it by which the round turns to the plate
  double body = 0;           // damage of direct strikes
  struct Spall {
    double reach = 0, spread = 0, strength = 0;  // m; tangent of the half angle
  } spall;
  double heat = 0;  // share of a hit that may start fires
};

// What a kind of round is.
struct RoundTraits {
  RoundKind kind{};
  std::string_view key, name;                  // its text in designs and messages; what players read
  int number = -1;                             // in messages of a battle, where it stays its own for good
  WeaponKind fired_by = WeaponKind::MAIN_GUN;  // the largest that does
  TerminalFamily family = TerminalFamily::PROJECTILE;
  enum Reactive { UNIMPEDED, AS_HEAT, AS_APFSDS, AS_APDS, AS_AP, AS_HESH } reactive = UNIMPEDED;
  bool explosive = false;  // in its rack too

  // Of 75 mm. Speed, penetration and impulse are factors on the gun's figures, and of a round for
  // machine guns only these count.
  struct Flight {
    double speed = 1, mass = 0, drag = 0, pen = 1, damage = 0, impulse = 1;  // kg, 1/s, points
    std::string_view color;
    bool tracer = false;
  } flight;
  ImpactTraits impact;

  // As it is stowed, likewise of 75 mm.
  struct Cartridge {
    double length = 0, diameter = 0, mass = 0;  // m; factor on the calibre; kg
    std::string_view paint = "44534a";
    std::array<double, 4> nose{1, 0.78, 0.34, 0.02};  // radius factors from the shoulder to the tip
    std::string_view projectile = "he";  // "carousel_projectile_" + this is its model without the charge
  } cartridge;
  std::string_view art;  // "flight_" and "round_" + this are its models; without, both are turned
};
const RoundTraits& round_traits(RoundKind kind);

}  // namespace tess::Arms
