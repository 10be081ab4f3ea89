/*
 * Fires rounds at sample vehicles and checks what the damage system reports and changes. Rounds
 * are handed directly to receive_round with a start, a direction and a speed, and results come
 * back through the combat_event signal, which the tests turn into text. Other tests look at the
 * hit zones themselves: whether what they stand for is still there, and whether a traced ray meets
 * them. Field supplies the scene and advances its time between shots.
 */
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

// Puts a result into text so that two runs can be compared as strings. Numbers are cut to whole
// ones and health to whole percent, so smaller differences don't show.
std::string written(const CombatResult& result) {
  std::string text = std::to_string(int(result.type)) + ":";
  if (result.impact) {
    text += " outcome " + std::to_string(int(result.impact->outcome)) + " left " +
            std::to_string(int(result.impact->remaining)) + " rays " +
            std::to_string(result.impact->rays.size());
  }
  for (const PartHit& hit : result.hits) {
    text += "\n  " + hit.label + " " + std::string(HARMS[hit.source].name) + " " +
            std::to_string(int(hit.before * 100)) + ">" + std::to_string(int(hit.after * 100));
  }
  for (const std::string& event : result.events) text += "\n  " + event;
  return text + (result.destroyed ? "\n  destroyed: " + std::string(WRECK_REASONS[result.reason]) : "") +
         "\n";
}

// Two hundred hits from all sides, or as many as it takes.
std::string ordeal(std::string_view stem, RoundKind kind, double caliber, std::set<Outcome>& outcomes) {
  Field field;
  Vehicle& vehicle = field.place(sample(stem));
  // Both sources of chance have fixed seeds, this one for the damage and the one below for the
  // aim, so equal arguments have to give an equal story.
  vehicle.damage_rng = Random(11);
  field.run(1);
  std::string story;
  // Connected after the first second, so that settling on the ground adds nothing to the story.
  vehicle.combat_event.connect(&vehicle, [&](const CombatResult& result) {
    story += written(result);
    if (result.impact) outcomes.insert(result.impact->outcome);
  });
  GunProfile gun;
  gun.caliber = caliber;
  gun.speed = 170;
  // Penetration grows with the caliber: 85 gives 144.5.
  gun.pierce = caliber * 1.7;
  const Round round = Arms::round_profile(gun, kind);
  Random random(5);
  for (int i = 0; i < 200 && !vehicle.wrecked(); ++i) {
    const double around = random.real(0, TAU);
    // Every fourth one only grazes the roof.
    const double height = i % 4 == 0 ? 1.5 : random.real(0, 9);
    // The shot starts on a circle of 30 around the vehicle.
    const Vec3 from = vehicle.position() + Vec3(30 * std::sin(around), height, 30 * std::cos(around));
    // The target is a random point in the vehicle's own space, carried into the world, so the aim
    // follows the vehicle as it moves or turns.
    const Vec3 to =
        vehicle.world() * (Vec3(random.real(-1, 1), random.real(-0.5, 0.8), random.real(-2.4, 2.4)));
    vehicle.damage.receive_round(round, from, normalized(to - from), round.speed);
    // Half a second lets the effects of one hit play out before the next.
    field.run(0.5);
  }
  return story;
}

TEST(Damage, TellsTheSameStoryForTheSameSeed) {
  std::set<Outcome> outcomes;
  const std::string story = ordeal("offensive_tank", RoundKind::AP, 85, outcomes);
  // A set of its own, so the repeated run can't add to the outcomes counted below.
  std::set<Outcome> again;
  EXPECT_EQ(story, ordeal("offensive_tank", RoundKind::AP, 85, again));
  // The story has to reach the end of the vehicle, or the comparison would leave out its
  // destruction.
  EXPECT_NE(story.find("destroyed"), story.npos) << story;
  // These runs are there for variety: different rounds against two vehicles, and then a weak
  // round, have to produce at least seven of the eight outcomes listed below.
  for (const RoundKind kind : {RoundKind::APHE, RoundKind::HEAT, RoundKind::HESH, RoundKind::HE,
                               RoundKind::APFSDS, RoundKind::SMOKE}) {
    ordeal("utility_assault_tank_bvm", kind, 105, outcomes);
    ordeal("security_tank_a", kind, 105, outcomes);
  }
  ordeal("utility_assault_tank_bvm", RoundKind::AP, 45, outcomes);
  EXPECT_GE(outcomes.size(), 7u)
      << "of blocked, smoke, ricochet, overpenetration, penetrated, partial, exposed, spall";
}

