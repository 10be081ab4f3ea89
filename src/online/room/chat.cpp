/*
 * Builds the chat in one of two shapes and keeps it in step with the session. With a mount it
 * fills that panel and stays open; without one it makes a pane over the battle and a button that
 * opens it, and editing_ tells which of the two is in use. Lines reach the transcript only from
 * the session's history and its signal, so send() hands text over and writes nothing itself. The
 * menu is rebuilt from the session's players whenever it is about to open.
 */
#include "online/room/chat.hpp"

#include "engine/core/text.hpp"
#include "online/protocol/protocol.hpp"
#include "ui/kit/touch_menu.hpp"

namespace tess {

namespace {

constexpr double OPENER_PLACE = 109;  // above the lower edge

}  // namespace

// ---- Building

void Chat::ready() {
  if (mount) {
    Panel& pane = UI::panel(*mount);
    UI::fill(pane);
    pane_ = &pane;
    build_pane(pane);
  } else {
    ScreenFrame& frame = UI::root(*this, UI::CHAT, 0);
    Control& field = frame.add<Control>();
    field.set_touch(Touch::IGNORE);
    opener_ = &UI::button(field, "聊天", [this] { open_chat(); });
    opener_->set_tooltip("打开对局聊天（Enter）");
    opener_->set_visible(false);
    opener_->set_growth(Align::CENTER, Align::BEGIN);  // with what is unread, and with the letters
    Panel& pane = UI::panel(field);
    pane.set_growth(Align::CENTER, Align::BEGIN);
    pane.set_visible(false);
    pane_ = &pane;
    // Moves the button and the pane together, so it has to wait until both pointers are set.
    place(0);
    build_pane(pane);
    session->diagnostics_changed.connect(this, &Chat::show_diagnostics);
  }
  session->chat_received.connect(this, [this](const ChatLine& line) {
    write(line);
    if (!editing_ && line.peer != session->self()) count_unread(unread_ + 1);
  });
  // History goes straight to write(), past the counter, so old lines do not show as unread.
  for (const ChatLine& line : session->chat_history()) write(line);
}

void Chat::build_pane(Panel& pane) {
  Column& page = UI::column(pane);
  build_heading(page);
  if (!mount) {
    diagnostics_ = &UI::notice(page, "");
    diagnostics_->set_visible(false);
  }
  transcript_ = &page.add<TextLog>("Transcript", ChatRoom::MOST_LINES);
  transcript_->set_minimum_size({0, mount ? 60.0 : 74.0});
  transcript_->expand();
  Row& row = UI::row(page);
  if (team_available) {
    channel_ = &UI::options(row, {"全体", "队伍"}, 0, {});
    channel_->set_wrap(Wrap::NONE);
    channel_->set_ellipsis(false);
  }
  input_ = &row.add<TextField>("Input");
  input_->set_placeholder("输入消息");
  input_->set_limit(OnlineProtocol::LONGEST_LINE);
  input_->expand(true, false);
  input_->keep_editing(bool(mount));
  input_->submitted.connect(this, [this](const std::string&) { send(); });
  UI::prominent(UI::button(row, "发送", [this] { send(); }));
}

void Chat::build_heading(Node& parent) {
  Row& head = UI::row(parent);
  UI::label(head, mount ? "房间聊天" : "对局聊天", 17, UI::ACCENT);
  UI::spacer(head);
  MenuButton& manage = head.add<MenuButton>("Manage", "管理");
  manage.set_minimum_size({0, 44});
  menu_ = &manage.menu();
  manage.about_to_open.connect(this, &Chat::fill_menu);
  menu_->chosen.connect(this, &Chat::act);
  UI::touch_menu(manage, *menu_);
  if (mount) return;
  UI::quiet(UI::button(head, "网络", [this] {
    // The order matters: show_diagnostics() fills only a visible label, so toggling first puts the
    // text there at once instead of at the next signal.
    diagnostics_->set_visible(!diagnostics_->visible());
    show_diagnostics();
  }));
  UI::quiet(UI::button(head, "收起", [this] { hide_chat(); }));
}

// ---- Lines

void Chat::write(const ChatLine& line) {
  // The game (0) and the host (1) keep the accent colour even in team lines; only a guest's team
  // line turns to the team's colour.
  std::string head = line.team ? "[队伍] " : "";
  if (line.peer == 1) head += Text::format("%s · ", OnlineProtocol::HOST_MARK);
  head += line.name + "  ";
  const Color& tone = line.peer <= 1 ? UI::ACCENT : line.team ? UI::GOOD : UI::TEXT;
  transcript_->add_line({{head, tone}, {line.text, UI::TEXT}});
}

void Chat::count_unread(int count) {
  unread_ = count;
  // In a room there is no button to write on. Over a battle, 4 gives "聊天 4" and 12 gives "聊天 9+".
  if (!opener_) return;
  opener_->set_text(count == 0 ? "聊天" : count > 9 ? "聊天 9+" : Text::format("聊天 %d", count));
}

void Chat::send() {
  const std::string text = input_->text();
  // Nothing but blanks is not sent, and leaves the pane open. Other text goes out untrimmed.
  if (Text::trim(text).empty()) return;
  session->send_chat(text, channel_ && channel_->selected() == 1);
  input_->set_text("");
  hide_chat();
}

void Chat::forget_team() {
  // With the picker gone, send() finds null and writes to everybody; a second call does nothing.
  if (channel_) channel_->free();
  channel_ = nullptr;
}

void Chat::show_diagnostics() {
  if (diagnostics_->visible()) diagnostics_->set_text(session->diagnostics_text());
}

// ---- Who is silenced

void Chat::fill_menu() {
  // An item's number is its index in actions_, so both lists are emptied together. Separators
  // carry names and take no number.
  menu_->clear_items();
  actions_.clear();
  for (const ChatRoom::Player& player : session->other_players()) {
    const auto offer = [&](const char* text, void (ChatRoom::*act)(int)) {
      menu_->add_item(text, int(actions_.size()));
      actions_.push_back({player.peer, act});
    };
    menu_->add_separator(player.name);
    offer(player.muted ? "取消静音" : "静音", &ChatRoom::mute);
    offer(player.blocked ? "取消屏蔽该昵称" : "屏蔽该昵称", &ChatRoom::block);
    if (session->is_host()) offer("移出房间", &ChatRoom::kick_player);
  }
  if (!actions_.empty()) return;
  menu_->add_item("当前没有其他玩家");
  menu_->set_item_disabled(0, true);
}

void Chat::act(int item) {
  // The placeholder for an empty room has no action behind it, so its number is refused here.
  if (item < 0 || item >= int(actions_.size())) return;
  const Action& action = actions_[item];
  (session->*action.act)(action.peer);
}

// ---- Over a battle

void Chat::open_chat() {
  if (mount) return;
  if (editing_) return input_->grab_focus();
  editing_ = true;
  count_unread(0);
  opener_->set_visible(false);
  pane_->set_visible(true);
  input_->grab_focus();
  // Comes last, so that listeners already find the pane visible and editing() true.
  editing_changed.emit(true);
}

void Chat::hide_chat() {
  if (mount || !editing_) return;
  input_->release_focus();
  // The button stays hidden here; it returns with the next set_available(true).
  pane_->set_visible(false);
  editing_ = false;
  editing_changed.emit(false);
}

void Chat::set_available(bool available) {
  if (mount) return;
  // Closing first clears editing_, on which the button's visibility depends.
  if (!available) hide_chat();
  opener_->set_visible(available && !editing_);
}

void Chat::place(double lift) {
  // Offsets count from the middle of the lower edge: the button lies 109 to 153 above it, the pane
  // 152 to 360, and lift raises both alike.
  opener_->place({0.5, 1, 0.5, 1}, {-38, -153 - lift, 38, -OPENER_PLACE - lift});
  pane_->place({0.5, 1, 0.5, 1}, {-255, -360 - lift, 255, -152 - lift});
}

double Chat::stand_above(double y) {
  constexpr double GAP = 7;
  const Control& field = *opener_->above<Control>();
  // Lifts the button until its lower edge is GAP above y, but never below its usual place. With
  // the field ending at 720 and y at 600, lift is 720 - 109 + 7 - 600 = 18, and the edge comes to
  // 720 - 109 - 18 = 593.
  place(std::max(0.0, field.screen_rect().high.y - OPENER_PLACE + GAP - y));
  const Control& shown = editing_ ? *pane_ : *opener_;
  return shown.visible() ? shown.screen_rect().low.y : y;
}

bool Chat::blocks_pointer(const Vec2& at) const {
  // The button is null in a room, and both are null before ready(); hidden parts let the pointer
  // through.
  return std::ranges::any_of(std::array<const Control*, 2>{opener_, pane_}, [&](const Control* part) {
    return part && part->visible_in_tree() && part->covers(at);
  });
}

}  // namespace tess
