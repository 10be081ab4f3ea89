// Whoever drives without looking stays in the world, and nothing holds him for good.

#include <gtest/gtest.h>

#include "engine/core/random.hpp"
#include "maps/border_town.hpp"
#include "maps/greybay_district.hpp"
#include "maps/proving_ground.hpp"
#include "maps/shattered_frontline.hpp"
#include "settings/graphics.hpp"
#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

// With the foot down; who stands for two seconds backs away and turns, as anybody would.
struct Rover {
  Vehicle& vehicle;
  Vec3 mark{0.0};  // where it last got on
  // Seconds since the mark last moved, the longest such time, and the steering while it gets on.
  double stands = 0, longest = 0, turn = 0;

  void drive(Random& random, double seconds) {
    constexpr Vec2 KEYS[]{{0, 1}, {0, -1}, {1, 0}, {-0.7, -0.7}, {0, 1}, {-1, 0}, {0.7, 0.7}};
    // Only more than 3 from the mark counts as getting on, so rocking to and fro on one spot
    // doesn't reset the time.
    if (distance(vehicle.position(), mark) > 3) {
      mark = vehicle.position();
      stands = 0;
      // The old steering is kept four times out of five, which makes for long curves instead of a
      // jitter.
      turn = random.chance(0.8) ? turn : random.real(-0.5, 0.5);
    }
    stands += seconds;
    longest = std::max(longest, stands);
    vehicle.controls =
        stands < 2 ? normalized(Vec2(turn, 1)) : KEYS[int((stands - 2) / 3.5) % std::size(KEYS)];
    // The crew is healed at every step, so that knocks can't leave a vehicle standing for want of
    // a driver.
    for (auto& [seat, health] : vehicle.condition.crew) health = 100;
  }
};

class Roaming : public testing::TestWithParam<const char*> {
 protected:
  Battlefield& load() {
    // Set before the map is made, so that it is already built at this tier.
    Graphics::tier = Graphics::ULTRA_LOW;
    const std::string name = GetParam();
    if (name == "range") return tree.add<ProvingGround>();
    if (name == "town") return tree.add<BorderTown>("", TownPlan::load());
    if (name == "city") return tree.add<GreybayDistrict>("", CityPlan::load());
    return tree.add<ShatteredFrontline>("", FrontPlan::load());
  }
  SceneTree tree;
};

TEST_P(Roaming, LeavesNobodyBehind) {
  constexpr double SECONDS = 45;
  const Battlefield& map = load();
  // A fixed seed, so that a failure comes again in the next run.
  Random random(7);
  std::vector<Rover> rovers;
  for (const char* stem :
       {"offensive_tank", "heavy_assault_tank", "security_tank_b", "utility_assault_tank"}) {
    const Blueprint blueprint = Compiler::compile(sample(stem));
    Vehicle& vehicle = tree.top().add(Vehicle::prepare(blueprint));
    const int place = int(rovers.size());
    // Places 0 to 3 become team 0 slots 0 and 1, then team 1 slots 0 and 1. Each is lifted by its
    // own spawn height and a little more, so as not to start in the ground.
    vehicle.set_pose(map.spawn_pose(place / 2, place % 2) * at(UP * (vehicle.report.spawn + 0.1)));
    vehicle.set_mask(Layers::SUPPORT | Layers::VEHICLE);
    vehicle.set_engine(true, true);
    rovers.push_back({vehicle});
  }
  for (int step = 0; step < SECONDS * SceneTree::STEPS_PER_SECOND; ++step) {
    // All are steered before the one frame that moves them together.
    for (Rover& rover : rovers) rover.drive(random, SceneTree::STEP);
    tree.frame(SceneTree::STEP);
  }
  for (const Rover& rover : rovers) {
    const Vec3 at = rover.vehicle.position();
    EXPECT_TRUE(map.bounds.contains({at.x, at.z})) << at.x << ", " << at.z;
    EXPECT_GT(at.y, map.elevation({at.x, at.z}));
    EXPECT_LT(rover.longest, 30) << "at " << rover.mark.x << ", " << rover.mark.z;
  }
}

// Through the car park, from the first to the last car.
TEST(City, ParkedCarsStopLightVehiclesAndHoldNoTank) {
  constexpr double FIRST = 79, LAST = 99.4, ROW = -41;  // m
  Graphics::tier = Graphics::ULTRA_LOW;
  for (const bool heavy : {false, true}) {
    SceneTree tree;
    auto& city = tree.add<GreybayDistrict>("", CityPlan::load());
    Blueprint blueprint = Compiler::compile(sample("assault_tank"));
    // The report is copied, changed and put back before the vehicle is prepared from it. The light
    // and the heavy run thus differ in mass alone.
    const auto report = std::make_shared<Report>(*blueprint.report);
    if (!heavy) report->mass = Crushable::HEAVY - 1;
    blueprint.report = report;
    Vehicle& vehicle = tree.top().add(Vehicle::prepare(blueprint));
    // Turned to face +x along the row, 7 before the first car.
    vehicle.set_pose(pose_at({FIRST - 7, vehicle.report.spawn + 0.1, ROW}, {0, -90, 0}));
    vehicle.set_engine(true, true);
    vehicle.controls = {0, 1};
    double held = 0, longest = 0;
    for (int step = 0; step < 15 * SceneTree::STEPS_PER_SECOND && vehicle.position().x < LAST; ++step) {
      tree.frame(SceneTree::STEP);
      // The first second is left out, as the vehicle is still setting off. After that the time
      // below 3 km/h adds up, and starts anew as soon as it is faster.
      held = step > SceneTree::STEPS_PER_SECOND && vehicle.speed_kph < 3 ? held + SceneTree::STEP : 0;
      longest = std::max(longest, held);
    }
    const auto flat = std::ranges::count_if(city.crushables, [](const auto& car) { return car->is_flat(); });
    // The heavy one flattens all five cars on its way, the light one none.
    EXPECT_EQ(flat, heavy ? 5 : 0);
    EXPECT_EQ(vehicle.position().x > LAST, heavy);
    EXPECT_GT(vehicle.position().x, FIRST - 5) << "it has come to the first one";
    // Only the tank must never be held for a second. The light vehicle is meant to be stopped.
    EXPECT_TRUE(longest < 1 || !heavy) << longest;
  }
}

// The names pick the map in load(), where "front" is what remains after the other three, and they
// also end the tests' names.
INSTANTIATE_TEST_SUITE_P(Maps, Roaming, testing::Values("range", "town", "city", "front"),
                         [](const auto& map) { return std::string(map.param); });

}  // namespace
}  // namespace tess
