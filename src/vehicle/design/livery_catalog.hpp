#pragma once

// Liveries: paint schemes read from the catalogue file, and the design's choice
// among them (`vehicle_livery`).

#include <array>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/core/color.hpp"
#include "engine/core/value.hpp"

namespace tess::LiveryCatalog {

inline constexpr std::string_view FIELD = "vehicle_livery";
inline constexpr std::string_view PATH = "assets/vehicles/camouflage/";
inline constexpr std::string_view CLASSIC = "";  // the vehicle's own colours
inline constexpr auto SERIES = std::to_array<std::pair<std::string_view, std::string_view>>(
    {{"B", "英制"}, {"A", "美制"}, {"S", "苏制／俄制"}, {"D", "德制"}, {"C", "C系"}});
inline constexpr auto ERAS = std::to_array<std::string_view>(
    {"二战早期", "二战中期", "二战后期", "冷战早期", "冷战中期", "冷战后期", "现代"});
inline constexpr auto USES = std::to_array<std::pair<std::string_view, std::string_view>>(
    {{"factory", "出厂风格"}, {"standard", "制式风格复刻"}, {"theater", "战区外观复刻"}});
inline constexpr auto WEAR = std::to_array<std::string_view>({"全新出厂", "正常服役", "长期服役"});

struct Preset {
  std::string id, name, description;
  std::string series;   // key of SERIES
  int era = 0;          // index of ERAS
  std::string use;      // key of USES
  std::string pattern;  // "solid" or a mask's name
  std::vector<Color> colors;
  double meters = 1;  // size of a pattern tile on the vehicle
};
const std::vector<Preset>& presets();  // in the file's order; read once
const Preset* find(std::string_view id);

Dict config(const Dict& design);
std::string selection(const Dict& configured, int host);  // the livery that a host shows
std::string title(std::string_view id);
std::string thumbnail(std::string_view id);
void set_config(Dict design, const Dict& configured);
bool validate(Dict design);  // also stores `wear` as a whole number

}  // namespace tess::LiveryCatalog
