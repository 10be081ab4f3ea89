#pragma once

// The rules of a room: to be chosen for a new one, changed by the host, or only read.

#include <functional>
#include <optional>

#include "online/lobby/lobby.hpp"

namespace tess {

class RoomSettings : public LobbyDialog {
 public:
  struct Creator {
    std::string player;
  };
  // With a creator for a new room, else for the one that the player is in.
  explicit RoomSettings(OnlineLobby& lobby, std::optional<Creator> creator = {});

 private:
  void ready() override;
  void show_rules(Column& card);

  void add_room(Node& parent);
  void add_battle(Node& parent);
  void show_map();
  void show_mode();
  void check_environment();
  const BattleMaps::Entry& map() const;
  // What a control says becomes a rule when all are applied.
  void sets(std::function<void(RoomRules&)> rule) { setters_.push_back(std::move(rule)); }

  Dict settings() const;
  void apply();

  OnlineLobby& lobby_;
  Session& session_;
  const std::optional<Creator> creator_;
  const RoomRules rules_;  // as they stand

  std::vector<std::function<void(RoomRules&)>> setters_;

  Button* listed_ = nullptr;
  NumberField* port_ = nullptr;
  OptionPicker *mode_ = nullptr, *map_ = nullptr, *weather_ = nullptr, *points_ = nullptr;
  Label *environment_ = nullptr, *warning_ = nullptr;
};

std::string room_summary_text(const RoomRules& rules);  // in one line

}  // namespace tess
