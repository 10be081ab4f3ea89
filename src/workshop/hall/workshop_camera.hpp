#pragma once

// The workshop's camera: it circles the vehicle and eases to wherever it is told to look.
// Settled, it costs nothing. Angles are radians, places on the screen UI units.

#include <optional>
#include <span>
#include <vector>

#include "engine/render/camera.hpp"

namespace tess {

class WorkshopCamera : public Camera {
 public:
  explicit WorkshopCamera(bool showcase = false);

  // ---- What the player does

  void drag(const Vec2& moved);
  void zoom(double factor);  // below 1 is closer; the buttons use 1.13 and 0.885
  void reset_view();

  // ---- What it looks at

  void set_framing(const Rect& area);          // the free part of the screen; an empty one is all of it
  void set_bounds(std::vector<Vec3> corners);  // of all that must be seen, in the world
  const Box& bounds() const { return bounds_; }
  void focus_part(const Vec3& point);                                 // in the world
  void frame_running_gear(int side, const Vec3& point, bool single);  // 0 left; `single`: only that point

  enum class Geometry { FRONT, SIDE, TOP };
  void geometry_view(Geometry view);

  // Without perspective, but for the first, which is the usual view.
  enum class Analysis { OFF, TOP, SIDE, FRONT };
  void analysis_view(Analysis view);
  Analysis analysis() const { return analysis_; }
  Signal<Analysis> analysis_view_changed;

  // All about how it looks, to come back to; always to the usual view.
  struct Orbit {
    double heading = 0.71;  // 0: from the front; positive: from the vehicle's right
    double pitch = 0.37;    // above the focus
    double magnification = 0.99;
    std::optional<Vec3> focus = {};  // else the whole vehicle
    bool operator==(const Orbit&) const = default;
  };
  struct State {
    Orbit orbit;
    std::optional<Orbit> outside;  // of an open vehicle: to return to when it is closed
    Vec2 turned{0.0};
    double distance = 0;
    Vec3 focus{0.0};
  };
  State state() const;
  void restore(const State& state);
  const Orbit& orbit() const { return orbit_; }
  void set_orbit(const Orbit& orbit);

  // ---- Kept by the workshop's space

  void set_cutaway(bool cutaway);   // an open vehicle has a view of its own
  std::span<const Vec3> obstacles;  // see Kernels::workshop_camera
  void wake();

  static constexpr double SETTLE = 0.65;  // s that it moves on after a change

 private:
  void ready() override;
  void frame(double seconds) override;
  void notice(Notice notice) override;

  void update(double weight);
  void compose(const Vec2& screen, double weight);
  void stand_back(std::span<const Vec3> framed, const Basis& axes, const Vec2& pan, const Vec2& opening,
                  double weight);
  void look_parallel(const Basis& axes, const Vec2& screen);
  Vec3 middle(const Basis& axes, const Vec2& pan) const;

  const bool showcase_;
  Orbit orbit_;
  std::optional<Orbit> outside_;  // while the vehicle is open
  Analysis analysis_ = Analysis::OFF;
  Rect framing_;
  Box bounds_{{-1.5, 0.13, -2.8}, {1.5, 2.18, 2.8}};
  std::vector<Vec3> outline_;

  // Where it has got to.
  double settle_ = SETTLE;
  Vec2 turned_{0.0};  // heading and pitch
  Rect composition_;
  Vec3 focus_{0, 1.2, 0};
  double distance_ = 0;  // 0: nowhere yet
};

}  // namespace tess
