#pragma once

// What the workshop says of a compiled vehicle.

#include <string>

#include "vehicle/compiler/blueprint.hpp"

namespace tess::ReportText {

std::string generated(const Blueprint& made);  // all that matters, on a few lines
std::string overview(const Blueprint& made);   // mass, crew, rounds and power, a line each; needs a report

}  // namespace tess::ReportText
