/*
 * Drives a scene through its frames: queued input first, then fixed steps, frame updates, timers
 * and tweens, queued calls, layout and drawing. Nodes are called from sorted lists, one for each
 * callback, which are put in order only when next needed. Handlers may change the tree at nearly
 * every point, so loops that call them work on copies, emptied lists or indices. Deleted objects
 * keep their memory until the tree's own Delivery rests at the end of the frame.
 */
#include "engine/scene/tree.hpp"

#include <algorithm>

#include "engine/scene/node3d.hpp"
#include "engine/scene/task.hpp"

namespace tess {

SceneTree::SceneTree()
    : top_(std::make_unique<Node>("Top")),
      frame_waits_(std::make_unique<detail::Waits>()),
      drawn_waits_(std::make_unique<detail::Waits>()) {
  current_ = this;
  top_->enter(*this);
  top_->set_up();
  auto services = std::make_unique<Node>("Services");
  services_ = services.get();
  top_->add(std::move(services));
}

SceneTree::~SceneTree() {
  // Nodes that end with top_ can still reach this tree through current(); it turns null only after
  // the last exit hook.
  current_ = this;
  top_.reset();
  calls_.clear();
  after_layout_.clear();
  timers_.clear();
  tweens_.clear();
  delivery_.rest();
  while (!exit_hooks_.empty()) {
    // Hooks run newest first, and each leaves the list before its call, so a hook may add another.
    auto hook = std::move(exit_hooks_.back());
    exit_hooks_.pop_back();
    hook();
  }
  current_ = nullptr;
}

// ---- One frame

void SceneTree::frame(double seconds) {
  current_ = this;  // there may be several
  seconds = std::max(seconds, 0.0);
  ++frames_;
  take_arriving();
  const std::uint64_t steps = steps_;
  run_steps(seconds);

  before_frame.emit(seconds);
  frame_waits_->beat();
  call_nodes(Node::FRAME, [=](Node& node) { node.frame(seconds); });
  age(timers_, seconds);
  age(tweens_, seconds);

  // Counts frames in which at least one step ran, however many there were.
  if (steps_ > steps) ++rounds_;

  // Calls queued from here on by layout, after_layout_ or drawing stay in calls_ until the next
  // frame.
  run_calls(calls_);
  if (stages.layout) stages.layout();
  run_calls(after_layout_);

  if (stages.draw) {
    before_draw.emit();
    stages.draw();
    ++drawn_frames_;
    frame_drawn.emit();
    drawn_waits_->beat();
  }
  delivery_.rest();
}

// Turns uneven frame times into steps of equal length. From an empty surplus, a frame of 2.5 STEP
// runs two steps, if most_steps_ allows, and leaves half a STEP, so step_share_ becomes 0.5.
void SceneTree::run_steps(double seconds) {
  surplus_ += seconds;
  const double due = STEP - 1e-9;  // sums of sixtieths fall short by a hair
  for (int count = 0; surplus_ >= due && count < most_steps_; ++count) {
    // due lies a hair below STEP, so the difference could come out slightly negative.
    surplus_ = std::max(surplus_ - STEP, 0.0);
    run_step();
  }
  // Still due here means that most_steps_ ended the loop. Whole steps are given up, so that one
  // long stall does not burden the following frames.
  if (surplus_ >= due) surplus_ = remainder(surplus_, STEP);
  step_share_ = clamp(surplus_ / STEP, 0, 1);
  ++moment_;
}

void SceneTree::run_step() {
  ++steps_;
  before_step.emit(STEP);
  call_nodes(Node::STEP, [](Node& node) { node.step(STEP); });
  if (stages.solve) stages.solve(STEP);
  // Runs after the solver, so that nodes remember the finished step. The loop goes over smoothed_
  // itself: remember_step() must not lead to set_smoothed().
  for (Node3D* node : smoothed_) node->remember_step();
  ++moment_;
}

void SceneTree::age(Agings& agings, double seconds) {
  // Taken out of the member first, so that timers and tweens started by age() do not disturb the
  // loop; they are appended below and age from the next frame on.
  std::vector<std::shared_ptr<detail::Aging>> standing = std::exchange(agings, {});
  std::erase_if(standing, [&](auto& aging) {
    if (!aging->owner) return true;
    // An owner that is no node has no mode of its own and follows the pause of the tree. What does
    // not run is kept without aging.
    const bool runs = aging->node ? aging->node->can_process() : !paused_;
    return runs && !aging->age(seconds);
  });
  standing.insert(standing.end(), agings.begin(), agings.end());  // started meanwhile
  agings = std::move(standing);
}

void SceneTree::run_calls(std::vector<Call>& calls) {
  for (std::size_t i = 0; i < calls.size(); ++i) {  // grows while it runs
    // Moved out before it runs, because a call that queues another may reallocate the vector.
    Call call = std::move(calls[i]);
    if (call.target) call.call();
  }
  calls.clear();
}

void SceneTree::add_call(const Handle<Object>& target, std::function<void()> call) {
  calls_.push_back({target, std::move(call)});
}

void detail::call_later(Object* target, std::function<void()> call) {
  if (auto* tree = SceneTree::current()) tree->add_call(target, std::move(call));
}

void SceneTree::set_paused(bool paused) {
  if (paused_ == paused) return;
  paused_ = paused;
  top_->walk([](Node& node) {
    if (node.running_ == Node::PAUSABLE) node.kind_processing();
  });
}

// ---- Who is called, in which order

void SceneTree::listen(Node& node, Node::Callback callback) {
  listeners_[callback].fresh.push_back(&node);
}

void SceneTree::forget(Node& node) {
  // A set bit in listed_ means that the node stands in that callback's list, either in fresh or in
  // sorted.
  for (int i = 0; i < 4; ++i) {
    if (!(node.listed_ >> i & 1)) continue;
    Listeners& list = listeners_[i];
    std::vector<Node*>& fresh = list.fresh;
    // Searched from the back, where the latest arrivals stand. next(newest).base() turns the
    // reverse iterator into a forward one to the same element.
    auto newest = std::find(fresh.rbegin(), fresh.rend(), &node);
    if (newest != fresh.rend())
      fresh.erase(std::next(newest).base());
    else
      std::erase(list.sorted, &node);
  }
  node.listed_ = 0;
  for (std::string& group : node.groups_) std::erase(groups_.find(group)->second, &node);
  if (node.is_3d_ && static_cast<Node3D&>(node).smoothed()) set_smoothed(static_cast<Node3D&>(node), false);
}

void SceneTree::order_changed() {
  // Only marks the lists, so many moves in a row cost one full sort at the next call.
  for (Listeners& list : listeners_) list.out_of_order = true;
}

// Services come first, then lower priorities, then tree order. Newcomers are sorted alone and
// merged in: priorities 3 5 with fresh 4 1 become 1 3 4 5. The merge needs both parts in order,
// hence the full sort before it.
void SceneTree::sort(Node::Callback callback) {
  auto before = [callback](const Node* a, const Node* b) {
    if (a->is_service_ != b->is_service_) return a->is_service_;
    const int first = a->priority(callback), second = b->priority(callback);
    return first != second ? first < second : a->stands_before(*b);
  };
  auto& [sorted, fresh, out_of_order] = listeners_[callback];
  if (out_of_order) std::sort(sorted.begin(), sorted.end(), before);
  out_of_order = false;
  if (fresh.empty()) return;
  std::sort(fresh.begin(), fresh.end(), before);
  const auto middle = sorted.insert(sorted.end(), fresh.begin(), fresh.end());
  std::inplace_merge(sorted.begin(), middle, sorted.end(), before);
  fresh.clear();
}

// Goes over a copy: who comes meanwhile is called the next time, who leaves is not.
// Input goes from the topmost node down.
template <class F>
void SceneTree::call_nodes(Node::Callback callback, F call) {
  sort(callback);
  std::vector<Node*>& sorted = listeners_[callback].sorted;
  // The shift binds first: callback 2 tests bit 4, which must be set in both on_ and used_.
  const auto wants = [=](const Node* node) { return node->on_ & node->used_ & 1 << callback; };
  bool some_idle = false;
  std::vector<Node*> nodes = sorted;
  if (callback >= Node::RAW_INPUT) std::reverse(nodes.begin(), nodes.end());
  for (Node* node : nodes) {
    if (node->tree_ == this && wants(node) && node->can_process()) call(*node);
    some_idle |= !wants(node);
  }
  if (!some_idle) return;
  // Nodes that no longer want the callback leave the list only after the loop, and their bit is
  // cleared to match. Asking again keeps one that was switched back on meanwhile.
  std::erase_if(sorted, [&](Node* node) {
    if (wants(node)) return false;
    node->listed_ &= ~(1 << callback);
    return true;
  });
}

void SceneTree::set_smoothed(Node3D& node, bool smoothed) {
  // Removing first keeps a node from standing in the list twice.
  std::erase(smoothed_, &node);
  if (smoothed) smoothed_.push_back(&node);
}

std::vector<Node*> SceneTree::group(std::string_view name) const {
  auto found = groups_.find(name);
  if (found == groups_.end()) return {};
  std::vector<Node*> members = found->second;
  std::sort(members.begin(), members.end(), [](auto* a, auto* b) { return a->stands_before(*b); });
  return members;
}

// ---- Input and notices

void SceneTree::send(InputEvent event) {
  arriving_.push_back([this, event = std::move(event)] { deliver(event); });
}

void SceneTree::send(Notice notice) {
  arriving_.push_back([this, notice] { notify(notice); });
}

void SceneTree::take_arriving() {
  // What is sent while these are delivered waits for the next frame.
  for (std::function<void()>& arrive : std::exchange(arriving_, {})) arrive();
}

bool SceneTree::deliver(InputEvent event) {
  dispatch(event);
  // Follows the dispatch, because only then is it known whether somebody took the touch. The
  // result speaks of the touch alone, not of the mouse event made from it.
  if (event.is_touch()) emulate_mouse(event);
  return event.handled;
}

void SceneTree::dispatch(InputEvent& event) {
  // Sees the event before anyone can mark it handled, so the held state misses nothing.
  held_.take(event);
  call_nodes(Node::RAW_INPUT, [&](Node& node) {
    if (!event.handled) node.raw_input(event);
  });
  if (!event.handled && stages.controls) stages.controls(event);
  if (event.handled) return;
  call_nodes(Node::LATE_INPUT, [&](Node& node) {
    if (!event.handled) node.late_input(event);
  });
}

// The first finger that nobody takes as a touch also moves and presses the mouse.
void SceneTree::emulate_mouse(const InputEvent& touch) {
  const bool down = touch.kind == InputEvent::TOUCH_DOWN;
  // The finger is chosen only when it goes down and kept until it goes up; -1 means none. If
  // finger 3 is chosen, finger 5 moves no mouse until 3 has been lifted and another finger goes
  // down.
  if (down && !touch.handled && mouse_finger_ < 0) mouse_finger_ = touch.finger;
  if (touch.finger != mouse_finger_) return;

  InputEvent mouse = touch.kind == InputEvent::TOUCH_DRAG ? motion_event(touch.at, touch.moved)
                                                          : mouse_event(touch.at, MouseButton::LEFT, down);
  mouse.emulated = true;
  mouse.cancelled = touch.cancelled;
  if (touch.kind == InputEvent::TOUCH_UP) mouse_finger_ = -1;
  dispatch(mouse);
}

void SceneTree::notify(Notice notice) {
  if (notice == Notice::FOCUS_LOST) held_.release_all();
  // Collected before anyone is told, since a notice may change the tree during the walk; nodes
  // that have left by their turn are skipped.
  std::vector<Node*> all;
  top_->walk([&](Node& node) { all.push_back(&node); });
  for (Node* node : all)
    if (node->tree_ == this) node->notice(notice);
}

}  // namespace tess
