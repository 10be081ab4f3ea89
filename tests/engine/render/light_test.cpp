#include "scenes.hpp"

namespace tess {
namespace {

class Lights : public SceneTest {
 protected:
  // White ground seen from straight above, 10 m across and darkened only by `body` 2 m over it.
  Lights() {
    auto& camera = tree_->add<Camera>("Camera");
    camera.set_pose(pose({0, 20, 0}, {-90, 0, 0}));
    camera.lens.parallel = true;
    camera.lens.height = 10;
    auto white = Material::make(Material{});
    show(Shapes::plane({40, 40}), white);
    body = &show(Shapes::box({1, 0.1, 1}), white, at({0, 2, 0}));
    body->layers = 2;  // it throws its shadow without being in the way
    camera.layers = 1;
  }
  double brightness(const Vec3& ground) {
    auto at = SceneView::main().camera()->to_screen(ground);
    return picture.pixel(int(at.x), int(at.y)).g;
  }

  MeshNode* body;
  Image picture;
};

TEST_F(Lights, TheSunThrowsShadowsInEveryMode) {
  auto& sun = tree_->add<SunNode>("Sun");
  sun.set_angles({-45, 90, 0});  // shines towards −x and down
  sun.energy = 0.5;
  sun.shadow.distance = 40;
  for (int maps : {1, 2, 4}) {
    for (bool blend : {false, true}) {
      sun.shadow.maps = maps;
      sun.shadow.blend = blend;
      sun.shadows = false;
      picture = shoot();
      double lit = brightness({-2, 0, 0});
      EXPECT_GT(lit, 0.3);
      sun.shadows = true;
      picture = shoot();
      EXPECT_LT(brightness({-2, 0, 0}), 0.02) << maps << blend;
      EXPECT_LT(brightness({-2.35, 0, 0.35}), 0.02);
      for (auto& open : {Vec3(0, 0, 0), Vec3(-2.7, 0, 0), Vec3(-2, 0, 0.7), Vec3(2, 0, 0)})
        EXPECT_NEAR(brightness(open), lit, 0.02) << maps << blend;
    }
  }
  body->shadow = Casting::OFF;
  picture = shoot();
  EXPECT_GT(brightness({-2, 0, 0}), 0.3);
  body->shadow = Casting::ONLY;
  body->layers = 1;  // seen by the camera, and yet only its shadow shows
  picture = shoot();
  EXPECT_LT(brightness({-2, 0, 0}), 0.02);
  EXPECT_GT(brightness({0, 0, 0}), 0.3);
}

TEST_F(Lights, LampsShineInTheirConeAndThrowShadows) {
  auto& lamp = tree_->add<LampNode>("Lamp");
  lamp.set_pose(pose({0, 4, 0}, {-90, 0, 0}));
  lamp.energy = 2;
  lamp.range = 20;
  lamp.cone = 40;
  picture = shoot();
  EXPECT_GT(brightness({0, 0, 0}), 0.4);
  EXPECT_EQ(brightness({4, 0, 0}), 0);  // 45° aside
  lamp.shadows = true;
  picture = shoot();
  EXPECT_LT(brightness({0, 0, 0}), 0.02);  // the shadow is twice the body's size
  EXPECT_LT(brightness({0.85, 0, 0.85}), 0.02);
  EXPECT_GT(brightness({1.25, 0, 0}), 0.3);
  lamp.cone = 0;
  picture = shoot();
  EXPECT_GT(brightness({4, 0, 0}), 0.1);
}

TEST_F(Lights, ADozenLampsShineAtOnce) {
  body->set_visible(false);
  for (int i = 0; i < 12; ++i) {
    auto& lamp = tree_->add<LampNode>("Lamp");
    lamp.set_position({i % 4 * 2.4 - 3.6, 0.6, i / 4 * 2.4 - 2.4});
    lamp.range = 1.2;
    lamp.energy = 0.3;
  }
  picture = shoot();
  for (int i = 0; i < 12; ++i) EXPECT_GT(brightness({i % 4 * 2.4 - 3.6, 0, i / 4 * 2.4 - 2.4}), 0.3) << i;
  EXPECT_EQ(brightness({0, 0, 1.2}), 0);
}

}  // namespace
}  // namespace tess
