/*
 * Sends fingers and mouse to the stick, the direction pad and the action button, and checks the
 * values and signals that come out. Controls are placed at fixed spots on a layer, so the
 * coordinates in each test can be worked out from corner and size. Upward on the screen is a
 * positive y in a control's value. Several tests use more than one finger, since each control has
 * to keep to its own.
 */
#include <gtest/gtest.h>

#include "engine/core/run_facts.hpp"
#include "engine/ui/layer.hpp"
#include "engine/ui/stage.hpp"
#include "ui/kit/direction_pad.hpp"
#include "ui/kit/touch_action.hpp"

namespace tess {
namespace {

constexpr double DIAGONAL = 0.7071;

class TouchControls : public testing::Test {
 protected:
  // The frame at the end lets the new control settle before a finger is sent to it.
  template <class T>
  T& place(const Vec2& corner, const Vec2& size) {
    auto& control = hud.add<T>();
    control.set_size(size);
    control.set_position(corner);
    stage.frames();
    return control;
  }
  static void expect_value(const Stick& stick, double x, double y, const char* when = "") {
    EXPECT_NEAR(stick.value().x, x, 0.01) << when;
    EXPECT_NEAR(stick.value().y, y, 0.01) << when;
  }

  Stage stage{1280, 720, Window::Kind::HEADLESS};
  Layer& hud = stage.add<Layer>("hud", 2);
};

TEST_F(TouchControls, DrivesAndFiresAtOnce) {
  auto& stick = place<Stick>({100, 500}, {132, 132});
  auto& fire = place<TouchAction>({1000, 560}, {116, 102});
  // The stick's middle is its corner plus half its size: 100 + 66 and 500 + 66.
  const Vec2 middle{166, 566}, trigger{1050, 600};
  int pushed = 0, released = 0, plain = 0;
  fire.pushed.connect([&] { ++pushed; });
  fire.released.connect([&] { ++released; });
  fire.pressed.connect([&] { ++plain; });

  stage.touch(0, middle + Vec2(5, 0));
  expect_value(stick, 0, 0, "within the dead zone");
  stage.drag(0, middle + Vec2(40, 0));
  expect_value(stick, 0.84, 0);
  stage.touch(3, trigger);
  stage.touch(4, trigger);  // one finger is enough
  // The stick already has a finger, so this one neither moves it nor, when lifted, lets it go.
  stage.touch(5, middle);
  EXPECT_EQ(pushed, 1);
  // Beyond its reach the stick keeps the direction and limits the length to 1, so each axis gives
  // about 0.7071.
  stage.drag(0, middle - Vec2(300, 300));
  // The finger slides off the button onto the stick. It still holds the button and does not
  // disturb the stick.
  stage.drag(3, middle);
  expect_value(stick, -DIAGONAL, DIAGONAL, "far outside, forward and left");
  stage.lift(5);
  stage.lift(4);
  // Finger 4 came second; the button waits for finger 3, which pushed it.
  EXPECT_EQ(released, 0);
  stage.lift(3);
  EXPECT_EQ(released, 1);
  expect_value(stick, -DIAGONAL, DIAGONAL);
  stage.lift(0);
  expect_value(stick, 0, 0);
  // Touches send pushed and released, not the ordinary pressed.
  EXPECT_EQ(plain, 0);
}

TEST_F(TouchControls, KeysOfThePadAddUp) {
  auto& pad = place<DirectionPad>({100, 400}, {200, 200});
  const Vec2 middle{200, 500}, up = middle - Vec2(0, 60), right = middle + Vec2(60, 0);
  stage.touch(0, up);
  expect_value(pad, 0, 1);
  stage.touch(1, up + Vec2(10, 5));
  expect_value(pad, 0, 1, "two fingers on one key");
  stage.drag(1, right);
  // Up and right add to (1, 1), which is shortened to length 1.
  expect_value(pad, DIAGONAL, DIAGONAL);
  stage.drag(1, middle + Vec2(0, 60));
  expect_value(pad, 0, 0, "up and down");
  stage.drag(1, middle + Vec2(80, 80));
  expect_value(pad, 0, 1, "beside all keys");
  stage.drag(1, right);
  stage.lift(0);
  expect_value(pad, 1, 0);
  stage.lift(1);

  // A finger that comes down beside the keys stays without effect, even when it slides onto one.
  for (const Vec2& nothing : {middle, middle + Vec2(70, 70), middle + Vec2(99, 0)}) {
    stage.touch(0, nothing);
    stage.drag(0, up);
    expect_value(pad, 0, 0);
    stage.lift(0);
  }
}

// On a slow phone a finger comes and goes within a frame.
TEST_F(TouchControls, NoTapIsTooShort) {
  auto& stick = place<Stick>({100, 500}, {132, 132});
  auto& pad = place<DirectionPad>({300, 500}, {200, 200});
  stage.touch(5, {460, 600});  // to the right, and stays there
  Vec2 by_stick{0, 0}, by_pad{0, 0};
  // Sums what the game would read at each step, so a tap that is lost or counted twice shows in
  // the total.
  stage.tree().before_step.connect([&] {
    by_stick += stick.value();
    by_pad += pad.value();
  });
  const auto tap = [&] {
    // Both events go straight to the tree with no frame between them.
    for (InputEvent::Kind kind : {InputEvent::TOUCH_DOWN, InputEvent::TOUCH_UP}) {
      stage.tree().send(touch_event(kind, 0, {166, 500}));
      stage.tree().send(touch_event(kind, 1, {400, 540}));
    }
  };
  tap();
  stage.frames(3);
  EXPECT_EQ(by_stick, Vec2(0, 1)) << "for one step";
  // Three steps: the first has up and right together, 0.7071 each way, and the other two have
  // right alone, adding 2 to x.
  EXPECT_NEAR(by_pad.x, 2 + DIAGONAL, 0.001);
  EXPECT_NEAR(by_pad.y, DIAGONAL, 0.001);
  // A reset also drops a tap that no step has read yet.
  tap();
  stick.reset();
  pad.reset();
  expect_value(stick, 0, 0);
  expect_value(pad, 0, 0);
}

TEST_F(TouchControls, LetGoWhenTheyAreHidden) {
  auto& stick = place<Stick>({100, 500}, {132, 132});
  auto& pad = place<DirectionPad>({300, 500}, {200, 200});
  auto& brake = place<TouchAction>({600, 500}, {100, 45});
  int released = 0;
  brake.released.connect([&] { ++released; });
  const auto touch_all = [&] {
    stage.touch(0, {200, 566});
    stage.touch(1, {400, 540});
    stage.touch(2, {650, 520});
  };
  const auto lift_all = [&] {
    for (int finger : {0, 1, 2}) stage.lift(finger);
  };
  touch_all();
  EXPECT_NE(stick.value(), Vec2(0, 0));
  EXPECT_NE(pad.value(), Vec2(0, 0));
  // Hiding lets go of everything at once, and the button reports its release though the finger is
  // still down.
  hud.set_visible(false);
  expect_value(stick, 0, 0);
  expect_value(pad, 0, 0);
  EXPECT_EQ(released, 1);
  hud.set_visible(true);
  stage.drag(0, {220, 566});
  expect_value(stick, 0, 0, "the finger has to come again");
  lift_all();

  bool menu_open = true;
  // While this says no, new fingers are refused by the stick and the pad; the button is refused by
  // being disabled.
  stick.can_begin = pad.can_begin = [&] { return !menu_open; };
  brake.set_disabled(true);
  touch_all();
  expect_value(stick, 0, 0);
  expect_value(pad, 0, 0);
  lift_all();
  // Still the one from hiding: a button that was not pushed has nothing to release.
  EXPECT_EQ(released, 1);
}

TEST_F(TouchControls, FollowTheMouseOnlyWithoutTouchScreens) {
  auto& stick = place<Stick>({100, 500}, {132, 132});
  auto& fire = place<TouchAction>({600, 500}, {100, 45});
  std::string heard;
  fire.pushed.connect([&] { heard += "down "; });
  fire.released.connect([&] { heard += "up "; });
  for (bool mobile : {false, true}) {
    const FeatureSwitch device("mobile", mobile);
    stage.mouse_down({166, 540});
    stage.mouse({166, 500});
    expect_value(stick, 0, mobile ? 0 : 1);
    stage.mouse_up({600, 100});
    expect_value(stick, 0, 0);
    stage.mouse_down({650, 520});
    stage.mouse_up({100, 100});  // beside it: let go all the same
    // The same text in both rounds: with touch screens the mouse adds nothing to what the first
    // round left.
    EXPECT_EQ(heard, "down up ");
  }
}

}  // namespace
}  // namespace tess
