// Every effect must be understood by desktops and by phones.

#include <SDL.h>
#include <gtest/gtest.h>

#include "engine/render/drawing/programs.hpp"
#include "engine/system/window.hpp"

namespace tess {
namespace {

// Needs a current GL context and a started Gpu. Each effect is built with and without soft edges,
// as the two settings may give different programs.
void expect_all_built() {
  for (auto* name : {"puff", "spark", "flame", "muzzle_flame", "pressure_ring", "exhaust_haze",
                     "optical_smoke", "impact_mark"}) {
    auto material = Material::make(Effect::named(std::string("effects/") + name));
    material->mixing = Material::Mixing::ALPHA;
    for (double soft : {0, 1}) {
      material->soft = soft;
      EXPECT_TRUE(
          drawing::program_for(*material, MeshSurface::Kind::TRIANGLES, drawing::Pass::COLOR, {}).ok())
          << name;
    }
  }
}

TEST(EffectShaders, WorkEverywhere) {
  Window window;
  ASSERT_EQ(window.open({.width = 64, .height = 64, .kind = Window::Kind::OFFSCREEN}), "");
  Gpu::start();
  expect_all_built();
  Gpu::stop();

  // SDL reads these attributes when the window is created, so they must be set before it.
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  auto* other = SDL_CreateWindow("", 0, 0, 64, 64, SDL_WINDOW_OPENGL);
  auto context = SDL_GL_CreateContext(other);
  // Where no ES context can be had, the rest is skipped, but a failure from the desktop half still
  // counts.
  if (!context) GTEST_SKIP() << SDL_GetError();
  Gpu::start();
  expect_all_built();
  Gpu::stop();
  // Gpu::stop comes first, while the context it worked with still exists.
  SDL_GL_DeleteContext(context);
  SDL_DestroyWindow(other);
}

}  // namespace
}  // namespace tess
