/*
 * Opens windows of the kinds that need no screen and checks what each can do. The offscreen one is
 * drawn to with plain OpenGL and read back, the headless one has a size but no picture. The last
 * test asks for an ordinary window where there can be none and expects a message.
 */
#include "engine/system/window.hpp"

#include <SDL.h>
#include <gtest/gtest.h>

namespace tess {
namespace {

constexpr unsigned GL_COLOR_BUFFER_BIT = 0x4000, GL_RGBA = 0x1908, GL_UNSIGNED_BYTE = 0x1401;

// Looks the function up by name at run time, which needs a current context. `Function` must match
// the signature exactly, since the cast checks nothing.
template <class Function>
Function gl(const char* name) {
  return reinterpret_cast<Function>(SDL_GL_GetProcAddress(name));
}

TEST(Window, DrawsWithoutADisplay) {
  Window window;
  ASSERT_EQ(window.open({.width = 320, .height = 200, .kind = Window::Kind::OFFSCREEN}), "");
  EXPECT_FALSE(window.headless());
  EXPECT_EQ(window.size(), Vec2(320, 200));
  window.resize(300, 180);
  EXPECT_EQ(window.size(), Vec2(300, 180));

  window.make_current();
  gl<void (*)(float, float, float, float)>("glClearColor")(1, 0.5f, 0, 1);
  gl<void (*)(unsigned)>("glClear")(GL_COLOR_BUFFER_BIT);
  unsigned char pixel[4] = {};
  // (150, 90) is the middle after resizing to 300 × 180.
  gl<void (*)(int, int, int, int, unsigned, unsigned, void*)>("glReadPixels")(150, 90, 1, 1, GL_RGBA,
                                                                              GL_UNSIGNED_BYTE, pixel);
  EXPECT_EQ(pixel[0], 255);
  // Half of 255 is 127.5, which may be rounded either way.
  EXPECT_NEAR(pixel[1], 128, 1);
  EXPECT_EQ(pixel[2], 0);
  window.present();
}

TEST(Window, HeadlessHasASizeAndNothingElse) {
  Window window;
  ASSERT_EQ(window.open({.width = 640, .height = 360, .kind = Window::Kind::HEADLESS}), "");
  EXPECT_TRUE(window.headless());
  window.resize(800, 600);
  EXPECT_EQ(window.size(), Vec2(800, 600));
  window.make_current();
  window.present();
  EXPECT_FALSE(window.set_vertical_sync(true));
}

TEST(Window, SaysWhenThereIsNoDisplay) {
  Window window;
  for (const char* driver : {"none such", "dummy", "offscreen"}) {
    setenv("SDL_VIDEODRIVER", driver, 1);
    EXPECT_NE(window.open({}), "") << driver;
    // A failed open leaves no current window behind, and the same object can be opened again
    // below.
    EXPECT_EQ(Window::current(), nullptr);
  }
  EXPECT_EQ(window.open({.kind = Window::Kind::OFFSCREEN}), "");
  unsetenv("SDL_VIDEODRIVER");
}

}  // namespace
}  // namespace tess
