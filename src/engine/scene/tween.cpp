#include "engine/scene/tween.hpp"

#include <cmath>
#include <deque>

#include "engine/scene/tree.hpp"

namespace tess {

double eased(Ease ease, double t) {
  switch (ease) {
    case Ease::LINEAR:
      return t;
    case Ease::SINE_IN_OUT:
      return 0.5 - 0.5 * std::cos(PI * t);
    case Ease::SINE_OUT:
      return std::sin(PI / 2 * t);
    case Ease::CUBIC_OUT:
      return 1 - std::pow(1 - t, 3);
  }
  return t;
}

// Steps that begin together form a group; a group begins when the one before has ended.
struct Tween::Run : detail::Aging {
  using Aging::Aging;
  struct Step {
    double length = 0;
    Ease ease = Ease::LINEAR;
    std::function<void(double)> show;
    bool over = false;
  };
  std::deque<std::deque<Step>> groups;  // a callback may add steps while its own still runs
  std::size_t current = 0;
  double passed = 0;  // since the current group began
  bool stopped = false, join_next = false;

  bool over() const { return stopped || current == groups.size(); }

  bool age(double seconds) override {
    passed += seconds;
    while (!over() && play()) {
    }
    return !over();
  }

  // True when the current group has ended and left time for the next.
  bool play() {
    double longest = 0;
    const std::size_t group = current;
    for (std::size_t i = 0; i < groups[group].size() && !stopped; ++i) {
      Step& step = groups[group][i];
      longest = std::max(longest, step.length);
      if (step.over) continue;
      const double t = step.length > 0 ? std::min(passed / step.length, 1.0) : 1.0;
      step.over = t == 1;
      if (step.show) step.show(t == 1 ? 1 : eased(step.ease, t));
    }
    if (stopped || passed < longest) return false;
    passed -= longest;
    ++current;
    return true;
  }
};

Tween::Tween(Object& owner) : run_(std::make_shared<Run>(&owner)) {
  if (auto* tree = SceneTree::current()) tree->add_tween(run_);
}

Tween& Tween::run(double seconds, std::function<void(double t)> show, Ease ease) {
  if (!run_->join_next || run_->groups.empty()) run_->groups.emplace_back();
  run_->join_next = false;
  run_->groups.back().push_back({seconds, ease, std::move(show)});
  return *this;
}

Tween& Tween::wait(double seconds) {
  return run(seconds, nullptr);
}

Tween& Tween::then(std::function<void()> call) {
  return run(0, [call = std::move(call)](double) { call(); });
}

Tween& Tween::together() {
  run_->join_next = true;
  return *this;
}

void Tween::stop() {
  if (run_) run_->stopped = true;
}

bool Tween::running() const {
  return run_ && run_->owner && !run_->over();
}

}  // namespace tess
