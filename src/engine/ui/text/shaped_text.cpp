/*
 * Turns a string into glyphs, grouped in clusters that say how wide they are and whether a line
 * may break after them. shape() cuts the text at line feeds and asks KeptLines for each line. A
 * line not kept goes through shape_line(): control characters become spaces, the text is cut into
 * runs of one face and script, place() has HarfBuzz set each run, and find_breaks() marks the
 * breaks once all clusters are there. Measures are shares of the em, so one result serves
 * different sizes; results are shared and therefore constant.
 */
#include "engine/ui/text/shaped_text.hpp"

#include <linebreak.h>

#include <algorithm>
#include <cctype>
#include <unordered_map>

#include "engine/ui/text/font_face.hpp"

namespace tess {

namespace {

struct Character {
  char32_t code;
  std::uint32_t byte;
};

// A stretch of text that one face can place in one go.
struct Run {
  std::size_t first, end;  // bytes
  int face;
  hb_script_t script;
};

// HarfBuzz serves as the UTF-8 decoder here. Before shaping, its clusters are byte offsets: "a·b"
// gives the characters at 0, 1 and 3.
std::vector<Character> decode(hb_buffer_t* buffer, std::string_view text) {
  hb_buffer_clear_contents(buffer);
  hb_buffer_add_utf8(buffer, text.data(), int(text.size()), 0, -1);
  unsigned count = 0;
  const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
  std::vector<Character> characters(count);
  for (unsigned i = 0; i < count; ++i) characters[i] = {infos[i].codepoint, infos[i].cluster};
  return characters;
}

bool joins_previous(char32_t code) {
  const hb_unicode_general_category_t category =
      hb_unicode_general_category(hb_unicode_funcs_get_default(), code);
  return category == HB_UNICODE_GENERAL_CATEGORY_NON_SPACING_MARK ||
         category == HB_UNICODE_GENERAL_CATEGORY_ENCLOSING_MARK ||
         category == HB_UNICODE_GENERAL_CATEGORY_SPACING_MARK || code == 0x200D ||
         (code >= 0xFE00 && code <= 0xFE0F);
}

std::vector<Run> runs_of(const Font& font, const std::vector<Character>& characters, std::size_t size) {
  std::vector<Run> runs;
  for (const auto& [code, byte] : characters) {
    hb_script_t script = hb_unicode_script(hb_unicode_funcs_get_default(), code);
    const bool neutral = script == HB_SCRIPT_COMMON || script == HB_SCRIPT_INHERITED;
    // A mark, joiner or variation selector stays in the run of the character before it, whatever
    // its own face and script; cut off, it could not be placed on its letter.
    if (!runs.empty() && joins_previous(code)) continue;
    const int face = font.face_for(code);
    if (!runs.empty() && runs.back().face == face) {
      Run& last = runs.back();
      // Spaces, digits and punctuation have no script of their own and join the run at hand.
      if (neutral || last.script == script) continue;
      // A run that began with such neutral characters takes the first real script that follows: in
      // "(abc" the bracket's run becomes Latin.
      if (last.script == HB_SCRIPT_COMMON) {
        last.script = script;
        continue;
      }
    }
    // Each run is first taken to reach the end of the text and is cut when the next begins. "ab中"
    // gives the bytes 0 to 2 and 2 to 5.
    if (!runs.empty()) runs.back().end = byte;
    runs.push_back({byte, size, face, neutral ? HB_SCRIPT_COMMON : script});
  }
  return runs;
}

void place(ShapedText& text, const Run& run, hb_buffer_t* buffer) {
  const Font::Face& face = text.font->face(run.face);
  // Glyphs with the same byte share a cluster. Comparing with the last one is enough because the
  // runs come in order and each is set from left to right.
  auto cluster_at = [&](std::uint32_t byte) -> ShapedText::Cluster& {
    if (text.clusters.empty() || text.clusters.back().byte != byte)
      text.clusters.push_back({byte, std::uint32_t(text.glyphs.size()), 0, {}, false});
    return text.clusters.back();
  };
  const auto face_index = std::uint16_t(run.face);

  hb_buffer_clear_contents(buffer);
  // HarfBuzz gets the whole text and the part to set, so it sees the letters around the run, and
  // the clusters stay offsets into the whole text.
  hb_buffer_add_utf8(buffer, text.text.data(), int(text.text.size()), unsigned(run.first),
                     int(run.end - run.first));
  unsigned count = 0;
  if (!face.placing) {
    const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
    for (unsigned i = 0; i < count; ++i) {
      // Without a font each character is 0.6 em wide, which leaves a little room around the box of
      // half an em that Font::picture() draws.
      cluster_at(infos[i].cluster).advance += 0.6F;
      text.glyphs.push_back({0, face_index, 0, 0});
    }
    return;
  }

  // Many characters are shared between languages but drawn differently; this picks the Simplified
  // Chinese forms where a font has several.
  static const hb_language_t CHINESE = hb_language_from_string("zh-Hans", -1);
  std::vector<hb_feature_t> features{
      {HB_TAG('l', 'i', 'g', 'a'), 0, 0, ~0U},  // the caret goes between letters
      {HB_TAG('c', 'l', 'i', 'g'), 0, 0, ~0U}};
  // The Chinese middle dot is as wide as a character; between spaces it tears a line apart.
  constexpr std::string_view DOT = "·";
  // The narrower width is asked for only at the bytes of each dot. When no dot is left, find()
  // gives the largest number there is, which ends the loop.
  for (std::size_t at = text.text.find(DOT, run.first); at < run.end; at = text.text.find(DOT, at + 1))
    features.push_back({HB_TAG('p', 'a', 'l', 't'), 1, unsigned(at), unsigned(at + DOT.size())});
  // Set for all scripts, so that the bytes of the clusters rise, as cluster_at needs.
  hb_buffer_set_direction(buffer, HB_DIRECTION_LTR);
  hb_buffer_set_script(buffer, run.script);
  hb_buffer_set_language(buffer, CHINESE);
  hb_shape(face.placing, buffer, features.data(), unsigned(features.size()));

  // After shaping, codepoint holds a glyph number and no longer a character.
  const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
  const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, &count);
  const auto em = float(hb_face_get_upem(hb_font_get_face(face.placing)));
  for (unsigned i = 0; i < count; ++i) {
    ShapedText::Cluster& cluster = cluster_at(infos[i].cluster);
    // Places count from the start of the cluster: a second glyph stands after the advance of the
    // first. HarfBuzz's y runs up, so its sign is turned.
    const float x = cluster.advance + float(places[i].x_offset) / em;
    text.glyphs.push_back({infos[i].codepoint, face_index, x, -float(places[i].y_offset) / em});
    cluster.advance += float(places[i].x_advance) / em;
  }
}

// A number keeps its unit, as in "0.78 m³", and a size all of its numbers, as in "1.2 × 0.7 m".
// A dot between two facts stays with the first.
bool is_kept_together(std::string_view text, std::size_t at) {
  // Tests the range before it reads, and passes an unsigned char, since isdigit and isalpha must
  // not get negative values.
  const auto is = [&](std::size_t place, auto kind) {
    return place < text.size() && kind(static_cast<unsigned char>(text[place]));
  };
  // The place is the one where a break would fall. Two bytes are looked at because each of these
  // signs is two bytes long in UTF-8.
  const std::string_view next = text.substr(std::min(at, text.size()), 2);
  const bool mark = (next == "×" || next == "·") && at > 0 && text[at - 1] == ' ';
  // In "0.78 m³" the place before "m" has a space and a digit before it and a letter after it, and
  // the next place has "³" after it, so neither breaks. Any ASCII letter will do as a unit, so "3
  // rooms" stays together as well.
  return next == "²" || next == "³" || mark || text.substr(0, at).ends_with("× ") ||
         (at >= 2 && text[at - 1] == ' ' && is(at - 2, isdigit) && is(at, isalpha));
}

void find_breaks(ShapedText& text) {
  // The library needs its tables set up once before the first use.
  static const bool ready = (init_linebreak(), true);
  (void)ready;
  std::vector<char> breaks(text.text.size() + 1);
  set_linebreaks_utf8(reinterpret_cast<const utf8_t*>(text.text.data()), text.text.size(), "zh",
                      breaks.data());
  for (std::size_t i = 0; i < text.clusters.size(); ++i) {
    ShapedText::Cluster& cluster = text.clusters[i];
    const char first = text.text[cluster.byte];
    // The verdict for a character stands at its last byte: in "中文" the first ends before byte 3,
    // so it is read at 2.
    const char kind = breaks[text.byte(i + 1) - 1];
    // The library reports a forced break at the end of the text, which is none here. Elsewhere its
    // forced breaks only become allowed ones; append_line_feed() adds those that are forced.
    const bool last = i + 1 == text.clusters.size();
    // The second test finds the ideographic space, which is three bytes long.
    cluster.space = first == ' ' || text.text.compare(cluster.byte, 3, "\u3000") == 0;
    // Asked first, so that it overrules a break that the library allows.
    if (is_kept_together(text.text, text.byte(i + 1)))
      cluster.after = ShapedText::Break::NEVER;
    else if (kind == LINEBREAK_ALLOWBREAK || (kind == LINEBREAK_MUSTBREAK && !last))
      cluster.after = ShapedText::Break::ALLOWED;
    else
      cluster.after = ShapedText::Break::NEVER;
  }
}

// One byte stays one byte, so that places in the caller's text stay right.
std::string cleaned(std::string_view text) {
  std::string result(text);
  for (char& c : result)
    if (static_cast<unsigned char>(c) < 0x20) c = ' ';
  return result;
}

std::shared_ptr<const ShapedText> shape_line(const std::shared_ptr<const Font>& font,
                                             std::string_view source) {
  auto result = std::make_shared<ShapedText>();
  result->font = font;
  result->text = cleaned(source);
  // An empty line has a font but no clusters, and find_breaks() has nothing to read.
  if (result->text.empty()) return result;

  hb_buffer_t* buffer = hb_buffer_create();
  const std::vector<Character> characters = decode(buffer, result->text);
  for (const Run& run : runs_of(*font, characters, result->text.size())) place(*result, run, buffer);
  hb_buffer_destroy(buffer);
  find_breaks(*result);
  return result;
}

// The lines that were shaped lately. Those that nobody uses go when all together grow long.
class KeptLines {
 public:
  std::shared_ptr<const ShapedText> find(const std::shared_ptr<const Font>& font, std::string_view text) {
    if (const auto known = lines_.find(text); known != lines_.end()) {
      // There is one entry a text, so another font takes it over. Whoever holds the former result
      // keeps it.
      if (known->second->font != font) known->second = shape_line(font, text);
      return known->second;
    }
    if (length_ >= most_) forget_unused();
    length_ += length(text);
    return lines_[std::string(text)] = shape_line(font, text);
  }

