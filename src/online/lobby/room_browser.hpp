#pragma once

// The lobby's page of rooms: on the local network, in the public list, and those that the
// player has kept.

#include "online/lobby/lobby.hpp"

namespace tess {

class RoomBrowser : public Row {
 public:
  explicit RoomBrowser(OnlineLobby& lobby) : lobby_(lobby), session_(*lobby.session) {}

  void refresh(bool forced = false);  // the rooms
  void show_connection();             // whether one is under way

  // Answers whether it has begun; if not, the session tells why.
  bool connect(const RoomEntry& target, const std::string& password);

 private:
  enum Tab { ALL, PUBLIC, LOCAL, FAVORITES, RECENT };

  // What a room shows in the list. Nothing is built anew while this stays the same.
  struct Painted {
    std::string key, name, detail, state;
    int players, capacity;
    std::string version;
    bool operator==(const Painted&) const = default;
  };

  void ready() override;
  void add_list(Node& parent);
  void add_actions(Node& parent);
  void add_selection(Node& parent);

  std::vector<RoomEntry> picked() const;
  const RoomEntry* selected() const;  // null also while it is not in the list
  std::string empty_text() const;
  void add_room(const Painted& room, const std::shared_ptr<ButtonGroup>& group);
  void show_selection();
  void join();

  OnlineLobby& lobby_;
  Session& session_;
  std::vector<RoomEntry> rooms_;  // as listed
  std::vector<Painted> painted_;
  std::string painted_status_;

  Scroll* scroll_ = nullptr;
  Column* list_ = nullptr;
  TextField* player_ = nullptr;
  Button *create_ = nullptr, *direct_ = nullptr, *join_ = nullptr, *favorite_ = nullptr;
  Label *title_ = nullptr, *detail_ = nullptr;
};

}  // namespace tess
