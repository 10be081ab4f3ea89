// What breaks in a vehicle, what burns, and how its crew helps itself.

#include <cmath>

#include "sounds/filters.hpp"
#include "sounds/recording.hpp"
#include "sounds/ring.hpp"
#include "sounds/sounds.hpp"

namespace tess {

namespace {

// ---- Failures

// A pin snaps, and the track runs off its wheels, link by link.
void make_track_break() {
  constexpr int LINKS = 14;
  Recording sound(301);
  sound.add(puff(sound.random, {0.1, 12, 900, 12000, 2500}));
  sound.add(plate({0.06, 0.5, 0.3}, 0.2, 0.2), 0.8);
  sound.add(thump(130, 70, 40), 0.9);
  // The old gap is added before the gap grows, so links fall at 0.06, 0.09, 0.132 and 0.186 s and
  // the last at 1.386 s, ever further apart.
  double at = 0.06, gap = 0.03;
  for (int i = 0; i < LINKS; ++i, at += gap, gap += 0.012) {
    // One factor turns all four partials, so a link changes its size but not its character. The
    // level sinks from 0.65 to 0.33 at the last link.
    const double pitch = sound.random.real(0.94, 1.06), level = 0.65 * std::pow(0.95, i);
    sound.add(body({420 * pitch, 1130 * pitch, 2060 * pitch, 3470 * pitch}, 60, 20), level, at);
    sound.add(thump(110, 80, 14), 0.4 * level, at);
  }
  sound.save("track_break", -3);
}

// A rod lets go: it knocks round and round until the engine stands, and steam escapes.
void make_engine_break() {
  constexpr int KNOCKS = 9;
  Recording sound(302);
  sound.add(puff(sound.random, {0.3, 25, 300, 8000, 1200}), 0.6);
  // Each gap is 1.2 times the one before: knocks at 0, 0.075, 0.165, 0.273 s and so on, the ninth
  // at 1.24 s with 0.3 of the first one's level.
  double at = 0, gap = 0.075, level = 1;
  for (int i = 0; i < KNOCKS; ++i, at += gap, gap *= 1.2, level *= 0.86) {
    sound.add(plate({0.06, 0.7, 0.5}, i % 2 ? 0.9 : 0.4, 0.18), level, at);
    sound.add(thump(120, 75, 28), 0.6 * level, at);
  }
  sound.add(puff(sound.random, {160, 520, 1600, 9000, 3500}), 0.22, 0.2);
  sound.save("engine_break", -6);
}

void make_tire_puncture() {
  Recording sound(303);
  sound.add(wave(0.9, false));
  sound.add(puff(sound.random, {10, 450, 700, 7000, 1600}), 0.3);
  sound.save("tire_puncture", -3);
}

void make_module_break() {
  Recording sound(304);
  sound.add(body({480, 1130, 2290, 4100}, 160, 50));
  sound.add(puff(sound.random, {0.5, 25, 400, 6000, 1500}), 0.7);
  sound.add(grains(sound.random, {.low = 1200, .high = 6000, .length = 260}), 0.3, 0.02);
  sound.save("module_break", -3);
}

// A tank drives over a car: sheet after sheet folds, and its windows burst.
void make_car_crush() {
  constexpr int FOLDS = 11;
  Recording sound(305);
  double at = 0, level = 1;
  // Steps of 0.025 to 0.075 s put the last fold between 0.25 and 0.75 s. Pitch, puff and step draw
  // from one generator, so another draw in this loop changes whatever is drawn after it.
  for (int i = 0; i < FOLDS; ++i, at += sound.random.real(0.025, 0.075), level *= 0.88) {
    const double pitch = sound.random.real(0.75, 1.2);
    sound.add(body({230 * pitch, 610 * pitch, 1340 * pitch, 2480 * pitch}, 55, 18), level, at);
    sound.add(puff(sound.random, {1, 25, 350, 5500, 1200}), 0.7 * level, at);
  }
  sound.add(thump(105, 55, 70), 0.9);
  // Pressed before the glass is added: the sheets and the thump are squeezed together, while the
  // splinters stay as they are.
  sound.press(2);
  sound.add(grains(sound.random, {.low = 3000, .high = 9500, .length = 600, .rate = 150}), 0.4, 0.04);
  sound.save("car_crush", -1);
}

// ---- Work

void make_repair_work() {
  constexpr int NOTCHES = 7;
  Recording sound(310);
  for (int i = 0; i < NOTCHES; ++i) {
    // The jitter isn't carried on from notch to notch, so the beat holds: the seventh falls at
    // 0.45 to 0.456 s.
    const double at = i * 0.075 + sound.random.real(0, 0.006);
    sound.add(body({1380, 2650, 4420}, 35, 14), 0.4 * sound.random.real(0.85, 1.1), at);
    sound.add(puff(sound.random, {0.1, 2, 2500, 12000, 6000}), 0.16, at);
  }
  for (const auto& [at, force] : {std::pair{0.72, 1.0}, {1.06, 0.85}}) {
    sound.add(plate({0.05, 0.6, 0.35}, 0.3, 0.28), force, at);
    sound.add(body({910, 2140, 3980}, 130, 50), 0.4 * force, at);
    sound.add(thump(140, 95, 18), 0.4 * force, at);
  }
  sound.save("repair_work", -3);
}

void make_extinguisher() {
  Recording sound(311);
  Samples spray = puff(sound.random, {30, 900, 1100, 9000, 4500});
  // Done to the spray before it is added, so that the valve doesn't tremble with it: 17 swings a
  // second, between 0.84 and 1.16.
  for (std::size_t i = 0; i < spray.size(); ++i)
    spray[i] *= 1 + 0.16 * std::sin(TAU * 17 * double(i) / SOUND_RATE);
  sound.add(body({1250, 2900}, 40, 20), 0.25);  // its valve
  sound.add(spray, 1, 0.02);
  sound.save("extinguish_spray", -8);
}

// ---- Fire

void make_ignition() {
  Recording sound(320);
  sound.add(puff(sound.random, {90, 260, 110, 500, 1300}));
  sound.add(grains(sound.random, {.low = 1500, .high = 6000, .length = 500, .rate = 25}), 0.12, 0.15);
  sound.save("fire_ignite", -8);
}

// Flames roar and gust, and now and then something bursts in them, a quarter of it in fours.
void make_fire() {
  constexpr double SECONDS = 6, CRACKLES = 11;
  Random random(321);
  // Takes the ring by value and gives it back shaped. The exponent keeps the gain above zero: at
  // depth 0.75 a gust of 1 makes 2.1 times, one of -1 makes 0.47. Each call draws its own Wander,
  // so the layers swell apart from each other.
  const auto gusts = [&](Ring ring, double turns, double depth) {
    const Wander gust(random, turns);
    ring.shape([&](double t) { return std::exp(depth * gust(t)); });
    return ring;
  };
  Ring fire = gusts(Ring::noise(SECONDS, random, 45, 190), 14, 0.75);
  fire.set_power();
  fire.mix(gusts(Ring::noise(SECONDS, random, 200, 1300), 22, 0.55), 0.45);
  fire.mix(gusts(Ring::noise(SECONDS, random, 1500, 7000), 30, 0.5), 0.12);
  Ring crackle(SECONDS);
  for (int i = 0; i < int(SECONDS * CRACKLES); ++i) {
    double at = random.real(0, SECONDS);
    // Later pops of a four may start up to 0.105 s beyond SECONDS, which Ring::add has to take.
    for (int left = random.chance(0.25) ? 4 : 1; left > 0; --left, at += random.real(0.008, 0.035)) {
      crackle.add(grain(random, 900, 5500), at);
      // Ring::add takes the time before the level; Recording::add, used above, takes the level
      // first.
      crackle.add(puff(random, {0.05, 1.2, 1500, 12000, 5000}), at, 0.8);
    }
  }
  fire.mix(crackle, 0.28);
  fire.press(2.6);
  fire.save("fire_loop", -18);
}

}  // namespace

void make_breakdowns() {
  // Each maker has its own seed and generator, so their order doesn't matter, and one can be added
  // or dropped without changing the others.
  for (const auto make : {make_track_break, make_engine_break, make_tire_puncture, make_module_break,
                          make_car_crush, make_repair_work, make_extinguisher, make_ignition, make_fire})
    make();
}

}  // namespace tess
