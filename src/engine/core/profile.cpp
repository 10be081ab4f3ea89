/*
 * Keeps the open scopes of the running step on a stack: a closing scope books its time to its
 * section and reports it to the scope below, which subtracts it from its own.
 */
#include "engine/core/profile.hpp"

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
  return int(scopes.size()) - 1;
}

void close_scope(int section, int depth) {
  const auto at = std::size_t(depth);
  if (at >= scopes.size() || section < 0 || section >= SECTIONS) return;
  const std::int64_t elapsed = Clock::microseconds() - scopes[at].started;
  step.own[section] += elapsed - scopes[at].nested;
  step.inclusive[section] += elapsed;
  // Scopes still open above go too; their time was reported to none, so it stays in this one's own
  // time.
  scopes.resize(at);
  if (at > 0) scopes[at - 1].nested += elapsed;
}

}  // namespace tess::Profile
