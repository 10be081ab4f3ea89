#include "workshop/pages/running/axle_diagram.hpp"

#include <algorithm>

#include "vehicle/running/road_layout.hpp"

namespace tess {

AxleDiagram::AxleDiagram() {
  set_touch(Touch::PASS);  // the page can be scrolled by it
  set_minimum_size({0, 158});
}

void AxleDiagram::setup(const Dict& design, int axle, int side, Conflicts conflicts) {
  design_ = design;
  axle_ = axle;
  side_ = side;
  conflicts_ = std::move(conflicts);
  redraw();
}

// ---- Drawing

void AxleDiagram::draw(Canvas& canvas) {
  canvas.fill(bounds(), rgb(0x162123));
  wheels_.clear();
  if (design_.empty()) return;
  const Vec2 footprint = glm::max(RoadLayout::dimensions(design_), Vec2(1));
  const double scale = std::min((size().x - 25) / footprint.x, (size().y - 28) / footprint.y);
  const Vec2 middle = size() / 2.0 + Vec2(0, 3);
  draw_hull(canvas, middle, scale);
  const Array axles = design_.dict("road").array("axles");
  for (size_t i = 0; i < axles.size(); ++i) draw_axle(canvas, axles.dict(i), int(i), middle, scale);
}

void AxleDiagram::draw_hull(Canvas& canvas, const Vec2& middle, double scale) const {
  const Dict hull = design_.dict("hull");
  const Vec2 half = Vec2(hull.real("width"), hull.real("length")) * (scale / 2);
  const Rect area{middle - half, middle + half};
  canvas.fill(area, rgb(0x293b3b));
  canvas.frame(area, rgb(0x628279));
  const Vec2 foot(middle.x, area.low.y - 5);  // of the arrow that points to the front
  canvas.polygon(std::array{foot + Vec2(-5, 0), foot + Vec2(0, -7), foot + Vec2(5, 0)}, rgb(0xa2b5a8));
}

void AxleDiagram::draw_axle(Canvas& canvas, const Dict& axle, int index, const Vec2& middle, double scale) {
  const auto place = [&](int side) {
    const Vec3 center = RoadLayout::center(axle, side);
    return middle + Vec2(center.x, center.z) * scale;
  };
  canvas.line(place(0), place(1), axle.flag("drive") ? rgb(0xcca965) : rgb(0x697c76), 2);

  for (const int side : {0, 1}) {
    const Dict wheel = axle.array("wheels").dict(size_t(side));
    const Vec2 at = place(side), half{std::max(12.0, wheel.real("width") * scale) / 2,
                                      std::max(17.0, 2 * wheel.real("radius") * scale) / 2};
    const Rect area{at - half, at + half};
    const bool blocked = conflicts_.contains({int(axle.whole("id")), side});
    const bool chosen = index == axle_ && side == side_;
    canvas.fill(area, blocked ? rgb(0x815347) : rgb(0x111718));
    canvas.frame(area, chosen ? rgb(0xffce7d) : blocked ? rgb(0xe7a78c) : rgb(0x9fb5aa), chosen ? 2 : 1);
    if (const auto steer = axle.whole("steer"); steer != 0) {
      const Vec2 top = at - Vec2(0, 4);
      canvas.line(top, top + Vec2(steer == 1 ? 3 : -3, 8), rgb(0xd7d9bc), 1.5);
    }
    wheels_.push_back({area.grown(7), index, side, at});
  }
}

// ---- Picking

bool AxleDiagram::pointer(const Pointer& event) {
  constexpr double TAP = 90;  // square units that a tap may move
  if (event.kind == Pointer::DOWN) {
    if (!event.main()) return false;
    start_ = event.at;
    return true;
  }
  if (event.kind != Pointer::UP && event.kind != Pointer::CANCELLED) return event.kind == Pointer::DRAG;
  const std::optional<Vec2> start = std::exchange(start_, {});
  if (event.kind == Pointer::CANCELLED || !start) return true;
  const auto apart = [](const Vec2& a, const Vec2& b) { return dot(a - b, a - b); };
  if (apart(event.at, *start) > TAP) return true;

  const Wheel* nearest = nullptr;
  for (const Wheel& wheel : wheels_) {
    if (!wheel.area.contains(event.at)) continue;
    if (!nearest || apart(event.at, wheel.center) < apart(event.at, nearest->center)) nearest = &wheel;
  }
  if (nearest) wheel_picked.emit(int(nearest->axle), int(nearest->side));
  return true;
}

}  // namespace tess
