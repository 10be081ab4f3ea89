#pragma once

// Autocannons: guns with an `auto` sub-record, with one or two barrels.

#include <array>
#include <string_view>
#include <vector>

#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/rounds.hpp"

namespace tess::Auto {

inline constexpr auto PATTERNS = std::to_array<std::string_view>(
    {"德制 · 侧置供弹座", "美制 · 上置供弹座", "英制 · 外侧圆肩机匣", "苏制 · 斜置供弹座"});
inline constexpr auto FEEDS = std::to_array<std::string_view>({"弹匣", "弹链", "弹夹"});
inline constexpr auto MODES = std::to_array<std::string_view>({"同时射击", "交替射击", "仅左侧", "仅右侧"});
inline constexpr auto AMMO =
    std::to_array<RoundKind>({RoundKind::AP, RoundKind::HE, RoundKind::APDS, RoundKind::AP_TRACER});

Dict defaults();  // a fresh `auto` sub-record
bool valid(const Dict& gun);

Vec3 receiver(const Dict& gun);                       // m
std::vector<double> lane_positions(const Dict& gun);  // x of the barrels, left first; 0 for any other gun
Transform feed_pose(const Dict& gun, int lane);       // gun frame
int room(const Dict& gun);                            // rounds that its kind of feed holds at most, a lane
int capacity(const Dict& gun);                        // rounds a lane
Vec3 feed_size(const Dict& gun, int rounds, double cartridge_length = 0);
GunProfile profile(const Dict& gun, double length);  // barrel length in m

}  // namespace tess::Auto
