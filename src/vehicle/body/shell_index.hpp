#pragma once

// Finds the few faces or tiles of a vehicle's armour that a line may meet: a tree over those of each host.

#include <map>
#include <span>
#include <vector>

#include "engine/core/box_tree.hpp"

namespace tess {

struct ShellIndex {
  struct Surface {  // its id is its place in the list
    int host = 0;
    Box bounds;  // host space; empty when it moves by itself, then every line has to try it
  };
  static ShellIndex of(std::span<const Surface> surfaces);

  struct Ray {
    Vec3 origin{0.0}, direction{0.0};  // host space
  };
  // The surfaces that a line may meet, ascending. Hosts without a ray are gone.
  std::vector<int> candidates(const std::map<int, Ray>& rays, double reach) const;

  struct Entry {
    int id = 0;
    Box bounds;  // a little larger than the surface's
  };
  std::map<int, BoxTree<Entry>> trees;  // by host
  std::vector<int> unindexed;
};

}  // namespace tess
