/*
 * Drives the chat widget on a test stage by clicks, typing and keys, against a TalkingRoom that
 * records what reaches it. open() hangs a Chat on the shared room, either mounted in a page or
 * lying over a battle; the tests then compare transcript, menu entries and the room's records.
 * Widgets are looked up by name or visible label, so a changed label breaks the lookups.
 */
#include "online/room/talking_room.hpp"
#include "ui/kit/fresh_stage.hpp"

namespace tess {
namespace {

class ChatTest : public FreshStage {
 protected:
  Chat& open(bool battle) {
    auto made = std::make_unique<Chat>();
    made->session = &room;
    made->team_available = battle;
    if (!battle) {
      made->mount = &stage.add<Layer>("page", 1).add<Column>();
      made->mount->fill_parent();
    }
    Chat& chat = stage.tree().top().add(std::move(made));
    // Two frames are run first, so that the chat is laid out before anything is looked up or
    // clicked.
    stage.frames(2);
    return chat;
  }
  std::string transcript() const {
    const auto* log = dynamic_cast<TextLog*>(stage.find("Transcript"));
    return log ? log->text() : "";
  }
  PopupMenu* menu() { return &dynamic_cast<MenuButton&>(*stage.find("管理")).menu(); }
  std::string items() {
    menu()->close();
    stage.click("管理");
    std::string all;
    for (const PopupMenu::Item& item : menu()->items()) all += item.text + (item.disabled ? "- " : " ");
    return all;
  }

  TalkingRoom room;
};

TEST_F(ChatTest, TalksInARoom) {
  // 71 lines are said, numbered 0 to 70, and the transcript starts with number 1: the oldest has
  // dropped out.
  for (int i = 0; i < 71; ++i) room.say({3, "北风", "第" + std::to_string(i) + "句"});
  Chat& chat = open(false);
  EXPECT_TRUE(transcript().starts_with("北风  第1句")) << transcript().substr(0, 40);
  chat.open_chat();
  chat.set_available(false);
  EXPECT_FALSE(chat.editing());

  stage.click("Input");
  // Blanks alone are not sent, but they stay in the input and lead the next line.
  stage.type("   ");
  stage.key(KeyCode::ENTER);
  EXPECT_EQ(room.last_sent, "");
  stage.type("准备好了");
  stage.key(KeyCode::ENTER);
  EXPECT_EQ(room.last_sent, "   准备好了");
  stage.type(std::string(200, 'x'));
  stage.click("发送");
  EXPECT_EQ(room.last_sent.size(), 180u);
  EXPECT_NE(transcript().find("房主 · 铁壁     准备好了"), std::string::npos);
}

TEST_F(ChatTest, SilencesOthers) {
  open(false);
  EXPECT_EQ(items(), "北风 静音 屏蔽该昵称 移出房间 守夜人 静音 屏蔽该昵称 移出房间 ");
  // The entries run from 0 to 7, four for each player with the name first: 1 and 2 mute and block
  // player 3, 7 kicks player 5.
  menu()->choose(1);
  menu()->choose(2);
  menu()->choose(7);
  EXPECT_EQ(room.muted, std::set{3});
  EXPECT_EQ(room.blocked, std::set{3});
  EXPECT_EQ(room.kicked, std::set{5});
  room.host = false;
  EXPECT_EQ(items(), "北风 取消静音 取消屏蔽该昵称 守夜人 静音 屏蔽该昵称 ");
  room.alone = true;
  EXPECT_EQ(items(), "当前没有其他玩家- ");
}

TEST_F(ChatTest, OpensOverABattle) {
  Chat& chat = open(true);
  std::string told;
  chat.editing_changed.connect(&chat, [&](bool on) { told += on ? "+" : "-"; });
  EXPECT_FALSE(stage.find("聊天"));
  chat.set_available(true);
  stage.frames(2);
  const Vec2 opener = stage.place("聊天");
  EXPECT_TRUE(chat.blocks_pointer(opener));
  stage.click("聊天");
  chat.open_chat();
  EXPECT_TRUE(chat.editing());
  stage.type("掩护我");
  stage.key(KeyCode::ENTER);
  EXPECT_EQ(room.last_sent, "掩护我");
  EXPECT_FALSE(chat.editing() || room.lines.back().team);
  chat.set_available(true);
  room.say({3, "北风", "收到"});
  stage.frames(2);
  EXPECT_TRUE(stage.find("聊天 1")) << "one line of another, and his own";
  for (int i = 0; i < 9; ++i) room.say({3, "北风", "收到"});
  UI::apply_scale(2, 1);
  stage.frames(2);
  EXPECT_NEAR(stage.place("聊天 9+").x, opener.x, 1) << "it grows to both sides";
  UI::apply_scale(1, 1);
  chat.hide_chat();
  chat.open_chat();
  stage.frames(2);
  stage.click("网络");
  EXPECT_TRUE(stage.find(room.diagnostics_text()));
  chat.set_available(false);
  // Opened by click, closed by sending, opened again, closed when unavailable. Opening an open
  // chat or hiding a closed one tells nothing.
  EXPECT_EQ(told, "+-+-");
}

}  // namespace
}  // namespace tess
