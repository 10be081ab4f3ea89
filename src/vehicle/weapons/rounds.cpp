// Which rounds there are, who may load them, and the record of a fired one.

#include <algorithm>
#include <cmath>

#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mg.hpp"

namespace tess::Arms {

namespace {

struct Label {
  std::string_view key, name;
};
constexpr std::array<Label, 14> LABELS{{
    // in the order of RoundKind
    {"AP", "穿甲弹"},
    {"APCBC", "被帽风帽穿甲弹"},
    {"APCR", "硬芯穿甲弹"},
    {"HE", "高爆弹"},
    {"HEAT", "破甲弹"},
    {"APDS", "脱壳穿甲弹"},
    {"APFSDS", "尾翼稳定脱壳穿甲弹"},
    {"HESH", "碎甲弹"},
    {"SMOKE", "炮射烟幕弹"},
    {"APHE", "被帽穿甲榴弹"},
    {"AP_TRACER", "穿甲曳光弹"},
    {"MG", "普通弹"},
    {"MG_AP", "穿甲弹"},
    {"MG_TRACER", "曳光弹"},
}};
constexpr std::string_view MIX_NAME = "混装弹药";

// A round of 75 mm. Speed, penetration and impulse are factors on the gun's figures.
struct Row {
  double speed, flight_mass, drag, pen, damage, impulse;
  std::string_view color;
  bool tracer;
  std::string_view flight_art;
};
// clang-format off
constexpr std::array<Row, 10> ROUNDS{{
    // speed kg   drag   pen   damage impulse
    {1.00, 4.4, 0.050, 1.00, 36, 1.00, "fff3a2", false, ""},       // AP
    {0.97, 4.9, 0.032, 1.12, 43, 1.09, "f6c967", true,  ""},       // APCBC
    {1.28, 2.6, 0.087, 1.48, 21, 0.87, "ebfafc", true,  ""},       // APCR
    {0.77, 4.2, 0.076, 0.19, 31, 0.95, "ff9851", false, "he"},     // HE
    {0.83, 4.8, 0.066, 1.33, 51, 0.91, "ffd9a9", false, "heat"},   // HEAT
    {1.38, 2.1, 0.044, 1.62, 24, 0.89, "c9f4ff", true,  ""},       // APDS
    {1.54, 2.9, 0.030, 1.69, 30, 0.86, "e1eaff", true,  "dart"},   // APFSDS
    {0.74, 5.1, 0.081, 0.53, 36, 0.91, "ffbd83", false, "hesh"},   // HESH
    {0.82, 3.7, 0.090, 0.00,  0, 0.86, "d1d6cf", false, "smoke"},  // SMOKE
    {0.94, 4.7, 0.045, 0.95, 38, 1.02, "ffce8e", true,  ""},       // APHE
}};

constexpr ImpactTraits AP_TRAITS{{0.71, 0.89}, 0.12, 1.13, {2.55, 0.62, 0.62}, 0.3};
constexpr ImpactTraits MG_TRAITS{{0.55, 0.83}, -0.1, 0.4, {0.95, 0.25, 0.12}, 0.0};
constexpr std::array<ImpactTraits, 14> EFFECTS{{
    AP_TRAITS,
    {{0.75, 0.94},   0.24, 1.20, {2.90, 0.75, 0.76}, 0.40},  // APCBC
    {{0.58, 0.84},  -0.22, 0.81, {2.20, 0.36, 0.40}, 0.12},  // APCR
    {{1.00, 1.10},   0.00, 0.38, {1.70, 1.40, 0.86}, 0.67},  // HE
    {{0.94, 0.995},  0.00, 1.05, {2.65, 0.43, 0.71}, 0.91},  // HEAT
    {{0.65, 0.87},  -0.14, 0.84, {2.35, 0.39, 0.46}, 0.14},  // APDS
    {{0.81, 0.96},   0.05, 0.89, {3.20, 0.33, 0.59}, 0.16},  // APFSDS
    {{1.00, 1.00},   0.00, 0.00, {2.10, 1.20, 0.74}, 0.37},  // HESH
    {{1.00, 1.00},   0.00, 0.00, {0.00, 0.00, 0.00}, 0.00},  // SMOKE
    {{0.72, 0.89},   0.18, 0.92, {2.25, 0.60, 0.58}, 0.20},  // APHE
    AP_TRAITS,                                               // AP_TRACER
    MG_TRAITS,
    {{0.57, 0.86},  -0.06, 0.54, {1.10, 0.27, 0.18}, 0.03},  // MG_AP
    MG_TRAITS,                                               // MG_TRACER
}};
// clang-format on

constexpr double HIGH_ARC_CHARGE = 0.56;

Round machine_gun_round(const GunProfile& profile, RoundKind kind) {
  const bool piercing = kind == RoundKind::MG_AP, tracer = kind == RoundKind::MG_TRACER;
  Round round;
  round.kind = kind;
  round.caliber = profile.caliber;
  round.speed = profile.speed * (piercing ? 1.03 : 1);
  round.drag = 0.125;
  round.flight_mass = 0.014 * std::pow(profile.caliber / 7.92, 2);
  round.pen = profile.pierce * (piercing ? 1.34 : 1);
  round.damage = 4.7 + 0.27 * profile.caliber;
  round.impulse = profile.impulse;
  round.machine_gun = true;
  round.tracer = tracer;
  round.color = hex_color(tracer ? "ff7456" : piercing ? "ffc589" : "fff1ac");
  return round;
}

}  // namespace

std::string_view key(RoundKind kind) {
  return LABELS[int(kind)].key;
}

std::optional<RoundKind> round_kind(std::string_view text) {
  const auto row = std::ranges::find(LABELS, text, &Label::key);
  if (row == LABELS.end()) return {};
  return RoundKind(row - LABELS.begin());
}

std::string_view ammo_name(RoundKind kind) {
  return LABELS[int(kind)].name;
}

std::string_view ammo_name(std::string_view text) {
  if (text == MIX) return MIX_NAME;
  const auto kind = round_kind(text);
  return kind ? ammo_name(*kind) : text;
}

std::vector<RoundKind> ammo_types(const Dict& gun) {
  using enum RoundKind;
  if (gun.has("auto")) return {Auto::AMMO.begin(), Auto::AMMO.end()};
  if (gun.has("mg")) return {MG::AMMO.begin(), MG::AMMO.end()};
  if (gun.empty()) return {STORAGE_TYPES.begin(), STORAGE_TYPES.end()};

  constexpr double SMALL = 52;  // mm, below which a gun fires neither darts nor squash heads
  const double size = gun.real("size");
  switch (family(gun)) {
    case GunFamily::SMOOTHBORE:
      return size < SMALL ? std::vector{HEAT, HE, APDS} : std::vector{APFSDS, HEAT, HE, APDS};
    case GunFamily::HOWITZER:
      return size < SMALL ? std::vector{HE, SMOKE, AP} : std::vector{HE, SMOKE, AP, HESH};
    case GunFamily::RIFLED:
      break;
  }
  std::vector<RoundKind> kinds(LEGACY_TYPES.begin(), LEGACY_TYPES.end());
  if (size >= 68 && (gun.real("calibers") >= 34 || gun.flag("split_load"))) kinds.push_back(APFSDS);
  if (size >= SMALL) kinds.insert(kinds.end(), {HESH, APHE});
  return kinds;
}

Round round_profile(const GunProfile& profile, RoundKind kind, bool high_arc) {
  if (profile.machine_gun) return machine_gun_round(profile, kind);
  const bool ap_tracer = kind == RoundKind::AP_TRACER;
  const Row& row = ROUNDS[ap_tracer ? 0 : int(kind)];
  const double s = profile.caliber / 75;
  const bool howitzer = profile.family == GunFamily::HOWITZER;
  const double charge = high_arc && howitzer ? HIGH_ARC_CHARGE : 1;

  Round round;
  round.kind = kind;
  round.caliber = profile.caliber;
  round.speed = row.speed * profile.speed * charge;
  round.flight_mass = row.flight_mass * std::pow(s, 1.9);
  round.drag = row.drag * clamp(s * s * row.flight_mass / round.flight_mass, 0.87, 1.19);
  round.flight_life = howitzer ? 19 : 6;
  round.pen = row.pen * profile.pierce;
  if (kinetic(kind)) round.pen *= std::pow(profile.speed / 105, 0.34);
  if (kind == RoundKind::AP) round.pen *= std::pow(charge, 1.22);
  round.damage = row.damage * (profile.automatic ? clamp(s, 0.2, 0.6) : 1);
  round.impulse = profile.impulse * charge * row.impulse;
  round.tracer = ap_tracer || row.tracer;
  round.color = hex_color(ap_tracer ? "ff7959" : row.color);
  round.flight_art = row.flight_art;
  return round;
}

const ImpactTraits& impact_traits(RoundKind kind) {
  return EFFECTS[int(kind)];
}

}  // namespace tess::Arms
