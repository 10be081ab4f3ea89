/*
 * Draws a section of the hull, or its side, and reports how far its grips are dragged. `setup`
 * fills either the outlines or, for a free hull, the faces and edges, and `draw` paints what is
 * there. Coordinates are in meters with y pointing down, as on the screen, and `scale` fits them
 * to the view. Dragging changes nothing here: listeners alter the hull and call `setup` again.
 */
#include "workshop/editor/profile_view.hpp"

#include <algorithm>
#include <map>

#include "ui/kit/skin.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "workshop/hall/seams.hpp"

namespace tess {

ProfileView::ProfileView(bool editable) : editable_(editable) {
  set_touch(editable ? Touch::PASS : Touch::IGNORE);
  set_minimum_size({0, 108});
}

void ProfileView::setup(const Dict& hull, Section section) {
  section_ = section;
  outer_.clear();
  inner_.clear();
  faces_.clear();
  edges_.clear();
  if (Free::active(hull)) {
    project(hull);
  } else {
    const bool across = section == MIDDLE;
    outer_ = Hull::preview_section(hull, across);
    inner_ = Hull::preview_section(hull, across, ArmorSide::INNER);
    area_ = Rect::of(outer_);
    const double joint = Hull::front_joint(hull);
    // Both signs are turned: the front lies at negative z but is drawn to the right, and a height
    // of 0.9 becomes −0.9.
    joint_ = {-Hull::front_at(Hull::planes(hull), 0, joint), -joint};
  }
  redraw();
}

// The faces of a free hull: cut through the middle, or seen from the right side.
void ProfileView::project(const Dict& hull) {
  const ArmorSolids solids = Hull::segments(hull);
  if (solids.empty()) return;
  const Box& bounds = solids[0]->bounds;
  const Vec3 center = bounds.center();
  const bool across = section_ == MIDDLE;
  // Turning the sign swaps low and high: heights from 0.4 to 1.8 become −1.8 to −0.4.
  area_ = across ? Rect{{bounds.low.x, -bounds.high.y}, {bounds.high.x, -bounds.low.y}}
                 : Rect{{-bounds.high.z, -bounds.high.y}, {-bounds.low.z, -bounds.low.y}};
  for (const ArmorPanel& panel : solids[0]->pieces) {
    Face face;
    if (across) {
      if (panel.structural_open) continue;
      for (std::size_t i = 0; i < panel.points.size(); ++i) {
        const Vec3 &a = panel.points[i], &b = panel.points[(i + 1) % panel.points.size()];
        const double from = a.z - center.z, to = b.z - center.z;
        // A corner within 0.1 mm of the plane counts as it is; otherwise an edge that changes
        // sides is cut. From 0.3 to −0.1 the cut lies at 0.3 / 0.4, three quarters of the way.
        if (std::abs(from) < 0.0001) {
          face.points.push_back({a.x, -a.y});
        } else if (from * to < -0.00000001) {
          const Vec3 cut = glm::mix(a, b, from / (from - to));
          face.points.push_back({cut.x, -cut.y});
        }
      }
      face.marked = true;
    } else if (panel.normal.x > 0.001) {
      double middle = 0;
      for (const Vec3& point : panel.points) {
        face.points.push_back({-point.z, -point.y});
        middle -= point.z / double(panel.points.size());
      }
      // Judged by the mean of the corners; a face right at the center is marked for either end.
      face.marked = section_ == FRONT ? middle >= area_.center().x : middle <= area_.center().x;
    }
    face.plate = panel.panel;
    // Panels that the plane misses have no points and end here.
    if (face.points.size() > 1) faces_.push_back(std::move(face));
  }
  find_edges();
}

void ProfileView::find_edges() {
  std::map<int, std::vector<Polygon>> plates;
  if (section_ != MIDDLE)
    for (const Face& face : faces_) plates[face.plate].push_back(face.points);
  for (const Face& face : faces_) {
    // A cut through a panel is an open line, with no way back from its last point to the first.
    const std::size_t count = face.points.size(), lines = section_ == MIDDLE ? count - 1 : count;
    for (std::size_t i = 0; i < lines; ++i) {
      // `rim_of` gets all faces of the same plate, none for a cut, and answers in fractions of the
      // edge: (0.25, 1) keeps its last three quarters.
      const Vec2 &a = face.points[i], &b = face.points[(i + 1) % count];
      for (const Vec2& part : rim_of(a, b, plates[face.plate]))
        edges_.push_back({lerp(a, b, part.x), lerp(a, b, part.y), face.marked});
    }
  }
}

// ---- Drawing

double ProfileView::scale() const {
  // The lower bound avoids a division by zero. A view of 400 × 108 and a hull of 6 × 1.5 m give
  // min(61.3, 55.3), so the height decides.
  const Vec2 meters = glm::max(area_.size(), Vec2(0.01));
  return std::min((size().x - 32) / meters.x, (size().y - 25) / meters.y);
}

bool ProfileView::marked(const Vec2& a, const Vec2& b) const {
  if (std::abs(a.y - b.y) <= 0.003) return false;
  // Not halved, since only its sign counts.
  const double middle = a.x + b.x;
  return section_ == MIDDLE || (section_ == FRONT ? middle > 0 : middle < 0);
}

// The order is fixed, as `dragged` sends the index: 0 top, 1 bottom, 2 the middle of the top or
// the front joint. The rear has two.
std::vector<Vec2> ProfileView::handles() const {
  if (!editable_ || outer_.size() < 4) return {};
  std::vector<Vec2> found;
  for (const double level : {area_.low.y, area_.high.y}) {
    std::optional<Vec2> best;
    for (const Vec2& point : outer_) {
      if (std::abs(point.y - level) > 0.004) continue;
      if (!best || (section_ == REAR ? point.x < best->x : point.x > best->x)) best = point;
    }
    found.push_back(best.value_or(area_.center()));
  }
  if (section_ == MIDDLE) found.push_back({0, area_.low.y});
  if (section_ == FRONT) found.push_back(joint_);
  return found;
}

void ProfileView::draw(Canvas& canvas) {
  constexpr Color BACK = rgb(0x142022), STEEL = rgb(0x303d40), ROOM = rgb(0x73a69a);
  constexpr Color HANDLE = rgb(0xc9ded0), RING = rgb(0x304745);
  canvas.box(bounds(), UI::style(BACK, UI::SEAM));
  const auto places = [this](const Polygon& polygon) {
    std::vector<Vec2> shown;
    for (const Vec2& point : polygon) shown.push_back(on_screen(point));
    return shown;
  };
  for (const Face& face : faces_) {
    const std::vector<Vec2> shown = places(face.points);
    if (section_ != MIDDLE && shown.size() > 2) canvas.polygon(shown, STEEL);
  }
  // Marked edges come second, to lie above the others where they meet.
  for (const bool marked : {false, true}) {
    for (const Edge& edge : edges_)
      if (edge.marked == marked)
        canvas.line(on_screen(edge.from), on_screen(edge.to), marked ? UI::ACCENT : UI::MUTED, 1.5);
  }
  if (outer_.size() < 4) return;

  const std::vector<Vec2> skin = places(outer_), room = places(inner_);
  // The fill closes itself; the line after it needs the last point to do so.
  canvas.polygon(std::span(skin).first(skin.size() - 1), STEEL);
  canvas.polyline(skin, UI::MUTED, 1.4);
  for (std::size_t i = 1; room.size() > 3 && i < room.size(); ++i)
    canvas.dashed_line(room[i - 1], room[i], ROOM, 1.2, 4);
  for (std::size_t i = 1; i < skin.size(); ++i)
    if (marked(outer_[i - 1], outer_[i])) canvas.line(skin[i - 1], skin[i], UI::ACCENT, 2.5);
  const std::vector<Vec2> grips = handles();
  for (int i = 0; i < int(grips.size()); ++i) {
    const Vec2 at = on_screen(grips[i]);
    canvas.circle(at, 8, i == held_ ? UI::ACCENT : HANDLE);
    canvas.ring(at, 8, RING, 2);
  }
}

// ---- Dragging

bool ProfileView::pointer(const Pointer& event) {
  if (event.kind == Pointer::DOWN) {
    if (!event.main() || held_ >= 0) return false;
    // Reaches further than the circle of 8 that is drawn; `best` shrinks, so the nearest grip
    // wins.
    double best = 20;
    const std::vector<Vec2> grips = handles();
    for (int i = 0; i < int(grips.size()); ++i) {
      const double distance = length(on_screen(grips[i]) - event.at);
      if (distance >= best) continue;
      best = distance;
      held_ = i;
    }
    if (held_ < 0) return false;
    start_ = event.at;
    // Kept for the whole drag: the hull changes under the finger, and with it `scale()`. Listeners
    // get the whole way since the start, not steps to add up.
    drag_scale_ = scale();
    redraw();
    drag_started.emit();
    return true;
  }
  if (held_ < 0) return false;
  if (event.kind == Pointer::DRAG) dragged.emit(held_, (event.at - start_) / drag_scale_);
  if (event.kind == Pointer::UP || event.kind == Pointer::CANCELLED) release();
  return true;
}

void ProfileView::release() {
  held_ = -1;
  redraw();
  drag_ended.emit();
}

void ProfileView::kind_leaving() {
  // A drag cut short this way still gets its `drag_ended`.
  if (held_ >= 0) release();
  Control::kind_leaving();
}

}  // namespace tess
