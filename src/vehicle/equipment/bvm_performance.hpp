#pragma once

// A faster way to trace shots at two reference vehicles: a tree over their armour
// surfaces, and coarser collision volumes.

#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "vehicle/armor/composite_armor.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::BvmPerformance {

bool matches(const DesignContext& context);  // it is one of the references; remembered

// Convex point sets that stand in for a casing run.
std::vector<std::vector<Vec3>> contact_shapes(const Composite::Run& run, bool compact = false);

// An armour surface as the 3D model files it; its id is its place in the list.
struct Surface {
  int host = 0;
  Box bounds;  // host space; empty when it moves by itself, then it is never indexed
};
struct Node {
  Box bounds;
  std::vector<int> surfaces;  // of a leaf
  std::unique_ptr<Node> left, right;
};
struct ShellIndex {
  std::map<int, Node> trees;  // by host
  std::vector<int> unindexed;
};
ShellIndex index_shell(std::span<const Surface> surfaces);

struct Ray {
  Vec3 origin{0.0}, direction{0.0};
};
std::vector<int> candidates(const ShellIndex& index, const std::map<int, Ray>& by_host, double reach);

}  // namespace tess::BvmPerformance
