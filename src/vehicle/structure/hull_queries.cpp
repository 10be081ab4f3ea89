// Figures of hulls and turrets, their sections, and what boxes and rays find on them.

#include <algorithm>

#include "kernels/closed_solid.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess::Hull {

// ---- Figures

Moments moments(const ArmorSolid& solid) {
  if (solid.kind == ArmorSolid::Kind::FREE) return solid.moments;
  std::vector<Vec3> triangles;
  for (const ArmorFace& wall : solid.faces) add_fan(triangles, wall.points);
  // The qualifier is needed: within this namespace Hull::moments hides the function that takes
  // triangles.
  return tess::moments(triangles);
}

// First moments add up where centres would not. Volumes 6 and 2 with centres at heights 0.5 and
// 1.5 sum to 6 over 8, a centre at 0.75. Overlapping solids would count their common part twice.
Moments union_moments(std::span<const Shared<ArmorSolid>> solids) {
  Moments sum;
  for (const std::shared_ptr<const ArmorSolid>& solid : solids) {
    const Moments one = moments(*solid);
    sum.first += one.first;
    sum.volume += one.volume;
  }
  return sum;
}

// Twice the farthest reach from x = 0, not the span: points from −1.0 to 1.4 give 2.8. Without
// points it is 0.
double width(const ArmorSolid& solid) {
  double half = 0;
  for (const Vec3& point : solid.points) half = std::max(half, std::abs(point.x));
  return half * 2;
}

namespace {

// Cast shells are rings one above the other.
bool within_rings(const std::vector<std::vector<Vec3>>& rings, const Vec3& point) {
  // Rings run from the bottom up, each level and with as many corners as its neighbour, since the
  // first corner gives the height and corners are paired by index. The first pair around the
  // point's height decides alone.
  for (std::size_t i = 1; i < rings.size(); ++i) {
    const std::vector<Vec3>&lower = rings[i - 1], &upper = rings[i];
    if (point.y < lower[0].y || point.y > upper[0].y) continue;
    // Between rings at 1.0 and 1.4 a point at 1.1 gets 0.25, and the outline is blended a quarter
    // of the way up.
    const double way = clamp(inverse_lerp(lower[0].y, upper[0].y, point.y), 0, 1);
    Polygon outline;
    for (std::size_t side = 0; side < lower.size(); ++side) {
      const Vec3 at = lerp(lower[side], upper[side], way);
      outline.emplace_back(at.x, at.z);
    }
    return contains(outline, {point.x, point.z});
  }
  return false;
}

}  // namespace

bool encloses(const ArmorSolid& solid, const Vec3& point, double depth) {
  switch (solid.kind) {
    case ArmorSolid::Kind::FREE:
      return solid.space->contains(point);
    case ArmorSolid::Kind::CAST:
      return within_rings(solid.rings, point);
    default:
      // The last argument is a tolerance outward, so its negative asks for depth: 0.1 wants the
      // point at least 0.1 m behind each plane. Free and cast solids ignore the depth.
      return inside(solid.planes, point, -depth);
  }
}

Rect roof_rect(std::span<const Vec3> roof) {
  Rect rect;
  for (const Vec3& point : roof) rect.add({point.x, point.z});
  return rect;
}

// Whether the lower roof stays within the upper segment's side walls. Testing its corners is
// enough, as a flat wall that holds all corners holds what lies between them. Hulls without a step
// pass.
bool shoulders_fit(std::span<const Shared<ArmorSolid>> solids) {
  const ArmorFace* top = solids.size() == 2 ? solids[0]->face(Armor::ROOF) : nullptr;
  if (!top) return true;
  const auto walls = std::span(solids[1]->planes).subspan(2);
  return std::ranges::all_of(top->points, [&](const Vec3& point) { return inside(walls, point, EPSILON); });
}

// ---- Sections

