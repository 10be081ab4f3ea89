#pragma once

// The mixer: voices play clips into buses, buses flow into the master, and the
// master comes out as one stereo stream. It knows no device and no threads:
// whoever owns it asks for the next frames of sound.

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "engine/audio/clip.hpp"
#include "engine/audio/filters.hpp"
#include "engine/audio/limiter.hpp"

namespace tess {

double gain_from_db(double decibels);  // −80 dB and below is silence
double db_from_gain(double gain);      // down to −80 dB

class Mixer {
 public:
  static constexpr int RATE = 48000;  // frames a second
  static constexpr int BLOCK = 256;   // frames; what is changed glides over one block
  static constexpr int VOICES = 256;  // that can sound at once
  static constexpr int MASTER = 0;    // the bus into which all others flow

  // How a voice sounds. All of it may change while it plays.
  struct Tone {
    int bus = MASTER;
    double left = 1, right = 1;  // gains
    double pitch = 1;            // 0.25 … 4
    double treble = 1;           // share that is left of what lies above 4,200 Hz
    bool held = false;           // silent, and goes on later from the same place

    bool operator==(const Tone&) const = default;
  };
  using Voice = std::uint64_t;  // 0 is none; a number is never used again

  Mixer();
  ~Mixer();
  Mixer(const Mixer&) = delete;
  Mixer& operator=(const Mixer&) = delete;

  // ---- Buses

  static int bus(std::string_view name);  // −1 when there is none of this name
  static std::string_view bus_name(int bus);
  void set_volume(int bus, double decibels);
  void set_muted(int bus, bool muted);
  // Of the two cabin buses, which have a low-pass filter; others ignore it.
  void set_cutoff(int bus, double hz);

  // ---- Voices

  Voice start(const Clip& clip, const Tone& tone, double from_seconds = 0);  // 0: no clip or no voice free
  void change(Voice voice, const Tone& tone);
  void stop(Voice voice);  // within one block, without a click
  bool playing(Voice voice) const;
  int sounding() const;  // number of voices that play

  // ---- Sound

  void render(std::span<float> interleaved);  // left, right, left, …
  void advance(std::int64_t frames);          // time passes unheard
  void collect();  // frees what ended voices still hold; render() itself frees nothing

 private:
  struct Slot;
  struct Bus;
  struct Scratch;
  void render_block(int count);
  void render_voice(Slot& slot, int count);
  void pass_voice(Slot& slot, std::int64_t count);

  std::vector<Slot> slots_;
  std::vector<Bus> buses_;
  std::unique_ptr<Scratch> scratch_;
  Limiter limiter_{RATE};
  Voice serial_ = 0;
};

}  // namespace tess
