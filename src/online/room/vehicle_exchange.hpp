#pragma once

// Vehicles on their way: whoever takes part in a match holds those of everybody before it begins.
// A guest sends his to the host, and the host sends each to all who lack it. What has come from
// elsewhere is checked before it is kept.

#include <deque>
#include <map>
#include <set>

#include "battle/formation.hpp"
#include "online/room/limit.hpp"
#include "online/room/room.hpp"

namespace tess {

class Session;

class VehicleExchange {
 public:
  explicit VehicleExchange(Session& session) : session_(&session) {}

  // ---- Those that are here, by the hashes of their designs

  Shared<PreparedVehicle> find(std::string_view hash) const;     // null: not here
  std::optional<VehicleChoice> add(const StoredVehicle& entry);  // none: too large to be sent

  // ---- To others

  void offer(const VehicleChoices& vehicles);  // a guest: what the host lacks of them
  void offer_again();                          // a guest: the host has refused one
  // The host: sends everybody what he lacks, and notes who has all.
  void supply(Room& room);

  // ---- From others

  void hear(int peer, const Value& design);
  bool acknowledged(int peer, const std::string& hash);  // whether that is news
  void forgotten(int peer, const std::string& hash);
  bool is_checking(int peer) const;  // something that he has sent
  void leave(int peer);
  void check_next();  // takes a while, so there is one a frame
  // The same for those that a match needs. False: all that have come are checked.
  bool check_for(const std::vector<Seat>& seats);

 private:
  using Time = std::int64_t;  // ms of the clock

  struct Stored {
    std::string hash;
    Bytes packed;
    Shared<PreparedVehicle> vehicle;
    std::size_t memory;  // bytes
  };
  struct Arrived {
    int peer;
    std::string hash, name;
    Bytes packed;
  };
  struct Partner {
    std::set<std::string, std::less<>> holds;       // hashes
    std::map<std::string, Time, std::less<>> sent;  // to him, and when
    Limit new_designs;                              // from him
    Time next_check = 0;
  };

  const Stored* stored(std::string_view hash) const;
  void keep(const std::string& hash, Bytes packed, const Shared<PreparedVehicle>& vehicle);
  void send(int peer, const VehicleChoice& vehicle);
  bool is_due(const Arrived& design);
  void check(std::deque<Arrived>::iterator design);
  void take(const Arrived& design);
  std::string accept(const Arrived& design);  // keeps it, or tells why not
  void refuse(int peer, const std::string& reason);
  bool make_space(std::size_t memory);
  void forget(const std::string& hash);

  Session* session_;
  Formation formation_;
  std::vector<Stored> stored_;       // the oldest first
  std::deque<Arrived> arrived_;      // to be checked
  std::map<int, Partner> partners_;  // at a guest only the host
};

}  // namespace tess
