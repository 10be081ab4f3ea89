/*
 * Lists the rooms that can be entered and begins the connection to one. Entries come from the
 * session through picked(), which merges found and saved rooms for the open tab, into rooms_.
 * refresh() turns them into Painted rows and builds the list anew only when these or the empty
 * text differ from the last ones, or when it is forced. The selection lives in the lobby as a key
 * and is looked up in rooms_ each time, so it outlasts a refresh. connect() adds the player's name
 * and vehicles to the target and password that it is given.
 */
#include "online/lobby/room_browser.hpp"

#include <algorithm>

#include "engine/core/kind_table.hpp"
#include "engine/core/text.hpp"
#include "online/lobby/connection_dialogs.hpp"
#include "online/lobby/room_settings.hpp"

namespace tess {

namespace {

using OnlineProtocol::room_key;

constexpr double SIDE = 300;  // width of the right column

// Found now, not only kept from earlier.
bool is_live(const RoomEntry& room) {
  return room.players >= 0;
}

RoomPhase phase(const RoomEntry& room) {
  // The phase in an entry is a plain number, so it is clamped before it serves as an index: -1
  // becomes 0, and one past the last state becomes the last.
  return RoomPhase(std::clamp(room.phase, 0, int(ROOM_STATES.size()) - 1));
}

std::string detail_text(const RoomEntry& room) {
  const char* lock = room.is_protected ? " · 有密码" : "";
  if (!is_live(room)) return std::string(ROOM_SOURCES[room.source]) + lock;
  const int mode = std::clamp(room.mode, 0, int(std::size(BattleMaps::MODES)) - 1);
  const std::string watching = room.observers > 0 ? Text::format(" · 观察 %d", room.observers) : "";
  return Text::format("%s · %s%s%s", BattleMaps::MODES[mode], room.map, watching, lock);
}

std::string state_text(const RoomEntry& room) {
  // The order decides: a room that was not found now shows only where it was kept, one that is
  // past the gathering phase shows that phase, and only then do full, local and public count.
  if (!is_live(room)) return room.source == RoomSource::RECENT ? "上次连接" : "已收藏";
  if (phase(room) != RoomPhase::ROOM) return ROOM_STATES[phase(room)];
  return room.full ? "已满" : room.relay.empty() ? "局域网" : "公开";
}

}  // namespace

// ---- The page

void RoomBrowser::ready() {
  set(Look::GAP, 12);
  lobby_.set_heading("多人对战", "房间大厅");
  add_list(*this);
  Column& side = UI::column(*this);
  side.set(Look::GAP, 12);
  side.set_minimum_size({SIDE, 0});
  add_actions(side);
  add_selection(side);
  // Comes last, because it writes into the widgets that the three calls above create.
  refresh(true);
}

void RoomBrowser::add_list(Node& parent) {
  Panel& card = UI::panel(parent);
  card.expand();
  Column& page = UI::column(card);
  Row& head = UI::row(page);
  UI::label(head, "房间列表", 19);
  UI::spacer(head);
  UI::quiet(UI::button(head, "刷新", [this] { session_.refresh(); }));

  Flow& tabs = page.add<Flow>("tabs");
  const auto group = std::make_shared<ButtonGroup>();
  constexpr PerKind<Tab, const char*> NAMES({"全部", "公开房间", "局域网", "收藏", "最近"});
  for (int tab = 0; tab < int(NAMES.size()); ++tab) {
    Button& button = UI::button(tabs, NAMES[tab], [this, tab] {
      lobby_.tab = tab;
      refresh();
    });
    button.set_group(group);
    button.set_on(tab == lobby_.tab);
    // Without a directory there is no public list to ask for.
    button.set_disabled(tab == PUBLIC && !session_.directory());
  }
  scroll_ = &UI::form_scroll(page);
  UI::fill(*scroll_);
  list_ = &UI::column(*scroll_);
}

void RoomBrowser::add_actions(Node& parent) {
  Column& card = UI::column(UI::panel(parent));
  player_ =
      &LobbyForm::text_field(card, "玩家昵称", session_.saved().player_name, OnlineProtocol::LONGEST_PLAYER);
  create_ = &UI::prominent(UI::button(card, "创建房间", [this] {
    lobby_.open<RoomSettings>(lobby_, RoomSettings::Creator{player_->text()});
  }));
  direct_ = &UI::button(card, "直接连接", [this] { lobby_.open<DirectConnection>(lobby_, *this); });
}

void RoomBrowser::add_selection(Node& parent) {
  Panel& panel = UI::panel(parent);
  panel.expand(false, true);
  Column& card = UI::column(panel);
  title_ = &UI::label(card, "", 18);
  title_->set_wrap(Wrap::WORDS_FIRST, 2);
  title_->set_ellipsis(true);
  detail_ = &UI::notice(card, "");
  detail_->set_touch(Touch::PASS);  // it has a tooltip
  UI::spacer(card, true);
  join_ = &UI::prominent(UI::button(card, "", [this] { join(); }));
  favorite_ = &UI::button(card, "", [this] {
    // Passes a copy, since room points into rooms_, and a refresh during the call would replace
    // that vector.
    if (const RoomEntry* room = selected()) session_.toggle_favorite(RoomEntry(*room));
  });
}

// ---- The list

std::vector<RoomEntry> RoomBrowser::picked() const {
  std::vector<RoomEntry> live, picked;
  // Two entries are the same room when their keys are equal, whatever else differs in them.
  const auto with_key = [](std::vector<RoomEntry>& rooms, const RoomEntry& room) {
    return std::ranges::find(rooms, room_key(room), room_key);
  };
  for (const RoomEntry& room : session_.visible_rooms())
    if (with_key(live, room) == live.end()) live.push_back(room);
  // Adds a saved room once, with the found entry in its place if there is one, so that it shows
  // current players. With A found, A and B as favorites and B and C as recent, the tab ALL lists
  // A, B, C, and only A is live.
  const auto add = [&](const RoomEntry& saved) {
    const auto found = with_key(live, saved);
    if (with_key(picked, saved) == picked.end()) picked.push_back(found == live.end() ? saved : *found);
  };
  const SavedRooms& saved = session_.saved();
  switch (lobby_.tab) {
    case ALL:
      picked = live;
      for (const std::vector<RoomEntry>* rooms : {&saved.favorites, &saved.recent})
        std::ranges::for_each(*rooms, add);
      break;
    case PUBLIC:
    case LOCAL:
      std::ranges::copy_if(live, std::back_inserter(picked), [this](const RoomEntry& room) {
        // An empty relay marks a local room. The comparison gives true for it on LOCAL and false
        // on PUBLIC, and the reverse for a room with a relay.
        return room.relay.empty() == (lobby_.tab == LOCAL);
      });
      break;
    case FAVORITES:
      std::ranges::for_each(saved.favorites, add);
      break;
    case RECENT:
      // Walks from the back, so the entry that stands last in the saved list comes first on the
      // page.
      std::for_each(saved.recent.rbegin(), saved.recent.rend(), add);
      break;
  }
  return picked;
}

const RoomEntry* RoomBrowser::selected() const {
  // Finds nothing when the open tab does not list the selected room. The key is kept, so the
  // selection is back once the room is.
  const auto found = std::ranges::find(rooms_, lobby_.selected_room, room_key);
  return found == rooms_.end() ? nullptr : &*found;
}

void RoomBrowser::refresh(bool forced) {
  rooms_ = picked();
  // Before the early return, because the buttons may change while the rows do not: making a room a
  // favorite alters the button's text but no Painted field.
  show_selection();

  std::vector<Painted> painted;
  for (const RoomEntry& room : rooms_)
    painted.push_back({room_key(room), room.name, detail_text(room), state_text(room), room.players,
                       room.capacity, room.version});
  const std::string status = rooms_.empty() ? empty_text() : "";
  if (!forced && painted == painted_ && status == painted_status_) return;
  painted_ = std::move(painted);
  painted_status_ = status;

  // Rebuilding empties the scrolled column, so the position is taken before and put back at the
  // end.
  const Vec2 offset = scroll_->offset();
  list_->free_children();
  if (rooms_.empty()) {
    Label& line = UI::notice(*list_, status);
    line.set_align(Align::CENTER);
    line.set_minimum_size({0, 120});
  }
  const auto group = std::make_shared<ButtonGroup>();
  for (const Painted& room : painted_) add_room(room, group);
  scroll_->set_offset(offset);
}

std::string RoomBrowser::empty_text() const {
  static constexpr PerKind<Tab, const char*> EMPTY(
      {"当前没有房间", "当前没有公开房间", "未发现局域网房间", "还没有收藏", "还没有连接记录"});
  const RoomDirectory* directory = session_.directory();
  // On PUBLIC each status of the directory replaces the empty text; on ALL only while it is
  // fetching. The other tabs do not depend on it.
  const bool tells = directory && (lobby_.tab == PUBLIC ? !directory->fetch_status().empty()
                                                        : lobby_.tab == ALL && directory->fetching());
  return std::string(tells ? directory->fetch_status() : EMPTY[lobby_.tab]);
}

void RoomBrowser::add_room(const Painted& room, const std::shared_ptr<ButtonGroup>& group) {
  // The key is captured by value, as the Painted row belongs to painted_, which the next rebuild
  // replaces.
  Button& card = UI::button(*list_, "", [this, key = room.key] {
    lobby_.selected_room = key;
    show_selection();
  });
  card.set_variation("CatalogCard");
  card.set_group(group);
  card.set_on(room.key == lobby_.selected_room);
  card.set_spoken_name(Text::format("%s，%s，%s", room.name, room.detail, room.state));
  card.set_minimum_size({0, 66});

  Margins& margins = card.add<Margins>();
  margins.set_margins(Sides::of(14, 8));
  margins.fill_parent();
  Row& row = UI::row(margins);
  row.set(Look::GAP, 14);
  Column& left = UI::column(row);
  left.expand(true, false);
  Column& right = UI::column(row);
  for (Column* texts : {&left, &right}) {
    texts->set(Look::GAP, 2);
    texts->set_fit(Fit::FILL, Fit::CENTER);
  }
  UI::label(left, room.name, 17).set_ellipsis(true);
  UI::label(left, room.detail, 14, UI::MUTED).set_ellipsis(true);
  // A negative count marks a room that was kept but not found, for which there are no numbers to
  // show.
  if (room.players >= 0)
    UI::label(right, Text::format("%d / %d", room.players, room.capacity), 17).set_align(Align::END);
  UI::label(right, room.state, 14, UI::MUTED).set_align(Align::END);
}

// ---- The one that is selected

void RoomBrowser::show_connection() {
  // Runs with every show_status() of the lobby, so the buttons here are freed again when an
  // attempt ends.
  const bool busy = session_.connecting();
  lobby_.name_way_back(busy ? "取消连接" : "返回主菜单");
  create_->set_disabled(busy);
  direct_->set_disabled(busy);
  show_selection();
}

void RoomBrowser::show_selection() {
  const RoomEntry* room = selected();
  const bool busy = session_.connecting();
  title_->set_text(room ? room->name : "加入房间");
  detail_->set_text(room ? detail_text(*room) : "从左侧列表选择一个房间。");
  detail_->set_tooltip(detail_->text());
  join_->set_text(busy ? "正在连接…" : "加入房间");
  join_->set_disabled(busy || !room || room->full || phase(*room) != RoomPhase::ROOM);
  favorite_->set_text(room && session_.saved().is_favorite(*room) ? "取消收藏" : "收藏");
  favorite_->set_disabled(!room);
}

void RoomBrowser::join() {
  if (!selected() || session_.connecting()) return;
  // A copy, because what follows may run while rooms_ is replaced, and the dialog keeps the room
  // after this call.
  const RoomEntry room = *selected();
  // An entry without a version is let through, as there is nothing to compare.
  if (!room.version.empty() && room.version != OnlineProtocol::game_version())
    return session_.info(Text::format("该房间的游戏版本为 %s。", room.version));
  if (room.is_protected)
    lobby_.open<PasswordQuestion>(*this, session_, room);
  else
    connect(room, "");
}

bool RoomBrowser::connect(const RoomEntry& target, const std::string& password) {
  // An attempt under way ends this at once with false, before choice() loads the designs.
  return !session_.connecting() &&
         session_.connect_to(target, password, player_->text(), lobby_.garage().choice());
}

}  // namespace tess
