/*
 * Turns mouse, touch and key events into edits of the selected part or into movements of the
 * camera. take_early claims only what continues a handle drag or a turn of the view that has
 * already begun; take offers everything else to the handles first, then to keys, fingers and
 * mouse. begin_drag stores the start values and opens an edit in the history, drag_to computes
 * each new place or angle from those start values, and finish_drag closes the edit. While a handle
 * is held the camera gets nothing.
 */
#include "workshop/editor/gestures.hpp"

#include <algorithm>
#include <array>

#include "audio/game_audio.hpp"
#include "engine/core/run_facts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/running/wheels.hpp"
#include "vehicle/weapons/plate.hpp"
#include "workshop/editor/part_places.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

namespace {

constexpr double TAP = 7;            // units that a tap may move
constexpr double TURN_SPEED = 0.65;  // degrees a unit
// Keys of the part's record, indexed by the axis of the handle.
constexpr std::array<const char*, 3> ANGLES{"tilt", "yaw", "roll"};

// Mouse events emulated from touches don't count, because the finger's own event would then act a
// second time.
bool real_mouse(const InputEvent& event) {
  return event.is_mouse() && !event.emulated && !RunFacts::has("mobile");
}

}  // namespace

// ---- Who gets what

void Gestures::count_hands(const InputEvent& event) {
  if (event.kind == InputEvent::TOUCH_DOWN) held_.insert(event.finger);
  if (event.kind == InputEvent::TOUCH_UP) held_.erase(event.finger);
  if (event.kind != InputEvent::MOUSE_BUTTON || event.emulated) return;
  // Buttons share the set with fingers, so they are numbered downwards from MOUSE: a button of
  // value 1 is kept as −3, apart from fingers that count from 0.
  const int button = MOUSE - int(event.button);
  if (event.pressed)
    held_.insert(button);
  else
    held_.erase(button);
}

bool Gestures::take_early(InputEvent& event) {
  // Counted before anything can return, so that hand_down() stays right while the player types or
  // when a control takes the event.
  count_hands(event);
  if (editor_.kit.typing()) return false;
  const bool finger = (event.kind == InputEvent::TOUCH_DRAG || event.kind == InputEvent::TOUCH_UP) &&
                      (event.finger == pointer_ || fingers_.contains(event.finger));
  const bool motion =
      event.kind == InputEvent::MOUSE_MOTION && (pointer_ == MOUSE || orbit_ != MouseButton::NONE);
  // Only the button that began the drag or the turn can end it; releasing another one is left to
  // the controls.
  const bool release = event.kind == InputEvent::MOUSE_BUTTON && !event.pressed &&
                       ((pointer_ == MOUSE && event.button == MouseButton::LEFT) ||
                        (orbit_ != MouseButton::NONE && event.button == orbit_));
  if (!finger && !(real_mouse(event) && (motion || release))) return false;
  take(event);
  // The event counts as used even if take did nothing with it, as when the mouse has moved less
  // than TAP.
  event.handled = true;
  return true;
}

void Gestures::take(InputEvent& event) {
  if (editor_.kit.typing() || editor_.drafts.naming()) return;
  // Escape comes before the overlay check, so it still goes back while an overlay is open.
  if (event.struck(KeyCode::ESCAPE)) {
    event.handled = true;
    return editor_.go_back();
  }
  if (editor_.drafts.overlay_open()) return;
  // Handles come before the view: a press that hits one must not start a turn or a tap as well.
  if (!editor_.navigation.analyzing() && drag_handle(event)) {
    event.handled = true;
    return;
  }
  if (event.kind == InputEvent::KEY) return take_keys(event);
  // A second finger or a wheel must not move the camera under a held handle, whose screen vector
  // was measured at the start.
  if (dragging()) return;
  if (event.is_touch()) return take_finger(event);
  if (real_mouse(event) && fingers_.empty()) take_mouse(event);
}

void Gestures::take_keys(InputEvent& event) {
  if (!event.ctrl || !event.pressed || event.repeat) return;
  // The letters as they are printed; a board without them has them where others do.
  const bool latin = event.key >= KeyCode::A && event.key <= KeyCode::Z;
  const KeyCode letter = latin ? event.key : event.position;
  const bool redo = letter == KeyCode::Y || (letter == KeyCode::Z && event.shift);
  if (!redo && letter != KeyCode::Z) return;
  event.handled = true;
  // If the drag has changed the design this also records it as a step, so Ctrl+Z in the middle of
  // a drag takes back that drag.
  finish_drag();  // else the hand would go on with what is gone
  if (redo)
    editor_.history.redo();
  else
    editor_.history.undo();
}

