// What a storm of hits costs: a hundred a second, each with all it has.

#include <benchmark/benchmark.h>

#include "ballistics/impact_effects.hpp"
#include "effects/smoke_field.hpp"
#include "engine/scene/tree.hpp"
#include "settings/graphics.hpp"

namespace tess {
namespace {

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
  Graphics::tier = Graphics::Tier(state.range(0));
  SceneTree tree;
  auto& scene = tree.add<Node3D>("Shot effects");
  int i = 0;
  for (auto _ : state) {
    Effects::scene_impact(scene, hit(++i));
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
  for (int i = 0; i < 360; ++i) tree.frame(SceneTree::STEP);
  double x = 0;
  for (auto _ : state) benchmark::DoNotOptimize(field.transmission({x += 0.01, 2, -40}, {60, 3, 50}));
}
BENCHMARK(LookThroughSmoke);

}  // namespace
}  // namespace tess
