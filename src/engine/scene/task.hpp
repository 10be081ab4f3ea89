#pragma once

// What takes several frames, written as one function: a coroutine.
//
//   Task Root::cover_and_switch(Handle<Screen> next) {
//     auto cover = show_cover();
//     co_await drawn_frames(2);
//     if (next) cover->free();
//   }
//
// It runs at once up to its first wait and belongs to the object whose method it is,
// else to the first object among its arguments. When that ends, the sequence ends
// with it, silently; one that deletes its own owner runs on to its next wait.
//
// Take arguments by value or as handles: a reference may be gone after a wait. For
// the same reason a lambda that waits captures nothing; give it arguments.
//
//   Task                 the caller may ignore it, keep it, or wait for it:
//   bool done = co_await task;                     false when it was ended early
//   TaskOf<std::string>                            with a result:
//   std::optional<std::string> name = co_await ask_name();

#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <tuple>
#include <vector>

#include "engine/scene/node.hpp"

namespace tess {

namespace detail {

class Sequence;

// Wakes one sequence from one wait; does nothing once that wait is over.
class Waker {
 public:
  Waker() = default;
  Waker(const std::shared_ptr<Sequence>& sequence, std::uint64_t wait) : sequence_(sequence), wait_(wait) {}
  void wake() const;
  bool waiting() const;
  Object* owner() const;

 private:
  std::weak_ptr<Sequence> sequence_;
  std::uint64_t wait_ = 0;
};

// The sequences that wait for one beat of the tree: a frame, a step, a drawn frame.
class Waits {
 public:
  void add(const Waker& waker, std::function<bool()> condition = {});  // no condition: the next beat
  void beat();

 private:
  struct Wait {
    Waker waker;
    std::function<bool()> condition;
  };
  std::vector<Wait> waits_;
};

class Sequence : public Follower, public std::enable_shared_from_this<Sequence> {
 public:
  virtual ~Sequence() = default;

  void start(Object& owner, std::coroutine_handle<> frame);
  void resume();
  void stop();
  bool over() const { return !frame_; }
  bool finished() const { return finished_; }  // came to its own end
  Waker begin_wait() { return Waker(shared_from_this(), ++wait_); }
  void add_waiter(const Waker& waiter) { waiters_.push_back(waiter); }

 private:
  friend class Waker;
  void owner_gone() override;
  void finish();

  std::coroutine_handle<> frame_;
  Object* owner_ = nullptr;
  std::vector<Waker> waiters_;
  std::uint64_t wait_ = 0;
  bool running_ = false, stopped_ = false, finished_ = false;
};

template <class T>
struct SequenceOf : Sequence {
  std::optional<T> result;
};

template <class First, class... Rest>
Object& owner_among(First& first, Rest&... rest) {
  if constexpr (std::is_base_of_v<Object, First>) {
    return first;
  } else {
    static_assert(sizeof...(Rest) > 0, "a sequence must be a method of an Object or take one by reference");
    return owner_among(rest...);
  }
}

template <class Kind>
class PromiseBase {
 public:
  template <class... Args>
  explicit PromiseBase(Args&... args) : owner_(owner_among(args...)) {}

  // The first stretch runs through resume() too, so that all stretches are alike.
  auto initial_suspend() {
    struct Start {
      PromiseBase& promise;
      bool await_ready() const { return false; }
      void await_suspend(std::coroutine_handle<> frame) {
        auto running = promise.sequence;  // the frame may be gone when start() returns
        running->start(promise.owner_, frame);
      }
      void await_resume() const {}
    };
    return Start{*this};
  }
  std::suspend_always final_suspend() noexcept { return {}; }
  void unhandled_exception() { std::terminate(); }

  std::shared_ptr<Kind> sequence = std::make_shared<Kind>();

 private:
  Object& owner_;
};

}  // namespace detail

class Task {
 public:
  struct promise_type : detail::PromiseBase<detail::Sequence> {
    using PromiseBase::PromiseBase;
    Task get_return_object() { return Task(sequence); }
    void return_void() {}
  };

  Task() = default;
  bool running() const { return sequence_ && !sequence_->over(); }
  void stop() {
    if (sequence_) sequence_->stop();
  }

