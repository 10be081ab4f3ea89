// Tracks and tyres, the ground under them, and the drives that turn and lift the gun.

#include <cmath>

#include "sounds/filters.hpp"
#include "sounds/recording.hpp"
#include "sounds/ring.hpp"
#include "sounds/sounds.hpp"

namespace tess {

namespace {

// All rings here share this length, as `mix` needs. Anything periodic must fit into it a whole
// number of times to close.
constexpr double SECONDS = 5;

// ---- Tracks

struct Belt {
  const char* name;
  // Handed to `save` as the wanted loudness.
  double loudness;
  double shoe[4];  // the notes of one
  double ring;     // ms, the lowest
  // Power of the falling shoes; the levels of the other layers are set beside it.
  double strike;
  // The Hz a thump sinks to, and the power of all thumps together.
  double thump, thump_level;
  // Power of the squeaks. Zero also leaves out the loose pins.
  double squeak;
  // The band of the grinding noise in Hz, and its power.
  double low, high, noise;
};
// The place in this table sets the seed, so moving a row changes how its belt sounds.
constexpr Belt BELTS[] = {
    {"belt", -26, {610, 1240, 2130, 3420}, 55, 1, 105, 0.8, 0.22, 180, 2600, 0.4},
    {"belt_grouser", -26, {430, 960, 1780, 2980}, 60, 1, 88, 1.1, 0.16, 150, 2200, 0.4},
    {"belt_rubber", -27, {260, 540, 1150, 1900}, 30, 0.7, 92, 1, 0, 90, 1100, 0.7},
    {"belt_heavy", -25, {290, 700, 1370, 2450}, 75, 1, 72, 1.3, 0.12, 120, 2000, 0.4},
};

// Eighteen shoes a second. Each falls on one end wheel, half a shoe later one leaves the
// other, and the road wheels roll over their joints. No two of them are quite alike.
void make_belt(const Belt& belt, int number) {
  constexpr int SHOES = 90;
  Random random(400 + number);
  Ring strikes(SECONDS), thumps(SECONDS), squeaks(SECONDS);
  for (int shoe = 0; shoe < SHOES; ++shoe) {
    // A gap is 55.6 ms, and shoes stray from their beat by some 3 ms.
    const double gap = SECONDS / SHOES, at = gap * (shoe + 0.06 * normal(random));
    // An exponential keeps force above zero; one deviation is a factor of 1.28 up or down.
    const double force = std::exp(0.25 * normal(random)), pitch = 1 + 0.03 * normal(random);
    // `later` counts in gaps, and `deeper` scales all four notes. Force and pitch are shared by
    // the three strikes of one shoe, so they belong together.
    const auto strike = [&](double later, double level, double deeper) {
      const double p = pitch * deeper;
      const Samples link = body({belt.shoe[0] * p, belt.shoe[1] * p, belt.shoe[2] * p, belt.shoe[3] * p},
                                belt.ring, belt.ring / 4);
      strikes.add(link, at + later * gap, level * force);
    };
    strike(0, 1, 1);
    strike(0.5, 0.55, 0.82);
    strike(random.real(0.2, 0.8), 0.35, 0.68);
    // Starts a quarter above its note and lands 21 ms after the shoe.
    thumps.add(thump(belt.thump * 1.25, belt.thump, 18), at + 0.021, force);
    if (random.chance(0.3) && belt.squeak > 0)  // a loose pin
      strikes.add(body({2350 * pitch, 3900 * pitch}, 18, 9), at + gap * random.real(), 0.22);
    // Shoes 3, 13 and so on to 83 squeak, which makes nine squeaks in a loop.
    if (shoe % 10 != 3 || belt.squeak == 0) continue;
    const double hz = random.real(900, 1000);
    Samples squeak(std::size_t(0.075 * SOUND_RATE));
    double phase = 0;
    for (std::size_t i = 0; i < squeak.size(); ++i) {
      const double t = double(i) / double(squeak.size());
      // The note rises by 5% towards the middle and comes back. The overtones are multiples of the
      // same phase, so they bend with it.
      phase += TAU * hz * (1 + 0.05 * std::sin(PI * t)) / SOUND_RATE;
      squeak[i] = std::pow(std::sin(PI * t), 2) *
                  (std::sin(phase) + 0.5 * std::sin(2 * phase) + 0.3 * std::sin(3 * phase));
    }
    squeaks.add(squeak, at + 0.3 * gap, random.real(0.6, 1));
  }
  // Must come before the mixing, which scales only what is mixed in.
  strikes.set_power(belt.strike);
  strikes.mix(thumps, belt.thump_level);
  if (belt.squeak > 0) strikes.mix(squeaks, belt.squeak);
  // Steel also grinds, most when a shoe has just come down.
  Ring grinding = Ring::noise(SECONDS, random, belt.low, belt.high);
  // The fraction is how far the current gap has run: the gain is 1.25 when a shoe is due and falls
  // to 0.28 just before the next.
  grinding.shape([&](double t) { return 0.25 + std::exp(-3.5 * std::fmod(t * SHOES, 1)); });
  // The gain jumps at every shoe; cutting above the band softens the clicks this makes.
  grinding.filter(HighCut(belt.high * 2, SOUND_RATE));
  strikes.mix(grinding, belt.noise);
  strikes.save(belt.name, belt.loudness);
}

// ---- Tyres

Ring tones(std::initializer_list<std::pair<double, double>> notes) {  // whole waves a second, level
  // Each note has to be a multiple of 0.2 Hz to fit whole waves into five seconds. Every note
  // starts at another phase, so their crests do not all pile up at the start.
  Ring ring(SECONDS);
  double phase = 0;
  for (const auto& [hz, level] : notes) {
    phase += 1.3;
    for (std::size_t i = 0; i < ring.samples.size(); ++i)
      ring.samples[i] += level * std::sin(TAU * hz * double(i) / SOUND_RATE + phase);
  }
  return ring;
}

void make_tire_roll() {
  Random random(410);
  Ring roll = Ring::noise(SECONDS, random, 70, 420);
  Ring lugs = tones({{62, 1}, {124, 0.7}, {186, 0.5}});
  const Wander uneven(random, 20);
  // Mostly between 0.65 and 1.35. `mix` sets the power afterwards, so this changes only the
  // movement, not the level.
  lugs.shape([&](double t) { return 1 + 0.35 * uneven(t); });
  roll.mix(lugs, 0.45);
  roll.mix(Ring::noise(SECONDS, random, 500, 1800), 0.25);
  roll.save("tire_roll", -27);
}

// ---- Ground

Ring knocks(Random& random, const Ring::Scatter& scatter) {
  // Comes back at whatever power the knocks add up to, so it has to be mixed in or given a power
  // before others join it.
  Ring ring(SECONDS);
  ring.scatter(random, scatter);
  return ring;
}

// Ground is never even: every part of its sound comes and goes.
Ring uneven(Ring ring, Random& random, double turns, double depth) {
  const Wander wander(random, turns);
  // An exponential never turns negative and swells by the same ratio as it sinks: a depth of 0.3
  // gives about 1.35 and 0.74 at ±1. The power shifts with it, so callers set it again before they
  // mix anything in.
  ring.shape([&](double t) { return std::exp(depth * wander(t)); });
  return ring;
}

void make_turf() {
  Random random(420);
  Ring turf = uneven(Ring::noise(SECONDS, random, 90, 650), random, 18, 0.3);
  turf.set_power();
  turf.mix(knocks(random, {900, 4200, 160}), 0.3);
  turf.save("turf", -28);
}

void make_mud() {
  constexpr double BUBBLES = 34;
  Random random(421);
  Ring mud = uneven(Ring::noise(SECONDS, random, 80, 480), random, 12, 0.4);
  mud.set_power();
  Ring bubbles(SECONDS);
  // 170 bubbles between 170 and about 900 Hz, spread evenly by ratio so that low ones are as
  // common as high ones.
  for (int i = 0; i < int(BUBBLES * SECONDS); ++i)
    bubbles.add(bubble(170 * std::pow(5.3, random.real())), random.real(0, SECONDS), random.real(0.3, 1));
  mud.mix(bubbles, 0.8);
  mud.save("mud", -27);
}

void make_gravel() {
  Random random(422);
  // Here the knocks are the base and the noise is laid under them, so it is the knocks that need
  // power 1.
  Ring gravel = uneven(knocks(random, {1100, 6500, 420}), random, 25, 0.25);
  gravel.set_power();
  gravel.mix(Ring::noise(SECONDS, random, 110, 700), 0.8);
  gravel.save("gravel", -26);
}

void make_concrete() {
  Random random(423);
  // Noise comes with power 1 and is not shaped here, so it can be mixed onto at once.
  Ring concrete = Ring::noise(SECONDS, random, 130, 900);
  concrete.mix(Ring::noise(SECONDS, random, 1500, 5000), 0.3);
  concrete.mix(knocks(random, {1000, 5000, 60}), 0.25);
  concrete.save("concrete", -28);
}

// ---- Sliding and braking

void make_scrub() {
  Random random(430);
  // The deepest swing of the grounds and slides: a factor of about 1.8 either way.
  Ring scrub = uneven(Ring::noise(SECONDS, random, 160, 1400), random, 20, 0.6);
  scrub.set_power();
  scrub.mix(knocks(random, {500, 3000, 130}), 0.7);
  scrub.save("scrub", -24);
}

// Something that slips and grips: a note that wavers, with all its overtones.
Ring squeal(Random& random, double hz, double waver, double turns) {
  constexpr int OVERTONES = 5;
  Ring ring(SECONDS);
  const Wander pitch(random, turns), level(random, turns * 1.6);
  double phase = 0, length = 0;
  // How fast the note runs at a sample, beside its average. It is used twice, first to add up the
  // whole way and then to walk it, and both must agree for the loop to close.
  const auto step = [&](std::size_t i) { return 1 + waver * pitch(double(i) / double(ring.samples.size())); };
  for (std::size_t i = 0; i < ring.samples.size(); ++i) length += step(i);
  // 640 Hz makes 3200 waves in five seconds. Sharing them out over the summed steps lets the phase
  // end on a whole wave however the pitch has wavered.
  const double turn = TAU * std::round(hz * SECONDS) / length;  // whole waves, so that it closes
  for (std::size_t i = 0; i < ring.samples.size(); ++i) {
    double sum = 0;
    // Overtones fall off as 1 / n. The added n shifts them against each other, which lowers the
    // peaks of the sum.
    for (int n = 1; n <= OVERTONES; ++n) sum += std::sin(n * phase + n) / n;
    ring.samples[i] = sum * std::exp(0.7 * level(double(i) / double(ring.samples.size())));
    phase += turn * step(i);
  }
  return ring;
}

void make_tire_scrub() {
  Random random(431);
  Ring scrub = squeal(random, 640, 0.05, 12);
  scrub.set_power();
  scrub.mix(uneven(Ring::noise(SECONDS, random, 500, 3200), random, 15, 0.3), 0.8);
  scrub.save("tire_scrub", -24);
}

void make_track_brake() {
  Random random(432);
  Ring brake = squeal(random, 410, 0.03, 9);
  brake.set_power();
  // As strong as the squeal itself, while the tyre's noise stays a little below its own.
  brake.mix(uneven(Ring::noise(SECONDS, random, 300, 2400), random, 18, 0.4), 1);
  brake.save("track_brake", -24);
}

// ---- Gears

// A wheel of so many teeth that turns so often a second. No tooth is like the next, so
// what repeats with every turn is heard beside the teeth themselves.
struct Gear {
  // Teeth times turns is the note: 17 teeth at 23 turns a second mesh at 391 Hz. Turns times the
  // loop's seconds must be whole, or the wheel would not stand at its first tooth when the loop
  // closes.
  int teeth;
  double turns;
  double uneven;
};

Ring meshing(Random& random, const Gear& gear) {
  std::vector<double> levels;
  // Drawn once for the wheel, so the same pattern returns with every turn.
  for (int tooth = 0; tooth < gear.teeth; ++tooth) levels.push_back(1 + gear.uneven * normal(random));
  Ring ring(SECONDS);
  for (std::size_t i = 0; i < ring.samples.size(); ++i) {
    const double at = double(i) / SOUND_RATE * gear.turns * gear.teeth;
    // The curve is flat at both ends, so the level passes each tooth without a corner.
    const double t = at - std::floor(at), next = t * t * (3 - 2 * t);
    const auto tooth = std::size_t(at) % levels.size();
    // The modulo leads from the last tooth back to the first.
    const double level = lerp(levels[tooth], levels[(tooth + 1) % levels.size()], next);
    ring.samples[i] = level * (std::sin(TAU * at) + 0.5 * std::sin(2 * TAU * at + 0.8));
  }
  return ring;
}

void make_transmission() {
  Random random(440);
  Ring gears = meshing(random, {17, 23, 0.3});
  gears.set_power();
  gears.mix(Ring::noise(SECONDS, random, 120, 900), 0.8);
  gears.save("transmission", -27);
}

void make_traverse() {
  Random random(441);
  Ring drive = meshing(random, {14, 24, 0.18});
  drive.set_power();
  drive.mix(Ring::noise(SECONDS, random, 90, 500), 0.5);  // the turret on its balls
  drive.mix(Ring::noise(SECONDS, random, 900, 3000), 0.2);
  drive.save("traverse", -16);
}

void make_elevate() {
  Random random(442);
  Ring drive = meshing(random, {19, 31, 0.15});
  drive.set_power();
  drive.mix(Ring::noise(SECONDS, random, 250, 1500), 0.6);
  drive.save("elevate", -16);
}

// A worn engine: something knocks at every turn, or nearly every one.
void make_fault() {
  constexpr double TURNS = 12;
  Random random(443);
  Ring knocks(SECONDS);
  // 60 turns, about a fifth of which stay silent.
  for (int turn = 0; turn < int(TURNS * SECONDS); ++turn) {
    if (random.chance(0.2)) continue;
    // The knock strays by about 3% of a turn, which is 2.5 ms.
    const double at = (turn + 0.03 * normal(random)) / TURNS, level = random.real(0.5, 1);
    knocks.add(plate({0.05, 0.5, 0.35}, 0.5, 0.1), at, level);
    // The ringing follows the plate by 4 ms and gets twice its factor.
    knocks.add(body({540, 1210, 2380}, 40, 18), at + 0.004, 2 * level);
  }
  knocks.set_power();
  knocks.mix(Ring::noise(SECONDS, random, 400, 2200), 0.3);
  knocks.save("fault", -24);
}

// ---- Single sounds

void make_shift() {
  Recording sound(450);
  sound.add(body({145, 390, 940, 2100}, 90, 30));
  sound.add(puff(sound.random, {0.3, 8, 500, 5000, 1500}), 0.4);
  // A second, softer clack 70 ms later, its notes about 7% higher so that it is no mere repeat.
  sound.add(body({155, 420, 1010, 2250}, 70, 25), 0.5, 0.07);
  sound.add(puff(sound.random, {0.3, 6, 600, 5000, 1500}), 0.2, 0.07);
  sound.save("shift", -3);
}

void make_shoe_pin() {
  Recording sound(451);
  sound.add(body({880, 1930, 3270, 5400}, 50, 15));
  // With one note, only the first of the two lengths counts.
  sound.add(body({280}, 45, 45), 0.5);
  sound.add(puff(sound.random, {0.1, 3, 1500, 10000, 4000}), 0.3);
  sound.save("shoe_pin", -9);  // ten of them a second must not tick like a clock
}

void make_spring_creak() {
  constexpr double LENGTH = 0.4;
  Recording sound(452);
  Samples creak(std::size_t(LENGTH * SOUND_RATE));
  Band wood(900, SOUND_RATE, 2);
  double at = 0;
  for (std::size_t i = 0; i < creak.size(); ++i) {
    const double t = double(i) / double(creak.size());
    // Counts waves, not radians. The note goes from 310 up to 400 Hz and back, and a fresh draw
    // for every sample roughens it.
    at += (310 + 90 * std::sin(PI * t)) * (1 + 0.08 * normal(sound.random)) / SOUND_RATE;
    // The fraction of `at` makes a sawtooth from −1 to 1, rich in overtones for the band to pick
    // from. The last factor is zero at the start and opens quickly.
    creak[i] = wood(2 * (at - std::floor(at)) - 1) * std::pow(std::sin(PI * t), 0.7);
  }
  sound.add(creak);
  sound.add(thump(110, 80, 40), 0.3);
  sound.save("spring_creak", -6);
}

void make_track_obstacle() {
  Recording sound(453);
  sound.add(thump(130, 75, 35));
  sound.add(plate({0.04, 0.5, 0.3}, 1.2, 0.14), 0.7);
  // The debris starts 10 ms after the blow.
  sound.add(grains(sound.random, {.low = 500, .high = 2500, .length = 220}), 0.35, 0.01);
  sound.save("track_obstacle", -3);
}

void make_tire_bump() {
  Recording sound(454);
  sound.add(thump(115, 75, 35));
  sound.add(puff(sound.random, {2, 30, 180, 1400, 450}), 0.9);
  sound.save("tire_bump", -3);
}

void make_tire_pass() {
  Recording sound(455);
  // Swells over 200 ms and runs for 2.67 s in all. The loop below makes it throb 46 times a second
  // by 30%; `add` then levels the peak, so the throb cannot make it too loud.
  Samples pass = puff(sound.random, {200, 300, 160, 1600, 900});
  for (std::size_t i = 0; i < pass.size(); ++i)
    pass[i] *= 1 + 0.3 * std::sin(TAU * 46 * double(i) / SOUND_RATE);
  sound.add(pass);
  sound.save("tire_pass", -3);
}

}  // namespace

void make_running_gear() {
  int number = 0;
  // The number only picks the seed.
  for (const Belt& belt : BELTS) make_belt(belt, number++);
  // Each maker seeds its own random numbers, so their order does not matter and changing one
  // leaves the others as they are. All must take nothing and return nothing to share this list.
  for (const auto make :
       {make_tire_roll, make_turf, make_mud, make_gravel, make_concrete, make_scrub, make_tire_scrub,
        make_track_brake, make_transmission, make_traverse, make_elevate, make_fault, make_shift,
        make_shoe_pin, make_spring_creak, make_track_obstacle, make_tire_bump, make_tire_pass})
    make();
}

}  // namespace tess
