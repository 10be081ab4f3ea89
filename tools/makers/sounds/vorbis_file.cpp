/*
 * Packs channels of samples into the bytes of an Ogg Vorbis file. The encoder writes its headers
 * when it is made, takes the sound block by block, and finish ends the stream and hands the bytes
 * over. Samples pass through analysis blocks and packets into pages, and append adds the pages to
 * the file.
 */
#include "sounds/vorbis_file.hpp"

#include <vorbis/vorbisenc.h>

#include "kit/outputs.hpp"

namespace tess {

namespace {

constexpr float QUALITY = 0.3F;
// Fixed instead of random, so that it does not make two files of the same sound differ.
constexpr int STREAM = 1;  // its number
constexpr std::size_t BLOCK = 1024;

class Encoder {
 public:
  Encoder(int channels, int rate) {
    vorbis_info_init(&info_);
    if (vorbis_encode_init_vbr(&info_, channels, rate, QUALITY)) give_up("Vorbis does not know this rate");
    vorbis_comment_init(&comment_);
    vorbis_analysis_init(&analysis_, &info_);
    vorbis_block_init(&analysis_, &block_);
    ogg_stream_init(&stream_, STREAM);
    write_header();
  }
  // Undoes the setup backwards; the info goes last because the analysis refers to it.
  ~Encoder() {
    ogg_stream_clear(&stream_);
    vorbis_block_clear(&block_);
    vorbis_dsp_clear(&analysis_);
    vorbis_comment_clear(&comment_);
    vorbis_info_clear(&info_);
  }
  Encoder(const Encoder&) = delete;
  Encoder& operator=(const Encoder&) = delete;

  void write(const std::vector<std::vector<double>>& channels, std::size_t from, std::size_t count) {
    float** room = vorbis_analysis_buffer(&analysis_, int(count));
    for (std::size_t channel = 0; channel < channels.size(); ++channel)
      for (std::size_t i = 0; i < count; ++i) room[channel][i] = float(channels[channel][from + i]);
    vorbis_analysis_wrote(&analysis_, int(count));
    write_blocks();
  }

  // A count of zero tells the library that the sound is over, so the last blocks and the
  // part-filled page come out. The bytes are moved away: call this once, after all writes.
  Bytes finish() {
    vorbis_analysis_wrote(&analysis_, 0);
    write_blocks();
    return std::move(file_);
  }

 private:
  void write_header() {
    ogg_packet head, comment, code;
    vorbis_analysis_headerout(&analysis_, &comment_, &head, &comment, &code);
    for (ogg_packet* packet : {&head, &comment, &code}) ogg_stream_packetin(&stream_, packet);
    // Flushed even if not full, so that the sound starts on a fresh page.
    ogg_page page;
    while (ogg_stream_flush(&stream_, &page)) append(page);
  }

  void write_blocks() {
    ogg_packet packet;
    ogg_page page;
    while (vorbis_analysis_blockout(&analysis_, &block_) == 1) {
      vorbis_analysis(&block_, nullptr);
      vorbis_bitrate_addblock(&block_);
      while (vorbis_bitrate_flushpacket(&analysis_, &packet)) ogg_stream_packetin(&stream_, &packet);
      while (ogg_stream_pageout(&stream_, &page)) append(page);
    }
  }

  void append(const ogg_page& page) {
    file_.insert(file_.end(), page.header, page.header + page.header_len);
    file_.insert(file_.end(), page.body, page.body + page.body_len);
  }

  vorbis_info info_;
  vorbis_comment comment_;
  vorbis_dsp_state analysis_;
  vorbis_block block_;
  ogg_stream_state stream_;
  Bytes file_;
};

}  // namespace

Bytes vorbis_file(const std::vector<std::vector<double>>& channels, int rate) {
  Encoder encoder(int(channels.size()), rate);
  const std::size_t count = channels[0].size();
  // The first channel sets the length for all. 2500 samples go as 1024, 1024 and 452; a count of
  // zero is never passed, as it would end the stream.
  for (std::size_t at = 0; at < count; at += BLOCK) encoder.write(channels, at, std::min(BLOCK, count - at));
  return encoder.finish();
}

}  // namespace tess
