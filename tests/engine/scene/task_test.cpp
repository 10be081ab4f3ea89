/*
 * Tests coroutines that belong to a node and wait for frames, time, signals, conditions or other
 * coroutines. A table pairs each kind of wait with the frame in which it should end, running and
 * paused, and Stage supplies a tree with one actor and the events of frame 3. Further tests free
 * the owner before or during the sequence, or end a sequence that another one waits for.
 */
#include "engine/scene/task.hpp"

#include <gtest/gtest.h>

#include "engine/scene/tree.hpp"

namespace tess {
namespace {

// Something that waits. The bell rings and the guest leaves in frame 3.
struct Actor : Node {
  Signal<const std::string&, int> bell;
  Handle<Node> guest;
  std::uint64_t woke = 0;  // the frame in which the wait ended, 0 for never
  void wake() { woke = tree() ? tree()->frames() : SceneTree::current()->frames(); }
};

// Takes two frames to give its value, so whoever waits for it goes on in frame 2.
TaskOf<int> answer(Actor&) {
  co_await next_frame();
  co_await next_frame();
  co_return 42;
}

struct Row {
  const char* name;
  std::function<Task(Actor& actor)> wait;
  std::uint64_t running, paused;  // when it goes on
};

// The expected frame is 0 where the wait must not end: seconds stand still during a pause. While
// running, 3.5 steps of time are reached in the 4th frame.
const Row ROWS[] = {
    {"next frame", [](Actor& a) -> Task { co_await next_frame(), a.wake(); }, 1, 1},
    {"drawn frames", [](Actor& a) -> Task { co_await drawn_frames(2), a.wake(); }, 2, 2},
    {"seconds", [](Actor& a) -> Task { co_await seconds(3.5 / 60), a.wake(); }, 4, 0},
    {"signal",
     [](Actor& a) -> Task {
       auto [text, number] = co_await a.bell;
       if (text == "dinner" && number == 7) a.wake();
     },
     3, 3},
    {"condition", [](Actor& a) -> Task { co_await until([&a] { return !a.guest; }), a.wake(); }, 3, 3},
    {"result",
     [](Actor& a) -> Task {
       if (co_await answer(a) == 42) a.wake();
     },
     2, 2},
};

// A tree with one actor; the bell rings and the guest goes in frame 3.
struct Stage {
  SceneTree tree;
  // Must follow the tree, since members are initialized in the order they are declared.
  Handle<Actor> actor = tree.add<Actor>();

  explicit Stage(bool paused = false) {
    tree.stages.draw = [] {};
    tree.set_paused(paused);
    actor->guest = tree.add<Node>();
    tree.before_frame.connect([this] {
      // Without the check for the actor, the test that frees it early would reach through an empty
      // handle here.
      if (tree.frames() != 3 || !actor) return;
      actor->guest->free();
      actor->bell.emit("dinner", 7);
    });
  }
  void frames(int count) {
    for (int i = 0; i < count; ++i) tree.frame(SceneTree::STEP);
  }
};

TEST(Task, Waits) {
  for (auto& row : ROWS) {
    for (const bool paused : {false, true}) {
      Stage stage(paused);
      auto task = row.wait(*stage.actor);
      stage.frames(6);
      const auto expected = paused ? row.paused : row.running;
      EXPECT_EQ(stage.actor->woke, expected) << row.name << (paused ? ", paused" : "");
      EXPECT_EQ(task.running(), expected == 0) << row.name;
    }
    Stage stage;  // the owner goes first: the sequence ends at once, and nothing wakes it
    auto task = row.wait(*stage.actor);
    stage.actor->free();
    EXPECT_FALSE(task.running()) << row.name;
    stage.frames(6);
  }
}

Task leave(Actor& self, std::string& log) {
  co_await until([] { return true; });
  // Ends the sequence, but the code runs on up to the next wait. The log belongs to the test, so
  // it may still be written after the actor is freed.
  self.free();
  log += "still here ";
  co_await next_frame();
  log += "never";
}

TEST(Task, FreesItsOwnOwner) {
  std::string log;
  Stage stage;
  auto task = leave(*stage.actor, log);
  EXPECT_EQ(log, "still here ");
  EXPECT_FALSE(task.running());
  stage.frames(2);
  EXPECT_EQ(log, "still here ");
}

Task nap(Actor&) {
  co_await seconds(9);
}

Task ask(Actor& self, Handle<Actor> other, std::string& log) {
  // The owner of the awaited task may be freed first; the result is then 0, and the sequence goes
  // on with "no answer".
  const auto number = co_await answer(*other);
  log += number ? "answer " : "no answer ";
  auto sleep = nap(self);
  // The copy stands for the same sequence, so stopping it ends the nap, and the wait below yields
  // false.
  call_later(&self, [sleep]() mutable { sleep.stop(); });
  log += co_await sleep ? "slept" : "woken";
}

TEST(Task, WaitsForOneThatIsEnded) {
  std::string log;
  Stage stage;
  auto& first = stage.tree.add<Actor>();
  ask(*stage.actor, first, log);
  stage.frames(1);
  first.free();
  // Freeing the other actor does not resume the waiting sequence on the spot; that happens in a
  // later frame.
  EXPECT_EQ(log, "");
  stage.frames(2);
  EXPECT_EQ(log, "no answer woken");
}

}  // namespace
}  // namespace tess
