/*
 * Derives a gun's performance, barrel shape, mechanism sizes and recoil motion from its stored
 * settings. family() reads the template and pattern() picks the row of factors to go with it; the
 * other functions scale reference values by calibre and barrel length and apply those factors.
 * gun_profile() is the entry that sends machine guns and autocannons to their own modules and main
 * guns through the formulas here.
 */
#include "vehicle/weapons/arms.hpp"

#include <algorithm>
#include <cmath>

#include "engine/core/row_table.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mg.hpp"

namespace tess::Arms {

// ---- Patterns of main guns

// clang-format off
const std::array<Pattern, 5> PATTERNS = std::to_array<Pattern>({
    // name      root  tube  muzzle breech recoil mass  speed impulse stroke handling  recovery kick   return
    {"德制母胚", {1.50, 1.05, 1.34}, 0, 1, 1.00, 1.00, 1, 1, 1, {1.00, 0.023, 2.35}},
    {"英制母胚", {1.25, 1.17, 1.02}, 0, 0, 0.92, 1.05, 1, 1, 1, {0.83, 0.011, 2.85}},
    {"苏制母胚", {1.68, 1.22, 1.05}, 1, 2, 1.10, 0.96, 1, 1, 1, {1.16, 0.037, 1.82}},
    {"美制母胚", {1.36, 1.04, 1.18}, 1, 1, 0.98, 0.99, 1, 1, 1, {1.04, 0.020, 2.08}},
    {"法系母胚", {1.23, 0.86, 1.10}, 2, 2, 0.91, 1.03, 1, 1, 1, {0.89, 0.014, 3.04}},
});

namespace {

constexpr Pattern SMOOTHBORE{"抽烟器式滑膛炮", {1.31, 1.12, 1.03}, 1, 1, 1.08, 1.16, 1.08, 0.94, 0.93, {0.88, 0.017, 2.47}};
constexpr Pattern HOWITZER{"双筒摇架榴弹炮", {1.67, 1.23, 1.16}, 2, 1, 1.13, 0.69, 0.77, 1.23, 1.23, {1.25, 0.042, 1.94}};
// clang-format on

// Radius factors of the barrel shapes 1 … 3; shape 0 is the pattern's own.
constexpr auto SHAPES =
    std::to_array<std::array<double, 3>>({{1.1, 1.1, 1.0}, {1.38, 0.78, 0.86}, {1.65, 1.07, 1.4}});

// The gun at which the power laws equal 1, so coefficients below read as its values: a reload of
// 4.6 + 2.2 = 6.8 before handling, for example.
constexpr double REFERENCE_MM = 75, REFERENCE_BARREL = 2.85;  // m

constexpr PerRow<BREECHES, Vec3> BREECH_SIZES({{0.26, 0.3, 0.32}, {0.39, 0.24, 0.34}, {0.32, 0.29, 0.42}});
constexpr PerRow<RECUPERATORS, Vec3> RECOIL_SIZES({{0.22, 0.19, 0.45},
                                                   {0.43, 0.17, 0.39},
                                                   {0.38, 0.15, 0.28}});

// Sizes are for the reference calibre; mechanism_size() scales them. Only rifled guns have
// variants, the other families use one size whatever `variant` says.
Vec3 standard_size(GunFamily family, Mechanism part, int variant) {
  const bool breech = part == Mechanism::BREECH;
  switch (family) {
    case GunFamily::SMOOTHBORE:
      return breech ? Vec3(0.42, 0.31, 0.43) : Vec3(0.46, 0.21, 0.52);
    case GunFamily::HOWITZER:
      return breech ? Vec3(0.43, 0.35, 0.39) : Vec3(0.55, 0.24, 0.54);
    case GunFamily::RIFLED:
      break;
  }
  return breech ? BREECH_SIZES[variant] : RECOIL_SIZES[variant];
}

GunProfile main_gun_profile(const Dict& gun) {
  const Pattern& make = pattern(gun);
  const double size = gun.real("size"), c = size / REFERENCE_MM;
  const double l = barrel_length(gun) / REFERENCE_BARREL;
  const auto [root, tube, muzzle] = tube_radii(gun);
  // Sum of squared radii stands for the barrel's cross-section, about 1 at the reference: 75 mm
  // with a 26 mm wall and the first pattern gives 0.99, hence a mass near 297.
  const double steel = (root * root + tube * tube + muzzle * muzzle) / 0.021;

  GunProfile profile;
  profile.mass = (65 * c + 235 * steel * l) * make.mass;
  profile.caliber = size;
  profile.speed = clamp(MAIN_GUN_BASE_SPEED * std::pow(l, 0.32) * std::pow(c, -0.1) * make.speed, 35, 220);
  profile.pierce = 111 * std::pow(c, 0.84) * std::pow(l, 0.39) * make.speed;
  profile.impulse = 490 * std::pow(c, 1.55) * std::pow(l, 0.37) * make.impulse;
  profile.stroke = clamp((0.13 + 0.095 * c * l) * make.stroke, 0.14, 0.55);
  profile.reload = (4.6 + 2.2 * round_bulk(gun)) * make.handling;
  profile.depression = gun.real("depression");
  profile.elevation = gun.real("elevation");
  profile.family = family(gun);
  profile.handling = make.handling;
  profile.allowed_ammo = ammo_types(gun);
  return profile;
}

}  // namespace

// The template outranks `profile`, which counts only for rifled guns and is held to the table's
// range. The reference is to a constant, so callers may keep it.
const Pattern& pattern(const Dict& gun) {
  switch (family(gun)) {
    case GunFamily::SMOOTHBORE:
      return SMOOTHBORE;
    case GunFamily::HOWITZER:
      return HOWITZER;
    case GunFamily::RIFLED:
      break;
  }
  return PATTERNS[gun["profile"].whole(0, 0, PATTERNS.size() - 1)];
}

Dict gun_defaults() {
  return {{"profile", 0.0}, {"shape", 0.0}, {"wall", 26.0}};
}

GunFamily family(const Dict& gun) {
  if (gun.is("cannon_template", "smoothbore")) return GunFamily::SMOOTHBORE;
  if (gun.is("cannon_template", "howitzer")) return GunFamily::HOWITZER;
  return GunFamily::RIFLED;
}

void set_template(Dict gun, GunFamily family) {
  if (family == GunFamily::RIFLED) {
    // Rifled is stored as the absence of the key. Returning here leaves the gun's dimensions as
    // they were, unlike the other two families, which bring their own.
    gun.remove("cannon_template");
    return;
  }
  gun.set("cannon_template", FAMILIES[family]);
  if (family == GunFamily::SMOOTHBORE) {
    gun.merge({{"size", 112.0}, {"calibers", 48.0}, {"wall", 25.0}, {"elevation", 27.0}});
  } else {
    gun.merge(
        {{"size", 108.0}, {"calibers", 24.0}, {"wall", 22.0}, {"elevation", 74.0}, {"depression", -8.0}});
  }
}

double howitzer_stand(const Dict& gun) {
  // A howitzer without the flag counts as elevated. The stand is 0.9 at 108 mm, the calibre its
  // template sets.
  if (family(gun) != GunFamily::HOWITZER || !gun.flag("elevated_mount", true)) return 0;
  return 0.9 * std::pow(gun.real("size") / 108, 0.61);
}

RecoilTiming timing(const Dict& gun) {
  return pattern(gun).timing;
}

int mechanism(const Dict& gun, Mechanism part) {
  const bool breech = part == Mechanism::BREECH;
  const Pattern& make = pattern(gun);
  // The gun's own choice comes first, then the pattern's. The range 0 to 2 must match the three
  // rows of the size tables that this indexes.
  return int(
      gun[breech ? "breech_variant" : "recoil_unit_variant"].whole(breech ? make.breech : make.recoil, 0, 2));
}

double mechanism_scale(const Dict& gun) {
  return std::pow(gun.real("size", REFERENCE_MM) / REFERENCE_MM, 0.64);
}

Vec3 mechanism_size(const Dict& gun, Mechanism part) {
  return standard_size(family(gun), part, mechanism(gun, part)) * mechanism_scale(gun);
}

std::array<double, 3> tube_radii(const Dict& gun) {
  const std::int64_t shape = gun["shape"].whole(0, 0, SHAPES.size());
  std::array<double, 3> radii = shape > 0 ? SHAPES[shape - 1] : pattern(gun).steps;
  // Outer radius in metres, half the bore plus the wall: 75 mm and 26 mm give 0.0375 + 0.026 =
  // 0.0635, which the three factors then scale.
  const double base = gun.real("size") * 0.0005 + gun.real("wall", 26) * 0.001;
  for (double& radius : radii) radius *= base;
  return radii;
}

double barrel_length(const Dict& gun) {
  // `calibers` takes precedence over a plain `length` in metres: 48 calibres of 112 mm make 5.376
  // m.
  return gun.has("calibers") ? gun.real("calibers") * gun.real("size") * 0.001 : gun.real("length");
}

double round_bulk(const Dict& gun) {
  return std::pow(gun.real("size") / REFERENCE_MM, 1.42) *
         std::pow(barrel_length(gun) / REFERENCE_BARREL, 0.1);
}

GunProfile gun_profile(const Dict& gun) {
  // These two must be tested before the main gun formulas, since family() would take them for
  // rifled guns when they carry no template.
  if (is_machine_gun(gun)) return MG::profile(gun);
  if (is_autocannon(gun)) return Auto::profile(gun, barrel_length(gun));
  return main_gun_profile(gun);
}

CyclePose cycle_pose(const Cycle& cycle, double elapsed, double reload) {
  // The recoil rises to full stroke at `peak`, then runs back until `recovery`. The lower bounds
  // keep both spans above zero, even when recovery comes before the peak. With a peak of 0.038,
  // recovery at 1 and a curve of 2, half the return has passed at 0.519 and a quarter of the
  // stroke is left.
  const double peak = std::max(0.038, cycle.kick_hold);
  const double returned = clamp((elapsed - peak) / std::max(0.05, cycle.recovery - peak), 0, 1);
  // The clamp above keeps the base of the power from going negative, as a fractional exponent
  // needs. The second value is back at 0 when the reload ends, having begun to fall at 65% of it.
  return {cycle.stroke * smoothstep(0, peak, elapsed) * std::pow(1 - returned, cycle.return_curve),
          smoothstep(0.07, 0.2, elapsed) * (1 - smoothstep(0.65 * reload, reload, elapsed))};
}

}  // namespace tess::Arms
