/*
 * Tweens and timers are driven by hand here: tree.frame(seconds) passes time, and positions,
 * handles and counters are then compared with numbers worked out from durations. No real clock is
 * involved, so one long frame may cover several steps of a tween. The timer test does the same
 * with short uneven frames, where a ring falls between two of them.
 */
#include "engine/scene/tween.hpp"

#include <gtest/gtest.h>

#include "engine/scene/node3d.hpp"
#include "engine/scene/timer.hpp"
#include "engine/scene/tree.hpp"

namespace tess {
namespace {

TEST(Tween, StepsInSequenceAndSideBySide) {
  SceneTree tree;
  auto& lift = tree.add<Node3D>();
  auto& door = tree.add<Node3D>();
  lift.set_position({0, 2, 0});
  auto play = tween(lift);
  play.wait(1)
      .glide(lift, &Node3D::position, &Node3D::set_position, {0, 6, 0}, 2)
      .together()
      .run(
          4, [&](double t) { door.set_yaw(90 * t); }, Ease::SINE_OUT)
      .then([&] { door.free(); });
  // The glide is half through its 2 seconds, so y = 2 + (6 - 2) / 2 = 4. The turn runs beside it
  // for 4 seconds and is a quarter through: SINE_OUT makes that sin(PI / 2 * 0.25) = sin(PI / 8).
  tree.frame(2);  // one second of waiting, one of moving
  EXPECT_EQ(lift.position().y, 4);
  EXPECT_NEAR(door.angles().yaw, 90 * std::sin(PI / 8), 1e-9);
  Handle<Node> held = door;
  // At 4.5 seconds the glide, over at 3, rests at its end, but the step that frees the door waits
  // for the longer turn, which ends at 5.
  tree.frame(2.5);
  EXPECT_EQ(lift.position().y, 6);
  EXPECT_TRUE(held);
  tree.frame(0.5);
  EXPECT_FALSE(held);
  EXPECT_FALSE(play.running());

  // Stopped half-way and sent back from there; it stands still while the tree is paused.
  play = tween(lift).glide(lift, &Node3D::position, &Node3D::set_position, {0, 0, 0}, 2);
  tree.frame(1);
  play.stop();
  tree.frame(1);
  EXPECT_EQ(lift.position().y, 3);
  // A glide starts from where the node is now, not from an earlier goal: 3 + (7 - 3) / 2 = 5 after
  // one unpaused second.
  tween(lift).glide(lift, &Node3D::position, &Node3D::set_position, {0, 7, 0}, 2);
  tree.set_paused(true);
  tree.frame(1);
  EXPECT_EQ(lift.position().y, 3);
  tree.set_paused(false);
  tree.frame(1);
  EXPECT_EQ(lift.position().y, 5);
}

TEST(Tween, GlidesEvenlyHoweverManyFramesItTakes) {
  SceneTree tree;
  auto& lift = tree.add<Node3D>();
  tween(lift).glide(lift, &Node3D::position, &Node3D::set_position, {0, 8, 0}, 2);
  for (double height : {1, 2, 3, 4}) {
    tree.frame(0.25);
    EXPECT_DOUBLE_EQ(lift.position().y, height);
  }
}

TEST(Timer, RepeatsRestartsAndStops) {
  SceneTree tree;
  int rings = 0;
  auto timer = std::make_unique<Timer>();
  timer->ended.connect([&] { ++rings; });
  timer->repeat(0.5);
  tree.frame(3);  // not in the tree yet: it does not run
  auto& held = tree.top().add(std::move(timer));
  // Eleven frames make 1.65 seconds, so rings are due at 0.5, 1.0 and 1.5. Were the time beyond
  // each ring dropped, they would come at 0.6, 1.2 and 1.8, and there would be 2.
  for (int i = 0; i < 11; ++i) tree.frame(0.15);
  EXPECT_EQ(rings, 3);
  held.start(0.5);
  tree.frame(0.4);
  // Starting again throws away the 0.4 seconds already counted. The next 0.4 are therefore too
  // few, and the ring comes in the frame after.
  held.start(0.5);
  tree.frame(0.4);
  EXPECT_EQ(rings, 3);
  tree.frame(0.4);
  EXPECT_EQ(rings, 4);
  EXPECT_TRUE(held.stopped());
}

}  // namespace
}  // namespace tess
