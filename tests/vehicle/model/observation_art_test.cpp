/*
 * Builds the art of observation devices 0 to 7 under an empty root and holds it against each
 * device's table entry: one sight for each sector, a free view in front of every sight, and armour
 * layers as thick as the table says.
 */
#include "vehicle/model/outfit/observation_art.hpp"

#include <gtest/gtest.h>

#include "vehicle/weapons/observation.hpp"

namespace tess {
namespace {

TEST(ObservationArt, HasArmorAndSights) {
  for (int kind = 0; kind < 8; ++kind) {
    const Observation::Device& device = Observation::DEVICES[kind];
    Node3D root, inside;
    const auto model = ObservationArt::build(root, inside, kind, {}, {});
    ASSERT_EQ(int(model.sights.size()), device.sectors);
    Vec3 views{0.0};
    for (const auto& sight : model.sights) {
      const Vec3 ahead = -sight->relative_to(root).basis[2];
      views += ahead;
      // Nothing of the device stands before its own eye.
      EXPECT_GT(dot(ahead, sight->relative_to(root).origin), kind < 2 ? 0.1 : device.size.z * 0.27);
    }
    // Views spread evenly round a circle cancel out, so several sectors must sum to zero, while a
    // lone one looks FORWARD.
    EXPECT_LT(distance(views, device.sectors == 1 ? FORWARD : Vec3(0.0)), 1e-9);
    for (const auto& layer : model.layers) {
      EXPECT_TRUE(layer.mm == device.glass || layer.mm == device.frame || layer.mm == device.cover);
      EXPECT_GT(layer.mm, 0);
    }
    EXPECT_EQ(bool(model.cover), kind == 1);
    EXPECT_EQ(root.find<MeshNode>("Armored cupola roof") != nullptr, device.sectors > 1);
  }
}

}  // namespace
}  // namespace tess
