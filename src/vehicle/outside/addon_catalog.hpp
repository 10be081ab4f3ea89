#pragma once

// Every kind of accessory with its name, size and mass.

#include "vehicle/design/decor.hpp"

namespace tess::Addons {

extern const std::array<AccessoryKind, 34> EXISTING;
std::span<const AccessoryKind> specs();            // EXISTING, then the decorations of Decor::NEW
const AccessoryKind* spec(std::string_view kind);  // null when unknown
inline constexpr auto EXHAUSTS =
    std::to_array<std::string_view>({"exhaust_straight", "exhaust_twin", "exhaust_box", "exhaust_stack",
                                     "exhaust_recessed", "exhaust_turbine", "exhaust_swan"});
bool is_exhaust(std::string_view kind);

}  // namespace tess::Addons
