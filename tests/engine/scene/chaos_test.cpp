/*
 * Stress test in which nodes change the tree from inside their own callbacks, signals, tasks,
 * tweens and timers. These all lead to Chaos::act(), which picks nodes by dice and adds, frees,
 * detaches, moves or hides them, and that in turn sets off further callbacks. Chaos keeps handles
 * to the nodes, owns the detached ones and limits the depth and number of acts. The test runs 600
 * frames of this and then compares the count of living nodes with the one from before.
 */
#include <gtest/gtest.h>

#include <random>

#include "engine/scene/node3d.hpp"
#include "engine/scene/task.hpp"
#include "engine/scene/timer.hpp"
#include "engine/scene/tree.hpp"
#include "engine/scene/tween.hpp"

namespace tess {
namespace {

struct Chaos {
  // The seed is fixed, so the dice give the same sequence in each run.
  std::mt19937 dice{7};
  std::vector<Handle<Node>> nodes;
  std::vector<std::unique_ptr<Node>> apart;  // detached, some never to return
  int depth = 0, made = 0;
  int acts = 0;  // left in this frame

  int roll(int sides) { return int(dice() % sides); }
  Node* any() { return nodes.empty() ? nullptr : nodes[roll(int(nodes.size()))].get(); }
  void act();
};

// Does something random to random nodes in every callback.
class Imp : public Node3D {
 public:
  explicit Imp(Chaos& chaos) : chaos_(chaos) {
    // The receiver is another node, so either end of a link may go first. If the pick is null, the
    // signal stays unconnected.
    for (auto* signal : {&entered_tree, &leaving_tree, &left_tree, &visibility_changed, &poked})
      if (auto* other = chaos.any()) signal->connect(other, [&chaos] { chaos.act(); });
  }
  Signal<> poked;
  Task wander() {
    for (int i = 0; i < 5; ++i) {
      co_await next_frame();
      chaos_.act();
      co_await seconds(0.02);
      if (auto* other = dynamic_cast<Imp*>(chaos_.any())) co_await other->nap();
    }
  }
  Task nap() {
    co_await next_frame();
    chaos_.act();
  }

 private:
  void entered() override { chaos_.act(); }
  void ready() override { chaos_.act(); }
  void leaving() override { chaos_.act(); }
  void shown() override { chaos_.act(); }
  void frame(double) override { chaos_.act(); }
  void step(double) override { chaos_.act(); }
  void notice(Notice) override { chaos_.act(); }
  void raw_input(InputEvent&) override { chaos_.act(); }
  Chaos& chaos_;
};

void Chaos::act() {
  // Callbacks re-enter act(), so at most seven calls nest, at depths 0 to 6. Calls refused for
  // their depth take nothing from the frame's budget.
  if (depth > 6 || --acts < 0) return;
  ++depth;
  Handle<Node> node = any(), other = any();
  auto* imp = dynamic_cast<Imp*>(node.get());
  if (imp && !imp->parent()) imp = nullptr;  // somebody owns it
  const int what = roll(24);
  // Rolls 0 to 5 of 24 make a node, a quarter of them all, until 300 handles are listed. Roll 0
  // leaves it detached.
  if (what < 6 && nodes.size() < 300) {
    auto fresh = std::make_unique<Imp>(*this);
    ++made;
    nodes.push_back(fresh.get());
    if (what == 0 || !node)
      apart.push_back(std::move(fresh));
    else
      node->insert(roll(4), std::move(fresh));
  } else if (what == 6 && !apart.empty() && node) {
    auto back = std::move(apart.back());
    apart.pop_back();
    // A node cannot go below itself or its own descendant. If such a pair was picked, back is
    // destroyed at the end of this block.
    if (!node->is_below(*back) && node.get() != back.get()) node->add(std::move(back));
  } else if (imp) {
    switch (what) {
      case 7:
        imp->free();
        break;
      case 8:
        call_later(imp, [imp] {
          if (imp->parent()) imp->free();  // else somebody owns it by now
        });
        break;
      case 10:
        if (auto out = imp->detach()) apart.push_back(std::move(out));
        break;
      case 11:
        imp->free_children();
        break;
      case 12:
        if (other) imp->move_to(*other);
        break;
      case 13:
        imp->move_to_index(roll(5));
        break;
      case 14:
        imp->set_visible(!imp->visible());
        break;
      case 15:
        imp->set_mode(static_cast<Mode>(roll(3)));
        break;
      case 16:
        imp->wander();
        break;
      case 17:
        imp->poked.emit();
        break;
      case 18:
        call_later(imp, [this] { act(); });
        break;
      case 19:
        tween(*imp).run(0.05, [this](double) { act(); });
        break;
      case 20:
        after(0.03, imp, [this] { act(); });
        break;
      case 21:
        imp->set_smoothed(roll(2));
        break;
      case 22:
        imp->listen(Node::STEP, roll(2));
        break;
      default:
        imp->set_position(Vec3(roll(9)));
    }
  }
  --depth;
}

// Whatever a callback does to the tree, nothing dangles and nothing is left over. The
// sanitizers see what this test cannot.
TEST(Chaos, AnythingInAnyCallback) {
  const auto before = Node::living();
  // Stands outside the block because the imps still refer to it while the tree is destroyed.
  Chaos chaos;
  {
    SceneTree tree;
    for (int i = 0; i < 600; ++i) {
      chaos.acts = 500;
      // The top is listed anew each frame, and these entries count towards the 300 in act() too.
      chaos.nodes.push_back(tree.top());
      for (int k = 0; k < 5; ++k) chaos.act();
      tree.deliver(key_event(KeyCode::A));
      if (i % 50 == 0) tree.notify(Notice::RESIZED);
      if (i % 90 == 0) tree.set_paused(!tree.paused());
      tree.frame(chaos.roll(3) / 60.0);
      std::erase_if(chaos.nodes, [](auto& node) { return !node; });
    }
    // Detached nodes belong to no tree, and chaos itself lives past the count below, so they must
    // be dropped here.
    chaos.apart.clear();
  }
  EXPECT_GT(chaos.made, 1000);
  EXPECT_EQ(Node::living(), before);
}

}  // namespace
}  // namespace tess
