/*
 * Checks the thin layer over OpenGL with real contexts in offscreen windows: that a drawing stands
 * upright in windows and targets alike, and that the count of graphics memory follows what is
 * held. Gpu::start needs an open window, and objects may outlive the Gpu::stop that ends their
 * context.
 */
#include "engine/render/gpu.hpp"

#include <gtest/gtest.h>

#include "engine/render/texture.hpp"
#include "engine/system/window.hpp"

namespace tess {
namespace {

constexpr const char* VERTEX = R"(
layout(location = 0) in vec2 position;
layout(location = 1) in vec4 tint;
uniform float up;
out vec4 color;
void main() {
  color = tint;
  gl_Position = vec4(position.x, position.y * up, 0.0, 1.0);
})";
// Reads at a quarter of the height, the middle of the first of two rows. That row is white, so a
// picture loaded upside down would turn the triangle black.
constexpr const char* FRAGMENT = R"(
in vec4 color;
uniform sampler2D picture;
out vec4 result;
void main() { result = color * texture(picture, vec2(0.5, 0.25)); })";

// Must match the attributes given to Vertices: two floats, then four bytes that reach the shader
// as 0 to 1.
struct Corner {
  float x, y;
  std::uint8_t color[4];
};

// A triangle over the upper left half, drawn the same way into the window and into targets.
TEST(Gpu, DrawsUprightIntoWindowAndTargets) {
  for (int run = 0; run < 2; ++run) {  // objects of a closed context must not harm the next
    Window window;
    ASSERT_EQ(window.open({.width = 64, .height = 32, .kind = Window::Kind::OFFSCREEN}), "");
    Gpu::start();
    ASSERT_TRUE(Gpu::ready());

    static Image picture(1, 2, Image::Format::RGB, {1, 1, 1, 1});
    picture.set_pixel(0, 1, {0, 0, 0});
    // Static objects are left over from the first run and must work again in the context of the
    // second.
    static auto texture = Texture::make(picture, {.filter = Texture::Filter::NEAREST});
    static Target smooth(64, 32, {.samples = 4});
    Program program("test", VERTEX, FRAGMENT);
    ASSERT_TRUE(program.ok());
    Vertices vertices({{0, 2}, {1, 4, Attribute::Type::BYTE}});
    vertices.load(
        std::vector<Corner>{{-1, -1, {255, 0, 0, 255}}, {-1, 1, {255, 0, 0, 255}}, {1, 1, {255, 0, 0, 255}}});
    auto draw = [&] {
      Gpu::clear({0, 0, 1});
      Gpu::set({.blend = Blend::ALPHA});
      program.use();
      // Asked for on each draw, after the destination has been chosen, as the vertex shader
      // multiplies y by it.
      program.set("up", Gpu::up());
      texture->bind(0);
      vertices.draw(Primitive::TRIANGLES, 0, 3);
    };

    smooth.begin();
    draw();
    auto in_target = smooth.read();
    Gpu::draw_to_window(64, 32);
    draw();
    for (auto& image : {in_target, read_window(64, 32)}) {
      // One pixel near the upper left corner and one near the lower right: a flipped picture fails
      // at both.
      EXPECT_EQ(image.pixel(8, 4), Color(1, 0, 0));
      EXPECT_EQ(image.pixel(56, 28), Color(0, 0, 1));
    }
    Gpu::stop();
  }
}

TEST(Gpu, CountsTheMemoryOfWhatItHolds) {
  Window window;
  ASSERT_EQ(window.open({.width = 64, .height = 32, .kind = Window::Kind::OFFSCREEN}), "");
  Gpu::start();
  const auto before = Gpu::memory();
  {
    Target target(64, 32, {.depth = false});
    target.begin();
    EXPECT_EQ(Gpu::memory() - before, 64u * 32 * 4);
    // The old storage must be gone from the count: 64 · 32 · 4 = 8192 bytes become 4096. Without
    // depth only the four bytes of colour count.
    target.resize(32, 32);
    target.begin();
    EXPECT_EQ(Gpu::memory() - before, 32u * 32 * 4);
  }
  EXPECT_EQ(Gpu::memory(), before);
  Gpu::stop();
}

}  // namespace
}  // namespace tess
