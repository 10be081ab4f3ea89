// What it costs to follow a shot through a vehicle with all its add-on armour.

#include <benchmark/benchmark.h>

#include "engine/core/random.hpp"
#include "engine/scene/tree.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {
namespace {

// All setup happens once, ahead of the loop, so the time is that of the paths and of picking their
// random ends.
void path(benchmark::State& state, std::string_view stem) {
  SceneTree tree;
  auto& solid = tree.top().add<RigidBody>("Vehicle");
  const auto entry = std::ranges::find(Samples::SAMPLES, stem, &Samples::Sample::stem);
  VehicleBody& body = solid.add(
      std::make_unique<VehicleBody>(std::make_shared<DesignContext>(Samples::read(entry->id)->design)));
  ArmorShell armor(body);
  VehicleModel::dress(body, armor, &solid);
  // The index comes after dress has hung the add-ons on the vehicle, and before timing starts.
  armor.index();
  // A fixed seed gives every run the same sequence of shots.
  Random random(7);
  const auto anywhere = [&] { return Vec3(random.real(-1, 1), random.real(-1, 1), random.real(-1, 1)); };
  for (auto _ : state) {
    // Shots start 9 from the origin and aim into a box around it. Its corners are about 3.1 away,
    // so a reach of 20 carries each shot well past its aim.
    const Vec3 from = normalized(anywhere()) * 9.0, to = anywhere() * Vec3(1.4, 1.2, 2.5);
    benchmark::DoNotOptimize(armor.path(from, normalized(to - from), 20));
  }
}
BENCHMARK_CAPTURE(path, tiles, "utility_assault_tank_bv")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(path, modules, "breakthrough_tank_av")->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace tess
