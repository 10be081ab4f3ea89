// A camera that keeps what stands still must show what any other would.

#include "engine/render/picture_keeper.hpp"
#include "scenes.hpp"

namespace tess {
namespace {

// Shoots a scene with a keeper and again without one, and compares the two pixel by pixel. The
// twelve spheres make up the bulk of the triangles, so the triangle count tells whether what
// stands still was drawn again.
class KeptScene : public SceneTest {
 protected:
  KeptScene() { build(); }

  void build() {
    camera = &look({1, 3, 7}, {0, 0.4, 0});
    ground = Material::make(Material{.albedo = hex_color("8a9080")});
    show(Shapes::plane({30, 30}), ground);
    for (int i = 0; i < 12; ++i)
      show(Shapes::sphere(0.4, 0.8, 24, 16), ground, at({i % 4 - 1.5, 0.4, i / 4 - 1.0}));
    moved = &show(Shapes::box({0.7, 0.9, 0.5}), Material::make(Material{.albedo = hex_color("c05030")}));
    // Glass before it, and something that glows through it.
    show(Shapes::box({1.5, 1, 0.05}),
         Material::make({.albedo = {0.4, 0.6, 0.9, 0.4}, .mixing = Material::Mixing::ALPHA}),
         at({0, 0.5, 2.2}));
    auto& air = *tree_->add<EnvironmentNode>("Air").environment;
    air.ambient_energy = 0.4;
    air.sky_reflections = false;
    lamp = &tree_->add<LampNode>("Lamp");
    lamp->set_pose({facing({-1, -2, -1}), {3, 6, 3}});
    lamp->energy = 8;
    lamp->range = 20;
    lamp->cone = 50;
  }
  // The pose depends on the step alone, so that a picture can be repeated later without the
  // keeper: step 3 gives x = −0.55, z = 0.3 and a turn of 36°.
  void put(int step) { moved->set_pose(pose_at({0.15 * step - 1, 0.5, 0.1 * step}, {0, 12.0 * step, 0})); }

  // An earlier keeper is freed first, so that each call starts with nothing kept.
  void keep(PictureKeeper::Shadows shadows = PictureKeeper::Shadows::EXACT) {
    forget();
    camera->add<PictureKeeper>("Keeper", shadows);
  }
  void forget() {
    if (auto* keeper = PictureKeeper::of(SceneView::main())) keeper->free();
  }
  // Leaves no keeper behind: call keep() before testing one again.
  Image whole() {  // drawn as if nothing had been kept
    forget();
    return shoot();
  }
  // Counts a pixel however small its difference. The size is taken from a, so b must not be
  // smaller.
  int differing(const Image& a, const Image& b) {
    int count = 0;
    for (int y = 0; y < a.height(); ++y)
      for (int x = 0; x < a.width(); ++x) count += a.pixel(x, y) != b.pixel(x, y);
    return count;
  }
  std::int64_t triangles() { return SceneView::main().counters().triangles; }

  Camera* camera = nullptr;
  MeshNode* moved = nullptr;
  LampNode* lamp = nullptr;
  MaterialRef ground;
};

TEST_F(KeptScene, WhatMovesIsDrawnOverWhatStands) {
  for (int samples : {1, 4}) {
    SceneView::main().settings.samples = samples;
    keep();
    std::vector<Image> kept;
    for (int step = 0; step < 12; ++step) {
      put(step);
      kept.push_back(shoot());
      // The first three pictures may still draw everything; from the fourth on the spheres must be
      // missing from the count.
      if (step > 2) {
        EXPECT_LT(triangles(), 50) << step;
      }
    }
    // Compared only now, since whole() frees the keeper and would break the run above.
    for (int step = 0; step < 12; ++step) {
      put(step);
      EXPECT_EQ(differing(kept[step], whole()), 0) << samples << " samples, step " << step;
      EXPECT_GT(triangles(), 5000);
    }
  }
}

TEST_F(KeptScene, ItEndsWithWhateverChanges) {
  // The changes add up from row to row, as none is taken back.
  const std::pair<const char*, std::function<void()>> CHANGES[]{
      {"camera", [&] { camera->set_position(camera->position() + Vec3(0.2, 0, 0)); }},
      {"lens", [&] { camera->lens.fov = 50; }},
      {"light", [&] { lamp->color = hex_color("ff8040"); }},
      {"paint", [&] { ground->albedo = hex_color("404a60"); }},
      {"picture",
       [&] {
         ground->albedo_texture = Texture::make(Image(4, 4, Image::Format::RGBA, {0.5, 0.2, 0.2}));
       }},
      {"form",
       [&] {
         tree_->top().find<MeshNode>("Mesh")->mesh->replace(0, Shapes::plane({3, 3}));
       }},
      {"one more",
       [&] {
         show(Shapes::box({1, 1, 1}), ground, at({2, 0.5, 0}));
       }},
      {"one less", [&] { tree_->top().find<MeshNode>("Mesh")->set_visible(false); }},
      {"air", [&] { tree_->top().find<EnvironmentNode>("Air")->environment->ambient_energy = 0.9; }},
      {"scale", [&] { SceneView::main().settings.scale = 0.5; }},
      {"window", [&] { window_.resize(400, 240); }},
  };
  for (const auto& [name, change] : CHANGES) {
    SCOPED_TRACE(name);
    // The round before ended in whole(), which left no keeper.
    keep();
    for (int step = 0; step < 4; ++step) {
      put(step);
      shoot();
    }
    const Image before = shoot();
    change();
    const Image after = shoot();
    // Pictures of different widths cannot be compared pixel by pixel. Otherwise the change must
    // show, or the equality below would prove little.
    if (before.width() == after.width()) {
      EXPECT_GT(differing(before, after), 100);
    }
    EXPECT_EQ(differing(after, whole()), 0);
  }
}

TEST_F(KeptScene, ShadowsOfWhatMovesMayWait) {
  lamp->shadows = true;
  using enum PictureKeeper::Shadows;
  for (const auto shadows : {EXACT, WAIT}) {
    keep(shadows);
    for (int step = 0; step < 5; ++step) {
      put(step);
      shoot();
    }
    // With EXACT the moving box has its shadow drawn anew, which costs more triangles; with WAIT
    // the count stays as low as without shadows.
    EXPECT_EQ(triangles() < 50, shadows == WAIT);
    // The box has not moved since the last picture, so only a shadow that lags behind can make
    // this one differ from the rested one.
    const Image moving = shoot();
    for (int i = 0; i < 25; ++i) shoot();  // it rests
    const Image rested = shoot();
    EXPECT_EQ(differing(moving, rested) > 20, shadows == WAIT);
    EXPECT_EQ(differing(rested, whole()), 0);
  }
}

TEST_F(KeptScene, AtRestNothingIsDrawn) {
  keep();
  auto& keeper = *PictureKeeper::of(SceneView::main());
  for (int i = 0; i < 3; ++i) shoot();
  const Image before = shoot();
  EXPECT_FALSE(keeper.left_out);  // nobody said that it is still to be seen
  // Leaving out a picture needs this word from outside, even when nothing has changed.
  keeper.still_seen = true;
  EXPECT_EQ(differing(before, shoot()), 0);
  EXPECT_TRUE(keeper.left_out);
  put(3);
  const Image after = shoot();
  EXPECT_FALSE(keeper.left_out);
  EXPECT_EQ(differing(after, whole()), 0);
}

}  // namespace
}  // namespace tess
