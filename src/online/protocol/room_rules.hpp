#pragma once

// What a room is like: the rules that its host sets, and the phases it goes through.

#include <string>

#include "battle/battle_kind.hpp"
#include "engine/core/kind_table.hpp"

namespace tess {

enum class RoomPhase { ROOM, LOADING, BATTLE, RESULTS };  // their numbers travel

inline constexpr PerKind<RoomPhase, const char*> ROOM_STATES({"等待玩家", "正在加载", "战斗进行中",
                                                              "战后结算"});
inline constexpr const char* START_OPTIONS[] = {"未满员可开始", "所有可用席位满员", "AI 补齐后开始"};
inline constexpr int START_WHEN_FULL = 1, START_FILLED_UP = 2;  // of these

inline constexpr int MAX_CONNECTIONS = 10;  // people in a room, the host and observers too
inline constexpr int OBSERVER_SEAT = -1;
inline constexpr int RANDOM_ENVIRONMENT = -1;          // weather or time of day left to chance
inline constexpr int TEAM_GAME = 0, FREE_FOR_ALL = 1;  // modes: two teams of three, four on their own

struct RoomRules {
  static constexpr int SHORTEST_BATTLE = 60, LONGEST_BATTLE = 1800;  // s

  std::string name = "装甲对战";
  std::string password;   // stays with the host
  bool is_public = true;  // answers players who look for rooms on the local network
  BattleKind battle;      // as it is: the plan of a match takes it over
  std::string map = "town";
  int weather = RANDOM_ENVIRONMENT;  // WeatherKind
  int moment = RANDOM_ENVIRONMENT;   // TimeOfDay
  bool allow_observers = true;       // otherwise only the host may watch
  int respawns = 1;                  // a player's sorties after the first
  int start = 0;                     // index of START_OPTIONS

  int mode() const { return battle.free_for_all ? FREE_FOR_ALL : TEAM_GAME; }
  bool operator==(const RoomRules&) const = default;
};

}  // namespace tess
