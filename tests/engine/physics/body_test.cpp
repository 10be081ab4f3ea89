#include "engine/physics/scene.hpp"

using namespace tess;

namespace {

// Vehicle-like: 300 plates of 10 mm, a floor of them at the origin's height.
std::unique_ptr<RigidBody> shell(int plates = 300) {
  auto body = std::make_unique<RigidBody>("Shell");
  const Shape floor = Shape::box({0.6, 0.01, 0.6}), side = Shape::box({0.01, 0.5, 0.5});
  for (int i = 0; i < plates; ++i) {
    const double x = i % 5 * 0.6 - 1.2, z = i / 5 % 10 * 0.6 - 2.7;
    if (i < 50) {
      body->add_shape(floor, at({x, 0.005, z}));
    } else {
      body->add_shape(side, pose({x, 0.4 + 0.25 * (i / 50), z}, {0, 20.0 * i, 0}));
    }
  }
  body->set_mass(20'000);
  body->set_center({0, 0.6, 0});
  body->set_can_sleep(false);
  body->set_continuous(true);
  return body;
}

}  // namespace

TEST_F(Bodies, a_shell_of_thin_plates_rests_where_it_should) {
  slab();
  auto& body = tree.top().add(shell());
  body.set_position({0, 0.032, 0});
  run(120);
  EXPECT_NEAR(body.world_position().y, 0, 0.002);
  for (int step = 0; step < 600; ++step) {
    for (int i = 100; i < 160; ++i) {
      Collider& plate = *body.colliders()[i];
      plate.set_pose(plate.pose() * pose({}, {0, 1, 0}));
    }
    run(1);
  }
  EXPECT_NEAR(body.world_position().y, 0, 0.002);
  EXPECT_LT(length(body.world_position()), 0.01);
  EXPECT_GT(body.world().basis[1].y, 0.9999);
  EXPECT_TRUE(body.touching());
}
