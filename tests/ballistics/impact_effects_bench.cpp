// What a storm of hits costs: a hundred a second, each with all it has. And many shells in flight.

#include <benchmark/benchmark.h>

#include "ballistics/impact_effects.hpp"
#include "ballistics/projectile.hpp"
#include "effects/smoke_field.hpp"
#include "engine/scene/tree.hpp"
#include "settings/graphics.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/samples.hpp"

namespace tess {
namespace {

// Position and surface repeat with periods of 17, 11 and 7, which share no factor, so 1309 hits
// pass before the same one comes again.
ImpactEvent hit(int i) {
  ImpactEvent event;
  event.point = {i % 17 * 1.0, 0, i % 11 * 1.0};
  event.normal = UP;
  event.direction = {0.8, -0.6, 0};
  event.surface = SurfaceKind(i % 7);
  event.round = {.kind = RoundKind::HE, .caliber = 100, .speed = 800, .damage = 34};
  event.speed = 700;
  return event;
}

void StormOfHits(benchmark::State& state) {
  // The tier is shared by the whole program. It is chosen before the scene is made and put back to
  // MEDIUM at the end, so that later benchmarks don't inherit it.
  Graphics::tier = Graphics::Tier(state.range(0));
  SceneTree tree;
  auto& scene = tree.add<Node3D>("Shot effects");
  int i = 0;
  for (auto _ : state) {
    Effects::scene_impact(scene, hit(++i));
    // A second hit in three of five steps makes 1.6 a step on average, or 96 a second at sixty
    // steps a second.
    if (i % 5 < 3) Effects::scene_impact(scene, hit(i));
    tree.frame(SceneTree::STEP);
  }
  Graphics::tier = Graphics::MEDIUM;
}
BENCHMARK(StormOfHits)->Arg(Graphics::ULTRA_LOW)->Arg(Graphics::MEDIUM)->Arg(Graphics::ULTRA_HIGH);

void LookThroughSmoke(benchmark::State& state) {
  SceneTree tree;
  auto& field = tree.add<SmokeField>("Smoke field", MeshRef());
  for (int i = 0; i < 24; ++i) field.trigger({i * 8.0, 0, 0}, UP, {});
  // The smoke develops before the measuring starts; after that the field isn't stepped, and the
  // loop times the lookups alone.
  for (int i = 0; i < 360; ++i) tree.frame(SceneTree::STEP);
  double x = 0;
  // The eye moves a little each time so that no lookup repeats the one before, and DoNotOptimize
  // keeps the unused result from being dropped.
  for (auto _ : state) benchmark::DoNotOptimize(field.transmission({x += 0.01, 2, -40}, {60, 3, 50}));
}
BENCHMARK(LookThroughSmoke);

// Sixty shells fly over ten vehicles; those are not stepped.
void ShellsInFlight(benchmark::State& state) {
  SceneTree tree;
  tree.add<StaticBody>("Floor").add_shape(Shape::box({8000, 2, 8000}), at({0, -1, 0}));
  const Blueprint blueprint = Compiler::compile(Samples::read(Samples::SAMPLES[0].id)->design);
  std::vector<Handle<Vehicle>> vehicles;
  for (int i = 0; i < 10; ++i) {
    vehicles.emplace_back(&tree.top().add(Vehicle::prepare(blueprint, {i * 9.0, 0, -200})));
    vehicles.back()->set_frozen(true);
  }
  GunProfile gun;
  gun.caliber = 100;
  gun.speed = 170;
  gun.pierce = 100;
  const Round round = Arms::round_profile(gun, RoundKind::AP);
  // These handles start empty, so the first round fires all sixty. Later a handle is empty when
  // its shell has gone, and that one is replaced with the timer stopped.
  std::vector<Handle<Projectile>> shells(60);
  int shots = 0;
  for (auto _ : state) {
    state.PauseTiming();
    for (auto& shell : shells) {
      if (shell) continue;
      const Vec3 from{double(shots % 90), 4, 0};
      // The forward speed runs from 300 to 480 in steps of 30, which spreads the landings. The
      // counter moves on here, after the muzzle has been taken from it.
      shell = &tree.top().add(std::make_unique<Projectile>(round, from, Vec3(0, 6, -300 - shots++ % 7 * 30)));
      shell->vehicles = &vehicles;
    }
    state.ResumeTiming();
    tree.frame(SceneTree::STEP);
  }
}
BENCHMARK(ShellsInFlight)->Unit(benchmark::kMicrosecond)->Iterations(2000);

}  // namespace
}  // namespace tess
