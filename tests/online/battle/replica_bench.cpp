// What it costs to carry one shot-up vehicle over the line, and how large its messages are.

#include <benchmark/benchmark.h>

#include "engine/core/pack.hpp"
#include "online/battle/replica.hpp"
#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

struct Shot : Field {
  Vehicle& host = place(sample("utility_assault_tank_bvm"));  // the one with the most parts
  Vehicle& copy = place(sample("utility_assault_tank_bvm"), {60, 0, 0});
  Shot() {
    copy.set_frozen(true);
    for (const HitZone& zone : host.damage.damage.zones)
      if (!zone.crew) host.condition.set_health(zone.key, 0.7);
    for (const ReactiveTile& tile : host.armor.tiles()) host.condition.set_health(tile.key, 0);
  }
};

void condition(benchmark::State& state) {
  Shot shot;
  const auto all = {Replica::Audience::EVERYBODY, Replica::Audience::PLAYER};
  std::vector<Dict> before;
  for (const auto audience : all) before.push_back(Replica::condition(shot.host, audience));
  for (auto _ : state) {
    std::size_t i = 0;
    for (const auto audience : all)
      benchmark::DoNotOptimize(Replica::changes(Replica::condition(shot.host, audience), before[i++]));
  }
  state.counters["parts"] = double(shot.host.condition.parts.size());
  state.counters["bytes for all"] = double(Pack::bytes(before[0]).size());
  state.counters["for its player"] = double(Pack::bytes(before[1]).size());
}
BENCHMARK(condition)->Unit(benchmark::kMicrosecond);

void pose(benchmark::State& state) {
  Shot shot;
  for (auto _ : state) benchmark::DoNotOptimize(Replica::pose(shot.host));
  state.counters["bytes"] = double(Pack::bytes(Replica::pose(shot.host)).size());
}
BENCHMARK(pose)->Unit(benchmark::kMicrosecond);

void approach(benchmark::State& state) {
  Shot shot;
  Floats pose = Replica::pose(shot.host);
  for (auto _ : state) {
    pose[0] += 0.1f;
    pose[21] += 0.01f;
    Replica::approach(shot.copy, pose, 0.2, 0.016);
  }
}
BENCHMARK(approach)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace tess
