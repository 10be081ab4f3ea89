// Which rounds there are, who may load them, and the record of a fired one.

#include <algorithm>
#include <cmath>

#include "engine/core/kind_table.hpp"
#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/rounds.hpp"

namespace tess::Arms {

namespace {

using enum RoundTraits::Reactive;

// Nobody stows rounds of machine guns one by one; asked for their size, they pass for a small shell.
constexpr RoundTraits::Cartridge BELTED{.length = 0.49, .diameter = 0.54, .mass = 6.2};

// In the order in which lists offer them.
// clang-format off
constexpr auto ROUNDS = kind_table<RoundTraits>({
    {.kind = RoundKind::AP, .key = "AP", .name = "穿甲弹", .number = 0,
     .reactive = AS_AP,
     .flight = {.speed = 1, .mass = 4.4, .drag = 0.05, .pen = 1, .damage = 36, .impulse = 1, .color = "fff3a2"},
     .impact = {.bounce = {0.71, 0.89}, .normalization = 0.12, .body = 1.13, .spall = {2.55, 0.62, 0.62}, .heat = 0.3},
     .cartridge = {.length = 0.49, .diameter = 0.54, .mass = 6.2, .paint = "44534a", .nose = {1, 0.78, 0.34, 0.02}, .projectile = "ap"}},
    {.kind = RoundKind::APCBC, .key = "APCBC", .name = "被帽风帽穿甲弹", .number = 1,
     .reactive = AS_AP,
     .flight = {.speed = 0.97, .mass = 4.9, .drag = 0.032, .pen = 1.12, .damage = 43, .impulse = 1.09, .color = "f6c967", .tracer = true},
     .impact = {.bounce = {0.75, 0.94}, .normalization = 0.24, .body = 1.2, .spall = {2.9, 0.75, 0.76}, .heat = 0.4},
     .cartridge = {.length = 0.51, .diameter = 0.56, .mass = 6.8, .paint = "606952", .nose = {1, 0.92, 0.5, 0.02}, .projectile = "ap"}},
    {.kind = RoundKind::APCR, .key = "APCR", .name = "硬芯穿甲弹", .number = 2,
     .reactive = AS_AP,
     .flight = {.speed = 1.28, .mass = 2.6, .drag = 0.087, .pen = 1.48, .damage = 21, .impulse = 0.87, .color = "ebfafc", .tracer = true},
     .impact = {.bounce = {0.58, 0.84}, .normalization = -0.22, .body = 0.81, .spall = {2.2, 0.36, 0.4}, .heat = 0.12},
     .cartridge = {.length = 0.47, .diameter = 0.53, .mass = 4.6, .paint = "929a99", .nose = {0.93, 0.68, 0.42, 0.04}, .projectile = "slim"}},
    {.kind = RoundKind::HE, .key = "HE", .name = "高爆弹", .number = 3,
     .family = TerminalFamily::BURST, .explosive = true,
     .flight = {.speed = 0.77, .mass = 4.2, .drag = 0.076, .pen = 0.19, .damage = 31, .impulse = 0.95, .color = "ff9851"},
     .impact = {.bounce = {1, 1.1}, .body = 0.38, .spall = {1.7, 1.4, 0.86}, .heat = 0.67},
     .cartridge = {.length = 0.53, .diameter = 0.56, .mass = 6.6},
     .art = "he"},
    {.kind = RoundKind::HEAT, .key = "HEAT", .name = "破甲弹", .number = 4,
     .family = TerminalFamily::JET, .reactive = AS_HEAT, .explosive = true,
     .flight = {.speed = 0.83, .mass = 4.8, .drag = 0.066, .pen = 1.33, .damage = 51, .impulse = 0.91, .color = "ffd9a9"},
     .impact = {.bounce = {0.94, 0.995}, .body = 1.05, .spall = {2.65, 0.43, 0.71}, .heat = 0.91},
     .cartridge = {.length = 0.55, .diameter = 0.57, .mass = 7.1},
     .art = "heat"},
    {.kind = RoundKind::APDS, .key = "APDS", .name = "脱壳穿甲弹", .number = 5,
     .reactive = AS_APDS,
     .flight = {.speed = 1.38, .mass = 2.1, .drag = 0.044, .pen = 1.62, .damage = 24, .impulse = 0.89, .color = "c9f4ff", .tracer = true},
     .impact = {.bounce = {0.65, 0.87}, .normalization = -0.14, .body = 0.84, .spall = {2.35, 0.39, 0.46}, .heat = 0.14},
     .cartridge = {.length = 0.5, .diameter = 0.55, .mass = 4.9, .paint = "66838e", .nose = {1, 0.48, 0.32, 0.04}, .projectile = "slim"}},
    {.kind = RoundKind::APFSDS, .key = "APFSDS", .name = "尾翼稳定脱壳穿甲弹", .number = 6,
     .family = TerminalFamily::DART, .reactive = AS_APFSDS,
     .flight = {.speed = 1.54, .mass = 2.9, .drag = 0.03, .pen = 1.69, .damage = 30, .impulse = 0.86, .color = "e1eaff", .tracer = true},
     .impact = {.bounce = {0.81, 0.96}, .normalization = 0.05, .body = 0.89, .spall = {3.2, 0.33, 0.59}, .heat = 0.16},
     .cartridge = {.length = 0.66, .diameter = 0.56, .mass = 7.5, .projectile = "slim"},
     .art = "dart"},
    {.kind = RoundKind::HESH, .key = "HESH", .name = "碎甲弹", .number = 7,
     .family = TerminalFamily::SCAB, .reactive = AS_HESH,
     .flight = {.speed = 0.74, .mass = 5.1, .drag = 0.081, .pen = 0.53, .damage = 36, .impulse = 0.91, .color = "ffbd83"},
     .impact = {.bounce = {1, 1}, .spall = {2.1, 1.2, 0.74}, .heat = 0.37},
     .cartridge = {.length = 0.515, .diameter = 0.59, .mass = 6.8},
     .art = "hesh"},
    {.kind = RoundKind::SMOKE, .key = "SMOKE", .name = "炮射烟幕弹", .number = 8,
     .family = TerminalFamily::SMOKE,
     .flight = {.speed = 0.82, .mass = 3.7, .drag = 0.09, .pen = 0, .damage = 0, .impulse = 0.86, .color = "d1d6cf"},
     .impact = {.bounce = {1, 1}},
     .cartridge = {.length = 0.57, .diameter = 0.55, .mass = 5.3},
     .art = "smoke"},
    {.kind = RoundKind::APHE, .key = "APHE", .name = "被帽穿甲榴弹", .number = 9,
     .family = TerminalFamily::FUSED, .reactive = AS_AP, .explosive = true,
     .flight = {.speed = 0.94, .mass = 4.7, .drag = 0.045, .pen = 0.95, .damage = 38, .impulse = 1.02, .color = "ffce8e", .tracer = true},
     .impact = {.bounce = {0.72, 0.89}, .normalization = 0.18, .body = 0.92, .spall = {2.25, 0.6, 0.58}, .heat = 0.2},
     .cartridge = {.length = 0.51, .diameter = 0.56, .mass = 6.6, .paint = "90674b", .nose = {1, 0.88, 0.5, 0.04}}},
    {.kind = RoundKind::AP_TRACER, .key = "AP_TRACER", .name = "穿甲曳光弹", .number = 10, .fired_by = WeaponKind::AUTOCANNON,
     .reactive = AS_AP,
     .flight = {.speed = 1, .mass = 4.4, .drag = 0.05, .pen = 1, .damage = 36, .impulse = 1, .color = "ff7959", .tracer = true},
     .impact = {.bounce = {0.71, 0.89}, .normalization = 0.12, .body = 1.13, .spall = {2.55, 0.62, 0.62}, .heat = 0.3},
     .cartridge = {.length = 0.49, .diameter = 0.54, .mass = 6.2, .paint = "a34f41", .nose = {1, 0.78, 0.34, 0.02}}},
    {.kind = RoundKind::MG, .key = "MG", .name = "普通弹", .number = 11, .fired_by = WeaponKind::MACHINE_GUN,
     .flight = {.color = "fff1ac"},
     .impact = {.bounce = {0.55, 0.83}, .normalization = -0.1, .body = 0.4, .spall = {0.95, 0.25, 0.12}},
     .cartridge = BELTED},
    {.kind = RoundKind::MG_AP, .key = "MG_AP", .name = "穿甲弹", .number = 12, .fired_by = WeaponKind::MACHINE_GUN,
     .flight = {.speed = 1.03, .pen = 1.34, .color = "ffc589"},
     .impact = {.bounce = {0.57, 0.86}, .normalization = -0.06, .body = 0.54, .spall = {1.1, 0.27, 0.18}, .heat = 0.03},
     .cartridge = BELTED},
    {.kind = RoundKind::MG_TRACER, .key = "MG_TRACER", .name = "曳光弹", .number = 13, .fired_by = WeaponKind::MACHINE_GUN,
     .flight = {.color = "ff7456", .tracer = true},
     .impact = {.bounce = {0.55, 0.83}, .normalization = -0.1, .body = 0.4, .spall = {0.95, 0.25, 0.12}},
     .cartridge = BELTED},
});
// clang-format on
static_assert(ROUNDS.complete(), "a kind of round has no row, or two");

// Runs only at compile time. Looking up a kind by its number returns the first match, so a number
// given twice would hide the later kind; a negative one is refused as well.
consteval bool numbered() {
  for (const RoundTraits& round : ROUNDS)
    if (round.number < 0 || std::ranges::count(ROUNDS, round.number, &RoundTraits::number) > 1) return false;
  return true;
}
static_assert(numbered(), "a kind of round has no number, or that of another");
// Machine guns give their rounds a weight and a speed themselves.
static_assert(std::ranges::all_of(ROUNDS,
                                  [](const RoundTraits& round) {
                                    // Rounds of other weapons need a mass above zero because
                                    // round_profile divides by a value made from it; zero would
                                    // make the drag 0/0. Machine-gun rows may leave it out, since
                                    // machine_gun_round works out the flight mass from the
                                    // calibre.
                                    return round.fired_by == WeaponKind::MACHINE_GUN ||
                                           (round.flight.mass > 0 && round.flight.speed > 0);
                                  }),
              "a kind of round weighs nothing, or stands still");

// ---- Who fires them

struct Offer {
  RoundKind kind;
  // The limit itself is included, and zero sets no limit.
  double smallest = 0;       // mm of the guns that fire it
  bool long_barrel = false;  // or a charge of its own
};
// The first is what a new rack holds.
constexpr Offer SMOOTHBORE[]{{RoundKind::APFSDS, 52}, {RoundKind::HEAT}, {RoundKind::HE}, {RoundKind::APDS}};
// The order of these lists is kept by ammo_types, so moving an entry changes what comes first for
// a gun.
constexpr Offer HOWITZER[]{{RoundKind::HE}, {RoundKind::SMOKE}, {RoundKind::AP}, {RoundKind::HESH, 52}};
constexpr Offer RIFLED[]{{RoundKind::AP},
                         {RoundKind::APCBC},
                         {RoundKind::APCR},
                         {RoundKind::HE},
                         {RoundKind::HEAT},
                         {RoundKind::APDS},
                         {RoundKind::APFSDS, 68, true},
                         {RoundKind::HESH, 52},
                         {RoundKind::APHE, 52}};

std::span<const Offer> offers(GunFamily family) {
  switch (family) {
    case GunFamily::SMOOTHBORE:
      return SMOOTHBORE;
    case GunFamily::HOWITZER:
      return HOWITZER;
    case GunFamily::RIFLED:
      break;
  }
  // Rifled guns leave the switch by break, so a family value outside the enumerators also gets
  // this list instead of running off the end of the function.
  return RIFLED;
}

// Tells whether some weapon can load the round. The gun families list Offer rows, which are
// searched by their kind, while the autocannon and machine-gun lists hold bare kinds, hence the
// two helpers.
constexpr bool fired(const RoundTraits& round) {
  const auto offered = [&](const auto& list) {
    return std::ranges::count(list, round.kind, &Offer::kind) > 0;
  };
  const auto fed = [&](const auto& list) { return std::ranges::count(list, round.kind) > 0; };
  // A row is looked up only in the lists of the weapon class it names in fired_by. A main-gun
  // round that appears just in the autocannon's list would therefore still stop the build.
  switch (round.fired_by) {
    case WeaponKind::MAIN_GUN:
      return offered(SMOOTHBORE) || offered(HOWITZER) || offered(RIFLED);
    case WeaponKind::AUTOCANNON:
      return fed(Auto::AMMO);
    case WeaponKind::MACHINE_GUN:
      return fed(MG::AMMO);
  }
  return false;
}
static_assert(std::ranges::all_of(ROUNDS, fired), "a kind of round that no weapon fires");

// All that such weapons and larger ones fire.
template <WeaponKind SMALLEST>
constexpr auto KINDS = [] {
  // The comparison goes by the order of the WeaponKind enumerators, so reordering them would
  // change the lists made from this. For AUTOCANNON it takes in AP_TRACER along with the main-gun
  // rounds, but leaves out the three kinds of machine guns.
  constexpr auto fits = [](const RoundTraits& round) { return round.fired_by <= SMALLEST; };
  // An array needs its size at compile time, so the rows are counted first. Counting and filling
  // must use the same test, or the array would overflow or end in kinds nobody put there.
  std::array<RoundKind, std::size_t(std::ranges::count_if(ROUNDS, fits))> kinds{};
  std::size_t count = 0;
  for (const RoundTraits& round : ROUNDS)
    if (fits(round)) kinds[count++] = round.kind;
  return kinds;
}();
// Written out by hand, unlike the lists above, so a new row in ROUNDS doesn't lengthen it.
constexpr std::array LEGACY{RoundKind::AP, RoundKind::APCBC, RoundKind::APCR,
                            RoundKind::HE, RoundKind::HEAT,  RoundKind::APDS};

// ---- Figures

constexpr std::string_view MIX_NAME = "混装弹药";
// Share of the full charge that a howitzer uses on the high arc; other guns keep the full one.
constexpr double HIGH_ARC_CHARGE = 0.56;

// Takes only the speed, pen, impulse, tracer and color of the row. Drag, flight mass and damage
// are worked out here, so figures for them in a machine-gun row would have no effect. Life and art
// of the flight stay at the defaults of Round.
Round machine_gun_round(const GunProfile& profile, RoundKind kind) {
  const RoundTraits::Flight& row = ROUNDS[kind].flight;
  Round round;
  round.kind = kind;
  round.caliber = profile.caliber;
  round.speed = profile.speed * row.speed;
  round.drag = 0.125;
  // Grows with the square of the calibre: 0.014 at 7.92 mm, about 0.036 at 12.7 mm.
  round.flight_mass = 0.014 * std::pow(profile.caliber / 7.92, 2);
  round.pen = profile.pierce * row.pen;
  // About 6.8 at 7.92 mm and 8.1 at 12.7 mm, the same for every kind of machine-gun round.
  round.damage = 4.7 + 0.27 * profile.caliber;
  round.impulse = profile.impulse * row.impulse;
  round.machine_gun = true;
  round.tracer = row.tracer;
  round.color = hex_color(row.color);
  return round;
}

}  // namespace

// ---- Kinds

const RoundTraits& round_traits(RoundKind kind) {
  // The reference points into the constant table, so callers may keep it.
  return ROUNDS[kind];
}

// Being constinit, these views are set before any code runs, so initialisers of globals in other
// source files can use them whatever the order.
constinit const std::span<const RoundKind> MAIN_GUN_TYPES = KINDS<WeaponKind::MAIN_GUN>;
constinit const std::span<const RoundKind> STORAGE_TYPES = KINDS<WeaponKind::AUTOCANNON>;
constinit const std::span<const RoundKind> LEGACY_TYPES = LEGACY;

std::string_view key(RoundKind kind) {
  return ROUNDS[kind].key;
}

// Finds a kind by its exact key; any other text, in other case for instance, gives nothing.
std::optional<RoundKind> round_kind(std::string_view text) {
  const auto row = std::ranges::find(ROUNDS, text, &RoundTraits::key);
  return row == ROUNDS.end() ? std::nullopt : std::optional(row->kind);
}

std::optional<RoundKind> round_kind(int number) {
  // Searches the number written in the row, not its position, so rows can change places without
  // changing what a stored number means. Changing a row's number does change it.
  const auto row = std::ranges::find(ROUNDS, number, &RoundTraits::number);
  return row == ROUNDS.end() ? std::nullopt : std::optional(row->kind);
}

std::string_view ammo_name(RoundKind kind) {
  return ROUNDS[kind].name;
}

std::string_view ammo_name(std::string_view text) {
  // Tested first because a mix is no kind of round and has a name of its own.
  if (text == MIX) return MIX_NAME;
  const std::optional<RoundKind> kind = round_kind(text);
  // An unknown key is returned as its own name. The view then refers to the caller's text and must
  // not outlive it.
  return kind ? ammo_name(*kind) : text;
}

// Lists what a gun can load, in the order of its offers. Autocannons and machine guns have fixed
// lists; for the others the family picks the list, and size and barrel thin it out.
std::vector<RoundKind> ammo_types(const Dict& gun) {
  if (is_autocannon(gun)) return {Auto::AMMO.begin(), Auto::AMMO.end()};
  if (is_machine_gun(gun)) return {MG::AMMO.begin(), MG::AMMO.end()};
  // An empty record stands for no particular gun and gets all the storage kinds, without those of
  // machine guns.
  if (gun.empty()) return {STORAGE_TYPES.begin(), STORAGE_TYPES.end()};

  const double size = gun.real("size");
  // A split-loaded gun counts as long whatever its barrel, so 30 calibers with split_load pass
  // like 34 without.
  const bool long_barrel = gun.real("calibers") >= 34 || gun.flag("split_load");
  std::vector<RoundKind> kinds;
  // A rifled 75 mm gun of 30 calibers without split_load passes every size limit but loses APFSDS,
  // which leaves eight kinds. At 50 mm HESH and APHE go as well, leaving six. A smoothbore of 50
  // mm loses APFSDS, so its list begins with HEAT.
  for (const Offer& offer : offers(family(gun)))
    if (size >= offer.smallest && (long_barrel || !offer.long_barrel)) kinds.push_back(offer.kind);
  return kinds;
}

// Multiplies the gun's own figures by the row of the round. The table's masses hold for a calibre
// of 75 mm, and s is the calibre in relation to that.
Round round_profile(const GunProfile& profile, RoundKind kind, bool high_arc) {
  // Machine guns leave here, so high_arc has no effect on them.
  if (profile.kind == WeaponKind::MACHINE_GUN) return machine_gun_round(profile, kind);
  const RoundTraits::Flight& row = ROUNDS[kind].flight;
  const double s = profile.caliber / 75;
  const bool howitzer = profile.family == GunFamily::HOWITZER;
  // Both conditions must hold: a howitzer on the flat arc, or another gun on the high one, keeps
  // the full charge.
  const double charge = high_arc && howitzer ? HIGH_ARC_CHARGE : 1;

  Round round;
  round.kind = kind;
  round.caliber = profile.caliber;
  round.speed = row.speed * profile.speed * charge;
  // For AP at 150 mm, s is 2 and the mass 4.4 times 3.73, about 16.4.
  round.flight_mass = row.mass * std::pow(s, 1.9);
  // Needs flight_mass from the line above. The row's mass cancels out and s to the power 0.1
  // remains, so drag changes slowly: 1.07 times the row's value at 150 mm. The lower bound takes
  // hold only below about 19 mm, the upper one above about 427 mm.
  round.drag = row.drag * clamp(s * s * row.mass / round.flight_mass, 0.87, 1.19);
  // Depends on the family alone, so a howitzer's round gets the longer life on the flat arc too.
  round.flight_life = howitzer ? 19 : 6;
  round.pen = row.pen * profile.pierce;
  // The factor is 1 at a gun speed of 105 and about 1.27 at 210. It uses the speed of the gun, not
  // that of the round, so the reduced charge does not enter here.
  if (kinetic(kind)) round.pen *= std::pow(profile.speed / 105, 0.34);
  // AP is the one kind whose pen follows the charge: at 0.56 it keeps about 49 percent. HE, SMOKE
  // and HESH, which howitzers also offer, keep theirs in full. With a full charge the factor is 1.
  if (kind == RoundKind::AP) round.pen *= std::pow(charge, 1.22);
  // Only autocannons scale damage by calibre: AP_TRACER at 30 mm has s of 0.4 and does 36 times
  // 0.4, or 14.4. Below 15 mm the factor stays at 0.2, above 45 mm at 0.6.
  round.damage = row.damage * (profile.kind == WeaponKind::AUTOCANNON ? clamp(s, 0.2, 0.6) : 1);
  // The charge enters in direct proportion, so on the high arc a howitzer's impulse falls to 56
  // percent.
  round.impulse = profile.impulse * charge * row.impulse;
  round.tracer = row.tracer;
  round.color = hex_color(row.color);
  round.flight_art = ROUNDS[kind].art;
  return round;
}

const ImpactTraits& impact_traits(RoundKind kind) {
  return ROUNDS[kind].impact;
}

}  // namespace tess::Arms
