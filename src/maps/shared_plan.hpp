#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "engine/core/log.hpp"
#include "engine/core/value.hpp"

namespace tess {

// What a map is built from: read on whichever thread asks first, and gone with the last who holds
// it. Null, with a line in the log, when `read` tells a problem.
template <class Plan>
std::shared_ptr<const Plan> shared_plan(const std::string& map, std::string (Plan::*read)()) {
  static std::mutex mutex;
  static std::weak_ptr<const Plan> known;
  const std::lock_guard lock(mutex);
  if (std::shared_ptr<const Plan> plan = known.lock()) return plan;
  const auto plan = std::make_shared<Plan>();
  if (const std::string problem = (*plan.*read)(); !problem.empty()) {
    Log::error(map + " cannot be built: " + problem);
    return nullptr;
  }
  known = plan;
  return plan;
}

// Two numbers of a list, which are a place on the map or a size.
inline Vec2 point_of(const Array& list, std::size_t first = 0) {
  return {list.real(first), list.real(first + 1)};
}

}  // namespace tess
