#pragma once

// The catalogue of decorations: stowage and personal things hung on the vehicle.

#include <array>
#include <span>
#include <string>
#include <string_view>

#include "engine/core/math.hpp"
#include "engine/core/row_table.hpp"

namespace tess {

// A row of the accessory tables.
struct AccessoryKind {
  std::string_view kind, name;
  Vec3 size{0.0};   // m
  double mass = 0;  // kg
};

}  // namespace tess

namespace tess::Decor {

inline constexpr auto GROUPS = std::to_array<std::string_view>(
    {"classic", "ww2", "cold_war", "modern", "engineering", "camouflage", "personal"});
inline constexpr PerRow<GROUPS, std::string_view> TITLES({"经典装饰", "二战装饰", "冷战装饰", "现代装饰",
                                                          "维修工具", "战场伪装", "个性化物资"});

extern const std::array<std::string_view, 12> LEGACY;  // their rows stand in Addons::EXISTING
extern const std::array<AccessoryKind, 62> NEW;        // dec013 … dec074
std::span<const std::string_view> kinds();             // all 74 in catalogue order

inline constexpr auto ORIGINAL_MODELS =
    std::to_array<std::string_view>({"crate", "net"});  // with looks of their own

bool has(std::string_view kind);
int number(std::string_view kind);
int group(std::string_view kind);
std::string stem(std::string_view kind);
std::string model_file(std::string_view kind, bool far = false);
std::string card_file(std::string_view kind);

bool support(std::string_view kind);        // it can carry other decorations
bool flexible(std::string_view kind);       // antennas and flags that sway
bool track_stowage(std::string_view kind);  // drawn as a row of track shoes

}  // namespace tess::Decor
