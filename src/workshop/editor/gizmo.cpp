/*
 * Projects the selected part's handles, the hull's centre line and a form's lines onto the screen,
 * draws them and finds the handle under a point. update_view gathers all of it in a Picture and
 * asks for a redraw only when that differs from the last one; the drawing methods work from this
 * stored picture. hit_axis and vector() rely on the handles of the latest update_view, so it has
 * to run before they are asked.
 */
#include "workshop/editor/gizmo.hpp"

#include <algorithm>
#include <utility>

#include "ui/kit/skin.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

constexpr std::array<Color, 3> COLORS{rgb(0xef866d), rgb(0xa9cc7e), rgb(0x78bfd6)};
constexpr std::string_view LETTERS[2][3]{{"X", "Y", "Z"}, {"RX", "RY", "RZ"}};
constexpr Color CENTER_LINE{1.0, 0.79, 0.37, 0.82};
constexpr Color WIRE = rgb(0x8ed3c7), DOT = rgb(0xb6e3da);

double distance_to_segment(const Vec2& at, const Vec2& from, const Vec2& to) {
  const Vec2 way = to - from;
  // The nearest point is kept between the two ends. The tiny divisor serves a segment without
  // length, which gives the distance to its one point.
  const double share = std::clamp(dot(at - from, way) / std::max(dot(way, way), 1e-9), 0.0, 1.0);
  return length(at - from - way * share);
}

}  // namespace

void Gizmo::update_view(const WorkshopSpace& space, const Component& component, ShapeOverlay overlay) {
  Picture next{.active = active_axis, .rotating = rotating, .guide = guide_text};
  // Emptied first, so that without a model or a visible part no handle can be hit. The old ones
  // are kept for the side they pointed to.
  const std::array<Handle, 3> before = std::exchange(handles_, {});
  if (VehicleModel* model = space.model()) {
    const Camera& camera = space.camera;
    const Transform vehicle = model->body().world();
    const Vec2 corner = screen_rect().low;
    // Points behind the camera have no usable place on the screen, so this is asked before place.
    const auto seen = [&](const Vec3& point) { return !camera.behind(vehicle * point); };
    const auto place = [&](const Vec3& point) { return camera.to_screen(vehicle * point) - corner; };

    const Dict hull = space.design().dict("hull");
    const double roof = WeaponLayout::roof(space.design()) + 0.04, half = hull.real("length") / 2;
    // The front lies towards −z; rear_shift moves the rear end alone.
    const Vec3 front(0, roof, -half), rear(0, roof, half + hull.real("rear_shift"));
    if (seen(front) && seen(rear)) {
      next.centerline = true;
      next.center = {place(front), place(rear)};
    }

    if (component && seen(component.point)) {
      next.has_part = true;
      next.origin = place(component.point);
      // Axes beyond the component's count keep a zero vector and so are neither drawn nor hit.
      for (int axis = 0; axis < component.handles; ++axis) {
        Handle& handle = handles_[axis];
        handle.vector = place(component.point + component.axes[axis]) - next.origin;
        const double size = length(handle.vector);
        if (size <= 0) continue;
        // The handle is drawn 41 to 66 units long whatever the zoom: a metre of 60 units gives 57,
        // one of 100 gives 66. handle.vector keeps the true scale for dragging.
        const Vec2 way = handle.vector * (std::clamp(0.95 * size, 41.0, 66.0) / size);
        // It turns only if its end is covered and the opposite one is free. During a drag the side
        // is kept, else the handle would jump from under the hand. The vector isn't turned, so the
        // part still follows the pointer.
        handle.turned = active_axis >= 0 ? before[axis].turned
                                         : covered(next.origin + way) && !covered(next.origin - way);
        handle.end = next.origin + (handle.turned ? -way : way);
      }
      next.handles = handles_;
    }

    // The wire alone decides for the dots too; an empty wire passes, so dots without one are still
    // shown.
    if (std::ranges::all_of(overlay.wire, seen)) {
      const auto places = [&](const std::vector<Vec3>& points, std::vector<Vec2>& out) {
        for (const Vec3& point : points) out.push_back(place(point));
      };
      places(overlay.wire, next.wire);
      places(overlay.dots, next.dots);
      places(overlay.selected, next.selected);
    }
  }
  if (next == picture_) return;
  picture_ = std::move(next);
  redraw();
}

