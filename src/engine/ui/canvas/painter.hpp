#pragma once

// Puts drawings on the screen in as few calls as can be (batching): what does not overlap may
// change its turn, so all plain boxes of a page are drawn together, and then all text.

#include <vector>

#include "engine/render/gpu.hpp"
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
  std::size_t triangles() const { return triangles_; }  // of the last picture

 private:
  struct Call {
    Drawing::Part part;  // its source
    Rect clip;
    bool clipped;
    Color tint;  // of an effect
    std::vector<Drawing::Corner> corners;
    std::vector<std::uint32_t> indices;  // of these corners
    std::vector<Rect> extents;           // of all that it draws
  };

  Call& call_for(const Drawing::Part& part, const Rect& extent, const Rect& clip, bool clipped);

  void load();

  std::vector<Call> calls_;
  std::size_t triangles_ = 0;
  Vertices stream_{{0, 2}, {1, 2}, {2, 4, Attribute::Type::BYTE}};
  bool moves_ = false;
  unsigned loaded_in_ = 0;  // the context that has the stream; 0: none
};

}  // namespace tess
