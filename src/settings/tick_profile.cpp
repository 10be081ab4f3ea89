/*
 * Gathers the timings of physics steps and logs their statistics one window at a time. enable()
 * connects to two signals of the tree: the one before a step closes the previous step and starts
 * the next, and the one before a frame closes a step that is still open. Once WINDOW steps are
 * there, print_report() logs them and empties the list. report() only reads, so it can also be
 * asked for a window that is still filling.
 */
#include "settings/tick_profile.hpp"

#include <algorithm>
#include <vector>

#include "engine/core/log.hpp"
#include "engine/scene/tree.hpp"

namespace tess::TickProfile {

namespace {

std::vector<Profile::Step> steps;
int window = 0;  // the last one printed

void finish_step() {
  const std::optional<Profile::Step> step = Profile::finish_step();
  // A signal can come with no step open, as before the very first one; there is nothing to add
  // then.
  if (!step) return;
  steps.push_back(*step);
  if (steps.size() >= WINDOW) print_report();
}

struct Statistics {
  double mean = 0, p95 = 0;  // ms
  Dict record() const { return {{"mean_ms", mean}, {"p95_ms", p95}}; }
};

// Reads microseconds from each step and returns milliseconds. There must be at least one step, for
// the mean divides by their number; report() sees to that.
template <class F>
Statistics statistics(F&& microseconds) {
  std::vector<std::int64_t> values;
  double sum = 0;
  for (const Profile::Step& step : steps) {
    values.push_back(microseconds(step));
    sum += double(values.back());
  }
  std::ranges::sort(values);
  // The index is cut to a whole number: for 120 values, 119 × 0.95 = 113.05 gives index 113.
  const auto at = std::size_t(double(values.size() - 1) * 0.95);
  return {sum / double(values.size()) / 1000, double(values[at]) * 0.001};
}

}  // namespace

void enable(SceneTree& tree) {
  steps.reserve(WINDOW);
  clear();
  window = 0;
  tree.before_step.connect([] {
    finish_step();
    Profile::start_step();
  });
  tree.before_frame.connect([] { finish_step(); });
}

Dict report() {
  if (steps.empty()) return {};
  const Statistics whole = statistics([](const Profile::Step& step) { return step.duration; });
  // Adds up the own times, since inclusive ones would count nested sections twice. What no section
  // claims remains, at least 0.
  const Statistics rest = statistics([](const Profile::Step& step) {
    std::int64_t own = 0;
    for (const std::int64_t time : step.own) own += time;
    return std::max<std::int64_t>(0, step.duration - own);
  });
  Dict sections;
  for (int i = 0; i < int(NAMES.size()); ++i) {
    const Statistics own = statistics([i](const Profile::Step& step) { return step.own[i]; });
    const Statistics all = statistics([i](const Profile::Step& step) { return step.inclusive[i]; });
    // The floor of 0.001 ms keeps the division from zero when the steps took no measurable time.
    const double share = 100 * own.mean / std::max(0.001, whole.mean);
    sections.set(NAMES[Section(i)],
                 Dict{{"self", own.record()}, {"inclusive", all.record()}, {"share_pct", share}});
  }
  return {{"ticks", steps.size()},
          {"tick_window", whole.record()},
          {"unattributed", rest.record()},
          {"sections", sections}};
}

void print_report() {
  Dict all = report();
  if (all.empty()) return;
  // Counted only when there is something to log. The number ties the lines of the sections to
  // their summary.
  all.set("window", ++window);
  Log::record("PHYS_TICK", all.without({"sections"}));
  for (const char* name : NAMES) {
    Dict line = all.dict("sections").dict(name);
    line.set("window", window);
    line.set("section", name);
    Log::record("PHYS_TICK", line);
  }
  clear();
}

void clear() {
  steps.clear();
}

}  // namespace tess::TickProfile
