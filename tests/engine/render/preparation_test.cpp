/*
 * Checks that Preparation makes beforehand what a scene will need, so that later pictures have to
 * make nothing. The test sets up a battle with visible, hidden and merely announced things, works
 * until the preparation is done while pictures go on, and destroys it. From then on it brings the
 * held back things into view and reads the view's counters after each picture.
 */
#include "engine/render/preparation.hpp"

#include "engine/render/particles.hpp"
#include "scenes.hpp"

namespace tess {
namespace {

using Preparing = SceneTest;

// A battle in small: what is seen at once, what is hidden still, and what comes with the first shot.
TEST_F(Preparing, NothingIsMadeInTheFirstPicturesOfABattle) {
  auto& view = SceneView::main();
  view.settings = {.samples = 4};
  look({0, 2, 9}, {0, 0, 0});
  auto environment = Environment::make();
  environment->sky = make_sky({});
  environment->fog = environment->glow = true;
  tree_->add<EnvironmentNode>("Air", environment);
  auto& sun = tree_->add<SunNode>("Sun");
  sun.set_angles({-50, 30, 0});
  sun.shadows = sun.shadow.blend = true;
  tree_->add<SunNode>("Sky light").energy = 0.2;

  auto& battle = tree_->add<Node3D>("Battle");
  auto chequers = Texture::make(Image(8, 8, Image::Format::RGBA, {0.5, 0.6, 0.7}), {.repeat = true});
  auto add = [&](Material material, double x) -> MeshNode& {
    auto mesh = Mesh::make(Shapes::box({1, 1, 1}), Material::make(std::move(material)));
    auto& node = battle.add<MeshNode>("Box", mesh);
    node.set_position({x, 0, 0});
    return node;
  };
  // Each box differs in texture, mixing, faces, transparency or normal map, so that each asks for
  // drawing of another kind.
  add({.albedo_texture = chequers}, -4).overlay = flat("ff8000");
  add({.albedo_texture = chequers, .mixing = Material::Mixing::CUTOUT, .both_faces = true}, -2);
  add({.roughness = 0.2}, 0).transparency = 0.3;
  auto& hidden = add({.albedo_texture = chequers, .normal_map = chequers}, 2);
  hidden.set_visible(false);
  auto grass = InstanceSet::make(Mesh::make(Shapes::quad({1, 1}), flat("00ff00")));
  grass->resize(9);
  battle.add<BatchNode>("Grass", grass);
  auto& searchlight = battle.add<LampNode>("Searchlight");
  searchlight.shadows = true;
  searchlight.set_position({0, 3, 2});
  searchlight.set_visible(false);
  auto casing = Mesh::make(Shapes::sphere(0.3));
  auto brass = Material::make(Material{.metallic = 0.9, .roughness = 0.4});

  // No node holds the casing or the brass yet; this call is how the battle announces them to the
  // preparation.
  show_later(battle, casing, brass);
  auto ready = std::make_unique<Preparation>(view);
  ready->add(battle);
  double share = 0;
  // The share is stored after each round, so the check inside compares the new value with the
  // previous one; it must not fall.
  for (bool done = false; !done; share = ready->share()) {
    // Even with a budget of 0 each call has to get a little further, or this loop would not end.
    done = ready->work(0);
    ASSERT_TRUE(done || ready->share() >= share);
    shoot();
    // While the preparation exists the view draws nothing, which the loading cover relies on.
    EXPECT_EQ(view.counters().calls, 0);
  }
  EXPECT_EQ(share, 1);
  ready.reset();

  shoot();
  EXPECT_GT(view.counters().calls, 4);
  // Something was drawn, and yet nothing had to be made for it.
  EXPECT_EQ(view.counters().made, 0);
  hidden.set_visible(true);
  battle.add<MeshNode>("Casing", casing, brass);
  // This lamp did not exist during the preparation, so being lit by a lamp must have been prepared
  // without it.
  auto& flash = battle.add<LampNode>("Flash");
  flash.range = 20;
  shoot();
  EXPECT_EQ(view.counters().made, 0);
  flash.set_visible(false);
  // Hidden until now, and the only lamp here that casts shadows.
  searchlight.set_visible(true);
  shoot();
  EXPECT_EQ(view.counters().made, 0);
}

// No window is opened here, so there is nothing to make and the first call reports the end.
TEST(PreparingHeadless, IsDoneAtOnce) {
  SceneTree tree;
  auto& node = tree.add<MeshNode>("Box", Mesh::make(Shapes::box({1, 1, 1})));
  Preparation ready(SceneView::main());
  ready.add(node);
  EXPECT_TRUE(ready.work());
}

}  // namespace
}  // namespace tess
