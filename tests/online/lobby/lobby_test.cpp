/*
 * Plays the online lobby screen through its visible controls and checks both what it shows and
 * what the sessions behind it then hold. Host and guest are two sessions that live as long as the
 * test, while only one lobby is shown at a time: sit() frees it and builds another for the player
 * whose turn it is. Whatever a session has told the other needs a pass() before it can be seen
 * there. Controls are found by their Chinese label or by their name, so a changed text breaks the
 * tests as well.
 */
#include "online/lobby/lobby.hpp"

#include "engine/net/address.hpp"
#include "online/room/players.hpp"
#include "ui/kit/fresh_stage.hpp"

namespace tess {
namespace {

// The same number that an address typed without a port gets, so the room created in the dialog is
// found without naming one.
constexpr int PORT = 27180;

// Several players take turns at one screen: each comes back to a lobby of his own.
class LobbyTest : public FreshStage {
 protected:
  // The order counts: LobbyWay casts its parameters 0, 1 and 2 to these.
  enum class By { MOUSE, FINGER, KEYS };

  // No battle is built in these tests; the count shows that the start button got through to the
  // session.
  LobbyTest() {
    host.match_requested.connect(&host, [this](const Dict&) { ++matches; });
  }

  // The old lobby goes first, or find() could meet the controls of two screens. Room, seat and
  // vehicles stay in the session, so the new lobby has to show them from there.
  void sit(Session& player) {
    if (screen) screen->free();
    auto lobby = std::make_unique<OnlineLobby>();
    lobby->session = player;
    lobby->back_requested.connect([this] { ++backs; });
    screen = stage.tree().top().add(std::move(lobby));
    pass(0.1);
  }

  // As the player does who has only this.
  void press(std::string_view what) {
    Control* wanted = stage.find(what);
    // A failed ASSERT leaves only this helper, and the test goes on with its next step.
    ASSERT_TRUE(wanted) << what;
    if (by == By::MOUSE) return stage.click(what);
    if (by == By::FINGER) return stage.tap(what);
    // The limit of 120 turns a control that Tab never reaches into a failure instead of an endless
    // loop.
    for (int i = 0; i < 120 && stage.interface().focused() != wanted; ++i) stage.key(KeyCode::TAB);
    ASSERT_EQ(stage.interface().focused(), wanted) << what << " cannot be reached by keys";
    // A field needs nothing but the focus. Enter would already submit in some of them, as it does
    // for the room password.
    if (!dynamic_cast<TextField*>(wanted)) stage.key(KeyCode::ENTER);
  }
  void type(std::string_view field, std::string_view text) {
    press(field);
    // What stands in the field is selected first, so that the new text replaces it.
    stage.key(KeyCode::A, true);
    stage.type(text);
  }
  bool sees(std::string_view text) const { return stage.find(text); }
  // False for a disabled button and also for one that is not there.
  bool can(std::string_view button) const {
    const auto* found = dynamic_cast<Button*>(stage.find(button));
    return found && !found->disabled();
  }
  void choose(std::string_view seat, std::string_view entry) {
    stage.click(seat);
    choose_in_menu(entry);
  }
  // Apart from choose(), so that a test can change the room between opening the menu and choosing
  // from it.
  void choose_in_menu(std::string_view entry) {
    auto* menu = screen->find<PopupMenu>("seat menu");
    const auto item = std::ranges::find(menu->items(), entry, &PopupMenu::Item::text);
    ASSERT_NE(item, menu->items().end()) << entry;
    menu->choose(std::size_t(item - menu->items().begin()));
    pass(0.1);
  }
  // Joins through the session alone, without a lobby, for tests in which only the host's screen
  // matters.
  void enter(Session& guest, const char* name) {
    guest.connect_to({.address = "127.0.0.1", .port = PORT}, "", name);
    pass(0.2);
  }

