#pragma once

// Engine, gears, heat and fuel of one vehicle. It knows nothing of the road: whoever
// drives tells it the speed and how much is asked of the engine.

#include <map>
#include <span>

#include "engine/scene/signal.hpp"
#include "vehicle/compiler/blueprint.hpp"
#include "vehicle/design/engine_phase.hpp"
#include "vehicle/simulation/condition.hpp"

namespace tess {

class PowerPlant {
 public:
  PowerPlant(const Report& report, const Condition& condition);

  Signal<> caught;            // the engine runs from now on
  Signal<double> overheated;  // once a second: the share of its health that the engine loses

  // ---- Ignition

  bool can_start() const;
  // Whether the engine now is as wanted. `ready` starts it at idle at once.
  bool set_engine(bool enabled, bool ready = false);
  void update_ignition(double seconds);  // first in every step of a vehicle that may drive

  // ---- Driving

  void shift_gear(int target, double seconds);  // −1 first reverse, 0 neutral, 1 first forward
  void step(double speed, double demand, std::span<const int> burning, double seconds);  // demand 0 … 1

  double engine_power() const;                        // kW
  double radiator_output() const;                     // cooling
  double transmission_health() const;                 // 0 … 1; 1 without a gearbox
  double delivered_power(double transmission) const;  // kW at the drive
  bool turbine() const { return engine_ && engine_->turbine(); }
  const EngineProfile* engine() const { return engine_; }  // null when there is none

  // ---- State, also written by a peer's copy

  bool usable = true;  // to be set: it has an exhaust and the vehicle is no wreck
  bool ignition_on = false, running = false, has_run = false;
  bool just_started = false;  // in this very step
  EnginePhase phase = EnginePhase::OFF;
  double ignition_delay = 0;  // s
  double rpm = 0, load = 0;   // load 0 … 1
  double condition = 1;       // the engine's efficiency
  double response = 0;        // of a turbine, 0 … 1
  double output = 1;          // share of the power that heat leaves
  double temperature = 47;    // °C
  int gear = 0;
  double gear_shift = 0;  // s left of the current shift

  double fuel = 0;                     // L in tanks that still work
  double fuel_lph = 0;                 // L/h
  std::map<int, FuelCell> fuel_cells;  // by module; `leak` in L/s
  double fuel_mass() const;            // kg in all tanks
  Vec3 fuel_moment() const;            // kg·m, vehicle space

 private:
  void run_turbine(double seconds, bool& slowing);
  void run_pistons(double speed, double seconds, bool& slowing);
  void update_power(double speed, bool combustion, std::span<const int> burning, double seconds);
  void heat_damage(double seconds);
  void fail();

  const Report& report_;
  const Condition& condition_;
  const EngineProfile* engine_;
  double overheat_tick_ = 0;
};

}  // namespace tess
