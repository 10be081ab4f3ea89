#pragma once

// Sky, sun, air and ground of a map by weather and time of day, with rain, wind and
// thunder where the weather has them.
//
//   auto& weather = screen.add<Weather>("Weather");
//   weather.ground_wetness_changed.connect(this, &Battle::wet_vehicles);
//   weather.set_conditions(WeatherKind::STORM, TimeOfDay::DUSK);
//   weather.configure(map, camera, [this] { return looks_through_a_sight(); });

#include <functional>
#include <string>

#include "engine/render/camera.hpp"
#include "engine/render/light_nodes.hpp"
#include "engine/render/particles.hpp"
#include "world/conditions.hpp"
#include "world/field_landscape.hpp"
#include "world/rain_mixer.hpp"

namespace tess {

class Weather : public Node3D {
 public:
  Weather();

  // ---- To be set before the first conditions

  bool effects_allowed = true;  // without them it is wet and dark, but no drop falls
  Vec2 wind_direction;          // unit length, as (x, z)

  // Once, when this node and the map are in the tree. What has been chosen shows then.
  void configure(Landscape& map, const Camera& camera, std::function<bool()> is_in_vehicle = {});
  void set_conditions(WeatherKind kind, TimeOfDay time);
  void activate_effects();

  WeatherKind weather() const { return kind_; }
  TimeOfDay moment() const { return time_; }
  double ground_wetness() const { return wetness_; }  // 0 dry … 1
  std::string description() const;                    // "雷雨 · 夜晚"

  Signal<double> ground_wetness_changed;

 private:
  void frame(double seconds) override;

  void light();
  void start_effects();
  void make_lightning();
  void make_rain();
  void make_thunder();
  void start_rain();
  void stop_effects();
  void move_rain();
  void thunder_and_lightning(double seconds);
  void draw_bolt();

  WeatherKind kind_ = WeatherKind::CLEAR;
  TimeOfDay time_ = TimeOfDay::NOON;
  double wetness_ = 0;

  // ---- What it is bound to

  Handle<Landscape> map_;
  Handle<const Camera> camera_;
  Handle<SunNode> sun_;
  EnvironmentRef air_;
  std::function<bool()> is_in_vehicle_;
  struct {
    double fog_density = 0;
    bool fog = false, shadows = false;
  } dry_;  // as the map was built

  // ---- Effects; sounds are made when first needed

  Particles* drops_ = nullptr;
  RainMixer* sounds_ = nullptr;
  SoundPlayer* thunder_ = nullptr;
  MeshNode* bolt_ = nullptr;
  double gust_clock_ = 0;                          // s of rain
  double next_flash_ = 0;                          // s
  double flash_left_ = 0;                          // s
  double thunder_delay_ = -1;                      // s; negative: none is on its way
  double sunlight_ = 0, fill_ = 0, exposure_ = 1;  // without a flash
};

}  // namespace tess
