// What runs again and again while a part is dragged.

#include <benchmark/benchmark.h>

#include "vehicle/kit/battle_tank.hpp"
#include "workshop/planning/edit.hpp"
#include "workshop/planning/snap.hpp"

namespace tess {
namespace {

// Gives −1 for an empty list, so the lists named below must hold at least one part.
int last_of(const Dict& design, std::string_view list) {
  return int(design.array(list).size()) - 1;
}

// Each pass works on the same design. A twin that the first pass adds is there for the later ones,
// so what gets timed is a drag with the twin already in place.
void mirror(benchmark::State& state, std::string_view list) {
  const Dict design = battle_tank();
  const int index = list == "accessories" ? 1 : last_of(design, list);  // a smoke launcher, the last else
  for (auto _ : state) benchmark::DoNotOptimize(Edit::sync_part(design, list, index));
}
BENCHMARK_CAPTURE(mirror, module, "modules")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(mirror, tile, "armor")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(mirror, accessory, "accessories")->Unit(benchmark::kMicrosecond);

// The frames are worked out before the loop, so their cost stays out of the measured time.
void find_targets(benchmark::State& state) {
  const Dict design = battle_tank();
  const auto frames = ReactiveMounts::frames(design);
  const Snap::Part tile{.list = "armor", .index = last_of(design, "armor")};
  for (auto _ : state) benchmark::DoNotOptimize(Snap::targets(design, tile, Snap::ACROSS, *frames));
}
BENCHMARK(find_targets)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace tess
