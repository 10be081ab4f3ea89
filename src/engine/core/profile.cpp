#include "engine/core/profile.hpp"

#include <algorithm>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "engine/core/clock.hpp"

namespace tess::Profile {

bool measuring = false;

namespace {

struct Open {
  std::int64_t started, nested;
};

Step step;
std::int64_t step_started = 0;
std::vector<Open> scopes;  // keeps its memory from step to step

std::map<std::string, Times, std::less<>>& timers() {
  static std::map<std::string, Times, std::less<>> all;
  return all;
}

}  // namespace

void start_step() {
  step = {};
  scopes.clear();
  step_started = Clock::microseconds();
  measuring = true;
}

std::optional<Step> finish_step() {
  if (!std::exchange(measuring, false)) return std::nullopt;
  step.duration = Clock::microseconds() - step_started;
  return step;
}

int open_scope() {
  scopes.push_back({Clock::microseconds(), 0});
  return static_cast<int>(scopes.size()) - 1;
}

void close_scope(int section, int depth) {
  const auto at = static_cast<std::size_t>(depth);
  if (at >= scopes.size() || section < 0 || section >= SECTIONS) return;
  const std::int64_t elapsed = Clock::microseconds() - scopes[at].started;
  step.own[static_cast<std::size_t>(section)] += elapsed - scopes[at].nested;
  step.inclusive[static_cast<std::size_t>(section)] += elapsed;
  scopes.resize(at);
  if (at > 0) scopes[at - 1].nested += elapsed;
}

Times times(const char* name) {
  const auto known = timers().find(name);
  return known == timers().end() ? Times() : known->second;
}

Timer::Timer(const char* name) : name_(name), started_(Clock::microseconds()) {}

Timer::~Timer() {
  const std::int64_t elapsed = Clock::microseconds() - started_;
  Times& times = timers()[name_];
  ++times.calls;
  times.last = elapsed;
  times.longest = std::max(times.longest, elapsed);
  times.sum += elapsed;
}

}  // namespace tess::Profile
