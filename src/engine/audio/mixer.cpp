/*
 * Mixes voices through a tree of buses into one limited stereo stream. start() fills a slot, and
 * change() and stop() only set goals in it; render() cuts the output into blocks, and each block
 * glides from the present values to the goals. In a block the voices are added to their buses
 * first, then the buses flow from the last row up into the master. A voice that ends is only
 * marked as done: its slot is emptied by collect() or taken over by start().
 */
#include "engine/audio/mixer.hpp"

#include <algorithm>
#include <cmath>

#include "engine/audio/reader.hpp"

namespace tess {

namespace {

constexpr double SILENCE_DB = -80;
constexpr double TREBLE_HZ = 4200;
constexpr double OPEN_HZ = 18000;
constexpr double LOWEST_PITCH = 0.25, HIGHEST_PITCH = 4;
constexpr int HIGHEST_STEP = 16;  // clip frames for one frame of output: 192,000 Hz at pitch 4

struct BusRow {
  const char* name;
  int parent;  // stands above its own row
  bool low_pass;
};
// The row is the bus number. With each parent above its children, one pass down settles who is
// heard and one pass up sums the sound.
constexpr BusRow BUSES[] = {
    {"Master", 0, false},      {"Music", 0, false},       {"Vehicle", 0, false},   {"Weapons", 0, false},
    {"Environment", 0, false}, {"UI", 0, false},          {"CrewVoice", 0, false}, {"RadioVoice", 0, false},
    {"CabinVehicle", 2, true}, {"CabinWeapons", 3, true},
};
constexpr int BUS_COUNT = std::size(BUSES);

// A value that glides from where it is to where it should be over one block.
struct Glide {
  float now = 0, goal = 0;

  // Both ends must be zero: a fade to or from silence is still heard.
  bool silent() const { return now == 0 && goal == 0; }
  // The last frame stays one step short of the goal, which the next block starts with after
  // arrive().
  float change(int count) const { return (goal - now) / float(count); }
  void arrive() { now = goal; }
};

// One number that is none would stay in the filters and silence everything for good.
float sound_number(double value, float otherwise) {
  return std::isfinite(value) ? float(value) : otherwise;
}

// Positions in a clip count 2⁻³² frames.
using Position = std::uint64_t;
constexpr double ONE_FRAME = 4294967296.0;

constexpr int HELD_FRAMES = 4;  // that the interpolation looks at
using Input = std::array<float, Mixer::BLOCK * HIGHEST_STEP + HELD_FRAMES>;
using Block = std::array<float, Mixer::BLOCK>;

// Reads `in` at steps that change evenly, through a cubic curve over four frames.
void resample(const float* in, float* out, int count, Position at, Position step, std::int64_t change) {
  for (int i = 0; i < count; ++i) {
    const float* x = in + (at >> 32);
    // Only 24 bits of the fraction are kept, as many as a float holds exactly, so `t` stays below
    // 1.
    const float t = float(std::uint32_t(at) >> 8) * (1.0f / (1 << 24));
    const float slope = x[2] - x[0];
    const float bend = 2 * x[0] - 5 * x[1] + 4 * x[2] - x[3];
    const float twist = 3 * (x[1] - x[2]) + x[3] - x[0];
    // The curve passes through x[1] at t = 0 and x[2] at t = 1. Position 1.5 gives the middle
    // between in[2] and in[3].
    out[i] = x[1] + 0.5f * t * (slope + t * (bend + t * twist));
    at += step;
    // A falling pitch has a negative change, which works through unsigned wrap-around. The step
    // changes after its use; render_voice() relies on this to foresee the end position.
    step += Position(change);
  }
}

void scale(float* samples, int count, const Glide& gain) {
  const float change = gain.change(count);
  for (int i = 0; i < count; ++i) samples[i] *= gain.now + change * float(i);
}

void add(float* to, const float* samples, int count, const Glide& gain) {
  const float change = gain.change(count);
  for (int i = 0; i < count; ++i) to[i] += samples[i] * (gain.now + change * float(i));
}

}  // namespace

double gain_from_db(double decibels) {
  // Exactly 0, not merely small, so that Glide::silent() can hold and unheard voices are passed
  // over.
  return decibels <= SILENCE_DB ? 0 : std::pow(10, decibels / 20);
}

double db_from_gain(double gain) {
  return 20 * std::log10(std::max(0.0001, gain));
}

struct Mixer::Slot {
  Voice voice = 0;
  bool stopping = false, done = false;
  Tone tone;
  int bus = MASTER;  // on which it was last heard
  Glide left, right, treble;
  ClipReader reader;
  Position at = 0, step = 0;  // `at` stays below one frame between blocks
  // The last input frames of the block before, with which the curve crosses the seam. They begin
  // as silence, so a clip comes out three of its frames late.
  std::array<float, HELD_FRAMES> held_left{}, held_right{};
  TrebleCut cut_left, cut_right;

  bool active() const { return voice != 0 && !done; }
  bool silent() const { return left.silent() && right.silent(); }

