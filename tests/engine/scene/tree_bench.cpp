/*
 * Measures the cost of the scene tree at about 5,000 nodes: a plain frame, adding and freeing a
 * large branch, and moving smoothed vehicles whose parts are then looked up. Each benchmark builds
 * its tree before the timed loop, so that work is not counted.
 */
#include <benchmark/benchmark.h>

#include "engine/scene/node3d.hpp"
#include "engine/scene/tree.hpp"

namespace tess {
namespace {

struct Wheel : Node3D {
  double turned = 0;
  void frame(double seconds) override { turned += seconds; }
};

// 5,000 nodes in branches of 25, of which 200 are updated every frame.
void fill(SceneTree& tree) {
  // 200 branches of one Wheel and 24 plain parts make 200 · 25 = 5,000 nodes.
  for (int i = 0; i < 200; ++i) {
    auto& branch = tree.add<Wheel>("Branch");
    for (int k = 0; k < 24; ++k) branch.add<Node3D>("Part");
  }
}

void frame_of_5000_nodes(benchmark::State& state) {
  SceneTree tree;
  fill(tree);
  for (auto _ : state) tree.frame(SceneTree::STEP);
}
BENCHMARK(frame_of_5000_nodes)->Unit(benchmark::kMicrosecond);

void add_and_free_1000_nodes(benchmark::State& state) {
  SceneTree tree;
  fill(tree);
  tree.frame(SceneTree::STEP);
  tree.deliver(key_event(KeyCode::A));
  for (auto _ : state) {
    // One round adds and frees 1,001 nodes, with a frame after each, on top of the 5,000 that
    // stay.
    auto& page = tree.add<Node3D>("Page");
    for (int i = 0; i < 1000; ++i) page.add<Node3D>("Part");
    tree.frame(SceneTree::STEP);
    page.free();
    tree.frame(SceneTree::STEP);
  }
}
BENCHMARK(add_and_free_1000_nodes)->Unit(benchmark::kMicrosecond);

// Ten vehicles of 500 nodes each move, and everything is looked up to be drawn.
void move_and_look_up_5000_poses(benchmark::State& state) {
  SceneTree tree;
  std::vector<Node3D*> vehicles, parts;
  for (int i = 0; i < 10; ++i) {
    auto& vehicle = tree.add<Node3D>("Vehicle");
    vehicle.set_smoothed(true);
    vehicles.push_back(&vehicle);
    // 20 groups of 24 parts make 480 parts per vehicle, 4,800 to look up in all.
    for (int k = 0; k < 20; ++k) {
      auto& group = vehicle.add<Node3D>("Group");
      for (int j = 0; j < 24; ++j) parts.push_back(&group.add<Node3D>("Part"));
    }
  }
  double z = 0, sum = 0;
  for (auto _ : state) {
    // The value grows with each assignment, so no vehicle is given the same pose twice.
    for (auto* vehicle : vehicles) vehicle->set_position({0, 0, z += 0.01});
    tree.frame(SceneTree::STEP);
    for (auto* part : parts) sum += part->drawn_world().origin.z;
  }
  benchmark::DoNotOptimize(sum);
}
BENCHMARK(move_and_look_up_5000_poses)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace tess
