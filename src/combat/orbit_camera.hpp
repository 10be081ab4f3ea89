#pragma once

// The one camera of every battle and of the range: behind a vehicle, free around it, in
// a gun sight, in an observation device, or flying as an observer.
//
// Its aim lies a little below the middle of what it sees, so that the vehicle does not
// hide the target. Headings are radians: 0 looks along −z, standing at +z.

#include <map>
#include <optional>

#include "engine/render/camera.hpp"
#include "engine/scene/signal.hpp"

namespace tess {

class OrbitCamera : public Camera {
 public:
  static constexpr double DEFAULT_PITCH = 0.23, DEFAULT_DISTANCE = 8.8;
  static constexpr double AIM_LIFT = 0.2, CHASE_LOOK_DOWN = 0.13;  // rad
  static constexpr double CHASE_FOV = 59, SCOPE_FOV = 29;          // °
  static constexpr double SCOPE_YAW_LIMIT = 0.7, SCOPE_PITCH_LIMIT = 0.42;

  OrbitCamera();

  Signal<const Vec2&> tapped;  // while `selecting`: a place on the screen

  // ---- Following a vehicle

  void follow(Node3D& vehicle, double length);  // m that should fit into the picture
  void recenter();                              // behind it, or along the gun
  void toggle_free_look();                      // looks around without aiming
  void kick(double strength, double seconds);   // a shot, a hit

  // ---- Looking through something. Markers look along their −z.

  void set_scope(Node3D* eye, const Vec2& limits = {14, 40},
                 Node3D* art = nullptr);  // `art` is hidden meanwhile
  void set_observation(Node3D* sight, double fov = 35, Node3D* rotator = nullptr);
  void zoom_scope(double factor);
  bool through_glass() const { return bool(scope_) || bool(observation_); }
  bool scoped() const { return bool(scope_); }
  bool observing() const { return bool(observation_); }

  // ---- Aiming

  Vec3 aim_direction() const;
  // How much larger something there has to be to look as it does from so many metres without a sight.
  double enlarging(const Vec3& at, double metres) const;
  Vec2 aim_screen_position() const;
  void aim_at(const Vec3& point);  // from wherever it looks
  // The gun has yet to come round to where it is to look.
  bool swings() const { return withheld_ != Vec2(0.0); }
  void nudge_aim(const Vec2& axis, double seconds);  // by keys

  // ---- Observers

  void start_observer_flight(const Vec3& at, double yaw, double inclination, bool above, bool snap = false);
  void follow_observer(Node3D& vehicle, double length);

  // ---- Mouse and fingers

  bool handle(const InputEvent& event, bool allow_begin);  // whether it was for the camera
  bool owns_pointer(const InputEvent& event) const;        // it belongs to a gesture that has begun
  void clear_gesture();

  Handle<Node3D> target;
  double heading = 0, pitch = DEFAULT_PITCH, distance = DEFAULT_DISTANCE;
  bool free_look = false;
  bool selecting = false;      // taps pick things instead of turning the camera
  Handle<Node3D> scope_level;  // in a scope: what it looks along, where the eye itself points at the sky
  double scope_fov = SCOPE_FOV;
  Vec2 scope_limits{14, 40};  // °
  double follow_height = 0;   // m, of observers
  Vec3 flight_position{0.0};

 private:
  void frame(double seconds) override;
  void step(double seconds) override;

  Vec3 offset(double at_pitch) const;  // from what is looked at to the camera, unit length
  Vec3 target_point() const;
  void place(double seconds);
  void rotate(const Vec2& dragged);
  Vec2 scope_ahead() const;  // heading and pitch of the middle of what it can see
  void limit_angles();
  void zoom(double factor);
  bool drag_finger(const InputEvent& event);
  bool handle_mouse(const InputEvent& event, bool allow_begin);
  void shake(double seconds);
  void leave_everything();

  double chase_distance_ = DEFAULT_DISTANCE;
  Vec3 focus_{0.0};
  double arm_ = DEFAULT_DISTANCE;  // after walls
  struct View {
    double heading, pitch, distance;
  };
  std::optional<View> saved_aim_;

  Handle<Node3D> scope_, scope_art_;
  bool art_shown_ = true;
  double blend_left_ = 0;  // s until the eye is where it belongs
  Vec2 withheld_{0.0};     // rad across and down from the view to what was wished, until the gun comes round
  Handle<Node3D> observation_, observation_head_;

  bool flying_ = false, overhead_ = false, observer_orbit_ = false;
  double flight_fov_ = CHASE_FOV;

  struct Kick {
    double age = 0, time = 0;
    Vec2 origin{0.0}, peak{0.0};
    double attack() const { return std::min(0.052, 0.27 * time); }
  };
  std::optional<Kick> kick_;

  static constexpr int NOBODY = -1, MOUSE = -2;
  std::map<int, Vec2> fingers_;
  bool mouse_down_ = false;
  int pick_pointer_ = NOBODY;
  Vec2 pick_origin_{0.0};
};

}  // namespace tess
