#pragma once

// What a gun can do where it is mounted, and how fast turrets turn.
//
// The compiler builds a profile for every gun, inspects the design, measures the
// crew, completes the profiles, then asks for each turret's traverse.

#include <array>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"
#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/gun_clearance.hpp"

namespace tess {

// The gun's own figures, as far as its mount leaves them, and what the mount adds.
struct WeaponProfile : GunProfile {
  // Room and limits
  bool restricted = false;                  // the mount is cramped
  std::vector<std::string> limits;          // what limits it, for the player
  double nominal_stroke = 0;                // m as designed; `stroke` is what the surroundings allow
  Shared<GunClearance::Context> clearance;  // to find the stroke at another aim; none when not measured
  Vec2 yaw_arc{0.0};  // °, to the right (negative) and left; 0, 0 when fixed in its mount
  bool rigid = false;
  bool on_armor = true;  // the bore meets an armour face, or the weapon stands outside

  // Recoil
  double recovery = 0;         // s for the parts to return
  double kick_hold = 0;        // s to peak travel
  double return_curve = 0;     // exponent
  double recoil_transfer = 0;  // share of the impulse that reaches the hull

  // Weight; centres in the gun frame. `mass` counts gun, shield and frame.
  double bare_mass = 0;
  double shield_mass = 0, shield_mm = 0;
  double frame_mass = 0, frame_mm = 0;
  Vec3 shield_center{0.0}, frame_center{0.0}, gun_center{0.0};
  std::string mantlet_status;
  double pitch_load = 0;      // kg·m² about the trunnion
  double imbalance = 0;       // kg·m along the bore
  double chamber_volume = 0;  // m³ that the breech takes from the compartment

  // Laying
  int pitch_owner = 0;                     // the gun whose elevation it shares
  int drive = -1;                          // module of its elevation drive
  double group_load = 0;                   // kg·m² of all that elevate together
  double hand_elevate_rate = 0;            // °/s
  double elevate_rate = 0;                 // °/s with its drive
  double fixed_traverse_rate = 0;          // °/s within its own arc
  std::array<int, 2> stabilizers{-1, -1};  // modules: azimuth, elevation

  // Loading
  bool split_load = false;
  int autoloader = -1;               // module
  double ready_reload = 0;           // s with the full crew
  std::vector<int> feed_capacities;  // rounds a lane
};
using Weapons = std::map<int, WeaponProfile>;  // by gun id

struct TraverseProfile {
  int drive = -1;               // module
  double speed = 0;             // °/s with the drive
  double hand_speed = 0;        // °/s; 0 when the turret does not turn
  double inertia = 0;           // kg·m² about the ring's axis
  double mass = 0;              // kg
  std::optional<double> accel;  // °/s², when composite modules ride on the turret
};

}  // namespace tess

namespace tess::Design {

WeaponProfile weapon_profile(const DesignContext& context, const Dict& gun);
Weapons weapon_profiles(const DesignContext& context);  // of all guns
void finish_fire_controls(const DesignContext& context, Weapons& weapons, std::span<const CrewMember> roster);
int autocannon_capacity(const DesignContext& context, const Dict& gun, int lane);  // rounds that fit inside

// `weights` are the turret shell's mass samples in turret space.
TraverseProfile traverse_profile(const DesignContext& context, const Dict& turret,
                                 std::span<const MassSample> weights, const Weapons& weapons);

struct LoadingCare {
  double condition = 1, coordination = 1, supply = 1;
};
double loading_time(const WeaponProfile& profile, RoundKind round, const Staffing::GunRates& rates,
                    const LoadingCare& care = {});                                // s
double rack_handling(const DesignContext& context, const Dict& gun, int module);  // 1 … 1.31, by distance

}  // namespace tess::Design
