// Somebody in a hurry: he presses whatever he meets while the screen is still coming, and at once again,
// or back. And a host who is no better.
//
//   HURRY_FRAMES=70 HURRY_PLACE=制造车间     each press in each of so many first frames, there and below
//   HURRY_FRAMES=70 HURRY_EACH=10           … in each tenth of them
//
// Without them it is short: one press of six, each in another frame.

#include <gtest/gtest.h>

#include <cstdlib>
#include <set>

#include "engine/core/clock.hpp"
#include "engine/core/text.hpp"
#include "engine/ui/controls/button.hpp"
#include "engine/ui/stage.hpp"
#include "engine/ui/surface.hpp"
#include "main/real_screens.hpp"
#include "online/battle/battle_players.hpp"
#include "online/room/players.hpp"
#include "settings/preferences.hpp"
#include "support/patience.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

constexpr int FIRST_FRAMES = 70, PORT = 27180;
// In the short run only every sixth press is tried, counted over all places together.
constexpr int SHORTENED = 6;
constexpr const char* BACK = "(back)";  // the key, among the buttons

// What leads there from the main menu, press by press.
constexpr const char* PLACES[] = {
    "",
    "联系我们",
    "设置",
    "设置/操作",
    "设置/智能画质检测",
    "设置/智能画质检测/开始检测",
    "制造车间",
    "制造车间/建造说明",
    "制造车间/选择预设",
    "制造车间/从零开始",
    "制造车间/从零开始/新建车体",
    "制造车间/从零开始/工程分析",
    "制造车间/从零开始/车辆概况",
    "制造车间/从零开始/内构",
    "制造车间/从零开始/动力与行走/动力舱",
    "制造车间/从零开始/装甲防护/结构装甲",
    "制造车间/从零开始/内部结构/舱室规划",
    "制造车间/选择预设/载入样车/战斗系统/火炮",
    "制造车间/选择预设/载入样车/保存/仓库",
    "制造车间/选择预设/载入样车/保存/仓库/删除",
    "制造车间/选择预设/载入样车/保存/仓库/重命名",
    "制造车间/选择预设/载入样车/保存/仓库/分享设计",
    "制造车间/选择预设/载入样车/保存/仓库/导入车辆",
    "制造车间/选择预设/载入样车/生成车辆/进入试车",
    "进入战斗",
    "进入战斗/AI 车辆池",
    "进入战斗/更换载具",
    "进入战斗/自由驾驶",
    "进入战斗/自由驾驶/自由驾驶",
    "进入战斗/遭遇战",
    "进入战斗/遭遇战/退出战斗",
    "进入战斗/遭遇战/确认出击",
    "进入战斗/遭遇战/确认出击/时间到",
    "多人对战",
    "多人对战/直接连接",
    "多人对战/创建房间",
    "多人对战/创建房间/创建并进入",
    "多人对战/创建房间/创建并进入/房间设置",
    "多人对战/创建房间/创建并进入/更换",
    "多人对战/做客",
    "多人对战/做客/开战",
    "多人对战/做客/开战/确认出击",
    "多人对战/做客/开战/确认出击/时间到",
};

// A whole game on a display that shows nothing: covers come and go as for a player.
struct Game {
  Game() {
    stage.tree().stages.draw = [] {};
    // Where exact frames are not asked for, background work is waited for, so the result doesn't
    // hang on the machine's speed.
    if (!std::getenv("HURRY_FRAMES")) wait_for_workers(stage.tree());
    pass(5.5);  // the intro
  }
  // These settings are global and would otherwise pass from one game to the next, as a test plays
  // many in a row.
  ~Game() {
    Preferences::live = {};
    Graphics::tier = Graphics::MEDIUM;
    Graphics::custom = {};
    UI::apply_scale(Preferences::STANDARD_SCALE, Preferences::STANDARD_SCALE);
  }
  // Rounds up to whole steps and moves the held clock with each. The host, if there is one, gets
  // his frame before the visitor.
  void pass(double seconds) {
    for (int left = int(std::ceil(seconds / SceneTree::STEP)); left > 0; --left) {
      clock.advance(SceneTree::STEP);
      if (host) host->stage.frames();
      stage.frames();  // the last one: what is built between frames belongs to it
    }
  }
  bool wait_until(const std::function<bool()>& condition) {
    return comes_true(condition, [this] { pass(SceneTree::STEP); });
  }