  void set(const Tone& wanted);
  Position wanted_step() const;
  void arrive(Position reached);
};

struct Mixer::Bus {
  Glide gain{1, 1};
  double volume = 1;
  bool muted = false;
  bool heard = true;  // somebody can hear it during this block
  double cutoff = OPEN_HZ;
  LowPass low_pass;
  Block left{}, right{};
};

// Shared by all voices, one after another; nothing in it outlasts a voice's turn.
struct Mixer::Scratch {
  Input in_left{}, in_right{};
  Block left{}, right{};
};

Mixer::Mixer() : slots_(VOICES), buses_(BUS_COUNT), scratch_(std::make_unique<Scratch>()) {}
// Defined here because Slot, Bus and Scratch are incomplete types in the header.
Mixer::~Mixer() = default;

// ---- Buses

int Mixer::bus(std::string_view name) {
  const BusRow* row =
      std::find_if(std::begin(BUSES), std::end(BUSES), [&](const BusRow& b) { return b.name == name; });
  return row == std::end(BUSES) ? -1 : int(row - BUSES);
}

std::string_view Mixer::bus_name(int bus) {
  return BUSES[bus].name;
}

void Mixer::set_volume(int bus, double decibels) {
  buses_[bus].volume = gain_from_db(decibels);
}

void Mixer::set_muted(int bus, bool muted) {
  buses_[bus].muted = muted;
}

void Mixer::set_cutoff(int bus, double hz) {
  buses_[bus].cutoff = std::clamp(hz, 20.0, OPEN_HZ);
}

// ---- Voices

void Mixer::Slot::set(const Tone& wanted) {
  // Only the goals move, so a held voice fades out over a block before it rests.
  tone = wanted;
  left.goal = wanted.held ? 0 : sound_number(wanted.left, 0);
  right.goal = wanted.held ? 0 : sound_number(wanted.right, 0);
  treble.goal = sound_number(wanted.treble, 1);
}

Position Mixer::Slot::wanted_step() const {
  const double pitch = std::clamp<double>(sound_number(tone.pitch, 1), LOWEST_PITCH, HIGHEST_PITCH);
  // A clip of 44,100 Hz at pitch 1 moves on by 0.91875 frames for each frame of output.
  return Position(pitch * reader.rate() / RATE * ONE_FRAME);
}

void Mixer::Slot::arrive(Position reached) {
  // The whole frames have been taken from the reader already; only the fraction is left to carry.
  at = reached & 0xFFFFFFFF;
  bus = tone.bus;
  step = wanted_step();
  left.arrive();
  right.arrive();
  treble.arrive();
  // The block that just ended was the fade to silence.
  done = stopping;
}

Mixer::Voice Mixer::start(const Clip& clip, const Tone& tone, double from_seconds) {
  const auto free =
      std::find_if(slots_.begin(), slots_.end(), [](const Slot& slot) { return !slot.active(); });
  if (!clip || free == slots_.end()) return 0;

  *free = Slot{};
  // The slot can be read back from the number: the third start, in slot 5, gives 3 · 256 + 5 =
  // 773, and 773 % 256 = 5. The serial begins at 1, so no voice is 0, and an old number no longer
  // matches once its slot is reused.
  free->voice = (++serial_ * VOICES) + Voice(free - slots_.begin());
  free->reader = ClipReader(clip, std::int64_t(from_seconds * clip.rate()));
  free->set(tone);
  free->bus = tone.bus;
  free->step = free->wanted_step();
  free->treble.arrive();
  // A sound that begins in its middle is faded in, its own beginning is left sharp.
  if (from_seconds <= 0) {
    free->left.arrive();
    free->right.arrive();
  }
  return free->voice;
}

void Mixer::change(Voice voice, const Tone& tone) {
  Slot& slot = slots_[voice % VOICES];
  // A stopping voice takes no new tone, which would raise its gains again.
  if (slot.voice == voice && !slot.stopping) slot.set(tone);
}

void Mixer::stop(Voice voice) {
  Slot& slot = slots_[voice % VOICES];
  // An empty slot has voice 0 too, so 0 must be turned away by itself.
  if (voice == 0 || slot.voice != voice) return;
  slot.stopping = true;
  slot.left.goal = slot.right.goal = 0;
}

bool Mixer::playing(Voice voice) const {
  const Slot& slot = slots_[voice % VOICES];
  // False as soon as stop() is called, while sounding() still counts the voice until its fade is
  // over.
  return voice != 0 && slot.voice == voice && slot.active() && !slot.stopping;
}

int Mixer::sounding() const {
  return int(std::count_if(slots_.begin(), slots_.end(), [](const Slot& slot) { return slot.active(); }));
}

void Mixer::collect() {
  for (Slot& slot : slots_)
    if (slot.voice != 0 && slot.done) slot = Slot{};
}

// ---- Sound

void Mixer::render(std::span<float> interleaved) {
  while (interleaved.size() >= 2) {
    // 600 frames are rendered as 256, 256 and 88; the glides of the last block take just its 88.
    const int count = int(std::min<std::size_t>(BLOCK, interleaved.size() / 2));
    render_block(count);
    const Bus& master = buses_[MASTER];
    for (int i = 0; i < count; ++i) {
      interleaved[2 * i] = master.left[i];
      interleaved[2 * i + 1] = master.right[i];
    }
    interleaved = interleaved.subspan(2 * std::size_t(count));
  }
}

void Mixer::render_block(int count) {
  for (int i = 0; i < BUS_COUNT; ++i) {
    Bus& bus = buses_[i];
    bus.gain.goal = bus.muted ? 0 : float(bus.volume);
    // The old gain counts as well, so a bus just muted is heard through its fade.
    bus.heard = !bus.gain.silent() && (i == MASTER || buses_[BUSES[i].parent].heard);
    bus.left.fill(0);
    bus.right.fill(0);
  }
  for (Slot& slot : slots_)
    if (slot.active()) render_voice(slot, count);
  // Backwards, so that CabinVehicle is in Vehicle before Vehicle goes into the master.
  for (int i = BUS_COUNT - 1; i > MASTER; --i) {
    Bus& bus = buses_[i];
    Bus& parent = buses_[BUSES[i].parent];
    if (BUSES[i].low_pass) bus.low_pass.run(bus.left.data(), bus.right.data(), count, bus.cutoff, RATE);
    add(parent.left.data(), bus.left.data(), count, bus.gain);
    add(parent.right.data(), bus.right.data(), count, bus.gain);
    bus.gain.arrive();
  }
  Bus& master = buses_[MASTER];
  scale(master.left.data(), count, master.gain);
  scale(master.right.data(), count, master.gain);
  master.gain.arrive();
  // Last, after the master's gain, since it bounds what leaves the mixer.
  limiter_.run(master.left.data(), master.right.data(), count);
}

void Mixer::render_voice(Slot& slot, int count) {
  if (slot.reader.ended()) slot.done = true;
  if (slot.done || (slot.tone.held && !slot.stopping && slot.silent())) return;

  Bus& bus = buses_[slot.tone.bus];
  // A voice that moves between buses is rendered if either of them is heard.
  if (slot.silent() || !(bus.heard || buses_[slot.bus].heard)) return pass_voice(slot, count);

  const std::int64_t change = (std::int64_t(slot.wanted_step()) - std::int64_t(slot.step)) / count;
  // The sum of all steps resample() will take: the change is added 0, 1, … count − 1 times,
  // together count · (count − 1) / 2. The two must agree, or the frames read would not fit the
  // position.
  const Position reached = slot.at + slot.step * count + Position(change * count * (count - 1) / 2);
  const int frames = int(reached >> 32);
  Scratch& scratch = *scratch_;
  slot.reader.read(scratch.in_left.data() + HELD_FRAMES, scratch.in_right.data() + HELD_FRAMES, frames);

  const auto plane = [&](Input& in, Block& out, auto& held, TrebleCut& cut) {
    std::copy(held.begin(), held.end(), in.begin());
    resample(in.data(), out.data(), count, slot.at, slot.step, change);
    // The next block's position counts from here. This also holds when fewer than four new frames
    // were read, as older held ones then move up.
    std::copy_n(in.begin() + frames, HELD_FRAMES, held.begin());
    static const float corner = TrebleCut::corner(TREBLE_HZ, RATE);
    if (slot.treble.now < 1 || slot.treble.goal < 1)
      cut.run(out.data(), count, slot.treble.now, slot.treble.goal, corner);
  };
  const bool stereo = slot.reader.channels() == 2;
  plane(scratch.in_left, scratch.left, slot.held_left, slot.cut_left);
  if (stereo) plane(scratch.in_right, scratch.right, slot.held_right, slot.cut_right);
  const auto add_to = [&](Bus& to, const Glide& left, const Glide& right) {
    add(to.left.data(), scratch.left.data(), count, left);
    add(to.right.data(), stereo ? scratch.right.data() : scratch.left.data(), count, right);
  };
  if (slot.bus == slot.tone.bus) {
    add_to(bus, slot.left, slot.right);
  } else {  // from the old bus into the new one
    // Both parts glide within this block, so the change of bus makes no click.
    add_to(buses_[slot.bus], {slot.left.now, 0}, {slot.right.now, 0});
    add_to(bus, {0, slot.left.goal}, {0, slot.right.goal});
  }
  slot.arrive(reached);
}

// Nobody hears it: only its place moves on.
void Mixer::pass_voice(Slot& slot, std::int64_t count) {
  const Position reached = slot.at + slot.step * Position(count);
  slot.reader.skip(std::int64_t(reached >> 32));
  slot.arrive(reached);
}

void Mixer::advance(std::int64_t frames) {
  for (Slot& slot : slots_) {
    // A held voice keeps its place, but one that is stopping must pass on to become done.
    if (!slot.active() || (slot.tone.held && !slot.stopping)) continue;
    pass_voice(slot, frames);
    // Keeps the mark that arrive() may just have set for a stopped voice.
    slot.done |= slot.reader.ended();
  }
}

}  // namespace tess
