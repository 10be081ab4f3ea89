/*
 * Times uniting, triangulating, hulls and the walls of regions at growing sizes. The inputs come
 * from fixed formulas and are built before the timed loop, so runs compare. DoNotOptimize keeps
 * the compiler from dropping results that nobody uses.
 */
#include "engine/core/geometry.hpp"

#include <benchmark/benchmark.h>

#include "engine/core/polygon.hpp"

namespace tess {
namespace {

// A star with deep notches between 1 and 2 m from its centre.
Polygon star(const Vec2& center, int corners) {
  Polygon polygon;
  for (int i = 0; i < corners; ++i) {
    const double angle = TAU * i / corners;
    // Even corners lie 2 m out, odd ones 1 m. With 4 corners this is a plain rhombus; the notches
    // come with more.
    polygon.push_back(center + Vec2{std::cos(angle), std::sin(angle)} * (i % 2 ? 1.0 : 2.0));
  }
  return polygon;
}

void unite_polygons(benchmark::State& state) {
  // The uneven shift makes the two outlines cross without lining up.
  const Polygon a = star({0, 0}, int(state.range(0))), b = star({0.7, 0.3}, int(state.range(0)));
  for (auto _ : state) benchmark::DoNotOptimize(unite(a, b));
}
BENCHMARK(unite_polygons)->Arg(4)->Arg(12)->Arg(100);

void triangulate_polygon(benchmark::State& state) {
  const Polygon polygon = star({0, 0}, int(state.range(0)));
  for (auto _ : state) benchmark::DoNotOptimize(triangulate(polygon));
}
BENCHMARK(triangulate_polygon)->Arg(4)->Arg(12)->Arg(100)->Arg(500);

void hull_of_points(benchmark::State& state) {
  std::vector<Vec3> points;
  for (int i = 0; i < state.range(0); ++i)
    points.push_back({std::sin(i * 1.3), std::cos(i * 2.1), std::sin(i * 0.7 + 1)});
  for (auto _ : state) benchmark::DoNotOptimize(convex_hull(points));
}
BENCHMARK(hull_of_points)->Arg(8)->Arg(40)->Arg(300);

void walls_of_region(benchmark::State& state) {
  std::vector<Plane> planes{{UP, 1}, {-UP, 1}};
  const int sides = int(state.range(0)) - 2;
  for (int i = 0; i < sides; ++i) planes.push_back({rotation(UP, TAU * i / sides) * FORWARD, 2});
  for (auto _ : state)
    for (const Plane& plane : planes) benchmark::DoNotOptimize(wall_of(planes, plane));
}
BENCHMARK(walls_of_region)->Arg(6)->Arg(10)->Arg(28);

}  // namespace
}  // namespace tess
