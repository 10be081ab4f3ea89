// The music of the field: low strings, a horn far off and drums that keep the step. It stays
// behind the engines, and it is one ring of thirty-two bars.

#include <cmath>

#include "engine/core/math.hpp"
#include "kit/outputs.hpp"
#include "sounds/filters.hpp"
#include "sounds/loudness.hpp"
#include "sounds/ring.hpp"
#include "sounds/sounds.hpp"
#include "sounds/vorbis_file.hpp"

namespace tess {

namespace {

constexpr double BEAT = 60 / 76.0;  // s
constexpr int BARS = 32, BEATS = 4;
// 128 beats of about 0.79 s, so one round lasts about 101 s.
constexpr double SECONDS = BARS * BEATS * BEAT;
// The goal in decibels for both ears together, not for each one.
constexpr double LOUDNESS = -22;

double pitch_of(int key) {  // 69 is the A of 440 Hz
  return 440 * std::pow(2, (key - 69) / 12.0);
}

// Two ears, and the room that answers them.
struct Orchestra {
  // The room ring is never heard directly: let_room_answer reads it and adds its echoes to left
  // and right.
  Ring left{SECONDS}, right{SECONDS}, room{SECONDS};

  // side: −1 … 1; far: how much of it only the room gives back
  void play(const Samples& sound, double beat, double level, double side, double far) {
    // The angle runs from 0 at the far left to PI / 2 at the far right. Cosine and sine then keep
    // the summed power equal wherever a player sits: in the middle both are 0.71. One whole round
    // is added to the time so that a beat slightly below 0 stays positive; this relies on the ring
    // to wrap it.
    const double angle = (side + 1) * PI / 4, at = beat * BEAT + SECONDS;
    // Even with far at 1, 0.4 of the direct sound is left, so the place of a player can still be
    // heard.
    left.add(sound, at, level * std::cos(angle) * (1 - 0.6 * far));
    right.add(sound, at, level * std::sin(angle) * (1 - 0.6 * far));
    room.add(sound, at, level * far);
  }
};

// ---- Instruments

// A sawtooth without the harsh notes that a plain one has: its corner is rounded over one sample.
class Saw {
 public:
  Saw(double hz, double phase) : step_(hz / SOUND_RATE), at_(phase) {}
  double operator()(double bend = 1) {
    const double step = step_ * bend;
    at_ += step;
    if (at_ >= 1) at_ -= 1;
    double value = 2 * at_ - 1;
    // Just after the jump the square lifts the value from -1 to 0, and just before it the other
    // branch lowers it from 1 to 0. Both sides meet at 0 instead of leaping by 2.
    if (at_ < step)
      value += std::pow(at_ / step - 1, 2);
    else if (at_ > 1 - step)
      value -= std::pow((at_ - 1) / step + 1, 2);
    return value;
  }

