#pragma once

// The tree of all living nodes (the scene graph) and the order of events in a frame. One stands at a time.
//
// One frame:
//    1. input and notices
//    2. fixed time steps, 60 a second: before_step; step() of the nodes; the solver, contacts, triggers
//    3. before_frame; sequences that wait for the next frame or for a condition
//    4. frame() of the nodes; timers and waits in seconds; tweens
//    5. calls queued with call_later
//    6. layout of the controls, then the calls queued with after_layout
//    7. drawing, then frame_drawn

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/input.hpp"
#include "engine/scene/node.hpp"

namespace tess {

// What other rooms plug into the frame. Unset ones are skipped.
struct Stages {
  std::function<void(double seconds)> solve;        // one run of the body solver, its contacts and triggers
  std::function<void(InputEvent& event)> controls;  // between raw_input and late_input
  std::function<void()> layout;                     // until nothing is out of place
  std::function<void()> draw;                       // none on a headless display
};

namespace detail {

class Waker;
class Waits;

// What ages with the frames of its owner: a timer, a wait, a tween.
struct Aging {
  explicit Aging(Object* who) : owner(who), node(dynamic_cast<Node*>(who)) {}
  virtual ~Aging() = default;
  virtual bool age(double seconds) = 0;  // false when it is over

  Handle<Object> owner;
  Node* node;  // the owner, when it is a node: its mode decides
};

}  // namespace detail

class Node3D;

class SceneTree {
 public:
  static constexpr int STEPS_PER_SECOND = 60;
  static constexpr double STEP = 1.0 / STEPS_PER_SECOND;

  SceneTree();
  ~SceneTree();  // frees all nodes, then runs the exit hooks, the last added first
  SceneTree(const SceneTree&) = delete;
  SceneTree& operator=(const SceneTree&) = delete;
  static SceneTree* current() { return current_; }

  // ---- Nodes

  Node& top() { return *top_; }  // above all others; the game's root is a child of it
  template <class T, class... Args>
  T& add(std::string_view name = {}, Args&&... args) {
    return top_->add<T>(name, std::forward<Args>(args)...);
  }

  // Services stand beside the root for the whole run and work before every other node.
  template <class T, class... Args>
  T& add_service(std::string_view name, Args&&... args) {
    return services_->add<T>(name, std::forward<Args>(args)...);
  }
  template <class T>
  T* service(std::string_view name) const {
    return services_->child<T>(name);
  }

  std::vector<Node*> group(std::string_view name) const;  // in tree order

  // ---- Time

  void frame(double seconds);  // one whole frame; never from inside a callback
  std::uint64_t frames() const { return frames_; }
  std::uint64_t steps() const { return steps_; }
  std::uint64_t drawn_frames() const { return drawn_frames_; }
  std::uint64_t rounds() const { return rounds_; }  // from 1; a new one after each frame that had a step
  int most_steps() const { return most_steps_; }    // per frame; time beyond them is dropped
  void set_most_steps(int steps) { most_steps_ = steps; }
  double step_share() const { return step_share_; }  // 0 … 1: how far drawing is past the last step

  void set_paused(bool paused);
  bool paused() const { return paused_; }

  // ---- Input and notices

  void send(InputEvent event);     // arrives at the start of the next frame
  void send(Notice notice);        // likewise, in the order of sending
  bool deliver(InputEvent event);  // arrives now; true when it was handled
  void notify(Notice notice);      // now, to every node
  const HeldInput& input() const { return held_; }

  // ---- Hooks

  Stages stages;
  Signal<double> before_step, before_frame;
  Signal<> before_draw;  // pictures that the frame will show are made now
  Signal<> frame_drawn;  // neither comes when headless()
  bool headless() const { return !stages.draw; }

  template <class T, class F, class... Bound>
  void after_layout(T* target, F function, Bound... bound) {
    after_layout_.push_back({target, detail::bind(target, function, std::move(bound)...)});
  }
  void at_exit(std::function<void()> hook) { exit_hooks_.push_back(std::move(hook)); }

  // ---- For the engine: what timers, tweens, sequences and smoothed nodes are made of

  void add_call(const Handle<Object>& target, std::function<void()> call);
  void add_timer(std::shared_ptr<detail::Aging> timer) { timers_.push_back(std::move(timer)); }
  void add_tween(std::shared_ptr<detail::Aging> tween) { tweens_.push_back(std::move(tween)); }
  detail::Waits& frame_waits() { return *frame_waits_; }
  detail::Waits& drawn_waits() { return *drawn_waits_; }
  void set_smoothed(Node3D& node, bool smoothed);
  std::uint64_t moment() const { return moment_; }  // grows whenever drawn poses change

 private:
  friend class Node;

  struct Call {
    Handle<Object> target;
    std::function<void()> call;
  };
  // The nodes that want one kind of callback, in the order of calling.
  struct Listeners {
    std::vector<Node*> sorted, fresh;
    bool out_of_order = false;
  };
  using Agings = std::vector<std::shared_ptr<detail::Aging>>;

  void take_arriving();
  void dispatch(InputEvent& event);
  void emulate_mouse(const InputEvent& touch);
  void run_steps(double seconds);
  void run_step();
  void age(Agings& agings, double seconds);
  void run_calls(std::vector<Call>& calls);

  void listen(Node& node, Node::Callback callback);
  void forget(Node& node);
  void order_changed();
  void sort(Node::Callback callback);
  template <class F>
  void call_nodes(Node::Callback callback, F call);

  static inline SceneTree* current_ = nullptr;

  Delivery delivery_;  // what is deleted during a frame stands to its end
  std::unique_ptr<Node> top_;
  Node* services_ = nullptr;
  Listeners listeners_[4];
  std::map<std::string, std::vector<Node*>, std::less<>> groups_;
  std::vector<Node3D*> smoothed_;
  std::vector<Call> calls_, after_layout_;
  std::unique_ptr<detail::Waits> frame_waits_, drawn_waits_;
  Agings timers_, tweens_;
  std::vector<std::function<void()>> arriving_;  // input and notices, in the order of sending
  std::vector<std::function<void()>> exit_hooks_;
  HeldInput held_;
  int mouse_finger_ = -1;  // the finger that also acts as the mouse
  std::uint64_t frames_ = 0, steps_ = 0, drawn_frames_ = 0, rounds_ = 1, moment_ = 0;
  double surplus_ = 0, step_share_ = 1;
  int most_steps_ = 8;
  bool paused_ = false;
};

}  // namespace tess
