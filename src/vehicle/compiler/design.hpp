#pragma once

// The design: the one record that describes a vehicle. It is stored as JSON and
// sent between players, so its keys and units are a file format. Numbers are
// written as reals, points as lists of three.

#include <array>
#include <span>
#include <string_view>

#include "engine/core/kind_table.hpp"
#include "engine/core/math.hpp"
#include "engine/core/value.hpp"

namespace tess::Design {

inline constexpr int VERSION = 33;
inline constexpr auto HULL_NAMES =
    std::to_array<std::string_view>({"轻型坦克", "中型坦克", "重型坦克", "自由建造"});

Dict blank();
Dict hull_template(int index);  // 0 … 3, as HULL_NAMES

// Default fields that new and old records take; fresh copies.
Dict profile_defaults();  // of a hull
Dict running_defaults();
Dict gun_mount_defaults();  // of the single guns of very old designs

// ---- How the player's controls drive the guns

inline constexpr std::string_view CONTROL_FIELD = "weapon_controls";  // absent while all is at its default
enum class WeaponLink { INDEPENDENT, AIM, FIRE };
inline constexpr PerKind<WeaponLink, std::string_view> WEAPON_LINK_NAMES({"独立控制", "瞄准联动",
                                                                          "开火联动"});

struct ControlSpeed {
  double traverse = 100, elevation = 100;  // percent of the rated speed
};
ControlSpeed control_speed(const Dict& design);
void set_control_speed(Dict design, int axis, double percent);  // 0 traverse, 1 elevation
void set_weapon_link(Dict design, WeaponLink link, std::span<const int> guns);
bool decode_weapon_controls(Dict design);  // false when malformed; drops guns that are gone

}  // namespace tess::Design
