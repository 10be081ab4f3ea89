/*
 * Finds the headlamps in the glass that the road kit draws for a sample tank and checks that they
 * are a narrow, mirrored pair. A crate is then mounted at the right lamp, which must give way
 * until neither lamp overlaps a mounted part.
 */
#include "vehicle/model/outfit/road_kit_art.hpp"

#include <gtest/gtest.h>

#include "vehicle/kit/battle_tank.hpp"
#include "vehicle/outside/exterior.hpp"

namespace tess {
namespace {

TEST(RoadKitArt, HeadlampsAreAPairAndMakeRoomForWhatThePlayerMounts) {
  const Dict design = sample_tank(1);
  const auto headlamps = [&] {  // the left one and the right one
    MeshSurface painted, glass;
    RoadKitArt::add(painted, glass, design);
    std::array<Box, 2> lamps;
    // Forward is negative z, and the sign of x picks the lamp.
    for (const Vec3& at : glass.positions)
      if (at.z < 0) lamps[at.x > 0].add(at);
    return lamps;
  };
  const auto bare = headlamps();
  ASSERT_FALSE(bare[0].empty() || bare[1].empty());
  EXPECT_NEAR(bare[0].center().x, -bare[1].center().x, 0.001);
  EXPECT_LT(bare[0].size().x, 0.3);

  const auto frames = *Plate::frames(design, true);
  ASSERT_TRUE(Mounts::add_accessory(design, "crate", spot_near(frames, bare[1].center(), 0, 4)));
  const auto crowded = headlamps();
  EXPECT_NE(crowded[1], bare[1]);
  for (const Box& part : Exterior::parts(design))
    for (const Box& lamp : crowded) EXPECT_FALSE(!lamp.empty() && part.overlaps(lamp));
}

}  // namespace
}  // namespace tess
