#pragma once

// The clocks of the game. Tests hold them still and turn them by hand.

#include <cstdint>
#include <string>

namespace tess {

namespace Clock {

std::int64_t microseconds();  // since the program started, never backward
std::int64_t milliseconds();

std::int64_t unix_seconds();
double unix_time();  // with fraction

struct Calendar {
  int year = 1970, month = 1, day = 1;  // from 1
  int hour = 0, minute = 0, second = 0;
  int offset_minutes = 0;  // of the time zone, east of Greenwich positive
};
Calendar local(double unix_time);
Calendar utc(double unix_time);
std::string text(const Calendar& time);  // "2026-11-22 18:05:09"

}  // namespace Clock

// While one lives, time passes only by advance().
class HeldClock {
 public:
  explicit HeldClock(double unix_time = 1'800'000'000, int offset_minutes = 0);
  ~HeldClock();
  HeldClock(const HeldClock&) = delete;
  HeldClock& operator=(const HeldClock&) = delete;
  void advance(double seconds);
};

}  // namespace tess
