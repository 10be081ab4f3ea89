#pragma once

// Which wheels of a wheeled chassis strike the hull, and the arches that free them.

#include <map>
#include <optional>
#include <utility>

#include "vehicle/design/context.hpp"
#include "vehicle/structure/free.hpp"

namespace tess::WheelClearance {

// (axle id, side) → how many points of its sweep lie inside the hull.
std::map<std::pair<int, int>, int> conflicts(const DesignContext& context);

// How far outward a wheel must move until it misses the hull: 0 when it does already, nothing when `most`
// doesn't get it there.
std::optional<double> way_out(const DesignContext& context, const Dict& axle, int side, double most);

struct Opening {
  Free::Mesh mesh;
  int created = 0, skipped = 0;
};
Opening opening(const Dict& hull, const Free::Mesh& mesh, const Array& axles, int style, double arc);

}  // namespace tess::WheelClearance
