#pragma once

// Puts drawings on the screen: everything of a frame goes into one stream of
// triangles, cut only where the texture or the clipping changes.

#include <vector>

#include "engine/ui/canvas/drawing.hpp"

namespace tess {

class Painter {
 public:
  void clear();
  // `corner` and `clip` are screen pixels.
  void add(const Drawing& drawing, const Vec2& corner, const Color& tint, const Rect& clip);
  void paint(const Vec2& size);  // into what is being drawn into, `size` pixels large; can be repeated

  bool moves() const { return moves_; }  // something in it changes by itself
  std::size_t calls() const { return calls_.size(); }
  std::size_t triangles() const { return indices_.size() / 3; }

 private:
  struct Call {
    TextureRef texture;  // null: the sheet
    Rect clip;
    bool clipped;
    std::uint32_t end;
    MaterialRef effect = nullptr;
    Rect area = {};
    Color tint = {1, 1, 1, 1};
  };

  std::vector<Drawing::Corner> corners_;
  std::vector<std::uint32_t> indices_;
  std::vector<Call> calls_;
  Vertices stream_{{0, 2}, {1, 2}, {2, 4, Attribute::Type::BYTE}};
  bool moves_ = false;
  unsigned loaded_in_ = 0;  // the context that has the stream; 0: none
};

}  // namespace tess
