#pragma once

// Gun stabilisers (modules) and rangefinders (accessories).

#include <array>
#include <string>
#include <string_view>

#include "engine/core/row_table.hpp"
#include "vehicle/design/module_kind.hpp"

namespace tess::FireControl {

inline constexpr std::string_view OPTICAL = "optical_rangefinder", LASER = "laser_rangefinder";
inline constexpr auto RANGERS = std::to_array<std::string_view>({OPTICAL, LASER});

struct RangerStats {
  double limit = 0;      // m
  double precision = 0;  // m, the step of a reading
  double refresh = 0;    // s
};
inline constexpr PerRow<RANGERS, RangerStats> RANGER_STATS({{480, 10, 0.95}, {850, 1, 0.3}});

int installed(const Dict& design, ModuleKind stabilizer, int gun);  // module, −1 for none
// A rangefinder's PartKey as text, for who has no built vehicle; damage and displays have the PartKey.
std::string key(int accessory);

}  // namespace tess::FireControl
