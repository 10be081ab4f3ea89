#pragma once

// Timers follow the mode of their owner: what stands still does not age.

#include "engine/scene/node.hpp"

namespace tess {

// A child that dies with its owner. Works while in the tree.
//
//   auto& poll = add<Timer>("Poll");
//   poll.ended.connect(this, &Frame::look_for_cutouts);
//   poll.repeat(0.24);
class Timer : public Node {
 public:
  Signal<> ended;  // each time when repeating

  using Node::Node;
  ~Timer() override;

  void start(double seconds);   // once; again means from the beginning
  void repeat(double seconds);  // at most once a frame
  void stop();
  bool stopped() const;

 private:
  struct Clock;
  void run(double seconds, bool repeats);
  std::shared_ptr<Clock> clock_;
};

namespace detail {
void after(double seconds, Object* target, std::function<void()> call);
}

// One call later on, forgotten when the target goes:  after(0.06, this, &Gate::close);
template <class T, class F, class... Bound>
void after(double seconds, T* target, F function, Bound... bound) {
  detail::after(seconds, target, detail::bind(target, function, std::move(bound)...));
}

}  // namespace tess
