/*
 * Turns the measures of hulls and turrets into outward planes, and those planes into solids with
 * walls. Eight base planes come first, in the order of the armour zones; walls from an outline
 * follow from index 8 on, and much of the code relies on this numbering. Armour moves the planes
 * along their normals, which gives an outer and an inner version of everything. A recess splits a
 * hull into a lower and an upper part, the lower one first. Free structures and cast turrets bring
 * their own solids. The functions that take a DesignContext remember their solids and planes in
 * its notes.
 */
#include "vehicle/structure/hull.hpp"

#include <algorithm>

#include "vehicle/design/checks.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/free.hpp"

namespace tess::Hull {

namespace {

// The numbers that shape a hull without its outline and step. Turrets use the same
// form, with upright ends and no shares.
struct Measures {
  double length = 0, width = 0, height = 0, rear_shift = 0;                 // m
  double nose = 0, tail = 0, roof = 0;                                      // shares of the width
  double front_upper = 0, front_lower = 0, rear_upper = 0, rear_lower = 0;  // tangents of the plates' angles
  double front_share = 0.5;
  double upper_delta = 0, lower_delta = 0;  // m

  // Nose and tail narrow the ends by their share, so halfway along the hull loses the mean of the
  // two. A width of 3 m with 0.1 and 0.06 gives 3 * 0.92 = 2.76 m.
  double floor_width() const { return width * (1 - (nose + tail) / 2) + lower_delta; }
  double roof_width() const { return width * (1 - (nose + tail) / 2 - roof) + upper_delta; }
  // Measured from half the height. With a height of 1.5 m and a share of 0.3 the joint lies 0.3 m
  // above the middle and leaves 0.45 m to the upper plate.
  double front_joint() const { return height * (0.5 - front_share); }
};

Measures measures(const Dict& hull) {
  const auto slope = [&](const char* key) { return std::tan(radians(hull.real(key))); };
  return {.length = hull.real("length"),
          .width = hull.real("width"),
          .height = hull.real("height"),
          .rear_shift = hull.real("rear_shift"),
          .nose = hull.real("nose"),
          .tail = hull.real("tail"),
          .roof = hull.real("roof"),
          .front_upper = slope("front_upper"),
          .front_lower = slope("front_lower"),
          .rear_upper = slope("rear_upper"),
          .rear_lower = slope("rear_lower"),
          .front_share = hull.real("front_upper_share", 0.5),
          .upper_delta = hull.real("upper_delta"),
          .lower_delta = hull.real("lower_delta")};
}

// Scales the distance along with the normal, so the plane stays in place and a later change to d
// moves it by true metres.
Plane unit(const Vec3& normal, double d) {
  const double size = length(normal);
  return {normal / size, d / size};
}

// The origin is the middle of the hull and the front lies toward -z. Both front plates pass
// through z = -length / 2 at the height of the joint; both rear plates meet at half the height.
std::vector<Plane> eight_planes(const Measures& hull) {
  const double upper = hull.roof_width() / 2, lower = hull.floor_width() / 2;
  const double lean = (lower - upper) / hull.height;
  // How much half the width grows per metre toward the rear. With 3 m by 6 m, nose 0.1 and tail
  // 0.06 it is 0.01: from 1.38 m in the middle to 1.35 m in front, which is half of 3 * 0.9.
  const double taper = hull.width * (hull.nose - hull.tail) / (2 * hull.length);
  const double middle = (upper + lower) / 2, joint = hull.front_joint();
  const double front = hull.length / 2, rear = front + hull.rear_shift;
  return {{{0, 1, 0}, hull.height / 2},
          {{0, -1, 0}, hull.height / 2},
          unit({-1, lean, -taper}, middle),
          unit({1, lean, -taper}, middle),
          unit({0, hull.front_upper, -1}, front + hull.front_upper * joint),
          unit({0, -hull.front_lower, -1}, front - hull.front_lower * joint),
          unit({0, hull.rear_upper, 1}, rear),
          unit({0, -hull.rear_lower, 1}, rear)};
}

// The end plates are one when both stand upright: the upper one's armour counts.
void add_armor(std::vector<Plane>& planes, const Dict& structure, ArmorSide side) {
  for (int face = 0; face < 8; ++face) {
    // The lower plate of each pair follows the upper one's index, hence face - 1. Equal offsets
    // keep the two planes identical, and make_solid() then makes a single wall of them.
    const bool one_plate = (face == Armor::LOWER_FRONT || face == Armor::LOWER_REAR) &&
                           about_equal(planes[face].normal, planes[face - 1].normal);
    planes[face].d += Armor::offset(structure, one_plate ? face - 1 : face, side);
  }
}

int direction_zone(const Vec3& normal) {
  // A wall at exactly 45 degrees counts as a side.
  if (std::abs(normal.x) >= std::abs(normal.z)) return normal.x < 0 ? Armor::LEFT_SIDE : Armor::RIGHT_SIDE;
  return normal.z < 0 ? Armor::FRONT : Armor::REAR;
}

// How an outline in shares becomes walls.
struct Walls {
  Vec2 size, shift{0.0};                 // m
  double side_slope = 0, end_slope = 0;  // tangents; the walls lean inward
  double pivot = 0;                      // the height at which leaning walls pass through the outline
};

void add_walls(std::vector<Plane>& planes, std::span<const Vec2> outline, const Walls& walls,
               const Dict& structure, ArmorSide side) {
  for (std::size_t i = 0; i < outline.size(); ++i) {
    const Vec2 a = outline[i] * walls.size + walls.shift;
    const Vec2 b = outline[(i + 1) % outline.size()] * walls.size + walls.shift;
    Vec2 out = normalized(Vec2(b.y - a.y, a.x - b.x));
    // Makes the result independent of the way the outline runs. It relies on the origin lying
    // inside the outline, also after the shift.
    if (dot(out, a) < 0) out = -out;
    const int zone = direction_zone({out.x, 0, out.y});
    const double slope = Armor::is_side(zone) ? walls.side_slope : walls.end_slope;
    // At the pivot's height the wall stands on the outline; above it leans in, below it spreads.
    // With a slope of 0.14 it stands 0.07 m further in at 0.5 m above the pivot.
    Plane wall = unit({out.x, slope, out.y}, dot(out, a) + slope * walls.pivot);
    // Added after unit(), so the thickness is measured square to the leaning wall.
    wall.d += Armor::offset(structure, zone, side);
    planes.push_back(wall);
  }
}

bool has_outline(const Dict& structure) {
  return !structure.array("outline").empty();
}

}  // namespace

// ---- Planes of a hull

double width_at_center(const Dict& hull, bool upper) {
  const Measures size = measures(hull);
  return upper ? size.roof_width() : size.floor_width();
}

double front_joint(const Dict& hull) {
  return measures(hull).front_joint();
}

std::vector<Plane> reference_planes(const Dict& hull) {
  return eight_planes(measures(hull));
}

// The whole envelope, without regard to a step; segment_planes() divides it.
std::vector<Plane> planes(const Dict& hull, ArmorSide side) {
  if (Free::active(hull)) return Free::solid(hull, side)->planes;
  const Measures size = measures(hull);
  std::vector<Plane> all = eight_planes(size);
  add_armor(all, hull, side);
  if (has_outline(hull)) {
    // Stretched and shifted so that the front stays put and the rear takes up the shift: 6 m with
    // a shift of 0.4 m runs from -3 to 3.4.
    const Walls upright{.size = {size.floor_width(), size.length + size.rear_shift},
                        .shift = {0, size.rear_shift / 2}};
    add_walls(all, outline(hull), upright, hull, side);
  }
  return all;
}

// Gives one list for a hull without a step, otherwise the lower part and then the upper.
// cabin_floor() depends on this order when it takes the floor from the first list.
PlaneLists segment_planes(const Dict& hull, ArmorSide side) {
  std::vector<Plane> upper = planes(hull, side);
  const double recess = hull.real("recess");
  if (recess < EPSILON) return {upper};

  // The underside of the step faces down, so its offset counts against the height. Without the
  // offset, a height of 1.6 m and a shoulder of 0.6 put the seam 0.16 m above the middle.
  const double seam =
      hull.real("height") * (hull.real("shoulder") - 0.5) - Armor::offset(hull, Armor::STEP_UNDERSIDE, side);
  std::vector<Plane> lower = upper;
  const std::vector<Plane> nominal = reference_planes(hull);
  const auto lower_armor = [&](int zone) { return Armor::offset(hull, zone + Armor::BELOW_STEP, side); };
  for (const int wall : {Armor::LEFT_SIDE, Armor::RIGHT_SIDE}) {
    // Starts again from the bare wall, since the planes copied from above already carry the armour
    // of the upper sides.
    lower[wall] = nominal[wall];
    // The recess is measured across the hull, not square to the wall, so it is scaled by the
    // normal's x: 0.3 m at 0.98 moves the plane by 0.294 m.
    lower[wall].d += lower_armor(wall) - std::abs(nominal[wall].normal.x) * recess;
  }
  for (std::size_t i = 8; i < lower.size(); ++i) {
    const int zone = direction_zone(lower[i].normal);
    // Swaps the armour of the upper side, already in d, for that of the lower. Front and rear
    // outline walls keep theirs and move in by the recess only as far as they face sideways.
    if (Armor::is_side(zone)) lower[i].d += lower_armor(zone) - Armor::offset(hull, zone, side);
    lower[i].d -= std::abs(lower[i].normal.x) * recess;
  }
  // Both parts end at the same seam, so they touch without overlapping.
  lower[Armor::ROOF] = {{0, 1, 0}, seam};
  upper[Armor::FLOOR] = {{0, -1, 0}, -seam};
  return {lower, upper};
}

// Solves each forward-facing plane for z at the given x and y. Since the front lies toward -z, the
// largest z is the one that bounds the body: of -3 and -2.6 it is -2.6. Planes almost parallel to
// z are skipped, and without any forward plane the result is -INF.
double front_at(std::span<const Plane> planes, double x, double y) {
  double front = -INF;
  for (const Plane& plane : planes) {
    if (plane.normal.z >= -0.025) continue;
    front = std::max(front, (plane.d - plane.normal.x * x - plane.normal.y * y) / plane.normal.z);
  }
  return front;
}

// ---- Planes of a turret

std::string_view turret_name(int form) {
  constexpr std::array<std::string_view, 4> PLATED{"方形炮塔", "长方形炮塔", "椭圆形炮塔", "多边形炮塔"};
  // Must come before the lookup, as neither table checks its index.
  if (form < 1 || form > 8) return {};
  return form < Cast::FIRST ? PLATED[form - 1] : Cast::NAMES[form - Cast::FIRST];
}

std::vector<Plane> turret_planes(const Dict& turret, ArmorSide side) {
  if (Free::active(turret)) return Free::solid(turret, side)->planes;
  if (Cast::uses(turret)) return Cast::shell(turret, side)->supports;

  const bool shaped = turret.whole("form") > 0 || has_outline(turret);
  Measures size{
      .length = turret.real("length"), .width = turret.real("width"), .height = turret.real("height")};
  if (!shaped) {
    size.nose = 0.1;
    size.tail = 0.07;
    size.roof = 0.18;
  }
  std::vector<Plane> all = eight_planes(size);
  add_armor(all, turret, side);
  // Moves everything up by half the height: the roof's distance goes from h / 2 to h and the
  // floor's to 0, before armour.
  for (Plane& plane : all) plane.d += plane.normal.y * size.height / 2;  // onto the floor
  if (!shaped) return all;

  // The outline's walls take over, but the six base walls stay in the list to keep the indices
  // below 8 equal to zones. Pushed this far out, they no longer bound the solid.
  for (int wall = 2; wall < 8; ++wall) all[wall].d += std::max(size.width, size.length);  // out of reach
  const Walls leaning{.size = {size.width, size.length},
                      .side_slope = std::tan(radians(turret.real("side_slope", 8))),
                      .end_slope = std::tan(radians(turret.real("end_slope", 5))),
                      .pivot = 0.35 * size.height};
  add_walls(all, outline(turret, true), leaning, turret, side);
  return all;
}

// ---- Outlines

Polygon chamfer(double front_x, double front_z, double rear_x, double rear_z) {
  // A square of side 1 around the origin with its corners cut off, starting at the front left.
  // With 0.12 and 0.16 in front, the first point is (-0.38, -0.5) and the last (-0.5, -0.34).
  return {{-0.5 + front_x, -0.5}, {0.5 - front_x, -0.5}, {0.5, -0.5 + front_z}, {0.5, 0.5 - rear_z},
          {0.5 - rear_x, 0.5},    {-0.5 + rear_x, 0.5},  {-0.5, 0.5 - rear_z},  {-0.5, -0.5 + front_z}};
}

// A stored outline wins over the form. Hulls, and turrets whose form isn't listed, get the last
// shape.
Polygon outline(const Dict& structure, bool turret) {
  Polygon points = decoded(structure.array("outline"));
  if (!points.empty()) return points;

  switch (turret ? structure.whole("form") : 0) {
    case 1:
      return chamfer(0.035, 0.045, 0.035, 0.045);
    case 2:
      return chamfer(0.075, 0.16, 0.04, 0.08);
    case 3:
      return ellipse(Vec2(0.5), 16);
    case 4:
      return chamfer(0.2, 0.2, 0.12, 0.17);
    default:
      return chamfer(0.12, 0.16, 0.08, 0.1);
  }
}

Array encoded(std::span<const Vec2> points) {
  Array list;
  for (const Vec2& point : points) list.push(numbers(point));
  return list;
}

Polygon decoded(const Array& points) {
  Polygon polygon;
  for (const Value& point : points) polygon.push_back(point.vec2());
  return polygon;
}

// Works on shares, before any scaling. Accepts either way round by taking the sign of the first
// turn; if that turn is zero, sense is zero too and the outline is refused.
bool convex_outline(std::span<const Vec2> points) {
  constexpr double MIN_EDGE = 0.022, MIN_TURN = 0.00006, CENTER_MARGIN = 0.02;
  if (points.size() < 3 || points.size() > 20) return false;
  double sense = 0;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const Vec2 &a = points[i], &b = points[(i + 1) % points.size()], &c = points[(i + 2) % points.size()];
    const double turn = cross(b - a, c - b);
    if (i == 0) sense = sign(turn);
    if (distance(a, b) < MIN_EDGE || turn * sense < MIN_TURN) return false;
    // The product is the edge's length times the distance of the origin from it, positive on the
    // inner side. add_walls() needs the origin inside to tell outward from inward.
    if (cross(b - a, -a) * sense < CENTER_MARGIN) return false;
  }
  return convex_hull(points).size() == points.size();
}

