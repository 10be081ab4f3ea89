#pragma once

// The powertrain: specifications of engines, gearboxes, tanks and radiators, and
// the laws by which they run.

#include <array>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/core/geometry.hpp"
#include "engine/core/row_table.hpp"
#include "engine/core/value.hpp"

namespace tess {

struct EngineProfile {
  std::string_view name;  // engines of old designs only
  Vec3 size{0.0};         // m
  double mass = 0;        // kg
  double kw = 0;
  double torque = 1;
  double burn = 0;        // L/h per kW at full load
  double density = 0.76;  // kg/L of its fuel
  double heating = 0;     // °C/s at full heat load
  double idle_rpm = 0, redline = 0;
  double starter = 0;   // s
  double spool = 0;     // s; above 0 for gas turbines only
  double response = 0;  // 1/s at which speed follows its target
  double decel = 0;     // 1/s, turbines slowing down
  std::string_view art, sound, era;
  int cylinders = 0;                    // 0 for turbines
  int usual_cylinders = 0;              // of its family
  double idle_fuel = 0, load_fuel = 0;  // L/h at idle, and added at full load
  bool legacy = false;

  bool turbine() const { return spool > 0; }
};

struct Transmission {
  double leverage = 1;
  double speed = 0;  // m/s at most, 2.5 … 26
  double efficiency = 0.86;
  bool installed = false;  // there is a gearbox; ask this before `legacy`
  int forward = 1, reverse = 1;
  double reverse_speed = 0;  // share of `speed`
  double shift_time = 0;     // s
  bool legacy = false;       // four fixed ratios
};

}  // namespace tess

namespace tess::Power {

// ---- Catalogue

inline constexpr auto PARTS = std::to_array<std::string_view>({"engine", "gearbox", "fuel", "radiator"});
inline constexpr auto ENGINE_KEYS = std::to_array<std::string_view>(
    {"v_gas", "v_diesel", "radial_gas", "inline", "turbine_compact", "turbine_heavy"});
inline constexpr PerRow<ENGINE_KEYS, std::string_view> ENGINE_NAMES({"传统 V 型汽油", "传统 V 型柴油",
                                                                     "星型汽油", "直列汽油／柴油",
                                                                     "紧凑型燃气轮机", "大型燃气轮机"});
inline constexpr auto SIZE_NAMES = std::to_array<std::string_view>({"紧凑", "标准", "加大"});
inline constexpr auto POWER_NAMES = std::to_array<std::string_view>({"经济", "标准", "高输出"});
inline constexpr auto DISPLACEMENT_NAMES = std::to_array<std::string_view>({"小", "中", "大"});
inline constexpr PerRow<SIZE_NAMES, double> SIZE_LEVELS({0.84, 1.0, 1.19});
inline constexpr PerRow<POWER_NAMES, double> POWER_LEVELS({0.78, 1.0, 1.27});
inline constexpr PerRow<DISPLACEMENT_NAMES, double> DISPLACEMENT_LEVELS({0.84, 1.0, 1.19});

struct Gearbox {
  std::string_view name;
  Vec3 size{0.0};   // m
  double mass = 0;  // kg
  int forward = 1, reverse = 1;
  double efficiency = 1, reverse_speed = 0, shift = 0;
  std::string_view art, era;
};
extern const std::array<Gearbox, 3> GEARBOXES;

struct Radiator {
  std::string_view name;
  Vec3 size{0.0};
  double mass = 0;
  double cooling = 0;
  std::string_view art;
};
extern const std::array<Radiator, 2> RADIATORS;

struct Suspension {  // of tracked running gear, by `layout_type`
  std::string_view name;
  double spring = 1, damper = 1, travel = 1;
  double mass = 0;  // kg a wheel
};
inline constexpr auto SUSPENSIONS = std::to_array<Suspension>({{"扭杆悬挂", 1.0, 1.0, 1.0, 66},
                                                               {"弹簧转向架", 0.85, 1.25, 1.12, 94},
                                                               {"板簧悬挂", 1.24, 1.12, 0.78, 80}});

struct Wheel {  // classic road wheels, by `style`
  std::string_view name;
  double radius = 0;  // m
  double mass_scale = 1, width_scale = 1;
};
inline constexpr auto WHEELS = std::to_array<Wheel>(
    {{"中型冲压轮", 0.36, 1.0, 0.69}, {"小型辐条轮", 0.29, 0.82, 0.6}, {"大型双片轮", 0.45, 1.26, 0.88}});

inline constexpr auto TANK_NAMES = std::to_array<std::string_view>({"矩形油箱", "圆柱油箱", "斜面异形油箱"});
inline constexpr PerRow<TANK_NAMES, std::string_view> TANK_ART({"tank_rect", "tank_cyl", "tank_wedge"});
inline constexpr Vec3 TANK_SIZE{0.4, 0.6, 0.8};  // m
inline constexpr double TANK_MIN_AXIS = 0.16, TANK_MAX_AXIS = 2.4;

// ---- Modules

EngineProfile engine(const Dict& part);
EngineProfile engine_spec(std::string_view family, bool diesel);                   // the catalogue row alone
std::span<const int> cylinder_choices(std::string_view family);                    // none for turbines
Dict engine_config(std::string_view family, int rating = 1, bool diesel = false);  // fields of a new engine
int primary_engine(const Array& modules);                                          // −1 without one
EngineProfile drive_profile(const Array& modules, int main);  // old engines work together

double tank_scale(const Dict& part);
double tank_limit(double scale);  // L
int fuel_shape(const Dict& part);
Vec3 fuel_size(const Dict& part);  // m
double tank_taper(const Dict& part);
double fuel_capacity(const Dict& part);  // L
double fuel_mass(const Dict& part);      // kg of the empty tank

std::vector<Box> module_bounds(const Dict& part, const Vec3& size);  // centred boxes that follow its shape
const Gearbox& gearbox(const Dict& part);
const Radiator& radiator(const Dict& part);
const Suspension& suspension(const Dict& running);
const Wheel& wheel(const Dict& running, const Dict& wheel);
// `gearbox` may be empty; `legacy` is that of the engine profile.
Transmission transmission(const Dict& running, double drive_radius, const Dict& gearbox, bool legacy);
bool valid_module(const Dict& part);

// ---- Running. m/s forward positive, throttle −1 … 1, °C, seconds.

inline constexpr double AMBIENT = 24;

double fuel_rate(const EngineProfile& engine, double load, double output = 1);  // L/h
double cooling_need(double heating);                                            // that holds 102 °C
int gear_at(const Transmission& drive, double speed, double throttle);  // −1 first reverse, 1 first forward
double gear_ratio(const Transmission& drive, int gear);
double rpm_target(const EngineProfile& engine, const Transmission& drive, double speed, double ratio,
                  double load, bool engaged);
double temperature_step(double temperature, double speed, double load, double heating, double cooling,
                        double seconds);
double thermal_output(double temperature);  // share of the power left by heat

}  // namespace tess::Power
