#pragma once

// A vehicle from above with all that can break in it, each part in the colour of its
// health. It points the way that the vehicle faces.

#include <map>
#include <vector>

#include "engine/ui/control.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

extern const Color HEALTH_COLORS[4];  // by damage_level()

class ConditionMap : public Control {
 public:
  ConditionMap();

  void show(Vehicle& vehicle);     // as it is now
  void set_compact(bool compact);  // only what matters most
  void fit_height(double room);    // as high as it wants to be, or as there is room

 private:
  using Outline = std::vector<Vec2>;  // x, z of the host's space

  void measure(Vehicle& vehicle);
  void draw(Canvas& canvas) override;

  Vec2 on_map(const Vec3& point) const;  // from vehicle space
  Outline footprint(const HitZone& zone) const;
  void draw_shape(Canvas& canvas, const Outline& shape, const Color& color, double fill, double rim) const;
  void draw_hosts(Canvas& canvas, bool turrets) const;
  void draw_running_gear(Canvas& canvas) const;
  void draw_links(Canvas& canvas, const Outline& strip) const;
  void draw_modules(Canvas& canvas) const;
  void draw_weapons(Canvas& canvas) const;
  void draw_crew(Canvas& canvas) const;
  void draw_nose(Canvas& canvas) const;
  double letter_size() const;
  void letter(Canvas& canvas, const Vec2& at, std::string_view text, const Color& color) const;
  bool aboard(const HitZone& zone) const;  // not thrown off with a turret
  Color health_color(const PartKey& key, double failure = Condition::PART_FAILS) const;

  Handle<Vehicle> vehicle_;
  std::map<int, Outline> outlines_;  // by host
  Rect bounds_;                      // of the hull and its running gear
  double heading_ = 0;               // rad, clockwise
  double scale_ = 1;                 // units a metre
  bool compact_ = true;
};

}  // namespace tess
