// Every key of the driver, with nothing open and below each thing that can lie over the
// battle.

#include <gtest/gtest.h>

#include "combat/flat_screen.hpp"
#include "combat/orders.hpp"

namespace tess {
namespace {

// With elsewhere set, orders are noted without being carried out, so one key's order cannot alter
// the battle for the next.
class Keys : public testing::Test {
 protected:
  Keys() {
    screen.elsewhere = true;
    screen.return_requested.connect([this] { ++left; });
    stage.frames(2);
  }

  // What one press of each key leads to.
  std::string press_all() {
    screen.driven()->gunnery.active_gun = screen.firing.guns().front();
    std::string all;
    for (const Order& order : Orders::all()) {
      // An order without a key is passed over, and so is one whose key of_key() gives to another,
      // so no key is pressed twice.
      if (order.key == KeyCode::NONE || Orders::of_key(order.key) != &order) continue;
      screen.ordered.clear();
      auto& camera = screen.camera();
      // Back to the same state before each key, or a sight or free look left by the last one would
      // count for this one too.
      screen.lookout.leave();
      screen.gun_sight.close();
      if (camera.free_look) camera.toggle_free_look();
      camera.heading = 1;
      if (order.key == KeyCode::J) continue;  // ends an inspection
      // Asked before the press, since the key itself may open something.
      const bool free = !screen.overlays.any();
      stage.key(order.key);
      if (free && screen.photo.active()) {
        screen.ordered += "photo ";
        // Photo mode is left at once, so that the next key meets the battle again.
        screen.photo.leave();
      }
      const bool sights = screen.gun_sight.is_open();
      if (sights) screen.ordered += "sight ";
      // 1 is the heading set above, so any other value means the camera was turned. With a sight
      // open that doesn't count as looking behind.
      if (camera.heading != 1 && !sights) screen.ordered += "behind ";
      if (camera.free_look) screen.ordered += "look ";
      if (camera.observing()) screen.ordered += "window ";
      all += screen.ordered;
    }
    return all;
  }

  Stage stage{1280, 720, Window::Kind::HEADLESS};
  FlatScreen& screen = stage.add<FlatScreen>("screen");
  int left = 0;
};

// Follows the order of Orders::all(), so an order added or moved there has to be changed here as
// well.
const std::string EVERYTHING =
    "fire mg sight window ammo weapon engine work work look anew behind optic salvo auto reload hatch photo ";

TEST_F(Keys, WorkUntilSomethingLiesOverTheBattle) {
  EXPECT_EQ(press_all(), EVERYTHING);

  // Menu and layout editor are opened the way the player does it. The others get a closing
  // function that reports back, so that Escape can take them off again.
  const auto open = [&](Overlays::Kind kind) {
    if (kind == Overlays::MENU) return stage.click("辅助");
    if (kind == Overlays::LAYOUT) return screen.open_layout_editor();
    screen.overlays.open(kind, {[this, kind] { screen.overlays.closed(kind); }});
  };
  for (int kind = 0; kind < Overlays::KINDS; ++kind) {
    SCOPED_TRACE(kind);
    open(Overlays::Kind(kind));
    stage.frames(2);
    ASSERT_TRUE(screen.overlays.is_open(Overlays::Kind(kind)));
    // Only an inspection lets anything through: a new vehicle and the look behind.
    EXPECT_EQ(press_all(), kind == Overlays::INSPECTION ? "anew behind " : "");
    EXPECT_TRUE(screen.driven()->braking) << "nobody drives";
    stage.key(KeyCode::ESCAPE);
    if (kind == Overlays::LAYOUT) stage.key(KeyCode::ESCAPE);  // space has opened its list
    EXPECT_FALSE(screen.overlays.any());
  }
  // Once more with nothing open, to show that no overlay has left a key dead.
  EXPECT_EQ(press_all(), EVERYTHING);
  EXPECT_EQ(left, 0);
  stage.key(KeyCode::ESCAPE);
  EXPECT_EQ(left, 1);
}

TEST_F(Keys, EscapeTakesTheEyeOffTheSightFirst) {
  stage.key(KeyCode::Z);
  ASSERT_TRUE(screen.gun_sight.is_open());
  stage.key(KeyCode::ESCAPE);
  EXPECT_FALSE(screen.gun_sight.is_open());
  EXPECT_EQ(left, 0) << "nobody loses a battle by it";
}

TEST_F(Keys, LeaveTheTriggerWhenTheHandIsElsewhere) {
  // A point with no control under it, so the press goes to the gun.
  const Vec2 sky{640, 200};
  stage.mouse_down(sky);
  EXPECT_EQ(screen.ordered, "fire ");
  EXPECT_TRUE(screen.driving.held.fire);
  stage.mouse_up(stage.place("辅助"));
  EXPECT_FALSE(screen.driving.held.fire) << "let go over a button";

  stage.mouse_down(stage.place("instruments"));
  EXPECT_EQ(screen.ordered, "fire ") << "a card takes the press";
  stage.mouse_up(sky);
  stage.mouse_down(sky);
  // The button is still down here. A window that loses the focus may never hear of its release, so
  // the trigger has to be let go at once.
  stage.tree().notify(Notice::FOCUS_LOST);
  EXPECT_FALSE(screen.driving.held.fire);
}

}  // namespace
}  // namespace tess