 private:
  static constexpr std::size_t KEPT = 1 << 18;  // bytes of text, each of which takes some 40 when shaped
  // "OK" counts as 18.
  static std::size_t length(std::string_view text) { return text.size() + 16; }  // short ones cost, too

  void forget_unused() {
    std::erase_if(lines_, [&](const auto& entry) {
      // A count of one means that only this table holds the line.
      if (entry.second.use_count() > 1) return false;
      length_ -= length(entry.first);
      return true;
    });
    // The limit follows what is still in use, or each new line would bring another sweep: with
    // 200000 left it becomes 400000, with 100000 it stays at KEPT.
    most_ = std::max(KEPT, 2 * length_);
  }

  struct Hash {
    using is_transparent = void;
    // Takes a view, so that a look-up need not build a string first.
    std::size_t operator()(std::string_view key) const { return std::hash<std::string_view>{}(key); }
  };
  std::unordered_map<std::string, std::shared_ptr<const ShapedText>, Hash, std::equal_to<>> lines_;
  std::size_t length_ = 0, most_ = KEPT;
};

void append(ShapedText& text, const ShapedText& line) {
  // Both offsets are taken before anything is added. After "ab\n" a line's first cluster moves
  // from byte 0 to 3.
  const auto byte = std::uint32_t(text.text.size()), glyph = std::uint32_t(text.glyphs.size());
  text.text += line.text;
  text.glyphs.insert(text.glyphs.end(), line.glyphs.begin(), line.glyphs.end());
  for (ShapedText::Cluster cluster : line.clusters) {
    cluster.byte += byte;
    cluster.first_glyph += glyph;
    text.clusters.push_back(cluster);
  }
}

void append_line_feed(ShapedText& text) {
  // A line feed is a cluster without glyphs or width; its byte is read before the character is
  // added.
  text.clusters.push_back({.byte = std::uint32_t(text.text.size()),
                           .first_glyph = std::uint32_t(text.glyphs.size()),
                           .advance = 0,
                           .after = ShapedText::Break::FORCED,
                           .space = true});
  text.text += '\n';
}

}  // namespace