// ---- Zones

int face_zone(std::span<const Plane> planes, int index, bool lower) {
  const int zone = index < 8 ? index : direction_zone(planes[index].normal);
  return lower && Armor::is_side(zone) ? zone + Armor::BELOW_STEP : zone;
}

// The first axis is level and the second points up the face. For a front wall, (0, 0, -1), they
// are (-1, 0, 0) and (0, 1, 0); for a roof, heading 0 gives (1, 0, 0) and (0, 0, -1), toward the
// front.
Basis face_basis(const Vec3& normal) {
  // Rounding must not give a level face a heading.
  const bool level_face = std::hypot(normal.x, normal.z) < 1e-9;
  const double heading = level_face ? 0 : std::atan2(normal.x, normal.z);
  const Vec3 level{std::cos(heading), 0, -std::sin(heading)};
  return {level, cross(normal, level), normal};
}

// ---- Solids

Shared<ArmorSolid> make_solid(std::vector<Plane> planes) {
  // Gives each plane that bounds the body a face, whose index is the plane's place in the list.
  // Planes that bound nothing get no face but stay in the list, so indices and zones still match.
  auto solid = std::make_shared<ArmorSolid>();
  // Corners nearer than this are one, for all walls that meet there.
  const auto corner_at = [&](const Vec3& point) {
    for (const Vec3& known : solid->points)
      if (length_squared(known - point) < EPSILON * EPSILON) return known;
    return solid->points.emplace_back(point);
  };
  for (std::size_t i = 0; i < planes.size(); ++i) {
    const auto same = [&](const Plane& other) { return about_equal(planes[i], other); };
    // Of equal planes the first makes the wall; the others would lay a second one over it.
    if (std::any_of(planes.begin(), planes.begin() + i, same)) continue;
    std::vector<Vec3> wall;
    for (const Vec3& point : wall_of(planes, planes[i])) {
      const Vec3 corner = corner_at(point);
      // Merged corners can follow each other along a wall, and the last can equal the first. Both
      // repeats go, and a wall left with fewer than three corners is dropped.
      if (wall.empty() || wall.back() != corner) wall.push_back(corner);
    }
    while (wall.size() > 1 && wall.front() == wall.back()) wall.pop_back();
    if (wall.size() > 2) solid->faces.push_back({.index = int(i), .points = std::move(wall)});
  }
  // Only now, because the loop above still reads the planes.
  solid->planes = std::move(planes);
  return solid;
}

