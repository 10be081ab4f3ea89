#pragma once

// Rooms, as their host keeps them and as others see them.

#include <cstdint>
#include <string>

#include "engine/core/value.hpp"

namespace tess {

enum class RoomPhase { ROOM, LOADING, BATTLE, RESULTS };  // their numbers travel

inline constexpr const char* ROOM_STATES[] = {"等待玩家", "正在加载", "战斗进行中", "战后结算"};
inline constexpr const char* START_OPTIONS[] = {"未满员可开始", "所有可用席位满员", "AI 补齐后开始"};

inline constexpr int MAX_CONNECTIONS = 10;  // people in a room, the host and observers too
inline constexpr int OBSERVER_SEAT = -1;
inline constexpr int RANDOM_ENVIRONMENT = -1;          // weather or time of day left to chance
inline constexpr int TEAM_GAME = 0, FREE_FOR_ALL = 1;  // modes: two teams of three, four on their own

struct RoomRules {
  std::string name = "装甲对战";
  std::string password;   // stays with the host
  bool is_public = true;  // answers players who look for rooms on the local network
  int mode = TEAM_GAME;
  std::string map = "town";
  int weather = RANDOM_ENVIRONMENT;  // WeatherKind
  int moment = RANDOM_ENVIRONMENT;   // TimeOfDay
  bool allow_observers = true;       // otherwise only the host may watch
  int points = 1;                    // to be captured; 0: to the last vehicle
  int seconds = 900;                 // of battle
  int respawns = 1;                  // a player's sorties after the first
  int start = 0;                     // index of START_OPTIONS

  Dict published() const;  // for the guests: all but the password
  bool operator==(const RoomRules&) const = default;
};

// What a room tells of itself to those outside.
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

// A room in a list: found on the local network, in the public directory, or saved.
struct RoomEntry {
  std::string address;
  int port = 0;
  std::string relay;  // of a public room: the number under which the relay knows it
  std::string name, host, version, map, source;
  int mode = 0, phase = 0, ai = 0, capacity = 0;
  int players = -1;                                         // unknown of saved rooms
  int fighters = -1, observers = -1, battle_capacity = -1;  // -1: not told
  bool is_protected = false, waiting = false, full = false;
  int round_trip = -1;    // ms, of rooms on the local network
  std::int64_t seen = 0;  // ms of the clock, likewise

  bool operator==(const RoomEntry&) const = default;
};

}  // namespace tess
