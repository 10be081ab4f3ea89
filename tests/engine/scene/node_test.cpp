/*
 * Tests the basics of the node tree: freeing a branch from a handler inside it, unique names and
 * searches, visibility passed down to descendants, and the way of an input event through the tree.
 * Each test builds its own nodes, and the later ones collect what happens in a log string or a
 * counter that is compared at the end. Handles serve to ask whether a node still exists.
 */
#include <gtest/gtest.h>

#include "engine/scene/node3d.hpp"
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
  // Due within the first frame of 0.02 below, so it would be counted if it outlived the button.
  after(0.001, &button, stray);
  row.add<Timer>().repeat(0.001);
  row.first<Timer>()->ended.connect(&page, stray);
  tween(page).run(1, [&](double) { ++strays; });
  button.pressed.connect([&] { held_page->free(); });
  // Linked after the handler that frees the page, so its turn comes when its receiver is already
  // gone.
  button.pressed.connect(&page, stray);
  button.press();

  EXPECT_FALSE(held_page);
  EXPECT_FALSE(held_button);
  // An emptied handle still keeps the id of the node it aimed at.
  EXPECT_NE(held_page.id(), 0u);
  for (int i = 0; i < 3; ++i) tree.frame(0.02);
  EXPECT_EQ(strays, 0);
}

TEST(Node, NamesAndSearching) {
  Node house;
  for (int i = 0; i < 30; ++i) house.add<Node>("轮 · A");
  EXPECT_EQ(house.children()[0]->name(), "轮 · A");
  // The first child keeps the bare name and counts as number one, so the 30th gets the suffix 30.
  EXPECT_EQ(house.children()[29]->name(), "轮 · A30");
  house.child("轮 · A7")->free();
  // After the free 29 children remain, so the new one lands at index 29.
  EXPECT_EQ(house.add<Node>("轮 · A7").index(), 29u);  // a name that was given back
  house.add<Node>().set_name("轮 · A");
  // The bare name and the suffixes 2 to 30 are all taken again, so the next free one is 31.
  EXPECT_EQ(house.children().back()->name(), "轮 · A31");

  auto& roof = house.add<Node3D>("roof");
  roof.add<Node3D>("tile");
  roof.add<Node>("tile");
  EXPECT_EQ(house.first<Node3D>(), &roof);
  // Counts the roof and the first tile. The second tile is a plain Node, and its name became
  // tile2.
  EXPECT_EQ(house.below<Node3D>().size(), 2u);
  EXPECT_EQ(house.find("tile2")->above<Node3D>(), &roof);
  EXPECT_TRUE(roof.children()[1]->is_below(house));
  // Refused, since the house would end up below itself.
  EXPECT_FALSE(house.move_to(roof));

  roof.move_to_index(0);
  roof.add_before(*roof.child("tile2"), std::make_unique<Node>("ridge"));
  EXPECT_EQ(roof.index(), 0u);
  EXPECT_EQ(roof.child("ridge")->index(), 1u);
}

TEST(Node, VisibilityReachesWhatIsBelow) {
  SceneTree tree;
  std::string log;
  auto& page = tree.add<Node>();
  auto& row = page.add<Node>();
  auto& menu = row.add<Node>();
  menu.visibility_changed.connect([&] { log += menu.visible_in_tree() ? "+" : "-"; });
  page.set_visible(false);
  row.set_visible(false);  // changes nothing for the menu
  // The row is still hidden, so the menu stays out of sight and nothing is logged.
  page.set_visible(true);
  EXPECT_EQ(log, "-");
  // This is the menu's own flag, which hidden parents leave alone.
  EXPECT_TRUE(menu.visible());
  row.set_visible(true);
  EXPECT_EQ(log, "-+");
}

// Raw handlers from the topmost down, then the controls, then what is left.
TEST(Node, InputPassesThreeStages) {
  struct Hearer : Node {
    Hearer(std::string& where, KeyCode wanted) : log(where), key(wanted) {}
    std::string& log;
    KeyCode key;

   private:
    void raw_input(InputEvent& event) override {
      log += name() + " ";
      // A key this node does not want stays unhandled and goes on to the next hearer.
      event.handled = event.struck(key);
    }
    void late_input(InputEvent&) override { log += name() + "! "; }
  };
  std::string log;
  SceneTree tree;
  auto& screen = tree.add<Hearer>("screen", log, KeyCode::A);
  screen.add<Hearer>("hud", log, KeyCode::B);
  tree.stages.controls = [&](InputEvent& event) {
    log += "controls ";
    event.handled = event.struck(KeyCode::C);
  };
  const std::pair<KeyCode, const char*> ROWS[] = {
      {KeyCode::A, "hud screen "},
      {KeyCode::B, "hud "},
      {KeyCode::C, "hud screen controls "},
      {KeyCode::D, "hud screen controls hud! screen! "},
  };
  for (auto& [key, way] : ROWS) {
    log.clear();
    tree.send(key_event(key));
    // The key was pressed and is not released here; losing the focus is what lets go of it.
    tree.send(Notice::FOCUS_LOST);
    tree.frame(0);
    EXPECT_EQ(log, way);
    EXPECT_FALSE(tree.input().held(key));
  }

  // One finger also arrives as the mouse, unless somebody took it as a touch.
  int mice = 0;
  tree.stages.controls = [&](InputEvent& event) {
    mice += event.emulated;
    event.handled = event.is_touch() && event.at.x < 100;
  };
  // The counter is not reset between the two, so 50, which must leave it at 0, comes first. At 150
  // nobody takes the touch, and down, drag and up each arrive again as a mouse event, which makes
  // 3.
  for (const double x : {50, 150}) {
    for (auto kind : {InputEvent::TOUCH_DOWN, InputEvent::TOUCH_DRAG, InputEvent::TOUCH_UP})
      tree.deliver(touch_event(kind, 0, {x, 0}));
    EXPECT_EQ(mice, x < 100 ? 0 : 3);
  }
}

}  // namespace
}  // namespace tess
