#pragma once

// What the player keeps of online play between runs: his name there, the rooms that he
// likes, and those that he was in last.

#include <string>
#include <vector>

#include "engine/core/shared_settings.hpp"
#include "online/protocol/protocol.hpp"

namespace tess {

struct SavedRooms {
  static constexpr std::size_t MOST_RECENT = 15;

  std::string player_name = OnlineProtocol::NAMELESS;
  std::vector<RoomEntry> favorites, recent;  // the oldest first; no room twice

  void load();  // what is missing or broken stays as it is in a new game
  void save();  // a failure is not told: the lists stand until the game ends

  bool is_favorite(const RoomEntry& room) const;
  void toggle_favorite(const RoomEntry& room);
  void remember(const RoomEntry& room);  // as the latest

 private:
  static Dict kept(const Dict& stored);  // what reading makes of the file, as it is written again
  void take(const Dict& sections);
  Dict sections() const;

  SharedSettings file_{"multiplayer_connections.cfg", kept};
};

}  // namespace tess
