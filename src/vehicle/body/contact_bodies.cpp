/*
 * Turns an armour solid into point sets for convex shapes. A free solid is cut at the heights
 * where undersides begin, since one hull around everything would fill the room below an overhang;
 * other solids, and those without a usable overhang, stay whole.
 */
#include "vehicle/body/contact_bodies.hpp"

#include <algorithm>
#include <span>

namespace tess {

namespace {

// Heights that undersides begin above, from the bottom up; the lowest underside is the belly.
std::vector<double> overhangs(const ArmorSolid& solid) {
  constexpr double FACING_DOWN = -0.7, LAYER = 0.1, BELOW = 0.002;  // cosine, m, m
  std::vector<double> heights;
  for (const ArmorPanel& panel : solid.pieces)
    if (panel.normal.y < FACING_DOWN) heights.push_back(Box::of(panel.points).low.y - BELOW);
  std::ranges::sort(heights);
  std::vector<double> cuts;
  double last = solid.bounds.low.y;
  for (const double height : heights) {
    // Drops cuts that would leave a layer thinner than LAYER. With the bottom at 0.4, heights of
    // 0.398, 0.9 and 0.95 give the one cut 0.9.
    if (height - last < LAYER || solid.bounds.high.y - height < LAYER) continue;
    cuts.push_back(last = height);
  }
  return cuts;
}

// The corners of what a closed skin encloses between two heights.
ContactBody layer(std::span<const Vec3> triangles, double low, double high) {
  ContactBody corners;
  for (std::size_t i = 0; i < triangles.size(); ++i) {
    // The third corner pairs with the first, which closes the triangle.
    const Vec3 &a = triangles[i], &b = triangles[i % 3 == 2 ? i - 2 : i + 1];
    if (a.y >= low && a.y <= high) corners.push_back(a);
    // An edge with both ends on the same side adds nothing, so the division never meets a level
    // edge, and infinite heights never cut.
    for (const double height : {low, high})
      if ((a.y < height) != (b.y < height)) corners.push_back(lerp(a, b, (height - a.y) / (b.y - a.y)));
  }
  return corners;
}

}  // namespace

std::vector<ContactBody> contact_bodies(const ArmorSolid& solid) {
  if (solid.kind != ArmorSolid::Kind::FREE) return {solid.points};
  std::vector<double> heights = overhangs(solid);
  if (heights.empty()) return {solid.points};
  heights.push_back(INF);
  std::vector<ContactBody> made;
  double low = -INF;
  for (const double high : heights) {
    ContactBody corners = layer(solid.triangles, low, high);
    // Fewer than four points cannot enclose a volume.
    if (corners.size() >= 4) made.push_back(std::move(corners));
    low = high;
  }
  return made;
}

}  // namespace tess
