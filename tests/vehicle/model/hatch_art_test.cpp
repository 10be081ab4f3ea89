/*
 * Builds hatches and cupolas from the defaults of a style plus a few wishes, then checks their
 * sights, glass and covers. The fixture owns the root, so each station's nodes live until the test
 * ends, and several stations may hang there side by side. Its two paints are the reference by
 * which glass is told apart.
 */
#include <gtest/gtest.h>

#include "shapes/geometry.hpp"
#include "vehicle/model/outfit/hatch_art.hpp"

namespace tess {
namespace {

struct HatchArtTest : testing::Test {
  HatchArt::Station build(std::string_view style, const Dict& wishes) {
    Dict hatch = Hatch::defaults(style);
    hatch.merge(wishes);
    return HatchArt::build(root.add<Node3D>("Fitting"), Hatch::on_flat_armor(hatch), coat, dark);
  }
  // Whether any surface of the ring shows its own glass.
  bool glazed(const HatchArt::Station& station) {
    // The ring must exist, as the result of find is dereferenced unchecked.
    const auto& ring = *station.root->find<MeshNode>("Armored ring");
    for (int i = 0; i < ring.mesh->size(); ++i)
      if (ring.active_material(i) != coat && ring.active_material(i) != dark) return true;
    return false;
  }

  Node3D root;
  MaterialRef coat = Geometry::material({1, 0, 0}), dark = Geometry::material({0, 0, 1});
};

TEST_F(HatchArtTest, FitsTheEyesThatWereChosen) {
  const auto blind = build("cupola_german", {{"optic", 0.0}}),
             slits = build("cupola_german", {{"optic", 1.0}}), prism = build("cupola_open", {{"optic", 2.0}});
  EXPECT_FALSE(blind.optic);
  EXPECT_FALSE(glazed(blind));
  ASSERT_TRUE(slits.optic);
  EXPECT_TRUE(glazed(slits));
  EXPECT_EQ(slits.optic->sights.size(), 6);
  ASSERT_TRUE(prism.optic);
  EXPECT_EQ(prism.optic->kind, 6);
  EXPECT_TRUE(prism.optic->head);
}

TEST_F(HatchArtTest, CoversMoveAsTheRulesSay) {
  auto station = build("hatch_split", {{"width", 1.2}, {"length", 0.5}, {"thickness", 60.0}});
  ASSERT_EQ(station.covers.size(), 2);
  for (const auto& cover : station.covers) {
    // Half open first, to compare with the pose from the rules; then shut, because the plate is
    // measured lying flat: 60 mm of armour must come out 0.06 m high.
    station.move_cover(cover.shape.number, 0.5);
    EXPECT_EQ(cover.hinge->pose(), Hatch::cover_pose(station.part, cover.shape, 0.5));
    station.move_cover(cover.shape.number, 0);
    const Box plate = transformed(cover.plate->bounds(), cover.plate->relative_to(*station.root));
    EXPECT_NEAR(plate.size().y, 0.06, 1e-3);                     // as thick as its armour
    EXPECT_NEAR(plate.low.y, station.part.real("frame"), 1e-3);  // on the frame
    const auto* handle = cover.hinge->child<MeshNode>("Handle and catch");
    EXPECT_EQ(handle->scale(), Vec3(0.96, 1, 0.55));
  }
  // Without a lid there is nothing to move, so the list is empty.
  EXPECT_TRUE(build("hatch_round", {{"lid", false}}).covers.empty());
}

}  // namespace
}  // namespace tess
