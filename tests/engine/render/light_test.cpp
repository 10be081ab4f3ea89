/*
 * Renders small scenes and checks lights, shadows, ambient effects, fog and visible ranges by the
 * brightness of chosen pixels. The tests of lights start from a view straight down on white ground
 * with a plate above it, which its layer hides from the camera so that the ground beneath can be
 * measured. They set up a light, store a shot in a member and then ask for the brightness at
 * points on the ground. Several tests shoot with an effect off and on, so that one picture is the
 * measure for the other.
 */
#include "scenes.hpp"

namespace tess {
namespace {

class Lights : public SceneTest {
 protected:
  // White ground seen from straight above, 10 m across and darkened only by `body` 2 m over it.
  Lights() {
    auto& camera = tree_->add<Camera>("Camera");
    camera.set_pose(pose_at({0, 20, 0}, {-90, 0, 0}));
    camera.lens.parallel = true;
    camera.lens.height = 10;
    auto white = Material::make(Material{});
    ground = &show(Shapes::plane({40, 40}), white);
    body = &show(Shapes::box({1, 0.1, 1}), white, at({0, 2, 0}));
    body->layers = 2;  // it throws its shadow without being in the way
    camera.layers = 1;
  }
  // Finds the pixel of a point through the main camera and reads its green from `picture`, so
  // shoot after each change and keep the point in view. The parameter hides the member of the same
  // name.
  double brightness(const Vec3& ground) {
    auto at = SceneView::main().camera()->to_screen(ground);
    return picture.pixel(int(at.x), int(at.y)).g;
  }

