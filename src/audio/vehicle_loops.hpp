#pragma once

// Running gear of the vehicle that the player drives: belts or tyres, the ground under them,
// brakes, gears and gun drives. Of other vehicles only single sounds are heard.

#include <array>

#include "audio/fading_loop.hpp"
#include "audio/vehicle_facts.hpp"

namespace tess {

class FieldAudio;

class VehicleLoops : public Node3D {
 public:
  VehicleLoops(FieldAudio& mixer, RunningSpec spec, std::function<void(RunningState&)> now);

 private:
  void frame(double seconds) override;
  FadingLoop loop(std::string_view name, const Vec3& at, double reach);
  double turn_belts(double seconds);  // and how firmly they stand on the ground
  void click_pins(std::size_t side, double load, double seconds);
  void roll_over_ground(double speed, double support, double seconds);
  void feel_bumps(double seconds);
  void aim(double seconds);
  void cue(std::string_view name, const Vec3& at, double decibels, double pitch, double reach);

  Handle<FieldAudio> mixer_;
  RunningSpec spec_;
  std::function<void(RunningState&)> now_;
  RunningState state_;
  std::vector<FadingLoop> belts_;  // of each side
  FadingLoop tires_;
  std::array<FadingLoop, 4> surfaces_;
  FadingLoop scrub_, brakes_, transmission_, traverse_, elevate_;

  int last_gear_ = 0;
  double bump_pause_ = 0.75;            // s
  std::vector<double> since_last_pin_;  // m, of each side
};

}  // namespace tess
