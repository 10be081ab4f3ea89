#include <benchmark/benchmark.h>

#include "vehicle/compiler/samples.hpp"
#include "vehicle/outside/external.hpp"
#include "workshop/planning/interior_geometry.hpp"
#include "workshop/planning/protection_layout.hpp"

namespace tess {
namespace {

// The sample whose structure has the most faces.
Dict largest() {
  for (const Samples::Sample& sample : Samples::SAMPLES)
    if (sample.stem == "utility_assault_tank_bv") return Samples::read(sample.id)->design;
  return {};
}

// What a slider of the group's form asks for while it moves: as many panels as there can be.
void plan_grilles(benchmark::State& state) {
  const DesignContext context(largest());
  Dict settings = External::group_defaults(5);
  settings.merge({{"coverage", 2.0}, {"count", 40.0}, {"gap", 0.0}});
  double height = 0.5;
  for (auto _ : state) {
    settings.set("height", height += 0.0001);
    benchmark::DoNotOptimize(ProtectionLayout::plan(context, settings, true));
  }
}
BENCHMARK(plan_grilles)->Unit(benchmark::kMillisecond);

// What every refresh asks for while a bulkhead is dragged.
void read_bulkhead(benchmark::State& state) {
  const DesignContext context(largest());
  const auto walls = InteriorLayout::surfaces(context, 0);
  const auto modules = InteriorGeometry::module_boxes(context);
  const Dict board = InteriorLayout::board("BH01", 0, {0, 0, 0.9});
  for (auto _ : state) {
    const auto readout = InteriorGeometry::bounds(context, board, *walls, modules);
    benchmark::DoNotOptimize(
        InteriorGeometry::proposal(board, *walls, InteriorGeometry::Fit::SECTION, 0.015, readout));
  }
}
BENCHMARK(read_bulkhead)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tess
