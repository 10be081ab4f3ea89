/*
 * Pins down the order in which the tree calls its nodes and stages. Scribe nodes write each
 * callback into a shared log, stages and signals add their own marks, and joined() turns the log
 * into one line to compare with the expected one. The tests cover steps and frames within one slow
 * frame, keys shorter than a step, entering and leaving, the end of the tree, and what pause and
 * modes hold back. Logs are cleared after the set-up where its entries do not matter.
 */
#include <gtest/gtest.h>

#include "engine/scene/node3d.hpp"
#include "engine/scene/timer.hpp"
#include "engine/scene/tree.hpp"
#include "engine/scene/tween.hpp"

namespace tess {
namespace {

using Log = std::vector<std::string>;

std::string joined(const Log& log) {
  std::string text;
  for (auto& line : log) text += (text.empty() ? "" : " ") + line;
  return text;
}

// Writes down everything that happens to it.
class Scribe : public Node {
 public:
  Scribe(Log& log, std::string_view name, int step_priority = 0) : Node(name), log_(log) {
    // Applies to steps alone; frame callbacks are not reordered by it.
    set_priority(STEP, step_priority);
  }
  std::function<void()> on_step, on_ready;

 private:
  void note(const std::string& what) { log_.push_back(name() + "." + what); }
  void entered() override { note("in"); }
  void ready() override {
    note("ready");
    if (on_ready) on_ready();
  }
  void leaving() override { note("out"); }
  void frame(double) override { note("frame"); }
  void step(double) override {
    note("step");
    if (on_step) on_step();
  }
  Log& log_;
};

// The parent takes ownership, so the reference holds until the node is freed or its owner goes.
Scribe& scribe(Node& parent, Log& log, std::string_view name, int priority = 0) {
  return parent.add(std::make_unique<Scribe>(log, name, priority));
}

// One slow frame with four steps: encounter, camera, vehicles in tree order, track feedback.
TEST(Order, SlowFrame) {
  Log log;
  SceneTree tree;
  // Lower numbers step first: encounter at −2, camera at −1, shell at 0, feedback at 20. So the
  // shell steps before its own parent, while the frame callbacks follow the order in the tree.
  auto& feedback = scribe(tree.top(), log, "feedback", 20);
  auto& shell = scribe(feedback, log, "shell");
  scribe(tree.top(), log, "camera", -1);
  auto& encounter = scribe(tree.top(), log, "encounter", -2);
  tree.stages.solve = [&](double) { log.push_back("solve"); };
  tree.stages.layout = [&] { log.push_back("layout"); };
  tree.stages.draw = [&] { log.push_back("draw"); };
  tree.before_step.connect([&] { log.push_back("|"); });
  tree.before_frame.connect([&] { log.push_back("||"); });

  // The shell frees itself inside its own step. It is noted as out at once, and the other three
  // steps run without it.
  shell.on_step = [&] { shell.free(); };
  int offered = 0;
  encounter.on_step = [&] {  // grades offered in steps 1 and 3 are shown once
    const auto step = tree.steps();
    // Runs once, after the frame callbacks and before layout. The counter is captured by
    // reference, so it shows 2, although it was 0 when the call was made.
    if (step == 1) call_later(&encounter, [&] { log.push_back("shown:" + std::to_string(offered)); });
    if (step == 1 || step == 3) ++offered;
  };
  log.clear();
  tree.frame(4 / 60.0);

  const std::string rest = " | encounter.step camera.step feedback.step solve";
  EXPECT_EQ(joined(log), "| encounter.step camera.step shell.step shell.out feedback.step solve" + rest +
                             rest + rest +
                             " || feedback.frame camera.frame encounter.frame shown:2 layout draw");

  // Callbacks go off and on again; a node that is moved keeps to the tree's order.
  log.clear();
  feedback.listen(Node::FRAME, false);
  encounter.listen(Node::STEP, false);
  tree.frame(1 / 60.0);
  // The feedback node comes back at its place in the tree, not at the end, and the encounter leads
  // as the first child.
  feedback.listen(Node::FRAME, true);
  encounter.move_to_index(0);
  tree.frame(0);
  EXPECT_EQ(joined(log),
            "| camera.step feedback.step solve || camera.frame encounter.frame layout draw"
            " || encounter.frame feedback.frame camera.frame layout draw");
}

// Who drives looks at the keys only once a step, and quick frames have none.
TEST(Order, NoKeyIsTooShort) {
  Log log;
  SceneTree tree;
  scribe(tree.top(), log, "driver").on_step = [&] {
    log.push_back(tree.input().held(KeyCode::W) ? "goes" : "stands");
  };
  tree.send(key_event(KeyCode::W));
  tree.send(key_event(KeyCode::W, false));
  // This frame has no step, so press and release are both over before the driver has looked.
  tree.frame(0);
  log.clear();
  // Both steps of this frame still find the key held; the release shows in the frame after it.
  tree.frame(2 / 60.0);
  tree.frame(1 / 60.0);
  EXPECT_EQ(joined(log), "driver.step goes driver.step goes driver.frame driver.step stands driver.frame");
}

// Set-up runs once, children first, and at once for what is added inside a set-up.
TEST(Order, EnteringAndLeaving) {
  Log log;
  SceneTree tree;
  auto house = std::make_unique<Scribe>(log, "house");
  auto& room = scribe(*house, log, "room");
  scribe(room, log, "lamp");
  // Adds a sibling while the house still waits for its own ready(), so the guest enters and is set
  // up before the house is.
  room.on_ready = [&] { scribe(*room.parent(), log, "guest"); };
  EXPECT_EQ(joined(log), "");
  auto& held = tree.top().add(std::move(house));
  EXPECT_EQ(joined(log), "house.in room.in lamp.in lamp.ready room.ready guest.in guest.ready house.ready");

  log.clear();
  // Detached nodes get no step or frame from the tree. Leaving runs in the reverse order of
  // entering, and on return they enter again without a second ready().
  auto out = held.detach();
  tree.frame(1 / 60.0);
  tree.top().add(std::move(out));
  EXPECT_EQ(joined(log), "guest.out lamp.out room.out house.out house.in room.in lamp.in guest.in");

  // While it leaves, everything is whole, and listeners may free what is below.
  log.clear();
  bool whole = false;
  room.leaving_tree.connect([&] { whole = room.in_tree() && room.parent() == &held && room.child("lamp"); });
  // The room is freed by a listener in the middle of the leaving, and must still be noted as out
  // just once.
  held.leaving_tree.connect([&] { room.free(); });
  held.free();
  EXPECT_TRUE(whole);
  EXPECT_EQ(joined(log), "guest.out lamp.out room.out house.out");
}

TEST(Order, EndOfRun) {
  // Stands outside the block, since nodes and exit calls write to it while the tree is destroyed.
  Log log;
  {
    SceneTree tree;
    scribe(tree.top(), log, "root");
    tree.add_service<Scribe>("audio", log, "audio");
    // Exit calls run last added first, so the meshes come before the shapes. Both wait until the
    // nodes are gone, hence the count of 0.
    tree.at_exit([&] { log.push_back("shapes"); });
    tree.at_exit([&] { log.push_back("meshes:" + std::to_string(Node::living())); });
    tree.frame(1 / 60.0);
    scribe(tree.top(), log, "late").free();
    // Drops the four entries from the set-up, in and ready for both root and audio.
    log.erase(log.begin(), log.begin() + 4);
  }
  EXPECT_EQ(joined(log),
            "audio.step root.step audio.frame root.frame late.in late.ready late.out root.out audio.out "
            "meshes:0 shapes");
}

// Which callbacks, timers and tweens go on, by mode and pause.
TEST(Order, Modes) {
  struct Row {
    Mode above, own;
    bool paused, works;
  };
  // A mode other than INHERIT settles the matter for the node itself: ALWAYS below a DISABLED
  // parent still works.
  const Row ROWS[] = {
      {Mode::INHERIT, Mode::INHERIT, false, true},   {Mode::INHERIT, Mode::INHERIT, true, false},
      {Mode::ALWAYS, Mode::INHERIT, true, true},     {Mode::INHERIT, Mode::ALWAYS, true, true},
      {Mode::DISABLED, Mode::INHERIT, false, false}, {Mode::DISABLED, Mode::ALWAYS, false, true},
  };
  for (auto& row : ROWS) {
    Log log;
    SceneTree tree;
    auto& above = tree.add<Node>();
    auto& node = scribe(above, log, "n");
    above.set_mode(row.above);
    node.set_mode(row.own);
    tree.set_paused(row.paused);
    int worked = 0;
    // The delayed call, the tween and the timer last 0.001 s each and end within one frame of 1/60
    // s. So the count is 3, or 0 if the node is held back.
    after(0.001, &node, [&] { ++worked; });
    tween(node).run(0.001, [&](double) { ++worked; });
    auto& timer = node.add<Timer>();
    timer.ended.connect([&] { ++worked; });
    timer.start(0.001);
    log.clear();
    tree.frame(1 / 60.0);
    tree.deliver(key_event(KeyCode::A));
    const std::string name = "row " + std::to_string(&row - ROWS);
    EXPECT_EQ(joined(log), row.works ? "n.step n.frame" : "") << name;
    EXPECT_EQ(worked, row.works ? 3 : 0) << name;
    EXPECT_EQ(node.can_process(), row.works) << name;
  }
}

}  // namespace
}  // namespace tess
