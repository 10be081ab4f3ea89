#pragma once

// What a side's running gear on tracks consists of: suspension, wheels and belt come and go.

#include "workshop/pages/running/track_gear.hpp"

namespace tess {

class TrackInstall {
 public:
  TrackInstall(Workshop& workshop, GearView& view) : editor_(workshop), view_(view) {}

  void draw();

 private:
  void spread_wheels();
  void toggle_suspension();
  void toggle_track();
  void remove_all();
  bool present(int side) const;  // anything of it

  Workshop& editor_;
  GearView& view_;
};

}  // namespace tess