std::size_t ShapedText::cluster_at(std::size_t byte) const {
  // Finds the first cluster that begins after the byte; the one before it holds the byte. With
  // clusters at 0, 1 and 3, byte 2 belongs to the second. At the end of the text or beyond, the
  // result is one past the last cluster.
  const auto after =
      std::upper_bound(clusters.begin(), clusters.end(), byte,
                       [](std::size_t wanted, const Cluster& cluster) { return wanted < cluster.byte; });
  if (byte >= text.size()) return clusters.size();
  return after == clusters.begin() ? 0 : std::size_t(after - clusters.begin()) - 1;
}

std::shared_ptr<const ShapedText> shape(const std::shared_ptr<const Font>& font, std::string_view text) {
  // One store serves all calls and has no lock, so calls must not overlap.
  static KeptLines kept;
  std::size_t end = text.find('\n');
  // A text of one line is handed out as it is kept, without a copy.
  if (end == std::string_view::npos) return kept.find(font, text);

  auto whole = std::make_shared<ShapedText>();
  whole->font = font;
  std::size_t begin = 0;
  for (; end != std::string_view::npos; end = text.find('\n', begin = end + 1)) {
    append(*whole, *kept.find(font, text.substr(begin, end - begin)));
    append_line_feed(*whole);
  }
  // What follows the last line feed; it is empty when the text ends with one, and then adds
  // nothing.
  append(*whole, *kept.find(font, text.substr(begin)));
  return whole;
}

}  // namespace tess
