// What shots do where they arrive. Armour that holds rings; armour that is pierced tears.

#include <cmath>

#include "engine/core/math.hpp"

#include "sounds/outdoors.hpp"
#include "sounds/recording.hpp"
#include "sounds/sounds.hpp"

namespace tess {

namespace {

// Shared by make_armor_stop, make_penetration, make_dart, make_jet and make_scab, so a change here
// is heard in five sounds. The ricochet and the wreck bring plates of their own.
constexpr Plate ARMOR = {0.08, 2.2, 1.3};

// ---- Vehicles

void make_armor_stop() {
  Recording sound(201);
  sound.add(plate(ARMOR, 0.14, 0.85));
  sound.add(puff(sound.random, {0.2, 6, 900, 12000, 3000}), 0.9);
  sound.add(thump(160, 100, 30), 0.4);
  // Press comes after the three layers, so it works on their sum. Makers that add a layer after
  // press keep that layer out of it.
  sound.press(1.6);
  sound.save("armor_stop", -1);
}

// The shot tumbles away: its whine sinks and beats ever slower.
Samples tumbling_shot() {
  constexpr double LENGTH = 0.9;
  Samples out(std::size_t(LENGTH * SOUND_RATE));
  double note = 0, tumble = 0;
  for (std::size_t i = 0; i < out.size(); ++i) {
    const double t = double(i) / SOUND_RATE;
    // The phase is summed step by step because the pitch moves: sin(TAU * hz * t) with a falling
    // hz would sink too far. The whine starts at 950 + 2600 = 3550 Hz and is near 1030 Hz after
    // 0.9 s.
    note += TAU * (950 + 2600 * std::exp(-t / 0.26)) / SOUND_RATE;
    // The beat slows in the same way, from 83 Hz to about 40 Hz at the end.
    tumble += TAU * (38 + 45 * std::exp(-t / 0.3)) / SOUND_RATE;
    // A rise over 12 ms keeps the start from clicking. The exponential alone would leave about 2 %
    // at LENGTH, so a straight line takes the rest down to zero.
    const double swell = std::min(1.0, t / 0.012) * std::exp(-t / 0.24) * (1 - t / LENGTH);
    // The beat moves the level between 0.3 and 1, so the whine never drops out between two beats.
    out[i] = (std::sin(note) + 0.4 * std::sin(2 * note)) * (0.65 + 0.35 * std::sin(tumble)) * swell;
  }
  return out;
}

void make_ricochet() {
  Recording sound(202);
  sound.add(plate({0.05, 1.6, 0.9}, 0.1, 0.45));
  sound.add(puff(sound.random, {0.1, 5, 1500, 13000, 5000}), 0.5);
  // Begins 4 ms after the strike, so the blow comes first and the whine grows out of it.
  sound.add(tumbling_shot(), 0.38, 0.004);
  sound.save("ricochet", -1);
}

void make_penetration() {
  Recording sound(203);
  sound.add(plate(ARMOR, 0.3, 0.28));
  sound.add(puff(sound.random, {1, 50, 250, 5500, 700}), 0.9);
  sound.add(thump(140, 75, 40), 0.6);
  sound.press(2.2);
  // Grains come after press and 25 ms late: they trail the blow and are not squeezed together with
  // it.
  sound.add(grains(sound.random, {.low = 1500, .high = 7000, .length = 280}), 0.28, 0.025);
  sound.save("penetration", -1);
}

void make_fragments() {
  Recording sound(204);
  sound.add(puff(sound.random, {0.2, 5, 1500, 11000, 4000}), 0.5);
  sound.add(grains(sound.random, {.low = 1300, .high = 8000, .length = 420}));
  sound.save("fragments", -1);
}

// ---- What the charge or core of a shell does

void make_dart() {
  Recording sound(210);
  sound.add(plate(ARMOR, 0.05, 0.5));
  sound.add(puff(sound.random, {0.1, 12, 2200, 16000, 5000}));
  sound.add(wave(0.3), 0.9);
  sound.press(1.7);
  sound.save("terminal_dart", -1);
}

void make_jet() {
  Recording sound(211);
  sound.add(wave(1.2));
  sound.add(puff(sound.random, {0.5, 40, 1400, 12000, 2500}), 0.7);
  sound.add(plate(ARMOR, 0.15, 0.4), 0.45);
  sound.add(thump(140, 75, 30), 0.5);
  sound.press(2);
  sound.save("terminal_jet", -1);
}

void make_scab() {
  Recording sound(212);
  sound.add(wave(2.6));
  sound.add(plate(ARMOR, 1.1, 0.7));
  sound.add(puff(sound.random, {1, 50, 120, 2200, 400}), 0.7);
  sound.press(2.2);
  sound.save("terminal_scab", -1);
}

void make_burst() {
  Recording sound(213);
  sound.add(wave(3.2));
  sound.add(puff(sound.random, {1, 90, 90, 5000, 400}), 0.9);
  sound.add(thump(105, 55, 45), 0.5);
  sound.press(2.4);
  sound.add(grains(sound.random, {.low = 900, .high = 5000, .length = 600, .rate = 60}), 0.14, 0.06);
  sound.save("terminal_burst", -1);
}

// ---- The ground and what stands on it

void make_earth() {
  Recording sound(220);
  sound.add(thump(125, 65, 35));
  sound.add(puff(sound.random, {0.8, 40, 90, 1800, 350}), 0.9);
  sound.press(1.8);
  sound.add(puff(sound.random, {120, 200, 150, 1100, 700}), 0.12, 0.05);  // clods that come down
  sound.save("earth_hit", -1);
}

void make_sand() {
  Recording sound(221);
  sound.add(puff(sound.random, {2, 60, 200, 3500, 800}));
  sound.add(thump(95, 60, 30), 0.4);
  sound.press(1.3);
  sound.add(puff(sound.random, {150, 200, 1800, 7000, 5000}), 0.12);
  sound.save("sand_hit", -1);
}

void make_stone() {
  Recording sound(222);
  sound.add(body({540, 980, 1730, 2900, 4600}, 50, 15));
  sound.add(puff(sound.random, {0.2, 15, 600, 10000, 2500}));
  sound.add(thump(140, 80, 30), 0.7);
  sound.press(1.5);
  sound.add(grains(sound.random, {.low = 900, .high = 4500, .length = 700, .rate = 70}), 0.25, 0.04);
  sound.save("stone_hit", -1);
}

void make_hard() {
  Recording sound(223);
  sound.add(body({640, 1240, 2210, 3890}, 120, 50));
  sound.add(puff(sound.random, {0.1, 10, 1200, 13000, 4000}));
  sound.add(thump(150, 90, 25), 0.6);
  sound.press(1.5);
  sound.save("hard_impact", -1);
}

void make_wood() {
  constexpr int CRACKS = 6;
  Recording sound(224);
  sound.add(body({185, 410, 760, 1320}, 120, 45));
  sound.add(puff(sound.random, {0.2, 8, 500, 7000, 1500}), 0.7);
  for (int i = 0; i < CRACKS; ++i) {
    // The cracks come ever further apart: without the random factor they lie at about 0, 10, 26,
    // 45, 68 and 93 ms. The factor of 0.85 to 1.15 is too small to swap two neighbours, and the
    // first crack stays at 0 whatever is drawn.
    const double at = 0.12 * std::pow(double(i) / CRACKS, 1.4) * sound.random.real(0.85, 1.15);
    // Each crack has 0.82 of the level before it, from 0.8 for the first down to about 0.3 for the
    // sixth.
    sound.add(puff(sound.random, {0.1, 2, 900, 9000, 3000}), 0.8 * std::pow(0.82, i), at);
  }
  sound.save("wood_hit", -1);
}

void make_water() {
  constexpr int BUBBLES = 26;
  Recording sound(225);
  sound.add(puff(sound.random, {1, 30, 200, 4500, 900}));
  sound.add(thump(110, 60, 40), 0.6);
  sound.press(1.5);
  for (int i = 0; i < BUBBLES; ++i) {
    // Chance sits in the exponent, so bubbles spread evenly over the octaves and not over the
    // hertz: a draw of 0 gives 260 Hz, 0.5 gives about 581 Hz and 1 would give 1300 Hz.
    const double hz = 260 * std::pow(5, sound.random.real());
    // The power of 1.4 crowds the bubbles towards the start: a draw of 0.5 lands at about 0.27 s,
    // not at 0.33 s, the middle of the span.
    sound.add(bubble(hz), 0.2 * sound.random.real(0.4, 1), 0.08 + 0.5 * std::pow(sound.random.real(), 1.4));
  }
  sound.add(puff(sound.random, {200, 250, 1500, 8000, 5000}), 0.2, 0.03);  // spray
  sound.save("water_hit", -1);
}

// ---- Explosions

void make_blast() {
  Recording sound(230);
  sound.add(wave(7));
  sound.add(puff(sound.random, {2, 160, 50, 2500, 250}));
  sound.add(thump(90, 50, 45), 0.6);
  sound.press(2.6);
  sound.add(rolling_echo(sound.random), 0.28, 0.02);
  sound.save("blast", -1);
}

// Powder burns up first; then everything goes at once.
void make_ammo_blast() {
  constexpr double SWELL = 0.2;
  Recording sound(231);
  Samples swell = puff(sound.random, {1, 1e4, 90, 900, 2600});
  // Cut or padded to exactly SWELL, so that the swell ends on the sample where the blast layers
  // begin.
  swell.resize(std::size_t(SWELL * SOUND_RATE));
  // Rises from zero to almost full level, slowly at first: halfway through it has reached only
  // 0.35.
  for (std::size_t i = 0; i < swell.size(); ++i) swell[i] *= std::pow(double(i) / double(swell.size()), 1.5);
  sound.add(swell, 0.5);
  // Whatever belongs to the explosion itself starts at SWELL or later. A new layer needs the same
  // offset, or it sounds while the powder still burns.
  sound.add(wave(11), 1, SWELL);
  sound.add(puff(sound.random, {3, 300, 45, 3000, 220}), 1, SWELL);
  sound.add(thump(80, 45, 45), 0.7, SWELL);
  sound.press(2.8);
  sound.add(rolling_echo(sound.random), 0.32, SWELL + 0.02);
  sound.add(grains(sound.random, {.low = 500, .high = 3000, .length = 1500, .rate = 30}), 0.1, SWELL + 0.3);
  sound.save("ammo_blast", -1);
}

void make_wreck_landing() {
  Recording sound(232);
  double level = 1;
  // The bounces follow each other faster, after 0.34, 0.20 and 0.11 s, while the level falls from
  // 1 to 0.42, 0.18 and 0.07.
  for (const double at : {0.0, 0.34, 0.54, 0.65}) {
    sound.add(plate({0.07, 1.8, 1.5}, 1.2, 0.6), level, at);
    sound.add(thump(95, 55, 45), level, at);
    sound.add(puff(sound.random, {1, 60, 100, 1800, 400}), 0.35 * level, at);
    level *= 0.42;
  }
  sound.save("wreck_landing", -1);
}

}  // namespace

void make_hits() {
  // The list works because the makers all have the same signature. A new one has to be entered
  // here as well, or it is never run.
  for (const auto make : {make_armor_stop, make_ricochet, make_penetration, make_fragments, make_dart,
                          make_jet, make_scab, make_burst, make_earth, make_sand, make_stone, make_hard,
                          make_wood, make_water, make_blast, make_ammo_blast, make_wreck_landing})
    make();
}

}  // namespace tess
