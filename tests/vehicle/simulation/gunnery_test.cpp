/*
 * Tests guns by way of whole vehicles on a flat floor. Each test places a sample, lets the
 * simulation run, asks for fire and gathers what leaves the barrels from the vehicle's fired
 * signal. A request can be refused while a gun isn't ready, so the loops ask again after a while
 * and judge the rounds that came out, not the number of requests.
 */
#include "vehicle/simulation/gunnery.hpp"

#include "vehicle/design/record.hpp"
#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

TEST(Gunnery, AimsLoadsAndFiresUntilTheKindIsGone) {
  Field field;
  Vehicle& vehicle = field.place(sample("offensive_tank"));
  Gunnery& guns = vehicle.gunnery;
  vehicle.damage_rng = Random(3);
  field.run(1);
  vehicle.set_engine(true, true);

  // Ahead is -Z, so this is some 63° to the right and a little above: the gun has to turn before
  // it can agree with the aim.
  const Vec3 target = vehicle.position() + Vec3(120, 8, -60);
  vehicle.aim_target = target;
  field.run(20);
  const auto expected = guns.sight_round(guns.active_gun);
  ASSERT_TRUE(expected);
  // Both directions start where the round does, not at the vehicle's middle, or the distance
  // between the two would count as an aiming error.
  const Vec3 bore = normalized(expected->velocity), wanted = normalized(target - expected->origin);
  EXPECT_GT(dot(bore, wanted), std::cos(radians(0.4)));

  std::vector<Shot> shots;
  std::vector<std::string> heard;
  vehicle.fired.connect(&vehicle, [&](const Shot& shot) { shots.push_back(shot); });
  vehicle.crew_voice_event.connect(&vehicle, [&](const CrewCue& cue) { heard.emplace_back(cue.event); });
  const double mass = vehicle.mass();
  const RoundKind kind = guns.current_weapon()->kind;
  const int stowed = guns.current_weapon()->stock.count(kind), all = guns.ammo;
  // One request a second, until the stock of the kind chosen at the start is used up. The 400 only
  // ends the test if that never happens.
  for (int i = 0; i < 400 && guns.current_weapon()->stock.count(kind) > 0; ++i) {
    guns.fire();
    field.run(1);
  }
  EXPECT_EQ(int(shots.size()), stowed);
  EXPECT_EQ(guns.ammo, all - stowed);
  EXPECT_LT(vehicle.mass(), mass - stowed * 3);  // a round of this calibre weighs more
  EXPECT_NEAR(length(shots[0].velocity), shots[0].round.speed, 1);
  field.run(30);  // it goes through the motions of loading all the same
  EXPECT_FALSE(guns.fire());
  EXPECT_EQ(guns.last_fire_fault, "当前弹种已耗尽");
  EXPECT_EQ(std::ranges::count(heard, "ammo_low"), 1);
  EXPECT_EQ(heard.back(), "ammo_empty");
}

TEST(Gunnery, TheMachineGunThatPointsAtTheAimFires) {
  Field field;
  Vehicle& vehicle = field.place(sample("heavy_assault_tank"));  // the first one stands in its bow
  vehicle.set_engine(true, true);
  std::vector<Vec3> bores;
  vehicle.fired.connect(&vehicle, [&](const Shot& shot) { bores.push_back(normalized(shot.velocity)); });
  for (const Vec3& side : {Vec3(0, 0, -200), Vec3(200, 0, 0), Vec3(0, 0, 200)}) {
    vehicle.aim_target = vehicle.position() + side;
    field.run(25);
    // Only the shot asked for next is judged. If fire is reported but no shot arrives, at(0)
    // throws.
    bores.clear();
    ASSERT_TRUE(vehicle.gunnery.fire_machine_gun()) << vehicle.gunnery.last_fire_fault;
    // A cosine of 0.99 leaves about 8° between bore and aim.
    EXPECT_GT(dot(bores.at(0), normalized(side)), 0.99) << side.x << " " << side.z;
  }
}

TEST(Gunnery, BeltsMixTheirRounds) {
  Dict design = sample("offensive_tank");
  int gun = 0;
  for (const Dict& value : records(design, "guns")) {
    if (!value.has("mg")) continue;
    gun = int(value.whole("id"));
    value.dict("mg").merge({{"boxes", 4.0}, {"tracer_ratio", 0.2}, {"ap_ratio", 0.2}});
  }
  ASSERT_NE(gun, 0);
  Field field;
  Vehicle& vehicle = field.place(design);
  field.run(0.5);
  WeaponState& weapon = *vehicle.gunnery.state(gun);
  // The two add up to 384, and 77 is a fifth of that, rounded: ap_ratio divides what isn't tracer.
  EXPECT_EQ(weapon.stock.count(RoundKind::MG), 307);
  EXPECT_EQ(weapon.stock.count(RoundKind::MG_AP), 77);
  std::string order;
  vehicle.fired.connect(&vehicle, [&](const Shot& shot) {
    order += shot.round.kind == RoundKind::MG_TRACER ? 't' : shot.round.kind == RoundKind::MG_AP ? 'a' : '.';
  });
  for (int i = 0; i < 300 && order.size() < 12; ++i) {
    vehicle.gunnery.fire(gun);
    field.run(0.02);
  }
  // Tracers are shots 1, 6 and 11, as a ratio of 0.2 asks; the armour-piercing ones, 2 and 9, go
  // between them.
  EXPECT_EQ(order, "ta...t..a.t.");
}

}  // namespace
}  // namespace tess
