#pragma once

// Decodes Ogg Vorbis out of memory.

#include <cstdint>
#include <memory>
#include <span>

namespace tess {

class VorbisDecoder {
 public:
  explicit VorbisDecoder(std::span<const std::uint8_t> file);  // the bytes must outlive it
  ~VorbisDecoder();

  bool valid() const { return file_ != nullptr; }
  int rate() const;
  int channels() const;
  std::int64_t frames() const;

  void seek(std::int64_t frame);
  // Up to `count` frames into the planes left and right, one channel into left
  // only. Fewer than asked only at the end or where the file is broken.
  int read(float* left, float* right, int count);

 private:
  struct File;
  std::unique_ptr<File> file_;
};

}  // namespace tess
