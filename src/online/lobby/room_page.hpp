#pragma once

// The lobby's page of the room that the player is in: its rules, who sits where, with what
// he fights himself, and how the match begins.

#include "online/lobby/lobby.hpp"
#include "online/lobby/seat_card.hpp"

namespace tess {

class RoomPage : public Column {
 public:
  explicit RoomPage(OnlineLobby& lobby) : lobby_(lobby), session_(*lobby.session) {}

  void refresh();  // after any change of the room
  bool menu_open() const;
  void close_menu();

 private:
  void ready() override;

  // ---- Building
  void add_summary(Node& parent);
  void add_seats(Node& parent);
  void add_side(Node& parent);
  void add_footer(Node& parent);

  // ---- Refreshing
  void show_rules();
  void show_seats();
  void build_seats(bool teams);
  void show_observers();
  void show_vehicles(bool forced = false);
  void add_vehicle(Node& parent, int sortie);
  void show_vehicle(int sortie);
  void show_footer();
  std::string hint() const;
  const Seat* own_seat() const;  // null for who watches
  bool waits() const { return session_.room().phase == RoomPhase::ROOM; }

  // ---- Acting
  void open_menu(int index);
  void act(int item);
  void choose_vehicle(int sortie);

  OnlineLobby& lobby_;
  Session& session_;

  PictureBox* preview_ = nullptr;
  Label *summary_ = nullptr, *counts_ = nullptr, *hint_ = nullptr;
  Label *watching_ = nullptr, *vehicles_title_ = nullptr;
  Button *rules_ = nullptr, *share_ = nullptr, *watch_ = nullptr, *ready_ = nullptr, *start_ = nullptr;
  Row* sides_ = nullptr;
  Column* observers_ = nullptr;

  std::vector<SeatCard*> seats_;
  std::array<Label*, 2> side_counts_{};  // null when everybody fights alone
  std::string shown_map_;

  struct VehicleCard {
    Panel* panel;
    Button* change;
    PictureBox* picture;
    Label *name, *state;
  };
  std::vector<VehicleCard> vehicles_;  // by sortie

  // What is drawn now; nothing is done while this stays the same.
  struct ObserverList {
    std::vector<std::pair<int, std::string>> people;  // peer, name
    bool allowed = true, may_remove = false;
    bool operator==(const ObserverList&) const = default;
  };
  std::optional<ObserverList> shown_observers_;
  struct VehicleView {
    std::vector<int> ids;
    VehicleChoices published;
    bool synced = false, waits = false, fights = false;
    int sorties = 0;
    bool operator==(const VehicleView&) const = default;
  };
  std::optional<VehicleView> shown_vehicles_;

  // The host's menu of a seat. It outlives changes of the room, its button does not need to.
  Button* menu_source_ = nullptr;  // for phones; unseen
  PopupMenu* menu_ = nullptr;
  int menu_seat_ = 0;
  Seat menu_holder_;  // who sat there when it opened
  std::vector<UI::Action> actions_;
};

}  // namespace tess
