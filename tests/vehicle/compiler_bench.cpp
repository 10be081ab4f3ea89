/*
 * Times a full compile of a plain and of a battle tank, and the way through BlueprintCache, with
 * each design built once outside the timed loop.
 */
#include <benchmark/benchmark.h>

#include "battle_tank.hpp"
#include "vehicle/design/blueprint_cache.hpp"
#include "vehicle/equipment/compiler.hpp"

namespace tess {
namespace {

void compile_a_plain_tank(benchmark::State& state) {
  const Dict design = sample_tank();
  // DoNotOptimize keeps the unused result alive, or the optimizer could drop work that is meant to
  // be timed.
  for (auto _ : state) benchmark::DoNotOptimize(Compiler::compile(design));
}
BENCHMARK(compile_a_plain_tank)->Unit(benchmark::kMillisecond);

// A finished vehicle must take less than 50 ms.
void compile_a_battle_tank(benchmark::State& state) {
  const Dict design = battle_tank();
  for (auto _ : state) benchmark::DoNotOptimize(Compiler::compile(design, {.draft_report = true}));
}
BENCHMARK(compile_a_battle_tank)->Unit(benchmark::kMillisecond);

void find_a_compiled_tank(benchmark::State& state) {
  const Dict design = sample_tank();
  // The key is made anew in each round, so its cost is part of the measured time.
  for (auto _ : state) benchmark::DoNotOptimize(BlueprintCache::prepare(design, BlueprintCache::key(design)));
}
BENCHMARK(find_a_compiled_tank)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tess
