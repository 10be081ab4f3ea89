/*
 * Checks that the ways of working out a flight agree: the aiming solution, the position at a given
 * time, the stepwise forecast and a real projectile in a stepped field. A second test sends rounds
 * at two vehicles in a row and notes whom they meet, in order.
 */
#include "ballistics/projectile.hpp"

#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

Round shell(RoundKind kind, double caliber, double pierce) {
  GunProfile gun;
  gun.caliber = caliber;
  gun.speed = 170;
  gun.pierce = pierce;
  return Arms::round_profile(gun, kind);
}

TEST(Projectile, LandsWhereItWasAimedHoweverTimeIsCut) {
  Field field;
  const Round round = shell(RoundKind::AP, 85, 130);
  const Vec3 muzzle{0, 2, 0}, target{90, 0, -240};
  const auto solution = Projectile::aim_solution(target - muzzle, round);
  ASSERT_TRUE(solution);
  EXPECT_LT(distance(Projectile::flight_position(muzzle, solution->velocity, round, solution->time), target),
            0.1);
  // The forecast must not depend on the step: a coarse one of 1/13 s has to end within the same
  // half metre as 1/60 s.
  for (const double step : {1 / 60.0, 1 / 13.0}) {
    const auto predicted = Projectile::predict_impact(muzzle, solution->velocity, round, {}, {}, step);
    ASSERT_TRUE(predicted);
    EXPECT_LT(distance(*predicted, target), 0.5);
  }
  auto& flying = field.tree.top().add(std::make_unique<Projectile>(round, muzzle, solution->velocity));
  std::vector<ImpactEvent> impacts;
  flying.impact_event.connect([&](const ImpactEvent& event) { impacts.push_back(event); });
  // A little longer than the computed flight, so that the landing falls within the run.
  field.run(solution->time + 0.2);
  ASSERT_EQ(impacts.size(), 1u);
  EXPECT_LT(distance(impacts[0].point, target), 0.5);
  EXPECT_EQ(impacts[0].surface, SurfaceKind::SOIL);
}

TEST(Projectile, MeetsTheNearestVehicleAndGoesOnThroughThinOnes) {
  Field field;
  Vehicle& near = field.place(sample("offensive_tank"), {0, 0, -60});
  Vehicle& far = field.place(sample("offensive_tank"), {0, 0, -90});
  field.run(1);
  // The farther one comes first on purpose: a projectile that took the first vehicle in the list,
  // not the nearest on its way, would fail.
  const std::vector<Handle<Vehicle>> vehicles{&far, &near};
  const auto fire = [&](const Round& round) {
    const Vec3 muzzle{-0.4, 1.1, 0};
    auto& flying =
        field.tree.top().add(std::make_unique<Projectile>(round, muzzle, Vec3(0, 2, -round.speed)));
    flying.vehicles = &vehicles;
    std::vector<Vehicle*> met;
    flying.impact_event.connect([&](const ImpactEvent& event) { met.push_back(event.vehicle); });
    field.run(2);
    return met;
  };
  EXPECT_EQ(fire(shell(RoundKind::AP, 85, 20)), std::vector<Vehicle*>{&near});
  const auto through = fire(shell(RoundKind::APFSDS, 120, 4000));
  // At least two, since the round may go on and meet something else behind the second vehicle.
  ASSERT_GE(through.size(), 2u);
  EXPECT_EQ(through[1], &far);
}

}  // namespace
}  // namespace tess
