/*
 * Works out how far a camera may back away from its focus: the distance at which a box fills the
 * picture, and the distance that walls and upright cylinders leave free. Both count along the
 * camera's back axis and are returned uncompared.
 */
#include "kernels/workshop.hpp"

namespace tess::Kernels {

namespace {

constexpr double CLEARANCE = 0.25;  // m between the eye and a wall

// Distance along `way` to an upright cylinder (x, radius, z).
double to_cylinder(const Vec3& from, const Vec3& way, const Vec3& cylinder) {
  const Vec2 off{from.x - cylinder.x, from.z - cylinder.z}, flat{way.x, way.z};
  const double outside = dot(off, off) - cylinder.y * cylinder.y;
  const double speed = dot(flat, flat), toward = -dot(off, flat);
  // A vertical way has no flat part, so `toward` is 0 and it returns here, before the division by
  // `speed`.
  if (outside <= 0 || toward <= 0) return INF;
  const double root = toward * toward - speed * outside;
  return root < 0 ? INF : (toward - std::sqrt(root)) / speed;
}

// Distance along `way` to the walls from within the room.
double to_wall(const Vec3& from, const Vec3& way, const Box& room) {
  double nearest = INF;
  for (int axis = 0; axis < 3; ++axis) {
    if (way[axis] == 0) continue;
    const double wall = way[axis] > 0 ? room.high[axis] : room.low[axis];
    nearest = std::min(nearest, (wall - from[axis]) / way[axis]);
  }
  return nearest;
}

}  // namespace

CameraReach workshop_camera(const Box& box, const Vec3& focus, const Basis& axes, const Vec2& aperture,
                            const Vec2& pan, double magnification, const Box& room,
                            std::span<const Vec3> obstacles) {
  CameraReach reach;
  for (const Vec3& corner : box.corners()) {
    const Vec3 p = glm::transpose(axes) * (corner - focus);
    const double across = std::abs(p.x - pan.x * p.z) / aperture.x;
    const double upward = std::abs(p.y - pan.y * p.z) / aperture.y;
    // With an aperture of 0.5, a corner 1 m aside and 2 m toward the eye needs 2 + 1 / 0.5 = 4 m.
    reach.fit = std::max(reach.fit, magnification * (p.z + std::max(across, upward)));
  }

  const Vec3 way = axes * Vec3{pan, 1};
  reach.limit = to_wall(focus, way, room);
  for (const Vec3& obstacle : obstacles)
    reach.limit = std::min(reach.limit, to_cylinder(focus, way, obstacle));
  // Distances count in lengths of `way`, so the clearance is converted: a pan of (0.75, 0) makes
  // it 1.25 long, and 0.25 m becomes 0.2.
  reach.limit = std::max(0.0, reach.limit - CLEARANCE / length(way));
  return reach;
}

}  // namespace tess::Kernels
