#pragma once

// A guest at the controls of his vehicle, which lives on the host: what he holds down, and
// what he orders. The vehicle decides what comes of it, as for everybody.

#include "online/battle/battle_messages.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class RemoteDriver {
 public:
  using Time = std::int64_t;                  // ms of the clock
  static constexpr Time CONTROLS_LIFE = 400;  // without new ones the vehicle stops
  static constexpr Time ORDER_GAP = 20;       // what comes sooner is a flood
  static constexpr double AIM_REACH = 1400;   // m

  // ---- The controls. The latest ones count, in every step.

  void hold(const BattleMessages::Controls& controls, Time now) { held_ = {controls, now}; }
  void let_go() { held_.reset(); }  // the vehicle is lost
  void drive(Vehicle& vehicle, Time now) const;

  // ---- Orders. What the player is to hear of it:

  struct Answer {
    std::string caption;
    std::string_view voice;  // the crew's event
    bool linked = false;     // the guns are linked in another way now
  };
  Answer obey(Vehicle& vehicle, const BattleMessages::Action& order, Time now);

 private:
  struct Held {
    BattleMessages::Controls controls;
    Time since = 0;
  };
  std::optional<Held> held_;
  std::optional<Time> last_order_;
};

}  // namespace tess
