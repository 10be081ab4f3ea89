#pragma once

// "装配": a whole running gear on tracks at once, and what all its wheels share.

#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/label.hpp"
#include "workshop/pages/running/track_gear.hpp"

namespace tess {

class WheelPicker;

class TrackAssembly {
 public:
  TrackAssembly(Workshop& workshop, GearView& view, WheelPicker& picker)
      : editor_(workshop), view_(view), picker_(picker) {}

  void draw();
  void generate();  // whatever either side lacks to drive on

 private:
  void draw_group();  // number, size and spacing of the road wheels
  void draw_belt();
  void set_count(double count);
  void show_status();

  Workshop& editor_;
  GearView& view_;
  WheelPicker& picker_;
  Handle<Label> status_;
  Handle<Button> generate_;
};

}  // namespace tess
