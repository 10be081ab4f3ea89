// Rain, wind and thunder.

#include <cmath>

#include "engine/core/math.hpp"

#include "sounds/outdoors.hpp"
#include "sounds/recording.hpp"
#include "sounds/sounds.hpp"

namespace tess {

namespace {

constexpr double SECONDS = 6;

struct Rain {
  const char* name;
  double loudness;
  double low, high;  // of all the drops far off
  Ring::Scatter near;
  double level;
};
constexpr Rain RAINS[] = {
    {"weather_rain", -19, 700, 7500, {1500, 7000, 300}, 0.35},
    {"weather_rain_soft", -21, 250, 2600, {400, 2600, 400}, 0.5},
    {"weather_rain_hard", -21, 900, 8000, {1500, 8000, 500}, 0.7},
};

void make_rain(const Rain& rain, int number) {
  Random random(600 + number);
  Ring sound = Ring::noise(SECONDS, random, rain.low, rain.high);
  const Wander squall(random, 5);
  sound.shape([&](double t) { return 1 + 0.15 * squall(t); });
  Ring drops(SECONDS);
  drops.scatter(random, rain.near);
  sound.mix(drops, rain.level);
  sound.save(rain.name, rain.loudness);
}

// It drums on the plates over one's head.
void make_rain_on_metal() {
  constexpr double BLOWS = 190;
  Random random(610);
  Ring drums(SECONDS);
  for (int i = 0; i < int(BLOWS * SECONDS); ++i) {
    const double pitch = std::exp(0.12 * normal(random));
    drums.add(body({380 * pitch, 690 * pitch, 1130 * pitch, 1820 * pitch, 2960 * pitch}, 90, 22),
              random.real(0, SECONDS), std::exp(0.6 * normal(random)));
  }
  drums.set_power();
  drums.mix(Ring::noise(SECONDS, random, 900, 7000), 0.4);
  drums.save("weather_rain_metal", -21);
}

// Pressure, then suction, over `width` seconds around `at`.
void add_wave(Samples& to, double at, double width, double level) {
  const auto first = std::size_t(std::max(0.0, at - 4 * width) * SOUND_RATE);
  const auto last = std::min(to.size(), std::size_t((at + 4 * width) * SOUND_RATE));
  for (std::size_t i = first; i < last; ++i) {
    const double x = (double(i) / SOUND_RATE - at) / width;
    to[i] -= level * x * std::exp(-x * x / 2);
  }
}

// A crooked line of air bursts apart from the ground to the clouds. Each piece is heard
// when its sound arrives: the near ones first and sharp, the far ones late and dull.
void make_thunder() {
  constexpr int PIECES = 1500;
  constexpr double FOOT = 400, STEP = 3.2, SOUND_SPEED = 340;
  Recording sound(620);
  Random& random = sound.random;
  Samples thunder(std::size_t(13 * SOUND_RATE));
  Vec3 at(FOOT, 0, 0), lean(0, 1, 0);
  for (int i = 0; i < PIECES; ++i) {
    // It keeps its way for a while, then turns.
    if (i % 24 == 0) lean = normalized(Vec3(normal(random), 0.75 + 0.35 * random.real(), normal(random)));
    at += lean * (STEP * random.real(0.3, 1.9) / std::max(0.35, lean.y));
    const double distance = length(at);
    // The heavy part of a wave lasts; its sharp front is lost on the way.
    const double level = FOOT / distance * random.real(0.4, 1);
    const double middle = (distance - FOOT) / SOUND_SPEED + 0.01;
    const double dull = 0.35 / (130 + 7000 * std::exp(-(distance - FOOT) / 330));  // s
    add_wave(thunder, middle, std::hypot(dull, 0.0007), level);
    add_wave(thunder, middle, dull, 0.3 * level);
  }
  sound.add(thunder);
  sound.press(1.6);
  sound.save("weather_thunder", -1);
}

}  // namespace

void make_weather() {
  int number = 0;
  for (const Rain& rain : RAINS) make_rain(rain, number++);
  make_rain_on_metal();
  make_thunder();
  Random random(611);
  wind(8, random, 370, 0.85).save("weather_wind_gust", -21);
}

}  // namespace tess
