/*
 * Connects a control surface to the tree's frame: events arrive through one stage, layout runs in
 * a second, and drawing in a third that a headless window goes without. Each pointer event is
 * turned into a Pointer, finds a control and climbs through those above it until one uses it. A
 * press stays in presses_ from its beginning to its end, so drags and releases look it up there
 * instead of searching under the pointer again. Handlers may free controls or end presses, which
 * is why the code holds handles and looks presses up again after calling them.
 */
#include "engine/ui/interface.hpp"

#include <algorithm>
#include <cmath>

#include "engine/audio/sound_system.hpp"
#include "engine/render/camera.hpp"
#include "engine/render/gpu.hpp"
#include "engine/render/picture_keeper.hpp"
#include "engine/scene/tree.hpp"
#include "engine/system/main_loop.hpp"
#include "engine/system/window.hpp"
#include "engine/ui/controls/dialog.hpp"
#include "engine/ui/controls/scroll.hpp"
#include "engine/ui/controls/simple.hpp"
#include "engine/ui/layer.hpp"
#include "engine/ui/text/text_layout.hpp"
#include "engine/ui/tooltip.hpp"

namespace tess {

namespace {

constexpr double TOOLTIP_DELAY = 0.5;  // seconds of rest
constexpr double FINGER = 44;          // units that it needs, whatever is drawn

// What only holds others: there a finger presses nothing.
bool is_ground(const Control* control) {
  // typeid matches a bare Control only, while the casts also accept derived types. Null counts as
  // ground, so a finger beside every control still looks for a neighbour.
  return !control || typeid(*control) == typeid(Control) || dynamic_cast<const ColorRect*>(control) ||
         dynamic_cast<const Scroll*>(control) || dynamic_cast<const Panel*>(control) ||
         dynamic_cast<const Dialog*>(control);
}

Pointer pointer_of(const InputEvent& event) {
  Pointer pointer;
  pointer.finger = event.is_touch() ? event.finger : -1;
  pointer.at = event.at;
  pointer.moved = event.moved;
  pointer.wheel = event.wheel;
  pointer.button = event.kind == InputEvent::MOUSE_BUTTON ? event.button : MouseButton::LEFT;
  pointer.clicks = event.clicks;
  pointer.ctrl = event.ctrl;
  pointer.shift = event.shift;
  return pointer;
}

// All its text can be read: a tooltip that says the same tells nothing.
bool shows_whole(const Control& control) {
  const std::shared_ptr<const ShapedText> text = shape(control.look(Look::FONT), control.text());
  // The room is the width without the box margins. At 100 units with margins of 8 on both sides,
  // text up to 85 units wide counts as whole.
  const double room = control.size().x - control.look(Look::BOX).margins.sum().x;
  return TextLayout(text, {.size = control.look(Look::FONT_SIZE)}).size().x <= room + 1;
}

}  // namespace

class Interface::Ears : public Node {
 public:
  explicit Ears(Interface& interface) : interface_(interface) {}

