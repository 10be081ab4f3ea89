/*
 * Lets libvorbisfile read an Ogg Vorbis file from memory through callbacks and hands out its
 * samples as separate float planes. The constructor keeps the decoder only if the file opens and
 * holds a single stream. Otherwise file_ is null, and the methods that use it must not be called,
 * as they do not check. A seek() decides where the next read() goes on.
 */
#include "engine/audio/vorbis.hpp"

#define OV_EXCLUDE_STATIC_CALLBACKS
#include <vorbis/vorbisfile.h>

#include <algorithm>
#include <cmath>
#include <cstring>

namespace tess {

// The library keeps this object's address as its data source, so it must not move while the stream
// is open.
struct VorbisDecoder::File {
  std::span<const std::uint8_t> bytes;
  std::size_t at = 0;
  OggVorbis_File vorbis{};
  ~File() { ov_clear(&vorbis); }
};

namespace {

// A damaged file can decode to any number, or to none.
float sane(float sample) {
  // Comparisons with NaN are false, so NaN becomes silence just as infinities and values from 4 up
  // do.
  return std::abs(sample) < 4 ? sample : 0;
}

}  // namespace

VorbisDecoder::VorbisDecoder(std::span<const std::uint8_t> bytes) : file_(std::make_unique<File>()) {
  file_->bytes = bytes;
  const ov_callbacks from_memory = {
      [](void* to, std::size_t size, std::size_t count, void* source) -> std::size_t {
        File& file = *static_cast<File*>(source);
        // The position never exceeds the size, as the seek below refuses such targets, so this
        // subtraction cannot wrap.
        const std::size_t wanted = std::min(size * count, file.bytes.size() - file.at);
        if (wanted > 0) std::memcpy(to, file.bytes.data() + file.at, wanted);
        file.at += wanted;
        return size ? wanted / size : 0;
      },
      [](void* source, ogg_int64_t offset, int origin) -> int {
        File& file = *static_cast<File*>(source);
        const auto size = ogg_int64_t(file.bytes.size());
        const std::int64_t base = origin == SEEK_SET ? 0 : origin == SEEK_CUR ? ogg_int64_t(file.at) : size;
        if (base + offset < 0 || base + offset > size) return -1;
        file.at = std::size_t(base + offset);
        return 0;
      },
      nullptr,
      [](void* source) -> long { return long(static_cast<File*>(source)->at); },
  };
  const bool opened = ov_open_callbacks(file_.get(), &file_->vorbis, nullptr, 0, from_memory) == 0;
  // A chain of several streams could change its channels on the way.
  if (!opened || ov_streams(&file_->vorbis) != 1) file_.reset();
}

VorbisDecoder::~VorbisDecoder() = default;

int VorbisDecoder::rate() const {
  return int(ov_info(&file_->vorbis, -1)->rate);
}

int VorbisDecoder::channels() const {
  return ov_info(&file_->vorbis, -1)->channels;
}

std::int64_t VorbisDecoder::frames() const {
  return ov_pcm_total(&file_->vorbis, -1);
}

void VorbisDecoder::seek(std::int64_t frame) {
  ov_pcm_seek(&file_->vorbis, frame);
}

int VorbisDecoder::read(float* left, float* right, int count) {
  int done = 0;
  int holes = 0;
  // The limit on holes ends the loop for a file that yields nothing but errors.
  while (done < count && holes < 16) {
    float** planes = nullptr;
    int section = 0;
    // The library may give fewer frames than asked, so the loop goes on. The planes belong to it
    // and hold only until the next call, hence the copying.
    const std::int64_t got = ov_read_float(&file_->vorbis, &planes, count - done, &section);
    if (got == 0) break;
    if (got < 0) {  // damaged data is skipped by the decoder
      ++holes;
      continue;
    }
    std::transform(planes[0], planes[0] + got, left + done, sane);
    if (channels() > 1) std::transform(planes[1], planes[1] + got, right + done, sane);
    done += int(got);
  }
  return done;
}

}  // namespace tess
