#pragma once

// For whom everybody waits before a battle, over its loading screen. The host may send them away.

#include "online/room/room.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

class AwaitedPlayers : public Node {
 public:
  bool may_remove = false;  // set before it comes into the tree

  Signal<int> removal_wanted;  // peer

  void show(const std::vector<const Seat*>& players);  // none: nothing is to be seen

 private:
  void ready() override;
  void ask(int peer, const std::string& name);

  struct Player {
    int peer;
    std::string name;
    bool operator==(const Player&) const = default;
  };
  std::vector<Player> shown_;
  Panel* panel_ = nullptr;
  Column* list_ = nullptr;
};

}  // namespace tess
