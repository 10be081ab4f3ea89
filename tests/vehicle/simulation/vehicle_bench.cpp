// What one fixed step costs with six vehicles that drive and aim.

#include <benchmark/benchmark.h>

#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

void BM_SixVehicles(benchmark::State& state) {
  Field field;
  std::vector<Vehicle*> vehicles;
  for (int i = 0; i < 6; ++i) {
    const auto stem = std::array{"offensive_tank", "security_tank_a", "utility_assault_tank_bvm"}[i % 3];
    vehicles.push_back(&field.place(sample(stem), {i * 12.0, 0, 0}));
    vehicles.back()->set_engine(true, true);
  }
  field.run(2);
  double time = 0;
  for (auto _ : state) {
    time += SceneTree::STEP;
    for (Vehicle* vehicle : vehicles) {
      vehicle->controls = {0.3 * std::sin(time), 0.7};
      vehicle->aim_target = vehicle->position() + Vec3(200 * std::sin(0.4 * time), 2, -200);
    }
    field.tree.frame(SceneTree::STEP);
  }
}
BENCHMARK(BM_SixVehicles)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace tess
