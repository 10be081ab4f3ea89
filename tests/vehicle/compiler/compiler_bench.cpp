#include <benchmark/benchmark.h>

#include "vehicle/compiler/blueprint_cache.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/kit/battle_tank.hpp"

namespace tess {
namespace {

void compile_a_plain_tank(benchmark::State& state) {
  const Dict design = sample_tank();
  for (auto _ : state) benchmark::DoNotOptimize(Compiler::compile(design));
}
BENCHMARK(compile_a_plain_tank)->Unit(benchmark::kMillisecond);

// A finished vehicle must take less than 50 ms.
void compile_a_battle_tank(benchmark::State& state) {
  const Dict design = battle_tank();
  for (auto _ : state) benchmark::DoNotOptimize(Compiler::compile(design, {.draft_report = true}));
}
BENCHMARK(compile_a_battle_tank)->Unit(benchmark::kMillisecond);

// What a malicious peer may send: two thousand modules behind as many launchers, all that loading lets pass.
// Must end within 2 s.
void compile_a_hostile_tank(benchmark::State& state) {
  const Dict design = battle_tank();
  const Dict module = design.array("armor").dict(0), launcher = design.array("accessories").dict(1);
  design.array("guns").dict(0).merge({{"elevation", 900000.0}, {"depression", -900000.0}});
  for (int i = 0; i < 2000; ++i) {
    Dict wider = module.copy();
    wider.set("width", 0.5 + i * 0.0001);
    WeaponLayout::insert(design, "armor", wider);
    WeaponLayout::insert(design, "accessories", launcher.copy());
  }
  for (auto _ : state) benchmark::DoNotOptimize(Compiler::compile(design, {.draft_report = true}));
}
BENCHMARK(compile_a_hostile_tank)->Unit(benchmark::kMillisecond);

void find_a_compiled_tank(benchmark::State& state) {
  const Dict design = sample_tank();
  for (auto _ : state) benchmark::DoNotOptimize(BlueprintCache::prepare(design, BlueprintCache::key(design)));
}
BENCHMARK(find_a_compiled_tank)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tess
