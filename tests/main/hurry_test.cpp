// Somebody in a hurry: he presses whatever he meets while the screen is still coming, and at once again,
// or back. And a host who is no better.
//
//   HURRY_FRAMES=70 HURRY_PLACE=制造车间     each press in each of so many first frames, there and below
//
// Without them it is short: each press once, in another frame than the one before.

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <set>
#include <thread>

#include "engine/core/clock.hpp"
#include "engine/core/text.hpp"
#include "engine/ui/controls/button.hpp"
#include "engine/ui/stage.hpp"
#include "engine/ui/surface.hpp"
#include "main/real_screens.hpp"
#include "online/room/players.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

constexpr int FIRST_FRAMES = 70;

// What leads there from the main menu, press by press.
constexpr const char* PLACES[] = {
    "",
    "设置",
    "设置/智能画质检测",
    "制造车间",
    "制造车间/选择预设",
    "制造车间/从零开始/仓库",
    "制造车间/从零开始/新建车体",
    "制造车间/选择预设/载入样车/生成车辆/进入试车",
    "进入战斗",
    "进入战斗/更换载具",
    "进入战斗/自由驾驶",
    "进入战斗/遭遇战",
    "多人对战",
    "多人对战/创建房间",
    "多人对战/创建房间/创建并进入",
};

// A whole game on a display that shows nothing: covers come and go as for a player.
struct Game {
  Game() {
    stage.tree().stages.draw = [] {};
    pass(5.5);  // the intro
  }
  void pass(double seconds) {
    for (int left = int(std::ceil(seconds / SceneTree::STEP)); left > 0; --left) {
      clock.advance(SceneTree::STEP);
      stage.frames();
    }
  }
  // Files are read meanwhile, in real time.
  bool wait_until(const std::function<bool()>& condition) {
    using namespace std::chrono;
    for (const auto end = steady_clock::now() + 60s; !condition() && steady_clock::now() < end;) {
      pass(SceneTree::STEP);
      std::this_thread::sleep_for(100us);
    }
    return condition();
  }

  std::vector<Button*> buttons() const {
    std::vector<Button*> found = stage.tree().top().below<Button>();
    std::erase_if(found, [](Button* button) {
      return !button->visible_in_tree() || button->disabled() ||
             button->surface()->find(button->screen_rect().center()).control != button;
    });
    return found;
  }
  std::set<std::string> texts() const {
    std::set<std::string> all;
    for (const Button* button : buttons()) all.insert(button->text());
    return all;
  }
  void press(const std::string& text) {
    for (const Button* button : buttons())
      if (button->text() == text) return stage.click(button->screen_rect().center());
  }
  bool go_to(std::string_view place) {
    for (const std::string_view step : Text::split(place, "/")) {
      const std::string text(step);
      if (!wait_until([&] { return text.empty() || texts().contains(text); })) return false;
      press(text);
    }
    return true;
  }

  UserFolder folder;
  HeldClock clock;
  mutable Stage stage{1280, 720, Window::Kind::HEADLESS};
  Players players{stage.tree()};
  Session& session = players.add(MatchService::NAME);
  Root& root = stage.add<Root>("Root");
};

class Hurry : public testing::TestWithParam<const char*> {
 protected:
  enum Then { WAIT, PRESS_AGAIN, GO_BACK };

  static void press(const std::string& place, const std::string& text, int frame, Then then) {
    Game game;
    ASSERT_TRUE(game.go_to(place) && game.wait_until([&] { return game.texts().contains(text); }));
    game.pass(frame * SceneTree::STEP);
    game.press(text);
    if (then == PRESS_AGAIN) game.press(text);
    if (then == GO_BACK) game.root.go_back();
    game.pass(0.5);
    EXPECT_TRUE(game.wait_until([&] { return game.root.screen(); }));
  }

  const RealScreens screens;
};

TEST_P(Hurry, EndsNowhere) {
  const std::string place = GetParam();
  const char *only = std::getenv("HURRY_PLACE"), *frames = std::getenv("HURRY_FRAMES");
  if (only && !place.starts_with(only)) return;
  std::set<std::string> texts;
  {
    Game game;
    ASSERT_TRUE(game.go_to(place));
    game.pass(1);
    ASSERT_TRUE(game.wait_until([&] { return !game.texts().empty(); }));
    texts = game.texts();
  }
  int count = 0;
  for (const std::string& text : texts) {
    const int first = frames ? 0 : 11 * ++count % FIRST_FRAMES, end = frames ? std::atoi(frames) : first + 1;
    for (int frame = first; frame < end; ++frame) {
      SCOPED_TRACE(place + ": " + text + Text::format(", frame %d", frame));
      if (frames) std::printf("%s: %s, frame %d\n", place.c_str(), text.c_str(), frame);
      press(place, text, frame, Then(frame % 3));
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Places, Hurry, testing::ValuesIn(PLACES));

// All that he does reaches his guest in one frame.
TEST(HastyHost, StartsTheBattleAndThinksBetterOfIt) {
  const std::tuple<const char*, void (*)(Session&, int), const char*> CHANGES[] = {
      {"closes the room", [](Session& host, int) { host.disconnect_room(); }, "创建房间"},
      {"removes him", [](Session& host, int guest) { host.kick_player(guest); }, "创建房间"},
      {"takes another mode",
       [](Session& host, int) {
         host.load_failed("");
         host.configure({{"mode", TEAM_GAME}});
       },
       "离开房间"}};
  const RealScreens screens;
  const std::optional<StoredVehicle> vehicle = Samples::read(-12);
  for (const auto& [change, make, next] : CHANGES) {
    Game game;
    Session &host = game.players.add("host"), &guest = game.session;
    constexpr int PORT = 27180;
    host.create({{"mode", FREE_FOR_ALL}, {"respawns", 0}}, "张三", PORT, {vehicle});
    game.press("多人对战");
    guest.connect_to({.address = "127.0.0.1", .port = PORT}, "", "Anna", {vehicle});
    game.pass(1);
    for (Session* session : {&host, &guest}) session->ready_local(true);
    game.pass(1);
    host.start_match();
    ASSERT_EQ(host.room().phase, RoomPhase::LOADING) << host.notice();
    make(host, guest.self_id());
    game.pass(1);
    EXPECT_TRUE(game.wait_until([&] { return game.texts().contains(next); })) << change;
  }
}

}  // namespace
}  // namespace tess
