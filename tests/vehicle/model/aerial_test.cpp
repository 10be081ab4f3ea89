#include "vehicle/model/outfit/aerial.hpp"

#include <gtest/gtest.h>

#include "vehicle/model/outfit/accessory_art.hpp"

namespace tess {
namespace {

TEST(Aerial, LagsBehindAVehicleThatPullsAwayAndComesToRest) {
  Node3D root;
  Aerial aerial;
  aerial.root = &root;
  aerial.length = 1.3;
  aerial.materials = {AccessoryArt::mast(root, aerial.length).material};
  const auto bend = [&] { return std::get<Vec2>(aerial.materials[0]->get("bend")); };
  const auto drive = [&](double pace, double seconds) {
    for (double t = 0; t < seconds; t += 1 / 60.0) {
      root.set_position(root.position() + Vec3(0, 0, -pace / 60));
      aerial.sway(nullptr, 1 / 60.0);
    }
  };
  drive(0, 0.5);
  EXPECT_EQ(bend(), Vec2(0.0));
  drive(10, 0.15);
  EXPECT_GT(bend().y, 0.005);
  EXPECT_LT(bend().y, aerial.length * 0.14 + 1e-9);
  drive(0, 4);
  EXPECT_EQ(bend(), Vec2(0.0));
}

}  // namespace
}  // namespace tess