ArmorSolids segments(const Dict& hull, ArmorSide side) {
  if (Free::active(hull)) return {Free::solid(hull, side)};
  ArmorSolids solids;
  for (std::vector<Plane>& planes : segment_planes(hull, side))
    solids.push_back(make_solid(std::move(planes)));
  return solids;
}

// Asks in the same order as turret_planes(), free before cast, so that the solid and the planes
// come from the same source.
Shared<ArmorSolid> turret_solid(const Dict& turret, ArmorSide side) {
  if (Free::active(turret)) return Free::solid(turret, side);
  if (Cast::uses(turret)) return Cast::shell(turret, side);
  return make_solid(turret_planes(turret, side));
}

Profile build(const Dict& hull) {
  Profile made{.shells = segments(hull), .cabins = segments(hull, ArmorSide::INNER)};
  const bool stepped = made.shells.size() > 1;
  // With a step, the parts don't add up to the plain envelope, so it is made separately. Without
  // one, both names share the same solid.
  made.outer = stepped ? make_solid(planes(hull)) : made.shells[0];
  made.inner = stepped ? make_solid(planes(hull, ArmorSide::INNER)) : made.cabins[0];
  return made;
}

// ---- Of a design

namespace {

struct Notes {
  Once<Shared<Profile>> profile;
  // By host, outer and inner.
  std::array<Remembered<Shared<ArmorSolid>>, 2> turrets;
  // The array is indexed by side and each entry is remembered by host, as with the turrets.
  std::array<Remembered<Shared<PlaneLists>>, 2> walls;
};

}  // namespace

