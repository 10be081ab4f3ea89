/*
 * Breaks shaped text into lines once, in the constructor, and answers size, caret and hit
 * questions from the stored lines. For each line the constructor takes its end from wrapped_end
 * and lets cut_line shorten it where there is no room. Places are cluster indices, and advances
 * are shares of the font size, so each sum of them is multiplied by the size.
 */
#include "engine/ui/text/text_layout.hpp"

#include <algorithm>
#include <cctype>
#include <cmath>

namespace tess {

namespace {

constexpr double SLACK = 1e-3;  // so that a text fits exactly into its own measured width

// Remembers one font only: asking with another replaces the static pointer that earlier callers
// hold a reference to.
const std::shared_ptr<const ShapedText>& ellipsis(const std::shared_ptr<const Font>& font) {
  static std::shared_ptr<const ShapedText> shaped;
  if (!shaped || shaped->font != font) shaped = shape(font, "…");
  return shaped;
}

// Ideographs may be parted anywhere, but "装甲破片" between two spaces is better read in one piece.
bool is_short_word(const ShapedText& text, std::size_t first) {
  constexpr std::size_t MOST = 6;  // clusters
  std::size_t end = first;
  while (end < text.clusters.size() && !text.clusters[end].space) ++end;
  return end - first <= MOST;
}

// "弹药 12" is one word to the reader.
bool is_before_number(const ShapedText& text, std::size_t space) {
  if (space == 0 || space + 1 >= text.clusters.size()) return false;
  const auto first_byte = [&](std::size_t i) {
    return static_cast<unsigned char>(text.text[text.clusters[i].byte]);
  };
  const unsigned char before = first_byte(space - 1);
  // Lead bytes E4 to E9 begin the UTF-8 characters U+4000 to U+9FFF, the common ideographs among
  // them: "药" starts with E8 and "1" is a digit, so the space in "弹药 12" counts.
  return before >= 0xE4 && before <= 0xE9 && std::isdigit(first_byte(space + 1));
}

double ellipsis_width(const ShapedText& text, double size) {
  const ShapedText& dots = *ellipsis(text.font);
  return dots.clusters.empty() ? 0 : dots.clusters[0].advance * size;
}

}  // namespace

TextLayout::TextLayout(std::shared_ptr<const ShapedText> text, const TextFormat& format)
    : text_(std::move(text)), format_(format) {
  const Font& font = *text_->font;
  const std::vector<ShapedText::Cluster>& clusters = text_->clusters;
  const double pitch = font.line_height(format.size) + format.line_spacing;

  std::size_t first = 0;
  bool more = true;  // an empty text and one that ends in a line feed have an empty last line
  while (more) {
    TextLine line{first, first, first, 0, 0, 0, false};
    line.next = wrapped_end(first, &line.width);
    line.end = line.next;
    while (line.end > first && clusters[line.end - 1].space) --line.end;
    // After a final line feed the loop runs once more with `first` at the end of the clusters,
    // which gives the empty last line and then stops.
    more = line.next < clusters.size() ||
           (line.next > first && clusters[line.next - 1].after == ShapedText::Break::FORCED);

    const bool last_allowed = format.most_lines > 0 && int(lines_.size()) + 1 == format.most_lines;
    // Two reasons to cut: text remains after the last permitted line, or this line found no place
    // to break and is too wide.
    if (format.ellipsis && ((last_allowed && more) || line.width > format.width + SLACK)) cut_line(line);
    line.baseline = double(lines_.size()) * pitch + font.ascent(format.size);
    lines_.push_back(line);
    first = line.next;
    // Leaves `next` of the last line short of the text's end, by which cut() notices dropped text
    // even without an ellipsis.
    if (last_allowed) break;
  }

  for (const TextLine& line : lines_) size_.x = std::max(size_.x, line.width);
  // Spacing lies between lines only: three lines of height 20 with spacing 4 make 3 * 24 - 4 = 68.
  size_.y = double(lines_.size()) * pitch - format.line_spacing;
  // Without a finite width the lines align within the widest: beside one of 100, a centred line of
  // 60 begins at 20.
  const double room = std::isfinite(format.width) ? format.width : size_.x;
  const double share = format.align == Align::BEGIN ? 0 : format.align == Align::CENTER ? 0.5 : 1;
  for (TextLine& line : lines_) line.x = std::max(0.0, (room - line.width) * share);
}

// The end of the line that begins at `first`, its spaces included; `width` leaves them out.
std::size_t TextLayout::wrapped_end(std::size_t first, double* width) const {
  const std::vector<ShapedText::Cluster>& clusters = text_->clusters;
  const bool wraps = format_.wrap != Wrap::NONE;
  // While clusters remain, every return lies beyond `first`; the constructor's loop needs this to
  // end.
  std::size_t fitting = first;  // the last place where the line may end
  double fitting_width = 0, inked = 0, pen = 0;
  std::size_t word = first;  // the last one that has begun
  double before_word = 0;
  for (std::size_t i = first; i < clusters.size(); ++i) {
    const ShapedText::Cluster& cluster = clusters[i];
    pen += cluster.advance * format_.size;
    if (!cluster.space) {
      // Tested at inked clusters only, so spaces may hang over the edge without causing a break.
      if (wraps && pen > format_.width + SLACK) {
        // A short word moves down whole if more than half the line stays filled: at width 100 one
        // that begins after 60 moves, one after 40 is parted where it last fitted.
        if (word > first && before_word > format_.width / 2 && is_short_word(*text_, word)) {
          *width = before_word;
          return word;
        }
        if (fitting > first) {
          *width = fitting_width;
          return fitting;
        }
        // `i > first` keeps at least one cluster on the line, however narrow it is.
        if (format_.wrap == Wrap::WORDS_FIRST && i > first) {
          *width = inked;
          return i;
        }
      }
      inked = pen;
    }
    if (cluster.after == ShapedText::Break::NEVER) continue;
    fitting = i + 1;
    fitting_width = inked;
    // The space before a number may still end a line, but it starts no new word, so the name and
    // its number move down together.
    if (cluster.space && !is_before_number(*text_, i)) {
      word = fitting;
      before_word = inked;
    }
    if (cluster.after == ShapedText::Break::FORCED) break;
  }
  const bool forced = fitting > first && clusters[fitting - 1].after == ShapedText::Break::FORCED;
  *width = inked;
  // Without a line feed the loop has reached the end of the text, even if the last cluster allows
  // no break after it.
  return forced ? fitting : clusters.size();
}

void TextLayout::cut_line(TextLine& line) const {
  const double dots = ellipsis_width(*text_, format_.size);
  const std::vector<ShapedText::Cluster>& clusters = text_->clusters;
  line.cut = true;
  line.width = 0;
  std::size_t end = line.first;
  // What follows on the next line may still fill this one up.
  for (double pen = 0; end < clusters.size() && clusters[end].after != ShapedText::Break::FORCED; ++end) {
    pen += clusters[end].advance * format_.size;
    // Room for the dots is kept at each step: with width 100, dots of 10 and clusters of 30, three
    // fit, as 90 + 10 is not over.
    if (pen + dots > format_.width + SLACK) break;
    line.width = pen;
  }
  while (end > line.first && clusters[end - 1].space) line.width -= clusters[--end].advance * format_.size;
  line.end = end;
  line.width += dots;
}

bool TextLayout::cut() const {
  return !lines_.empty() && (lines_.back().cut || lines_.back().next < text_->clusters.size());
}

std::size_t TextLayout::line_of(std::size_t cluster) const {
  // A cluster at a break belongs to the later line, since that line's `first` equals it.
  std::size_t line = 0;
  while (line + 1 < lines_.size() && lines_[line + 1].first <= cluster) ++line;
  return line;
}

Vec2 TextLayout::caret(std::size_t cluster) const {
  if (lines_.empty()) return {};
  const TextLine& line = lines_[line_of(cluster)];
  double x = line.x;
  for (std::size_t i = line.first; i < cluster; ++i) x += text_->clusters[i].advance * format_.size;
  return {x, line.baseline - text_->font->ascent(format_.size)};
}

std::size_t TextLayout::nearest(const Vec2& point) const {
  if (lines_.empty()) return 0;
  const double pitch = text_->font->line_height(format_.size) + format_.line_spacing;
  const double row = clamp(std::floor(point.y / pitch), 0, double(lines_.size() - 1));
  const TextLine& line = lines_[std::size_t(row)];
  const bool feed =
      line.next > line.first && text_->clusters[line.next - 1].after == ShapedText::Break::FORCED;
  // The place after a line feed is the start of the next line, so a point far to the right stops
  // before the feed.
  const std::size_t end = feed ? line.next - 1 : line.next;
  double x = line.x;
  for (std::size_t i = line.first; i < end; ++i) {
    const double advance = text_->clusters[i].advance * format_.size;
    // The middle of a cluster decides: with an advance of 10, a point at 4 gives the place before
    // it, one at 6 the place after.
    if (point.x < x + advance / 2) return i;
    x += advance;
  }
  return end;
}

double text_width(const std::shared_ptr<const Font>& font, std::string_view text, double size) {
  double width = 0;
  // Spaces at the end count here, unlike in the width of a TextLine.
  for (const ShapedText::Cluster& cluster : shape(font, text)->clusters) width += cluster.advance;
  return width * size;
}

}  // namespace tess
