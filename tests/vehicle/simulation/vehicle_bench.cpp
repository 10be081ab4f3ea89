// What vehicles cost: each fixed step while they drive and aim on uneven ground, and another one
// of a known design.

#include <benchmark/benchmark.h>

#include "engine/scene/tree.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {
namespace {

// Reads a sample's design by its stem, which must be one of SAMPLES, and compiles it. With tires
// set, the road layout is replaced by a quick one and the wheels, tracks and suspension by those
// of a blank design, so hull and weapons stay comparable.
Blueprint compiled(std::string_view stem, bool tires = false) {
  const auto entry = std::ranges::find(Samples::SAMPLES, stem, &Samples::Sample::stem);
  Dict design = Samples::read(entry->id)->design;
  if (tires) {
    design.set("road", RoadLayout::quick(design.dict("hull"), 4));
    for (const char* key : {"wheels", "tracks", "suspension"}) design.set(key, Design::blank()[key]);
  }
  return Compiler::compile(design);
}

// 601 points 2 m apart reach from -600 to 600 both ways, stored row by row with x running fastest.
HeightGrid waves() {
  HeightGrid grid{Vec2{-600}, Vec2{2}, 601, 601, {}};
  for (int z = 0; z < grid.rows; ++z)
    for (int x = 0; x < grid.columns; ++x)
      grid.heights.push_back(float(1.5 * std::sin(x / 15.0) * std::cos(z / 11.0) + 0.2 * std::sin(x + z)));
  return grid;
}

void drive(benchmark::State& state, int count, bool tires) {
  SceneTree tree;
  tree.add<StaticBody>("Ground").add_shape(Shape::field(waves()));
  constexpr std::array STEMS{"offensive_tank", "security_tank_a", "utility_assault_tank_bvm"};
  std::vector<Vehicle*> vehicles;
  for (int i = 0; i < count; ++i) {
    vehicles.push_back(&tree.top().add(Vehicle::prepare(compiled(STEMS[i % 3], tires), {i * 12.0, 2, 0})));
    vehicles.back()->set_engine(true, true);
  }
  // The vehicles start 2 m up; these 120 untimed steps let them drop and settle.
  for (int i = 0; i < 120; ++i) tree.frame(SceneTree::STEP);
  double time = 0;
  for (auto _ : state) {
    time += SceneTree::STEP;
    for (Vehicle* vehicle : vehicles) {
      // Steering and target keep changing, so the vehicles don't come to rest in a steady state.
      vehicle->controls = {0.5 * std::sin(time / 4), 0.7};
      vehicle->aim_target = vehicle->position() + Vec3(200 * std::sin(0.4 * time), 2, -200);
    }
    tree.frame(SceneTree::STEP);
  }
}
// A fixed count makes each run cover the same span of simulated time.
BENCHMARK_CAPTURE(drive, six_on_tracks, 6, false)->Unit(benchmark::kMicrosecond)->Iterations(1500);
BENCHMARK_CAPTURE(drive, ten_on_tracks, 10, false)->Unit(benchmark::kMicrosecond)->Iterations(1500);
BENCHMARK_CAPTURE(drive, six_on_tyres, 6, true)->Unit(benchmark::kMicrosecond)->Iterations(1500);

void AnotherOfTheSame(benchmark::State& state) {
  SceneTree tree;
  tree.add<StaticBody>("Floor").add_shape(Shape::box({4000, 2, 4000}), at({0, -1, 0}));
  const Blueprint blueprint = compiled("utility_assault_tank_bvm");
  // The first copy is added outside the timing, so the loop measures only further ones.
  tree.top().add(Vehicle::prepare(blueprint));
  tree.frame(SceneTree::STEP);
  for (auto _ : state) {
    Vehicle& vehicle = tree.top().add(Vehicle::prepare(blueprint, {20, 0, 0}));
    state.PauseTiming();
    tree.frame(SceneTree::STEP);
    // Taken away untimed, so that the next one finds its place empty.
    vehicle.free();
    tree.frame(SceneTree::STEP);
    state.ResumeTiming();
  }
}
BENCHMARK(AnotherOfTheSame)->Unit(benchmark::kMillisecond)->Iterations(20);

}  // namespace
}  // namespace tess
