/*
 * Checks the two distances that the workshop camera kernel returns for an eye drawn back from a
 * focus: the one at which a box just fills the picture, and the one at which walls or obstacles
 * stop it.
 */
#include "kernels/workshop.hpp"

#include <gtest/gtest.h>

namespace tess {
namespace {

const Box ROOM{{-18, 0.32, -21.45}, {18, 9.4, 21.45}};

TEST(WorkshopCamera, FitsTheBoxExactly) {
  const Box box{{-1.6, 0, -3.5}, {1.6, 2.4, 3.2}};
  const Vec2 aperture{0.5, 0.3}, pan{0.1, -0.05};
  const Vec3 focus{0.2, 1.1, 0.3};
  for (const double yaw : {0.0, 40.0, 200.0}) {
    const Basis axes = rotation(Angles{-20, yaw, 0});
    const auto reach = Kernels::workshop_camera(box, focus, axes, aperture, pan, 1, ROOM, {});
    // The camera looks along its own -z, so the eye goes back along +z and sideways by the pan for
    // each unit of distance.
    const Vec3 eye = focus + axes * Vec3{pan, 1} * reach.fit;
    double fullest = 0;
    for (const Vec3& corner : box.corners()) {
      // The transpose of a rotation is its inverse; this turns the corner into the camera's own
      // axes.
      const Vec3 seen = glm::transpose(axes) * (corner - eye);
      ASSERT_LT(seen.z, 0);
      // The focus lies beside the middle of the picture by the pan.
      const double x = std::abs(seen.x / -seen.z + pan.x) / aperture.x;
      const double y = std::abs(seen.y / -seen.z + pan.y) / aperture.y;
      fullest = std::max({fullest, x, y});
    }
    // Exactly 1 means that some corner touches the edge of the picture and none lies outside.
    EXPECT_NEAR(fullest, 1, 1e-9);
    EXPECT_NEAR(Kernels::workshop_camera(box, focus, axes, aperture, pan, 0.5, ROOM, {}).fit, reach.fit / 2,
                1e-9);
  }
}

TEST(WorkshopCamera, StaysClearOfWallsAndObstacles) {
  const auto limit = [](const Vec3& focus, std::vector<Vec3> obstacles) {
    return Kernels::workshop_camera(Box::around(focus, Vec3{1}), focus, Basis{1.0}, {0.4, 0.4}, {}, 1, ROOM,
                                    obstacles)
        .limit;
  };
  // The eye moves towards +z, where the wall is at 21.45, and stops 0.25 before it.
  EXPECT_NEAR(limit({0, 1, 0}, {}), 21.2, 1e-9);
  // An obstacle is x, radius and z. Passing 0.3 beside the centre of a circle of radius 0.5, the
  // ray enters it sqrt(0.25 - 0.09) = 0.4 before z = 8.
  EXPECT_NEAR(limit({0, 1, 0}, {{0.3, 0.5, 8}}), 8 - 0.4 - 0.25, 1e-9);
  EXPECT_NEAR(limit({0, 1, 0}, {{0, 0.5, -8}, {3, 1, 8}, {0, 2, 0}}), 21.2, 1e-9)
      << "behind, beside and around the focus";
}

}  // namespace
}  // namespace tess
