#include <benchmark/benchmark.h>

#include "engine/core/json.hpp"
#include "engine/core/pack.hpp"

namespace tess {
namespace {

// A design of some 3,000 entries: parts with the keys that parts have.
Dict design() {
  Dict result{{"version", 33},
              {"hull", Dict{{"length", 5.65}, {"width", 2.9}, {"height", 1.2}, {"nose", 0.1}}}};
  for (const char* list : {"modules", "armor", "accessories"}) {
    Array parts = result.make_array(list);
    for (int i = 0; i < 72; ++i)
      parts.push(Dict{{"type", "engine_diesel_v12"},
                      {"id", i},
                      {"p", Array{0.1 * i, 0.25, -1.5}},
                      {"size", Array{0.5, 0.5, 0.75}},
                      {"tilt", 0.0},
                      {"yaw", 12.5},
                      {"roll", 0.0},
                      {"zone", "hull"},
                      {"turret_id", 0},
                      {"capacity", 24}});
  }
  return result;
}

void read_ten_fields(benchmark::State& state) {
  const Dict whole = design();
  for (auto _ : state) {
    const Dict part = whole.array("modules").dict(40);
    double sum = part.real("tilt") + part.real("yaw") + part.real("roll") + part.real("absent", 1);
    sum += double(part.whole("id") + part.whole("turret_id") + part.whole("capacity"));
    sum += part.is("zone", "hull") + part.is("type", "ammo") + part.flag("provisional");
    benchmark::DoNotOptimize(sum);
  }
}
BENCHMARK(read_ten_fields);

void copy_design(benchmark::State& state) {
  const Dict whole = design();
  for (auto _ : state) benchmark::DoNotOptimize(whole.copy());
}
BENCHMARK(copy_design);

void compare_designs(benchmark::State& state) {
  const Dict whole = design(), other = whole.copy();
  for (auto _ : state) benchmark::DoNotOptimize(whole == other);
}
BENCHMARK(compare_designs);

void hash_design(benchmark::State& state) {
  const Dict whole = design();
  for (auto _ : state) benchmark::DoNotOptimize(whole.hash());
}
BENCHMARK(hash_design);

void pack_design(benchmark::State& state) {
  const Dict whole = design();
  for (auto _ : state) benchmark::DoNotOptimize(Pack::canonical(whole));
}
BENCHMARK(pack_design);

void write_design(benchmark::State& state) {
  const Dict whole = design();
  for (auto _ : state) benchmark::DoNotOptimize(Json::write(whole));
}
BENCHMARK(write_design);

void parse_design(benchmark::State& state) {
  const std::string text = *Json::write(design());
  for (auto _ : state) benchmark::DoNotOptimize(Json::parse(text));
}
BENCHMARK(parse_design);

}  // namespace
}  // namespace tess