  // Keeps what a player could really press: visible, enabled, and found by the surface at its own
  // centre. A button under a cover fails the last test.
  std::vector<Button*> buttons() const {
    std::vector<Button*> found = stage.tree().top().below<Button>();
    std::erase_if(found, [](Button* button) {
      return !button->visible_in_tree() || button->disabled() ||
             button->surface()->find(button->screen_rect().center()).control != button;
    });
    return found;
  }
  static std::string text(const Button& button) {
    // A button without a caption goes by the name that is read aloud.
    return button.text().empty() ? button.spoken_name() : button.text();
  }
  std::set<std::string> texts() const {
    std::set<std::string> all;
    for (const Button* button : buttons()) all.insert(text(*button));
    return all;
  }
  // Does nothing if no such button is there, which the second of two quick presses relies on.
  void press(const std::string& text) {
    if (text == BACK) return root.go_back();
    for (const Button* button : buttons())
      if (this->text(*button) == text) return stage.click(button->screen_rect().center());
  }
  // Walks the steps in order and stops at the first that fails. "多人对战/做客/开战" presses one button,
  // then joins a host's room, then starts the match; the last two have no button of their own
  // here.
  bool go_to(std::string_view place) {
    return std::ranges::all_of(Text::split(place, "/"), [this](std::string_view step) {
      if (step == "做客") return visit();
      if (step == "开战") return start_match();
      if (step == "时间到") return end_battle();
      // Pressing returns nothing, so the comma supplies the true that lets the walk go on.
      return wait_until([&] { return step.empty() || texts().contains(std::string(step)); }) &&
             (press(std::string(step)), true);
    });
  }

  // ---- What no button does here

  bool visit() {
    host = std::make_unique<Player>(players.network());
    const std::optional<StoredVehicle> vehicle = Samples::read(-12);
    host_does([&] { host->session.create({{"respawns", 0}}, "张三", PORT, {vehicle}); });
    session.connect_to({.address = "127.0.0.1", .port = PORT}, "", "Anna", {vehicle});
    return wait_until(
        [&] { return host->session.room().summary().players == 2 && texts().contains("准备"); });
  }
  // Both have to be ready before the host may start. The host confirms his vehicle, while the
  // visitor's own choice stays open for the next step of the path.
  bool start_match() {
    session.ready_local(true);
    host_does([&] { host->session.ready_local(true); });
    if (!wait_until([&] { return host->session.start_problem().empty(); })) return false;
    host_does([&] { host->session.start_match(); });
    if (!wait_until([&] { return host->stage.find("确认出击"); })) return false;
    host_does([&] { host->battle->confirm_vehicle(0); });
    return true;
  }
  void host_does(const std::function<void()>& what) {
    host->act(what);
    stage.frames();
  }
  bool end_battle() {
    // A visitor's battle is ended through the host's copy; alone, the player's own screen holds
    // it.
    auto* battle = host ? host->battle : dynamic_cast<Encounter*>(root.screen());
    if (!wait_until([&] { return battle->phase() == Encounter::Phase::LIVE; })) return false;
    // One second from now the rules run out of time, and the battle ends in the ordinary way.
    battle->rules.kind.time_limit = battle->rules.elapsed + 1;
    return wait_until([&] { return battle->phase() == Encounter::Phase::FINISHED; });
  }

  UserFolder folder;
  HeldClock clock;
  mutable Stage stage{1280, 720, Window::Kind::HEADLESS};
  Players players{stage.tree()};
  Session& session = players.add(MatchService::NAME);
  Root& root = stage.add<Root>("Root");
  // Declared last and so destroyed first, while the network it was made from still exists.
  std::unique_ptr<Player> host;  // of a room that the player visits; he has a game of his own
};

