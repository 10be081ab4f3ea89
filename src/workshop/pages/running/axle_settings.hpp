#pragma once

// The selected axle of a wheeled vehicle, and the selected wheel of it: `selected` of the
// workshop is the axle's place in the road gear, `side` the wheel.

#include <string_view>

#include "engine/core/value.hpp"

namespace tess {

class Workshop;

class AxleSettings {
 public:
  explicit AxleSettings(Workshop& workshop) : editor_(workshop) {}

  void draw();
  void add();
  void remove();

  Dict axle() const;  // empty without one
  Dict wheel() const;
  void set_wheel(std::string_view key, const Value& value);  // both of the axle while they are in step
  void move_wheel(int axis, double to);                      // its middle, vehicle space

 private:
  void draw_actions();
  void draw_axle();
  void draw_side();
  void draw_wheel();
  void draw_colors();
  void draw_tire_size();
  void axle_slider(std::string_view key, std::string_view title, double step, std::string_view unit);
  void wheel_slider(std::string_view key, std::string_view title, double step, std::string_view unit);

  void duplicate();
  void install(const Dict& axle, std::string_view said);
  void move_outside();
  Dict road() const;

  Workshop& editor_;
};

// Where another axle finds room: in the widest gap, else behind the last one.
double next_axle_place(const Array& axles, double clearance);

}  // namespace tess