Polygon section(std::span<const Plane> planes, bool across) {
  const Plane cut{across ? BACK : RIGHT, 0};
  Polygon points;
  // Corners of the section are where two planes meet the cut, kept only if no other plane excludes
  // them. Every pair is tried, so the planes may come in any order.
  for (std::size_t i = 0; i < planes.size(); ++i) {
    for (std::size_t j = i + 1; j < planes.size(); ++j) {
      const std::optional<Vec3> corner = meeting_point(planes[i], planes[j], cut);
      if (!corner || !inside(planes, *corner, EPSILON)) continue;
      const Vec2 point{across ? corner->x : -corner->z, -corner->y};
      if (std::ranges::find(points, point) == points.end()) points.push_back(point);
    }
  }
  return points.size() < 3 ? points : closed(convex_hull(points));
}

Polygon preview_section(const Dict& hull, bool across, ArmorSide side) {
  const PlaneLists segments = segment_planes(hull, side);
  Polygon lower = section(segments[0], across);
  if (segments.size() == 1) return lower;
  Polygon upper = section(segments[1], across);
  // A closed triangle has four points, so anything shorter encloses no area and the fuller outline
  // is shown alone.
  if (lower.size() < 4 || upper.size() < 4) return upper.size() > lower.size() ? upper : lower;
  // The repeated last point goes, and snapping makes seam corners that differ only by rounding
  // coincide before the outlines are united.
  for (Polygon* outline : {&lower, &upper}) {
    outline->pop_back();
    for (Vec2& point : *outline) point = {snap(point.x, 0.0001), snap(point.y, 0.0001)};
  }
  const std::vector<Polygon> whole = unite(lower, upper);
  // If the union is not a single outline, the section of the whole hull without its step stands
  // in.
  return whole.size() == 1 ? closed(whole[0]) : section(planes(hull, side), across);
}

// ---- Boxes

int geometry_panel(const Dict& structure, const Plane& plane, int face, bool lower_segment) {
  return face >= 2 && Cast::uses(structure) ? Cast::zone(plane.normal) : panel_id(face, lower_segment);
}

std::optional<WallContact> outside(std::span<const Plane> planes, const Box& box, const WallTest& test) {
  std::optional<WallContact> deepest;
  double depth = EPSILON;
  for (int i = 0; i < int(planes.size()); ++i) {
    if (test.skip_floor && i == 1) continue;
    // Level with a wall, the middle of the box's side stands for it.
    const Vec3 corner = box.center() + box.size() * 0.5 * glm::sign(planes[i].normal);
    // The corner is the box's farthest along the normal. A box 2 m wide centred on x = 0 reaches x
    // = 1 towards a right wall at 0.9, which makes 0.1 beyond.
    const double beyond = planes[i].distance(corner);
    if (beyond <= depth) continue;
    const int panel = geometry_panel(test.structure, planes[i], i, test.lower_segment);
    // Depth may only grow after this test, or a removed plate would hide a shallower contact with
    // one that is still there.
    if (!Armor::present(test.structure, panel)) continue;
    depth = beyond;
    deepest = WallContact{.point = planes[i].project(corner), .depth = depth, .wall = i};
  }
  return deepest;
}

std::optional<WallContact> cabin_outside(const PlaneLists& cabins, const Box& box, const Dict& hull) {
  if (Free::active(hull)) return Free::extent_issue(*Free::solid(hull, ArmorSide::INNER), box);
  if (cabins.empty()) return {};
  if (cabins.size() == 1) return outside(cabins[0], box, {.structure = hull});

  // The lower roof is level with its normal up, so its plane's d is the seam's height. A box from
  // 0.5 to 1.5 with the seam at 1.0 is tested as 0.5 to 1.0 below and 1.0 to 1.5 above.
  const double seam = cabins[0][0].d;
  std::optional<WallContact> deepest;
  for (const bool lower : {true, false}) {
    Box slice = box;
    if (lower) slice.high.y = std::min(box.high.y, seam);
    if (!lower) slice.low.y = std::max(box.low.y, seam);
    if (slice.low.y >= slice.high.y) continue;
    std::optional<WallContact> contact =
        outside(cabins[lower ? 0 : 1], slice, {.structure = hull, .lower_segment = lower});
    // At equal depth the lower segment's contact stays, as it is tested first.
    if (!contact || (deepest && deepest->depth >= contact->depth)) continue;
    contact->segment = lower ? 0 : 1;
    deepest = contact;
  }
  return deepest;
}

