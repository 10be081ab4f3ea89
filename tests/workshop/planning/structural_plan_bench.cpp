#include <benchmark/benchmark.h>

#include "vehicle/compiler/samples.hpp"
#include "vehicle/kit/battle_tank.hpp"
#include "workshop/planning/shape_operations.hpp"

namespace tess {
namespace {

// Shown while a slider moves: must take less than 30 ms on any vehicle.
void stage_a_longer_hull(benchmark::State& state) {
  const auto& samples = Samples::SAMPLES;
  const Dict design = state.range(0) < int(samples.size()) ? Samples::read(samples[state.range(0)].id)->design
                                                           : battle_tank();
  const Dict hull = design.dict("hull"), free = Plan::free_shape(hull, Plan::edit_mesh(hull, 0));
  double extension = 0;
  for (auto _ : state) {
    extension += 1e-5;  // every shape is a new one
    const auto shaped = Plan::reshape_end(free, {.front = false, .extension = extension});
    benchmark::DoNotOptimize(Plan::stage(design, 0, shaped.shape, shaped.motion));
  }
}
BENCHMARK(stage_a_longer_hull)->DenseRange(0, 14)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tess
