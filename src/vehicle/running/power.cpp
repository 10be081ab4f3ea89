/*
 * Turns the stored fields of powertrain modules into working figures and checks whether those
 * fields are acceptable. An engine part with a family starts from a catalogue row that engine()
 * scales by size, displacement, rating and cylinders; a part without one goes through
 * legacy_engine(). primary_engine() picks the module that drives, and drive_profile() adds the
 * other old engines to it. Tanks, gearboxes and running gear are read the same way, with defaults
 * for absent fields, and valid_module() applies stricter rules than these readers. Nothing is kept
 * between calls; the tables are constant.
 */
#include "vehicle/running/power.hpp"

#include <algorithm>
#include <cmath>

#include "vehicle/design/checks.hpp"
#include "vehicle/design/module_kind.hpp"

namespace tess::Power {

// ---- Catalogue

const std::array<Gearbox, 3> GEARBOXES = std::to_array<Gearbox>({
    {"传统机械变速箱", {0.6, 0.37, 0.52}, 155, 4, 1, 0.94, 0.4, 0.31, "gear_mechanical", "传统"},
    {"自动变速箱", {0.68, 0.41, 0.67}, 211, 6, 2, 0.92, 0.49, 0.14, "gear_automatic", "冷战"},
    {"重型液力机械变速箱", {0.89, 0.48, 0.74}, 327, 5, 2, 0.95, 0.45, 0.21, "gear_heavy", "冷战"},
});

const std::array<Radiator, 2> RADIATORS = std::to_array<Radiator>({
    {"紧凑散热器", {0.75, 0.45, 0.22}, 51, 1.0, "cool_compact"},
    {"大型散热器", {0.99, 0.52, 0.31}, 96, 2.24, "cool_large"},
});

namespace {

constexpr std::string_view TRADITIONAL = "传统", COLD_WAR = "冷战";

// Power, mass and size are those of the usual cylinder count at middle levels. Zero cylinders
// marks a turbine, and only turbines have a spool above 0, which EngineProfile::turbine() relies
// on. idle_rate is L/h per kW.
struct Family {
  std::string_view key;  // also the name of its model
  Vec3 size;
  int cylinders;
  double mass, kw, torque, burn, idle_rate, density, heating;
  double idle_rpm, redline, starter, response, spool, decel;
  std::string_view sound, era;
};

// clang-format off
constexpr auto FAMILIES = std::to_array<Family>({
    // key              size                cyl  kg    kW   torque burn  idle   kg/L  heat  idle  redline start resp. spool decel sound
    {"v_gas",           {1.16, 0.69, 0.99},  8,  590, 252, 1.00, 0.44, 0.033, 0.75, 1.94,  730,  3150, 0.65, 5.8,  0,    0,    "v",               TRADITIONAL},
    {"v_diesel",        {1.19, 0.72, 1.07}, 12,  758, 310, 1.16, 0.32, 0.022, 0.84, 1.91,  590,  2400, 0.82, 4.9,  0,    0,    "diesel",          TRADITIONAL},
    {"radial_gas",      {1.16, 1.03, 0.73},  7,  515, 228, 0.97, 0.46, 0.034, 0.75, 1.92,  660,  2740, 0.76, 5.1,  0,    0,    "radial",          TRADITIONAL},
    {"inline_gas",      {0.78, 0.64, 1.01},  6,  448, 180, 0.94, 0.40, 0.028, 0.75, 1.53,  700,  2920, 0.52, 6.4,  0,    0,    "inline",          TRADITIONAL},
    {"inline_diesel",   {0.79, 0.69, 1.06},  6,  530, 192, 1.14, 0.31, 0.020, 0.84, 1.40,  610,  2530, 0.74, 5.4,  0,    0,    "inline_diesel",   TRADITIONAL},
    {"turbine_compact", {1.11, 0.75, 1.15},  0,  715, 665, 0.92, 0.49, 0.068, 0.81, 2.69, 4380,  9500, 0.77, 0.7,  3.4,  0.45, "turbine_compact", COLD_WAR},
    {"turbine_heavy",   {1.42, 0.92, 1.44},  0, 1120, 965, 0.95, 0.46, 0.071, 0.81, 3.25, 4100, 10000, 0.95, 0.58, 4.65, 0.37, "turbine_heavy",   COLD_WAR},
});
// clang-format on

const Family& family_row(std::string_view family, bool diesel) {
  // Designs store "inline" for both fuels, while the table has a row for each. An unknown family
  // falls back to the first row, so callers always get a valid reference.
  if (family == "inline") family = diesel ? "inline_diesel" : "inline_gas";
  const auto row = std::ranges::find(FAMILIES, family, &Family::key);
  return row == FAMILIES.end() ? FAMILIES[0] : *row;
}

// Engines of designs older than the families. What a row lacks is that of a family.
struct LegacyEngine {
  std::string_view name, family;
  Vec3 size;
  double mass, kw, burn, idle_fuel, density;
  double heat;  // °C/s per kW
  double torque, idle_rpm, redline;
};
constexpr auto LEGACY_ENGINES = std::to_array<LegacyEngine>({
    {"直列汽油", "inline", {1.0, 0.67, 1.05}, 490, 165, 0.42, 5.5, 0.75, 0.0084, 0.94, 700, 2920},
    {"V 型汽油", "v_gas", {1.18, 0.7, 0.95}, 620, 220, 0.47, 7.0, 0.75, 0.0097, 1.0, 730, 3150},
    {"柴油", "v_diesel", {1.26, 0.77, 1.12}, 790, 245, 0.32, 4.5, 0.84, 0.0074, 1.18, 590, 2400},
});
constexpr int LEGACY_MODEL = 1;
constexpr double LEGACY_MAX_KW = 1600;  // what the strongest family engine gives

// The last entry also caps the cylinder count of every family in engine(), so it has to stay the
// greatest number of all three lists.
constexpr auto V_CYLINDERS = std::to_array<int>({4, 6, 8, 10, 12, 16});
constexpr auto INLINE_CYLINDERS = std::to_array<int>({3, 4, 5, 6, 8});
constexpr auto RADIAL_CYLINDERS = std::to_array<int>({5, 7, 9});

int choice(const Dict& part, std::string_view key, int fallback, int count) {
  // The result indexes a table directly, so count has to be the size of that same table.
  return int(part[key].whole(fallback, 0, count - 1));
}

double legacy_kw(const Dict& part) {
  // The field "capacity" changes meaning with the module: kW here, litres for a tank, a factor on
  // leverage for a gearbox.
  return clamp(part.real("capacity"), 0, LEGACY_MAX_KW);
}

EngineProfile legacy_engine(const Dict& part) {
  const LegacyEngine& row = LEGACY_ENGINES[choice(part, "model", LEGACY_MODEL, LEGACY_ENGINES.size())];
  const double kw = legacy_kw(part);
  const double mixture = part.real("mixture", 1);
  // Only power beyond the row's own raises the cost: 330 kW from a 220 kW model gives 1 + 0.3 ×
  // 0.5 = 1.15 times the heat and load fuel, before the mixture.
  const double tuning = (1 + 0.3 * std::max(0.0, kw / row.kw - 1)) * mixture;  // cost of more than usual
  // The family must be loaded first, since the lines below overwrite it. Starter, response, sound,
  // art, era and cylinders remain those of the family.
  EngineProfile engine = engine_spec(row.family, false);
  engine.name = row.name;
  engine.size = row.size;
  engine.mass = row.mass;
  engine.kw = kw;
  // Torque follows 65% of the mixture's change: a mixture of 1.2 gives 1.13 times the torque.
  engine.torque = row.torque * (1 + 0.65 * (mixture - 1));
  engine.burn = row.burn;
  engine.density = row.density;
  engine.heating = kw * row.heat * tuning;
  engine.idle_rpm = row.idle_rpm;
  engine.redline = row.redline;
  engine.idle_fuel = row.idle_fuel;
  engine.load_fuel = kw * row.burn * tuning;
  engine.legacy = true;
  return engine;
}

}  // namespace

// ---- Engines

EngineProfile engine_spec(std::string_view family, bool diesel) {
  // Both fuel rates stay 0 here, because they depend on the final power; engine() and
  // legacy_engine() fill them in.
  const Family& row = family_row(family, diesel);
  EngineProfile engine;
  engine.size = row.size;
  engine.mass = row.mass;
  engine.kw = row.kw;
  engine.torque = row.torque;
  engine.burn = row.burn;
  engine.density = row.density;
  engine.heating = row.heating;
  engine.idle_rpm = row.idle_rpm;
  engine.redline = row.redline;
  engine.starter = row.starter;
  engine.spool = row.spool;
  engine.response = row.response;
  engine.decel = row.decel;
  engine.art = row.key;
  engine.sound = row.sound;
  engine.era = row.era;
  engine.cylinders = engine.usual_cylinders = row.cylinders;
  return engine;
}

// An absent level falls back to index 1, whose factor is 1.0, so a part with nothing but its
// family gets the row's own power, mass and size.
EngineProfile engine(const Dict& part) {
  if (!part.has("engine_family")) return legacy_engine(part);
  const std::string family = part.text("engine_family");
  const Family& row = family_row(family, part.flag("inline_diesel"));
  const double size = SIZE_LEVELS[choice(part, "engine_size", 1, SIZE_LEVELS.size())];
  const double displacement =
      DISPLACEMENT_LEVELS[choice(part, "displacement", 1, DISPLACEMENT_LEVELS.size())];
  const double rating = POWER_LEVELS[choice(part, "power_rating", 1, POWER_LEVELS.size())];

  EngineProfile engine = engine_spec(family, part.flag("inline_diesel"));
  engine.size *= size * std::pow(rating, 0.24) * std::pow(displacement, 0.26);
  double cylinders = 1;  // against the usual number
  // Turbines skip this block, which avoids dividing by zero cylinders and leaves the factor at 1.
  if (row.cylinders > 0) {
    engine.cylinders = int(part["cylinders"].whole(row.cylinders, 1, V_CYLINDERS.back()));
    cylinders = double(engine.cylinders) / row.cylinders;
    // A radial engine grows in diameter with more cylinders, the others in length. A v_gas with 12
    // instead of 8 has a factor of 1.5 and becomes 0.34 + 0.66 × 1.5 = 1.33 times as long.
    if (family == "radial_gas")
      engine.size *= Vec3(std::pow(cylinders, 0.35), std::pow(cylinders, 0.35), 1);
    else
      engine.size.z *= 0.34 + 0.66 * cylinders;
  }
  // A v_gas of the large size with all else usual gives 252 × 1.19^1.35, about 319 kW.
  engine.kw *= cylinders * std::pow(size, 1.35) * displacement * rating;
  engine.mass *=
      std::pow(cylinders, 0.7) * std::pow(size, 2.25) * std::pow(displacement, 0.81) * std::pow(rating, 0.62);
  engine.torque *= std::pow(displacement, 0.15);
  // Heat and fuel use the scaled power, so these lines have to follow the change of kw. Doubling
  // the power by cylinders alone raises heating only 2^0.77, about 1.71 times.
  engine.heating *= std::pow(engine.kw / row.kw, 0.77) * std::pow(rating, 0.2);
  engine.idle_fuel = engine.kw * row.idle_rate;
  // The last factor runs from 0.94 at the lowest rating level, 0.78, to 1.12 at the highest, 1.27;
  // the middle level gives about 1.02.
  engine.load_fuel = engine.kw * row.burn * (0.94 + 0.18 * clamp((rating - 0.78) / 0.49, 0, 1));
  return engine;
}

// Takes the family as designs store it, so the row keys "inline_gas" and "inline_diesel" yield an
// empty span. The spans point at constant arrays and stay valid.
std::span<const int> cylinder_choices(std::string_view family) {
  if (family == "v_gas" || family == "v_diesel") return V_CYLINDERS;
  if (family == "inline") return INLINE_CYLINDERS;
  if (family == "radial_gas") return RADIAL_CYLINDERS;
  return {};
}

Dict engine_config(std::string_view family, int rating, bool diesel) {
  Dict config{{"engine_family", family}, {"engine_size", 1.0}, {"power_rating", double(rating)}};
  if (family == "inline") config.set("inline_diesel", diesel);
  // Turbines get neither field, since valid_engine() refuses a turbine that has them.
  if (const int cylinders = family_row(family, diesel).cylinders; cylinders > 0) {
    config.set("cylinders", double(cylinders));
    config.set("displacement", 1.0);
  }
  return config;
}

// The first engine with a family wins at once, even over a stronger old one before it. Otherwise
// the strongest old engine is chosen, the earlier one on a tie; starting from −1 lets an engine of
// 0 kW count too.
int primary_engine(const Array& modules) {
  int strongest = -1;
  double most = -1;
  for (std::size_t i = 0; i < modules.size(); ++i) {
    const Dict part = modules.dict(i);
    if (module_kind(part) != ModuleKind::ENGINE) continue;
    if (part.has("engine_family")) return int(i);
    if (legacy_kw(part) <= most) continue;
    strongest = int(i);
    most = legacy_kw(part);
  }
  return strongest;
}

// main must be the index of an engine, so a −1 from primary_engine() has to be handled before the
// call. A family engine drives alone. Old engines add up power, fuel and heat, while speeds,
// response and the rest stay those of main.
EngineProfile drive_profile(const Array& modules, int main) {
  EngineProfile drive = engine(modules.dict(main));
  if (!drive.legacy) return drive;
  // Torque and density are averaged by power: 220 kW at 1.0 with 245 kW at 1.18 gives 509.1 / 465,
  // about 1.09.
  double torque = drive.torque * drive.kw, density = drive.density * drive.kw;
  for (std::size_t i = 0; i < modules.size(); ++i) {
    if (int(i) == main || module_kind(modules.dict(i)) != ModuleKind::ENGINE) continue;
    const EngineProfile other = engine(modules.dict(i));
    drive.kw += other.kw;
    drive.idle_fuel += other.idle_fuel;
    drive.load_fuel += other.load_fuel;
    drive.heating += other.heating;
    torque += other.torque * other.kw;
    density += other.density * other.kw;
  }
  // With no power at all the averages would be 0 / 0, so main keeps its own values.
  if (drive.kw > 0) {
    drive.torque = torque / drive.kw;
    drive.density = density / drive.kw;
  }
  return drive;
}

// ---- Fuel tanks

namespace {

// The order is that of TANK_NAMES and of the stored "tank_shape".
enum TankShape { RECTANGULAR, CYLINDRICAL, WEDGE };
constexpr double LITRES = 900;  // held by a cubic metre of tank

}  // namespace

int fuel_shape(const Dict& part) {
  return choice(part, "tank_shape", RECTANGULAR, TANK_NAMES.size());
}

double tank_limit(double scale) {
  // The scale applies to all three axes, hence the cube: 172.8 L at scale 1, 1382.4 L at scale 2.
  return TANK_SIZE.x * TANK_SIZE.y * TANK_SIZE.z * LITRES * scale * scale * scale;
}

double tank_scale(const Dict& part) {
  if (part.has("size_scale")) return part.real("size_scale", 1);
  // Without a stored scale, the tank grows until it holds its capacity: 345.6 L is twice the
  // standard volume and needs a scale of about 1.26. Smaller contents keep the standard size.
  return std::max(1.0, std::cbrt(part.real("capacity") / tank_limit(1)));
}

Vec3 fuel_size(const Dict& part) {
  return part.has("tank_size") ? part.vec3("tank_size", TANK_SIZE) : TANK_SIZE * tank_scale(part);
}

double tank_taper(const Dict& part) {
  return part.real("tank_taper", 0.52);
}

double fuel_capacity(const Dict& part) {
  const Vec3 size = fuel_size(part);
  const int shape = fuel_shape(part);
  // A cylinder fills π/4 of its box. A wedge narrows evenly towards the top, so it loses half its
  // taper: 0.52 leaves 0.74.
  const double filled = shape == CYLINDRICAL ? PI / 4 : shape == WEDGE ? 1 - tank_taper(part) / 2 : 1;
  return size.x * size.y * size.z * LITRES * filled;
}

double fuel_mass(const Dict& part) {
  // Mass grows with the square of the scale, as the sheet's area does.
  if (!part.has("tank_size")) return 46 * tank_scale(part) * tank_scale(part);
  const Vec3 size = fuel_size(part);
  // Half the surface of the box; the standard dimensions give 1.04 m² and so 9 + 44.5 = 53.5 kg
  // when rectangular.
  const double sheet = size.x * size.y + size.y * size.z + size.z * size.x;
  return 9 + sheet * 42.8 * (fuel_shape(part) == CYLINDRICAL ? 0.89 : 1);
}

// ---- Any powertrain module

std::vector<Box> module_bounds(const Dict& part, const Vec3& size) {
  constexpr int SLICES = 5;
  const int tank = module_kind(part) == ModuleKind::FUEL ? fuel_shape(part) : RECTANGULAR;
  const bool round = tank == CYLINDRICAL ||
                     (module_kind(part) == ModuleKind::ENGINE && part.is("engine_family", "radial_gas"));
  if (!round && tank != WEDGE) return {Box::around(Vec3(0.0), size)};

  std::vector<Box> slices;
  for (int k = 0; k < SLICES; ++k) {
    const double low = double(k) / SLICES, high = double(k + 1) / SLICES;  // shares of the height
    // Takes the height within the slice that is nearest the middle, where a circle is widest, so
    // each box encloses its part of the shape. The bottom slice gets −0.6 and a width of 0.8, the
    // middle one 0 and the full width. A wedge is widest at the lower edge of a slice.
    const double widest = 2 * clamp(0.5, low, high) - 1;
    const double width = round ? std::sqrt(1 - widest * widest) : 1 - tank_taper(part) * low;
    slices.push_back({{-size.x * width / 2, (low - 0.5) * size.y, -size.z / 2},
                      {size.x * width / 2, (high - 0.5) * size.y, size.z / 2}});
  }
  return slices;
}

const Gearbox& gearbox(const Dict& part) {
  return GEARBOXES[choice(part, "gearbox_model", 0, GEARBOXES.size())];
}

const Radiator& radiator(const Dict& part) {
  return RADIATORS[choice(part, "radiator_model", 0, RADIATORS.size())];
}

const Suspension& suspension(const Dict& running) {
  return SUSPENSIONS[choice(running, "layout_type", 0, SUSPENSIONS.size())];
}

const Wheel& wheel(const Dict& running, const Dict& wheel) {
  // The wheel's own style comes first; that of the running gear is only its fallback.
  return WHEELS[choice(wheel, "style", choice(running, "wheel_style", 0, WHEELS.size()), WHEELS.size())];
}

Transmission transmission(const Dict& running, double drive_radius, const Dict& part, bool legacy) {
  constexpr Vec2 GEAR_RANGE{3, 17};  // of the final drive
  const Gearbox& spec = gearbox(part);
  Transmission drive;
  drive.installed = !part.empty();
  const double ratio = clamp(running.real("gear", 9), GEAR_RANGE.x, GEAR_RANGE.y);
  // Leverage is 1 at a ratio of 9, a 0.43 m wheel and a capacity of 1. A ratio of 12 gives 1.33,
  // which lowers the default top speed from 10.8 to 8.1 m/s. drive_radius must be above 0.
  drive.leverage = ratio / 9 * 0.43 / drive_radius * clamp(part.real("capacity", 1), 0.75, 1.35);
  drive.speed = clamp(running.real("speed", 10.8) / drive.leverage, 2.5, 26);
  // Without a gearbox the defaults of Transmission stay: one forward gear and an efficiency of
  // 0.86. Reverse is still set below, from the fallback model.
  if (drive.installed) {
    drive.efficiency = spec.efficiency;
    drive.forward = int(part["forward_gears"].whole(spec.forward, 1, 8));
  }
  drive.reverse = int(part["reverse_gears"].whole(spec.reverse, 1, 3));
  // Each reverse gear beyond the model's own adds 0.055 to the share: the mechanical gearbox goes
  // from 0.4 to 0.51 with three.
  drive.reverse_speed = spec.reverse_speed + (drive.reverse - spec.reverse) * 0.055;
  drive.shift_time = spec.shift;
  // The fixed ratios apply only if the engine is old and the gearbox has neither newer field.
  drive.legacy = legacy && !part.has("gearbox_model") && !part.has("forward_gears");
  return drive;
}

// ---- Checks

namespace {

bool valid_engine(const Dict& part) {
  if (!part.has("engine_family"))
    return fits(part, std::array{Rule{"model", Rule::WHOLE, 0, 2, Rule::OPTIONAL}});
  const std::string family = part.text("engine_family");
  constexpr Rule LEVELS[]{{"engine_size", Rule::WHOLE, 0, 2}, {"power_rating", Rule::WHOLE, 0, 2}};
  // Checks against the stored family names, not the catalogue rows, so "inline_diesel" is refused
  // as a family.
  if (std::ranges::find(ENGINE_KEYS, family) == ENGINE_KEYS.end() || !fits(part, LEVELS)) return false;
  if (family == "inline" && part.has("inline_diesel") && part["inline_diesel"].kind() != Kind::BOOL)
    return false;

  const std::span<const int> cylinders = cylinder_choices(family);
  if (cylinders.empty()) return !part.has("cylinders") && !part.has("displacement");
  // Piston engines need both fields, and the count must be one on offer: engine() would compute a
  // V engine with 7 cylinders, but it fails here.
  return part["cylinders"].is_whole() && whole_within(part["displacement"], 0, 2) &&
         std::ranges::find(cylinders, part.whole("cylinders")) != cylinders.end();
}

bool valid_tank(const Dict& part) {
  constexpr Rule RULES[]{{"tank_shape", Rule::WHOLE, 0, 2, Rule::OPTIONAL},
                         {"tank_size", Rule::VEC3, TANK_MIN_AXIS, TANK_MAX_AXIS, Rule::OPTIONAL},
                         {"tank_taper", Rule::REAL, 0, 0.75, Rule::OPTIONAL}};
  if (!fits(part, RULES)) return false;
  const int shape = fuel_shape(part);
  // The other shapes came with explicit dimensions, so a scale or capacity alone is not enough for
  // them.
  if (shape != RECTANGULAR && !part.has("tank_size")) return false;
  const Vec3 size = fuel_size(part);
  // A cylinder's cross-section lies in x and y, and the π/4 in fuel_capacity() holds for a circle
  // only if both are equal.
  return shape != CYLINDRICAL || about_equal(size.x, size.y);
}

}  // namespace

bool valid_module(const Dict& part) {
  if (module_kind(part) == ModuleKind::ENGINE) return valid_engine(part);
  if (module_kind(part) == ModuleKind::FUEL) return valid_tank(part);
  if (module_kind(part) == ModuleKind::GEARBOX) {
    constexpr Rule RULES[]{{"gearbox_model", Rule::WHOLE, 0, 2, Rule::OPTIONAL},
                           {"forward_gears", Rule::WHOLE, 3, 8, Rule::OPTIONAL},
                           {"reverse_gears", Rule::WHOLE, 1, 3, Rule::OPTIONAL}};
    return fits(part, RULES);
  }
  // Modules of other kinds pass unchecked, as does a radiator without a model.
  return module_kind(part) != ModuleKind::RADIATOR || !part.has("radiator_model") ||
         whole_within(part["radiator_model"], 0, 1);
}

}  // namespace tess::Power
