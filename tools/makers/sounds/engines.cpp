// Engines, each at three speeds, starting and stopping. The game blends the three and
// turns their pitch, so each is made exactly at its mark in Sounds::ENGINE_RPM.

#include <cmath>
#include <functional>

#include "audio/sound_bank.hpp"
#include "sounds/filters.hpp"
#include "sounds/loudness.hpp"
#include "sounds/recording.hpp"
#include "sounds/ring.hpp"
#include "sounds/sounds.hpp"

namespace tess {

namespace {

constexpr double LOOP_SECONDS = 4.5, LOOP_LOUDNESS = -25, START_LOUDNESS = -20, STOP_LOUDNESS = -21;

// Recording::save wants a peak in dB, but the aim here is a loudness. So the gain still needed is
// added to the present peak: with a peak of 0.5 (-6 dB), a loudest moment of -26 and an aim of
// -20, it asks for a peak of 0 dB. The ring must not be silent, as the logarithm of 0 has no
// finite value.
void save_once(const Ring& ring, const std::string& name, double loudness) {
  Recording sound(0);
  sound.add(ring.samples);
  sound.save(name, 20 * std::log10(peak(ring.samples)) + loudness - loudest_moment(ring.samples, SOUND_RATE));
}

// ---- Pistons

struct Engine {
  // Part of the file names, and the key by which make_engines looks up the speeds in Sounds.
  const char* model;
  int cylinders;
  // Entries are 0 or 1, since run_engine keeps two pipes. A list shorter than the cylinders is
  // repeated, so {0, 1} alternates; it must not be empty.
  std::vector<int> banks;  // by firing order; one exhaust pipe each
  double pipe;             // m
  double knocks, roughness;
  double whine;      // of its gears and its fan
  double treble[3];  // Hz, at idle, middle and high speed
  double starter;    // s
};
// The order in "v" makes its pipes uneven: bank 0 gets firings 0, 3, 5 and 6 of each eight, with
// gaps of 3, 2, 1 and 2.
const Engine ENGINES[] = {
    {"inline", 6, {0}, 2.0, 0.05, 0.16, 0.07, {700, 1100, 1700}, 0.52},
    {"v", 8, {0, 1, 1, 0, 1, 0, 0, 1}, 1.7, 0.05, 0.16, 0.07, {650, 1100, 1800}, 0.65},
    {"diesel", 12, {0, 1}, 2.4, 0.23, 0.09, 0.11, {600, 1000, 1500}, 0.82},
    {"radial", 7, {0}, 1.1, 0.10, 0.22, 0.05, {900, 1500, 2400}, 0.76},
    {"inline_diesel", 6, {0}, 2.2, 0.30, 0.10, 0.09, {550, 950, 1400}, 0.74},
};

// How an engine runs over the length of a sound.
struct Run {
  double seconds;
  // The makers' functions hold references to their local variables, so a Run must not outlive the
  // maker that built it.
  std::function<double(double t)> rpm;    // t in seconds
  std::function<double(double t)> force;  // of the firings, 1 when it runs by itself
  double load;                            // 0 at idle … 1 at high speed
  double treble;
  double roughness;
};

// Also the zero point of burning: firings() maps a force of 0.35 to 0, 0.675 to 0.5 and 1 to 1.
constexpr double PUMPING = 0.35;  // the force of a cylinder that doesn't fire

struct Firing {
  // When the gas leaves, and how long two turns of the crankshaft take at that moment.
  double at, cycle;  // s
  double level;
  double burning;  // 0 when the cylinder only pumps air
  int bank;
};

// Walks through the run sample by sample and adds up the cycles made, so the firings follow any
// course of rpm. A cycle is two turns, hence rpm / 120, and in it each cylinder has one turn. The
// result is in order of time.
std::vector<Firing> firings(const Engine& engine, const Run& run, Random& random) {
  struct Cylinder {
    double level, late;  // each keeps its own faults
  };
  std::vector<Cylinder> cylinders;
  for (int i = 0; i < engine.cylinders; ++i)
    cylinders.push_back({1 + 0.12 * normal(random), 0.02 * normal(random)});

  std::vector<Firing> all;
  double cycles = 0;  // made so far
  int number = 0;
  for (double t = 0; t < run.seconds; t += 1.0 / SOUND_RATE) {
    const auto& cylinder = cylinders[number % engine.cylinders];
    // The half puts firings in the middle of their slots: with 6 cylinders at 1/12, 3/12, 5/12 of
    // a cycle. That keeps them off the seam, and a loop of whole cycles gets its full number.
    if (cycles >= (number + 0.5 + cylinder.late) / engine.cylinders) {
      const double force = run.force(t), burning = std::max(0.0, (force - PUMPING) / (1 - PUMPING));
      const double level = cylinder.level * (1 + run.roughness * normal(random)) * force;
      const int bank = engine.banks[std::size_t(number) % engine.banks.size()];
      // The floor of 60 rpm limits a cycle to 2 s, so that an engine coming to rest doesn't divide
      // by zero.
      all.push_back({t, 120 / std::max(run.rpm(t), 60.0), level, burning, bank});
      ++number;
    }
    cycles += run.rpm(t) / 120 / SOUND_RATE;
  }
  return all;
}

// Gas that leaves a cylinder: the flow itself, or what is heard of its change.
Samples outflow(double cycle, bool heard) {
  // In samples: at 600 rpm a cycle lasts 0.2 s, which makes a width of 11.6 ms. After the 11
  // widths kept, the fade is down to about 0.00005.
  const double width = (0.055 * cycle + 0.0006) * SOUND_RATE;
  Samples out(std::size_t(width * 11));
  for (std::size_t i = 0; i < out.size(); ++i) {
    const double x = double(i) / width, fade = std::exp(1 - x);
    // change is the derivative of flow by x. flow peaks near x = 0.62 and turns negative beyond x
    // = 2.2.
    const double flow = fade * (x - 0.45 * x * x), change = fade * (1 - 1.9 * x + 0.45 * x * x);
    // The bare flow is cut at zero because run_engine uses it as the gain of noise.
    out[i] = heard ? change + flow / 4 : std::max(0.0, flow);
  }
  return out;
}

// The pipe gives back half of it, turned round and without its treble.
void send_through_pipe(Ring& bank, double metres) {
  constexpr double SPEED = 250, BACK = 0.5, BACK_HZ = 3000;
  // There and back in one figure: 2 m give 8 ms. It must not exceed the ring's length, or the
  // unsigned index below would wrap.
  const auto delay = std::size_t(metres / SPEED * SOUND_RATE);
  Samples heard = bank.samples;
  HighCut cut(BACK_HZ, SOUND_RATE);
  const std::size_t count = heard.size();
  // An echo feeds on earlier echoes, and at the start of the ring those lie at its end. The first
  // round finds only the dry sound there; the second finds the echoes, and the filter is already
  // running, so the seam closes.
  for (int round = 0; round < 2; ++round)
    for (std::size_t i = 0; i < count; ++i)
      heard[i] = bank.samples[i] - BACK * cut(heard[(i + count - delay) % count]);
  bank.samples = std::move(heard);
}

// Gears on the crankshaft, and the fan that they drive. No tooth is quite like the next.
Ring whine(const Run& run, Random& random) {
  // The fan makes 11 * 1.5 = 16.5 waves a turn, which is 33 in a cycle of two turns. So at steady
  // speed a loop of whole cycles closes for the fan as well as for the teeth.
  constexpr int TEETH = 23, BLADES = 11;
  constexpr double FAN_GEAR = 1.5;
  std::array<double, TEETH> levels;
  for (double& level : levels) level = 1 + 0.25 * normal(random);
  Ring ring(run.seconds);
  double turns = 0;
  for (double& sample : ring.samples) {
    const double tooth = turns * TEETH, between = tooth - std::floor(tooth);
    const auto index = std::size_t(tooth) % TEETH;
    // Slides from one tooth's level to the next, and from the last back to the first, so that no
    // step clicks.
    const double level = lerp(levels[index], levels[(index + 1) % TEETH], between);
    sample = level * std::sin(TAU * tooth) + 0.7 * std::sin(TAU * BLADES * FAN_GEAR * turns);
    turns += run.rpm(double(&sample - ring.samples.data()) / SOUND_RATE) / 60 / SOUND_RATE;
  }
  return ring;
}

// Lays the firings into rings, sends the exhaust through its pipes, then adds gas noise, knocks
// and gears. The same seed gives the same sound as long as the order of the draws stays.
Ring run_engine(const Engine& engine, const Run& run, std::uint64_t seed) {
  Random random(seed);
  const auto all = firings(engine, run, random);
  Ring banks[] = {Ring(run.seconds), Ring(run.seconds)};
  Ring flow(run.seconds), knocks(run.seconds);
  const Samples knock = body({760, 1180, 1730, 2450, 3300}, 14, 10);
  Samples pulse, gas;
  double cycle = 0;
  for (const Firing& firing : all) {
    // A pulse is rebuilt when the cycle has changed by more than 2 %; smaller changes reuse it.
    // Starting from 0 makes the first firing build one.
    if (std::abs(firing.cycle - cycle) > 0.02 * cycle) {
      cycle = firing.cycle;
      pulse = outflow(cycle, true);
      gas = outflow(cycle, false);
    }
    banks[firing.bank].add(pulse, firing.at, firing.level);
    flow.add(gas, firing.at, firing.level);
    // The knock of burning comes half a turn before the gas leaves. Before the start of the ring
    // it moves to the end, where a loop needs it: -0.03 s becomes seconds - 0.03.
    const double early = firing.at - firing.cycle / 4;
    knocks.add(knock, early < 0 ? early + run.seconds : early, firing.burning * (1 + 0.3 * normal(random)));
  }
  send_through_pipe(banks[0], engine.pipe);
  Ring sound = banks[0];
  if (engine.banks.size() > 1) {
    // The second pipe is 13 % longer, so its echo falls elsewhere: 10.8 ms against 9.6 ms for the
    // 2.4 m of "diesel".
    send_through_pipe(banks[1], engine.pipe * 1.13);
    for (std::size_t i = 0; i < sound.samples.size(); ++i) sound.samples[i] += 0.55 * banks[1].samples[i];
  }
  sound.set_power();

  // Noise times flow: it hisses while gas streams out and is silent where no flow is left.
  const auto follow = [&](Ring noise) {
    for (std::size_t i = 0; i < noise.samples.size(); ++i) noise.samples[i] *= flow.samples[i];
    return noise;
  };
  sound.mix(follow(Ring::noise(run.seconds, random, 260, 3200)), lerp(0.45, 0.75, run.load * run.load));
  // Both cuts come before the knocks and the gears are mixed in, so those keep their treble.
  sound.filter(HighCut(run.treble, SOUND_RATE));
  sound.filter(HighCut(run.treble * 2.5, SOUND_RATE));
  sound.set_power();
  sound.mix(knocks, engine.knocks * lerp(1, 0.67, run.load));
  sound.mix(follow(Ring::noise(run.seconds, random, 230, 470)), lerp(0.14, 0.34, run.load));
  sound.mix(whine(run, random), engine.whine * lerp(0.5, 1.2, run.load));
  sound.press(1 / 0.9);
  return sound;
}

void make_band(const Engine& engine, int band, double rpm, std::uint64_t seed) {
  // Whole cycles let the loop close: at 600 rpm, 22.5 cycles become 23, and the loop lasts 4.6 s.
  const double cycles = std::round(LOOP_SECONDS * rpm / 120), seconds = cycles * 120 / rpm;
  Random random(seed + 50);
  const Wander wander(random, 6);
  const double uneven = band == 0 ? 0.01 : 0;
  // The bands 0, 1 and 2 give loads of 0, 0.5 and 1. Only idle wavers in speed, by a hundredth of
  // wander, and keeps its full roughness.
  const Run run{.seconds = seconds,
                .rpm = [&](double t) { return rpm * (1 + uneven * wander(t / seconds)); },
                .force = [](double) { return 1.0; },
                .load = band / 2.0,
                .treble = engine.treble[band],
                .roughness = engine.roughness * (band == 0 ? 1 : 0.5)};
  const std::string name = std::string("engine_") + engine.model + "_" + Sounds::ENGINE_BANDS[band];
  run_engine(engine, run, seed).save(name, LOOP_LOUDNESS);
}

// Leaves the end to the loops that have taken over by then.
void fade(Ring& ring, double from, double to) {
  // Squared cosine: 1 up to from, 0.5 halfway, 0 after to. to must be greater than from.
  for (std::size_t i = 0; i < ring.samples.size(); ++i) {
    const double t = clamp((double(i) / SOUND_RATE - from) / (to - from), 0, 1);
    ring.samples[i] *= std::pow(std::cos(t * PI / 2), 2);
  }
}

// The starter turns it over, labouring at every compression; then it catches, races and settles.
void make_start(const Engine& engine, double idle, std::uint64_t seed) {
  constexpr double CRANKING = 190, QUIET = 0.22, CATCH = 0.12, RACE = 0.45, STARTER_HZ = 520;
  const double seconds = engine.starter + 2.6;
  // Cranking climbs from 57 to 190 rpm in 0.07 s. From the catch on it blends within 0.12 s into a
  // race that starts 45 % above idle and is down to 17 % after 0.35 s.
  const auto rpm = [&](double t) {
    const double after = t - engine.starter;
    if (after < 0) return CRANKING * std::min(1.0, 0.3 + t / 0.1);
    const double settled = idle * (1 + RACE * std::exp(-after / 0.35));
    return lerp(CRANKING, settled, smoothstep(0, CATCH, after));
  };
  const Run run{.seconds = seconds,
                .rpm = rpm,
                .force =
                    [&](double t) {
                      // QUIET lies below PUMPING, so nothing burns or knocks while the starter
                      // turns. The first firings get 1.5 times their force.
                      return t < engine.starter ? QUIET : 1 + 0.5 * std::exp(-(t - engine.starter) / 0.3);
                    },
                .load = 0.2,
                .treble = engine.treble[0] * 1.3,
                .roughness = engine.roughness * 1.3};
  Ring sound = run_engine(engine, run, seed);

  Ring starter(seconds);
  double phase = 0, turned = 0;
  for (std::size_t i = 0; i < starter.samples.size(); ++i) {
    const double t = double(i) / SOUND_RATE;
    if (t > engine.starter + 0.15) break;
    // Counts compressions: one for each cylinder in a cycle. Where its sine is high, the starter
    // below drops in pitch and grows louder.
    turned += rpm(t) / 120 / SOUND_RATE * engine.cylinders;
    const double sag = 1 - 0.09 * std::sin(TAU * turned), wound_up = std::min(1.0, 0.55 + t / 0.12);
    const double let_go = t < engine.starter ? 1 : 1 - (t - engine.starter) / 0.15;
    // The phase is summed up, not taken from t, since the pitch keeps changing and would otherwise
    // jump.
    phase += TAU * STARTER_HZ * sag * wound_up / SOUND_RATE;
    starter.samples[i] = (std::sin(phase) + 0.6 * std::sin(2 * phase) + 0.35 * std::sin(3 * phase) +
                          0.2 * std::sin(5 * phase)) *
                         (1 + 0.4 * std::sin(TAU * turned)) * let_go * std::min(1.0, t / 0.02);
  }
  starter.set_power();
  for (std::size_t i = 0; i < starter.samples.size(); ++i) sound.samples[i] += 0.09 * starter.samples[i];
  fade(sound, engine.starter + 0.9, seconds - 0.05);
  save_once(sound, std::string("engine_") + engine.model + "_start", START_LOUDNESS);
}

// No cylinder fires any more; what turns pumps air until it stands.
void make_stop(const Engine& engine, double idle, std::uint64_t seed) {
  constexpr double TURNS_OUT = 1.2, SECONDS = 1.9;
  // The force is made so that burning comes out as exp(-t / 0.08): 0.37 after 0.08 s. max keeps
  // the base of the power from going negative once the engine stands.
  const Run run{
      .seconds = SECONDS,
      .rpm = [&](double t) { return idle * std::pow(std::max(0.0, 1 - t / TURNS_OUT), 0.8); },
      .force = [&](double t) { return t > TURNS_OUT ? 0 : PUMPING + (1 - PUMPING) * std::exp(-t / 0.08); },
      .load = 0,
      .treble = engine.treble[0],
      .roughness = engine.roughness};
  Ring sound = run_engine(engine, run, seed);
  // Silent from 1.35 s on. This also removes knocks that run_engine moved from before the start to
  // the end of the ring.
  for (std::size_t i = 0; i < sound.samples.size(); ++i)
    sound.samples[i] *= std::pow(std::max(0.0, 1 - double(i) / SOUND_RATE / (TURNS_OUT + 0.15)), 0.6);
  save_once(sound, std::string("engine_") + engine.model + "_stop", STOP_LOUDNESS);
}

// ---- Turbines

struct Turbine {
  const char* model;
  // Whole numbers, so that each tone closes after a whole turn of the shaft.
  std::array<double, 5> blades;  // waves in a turn of the shaft; the second is the loudest
  double spool;                  // s
};
const Turbine TURBINES[] = {
    {"turbine_compact", {11, 17, 23, 34, 51}, 3.4},
    {"turbine_heavy", {9, 13, 19, 26, 39}, 4.65},
};

// rpm(t) and force(t) with t from 0 to 1.
template <class Rpm, class Force>
Ring spin(const Turbine& turbine, double seconds, Random& random, Rpm rpm, Force force) {
  constexpr std::array LEVELS = {0.45, 1.0, 0.5, 0.35, 0.2};
  Ring tones(seconds);
  const Wander flutter(random, seconds * 9);
  double turns = 0;
  for (std::size_t i = 0; i < tones.samples.size(); ++i) {
    const double t = double(i) / double(tones.samples.size());
    // The offset k sets the tones apart in phase, so they don't start in step.
    for (std::size_t k = 0; k < LEVELS.size(); ++k)
      tones.samples[i] += LEVELS[k] * std::sin(TAU * turbine.blades[k] * turns + double(k));
    tones.samples[i] *= force(t) * (1 + 0.12 * flutter(t));
    turns += rpm(t) / 60 / SOUND_RATE;
  }
  const auto breath = [&](double low, double high) {
    Ring noise = Ring::noise(seconds, random, low, high);
    noise.shape(force);
    return noise;
  };
  Ring sound = breath(95, 300);
  sound.set_power();
  sound.mix(tones, 0.45);
  sound.mix(breath(1700, 4000), 0.35);
  return sound;
}

// One generator serves these sounds one after another, so a new draw or a changed order alters
// those that follow.
void make_turbine(const Turbine& turbine, std::uint64_t seed) {
  const auto name = [&](const char* stage) { return std::string("engine_") + turbine.model + "_" + stage; };
  const auto& marks = Sounds::engine_model(turbine.model).rpm;
  Random random(seed);
  const double idle = marks[0];
  const auto even = [](double) { return 1.0; };
  // Rounds to whole turns: at 1010 rpm, 75.75 become 76, which last 4.515 s.
  const auto whole_turns = [](double rpm) { return std::round(LOOP_SECONDS * rpm / 60) * 60 / rpm; };
  for (std::size_t band = 0; band < marks.size(); ++band) {
    const double rpm = marks[band];
    spin(
        turbine, whole_turns(rpm), random, [=](double) { return rpm; }, even)
        .save(name(Sounds::ENGINE_BANDS[band]), LOOP_LOUDNESS);
  }

  // A bearing that is going: the shaft hums, and its blades touch at every turn.
  const double seconds = whole_turns(idle), shaft = idle / 60;
  Ring fault(seconds);
  for (std::size_t i = 0; i < fault.samples.size(); ++i) {
    const double at = TAU * shaft * double(i) / SOUND_RATE;
    fault.samples[i] = std::sin(at) + 0.6 * std::sin(2 * at + 1) + 0.4 * std::sin(3 * at + 2);
  }
  fault.set_power();
  Ring scrape = Ring::noise(seconds, random, 700, 3500);
  // A whole number of swells, about six a second, so that they too meet at the seam.
  const double swells = std::round(6 * seconds);
  // Peaks once a turn; the cube narrows the touch, down to 0.125 a quarter turn away.
  scrape.shape([&](double t) {
    return std::pow(0.5 + 0.5 * std::cos(TAU * shaft * seconds * t), 3) *
           (0.6 + 0.4 * std::sin(TAU * swells * t));
  });
  fault.mix(scrape, 0.9);
  fault.save(name("fault"), LOOP_LOUDNESS);

  // Rises over the share in, falls over the share out and stays at 1 between them.
  const auto ends = [](double t, double in, double out) { return std::min({1.0, t / in, (1 - t) / out}); };
  // The electric starter brings the shaft to a quarter of its idle speed, with igniters ticking.
  Ring start = spin(
      turbine, 1.3, random, [=](double t) { return idle * 0.3 * std::pow(t, 0.6); },
      [&](double t) { return ends(t, 0.25, 0.3) * (0.3 + 0.7 * t); });
  start.set_power();
  // Ten ticks, from 0.25 to 0.997 s, added after set_power so that their level of 6 is measured
  // against the levelled start.
  for (double at = 0.25; at < 1; at += 0.083) start.add(puff(random, {0.05, 1.5, 2500, 14000, 6000}), at, 6);
  save_once(start, name("start"), START_LOUDNESS);

  // Begins at 0.24 of idle, about where the start sound begins to fade, and ends 5 % above idle.
  save_once(spin(
                turbine, turbine.spool + 0.8, random,
                [&](double t) { return idle * lerp(0.24, 1.05, 1 - std::pow(1 - t, 2.2)); },
                [&](double t) { return ends(t, 0.08, 0.18) * (0.25 + 0.75 * std::sqrt(t)); }),
            name("spool"), START_LOUDNESS);
  save_once(spin(
                turbine, 2.2, random, [&](double t) { return lerp(marks[1], idle, std::sqrt(t)); },
                [&](double t) { return ends(t, 0.1, 0.5) * (1 - 0.5 * t); }),
            name("decel"), STOP_LOUDNESS);
  save_once(spin(
                turbine, 3.6, random, [&](double t) { return idle * std::pow(1 - t, 1.5); },
                [&](double t) { return ends(t, 0.01, 1) * (1 - t); }),
            name("stop"), STOP_LOUDNESS);
}

}  // namespace

void make_engines() {
  // Five seeds an engine: 500 to 504 for the first, 525 and 526 for the turbines. An engine put in
  // between shifts the seeds, and so the sounds, of whatever comes after it.
  std::uint64_t seed = 500;
  for (const Engine& engine : ENGINES) {
    const auto& marks = Sounds::engine_model(engine.model).rpm;
    for (int band = 0; band < 3; ++band) make_band(engine, band, marks[band], seed++);
    make_start(engine, marks[0], seed++);
    make_stop(engine, marks[0], seed++);
  }
  for (const Turbine& turbine : TURBINES) make_turbine(turbine, seed++);
}

}  // namespace tess
