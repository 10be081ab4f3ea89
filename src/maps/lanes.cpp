/*
 * Fills `nodes` before `routes`, since the numbers in a route are checked against how many nodes
 * there are.
 */
#include "maps/lanes.hpp"

namespace tess {

std::string Lanes::read(const Dict& layout) {
  for (const Value& entry : layout.array("nodes")) nodes.push_back(entry.vec2());
  for (const Value& entry : layout.array("routes")) {
    const Array row = entry.array();
    Route& route = routes.emplace_back(Route{row.real(0), {}});
    for (const Value& node : row.array(1)) {
      const std::int64_t number = node.whole(-1);
      // With 4 nodes, 0 to 3 pass; comparing before the cast keeps large numbers from being cut
      // short.
      if (number < 0 || number >= std::int64_t(nodes.size())) return "a route leads nowhere";
      route.way.push_back(int(number));
    }
  }
  return nodes.empty() ? "it has no lanes" : "";
}

}  // namespace tess
