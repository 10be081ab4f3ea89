#pragma once

// What a session knows until it ends. Its end makes all of it anew at once (Session::clear), so nothing that
// a host or a guest has said outlives that, whatever is added here.

#include <map>
#include <optional>

#include "online/room/door.hpp"
#include "online/room/inbox.hpp"
#include "online/room/vehicle_exchange.hpp"

namespace tess {

class SessionState {
 public:
  struct Statistics {
    double up = 0, down = 0;         // bytes a second
    std::map<int, int> round_trips;  // ms, by peer
    double loss = -1, jitter = -1;   // percent and ms, the worst; −1: not measured
  };
  // Those that the player brings, in the order of his sorties; none leaves a place empty.
  using Vehicles = std::vector<std::optional<StoredVehicle>>;

  explicit SessionState(Session& session) : vehicles_(session) {}

 protected:
  using Time = std::int64_t;  // ms of the clock

  bool online_ = false;  // the transport is open
  bool is_host_ = false;
  int self_ = 0;
  Room room_;
  RoomSummary summary_;      // as published last
  bool is_changed_ = false;  // since then
  Time published_ = 0;
  RoomEntry link_;
  std::string password_;  // that a guest still has to say; the host's is among the rules
  bool wants_listing_ = false;
  bool auto_start_ = false;    // once everybody has the vehicles of the computers
  Vehicles waiting_vehicles_;  // of a guest: to be chosen once he has a seat
  VehicleExchange vehicles_;
  // Who has been let in, and whether he has loaded this match. At the host everybody, himself too; at a
  // guest only the host.
  std::map<int, bool> peers_;
  Inbox inbox_;
  std::map<int, Time> pending_;  // connected, but not let in: until when they may be
  Door door_;
  std::map<int, Time> cutting_;  // when they are cut
  std::optional<Time> close_at_, room_until_, loading_until_;
  Time all_wait_since_ = 0;  // for each other: they are back from the last match
  Time watched_ = 0;         // the last frame
  Time listens_until_ = 0;   // after a standstill
  Dict announced_;           // at a guest: the match that comes next
  Limit matches_;            // that he has followed the host into
  Statistics statistics_;
  double since_measured_ = 0;  // s
};

}  // namespace tess