  MeshNode *ground, *body;
  Image picture;
};

TEST_F(Lights, TheSunThrowsShadowsInEveryMode) {
  auto& sun = tree_->add<SunNode>("Sun");
  // At 45° a thing 2 m up throws its shadow 2 m aside. The plate reaches from −0.5 to 0.5 in x and
  // from 1.95 to 2.05 in y, so the ground is dark from −2.55 to −1.45: −2.35 lies inside, −2.7 and
  // 0 outside.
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

// However many pictures a surface has, none takes the place of a shadow map.
TEST_F(Lights, TheSunThrowsShadowsOnSurfacesWithManyPictures) {
  // The shader adds up MOST_TEXTURES white pictures and divides by their number, so the ground
  // comes out white when each sampler finds its picture.
  std::string text, sum;
  for (int i = 0; i < Effect::MOST_TEXTURES; ++i) {
    const std::string name = "picture_" + std::to_string(i);
    text += "uniform sampler2D " + name + ";\n";
    sum += " + texture(" + name + ", vec2(0.5)).rgb";
  }
  // Static because the material is made from its address, and the ground holds that material past
  // the end of the test body.
  static const Effect effect("test/many_pictures",
                             text + "void paint(inout Look look) { look.albedo = (vec3(0.0)" + sum + ") / " +
                                 std::to_string(Effect::MOST_TEXTURES) + ".0; }\n");
  const auto material = Material::make(&effect);
  for (const Effect::Input& input : effect.inputs())
    material->set(input.name, Texture::make(Image(1, 1, Image::Format::RGB, {1, 1, 1})));
  ground->material = material;
  auto& sun = tree_->add<SunNode>("Sun");
  sun.set_angles({-45, 90, 0});
  sun.energy = 0.5;
  sun.shadow.distance = 40;
  sun.shadows = true;
  picture = shoot();
  EXPECT_GT(brightness({2, 0, 0}), 0.3);
  EXPECT_LT(brightness({-2, 0, 0}), 0.02);
}

// Through a gun sight each map covers but a thin slice of the ground.
TEST_F(Lights, ShadowMapsMeetInANarrowView) {
  auto& sun = tree_->add<SunNode>("Sun");
  sun.energy = 0.5;
  sun.shadow = {.distance = 120, .blend = true};
  auto& camera = *SceneView::main().camera();
  camera.lens = {.fov = 8};
  // The view falls 4 m in 60, so from 2.5 m up its centre meets the ground about 37 m ahead.
  camera.set_pose({facing({0, -4, -60}), {0, 2.5, 50}});
  // With the plate hidden nothing stands over the ground, so a pixel that darkens below can only
  // come from the shadow maps themselves.
  body->set_visible(false);
  show(Shapes::plane({400, 400}), Material::make(Material{}), at({0, 0.01, 0}));
  for (double side = 0; side < 360; side += 45) {
    sun.set_angles({-40, side, 0});
    sun.shadows = false;
    auto open = shoot();
    sun.shadows = true;
    auto shaded = shoot();
    int dark = 0;
    // One column from top to bottom runs over the ground from far to near, and so across the
    // places where maps meet.
    for (int y = 0; y < 200; ++y) dark += open.pixel(160, y).g > shaded.pixel(160, y).g + 0.02;
    EXPECT_GT(open.pixel(160, 100).g, 0.3);
    EXPECT_EQ(dark, 0) << side;
  }
}

TEST_F(Lights, LampsShineInTheirConeAndThrowShadows) {
  auto& lamp = tree_->add<LampNode>("Lamp");
  lamp.set_pose(pose_at({0, 4, 0}, {-90, 0, 0}));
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
  // The shadow ends near 1 m. This point is 17° aside, clear of it and still in the cone.
  EXPECT_GT(brightness({1.25, 0, 0}), 0.3);
  lamp.cone = 0;
  picture = shoot();
  EXPECT_GT(brightness({4, 0, 0}), 0.1);
}

// Seen from the lamp itself, a ball hides its own shadow and nothing else. Wherever it
// stands, also where two or three of the lamp's maps meet.
TEST_F(Lights, LampsThrowShadowsAllAround) {
  const Vec3 place(0, 20, 0);
  auto& lamp = tree_->add<LampNode>("Lamp");
  lamp.set_position(place);
  lamp.energy = 1.5;
  lamp.range = 10;
  for (int i = 0; i < 3; ++i) {  // their light reaches farther: they come first
    auto& other = tree_->add<LampNode>("Other");
    other.set_position(place);
    // Far too faint to matter beside the 0.02 allowed below.
    other.energy = 1e-6;
    other.range = 12;
    other.shadows = true;
  }
  auto& camera = *SceneView::main().camera();
  camera.lens = {.fov = 60};
  auto& wall = show(Shapes::quad({10, 10}), Material::make(Material{}));
  auto& ball = show(Shapes::sphere(0.3), Material::make(Material{}));
  // The camera sees layer 1 only, so the ball shades the wall without covering it.
  ball.layers = 2;
  // The digits of i in base three give −1, 0 or 1 for each axis: 26 is (1, 1, 1), and 13 is (0, 0,
  // 0), which points nowhere and cannot be normalized.
  for (int i = 0; i < 27; ++i) {
    if (i == 13) continue;  // the middle
    auto ahead = normalized(Vec3(i % 3 - 1, i / 3 % 3 - 1, i / 9 - 1));
    auto view = facing(ahead);
    camera.set_pose({view, place});
    wall.set_pose({view, place + ahead * 3.0});
    ball.set_position(place + ahead);
    lamp.shadows = false;
    auto open = shoot();
    lamp.shadows = true;
    picture = shoot();
    int wrong = 0;
    for (int y = 0; y < 200; ++y) {
      for (int x = 0; x < 320; ++x) {
        // A ball of radius 0.3 at 1 m covers asin(0.3) ≈ 17.5° around the middle. About one degree
        // on either side of that edge is not judged for shadow, but the whole wall must be lit in
        // the open picture.
        double aside = degrees(std::acos(dot(camera.ray({x + 0.5, y + 0.5}).direction, ahead)));
        double lit = open.pixel(x, y).g, seen = picture.pixel(x, y).g;
        wrong += lit < 0.2 || (aside < 16.5 && seen > 0.02) || (aside > 18.5 && std::abs(seen - lit) > 0.02);
      }
    }
    EXPECT_EQ(wrong, 0) << ahead.x << " " << ahead.y << " " << ahead.z;
  }
}

TEST_F(Lights, ADozenLampsShineAtOnce) {
  body->set_visible(false);
  for (int i = 0; i < 12; ++i) {
    auto& lamp = tree_->add<LampNode>("Lamp");
    // Columns stand at −3.6, −1.2, 1.2 and 3.6, rows at −2.4, 0 and 2.4. From 0.6 m up a range of
    // 1.2 m reaches about 1.04 m along the ground, and (0, 0, 1.2) is 1.7 m from the foot of the
    // nearest lamp, so it stays black.
    lamp.set_position({i % 4 * 2.4 - 3.6, 0.6, i / 4 * 2.4 - 2.4});
    lamp.range = 1.2;
    lamp.energy = 0.3;
  }
  picture = shoot();
  for (int i = 0; i < 12; ++i) EXPECT_GT(brightness({i % 4 * 2.4 - 3.6, 0, i / 4 * 2.4 - 2.4}), 0.3) << i;
  EXPECT_EQ(brightness({0, 0, 1.2}), 0);
}

using Air = SceneTest;

TEST_F(Air, CornersDarkenAndBrightThingsGlow) {
  auto environment = Environment::make();
  environment->ambient_energy = 0.4;
  environment->background = {0, 0, 0};
  tree_->add<EnvironmentNode>("Environment", environment);
  auto& camera = look({0, 2, 3}, {0, 0, 0});
  auto white = Material::make(Material{});
  show(Shapes::plane({10, 10}), white);
  show(Shapes::box({1, 2, 1}), white, at({-1.5, 1, 0}));
  auto brightness = [&](const Image& image, const Vec3& point) {
    auto at = camera.to_screen(point);
    return image.pixel(int(at.x), int(at.y)).g;
  };
  auto plain = shoot();
  environment->occlusion = true;
  auto shaded = shoot();
  EXPECT_LT(brightness(shaded, {-0.95, 0, 0}), brightness(plain, {-0.95, 0, 0}) * 0.95);
  EXPECT_NEAR(brightness(shaded, {1.5, 0, 0}), brightness(plain, {1.5, 0, 0}), 0.01);

  environment->occlusion = false;
  // With no ambient light and a black background, only glow can brighten the point 0.1 m beside
  // the ball, whose edge is at x = 0.8.
  environment->ambient_energy = 0;
  environment->glow_intensity = 0.5;
  show(Shapes::sphere(0.3), Material::make(Material{.emission = {1, 1, 1}, .emission_strength = 20}),
       at({0.5, 0.5, 0}));
  EXPECT_LT(brightness(shoot(), {0.9, 0.5, 0}), 0.01);
  environment->glow = true;
  EXPECT_GT(brightness(shoot(), {0.9, 0.5, 0}), 0.1);
}

TEST_F(Air, FogThickensWithDistance) {
  auto environment = Environment::make();
  environment->fog = true;
  environment->fog_color = hex_color("ff0000");
  // Over 100 m this makes 1, so the fog's share is 1 − 1/e ≈ 0.63. The second wall sends out that
  // much red by itself, which lets two rendered pixels be compared instead of a pixel and a
  // formula.
  environment->fog_density = 0.01;
  tree_->add<EnvironmentNode>("Environment", environment);
  look({0, 0, 0}, {0, 0, -1});
  auto& wall = show(Shapes::quad({100, 100}), flat("00ff00"), at({0, 0, -100}));
  auto color = shoot().pixel(160, 100);
  // As bright as the share of the fog's light that must have joined on the way.
  environment->fog = false;
  wall.material = Material::make(
      Material{.albedo = {0, 0, 0}, .emission = {1, 0, 0}, .emission_strength = 1 - std::exp(-1.0)});
  EXPECT_NEAR(color.r, shoot().pixel(160, 100).r, 0.01);
  EXPECT_NEAR(color.b, 0, 0.01);
}

TEST_F(Air, UnshadedColorsReachTheScreenAsTheyAre) {
  look({0, 0, 5}, {0, 0, 0});
  auto paint = flat("000000");
  show(Shapes::quad({9, 9}), paint);
  for (int grey = 0; grey <= 255; grey += 15) {
    paint->albedo = {grey / 255.0, (255 - grey) / 255.0, 0.5};
    auto seen = shoot().pixel(160, 100);
    EXPECT_NEAR(seen.r * 255, grey, 1.01);
    EXPECT_NEAR(seen.g * 255, 255 - grey, 1.01);
  }
}

// Two forms of one thing that take turns at 50 m: at every distance each pixel has just one.
TEST_F(Air, VisibleRangesMeetWithoutGapOrDouble) {
  auto& camera = look({0, 0, 0}, {0, 0, -1});
  auto red = flat("ff0000"), green = flat("00ff00");
  // Light adds up, so a pixel drawn by both forms is red and green at once and is found by `both`.
  for (auto& material : {red, green}) material->mixing = Material::Mixing::ADDITIVE;
  auto& near = show(Shapes::quad({300, 300}), red, at({0, 0, -50}));
  auto& far = show(Shapes::quad({300, 300}), green, at({0, 0, -50}));
  // The margin of 4 lies evenly about 50, from 48 to 52: at 49 m (52 − 49) / 4 = 0.75 of the
  // pixels are red, at 51.5 m 0.125.
  near.range = {.end = 50, .end_margin = 4};
  far.range = {.begin = 50, .begin_margin = 4};
  struct Row {
    double away, reds;
  };
  for (auto& [away, reds] : {Row{40, 1}, Row{49, 0.75}, Row{50, 0.5}, Row{51.5, 0.125}, Row{60, 0}}) {
    camera.set_position({0, 0, away - 50});
    auto image = shoot();
    int red_count = 0, green_count = 0, both = 0;
    for (int y = 0; y < 200; ++y) {
      for (int x = 0; x < 320; ++x) {
        auto color = image.pixel(x, y);
        red_count += color.r > 0.5;
        green_count += color.g > 0.5;
        both += color.r > 0.5 && color.g > 0.5;
      }
    }
    EXPECT_EQ(red_count + green_count, 320 * 200) << away;
    EXPECT_EQ(both, 0) << away;
    EXPECT_NEAR(red_count / 64000.0, reds, 0.02) << away;
  }
}

}  // namespace
}  // namespace tess
