/*
 * Cuts openings of convex outline into armour panels. An opening has its own frame, with the
 * outline in x and y and the depth along z; cut_opening takes each eligible panel into that frame,
 * where carve splits it into strips around the outline and the part inside. Both return to the
 * panels' space through Hull::cut_panel, which also remakes their backs. The inside part stays in
 * the list as a port, and ports are passed over by later cuts.
 */
#include "vehicle/structure/opening.hpp"

#include "vehicle/structure/hull.hpp"

namespace tess {

namespace {

Box reach_of(const Rect& outline) {
  constexpr double ANY_DEPTH = 1000;  // m
  return {Vec3(outline.low, -ANY_DEPTH), Vec3(outline.high, ANY_DEPTH)};
}

std::vector<Vec3> moved(const Transform& pose, std::span<const Vec3> points) {
  std::vector<Vec3> there;
  there.reserve(points.size());
  for (const Vec3& point : points) there.push_back(pose * point);
  return there;
}

// The strips and then the port; nothing when the opening misses the panel.
ArmorPanels pieces(const ArmorPanel& panel, const Opening& opening, const Transform& to_opening) {
  Box extent;
  for (const Vec3& point : panel.points) extent.add(to_opening * point);
  // A cheap test of bounding boxes before any carving.
  if (!extent.touches(opening.reach)) return {};
  const auto [strips, inside] = carve(moved(to_opening, panel.points), opening.edges, opening.tolerance);
  if (inside.empty()) return {};
  // Depth is judged by the part inside the outline alone, since a sloping panel may run far out of
  // the opening's depth elsewhere.
  const Box port = Box::of(inside);
  if (port.low.z < opening.reach.low.z - opening.slack) return {};
  if (port.high.z > opening.reach.high.z + opening.slack) return {};

  ArmorPanels cut;
  for (const std::vector<Vec3>& strip : strips)
    cut.push_back(Hull::cut_panel(panel, moved(opening.frame, strip), false));
  cut.push_back(Hull::cut_panel(panel, moved(opening.frame, inside), true));
  cut.back().hatch_id = opening.hatch_id;
  return cut;
}

}  // namespace

std::vector<Edge> edges_of(std::span<const Vec2> counter_clockwise) {
  std::vector<Edge> edges;
  for (std::size_t i = 0; i < counter_clockwise.size(); ++i) {
    const Vec2& from = counter_clockwise[i];
    const Vec2 way = counter_clockwise[(i + 1) % counter_clockwise.size()] - from;
    // A quarter turn clockwise points outward only if the outline runs counter-clockwise: from (1,
    // −1) to (1, 1) the way (0, 2) gives the normal (1, 0) and d = 1. Neighbouring points must
    // differ, or there is no direction.
    const Vec2 outward = normalized(Vec2(way.y, -way.x));
    edges.push_back({outward, dot(outward, from)});
  }
  return edges;
}

Carved carve(std::vector<Vec3> polygon, std::span<const Edge> outline, double tolerance) {
  Carved cut{.inside = std::move(polygon)};
  // Each edge takes its strip from what earlier edges left, so strips do not overlap. A 4 m square
  // around a centred 1 m opening loses two strips of 1.5 by 4, then two of 1 by 1.5. A concave
  // outline would lose parts of its inside.
  for (const Edge& edge : outline) {
    std::vector<Vec3> strip = clip_flat(cut.inside, -edge.normal, -edge.d, tolerance);
    if (!strip.empty()) cut.strips.push_back(std::move(strip));
    cut.inside = clip_flat(cut.inside, edge.normal, edge.d, tolerance);
    if (cut.inside.empty()) break;
  }
  return cut;
}

Opening::Opening(const Transform& at, const Vec2& half)
    : frame(at),
      edges{{{1, 0}, half.x}, {{-1, 0}, half.x}, {{0, 1}, half.y}, {{0, -1}, half.y}},
      reach(reach_of({-half, half})) {}

Opening::Opening(const Transform& at, std::span<const Vec2> counter_clockwise)
    : frame(at), edges(edges_of(counter_clockwise)), reach(reach_of(Rect::of(counter_clockwise))) {}

// A quarter turn about x: the outline's y runs along the old z, and depth along the old y,
// reversed. The minus keeps the basis right-handed.
Transform lying_frame(const Transform& upright) {
  return {Basis(upright.basis[0], upright.basis[2], -upright.basis[1]), upright.origin};
}

ArmorPanels cut_opening(ArmorPanels panels, const Opening& opening,
                        const std::function<bool(const ArmorPanel&)>& may_cut) {
  const Transform to_opening = opening.frame.rigid_inverse();
  ArmorPanels opened;  // begun at the first panel that is cut
  for (std::size_t i = 0; i < panels.size(); ++i) {
    ArmorPanel& panel = panels[i];
    ArmorPanels cut;
    if (!panel.port && !panel.triangles && may_cut(panel)) cut = pieces(panel, opening, to_opening);
    if (!cut.empty()) {
      if (opened.empty()) {
        // One cut replaces a panel by at most one strip per edge and a port, which this room holds
        // exactly.
        opened.reserve(panels.size() + opening.edges.size());
        std::move(panels.begin(), panels.begin() + i, std::back_inserter(opened));
      }
      std::move(cut.begin(), cut.end(), std::back_inserter(opened));
    } else if (!opened.empty()) {
      // Once opened has begun, the panels before it have been moved out, so every later panel must
      // be appended too, cut or not.
      opened.push_back(std::move(panel));
    }
  }
  if (opened.empty()) return panels;
  return opened;
}

}  // namespace tess
