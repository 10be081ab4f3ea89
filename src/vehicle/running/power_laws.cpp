#include <array>
#include <cmath>

#include "vehicle/running/power.hpp"

namespace tess::Power {

namespace {

// The engine gives its full power up to HOT, and the least at HOT + HOT_SPAN.
constexpr double HOT = 102, HOT_SPAN = 32;  // °C
// Share of its excess temperature that an engine loses a second, alone and for each unit of cooling.
constexpr double SELF_COOLING = 0.014, RADIATOR_COOLING = 0.016;

}  // namespace

double fuel_rate(const EngineProfile& engine, double load, double output) {
  const double share = engine.turbine() ? std::pow(clamp(load, 0, 1), 0.81) : load;
  return engine.idle_fuel + engine.load_fuel * share * output;
}

double cooling_need(double heating) {
  constexpr double AIRFLOW = 0.82;  // at 4.95 m/s
  return std::max(0.0, (heating / (HOT - AMBIENT) - SELF_COOLING) / (RADIATOR_COOLING * AIRFLOW));
}

int gear_at(const Transmission& drive, double speed, double throttle) {
  if (throttle < -0.07) {
    if (speed > 0.2) return -1;  // it still rolls forward
    const double share = std::abs(speed) / (drive.speed * drive.reverse_speed);
    return -1 - std::min(drive.reverse - 1, int(share * drive.reverse));
  }
  if (!drive.installed) return 1;
  const double share = std::abs(speed) / drive.speed;
  if (drive.legacy) return 1 + (share > 0.24) + (share > 0.48) + (share > 0.73);
  return std::min(1 + int(share * drive.forward), drive.forward);
}

double gear_ratio(const Transmission& drive, int gear) {
  constexpr std::array<double, 4> LEGACY_RATIOS{1.56, 1.33, 1.15, 1.0};
  const auto spread = [&](double first, double last, int gears) {
    const int step = std::min(std::abs(gear), gears) - 1;  // a peer may claim any gear
    return lerp(first, last, double(step) / std::max(1, gears - 1));
  };
  if (gear == 0 || !drive.installed) return 1;
  if (gear < 0) return spread(1.32, 0.91, drive.reverse);
  if (drive.legacy) return LEGACY_RATIOS[std::min<std::size_t>(gear, LEGACY_RATIOS.size()) - 1];
  return spread(1.62, 1.0, drive.forward);
}

double rpm_target(const EngineProfile& engine, const Transmission& drive, double speed, double ratio,
                  double load, bool engaged) {
  constexpr double SHAFT = 60 * 9 / (TAU * 0.43);  // rpm per m/s of a 0.43 m wheel behind a 9:1 drive
  if (!engaged) return engine.idle_rpm;
  const double shaft = std::abs(speed) * SHAFT * drive.leverage * ratio;
  const double slip = lerp(790, 215, clamp(std::abs(speed) / 6, 0, 1)) * load;
  return clamp(std::max(shaft, engine.idle_rpm) + slip, engine.idle_rpm, engine.redline);
}

double temperature_step(double temperature, double speed, double load, double heating, double cooling,
                        double seconds) {
  const double airflow = 0.6 + 0.4 * clamp(std::abs(speed) / 9, 0, 1);
  const double loss = (temperature - AMBIENT) * (SELF_COOLING + cooling * RADIATOR_COOLING * airflow);
  return std::max(AMBIENT, temperature + (heating * load - loss) * seconds);
}

double thermal_output(double temperature) {
  return 1 - 0.85 * clamp((temperature - HOT) / HOT_SPAN, 0, 1);
}

}  // namespace tess::Power
