#pragma once

// The wheels of a running gear on tracks one by one: how a side arranges them, and the model,
// size and finish of the one that is shown.

#include <functional>
#include <string_view>

#include "engine/core/value.hpp"
#include "workshop/pages/running/track_gear.hpp"

namespace tess {

class WheelPicker;

class WheelDetails {
 public:
  WheelDetails(Workshop& workshop, GearView& view, WheelPicker& picker)
      : editor_(workshop), view_(view), picker_(picker) {}

  void draw_placement();
  void draw_road(Dict wheel);
  void draw_fixed();  // a sprocket, idler or roller

 private:
  using Write = std::function<void(std::string_view key, const Value& value)>;  // none removes the key

  void draw_model(const Dict& wheel, int slot);
  void draw_finish(const Dict& wheel, const Write& write);
  void draw_disc_layout(const Dict& wheel, const Write& write);
  void draw_fixed_size(const Dict& wheel, const Write& write);
  void write_fixed(std::string_view key, const Value& value);

  Workshop& editor_;
  GearView& view_;
  WheelPicker& picker_;
};

}  // namespace tess
