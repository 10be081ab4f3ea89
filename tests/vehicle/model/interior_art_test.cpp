/*
 * Builds interior boards and liners and inspects their meshes: how many corners they have, which
 * paints they use, how far they reach and which way their faces look. Boards are compared in a
 * full and a simplified version, the latter being easy enough to count by hand.
 */
#include <gtest/gtest.h>

#include "vehicle/model/inside/interior_art.hpp"

namespace tess {
namespace {

// The node dies with the local root, but the returned reference keeps the mesh alive. The kind
// must be a known one, since the resolved fitting is dereferenced unchecked.
MeshRef board(std::string_view kind, bool simplified, const Dict& wishes = {}) {
  Node3D root;
  Dict part = InteriorLayout::board(kind, 0);
  part.merge(wishes);
  return InteriorArt::build(root, *InteriorLayout::resolve(Dict(), InteriorLayout::BOARDS, part), simplified)
      .mesh;
}

std::size_t corners(const Mesh& mesh) {
  std::size_t count = 0;
  for (int i = 0; i < mesh.size(); ++i) count += mesh.surface(i).corner_count();
  return count;
}

std::vector<std::string> paints(const Mesh& mesh) {
  std::vector<std::string> names;
  // Nine characters keep the code, as in "MAT_INT01", and drop whatever follows it.
  for (int i = 0; i < mesh.size(); ++i) names.push_back(mesh.material(i)->name.substr(0, 9));
  return names;
}

TEST(InteriorArt, SimplifiesBoards) {
  for (const InteriorLayout::BoardKind& kind : InteriorLayout::BOARD_KINDS) {
    const MeshRef full = board(kind.id, false), plain = board(kind.id, true);
    EXPECT_GT(corners(*full), corners(*plain)) << kind.id;
    EXPECT_NEAR(plain->bounds().low.z, -kind.thickness / 2, 1e-9) << kind.id;
  }
  EXPECT_EQ(paints(*board("BH01", true)), (std::vector<std::string>{"MAT_INT01", "MAT_INT02"}));
  // Two faces and four sides of one rim.
  EXPECT_EQ(board("BH01", true)->surface(0).corner_count(), 12);
  // Four sides of two triangles each make 4 · 2 · 3 = 24 corners; the two faces above make 2 · 2 ·
  // 3 = 12.
  EXPECT_EQ(board("BH01", true)->surface(1).corner_count(), 24);
}

TEST(InteriorArt, OpeningsStandProud) {
  const MeshRef holed = board("BH08", true);
  EXPECT_EQ(paints(*holed), (std::vector<std::string>{"MAT_INT02", "MAT_INT11", "MAT_INT12"}));
  // Half of the 46 mm board and 6 mm more: 0.029 m.
  EXPECT_NEAR(bounds(holed->surface(1)).high.z, 0.046 / 2 + 0.006, 1e-9);
}

TEST(InteriorArt, TakesTheChosenFinish) {
  const MeshRef usual = board("BH01", true), red = board("BH01", true, {{"finish", "ff8080"}});
  EXPECT_NE(usual->material(0)->albedo, red->material(0)->albedo);
  EXPECT_EQ(usual->material(1)->albedo, red->material(1)->albedo);  // bare metal
  // Boards without a chosen finish share one material object, not just equal colors.
  EXPECT_EQ(usual->material(0), board("BH02", true)->material(0));
}

TEST(InteriorArt, LinersFaceTheCabin) {
  for (const std::string_view kind : InteriorLayout::LINER_IDS) {
    Node3D root;
    const auto fitting =
        InteriorLayout::resolve(Dict(), InteriorLayout::LINERS, InteriorLayout::liner(kind, 0));
    ASSERT_TRUE(fitting);
    const MeshNode& node = InteriorArt::build(root, *fitting);
    EXPECT_EQ(node.shadow, Casting::OFF);
    const MeshSurface& skin = node.mesh->surface(0);
    for (std::size_t i = 0; i < skin.positions.size(); i += 3) {
      // Front faces run clockwise, hence the swapped edges: corners (0,0,0), (0,1,0), (1,0,0) give
      // (0,0,1), towards a viewer who sees them clockwise. A negative product would mean a face
      // turned away from its normal.
      const Vec3 *p = &skin.positions[i], drawn = cross(p[2] - p[0], p[1] - p[0]);
      EXPECT_GT(dot(drawn, skin.normals[i]), 0) << kind;
    }
  }
}

}  // namespace
}  // namespace tess
