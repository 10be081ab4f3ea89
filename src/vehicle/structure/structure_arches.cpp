// Wheel arches: profiles swept through the side of a structure.

#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/structure_cuts.hpp"

namespace tess::StructureOperations {

namespace {

// The arch seen from the side: x rearward from the box's middle, y the height.
Polygon arch_profile(const Box& bounds, int style, double arc) {
  // The outline runs along the base toward +x and back over the top to where it began.
  const double half = bounds.size().z / 2, base = bounds.low.y, rise = bounds.size().y;
  Polygon profile;
  const auto add = [&](double along, double up) {
    const Vec2 point{half * along, base + rise * up};
    // Points within 1 mm of the last one are dropped, so the prism built on this outline gets no
    // side without length.
    if (profile.empty() || distance(profile.back(), point) > 0.001) profile.push_back(point);
  };
  add(-1, 0);
  add(1, 0);
  if (style == 2) {
    for (const Vec2& point : {Vec2(1, 0.46), {0.68, 1}, {-0.68, 1}, {-1, 0.46}}) add(point.x, point.y);
  } else if (style == 4) {
    for (const Vec2& point : {Vec2(0.96, 0.76), {0.84, 1}, {-0.84, 1}, {-0.96, 0.76}}) add(point.x, point.y);
  } else {
    const int steps = style == 3 ? 5 : 12;
    // Up to an exponent of 2 the outline stays convex, as carve needs: at 2 the curve is the
    // parabola 1 - x², and beyond that its feet would flare. Smaller values make the arch fuller:
    // where the sine is 0.5, an exponent of 0.5 gives 0.71 and one of 2 gives 0.25.
    const double knee = style == 0 ? 0.23 : 0, exponent = clamp(arc, 0.5, 2);
    for (int i = 0; i <= steps; ++i) {
      const double turn = PI * i / steps;
      add(std::cos(turn), knee + (1 - knee) * std::pow(std::max(0.0, std::sin(turn)), exponent));
    }
  }
  // Without a knee the curve ends at (-1, 0), where the outline began.
  if (distance(profile.back(), profile.front()) <= 0.001) profile.pop_back();
  return profile;
}

// The side plate that an arch is cut into.
Free::Face side_plate(const Free::Mesh& mesh, const Vec3& near, int side) {
  const int upper = side < 0 ? Armor::LEFT_SIDE : Armor::RIGHT_SIDE, lower = upper + Armor::BELOW_STEP;
  // When the side has no closed plate this stays as it is, so the faces that close the cut still
  // get the side's zone.
  Free::Face nearest{.id = 0, .zone = upper};
  double best = INF;
  for (const Free::Mesh::Loop& face : mesh.faces) {
    if (face.open || (face.zone != upper && face.zone != lower)) continue;
    const double away = distance(Free::center(mesh.polygon(face)), near);
    if (away >= best) continue;
    best = away;
    nearest = face;
  }
  return nearest;
}

Edit cut_arch(const Free::Mesh& mesh, const Box& bounds, int side, int style, double arc, double angle) {
  const Vec3 center = bounds.center();
  const double turn = radians(angle);
  std::vector<Vec3> outline;
  for (const Vec2& point : arch_profile(bounds, style, arc)) {
    // The profile's x already counts from the middle, its height does not. A positive angle lifts
    // the end toward +z.
    const double along = point.x, up = point.y - center.y;
    outline.emplace_back(center.x, center.y + std::sin(turn) * along + std::cos(turn) * up,
                         center.z + std::cos(turn) * along - std::sin(turn) * up);
  }
  std::vector<Plane> volume = Free::prism_planes(outline, -RIGHT);
  // The prism has no ends of its own. For a box from x = 0.9 to 1.4 these planes keep -x <= -0.9
  // and x <= 1.4.
  volume.push_back({-RIGHT, -bounds.low.x});
  volume.push_back({RIGHT, bounds.high.x});
  return carve(mesh, volume, side_plate(mesh, center, side));
}

}  // namespace

Edit wheel_clearance(const Free::Mesh& mesh, const Box& bounds, int side, int style, double arc, bool mirror,
                     double angle) {
  Edit result = cut_arch(mesh, bounds, side, style, arc, angle);
  if (result && mirror) {
    Box other = bounds;
    other.low.x = -bounds.high.x;
    other.high.x = -bounds.low.x;
    // The angle keeps its sign because it turns in y and z, which mirroring in x leaves alone.
    // Cutting the first result keeps both arches.
    result = cut_arch(result.mesh, other, -side, style, arc, angle);
  }
  return if_storable(std::move(result));
}

}  // namespace tess::StructureOperations
