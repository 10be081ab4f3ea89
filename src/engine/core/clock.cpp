/*
 * Tells the time since the start, Unix time and calendar dates, from the system's clocks or from
 * values held still. While holding is set, microseconds(), unix_time() and local() answer from
 * held, and what builds on them follows. Both are plain globals without a lock, so a HeldClock
 * must not be made, advanced or ended while another thread asks for the time.
 */
#include "engine/core/clock.hpp"

#include <chrono>
#include <cmath>
#include <ctime>

#include "engine/core/text.hpp"

namespace tess {
namespace {

struct Held {
  std::int64_t microseconds;
  double unix_time;
  int offset_minutes;
};
Held held;
bool holding = false;

std::chrono::steady_clock::time_point start() {
  static const std::chrono::steady_clock::time_point time = std::chrono::steady_clock::now();
  return time;
}
// Fixes the starting point during static initialisation. Code that asks even earlier is served
// too, because start() sets the time at its first call.
[[maybe_unused]] const std::chrono::steady_clock::time_point BEFORE_MAIN = start();

// std::tm counts years from 1900 and months from 0: 126 and 10 mean November 2026.
Clock::Calendar calendar(const std::tm& t, int offset_minutes) {
  return {t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min, t.tm_sec, offset_minutes};
}

std::time_t whole_seconds(double unix_time) {
  // Beyond the year 9999 calendars stop making sense, and the system may refuse.
  const double last = 253'402'300'799.0;
  // Times before 1970 count as 0, and so do NaN and the infinities, whose conversion to an integer
  // would be undefined.
  return std::isfinite(unix_time) ? std::time_t(std::floor(std::fmin(std::fmax(unix_time, 0), last))) : 0;
}

}  // namespace

namespace Clock {

std::int64_t microseconds() {
  if (holding) return held.microseconds;
  const auto passed = std::chrono::steady_clock::now() - start();
  return std::chrono::duration_cast<std::chrono::microseconds>(passed).count();
}

std::int64_t milliseconds() {
  return microseconds() / 1000;
}

std::int64_t unix_seconds() {
  return std::int64_t(std::floor(unix_time()));
}

double unix_time() {
  if (holding) return held.unix_time;
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  return std::chrono::duration<double>(now).count();
}

Calendar local(double unix_time) {
  if (holding) {
    // Local time is computed as UTC moved by the offset, 7200 seconds for 120 minutes. As utc()
    // reports offset 0, the real one is entered afterwards.
    Calendar result = utc(unix_time + held.offset_minutes * 60);
    result.offset_minutes = held.offset_minutes;
    return result;
  }
  const std::time_t seconds = whole_seconds(unix_time);
  std::tm parts{};
  localtime_r(&seconds, &parts);
  return calendar(parts, int(parts.tm_gmtoff / 60));
}

Calendar utc(double unix_time) {
  const std::time_t seconds = whole_seconds(unix_time);
  std::tm parts{};
  gmtime_r(&seconds, &parts);
  return calendar(parts, 0);
}

std::string text(const Calendar& t) {
  return Text::format("%04d-%02d-%02d %02d:%02d:%02d", t.year, t.month, t.day, t.hour, t.minute, t.second);
}

}  // namespace Clock

// Only one may live at a time, since the end of any one releases the clock.
HeldClock::HeldClock(double unix_time, int offset_minutes) {
  // Read before holding is set, so that the held time goes on from the time really passed.
  held = {Clock::microseconds(), unix_time, offset_minutes};
  holding = true;
}

HeldClock::~HeldClock() {
  holding = false;
}

void HeldClock::advance(double seconds) {
  held.microseconds += std::llround(seconds * 1e6);
  held.unix_time += seconds;
}

}  // namespace tess
