#pragma once

// Drawn over the picture: the handles of the selected part, what it snaps to, the hull's
// centre line, and the lines that a form wants to see.

#include <array>
#include <string>

#include "engine/ui/control.hpp"
#include "workshop/editor/form.hpp"

namespace tess {

class Gizmo : public Control {
 public:
  Gizmo() { set_touch(Touch::IGNORE); }

  // Every frame. `design` is what the picture shows.
  void update_view(const WorkshopSpace& space, const Component& component, ShapeOverlay overlay);
  int hit_axis(const Vec2& screen) const;  // −1: no handle there
  // On the screen, of one metre along the handle.
  const Vec2& vector(int axis) const { return handles_[axis].vector; }

  int active_axis = -1;    // that is held
  bool rotating = false;   // rings rather than arrows
  std::string guide_text;  // what the part is held by

 private:
  struct Handle {
    Vec2 vector{0.0}, end{0.0};
    bool turned = false;  // it points the other way, where nothing covers it
    bool usable() const { return length(vector) >= 8; }
    bool operator==(const Handle&) const = default;
  };
  // Everything that is drawn, in this control's coordinates: redrawn only when it differs.
  struct Picture {
    bool centerline = false, has_part = false;
    std::array<Vec2, 2> center{};
    Vec2 origin{0.0};
    std::array<Handle, 3> handles;
    std::vector<Vec2> wire, dots, selected;
    int active = -1;
    bool rotating = false;
    std::string guide;
    bool operator==(const Picture&) const = default;
  };

  bool covered(const Vec2& at) const;
  void draw(Canvas& canvas) override;
  void draw_handles(Canvas& canvas) const;
  void draw_guide(Canvas& canvas) const;

  std::array<Handle, 3> handles_;
  Picture picture_;
};

}  // namespace tess