Shared<Profile> profile(const DesignContext& context) {
  return context.notes<Notes>().profile.get(
      [&] { return std::make_shared<Profile>(build(context.structure(0))); });
}

double reach(const DesignContext& context) {
  constexpr double BESIDE = 4;  // m: what hangs there
  // Begins so that the result is at least REACH. A shell with a corner 1 m beyond REACH - BESIDE
  // gives REACH + 1.
  double farthest = REACH - BESIDE;
  for (const std::shared_ptr<const ArmorSolid>& shell : profile(context)->shells)
    for (const Vec3& corner : shell->points)
      farthest = std::max({farthest, std::abs(corner.x), std::abs(corner.y), std::abs(corner.z)});
  return farthest + BESIDE;
}

// Host 0 is the hull, and any other a turret. A turret that doesn't exist gives an empty list, not
// an empty pointer.
ArmorSolids solids(const DesignContext& context, int host, ArmorSide side) {
  if (host == 0) {
    const Shared<Profile> hull = profile(context);
    return side == ArmorSide::OUTER ? hull->shells : hull->cabins;
  }
  const Dict turret = context.structure(host);
  if (turret.empty()) return {};
  auto& known = context.notes<Notes>().turrets[int(side)];
  return {known.get(host, [&] { return turret_solid(turret, side); })};
}

