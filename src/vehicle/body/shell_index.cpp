/*
 * Builds one box tree for each host and asks it which surfaces a line may meet. The answer is a
 * coarse choice by boxes, so the caller still has to test the surfaces themselves. Surfaces with
 * empty bounds bypass the trees and are in every answer.
 */
#include "vehicle/body/shell_index.hpp"

#include <algorithm>

namespace tess {

ShellIndex ShellIndex::of(std::span<const Surface> surfaces) {
  constexpr double MARGIN = 0.001;  // m
  ShellIndex index;
  std::map<int, std::vector<Entry>> hosts;
  for (int id = 0; id < int(surfaces.size()); ++id) {
    const Surface& surface = surfaces[id];
    // Ids are added in rising order, which the merge in candidates() relies on.
    if (surface.bounds.empty())
      index.unindexed.push_back(id);
    else
      hosts[surface.host].push_back({id, surface.bounds.grown(MARGIN)});
  }
  for (const auto& [host, entries] : hosts)
    index.trees.emplace(host, BoxTree(entries, [](const Entry& entry) { return entry.bounds; }));
  return index;
}

std::vector<int> ShellIndex::candidates(const std::map<int, Ray>& rays, double reach) const {
  std::vector<int> found;
  for (const auto& [host, ray] : rays) {
    const auto tree = trees.find(host);
    if (tree == trees.end()) continue;
    // The line ends here, so `reach` counts in lengths of `direction`.
    const Vec3 end = ray.origin + ray.direction * reach;
    const auto meets = [&](const Box& box) { return box.entry(ray.origin, end).has_value(); };
    tree->second.each(meets, [&](const Entry& entry) {
      if (meets(entry.bounds)) found.push_back(entry.id);
    });
  }
  // Trees yield ids in no set order; merging needs both lists sorted and keeps the result
  // ascending.
  std::ranges::sort(found);
  std::vector<int> all;
  all.reserve(found.size() + unindexed.size());
  std::ranges::merge(found, unindexed, std::back_inserter(all));
  return all;
}

}  // namespace tess
