#pragma once

// What controls are laid out and drawn on: the window, or a picture of its own.
//
// A control belongs to the surface of the nearest PictureView above it, else to the
// main one, for as long as it is in the tree.

#include <vector>

#include "engine/scene/signal.hpp"
#include "engine/ui/canvas/painter.hpp"
#include "engine/ui/control.hpp"

namespace tess {

class Interface;

class ControlSurface {
 public:
  ControlSurface() = default;
  virtual ~ControlSurface();
  ControlSurface(const ControlSurface&) = delete;
  ControlSurface& operator=(const ControlSurface&) = delete;

  Signal<> resized;  // size() changed

  void set_pixels(const Vec2& pixels, double scale = 1);  // how large it is; pixels a unit
  const Vec2& pixels() const { return pixels_; }
  double scale() const { return scale_; }
  Vec2 size() const { return pixels_ / scale_; }  // in interface units
  Rect visible_rect() const { return Rect::at({0, 0}, size()); }

  void arrange();  // whatever may be out of place; then tells the controls' signals
  void draw();     // into what is being drawn into, over all of it
  bool changed() const { return changed_ || painter_.moves(); }  // since it was last drawn
  std::size_t draw_calls() const { return painter_.calls(); }
  std::size_t triangles() const { return painter_.triangles(); }

  // The topmost control at a place. A modal one hides all that lies behind it: then
  // `barrier` is that one, and there may be no control.
  struct Hit {
    Control* control = nullptr;
    Control* barrier = nullptr;
  };
  Hit find(const Vec2& point) const;
  const std::vector<Control*>& tops() const { return tops_; }  // without a control above; in drawing order

  virtual Interface* interface() { return nullptr; }  // null when nobody can touch it

 protected:
  static inline ControlSurface* main_ = nullptr;
  void sort_tops();

 private:
  friend class Control;
  friend class PictureView;

  // How the units of a control become pixels.
  struct Frame {
    Vec2 corner;
    double scale;
    Color tint;
    Rect clip;
    bool crisp;
  };

  static ControlSurface* of(const Node& node);
  void add(Control& control);
  void remove(Control& control);
  void float_changed(Control& control);  // shown or hidden
  void note_placed(Control& control, bool moved, bool sized);
  void restyle();
  void tell_placed();
  void record(Control& control, const Canvas::Grid& grid);
  void draw(Control& control, const Frame& parent);

  struct Placed {
    Handle<Control> control;
    bool moved, sized;
  };

  std::vector<Control*> tops_;
  unsigned opened_ = 0;  // floating controls so far
  std::vector<Placed> placed_;
  Vec2 pixels_{1280, 720};
  double scale_ = 1;
  unsigned theme_edition_ = 0, sheet_edition_ = 0;
  bool disarranged_ = true, changed_ = true;
  Painter painter_;
};

}  // namespace tess
