#pragma once

// Rooms as those outside see them: what a room tells of itself, and what stands in a list.

#include <cstdint>
#include <string>

#include "engine/core/value.hpp"
#include "online/protocol/room_rules.hpp"

namespace tess {

// What a room tells of itself.
struct RoomSummary {
  std::string name, version;
  int mode = 0;
  std::string map, host;  // names, for people
  int port = 0;
  int players = 0, capacity = MAX_CONNECTIONS;  // people, observers too
  int fighters = 0, observers = 0, battle_capacity = 0, ai = 0;
  RoomPhase phase = RoomPhase::ROOM;
  bool is_protected = false;  // by a password
  bool waiting = false;       // for somebody to get ready
  bool full = false;

  Dict record() const;
  bool operator==(const RoomSummary&) const = default;
};

// Where a way to a room comes from.
enum class RoomSource { TYPED, SHARED, LOCAL, PUBLIC, FAVORITE, RECENT, OWN };
inline constexpr PerKind<RoomSource, std::string_view> ROOM_SOURCES({"直接连接", "分享信息", "局域网",
                                                                     "公共房间", "收藏", "最近连接",
                                                                     "房主托管"});

// A room in a list: found on the local network, in the public directory, or saved.
struct RoomEntry {
  std::string address;
  int port = 0;
  std::string relay;  // of a public room: the number under which the relay knows it
  std::string name, host, version, map;
  RoomSource source{};
  int mode = 0, phase = 0, ai = 0, capacity = 0;
  int players = -1;                                         // unknown of saved rooms
  int fighters = -1, observers = -1, battle_capacity = -1;  // -1: not told
  bool is_protected = false, waiting = false, full = false;
  int round_trip = -1;    // ms, of rooms on the local network
  std::int64_t seen = 0;  // ms of the clock, likewise

  bool operator==(const RoomEntry&) const = default;
};

}  // namespace tess
