#pragma once

// How each kind of round looks in flight and where it strikes.

#include <string_view>

#include "engine/render/mesh.hpp"
#include "vehicle/damage/combat_result.hpp"

namespace tess::Style {

struct Flight {
  Color tint;
  double length = 0;   // s: the streak is as long as the round flies in it
  double longest = 0;  // m
  double radius = 1;   // factor
};
Flight flight(RoundKind kind, const Color& tint);  // `tint` for rounds without a colour of their own

struct Contact {
  Color glint;
  double spread = 67;  // ° of the sparks
  double pitch = 1;    // of the sound
};
Contact kinetic_contact(RoundKind kind);

// In body units: calibres across, `slenderness` of them along, nose towards −z. For kinds without a
// model file.
MeshRef legacy_mesh(RoundKind kind);
double slenderness(RoundKind kind);
bool sheds_carrier(RoundKind kind);  // in front of the muzzle

// What an effect inside a vehicle is called.
std::string_view effect_label(EffectKind kind);

}  // namespace tess::Style
