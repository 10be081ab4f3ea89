#pragma once

// What a crew talks about: who says it, how urgent it is, and how often.

#include <optional>
#include <span>
#include <string_view>

#include "vehicle/crew/staffing.hpp"

namespace tess {

enum class Mood { CALM = 1, ALERT, TENSE, PANIC, CRITICAL };

struct CrewEvent {
  std::string_view name;
  std::optional<Duty> speaker;  // none: anybody
  int priority = 0;             // 0 … 3; from 2 on the music steps back
  Mood mood = Mood::CALM;
  double pause = 0;  // s after one of them until the next
};

}  // namespace tess

namespace tess::CrewEvents {

extern const std::span<const CrewEvent> EVENTS;
const CrewEvent* find(std::string_view name);  // also by its other names; null when there is none

inline constexpr std::string_view READY_CALLS[] = {"battle_ready", "driver_ready", "gunner_ready",
                                                   "loader_ready"};
bool is_ready_call(const CrewEvent& event);
bool is_varied(const CrewEvent& event);       // heard so often that its lines take turns
bool is_shot_result(const CrewEvent& event);  // takes the place of a remark about the shot
bool is_last_word(const CrewEvent& event);    // the only ones a wreck's crew still says

}  // namespace tess::CrewEvents
