/*
 * Counts time down in clocks that the tree ages once a frame and drops as soon as age() returns
 * false. A Timer shares its clock with the tree and ends it through the running flag, never by
 * removing it from the list.
 */
#include "engine/scene/timer.hpp"

#include "engine/scene/tree.hpp"

namespace tess {

struct Timer::Clock : detail::Aging {
  using Aging::Aging;
  double every = 0, left = 0;
  bool repeats = false, running = true;

  bool age(double seconds) override {
    if (!running) return false;
    left -= seconds;
    if (left > 0) return true;
    // Overshoot counts toward the next round: with every 0.24 and left at -0.04, 0.20 remain. A
    // frame longer than a whole round still emits once.
    if (repeats)
      left = std::max(left + every, 0.0);
    else
      running = false;
    // Comes last, because a listener may stop, restart or delete the timer; each clears running on
    // this clock, which is then dropped.
    static_cast<Timer*>(node)->ended.emit();
    return running;
  }
};

Timer::~Timer() {
  stop();
}

void Timer::start(double seconds) {
  run(seconds, false);
}

void Timer::repeat(double seconds) {
  run(seconds, true);
}

void Timer::run(double seconds, bool repeats) {
  stop();
  clock_ = std::make_shared<Clock>(this);
  clock_->every = clock_->left = seconds;
  clock_->repeats = repeats;
  if (auto* tree = SceneTree::current()) tree->add_timer(clock_);
}

void Timer::stop() {
  if (clock_) clock_->running = false;
}

bool Timer::stopped() const {
  return !clock_ || !clock_->running;
}

void detail::after(double seconds, Object* target, std::function<void()> call) {
  struct Delay : Aging {
    using Aging::Aging;
    double left = 0;
    std::function<void()> call;
    bool age(double passed) override {
      left -= passed;
      if (left > 0) return true;
      call();
      return false;
    }
  };
  // The target is the owner here, so the tree drops the delay uncalled once the target is gone.
  auto delay = std::make_shared<Delay>(target);
  delay->left = seconds;
  delay->call = std::move(call);
  if (auto* tree = SceneTree::current()) tree->add_timer(delay);
}

}  // namespace tess
