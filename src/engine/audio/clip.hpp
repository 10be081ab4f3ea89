#pragma once

// A sound that can be played: 16-bit WAV, kept as samples, or Ogg Vorbis, kept
// packed and decoded while it plays. A clip is a handle: copies share the sound,
// and each copy decides for itself whether it loops.

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace tess {

class Clip {
 public:
  struct Sound;  // what the handles share

  Clip() = default;  // none: playing it is silence

  // From the bytes of a file. None when they hold no sound that can be played;
  // `problem` then says why.
  static Clip decode(std::span<const std::uint8_t> file, std::string* problem = nullptr);
  // A file of the game data, "assets/audio/blast.wav": read once and kept for the
  // run, or read anew for what is heard rarely. None when it is missing.
  static Clip load(std::string_view path);
  static Clip load_anew(std::string_view path);
  // From samples made in code, interleaved when there are two channels.
  static Clip from_samples(std::vector<std::int16_t> samples, int rate, int channels = 1);

  explicit operator bool() const { return sound_ != nullptr; }
  bool operator==(const Clip&) const = default;

  int rate() const;             // frames a second
  int channels() const;         // 1 or 2
  std::int64_t frames() const;  // a frame is one sample of each channel
  double seconds() const;

  // Plays on from `loop_start` whenever it reaches `loop_end`. A file may bring
  // its own loop, which is switched on from the start.
  bool loops() const { return loop_end_ > 0; }
  std::int64_t loop_start() const { return loop_start_; }
  std::int64_t loop_end() const { return loop_end_; }
  Clip looped() const;  // a copy that repeats the file's own loop, or else the whole length
  Clip once() const;    // a copy that ends

  const Sound* sound() const { return sound_.get(); }

 private:
  std::shared_ptr<const Sound> sound_;
  std::int64_t loop_start_ = 0, loop_end_ = 0;  // frames; an end of 0 is no loop
};

struct Clip::Sound {
  int rate = 0, channels = 0;
  std::int64_t frames = 0;
  std::int64_t loop_start = 0, loop_end = 0;  // as the file says
  std::vector<std::int16_t> samples;          // of a WAV
  std::vector<std::uint8_t> vorbis;           // or the packed file
};

}  // namespace tess
