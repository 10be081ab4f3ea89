#pragma once

// Shaped text broken into lines. Measuring and drawing use the same lines, so
// what was measured is what is drawn.

#include <cstddef>
#include <memory>
#include <vector>

#include "engine/core/geometry.hpp"
#include "engine/ui/text/shaped_text.hpp"

namespace tess {

enum class Wrap : std::uint8_t {
  NONE,        // only at line feeds
  WORDS,       // between words and between Chinese characters
  WORDS_FIRST  // the same, and a word longer than the line is broken
};

enum class Align : std::uint8_t { BEGIN, CENTER, END };

struct TextFormat {
  double size = 16;
  double width = INF;  // to wrap and to align in
  Wrap wrap = Wrap::NONE;
  Align align = Align::BEGIN;
  int most_lines = 0;       // 0: any number
  bool ellipsis = false;    // text that has no room ends in "…"
  double line_spacing = 0;  // more room between lines

  bool operator==(const TextFormat&) const = default;
};

struct TextLine {
  std::size_t first, end;  // clusters, without the spaces and the line feed at its end
  std::size_t next;        // where the next line begins
  double x, baseline;
  double width;  // the ellipsis included
  bool cut;      // ends in "…"
};

class TextLayout {
 public:
  TextLayout() = default;
  TextLayout(std::shared_ptr<const ShapedText> text, const TextFormat& format);

  const std::shared_ptr<const ShapedText>& text() const { return text_; }
  const TextFormat& format() const { return format_; }
  const std::vector<TextLine>& lines() const { return lines_; }
  Vec2 size() const { return size_; }  // of the text itself; its width is not rounded
  bool cut() const;                    // not all of the text is shown

  // Places of the caret: a cluster index, up to the number of clusters.
  Vec2 caret(std::size_t cluster) const;  // top of the caret
  std::size_t nearest(const Vec2& point) const;
  std::size_t line_of(std::size_t cluster) const;

 private:
  std::size_t wrapped_end(std::size_t first, double* width) const;
  void cut_line(TextLine& line) const;

  std::shared_ptr<const ShapedText> text_;
  TextFormat format_;
  std::vector<TextLine> lines_;
  Vec2 size_{};
};

// The width of a text on one line.
double text_width(const std::shared_ptr<const Font>& font, std::string_view text, double size);

}  // namespace tess
