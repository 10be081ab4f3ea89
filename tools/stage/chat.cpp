#include "online/room/talking_room.hpp"
#include "pages.hpp"

namespace tess {

namespace {

void show(Stage& stage, bool battle) {
  static TalkingRoom room;
  room.say({0, "系统", "守夜人 加入了房间。"});
  room.say({1, "铁壁", "等最后一位准备好就开始。"});
  room.say({3, "北风",
            "我换一辆轻一点的，城里街道太窄，重坦转不过弯；你们先选位置，我从左边的小路绕到钟楼后面。"});
  room.say({5, "守夜人", "A 点右侧有两辆", true});
  auto chat = std::make_unique<Chat>();
  chat->session = &room;
  chat->team_available = battle;
  Chat* made = chat.get();
  Layer& page = stage.add<Layer>("page", 1);
  page.add<ColorRect>("", battle ? rgb(0x6d6f5c) : UI::BACK).fill_parent();
  if (!battle) chat->mount = &UI::column(UI::root(page));
  stage.tree().top().add(std::move(chat));
  made->set_available(true);
  if (wish.inside) made->open_chat();
}

const Page ROOM{"chat", "players talk in a room", [](Stage& stage) { show(stage, false); }};
const Page BATTLE{"battle-chat", "… and in a battle; --inside 1 opens it",
                  [](Stage& stage) { show(stage, true); }};

}  // namespace

}  // namespace tess
