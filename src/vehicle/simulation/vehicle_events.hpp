#pragma once

// Everything that a vehicle tells the world while it fights. The subjects on board emit
// through the one set that their vehicle has.

#include <string>
#include <string_view>

#include "engine/physics/body.hpp"
#include "engine/scene/signal.hpp"
#include "vehicle/damage/combat_result.hpp"

namespace tess {

struct Shot {
  Vec3 start{0.0}, velocity{0.0};  // in the world; the vehicle's own motion is in it
  Handle<Body> shooter;            // the round passes through it
  Round round;
  int gun = 0;  // 0: the bow machine gun
};

// Something that the crew may speak of.
struct CrewCue {
  std::string_view event;  // "reload_done" …
  int gun = 0;
  std::optional<RoundKind> ammo = {};
  bool automatic = false;  // an autoloader did it
  int seat = -1;
};

// A smoke grenade leaves its tube. In the world.
struct SmokeShot {
  Vec3 point{0.0}, direction{0.0}, velocity{0.0};
  int launcher = 0, tube = 0, group = 0;
};

struct VehicleEvents {
  Signal<const Shot&> fired;
  Signal<int, double> crew_hurt;  // seat, health left: 0 … 100
  Signal<const CrewCue&> crew_voice_event;
  Signal<int, bool> fire_changed;                     // module, whether it burns
  Signal<const Vec3&, bool> ammo_explosion;           // whether it was a catastrophe
  Signal<> ammunition_damaged;                        // stowed rounds were lost
  Signal<int, std::string_view> weapon_mechanical;    // gun; "breech_open", "shell_case" …
  Signal<Breakable, const Vec3&> mechanical_failure;  // what no longer works, and where
  Signal<const CombatResult&> combat_event;
  Signal<> destroyed;
  Signal<std::string_view> work_changed;  // what the crew does for its vehicle, as players read it
  Signal<bool, const Vec3&> work_stage;   // a piece of it begins: repair, else fire fighting; where
  Signal<const SmokeShot&> smoke_fired;
  Signal<const Vec3&> debris_landed;
};

}  // namespace tess
