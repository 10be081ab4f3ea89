/*
 * Tabulates how new guns perform. For each kind of gun, gun_table makes a fresh design and derives
 * its profile; row turns that into a round for each type of ammunition, and plates tries each
 * round against a fixed set of plates. The result is an array of nested dictionaries, one for each
 * gun.
 */
#include "guns.hpp"

#include "engine/core/text.hpp"
#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

// What is left of the round's penetration behind each plate.
Dict plates(const Round& round) {
  constexpr std::array<double, 6> THICKNESS{20, 50, 80, 120, 200, 300};  // mm
  constexpr std::array<double, 3> SLOPES{0, 30, 60};                     // °
  constexpr double ROLL = 0.5;                                           // a round of middling luck
  Dict results;
  for (const double mm : THICKNESS) {
    for (const double slope : SLOPES) {
      // The slope goes in as a cosine: 1 for a plate met squarely, 0.5 at 60°. The round hits at
      // its full initial speed, so no loss over distance is counted.
      const auto hit = Arms::impact(round, mm, std::cos(radians(slope)), round.speed, ROLL);
      // A number if the round goes through, a word if not, so readers must expect both.
      const Value result = hit.penetrated ? Value(round_half_up(hit.remaining))
                           : hit.ricochet ? "bounces"
                                          : "stops";
      results.set(Text::format("%.0f mm %.0f°", mm, slope), result);
    }
  }
  return results;
}

Dict row(std::string_view name, const Dict& gun, const GunProfile& profile) {
  Dict rounds;
  for (const RoundKind kind : Arms::ammo_types(gun)) {
    const Round round = Arms::round_profile(profile, kind);
    rounds.set(Arms::key(kind), Dict{{"speed", round.speed},
                                     {"penetration", round.pen},
                                     {"damage", round.damage},
                                     {"plates", plates(round)}});
  }
  return {{"gun", name},
          {"caliber", profile.caliber},
          {"mass", profile.mass},
          {"reload", profile.reload},
          {"interval", profile.interval},
          {"rounds", rounds}};
}

}  // namespace

Array gun_table() {
  Array table;
  for (int i = 0; i < std::ssize(Arms::PATTERNS); ++i) {
    Dict gun = WeaponLayout::new_gun(0);
    // Chooses the pattern, so it must be set before the profile is derived.
    gun.set("profile", i);
    table.push(row(Arms::PATTERNS[i].name, gun, Arms::gun_profile(gun)));
  }
  for (const GunFamily family : {GunFamily::SMOOTHBORE, GunFamily::HOWITZER}) {
    const Dict gun = WeaponLayout::new_gun(0);
    Arms::set_template(gun, family);
    table.push(row(Arms::FAMILY_NAMES[family], gun, Arms::gun_profile(gun)));
  }
  const Dict cannon = WeaponLayout::new_autocannon(0);
  // Autocannons take their profile from Auto, which also needs the barrel length.
  table.push(row("机炮", cannon, Auto::profile(cannon, Arms::barrel_length(cannon))));
  for (int i = 0; i < std::ssize(MG::MODELS); ++i) {
    const Dict gun = WeaponLayout::new_machine_gun(0, i, MG::ROOF, 0);
    table.push(row(MG::MODELS[i].name, gun, MG::profile(gun)));
  }
  return table;
}

}  // namespace tess
