/*
 * Draws a wheeled vehicle from above and turns taps into picked wheels. setup() stores the design,
 * the selection and the conflicts and asks for a redraw. Drawing and picking both take their
 * rectangles from wheels(), so a tap is tested against the same places that are painted.
 */
#include "workshop/pages/running/axle_diagram.hpp"

#include <algorithm>

#include "vehicle/design/record.hpp"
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

double AxleDiagram::scale() const {
  // At least 1 m each way, so that an empty footprint can't cause a division by zero.
  const Vec2 footprint = glm::max(RoadLayout::dimensions(design_), Vec2(1));
  // The tighter direction decides, so the whole footprint fits. A control of 325 by 158 and a
  // footprint of 2.5 by 6.5 m give min(300 / 2.5, 130 / 6.5) = 20 units a metre.
  return std::min((size().x - 25) / footprint.x, (size().y - 28) / footprint.y);
}

std::vector<AxleDiagram::Wheel> AxleDiagram::wheels() const {
  std::vector<Wheel> all;
  const double scale = this->scale();
  int index = 0;
  for (const Dict& axle : records(design_.dict("road"), "axles")) {
    for (const int side : {0, 1}) {
      const Dict wheel = axle.array("wheels").dict(std::size_t(side));
      const Vec3 stands = RoadLayout::center(axle, side);
      const Vec2 at = middle() + Vec2(stands.x, stands.z) * scale;
      // Small wheels keep a least size of 12 by 17 units, to stay visible and easy to hit. At 20
      // units a metre, a width of 0.3 m would be 6 units and becomes 12.
      const Vec2 half{std::max(12.0, wheel.real("width") * scale) / 2,
                      std::max(17.0, 2 * wheel.real("radius") * scale) / 2};
      all.push_back({axle, index, side, at, {at - half, at + half}});
    }
    ++index;
  }
  return all;
}

// ---- Drawing

void AxleDiagram::draw(Canvas& canvas) {
  canvas.fill(bounds(), rgb(0x162123));
  if (design_.empty()) return;
  draw_hull(canvas);
  const std::vector<Wheel> all = wheels();
  // wheels() adds two entries for each axle, left then right, so i and i + 1 share one and i + 1
  // stays in range.
  for (std::size_t i = 0; i < all.size(); i += 2) {
    const bool driven = all[i].axle.flag("drive");
    canvas.line(all[i].center, all[i + 1].center, driven ? rgb(0xcca965) : rgb(0x697c76), 2);
  }
  for (const Wheel& wheel : all) draw_wheel(canvas, wheel);
}

void AxleDiagram::draw_hull(Canvas& canvas) const {
  const Dict hull = design_.dict("hull");
  const Vec2 half = Vec2(hull.real("width"), hull.real("length")) * (scale() / 2);
  const Rect area{middle() - half, middle() + half};
  canvas.fill(area, rgb(0x293b3b));
  canvas.frame(area, rgb(0x628279));
  const Vec2 foot(middle().x, area.low.y - 5);  // of the arrow that points to the front
  canvas.polygon(std::array{foot + Vec2(-5, 0), foot + Vec2(0, -7), foot + Vec2(5, 0)}, rgb(0xa2b5a8));
}

void AxleDiagram::draw_wheel(Canvas& canvas, const Wheel& wheel) const {
  // Conflicts are keyed by the axle's id, but the selection by its place in the list; the two may
  // differ once axles have been removed.
  const bool blocked = conflicts_.contains({int(wheel.axle.whole("id")), wheel.side});
  const bool chosen = wheel.index == axle_ && wheel.side == side_;
  canvas.fill(wheel.area, blocked ? rgb(0x815347) : rgb(0x111718));
  canvas.frame(wheel.area, chosen ? rgb(0xffce7d) : blocked ? rgb(0xe7a78c) : rgb(0x9fb5aa), chosen ? 2 : 1);
  const std::int64_t steer = wheel.axle.whole("steer");
  if (steer == 0) return;
  const Vec2 top = wheel.center - Vec2(0, 4);
  canvas.line(top, top + Vec2(steer == 1 ? 3 : -3, 8), rgb(0xd7d9bc), 1.5);
}

// ---- Picking

bool AxleDiagram::pointer(const Pointer& event) {
  // Compared with squared distances, so it allows a move of about 9.5 units.
  constexpr double TAP = 90;  // square units that a tap may move
  if (event.kind == Pointer::DOWN) {
    if (!event.main()) return false;
    start_ = event.at;
    return true;
  }
  if (event.kind != Pointer::UP && event.kind != Pointer::CANCELLED) return event.kind == Pointer::DRAG;
  // Taking the start out ends the press, so a second release without a new press picks nothing.
  const std::optional<Vec2> start = std::exchange(start_, {});
  if (event.kind == Pointer::CANCELLED || !start) return true;
  const auto apart = [](const Vec2& a, const Vec2& b) { return dot(a - b, a - b); };
  if (apart(event.at, *start) > TAP) return true;

  constexpr double BESIDE = 7;  // units that still count as the wheel
  std::optional<Wheel> nearest;
  for (const Wheel& wheel : wheels()) {
    if (!wheel.area.grown(BESIDE).contains(event.at)) continue;
    // Grown areas can overlap, so the nearest centre wins; on a tie the earlier wheel stays.
    if (!nearest || apart(event.at, wheel.center) < apart(event.at, nearest->center)) nearest = wheel;
  }
  if (nearest) wheel_picked.emit(int(nearest->index), int(nearest->side));
  return true;
}

}  // namespace tess
