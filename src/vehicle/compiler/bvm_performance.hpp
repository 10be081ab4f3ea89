#pragma once

// A faster way to trace shots at two reference vehicles: a tree over their armour
// surfaces, and coarser collision volumes.

#include <map>
#include <span>
#include <vector>

#include "engine/core/box_tree.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/outside/armor_collision.hpp"

namespace tess::BvmPerformance {

bool matches(const DesignContext& context);  // it is one of the references; remembered
// Whether a design is that vehicle, whatever its paint, stowage and wheel finish. The
// reference has to be unfinished().
bool is_same(const Dict& design, const Dict& reference);
Dict unfinished(const Dict& design);  // its wheels without the keys that only change their look

// The volumes of a casing run, joined cell by cell of a grid; kept with the run.
Shared<std::vector<ArmorCollision::Volume>> contact_shapes(const Composite::Run& run, bool compact = false);

// An armour surface as the 3D model files it; its id is its place in the list.
struct Surface {
  int host = 0;
  Box bounds;  // host space; empty when it moves by itself, then every shot has to try it
};

struct ShellIndex {
  struct Entry {
    int id = 0;
    Box bounds;  // a little larger than the surface's
  };
  std::map<int, BoxTree<Entry>> trees;  // by host
  std::vector<int> unindexed;
};
ShellIndex index_shell(std::span<const Surface> surfaces);

struct Ray {
  Vec3 origin{0.0}, direction{0.0};  // host space
};
// The surfaces that a shot may meet, ascending. Hosts without a ray are gone.
std::vector<int> candidates(const ShellIndex& index, const std::map<int, Ray>& rays, double reach);

}  // namespace tess::BvmPerformance
