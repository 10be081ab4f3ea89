#pragma once

// Draws lines, boxes, shapes, pictures and text into a Drawing.
//
// Coordinates are interface units from the corner of what is drawn, x right and
// y down. Edges are smooth. What runs along the axes is moved onto whole screen
// pixels, so that boxes and rules are crisp at every scale.

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "engine/core/geometry.hpp"
#include "engine/ui/canvas/box_style.hpp"
#include "engine/ui/canvas/drawing.hpp"
#include "engine/ui/text/text_layout.hpp"

namespace tess {

// A stretch of a text that has a colour of its own; it begins where the one before it ends.
struct ColorRun {
  std::size_t end;  // byte
  Color color;
};

struct TextLook {
  Color color{1, 1, 1};
  double outline = 0;  // how far it reaches beyond the letters
  Color outline_color{0, 0, 0};
  Color shadow{0, 0, 0, 0};
  Vec2 shadow_offset{0, 0};
  std::span<const ColorRun> runs = {};  // instead of the one colour, as far as they reach
};

class Canvas {
 public:
  struct Grid {
    double scale = 1;   // screen pixels a unit
    Vec2 origin{0, 0};  // the drawing's corner on the screen, in pixels: only its fraction matters
    bool crisp = true;  // off while the drawing is being scaled or moved smoothly
    bool operator==(const Grid&) const = default;
  };

  Canvas(Drawing& drawing, const Grid& grid, std::shared_ptr<const Font> font);

  // ---- Boxes and lines
  void fill(const Rect& area, const Color& color);
  void gradient(const Rect& area, std::span<const Color> stops, bool down = false);  // evenly spaced
  void frame(const Rect& area, const Color& color, double width = 1);                // inside the area
  void box(const Rect& area, const BoxStyle& style);
  void line(const Vec2& from, const Vec2& to, const Color& color, double width = 1);
  void dashed_line(const Vec2& from, const Vec2& to, const Color& color, double width, double dash);
  void polyline(std::span<const Vec2> points, const Color& color, double width = 1, bool closed = false);

  // ---- Shapes. Angles run clockwise from the right; 0 segments: as many as it takes.
  void circle(const Vec2& center, double radius, const Color& color);
  void ring(const Vec2& center, double radius, const Color& color, double width = 1, int segments = 0);
  void arc(const Vec2& center, double radius, double from, double to, const Color& color, double width = 1,
           int segments = 0);
  void polygon(std::span<const Vec2> points, const Color& color);  // concave ones too
  void polygon(std::span<const Vec2> points, std::span<const Color> colors);

  // ---- Pictures, stretched over the area; `part` is in pixels of the picture
  void picture(const TextureRef& texture, const Rect& area, const Color& tint = {1, 1, 1});
  void picture(const TextureRef& texture, const Rect& area, const Rect& part, const Color& tint = {1, 1, 1});

  void effect(const MaterialRef& effect, const Rect& area);  // a screen effect, anew in every frame

  // ---- Text
  void text(const Vec2& baseline, std::string_view text, double size, const Color& color);
  void text(const Vec2& corner, const TextLayout& layout, const TextLook& look);
  void lines(const Vec2& corner, const TextLayout& layout, std::size_t first, std::size_t end,
             const TextLook& look);
  const std::shared_ptr<const Font>& font() const { return font_; }
  double text_width(std::string_view text, double size) const { return tess::text_width(font_, text, size); }

  // Everything drawn until the next call is moved and enlarged about the corner.
  void set_place(const Vec2& offset, double scale = 1);

 private:
  using Corner = Drawing::Corner;
  Vec2 pixels(const Vec2& point) const { return (point * place_scale_ + place_offset_) * grid_.scale; }
  Vec2 snapped(const Vec2& pixel) const;
  Rect snapped(const Rect& area) const;  // in pixels
  double scale() const { return grid_.scale * place_scale_; }
  double line_width(double width) const;  // in pixels, whole when crisp

  std::uint32_t add(const Vec2& pixel, const Vec2& uv, const Color& color);
  std::uint32_t add(const Vec2& pixel, const Color& color);
  void triangle(std::uint32_t a, std::uint32_t b, std::uint32_t c);
  void quad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d);
  void use(Drawing::Source source, const TextureRef& texture = nullptr);  // by what is added next
  void solid(const Rect& pixels, const Color& color);
  bool sharp_box(const Rect& outer, const Rect& inner, const Sides& border, double radius,
                 const BoxStyle& style);
  void round_box(const Rect& outer, const Rect& inner, const Sides& border, double radius,
                 const BoxStyle& style);
  void stroke(std::span<const Vec2> pixels, const Color& color, double width, bool closed);
  void letters(const TextLayout& layout, const TextLine& line, const Vec2& corner, const Color& color,
               double outline, std::span<const ColorRun> runs);

  Drawing& drawing_;
  Grid grid_;
  std::shared_ptr<const Font> font_;
  Vec2 place_offset_{0, 0};
  double place_scale_ = 1;
};

}  // namespace tess
