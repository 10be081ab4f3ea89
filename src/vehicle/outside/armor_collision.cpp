#include "vehicle/outside/armor_collision.hpp"

#include <algorithm>
#include <map>

#include "engine/core/polygon.hpp"

namespace tess::ArmorCollision {

namespace {

// The union of two convex outlines; empty when it is not convex.
Polygon convex_union(const Polygon& a, const Polygon& b) {
  constexpr double SAME_AREA = 0.000002;  // m²
  const std::vector<Polygon> whole = unite(a, b);
  if (whole.size() != 1) return {};
  Polygon points = a;
  points.insert(points.end(), b.begin(), b.end());
  Polygon hull = convex_hull(points);
  const double difference = signed_area(hull) - std::abs(signed_area(whole[0]));
  return std::abs(difference) <= SAME_AREA ? hull : Polygon();
}

struct CellPatch {
  Volume points;
  Polygon outline;  // seen along the module's normal
  Box bounds;
};

// A common corner is not enough: two points apart in the plane have to coincide.
bool share_edge(const Volume& cell, const Volume& patch) {
  std::optional<Vec2> before;
  for (const Vec3& point : cell) {
    const auto same = [&](const Vec3& other) { return distance(point, other) <= CONTACT_JOIN; };
    if (std::ranges::none_of(patch, same)) continue;
    if (before && distance(*before, Vec2(point)) > CONTACT_JOIN) return true;
    before = Vec2(point);
  }
  return false;
}

bool join_cells(CellPatch& cell, const CellPatch& patch) {
  if (!patch.bounds.touches(cell.bounds.grown(CONTACT_JOIN))) return false;
  if (!share_edge(cell.points, patch.points)) return false;
  Polygon joined = convex_union(cell.outline, patch.outline);
  if (joined.empty()) return false;
  cell.outline = std::move(joined);
  cell.points.insert(cell.points.end(), patch.points.begin(), patch.points.end());
  cell.bounds.add(patch.bounds);
  return true;
}

// Joins a cell with every patch that it can swallow, then keeps it as a patch.
void merge_in(std::vector<CellPatch>& patches, CellPatch cell) {
  for (std::size_t i = patches.size(); i-- > 0;) {
    if (!join_cells(cell, patches[i])) continue;
    patches.erase(patches.begin() + std::ptrdiff_t(i));
    i = patches.size();
  }
  patches.push_back(std::move(cell));
}

std::vector<Volume> contact_patches(std::span<const Volume> cells) {
  std::map<std::array<int, 3>, std::vector<CellPatch>> tiles;
  for (const Volume& points : cells) {
    CellPatch cell{points, {}, Box::of(points)};
    for (const Vec3& point : points) cell.outline.emplace_back(point.x, point.y);
    cell.outline = convex_hull(cell.outline);
    const Vec3 at = cell.bounds.center() / CONTACT_PATCH;
    const std::array tile{int(std::floor(at.x)), int(std::floor(at.y)), int(std::floor(at.z))};
    merge_in(tiles[tile], std::move(cell));
  }
  std::vector<Volume> made;
  for (auto& [tile, patches] : tiles) {
    for (CellPatch& patch : patches) made.push_back(std::move(patch.points));
  }
  return made;
}

}  // namespace

Shared<std::vector<Volume>> composite_volumes(const Composite::Run& run, bool compact) {
  auto& known = run.collision[compact];
  if (!known)
    known = std::make_shared<std::vector<Volume>>(compact ? contact_patches(run.convexes) : run.convexes);
  return known;
}

}  // namespace tess::ArmorCollision
