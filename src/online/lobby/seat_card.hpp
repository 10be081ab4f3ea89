#pragma once

// One seat of a room, as its page shows it.

#include "online/room/room.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

inline constexpr const char* DIFFICULTIES[] = {"入门", "标准", "高难"};  // of the computer's crews

class SeatCard : public Panel {
 public:
  explicit SeatCard(int index);

  Signal<> wanted;  // the player wants to sit here
  Signal<> menu_wanted;
  Button& menu_button() { return *menu_; }

  struct View {
    Seat seat;
    bool own = false;
    bool may_move = false, may_manage = false;  // the player, while the room waits
    bool operator==(const View&) const = default;
  };
  void show(const View& view);

 private:
  void ready() override;

  const int number_;
  View shown_;
  Label *title_ = nullptr, *state_ = nullptr;
  Button *move_ = nullptr, *menu_ = nullptr;
};

std::string player_title(const Seat& player, bool own);  // with what he is here

}  // namespace tess
