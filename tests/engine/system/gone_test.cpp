/*
 * Checks that a node which has left the tree is reached by nothing it had asked for: signals,
 * timers, tweens, delayed calls, worker results or coroutines. Two equal listeners ask for the
 * same things, and one of them leaves. The other stays as witness, since an empty list from the
 * leaver proves little unless the same requests do arrive elsewhere. Each callback inserts its own
 * word into a set, so repeated calls do no harm and a failure names the way that leaked.
 */
#include <gtest/gtest.h>

#include <set>

#include "engine/scene/task.hpp"
#include "engine/scene/timer.hpp"
#include "engine/scene/tree.hpp"
#include "engine/scene/tween.hpp"
#include "engine/system/workers.hpp"

namespace tess {
namespace {

struct Bell : Node {
  Signal<> rings;
};

// Asks to be reached in all ways that there are.
class Listener : public Node {
 public:
  explicit Listener(Bell& bell) : bell_(bell) {}
  std::set<std::string> reached;

 private:
  void ready() override {
    bell_.rings.connect(this, [this] { reached.insert("signal"); });
    Timer& timer = add<Timer>();
    timer.ended.connect(this, [this] { reached.insert("timer"); });
    // Zero delays here and below make everything due at the first chance, which leaves the least
    // time between asking and leaving.
    timer.start(0);
    after(0, this, [this] { reached.insert("after"); });
    tween(*this).run(0, [this](double) { reached.insert("tween"); });
    call_later(this, [this] { reached.insert("call_later"); });
    tree()->after_layout(this, [this] { reached.insert("after_layout"); });
    Workers::start(
        this, [] { return 1; }, [this](int) { reached.insert("worker"); });
    // Each coroutine runs up to its first co_await and stays suspended there. co_await binds
    // tighter than the comma, so the word is inserted after the node has been resumed.
    wait_for_signal(), wait_for_frame(), wait_for_time(), wait_for_condition();
  }
  void frame(double) override { reached.insert("frame"); }
  void step(double) override { reached.insert("step"); }
  Task wait_for_signal() { co_await bell_.rings, reached.insert("awaited signal"); }
  Task wait_for_frame() { co_await next_frame(), reached.insert("next_frame"); }
  Task wait_for_time() { co_await seconds(0), reached.insert("seconds"); }
  Task wait_for_condition() {
    // Says false when first asked and true from then on, so that until() really has to wait.
    const auto second_time = [asked = false]() mutable { return std::exchange(asked, true); };
    co_await until(second_time), reached.insert("until");
  }

  Bell& bell_;
};

// Not in the rest of that frame either.
TEST(Gone, NothingReachesWhoHasLeft) {
  const std::pair<const char*, void (*)(SceneTree&, Node&)> WAYS[] = {
      {"before the frame", [](SceneTree&, Node& leaver) { leaver.free(); }},
      {"with its parent", [](SceneTree&, Node& leaver) { leaver.parent()->free(); }},
      {"by a handler in the frame",
       [](SceneTree& tree, Node& leaver) { tree.before_step.connect(&leaver, [&] { leaver.free(); }); }}};
  for (const auto& [way, leave] : WAYS) {
    SceneTree tree;
    const Delivery keeps;  // what has left can still be looked at
    Bell& bell = tree.add<Bell>();
    // Rings in each frame, for the connected handler and for the coroutine that awaits the same
    // signal.
    tree.before_frame.connect([&] { bell.rings.emit(); });
    // The leaver has a parent of its own, so freeing that parent does not take the witness along.
    Listener& leaver = tree.add<Node>().add<Listener>("", bell);
    const Listener& witness = tree.add<Listener>("", bell);
    leave(tree, leaver);
    for (int frame = 0; frame < 100; ++frame) {
      // A frame as long as a step lets step() run too. Finishing the workers after it puts their
      // results in line for the next frame.
      tree.frame(SceneTree::STEP);
      Workers::finish();
    }
    // Seven callbacks, frame(), step() and four coroutines make 13.
    EXPECT_EQ(witness.reached.size(), 13u) << way;
    for (const std::string& what : leaver.reached) ADD_FAILURE() << what << " still comes, left " << way;
  }
}

}  // namespace
}  // namespace tess
