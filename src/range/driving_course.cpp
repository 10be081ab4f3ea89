/*
 * Lays out a test surface as static boxes and returns the pose from which a vehicle starts on it.
 * The key of the case picks special shapes, its tilt the slope and its ground the surface mark.
 * Positions are given relative to the origin, which slab adds at the end.
 */
#include "range/driving_course.hpp"

#include <cmath>

#include "engine/physics/body.hpp"
#include "engine/render/drawable.hpp"
#include "engine/render/shapes.hpp"
#include "shapes/geometry.hpp"

namespace tess::DrivingCourse {

const std::array<Case, 14> CASES = std::to_array<Case>({
    {"asphalt", "平整柏油路", TravelGround::ASPHALT},
    {"concrete", "平整水泥路", TravelGround::CONCRETE},
    {"slope5", "5° 坡道", TravelGround::ASPHALT, 5},
    {"slope10", "10° 坡道", TravelGround::ASPHALT, 10},
    {"slope15", "15° 坡道", TravelGround::ASPHALT, 15},
    {"bumps", "连续起伏", TravelGround::ASPHALT},
    {"one_side", "单侧路肩", TravelGround::ASPHALT},
    {"soil", "泥土", TravelGround::SOIL},
    {"grass", "草地", TravelGround::GRASS},
    {"sand", "沙地", TravelGround::SAND},
    {"mud", "湿泥", TravelGround::WET_MUD},
    {"puddle", "积水路面", TravelGround::PUDDLE},
    {"steep", "低附着陡坡", TravelGround::SAND, 42},
    {"drop", "路沿落差", TravelGround::ASPHALT},
});

namespace {

struct Builder {
  Node& parent;
  TravelGround ground;
  Vec3 origin;
  bool visible;

  // The collision body is made in either case; `visible` decides only about the mesh.
  void slab(const Vec3& size, const Transform& pose) const {
    StaticBody& body = parent.add<StaticBody>("Course slab");
    surface_marks(body).travel = ground;
    body.add_shape(Shape::box(size));
    body.set_pose({pose.basis, origin + pose.origin});
    if (!visible) return;
    body.add<MeshNode>("Road surface").mesh =
        Mesh::make(Shapes::box(size), Geometry::material(Ground::profile(ground).mark.lightened(0.2)));
  }

  // One side of a bump: its upper face passes through `top`.
  void rise(const Vec3& top, double width, double angle) const {
    constexpr double LENGTH = 0.78, THICKNESS = 0.28;  // m; along the ground
    const Basis tilt = rotation(RIGHT, angle);
    // Dividing by the cosine keeps the extent along the ground at 0.78 m whatever the angle, so
    // two faces meet without a gap.
    slab({width, THICKNESS, LENGTH / std::cos(angle)}, {tilt, top - tilt[1] * (THICKNESS / 2)});
  }

  void bumps() const {
    constexpr double HEIGHTS[]{0.055, 0.09, 0.12}, RUN = 0.78, WIDTH = 11;
    for (int i = 0; i < 7; ++i) {
      // The first bump climbs from z = -6.61 to 0.055 m at -7.39, about 4°, and the second face
      // brings it down by -8.17. Centres at half the height put the feet at ground level.
      const double height = HEIGHTS[i % 3], z = -7 - 4.9 * i, angle = std::atan2(height, RUN);
      rise({0, height / 2, z}, WIDTH, angle);
      rise({0, height / 2, z - RUN}, WIDTH, -angle);
    }
  }
};

}  // namespace

Transform build(Node& parent, const Case& course, const Vec3& origin, bool visible) {
  const Builder builder{parent, course.ground, origin, visible};
  if (course.key == "drop") {
    builder.slab({18, 1, 24}, at({0, -0.5, 4}));
    // The upper slab ends at z = -8 with its top at 0; the lower one has its top at -3 and starts
    // at -6, so it reaches under the edge.
    builder.slab({18, 1, 80}, at({0, -3.5, -46}));
    return at(origin);
  }
  const Basis tilt = rotation(RIGHT, radians(course.tilt));
  const Vec3 size(course.key == "grass" ? 44 : 18, 1, course.key == "steep" ? 176 : 130);
  // The offset is tilted too, so the upper face passes through the origin at any slope and the
  // returned pose lies on it.
  builder.slab(size, {tilt, tilt * Vec3(0, -0.5, -37)});
  if (course.key == "bumps") builder.bumps();
  // Covers x from 0.4 to 2.9, right of the centre line, and is 0.095 m high, so only one side of a
  // vehicle centred there climbs it.
  if (course.key == "one_side") builder.slab({2.5, 0.095, 9}, at({1.65, 0.0475, -12.5}));
  return {tilt, origin};
}

}  // namespace tess::DrivingCourse
