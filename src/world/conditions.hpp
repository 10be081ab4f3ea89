#pragma once

// Kinds of weather and times of day. Their numbers are stored and sent.

#include <array>

namespace tess {

enum class WeatherKind { CLEAR, RAIN, STORM, OVERCAST_SKY, FOG };
inline constexpr std::array WEATHER_NAMES = {"晴天", "大雨", "雷雨", "阴天", "雾天"};
inline constexpr std::array WEATHER_KEYS = {"clear", "rain", "storm", "overcast", "fog"};

enum class TimeOfDay { NOON, DUSK, NIGHT };
inline constexpr std::array TIME_NAMES = {"正午", "黄昏", "夜晚"};
inline constexpr std::array TIME_KEYS = {"noon", "dusk", "night"};

}  // namespace tess
