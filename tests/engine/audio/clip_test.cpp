/*
 * Builds WAV and Ogg Vorbis files in memory, decodes them with Clip and checks format, length and
 * loop. Where the data alone proves too little, the clip is played through a Mixer and the sound
 * is measured for loudness, peak and roughness. Broken files come in two kinds: a table of headers
 * that must be refused with a reason, and random damage that may be refused or played but must
 * never yield wild samples. The last test goes through the file system to check the cache.
 */
#include "engine/audio/clip.hpp"

#include <gtest/gtest.h>
#include <vorbis/vorbisenc.h>

#include "engine/audio/sounds.hpp"
#include "engine/core/bytes.hpp"
#include "engine/core/files.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

void put(Bytes& bytes, std::string_view text) {
  bytes.insert(bytes.end(), text.begin(), text.end());
}

// Writes the lowest byte first, as WAV wants it: 0x1234 with size 2 becomes 34 12.
void put(Bytes& bytes, std::uint32_t number, int size) {
  for (int i = 0; i < size; ++i) bytes.push_back(std::uint8_t(number >> (8 * i)));
}

// The defaults describe a valid file of 16 bits and one channel, so a test needs to name only the
// field it wants to spoil.
struct Wav {
  std::uint32_t kind = 1, channels = 1, rate = 44100, bits = 16;
  std::uint32_t loop_start = 0, loop_last = 0;  // both 0: no loop

  Bytes with(const std::vector<std::int16_t>& samples) const {
    Bytes file;
    put(file, "RIFF");
    // The size of the whole file is left at 0, and decoding has to work without it.
    put(file, 0, 4);
    put(file, "WAVEodd ");  // chunks of odd length are padded
    put(file, 3, 4);
    put(file, "abc");
    // The padding is not part of the stated size of 3. A reader that forgets it would look for the
    // next chunk one byte too early.
    put(file, 0, 1);
    put(file, "fmt ");
    put(file, 16, 4);
    put(file, kind, 2);
    put(file, channels, 2);
    put(file, rate, 4);
    put(file, rate * channels * bits / 8, 4);
    put(file, channels * bits / 8, 2);
    put(file, bits, 2);
    if (loop_last > 0) {
      put(file, "smpl");
      // 60 bytes are nine fields of header, of which the eighth is the number of loops, and six
      // fields for the one loop.
      put(file, 60, 4);
      for (int i = 0; i < 7; ++i) put(file, 0, 4);
      put(file, 1, 4);
      for (const std::uint32_t field : {0u, 0u, 0u, loop_start, loop_last, 0u, 0u}) put(file, field, 4);
    }
    put(file, "data");
    put(file, std::uint32_t(samples.size() * 2), 4);
    for (const std::int16_t sample : samples) put(file, std::uint16_t(sample), 2);
    return file;
  }
};

