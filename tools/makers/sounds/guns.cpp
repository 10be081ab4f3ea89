// Shots, and the mechanics of the guns.

#include "sounds/outdoors.hpp"
#include "sounds/recording.hpp"
#include "sounds/sounds.hpp"

namespace tess {

namespace {

// ---- The main gun, in layers that the game mixes by calibre

void make_crack() {
  Recording sound(101);
  sound.add(wave(0.9));
  sound.add(puff(sound.random, {0.3, 16, 900, 11000, 2500}), 0.8);
  sound.add(puff(sound.random, {2, 50, 300, 5000, 900}), 0.35);
  sound.press(1.8);
  sound.save("muzzle_crack", -1);
}

void make_body() {
  Recording sound(102);
  sound.add(gun_body(sound.random));
  sound.save("muzzle_body", -1);
}

void make_tail() {
  Recording sound(103);
  sound.add(rolling_echo(sound.random));
  sound.save("muzzle_tail", -3);
}

// The barrel runs back against its brake and comes to rest.
void make_recoil() {
  Recording sound(104);
  sound.add(plate({0.12, 0.9, 0.5}, 1.6, 0.16));
  sound.add(thump(120, 75, 35), 1.1);
  sound.add(puff(sound.random, {30, 70, 500, 3500, 1200}), 0.18);
  sound.add(plate({0.08, 0.6, 0.4}, 1.2, 0.12), 0.22, 0.21);
  sound.save("recoil", -3);
}

void make_muzzle_brake() {
  Recording sound(105);
  sound.add(puff(sound.random, {1, 30, 350, 7000, 900}));
  sound.add(puff(sound.random, {1, 30, 350, 7000, 900}), 0.6, 0.011);
  sound.press(1.5);
  sound.save("muzzle_brake", -3);
}

// ---- Small and automatic guns: short, since many of them overlap

struct MachineGun {
  const char* name;
  double wave;  // ms
  double low, thump;
  double action;  // how loud the bolt is
  double peak;    // dB
};
constexpr MachineGun MACHINE_GUNS[] = {
    {"mg42_shot", 0.38, 500, 190, 0.30, -1}, {"mg34_shot", 0.40, 420, 175, 0.24, -1},
    {"m2_shot", 0.95, 180, 96, 0.22, -3},    {"pkm_shot", 0.48, 330, 150, 0.16, -1},
    {"besa_shot", 0.42, 380, 165, 0.34, -1},
};

void make_machine_gun(const MachineGun& gun, int number) {
  Recording sound(110 + number);
  sound.add(wave(gun.wave));
  sound.add(puff(sound.random, {0.4, 12 + 22 * gun.wave, gun.low, 8000, 1200}), 0.85);
  sound.add(thump(gun.thump, gun.thump * 0.6, 20), 0.3);
  sound.press(2);
  sound.add(body({1150, 2380, 3900}, 70, 30), gun.action, 0.018);
  sound.save(gun.name, gun.peak);
}

void make_autocannon() {
  Recording shot(120);
  shot.add(wave(1.7));
  shot.add(puff(shot.random, {0.6, 45, 150, 6500, 700}), 0.9);
  shot.add(thump(130, 70, 30), 0.4);
  shot.press(2.2);
  shot.add(puff(shot.random, {20, 110, 90, 1400, 350}), 0.2);
  shot.save("autocannon_shot", -1);

  Recording cycle(121);
  cycle.add(plate({0.03, 0.35, 0.2}, 0.3, 0.07));
  cycle.add(body({620, 1490, 3120}, 90, 40), 0.7, 0.055);
  cycle.save("auto_cycle", -3);
}

// ---- The breech

// Steel that slides on oiled steel.
Samples slide(Random& random, double ms, double low, double high) {
  return puff(random, {ms * 0.4, ms * 0.35, low, high, high * 0.6});
}

// The wedge drops out of the way, and the case is thrown against it.
void make_breech_open() {
  Recording sound(130);
  sound.add(body({730, 1680, 3150}, 60, 25), 0.35);
  sound.add(slide(sound.random, 90, 500, 4200), 0.3, 0.01);
  sound.add(plate({0.07, 0.5, 0.3}, 0.9, 0.15), 1, 0.13);
  sound.add(thump(150, 95, 25), 0.5, 0.13);
  sound.add(body({980, 2240, 4100}, 120, 40), 0.22, 0.165);
  sound.save("breech_open", -3);
}

// It rises behind the round and locks: the heaviest of all sounds in the turret.
void make_breech_close() {
  Recording sound(131);
  sound.add(slide(sound.random, 70, 400, 3600), 0.3);
  sound.add(plate({0.1, 0.5, 0.3}, 0.5, 0.15), 1, 0.085);
  sound.add(thump(140, 80, 32), 0.8, 0.085);
  sound.add(body({1320, 2710, 4480}, 80, 30), 0.3, 0.118);
  sound.save("breech_close", -3);
}

// A round is pushed home: brass on steel, then its rim against the ring.
void make_load_round() {
  Recording sound(132);
  sound.add(body({820, 1530, 2480, 3900}, 180, 60), 0.3);
  sound.add(slide(sound.random, 230, 600, 5200), 0.35, 0.02);
  sound.add(body({760, 1420, 2310, 3650}, 240, 80), 0.35, 0.3);
  sound.add(plate({0.05, 0.5, 0.3}, 1.1, 0.15), 1, 0.3);
  sound.add(thump(125, 85, 28), 0.6, 0.3);
  sound.save("load_round", -3);
}

// The barrel runs out again, held back by its oil.
void make_return() {
  Recording sound(133);
  sound.add(slide(sound.random, 200, 250, 2600), 0.45);
  sound.add(plate({0.08, 0.5, 0.3}, 1.8, 0.15), 1, 0.26);
  sound.add(thump(110, 70, 40), 0.8, 0.26);
  sound.save("return", -3);
}

// An empty case falls, rings and comes to rest.
void make_case(const char* name, int seed, std::initializer_list<double> notes, double longest,
               double shortest, double first_bounce) {
  constexpr int BOUNCES = 6;
  Recording sound(seed);
  double at = 0, gap = first_bounce, level = 1;
  for (int i = 0; i <= BOUNCES; ++i, at += gap, gap *= 0.6, level *= 0.62) {
    sound.add(body(notes, longest * (i % 2 ? 0.75 : 1), shortest), level, at);
    sound.add(puff(sound.random, {0.2, 4, 1800, 9000, 5000}), 0.35 * level, at);
  }
  sound.save(name, -6);
}

}  // namespace

void make_guns() {
  make_crack();
  make_body();
  make_tail();
  make_recoil();
  make_muzzle_brake();
  int number = 0;
  for (const MachineGun& gun : MACHINE_GUNS) make_machine_gun(gun, number++);
  make_autocannon();
  make_breech_open();
  make_breech_close();
  make_load_round();
  make_return();
  make_case("shell_case", 140, {790, 1460, 2370, 3810, 5600}, 550, 120, 0.31);
  make_case("light_case", 141, {2150, 3640, 5900, 8300}, 220, 70, 0.21);
}

}  // namespace tess