// What stands beside the picture would take the press.
bool Gizmo::covered(const Vec2& at) const {
  // The margin leaves room for the letter beyond the handle's end.
  constexpr double LETTER = 20;
  return at.x < LETTER || at.y < LETTER || at.x > size().x - LETTER || at.y > size().y - LETTER;
}

int Gizmo::hit_axis(const Vec2& screen) const {
  constexpr double REACH = 17, GRIP = 0.32;  // the handle's inner third is no grip
  const Vec2 at = screen - screen_rect().low;
  int found = -1;
  // A handle must be nearer than REACH; of several the nearest wins, and at equal distance the
  // lower axis.
  double best = REACH;
  for (int axis = 0; axis < 3; ++axis) {
    const Handle& handle = handles_[axis];
    if (!handle.usable()) continue;
    // On a handle of 60 units the grip starts 19.2 from the origin, because the handles meet there
    // and a press would be ambiguous.
    const Vec2 inner = glm::mix(picture_.origin, handle.end, GRIP);
    const double distance = distance_to_segment(at, inner, handle.end);
    if (distance >= best) continue;
    best = distance;
    found = axis;
  }
  return found;
}

// ---- Drawing

void Gizmo::draw(Canvas& canvas) {
  if (picture_.centerline) {
    canvas.dashed_line(picture_.center[0], picture_.center[1], CENTER_LINE, 1.5, 8);
    canvas.text(picture_.center[0] + Vec2(7, -7), "中心线", UI::font_size(13), CENTER_LINE);
  }
  if (picture_.wire.size() > 1) canvas.polyline(picture_.wire, WIRE, 2.4, true);
  for (const Vec2& at : picture_.dots) canvas.circle(at, 6, DOT);
  for (const Vec2& at : picture_.selected) canvas.circle(at, 7.5, UI::ACCENT);
  if (!picture_.has_part) return;
  draw_handles(canvas);
  if (!picture_.guide.empty()) draw_guide(canvas);
}

void Gizmo::draw_handles(Canvas& canvas) const {
  canvas.circle(picture_.origin, 4, UI::TEXT);
  for (std::size_t axis = 0; axis < 3; ++axis) {
    const Handle& handle = picture_.handles[axis];
    if (!handle.usable()) continue;
    const Color& color = COLORS[axis];
    // A usable handle is at least 41 units long, so there is a direction to normalize.
    const Vec2 way = normalize(handle.end - picture_.origin), across(-way.y, way.x);
    canvas.line(picture_.origin, handle.end, color, int(axis) == picture_.active ? 3.8 : 2.5);
    if (picture_.rotating) {
      canvas.arc(handle.end, 6, 0, 0.86 * TAU, color, 2.5, 16);
    } else {
      const Vec2 base = handle.end - way * 11.0;
      canvas.polygon(std::array{handle.end, base + across * 5.0, base - across * 5.0}, color);
    }
    canvas.text(handle.end + way * 11.0 + Vec2(-5, 6), LETTERS[picture_.rotating][axis], UI::font_size(15),
                color);
  }
}

void Gizmo::draw_guide(Canvas& canvas) const {
  const double size = UI::font_size(13);
  const Vec2 at = picture_.origin + Vec2(10, 29);
  const double height = canvas.font()->line_height(size);
  const double width = canvas.text_width(picture_.guide, size);
  // The box reaches from 0.8 of a line above `at` to 0.2 below it, with a margin of 3 above and
  // below and 6 at the sides.
  canvas.fill(Rect::at(at - Vec2(6, 3 + height * 0.8), {width + 12, height + 6}), UI::BACK);
  canvas.text(at, picture_.guide, size, UI::ACCENT);
}

}  // namespace tess
