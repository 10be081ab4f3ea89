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
  double stands = 0, longest = 0, turn = 0;

  void drive(Random& random, double seconds) {
    constexpr Vec2 KEYS[]{{0, 1}, {0, -1}, {1, 0}, {-0.7, -0.7}, {0, 1}, {-1, 0}, {0.7, 0.7}};
    if (distance(vehicle.position(), mark) > 3) {
      mark = vehicle.position();
      stands = 0;
      turn = random.chance(0.8) ? turn : random.real(-0.5, 0.5);
    }
    stands += seconds;
    longest = std::max(longest, stands);
    vehicle.controls =
        stands < 2 ? normalized(Vec2(turn, 1)) : KEYS[int((stands - 2) / 3.5) % std::size(KEYS)];
    for (auto& [seat, health] : vehicle.condition.crew) health = 100;
  }
};

class Roaming : public testing::TestWithParam<const char*> {
 protected:
  Battlefield& load() {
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
  Random random(7);
  std::vector<Rover> rovers;
  for (const char* stem :
       {"offensive_tank", "heavy_assault_tank", "security_tank_b", "utility_assault_tank"}) {
    const Blueprint blueprint = Compiler::compile(sample(stem));
    Vehicle& vehicle = tree.top().add(Vehicle::prepare(blueprint));
    const int place = int(rovers.size());
    vehicle.set_pose(map.spawn_pose(place / 2, place % 2) * at(UP * (vehicle.report.spawn + 0.1)));
    vehicle.set_mask(Layers::SUPPORT | Layers::VEHICLE);
    vehicle.set_engine(true, true);
    rovers.push_back({vehicle});
  }
  for (int step = 0; step < SECONDS * SceneTree::STEPS_PER_SECOND; ++step) {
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

TEST(City, ParkedCarsGiveWayToTanks) {
  Graphics::tier = Graphics::ULTRA_LOW;
  SceneTree tree;
  tree.add<GreybayDistrict>("", CityPlan::load());
  const auto is_car = [](const RigidBody* body) { return body->name().starts_with("Parked car"); };
  auto cars = tree.top().below<RigidBody>();
  std::erase_if(cars, std::not_fn(is_car));
  ASSERT_GT(cars.size(), 10u);
  const Blueprint blueprint = Compiler::compile(sample("assault_tank"));
  Vehicle& vehicle = tree.top().add(Vehicle::prepare(blueprint));
  RigidBody& car = **std::ranges::find(cars, Vec2(-34, 5.7), [](const RigidBody* body) {
    return glm::round(Vec2(body->position().x, body->position().z) * 10.0) / 10.0;
  });
  const Vec3 place = car.position();
  vehicle.set_pose(at(place + Vec3(12, vehicle.report.spawn + 0.1, 0)) * pose_at({}, {0, 90, 0}));
  vehicle.set_engine(true, true);
  vehicle.controls = {0, 1};
  for (int step = 0; step < 5 * SceneTree::STEPS_PER_SECOND; ++step) tree.frame(SceneTree::STEP);
  EXPECT_GT(distance(car.position(), place), 5);
  EXPECT_GT(vehicle.speed_kph, 10);
}

INSTANTIATE_TEST_SUITE_P(Maps, Roaming, testing::Values("range", "town", "city", "front"),
                         [](const auto& map) { return std::string(map.param); });

}  // namespace
}  // namespace tess
