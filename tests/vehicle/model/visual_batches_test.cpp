/*
 * Builds small trees of mesh nodes and checks how VisualBatches joins them into fewer things to
 * draw. A recipe from build holds batches, here either a set of poses for one repeated mesh or one
 * merged mesh; install puts them into a tree and hides the nodes they stand for, while display
 * gives a separate scene. The fixture's root is new for every test, and what was merged is told by
 * counting corners, 36 to a box.
 */
#include <gtest/gtest.h>

#include "engine/render/shapes.hpp"
#include "vehicle/model/paint/visual_batches.hpp"

namespace tess {
namespace {

struct VisualBatchesTest : testing::Test {
  // The pose is relative to the parent, which owns the node; the reference is good as long as the
  // node stays in the tree.
  MeshNode& put(Node& parent, const MeshRef& mesh, const Transform& pose, const MaterialRef& paint = {}) {
    auto& node = parent.add<MeshNode>("Part", mesh, paint);
    node.set_pose(pose);
    return node;
  }
  static MeshRef block(double size, const MaterialRef& paint) {
    return Mesh::make(Shapes::box(Vec3(size)), paint);
  }
  // Sums over the surfaces, so a mesh of several paints counts in full. A box has 6 faces of 2
  // triangles with 3 corners, which makes 36.
  static std::size_t corners(const Mesh& mesh) {
    std::size_t count = 0;
    for (int i = 0; i < mesh.size(); ++i) count += mesh.surface(i).corner_count();
    return count;
  }

