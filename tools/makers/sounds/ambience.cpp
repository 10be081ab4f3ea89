// What is heard of a place when nothing happens there.

#include "sounds/outdoors.hpp"
#include "sounds/sounds.hpp"

namespace tess {

namespace {

// Air in the ducts of a large hall, and the fan that moves it.
void make_ventilation() {
  constexpr double SECONDS = 9;
  Random random(21);
  Ring air = Ring::noise(SECONDS, random, 60, 190);
  air.mix(Ring::noise(SECONDS, random, 250, 900), 0.3);
  air.mix(Ring::noise(SECONDS, random, 1200, 3800), 0.05);
  const Wander draught(random, 4);
  air.shape([&](double t) { return 1 + 0.12 * draught(t); });
  air.press(3);
  air.save("ventilation", -14);
}

void make_yard() {
  constexpr double SECONDS = 16;
  Random random(22);
  Ring yard = Ring::noise(SECONDS, random, 90, 420);
  yard.mix(wind(SECONDS, random, 330, 0.6), 0.9);
  yard.mix(Ring::noise(SECONDS, random, 2500, 7000), 0.03);  // grass
  yard.press(2.2);
  yard.save("yard", -14);
}

}  // namespace

void make_ambience() {
  make_ventilation();
  make_yard();
}

}  // namespace tess