// The same samples on both channels, the right one turned over.
Bytes packed(const std::vector<std::int16_t>& samples, int rate) {
  Bytes file;
  vorbis_info info;
  vorbis_comment comment;
  vorbis_dsp_state encoder;
  vorbis_block block;
  ogg_stream_state stream;
  ogg_page page;
  ogg_packet head, comments, codebooks, packet;
  vorbis_info_init(&info);
  vorbis_encode_init_vbr(&info, 2, rate, 0.6f);
  vorbis_comment_init(&comment);
  vorbis_analysis_init(&encoder, &info);
  vorbis_block_init(&encoder, &block);
  ogg_stream_init(&stream, 1);
  const auto write_page = [&] {
    file.insert(file.end(), page.header, page.header + page.header_len);
    file.insert(file.end(), page.body, page.body + page.body_len);
  };
  vorbis_analysis_headerout(&encoder, &comment, &head, &comments, &codebooks);
  // The three headers have to come first, in this order. They are flushed to pages of their own,
  // because Vorbis wants the sound to begin on a new page.
  for (auto* part : {&head, &comments, &codebooks}) ogg_stream_packetin(&stream, part);
  while (ogg_stream_flush(&stream, &page)) write_page();
  // The comparison includes the end, so a length that is a multiple of 1024 gets one more round
  // with a count of 0, which tells the encoder that the sound is over.
  for (std::size_t from = 0; from <= samples.size(); from += 1024) {
    const int count = int(std::min<std::size_t>(1024, samples.size() - from));
    float** planes = vorbis_analysis_buffer(&encoder, 1024);
    for (int i = 0; i < count; ++i) planes[0][i] = samples[from + i] / 32768.0f, planes[1][i] = -planes[0][i];
    vorbis_analysis_wrote(&encoder, count);
    // A short last block needs the end marker separately. 44100 samples are 43 full blocks and one
    // of 68, so it is sent here.
    if (count < 1024 && count > 0) vorbis_analysis_wrote(&encoder, 0);
    while (vorbis_analysis_blockout(&encoder, &block) == 1) {
      vorbis_analysis(&block, nullptr);
      vorbis_bitrate_addblock(&block);
      while (vorbis_bitrate_flushpacket(&encoder, &packet)) {
        ogg_stream_packetin(&stream, &packet);
        while (ogg_stream_pageout(&stream, &page)) write_page();
      }
    }
  }
  while (ogg_stream_flush(&stream, &page)) write_page();
  ogg_stream_clear(&stream);
  vorbis_block_clear(&block);
  vorbis_dsp_clear(&encoder);
  vorbis_comment_clear(&comment);
  // The encoder's state refers to info, so info is cleared last.
  vorbis_info_clear(&info);
  return file;
}

TEST(Clip, ReadsWavAndKeepsItsLoop) {
  const auto samples = sine(44100, 100, 0.5);
  const Clip plain = Clip::decode(Wav{}.with(samples));
  ASSERT_TRUE(plain);
  EXPECT_DOUBLE_EQ(plain.seconds(), 0.5);
  EXPECT_FALSE(plain.loops());
  EXPECT_TRUE(plain.looped().loops());
  EXPECT_EQ(plain.looped().loop_end(), plain.frames());
  EXPECT_FALSE(plain.loops()) << "the original stays as it was";

  // A wave of 100 Hz takes 441 frames. The loop runs from 441 to 9260 with both included, which is
  // 8820 frames or 20 waves.
  const Clip fire = Clip::decode(Wav{.loop_start = 441, .loop_last = 8820 + 440}.with(samples));
  EXPECT_TRUE(fire.loops());
  EXPECT_EQ(fire.loop_start(), 441);
  // The file names the last frame played, but loop_end is the one after it.
  EXPECT_EQ(fire.loop_end(), 8820 + 441);
  EXPECT_FALSE(fire.once().loops());
  // once() switches the loop off without forgetting where it was.
  EXPECT_EQ(fire.once().looped(), fire);

  // The loop holds whole waves: one frame lost or doubled would be a corner of 0.003.
  Mixer mixer;
  mixer.start(fire, {});
  listen(mixer, 0.01);
  EXPECT_LT(roughness(listen(mixer, 2)), 0.0005);
}

