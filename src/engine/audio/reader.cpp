/*
 * Walks through a clip frame by frame and hands out floats, from plain samples or from a decoder
 * of its own. read() goes in pieces that end at the next turn, and skip() makes the jump there.
 */
#include "engine/audio/reader.hpp"

#include <algorithm>

namespace tess {

ClipReader::ClipReader(const Clip& clip, std::int64_t from) : clip_(clip) {
  if (clip_ && !clip_.sound()->vorbis.empty())
    decoder_ = std::make_unique<VorbisDecoder>(clip_.sound()->vorbis);
  skip(std::max<std::int64_t>(0, from));
}

std::int64_t ClipReader::turn() const {
  return clip_.loops() && at_ < clip_.loop_end() ? clip_.loop_end() : clip_.frames();
}

void ClipReader::skip(std::int64_t count) {
  // Must be asked before `at_` moves, since the answer depends on it.
  const std::int64_t end = turn();
  at_ += count;
  if (at_ < end) return;
  if (clip_.loops() && end == clip_.loop_end())
    at_ = clip_.loop_start() + (at_ - end) % (clip_.loop_end() - clip_.loop_start());
  else
    at_ = clip_.frames();
}

void ClipReader::read(float* left, float* right, int count) {
  while (count > 0) {
    int got = int(std::min<std::int64_t>(count, turn() - at_));
    if (got > 0) got = copy_samples(left, right, got);
    // Also reached when the decoder gives nothing; the clip then counts as ended.
    if (got <= 0) {
      std::fill_n(left, count, 0.0f);
      if (channels() > 1) std::fill_n(right, count, 0.0f);
      at_ = clip_.frames();
      return;
    }
    skip(got);
    left += got;
    right += got;
    count -= got;
  }
}

int ClipReader::copy_samples(float* left, float* right, int count) {
  if (decoder_) {
    // Reading straight on needs no seek, only a skip or loop does.
    if (decoder_at_ != at_) decoder_->seek(at_);
    const int got = decoder_->read(left, right, count);
    decoder_at_ = at_ + got;
    return got;
  }
  constexpr float SCALE = 1.0f / 32768;
  const std::int16_t* from = clip_.sound()->samples.data() + at_ * channels();
  if (channels() == 1) {
    for (int i = 0; i < count; ++i) left[i] = from[i] * SCALE;
  } else {
    for (int i = 0; i < count; ++i) {
      left[i] = from[2 * i] * SCALE;
      right[i] = from[2 * i + 1] * SCALE;
    }
  }
  return count;
}

}  // namespace tess
