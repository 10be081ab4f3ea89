/*
 * Turns the bytes of a WAV or Ogg Vorbis file, or samples made in code, into a shared sound with a
 * light handle around it. decode() picks a reader by the file's first bytes; that reader fills the
 * sound and answers with a reason for refusal, empty on success. Checks that hold for both
 * formats, on length and sample rate, follow in decode(). Once a handle holds the sound it is no
 * longer written: looped() and once() change only the loop in their own copy.
 */
#include "engine/audio/clip.hpp"

#include <bit>
#include <cstring>
#include <map>

#include "engine/audio/vorbis.hpp"
#include "engine/core/files.hpp"
#include "engine/core/log.hpp"

namespace tess {

namespace {

constexpr std::size_t LARGEST_FILE = 64u << 20;
constexpr int LOWEST_RATE = 4000, HIGHEST_RATE = 192000;

using ByteSpan = std::span<const std::uint8_t>;

// Least significant byte first, as WAV stores its numbers: the bytes 44 AC give 0xAC44 = 44,100.
// The caller must make sure that `at + size` lies inside.
std::uint32_t number(ByteSpan bytes, std::size_t at, int size) {
  std::uint32_t value = 0;
  for (int i = 0; i < size; ++i) value |= std::uint32_t{bytes[at + i]} << (8 * i);
  return value;
}

bool has_tag(ByteSpan bytes, std::size_t at, const char* tag) {
  return at + 4 <= bytes.size() && std::memcmp(bytes.data() + at, tag, 4) == 0;
}

// The chunk's content, cut where the file ends; empty when there is none.
ByteSpan chunk(ByteSpan file, const char* tag) {
  std::size_t at = 12;
  while (at + 8 <= file.size()) {
    const std::size_t size = number(file, at + 4, 4);
    const auto content = file.subspan(at + 8);
    if (has_tag(file, at, tag)) return content.first(std::min(size, content.size()));
    // A chunk that reaches the end of the file is the last. Leaving here also keeps `at` from
    // running past the end.
    if (size >= content.size()) break;
    // Chunks begin at even places, so one of odd size is followed by a byte of padding: size 5
    // moves on by 14.
    at += 8 + size + (size & 1);
  }
  return {};
}

std::string read_wav(ByteSpan file, Clip::Sound& sound) {
  const ByteSpan format = chunk(file, "fmt ");
  const ByteSpan data = chunk(file, "data");
  if (format.size() < 16) return "the WAV file has no format";
  constexpr std::uint32_t PLAIN = 1, EXTENDED = 0xFFFE;
  const std::uint32_t kind = number(format, 0, 2);
  if ((kind != PLAIN && kind != EXTENDED) || number(format, 14, 2) != 16) return "not a 16-bit WAV file";
  sound.channels = int(number(format, 2, 2));
  // Capped just above the limit: a huge number cannot turn negative as an int, and decode() still
  // refuses it.
  sound.rate = int(std::min<std::uint32_t>(number(format, 4, 4), HIGHEST_RATE + 1));
  // Must stay ahead of the division by the channels below. An incomplete last frame is dropped
  // there: 10 bytes of stereo make 2 frames.
  if (sound.channels != 1 && sound.channels != 2) return "neither mono nor stereo";

  sound.frames = std::int64_t(data.size() / 2 / sound.channels);
  sound.samples.resize(std::size_t(sound.frames) * sound.channels);
  static_assert(std::endian::native == std::endian::little);  // as in the file
  if (sound.frames > 0) std::memcpy(sound.samples.data(), data.data(), sound.samples.size() * 2);

  // Sampler chunk: 36 bytes of header, then loops of 24 with start and last frame at 8 and 12.
  const ByteSpan sampler = chunk(file, "smpl");
  if (sampler.size() >= 60 && number(sampler, 28, 4) > 0) {
    const std::int64_t start = number(sampler, 44, 4), last = number(sampler, 48, 4);
    // The file names the last frame played, `loop_end` the one after it: 100 and 199 become 100
    // and 200. So a loop has at least one frame, which the modulo in ClipReader::skip() needs.
    if (start <= last && last < sound.frames) {
      sound.loop_start = start;
      sound.loop_end = last + 1;
    }
  }
  return {};
}

std::string read_vorbis(ByteSpan file, Clip::Sound& sound) {
  sound.vorbis.assign(file.begin(), file.end());
  // This decoder only checks and measures. The packed bytes stay in the sound, and each ClipReader
  // decodes them with a decoder of its own.
  const VorbisDecoder decoder(sound.vorbis);
  if (!decoder.valid()) return "not one whole Ogg Vorbis stream";
  sound.rate = decoder.rate();
  sound.channels = decoder.channels();
  sound.frames = decoder.frames();
  return sound.channels > 2 ? "neither mono nor stereo" : "";
}

}  // namespace

Clip Clip::decode(std::span<const std::uint8_t> file, std::string* problem) {
  auto sound = std::make_shared<Sound>();
  std::string refusal;
  if (has_tag(file, 0, "RIFF") && has_tag(file, 8, "WAVE"))
    refusal = read_wav(file, *sound);
  else if (has_tag(file, 0, "OggS"))
    refusal = read_vorbis(file, *sound);
  else
    refusal = "neither WAV nor Ogg Vorbis";
  if (refusal.empty() && sound->frames <= 0) refusal = "the sound is empty";
  if (refusal.empty() && (sound->rate < LOWEST_RATE || sound->rate > HIGHEST_RATE))
    refusal = "the sample rate is out of range";
  if (problem) *problem = refusal;
  if (!refusal.empty()) return {};

  Clip clip;
  clip.loop_start_ = sound->loop_start;
  clip.loop_end_ = sound->loop_end;
  clip.sound_ = std::move(sound);
  return clip;
}

Clip Clip::load(std::string_view path) {
  // A clip that failed to load is kept too, so a missing file is tried only once.
  static std::map<std::string, Clip, std::less<>> kept;
  const auto known = kept.find(path);
  return known != kept.end() ? known->second : kept.emplace(path, load_anew(path)).first->second;
}

Clip Clip::load_anew(std::string_view path) {
  const Loaded<Bytes> file = Files::read(Files::data(path), LARGEST_FILE);
  // The read error stands unless decode() runs and puts its own answer in its place.
  std::string problem = describe(file.error);
  const Clip clip = file ? decode(file.content, &problem) : Clip();
  if (!clip) Log::error_once(path, "no sound from " + std::string(path) + ": " + problem);
  return clip;
}

// The caller must give a rate above 0 and one or two channels: both serve as divisors, here and in
// seconds().
Clip Clip::from_samples(std::vector<std::int16_t> samples, int rate, int channels) {
  if (samples.empty()) return {};
  auto sound = std::make_shared<Sound>();
  sound->rate = rate;
  sound->channels = channels;
  sound->frames = std::int64_t(samples.size()) / channels;
  sound->samples = std::move(samples);
  Clip clip;
  clip.sound_ = std::move(sound);
  return clip;
}

int Clip::rate() const {
  return sound_ ? sound_->rate : 0;
}

int Clip::channels() const {
  return sound_ ? sound_->channels : 0;
}

std::int64_t Clip::frames() const {
  return sound_ ? sound_->frames : 0;
}

double Clip::seconds() const {
  return sound_ ? double(sound_->frames) / sound_->rate : 0;
}

Clip Clip::looped() const {
  if (!sound_) return {};
  Clip copy = *this;
  copy.loop_start_ = sound_->loop_start;
  // Taken from the shared sound and not from this handle, so it brings back a loop that once()
  // removed. A file of 48,000 frames without a loop repeats from 0 to 48,000.
  copy.loop_end_ = sound_->loop_end > 0 ? sound_->loop_end : sound_->frames;
  return copy;
}

Clip Clip::once() const {
  Clip copy = *this;
  copy.loop_start_ = copy.loop_end_ = 0;
  return copy;
}

}  // namespace tess
