#pragma once

// The families of sounds.

#include <string>

namespace tess {

void make_interface_sounds();  // menus, workshop and what confirms a hit
void make_ambience();          // backgrounds of places, as loops
void make_guns();              // shots and mechanics
void make_hits();              // where shots arrive
void make_breakdowns();        // failures, fire and the work against them
void make_running_gear();      // tracks, tyres, the ground under them, turret drives
void make_engines();
void make_weather();
void make_music();
void make_voices(const std::string& language);  // of the crews

}  // namespace tess