  Node3D root;
  MaterialRef red = Material::make({.albedo = {1, 0, 0}}), blue = Material::make({.albedo = {0, 0, 1}});
};

TEST_F(VisualBatchesTest, RepeatsAndMergesAndLeavesTheRest) {
  const MeshRef bolt = block(0.1, red);
  Node3D& arm = root.add<Node3D>("Arm");
  arm.set_position({0, 2, 0});
  put(arm, bolt, at({1, 0, 0}));
  put(root, bolt, at({2, 0, 0}));
  put(root, bolt, scaled({-1, 1, 1}));  // mirrored: merged
  put(root, block(1, red), at({0, 5, 0}));
  const MeshRef pair = block(1, red);
  pair->add(Shapes::box(Vec3(1)), blue);  // no other blue one: stays whole
  put(root, pair, {});
  put(root, block(1, Material::make({.albedo = {1, 1, 1, 0.5}, .mixing = Material::Mixing::ALPHA})), {});
  Node3D& hidden = root.add<Node3D>("Hidden");
  put(hidden, bolt, {});
  hidden.set_visible(false);
  Node3D& apart = root.add<Node3D>("Apart");
  put(apart, bolt, {});

  // Two upright bolts become instances; the mirrored bolt and the red block share a paint and are
  // merged. That makes the 4 replaced nodes. The two-colored, the transparent, the hidden and the
  // excluded one stay out.
  const auto recipe = VisualBatches::build(root, {&apart});
  ASSERT_EQ(recipe.batches.size(), 2);
  ASSERT_TRUE(recipe.batches[0].instances);
  EXPECT_EQ(recipe.batches[0].instances->mesh, bolt);
  // Poses are kept relative to the root: the arm's (0, 2, 0) plus the bolt's (1, 0, 0).
  EXPECT_EQ(recipe.batches[0].instances->pose(0), at({1, 2, 0}));
  ASSERT_TRUE(recipe.batches[1].mesh);
  EXPECT_EQ(recipe.batches[1].mesh->material(0), red);
  EXPECT_EQ(corners(*recipe.batches[1].mesh), 72);  // two boxes
  EXPECT_EQ(recipe.replaced.size(), 4);

  // Copied before install, which hides the replaced nodes in root; a later copy would start with
  // them hidden.
  const auto twin = std::unique_ptr<Node3D>(static_cast<Node3D*>(root.copy_all().release()));
  const auto installed = VisualBatches::install(root, recipe);
  for (const auto& node : installed.replaced) EXPECT_FALSE(node->visible());
  EXPECT_EQ(installed.batches.size(), 2);
  EXPECT_TRUE(installed.details.empty());
  // A recipe also fits a copy of the tree that it was built from, and both trees then show the
  // very same meshes.
  const auto again = VisualBatches::install(*twin, recipe);
  EXPECT_EQ(again.batches[0]->shown_mesh(), bolt.get());
  EXPECT_EQ(again.batches[1]->shown_mesh(), installed.batches[1]->shown_mesh());
  EXPECT_TRUE(VisualBatches::build(apart, {&apart}).batches.empty());
}

TEST_F(VisualBatchesTest, KeepsPicturesInPlaceAndDetailsApart) {
  // A copy, so that the texture and mapping set here do not reach the red of the fixture.
  const MaterialRef anchored = red->copy();
  anchored->albedo_texture = Texture::make(Image(1, 1, Image::Format::GREY));
  anchored->mapping = Material::Mapping::OBJECT;
  put(root, block(1, anchored), at({1, 0, 0}));
  put(root, block(1, anchored), at({2, 0, 0}));
  EXPECT_TRUE(VisualBatches::build(root).batches.empty());  // merging would move the picture

  // Both blocks use this one material, so changing it in place is enough and the tree need not be
  // built again.
  anchored->albedo_texture = Texture::load("assets/finish/coated-steel.png", {});
  EXPECT_EQ(VisualBatches::build(root).batches.size(), 1);  // but nobody sees grain move

  root.free_children();
  // The sizes lie close around the limit between fine and coarse, which falls after the second
  // smallest, and are out of order so that the split cannot come from the order of the children.
  for (const double size : {0.23, 0.22, 0.231, 0.24}) put(root, block(size, blue), at({size * 9, 0, 0}));
  const auto recipe = VisualBatches::build(root, {}, {.separate_details = true});
  ASSERT_EQ(recipe.batches.size(), 2);
  EXPECT_TRUE(recipe.batches[0].fine);
  EXPECT_FALSE(recipe.batches[1].fine);
  EXPECT_EQ(corners(*recipe.batches[0].mesh), 72);
  EXPECT_EQ(VisualBatches::install(root, recipe).details.size(), 1);
}

TEST_F(VisualBatchesTest, DrawsSmallPartsOfAllColorsAtOnce) {
  const MeshRef bolt = block(0.1, red);
  for (const double x : {1, 2}) put(root, bolt, at({x, 0, 0}));
  put(root, block(1, blue), {});
  const MaterialRef known = Material::make({.albedo = {0, 1, 0}});
  for (const double x : {3, 5}) put(root, block(1, known), at({x, 0, 0}));
  // With keeps_paint given, even the two equal bolts go into the common mesh instead of becoming
  // instances. Paints it accepts keep a surface of their own.
  const auto recipe = VisualBatches::build(
      root, {}, {.keeps_paint = [&](const MaterialRef& paint) { return paint == known; }});
  ASSERT_EQ(recipe.batches.size(), 1);
  const Mesh& mesh = *recipe.batches[0].mesh;
  ASSERT_EQ(mesh.size(), 2);
  // Two bolts and the blue block, 3 times 36 corners. Their paints move into the corner colors, so
  // the shared material has to be white or it would tint them.
  EXPECT_EQ(mesh.surface(0).corner_count(), 108);
  EXPECT_EQ(mesh.surface(0).colors.front(), red->albedo);
  EXPECT_EQ(mesh.surface(0).colors.back(), blue->albedo);
  EXPECT_EQ(mesh.material(0)->albedo, Color({1, 1, 1}));
  EXPECT_EQ(mesh.material(1), known);
}

TEST_F(VisualBatchesTest, DisplaysACopy) {
  const MeshRef bolt = block(0.1, red);
  for (const double x : {1, 2}) put(root, bolt, at({x, 0, 0}));
  Node3D& arm = root.add<Node3D>("Arm");
  arm.set_position({0, 3, 0});
  const MeshNode& single = put(arm, block(1, blue), at({0, 1, 0}));
  // The two bolts become one batch and the single block is copied, hence two children.
  const auto scene = VisualBatches::display(root);
  ASSERT_EQ(scene->children().size(), 2);
  const auto* copied = scene->first<MeshNode>();
  ASSERT_TRUE(copied);
  EXPECT_EQ(copied->mesh, single.mesh);
  // The arm is not copied; its height of 3 and the block's own 1 are joined in the pose of the
  // copy.
  EXPECT_EQ(copied->position(), Vec3(0, 4, 0));
  EXPECT_TRUE(single.visible());
  EXPECT_EQ(scene->copy_all()->children().size(), 2);
}

}  // namespace
}  // namespace tess
