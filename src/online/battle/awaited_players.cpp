/*
 * Lists the players who are still awaited in a panel that hides while there are none. ready()
 * builds it, so it has to run before show() gets its first player.
 */
#include "online/battle/awaited_players.hpp"

#include "engine/core/text.hpp"

namespace tess {

void AwaitedPlayers::ready() {
  constexpr double WIDTH = 320;
  panel_ = &UI::panel(UI::root(*this, UI::MENU));
  panel_->set_fit(Fit::END, Fit::BEGIN);
  panel_->set_minimum_size({WIDTH, 0});
  panel_->set_visible(false);
  Column& column = UI::column(*panel_);
  UI::label(column, "尚在加载", 17, UI::ACCENT);
  list_ = &UI::column(column);
}

void AwaitedPlayers::show(const std::vector<const Seat*>& players) {
  std::vector<Player> wanted;
  for (const Seat* player : players) wanted.push_back({player->peer, player->name});
  // The same list again leaves the rows and their buttons as they are.
  if (wanted == shown_) return;
  shown_ = std::move(wanted);
  panel_->set_visible(!shown_.empty());
  list_->free_children();
  for (const auto& [peer, name] : shown_) {
    Row& row = UI::row(*list_);
    Label& label = UI::label(row, name, 16);
    label.set_ellipsis(true);
    label.expand(true, false);
    if (may_remove) UI::button(row, "移出", [this, peer, name] { ask(peer, name); });
  }
}

void AwaitedPlayers::ask(int peer, const std::string& name) {
  // Nobody is removed here: the signal goes out only once the question is confirmed, with a copy
  // of the peer that outlasts the row.
  UI::question(*this, Text::format("移出 %s", name), "本次加载随之取消，其他人返回房间后可以重新开始。",
               "移出房间", [this, peer] { removal_wanted.emit(peer); });
}

}  // namespace tess
