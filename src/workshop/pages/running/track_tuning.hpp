#pragma once

// "调校": the belt, the wheels at its ends, suspension and drive.

#include <array>

#include "engine/ui/controls/label.hpp"
#include "workshop/pages/running/track_gear.hpp"

namespace tess {

class TrackTuning {
 public:
  explicit TrackTuning(Workshop& workshop) : editor_(workshop) {}

  void draw();
  void refresh();  // what the belts have become

 private:
  void draw_shoes();
  void draw_wheel_style();

  Workshop& editor_;
  std::array<Handle<Label>, 2> belts_;
};

}  // namespace tess
