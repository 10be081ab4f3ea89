#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "engine/core/log.hpp"
#include "engine/core/value.hpp"

namespace tess {

// What a map is built from, read once in a run, on whichever thread asks first. Null, with a
// line in the log, when `read` tells a problem.
template <class Plan>
std::shared_ptr<const Plan> kept_plan(const std::string& map, std::string (Plan::*read)()) {
  static std::mutex mutex;
  static std::shared_ptr<const Plan> known;
  const std::lock_guard lock(mutex);
  if (known) return known;
  auto plan = std::make_shared<Plan>();
  if (const std::string problem = (*plan.*read)(); !problem.empty()) {
    Log::error(map + " cannot be built: " + problem);
    return nullptr;
  }
  return known = plan;
}

// Two numbers of a list, which are a place on the map or a size.
inline Vec2 point_of(const Array& list, std::size_t first = 0) {
  return {list.real(first), list.real(first + 1)};
}

}  // namespace tess