 private:
  double step_, at_;
};

// Several players who never agree quite, with slow bows.
Samples strings(Random& random, int key, double seconds, double brightness) {
  constexpr int PLAYERS = 4;
  constexpr double SWELL = 1.3, LET_GO = 1.8;
  Samples out(std::size_t((seconds + LET_GO) * SOUND_RATE));
  for (int player = 0; player < PLAYERS; ++player) {
    // Each player is off by a random share, typically 0.35 % or about 6 cents, and starts at a
    // phase of its own. Without this the four would add up to one louder saw.
    Saw saw(pitch_of(key) * (1 + 0.0035 * normal(random)), random.real());
    const double vibrato = random.real(4.6, 5.6), phase = random.real(0, TAU);
    double bend = 1;
    for (std::size_t i = 0; i < out.size(); ++i) {
      // The vibrato is slow, so one sine for every 64 samples is enough. It bends the pitch by at
      // most 0.2 %.
      if (i % 64 == 0) bend = 1 + 0.002 * std::sin(TAU * vibrato * double(i) / SOUND_RATE + phase);
      out[i] += saw(bend);
    }
  }
  SteepHighCut dark(pitch_of(key) * 2 + 900 * brightness, SOUND_RATE);
  for (std::size_t i = 0; i < out.size(); ++i) {
    const double t = double(i) / SOUND_RATE;
    // Notes sound 1.8 s past their length. The fading chord overlaps the slow rise of the next
    // one, and the last chord runs over the seam into the first.
    const double bow = smoothstep(0, SWELL, t) * (1 - smoothstep(seconds, seconds + LET_GO, t));
    out[i] = dark(out[i]) * bow / PLAYERS;
  }
  return out;
}

// A short stroke of cellos and basses together.
Samples stroke(Random& random, int key, double accent) {
  Samples out(std::size_t(0.42 * SOUND_RATE));
  Saw cello(pitch_of(key), random.real()), other(pitch_of(key) * 1.004, random.real()),
      bass(pitch_of(key - 12), 0);
  SteepHighCut dark(700, SOUND_RATE);
  for (std::size_t i = 0; i < out.size(); ++i) {
    const double t = double(i) / SOUND_RATE;
    // Sets the cut anew from the first sample on, so the 700 above is not heard. An accent of 1
    // opens it to 2060 Hz, one of 0.35 to 1475 Hz, and both close towards 260 Hz.
    if (i % 32 == 0) dark.tune(260 + (900 + 900 * accent) * std::exp(-t / 0.07));
    // The last factor brings the stroke to zero within its final 30 ms; the exponential alone
    // would still leave about 4 %.
    const double bow = std::min(1.0, t / 0.018) * std::exp(-t / 0.13) * std::min(1.0, (0.42 - t) / 0.03);
    const double rosin = random.real(-1, 1) * std::exp(-t / 0.02);
    out[i] = dark(cello() + other() + 0.8 * bass() + 0.5 * rosin) * bow;
  }
  return out;
}

// It grows brighter as it grows louder.
Samples horn(int key, double seconds) {
  constexpr int OVERTONES = 9;
  Samples out(std::size_t((seconds + 0.5) * SOUND_RATE));
  double phase = 0;
  for (std::size_t i = 0; i < out.size(); ++i) {
    const double t = double(i) / SOUND_RATE;
    const double breath = smoothstep(0, 0.16, t) * (0.75 + 0.25 * smoothstep(0.1, seconds * 0.7, t)) *
                          (1 - smoothstep(seconds - 0.1, seconds + 0.45, t));
    const double steady = 0.004 * smoothstep(0.5, 1.3, t) * std::sin(TAU * 4.9 * t);
    // The note starts 1.2 % flat and slides up within a few hundredths of a second. The wavering
    // fades in only after half a second, so short notes stay almost straight.
    phase += TAU * pitch_of(key) * (1 + steady - 0.012 * std::exp(-t / 0.04)) / SOUND_RATE;
    double share = 1;
    // Each overtone has a fixed share of the one below it, and that share grows with the breath
    // from 0.34 to 0.70. The third is thus at 0.12 of the first in a faint tone and at 0.49 in a
    // full one.
    for (int n = 1; n <= OVERTONES; ++n, share *= 0.34 + 0.36 * breath) out[i] += share * std::sin(n * phase);
    out[i] *= breath;
  }
  return out;
}

Samples great_drum(Random& random) {
  Samples out = thump(92, 52, 210);
  const Samples skin = puff(random, {0.5, 45, 60, 1400, 200}), stick = puff(random, {0.2, 6, 300, 2600, 900});
  for (std::size_t i = 0; i < skin.size(); ++i) out[i] += 0.9 * skin[i];
  for (std::size_t i = 0; i < stick.size(); ++i) out[i] += 0.4 * stick[i];
  return out;
}

Samples field_drum(Random& random) {
  Samples out = puff(random, {0.3, 55, 500, 6500, 2200});
  const Samples skin = thump(235, 180, 40);
  for (std::size_t i = 0; i < skin.size() && i < out.size(); ++i) out[i] += 0.5 * skin[i];
  return out;
}

// ---- The score. Keys as on a piano: 38 is the low D.

struct Chord {
  int bass;
  std::array<int, 3> keys;
};
constexpr Chord D_MINOR = {38, {57, 62, 65}}, B_FLAT = {34, {58, 62, 65}}, G_MINOR = {31, {58, 62, 67}},
                A_WAITING = {33, {57, 62, 64}}, A_MAJOR = {33, {57, 61, 64}}, C_MAJOR = {36, {55, 60, 64}},
                E_FLAT = {39, {58, 63, 67}}, D_OVER_F = {41, {57, 62, 69}};
constexpr Chord CHORDS[] = {                // two bars each
    D_MINOR,  D_MINOR, B_FLAT,  D_MINOR,    // the line lies still
    D_MINOR,  B_FLAT,  G_MINOR, A_WAITING,  // something moves
    D_OVER_F, B_FLAT,  C_MAJOR, D_MINOR,    // forward
    G_MINOR,  B_FLAT,  E_FLAT,  A_MAJOR};   // and still again
static_assert(std::size(CHORDS) * 2 == BARS);

struct Note {
  int bar;
  double beat, length;  // beats
  int key;
};
// Pitches from bar 24 on sound as written; play_horn puts the earlier ones an octave lower. The
// notes of six beats run on into the next bar.
constexpr Note HORN[] = {{16, 0, 3, 62}, {16, 3, 1, 64}, {17, 0, 4, 65}, {18, 0, 3, 65},
                         {18, 3, 1, 62}, {19, 0, 4, 58}, {20, 0, 3, 64}, {20, 3, 1, 67},
                         {21, 0, 2, 64}, {21, 2, 2, 60}, {22, 0, 4, 62}, {23, 0, 4, 57},
                         {26, 0, 4, 62}, {27, 0, 4, 65}, {28, 0, 6, 67}, {30, 0, 6, 64}};

void play_strings(Orchestra& orchestra, Random& random) {
  for (int pair = 0; pair < BARS / 2; ++pair) {
    const Chord& chord = CHORDS[pair];
    // Pairs 4 to 11 are bars 8 to 23, the same stretch in which the strokes play and the great
    // drum moves. Change the three together.
    const bool moving = pair >= 4 && pair < 12;
    const double seconds = 2 * BEATS * BEAT, bright = moving ? 1 : 0.45;
    double side = -0.6;
    for (const int key : chord.keys) {
      orchestra.play(strings(random, key, seconds, bright), pair * 8, moving ? 0.20 : 0.15, side, 0.55);
      side += 0.6;
    }
    orchestra.play(strings(random, chord.bass, seconds, 0.15), pair * 8, 0.42, 0.1, 0.3);
  }
}

// Three, three and two: the step of the whole piece.
void play_strokes(Orchestra& orchestra, Random& random) {
  for (int bar = 8; bar < 24; ++bar) {
    const Chord& chord = CHORDS[bar / 2];
    const int low = chord.bass + 12, fifth = chord.bass + 7, inner = chord.keys[0] - 12;
    // Eight half beats. Over D_MINOR, with its bass of 38, they are 50 50 57 50 50 45 50 45.
    const int keys[] = {low, low, chord.bass + 19, low, low, inner, low, fifth};
    // Grows from 0.4 in bar 8 to 0.75 in bar 15, then steps up to 0.9 when the small drum and the
    // horn come in.
    const double swell = bar < 16 ? lerp(0.4, 0.8, (bar - 8) / 8.0) : 0.9;
    for (int i = 0; i < 8; ++i) {
      const double accent = i == 0 || i == 3 || i == 6 ? 1 : 0.35;
      // Strokes stray by about a hundredth of a beat, some 8 ms, so that they do not sound like a
      // machine.
      orchestra.play(stroke(random, keys[i], accent), bar * 4 + i * 0.5 + 0.01 * normal(random),
                     0.30 * swell * (0.45 + 0.55 * accent), -0.35, 0.25);
    }
  }
}

void play_drums(Orchestra& orchestra, Random& random) {
  for (int bar = 0; bar < BARS; ++bar) {
    const bool moving = bar >= 8 && bar < 24;
    const auto drum = [&](double beat, double force) {
      orchestra.play(great_drum(random), bar * 4 + beat, force * random.real(0.85, 1), 0.15, 0.45);
    };
    drum(0, moving ? 0.75 : 0.42);
    if (!moving) drum(0.5, 0.26);  // a heart that beats
    // The beats 0, 1.5 and 3 are those of the accented strokes 0, 3 and 6.
    if (moving) drum(1.5, 0.45), drum(3, 0.5);
    if (bar < 16 || bar >= 24) continue;
    // The small drum marks the step, and every fourth bar ends in a roll.
    for (const double beat : {0.0, 1.5, 3.0})
      orchestra.play(field_drum(random), bar * 4 + beat, 0.13, 0.5, 0.7);
    if (bar % 4 != 3) continue;
    // Sixteen hits fill beats 2 to 4 of bars 19 and 23, growing from 0.03 to 0.135.
    for (int i = 0; i < 16; ++i)
      orchestra.play(field_drum(random), bar * 4 + 2 + i / 8.0, 0.03 + 0.007 * i, 0.5, 0.7);
  }
}

void play_horn(Orchestra& orchestra) {
  for (const Note& note : HORN) {
    const bool far = note.bar >= 24;
    orchestra.play(horn(note.key - (far ? 0 : 12), note.length * BEAT), note.bar * 4 + note.beat,
                   far ? 0.07 : 0.16, 0.35, far ? 0.95 : 0.6);
  }
}

// ---- The room: eight walls that throw everything at each other, a little duller every time.

void let_room_answer(Orchestra& orchestra) {
  // Delays in samples. They are all prime, so the echoes of different walls seldom fall on the
  // same sample.
  constexpr std::array<std::size_t, 8> DELAYS = {1931, 2213, 2539, 2843, 3229, 3583, 3911, 4337};
  constexpr double BACK = 0.86, LEVEL = 0.34;
  std::array<Samples, DELAYS.size()> walls;
  std::array<HighCut, DELAYS.size()> dull = {
      HighCut{3600, SOUND_RATE}, {3400, SOUND_RATE}, {3300, SOUND_RATE}, {3100, SOUND_RATE},
      {3000, SOUND_RATE},        {2900, SOUND_RATE}, {2800, SOUND_RATE}, {2700, SOUND_RATE}};
  for (std::size_t i = 0; i < walls.size(); ++i) walls[i].resize(DELAYS[i]);
  const Samples& in = orchestra.room.samples;
  // The first time round only fills the room with what the end of the piece leaves in it.
  for (std::size_t time = in.size() - 6 * SOUND_RATE; time < 2 * in.size(); ++time) {
    std::array<double, DELAYS.size()> heard;
    double sum = 0;
    // All the walls are read before one is written, because each new value needs the sum of them
    // all.
    for (std::size_t i = 0; i < walls.size(); ++i) sum += heard[i] = dull[i](walls[i][time % DELAYS[i]]);
    // Taking away a quarter of the sum mixes the walls without changing their total power: a lone
    // 1 becomes 0.75 in its own wall and -0.25 in the seven others, whose squares again add up to
    // 1. Only BACK and the filters make the echo die away, so BACK has to stay below 1.
    for (std::size_t i = 0; i < walls.size(); ++i)
      walls[i][time % DELAYS[i]] = in[time % in.size()] + BACK * (heard[i] - sum * 2 / walls.size());
    if (time < in.size()) continue;
    // Each ear hears four walls that the other does not, which makes the room wide.
    orchestra.left.samples[time - in.size()] += LEVEL * (heard[0] + heard[2] + heard[4] - heard[6]);
    orchestra.right.samples[time - in.size()] += LEVEL * (heard[1] + heard[3] - heard[5] + heard[7]);
  }
}

}  // namespace

void make_music() {
  Orchestra orchestra;
  // All the players draw from this one source, so an extra draw in the strings also changes the
  // strokes and drums after them.
  Random random(700);
  play_strings(orchestra, random);
  play_strokes(orchestra, random);
  play_drums(orchestra, random);
  play_horn(orchestra);
  // Has to come after the last player, since it reads what they sent to the room, and before the
  // loudness is measured, since it adds to both ears.
  let_room_answer(orchestra);

  double power = 0;
  for (Ring* ear : {&orchestra.left, &orchestra.right}) {
    ear->filter(LowCut(35, SOUND_RATE));
    power += std::pow(10, loudness(ear->samples, SOUND_RATE) / 10);
  }
  // One gain for both ears keeps their balance. If each measures -20, the powers add up to 0.02,
  // or about -17, and the gain becomes 0.56, which is 5 dB down to -22.
  const double gain = std::pow(10, LOUDNESS / 20) / std::sqrt(power);
  // The curve holds every sample within -1 and 1 and bends only the loud peaks noticeably.
  for (Ring* ear : {&orchestra.left, &orchestra.right})
    for (double& sample : ear->samples) sample = std::tanh(sample * gain);
  // The samples are moved out here, so nothing after this may read the two rings.
  save_output(
      "assets/audio/contact_line.ogg",
      vorbis_file({std::move(orchestra.left.samples), std::move(orchestra.right.samples)}, SOUND_RATE));
}

}  // namespace tess
