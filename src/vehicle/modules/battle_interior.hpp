#pragma once

#include <cstdint>
#include <vector>

#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::BattleInterior {

// For every module: 1 when closed armour hides it, so that battles draw it cheaply. Remembered.
Shared<std::vector<std::uint8_t>> plan(const DesignContext& context);

}  // namespace tess::BattleInterior
