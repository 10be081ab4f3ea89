/*
 * Puts a wall between a vehicle and the camera beside it, and checks that the camera comes in and
 * up, then returns once the wall is gone.
 */
#include <gtest/gtest.h>

#include "combat/flat_screen.hpp"

namespace tess {
namespace {

TEST(OrbitCamera, LooksOverTheVehicleWhenAWallIsBesideIt) {
  Stage stage(1280, 720, Window::Kind::HEADLESS);
  auto& screen = stage.add<FlatScreen>("screen");
  stage.seconds(1);
  const Vehicle& vehicle = *screen.driven();
  OrbitCamera& camera = screen.camera();
  // The eye in the vehicle's own axes, so x is how far it is to the right.
  const auto seen_from = [&] { return vehicle.world().rigid_inverse() * camera.world_position(); };
  camera.heading = PI / 2;  // from its right side
  stage.seconds(1);
  const double usual = seen_from().x;
  EXPECT_GT(usual, 7);

  constexpr double AWAY = 2.6;
  auto& wall = screen.add<StaticBody>("Wall");
  // It reaches from the ground to 12 up, so the camera cannot simply look over it from its usual
  // place.
  wall.add_shape(Shape::box({0.5, 12, 40}), at({AWAY, 6, 0}));
  stage.seconds(1);
  EXPECT_LT(seen_from().x, AWAY);
  EXPECT_GT(seen_from().y, 2.2) << "above the turret";

  wall.free();
  stage.seconds(2);
  EXPECT_NEAR(seen_from().x, usual, 0.1);
}

}  // namespace
}  // namespace tess
