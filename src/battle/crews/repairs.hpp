#pragma once

// What a crew repairs in the middle of a battle: what it needs to drive, see and shoot, one part at a
// time, so that it can look round in between. Lenses and smoke tubes can wait for the workshop.

#include "vehicle/simulation/vehicle.hpp"

namespace tess::Repairs {

struct Needs {
  bool moves = true;                              // at all
  bool drives = true, sees = true, armed = true;  // well enough
  bool rounds = true;                             // left for its guns
};

std::optional<PartKey> next(const Vehicle& tank, const Needs& now);  // nothing: it is fit, or past repair

}  // namespace tess::Repairs
