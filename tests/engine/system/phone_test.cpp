/*
 * Plays through what a phone adds to the game: store logins, the back gesture, cut-outs and
 * sharing files. FakePhone reads a script in JSON form and provides plugins that answer as the
 * frames go by, so the tests move time forward and look at what has arrived. The phone lasts as
 * long as its scope; afterwards features such as "android" are gone again. Game nodes reach the
 * store through plugin<>(), which gives null where the script does not offer it.
 */
#include <gtest/gtest.h>

#include "engine/core/files.hpp"
#include "engine/core/json.hpp"
#include "engine/system/fake_phone.hpp"
#include "engine/system/main_loop.hpp"
#include "engine/system/window.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

// Lets players in as the store says, and holds the game while it does not.
class Gate : public Node {
 public:
  std::vector<int> stages;
  int backs = 0, frames_open = 0;

 private:
  void ready() override {
    // This node pauses the tree and still has to hear the store and count frames, so the pause
    // must not hold it as well.
    set_mode(Mode::ALWAYS);
    auto* store = plugin<TessmarkStore>();
    store->auth_stage.connect(this, [this](int stage) { stages.push_back(stage); });
    // Code 500 opens the game and any other code locks it, also later in a session that was open.
    store->access_result.connect(this, [this](int code) { tree()->set_paused(code != 500); });
    // Paused before asking, so the game gets no frame until the store has agreed.
    tree()->set_paused(true);
    store->authenticate(true);
  }
  void notice(Notice notice) override { backs += notice == Notice::BACK; }
  void frame(double) override { frames_open += !tree()->paused(); }
};

class Game : public Node {
 public:
  int frames = 0;

 private:
  void frame(double) override { ++frames; }
};

TEST(Phone, TheStoreOpensAndLocksAPausedGame) {
  Window window;
  ASSERT_EQ(window.open({.kind = Window::Kind::HEADLESS}), "");
  SceneTree tree;
  EXPECT_EQ(plugin<TessmarkStore>(), nullptr);
  {
    // Each entry of "logins" answers one authenticate(), as pairs of seconds and code. The first
    // login passes through stages 10, 20 and 30, opens at 1 second and locks with 1050 at 3. The
    // second would open after half a second.
    const FakePhone phone(tree, window,
                          Json::parse(R"({
      "features": ["android", "mobile", "tessmark_store"], "notices": [[0.5, "back"], [2.5, "back"]],
      "store": {"logins": [[[0.25, 10], [0.5, 20], [0.75, 30], [1, 500], [3, 1050]], [[0.5, 500]]]}})")
                              ->dict());
    EXPECT_TRUE(RunFacts::has("android"));
    EXPECT_EQ(plugin<TessmarkShare>(), nullptr);
    auto& gate = tree.add<Gate>("Gate");
    auto& game = tree.add<Game>("Game");
    // Small frames matter here: one long frame could run over several answers at once and hide
    // their order.
    const auto pass = [&](double seconds) {
      for (int i = 0; i < seconds * 60; ++i) tree.frame(1 / 60.0);
    };
    pass(0.95);
    EXPECT_EQ(gate.stages, (std::vector{10, 20, 30}));
    EXPECT_EQ(game.frames, 0);
    // Now at 2.95 seconds, just short of the lock. The game has been open since second 1, about
    // 117 frames, hence more than 100.
    pass(2);
    EXPECT_FALSE(tree.paused());
    EXPECT_GT(game.frames, 100);
    // Six more frames pass the mark of 3 seconds.
    pass(0.1);
    EXPECT_TRUE(tree.paused()) << "the time allowed for playing is over";
    EXPECT_EQ(gate.backs, 2);

    plugin<TessmarkStore>()->authenticate(true);
    // Ends the session before the 500 of the second login is due, and the second that follows
    // would have let it through.
    plugin<TessmarkStore>()->end_session(false);
    pass(1);
    EXPECT_TRUE(tree.paused()) << "a login that was cancelled answers no more";
  }
  EXPECT_FALSE(RunFacts::has("android"));
}

TEST(Phone, CutOutsMoveTheSafeArea) {
  Window window;
  ASSERT_EQ(window.open({.kind = Window::Kind::HEADLESS}), "");
  EXPECT_TRUE(window.safe_area().empty());
  SceneTree tree;
  const FakePhone phone(tree, window,
                        Json::parse(R"({"size": [3200, 1440], "safe_area": [120, 0, 3200, 1440],
                                                      "cutouts": [[0, 640, 120, 800]]})")
                            ->dict());
  // 3200 pixels on 1600 units halve all numbers: the safe area starts at 120 / 2 = 60, and the
  // cut-out from 640 to 800 lies at 320 to 400. With a content scale of 0.9 the same edge is at 60
  // / 0.9, about 66.7.
  EXPECT_EQ(window.view(), (Rect{{0, 0}, {1600, 720}}));
  EXPECT_EQ(window.to_view(window.safe_area()), (Rect{{60, 0}, {1600, 720}}));
  EXPECT_EQ(window.to_view(window.cutouts().at(0)), (Rect{{0, 320}, {60, 400}}));
  window.set_content_scale(0.9);
  EXPECT_NEAR(window.to_view(window.safe_area()).low.x, 60 / 0.9, 1e-9);
}

TEST(Phone, SharesFilesThroughTheSystem) {
  const UserFolder player;
  const std::string folder = Files::user();
  ASSERT_EQ(Files::write(folder + "/tiger.tmk", "a vehicle"), FileError::NONE);
  Window window;
  SceneTree tree;
  const Dict script = Json::parse(R"({"share": {}})")->dict();
  // The path is known only at run time, so it is added after parsing.
  script.dict("share").set("received", folder + "/tiger.tmk");
  const FakePhone phone(tree, window, script);
  auto& share = *plugin<TessmarkShare>();
  std::vector<std::string> answers;
  share.blueprint_saved.connect([&](const std::string& text) { answers.push_back(text); });
  // An empty path means that opening failed; the error is then recorded in place of the content.
  share.blueprint_opened.connect([&](const std::string& path, const std::string& error) {
    answers.push_back(path.empty() ? error : Files::read_text(path).content);
  });

  const std::string received = share.received_blueprint();
  EXPECT_EQ(Files::read_text(received).content, "a vehicle");
  // What was received is a file apart from tiger.tmk, which is still read further down. It is
  // handed out once: the next call returns an empty path.
  EXPECT_EQ(Files::remove(received), FileError::NONE);
  EXPECT_EQ(share.received_blueprint(), "");

  share.save_blueprint(folder + "/tiger.tmk", "虎式.tmk", "application/vnd.tessmark.blueprint");
  share.open_blueprint();
  // Set after the request and still in time, because the phone looks into the script when it
  // answers, some frames later. Until then `answers` stays empty.
  script.dict("share").set("open", folder + "/tiger.tmk");
  EXPECT_TRUE(answers.empty());
  for (int i = 0; i < 60; ++i) tree.frame(1 / 60.0);
  EXPECT_EQ(answers, (std::vector<std::string>{"文件已保存。", "a vehicle"}));
  EXPECT_TRUE(Files::exists(Files::user("phone/saved/虎式.tmk")));
}

}  // namespace
}  // namespace tess