TEST(Clip, RefusesWhatItCannotPlay) {
  const std::vector<std::int16_t> samples(64, 1000);
  const struct {
    const char* what;
    Bytes file;
  } TABLE[] = {
      {"nothing", {}},
      {"text", ByteView("not a sound at all").copy()},
      {"8 bits", Wav{.bits = 8}.with(samples)},
      {"floating point", Wav{.kind = 3}.with(samples)},
      {"five channels", Wav{.channels = 5}.with(samples)},
      {"no channel", Wav{.channels = 0}.with(samples)},
      {"no rate", Wav{.rate = 0}.with(samples)},
      {"a rate beyond all cards", Wav{.rate = 4'000'000'000}.with(samples)},
      {"no samples", Wav{}.with({})},
  };
  for (const auto& [what, file] : TABLE) {
    std::string problem;
    EXPECT_FALSE(Clip::decode(file, &problem)) << what;
    EXPECT_NE(problem, "") << what;
  }
  // The 64 samples end with frame 63, so a loop that ends on 64 is not taken over.
  EXPECT_FALSE(Clip::decode(Wav{.loop_start = 10, .loop_last = 64}.with(samples)).loops());
}

TEST(Clip, StreamsVorbisRoundItsLoop) {
  const auto file = packed(sine(44100, 440, 1), 44100);
  const Clip clip = Clip::decode(file);
  ASSERT_TRUE(clip);
  EXPECT_EQ(clip.channels(), 2);
  EXPECT_EQ(clip.frames(), 44100);
  Mixer mixer;
  // Starts at 0.5 s of a clip of 1 s and is heard on the left only, while the looped voice has the
  // right to itself. So each can be measured alone.
  const auto once = mixer.start(clip, {.right = 0}, 0.5);
  mixer.start(clip.looped(), {.left = 0});
  EXPECT_NEAR(loudness(listen(mixer, 0.4, 0)), 0.25 / std::sqrt(2.0), 0.01);
  listen(mixer, 0.2);
  // 0.6 s have been played, more than the half second that was left.
  EXPECT_FALSE(mixer.playing(once));
  EXPECT_EQ(peak(listen(mixer, 0.1, 0)), 0);
  // These 3 s take the loop past its end three times. A gap would lower the loudness, which is
  // that of a sine with a peak of 0.25.
  EXPECT_NEAR(loudness(listen(mixer, 3, 1)), 0.25 / std::sqrt(2.0), 0.01);
}

TEST(Clip, SurvivesDamagedFiles) {
  std::vector<Bytes> files = {Wav{.loop_start = 5, .loop_last = 50}.with(sine(44100, 440, 0.01)),
                              packed(sine(44100, 440, 0.2), 44100)};
  // A fixed seed makes every run damage the same bytes, so a failure can be repeated.
  std::uint32_t random = 1;
  for (const Bytes& whole : files) {
    for (int round = 0; round < 300; ++round) {
      Bytes damaged = whole;
      for (int i = 0; i < 1 + round % 4; ++i) {
        random = random * 1664525 + 1013904223;
        // With its lowest bit set the mask is never 0, so the byte does change.
        damaged[(random >> 8) % damaged.size()] ^= std::uint8_t(random >> 24) | 1;
      }
      // Every other round also cuts the file off, possibly down to nothing.
      if (round % 2) damaged.resize((random >> 8) % damaged.size());
      const Clip clip = Clip::decode(damaged);
      if (!clip) continue;
      Mixer mixer;
      // Looping at four times the speed makes the damaged clip run past its end as often as
      // possible.
      mixer.start(clip.looped(), {.pitch = 4});
      const auto sound = listen(mixer, 0.1);
      EXPECT_TRUE(std::isfinite(loudness(sound)));
      EXPECT_LE(peak(sound), 1);
    }
  }
}

TEST(Clip, LoadsEachFileOnce) {
  const UserFolder player;
  const std::string folder = Files::user();
  ASSERT_EQ(Files::write(folder + "/assets/audio/blast.wav", Wav{}.with(sine(44100, 50, 0.1))),
            FileError::NONE);
  // Loading looks in these roots, so they are set before the first load and emptied at the end for
  // the tests that follow.
  Files::set_data_roots({folder});
  const Clip kept = Clip::load("assets/audio/blast.wav");
  EXPECT_TRUE(kept);
  EXPECT_EQ(Clip::load("assets/audio/blast.wav"), kept);
  // The file has not changed, so equality means the same loaded clip and not the same samples.
  EXPECT_NE(Clip::load_anew("assets/audio/blast.wav"), kept);
  EXPECT_FALSE(Clip::load("assets/audio/engine_none_idle.wav"));
  Files::set_data_roots({});
}

}  // namespace
}  // namespace tess