 private:
  void notice(Notice notice) override {
    // The release of a held button or finger may not arrive while the window is away, so the
    // presses are cancelled now.
    if (notice == Notice::FOCUS_LOST || notice == Notice::APP_PAUSED) interface_.release_all();
    // The system may have lost what the window showed.
    if (notice != Notice::FOCUS_GAINED && notice != Notice::APP_RESUMED && notice != Notice::RESIZED) return;
    for (Control* top : interface_.tops()) top->redraw();
  }
  Interface& interface_;
};

Interface::Interface(SceneTree& tree, Window& window) : tree_(tree), window_(window) {
  main_ = this;
  tree.stages.controls = [this](InputEvent& event) { take(event); };
  tree.stages.layout = [this] { arrange_all(); };
  if (!window.headless()) tree.stages.draw = [this] { show(); };
  ears_ = &tree.add_service<Ears>("interface", *this);
  tree.before_step.connect(ears_.get(), [this] { main_ = this; });  // there may be several
  frames_ = tree.before_frame.connect([this](double seconds) { rest(seconds); });
}

Interface::~Interface() {
  frames_.disconnect();
  if (ears_) ears_->free();
  // The stage callbacks capture this, so they must be cleared before the object goes. The tree has
  // to be alive until then.
  tree_.stages.controls = nullptr;
  tree_.stages.layout = nullptr;
  tree_.stages.draw = nullptr;
}

// After the layout another control may lie under a mouse that did not move.
void Interface::arrange_all() {
  set_pixels(window_.size(), window_.scale());
  // The order matters: refocus, find_lost and hover judge visibility and places, so they need
  // arranged controls, and the second arrange takes in what their handlers changed.
  arrange();
  refocus();
  find_lost();
  if (mouse_used_) hover(mouse_);
  arrange();
  SoundSystem::get().set_listener(SceneView::main().camera());
}

void Interface::show() {
  auto& scene = SceneView::main();
  scene.size = size();
  // The window keeps its picture when only changes call for drawing, no control has changed and
  // the scene has no camera.
  if (MainLoop::redraw_on_change() && !changed() && !scene.camera()) return window_.keep();
  auto* keeper = PictureKeeper::of(scene);
  if (keeper) keeper->still_seen = !changed();
  const Vec2 pixels = window_.size();
  Gpu::draw_to_window(int(pixels.x), int(pixels.y));
  scene.draw(pixels);
  if (keeper && keeper->left_out) return window_.keep();
  draw();
}

// ---- Events

void Interface::take(InputEvent& event) {
  if (event.emulated) return;
  Delivery delivery;
  const Pointer pointer = pointer_of(event);
  if (event.is_pointer()) {
    // A touch clears the hover, and while mouse_used_ is false neither the layout nor the tooltips
    // use the old place of the mouse.
    mouse_used_ = event.is_mouse();
    if (mouse_used_)
      mouse_ = event.at;
    else
      set_hovered(nullptr);
  }
  switch (event.kind) {
    case InputEvent::KEY:
    case InputEvent::TEXT:
    case InputEvent::COMPOSING:
      return take_key(event);
    case InputEvent::MOUSE_BUTTON:
      return event.pressed ? press(event, pointer) : lift(event, pointer);
    case InputEvent::TOUCH_DOWN:
      return press(event, pointer);
    case InputEvent::MOUSE_MOTION:
    case InputEvent::TOUCH_DRAG:
      return drag(event, pointer);
    case InputEvent::TOUCH_UP:
      return lift(event, pointer);
    case InputEvent::WHEEL:
      return wheel(event, pointer);
  }
}

Pointer Interface::Press::pointer() const {
  Pointer pointer;
  pointer.finger = finger;
  pointer.button = button;
  pointer.at = start;
  // start is the raw contact point, so the shift is applied here too. The cancels in release and
  // release_all use this, as they have no event to take a place from.
  return corrected(pointer);
}

Pointer Interface::Press::corrected(Pointer pointer) const {
  // A finger at y 100 that meant a button at y 112 has an aside of −12, so 12 is added to each
  // later place and the control sees a movement that begins inside it.
  pointer.at -= aside;
  return pointer;
}

Vec2 Interface::meant(const Vec2& finger) const {
  if (!is_ground(find(finger).control)) return finger;
  constexpr double STEP = 3, INSIDE = 8;
  // Probes at 3, 6 and so on up to 24 units, so nearer controls are tried first; at equal distance
  // the order is up, down, left, right.
  for (double away = STEP; away < FINGER / 2 + STEP; away += STEP) {
    for (const Vec2& way : {Vec2(0, -1), Vec2(0, 1), Vec2(-1, 0), Vec2(1, 0)}) {
      const Control* beside = find(finger + way * away).control;
      if (!beside || beside->focus_ == Focus::NONE || !beside->can_focus()) continue;
      const Rect area = beside->screen_rect();
      const int axis = way.x == 0;
      const double size = area.size()[axis], inset = std::min(size / 2, INSIDE);
      Vec2 place = finger;
      // Moves the finger along the probed axis only, up to 8 units past the near edge. For a
      // finger at y 100 and a button from 110 to 140 the place is y 118. A control 10 units thick
      // gets an inset of 5, its middle, which keeps the bounds of clamp in order.
      place[axis] = clamp(finger[axis], area.low[axis] + inset, area.high[axis] - inset);
      if (std::abs(place[axis] - finger[axis]) - inset <= FINGER - size) return place;
    }
  }
  return finger;
}

bool Interface::send(Control& control, Pointer pointer, Pointer::Kind kind) {
  // The length of one unit of the control on the surface. At a scale of 2, a movement of 10
  // reaches the control as 5; the lower bound avoids a division by zero when the control is shrunk
  // to nothing.
  const double scale = length(control.to_screen({1, 0}) - control.to_screen({0, 0}));
  pointer.kind = kind;
  pointer.at = control.from_screen(pointer.at);
  pointer.moved /= std::max(scale, 1e-9);
  return control.pointer(pointer);
}

// Asks the control and those above it until one uses the event or lets it go no further.
Control* Interface::offer(Control* control, const Pointer& pointer, bool& stopped) {
  for (Handle<Control> next = control; next;) {
    Control& asked = *next;
    next = asked.control_above();
    if (asked.touch_ == Touch::IGNORE) continue;
    // Its press is its own from the beginning: the handler may already end it.
    Press* begun = pointer.kind == Pointer::DOWN ? find_press(pointer.finger, pointer.button) : nullptr;
    if (begun) begun->taker = asked;
    if (asked.can_process() && send(asked, pointer, pointer.kind)) return &asked;
    // The handler may have added or removed presses, which would leave the earlier pointer into
    // presses_ dangling.
    if (begun) begun = find_press(pointer.finger, pointer.button);
    if (begun) begun->taker = nullptr;
    // Tells the caller that the event counts as handled although no control used it.
    stopped = stopped || asked.touch_ == Touch::TAKE || asked.gone();
    if (stopped && pointer.kind != Pointer::WHEEL) return nullptr;  // the wheel turns the page under a button
  }
  return nullptr;
}

// A finger is matched by its number alone, while the mouse, finger −1, can have one press for each
// button. The result is valid only until presses_ changes.
Interface::Press* Interface::find_press(int finger, MouseButton button) {
  for (Press& press : presses_)
    if (press.finger == finger && (finger >= 0 || press.button == button)) return &press;
  return nullptr;
}

void Interface::press(InputEvent& event, Pointer pointer) {
  hide_tooltip();
  rested_ = -INF;  // who presses knows what it is: no tooltip until the mouse has been elsewhere
  // Somebody else may have kept the end of the last press to himself.
  if (Interface::Press* lost = find_press(pointer.finger, pointer.button)) {
    const Press old = *lost;
    presses_.erase(presses_.begin() + (lost - presses_.data()));
    if (old.taker) send(*old.taker, pointer, Pointer::CANCELLED);
  }

  if (pointer.is_finger()) pointer.at = meant(event.at);
  const Vec2 aside = event.at - pointer.at;
  const auto hit = find(pointer.at);
  if (hit.barrier && !hit.control) {
    event.handled = true;
    // Recorded without a taker, so that drag and lift still find this press and mark its later
    // events as handled.
    presses_.push_back({pointer.finger, pointer.button, nullptr, {}, event.at, aside});
    return hit.barrier->pressed_outside();
  }
  // Moving the focus runs handlers that may free the control. The handle then turns null, while
  // hit.control still tells that something was hit.
  const Handle<Control> target = hit.control;
  // A finger on a text may only be scrolling: the keyboard waits until it was a tap.
  const bool may_scroll = pointer.is_finger() && hit.control && hit.control->wants_text();
  if (pointer.main() && !may_scroll) focus_by_press(hit.control);
  if (!target) {
    event.handled = hit.control != nullptr;
    return;
  }

  Pointer down = pointer;
  down.kind = Pointer::DOWN;
  // Holds the chain from the target upwards, so in drag the innermost control is the first that
  // may claim the movement.
  std::vector<Handle<Control>> scrollers;
  for (Handle<Control> control = target; control; control = control->control_above()) {
    control->pressed_below();
    if (pointer.is_finger()) scrollers.push_back(control);
  }
  // The press must exist before offer runs, because offer enters the taker in it ahead of the
  // handler, which may already release it.
  presses_.push_back({pointer.finger, pointer.button, nullptr, std::move(scrollers), event.at, aside});
  bool stopped = false;
  const Handle<Control> taker = offer(target.get(), down, stopped);
  event.handled = stopped || taker.id() != 0;
  Interface::Press* made = find_press(pointer.finger, pointer.button);
  if (!made) return;  // a handler has ended it already
  // A press that nobody used is dropped, so lift will not mark its release as handled.
  if (!event.handled) presses_.erase(presses_.begin() + (made - presses_.data()));
}

void Interface::drag(InputEvent& event, const Pointer& pointer) {
  rested_ = std::min(rested_, 0.0);
  std::vector<MouseButton> buttons;
  for (const Press& press : presses_)
    if (press.finger == pointer.finger) buttons.push_back(press.button);
  if (buttons.empty()) {
    if (pointer.is_finger() || mouse_is_held()) return;
    const Control* before = hovered_.get();
    hover(event.at);
    if (hovered_.get() != before) rested_ = 0;
    bool stopped = false;
    Pointer move = pointer;
    move.kind = Pointer::HOVER;
    event.handled = hovered_ && (offer(hovered_.get(), move, stopped) || stopped);
    return;
  }

  event.handled = true;
  for (MouseButton button : buttons) {
    Interface::Press* press = find_press(pointer.finger, button);
    if (!press) continue;
    const Handle<Control> taker = press->taker;
    // Claims are judged by the whole way since the press began, not by the last movement. The
    // scroller replaces the taker, which is cancelled so that it does not act on the release, and
    // clearing the list rules out a second change. A taker that keeps its drags is left alone.
    if (!taker || !taker->keeps_drags())
      for (const Handle<Control>& scroller : press->scrollers)
        if (scroller && scroller != taker && scroller->can_process() &&
            scroller->claims_drag(event.at - press->start)) {
          press->taker = scroller;
          press->scrollers.clear();
          if (taker) send(*taker, pointer, Pointer::CANCELLED);
          break;
        }
    if (press = find_press(pointer.finger, button); press && press->taker)
      send(*press->taker, press->corrected(pointer), Pointer::DRAG);
  }
}

void Interface::lift(InputEvent& event, const Pointer& pointer) {
  Interface::Press* press = find_press(pointer.finger, pointer.button);
  if (!press) return;
  event.handled = true;
  const Press ended = *press;
  presses_.erase(presses_.begin() + (press - presses_.data()));
  // Another finger may have opened something over it.
  const bool cancelled = event.cancelled || (ended.taker && !in_reach(*ended.taker));
  // Gives a text the focus that press held back, now that the finger has tapped. If a scroller has
  // taken over, taker is no longer the text.
  const bool tapped = pointer.is_finger() && !cancelled;
  if (tapped && ended.taker && ended.taker->wants_text() && !ended.taker->keeps_drags())
    focus_by_press(ended.taker.get());
  if (ended.taker) send(*ended.taker, ended.corrected(pointer), cancelled ? Pointer::CANCELLED : Pointer::UP);
  if (mouse_used_) hover(mouse_);
}

void Interface::wheel(InputEvent& event, const Pointer& pointer) {
  hide_tooltip();
  const auto hit = find(event.at);
  Pointer turn = pointer;
  turn.kind = Pointer::WHEEL;
  bool stopped = false;
  const bool used = hit.control && offer(hit.control, turn, stopped);
  event.handled = used || stopped || hit.barrier;
}

// By a control, or by whoever took a press that began beside all controls: it goes on
// there, whatever it crosses.
bool Interface::mouse_is_held() const {
  const HeldInput& held = tree_.input();
  return !presses_.empty() || held.held(MouseButton::LEFT) || held.held(MouseButton::RIGHT) ||
         held.held(MouseButton::MIDDLE);
}

void Interface::hover(const Vec2& at) {
  if (!mouse_is_held()) set_hovered(find(at).control);
}

void Interface::set_hovered(Control* now) {
  if (hovered_ == now) return;
  // hovered_ changes before the signals go out, so handlers see the new state. Handles are used
  // because a handler may free either control.
  const Handle<Control> before = std::exchange(hovered_, now), after = now;
  hide_tooltip();
  if (before) {
    before->redraw();
    before->pointer_left.emit();
  }
  if (after) {
    after->redraw();
    after->pointer_entered.emit();
  }
}

void Interface::release(Control& control) {
  for (std::size_t i = 0; i < presses_.size(); ++i) {
    if (presses_[i].taker != &control) continue;
    presses_[i].taker = nullptr;  // the press itself goes no further, but nobody has it
    send(control, presses_[i].pointer(), Pointer::CANCELLED);
  }
}

void Interface::release_all() {
  // Each press is removed before its handler runs, so the loop stays valid when handlers end
  // others.
  while (!presses_.empty()) {
    const Press press = presses_.back();
    presses_.pop_back();
    if (press.taker) send(*press.taker, press.pointer(), Pointer::CANCELLED);
  }
}

void Interface::forget(Control& control) {
  release(control);
  if (hovered_ == &control) {
    hovered_ = nullptr;
    hide_tooltip();
    control.pointer_left.emit();
  }
  if (focused_ == &control) lose_focus();
}

// ---- Tooltips

void Interface::rest(double seconds) {
  if (!mouse_used_ || !presses_.empty() || !hovered_ || tooltip_) return;
  rested_ += seconds;
  if (rested_ < TOOLTIP_DELAY) return;
  // Climbs until a tooltip tells something new, passing over empty ones and those that repeat a
  // text already readable in full.
  for (Control* control = hovered_.get(); control; control = control->control_above()) {
    const std::string text = control->tooltip();
    if (text.empty() || (text == control->text() && shows_whole(*control))) continue;
    tooltip_ = Tooltip::show(*control, text, mouse_);
    return;
  }
}

void Interface::hide_tooltip() {
  // Restarts the wait but leaves the −INF from press as it is; after that, drag sets 0 once the
  // mouse reaches another control.
  rested_ = std::min(rested_, 0.0);
  if (tooltip_) tooltip_->free();
  tooltip_ = nullptr;
}

}  // namespace tess