// The list stays empty for a turret that doesn't exist, so callers must check before they take its
// first entry.
Shared<PlaneLists> walls(const DesignContext& context, int host, ArmorSide side) {
  return context.notes<Notes>().walls[int(side)].get(host, [&] {
    const Dict structure = context.structure(host);
    auto lists = std::make_shared<PlaneLists>();
    if (host == 0) *lists = segment_planes(structure, side);
    if (host != 0 && !structure.empty()) lists->push_back(turret_planes(structure, side));
    return lists;
  });
}

double cabin_floor(const DesignContext& context, int host) {
  const Dict structure = context.structure(host);
  // Has to come before walls() below, whose list would be empty here and have no front().
  if (host != 0 && structure.empty()) return cabin_floor(context, 0);  // what stood on a turret that is gone
  if (Free::active(structure)) {
    // Looks under the middle of the structure. If the floor is open there, the ray may meet
    // nothing, and the floor plane serves instead.
    const std::optional<SkinHit> floor = Free::floor_at(*Free::solid(structure, ArmorSide::INNER), Vec3(0.0));
    if (floor) return floor->point.y;
  }
  // The floor's normal points down, so its distance is the negative of its height: 0.7 means y =
  // -0.7.
  return -walls(context, host)->front()[Armor::FLOOR].d;
}

}  // namespace tess::Hull