class Hurry : public testing::TestWithParam<const char*> {
 protected:
  // The order matters: the frame number modulo 3 is cast to this.
  enum Then { WAIT, PRESS_AGAIN, GO_BACK };

  // A new game for each try, so nothing left by one press can help or harm the next. Whatever was
  // pressed, some screen has to stand in the end.
  static void press(const std::string& place, const std::string& text, int frame, Then then) {
    Game game;
    const auto is_there = [&] { return text == BACK || game.texts().contains(text); };
    ASSERT_TRUE(game.go_to(place) && game.wait_until(is_there));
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
  const char *only = std::getenv("HURRY_PLACE"), *frames = std::getenv("HURRY_FRAMES"),
             *each = std::getenv("HURRY_EACH");
  const int step = each ? std::atoi(each) : 1;
  if (only && !place.starts_with(only)) return;
  // A first game only collects what can be pressed at this place; it is gone before the tries
  // begin. The set sorts the texts, so their numbering doesn't depend on the layout.
  std::set<std::string> texts;
  {
    Game game;
    ASSERT_TRUE(game.go_to(place));
    game.pass(1);
    ASSERT_TRUE(game.wait_until([&] { return !game.texts().empty(); }));
    texts = game.texts();
    texts.insert(BACK);
  }
  // Static, so the numbering runs on from place to place and the short run doesn't choose the same
  // presses everywhere.
  static int count = 0;
  for (const std::string& text : texts) {
    if (++count % SHORTENED != 0 && !frames) continue;
    // In the short run the count also picks the frame: press 6 comes in frame 6 and is left alone,
    // press 72 comes in frame 2 and is followed by going back.
    const int first = frames ? 0 : count % FIRST_FRAMES, end = frames ? std::atoi(frames) : first + 1;
    for (int frame = first; frame < end; frame += step) {
      SCOPED_TRACE(place + ": " + text + Text::format(", frame %d", frame));
      if (frames) std::fprintf(stderr, "%s: %s, frame %d\n", place.c_str(), text.c_str(), frame);
      press(place, text, frame, Then(frame % 3));
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Places, Hurry, testing::ValuesIn(PLACES));

// All that he does reaches his guest in one frame; with HURRY_FRAMES also in each of so many later ones.
TEST(HastyHost, StartsTheBattleAndThinksBetterOfIt) {
  // What the host does, how, and the button that the guest must then find. After the first two he
  // is out of the room; after the third he is still in it.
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
  const char* frames = std::getenv("HURRY_FRAMES");
  const int end = frames ? std::atoi(frames) : 1;
  // One loop over changes and frames: with 70 frames, i = 75 is the second change in frame 5.
  for (int i = 0; i < end * int(std::size(CHANGES)); ++i) {
    const auto& [change, make, next] = CHANGES[i / end];
    Game game;
    // This host is a bare session on the same network, without screens; only the guest plays a
    // whole game.
    Session &host = game.players.add("host"), &guest = game.session;
    host.create({{"mode", FREE_FOR_ALL}, {"respawns", 0}}, "张三", PORT, {vehicle});
    game.press("多人对战");
    guest.connect_to({.address = "127.0.0.1", .port = PORT}, "", "Anna", {vehicle});
    game.pass(1);
    for (Session* session : {&host, &guest}) session->ready_local(true);
    game.pass(1);
    host.start_match();
    // The change has to fall into the loading, so the match must have got there first.
    ASSERT_EQ(host.room().phase, RoomPhase::LOADING) << host.notice();
    game.pass(i % end * SceneTree::STEP);
    make(host, guest.self_id());
    game.pass(1);
    EXPECT_TRUE(game.wait_until([&] { return game.texts().contains(next); }))
        << change << ", frame " << i % end;
  }
}

}  // namespace
}  // namespace tess
