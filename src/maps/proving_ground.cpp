/*
 * Builds the range in three steps, then tells vehicles where to start and how to drive across it.
 * The first step lays the field, the second adds facilities and targets, the last what lies
 * around. Routes don't ask the physics what is in the way: road_route() sets coarse points beside
 * backstops and targets, then corner_between() bends the legs around the rectangles of SOLID.
 * These repeat by hand where things are built, so whoever moves a target or the ramp has to change
 * both places.
 */
#include "maps/proving_ground.hpp"

#include <optional>

#include "engine/core/text.hpp"
#include "ground/ground.hpp"
#include "maps/battle_maps.hpp"
#include "maps/facilities.hpp"
#include "maps/road_paint.hpp"
#include "shapes/geometry.hpp"

namespace tess {

namespace {

const std::string CONCRETE = "assets/finish/concrete.png";

}  // namespace

ProvingGround::ProvingGround() {
  BattleMaps::introduce(*this, "range");
  bounds = Rect::at({-128.35, -138.35}, {256.7, 236.7});
  build_steps = 3;
}

void ProvingGround::build_step(int step) {
  switch (step) {
    case 0:
      Geometry::paint_world(*this, false);
      light_field(*this);
      build_field();
      return;
    case 1:
      build_facilities(*this);
      for (int number = 1; number <= 5; ++number) build_target(number);
      return;
    case 2:
      build_range_surroundings();
      if (staged_build) build_objective(bounds.center(), 23);
      return;
  }
}

// ---- The field

void ProvingGround::build_field() {
  using namespace Geometry;
  const MaterialRef stone = finish(hex_color("b2b3a4"), CONCRETE, 0.45, 0, 0.88);
  auto concrete = [&](std::string_view name, const Vec3& size, const Vec3& at, const Angles& turned) {
    surface_marks(body(*this, name, size, at, stone, turned)).travel = TravelGround::CONCRETE;
  };

  StaticBody& field = make_field();
  soil = {&field};
  surface_marks(field).travel_zones = {{Rect::at({-6.25, -118}, {12.5, 176}), TravelGround::GRAVEL}};
  std::vector<Rect> lines;
  for (const double x : {-6.1, 6.1}) lines.push_back(Rect::at({x - 0.05, -117.5}, {0.1, 175}));
  for (int z = -111; z <= 50; z += 7) lines.push_back(Rect::at({-0.08, z - 1.125}, {0.16, 2.25}));
  paint_lines(*this, "Road lines", lines, 0.021);

  // The tops are 0.205, 0.228 and 0.25 m above zero in turn. The yaw of about 4.6 degrees lets one
  // side of a vehicle meet a strip before the other.
  for (int i = 0; i < 8; ++i)
    concrete("Suspension strip", {8.2, 0.28 + 0.045 * (i % 3), 1.28}, {23.8, 0.065, 19 - 4.3 * i},
             {0, degrees(0.08), 0});
  const double slope = degrees(0.235);
  concrete("Approach ramp", {10, 0.55, 17}, {-26, 1.78, 1.83}, {slope, 0, 0});
  concrete("Ramp plateau", {10, 3.85, 10.5}, {-26, 1.93, -11.7}, {});
  concrete("Exit ramp", {10, 0.55, 17}, {-26, 1.78, -25.23}, {-slope, 0, 0});
  for (const auto& [high, low] : {Vec2(-6.45, 8), Vec2(-16.95, -31.4)}) {  // what they lie on
    std::array<Vec3, 8> corners;                                           // in the order of hull_mesh()
    for (int i = 0; i < 8; ++i) {
      // The bit of value 2 has to mean the larger z in both cores. For {-6.45, 8} that is the low
      // end, for {-16.95, -31.4} the high one, so the test turns round with them.
      const double z = (i & 2) == (high < low ? 2 : 0) ? low : high;
      corners[i] = {i & 1 ? -21.1 : -30.9, i & 4 ? (z == high ? 3.65 : 0.15) : -0.1, z};
    }
    StaticBody& core = add<StaticBody>("Ramp core");
    core.add_shape(Shape::hull(corners));
    mesh(core, "Surface", Mesh::make(hull_mesh(corners)), stone);
  }

  build_border();
}

// ---- Targets

void ProvingGround::build_target(int number) {
  using namespace Geometry;
  struct Plate {
    double turn, thickness;  // radians, mm
  };
  static constexpr Plate PLATES[]{{0, 28}, {0, 55}, {0, 78}, {-0.44, 110}, {0.56, 148}};
  const auto& [turn, thickness] = PLATES[number - 1];

  // Numbers 1 to 5 stand at x = -14.4, -7.2, 0, 7.2 and 14.4, the even ones 12 m farther back at z
  // = -56.
  const Vec3 base{(number - 3) * 7.2, 0, -44 - 12 * ((number - 1) % 2)};
  StaticBody& target = body(*this, Text::format("Target %d", number), {2.8, 2.35, 0.23},
                            base + Vec3(0, 1.4, 0), material(hex_color("423f35")), {0, degrees(turn), 0});
  surface_marks(target).armor = thickness;
  const MaterialRef steel = material(hex_color("454b43"), 0.27);
  for (double x : {-1.18, 1.18}) {
    box(target, "Target steel jamb", {0.12, 2.34, 0.13}, {x, -0.015, 0.16}, steel);
    box(target, "Target foot", {0.12, 0.3, 1.1}, {x, -1.3, 0}, steel);
  }
  auto disc = [&](std::string_view name, double radius, double height, double z, std::string_view color,
                  int sides) -> MeshNode& {
    MeshNode& node = cylinder(target, name, radius, height, {0, 0.1, z}, material(hex_color(color)), sides);
    node.set_tilt(90);
    return node;
  };
  MeshNode& face = disc("Target face", 0.94, 0.075, 0.13, "975840", 24);
  disc("Target center", 0.32, 0.062, 0.17, "ead4ab", 20);
  TextNode& label = target.add<TextNode>("Plate");
  label.set_position({0, 1.32, 0.18});
  label.style = {.text = Text::format("%d mm", int(thickness)),
                 .size = 46,
                 .outline = 8,
                 .pixel = 0.006,
                 .faces_camera = false};
  targets.push_back({.body = &target, .face = &face, .plate = thickness});
}

FiringTarget* ProvingGround::target_at(const Vec3& point) {
  // The pointer leads into `targets` and lasts until that vector grows, so ask after building. The
  // nearest counts however far it is; null comes from an empty list.
  const auto found = std::ranges::min_element(targets, {}, [&](const FiringTarget& target) {
    return distance(target.body->world_position(), point);
  });
  return found == targets.end() ? nullptr : &*found;
}

// ---- Places

// The first side has the road; the second starts nearer, hidden by a hangar, with the way free
// beside the backstops.
Transform ProvingGround::spawn_pose(int team, int slot) const {
  static constexpr double APART[]{0, -8.8, 8.8}, INSET = 10.35;
  if (team == 0) return pose_at(on_ground({APART[slot], bounds.high.y - INSET}), {});
  return pose_at(on_ground({58 - APART[slot], -79}), {0, 140, 0});
}

Vec3 ProvingGround::support_point(int team) const {
  return on_ground(team == 0 ? Vec2(6, 9) : Vec2(19, -42));
}

namespace {

// What one cannot drive through: hangars, offices, the ramp, backstops and targets. There is no
// room between the ramp and the office beside it.
constexpr Rect SOLID[] = {
    {{35.5, 10.5}, {58.5, 25.5}},  {{-56, 16}, {-40, 28}},         {{37, -49.5}, {53, -36.5}},
    {{10.1, 12.9}, {15.5, 17.1}},  {{-31, -33.7}, {-11.3, 15.1}},  {{-41, -80.1}, {-7, -73.9}},
    {{-5, -80.1}, {29, -73.9}},    {{-15.8, -44.8}, {-13, -43.2}}, {{-8.6, -56.8}, {-5.8, -55.2}},
    {{-1.4, -44.8}, {1.4, -43.2}}, {{5.8, -56.8}, {8.6, -55.2}},   {{13, -44.9}, {15.8, -43.1}},
};

// Cuts the way, taken as a stretch from 0 to 1, down to the part that is within the area on both
// axes. From (0, 0) to (10, 0), an area from x = 2 to 4 around that line leaves 0.2 to 0.4.
// Touching an edge doesn't count, for the last comparison is strict.
bool crosses(const Vec2& from, const Vec2& to, const Rect& area) {
  double enters = 0, leaves = 1;
  for (int axis = 0; axis < 2; ++axis) {
    const double way = to[axis] - from[axis];
    // Without movement on this axis there is nothing to divide by: the line runs between the two
    // edges or misses the area.
    if (std::abs(way) < 1e-9) {
      if (from[axis] <= area.low[axis] || from[axis] >= area.high[axis]) return false;
      continue;
    }
    const double a = (area.low[axis] - from[axis]) / way, b = (area.high[axis] - from[axis]) / way;
    enters = std::max(enters, std::min(a, b));
    leaves = std::min(leaves, std::max(a, b));
  }
  return enters < leaves;
}

// The corner by which a vehicle of that width gets around the first thing between the two;
// none when the way is free.
std::optional<Vec2> corner_between(const Vec2& from, const Vec2& to, double width) {
  constexpr double MARGIN = 0.6;  // m
  std::optional<Vec2> best;
  double nearest = INF;
  for (const Rect& solid : SOLID) {
    // `around` is a little wider than `area`, so its corners are outside what crosses() tests and
    // the next leg can start from one. For a width of 3.6 m they are 2.5 m off the walls on each
    // axis.
    const Rect area = solid.grown(width / 2 + MARGIN), around = area.grown(0.1);
    if (area.contains(from) || area.contains(to) || !crosses(from, to, area)) continue;
    const double away = distance(from, area.clamped(from));
    if (away >= nearest) continue;
    nearest = away;
    double shortest = INF;
    for (const Vec2& corner :
         {around.low, Vec2(around.high.x, around.low.y), around.high, Vec2(around.low.x, around.high.y)}) {
      const double way = distance(from, corner) + distance(corner, to);
      // The 0.2 m keep the corner where the vehicle already stands from being chosen again.
      if (way >= shortest || distance(from, corner) < 0.2 || crosses(from, corner, area)) continue;
      shortest = way;
      best = corner;
    }
  }
  return best;
}

}  // namespace

std::vector<Vec3> ProvingGround::road_route(const Vec3& start, const Vec3& destination, const Traveller& who,
                                            const Vec3& blocked) const {
  // The points are worked out from the smaller z to the larger, and reversed below for the other
  // direction; `start` stays in front.
  const bool southwards = start.z < destination.z;
  const Vec3 &north = southwards ? start : destination, &south = southwards ? destination : start;
  const int side = north.x < -0.5 ? -1 : 1;

  std::vector<Vec3> way{start};
  auto pass = [&](double x, double z) { way.push_back(on_ground({x, z})); };
  if (north.z < -80.1 && south.z > -73.9) {  // around the backstops
    // For a width of 4 m this is x = -49 or 37. A northern end already beyond that edge needs no
    // such points.
    const double edge = (side < 0 ? -41 : 29) + side * (6 + who.width / 2);
    const bool behind = side * (edge - north.x) > 0;
    if (behind && north.z < -99) pass(edge, -99);
    if (behind) pass(edge, -66);
  }
  if (north.z < -59 && south.z > -39) {  // beside the line of targets
    // For a width of 4 m this is 21 m from the middle, which leaves 3.2 m between the vehicle and
    // the outermost target.
    const double lane = side * (19 + who.width / 2);
    pass(lane, -57);
    pass(lane, -37);
  }
  if (!southwards) std::reverse(way.begin() + 1, way.end());
  way.push_back(destination);

  constexpr std::size_t MOST = 24;  // points
  // A corner goes in before way[i], and the shortened leg from way[i - 1] is tested again until it
  // is free; the next leg then begins at that corner. MOST ends this when corners keep calling for
  // more corners.
  for (std::size_t i = 1; i < way.size() && way.size() < MOST; ++i) {
    while (const std::optional<Vec2> corner =
               corner_between({way[i - 1].x, way[i - 1].z}, {way[i].x, way[i].z}, who.width)) {
      way.insert(way.begin() + std::ptrdiff_t(i), on_ground(*corner));
      if (way.size() >= MOST) break;
    }
  }

  // There is a second point in any case, since the way has at least start and destination. Past an
  // obstacle, a point width + 4 m to one side is tried, then the other; when neither is 5 m within
  // the bounds, the way stays as it is.
  const Vec3 first = way[1];
  if (blocked != NOWHERE && distance(nearest_on_segment(blocked, start, first), blocked) < who.width + 2) {
    const Vec2 aside = normalized(Vec2(first.z - start.z, start.x - first.x)) * (who.width + 4);
    const Rect inner = bounds.grown(-5);
    for (const Vec2& detour : {Vec2(blocked.x, blocked.z) + aside, Vec2(blocked.x, blocked.z) - aside}) {
      if (!inner.contains(detour)) continue;
      way.insert(way.begin() + 1, on_ground(detour));
      break;
    }
  }
  return way;
}

}  // namespace tess