  // Declared before host and guest, which are references to sessions that it makes.
  Players players{stage.tree()};
  Session &host = players.add(), &guest = players.add();
  Handle<OnlineLobby> screen;
  By by = By::MOUSE;
  int backs = 0, matches = 0;
};

class LobbyWay : public LobbyTest, public testing::WithParamInterface<int> {};

TEST_P(LobbyWay, LeadsFromTheListIntoAMatchAndBack) {
  by = By(GetParam());
  sit(host);
  type("玩家昵称", "铁壁");
  press("创建房间");
  type("房间名称", "夜战");
  type("房间密码（可选）", "1234");
  press("创建并进入");
  pass(0.1);
  ASSERT_TRUE(sees("关闭房间"));
  EXPECT_TRUE(sees("铁壁 · 房主（你）"));
  EXPECT_TRUE(sees("载具已就绪，可以准备。")) << "the first two of the line-up come along";

  sit(guest);
  // Nothing is selected yet.
  EXPECT_FALSE(can("加入房间"));
  pass(2);
  press("夜战，3v3 团队战 · 边境小镇 · 有密码，局域网");
  press("加入房间");
  ASSERT_TRUE(sees("加入「夜战」"));
  // The first press opened the password dialog; this one is answered inside it, where an empty
  // password is refused before anything is sent.
  press("加入房间");
  EXPECT_TRUE(sees("请输入房间密码。"));
  type("房间密码", "4321");
  stage.key(KeyCode::ENTER);
  pass(0.3);
  EXPECT_TRUE(sees("房间密码错误。"));
  // The refusal has closed the dialog, so joining starts again from the list, where the room is
  // still selected.
  press("加入房间");
  type("房间密码", "1234");
  press("加入房间");
  pass(0.3);
  ASSERT_TRUE(sees("离开房间"));
  EXPECT_FALSE(sees("开始战斗"));

  // Another vehicle, a word to the others, and ready.
  const std::string name = Samples::catalog()[4].name;
  press("更换");
  ASSERT_TRUE(sees("选择出战载具 · 2"));
  type("search", name);
  press(name);
  pass(0.3);
  // Shown numbers count from 1 and stored ones from 0: vehicle 2 of seat 4 is vehicles.at(1) of
  // seats[3].
  EXPECT_EQ(host.room().seats[3].vehicles.at(1).name, name);
  type("Input", "准备好了");
  stage.key(KeyCode::ENTER);
  pass(0.1);
  EXPECT_EQ(host.talk().chat_history().back().text, "准备好了");
  stage.key(KeyCode::ESCAPE);
  EXPECT_TRUE(guest.joined()) << "Escape only ends the typing";
  pass(1);
  press("准备");
  pass(0.1);
  EXPECT_TRUE(sees("已准备，等待房主开始。"));

  sit(host);
  // The guest is ready, but the host is not, and that alone keeps the start closed.
  EXPECT_FALSE(can("开始战斗"));
  press("准备");
  pass(0.1);
  press("开始战斗");
  EXPECT_EQ(matches, 1);
  EXPECT_TRUE(sees("正在加载"));
  EXPECT_FALSE(can("准备") || can("房间设置") || sees("管理 4 号席位"));
  pass(0.1);
  // With no battle to load, the test reports for both players, then hands in empty results and
  // leads the room back.
  for (auto* player : {&host, &guest}) player->mark_loaded();
  pass(0.1);
  host.mark_results({});
  host.return_to_room();
  pass(0.1);

  sit(guest);  // the screen is another one than before the battle
  EXPECT_TRUE(sees(name));
  // The vehicles are kept over the battle, but being ready is not: this is the text from before
  // the guest pressed the button.
  EXPECT_TRUE(sees("载具已就绪，可以准备。"));
  host.disconnect_room();
  pass(0.5);
  EXPECT_TRUE(sees("房主已关闭房间。"));
  EXPECT_TRUE(sees("玩家昵称"));
  press("返回主菜单");
  EXPECT_EQ(backs, 1);
}
INSTANTIATE_TEST_SUITE_P(ByMouseFingerAndKeys, LobbyWay, testing::Values(0, 1, 2));

TEST_F(LobbyTest, ListsRoomsOnceAndBuildsThemAnewOnlyWhenTheyLookDifferent) {
  const std::string version = OnlineProtocol::game_version();
  // Three rooms announced from outside: one open, one in battle, one of another game version.
  auto& others = stage.add<LocalRooms>(
      "rooms", players.discovery_port(),
      std::vector<RoomSummary>{
          {.name = "甲", .version = version, .map = "边境小镇", .port = 1, .players = 2},
          {.name = "乙", .version = version, .port = 2, .players = 3, .phase = RoomPhase::BATTLE},
          {.name = "丙", .version = "0.0.1", .port = 3, .players = 3}});
  // The first favourite has the address and port of 甲 and must melt into its card, under the
  // announced name. The second is heard from nobody and gets its own: 3 rooms + 1 = 4 cards.
  guest.toggle_favorite({.address = "127.0.0.1", .port = 1, .name = "旧名"});
  guest.toggle_favorite({.address = "10.0.0.9", .port = 1, .name = "远方"});
  sit(guest);
  pass(0.2);
  // Handles are compared, not texts, so a list that was rebuilt with the same content would still
  // be noticed.
  const auto cards = [&] {
    std::vector<Handle<Control>> found;
    for (auto* control : screen->below<Button>())
      if (control->variation() == "CatalogCard") found.push_back(control);
    return found;
  };
  const auto before = cards();
  ASSERT_EQ(before.size(), 4u);
  EXPECT_FALSE(sees("旧名"));
  EXPECT_FALSE(can("公开房间"));
  stage.click("甲，3v3 团队战 · 边境小镇，局域网");
  EXPECT_TRUE(sees("取消收藏"));
  pass(4);
  EXPECT_EQ(cards(), before) << "only times have changed";
  others.rooms[0].players = 5;
  pass(2);
  EXPECT_TRUE(sees("5 / 10"));
  EXPECT_NE(cards(), before);
  EXPECT_TRUE(can("加入房间")) << "still selected";

  stage.click("乙，3v3 团队战 · ，战斗进行中");
  EXPECT_FALSE(can("加入房间"));
  // Another version does not disable the button; pressing it gives the reason, and no connection
  // is begun.
  stage.click("丙，3v3 团队战 · ，局域网");
  stage.click("加入房间");
  EXPECT_TRUE(sees("该房间的游戏版本为 0.0.1。"));
  EXPECT_FALSE(guest.connecting());
  // The room simply stops being announced. Its card has to run out by itself and take the
  // selection along.
  others.rooms.pop_back();
  pass(7);
  EXPECT_FALSE(can("加入房间")) << "it has gone";

  // The tabs are clicked by their place, counted from 0.
  const auto tab = [&](std::size_t index) {
    stage.click(
        dynamic_cast<Control&>(*screen->find<Flow>("tabs")->children()[index]).screen_rect().center());
  };
  tab(2);
  EXPECT_FALSE(sees("远方"));
  tab(4);
  EXPECT_TRUE(sees("还没有连接记录"));

  guest.set_directory(&stage.add<RoomDirectory>("directory", DirectoryEndpoint()));
  sit(guest);
  tab(1);
  EXPECT_TRUE(sees("等待刷新"));
}

TEST_F(LobbyTest, ConnectsByAddressOrLinkAndCanBeGivenUp) {
  host.create({{"name", "夜战"}}, "铁壁", PORT);
  sit(host);
  stage.click("分享连接");
  // No valid host name, so no link is made and the copy button leaves the dialog open.
  type("分享所用的 IP 或主机名", "不可能");
  EXPECT_EQ(stage.find("连接信息")->text(), "");
  stage.click("复制连接信息");
  ASSERT_TRUE(sees("分享房间连接")) << "there is nothing to copy";
  type("分享所用的 IP 或主机名", "2001:db8::7");
  stage.click("复制连接信息");
  EXPECT_TRUE(sees("已复制房间连接信息。"));
  stage.click("分享连接");
  EXPECT_EQ(stage.find("分享所用的 IP 或主机名")->text(), "2001:db8::7");

  sit(guest);
  stage.click("直接连接");
  stage.click("连接");
  EXPECT_TRUE(sees("请输入有效的 IP、主机名和 UDP 端口。"));
  type("UDP 端口", "5");
  // The pasted link carries its own port and must win over the 5 typed before.
  stage.click("粘贴");
  stage.click("连接");
  pass(0.3);
  ASSERT_TRUE(sees("离开房间")) << guest.notice();
  EXPECT_EQ(guest.link().address, "2001:db8::7");
  EXPECT_EQ(guest.link().source, RoomSource::SHARED);
  stage.key(KeyCode::ESCAPE);
  EXPECT_TRUE(sees("已离开房间。"));

  // Somebody who does not answer: what was typed stands there again.
  MemoryTransport silent(players.network());
  // It listens but is never polled, so the request to join gets no answer.
  silent.listen(4000, 12);
  stage.click("直接连接");
  // Full-width digits and Chinese full stops are understood as 10.0.0.8. The address field later
  // shows them as typed, the port field the plain number.
  type("IP、主机名或分享信息", "１０。０。０。８");
  type("UDP 端口", "４０００");
  stage.click("连接");
  EXPECT_EQ(guest.link().address, "10.0.0.8");
  EXPECT_EQ(guest.link().port, 4000);
  pass(12.1);
  EXPECT_TRUE(sees("等待加入确认超时，请重新加入。"));
  stage.click("直接连接");
  EXPECT_EQ(stage.find("IP、主机名或分享信息")->text(), "１０。０。０。８");
  EXPECT_EQ(stage.find("UDP 端口")->text(), "4000");
  stage.key(KeyCode::ESCAPE);
  EXPECT_TRUE(sees("房间大厅"));
  EXPECT_EQ(backs, 0) << "Escape closes the dialog first";
}

TEST_F(LobbyTest, TheHostManagesSeats) {
  host.create({{"name", "夜战"}}, "铁壁", PORT);
  sit(host);
  enter(guest, "Anna");
  choose("管理 2 号席位", "添加 AI");
  EXPECT_TRUE(sees("AI · 标准"));
  choose("管理 2 号席位", "AI 难度 · 高难");
  EXPECT_TRUE(sees("AI · 高难"));
  choose("管理 3 号席位", "锁定席位");
  EXPECT_TRUE(sees("已锁定"));
  // The host moves himself: he is member 1, and seat 5 is index 4.
  choose("管理 1 号席位", "移至红方 席位 5");
  EXPECT_EQ(host.room().seat_of(1), 4);

  // The seat is taken while the menu is open.
  stage.click("管理 1 号席位");
  // The menu was opened for an empty seat. Its stale entry must be refused, or the AI would push
  // Anna out.
  guest.request_seat(0);
  pass(0.2);
  choose_in_menu("添加 AI");
  EXPECT_TRUE(sees("席位已更新，请重新选择。"));
  EXPECT_TRUE(sees("Anna"));
  choose("管理 1 号席位", "移出房间");
  EXPECT_FALSE(sees("Anna"));

  stage.click("加入观察");
  EXPECT_TRUE(sees("铁壁 · 房主（你）"));
  EXPECT_FALSE(sees("准备") || sees("出战载具"));
  stage.click("换到 1 号席位");
  EXPECT_EQ(host.room().seat_of(1), 0);
}

TEST_F(LobbyTest, AHostWithGuestsIsAskedBeforeTheRoomCloses) {
  host.create({{"name", "夜战"}}, "铁壁", PORT);
  sit(host);
  enter(guest, "Anna");
  // The first Escape opens the question and the second takes it back; the guest stays through
  // both.
  for (const char* when : {"asked", "changed his mind"}) {
    stage.key(KeyCode::ESCAPE);
    pass(0.5);
    EXPECT_TRUE(guest.joined()) << when;
  }
  EXPECT_FALSE(sees("确认关闭"));
  stage.click("关闭房间");
  stage.click("确认关闭");
  pass(0.5);
  EXPECT_FALSE(guest.joined());
  EXPECT_TRUE(sees("玩家昵称"));
}

TEST_F(LobbyTest, TheHostChangesRulesThatGuestsOnlyRead) {
  host.create({{"name", "夜战"}, {"password", "1234"}}, "铁壁", PORT);
  sit(host);
  stage.click("房间设置");
  auto& weather = dynamic_cast<OptionPicker&>(*stage.find("RoomWeather"));
  auto& map = dynamic_cast<OptionPicker&>(*stage.find("RoomMap"));
  // Counts the entries that are not disabled.
  const auto offered = [&] {
    return std::ranges::count(weather.menu().items(), false, &PopupMenu::Item::disabled);
  };
  EXPECT_EQ(offered(), 4) << "three kinds, and chance";
  map.menu().choose(3);
  EXPECT_EQ(offered(), 6);
  weather.menu().choose(5);
  // The choice stays although this map does not offer it, so applying is refused rather than the
  // weather being changed unasked.
  map.menu().choose(0);
  EXPECT_EQ(weather.selected(), 5);
  stage.click("ApplyRoomSettings");
  ASSERT_TRUE(sees("房间规则")) << "refused";
  weather.menu().choose(2);
  dynamic_cast<OptionPicker&>(*stage.find("战斗模式")).menu().choose(1);
  pass(0.1);
  type("出击次数（含首发）", "1");
  stage.click("ApplyRoomSettings");
  pass(0.1);
  EXPECT_TRUE(sees("4 人自由混战 · 边境小镇 · 大雨 · 随机时间 · 15 分钟"));
  EXPECT_TRUE(sees("首发载具"));
  // One sortie leaves no use for a reserve vehicle, and a free-for-all has no blue side.
  EXPECT_FALSE(sees("备用载具") || sees("蓝方    1/3"));
  EXPECT_EQ(host.room().rules.password, "1234");

  guest.connect_to({.address = "127.0.0.1", .port = PORT}, "1234", "Anna");
  pass(0.2);
  sit(guest);
  stage.click("查看规则");
  EXPECT_TRUE(sees("出击 1 次（含首发） · 未满员可开始 · 自由观战"));
  EXPECT_FALSE(sees("ApplyRoomSettings"));
  host.disconnect_room();
  pass(0.4);
  EXPECT_FALSE(sees("房间规则")) << "the dialog goes with the room";
}

}  // namespace
}  // namespace tess
