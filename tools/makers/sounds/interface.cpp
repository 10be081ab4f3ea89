// Well-made small mechanics: detents, relays, latches and bolts. Short, dry and quiet.

#include "sounds/recording.hpp"
#include "sounds/sounds.hpp"

namespace tess {

namespace {

// ---- What is struck

// A steel ball that drops into its notch, in a knob of bakelite.
constexpr Mode DETENT[] = {
    {410, 0.026, 0.5}, {1480, 0.020, 0.8}, {2650, 0.016, 0.7}, {4150, 0.011, 0.45}, {6300, 0.007, 0.25}};
// The armature of a relay on its core.
constexpr Mode RELAY[] = {
    {265, 0.036, 1.0}, {920, 0.028, 0.8}, {2240, 0.018, 0.6}, {3720, 0.012, 0.35}, {5600, 0.008, 0.18}};
// A latch that falls into its plate.
constexpr Mode LATCH[] = {
    {168, 0.085, 1.3}, {625, 0.060, 0.8}, {1190, 0.050, 0.6}, {2080, 0.038, 0.4}, {3340, 0.026, 0.22}};
// Thick steel, well held.
constexpr Mode PLATE[] = {{112, 0.16, 1.5},  {305, 0.14, 1.0},   {735, 0.12, 0.6},
                          {1460, 0.09, 0.4}, {2740, 0.06, 0.22}, {4300, 0.035, 0.1}};
// A small steel bar that may ring.
constexpr Mode BAR[] = {{1046, 0.24, 1.0}, {2093, 0.15, 0.3}, {2883, 0.11, 0.22}, {5650, 0.05, 0.08}};

// Hard edges that meet.
void tick(Recording& sound, double at, double level) {
  sound.burst({.at = at, .seconds = 0.009, .low = 2400, .high = 11000, .level = level});
}

// ---- Menus

void make_click() {
  Recording sound(1);
  tick(sound, 0, 0.7);
  sound.strike(DETENT, {.force = 1, .contact = 0.14});
  tick(sound, 0.012, 0.2);
  sound.strike(DETENT, {.at = 0.012, .force = 0.35, .contact = 0.2, .pitch = 0.92});
  sound.save("ui_click", -6);
}

// Two notches, the second a little higher: something is taken up.
void make_choose() {
  Recording sound(2);
  tick(sound, 0, 0.25);
  sound.strike(RELAY, {.force = 0.7, .contact = 0.22});
  tick(sound, 0.026, 0.6);
  sound.strike(DETENT, {.at = 0.026, .force = 1, .contact = 0.15, .pitch = 1.12});
  sound.save("ui_choose", -6);
}

// The same the other way round, and softer.
void make_back() {
  Recording sound(3);
  tick(sound, 0, 0.4);
  sound.strike(DETENT, {.force = 1, .contact = 0.2, .pitch = 0.95});
  tick(sound, 0.03, 0.15);
  sound.strike(RELAY, {.at = 0.03, .force = 0.8, .contact = 0.36, .pitch = 0.84});
  sound.save("ui_back", -7);
}

// A latch slides home.
void make_save() {
  Recording sound(4);
  sound.scrape({.seconds = 0.07, .low = 1400, .high = 5200, .level = 0.35});
  sound.strike(DETENT, {.at = 0.052, .force = 0.4, .contact = 0.2});
  tick(sound, 0.062, 0.6);
  sound.strike(LATCH, {.at = 0.062, .force = 1, .contact = 0.28});
  tick(sound, 0.094, 0.2);
  sound.strike(RELAY, {.at = 0.094, .force = 0.35, .contact = 0.25, .pitch = 1.1});
  sound.save("ui_save", -5);
}

// A relay that will not hold: it falls off twice, dull and low.
void make_error() {
  Recording sound(5);
  for (const double at : {0.0, 0.095}) {
    tick(sound, at, 0.12);
    sound.strike(RELAY, {.at = at, .force = 1, .contact = 0.42, .pitch = 0.8, .ring = 1.5});
    sound.strike(LATCH, {.at = at + 0.003, .force = 0.5, .contact = 0.7, .pitch = 0.92, .ring = 0.7});
  }
  sound.save("ui_error", -8);
}

// ---- Workshop

// A part finds its place.
void make_snap() {
  Recording sound(6);
  tick(sound, 0, 0.6);
  sound.strike(DETENT, {.force = 0.8, .contact = 0.14, .pitch = 0.88});
  tick(sound, 0.007, 0.4);
  sound.strike(LATCH, {.at = 0.007, .force = 0.7, .contact = 0.2, .pitch = 1.35, .ring = 0.8});
  sound.save("dock_snap", -5);
}

// It is set down, and its bolt is drawn tight.
void make_mount() {
  Recording sound(7);
  sound.scrape({.seconds = 0.06, .low = 500, .high = 3000, .level = 0.4});
  tick(sound, 0.045, 0.5);
  sound.strike(PLATE, {.at = 0.045, .force = 0.8, .contact = 0.45});
  sound.strike(LATCH, {.at = 0.056, .force = 0.7, .contact = 0.25});
  for (int notch = 0; notch < 3; ++notch) {
    const double at = 0.17 + notch * 0.042;
    tick(sound, at, 0.3);
    sound.strike(DETENT, {.at = at, .force = 0.5, .contact = 0.18, .pitch = 0.8 + notch * 0.05});
  }
  sound.save("dock_mount", -4);
}

// The bolt gives way, and the part comes off its seat.
void make_remove() {
  Recording sound(8);
  for (int notch = 0; notch < 2; ++notch) {
    const double at = notch * 0.045;
    tick(sound, at, 0.3);
    sound.strike(DETENT, {.at = at, .force = 0.55, .contact = 0.18, .pitch = 0.88 - notch * 0.06});
  }
  tick(sound, 0.105, 0.3);
  sound.strike(LATCH, {.at = 0.105, .force = 1, .contact = 0.32, .pitch = 0.9});
  sound.scrape({.at = 0.1, .seconds = 0.13, .low = 450, .high = 2600, .level = 0.5});
  sound.save("dock_remove", -5);
}

// ---- A hit is confirmed: the stronger, the deeper and the longer

void make_hit() {
  Recording sound(9);
  tick(sound, 0, 0.5);
  sound.strike(RELAY, {.force = 0.5, .contact = 0.16, .pitch = 1.15});
  sound.strike(BAR, {.force = 0.5, .contact = 0.18, .ring = 0.55});
  sound.save("confirm_hit", -6);
}

void make_damaged() {
  Recording sound(10);
  tick(sound, 0, 0.6);
  sound.strike(LATCH, {.force = 0.8, .contact = 0.25});
  sound.strike(BAR, {.force = 0.5, .contact = 0.2, .pitch = 0.84, .ring = 0.8});
  tick(sound, 0.07, 0.4);
  sound.strike(BAR, {.at = 0.07, .force = 0.55, .contact = 0.18, .pitch = 1.12, .ring = 0.7});
  sound.save("confirm_damaged", -5);
}

void make_destroyed() {
  Recording sound(11);
  tick(sound, 0, 1);
  sound.strike(PLATE, {.force = 0.8, .contact = 0.6, .pitch = 0.8, .ring = 1.5});
  sound.burst({.at = 0.002, .seconds = 0.16, .low = 350, .high = 3500, .level = 1.2});
  sound.strike(BAR, {.at = 0.01, .force = 0.55, .contact = 0.25, .pitch = 0.561, .ring = 1.4});
  tick(sound, 0.09, 0.4);
  sound.strike(BAR, {.at = 0.09, .force = 0.6, .contact = 0.2, .pitch = 0.84, .ring = 1.3});
  sound.save("confirm_destroyed", -4);
}

}  // namespace

void make_interface_sounds() {
  for (const auto make : {make_click, make_choose, make_back, make_save, make_error, make_snap, make_mount,
                          make_remove, make_hit, make_damaged, make_destroyed})
    make();
}

}  // namespace tess
