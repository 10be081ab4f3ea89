/*
 * Turns one heading and pitch into the camera's place and direction for chase, free look, gun
 * sight, observation device and observer flight. Input runs through handle() to rotate() or
 * zoom(), and limit_angles() fits the angles to the current mode. step() places the camera around
 * its target or at the observation device, while frame() moves it in a sight or in flight and
 * eases the lens. In a sight, wish and view can differ: withheld_ holds the rest until the gun
 * comes round. A new target or flight starts with leave_everything(), since leftovers of the old
 * mode would steer the new one.
 */
#include "combat/orbit_camera.hpp"

#include "engine/core/run_facts.hpp"
#include "engine/physics/world.hpp"
#include "engine/scene/input.hpp"
#include "ground/surfaces.hpp"
#include "settings/preferences.hpp"

namespace tess {

namespace {

constexpr double FAR_CLIP = 6300;      // m
constexpr double PROBE_RADIUS = 0.24;  // m that stay free around the camera
constexpr double NEAREST_ARM = 0.28;
constexpr double EAVES = 0.65;  // m from a wall: what juts out of it is only to be seen
constexpr std::uint32_t HOUSES = Layers::SUPPORT | Layers::CAMERA;
constexpr double TAP_REACH = 9;  // units that a tap may drift
constexpr double LOWEST = 0.1;   // rad that it stands above a vehicle at least

// Half the extent of the picture one metre ahead. Its ratios compare lenses: 29° against 59° gives
// about 0.46.
double tangent(double fov) {
  return std::tan(radians(fov) / 2);
}

// m. With a wall close behind the vehicle there is only room above it: nearer it would show its inside.
double lift_over_vehicle(const Vec3& at, double arm, double usual_arm) {
  // For a usual arm of 10 m the lift is the full 2.2 m up to an arm of 1.68 m and fades to none at
  // 4.2 m. free_way() is used as the share of the path that is free, so a low ceiling cuts the
  // lift.
  const double outside = 0.42 * usual_arm, highest = 0.22 * usual_arm;
  const double lift = highest * (1 - smoothstep(0.4 * outside, outside, arm));
  return lift > 0 ? lift * World::current().free_way(PROBE_RADIUS, at, at + UP * lift, HOUSES) : 0;
}

}  // namespace

OrbitCamera::OrbitCamera() : Camera("OrbitCamera") {
  lens.far = FAR_CLIP;
  lens.fov = CHASE_FOV;
  set_priority(FRAME, -1);
  set_priority(STEP, -1);
}

// ---- Directions

Vec3 OrbitCamera::offset(double at_pitch) const {
  return {std::sin(heading) * std::cos(at_pitch), std::sin(at_pitch), std::cos(heading) * std::cos(at_pitch)};
}

// Takes AIM_LIFT off again, so the default pitch of 0.23 aims only 0.03 rad below the horizon. The
// chase picture looks CHASE_LOOK_DOWN further down, which puts the aim above its middle.
Vec3 OrbitCamera::aim_direction() const {
  return -offset(pitch - AIM_LIFT);
}

Vec2 OrbitCamera::aim_screen_position() const {
  return to_screen(world_position() + aim_direction() * 50.0);
}

double OrbitCamera::enlarging(const Vec3& at, double metres) const {
  return tess::distance(at, world_position()) / metres * tangent(lens.fov) / tangent(CHASE_FOV);
}

void OrbitCamera::aim_at(const Vec3& point) {
  // An older wish has to go first, or limit_angles() would add it to the new angles. In a sight
  // that call then withholds what the gun cannot show yet.
  withheld_ = Vec2(0.0);
  for (int i = 0; i < 4; ++i) {  // behind a vehicle it moves as it turns
    const Vec3 eye = scope_ ? scope_->world_position() : focus_ + offset(std::max(pitch, LOWEST)) * arm_;
    const Vec3 along = normalized(point - eye);
    heading = std::atan2(-along.x, -along.z);
    pitch = std::asin(clamp(-along.y, -1, 1)) + AIM_LIFT;
  }
  limit_angles();
}

Vec3 OrbitCamera::target_point() const {
  return target->world_position() + UP * (0.72 + follow_height);
}

// ---- What it looks at

void OrbitCamera::leave_everything() {
  clear_gesture();
  // This folds withheld_ into the angles and may start a blend, so blend_left_ is cleared only
  // afterwards.
  set_scope(nullptr);
  observation_ = nullptr;
  observation_head_ = nullptr;
  free_look = false;
  saved_aim_.reset();
  flying_ = overhead_ = observer_orbit_ = false;
  blend_left_ = 0;
  kick_.reset();
  shift = Vec2(0.0);
}

void OrbitCamera::follow(Node3D& vehicle, double length) {
  leave_everything();
  target = &vehicle;
  // A 6 m vehicle gets 9.3 m. recenter() copies this into `distance`, so it has to be set first;
  // place(0) then jumps there without easing.
  chase_distance_ = clamp(length * 1.55, 7.4, 16.5);
  focus_ = target_point();
  lens.fov = CHASE_FOV;
  recenter();
  arm_ = distance;
  place(0);
}

void OrbitCamera::recenter() {
  if (scope_) {
    withheld_ = Vec2(0.0);
    heading = scope_ahead().x;
    pitch = scope_ahead().y;
    return;
  }
  if (!target) return;
  // Column 2 of the basis points to the rear, and a heading is the direction from the target to
  // the camera.
  const Vec3 rear = target->world().basis[2];
  heading = std::atan2(rear.x, rear.z);
  pitch = DEFAULT_PITCH;
  distance = chase_distance_;
}

void OrbitCamera::toggle_free_look() {
  free_look = !free_look;
  if (free_look) {
    // Turning back restores this view, so neither looking about nor zooming meanwhile changes the
    // aim.
    saved_aim_ = {heading, pitch, distance};
    pitch = std::max(pitch, LOWEST);
  } else if (saved_aim_) {
    heading = saved_aim_->heading;
    pitch = saved_aim_->pitch;
    distance = saved_aim_->distance;
    saved_aim_.reset();
  }
}

void OrbitCamera::set_scope(Node3D* eye, const Vec2& limits, Node3D* art) {
  // The art of the previous call gets its state back before art->visible() is read below.
  // Otherwise a second call with the same art would note it as hidden and never show it again.
  if (scope_art_) scope_art_->set_visible(art_shown_);
  scope_art_ = nullptr;
  if (!eye) {
    if (scope_) blend_left_ = 0.15;
    scope_ = nullptr;
    // What the gun had not reached yet becomes part of the view, so the wished direction survives
    // leaving the sight.
    heading = wrap_radians(heading + withheld_.x);
    pitch += withheld_.y;
    withheld_ = Vec2(0.0);
    return;
  }
  if (art) {
    scope_art_ = art;
    art_shown_ = art->visible();
    art->set_visible(false);
  }
  observation_ = nullptr;
  observation_head_ = nullptr;
  if (scope_.get() != eye) blend_left_ = 0.18;
  // Only on entering from outside: a change from one eye to another keeps the zoom, fitted to the
  // new limits.
  if (!scope_) scope_fov = SCOPE_FOV;
  scope_ = eye;
  scope_limits = limits;
  scope_fov = clamp(scope_fov, limits.x, limits.y);
  limit_angles();
}

void OrbitCamera::set_observation(Node3D* sight, double fov, Node3D* rotator) {
  observation_head_ = rotator;
  if (!sight) {
    observation_ = nullptr;
    if (!scope_ && blend_left_ <= 0) lens.fov = CHASE_FOV;
    return;
  }
  // With null it returns before it touches the observation handles, so the rotator stored above
  // stays. The blend it may start is stopped at once, because this view jumps.
  set_scope(nullptr);
  blend_left_ = 0;
  clear_gesture();
  observation_ = sight;
  lens.fov = fov;
  set_world(sight->world());
}

void OrbitCamera::zoom_scope(double factor) {
  scope_fov = clamp(scope_fov * factor, scope_limits.x, scope_limits.y);
}

void OrbitCamera::start_observer_flight(const Vec3& at, double yaw, double inclination, bool above,
                                        bool snap) {
  leave_everything();
  target = nullptr;
  flying_ = true;
  overhead_ = above;
  flight_fov_ = CHASE_FOV;
  flight_position = at;
  heading = yaw;
  pitch = inclination;
  if (snap) set_world({facing(-offset(pitch)), at});
}

void OrbitCamera::follow_observer(Node3D& vehicle, double length) {
  // follow() jumps to its place and clears the observer flags. So the old pose is kept here and
  // put back at the end, from where place() glides over for 0.24 s, and the flag and free look are
  // set only after follow().
  const Transform here = world();
  follow_height = 0;
  follow(vehicle, length);
  observer_orbit_ = true;
  toggle_free_look();
  set_world(here);
  blend_left_ = 0.24;
}

// ---- Moving

void OrbitCamera::frame(double seconds) {
  shake(seconds);
  const auto fov_toward = [&](double fov, double rate) {
    lens.fov = lerp(lens.fov, fov, ease(rate, seconds));
  };
  if (flying_) {
    fov_toward(flight_fov_, 12);
    set_world({facing(-offset(pitch)), lerp(world_position(), flight_position, ease(12, seconds))});
  } else if (scope_) {
    fov_toward(scope_fov, 16);
    // The gun moves between drags too, so view and wish are split anew in each frame.
    limit_angles();
    // The narrower the picture, the more a jumping eye would show.
    const double rate = blend_left_ > 0 ? 31 : lerp(30, 60, smoothstep(10, 30, lens.fov));
    const Vec3 eye = lerp(world_position(), scope_->drawn_world().origin, ease(rate, seconds));
    set_world({facing(aim_direction()), eye});
  } else if (!observation_) {
    fov_toward(CHASE_FOV, 16);
  }
  blend_left_ = std::max(0.0, blend_left_ - seconds);
}

void OrbitCamera::step(double seconds) {
  if (target) place(seconds);
}

void OrbitCamera::place(double seconds) {
  const bool jump = seconds <= 0;
  // focus_ goes on following behind glass, so the chase view starts from the vehicle's present
  // place when the sight closes.
  focus_ = jump ? target_point() : lerp(focus_, target_point(), ease(12, seconds));
  if (observation_) set_world(observation_->world());
  if (through_glass()) return;

  // Pitch may sink to −0.13 while the camera itself stays at LOWEST. Only the view tilts on, so
  // the aim can rise to 0.33 rad above the horizon.
  const Vec3 away = offset(std::max(pitch, LOWEST));
  double space = distance;
  if (parent()) {
    // With 10 m wished and half the way free, the arm becomes 10 · 0.5 − 0.65 = 4.35 m.
    const double free = World::current().free_way(PROBE_RADIUS, focus_, focus_ + away * distance, HOUSES);
    if (free < 1) space = std::max(NEAREST_ARM, distance * free - EAVES);
  }
  // Shortens at once, since easing would leave the camera behind the wall for a while, but
  // lengthens gradually.
  arm_ = jump ? space : std::min(space, lerp(arm_, space, ease(9, seconds)));
  Vec3 at = focus_ + away * arm_;
  if (parent()) at.y += lift_over_vehicle(at, arm_, chase_distance_);
  if (blend_left_ > 0) at = lerp(world_position(), at, ease(31, seconds));
  // Pitch can come from a sight steeper than the chase view allows; the cap keeps the view short
  // of straight down.
  const double down = std::min(1.45, pitch - AIM_LIFT + CHASE_LOOK_DOWN);
  set_world({facing(free_look ? focus_ - at : -offset(down)), at});
}

// ---- Turning

void OrbitCamera::nudge_aim(const Vec2& axis, double seconds) {
  if (!free_look) rotate(Vec2(axis.x, -axis.y) * seconds * 155.0);
}

void OrbitCamera::rotate(const Vec2& dragged) {
  const Preferences& player = Preferences::live;
  // Scaled by the lens so that a drag moves the picture about equally far at any zoom: before the
  // player's settings, 100 units across turn 0.8 rad at 59° and about 0.37 at 29°.
  const Vec2 delta = Preferences::orient_camera_drag(dragged) *
                     (scope_ ? player.scope_sensitivity : player.sensitivity) * tangent(lens.fov) /
                     tangent(CHASE_FOV);
  if (observation_) {
    if (observation_head_)
      observation_head_->set_yaw(observation_head_->angles().yaw - degrees(delta.x * 0.008));
    return;
  }
  const Vec2 turn{-delta.x * 0.008, overhead_ ? 0 : delta.y * 0.006};
  for (int axis = 0; axis < 2; ++axis)
    if (turn[axis] * withheld_[axis] < 0) withheld_[axis] = 0;  // he wants to go elsewhere now
  // Taken before limit_angles(), which adds any overshoot to withheld_. With 0.3 rad withheld, a
  // further push of 0.1 would make it 0.4 and is cut back to 0.3; with nothing withheld the view
  // just stops at the edge.
  const Vec2 most = glm::abs(withheld_);
  heading = wrap_radians(heading + turn.x);
  pitch += turn.y;
  limit_angles();
  withheld_ = glm::clamp(withheld_, -most, most);  // pushing against the limit wishes for nothing
}

// Includes AIM_LIFT as aim_at() does, so the result compares directly with heading and pitch.
// Callers check scope_ first.
Vec2 OrbitCamera::scope_ahead() const {
  const Vec3 along = -(scope_level ? *scope_level : *scope_).world().basis[2];
  return {std::atan2(-along.x, -along.z), std::asin(clamp(-along.y, -1, 1)) + AIM_LIFT};
}

void OrbitCamera::limit_angles() {
  if (scope_) {
    const Vec2 ahead = scope_ahead(), most{SCOPE_YAW_LIMIT, SCOPE_PITCH_LIMIT};
    // With the gun at 0 and a wish of 1 rad across, the view stops at 0.7 and 0.3 is withheld.
    // Once the gun has turned to 0.2, the view reaches 0.9 and 0.1 remains.
    const Vec2 wish{wrap_radians(heading + withheld_.x - ahead.x), pitch + withheld_.y - ahead.y};
    const Vec2 seen = glm::clamp(wish, -most, most);
    withheld_ = wish - seen;
    heading = wrap_radians(ahead.x + seen.x);
    pitch = clamp(ahead.y + seen.y, -1.27, 1.6);
  } else if (flying_) {
    if (!overhead_) pitch = clamp(pitch, -1.32, 1.52);
  } else {
    pitch = clamp(pitch, free_look ? 0.1 : -0.13, 1.34);
  }
}

void OrbitCamera::zoom(double factor) {
  if (observation_) return;
  if (scope_) {
    zoom_scope(factor);
  } else if (flying_) {
    flight_fov_ = clamp(flight_fov_ * factor, 26, 82);
  } else {
    const double most = observer_orbit_ ? 44 : selecting ? 29 : 22;
    distance = clamp(distance * factor, selecting ? 3.3 : 4.9, most);
  }
}

// ---- Shots and hits shake the lens

void OrbitCamera::kick(double strength, double seconds) {
  const double wish = Preferences::live.camera_shake;
  if (wish <= 0 || seconds <= 0) return;
  // The share of the shake that this view gets. Behind a vehicle it grows with the arm, from 0.12
  // close up to 1 at 3.78 m.
  const double place = scope_ ? 0.26 : observation_ ? 0.39 : clamp((arm_ - NEAREST_ARM) / 3.5, 0.12, 1);
  const double impulse = std::min(strength, 2.6) * place * wish;
  // At full share and a setting of 1, a strength of 1 peaks at about 0.093, while 2.6 would reach
  // 0.24 and is cut to 0.17. Part of the present shift is added, so quick hits build up, but only
  // to that limit.
  Vec2 peak = Vec2(0.044, 0.082) * impulse + shift * 0.28;
  if (const double most = 0.17 * place; length(peak) > most) peak *= most / length(peak);
  // A weaker kick is dropped while a stronger one still rises. Otherwise the new one takes over
  // from the present shift, so the picture does not jump.
  if (kick_ && kick_->age < kick_->attack() && length(peak) < length(kick_->peak)) return;
  kick_ = Kick{.time = seconds, .origin = shift, .peak = peak};
}

void OrbitCamera::shake(double seconds) {
  if (!kick_) return;
  kick_->age += seconds;
  const double attack = kick_->attack();
  if (kick_->age < attack) {
    shift = lerp(kick_->origin, kick_->peak, smoothstep(0, attack, kick_->age));
  } else {
    shift = kick_->peak * (1 - smoothstep(attack, kick_->time, kick_->age));
    if (kick_->age >= kick_->time) kick_.reset();
  }
}

// ---- Mouse and fingers

void OrbitCamera::clear_gesture() {
  fingers_.clear();
  mouse_down_ = false;
  pick_pointer_ = NOBODY;
}

// Changes nothing. A finger's landing or a button's press only begins a gesture, so neither is
// owned yet.
bool OrbitCamera::owns_pointer(const InputEvent& event) const {
  if (event.is_touch()) return event.kind != InputEvent::TOUCH_DOWN && fingers_.contains(event.finger);
  if (event.emulated) return false;
  if (event.kind == InputEvent::MOUSE_MOTION) return mouse_down_ || pick_pointer_ == MOUSE;
  if (event.kind != InputEvent::MOUSE_BUTTON || event.pressed) return false;
  return event.button == MouseButton::RIGHT ? mouse_down_
                                            : event.button == MouseButton::LEFT && pick_pointer_ == MOUSE;
}

bool OrbitCamera::handle(const InputEvent& event, bool allow_begin) {
  switch (event.kind) {
    case InputEvent::TOUCH_DOWN:
      // allow_begin bars only new gestures; known fingers may still drag and lift, so a gesture
      // can always end.
      if (!allow_begin || fingers_.size() >= 2) return false;
      fingers_[event.finger] = event.at;
      // A second finger gives up the pick for good, even if it lifts again before the first.
      pick_pointer_ = selecting && fingers_.size() == 1 ? event.finger : NOBODY;
      pick_origin_ = event.at;
      return true;
    case InputEvent::TOUCH_UP: {
      if (!fingers_.erase(event.finger)) return false;
      const bool picks = pick_pointer_ == event.finger && !event.cancelled &&
                         tess::distance(event.at, pick_origin_) <= TAP_REACH;
      if (pick_pointer_ == event.finger) pick_pointer_ = NOBODY;
      if (picks) tapped.emit(event.at);
      return true;
    }
    case InputEvent::TOUCH_DRAG:
      return drag_finger(event);
    case InputEvent::MOUSE_BUTTON:
    case InputEvent::MOUSE_MOTION:
    case InputEvent::WHEEL:
      return !event.emulated && fingers_.empty() && !RunFacts::has("mobile") &&
             handle_mouse(event, allow_begin);
    default:
      return false;
  }
}

bool OrbitCamera::drag_finger(const InputEvent& event) {
  const auto finger = fingers_.find(event.finger);
  if (finger == fingers_.end()) return false;
  if (fingers_.size() == 2) {
    const Vec2 other =
        fingers_.begin()->first == event.finger ? fingers_.rbegin()->second : fingers_.begin()->second;
    // Spreading from 100 to 200 units gives 0.5, which halves the distance within its limits. The
    // floor of 12 avoids dividing by almost nothing when the fingers meet.
    zoom(std::max(12.0, tess::distance(finger->second, other)) /
         std::max(12.0, tess::distance(event.at, other)));
  } else if (pick_pointer_ == event.finger && tess::distance(event.at, pick_origin_) <= TAP_REACH) {
    return true;
  } else {
    pick_pointer_ = NOBODY;
    rotate(event.moved);
  }
  finger->second = event.at;
  return true;
}

bool OrbitCamera::handle_mouse(const InputEvent& event, bool allow_begin) {
  if (event.kind == InputEvent::WHEEL) {
    if (!allow_begin || event.wheel.y == 0) return false;
    zoom(event.wheel.y > 0 ? 0.89 : 1.12);
    return true;
  }
  if (event.kind == InputEvent::MOUSE_MOTION) {
    if (pick_pointer_ == MOUSE && tess::distance(event.at, pick_origin_) > TAP_REACH) pick_pointer_ = NOBODY;
    if (mouse_down_) rotate(event.moved);
    return mouse_down_;
  }
  if (event.button == MouseButton::RIGHT) {
    if (event.pressed && !allow_begin) return false;
    const bool was = mouse_down_;
    mouse_down_ = event.pressed;
    // A release is the camera's only if the press was, so that one begun elsewhere passes on.
    return event.pressed || was;
  }
  if (event.button != MouseButton::LEFT || !selecting) return false;
  if (event.pressed) {
    if (!allow_begin) return false;
    pick_pointer_ = MOUSE;
    pick_origin_ = event.at;
    return true;
  }
  const bool picks = pick_pointer_ == MOUSE && tess::distance(event.at, pick_origin_) <= TAP_REACH;
  pick_pointer_ = NOBODY;
  if (picks) tapped.emit(event.at);
  return picks;
}

}  // namespace tess
