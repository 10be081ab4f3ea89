#pragma once

// Bare forms: points and the faces between them, counter-clockwise seen from
// outside. A form is made by one of the functions here, may be bent in any way,
// and gets its normals and colours when it is added to a `Form`.
//
//   auto can = loft({rounded({0.34, 0.16}, 0.03, 3), ...}, {0, 0.4});
//   can.bend([](const Vec3& p) { return p * Vec3(1 + 0.02 * p.y, 1, 1); });

#include <array>
#include <functional>
#include <span>
#include <vector>

#include "engine/core/math.hpp"
#include "engine/core/polygon.hpp"

namespace tess {

struct Shell {
  struct Face {
    std::array<int, 4> points;  // the last is −1 in a triangle
    bool edge = false;          // along a rim, where paint wears off
    int size() const { return points[3] < 0 ? 3 : 4; }
  };

  std::vector<Vec3> points;
  std::vector<Face> faces;
  double crease = 40;  // degrees: flatter joints look round

  int add(const Vec3& point);
  void face(int a, int b, int c, int d = -1, bool edge = false);
  void join(const Shell& other, const Transform& pose = {});

  Shell& bend(const std::function<Vec3(const Vec3&)>& shift);  // moves every point
  Shell& placed(const Transform& pose);
  Shell& outward();  // turns a closed form inside out if it is wrong
};

using Path = std::vector<Vec3>;

// ---- Solids. `bevel` is the width of the worn strip along every edge, m.

Shell box(const Vec3& size, double bevel = 0);
// In the xy plane, its depth along z. With more than one step the edges are round and keep their paint.
Shell slab(const Polygon& outline, double depth, double bevel = 0, int steps = 1);

// Around the y axis, through (radius, height) points. One that reaches the axis or
// itself faces outward; of others the side to the right of their way does.
Shell lathe(std::span<const Vec2> profile, int sides);
inline Shell lathe(std::initializer_list<Vec2> profile, int sides) {
  return lathe(std::span(profile.begin(), profile.size()), sides);
}

// Outlines one above the other along y, each as (x, z) of the same number of points.
Shell loft(const std::vector<Polygon>& outlines, std::span<const double> heights);

// A round bar along a path, its radius at every point; or a ring when the path is closed.
struct TubeShape {
  int sides = 8;
  bool closed = false, caps = true;
  double flat = 1;  // height by width
  int strands = 0;  // twisted around each other; then `sides` does not count
};
Shell tube(const Path& path, std::span<const double> radii, const TubeShape& shape = {});

// A band of `width` along z around an outline, like a strap or a frame.
Shell hoop(const Polygon& inner, double width, double thickness);
Shell hoop(const Polygon& inner, const Polygon& outer, double width);  // as many points in both

// Between a ball (roundness 1) and a box (0); a sack or a cushion lies at 0.5.
Shell cushion(const Vec3& size, double roundness, int sides = 16, int rings = 8);

// A thin skin over (u, v) 0 … 1. From its outer side, u runs right and v down.
Shell sheet(int columns, int rows, const std::function<Vec3(double u, double v)>& at);

// A plate of columns × rows square cells in the xy plane, each with a round hole.
// `rim` is the share of a cell that stays at its narrowest place.
struct Grid {
  int columns = 1, rows = 1;
  double rim = 0.2;
  double depth = 0.01;
  int sides = 8;     // of a hole; a multiple of 8
  double round = 1;  // 0: the holes are square
};
Shell perforated(const Vec2& size, const Grid& grid);

// ---- Outlines, counter-clockwise

Polygon circle(double radius, int sides, double first = 0);   // radians of the first point
Polygon rounded(const Vec2& size, double radius, int steps);  // a rectangle; 1 step cuts its corners
Polygon scaled(Polygon outline, const Vec2& factors, const Vec2& shift = {});

// ---- Paths

Path curve(std::span<const Vec3> through, int steps);  // smooth, `steps` between two points
Path arc(const Vec3& center, double radius, double from, double to, int steps);  // in the xy plane, radians

}  // namespace tess
