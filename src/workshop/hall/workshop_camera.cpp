/*
 * Moves the workshop's camera around the vehicle. Input only changes the wanted orbit and wakes
 * the camera; the frames after that ease the turn, focus, distance and lens towards it until the
 * settling time is over. Each update first finds the free part of the screen, then turns, then
 * either stands back in perspective within the hall or looks in parallel for an analysis. While
 * the vehicle is cut open, the orbit from before is kept aside, and its presence is also what
 * marks the cutaway.
 */
#include "workshop/hall/workshop_camera.hpp"

#include "engine/core/kind_table.hpp"
#include "engine/render/picture_keeper.hpp"
#include "kernels/workshop.hpp"
#include "settings/graphics.hpp"
#include "settings/preferences.hpp"
#include "workshop/hall/industrial_hall.hpp"

namespace tess {

namespace {

constexpr double BASE_FOV = 46, WIDEST_FOV = 61;                // degrees
constexpr double EASING = 15;                                   // rate per second
constexpr double LOWEST = 0.07, HIGHEST = 1.25;                 // rad above the focus
constexpr double FARTHEST = 1.24;                               // magnification
constexpr double HEADING_SPEED = 0.0064, PITCH_SPEED = 0.0048;  // rad for each unit that is dragged
constexpr WorkshopCamera::Orbit SHOWCASE_ORBIT{.heading = -0.69, .pitch = 0.28, .magnification = 0.98};

// The eye stands at the focus plus `back` times the distance.
Basis orbit_axes(double heading, double pitch) {
  // With heading and pitch 0 this is (0, 0, −1): the eye stands on the −z side. A growing pitch
  // lifts it.
  const Vec3 back{std::sin(heading) * std::cos(pitch), std::sin(pitch), -std::cos(heading) * std::cos(pitch)};
  return facing(-back);
}

std::vector<Vec3> corners_of(const Box& box) {
  const std::array<Vec3, 8> corners = box.corners();
  return {corners.begin(), corners.end()};
}

}  // namespace

WorkshopCamera::WorkshopCamera(bool showcase) : showcase_(showcase) {
  lens = {.fov = BASE_FOV, .near = 0.075, .far = 76};
  if (showcase) orbit_ = SHOWCASE_ORBIT;
  // Starts where the orbit is, so that the first picture does not swing into place.
  turned_ = {orbit_.heading, orbit_.pitch};
  outline_ = corners_of(bounds_);
}

void WorkshopCamera::ready() {
  make_current();
  const bool simple = Graphics::level(Graphics::SHADOWS) <= Graphics::LOW;
  add<PictureKeeper>("Keeper", simple ? PictureKeeper::Shadows::WAIT : PictureKeeper::Shadows::EXACT);
  // Full weight: all is taken over at once, without easing.
  update(1);
}

// To be called after each change of the wanted view, as no frames are heard once the camera has
// settled.
void WorkshopCamera::wake() {
  settle_ = SETTLE;
  listen(FRAME, true);
}

void WorkshopCamera::notice(Notice notice) {
  if (notice == Notice::RESIZED) wake();
}

void WorkshopCamera::frame(double seconds) {
  settle_ -= seconds;
  update(ease(EASING, seconds));
  if (settle_ <= 0) listen(FRAME, false);
}

// ---- What the player does

void WorkshopCamera::drag(const Vec2& moved) {
  // Dragging leaves an analysis view. Its pitch may lie outside the usual range and is brought
  // back before the drag is added: from 1.57, a pull of −0.1 gives 1.15, while clamping only
  // afterwards would leave 1.25.
  if (analysis_ != Analysis::OFF) {
    analysis_ = Analysis::OFF;
    orbit_.pitch = clamp(orbit_.pitch, LOWEST, HIGHEST);
    analysis_view_changed.emit(analysis_);
  }
  const Vec2 way = Preferences::orient_camera_drag(moved) * Preferences::live.sensitivity;
  orbit_.heading = wrap_radians(orbit_.heading - HEADING_SPEED * way.x);
  orbit_.pitch = clamp(orbit_.pitch + PITCH_SPEED * way.y, LOWEST, HIGHEST);
  wake();
}

void WorkshopCamera::zoom(double factor) {
  // A cutaway may be looked at from nearer.
  const double nearest = outside_ ? 0.19 : 0.35;
  orbit_.magnification = clamp(orbit_.magnification * factor, nearest, FARTHEST);
  wake();
}

void WorkshopCamera::reset_view() {
  set_orbit(outside_ ? Orbit{.pitch = 0.62, .magnification = 0.9} : Orbit{});
}

// ---- What it looks at

void WorkshopCamera::set_framing(const Rect& area) {
  framing_ = area;
  wake();
}

void WorkshopCamera::set_bounds(std::vector<Vec3> corners) {
  // Without corners the former bounds stay, since there would be nothing to frame.
  if (corners.empty()) return;
  bounds_ = Box::of(corners);
  outline_ = std::move(corners);
  wake();
}

void WorkshopCamera::focus_part(const Vec3& point) {
  orbit_.focus = point;
  orbit_.magnification = outside_ ? 0.81 : 0.88;
  wake();
}

void WorkshopCamera::frame_running_gear(int side, const Vec3& point, bool single) {
  // Replacing the whole orbit also drops an earlier focus. For a single wheel, focus_part() then
  // sets its own focus and magnification over the one given here.
  orbit_ = {.heading = side == 0 ? -1.32 : 1.32, .pitch = 0.16, .magnification = 0.78};
  if (single) focus_part(point);
  wake();
}

void WorkshopCamera::geometry_view(Geometry view) {
  orbit_.heading = view == Geometry::SIDE ? PI / 2 : 0;
  orbit_.pitch = view == Geometry::TOP ? 1.23 : 0.13;
  // The turn jumps instead of easing; only the distance and the rest still glide.
  turned_ = {orbit_.heading, orbit_.pitch};
  wake();
}

void WorkshopCamera::analysis_view(Analysis view) {
  // Heading and pitch. The view from above stays just short of a right angle, where the direction
  // to look would be parallel to the vertical and leave the heading undefined.
  constexpr PerKind<Analysis, Vec2> TURNS({{0.71, 0.37}, {0, PI / 2 - 0.001}, {-PI / 2, 0}, {0, 0}});
  analysis_ = view;
  turned_ = TURNS[view];
  orbit_.heading = turned_.x;
  orbit_.pitch = turned_.y;
  orbit_.focus.reset();
  wake();
  analysis_view_changed.emit(view);
}

WorkshopCamera::State WorkshopCamera::state() const {
  return {orbit_, outside_, turned_, distance_, focus_};
}

void WorkshopCamera::restore(const State& state) {
  analysis_ = Analysis::OFF;
  // It may have been opened or closed since.
  orbit_ = outside_ ? state.orbit : state.outside.value_or(state.orbit);
  // The present cutaway decides, not the saved one. If it is open now but was closed then, the
  // saved orbit serves both inside and outside; if it is closed now, the saved outside orbit is
  // preferred.
  if (outside_) outside_ = state.outside.value_or(state.orbit);
  turned_ = state.turned;
  distance_ = state.distance;
  focus_ = state.focus;
  wake();
}

void WorkshopCamera::set_orbit(const Orbit& orbit) {
  orbit_ = orbit;
  wake();
}

void WorkshopCamera::set_cutaway(bool cutaway) {
  // Opening twice would overwrite the orbit kept for closing, so a repeated call does nothing.
  if (cutaway == outside_.has_value()) return;
  if (cutaway) {
    outside_ = orbit_;
    // Keeps the heading, but looks down at least 0.59 rad into the open vehicle, and lets go of a
    // focus.
    orbit_ = {.heading = orbit_.heading, .pitch = std::max(0.59, orbit_.pitch), .magnification = 0.89};
  } else {
    orbit_ = *std::exchange(outside_, std::nullopt);
  }
  wake();
}

// ---- Where it stands

void WorkshopCamera::update(double weight) {
  const Vec2 screen = SceneView::of(*this).size;
  if (screen.x <= 0 || screen.y <= 0) return;
  // Must come first: pan and opening below are taken from the composition.
  compose(screen, weight);
  turned_ = {lerp_angle(turned_.x, orbit_.heading, weight), lerp(turned_.y, orbit_.pitch, weight)};
  const Basis axes = orbit_axes(turned_.x, turned_.y);
  lens.parallel = analysis_ != Analysis::OFF;
  if (lens.parallel) return look_parallel(axes, screen);

  // It lies in the middle of the free part of the screen.
  const Vec2 aside = composition_.center() - screen * 0.5;
  // In half screen heights, with y turned upwards. If the free part's middle lies 270 px to the
  // right on a screen 1080 px high, x is −0.5: the eye moves left, and the vehicle appears further
  // right.
  const Vec2 pan = Vec2{-aside.x, aside.y} * (2 / screen.y);

  // What is to be seen.
  const Vec3 focus =
      orbit_.focus
          ? Box{{-7, 0.44, -10}, {7, 5.5, 10}}.clamped(*orbit_.focus)
          : Box{{-2.8, 0.53, -3}, {2.8, 4.4, 3}}.clamped(middle(axes, pan * std::tan(radians(lens.fov / 2))));
  // A distance of 0 means that no view has been set yet, so there is nothing to ease from.
  focus_ = distance_ > 0 ? lerp(focus_, focus, weight) : focus;
  const std::vector<Vec3> framed =
      orbit_.focus ? corners_of(Box::around(focus, outside_ ? Vec3{1.2, 0.96, 1.21} : Vec3{2.6, 1.58, 2.44}))
                   : outline_;
  const Vec2 opening = composition_.size() * ((showcase_ ? 0.88 : 0.89) / screen.y);
  stand_back(framed, axes, pan, opening, weight);
}

// Eases to the part of the screen that is free.
void WorkshopCamera::compose(const Vec2& screen, double weight) {
  // The framing counts only where it overlaps the screen. Without overlap the whole screen is
  // used, or in the showcase the part from 31 % to 97 % of its width. The first area is taken
  // without easing.
  Rect area{{0, 0}, screen};
  if (const Rect free = framing_.intersection(area); free.size().x > 0 && free.size().y > 0)
    area = free;
  else if (showcase_)
    area = Rect::at({0.31 * screen.x, 0.1 * screen.y}, {0.66 * screen.x, 0.8 * screen.y});
  composition_ = composition_.empty() ? area
                                      : Rect::at(lerp(composition_.low, area.low, weight),
                                                 lerp(composition_.size(), area.size(), weight));
}

// As far from the focus as all that is framed needs, and as the hall allows.
void WorkshopCamera::stand_back(std::span<const Vec3> framed, const Basis& axes, const Vec2& pan,
                                const Vec2& opening, double weight) {
  // Asks for each corner separately and keeps the largest distance that one needs. `lens_width` is
  // the tangent of half the view angle, which turns shares of the screen into slopes.
  const auto reach = [&](double lens_width) {
    Kernels::CameraReach all;
    for (const Vec3& corner : framed) {
      const Kernels::CameraReach one =
          Kernels::workshop_camera({corner, corner}, focus_, axes, glm::max(opening * lens_width, Vec2(0.12)),
                                   pan * lens_width, orbit_.magnification, IndustrialHall::ROOM, obstacles);
      all = {std::max(all.fit, one.fit), one.limit};
    }
    return all;
  };
  const double base = std::tan(radians(BASE_FOV / 2));
  Kernels::CameraReach room = reach(base);

  // Where walls are too near, a wider lens still shows all of it.
  double fov = BASE_FOV;
  // Widens the lens in proportion to what is lacking: for a fit of 8 m and a limit of 6 m, 0.424 ×
  // 8 / 6 = 0.566, which is about 59°. Past 61° the picture is no longer widened.
  if (!orbit_.focus && (showcase_ || room.limit >= 5.5) && room.fit > room.limit)
    fov = std::min(WIDEST_FOV, 2 * degrees(std::atan(base * room.fit / room.limit)));
  lens.fov = lerp(lens.fov, fov, weight);
  const double width = std::tan(radians(lens.fov / 2));
  // The lens is usually still easing, so the distance is worked out again for the angle it has
  // now, not for the one it is heading to.
  if (!about_equal(lens.fov, BASE_FOV)) room = reach(width);

  const double wanted = std::min(room.fit, room.limit);
  if (distance_ == 0) distance_ = wanted;
  // The limit applies after easing, so the eye does not glide through a wall on its way.
  distance_ = std::min(room.limit, lerp(distance_, wanted, weight));
  set_pose({axes, IndustrialHall::ROOM.clamped(focus_ + axes * Vec3{pan * width, 1} * distance_)});
}

// The place that lies in the middle of what is seen: else a long gun that points aside would
// push the vehicle out of the picture's middle.
Vec3 WorkshopCamera::middle(const Basis& axes, const Vec2& pan) const {
  const Vec3 center = bounds_.center();
  // Before the first distance is known, a guess from the size of the bounds stands in.
  const double away = distance_ > 0 ? distance_ : 1.4 * length(bounds_.size());
  struct Edge {
    double seen, at, depth;
  };
  Vec3 shift{0.0};
  // Which corners lie outermost depends on the shift itself, so it is refined in three passes.
  for (int pass = 0; pass < 3; ++pass) {
    for (const int axis : {0, 1}) {
      Edge low{INF, 0, 1}, high{-INF, 0, 1};
      for (const Vec3& corner : outline_) {
        const Vec3 p = glm::transpose(axes) * (corner - center);
        // Corners close to the eye or behind it are held at a fifth of the distance; otherwise the
        // division below could blow up or change sign.
        const double depth = std::max(away - p.z, 0.2 * away), at = p[axis] - pan[axis] * p.z;
        const double seen = (at - shift[axis]) / depth;
        if (seen < low.seen) low = {seen, at, depth};
        if (seen > high.seen) high = {seen, at, depth};
      }
      // Puts both outermost corners equally far from the middle as seen. With −1 at depth 4 and 3
      // at depth 6 the shift is (−6 + 12) / 10 = 0.6, and they appear at −1.6 / 4 = −0.4 and 2.4 /
      // 6 = 0.4.
      shift[axis] = (low.at * high.depth + high.at * low.depth) / (low.depth + high.depth);
    }
  }
  return center + axes * shift;
}

void WorkshopCamera::look_parallel(const Basis& axes, const Vec2& screen) {
  const Box seen = transformed(bounds_, {glm::transpose(axes), {}});
  const Vec2 opening = glm::max(composition_.size(), Vec2{130, 120});
  // Metres for each pixel in the tighter direction, times the screen's height. 7 × 3 m in 1000 ×
  // 600 px needs 0.007 m per pixel, so 7.56 m on a screen of 1080 px.
  const double fit = std::max(seen.size().y / opening.y, seen.size().x / opening.x) * screen.y;
  lens.height = std::max(1.5, 1.18 * fit * orbit_.magnification);
  const Vec2 shift = (composition_.center() - screen * 0.5) * (lens.height / screen.y);
  // Distance does not change the size in a parallel view; the eye only has to stand clear of the
  // vehicle, 1.6 m before its nearest side.
  set_pose({axes, bounds_.center() + axes * Vec3{-shift.x, shift.y, seen.size().z / 2 + 1.6}});
}

}  // namespace tess
