/*
 * Advances an engine's ignition, revolutions, heat and fuel in small time steps. update_ignition()
 * has to run before step(), because it refreshes the efficiency that heat and thirst are reckoned
 * from and carries a starting engine through its phases. step() then sets revolutions and phase,
 * next temperature and the output that heat leaves, and then drains the tanks, whose new sum
 * decides whether the engine dies. The power getters read what the last step left in the public
 * state.
 */
#include "vehicle/simulation/power_plant.hpp"

#include <algorithm>

#include "kernels/driving.hpp"

namespace tess {

namespace {

constexpr double SEIZES = 134, DAMAGES = 120;              // °C
constexpr double DAMAGE = 0.006, DAMAGE_BY_HEAT = 0.0012;  // health lost in a second; for each °C beyond
constexpr double WEAKEST_START = 0.08;                     // engine efficiency
constexpr double SHIFT_LOSS = 0.45;                        // of the power while a gear is changed
constexpr double IDLE_HEAT = 0.12;                         // of the heat at full load
constexpr double SICK_HEAT = 1.37, SICK_THIRST = 1.28;     // times what a whole engine gives off and drinks
constexpr double BURNING_LOSS = 1.55;                      // L/s out of a tank on fire
constexpr double STEADY_LOAD = 0.025, HIGH_LOAD = 0.75;    // what is heard as driving, and as toil
constexpr double PISTON_SLOWS = 4.8, TURBINE_DIES = 0.7;   // 1/s: how fast they turn down

}  // namespace

// The report and the condition are held by reference, and engine_ points into the report, so both
// must outlive this object. The fuel cells are copied, since they drain.
PowerPlant::PowerPlant(const Report& report, const Condition& condition)
    : fuel(report.fuel),
      fuel_cells(report.fuel_cells),
      report_(report),
      condition_(condition),
      engine_(report.engine_profile ? &*report.engine_profile : nullptr) {}

// ---- Ignition

bool PowerPlant::can_start() const {
  // Also the condition for staying on: update_ignition() asks it in every step and fails the
  // engine when it no longer holds.
  return usable && fuel > 0 && condition_.module_efficiency(report_.engine_index) > WEAKEST_START &&
         temperature < SEIZES;
}

bool PowerPlant::set_engine(bool enabled, bool ready) {
  if (enabled && !can_start()) return false;
  // Repeating an order changes nothing, so a running start delay isn't begun again, and `ready`
  // can't shorten it.
  if (ignition_on == enabled) return true;
  ignition_on = enabled;
  just_started = false;
  if (enabled) {
    phase = ready ? EnginePhase::IDLE : EnginePhase::STARTING;
    running = ready;
    ignition_delay = ready || !engine_ ? 0 : engine_->starter;
    if (ready) {
      has_run = true;
      rpm = engine_ ? engine_->idle_rpm : 0;
      response = turbine() ? 0.32 : 1;
      // Emitted last, so that listeners find the engine's state already set.
      caught.emit();
    }
  } else {
    running = false;
    load = fuel_lph = ignition_delay = 0;
    // With revolutions left, step() lets the engine run down and then sets OFF.
    phase = rpm > 1 ? EnginePhase::SHUTTING_DOWN : EnginePhase::OFF;
  }
  return true;
}

void PowerPlant::fail() {
  set_engine(false);
  // Must follow set_engine(), which would overwrite the phase. FAULT then stays while the engine
  // runs down.
  phase = EnginePhase::FAULT;
}

void PowerPlant::update_ignition(double seconds) {
  just_started = false;
  condition = condition_.module_efficiency(report_.engine_index);
  if (ignition_on && !can_start()) return fail();
  if (!ignition_on || running) return;
  ignition_delay = std::max(0.0, ignition_delay - seconds);
  if (ignition_delay > 0) return;
  // A turbine waits twice, for the starter and then for the spool; a piston engine catches after
  // the first delay.
  if (turbine() && phase == EnginePhase::STARTING) {
    phase = EnginePhase::SPOOLING;
    ignition_delay = engine_->spool;
    return;
  }
  phase = EnginePhase::IDLE;
  running = has_run = just_started = true;
  caught.emit();
}

// ---- Driving

void PowerPlant::shift_gear(int target, double seconds) {
  gear_shift = std::max(0.0, gear_shift - seconds);
  // False for neutral and for a change of direction, which therefore go through at once, even
  // during a shift.
  const bool same_way = target * gear > 0;
  if (target == gear || (gear_shift > 0 && same_way)) return;
  if (same_way && !report_.drive.legacy) gear_shift = report_.drive.shift_time;
  // Shifting up drops the revolutions by 9 %, say from 2000 to 1820.
  if (target > gear && gear > 0 && !turbine()) rpm *= 0.91;
  gear = target;
}

double PowerPlant::engine_power() const {
  return report_.power * condition_.module_efficiency(report_.engine_index);
}

double PowerPlant::radiator_output() const {
  double cooling = 0;
  for (const auto& [module, weight] : report_.radiator_weights)
    cooling += weight * condition_.module_efficiency(module);
  return cooling;
}

double PowerPlant::transmission_health() const {
  return report_.gearbox_index < 0 ? 1 : condition_.module_efficiency(report_.gearbox_index);
}

double PowerPlant::delivered_power(double transmission) const {
  if (!running || fuel <= 0) return 0;
  // The loss is full while at least 0.25 s of the shift is left, a factor of 0.55, and then fades:
  // with 0.1 s left the factor is 0.82.
  return engine_power() * report_.drive.efficiency * output * response * transmission *
         (1 - SHIFT_LOSS * clamp(gear_shift * 4, 0, 1));
}

void PowerPlant::step(double speed, double demand, std::span<const int> burning, double seconds) {
  load = running ? demand : 0;
  // Without a profile there are no revolutions or phases; the vehicle still cools, and its tanks
  // still leak and burn.
  if (!engine_) return update_power(speed, false, burning, seconds);

  bool slowing = false;
  if (turbine())
    run_turbine(seconds, slowing);
  else
    run_pistons(speed, seconds, slowing);
  if (!ignition_on && rpm < (turbine() ? 65 : 20)) {
    rpm = 0;
    if (phase == EnginePhase::SHUTTING_DOWN) phase = EnginePhase::OFF;
  }
  if (running) {
    // Slowing down comes first, but only under light load; otherwise the load alone decides.
    phase = slowing && load < 0.38 ? EnginePhase::DECELERATING
            : load > HIGH_LOAD     ? EnginePhase::HIGH_LOAD
            : load > STEADY_LOAD   ? EnginePhase::DRIVE
                                   : EnginePhase::IDLE;
  }
  // A spooling turbine already burns fuel and gives off heat before it counts as running.
  update_power(speed, running || phase == EnginePhase::SPOOLING, burning, seconds);
  // Has to come after update_power(), which sums up the fuel anew.
  if (ignition_on && fuel <= 0) fail();
  heat_damage(seconds);
}

void PowerPlant::run_turbine(double seconds, bool& slowing) {
  const double idle = engine_->idle_rpm / engine_->redline, rotor = rpm / engine_->redline;
  double target = 0;
  if (running) {
    // The exponent lifts small loads: with idle at 0.5 of the redline, a load of 0.25 aims at
    // about 0.72 instead of 0.63.
    target = lerp(idle, 1, std::pow(load, 0.6));
    slowing = rotor > target + 0.035;
  } else if (phase == EnginePhase::STARTING) {
    target = idle * 0.24;
  } else if (phase == EnginePhase::SPOOLING) {
    target = idle * 1.18;
  }
  const double rate = target >= rotor ? engine_->response : ignition_on ? engine_->decel : TURBINE_DIES;
  const Kernels::TurbineResponse turned = Kernels::turbine_response(rotor, target, rate, idle, seconds);
  rpm = turned.rotor * engine_->redline;
  response = turned.response;
}

void PowerPlant::run_pistons(double speed, double seconds, bool& slowing) {
  double target = 0;
  if (running) {
    const double ratio = Power::gear_ratio(report_.drive, gear);
    target = Power::rpm_target(*engine_, report_.drive, speed, ratio, load, gear != 0);
    slowing = rpm > target + 85;
  } else if (phase == EnginePhase::STARTING) {
    target = engine_->idle_rpm * 0.35;
  }
  rpm = lerp(rpm, target, ease(target > rpm ? engine_->response : PISTON_SLOWS, seconds));
  response = 1;
}

void PowerPlant::update_power(double speed, bool combustion, std::span<const int> burning, double seconds) {
  // At half load and half efficiency this is 0.56 × 1.185, about 0.66.
  const double heat = combustion ? (IDLE_HEAT + (1 - IDLE_HEAT) * load) * lerp(SICK_HEAT, 1, condition) : 0;
  temperature =
      Power::temperature_step(temperature, speed, heat, report_.heating, radiator_output(), seconds);
  output = Power::thermal_output(temperature);

  fuel_lph = 0;
  if (combustion && engine_) {
    fuel_lph = Power::fuel_rate(*engine_, load, output * response) * lerp(SICK_THIRST, 1, condition);
    if (phase == EnginePhase::SPOOLING) fuel_lph *= 0.38 + 0.46 * clamp(rpm / engine_->idle_rpm, 0, 1);
  }

  // What still works gives in proportion to what it holds; what leaks or burns loses more.
  double usable_fuel = 0;
  for (const auto& [module, cell] : fuel_cells)
    if (condition_.module_efficiency(module) > 0) usable_fuel += cell.liters;
  // The share that remains in every working tank. At 360 L/h for 1 s, 100 L keep 0.999: a tank of
  // 60 L gives 0.06 L and one of 40 L gives 0.04 L.
  const double left = usable_fuel > 0 ? std::max(0.0, 1 - fuel_lph * seconds / (3600 * usable_fuel)) : 0;
  fuel = 0;
  for (auto& [module, cell] : fuel_cells) {
    const bool works = condition_.module_efficiency(module) > 0;
    const double loss = cell.leak + (std::ranges::find(burning, module) != burning.end() ? BURNING_LOSS : 0);
    // A broken tank feeds no engine but goes on leaking and burning; none falls below zero.
    cell.liters = std::max(0.0, cell.liters * (works ? left : 1) - loss * seconds);
    if (works) fuel += cell.liters;
  }
}

void PowerPlant::heat_damage(double seconds) {
  // Cooling below 120 °C or stopping clears the count, so damage needs a full second of unbroken
  // heat.
  if (!running || temperature < DAMAGES) {
    overheat_tick_ = 0;
    return;
  }
  overheat_tick_ += seconds;
  if (overheat_tick_ < 1) return;
  overheat_tick_ = 0;
  // At 130 °C this is 0.006 + 10 × 0.0012 = 0.018.
  overheated.emit(DAMAGE + (temperature - DAMAGES) * DAMAGE_BY_HEAT);
}

double PowerPlant::fuel_mass() const {
  double liters = 0;
  // Broken tanks count as well, unlike in `fuel`: what is in them still weighs.
  for (const auto& [module, cell] : fuel_cells) liters += cell.liters;
  return liters * report_.fuel_density;
}

// Divided by fuel_mass() this gives the centre of the fuel; with empty tanks both are zero, so
// check before dividing.
Vec3 PowerPlant::fuel_moment() const {
  Vec3 moment{0.0};
  for (const auto& [module, cell] : fuel_cells) moment += cell.point * cell.liters;
  return moment * report_.fuel_density;
}

}  // namespace tess
