#pragma once

// Which wheels of a wheeled chassis strike the hull, and the arches that free them.

#include <map>
#include <utility>

#include "vehicle/design/context.hpp"
#include "vehicle/structure/free.hpp"

namespace tess::WheelClearance {

// (axle id, side) → how many points of its sweep lie inside the hull.
std::map<std::pair<int, int>, int> conflicts(const DesignContext& context);

struct Opening {
  Free::Mesh mesh;
  int created = 0, skipped = 0;
};
Opening opening(const Dict& hull, const Free::Mesh& mesh, const Array& axles, int style, double arc);

}  // namespace tess::WheelClearance
