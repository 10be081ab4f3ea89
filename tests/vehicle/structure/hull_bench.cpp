/*
 * Times the vehicle's structure code with Google Benchmark: building a hull and its frames,
 * lofting a cast turret, posing a plate, and testing rays and boxes against armour. Inputs are
 * made before the timed loop, so a pass measures little besides the call, and DoNotOptimize keeps
 * the unused result from being dropped. loft_turret and find_known_turret make the same call and
 * differ in whether the design changes between passes.
 */
#include <benchmark/benchmark.h>

#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess {
namespace {

Dict octagonal_hull() {
  return with(sample_hull(), {{"outline", Hull::encoded(Hull::outline({}))}});
}

Dict cast_turret() {
  return {{"form", 5},     {"width", 1.8},  {"length", 1.9},
          {"height", 0.8}, {"armor", 60.0}, {"cast", Cast::defaults(5)}};
}

void build_hull(benchmark::State& state) {
  const Dict hull = octagonal_hull();
  for (auto _ : state) benchmark::DoNotOptimize(Hull::build(hull));
}
BENCHMARK(build_hull);

void loft_turret(benchmark::State& state) {
  Dict turret = cast_turret();
  double mm = 60;
  for (auto _ : state) {
    turret.set("armor", mm += 0.01);  // never a known shape
    benchmark::DoNotOptimize(Cast::shell(turret));
  }
}
BENCHMARK(loft_turret);

void find_known_turret(benchmark::State& state) {
  const Dict turret = cast_turret();
  for (auto _ : state) benchmark::DoNotOptimize(Cast::shell(turret));
}
BENCHMARK(find_known_turret);

void build_frames(benchmark::State& state) {
  const Dict design{{"hull", octagonal_hull()}};
  for (auto _ : state) benchmark::DoNotOptimize(Plate::frames(design));
}
BENCHMARK(build_frames);

void pose_plate(benchmark::State& state) {
  const auto frames = Plate::frames(Dict{{"hull", octagonal_hull()}});
  const Dict part{{"thickness", 20.0}};
  // The part is attached to the last frame once, before timing starts, so the loop measures posing
  // alone.
  Plate::attach(part, frames->back(), Vec3(0.0));
  for (auto _ : state) benchmark::DoNotOptimize(Plate::pose(part, *frames));
}
BENCHMARK(pose_plate);

void hit_skin(benchmark::State& state, const ArmorSolids& solids) {
  double y = 0;
  for (auto _ : state) {
    // The first ray runs at 0.001 and each pass climbs by 0.001. The first height above 0.6 is
    // followed by 0.1, so neighbouring passes do not repeat one ray.
    y = y > 0.6 ? 0.1 : y + 0.001;
    benchmark::DoNotOptimize(Hull::skin_hit(solids, {4, y, 0.1}, -RIGHT));
  }
}
BENCHMARK_CAPTURE(hit_skin, hull, Hull::segments(octagonal_hull()));
BENCHMARK_CAPTURE(hit_skin, cast, ArmorSolids{Cast::shell(cast_turret())});

void test_box(benchmark::State& state) {
  const Dict hull = octagonal_hull();
  const Hull::PlaneLists cabins = Hull::segment_planes(hull, ArmorSide::INNER);
  const Box box = Box::around({0.2, -0.2, 0.5}, {0.4, 0.5, 0.6});
  for (auto _ : state) benchmark::DoNotOptimize(Hull::cabin_outside(cabins, box, hull));
}
BENCHMARK(test_box);

}  // namespace
}  // namespace tess
