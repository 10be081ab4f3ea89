/*
 * Plays the part of a user on a node tree and lets the caller look at the result. The input
 * methods build events and hand them to send(), which gives each to the tree and then runs a
 * frame, so its effects are there when the call returns. Look-ups go through the interface's
 * controls, and the places they yield feed click() and tap(). The finger methods share fingers_,
 * where each finger's last place is kept between touch(), drag() and lift().
 */
#include "engine/ui/stage.hpp"

#include <cmath>

#include "engine/core/log.hpp"
#include "engine/render/gpu.hpp"

namespace tess {

namespace {

constexpr Vec2 NOWHERE{-1000, -1000};

}  // namespace

Stage::Stage(int width, int height, Window::Kind kind) {
  if (std::string problem = window_.open({.width = width, .height = height, .kind = kind});
      !problem.empty()) {
    // A window that fails to open is opened again as a headless one, so the stage still runs;
    // picture() then gives an empty image.
    Log::error_once("stage", "no pictures: " + problem);
    window_.open({.width = width, .height = height, .kind = Window::Kind::HEADLESS});
  }
  if (!window_.headless()) Gpu::start();
  tree_ = std::make_unique<SceneTree>();
  interface_ = std::make_unique<Interface>(*tree_, window_);
}

Stage::~Stage() {
  // The nodes go first, while the interface still stands. The interface was given a reference to
  // the tree, so it goes before the tree.
  tree_->top().free_children();
  interface_.reset();
  tree_.reset();
  Gpu::stop();
}

void Stage::resize(int width, int height) {
  window_.resize(width, height);
  tree_->notify(Notice::RESIZED);
}

void Stage::frames(int count) {
  for (int i = 0; i < count; ++i) tree_->frame(SceneTree::STEP);
}

void Stage::seconds(double seconds) {
  // Rounded up, so that the time is never cut short: at sixty frames a second, 0.02 s is 1.2
  // frames and two are run.
  frames(int(std::ceil(seconds / SceneTree::STEP)));
}

Image Stage::picture() {
  if (window_.headless()) return {};
  const Vec2 size = window_.size();
  return read_window(int(size.x), int(size.y));
}

bool Stage::save(const std::string& path) {
  return picture().save_png(path);
}

// ---- Finding

Control* Stage::find(std::string_view what) const {
  Control* found = nullptr;
  // A later match replaces an earlier one. As tops() is in drawing order, a match in a dialog in
  // front wins over one behind it.
  auto look = [&](Control& control) {
    if (!control.visible_in_tree()) return;
    if (control.name() == what || control.text() == what || control.spoken_name() == what) found = &control;
  };
  for (Control* top : interface_->tops()) {
    look(*top);
    top->walk([&](Node& node) {
      // A visible floating control is among the tops itself. Taken here as well, it would count at
      // its parent's place in the order.
      if (auto* control = dynamic_cast<Control*>(&node); control && !control->is_floating()) look(*control);
    });
  }
  return found;
}

Vec2 Stage::place(std::string_view what) const {
  if (const auto* control = find(what)) return control->screen_rect().center();
  Log::error("no control \"" + std::string(what) + "\" on the stage");
  return NOWHERE;
}

// ---- Input

void Stage::send(InputEvent event) {
  if (SceneTree::current() != tree_.get()) frames();  // of several stages it is this one's turn now
  tree_->send(std::move(event));
  frames();
}

void Stage::click(const Vec2& at, MouseButton button) {
  mouse(at);
  mouse_down(at, button);
  mouse_up(at, button);
}

void Stage::mouse(const Vec2& at) {
  // The movement is measured from where the pointer was, so it has to be read before the event is
  // sent.
  send(motion_event(at, at - tree_->input().pointer()));
}

void Stage::mouse_down(const Vec2& at, MouseButton button) {
  send(mouse_event(at, button, true));
}

void Stage::mouse_up(const Vec2& at, MouseButton button) {
  send(mouse_event(at, button, false));
}

void Stage::wheel(const Vec2& at, double notches) {
  send(wheel_event(at, notches));
}

void Stage::key(KeyCode key, bool ctrl, bool shift) {
  // Down and up are two sends, so a key takes two frames. Ctrl and shift are only flags on both
  // events; no presses of their own are sent.
  for (bool down : {true, false}) {
    InputEvent event = key_event(key, down);
    event.ctrl = ctrl;
    event.shift = shift;
    send(event);
  }
}

void Stage::key_down(KeyCode key, bool repeat) {
  InputEvent event = key_event(key);
  event.repeat = repeat;
  send(event);
}

void Stage::key_up(KeyCode key) {
  send(key_event(key, false));
}

void Stage::type(std::string_view text) {
  send(text_event(text));
}

void Stage::tap(const Vec2& at) {
  touch(0, at);
  lift(0);
}

void Stage::touch(int finger, const Vec2& at) {
  // The finger is an index into fingers_ and must be 0 to 9.
  fingers_[finger] = at;
  send(touch_event(InputEvent::TOUCH_DOWN, finger, at));
}

void Stage::drag(int finger, const Vec2& to) {
  // The exchange stores the new place and yields the old one: from (10, 10) to (30, 15) the
  // movement is (20, 5).
  const Vec2 moved = to - std::exchange(fingers_[finger], to);
  send(touch_event(InputEvent::TOUCH_DRAG, finger, to, moved));
}

void Stage::lift(int finger, bool cancelled) {
  // A lift names no place, so the finger goes up where it was last put or dragged to.
  InputEvent event = touch_event(InputEvent::TOUCH_UP, finger, fingers_[finger]);
  event.cancelled = cancelled;
  send(event);
}

}  // namespace tess
