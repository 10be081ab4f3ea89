/*
 * Measures free structures: building their solids, finding known ones again, testing a box inside
 * and cutting a wheel arch. free_hull() and free_turret() make ordinary shapes and convert them to
 * meshes, once for each benchmark and outside its timing.
 */
#include <benchmark/benchmark.h>

#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/structure/structure_operations.hpp"

namespace tess {
namespace {

// The result is a copy with a mesh added, so the given structure keeps its old form.
Dict converted(const Dict& structure, const ArmorSolids& solids) {
  const Free::Mesh mesh = Free::from_legacy(Hull::panel_pieces(solids), structure);
  return with(structure.copy(), {{"engineering", Dict{{"mesh", Free::record(mesh)}}}});
}

Dict free_hull() {
  const Dict hull = Design::hull_template(1).dict("hull");
  return converted(hull, Hull::segments(hull));
}

Dict free_turret() {  // some 700 faces
  const Dict turret{{"form", 5},     {"width", 1.8},  {"length", 1.9},
                    {"height", 0.8}, {"armor", 60.0}, {"cast", Cast::defaults(5)}};
  return converted(turret, {Cast::shell(turret)});
}

void build_free_solid(benchmark::State& state, Dict structure) {
  double mm = 20;
  for (auto _ : state) {
    // Free::solid() hands out the same solid for an equal structure, so the thickness must change
    // each round to time the building.
    structure.set("armor", mm += 0.01);  // never a known state
    benchmark::DoNotOptimize(Free::solid(structure));
  }
}
BENCHMARK_CAPTURE(build_free_solid, hull, free_hull());
BENCHMARK_CAPTURE(build_free_solid, turret, free_turret());

// The counterpart: the structure never changes, so from the second round on only the lookup is
// timed.
void find_free_solid(benchmark::State& state, const Dict& structure) {
  for (auto _ : state) benchmark::DoNotOptimize(Free::solid(structure));
}
BENCHMARK_CAPTURE(find_free_solid, hull, free_hull());
BENCHMARK_CAPTURE(find_free_solid, turret, free_turret());

void test_box_in_free(benchmark::State& state, const Dict& structure) {
  const auto room = Free::solid(structure, ArmorSide::INNER);
  // The box sits in the middle of the room.
  const Box box = Box::around(room->bounds.center(), {0.3, 0.2, 0.4});
  for (auto _ : state) benchmark::DoNotOptimize(Free::extent_issue(*room, box));
}
BENCHMARK_CAPTURE(test_box_in_free, hull, free_hull());
BENCHMARK_CAPTURE(test_box_in_free, turret, free_turret());

void cut_arch(benchmark::State& state) {
  const Free::Mesh mesh = Free::mesh(free_hull());
  // A box 0.8 m wide, 1 m high and 1 m long at the right of the hull.
  const Box wheel{{0.7, -0.9, -0.5}, {1.5, 0.1, 0.5}};
  for (auto _ : state) benchmark::DoNotOptimize(StructureOperations::wheel_clearance(mesh, wheel, 1, 0, 1));
}
BENCHMARK(cut_arch);

}  // namespace
}  // namespace tess
