#pragma once

// Cutting convex openings into armour panels: gun ports, vision ports, hatches and
// turret rings.

#include <functional>
#include <span>
#include <vector>

#include "engine/core/geometry.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess {

// A side of a convex outline: what lies beyond normal·p = d is outside.
struct Edge {
  Vec2 normal{0.0};
  double d = 0;
};
std::vector<Edge> edges_of(std::span<const Vec2> counter_clockwise);

// A polygon cut along an outline in x and y; `inside` is empty when they miss each other.
struct Carved {
  std::vector<std::vector<Vec3>> strips;  // around the outline
  std::vector<Vec3> inside;
};
Carved carve(std::vector<Vec3> polygon, std::span<const Edge> outline, double tolerance);

struct Opening {
  Transform frame;          // in host space; the outline lies in its x and y
  std::vector<Edge> edges;  // cut in this order
  Box reach;                // in the frame: panels outside it are left alone
  double slack = INF;       // m that the piece cut out may leave `reach` in z
  int hatch_id = 0;
  double tolerance = 0.00001;  // m

  Opening(const Transform& at, const Vec2& half);  // a rectangle
  Opening(const Transform& at, std::span<const Vec2> counter_clockwise);
};

// For an outline in the x and z of a pose that stands upright on its surface.
Transform lying_frame(const Transform& upright);

// The panels, where those that `may_cut` and that the opening crosses are replaced by
// strips around it and a port. Ports and triangle lists are never cut.
ArmorPanels cut_opening(ArmorPanels panels, const Opening& opening,
                        const std::function<bool(const ArmorPanel&)>& may_cut);

}  // namespace tess
