/*
 * Runs the screen of online play: a fixed frame with a header and a status line around one page,
 * which is either the list of rooms or the joined room. The session's signals drive it. Changed
 * rooms refresh the list, while a changed room or a closed session leads to check_page(), which
 * swaps the page only when it no longer fits session->joined(). build() has to run before the
 * first page is shown, because the pages and show_status() write into its labels.
 */
#include "online/lobby/lobby.hpp"

#include "battle/battle_ui.hpp"
#include "engine/scene/tree.hpp"
#include "online/lobby/room_browser.hpp"
#include "online/lobby/room_page.hpp"
#include "ui/kit/screen_root.hpp"

namespace tess {

namespace {

constexpr int GUTTER = 16;
constexpr double BACKGROUND_SHADE = 0.79;

}  // namespace

void OnlineLobby::ready() {
  set_name("MultiplayerLobby");
  if (!session) session = tree()->service<Session>(MatchService::NAME);
  garage_ = &add<LobbyGarage>("garage", *session, thumbnails.get());
  build();
  session->rooms_changed.connect(this, [this] {
    if (browser_) browser_->refresh();
  });
  session->room_changed.connect(this, &OnlineLobby::check_page);
  session->session_closed.connect(this, &OnlineLobby::check_page);
  session->status_changed.connect(this, &OnlineLobby::show_status);
  show_page();
}

void OnlineLobby::leaving() {
  if (session) session->browse(false);
}

// ---- The frame around both pages

void OnlineLobby::build() {
  ScreenFrame& frame = UI::root(*this, UI::SCREEN, GUTTER);
  BattleUi::cover(frame.layer(), BACKGROUND_SHADE, BattleUi::backdrop());
  Column& page = UI::column(frame);

  Row& header = UI::row(UI::panel(page));
  header.set(Look::GAP, 16);
  back_ = &UI::with_icon(UI::button(header, "", [this] { leave(); }), "back");
  Column& titles = UI::column(header);
  titles.set(Look::GAP, 0);
  titles.expand(true, false);
  titles.set_fit(Fit::FILL, Fit::CENTER);
  heading_ = &UI::label(titles, "", 22);
  heading_->set_ellipsis(true);
  subtitle_ = &UI::label(titles, "", 14, UI::MUTED);
  UI::label(header, "v" + OnlineProtocol::game_version(), 14, UI::MUTED);

  content_ = &page.add<Margins>("page");
  content_->expand();
  status_ = &UI::label(page, "", 15, UI::ACCENT);
  status_->set_ellipsis(true);
  status_->set_touch(Touch::PASS);  // it has a tooltip
}

void OnlineLobby::set_heading(std::string_view heading, std::string_view subtitle, const Color& tone) {
  heading_->set_text(heading);
  subtitle_->set_text(subtitle);
  subtitle_->set(Look::TEXT, tone);
}

// ---- The page in it

void OnlineLobby::show_page() {
  content_->free_children();
  // Both pages went with free_children(), and the rest of the class takes a null pointer to mean
  // that this page is not up. Only one is set again below.
  browser_ = nullptr;
  room_ = nullptr;
  if (session->joined())
    room_ = &content_->add<RoomPage>("room", *this);
  else
    browser_ = &content_->add<RoomBrowser>("rooms", *this);
  session->browse(!session->joined());
  show_status();
}

void OnlineLobby::check_page() {
  // With room_ set while joined, or unset while not, the right page is up already and is at most
  // refreshed.
  if (session->joined() == bool(room_)) {
    if (room_) room_->refresh();
    return;
  }
  // Must come before the swap: an open dialog may hold a reference to the old page, and
  // close_dialog() still calls into room_.
  close_dialog();
  show_page();
}

void OnlineLobby::show_status() {
  const bool is_plain = room_ && !session->has_news();  // the page says so itself
  status_->set_text(is_plain ? "" : session->notice());
  status_->set_tooltip(status_->text());
  if (browser_) browser_->show_connection();
}

// ---- Back

void OnlineLobby::close_dialog() {
  if (room_) room_->close_menu();
  if (dialog_) dialog_->free();
  dialog_ = nullptr;
}

void OnlineLobby::go_back() {
  // Takes back one layer per call: first the question to the host, then a dialog or seat menu, and
  // only then the room or the screen itself.
  if (closing_ && closing_->is_open()) return closing_->cancel();
  if (dialog_ || (room_ && room_->menu_open())) return close_dialog();
  leave();
}

void OnlineLobby::leave() {
  // With 2 or more players the host is asked first; alone he leaves at once.
  if (session->joined() && session->is_host() && session->room().summary().players > 1) {
    closing_ = &UI::question(*this, "关闭房间", "你是房主，关闭后房间里的其他玩家都会离开。", "确认关闭",
                             [this] { session->disconnect_room(); });
    return;
  }
  if (session->joined() || session->connecting()) return session->disconnect_room();
  back_requested.emit();
}

void OnlineLobby::late_input(InputEvent& event) {
  if (!event.struck(KeyCode::ESCAPE)) return;
  event.handled = true;
  // Who only wants to stop typing closes no room.
  for (TextField* field : content_->below<TextField>())
    if (field->has_focus()) return field->release_focus();
  go_back();
}

}  // namespace tess
