/*
 * Times the inspection of a whole tank, the planning of a module, a vain search for room and the
 * contact of two bodies. Designs are built outside the timed loops, and DoNotOptimize keeps
 * results that nobody reads from being optimized away.
 */
#include <benchmark/benchmark.h>

#include "vehicle/compiler/inspection.hpp"
#include "vehicle/interior/crew.hpp"
#include "vehicle/kit/sample_tank.hpp"

namespace tess {
namespace {

void inspect_a_tank(benchmark::State& state) {
  const Dict design = sample_tank();
  for (auto _ : state) benchmark::DoNotOptimize(Design::inspect(design));
}
BENCHMARK(inspect_a_tank);

void place_a_module(benchmark::State& state) {
  const Dict design = sample_tank();
  for (auto _ : state)
    benchmark::DoNotOptimize(Design::planned_module(design, {.kind = ModuleKind::RADIO_OPERATOR}));
}
BENCHMARK(place_a_module);

// Every place of the hull is tried.
void find_no_place(benchmark::State& state) {
  const Dict design = sample_tank(0);
  const Dict huge{{"rack_size", numbers(Vec3(1.4, 0.6, 3))}};
  // The rack must fit and can't, so nothing is added and each round searches the same design. A
  // smaller rack would fill the tank as the loop runs.
  const Design::ModuleRequest request{.kind = ModuleKind::AMMO, .configuration = huge, .require_fit = true};
  for (auto _ : state) benchmark::DoNotOptimize(Design::add_module(design, request));
}
BENCHMARK(find_no_place);

void bodies_meet(benchmark::State& state) {
  const Anatomy::Body& one = Anatomy::neutral(0);
  const Anatomy::Body other = Anatomy::body(2, at({0.3, 0.1, -0.2}));
  for (auto _ : state) benchmark::DoNotOptimize(Anatomy::contact(one, other));
}
BENCHMARK(bodies_meet);

}  // namespace
}  // namespace tess
