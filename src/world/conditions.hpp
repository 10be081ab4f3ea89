#pragma once

// Kinds of weather and times of day. Their numbers are stored and sent.

#include <cstdint>
#include <numbers>

#include "engine/core/kind_table.hpp"
#include "engine/core/random.hpp"

namespace tess {

enum class WeatherKind { CLEAR, RAIN, STORM, OVERCAST_SKY, FOG };
inline constexpr PerKind<WeatherKind, const char*> WEATHER_NAMES({"晴天", "大雨", "雷雨", "阴天", "雾天"});
inline constexpr PerKind<WeatherKind, const char*> WEATHER_KEYS({"clear", "rain", "storm", "overcast",
                                                                 "fog"});

enum class TimeOfDay { NOON, DUSK, NIGHT };
inline constexpr PerKind<TimeOfDay, const char*> TIME_NAMES({"正午", "黄昏", "夜晚"});
inline constexpr PerKind<TimeOfDay, const char*> TIME_KEYS({"noon", "dusk", "night"});

struct Conditions {
  WeatherKind weather = WeatherKind::CLEAR;
  TimeOfDay time = TimeOfDay::NOON;
  double wind = 0;  // radians
};

// What a battle's seed brings on a map that offers so many kinds of weather.
inline Conditions drawn_conditions(std::uint32_t seed, int weather_count) {
  Random chance(std::uint64_t{seed} + 2381);
  Conditions drawn;
  drawn.weather = WeatherKind(chance.whole(0, weather_count - 1));
  drawn.time = TimeOfDay(chance.whole(0, count_kinds<TimeOfDay>() - 1));
  drawn.wind = chance.real(-std::numbers::pi, std::numbers::pi);
  return drawn;
}

}  // namespace tess
