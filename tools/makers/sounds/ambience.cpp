// What is heard of a place when nothing happens there.

#include "kit/outputs.hpp"
#include "sounds/recording.hpp"
#include "sounds/sounds.hpp"

namespace tess {

namespace {

constexpr double BLEND = 2;  // seconds

// Air in the ducts of a large hall, and the fan that moves it.
void make_ventilation() {
  constexpr double SECONDS = 8;
  Recording sound(21);
  sound.air({.seconds = SECONDS + BLEND, .low = 60, .high = 190, .level = 1});
  sound.air({.seconds = SECONDS + BLEND, .low = 250, .high = 900, .level = 0.22});
  sound.air({.seconds = SECONDS + BLEND, .low = 1200, .high = 3800, .level = 0.03});
  save_output("assets/audio/ventilation.wav", sound.loop(SECONDS, -3));
}

// Open ground: wind that comes and goes.
void make_yard() {
  constexpr double SECONDS = 14;
  Recording sound(22);
  Random chance(23);
  sound.air({.seconds = SECONDS + BLEND, .low = 90, .high = 420, .level = 0.45});
  for (double at = 0; at < SECONDS - 3; at += chance.real(1.4, 2.8)) {
    const double high = chance.real(500, 1100);
    sound.scrape({.at = at,
                  .seconds = chance.real(3, 5),
                  .low = high / 4,
                  .high = high,
                  .level = chance.real(0.25, 0.6)});
  }
  save_output("assets/audio/yard.wav", sound.loop(SECONDS, -3));
}

}  // namespace

void make_ambience() {
  make_ventilation();
  make_yard();
}

}  // namespace tess
