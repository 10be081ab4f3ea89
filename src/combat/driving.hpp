#pragma once

// The player's hands on the driven vehicle: controls, aim and held triggers, once in
// every fixed step, and where the next round would land.

#include <optional>

#include "engine/physics/world.hpp"
#include "engine/scene/input.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class CombatScreen;

struct Triggers {
  bool machine_gun = false, salvo = false, fire = false;
};

class Driving {
 public:
  explicit Driving(CombatScreen& screen) : screen_(screen) {}

  // Buttons on the screen that are held down. Keys count beside them.
  struct Held {
    Vec2 stick{0.0};  // like Vehicle::controls
    Hold brake, fire, salvo, machine_gun;
  };
  Held held;

  void step(double seconds);
  // What goes on firing while triggers are held; to be called in every step.
  static void fire_automatic(Vehicle& vehicle, const Triggers& held);
  void toggle_engine();
  void toggle_free_look();
  bool pull_trigger(const InputEvent& event, bool may_begin);  // by the left mouse button; whether it did
  void driver_changed();

  struct Prediction {
    Vec3 point{0.0};
    int gun = 0;
  };
  const std::optional<Prediction>& predicted_impact() const { return predicted_; }
  std::optional<Vec3> aimed_at() const;  // what the sight rests on; nothing in the open
  void forget_prediction();

 private:
  void rest();  // nobody touches the controls
  void aim(int gun, double seconds);
  void predict(int gun, double seconds);
  void fire_held();

  CombatScreen& screen_;
  Ray ray_;
  RayHit hit_;
  std::optional<Prediction> predicted_;
  double prediction_delay_ = 0;
  double nudged_ = 0;  // s that the arrow keys turn the view
};

}  // namespace tess
