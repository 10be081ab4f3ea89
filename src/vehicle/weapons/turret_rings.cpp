// The rings that turrets turn on.

#include <algorithm>

#include "vehicle/design/record.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::WeaponLayout {

namespace {

// Sizes the ring under a turret and derives its radius, mass and opening. ring_size takes a stored
// width and length first, then a positive stored diameter, and otherwise twice recommended_ring,
// which measures the turret's floor according to how its shell is built. Radius, mass and aperture
// all go through ring_size and so follow the same order. ring_fits separately tests a ring against
// bounding planes.
constexpr double SMALLEST = 0.27;  // m, radius of a recommended ring
constexpr double MARGIN = 0.88;    // of what the floor would carry

// Shrinks the ring in steps of 0.075 m until it fits the floor. The search also ends at 0.28 m or
// less without a fit, and recommended_ring then lifts the result to at least SMALLEST.
double free_floor_ring(const Dict& turret, double span) {
  const Shared<ArmorSolid> body = Free::solid(turret);
  const std::optional<SkinHit> floor = Free::floor_at(*body, Vec3(0.0));
  if (!floor) return 0.3 * span;
  double radius = 0.42 * span;
  while (radius > 0.28 && !Free::fit_at_plane(*body, floor->point, -UP, radius)) radius -= 0.075;
  return radius;
}

// From the turret's axis to its nearest wall, on floor level.
double floor_reach(const Dict& turret) {
  double reach = INF;
  for (const Plane& wall : Hull::turret_planes(turret, ArmorSide::OUTER)) {
    // Dividing by the level part of the normal gives the distance along the floor: a wall with a
    // level part of 0.8 and d = 0.8 stands 1 m away. Nearly flat plates such as roofs are passed
    // over, as they bound nothing sideways.
    const double level = std::hypot(wall.normal.x, wall.normal.z);
    if (level > 0.025) reach = std::min(reach, wall.d / level);
  }
  return reach;
}

}  // namespace

Vec2 ring_size(const Dict& turret) {
  const bool across = turret.has("ring_width"), along = turret.has("ring_length");
  double usual = 0;
  if (!across || !along) {
    const double stored = turret.real("ring_diameter");
    // The recommendation is a radius, the stored figure a diameter.
    usual = stored > 0 ? stored : 2 * recommended_ring(turret);
  }
  return {turret.real("ring_width", usual), turret.real("ring_length", usual)};
}

// The shorter side counts, so the circle stays inside an oval ring.
double ring_radius(const Dict& turret) {
  const Vec2 size = ring_size(turret);
  return std::min(size.x, size.y) / 2;
}

double ring_height(const Dict& turret) {
  return turret.real("ring_height", RING_DEFAULT_HEIGHT);
}

// A ring of 2 m by 2 m at the default height comes to 96, and twice the height doubles it.
double ring_mass(const Dict& turret) {
  const Vec2 size = ring_size(turret);
  return 24 * size.x * size.y * ring_height(turret) / RING_DEFAULT_HEIGHT;
}

double ring_aperture(const Dict& turret) {
  return mount_mode(turret) == MountMode::RING ? 0.8 * ring_radius(turret) : 0;
}

double recommended_ring(const Dict& turret) {
  const double span = std::min(turret.real("width"), turret.real("length"));
  if (Free::active(turret)) return std::max(SMALLEST, free_floor_ring(turret, span));
  if (Cast::uses(turret)) return std::max(SMALLEST, MARGIN * Cast::floor_radius(*Cast::shell(turret)));
  if (turret.whole("form") == 0 && turret.array("outline").empty()) return 0.42 * span;
  // A nearest wall 0.8 m away gives 0.704 m. The upper bound also catches the infinite reach of a
  // turret without upright walls.
  return clamp(MARGIN * floor_reach(turret), SMALLEST, 0.49 * span);
}

Transform ring_roof_pose(const DesignContext& context, const Dict& turret) {
  Transform pose = own_pose(turret);
  pose.origin.y = roof(context, ArmorSide::OUTER, pose.origin);
  return pose;
}

bool ring_fits(std::span<const Plane> planes, const Vec3& at, double radius, double longitudinal,
               const Basis& facing) {
  const double along = longitudinal < 0 ? radius : longitudinal;
  return std::ranges::all_of(planes, [&](const Plane& plane) {
    const Vec3 normal = plane.normal * facing;  // in the ring's own axes
    // The root is how far the ellipse reaches towards the plane, so the test is on its outermost
    // point: 1 m inside the plane, a radius of 0.9 passes. Without planes every ring fits.
    return plane.distance(at) + std::hypot(radius * normal.x, along * normal.z) <= Hull::EPSILON;
  });
}

}  // namespace tess::WeaponLayout
