/*
 * Turns a room's summary into a record with one key for each field, the phase as its number;
 * told_room() reads all of these keys back except the port.
 */
#include "online/protocol/room_listing.hpp"

namespace tess {

Dict RoomSummary::record() const {
  return {{"name", name},
          {"version", version},
          {"mode", mode},
          {"map", map},
          {"host", host},
          {"port", port},
          {"players", players},
          {"capacity", capacity},
          {"fighters", fighters},
          {"observers", observers},
          {"battle_capacity", battle_capacity},
          {"ai", ai},
          {"phase", int(phase)},
          {"protected", is_protected},
          {"waiting", waiting},
          {"full", full}};
}

}  // namespace tess