// ---- Rays

namespace {

struct Ray {
  Vec3 origin, direction;
};

bool on_face(const ArmorFace& wall, const Vec3& normal, const Vec3& point, bool flat_cast) {
  if (flat_cast) {  // the ring of a cast shell need not be convex
    Polygon ring;
    for (const Vec3& corner : wall.points) ring.emplace_back(corner.x, corner.z);
    return contains(ring, {point.x, point.z});
  }
  return Free::on_polygon(wall.points, normal, point, EPSILON);
}

// How far along the ray it meets the wall from outside, if nearer than `reach`.
std::optional<double> travel_to(const Ray& ray, const Plane& plane, double reach) {
  const double facing = dot(plane.normal, ray.direction);
  // Drops walls that face away from the ray and those it grazes at less than about 2°, where the
  // division below would be ill-conditioned.
  if (facing > -0.035) return {};
  // From 3 m in front of a wall with a facing of −0.6 the ray travels 5 m. A negative result means
  // that the origin is already behind the wall.
  const double travel = -plane.distance(ray.origin) / facing;
  if (travel < 0 || travel >= reach) return {};
  return travel;
}

}  // namespace

std::optional<SkinHit> skin_hit(std::span<const Shared<ArmorSolid>> solids, const Vec3& origin,
                                const Vec3& direction, const Dict& structure) {
  if (solids.empty()) return {};
  if (solids[0]->kind == ArmorSolid::Kind::FREE) return Free::hit(*solids[0], origin, direction);

  const Ray ray{origin, direction};
  const bool stepped = solids.size() == 2;
  std::optional<SkinHit> best;
  double nearest = INF;
  // Nearest shrinks only once the point is on the face and the plate is present, so a ray passes
  // through a removed plate to the wall behind it.
  const auto try_wall = [&](const ArmorSolid& solid, const ArmorFace& wall, bool lower) {
    const Plane& plane = solid.planes[wall.index];
    const std::optional<double> travel = travel_to(ray, plane, nearest);
    if (!travel) return;
    const Vec3 point = origin + direction * *travel;
    const bool cast = solid.kind == ArmorSolid::Kind::CAST;
    if (!on_face(wall, plane.normal, point, cast && wall.index < 2)) return;
    const int panel = cast ? wall.zone : panel_id(wall.index, lower);
    if (!Armor::present(structure, panel)) return;
    nearest = *travel;
    best = SkinHit{point, plane.normal, panel, cast ? wall.zone : face_zone(solid.planes, wall.index, lower)};
    if (!wall.smooth.empty()) best->smooth = normalized(Free::blended(wall.points, wall.smooth, point));
  };

  for (std::size_t i = 0; i < solids.size(); ++i) {
    const ArmorSolid& solid = *solids[i];
    if (solid.kind == ArmorSolid::Kind::CAST) {
      constexpr double FAR = 1000;  // m, beyond any vehicle
      // Cells only spare work: a box the ray misses skips its faces. Their order does not matter,
      // because the nearest hit carries over from cell to cell.
      for (const ArmorSolid::RayCell& cell : solid.ray_cells) {
        if (!cell.bounds.entry(origin, origin + direction * FAR)) continue;
        for (const int face : cell.faces) try_wall(solid, solid.faces[face], false);
      }
      continue;
    }
    for (const ArmorFace& wall : solid.faces) {
      if (stepped && wall.index == int(i)) continue;  // the seam
      try_wall(solid, wall, stepped && i == 0);
    }
  }
  return best;
}

}  // namespace tess::Hull
