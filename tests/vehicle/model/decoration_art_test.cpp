/*
 * Checks the models of decorations: their size, the number and place of repeated links, and how
 * colour, flag patterns and burning change their materials. DecorationArt::build adds nodes to a
 * root and returns the materials that sway, while model_mesh gives a shared mesh. Many checks
 * compare references, because finding the same object again shows that nothing was copied or
 * altered needlessly.
 */
#include <gtest/gtest.h>

#include "vehicle/design/decor.hpp"
#include "vehicle/model/outfit/accessory_art.hpp"
#include "vehicle/model/outfit/decoration_art.hpp"
#include "vehicle/outside/addon_catalog.hpp"

namespace tess {
namespace {

const Vec3& size_of(std::string_view kind) {
  return Addons::spec(kind)->size;
}

TEST(DecorationArt, ShowsEveryKindInItsSize) {
  for (const std::string_view kind : Decor::kinds()) {
    for (const bool battle : {false, true}) {
      Node3D root;
      const auto swaying = DecorationArt::build(root, kind, {{"decor_wheel", "RW03"}}, size_of(kind), battle);
      // The list of swaying materials is empty for rigid kinds, and must not be for flexible ones.
      EXPECT_EQ(!swaying.empty(), Decor::flexible(kind)) << kind;
      Box seen;
      for (const MeshNode* node : root.below<MeshNode>())
        seen.add(transformed(node->mesh->bounds(), node->pose()));
      // Stops here when nothing was drawn, before the size of an empty box is asked for.
      ASSERT_FALSE(seen.empty()) << kind;
      for (int axis = 0; axis < 3; ++axis)
        EXPECT_NEAR(seen.size()[axis], size_of(kind)[axis], 0.09) << kind << " " << axis;
    }
  }
}

TEST(DecorationArt, LaysLinksAcrossOrAlong) {
  Node3D across, along;
  DecorationArt::build(across, "spare", {}, {1.0, 0.2, 0.4});
  DecorationArt::build(along, "dec029", {{"decor_track_long", true}}, {0.4, 0.2, 1.4});
  // A length of 1.0 holds five links and 1.4 holds seven, 0.2 for each. Centred on the origin, the
  // first lies at -(5 - 1) / 2 * 0.2 = -0.4 across and at -0.6 along.
  EXPECT_EQ(across.children().size(), 5);
  EXPECT_EQ(along.children().size(), 7);
  const auto* first = along.first<MeshNode>();
  EXPECT_NEAR(first->position().z, -0.6, 1e-9);
  EXPECT_NEAR(across.first<MeshNode>()->position().x, -0.4, 1e-9);
}

TEST(DecorationArt, TintsWhatTakesColor) {
  using DecorationArt::Flag;
  const MeshRef plain = DecorationArt::model_mesh("dec071"),
                red = DecorationArt::model_mesh("dec071", false, "ff0000"),
                flag = DecorationArt::model_mesh("dec071", false, "ffffff", Flag::DIAMONDS);
  // Asking again with the same colour gives the same mesh object.
  EXPECT_EQ(red, DecorationArt::model_mesh("dec071", false, "ff0000"));
  int tinted = 0;
  for (int i = 0; i < plain->size(); ++i) {
    const std::string& slot = plain->material(i)->name;
    const bool cloth = slot.starts_with("MAT_DEC18");
    tinted += red->material(i) != plain->material(i);
    // White leaves the other materials as the same objects, so a difference can only come from the
    // pattern.
    EXPECT_EQ(flag->material(i) != plain->material(i), cloth) << slot;  // the pattern is on the cloth alone
  }
  // Some slots take the colour, but not all of them.
  EXPECT_GT(tinted, 0);
  EXPECT_LT(tinted, plain->size());
  // The crate takes no colour: the request is ignored and the shared accessory mesh comes back.
  EXPECT_EQ(DecorationArt::model_mesh("crate", false, "ff0000"), AccessoryArt::mesh("crate"));
}

TEST(DecorationArt, Burns) {
  const MaterialRef paint = DecorationArt::model_mesh("drum")->material(0),
                    burnt = DecorationArt::scorched(paint);
  EXPECT_NE(burnt, paint);
  // Burning the same paint twice gives one shared material, and burning what is burnt changes
  // nothing.
  EXPECT_EQ(burnt, DecorationArt::scorched(paint));
  EXPECT_EQ(burnt, DecorationArt::scorched(burnt));
  const MaterialRef wood = AccessoryArt::mesh("crate")->material(0);
  // This wood has no burnt form and is returned as it is.
  EXPECT_EQ(DecorationArt::scorched(wood), wood);
  Node3D root;
  for (const MaterialRef& swaying : DecorationArt::build(root, "dec070", {}, size_of("dec070"))) {
    // A swaying material must stay the same object, or whoever moves it through its reference
    // would lose hold of what is drawn. So it carries its burning as a value of its own.
    EXPECT_EQ(DecorationArt::scorched(swaying), swaying);
    EXPECT_TRUE(std::get<bool>(swaying->get("scorched"))) << "staff and cloth";
  }
}

}  // namespace
}  // namespace tess
