#pragma once

// Polygons in the plane: lists of corners, not closed by a repeated first one.

#include <array>
#include <span>
#include <vector>

#include "engine/core/math.hpp"

namespace tess {

using Polygon = std::vector<Vec2>;

double signed_area(std::span<const Vec2> polygon);  // positive when counter-clockwise (y up)
inline bool is_clockwise(std::span<const Vec2> polygon) {
  return signed_area(polygon) < 0;
}

// Index triples in the polygon's own sense. Empty when there are fewer than
// three corners, no area or an outline that crosses itself: callers use this
// as their test of validity.
std::vector<std::array<int, 3>> triangulate(std::span<const Vec2> polygon);

// Every outline of the result; a hole is one more outline, wound the other way.
std::vector<Polygon> unite(std::span<const Vec2> a, std::span<const Vec2> b);
std::vector<Polygon> intersect(std::span<const Vec2> a, std::span<const Vec2> b);
// An outline that lies in another is a hole.
std::vector<Polygon> intersect(std::span<const Polygon> outlines, std::span<const Vec2> b);
std::vector<Polygon> offset(std::span<const Vec2> polygon, double distance);  // outward, mitred corners

// Counter-clockwise from (radii.x, 0); with few corners a regular polygon, stretched.
Polygon ellipse(const Vec2& radii, int corners, const Vec2& center = Vec2(0.0));

Polygon convex_hull(std::span<const Vec2> points);  // counter-clockwise, without points on straight edges
Polygon closed(Polygon polygon);                    // the first corner repeated at the end
Polygon mirrored(Polygon polygon);                  // left for right, in the same winding
bool contains(std::span<const Vec2> polygon, const Vec2& point);
bool contains_rect(std::span<const Vec2> polygon, const Vec2& center, const Vec2& half);  // its corners
Vec2 nearest_on_outline(std::span<const Vec2> polygon, const Vec2& point);
// Whether a–b and c–d have a point in common; parallel ones never do.
bool segments_cross(const Vec2& a, const Vec2& b, const Vec2& c, const Vec2& d, Vec2* where = nullptr);

// The point at t 0 … 1 between b and c of a uniform Catmull–Rom curve.
Vec2 catmull_rom(const Vec2& a, const Vec2& b, const Vec2& c, const Vec2& d, double t);
Vec3 catmull_rom(const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& d, double t);

}  // namespace tess
