#pragma once

// A button of the battle display that acts for as long as it is held: fire, brake, smoke.
// It takes its finger before the controls get it, so that several can be held at once.
//
//   auto& fire = hud.add<TouchAction>("fire", "开火");
//   fire.pushed.connect(this, &Hud::begin_fire);
//   fire.released.connect(this, &Hud::end_fire);

#include <functional>
#include <optional>

#include "engine/ui/controls/button.hpp"

namespace tess {

class TouchAction : public Button {
 public:
  explicit TouchAction(std::string_view text = {});

  Signal<> pushed, released;  // in turn

  std::function<bool()> can_begin;  // may a finger press it? Without it always
  void reset();                     // takes it from the finger that holds it

 protected:
  bool pointer(const Pointer& event) override;
  Sides mark_room() const override { return {-8, 0, -8, 0}; }  // text may run into the box's margins

 private:
  void shown() override;
  void raw_input(InputEvent& event) override;
  void hold(int finger);
  void use_plain_press(bool down);
  void set_pushed(bool pushed);

  std::optional<int> finger_;  // that holds it
  bool pushed_ = false;
};

}  // namespace tess
