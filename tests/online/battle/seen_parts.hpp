#pragma once

#include <string>

#include "combat/display/readouts.hpp"
#include "engine/core/text.hpp"

namespace tess {

// What everybody may read of a vehicle's parts. Only its own player hears how long a crew is stunned, repairs
// or changes seats.
inline std::string seen_parts(Vehicle& vehicle) {
  const auto stun = std::exchange(vehicle.condition.stun, {});
  const auto work = std::exchange(vehicle.work.mode, BattleWork::NONE);
  const auto jobs = vehicle.crew_change.jobs;
  for (auto& [seat, job] : vehicle.crew_change.jobs) job.left = 0;
  std::string text;
  for (const Label::Part& part : Readouts::parts(vehicle)) text += Text::replace(part.text, "\n", " ");
  vehicle.condition.stun = stun;
  vehicle.work.mode = work;
  vehicle.crew_change.jobs = jobs;
  return text;
}

}  // namespace tess
