/*
 * Runs coroutines stretch by stretch: a Sequence resumes its frame up to the next wait, and a
 * Waker remembers the number of that wait, so a late wake does nothing. The waits below leave
 * their Waker with the current tree, which wakes it when due. The coroutine's own end, stop() and
 * the end of the owner lead to finish(), which destroys the frame and passes the news to the
 * waiters.
 */
#include "engine/scene/task.hpp"

#include "engine/scene/tree.hpp"

namespace tess::detail {

// ---- Sequence

void Sequence::start(Object& owner, std::coroutine_handle<> frame) {
  frame_ = frame;
  owner_ = &owner;
  stopped_ = owner.gone();  // started by one that has just deleted itself
  if (!stopped_) owner.add_follower(*this);
  resume();
}

void Sequence::resume() {
  Delivery delivery;
  // Destroying the frame in finish() also drops the promise's share, perhaps the last one.
  std::shared_ptr<Sequence> self = shared_from_this();
  // Outdates earlier wakers: one made when wait_ became 2 no longer matches once this counts to 3.
  ++wait_;
  running_ = true;
  frame_.resume();
  running_ = false;
  finished_ = frame_.done();
  if (finished_ || stopped_) finish();
}

void Sequence::stop() {
  // A running frame must not be destroyed; the flag leaves that to resume(), at the next wait.
  stopped_ = true;
  if (frame_ && !running_) finish();
}

void Sequence::owner_gone() {
  owner_ = nullptr;
  stop();
}

void Sequence::finish() {
  std::shared_ptr<Sequence> self = shared_from_this();
  if (owner_) owner_->remove_follower(*this);
  owner_ = nullptr;
  // Emptied before the destruction, so that a stop() from a destructor inside the frame does not
  // finish twice.
  std::exchange(frame_, {}).destroy();
  for (Waker& waiter : std::exchange(waiters_, {}))
    if (finished_)
      waiter.wake();
    else if (Object* owner = waiter.owner())  // the world may be half taken down just now
      call_later(owner, [waiter] { waiter.wake(); });
}

// ---- Waker

bool Waker::waiting() const {
  std::shared_ptr<Sequence> sequence = sequence_.lock();
  return sequence && sequence->frame_ && !sequence->running_ && sequence->wait_ == wait_;
}

void Waker::wake() const {
  if (waiting()) sequence_.lock()->resume();
}

Object* Waker::owner() const {
  std::shared_ptr<Sequence> sequence = sequence_.lock();
  return sequence ? sequence->owner_ : nullptr;
}

// ---- Waits

void Waits::add(const Waker& waker, std::function<bool()> condition) {
  waits_.push_back({waker, std::move(condition)});
}

void Waits::beat() {
  Delivery delivery;
  // Waits that a woken sequence adds land in the emptied list and are heard at the next beat.
  for (Wait& wait : std::exchange(waits_, {})) {
    if (!wait.waker.waiting()) continue;
    if (!wait.condition || wait.condition())
      wait.waker.wake();
    else
      waits_.push_back(std::move(wait));
  }
}

void wait_frame(const Waker& waker) {
  SceneTree::current()->frame_waits().add(waker);
}

void wait_until(const Waker& waker, std::function<bool()> condition) {
  SceneTree::current()->frame_waits().add(waker, std::move(condition));
}

// With 10 frames drawn and 2 asked for, the wait is over when the count reaches 12.
void wait_drawn(const Waker& waker, int frames) {
  auto* tree = SceneTree::current();
  tree->drawn_waits().add(waker,
                          [=, end = tree->drawn_frames() + frames] { return tree->drawn_frames() >= end; });
}

void wait_seconds(const Waker& waker, double seconds) {
  struct Clock : Aging {
    using Aging::Aging;
    Waker waker;
    double left = 0;
    bool age(double passed) override {
      left -= passed;
      // Drops the clock early when the sequence has ended or already left this wait.
      if (left > 0) return waker.waiting();
      waker.wake();
      return false;
    }
  };
  auto clock = std::make_shared<Clock>(waker.owner());
  clock->waker = waker;
  clock->left = seconds;
  SceneTree::current()->add_timer(clock);
}

}  // namespace tess::detail
