#pragma once

// A section of a hull: its front or rear from the side, or its middle from the front. The
// handles of an editable one are dragged in metres.

#include "engine/core/polygon.hpp"
#include "engine/core/value.hpp"
#include "engine/ui/control.hpp"

namespace tess {

class ProfileView : public Control {
 public:
  enum Section { FRONT, MIDDLE, REAR };

  explicit ProfileView(bool editable = false);

  void setup(const Dict& hull, Section section);

  // Middle: 0 upper edge, 1 lower edge, 2 roof. Ends: 0 top of the upper plate, 1 bottom of the
  // lower one; the front has 2, where they meet.
  Signal<> drag_started, drag_ended;
  Signal<int, const Vec2&> dragged;  // handle; metres since it was taken, x right, y down

 private:
  struct Face {  // of a free hull
    Polygon points;
    bool marked = false;  // it belongs to the section
    int plate = 0;
  };

  void draw(Canvas& canvas) override;
  bool pointer(const Pointer& event) override;
  bool keeps_drags() const override { return held_ >= 0; }
  void kind_leaving() override;
  void release();
  void project(const Dict& hull);
  void find_edges();
  Vec2 on_screen(const Vec2& meters) const { return size() * 0.5 + (meters - area_.center()) * scale(); }
  double scale() const;  // units a metre
  std::vector<Vec2> handles() const;
  bool marked(const Vec2& a, const Vec2& b) const;

  const bool editable_;
  Section section_ = MIDDLE;
  Polygon outer_, inner_;  // metres, y down; the vehicle's front is to the right
  Vec2 joint_{0.0};
  std::vector<Face> faces_;
  struct Edge {
    Vec2 from{0.0}, to{0.0};
    bool marked = false;
  };
  std::vector<Edge> edges_;  // of the plates that the faces are pieces of
  Rect area_;

  int held_ = -1;
  Vec2 start_{0.0};
  double drag_scale_ = 1;  // the hull grows under the pointer
};

}  // namespace tess
