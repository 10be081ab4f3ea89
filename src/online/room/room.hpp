#pragma once

// A room with everybody in it. The host changes his and sends the whole to his guests, who
// keep what came last. Nothing here talks to anybody.

#include <optional>
#include <string>
#include <vector>

#include "online/protocol/room_listing.hpp"

namespace tess {

struct VehicleChoice {
  std::string hash, name;  // of its blueprint; no hash: the place is empty

  bool operator==(const VehicleChoice&) const = default;
};
using VehicleChoices = std::vector<VehicleChoice>;  // in the order of the sorties

Array record(const VehicleChoices& vehicles);
// None when it is no list of up to MAX_SORTIES, or holds anything but vehicles and empty places.
std::optional<VehicleChoices> read_vehicles(const Value& data);

struct Seat {
  static constexpr int HIGHEST_DIFFICULTY = 2;

  enum class Holder { NOBODY, LOCKED, PLAYER, COMPUTER } holder = Holder::NOBODY;
  int peer = 0;  // of a player
  std::string name;
  bool ready = false;   // to fight; while the room loads: is not waited for
  bool synced = false;  // has chosen his vehicles, and holds those of everybody
  VehicleChoices vehicles = {};
  int round_trip = -1;  // ms to a player; −1 until it is measured
  int difficulty = 0;   // of a computer: 0 … HIGHEST_DIFFICULTY

  bool is_player() const { return holder == Holder::PLAYER; }
  bool is_computer() const { return holder == Holder::COMPUTER; }
  bool is_taken() const { return is_player() || is_computer(); }
  Dict record() const;
  bool operator==(const Seat&) const = default;
};

struct Room {
  static constexpr int TEAM_SEATS = 3;  // 0 … 2 are the blue team's, 3 … 5 the red one's
  static int seat_count(int mode) { return mode == FREE_FOR_ALL ? 4 : 2 * TEAM_SEATS; }

  RoomRules rules;  // the password only at the host
  bool is_protected = false, is_listed = false;
  std::string host;         // his name
  std::vector<Seat> seats;  // none: nobody is in a room
  std::vector<Seat> observers;
  RoomPhase phase = RoomPhase::ROOM;
  int port = 0;   // at which the host listens
  int round = 0;  // of the matches played

  bool is_team_game() const { return !rules.battle.free_for_all; }
  RoomSummary summary() const;

  // ---- People

  int seat_of(int peer) const;  // its index; −1 for who has none
  bool is_observer(int peer) const;
  Seat* find(int peer);  // among the observers and the seats; null when absent
  const Seat* find(int peer) const { return const_cast<Room*>(this)->find(peer); }
  std::vector<Seat*> people();  // at seats, then observers
  void remove(int peer);
  void place(int index, const Seat& player);  // OBSERVER_SEAT: among the observers
  void unready();                             // everybody
  // Numbered when somebody has it, or it means the game, a computer or the host.
  std::string free_name(const std::string& wanted) const;
  // For whom everybody waits while the room loads: players at seats, and the host wherever he is.
  std::vector<const Seat*> awaited() const;

  // Where somebody new goes; he may replace a computer. None: he cannot come in.
  std::optional<int> place_for_newcomer() const;

  // Seats for another mode; locks fall away, and computers for which no seat is left.
  // False, and nothing has changed, when there are more players than seats.
  bool change_seats(int mode);
  void name_computers();  // after their seats

  std::string start_problem() const;  // empty: the match can start

  // ---- As it travels: [rules, seats, phase, port, round, observers]

  Dict rules_record() const;
  Array seats_record() const;
  Array record() const;
  static std::optional<Room> read(const Value& data);  // none when anything in it is wrong
  static std::optional<std::vector<Seat>> read_seats(const Value& data);
};

}  // namespace tess
