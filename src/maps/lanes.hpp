#pragma once

#include <string>
#include <vector>

#include "engine/core/value.hpp"

namespace tess {

// The ways through a map, as its plan lists them.
struct Lanes {
  struct Route {
    double width;          // m
    std::vector<int> way;  // numbers of nodes
  };
  std::vector<Vec2> nodes;
  std::vector<Route> routes;

  std::string read(const Dict& layout);  // what is wrong; empty when all is well
};

}  // namespace tess
