#pragma once

// Drags the corners of a polygon. The owner says what is valid and where it is kept.
//
//   auto& edit = editor.sections().add<OutlineEdit>("Outline");
//   edit.points = Plate::outline(plate);
//   edit.begun.connect(…);    // opens the undo step
//   edit.changed.connect(…);  // with every valid outline on the way
//   edit.ended.connect(…);

#include <functional>
#include <vector>

#include "engine/core/polygon.hpp"
#include "engine/ui/control.hpp"

namespace tess {

class OutlineEdit : public Control {
 public:
  OutlineEdit();

  Polygon points;                                    // in shares of the thing's size, y up
  std::function<bool(const Polygon&)> point_filter;  // none: any simple polygon
  std::function<bool()> mirror_enabled;              // asked when a corner is taken
  std::vector<int> mirror_indices;                   // fixed partners, if they have any

  Signal<> begun, ended;
  Signal<const Polygon&> changed;

  static int opposite(const Polygon& plan, int index);  // the mirror partner; −1 for none
  static bool simple(const Polygon& points);

 private:
  double scale() const { return 0.65 * std::min(size().x, size().y); }
  Vec2 on_screen(const Vec2& point) const { return size() * 0.5 + Vec2(point.x, -point.y) * scale(); }

  void draw(Canvas& canvas) override;
  bool pointer(const Pointer& event) override;
  bool keeps_drags() const override { return held_ >= 0; }
  bool grab(const Vec2& at);
  void move(const Vec2& at);
  void release();
  void kind_leaving() override;

  int held_ = -1, reflected_ = -1;  // the corner that follows the pointer, and its mirror partner
};

}  // namespace tess