TEST(Damage, ShootsPanelsOffTheVehicle) {
  Field field;
  Vehicle& vehicle = field.place(sample("heavy_assault_tank"));
  field.run(1);
  // Bound by reference, because the test watches this same panel lose its health and its scene
  // node.
  auto& [key, panel] = *vehicle.model.add_on.panels.panels.begin();
  std::string events;
  vehicle.combat_event.connect(&vehicle, [&](const CombatResult& result) {
    for (const std::string& event : result.events) events += event + "\n";
  });
  GunProfile gun;
  gun.caliber = 30;
  gun.speed = 900;
  gun.pierce = 10;  // it harms nothing behind the panel
  const Round round = Arms::round_profile(gun, RoundKind::AP);
  const double mass = vehicle.mass(), fuel = vehicle.plant.fuel_mass();
  // Aims afresh for every round: from 10 in front of the panel's centre, straight against its
  // outer side. The loop ends once the panel is nearly gone, and the count stops it if the shots
  // do nothing.
  for (int i = 0; i < 200 && vehicle.condition.health(key) > 0.05; ++i) {
    const Vec3 out = panel.surface->world().basis[2];
    const Vec3 aim = panel.surface->world() * panel.bounds.center();
    vehicle.damage.receive_round(round, aim + out * 10.0, -out, round.speed);
  }
  // The whole text is compared, so a second event, or one about another part, would fail the test
  // as well.
  EXPECT_EQ(events, panel.label + " #" + std::to_string(key.station) + "脱落\n");
  // The vehicle becomes lighter by the panel, but also by the fuel lost meanwhile, which is
  // therefore added to the panel's mass.
  EXPECT_NEAR(mass - vehicle.mass(), panel.mass + fuel - vehicle.plant.fuel_mass(), 0.1);
  field.run(1);
  // The fallen panel stays in the scene for a while: it is still there after one second and gone
  // after five.
  ASSERT_TRUE(panel.root);
  EXPECT_LT(panel.root->world_position().y, vehicle.position().y) << "it lies on the ground";
  field.run(4);
  EXPECT_FALSE(panel.root) << "and is cleared away";
}

TEST(Damage, HurtsOnlyWhatIsThere) {
  Field field;
  Vehicle& vehicle = field.place(sample("offensive_tank"));
  field.run(1);
  // Finds the zone of the last crew member on the roster by matching its station with the seat's
  // index.
  const HitZone* seat = nullptr;
  for (const HitZone& zone : vehicle.damage.damage.zones)
    if (zone.crew && vehicle.report.roster.back().index == zone.key.station) seat = &zone;
  ASSERT_TRUE(seat);
  EXPECT_TRUE(vehicle.damage.damage_zone_present(*seat));
  // The zone itself remains; just the entry for its occupant goes, and the zone must then count as
  // absent.
  vehicle.crew_change.occupants.erase(seat->key.station);
  EXPECT_FALSE(vehicle.damage.damage_zone_present(*seat)) << "nobody sits there any more";

  const auto barrel = std::ranges::find(vehicle.damage.damage.zones, PartKind::BARREL, &HitZone::kind);
  ASSERT_NE(barrel, vehicle.damage.damage.zones.end());
  EXPECT_TRUE(vehicle.damage.damage_zone_present(*barrel));
  // An ammunition explosion under this turret throws it off, and the barrel goes with it.
  vehicle.damage.destroy(WreckReason::AMMUNITION, vehicle.position(), vehicle.body.turrets()[0].id);
  field.run(0.5);
  ASSERT_TRUE(vehicle.body.turrets()[0].thrown);
  EXPECT_FALSE(vehicle.damage.damage_zone_present(*barrel)) << "it left with its turret";
}

// They hang down into the hull, below the armour of the turret that they belong to.
TEST(Damage, MeetsInTheHullWhatStandsInTheTurretRing) {
  Field field;
  Vehicle& vehicle = field.place(sample("utility_assault_tank"));
  int crew = 0, others = 0;
  for (const HitZone& zone : vehicle.damage.damage.zones) {
    // Looks just at zones in a ring that belong to a host above 0.
    if (!zone.ring || zone.host <= 0) continue;
    // The middle of the zone seen from above, but at 30% of its height, to be in the low part. A
    // zone from 0 to 1 gives 0.3.
    const Vec3 low =
        zone.bounds.center() * Vec3(1, 0, 1) + UP * lerp(zone.bounds.low.y, zone.bounds.high.y, 0.3);
    const auto trace = vehicle.damage.trace_round(zone.anchor->world() * low, RIGHT, 5);
    ASSERT_TRUE(trace && trace->inside) << zone.label;
    const auto met = std::ranges::find(*trace->inside, &zone, &PartCrossing::zone);
    ASSERT_NE(met, trace->inside->end()) << zone.label;
    // The ray starts within the zone, so the crossing has to be marked as starting inside rather
    // than as an entry from outside.
    EXPECT_TRUE(met->inside) << zone.label;
    // The choice yields one of the two counters itself, which is then raised.
    ++(zone.crew ? crew : others);
  }
  EXPECT_EQ(crew, 2);
  EXPECT_EQ(others, 1) << "the carousel";
}

}  // namespace
}  // namespace tess
