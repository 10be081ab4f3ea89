#pragma once

// What lies over the picture while somebody looks through a gun sight: its glass, the night
// or thermal picture, the reticle, a strip with compass and state, and keys. It only shows;
// the orders behind the keys are given to it.

#include <array>
#include <functional>

#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/simple.hpp"
#include "ui/kit/touch_action.hpp"
#include "vehicle/simulation/optics.hpp"

namespace tess {

class SightDisplay : public Control {
 public:
  struct Orders {
    std::function<void(Sights::Mode)> choose_mode;
    std::function<void(double factor)> zoom;
    std::function<void()> toggle_format;
    std::function<bool()> can_press;  // whether a finger may begin now
  };
  explicit SightDisplay(Orders orders);

  void show_device(const Optics::Sight* device);  // null hides everything
  void show_format();                             // the player's: a round eyepiece or a wide view

  struct Status {
    double magnification = 1;
    std::array<std::string, 3> faults;  // by mode; empty: it can be chosen
    double light_gain = 1;              // of night sights
    Vec2 limits{0.0};                   // ° of view
    double view = 0;                    // ° that the sight is set to
  };
  void show_status(const Optics::Sight& device, const Status& status);
  void show_bearing(double degrees);  // clockwise from north
  void show_aim(const Vec2& at);      // on the screen

  const Control& keys() const { return keys_; }
  void keep_keys_above(double y);  // what the battle tells may take several lines
  void reset_gestures();

 private:
  class Compass;
  class Reticle;
  void add_keys();
  void add_key(TouchAction& key, std::string_view tooltip);

  Orders orders_;
  ColorRect &vision_, &glass_;  // full-screen filters, the lower one first
  Reticle& reticle_;
  Panel &instrument_, &keys_;
  Compass* compass_ = nullptr;
  Label* readout_ = nullptr;
  std::array<TouchAction*, Sights::MODES.size()> modes_{};
  TouchAction *zoom_out_ = nullptr, *zoom_in_ = nullptr, *format_ = nullptr;
  std::vector<TouchAction*> actions_;
};

}  // namespace tess
