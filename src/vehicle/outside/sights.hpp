#pragma once

// Gun sights: accessories for day, night and thermal view.

#include <array>
#include <string>
#include <string_view>

#include "engine/core/kind_table.hpp"
#include "engine/core/math.hpp"

namespace tess::Sights {

enum class Mode { DAY, NIGHT, THERMAL };
inline constexpr PerKind<Mode, std::string_view> MODES({"昼间", "夜视", "热像"});
inline constexpr auto OPTICAL =
    std::to_array<std::string_view>({"opt01", "opt02", "opt03", "opt04", "opt05", "opt06"});
inline constexpr auto NIGHT = std::to_array<std::string_view>({"nv01", "nv02", "nv03"});
inline constexpr auto THERMAL = std::to_array<std::string_view>({"th01", "th02", "th03"});
inline constexpr std::string_view LEGACY = "legacy";  // the day sight that some periscopes give a gun
inline constexpr std::string_view PATH = "assets/sight_devices/", PART = "sight_device";
inline constexpr double MIN_SCALE = 0.55, MAX_SCALE = 1.65;

bool contains(std::string_view kind);  // the twelve devices
Mode mode(std::string_view kind);
bool powered(std::string_view kind);  // fails without the vehicle's electrics
int style(std::string_view kind);     // reticle
int profile(std::string_view kind);   // look of the night or thermal picture
Vec2 zoom(std::string_view kind);     // narrowest and widest field of view, °
// A sight's PartKey as text, for who has no built vehicle; damage and displays have the PartKey.
std::string key(int accessory);

}  // namespace tess::Sights
