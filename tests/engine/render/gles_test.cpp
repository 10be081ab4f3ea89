// Phones have OpenGL ES 3.0: every shader must mean the same there.

#include <SDL.h>

#include "engine/render/gpu.hpp"
#include "engine/render/particles.hpp"
#include "engine/render/picture_keeper.hpp"
#include "scenes.hpp"

namespace tess {
namespace {

constexpr int WIDTH = 320, HEIGHT = 200;

// Something of everything: sun, lamps, shadows, projected pictures, cut-outs, mirrors, fog,
// glow, dark corners, soft smoke, lines.
Image draw_all() {
  SceneTree tree;
  auto& view = SceneView::main();
  view.size = {WIDTH, HEIGHT};
  // The main view outlives this tree, so these settings are put back to their defaults before the
  // function returns.
  view.settings = {.samples = 2, .smoothing = SceneView::Smoothing::FINE};
  tree.stages.draw = [] {
    Gpu::draw_to_window(WIDTH, HEIGHT);
    SceneView::main().draw({WIDTH, HEIGHT});
  };
  auto environment = Environment::make();
  environment->sky =
      make_sky({hex_color("597e9d"), hex_color("a3b4ba"), hex_color("667166"), hex_color("8c9e99")});
  environment->ambient_energy = 0.4;
  environment->fog = environment->glow = environment->occlusion = true;
  tree.add<EnvironmentNode>("Environment", environment);
  auto& sun = tree.add<SunNode>("Sun");
  sun.set_angles({-50, 30, 0});
  sun.shadows = sun.shadow.blend = true;
  auto& lamp = tree.add<LampNode>("Lamp");
  lamp.set_pose(pose_at({2, 4, 1}, {-90, 0, 0}));
  lamp.cone = 50;
  lamp.shadows = true;
  auto& bulb = tree.add<LampNode>("Bulb");
  bulb.set_position({-0.5, 1.5, 2});
  bulb.shadows = true;
  tree.add<Camera>("Camera").set_pose(pose_at({0, 3, 7}, {-20, 0, 0}));

  Image chequers(8, 8, Image::Format::RGBA, {0.4, 0.4, 0.4});
  // Sets every other pixel: i = 5 gives column 1 and row 2 + 1 = 3. These have alpha 0, so they
  // become the holes of the cut-out box below.
  for (int i = 0; i < 32; ++i) chequers.set_pixel(i / 4, i % 4 * 2 + i / 4 % 2, {0.8, 0.7, 0.6, 0});
  auto picture = Texture::make(chequers, {.filter = Texture::Filter::ANISOTROPIC, .repeat = true});
  auto add = [&](MeshSurface surface, Material material, const Transform& where) {
    tree.add<MeshNode>("Mesh", Mesh::make(std::move(surface), Material::make(std::move(material))))
        .set_pose(where);
  };
  add(Shapes::plane({30, 30}),
      {.albedo_texture = picture, .normal_map = picture, .mapping = Material::Mapping::WORLD}, {});
  add(Shapes::sphere(1), {.metallic = 1, .roughness = 0.2}, at({-2, 1, 0}));
  add(Shapes::box({1, 1, 1}),
      {.albedo_texture = picture, .mixing = Material::Mixing::CUTOUT, .both_faces = true}, at({0.5, 0.5, 1}));
  add(Shapes::sphere(0.3), {.emission = {1, 0.6, 0.2}, .emission_strength = 5}, at({2.5, 0.5, -1}));
  MeshSurface lines;
  for (int i = 0; i < 9; ++i) add_line(lines, {i * 0.5 - 2, 0, -2}, {i * 0.5 - 2, 3, -2}, {1, 1, 1});
  add(lines, {}, {});
  auto smoke = Material::make(Material{.albedo = {1, 1, 1, 0.5},
                                       .unshaded = true,
                                       .mixing = Material::Mixing::ALPHA,
                                       .soft = 0.4,
                                       .faces_camera = true});
  auto& puffs = tree.add<Particles>("Smoke", Mesh::make(Shapes::quad({1, 1}), smoke));
  // One puff at once and without speed: it stays at its place and lives far longer than the two
  // frames drawn.
  puffs.emission = {.amount = 1, .life = 9, .burst = 1, .speed = {0, 0}};
  puffs.set_position({2, 0.3, 2});
  puffs.start();
  for (int i = 0; i < 2; ++i) tree.frame(SceneTree::STEP);
  view.settings = {};
  // Copies the pixels into memory, so the image stays usable after the context is gone.
  return read_window(WIDTH, HEIGHT);
}

// A box on its way past a ball.
Image draw_moving(bool keeps) {
  SceneTree tree;
  SceneView::main().size = {WIDTH, HEIGHT};
  tree.stages.draw = [] {
    Gpu::draw_to_window(WIDTH, HEIGHT);
    SceneView::main().draw({WIDTH, HEIGHT});
  };
  auto& camera = tree.add<Camera>("Camera");
  camera.set_position({0, 0, 6});
  // The only difference between the two ways to draw; the scene and its movement are the same.
  if (keeps) camera.add<PictureKeeper>("Keeper", PictureKeeper::Shadows::EXACT);
  tree.add<SunNode>("Sun").set_angles({-50, 30, 0});
  tree.add<MeshNode>("Ball", Mesh::make(Shapes::sphere(1)));
  auto& box = tree.add<MeshNode>("Box", Mesh::make(Shapes::box({1, 1, 1})));
  // The box goes from x 0 to 0.8 in steps of 0.2. A kept picture that still held an old place of
  // the box would differ in the end.
  for (int i = 0; i < 5; ++i) {
    box.set_position({0.2 * i, 0.2, 0.7});
    tree.frame(SceneTree::STEP);
  }
  // A box has 12 triangles, so a count under 20 leaves no room for the ball. The comparison works
  // both ways: with the keeper the count must be low, without it must not.
  EXPECT_EQ(SceneView::main().counters().triangles < 20, keeps);
  return read_window(WIDTH, HEIGHT);
}

// Draws the same scene in two contexts one after the other, and stops the Gpu in between so that
// nothing made for the first is used in the second.
TEST(Gles, DrawsWhatDesktopsDraw) {
  Window window;
  ASSERT_EQ(window.open({.width = WIDTH, .height = HEIGHT, .kind = Window::Kind::OFFSCREEN}), "");
  Gpu::start();
  auto wanted = draw_all();
  Gpu::stop();

  // SDL keeps these attributes until they are changed, and they count only for contexts created
  // afterwards. The major version is the one in force since the first window.
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  auto* other = SDL_CreateWindow("", 0, 0, WIDTH, HEIGHT, SDL_WINDOW_OPENGL);
  auto context = SDL_GL_CreateContext(other);
  // A machine whose driver offers no such context skips the test and does not fail it.
  if (!context) GTEST_SKIP() << SDL_GetError();
  Gpu::start();
  // Without this the test could compare a desktop context with another one and pass for nothing.
  EXPECT_NE(Gpu::facts().version.find("OpenGL ES"), std::string::npos);
  auto got = draw_all();
  // Both pictures come from the same context, so they must agree to the byte, unlike those
  // compared below.
  EXPECT_TRUE(std::ranges::equal(draw_moving(true).bytes(), draw_moving(false).bytes()));
  Gpu::stop();
  SDL_GL_DeleteContext(context);
  SDL_DestroyWindow(other);

  int different = 0;
  for (int y = 0; y < HEIGHT; ++y) {
    for (int x = 0; x < WIDTH; ++x) {
      auto a = wanted.pixel(x, y), b = got.pixel(x, y);
      // The comparison binds last: the differences of the three channels are summed, and a pixel
      // counts as one if the sum is above 0.05.
      different += std::abs(a.r - b.r) + std::abs(a.g - b.g) + std::abs(a.b - b.b) > 0.05;
    }
  }
  // Up to half a percent may differ, which is fewer than 320 of the 64000 pixels, as drivers round
  // edges and filters in their own way.
  EXPECT_LT(different, WIDTH * HEIGHT / 200);
}

}  // namespace
}  // namespace tess
