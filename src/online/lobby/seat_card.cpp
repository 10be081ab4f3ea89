/*
 * Draws a seat as a row of number, title, state and two buttons. The card changes nothing in the
 * room itself: show() turns a View into texts, colours and visible buttons, and clicks are passed
 * on through signals. The labels are made in ready(), so a View that differs from the shown one
 * can be given only after that.
 */
#include "online/lobby/seat_card.hpp"

#include "engine/core/text.hpp"
#include "engine/net/peer_transport.hpp"
#include "online/protocol/protocol.hpp"

namespace tess {

namespace {

std::string title(const Seat& seat, bool own) {
  if (seat.holder == Seat::Holder::LOCKED) return "已锁定";
  return seat.is_taken() ? player_title(seat, own) : "空位";
}

// A missing sync outranks readiness, so a seat with ready set still reads as waiting for sync. A
// round trip of 0 is left out, one of 35 adds "35 ms".
std::string state(const Seat& seat) {
  if (seat.is_computer()) return Text::format("AI · %s", DIFFICULTIES[seat.difficulty]);
  if (!seat.is_player()) return {};
  std::string text = !seat.synced ? "待同步" : seat.ready ? "已准备" : "未准备";
  if (!seat.vehicles.empty() && !seat.vehicles[0].name.empty()) text += " · " + seat.vehicles[0].name;
  if (seat.round_trip > 0) text += Text::format(" · %d ms", seat.round_trip);
  return text;
}

}  // namespace

std::string player_title(const Seat& player, bool own) {
  const bool is_host = player.peer == PeerTransport::HOST;
  return player.name + (is_host ? Text::format(" · %s", OnlineProtocol::HOST_MARK) : "") +
         (own ? "（你）" : "");
}

SeatCard::SeatCard(int index) : number_(index + 1) {}

void SeatCard::ready() {
  Row& row = UI::row(*this);
  row.set(Look::GAP, 10);
  UI::label(row, Text::format("%02d", number_), 15, UI::MUTED);
  Column& texts = UI::column(row);
  texts.set(Look::GAP, 0);
  texts.expand(true, false);
  texts.set_fit(Fit::FILL, Fit::CENTER);
  title_ = &UI::label(texts, "", 16);
  state_ = &UI::label(texts, "", 13, UI::MUTED);
  for (Label* label : {title_, state_}) {
    label->set_ellipsis(true);
    label->set_touch(Touch::PASS);  // it has a tooltip
  }
  move_ = &UI::button(row, "换位", [this] { wanted.emit(); });
  move_->set_spoken_name(Text::format("换到 %d 号席位", number_));
  menu_ = &UI::button(row, "", [this] { menu_wanted.emit(); });
  menu_->set_spoken_name(Text::format("管理 %d 号席位", number_));
  for (Button* button : {move_, menu_}) button->set_fit(Fit::FILL, Fit::CENTER);
  // Draws the first view through show(). shown_ is given a view with another own beforehand, or
  // show() would find the two equal and return without setting texts and buttons.
  const View view = std::exchange(shown_, {.own = true});
  show(view);
}

void SeatCard::show(const View& view) {
  if (view == shown_) return;
  shown_ = view;
  const Seat& seat = view.seat;
  BoxStyle box = UI::style(rgb(0x1b1e20), view.own ? UI::ACCENT : UI::SEAM);
  box.margins = Sides::of(12, 5);
  set(Look::BOX, box);
  title_->set_text(title(seat, view.own));
  title_->set(Look::TEXT, seat.is_taken() ? UI::TEXT : UI::MUTED);
  title_->set_tooltip(title_->text());
  state_->set_text(state(seat));
  state_->set(Look::TEXT, seat.ready ? UI::GOOD : UI::MUTED);
  state_->set_tooltip(state_->text());
  // Hidden when empty, so that the title alone is centred in the row.
  state_->set_visible(!state_->text().empty());

  // A computer's seat counts as open like an empty one, so it can offer the move as well.
  const bool is_open = !seat.is_player() && seat.holder != Seat::Holder::LOCKED;
  move_->set_visible(view.may_move && is_open);
  menu_->set_visible(view.may_manage);
  menu_->set_text(is_open ? "⋯" : "管理");
}

}  // namespace tess