// ---- The view

void Gestures::take_finger(InputEvent& event) {
  WorkshopCamera& camera = editor_.space().camera;
  if (event.kind == InputEvent::TOUCH_DOWN) {
    // A finger that goes down elsewhere is never entered in fingers_, so its later movements are
    // ignored below.
    if (!editor_.on_stage(event.at)) return;
    fingers_[event.finger] = event.at;
    // Only a lone finger can tap; a second one makes the gesture a zoom, and lifting it doesn't
    // bring the tap back.
    tap_finger_ = fingers_.size() == 1 ? event.finger : NOBODY;
    pressed_ = event.at;
    event.handled = true;
    return;
  }
  const auto finger = fingers_.find(event.finger);
  if (finger == fingers_.end()) return;
  event.handled = true;
  const bool still = event.finger == tap_finger_ && length(event.at - pressed_) <= TAP;
  if (event.kind == InputEvent::TOUCH_UP) {
    fingers_.erase(finger);
    tap_finger_ = NOBODY;
    if (still && !event.cancelled) editor_.select_in_scene(event.at);
    return;
  }

  if (still) return;
  // Once a finger has left the tap radius it can't become a tap again, even if it returns to where
  // it began.
  tap_finger_ = NOBODY;
  if (fingers_.size() == 1) {
    camera.drag(event.moved);
  } else {
    // With three or more fingers the distance is taken to the lowest-numbered finger other than
    // the one that moved.
    const auto anchor =
        std::ranges::find_if(fingers_, [&](const auto& other) { return other.first != event.finger; });
    const double before = length(finger->second - anchor->second), now = length(event.at - anchor->second);
    // Fingers that go from 100 to 125 units apart give 0.8, below 1 like a wheel turned up. The
    // floor of 10 keeps fingers that nearly touch from giving huge factors or a division by zero.
    camera.zoom(std::max(10.0, before) / std::max(10.0, now));
  }
  // Stored last, since the distance before the movement is measured from the old place.
  finger->second = event.at;
}

void Gestures::take_mouse(InputEvent& event) {
  WorkshopCamera& camera = editor_.space().camera;
  if (event.kind == InputEvent::MOUSE_MOTION) {
    // Only the left button waits for the tap radius; the right one turns the view from the first
    // movement.
    if (orbit_ == MouseButton::NONE || (mouse_tap_ && length(event.at - pressed_) <= TAP)) return;
    mouse_tap_ = false;
    camera.drag(event.moved);
    event.handled = true;
  } else if (event.kind == InputEvent::WHEEL) {
    if (!editor_.on_stage(event.at) || event.wheel.y == 0) return;
    camera.zoom(event.wheel.y > 0 ? 0.91 : 1.1);
    event.handled = true;
  } else if (event.button == MouseButton::LEFT || event.button == MouseButton::RIGHT) {
    if (event.pressed) {
      if (!editor_.on_stage(event.at) || orbit_ != MouseButton::NONE) return;
      orbit_ = event.button;
      mouse_tap_ = event.button == MouseButton::LEFT;
      pressed_ = event.at;
      event.handled = true;
    } else if (event.button == orbit_) {
      const bool tapped = mouse_tap_ && length(event.at - pressed_) <= TAP;
      orbit_ = MouseButton::NONE;
      mouse_tap_ = false;
      event.handled = true;
      if (tapped) editor_.select_in_scene(event.at);
    }
  }
}

// Clears the view's gestures only; a held handle and the count of hands stay as they are.
void Gestures::forget_pointers() {
  fingers_.clear();
  tap_finger_ = NOBODY;
  orbit_ = MouseButton::NONE;
  mouse_tap_ = false;
}

void Gestures::focus_lost() {
  // Releases may never arrive once the focus is gone, so nothing may be left counted as down.
  held_.clear();
  forget_pointers();
  if (dragging())
    finish_drag();
  else if (editor_.history.editing())
    editor_.history.finish_edit();
}

void Gestures::forget_guide() {
  editor_.gizmo().guide_text.clear();
}

