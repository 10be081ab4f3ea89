#pragma once

// "逐轮": the wheels of one side of a running gear on tracks, each by itself.

#include "workshop/pages/running/track_install.hpp"
#include "workshop/pages/running/wheel_details.hpp"

namespace tess {

class TrackWheelTab {
 public:
  TrackWheelTab(Workshop& workshop, GearView& view, WheelPicker& picker)
      : editor_(workshop), view_(view), install_(workshop, view), details_(workshop, view, picker) {}

  void draw();

 private:
  void draw_road_wheels();
  void draw_size(Dict wheel);
  void draw_place(Dict wheel);
  void add_wheel();

  Workshop& editor_;
  GearView& view_;
  TrackInstall install_;
  WheelDetails details_;
};

}  // namespace tess
