/*
 * Gives a room's rules and its summary as dictionaries, under the keys that rules() and
 * told_room() look up.
 */
#include "online/room.hpp"

namespace tess {

// The password has no entry, so whoever receives this record doesn't learn it.
Dict RoomRules::published() const {
  return {{"name", name},
          {"public", is_public},
          {"mode", mode},
          {"map", map},
          {"weather", weather},
          {"moment", moment},
          {"allow_observers", allow_observers},
          {"points", points},
          {"seconds", seconds},
          {"respawns", respawns},
          {"start", start}};
}

// The phase goes out as a plain number, so reordering RoomPhase would change its meaning for
// readers.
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
