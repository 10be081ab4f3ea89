/*
 * Checks the figures that follow from a gun's settings, the rounds it may fire, and what those
 * rounds do to armour and scenery. The helpers start from a 75 mm gun of 38 calibers; autocannons
 * and machine guns are the same record with further settings under the keys auto and mg. Many
 * cases pass such a record through gun_profile and then round_profile, whereas the armour and
 * scenery tests fill in a Round by hand to keep gun figures out of the result.
 */
#include "vehicle/weapons/arms.hpp"

#include <gtest/gtest.h>

#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mg.hpp"

namespace tess {
namespace {

using enum RoundKind;

Dict main_gun(std::initializer_list<std::pair<Key, Value>> changes = {}) {
  Dict gun = Arms::gun_defaults();
  gun.merge({{"size", 75.0}, {"calibers", 38.0}, {"depression", -10.0}, {"elevation", 24.0}});
  gun.merge(Dict(changes));
  return gun;
}

Dict of_family(GunFamily family) {
  const Dict gun = main_gun();
  // The gun is changed although it is const, because copies of a Dict share their contents.
  Arms::set_template(gun, family);
  return gun;
}

Dict autocannon(std::initializer_list<std::pair<Key, Value>> changes = {}) {
  Dict gun = main_gun({{"size", 30.0}, {"wall", 8.0}, {"calibers", 52.0}});
  // These settings live in a nested Dict, so changes can reach feed, twin or capacity but not the
  // size or calibers of the gun itself.
  Dict settings = Auto::defaults();
  settings.merge(Dict(changes));
  gun.set("auto", settings);
  return gun;
}

Dict machine_gun(int model = 0, std::initializer_list<std::pair<Key, Value>> changes = {}) {
  Dict gun = main_gun();
  // Before the double colon, MG is looked up as a type or namespace, so the enumerator of the same
  // name does not get in the way. A bare MG further down is the round kind.
  gun.set("mg", MG::defaults());
  // The model is set before the changes are merged, so that the test's own values have the last
  // word.
  MG::change_model(gun, model);
  gun.dict("mg").merge(Dict(changes));
  return gun;
}

TEST(Arms, WorksOutMainGuns) {
  struct Case {
    GunFamily family;
    double speed, pierce, stroke, reload;
  };
  for (const Case& c :
       {Case{GunFamily::RIFLED, 160, 111, 0.225, 6.8}, Case{GunFamily::SMOOTHBORE, 218.5, 231.0, 0.374, 8.13},
        Case{GunFamily::HOWITZER, 103.3, 100.3, 0.313, 10.16}}) {
    const GunProfile gun = Arms::gun_profile(of_family(c.family));
    EXPECT_NEAR(gun.speed, c.speed, 0.05);
    EXPECT_NEAR(gun.pierce, c.pierce, 0.05);
    EXPECT_NEAR(gun.stroke, c.stroke, 0.0005);
    EXPECT_NEAR(gun.reload, c.reload, 0.005);
  }
  EXPECT_NEAR(Arms::gun_profile(main_gun()).mass, 297.3, 0.05);
  EXPECT_NEAR(Arms::gun_profile(of_family(GunFamily::SMOOTHBORE)).mass, 707.8, 0.05);
  EXPECT_NEAR(Arms::gun_profile(main_gun()).impulse, 490, 1e-9);
  // Length stops paying off: 500 calibers give exactly 220, the upper limit of the speed.
  EXPECT_EQ(Arms::gun_profile(main_gun({{"calibers", 500.0}})).speed, 220);

  const auto radii = Arms::tube_radii(main_gun());
  // The radii are multiples of 0.0635: 1.5 times is 0.09525 and 1.34 times is 0.08509. The other
  // shape and profile narrow the middle one to 0.78 times.
  EXPECT_NEAR(radii[0], 0.09525, 1e-9);
  EXPECT_NEAR(radii[2], 0.08509, 1e-9);
  EXPECT_NEAR(Arms::tube_radii(main_gun({{"shape", 2.0}, {"profile", 4.0}}))[1], 0.0635 * 0.78, 1e-9);

  Dict howitzer = of_family(GunFamily::HOWITZER);
  EXPECT_DOUBLE_EQ(Arms::howitzer_stand(howitzer), 0.9);
  howitzer.set("elevated_mount", false);
  EXPECT_EQ(Arms::howitzer_stand(howitzer), 0);
  Arms::set_template(howitzer, GunFamily::RIFLED);
  EXPECT_EQ(Arms::family(howitzer), GunFamily::RIFLED);
  // Going back to RIFLED does not bring back the 75 mm that main_gun set; the size is 108 after
  // both switches.
  EXPECT_EQ(howitzer.real("size"), 108);
}

TEST(Arms, MovesBarrelAndBreech) {
  const Arms::Cycle cycle{.kick_hold = 0.05, .recovery = 0.4, .return_curve = 2, .stroke = 0.2};
  const auto at = [&](double t) { return Arms::cycle_pose(cycle, t, 2); };
  EXPECT_EQ(at(0).travel, 0);
  EXPECT_DOUBLE_EQ(at(0.05).travel, 0.2);
  // The return runs from 0.05 to 0.4, so 0.225 is halfway. With a curve of 2 the travel left is
  // 0.2 * 0.5 squared = 0.05.
  EXPECT_NEAR(at(0.225).travel, 0.05, 1e-9);
  EXPECT_EQ(at(0.4).travel, 0);
  EXPECT_EQ(at(0.07).breech, 0);
  EXPECT_EQ(at(1.3).breech, 1);
  // The breech is back at 0 by time 2, the last argument given to cycle_pose, long after the
  // barrel has returned at 0.4.
  EXPECT_EQ(at(2).breech, 0);
}

TEST(Arms, AllowsRoundsByGun) {
  struct Case {
    Dict gun;
    std::vector<RoundKind> kinds;
  };
  const std::vector<RoundKind> legacy(Arms::LEGACY_TYPES.begin(), Arms::LEGACY_TYPES.end());
  // Expected lists are compared in order, so the extra kinds must follow the legacy ones just as
  // ammo_types appends them.
  const auto more = [&](std::initializer_list<RoundKind> kinds) {
    std::vector all = legacy;
    all.insert(all.end(), kinds);
    return all;
  };
  Dict small_smoothbore = of_family(GunFamily::SMOOTHBORE), small_howitzer = of_family(GunFamily::HOWITZER);
  small_smoothbore.set("size", 45.0);
  small_howitzer.set("size", 50.0);
  // The first five cases vary one 75 mm gun. At 30 calibers it loses APFSDS, and split loading
  // brings that back; at 60 mm it loses APFSDS too, and at 50 mm HESH and APHE go as well.
  for (const Case& c :
       {Case{main_gun(), more({APFSDS, HESH, APHE})},
        Case{main_gun({{"calibers", 30.0}}), more({HESH, APHE})},
        Case{main_gun({{"calibers", 30.0}, {"split_load", true}}), more({APFSDS, HESH, APHE})},
        Case{main_gun({{"size", 60.0}}), more({HESH, APHE})}, Case{main_gun({{"size", 50.0}}), legacy},
        Case{small_smoothbore, {HEAT, HE, APDS}}, Case{small_howitzer, {HE, SMOKE, AP}},
        Case{autocannon(), {AP, HE, APDS, AP_TRACER}}, Case{machine_gun(), {MG, MG_AP, MG_TRACER}}})
    EXPECT_EQ(Arms::ammo_types(c.gun), c.kinds);
  // A record with no settings at all is accepted and gets eleven kinds.
  EXPECT_EQ(Arms::ammo_types({}).size(), 11u);
}

TEST(Arms, NamesRounds) {
  EXPECT_EQ(Arms::ammo_name("MG_AP"), "穿甲弹");
  EXPECT_EQ(Arms::ammo_name("MIX"), "混装弹药");
  // An unknown key is returned as its own name. MIX has a name to show but is no round kind, so
  // code that needs a kind must handle the empty result.
  EXPECT_EQ(Arms::ammo_name("stone"), "stone");
  EXPECT_FALSE(Arms::round_kind("MIX"));
  for (const RoundKind kind : Arms::STORAGE_TYPES) EXPECT_EQ(Arms::round_kind(Arms::key(kind)), kind);
}

TEST(Arms, BuildsRounds) {
  const GunProfile gun = Arms::gun_profile(main_gun());
  const Round ap = Arms::round_profile(gun, AP);
  EXPECT_NEAR(ap.speed, 160, 1e-9);
  EXPECT_NEAR(ap.pen, 128.1, 0.05);
  EXPECT_NEAR(ap.flight_mass, 4.4, 1e-9);
  EXPECT_NEAR(ap.drag, 0.05, 1e-9);
  EXPECT_EQ(ap.flight_life, 6);
  const Round dart = Arms::round_profile(gun, APFSDS);
  // A dart leaves at 1.54 times the gun's speed of 160.
  EXPECT_NEAR(dart.speed, 246.4, 1e-9);
  EXPECT_NEAR(dart.pen, 216.5, 0.05);
  // HEAT and HE take fixed shares of the gun's pierce of 111: 1.33 gives 147.63 and 0.19 gives
  // 21.09.
  EXPECT_NEAR(Arms::round_profile(gun, HEAT).pen, 147.63, 1e-9);
  EXPECT_NEAR(Arms::round_profile(gun, HE).pen, 21.09, 1e-9);
  EXPECT_TRUE(Arms::round_profile(gun, AP_TRACER).tracer);

  const GunProfile howitzer = Arms::gun_profile(of_family(GunFamily::HOWITZER));
  const Round flat = Arms::round_profile(howitzer, AP), lofted = Arms::round_profile(howitzer, AP, true);
  EXPECT_NEAR(lofted.speed / flat.speed, 0.56, 1e-9);
  EXPECT_NEAR(lofted.impulse / flat.impulse, 0.56, 1e-9);
  // Penetration falls faster than speed: 0.56 to the power 1.22 is about 0.493. The same exponent
  // appears in impact_budget below.
  EXPECT_NEAR(lofted.pen / flat.pen, 0.493, 0.0005);
  EXPECT_EQ(lofted.flight_life, 19);
  EXPECT_EQ(Arms::round_profile(gun, AP, true).speed, ap.speed);  // only howitzers have a high arc

  // The share is the size over 75, so a 30 mm gun does 36 * 30 / 75 = 14.4 damage.
  for (const auto& [size, share] : {std::pair{30.0, 0.4}, {20.0, 20 / 75.0}, {45.0, 0.6}}) {
    Dict cannon = autocannon();
    cannon.set("size", size);
    EXPECT_NEAR(Arms::round_profile(Arms::gun_profile(cannon), AP).damage, 36 * share, 1e-9);
  }

  const Round light = Arms::round_profile(Arms::gun_profile(machine_gun()), MG);
  EXPECT_NEAR(light.flight_mass, 0.014, 1e-9);
  EXPECT_NEAR(light.damage, 6.84, 0.005);
  EXPECT_FALSE(light.flight_life);
  const Round heavy = Arms::round_profile(Arms::gun_profile(machine_gun(MG::HEAVY)), MG_AP);
  EXPECT_NEAR(heavy.flight_mass, 0.036, 0.0005);
  EXPECT_NEAR(heavy.pen, 26 * 1.34, 1e-9);
}

TEST(Arms, TestsRoundsAgainstArmor) {
  struct Case {
    RoundKind kind;
    double caliber;
    Arms::ArmorLayer layer;
    double cosine, roll;
    double effective;
    bool penetrated, ricochet;
  };
  const Arms::ArmorLayer steel{.thickness = 100};
  // Where path_mm is given, it replaces thickness and angle and is multiplied by the rating for
  // the kind of round. For AP that is 200 * 0.5 = 100, and for SMOKE 200 * 0.2 = 40.
  const Arms::ArmorLayer layered{.thickness = 100, .edge = true, .path_mm = 200, .rating = {0.5, 0.7, 0.2}};
  // The sign of the cosine is ignored. For AP on plain steel the divisor is 0.12 + 0.88 * cosine,
  // so 0.5 gives 100 / 0.56 = 178.6 and 0.2 gives 337.8. At 0.2 the roll decides the ricochet: 0.4
  // bounces and 0.6 does not. A joint weakens the plate just at its edge, to 72. SMOKE and HESH
  // stay out even where the effective thickness is below the 128.09 of penetration.
  for (const Case& c : {
           Case{AP, 75, steel, 1, 0, 100, true, false},
           Case{AP, 75, steel, -0.5, 0, 178.6, false, false},
           Case{AP, 75, steel, 0.2, 0.4, 337.8, false, true},
           Case{AP, 75, steel, 0.2, 0.6, 337.8, false, false},
           Case{AP, 75, {.thickness = 100, .material = 1}, 1, 0, 91, true, false},
           Case{AP, 75, {.thickness = 100, .joint = 1, .edge = true}, 1, 0, 72, true, false},
           Case{AP, 75, {.thickness = 100, .joint = 1}, 1, 0, 100, true, false},
           Case{AP, 120, {.thickness = 25}, 0.3, 0, 31.87, true, false},
           Case{HEAT, 75, steel, 0.5, 0.9, 211.5, false, false},
           Case{HEAT, 75, {.thickness = 1}, 0.01, 0.5, 20.42, false, false},  // the jet does not form
           Case{HESH, 75, {.thickness = 10}, 1, 0, 10, false, false},
           Case{HE, 75, {.thickness = 6}, 0, 0, 100, true, false},
           Case{AP, 75, layered, 0.9, 0.9, 100, true, false},
           Case{SMOKE, 75, layered, 0.4, 0, 40, false, false},
       }) {
    Round round;
    round.kind = c.kind;
    round.caliber = c.caliber;
    const auto step = Arms::armor_step(round, c.layer, c.cosine, 128.09, c.roll);
    SCOPED_TRACE(std::string(Arms::key(c.kind)) + " at " + std::to_string(c.cosine));
    // The table holds rounded figures, so the tolerance grows with the value: 0.06 at 100 and 0.18
    // at 337.8.
    EXPECT_NEAR(step.effective, c.effective, c.effective * 0.0005 + 0.01);
    EXPECT_EQ(step.penetrated, c.penetrated);
    EXPECT_EQ(step.ricochet, c.ricochet);
    // What is left is worked out from the step's own thickness, not the rounded one in the table,
    // which allows the tight tolerance. A stopped round keeps nothing.
    EXPECT_NEAR(step.remaining, c.penetrated ? 128.09 - step.effective : 0, 1e-9);
  }
}

TEST(Arms, StrikesScenery) {
  Round he;
  he.kind = HE;
  he.caliber = 75;
  he.speed = 100;
  he.pen = 5;
  he.damage = 31;
  // Thicker plates take more of the damage, but some remains: at 180 it is 31 * 0.15 = 4.65.
  for (const auto& [plate, damage] : {std::pair{50.0, 23.05}, {10.0, 26.04}, {180.0, 4.65}})
    EXPECT_NEAR(Arms::impact(he, plate, 1, 100, 0.5).damage, damage, 0.005);

  Round ap = he;
  ap.kind = AP;
  ap.pen = 100;
  // The round strikes at five times its own speed of 100, yet the ratio is cut to 1.12 before it
  // is raised to the power 1.22.
  EXPECT_NEAR(Arms::impact_budget(ap, 500), 100 * std::pow(1.12, 1.22), 1e-9);
  const auto through = Arms::impact(ap, 40, 1, 100, 0.5, 0.8);
  EXPECT_TRUE(through.pass_through);
  // The last argument scales the penetration, 100 * 0.8 = 80, which still beats the plate of 40.
  EXPECT_DOUBLE_EQ(through.penetration, 80);
  EXPECT_NEAR(through.damage, 31 * (0.88 + 0.57 * 0.5), 1e-9);
  // With drag 0.05 a round leaving at 160 gets no farther than 160 / 0.05 = 3200, so 1e6 is out of
  // reach. The time stays finite instead, at about 64.4.
  EXPECT_NEAR(Arms::travel_time(1e6, 160, 0.05), std::log(25) / 0.05, 1e-9);
}

TEST(Auto, WorksOutAutocannons) {
  const Dict gun = autocannon();
  EXPECT_TRUE(Auto::valid(gun));
  EXPECT_EQ(Auto::capacity(gun), 12);
  // A capacity of 48 is a valid setting, but the gun takes only 14.
  EXPECT_EQ(Auto::capacity(autocannon({{"capacity", 48.0}})), 14);
  const GunProfile single = Arms::gun_profile(gun);
  EXPECT_NEAR(single.mass, 49.6, 0.05);
  EXPECT_NEAR(single.speed, 108.96, 0.005);
  EXPECT_NEAR(single.pierce, 39.37, 0.005);
  EXPECT_NEAR(single.impulse, 44.50, 0.005);
  EXPECT_NEAR(single.interval, 0.1679, 0.00005);
  EXPECT_NEAR(single.heat_per_shot, 0.0709, 0.00005);
  const Vec3 box = Auto::feed_size(gun, 12, 0.25);
  EXPECT_NEAR(box.x, 0.1353, 1e-9);
  EXPECT_NEAR(box.y, 0.234, 1e-9);
  EXPECT_NEAR(box.z, 0.2736, 1e-9);

  Dict twin = autocannon({{"twin", true}});
  // Two guns do not weigh twice as much: 3.4 is left out of each and 9 is added once, which makes
  // about 101.4 in place of 99.2.
  EXPECT_NEAR(Arms::gun_profile(twin).mass, 2 * (single.mass - 3.4) + 9, 1e-9);
  EXPECT_NEAR(Auto::lane_positions(twin).at(1), 0.15875, 1e-9);
  for (int pattern = 0; pattern < 4; ++pattern) {  // both feeds point away from the gun, mirrored
    // The pattern is read from the gun itself, not from its auto settings.
    twin.set("profile", double(pattern));
    const Vec3 left = Auto::feed_pose(twin, 0) * Vec3(0, 1, 0),
               right = Auto::feed_pose(twin, 1) * Vec3(0, 1, 0);
    EXPECT_NEAR(left.x, -right.x, 1e-9);
    EXPECT_NEAR(left.y, right.y, 1e-9);
    // Pattern 1 is measured by height and the others by reach to the side. The bound is 0.9 *
    // 0.707, about 0.64.
    EXPECT_GT(pattern == 1 ? left.y : right.x, 0.9 * std::hypot(0.7, 0.1));
  }
  EXPECT_EQ(Auto::capacity(autocannon({{"feed", 2.0}})), 6);

  // Capacity runs from 1 to 48. A feed must be a whole number, and twin must be a boolean, so the
  // number 1.0 is refused.
  for (const Dict& settings :
       {Dict{{"capacity", 0.0}}, Dict{{"capacity", 49.0}}, Dict{{"feed", 1.5}}, Dict{{"twin", 1.0}}}) {
    Dict broken = autocannon();
    broken.dict("auto").merge(settings);
    EXPECT_FALSE(Auto::valid(broken));
  }
}

TEST(MG, WorksOutMachineGuns) {
  const Dict gun = machine_gun();
  EXPECT_TRUE(MG::valid(gun));
  const GunProfile profile = Arms::gun_profile(gun);
  EXPECT_NEAR(profile.mass, 16.8, 1e-9);
  EXPECT_NEAR(profile.interval, 0.0577, 0.00005);
  EXPECT_NEAR(profile.heat_per_shot, 0.0192, 0.00005);
  // Choosing a model also rewrites the barrel length, which was 38 calibers in main_gun.
  EXPECT_NEAR(gun.real("calibers"), 74.49, 0.005);
  const MG::Stock plain = MG::stock(gun);
  EXPECT_EQ(plain.ball, 384);
  EXPECT_EQ(plain.piercing, 96);
  // Tracers come off the top: a quarter of 480 is 120, and the other 360 split four to one as
  // before, into 288 and 72.
  const MG::Stock mixed = MG::stock(machine_gun(0, {{"tracer_ratio", 0.25}}));
  EXPECT_EQ(mixed.ball, 288);
  EXPECT_EQ(mixed.piercing, 72);
  EXPECT_EQ(mixed.left(), 480);

  const GunProfile ball = Arms::gun_profile(machine_gun(0, {{"mount", 1.0}, {"down", 35.0}, {"up", 75.0}}));
  // The mount narrows the requested 35 down and 75 up, and the depression comes out negative.
  EXPECT_EQ(ball.depression, -22);
  EXPECT_EQ(ball.elevation, 30);
  EXPECT_EQ(MG::role(machine_gun(0, {{"mount", double(MG::BALL)}})), Duty::RADIO_OPERATOR);
  EXPECT_EQ(MG::role(machine_gun(0, {{"mount", double(MG::COAX)}})), Duty::GUNNER);
  // A role set by hand is used here in place of one that follows from the mount.
  EXPECT_EQ(MG::role(machine_gun(0, {{"role", 4.0}})), Duty::LOADER);

  for (const Dict& settings : {Dict{{"side", 0.0}}, Dict{{"feed_trim", Array{0.0, 0.0}}},
                               Dict{{"preferred", 1.0}}, Dict{{"tracer_ratio", 1.1}}}) {
    Dict broken = machine_gun();
    broken.dict("mg").merge(settings);
    EXPECT_FALSE(MG::valid(broken));
  }
}

}  // namespace
}  // namespace tess
