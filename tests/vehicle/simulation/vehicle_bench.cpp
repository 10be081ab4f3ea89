// What one fixed step costs with six vehicles that drive and aim, on tracks or on tyres.

#include <benchmark/benchmark.h>

#include "engine/scene/tree.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {
namespace {

void six_vehicles(benchmark::State& state, bool tires) {
  SceneTree tree;
  tree.add<StaticBody>("Floor").add_shape(Shape::box({4000, 2, 4000}), at({0, -1, 0}));
  std::vector<Vehicle*> vehicles;
  for (int i = 0; i < 6; ++i) {
    const auto stem = std::array{"offensive_tank", "security_tank_a", "utility_assault_tank_bvm"}[i % 3];
    const auto entry = std::ranges::find(Samples::SAMPLES, stem, &Samples::Sample::stem);
    Dict design = Samples::read(entry->id)->design;
    if (tires) {
      design.set("road", RoadLayout::quick(design.dict("hull"), 4));
      for (const char* key : {"wheels", "tracks", "suspension"}) design.set(key, Design::blank()[key]);
    }
    vehicles.push_back(&tree.top().add(Vehicle::prepare(Compiler::compile(design), {i * 12.0, 0, 0})));
    vehicles.back()->set_engine(true, true);
  }
  for (int i = 0; i < 120; ++i) tree.frame(SceneTree::STEP);
  double time = 0;
  for (auto _ : state) {
    time += SceneTree::STEP;
    for (Vehicle* vehicle : vehicles) {
      vehicle->controls = {0.3 * std::sin(time), 0.7};
      vehicle->aim_target = vehicle->position() + Vec3(200 * std::sin(0.4 * time), 2, -200);
    }
    tree.frame(SceneTree::STEP);
  }
}
BENCHMARK_CAPTURE(six_vehicles, tracks, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(six_vehicles, tyres, true)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace tess
