/*
 * Times work on add-on armour: collecting composite modules, building the frames for reactive
 * armour, and laying out a single plate. Designs and plates are made before the timed loop, and
 * each pass repeats the call on the same unchanged input.
 */
#include <benchmark/benchmark.h>

#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

// Three composite modules on every face of a hull and of a cast turret's quarter.
Dict armoured() {
  Dict turret = WeaponLayout::new_turret();
  turret.merge({{"form", 5.0}, {"cast", Cast::defaults(5)}});
  Dict design{{"hull", sample_hull()}, {"next_station_id", 1}};
  WeaponLayout::insert(design, "turrets", turret);
  // The frames are taken while the design carries no armour, and all modules are placed on these.
  design.set("armor", Array());
  const auto frames = Plate::frames(design);
  const Dict scheme = Materials::presets()[1];
  // The step depends on the frame just used: on host 0 each frame gets a module, on the turret one
  // in 60, so index 200 there is followed by 260.
  for (std::size_t i = 0; i < frames->size(); i += (*frames)[i].host == 0 ? 1 : 60) {
    const MountFrame& frame = (*frames)[i];
    Dict part = Composite::make(scheme, 0, false, true);
    Plate::attach(part, frame, frame.to_vehicle(frame.rect.center()), true, 0);
    WeaponLayout::insert(design, "armor", part);
  }
  return design;
}

void build_composite(benchmark::State& state) {
  const Dict design = armoured();
  // The result is dropped; this just works out the frames once before timing starts.
  Plate::frames(design);
  for (auto _ : state) benchmark::DoNotOptimize(Composite::collect(design));
  state.counters["modules"] = double(design.array("armor").size());
}
BENCHMARK(build_composite)->Unit(benchmark::kMillisecond);

void build_reactive_frames(benchmark::State& state) {
  const Dict design = armoured();
  for (auto _ : state) benchmark::DoNotOptimize(ReactiveMounts::frames(design));
}
BENCHMARK(build_reactive_frames)->Unit(benchmark::kMillisecond);

void find_known_plate(benchmark::State& state) {
  const Dict plate = External::fresh(5);
  for (auto _ : state) benchmark::DoNotOptimize(External::layout(plate));
}
BENCHMARK(find_known_plate);

}  // namespace
}  // namespace tess
