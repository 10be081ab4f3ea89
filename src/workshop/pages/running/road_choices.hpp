#pragma once

// Choices about the wheels of a wheeled vehicle that are made for one and for all alike.

#include <functional>
#include <string_view>
#include <vector>

#include "engine/core/value.hpp"

namespace tess {

class Workshop;

namespace RoadChoices {

// Pictures of the tyres; `shown` is the wheel whose tyre is marked.
void draw_tires(Workshop& editor, std::string_view title, const Dict& shown,
                std::function<void(int tire)> choose);
// Sets the type on all of these axles, with its usual length and travel; the first is shown.
void draw_suspension(Workshop& editor, const std::vector<Dict>& axles);

}  // namespace RoadChoices
}  // namespace tess
