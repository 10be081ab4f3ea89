#pragma once

// What a single shot looks like at the muzzle: flame, light, a ring of pressed air,
// embers, gas from the bore and from the ports of a brake, and dust that the blast
// sweeps off the ground. It also says how hard the shot shakes whoever fired it.
//
//   auto traits = GunFeedback::traits({.caliber = 100, .barrel = 5.2, .impulse = 900});
//   GunFeedback::fire(effects, {.muzzle = muzzle, .traits = traits, .ports = ports, .source = &hull});

#include <span>

#include "engine/physics/body.hpp"

namespace tess::GunFeedback {

struct Gun {
  double caliber = 75;      // mm
  double barrel = 3;        // its length, m
  double impulse = 4.3;     // of the cartridge
  bool autocannon = false;  // below 20 mm it is a machine gun all the same
  bool brake = false;       // the muzzle has ports
  int shot = 0;             // counts the rounds fired
};

enum Style { MAIN_GUN, AUTOCANNON, LIGHT_MACHINE_GUN, HEAVY_MACHINE_GUN };
struct Traits {
  Style style = MAIN_GUN;
  double size = 0;                        // of flame, smoke and light
  double flash_time = 0, smoke_time = 0;  // s
  int smoke_count = 0;                    // puffs; many shots of a burst leave none
  double shake = 0, shake_time = 0;       // of the camera; s
  double gas = 0;                         // how hard it blows
  bool dust = false;                      // sweeps the ground
};
Traits traits(const Gun& gun);

struct Port {
  Vec3 offset{0.0}, direction{0.0};  // from the muzzle, in its frame
};
struct Shot {
  Transform muzzle;  // at the end of the bore, which looks along −z
  Traits traits;
  std::span<const Port> ports = {};
  Handle<Body> source = {};  // the shooter; the blast passes it by
  bool allow_light = true;
  double gas_detail = 1;  // 0 … 1: less for the shots of others far away
};
void fire(Node& parent, const Shot& shot);

void prepare(Node& scene, Style style);  // while loading, so that the first shot costs no more than others

}  // namespace tess::GunFeedback
