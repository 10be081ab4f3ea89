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

  // What would be a smudge in the picture of a thermal sight is written over it.
  struct Name {
    std::string text;
    Vec2 middle;
    double size;  // of its letters
    Color color;
  };
  void show_names(std::vector<Name> names);

  const Control& keys() const { return keys_; }
  // What the battle tells may take several lines. The keys make room, and then stay there, so that
  // they don't slip away from under a finger.
  void keep_keys_above(double y);
  void reset_gestures();

 private:
  class Compass;
  class Reticle;
  class Names;
  void add_keys();
  void place_keys(double up);
  void add_key(TouchAction& key, std::string_view tooltip);

  Orders orders_;
  ColorRect& vision_;  // full-screen filters, the lower one first
  Names& names_;
  ColorRect& glass_;
  Reticle& reticle_;
  Panel &instrument_, &keys_;
  Compass* compass_ = nullptr;
  Label* readout_ = nullptr;
  std::array<TouchAction*, Sights::MODES.size()> modes_{};
  TouchAction *zoom_out_ = nullptr, *zoom_in_ = nullptr, *format_ = nullptr;
  std::vector<TouchAction*> actions_;
  double keys_up_ = 0;  // from the screen's lower edge
};

}  // namespace tess
