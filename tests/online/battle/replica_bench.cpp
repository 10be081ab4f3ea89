// What it costs to carry one shot-up vehicle over the line, and how large its messages are.

#include <benchmark/benchmark.h>

#include "engine/core/pack.hpp"
#include "engine/render/camera.hpp"
#include "online/battle/replica.hpp"
#include "vehicle/simulation/field.hpp"
#include "vehicle/simulation/rough_ground.hpp"

namespace tess {
namespace {

// Both vehicles come from the same sample, so a record or a pose of the host has a matching part
// in the copy. Only the host is damaged below; the copy stays whole.
struct Shot : Field {
  Vehicle& host = place(sample("utility_assault_tank_bvm"));  // the one with the most parts
  Vehicle& copy = place(sample("utility_assault_tank_bvm"), {60, 0, 0});
  Shot() {
    copy.set_frozen(true);
    for (const HitZone& zone : host.damage.damage.zones)
      if (!zone.crew) host.condition.set_health(zone.key, 0.7);
    // Tiles come after the zones, so a tile ends at 0 even if the loop before has set its key to
    // 0.7.
    for (const ReactiveTile& tile : host.armor.tiles()) host.condition.set_health(tile.key, 0);
  }
};

void condition(benchmark::State& state) {
  Shot shot;
  const auto all = {Replica::Audience::EVERYBODY, Replica::Audience::PLAYER};
  std::vector<Dict> before;
  // Kept in the order of `all`: before[0] is for everybody and before[1] for the player, which the
  // counters below rely on. The host is not shot again, so the loop times collecting and comparing
  // records that hold the same state.
  for (const auto audience : all) before.push_back(Replica::condition(shot.host, audience));
  for (auto _ : state) {
    // Starts anew in each iteration, because it walks through `before` in step with `all`;
    // otherwise it would run past the end.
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
    // The target moves on each time, a position by 0.1 and the turret by 0.01, so the copy never
    // arrives and always has something to do.
    pose[0] += 0.1f;
    pose[21] += 0.01f;
    Replica::approach(shot.copy, pose, 0.2, 0.016);
  }
}
BENCHMARK(approach)->Unit(benchmark::kMicrosecond);

// A frame of ten copies that follow their originals over rough ground. `driving` is the same for those
// who simulate them. SPREAD: half of them are behind the camera; NEAR: all are before it, none far away.
enum Crowd { SPREAD, NEAR };
struct Drive {
  static constexpr int VEHICLES = 10, STEPS = 1200, STEPS_A_MESSAGE = 4;
  SceneTree tree;
  std::vector<Vehicle*> hosts, copies;
  // Declared after the tree, since members are initialised in this order and the camera is added
  // to the tree.
  Camera& camera = tree.top().add<Camera>();
  const Vec3 view;  // from one of them to the camera
  int steps = 0;

  explicit Drive(const benchmark::State& state)
      : view(state.range(0) == NEAR ? Vec3(0, 6, 24) : Vec3(0, 4, 10)) {
    // Two rows of five. With a gap of 30 they reach from x = -60 to 60, the second row at z = 60;
    // with a gap of 8 from -16 to 16, the second at z = -16.
    const double gap = state.range(0) == NEAR ? 8 : 30;
    const HeightGrid field = rough_ground(600);
    tree.add<StaticBody>("Ground").add_shape(Shape::field(field));
    constexpr std::array STEMS{"offensive_tank", "security_tank_a", "utility_assault_tank_bvm"};
    for (int i = 0; i < VEHICLES; ++i) {
      const Blueprint blueprint = Compiler::compile(sample(STEMS[i % 3]));
      const Vec2 at((i % 5 - 2) * gap, i < 5 ? 0 : gap * (state.range(0) == NEAR ? -2 : 2));
      // An original and its copy start at the same place, so a copy has no way to catch up on
      // first.
      for (std::vector<Vehicle*>* side : {&hosts, &copies})
        side->push_back(&tree.top().add(Vehicle::prepare(blueprint, {at.x, field.at(at) + 0.2, at.y})));
      hosts.back()->set_engine(true, true);
      copies.back()->set_frozen(true);
      copies.back()->listen(Node::STEP, false);
    }
  }
  void step() {
    const double time = ++steps * SceneTree::STEP;
    for (Vehicle* host : hosts) {
      host->controls = {0.6 * std::sin(time / 2), 0.7};
      host->aim_target = host->position() + Vec3(200 * std::sin(0.4 * time), 2, -200);
    }
    tree.frame(SceneTree::STEP);
    // hosts[2] starts in the middle of the first row. The camera is set after the frame, so it
    // goes by where that host has just got to.
    const Transform& own = hosts[2]->world();
    camera.set_world({facing(own.direction(FORWARD)), own * view});
  }
};

void driving(benchmark::State& state) {
  Drive drive(state);
  // Leaves only the originals to pay for. Nothing may use drive.copies after this; step() reads
  // only the hosts.
  for (Vehicle* copy : drive.copies) copy->free();
  for (auto _ : state) drive.step();
}
BENCHMARK(driving)->Arg(SPREAD)->Arg(NEAR)->Unit(benchmark::kMicrosecond)->Iterations(Drive::STEPS);

void following(benchmark::State& state) {
  Drive drive(state);
  std::vector<Replica::Course> courses(Drive::VEHICLES);
  for (auto _ : state) {
    // Simulating the hosts and taking their poses is not counted, only what the copies cost.
    state.PauseTiming();
    // Taken before the step, like the poses heard below. At step 0 every course hears one, so none
    // is asked before it has heard anything; until the next message, at() looks 0 to 3 steps
    // ahead.
    const double time = drive.steps * SceneTree::STEP;
    if (drive.steps % Drive::STEPS_A_MESSAGE == 0)
      for (int i = 0; i < Drive::VEHICLES; ++i) courses[i].hear(Replica::pose(*drive.hosts[i]), time);
    drive.step();
    state.ResumeTiming();
    for (int i = 0; i < Drive::VEHICLES; ++i)
      Replica::approach(*drive.copies[i], courses[i].at(time), 0.18, SceneTree::STEP);
  }
}
BENCHMARK(following)->Arg(SPREAD)->Arg(NEAR)->Unit(benchmark::kMicrosecond)->Iterations(Drive::STEPS);

}  // namespace
}  // namespace tess
