/*
 * Checks how module records become numbers for the drive: engine power and mass, tank volume,
 * gears, revolutions, fuel use and heat. Records are built by the two helpers below, one for
 * engines with a family and one for old records that hold just a capacity. Power turns them into
 * an EngineProfile or a Transmission, and the later tests pass those on to the functions that work
 * at run time. The expected values pin the scaling laws, so changing a constant in Power shows up
 * here.
 */
#include "vehicle/running/power.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/design.hpp"

namespace tess {
namespace {

// Begins with the family's complete standard record and merges the changes last, so that they win
// over the standard values. This is also how the tests below make invalid parts.
Dict engine_part(std::string_view family, std::initializer_list<std::pair<Key, Value>> changes = {}) {
  Dict part = Power::engine_config(family);
  part.set("type", "engine");
  part.merge(Dict(changes));
  return part;
}

// An old record has no family; its capacity is read as the power in kW.
Dict legacy(double kw, std::initializer_list<std::pair<Key, Value>> changes = {}) {
  Dict part{{"type", "engine"}, {"capacity", kw}};
  part.merge(Dict(changes));
  return part;
}

TEST(Power, ScalesEnginesFromTheirFamily) {
  struct Case {
    Dict part;
    double kw, mass, length;
  };
  // Power follows the cylinder count directly, mass does not: 16 cylinders instead of 8 double 252
  // kW to 504, but the mass becomes 590 * 2^0.7 = 958.5. The power rating scales the output
  // between 0.78 and 1.27 of the standard: 196.56 and 320.04 kW.
  for (const Case& c : {Case{engine_part("v_gas"), 252, 590, 0.99},
                        Case{engine_part("v_gas", {{"power_rating", 0.0}}), 196.56, 505.8, 0.9327},
                        Case{engine_part("v_gas", {{"power_rating", 2.0}}), 320.04, 684.2, 1.0485},
                        Case{engine_part("v_gas", {{"cylinders", 16.0}}), 504, 958.5, 1.6434},
                        Case{engine_part("v_gas", {{"cylinders", 4.0}}), 126, 363.2, 0.6633},
                        Case{engine_part("radial_gas", {{"cylinders", 9.0}}), 293.1, 614.1, 0.73}}) {
    const EngineProfile engine = Power::engine(c.part);
    EXPECT_NEAR(engine.kw, c.kw, 0.1);
    EXPECT_NEAR(engine.mass, c.mass, 0.1);
    EXPECT_NEAR(engine.size.z, c.length, 0.0005);
    EXPECT_TRUE(Power::valid_module(c.part));
  }
  const EngineProfile standard = Power::engine(engine_part("v_gas"));
  EXPECT_NEAR(standard.idle_fuel, 8.316, 1e-9);
  // The usual count belongs to the family and stays at 8 whatever the part has.
  EXPECT_EQ(Power::engine(engine_part("v_gas", {{"cylinders", 16.0}})).usual_cylinders, 8);
  EXPECT_NEAR(standard.load_fuel, 113.19, 0.005);
  EXPECT_NEAR(Power::engine(engine_part("radial_gas", {{"cylinders", 9.0}})).size.x, 1.16 * 1.0919, 0.001);
  EXPECT_EQ(Power::engine(engine_part("inline", {{"inline_diesel", true}})).sound, "inline_diesel");
}

TEST(Power, RunsEnginesOfOldDesignsTogether) {
  const EngineProfile one = Power::engine(legacy(220));
  // Old engines use fixed factors per kW: 220 * 0.47 for fuel and 220 * 0.0097 for heat.
  EXPECT_NEAR(one.load_fuel, 103.4, 1e-9);
  EXPECT_NEAR(one.heating, 2.134, 1e-9);
  EXPECT_EQ(one.cylinders, 8);

  const Array modules{Dict{{"type", "fuel"}}, legacy(165, {{"model", 0.0}}), legacy(220), legacy(220)};
  // The strongest engine is the primary one, and of two equal ones the first, hence index 2 and
  // not 3. Indices count all modules, the tank included.
  EXPECT_EQ(Power::primary_engine(modules), 2);
  const EngineProfile both = Power::drive_profile(modules, 2);
  EXPECT_DOUBLE_EQ(both.kw, 605);
  // Torque is averaged by power. The 165 kW engine counts with 0.94 and the other two with 1:
  // (155.1 + 440) / 605 = 0.984.
  EXPECT_NEAR(both.torque, (0.94 * 165 + 440) / 605, 1e-12);
  EXPECT_DOUBLE_EQ(both.mass, 620);

  const Array newer{legacy(900), engine_part("inline")};
  // An engine with a family goes before an old one even if that claims more power, and it then
  // drives alone: 180 kW, not 1080.
  EXPECT_EQ(Power::primary_engine(newer), 1);
  EXPECT_DOUBLE_EQ(Power::drive_profile(newer, 1).kw, 180);
  EXPECT_EQ(Power::primary_engine({}), -1);
  EXPECT_EQ(Power::engine(legacy(900000)).kw, 1600);  // a file may claim anything
}

TEST(Power, MeasuresTanks) {
  const Dict box{{"type", "fuel"}, {"capacity", 172.8}, {"tank_size", numbers(Power::TANK_SIZE)}};
  EXPECT_NEAR(Power::fuel_capacity(box), 172.8, 1e-9);
  EXPECT_NEAR(Power::fuel_mass(box), 53.512, 1e-9);
  const Dict old{{"type", "fuel"}, {"capacity", 345.6}};
  // An old tank has no size, so it is scaled from the standard one. Twice the standard 172.8 means
  // edges longer by the cube root of 2.
  EXPECT_NEAR(Power::tank_scale(old), std::cbrt(2), 1e-9);
  EXPECT_NEAR(Power::fuel_capacity(old), 345.6, 1e-9);

  // Dict is a handle to shared data, so without the copy the change of shape would reach box too.
  Dict wedge = box.copy();
  wedge.set("tank_shape", 2.0);
  // The width tapers by 0.52 towards the top, so on average 1 - 0.52 / 2 = 0.74 of the box is
  // left.
  EXPECT_NEAR(Power::fuel_capacity(wedge) / 172.8, 0.74, 1e-9);
  const auto slices = Power::module_bounds(wedge, Power::fuel_size(wedge));
  ASSERT_EQ(slices.size(), 5u);
  // Five boxes stand in for the wedge. The topmost takes the width at its lower edge, 4/5 of the
  // way up: 0.4 * (1 - 0.416) = 0.2336, so it encloses the taper.
  EXPECT_NEAR(slices[4].size().x, 0.4 * (1 - 0.52 * 0.8), 1e-9);
  EXPECT_NEAR(slices[4].high.y, 0.3, 1e-9);

  const auto radial = Power::module_bounds(engine_part("radial_gas"), Vec3(1, 1, 1));
  ASSERT_EQ(radial.size(), 5u);
  EXPECT_NEAR(radial[0].size().x, 0.8, 1e-9);
  EXPECT_NEAR(radial[2].size().x, 1, 1e-9);
}

TEST(Power, GearsTheDrive) {
  const Dict running = Design::blank().dict("running");
  // Without a gearbox there is still a usable drive: one gear with ratio 1, whatever speed or gear
  // is asked for.
  const Transmission bare = Power::transmission(running, 0.43, {}, true);
  EXPECT_FALSE(bare.installed);
  EXPECT_EQ(bare.forward, 1);
  EXPECT_EQ(bare.efficiency, 0.86);
  EXPECT_EQ(Power::gear_at(bare, 9, 1), 1);
  EXPECT_EQ(Power::gear_ratio(bare, -1), 1);

  const Transmission automatic =
      Power::transmission(running, 0.43, {{"gearbox_model", 1.0}, {"reverse_gears", 3.0}}, true);
  EXPECT_DOUBLE_EQ(automatic.leverage, 1);
  EXPECT_DOUBLE_EQ(automatic.speed, 10.8);
  EXPECT_NEAR(automatic.reverse_speed, 0.545, 1e-12);
  EXPECT_FALSE(automatic.legacy);
  EXPECT_NEAR(Power::gear_ratio(automatic, -2), 1.115, 1e-9);
  EXPECT_NEAR(Power::gear_ratio(automatic, 3), 1.372, 1e-9);
  // An index beyond the last gear must not read past the ratios; it gives the ratio 1 of the top
  // gear.
  EXPECT_EQ(Power::gear_ratio(automatic, 200), 1);  // a peer may claim any gear
  EXPECT_EQ(Power::gear_at(automatic, 20, 1), 6);
  // At a standstill a slight pull back is ignored: -0.05 keeps first gear, while -0.08 selects
  // reverse. Reverse gears are negative numbers.
  EXPECT_EQ(Power::gear_at(automatic, 0, -0.05), 1);
  EXPECT_EQ(Power::gear_at(automatic, 0, -0.08), -1);
  EXPECT_EQ(Power::gear_at(automatic, -5.8, -1), -3);
  EXPECT_EQ(Power::gear_at(automatic, 3, -1), -1);  // still rolling forward

  const Transmission old = Power::transmission(running, 0.43, {{"capacity", 1.0}}, true);
  EXPECT_TRUE(old.legacy);
  // At 24% of the top speed the old gearbox is still in first gear, at half of it in third.
  EXPECT_EQ(Power::gear_at(old, 0.24 * 10.8, 1), 1);
  EXPECT_EQ(Power::gear_at(old, 0.5 * 10.8, 1), 3);
  EXPECT_EQ(Power::gear_ratio(old, 200), 1);

  // Again a copy, because running is shared data.
  Dict geared = running.copy();
  geared.set("gear", -4.0);
  EXPECT_DOUBLE_EQ(Power::transmission(geared, 0.43, {}, false).speed, 26);
}

TEST(Power, TurnsTheEngineWithTheWheels) {
  const EngineProfile engine = Power::engine(engine_part("v_gas"));
  const Transmission drive{.leverage = 1, .speed = 10.8, .installed = true, .forward = 4};
  EXPECT_NEAR(Power::rpm_target(engine, drive, 5, 1.62, 1, true), 1929.8, 0.05);
  // At a standstill under full throttle the engine turns at 1520, above its idle 730; at high
  // speed it is held at 3150.
  EXPECT_EQ(Power::rpm_target(engine, drive, 0, 1.62, 1, true), 1520);
  EXPECT_EQ(Power::rpm_target(engine, drive, 9, 1.62, 1, false), 730);
  EXPECT_EQ(Power::rpm_target(engine, drive, 30, 1.62, 1, true), 3150);
  // Idle use plus the load's part of the rest: 8.316 + 0.55 * 113.19 = 70.57.
  EXPECT_NEAR(Power::fuel_rate(engine, 0.55), 70.57, 0.005);
  EXPECT_NEAR(Power::fuel_rate(Power::engine(engine_part("turbine_compact")), 0.55), 250.18, 0.005);
}

// Ten minutes at full load and 4.95 m/s, for which the cooling was worked out.
TEST(Power, SettlesAtItsHottestFullPower) {
  for (const auto family : Power::ENGINE_KEYS) {
    const double heating = Power::engine(engine_part(family)).heating;
    const double cooling = Power::cooling_need(heating);
    // Starting cold, 36000 steps of 1/60 s bring each family to the same 102 degrees, because the
    // cooling is derived from its own heating.
    double temperature = Power::AMBIENT;
    for (int step = 0; step < 600 * 60; ++step)
      temperature = Power::temperature_step(temperature, 4.95, 1, heating, cooling, 1 / 60.0);
    EXPECT_NEAR(temperature, 102, 0.01) << family;
  }
  EXPECT_NEAR(Power::temperature_step(90, 0, 1, 1.94, 1, 1), 90.3824, 1e-9);
  EXPECT_EQ(Power::thermal_output(102), 1);
  // Up to 102 degrees there is no loss. At 118 the output is midway between 1 and the floor of
  // 0.15, which keeps an overheated engine from stopping altogether.
  EXPECT_NEAR(Power::thermal_output(118), 0.575, 1e-12);
  EXPECT_NEAR(Power::thermal_output(500), 0.15, 1e-12);
}

TEST(Power, RefusesBrokenModules) {
  // A drum is round, so its first two measures have to agree: 0.5 by 0.5 passes, while 0.5 by 0.6
  // in the list below is refused.
  const Dict drum{{"type", "fuel"}, {"tank_shape", 1.0}, {"tank_size", Array{0.5, 0.5, 0.9}}};
  EXPECT_TRUE(Power::valid_module(drum));
  // Each part breaks one rule: a count or value outside the family's range, an unknown family or
  // model, a number where a truth value belongs, or a shaped tank without a size.
  for (const Dict& part :
       {engine_part("v_gas", {{"cylinders", 7.0}}), engine_part("turbine_heavy", {{"cylinders", 8.0}}),
        engine_part("v_gas", {{"engine_family", "steam"}}), engine_part("inline", {{"inline_diesel", 1.0}}),
        engine_part("v_gas", {{"displacement", 1.5}}), legacy(200, {{"model", 3.0}}),
        Dict{{"type", "gearbox"}, {"forward_gears", 2.0}},
        Dict{{"type", "radiator"}, {"radiator_model", 2.0}}, Dict{{"type", "fuel"}, {"tank_shape", 2.0}},
        Dict{{"type", "fuel"}, {"tank_shape", 1.0}, {"tank_size", Array{0.5, 0.6, 0.9}}}})
    EXPECT_FALSE(Power::valid_module(part));
}

}  // namespace
}  // namespace tess
