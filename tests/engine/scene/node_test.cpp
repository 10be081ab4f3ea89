#include "engine/scene/node.hpp"

#include <gtest/gtest.h>

#include "engine/scene/task.hpp"
#include "engine/scene/timer.hpp"
#include "engine/scene/tree.hpp"
#include "engine/scene/tween.hpp"

namespace tess {
namespace {

struct Page : Node {
  Task glow() {
    co_await next_frame();
    ++glows;
    co_await seconds(100);
  }
  int glows = 0;
  void count() { ++glows; }
};

struct Button : Node {
  Signal<> pressed;
  int presses = 0;
  void press() {
    pressed.emit();
    ++presses;  // the page may be gone by now, this object still stands
  }
};

// A button's handler frees the whole page while a call, a timer, a tween, a wait and a
// delayed call still aim at it.
TEST(Node, HandlerFreesItsOwnPage) {
  SceneTree tree;
  auto& page = tree.add<Page>("Page");
  auto& row = page.add<Node>("Row");
  auto& button = row.add<Button>("Button");
  Handle<Page> held_page = page;
  Handle<Button> held_button = button;
  int strays = 0;
  auto stray = [&strays] { ++strays; };

  page.glow();
  call_later(&page, &Page::count);
  after(0.001, &button, stray);
  row.add<Timer>().repeat(0.001);
  row.first<Timer>()->ended.connect(&page, stray);
  tween(page).run(1, [&](double) { ++strays; });
  button.pressed.connect([&] { held_page->free(); });
  button.pressed.connect(&page, stray);
  button.press();

  EXPECT_FALSE(held_page);
  EXPECT_FALSE(held_button);
  EXPECT_NE(held_page.id(), 0u);
  for (int i = 0; i < 3; ++i) tree.frame(0.02);
  EXPECT_EQ(strays, 0);
}

}  // namespace
}  // namespace tess
