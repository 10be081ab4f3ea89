/*
 * Tests what a signal promises its listeners: delivery in the order of connecting, bound values
 * after the emitted ones, and links that end with their receiver. Ear collects what it hears in a
 * string for comparison. The hardest case changes the links, a receiver and the signal's owner
 * while a delivery is under way.
 */
#include "engine/scene/signal.hpp"

#include <gtest/gtest.h>

#include "engine/scene/tree.hpp"

namespace tess {
namespace {

struct Ear : Object {
  std::string heard;
  void hear(const std::string& text, int bound) { heard += text + std::to_string(bound) + " "; }
  void nod() { heard += "nod "; }
};

TEST(Signal, DeliversInOrderWithBoundValues) {
  Signal<const std::string&> spoken;
  Ear ear;
  spoken.connect(&ear, &Ear::hear, 1).once();
  auto second = spoken.connect(&ear, &Ear::hear, 2);
  spoken.connect(&ear, &Ear::nod);  // wants none of the values
  spoken.emit("a");
  second.disconnect();
  spoken.emit("b");
  EXPECT_EQ(ear.heard, "a1 a2 nod nod ");
  {
    Ear other;
    spoken.connect(&other, &Ear::nod);
    // Cuts all links to this one receiver. The link to the other ear remains until that ear is
    // destroyed at the end of the block.
    spoken.disconnect(&ear);
    EXPECT_TRUE(spoken.connected());
  }
  EXPECT_FALSE(spoken.connected());
  spoken.emit("c");
}

// Everything a handler may do to the links and to both sides.
TEST(Signal, ChangesDuringDelivery) {
  struct Bell : Object {
    Signal<int> rung;
  };
  std::string log;
  auto bell = std::make_unique<Bell>();
  auto gone = std::make_unique<Ear>();
  auto& signal = bell->rung;
  Connection cut;
  signal
      .connect([&](int) {
        log += "1 ";
        gone.reset();
        cut.disconnect();
        // Handlers added during a delivery do not take part in it, so "new" must not show up in
        // the log.
        for (int i = 0; i < 100; ++i) signal.connect([&](int) { log += "new "; });
      })
      .once();
  signal.connect(gone.get(), [&] { log += "gone "; });
  cut = signal.connect([&] { log += "cut "; });
  signal.connect([&](int depth) {
    log += "2 ";
    if (depth == 0) bell.reset();
  });
  signal.connect([&] { log += "last "; });
  signal.emit(0);
  EXPECT_EQ(log, "1 2 last ");  // the bell still stood for this delivery
}

TEST(Signal, LaterCarriesCopies) {
  SceneTree tree;
  Signal<const std::string&> spoken;
  Ear ear;
  spoken.connect_later(&ear, &Ear::hear, 7);
  // The string is a temporary that is gone after this line, so the waiting call needs its own
  // copy.
  spoken.emit(std::string("gone by then"));
  EXPECT_EQ(ear.heard, "");
  tree.frame(0);
  EXPECT_EQ(ear.heard, "gone by then7 ");
}

}  // namespace
}  // namespace tess