// ---- Handles

bool Gestures::drag_handle(const InputEvent& event) {
  if (!dragging()) return begin_drag(event);
  // A drag listens only to the pointer that began it, so other fingers neither move nor end it.
  const bool mine = pointer_ == MOUSE ? real_mouse(event) : event.is_touch() && event.finger == pointer_;
  if (!mine) return false;
  if (event.kind == InputEvent::MOUSE_MOTION || event.kind == InputEvent::TOUCH_DRAG) {
    drag_to(event.at);
    return true;
  }
  // A cancelled touch ends the drag like any other and keeps what was moved so far.
  const bool ends =
      event.kind == InputEvent::TOUCH_UP ||
      (event.kind == InputEvent::MOUSE_BUTTON && !event.pressed && event.button == MouseButton::LEFT);
  if (ends) finish_drag();
  return ends;
}

bool Gestures::begin_drag(const InputEvent& event) {
  const bool finger = event.kind == InputEvent::TOUCH_DOWN;
  if (!finger && !(real_mouse(event) && event.clicked())) return false;
  if (editor_.proposal || !editor_.on_stage(event.at) || orbit_ != MouseButton::NONE || !fingers_.empty())
    return false;
  const Component component = editor_.selection.component();
  if (!component) return false;
  Gizmo& gizmo = editor_.gizmo();
  const int axis = gizmo.hit_axis(event.at);
  if (axis < 0) return false;

  // Opened only when nothing can refuse the drag any more, so that each edit begun here is closed
  // by finish_drag.
  editor_.history.begin_edit();
  pointer_ = finger ? event.finger : MOUSE;
  part_ = component.part;
  axis_ = axis;
  start_ = event.at;
  vector_ = gizmo.vector(axis);
  point_ = component.point;
  angle_ = component.part.real(ANGLES[axis]);
  targets_.clear();
  lock_ = -1;
  // The catch radius is 8 units on the screen, in metres: at 100 units a metre it is 0.08, while
  // at 20 it would be 0.4 and is held to 0.12. hit_axis offers no handle with a vector shorter
  // than 8, so this never divides by zero.
  radius_ = std::clamp(8 / length(vector_), 0.035, 0.12);
  // A form's own component is dragged by the form and gets no snap targets.
  if (component.own) {
    editor_.form()->take(component, axis);
  } else if (editor_.snap_enabled && !gizmo.rotating) {
    const DesignContext context(editor_.design);
    targets_ = Snap::targets(context, {component.kind, editor_.selected, editor_.side, point_},
                             Snap::Axis(axis), *PartPlaces::frames(context, component.kind, component.part));
  }
  gizmo.active_axis = axis;
  gizmo.guide_text.clear();
  return true;
}

Component Gestures::held_part() const {
  const Component component = editor_.selection.component();
  return component.own || component.part.same(part_) ? component : Component();
}

void Gestures::drag_to(const Vec2& at) {
  const Component component = held_part();
  if (!component) return;
  // Only the movement along the handle counts. With a vector of (100, 0) a movement of (50, 20)
  // gives 5000, thus 0.5 m or, at 0.65 degrees a unit, 32.5 degrees.
  const double along = dot(at - start_, vector_);
  const double meters = along / dot(vector_, vector_);
  const double degrees = along / length(vector_) * TURN_SPEED;
  // Wheels have no angle to turn here, so they are moved even when the gizmo shows rings.
  if (component.own)
    editor_.form()->drag(component, axis_, meters, degrees);
  else if (editor_.gizmo().rotating && component.kind != "wheels")
    turn(component, angle_ + degrees);
  else
    move(component, meters);
}

void Gestures::turn(const Component& component, double degrees) {
  Dict part = component.part;
  // Tilt stops at 90 degrees either way; yaw and roll wrap around, so 190 becomes −170.
  const double angle = axis_ == 0 ? std::clamp(degrees, -90.0, 90.0) : std::remainder(degrees, 360.0);
  part.set(ANGLES[axis_], angle);
  editor_.selection.sync_component();
  editor_.part_moved(component.kind);
}