  bool await_ready() const { return !running(); }
  template <class Promise>
  void await_suspend(std::coroutine_handle<Promise> frame) {
    sequence_->add_waiter(frame.promise().sequence->begin_wait());
  }
  bool await_resume() const { return sequence_ && sequence_->finished(); }

 private:
  explicit Task(std::shared_ptr<detail::Sequence> sequence) : sequence_(std::move(sequence)) {}
  std::shared_ptr<detail::Sequence> sequence_;
};

template <class T>
class TaskOf {
 public:
  struct promise_type : detail::PromiseBase<detail::SequenceOf<T>> {
    using detail::PromiseBase<detail::SequenceOf<T>>::PromiseBase;
    TaskOf get_return_object() { return TaskOf(this->sequence); }
    void return_value(T value) { this->sequence->result = std::move(value); }
  };

  TaskOf() = default;
  bool running() const { return sequence_ && !sequence_->over(); }
  void stop() {
    if (sequence_) sequence_->stop();
  }
  // Also readable without waiting; none while it runs or when it was ended early.
  std::optional<T> result() const { return running() || !sequence_ ? std::nullopt : sequence_->result; }

  bool await_ready() const { return !running(); }
  template <class Promise>
  void await_suspend(std::coroutine_handle<Promise> frame) {
    sequence_->add_waiter(frame.promise().sequence->begin_wait());
  }
  std::optional<T> await_resume() const { return result(); }

 private:
  explicit TaskOf(std::shared_ptr<detail::SequenceOf<T>> sequence) : sequence_(std::move(sequence)) {}
  std::shared_ptr<detail::SequenceOf<T>> sequence_;
};

// ---- What a sequence can wait for

namespace detail {

template <class Register>
struct Wait {
  Register with;
  bool ready = false;
  bool await_ready() const { return ready; }
  template <class Promise>
  void await_suspend(std::coroutine_handle<Promise> frame) {
    with(frame.promise().sequence->begin_wait());
  }
  void await_resume() const {}
};
template <class Register>
Wait(Register, bool) -> Wait<Register>;

void wait_frame(const Waker& waker);
void wait_drawn(const Waker& waker, int frames);
void wait_seconds(const Waker& waker, double seconds);
void wait_until(const Waker& waker, std::function<bool()> condition);

template <class... Args>
class SignalWait {
 public:
  explicit SignalWait(Signal<Args...>& signal) : signal_(signal) {}
  SignalWait(const SignalWait&) = delete;
  ~SignalWait() { connection_.disconnect(); }

  bool await_ready() const { return false; }
  template <class Promise>
  void await_suspend(std::coroutine_handle<Promise> frame) {
    connection_ = signal_.connect([this, waker = frame.promise().sequence->begin_wait()](Args... args) {
      values_.emplace(args...);
      waker.wake();
    });
    connection_.once();
  }
  auto await_resume() {
    if constexpr (sizeof...(Args) == 1)
      return std::get<0>(std::move(*values_));
    else if constexpr (sizeof...(Args) > 1)
      return std::move(*values_);
  }

 private:
  Signal<Args...>& signal_;
  Connection connection_;
  std::optional<std::tuple<std::decay_t<Args>...>> values_;
};

}  // namespace detail

// The next frame, before its updates. Goes on while the tree is paused, as drawn_frames() does.
inline auto next_frame() {
  return detail::Wait{[](const detail::Waker& waker) { detail::wait_frame(waker); }, false};
}
// Until so many more frames have been drawn: never on a headless display, ask headless() first.
inline auto drawn_frames(int frames) {
  return detail::Wait{[=](const detail::Waker& waker) { detail::wait_drawn(waker, frames); }, frames <= 0};
}
// Time counts while the owner can process.
inline auto seconds(double length) {
  return detail::Wait{[=](const detail::Waker& waker) { detail::wait_seconds(waker, length); }, false};
}
// Asked now and then once a frame.
template <class Condition>
auto until(Condition condition) {
  const bool now = condition();
  return detail::Wait{[=](const detail::Waker& waker) { detail::wait_until(waker, condition); }, now};
}

// auto angle = co_await table.stopped;   Never goes on when the sender is gone first.
template <class... Args>
detail::SignalWait<Args...> operator co_await(Signal<Args...>& signal) {
  return detail::SignalWait<Args...>(signal);
}

}  // namespace tess
