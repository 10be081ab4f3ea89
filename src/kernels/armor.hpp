#pragma once

// Armour as polygons and closed solids, and the way of a shot through it. Triangle
// lists hold three points a triangle, counter-clockwise seen from outside.

#include <span>
#include <vector>

#include "engine/core/geometry.hpp"

namespace tess::Kernels {

// ---- Cutting and measuring

// The part of a flat polygon behind the plane (n·p ≤ d), in the same winding; points
// within 1e-7 m of the plane stay. Fewer than three points: nothing is left. A concave
// polygon that falls apart stays one loop, joined along the plane.
std::vector<Vec3> clip_armor_polygon(std::span<const Vec3> polygon, const Plane& plane);

// The same loops of indices, in the same order, where every position that lies on an
// edge (within 0.0002 m) has been put into it: faces with a common border then list it
// by the same pairs. A loop that comes that near to itself lists the place twice.
std::vector<std::vector<int>> stitch_armor_edges(std::span<const Vec3> positions,
                                                 std::span<const std::vector<int>> loops);

// Volume, positive for that winding, and its first moment.
Moments armor_volume_moments(std::span<const Vec3> triangles);

// The points that lie outside a closed solid, unchanged and in their order. The surface
// itself (within 1e-7 m) is inside. For a single question: who asks often about the same solid, as the
// game does, keeps a ClosedSolid.
std::vector<Vec3> outside_armor_samples(std::span<const Vec3> triangles, std::span<const Vec3> points);

// ---- Shots. Distances count in multiples of `direction`; nothing beyond `reach` is met.

struct PanelHit {
  int index = -1;  // of the first point of the triangle that is met, −1: none
  double distance = 0;
};

// The nearest triangle whose first point's normal faces the shot.
PanelHit trace_external_panel(std::span<const Vec3> points, std::span<const Vec3> normals, const Vec3& origin,
                              const Vec3& direction, double reach);

// One stretch of a shot's way inside the armour.
struct ArmorStretch {
  Vec3 normal{0.0};  // outward, of the face where the shot enters
  double entry = 0;  // 0 or less when it starts inside
  double exit = 0;
};

// The way through a solid that is made of convex cells with five planes each, in
// ascending order. Cells that touch count as one piece.
std::vector<ArmorStretch> trace_armor_cells(std::span<const Plane> planes, const Vec3& origin,
                                            const Vec3& direction, double reach);

}  // namespace tess::Kernels