void Gestures::move(const Component& component, double meters) {
  const double value = snapped(point_[axis_] + meters);
  // While a target holds the part the value stays the same, and the update of the model is spared.
  if (std::abs(value - component.point[axis_]) < 1e-6) return;
  Dict part = component.part;
  if (component.kind == "wheels") {  // they keep how far they stand off their own place
    const Dict design = editor_.design;
    if (axis_ == 0) {
      // Makes the distance from the middle positive on either side: on side 0 a value of −1.45
      // with an offset of 1.4 stores a trim of 0.05.
      const double side = editor_.side == 0 ? -1 : 1;
      part.set("x_trim", std::clamp(value * side - design.dict("running").real("offset"), -0.22, 0.22));
    } else if (axis_ == 1) {
      const double level = Design::suspension_height(design) - Design::wheel_rest(design, part);
      part.set("y", std::clamp(value - level, -0.3, 0.3));
    } else {
      // Stored as a share of the hull's length: 1.5 m on a hull of 6 m is 0.25.
      part.set("z", std::clamp(value / design.dict("hull").real("length"), -0.49, 0.49));
    }
  } else {
    Vec3 point = component.point;
    point[axis_] = value;
    PartPlaces::move(editor_.design, component.kind, part, point, editor_.snap_enabled);
    part.remove("provisional");
  }
  editor_.selection.sync_component();
  editor_.part_moved(component.kind);
}

double Gestures::snapped(double raw) {
  constexpr double RELEASE = 1.55;  // radii
  Gizmo& gizmo = editor_.gizmo();
  gizmo.guide_text.clear();
  if (!editor_.snap_enabled) return raw;
  // A target lets go farther out than it catches, so the part doesn't flicker at the edge: with a
  // radius of 0.08 it catches at 0.08 and holds to 0.124. After letting go, another target may
  // catch in the same call.
  if (lock_ >= 0 && std::abs(raw - targets_[lock_].value) > RELEASE * radius_) lock_ = -1;
  if (lock_ < 0) {
    double best = INF;
    for (std::size_t i = 0; i < targets_.size(); ++i) {
      const double distance = std::abs(raw - targets_[i].value);
      // Distance in radii plus the target's penalty; the lowest wins. At half a radius without
      // penalty the score is 0.5, which beats a quarter of a radius with a penalty of 0.5.
      const double score = distance / radius_ + targets_[i].penalty;
      if (distance > radius_ || score >= best) continue;
      best = score;
      lock_ = int(i);
    }
    if (lock_ < 0) return raw;
    GameAudio::get().workshop("snap");
  }
  gizmo.guide_text = targets_[lock_].label;
  return targets_[lock_].value;
}

void Gestures::settle_plate(const Component& component) {
  Dict part = component.part;
  // Only plain armour plates without a mount settle, and only after more than 2 cm of movement, so
  // a mere touch of the handle attaches nothing.
  if (component.kind != "armor" || part.has("external") || part.has("composite") || part.has("era") ||
      part.has("mount") || length(component.point - point_) <= 0.02)
    return;
  const DesignContext context(editor_.design);
  const Shared<MountFrames> frames = Plate::frames(context);
  const Vec3 normal = Plate::pose(part, *frames).basis[2];
  const std::optional<MountSpot> spot = Plate::nearest(*frames, component.point, {.aligned_with = normal});
  // Thicker plates reach farther: a thickness of 100 raises the limit from 0.12 to 0.17.
  if (!spot || spot->distance > 0.12 + 0.0005 * part.real("thickness")) return;
  // The last argument tells whether the two normals lie within about 14 degrees of each other.
  Plate::attach(part, *spot->frame, spot->point, dot(spot->frame->basis[2], normal) > 0.97);
  GameAudio::get().workshop("snap");
  editor_.selection.sync_component();
  editor_.changed();
}

void Gestures::finish_drag() {
  if (!dragging()) return;
  const Component component = held_part();
  Gizmo& gizmo = editor_.gizmo();
  // Done before the edit is closed, so that moving and attaching are undone as one step.
  if (component && !component.own && !gizmo.rotating && editor_.snap_enabled) settle_plate(component);
  pointer_ = NOBODY;
  targets_.clear();
  lock_ = -1;
  gizmo.active_axis = -1;
  gizmo.guide_text.clear();
  editor_.history.finish_edit();
  // When the selection has changed meanwhile the component is empty; the edit is closed all the
  // same and the form rebuilt.
  if (component.own) return editor_.form()->drop(component);
  editor_.rebuild_form();
  editor_.refresh_preview();
}

}  // namespace tess
