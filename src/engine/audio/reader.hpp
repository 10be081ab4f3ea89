#pragma once

// Reads a clip from some frame on, round its loop, as two planes of samples.

#include <memory>

#include "engine/audio/clip.hpp"
#include "engine/audio/vorbis.hpp"

namespace tess {

class ClipReader {
 public:
  ClipReader() = default;
  ClipReader(const Clip& clip, std::int64_t from);

  int rate() const { return clip_.rate(); }
  int channels() const { return clip_.channels(); }
  bool ended() const { return at_ >= clip_.frames(); }  // never while it loops

  // Always fills `count` frames, with silence after the end. A mono clip leaves
  // `right` alone.
  void read(float* left, float* right, int count);
  void skip(std::int64_t count);

 private:
  std::int64_t turn() const;  // where the next jump or the end is
  int copy_samples(float* left, float* right, int count);

  Clip clip_;
  std::int64_t at_ = 0;
  std::unique_ptr<VorbisDecoder> decoder_;
  std::int64_t decoder_at_ = 0;
};

}  // namespace tess
