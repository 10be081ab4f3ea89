/*
 * Turns a gun's `mg` sub-record into the figures the rest of the program works with: ammunition
 * counts, feed size, crew role and firing profile. The stored model picks a row of MODELS and the
 * stored mount picks entries in tables ordered like the Mount enum, so reordering either changes
 * what saved guns mean. The readers give a fallback for each setting, while valid checks the whole
 * record strictly. change_model also writes caliber and barrel length onto the gun itself, and
 * profile takes its caliber from there.
 */
#include "vehicle/weapons/mg.hpp"

#include <algorithm>
#include <cmath>

#include "vehicle/design/checks.hpp"

namespace tess::MG {

// clang-format off
const std::array<Model, 5> MODELS = std::to_array<Model>({
    // name         nation  mm     barrel receiver              kg    rate  change spread impulse
    {"MG42",        "德制",  7.92, 0.59, {0.062, 0.076, 0.36}, 11.5, 1040, 3.8, 0.016,  4.6},
    {"MG34",        "德制",  7.92, 0.61, {0.060, 0.062, 0.32}, 10.8,  790, 3.4, 0.013,  4.5},
    {"M2 勃朗宁",   "美制", 12.7,  0.82, {0.091, 0.106, 0.43}, 35.0,  510, 5.7, 0.010, 11.8},
    {"PKM",         "苏制",  7.62, 0.65, {0.054, 0.067, 0.33},  8.6,  660, 3.7, 0.015,  4.1},
    {"Besa",        "英制",  7.92, 0.66, {0.073, 0.091, 0.37}, 20.3,  620, 4.2, 0.012,  5.0},
});
// clang-format on

namespace {

// A row index into MODELS, like HEAVY, so both must follow if rows move.
constexpr int LIGHTEST = 3;                                       // its rounds pierce a little less
// In the order of Mount. A roof mount has 0 here because profile adds its mass by height.
constexpr PerKind<Mount, double> MOUNT_MASS({0, 6.7, 1.3, 4.2});  // kg, without a roof mount's bracket
constexpr double BOX_MASS = 0.6;                                  // kg, empty

int model(const Dict& gun) {
  return int(gun.dict("mg")["model"].whole(0, 0, MODELS.size() - 1));
}

int boxes(const Dict& gun) {
  return int(gun.dict("mg")["boxes"].whole(0, 0, 16));
}

}  // namespace

// Numbers are stored as doubles. A role of -1 leaves the choice to the mount. The keys that valid
// marks optional are left out.
Dict defaults() {
  return {{"model", 0.0},
          {"mount", double(ROOF)},
          {"parent", 0.0},
          {"side", 1.0},
          {"height", 0.2},
          {"role", -1.0},
          {"boxes", 4.0},
          {"belt", 1.0},
          {"ap_ratio", 0.2},
          {"arc", 110.0},
          {"down", 12.0},
          {"up", 58.0},
          {"feed_trim", numbers(Vec3(0.0))}};
}

// The upper limits for model, mount and role are the last indices of MODELS, Mount and ROLES and
// must grow with them.
bool valid(const Dict& gun) {
  constexpr Rule RULES[] = {{"model", Rule::WHOLE, 0, 4},
                            {"mount", Rule::WHOLE, 0, 3},
                            {"parent", Rule::WHOLE, 0, 999999},
                            {"side", Rule::WHOLE, -1, 1},
                            {"role", Rule::WHOLE, -1, 4},
                            {"boxes", Rule::WHOLE, 0, 16},
                            {"belt", Rule::WHOLE, 0, 1},
                            {"height", Rule::REAL, 0.1, 0.8},
                            {"ap_ratio", Rule::REAL, 0, 1},
                            {"arc", Rule::REAL, 5, 180},
                            {"down", Rule::REAL, 0, 35},
                            {"up", Rule::REAL, 0, 75},
                            {"feed_trim", Rule::VEC3, -0.501, 0.501},
                            {"cupola_id", Rule::WHOLE, 0, 999999, Rule::OPTIONAL},
                            {"preferred", Rule::FLAG, Rule::OPTIONAL},
                            {"tracer_ratio", Rule::REAL, 0, 1, Rule::OPTIONAL}};
  const Dict settings = gun.dict("mg");
  // The rule for side lets 0 through, so the last test narrows it to -1 or 1.
  return gun["mg"].is_dict() && fits(settings, RULES) && settings.real("side") != 0;
}

int mount(const Dict& gun) {
  return int(gun.dict("mg")["mount"].whole(ROOF, ROOF, FREE));
}

const Model& spec(const Dict& gun) {
  return MODELS[model(gun)];
}

void change_model(Dict gun, int model) {
  model = std::clamp(model, 0, int(MODELS.size()) - 1);
  const Model& chosen = MODELS[model];
  gun.make_dict("mg").set("model", double(model));
  // Barrel length is stored in calibers: for the first row 0.59 m / 7.92 mm gives about 74.5.
  gun.merge({{"size", chosen.caliber}, {"calibers", chosen.barrel * 1000 / chosen.caliber}, {"wall", 5.0}});
}

Duty role(const Dict& gun) {
  // One entry for each mount in enum order: roof, ball, coaxial, free.
  constexpr PerKind<Mount, Duty> USUAL(
      {Duty::COMMANDER, Duty::RADIO_OPERATOR, Duty::GUNNER, Duty::COMMANDER});
  const std::int64_t chosen = gun.dict("mg")["role"].whole(-1, 0, ROLES.size() - 1);
  return chosen < 0 ? USUAL[mount(gun)] : ROLES[chosen];
}

Stock stock(const Dict& gun) {
  const Dict settings = gun.dict("mg");
  const int total = FEED_ROUNDS * boxes(gun);
  // Tracers come off the total first, piercing rounds are a share of the remainder, and ball takes
  // what is left, so the three always add up. Four boxes hold 480 rounds; a tracer ratio of 0.25
  // and a piercing ratio of 0.2 give 120 tracer, 72 piercing and 288 ball.
  const int tracer = int(std::round(total * settings["tracer_ratio"].real(0, 0, 1)));
  const int piercing = int(std::round((total - tracer) * settings["ap_ratio"].real(0, 0, 1)));
  return {total - tracer - piercing, piercing, tracer};
}

Vec3 feed_size(const Dict& gun) {
  // Only a stored belt of 0 selects the lower pack; a missing value counts as a belt.
  const bool pack = gun.dict("mg")["belt"].whole(1) == 0;
  return Vec3(0.14, pack ? 0.1 : 0.16, 0.21) * (model(gun) == HEAVY ? 1.35 : 1.0);
}

double round_mass(const Dict& gun) {
  return model(gun) == HEAVY ? 0.075 : 0.028;
}

GunProfile profile(const Dict& gun) {
  const Dict settings = gun.dict("mg");
  const Model& own = spec(gun);
  const int place = mount(gun);
  const bool heavy = model(gun) == HEAVY, ball = place == BALL;

  GunProfile profile{.kind = WeaponKind::MACHINE_GUN};
  profile.mass = own.mass + MOUNT_MASS[place] + BOX_MASS * boxes(gun);
  // The bracket gets heavier with height. An MG42 on a 0.2 m roof mount with four boxes weighs
  // 11.5 + 2.4 + 1.9 + 1 = 16.8 kg.
  if (place == ROOF) profile.mass += 1.9 + 5 * settings.real("height", 0.2);
  profile.caliber = gun.real("size", own.caliber);
  profile.speed = heavy ? 99 : 87;
  profile.pierce = heavy ? 26 : model(gun) == LIGHTEST ? 11.2 : 12.4;
  profile.impulse = own.impulse;
  profile.stroke = heavy ? 0.014 : 0.01;
  profile.reload = own.change;
  // Depression is negative. A ball mount stops at 22 degrees down and 30 up, even where the record
  // allows more.
  profile.depression = -std::min(settings.real("down", 12), ball ? 22.0 : 35.0);
  profile.elevation = std::min(settings.real("up", 58), ball ? 30.0 : 75.0);
  // Seconds between rounds: 1040 a minute gives 0.058.
  profile.interval = 60 / own.rate;
  profile.spread = own.spread;
  profile.cooling = heavy ? 0.174 : 0.211;
  // Each shot adds back the cooling of one interval plus 0.007, so the surplus per round at full
  // rate does not depend on the model's rate.
  profile.heat_per_shot = profile.cooling * profile.interval + 0.007;
  return profile;
}

}  // namespace tess::MG
