/*
 * Follows work from another thread back to the main one. Workers runs a job on a thread of its own
 * and delivers the result during a frame, provided the owner is still in the tree. Loader offers
 * files by path and keeps what it has read until somebody takes it or the node that asked has
 * gone. Workers::finish() makes the tests repeatable by waiting for the jobs before anything is
 * compared.
 */
#include "engine/system/workers.hpp"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "engine/scene/tree.hpp"
#include "engine/system/loader.hpp"

namespace tess {
namespace {

TEST(Workers, ResultsArriveInAFrameWhileTheOwnerLives) {
  SceneTree tree;
  // Results have to arrive in a paused tree too.
  tree.set_paused(true);
  auto& asker = tree.add<Node>("Asker");
  auto& leaver = tree.add<Node>("Leaver");
  const auto main_thread = std::this_thread::get_id();
  std::atomic<int> jobs = 0;
  int results = 0, wrong = 0;
  for (int i = 0; i < 40; ++i) {
    // Odd numbers belong to `asker` and even ones to `leaver`, 20 each. A job that runs on the
    // main thread returns -1, which the result handler counts as wrong.
    Workers::start(
        i % 2 ? &asker : &leaver,
        [&, i] {
          ++jobs;
          return std::this_thread::get_id() == main_thread ? -1 : i;
        },
        [&, i](int result) {
          ++results;
          wrong += result != i || std::this_thread::get_id() != main_thread;
        });
  }
  leaver.free();
  Workers::finish();
  // The jobs of the freed owner run all the same; it is their 20 results that are dropped.
  EXPECT_EQ(jobs, 40);
  EXPECT_EQ(results, 0);
  tree.frame(0);
  EXPECT_EQ(results, 20);
  EXPECT_EQ(wrong, 0);
}

struct Model : Resource {
  explicit Model(std::string name) : path(std::move(name)) {}
  std::string path;
};

TEST(Loader, LoadsOnceAndDropsWhatNobodyTakes) {
  SceneTree tree;
  std::atomic<int> reads = 0;
  std::atomic<bool> gate = false;
  // Watches the model last read without keeping it alive, so it tells when the loader lets go.
  std::weak_ptr<Resource> last;
  // Reading is held until `gate` opens; otherwise the job might be over before its state is
  // compared with RUNNING.
  const auto read = [&](const std::string& path) {
    while (!gate) std::this_thread::yield();
    ++reads;
    const auto model = std::make_shared<Model>(path);
    last = model;
    return model;
  };
  Loader::add("maps/town/field.scene", read);
  Loader::add("maps/broken/field.scene", [](const std::string&) { return nullptr; });

  auto& screen = tree.add<Node>("Screen");
  EXPECT_TRUE(Loader::exists("maps/town/field.scene"));
  EXPECT_FALSE(Loader::exists("maps/none/field.scene"));
  EXPECT_FALSE(Loader::request(&screen, "maps/none/field.scene"));
  EXPECT_TRUE(Loader::request(&screen, "maps/town/field.scene"));
  EXPECT_TRUE(Loader::request(&screen, "maps/town/field.scene"));
  EXPECT_EQ(Loader::state("maps/town/field.scene"), Loader::State::RUNNING);
  // Must come before take(), which waits for the reading to end.
  gate = true;
  const auto town = Loader::take<Model>("maps/town/field.scene");
  ASSERT_TRUE(town);
  EXPECT_EQ(town->path, "maps/town/field.scene");
  // Two requests for one path shared a single reading.
  EXPECT_EQ(reads, 1);
  EXPECT_EQ(Loader::state("maps/town/field.scene"), Loader::State::NONE);

  EXPECT_TRUE(Loader::request(&screen, "maps/broken/field.scene"));
  Workers::finish();
  EXPECT_EQ(Loader::state("maps/broken/field.scene"), Loader::State::FAILED);
  EXPECT_FALSE(Loader::take("maps/broken/field.scene"));

  Loader::request(&screen, "maps/town/field.scene");
  Workers::finish();
  EXPECT_EQ(Loader::state("maps/town/field.scene"), Loader::State::DONE);
  EXPECT_FALSE(last.expired());
  screen.free();
  // The town has lost its owner without being taken, and this next request clears it away. The
  // broken path creates no model, so `last` still points to the town.
  Loader::request(&tree.top(), "maps/broken/field.scene");
  EXPECT_TRUE(last.expired());
}

}  // namespace
}  // namespace tess
