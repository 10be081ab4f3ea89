#pragma once

// The part of a picture that stands still. It is drawn once; later pictures begin with a copy
// of it, light and depth, and what moves is drawn over that.
//
// What moves are calls that were not in the last picture. They stay out until they have rested
// for a while, so that a thing may be dragged slowly.

#include <cstdint>
#include <vector>

#include "engine/render/gpu.hpp"

namespace tess::drawing {

class KeptPicture {
 public:
  explicit KeptPicture(bool shadows_wait) : shadows_wait(shadows_wait) {}

  const bool shadows_wait;  // of what moves, until it rests

  enum class Use : std::uint8_t {
    NOTHING,  // all is new
    MAKE,     // draw what it `shows()`, save() it, and draw the rest
    TAKE      // load() it, and draw the rest
  };

  // Once for every picture, with fingerprints: `around` of all that the calls have in common,
  // `calls` of those that it may show, `over` of those that are always drawn over it.
  Use plan(std::uint64_t around, std::vector<std::uint64_t>& calls, std::uint64_t over);
  bool shows(std::uint64_t call) const;
  bool unchanged() const { return unchanged_; }  // nothing differs from the last picture, and nothing waits

  static bool can_keep(int samples);  // of a pixel, with this graphics card
  // From what is being drawn into, which has the depth of a Target, and back to it.
  void save(int samples);
  void load() const;

 private:
  static constexpr unsigned REST = 20;  // pictures

  struct Seen {
    std::uint64_t call;
    unsigned since;  // the number of the first picture that it was in without a break
  };

  std::uint64_t around_ = 0, over_ = 0;
  unsigned picture_ = 0;
  std::vector<Seen> seen_, before_;   // in this picture and in the last one; sorted
  std::vector<std::uint64_t> shown_;  // sorted
  bool unchanged_ = false;

  GpuName frame_{GpuName::Kind::FRAME};
  GpuName light_{GpuName::Kind::RENDER_BUFFER}, depth_{GpuName::Kind::RENDER_BUFFER};
  int width_ = 0, height_ = 0, samples_ = 0;
};

}  // namespace tess::drawing
