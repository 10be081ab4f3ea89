#include <chrono>
#include <iostream>

#include "engine/physics/scene.hpp"

using namespace tess;

namespace {

// Vehicle-like: 300 plates of 10 mm, a floor of them at the origin's height.
std::unique_ptr<RigidBody> shell(int plates = 300) {
  auto body = std::make_unique<RigidBody>("Shell");
  const Shape floor = Shape::box({0.6, 0.01, 0.6}), side = Shape::box({0.01, 0.5, 0.5});
  for (int i = 0; i < plates; ++i) {
    const double x = i % 5 * 0.6 - 1.2, z = i / 5 % 10 * 0.6 - 2.7;
    if (i < 50)
      body->add_shape(floor, at({x, 0.005, z}));
    else
      body->add_shape(side, pose_at({x, 0.4 + 0.25 * (i / 50), z}, {0, 20.0 * i, 0}));
  }
  body->set_mass(20'000);
  body->set_center({0, 0.6, 0});
  body->set_can_sleep(false);
  body->set_continuous(true);
  return body;
}

}  // namespace

TEST_F(Bodies, AShellOfThinPlatesRestsWhereItShould) {
  slab();
  auto& body = tree.top().add(shell());
  body.set_position({0, 0.032, 0});
  run(120);
  EXPECT_NEAR(body.world_position().y, 0, 0.002);
  const auto start = std::chrono::steady_clock::now();
  for (int step = 0; step < 600; ++step) {
    for (int i = 100; i < 160; ++i) {
      Collider& plate = *body.colliders()[i];
      plate.set_pose(plate.pose() * pose_at({}, {0, 1, 0}));
    }
    run(1);
  }
  const std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
  std::cout << "time per step: " << std::lround(time.count() / 600) << " µs\n";
  EXPECT_NEAR(body.world_position().y, 0, 0.002);
  EXPECT_LT(length(body.world_position()), 0.01);
  EXPECT_GT(body.world().basis[1].y, 0.9999);
  EXPECT_TRUE(body.touching());
}

TEST_F(Bodies, MeetByLayerAndMask) {
  slab();  // on 1, watches 1
  struct Row {
    const char* what;
    std::uint32_t ground_layer, layer, mask;
    bool rests;
  };
  const Row rows[] = {{"a panel on terrain", 1, 0, 1, true},
                      {"a vehicle on terrain", 1, 2, 1, true},
                      {"a vehicle through scenery for shots", 4, 2, 1, false},
                      {"a vehicle through a replica", 2, 2, 1, false},
                      {"a screen's vehicle on a replica", 2, 2, 3, true}};
  double x = 0;
  std::vector<RigidBody*> dropped;
  for (const Row& row : rows) {
    auto& shelf = slab({3, 0.2, 3}, {x, 2.9, 0});
    shelf.set_layer(row.ground_layer);
    shelf.set_mask(0);
    auto& body = crate({1, 1, 1}, {x, 3.6, 0});
    body.set_layer(row.layer);
    body.set_mask(row.mask);
    dropped.push_back(&body);
    x += 4;
  }
  run(120);
  for (std::size_t i = 0; i < dropped.size(); ++i)
    EXPECT_NEAR(dropped[i]->world_position().y, rows[i].rests ? 3.5 : 0.5, 0.005) << rows[i].what;
}

TEST_F(Bodies, TriggersListFrozenVehicles) {
  auto& zone = tree.add<Trigger>("Zone");
  zone.add_shape(Shape::cylinder(6, 5), at({0, 1, 0}));
  zone.set_mask(2);
  auto& parked = crate({3, 2, 6}, {4, 1, 0});
  auto& scenery = slab({1, 1, 1}, {0, 0.5, 0});
  parked.set_layer(2);
  parked.set_frozen(true);
  run(1);
  EXPECT_TRUE(zone.holds(parked));
  EXPECT_FALSE(zone.holds(scenery));
  parked.set_position({4.5, 1, 4.5});  // its box comes near, itself does not
  run(1);
  EXPECT_TRUE(zone.holds(parked));
  parked.set_position({6.5, 1, 8});
  run(1);
  EXPECT_TRUE(zone.inside().empty());
  parked.set_position({0, 1, 0});
  zone.set_watching(false);
  run(1);
  EXPECT_TRUE(zone.inside().empty());
}

TEST_F(Bodies, SpinAndSpeedFadeByDamping) {
  auto& body = crate({1, 2, 3}, {0, 50, 0});
  body.set_gravity_factor(0);
  body.set_damping(90, 1.5);
  body.set_angular_velocity({0, 2, 0});
  body.set_linear_velocity({8, 0, 0});
  run(1);
  EXPECT_EQ(body.linear_velocity(), Vec3{});  // no damping turns it round
  run(59);
  EXPECT_NEAR(body.angular_velocity().y / 2, std::pow(1 - 1.5 / 60, 60), 1e-4);
  EXPECT_NEAR(body.angular_velocity().y / 2, 0.219, 1e-3);
}

TEST_F(Bodies, TurnAboutTheirCentreOfMassByTheWholeTensor) {
  // Two boxes joined off-axis, as in the tensor's own test.
  auto shape = std::make_unique<RigidBody>();
  shape->add_shape(Shape::box({3, 1, 1}), at({1.5, 0.5, 0.5}));
  shape->add_shape(Shape::box({1, 2, 1}), at({2.5, 2, 0.5}));
  auto& body = tree.top().add(std::move(shape));
  body.set_mass(10);
  body.set_gravity_factor(0);
  body.set_damping(0, 0);
  EXPECT_LT(distance(body.center(), {1.9, 1.1, 0.5}), 1e-12);
  const Basis tensor = body.inertia();
  const double xy = -(6 * -0.4 * -0.6 + 4 * 0.6 * 0.9);
  EXPECT_NEAR(tensor[0][1], xy, 1e-12);
  EXPECT_NEAR(tensor[2][2], 6 * (10 / 12.0 + 0.16 + 0.36) + 4 * (5 / 12.0 + 0.36 + 0.81), 1e-12);

  const Vec3 pole = body.world_center();
  body.apply_force({0, 600, 0}, {3, 0, 0.5});  // 1.1 m beside the centre
  run(1);
  EXPECT_LT(distance(body.linear_velocity(), {0, 1, 0}), 1e-5);
  const Vec3 spin = glm::inverse(tensor) * cross(Vec3{1.1, -1.1, 0}, Vec3{0, 10, 0});
  EXPECT_LT(distance(body.angular_velocity(), spin), 1e-5);
  run(1);  // the force acted once
  EXPECT_LT(distance(body.linear_velocity(), {0, 1, 0}), 1e-5);
  EXPECT_LT(distance(body.world_center(), pole + Vec3{0, 2 / 60.0, 0}), 1e-5);

  // The centre moves; the body does not.
  const Transform before = body.world();
  body.set_linear_velocity({});
  body.set_angular_velocity({0, 0, 1});
  body.set_center({0, 0, 0});
  EXPECT_EQ(body.world(), before);
  run(30);
  EXPECT_LT(distance(body.world_position(), before.origin), 1e-4);
  EXPECT_NEAR(angle_between(body.world().basis[0], before.basis[0]), 0.5, 0.01);
}

TEST_F(Bodies, AFrozenOneThatIsMovedByHandPushesWhoSleepsInItsWay) {
  slab();
  auto& vehicle = crate({2, 2, 2}, {0, 1, 5}, 5000);
  auto& car = crate({1, 1, 1}, {0, 0.5, 0}, 1000);
  vehicle.set_frozen(true);
  car.set_asleep(true);
  for (int i = 0; i < 60; ++i) {
    vehicle.set_position(vehicle.position() - Vec3(0, 0, 0.1));
    run(1);
  }
  EXPECT_LT(car.world_position().z, vehicle.position().z - 1);
}

TEST_F(Bodies, FrozenOnesStandAndRemember) {
  slab();
  auto& vehicle = crate({2, 2, 2}, {0, 5, 0}, 5000);
  auto& crate_on_it = crate({0.5, 0.5, 0.5}, {0, 6.25, 0}, 20);
  vehicle.set_linear_velocity({3, 0, 0});
  vehicle.set_frozen(true);
  EXPECT_EQ(vehicle.linear_velocity(), Vec3{});
  vehicle.set_linear_velocity({0, 0, 7});
  run(60);
  EXPECT_EQ(vehicle.linear_velocity(), Vec3(0, 0, 7));
  EXPECT_EQ(vehicle.world_position(), Vec3(0, 5, 0));
  EXPECT_NEAR(crate_on_it.world_position().y, 6.25, 0.005);
  vehicle.set_position({10, 1, 0});
  run(120);
  EXPECT_EQ(hit({10, 5, 0}, {10, 0, 0}, 1).body, &vehicle);
  EXPECT_NEAR(crate_on_it.world_position().y, 0.25, 0.005);
  vehicle.set_position({10, 3, 0});
  vehicle.set_linear_velocity({});
  vehicle.set_frozen(false);
  run(120);
  EXPECT_NEAR(vehicle.world_position().y, 1, 0.005);

  // A stopped node's body stands still as well.
  vehicle.set_position({10, 3, 0});
  tree.set_paused(true);
  run(30);
  EXPECT_EQ(vehicle.world_position(), Vec3(10, 3, 0));
  tree.set_paused(false);
  run(120);
  EXPECT_NEAR(vehicle.world_position().y, 1, 0.005);
}

TEST_F(Bodies, TellTheirFirstTouchButNotOfExceptedOnes) {
  slab();
  auto& vehicle = crate({3, 1, 6}, {0, 0.5, 0}, 9000);
  auto& turret = crate({1, 0.5, 1}, {0, 1.2, 0}, 900);
  std::vector<Body*> touched;
  turret.touched.connect(&turret, [&](Body& body) { touched.push_back(&body); });
  turret.ignore(vehicle);
  run(10);
  EXPECT_TRUE(touched.empty());
  EXPECT_FALSE(turret.touching());
  run(60);  // falls through the vehicle onto the ground
  ASSERT_EQ(touched.size(), 1u);
  EXPECT_EQ(touched[0]->name(), "Slab");
  EXPECT_TRUE(turret.touching());
  EXPECT_NEAR(turret.world_position().y, 0.25, 0.005);
  turret.set_position({0, 1.3, 0});
  turret.ignore(vehicle, false);
  run(60);
  EXPECT_EQ(touched.size(), 2u);
  EXPECT_NEAR(turret.world_position().y, 1.25, 0.005);
}

TEST_F(Bodies, AsleepUntilTheirSupportGoes) {
  auto& shelf = slab({2, 0.2, 2}, {0, 2, 0});
  auto& body = crate({1, 1, 1}, {0, 2.6, 0});
  auto& scratch = crate({1, 1, 1}, {9, 5, 0});
  scratch.set_asleep(true);
  run(400);
  EXPECT_TRUE(body.asleep());
  EXPECT_EQ(scratch.world_position().y, 5);
  shelf.free();
  run(60);
  EXPECT_LT(body.world_position().y, 0);
}

TEST_F(Bodies, ThinAndFastOnesStayAboveTheGround) {
  const HeightGrid grid = hills();
  tree.add<StaticBody>("Terrain").add_shape(Shape::field(grid));
  auto& plate = crate({0.8, 0.008, 0.5}, {5, 40, 5}, 12);
  plate.set_linear_velocity({6, -60, 2});
  auto& vehicle = tree.top().add(shell());
  vehicle.set_position({-20, 14, 0});
  vehicle.set_linear_velocity({0, -8, 0});
  std::vector<Vec3> points;
  for (int i = 0; i < 40; ++i)
    points.push_back({std::cos(i * 0.7) * 0.6, i % 7 * 0.05, std::sin(i * 0.7) * 0.6});
  auto hull = std::make_unique<RigidBody>();
  hull->add_shape(Shape::hull(points));
  auto& turret = tree.top().add(std::move(hull));
  turret.set_position({30, 30, -10});
  turret.set_angular_velocity({4, 3, 5});
  for (int i = 0; i < 600; ++i) {
    run(1);
    for (const RigidBody* body : {&plate, &vehicle, &turret}) {
      const Vec3 p = body->world_center();
      ASSERT_GT(p.y, grid.at({p.x, p.z}) - 0.02) << i;
    }
  }
  for (const RigidBody* body : {&plate, &vehicle, &turret}) EXPECT_LT(length(body->linear_velocity()), 0.5);
}

TEST_F(Bodies, ShellsOfPlatesDoNotPassThroughEachOther) {
  slab({200, 1, 40});
  auto& parked = tree.top().add(shell());
  auto& ramming = tree.top().add(shell());
  for (RigidBody* body : {&parked, &ramming}) body->set_mask(3), body->set_layer(2);
  ramming.set_position({-12, 0.001, 0});
  ramming.set_linear_velocity({20, 0, 0});
  run(180);
  EXPECT_GT(parked.world_position().x - ramming.world_position().x, 2.2);
  EXPECT_GT(parked.world_position().x, 1);
  EXPECT_LT(ramming.world_position().y, 1.5);
}

TEST_F(Bodies, SmallAndFastOnesDoNotJumpThroughWalls) {
  slab({0.05, 10, 10}, {20, 0, 0});
  const auto passed = [&](bool continuous) {
    int count = 0;
    for (int start = 0; start < 10;
         ++start) {  // one of them stands close before the wall and is beyond it next
      auto& body = crate({0.2, 0.02, 0.3}, {start * 0.075, 0, 0}, 9);
      body.set_gravity_factor(0);
      body.set_damping(0, 0);
      body.set_continuous(continuous);
      body.set_linear_velocity({45, 0, 0});
      body.set_angular_velocity({1, 5, 2});
      run(60);
      count += body.world_position().x > 20;
      body.free();
    }
    return count;
  };
  EXPECT_GT(passed(false), 0);
  EXPECT_EQ(passed(true), 0);
}
