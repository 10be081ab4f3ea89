/*
 * Builds the shell of a cast turret from a few shape values and optional edits of its outline.
 * Sections turns the record into four horizontal outlines, loft joins them into a stack of rings,
 * with_armor moves the rings to the outer or inner skin, and make_shell covers them with triangles
 * and prepares planes and boxes for queries. Finished shells are cached by the record values that
 * shape them. Outlines are in shares of width and length, with the front toward negative z, until
 * loft scales them to metres. The editing functions work on the same shares.
 */
#include "vehicle/structure/cast.hpp"

#include <algorithm>

#include "engine/core/cache.hpp"
#include "engine/core/polygon.hpp"
#include "engine/core/row_table.hpp"
#include "vehicle/structure/armor.hpp"

namespace tess::Cast {

namespace {

// RINGS must match what loft produces: STEPS + 1 rings for the first band, STEPS for the second
// and 5 for the dome. The code that walks the rings counts on it.
constexpr int STATIONS = 4, RINGS = 12;
// Records may hold slightly larger offsets than the editor lets anybody make.
constexpr double MAX_STORED = 0.19, MAX_EDIT = 0.172;  // offsets of control points, in shares
constexpr double MIN_REACH = 0.53;                     // of the section's own, wherever a point is pulled

// In the order of FIELDS.
constexpr PerRow<NAMES, std::array<double, 7>> PRESETS({{0.43, 0.7, 0.24, 0.19, 0.59, 0.3, 0.04},
                                                        {0.66, 0.49, 0.39, 0.27, 0.37, 0.44, 0.02},
                                                        {0.62, 0.59, 0.33, 0.24, 0.43, 0.72, 0.3},
                                                        {0.51, 0.73, 0.28, 0.18, 0.48, 0.5, 0.0}});

// A direction by fraction of a full turn, as (x, z): 0 points toward +x and 0.25 toward +z.
Vec2 heading(double turns) {
  return {std::cos(turns * TAU), std::sin(turns * TAU)};
}

// ---- Sections, in shares of width and length

struct Sections {
  double dome, flat, bulge, tuck, front, rear, bias;
  std::array<std::array<Vec2, CONTROLS>, STATIONS> edits;

  explicit Sections(const Dict& cast)
      : dome(cast.real("dome")),
        flat(cast.real("flat")),
        bulge(cast.real("bulge")),
        tuck(cast.real("tuck")),
        front(cast.real("front")),
        rear(cast.real("rear")),
        bias(cast.real("bias")) {
    const Dict stored = cast.dict("edits");
    for (int station = 0; station < STATIONS; ++station) {
      const Array offsets = stored.array(std::to_string(station));
      for (int i = 0; i < CONTROLS; ++i) edits[station][i] = offsets[i].vec2();
    }
  }

  // The lowest and highest stations are fixed. A dome of 0.5 puts the third at 1 - 0.38 = 0.62,
  // and from about 0.76 on it stays at 0.42, clear of the second at 0.23.
  double height(int station) const {  // in shares
    return std::array{0.0, 0.23, std::max(0.42, 1 - 0.76 * dome), 1.0}[station];
  }

  // A rounded square, whose corners fill out as the fullness grows.
  Vec2 base(int station, double turns) const {
    const Vec2 a = heading(turns);
    const bool ahead = a.y < 0;
    const double fullness = ahead ? front : rear;
    // Used as an exponent on sine and cosine. On the diagonal, 0.707 becomes about 0.69 at a
    // fullness of 0 and about 0.83 at 1. On the axes 0 and 1 keep their values, so front and rear
    // halves of different fullness meet without a step.
    const double bend = lerp(1.08, 0.55, fullness);
    const Vec2 round{sign(a.x) * std::pow(std::abs(a.x), bend), sign(a.y) * std::pow(std::abs(a.y), bend)};

    struct Factors {
      double x, z, shift;
    };
    // One row for each station from the bottom up. The shift grows with height, so a bias makes
    // the turret lean and not merely slide.
    const Factors factors = std::array<Factors, STATIONS>{{
        {1 - tuck, 0.85 - 0.26 * tuck, 0.032},
        {0.88 + 0.23 * bulge, 0.97, 0.091},
        {0.89 + 0.2 * bulge, 0.89 + 0.06 * fullness, 0.145},
        {flat, 0.91 * flat, 0.191},
    }}[station];
    // A positive bias shortens the front half and lengthens the rear one.
    const double stretch = 1 + (ahead ? -0.2 : 0.2) * bias;
    return {round.x * factors.x / 2, round.y * factors.z / 2 * stretch + factors.shift * bias};
  }

  // The base with its edits, held clear of the axis and of the neighbouring sides.
  Vec2 contour(int station, int side) const {
    // Splits the side into the control point at or before it and the way on to the next. On a
    // control point itself the spline returns that point's offset exactly.
    const int control = side * CONTROLS / SIDES;
    const double between = side * CONTROLS / double(SIDES) - control;
    const auto offset = [&](int i) { return edits[station][(i + CONTROLS) % CONTROLS]; };
    const Vec2 moved =
        catmull_rom(offset(control - 1), offset(control), offset(control + 1), offset(control + 2), between);

    const double turns = side / double(SIDES);
    const Vec2 out = heading(turns), aside{-out.y, out.x};
    const Vec2 plain = base(station, turns), edited = plain + moved;
    // The point is split into its reach along its own direction and a sideways part. The reach
    // keeps at least 53% of the plain section's, and the sideways part stays within 0.32 of the
    // reach, or about 17.7°, so that edits cannot fold the outline.
    const double along = std::max(MIN_REACH * dot(plain, out), dot(edited, out));
    const double across = clamp(dot(edited, aside), -0.32 * along, 0.32 * along);
    return out * along + aside * across;
  }
};

}  // namespace

// ---- Records

Dict defaults(int form) {
  // A form outside the table gets the nearest preset, so the index is in range for whatever number
  // comes in.
  const auto& preset = PRESETS[std::clamp(form - FIRST, 0, int(PRESETS.size()) - 1)];
  Dict cast;
  for (std::size_t i = 0; i < FIELDS.size(); ++i) cast.set(FIELDS[i].key, preset[i]);
  return cast;
}

// Checks a record before it is used: every shape value must be a number within its field's limits,
// give or take a rounding error. Edits may be missing, but those present must be complete.
bool valid(const Dict& turret) {
  const Dict cast = turret.dict("cast");
  for (const Field& field : FIELDS) {
    const Value& number = cast[field.key];
    if (!number.is_number()) return false;
    if (number.real() < field.low - 0.00001 || number.real() > field.high + 0.00001) return false;
  }
  if (!cast.has("edits")) return true;
  if (!cast["edits"].is_dict()) return false;
  const auto in_reach = [](const Value& offset) {
    return offset.is_number() && std::abs(offset.real()) <= MAX_STORED;
  };
  // Station keys are the single digits 0 to 3, and each holds one pair of numbers for every
  // control point. The comparison in in_reach also turns down values that are not a number.
  for (const auto& [station, points] : cast.dict("edits")) {
    if (!station.is_text() || station.text().size() != 1 || station.text() < "0" || station.text() > "3")
      return false;
    if (!points.is_array() || points.array().size() != CONTROLS) return false;
    for (const Value& point : points.array()) {
      if (!point.is_array() || point.array().size() != 2) return false;
      if (!std::ranges::all_of(point.array(), in_reach)) return false;
    }
  }
  return true;
}

// Returns the outline at the control points, in shares, with its edits and the limits of contour()
// already applied.
std::vector<Vec2> edit_points(const Dict& turret, int station) {
  const Sections sections(turret.dict("cast"));
  std::vector<Vec2> points;
  for (int side = 0; side < SIDES; side += SIDES / CONTROLS)
    points.push_back(sections.contour(station, side));
  return points;
}

// Tests a whole outline in shares, not offsets, against the station's unedited section. set_points
// checks nothing itself, so this has to come first.
bool can_edit(const Dict& turret, int station, std::span<const Vec2> points) {
  if (points.size() != CONTROLS) return false;
  const Sections sections(turret.dict("cast"));
  for (int i = 0; i < CONTROLS; ++i) {
    const Vec2 &point = points[i], &next = points[(i + 1) % CONTROLS];
    const Vec2 out = heading(i / double(CONTROLS)), base = sections.base(station, i / double(CONTROLS));
    // Written as a negated comparison so that a coordinate that is not a number fails as well.
    if (!(std::abs(point.x - base.x) <= MAX_EDIT && std::abs(point.y - base.y) <= MAX_EDIT)) return false;
    if (dot(out, point) < std::max(0.083, MIN_REACH * dot(out, base))) return false;
    // Slightly wider than the sideways limit in contour(), which may therefore still pull in a
    // point at the very edge.
    if (std::atan2(std::abs(cross(out, point)), dot(out, point)) > radians(18)) return false;
    // This is twice the area of the triangle between the axis, this point and the next. Requiring
    // it to be positive keeps the points in order around the axis, and the margin keeps neighbours
    // from nearly meeting.
    if (cross(next - point, -point) < 0.008) return false;
  }
  return true;
}

// Stores the distance from the unedited section and not the point itself, so the edits ride along
// when a shape value such as the bulge changes later.
void set_points(Dict turret, int station, std::span<const Vec2> points) {
  Dict cast = turret.make_dict("cast");
  const Sections sections(cast);
  Array offsets;
  for (std::size_t i = 0; i < points.size(); ++i)
    offsets.push(numbers(points[i] - sections.base(station, i / double(CONTROLS))));
  cast.make_dict("edits").set(std::to_string(station), offsets);
}

// Swaps left and right. Only the edits need it, because the sections themselves are symmetrical
// across the width.
void mirror(Dict turret) {
  Dict edits = turret.dict("cast").dict("edits");
  for (const Key& station : edits.keys()) {
    const Array before = edits.array(station);
    Array after;
    for (int i = 0; i < CONTROLS; ++i) {
      // Half a turn is 4 of the eight control points, so point 1 changes places with 3, and 0 with
      // 4, while 2 and 6 on the long axis stay. The sideways part of each offset changes its sign.
      const Vec2 offset = before[(CONTROLS + 4 - i) % CONTROLS].vec2();
      after.push(numbers(Vec2(-offset.x, offset.y)));
    }
    edits.set(station, after);
  }
}

// The greater horizontal part of the normal decides, its height never. An exact diagonal counts as
// front or rear.
int zone(const Vec3& normal) {
  if (std::abs(normal.x) > std::abs(normal.z)) return normal.x < 0 ? Armor::LEFT_SIDE : Armor::RIGHT_SIDE;
  return normal.z < 0 ? Armor::FRONT : Armor::REAR;
}

// ---- The loft

namespace {

using Ring = std::vector<Vec3>;   // SIDES points from +x toward +z
using Rings = std::vector<Ring>;  // from the bottom up

// Evaluates each contour once, then draws a spline through the four stations for every side. The
// result is the nominal shape in metres, before any armour is applied.
Rings loft(const Dict& turret) {
  const Sections sections(turret.dict("cast"));
  const Vec3 size{turret.real("width"), turret.real("height"), turret.real("length")};
  std::array<std::array<Vec2, SIDES>, STATIONS> contours;
  for (int station = 0; station < STATIONS; ++station)
    for (int side = 0; side < SIDES; ++side) contours[station][side] = sections.contour(station, side);

  Rings rings;
  for (int band = 0; band < STATIONS - 1; ++band) {
    const bool dome = band == 2;
    const int steps = dome ? 5 : STEPS;
    // After the first band the starting ring is skipped, since the band below has already ended on
    // it. A doubled ring would give triangles without area.
    for (int step = band == 0 ? 0 : 1; step <= steps; ++step) {
      const double u = step / double(steps);
      // The dome's rings rise faster than their outlines shrink.
      const double rise = dome ? u + u * u * (1 - u) : u;
      // With u at 0.4 the dome has risen by 0.4 + 0.16 × 0.6 = 0.496 of its height, which rounds
      // its shoulder.
      const double height = lerp(sections.height(band), sections.height(band + 1), rise);
      Ring& ring = rings.emplace_back();
      for (int side = 0; side < SIDES; ++side) {
        const Vec2 &a = contours[band][side], &b = contours[band + 1][side];
        const Vec2 &before = contours[std::max(0, band - 1)][side],
                   &after = contours[std::min(3, band + 2)][side];
        // The clamp holds the spline between the two stations it joins, so that it cannot
        // overshoot into a bulge or waist that neither of them has.
        const Vec2 at = glm::clamp(catmull_rom(before, a, b, after, u), glm::min(a, b), glm::max(a, b));
        ring.push_back(Vec3(at.x, height, at.y) * size);
      }
    }
  }
  return rings;
}

// The surface of the steel: every point moved off its nominal place by its face's armour.
Rings with_armor(const Rings& nominal, const Dict& turret, ArmorSide surface) {
  // Only the first eight zones are needed, because a cast turret has no step and no sides below
  // one.
  std::array<double, 8> offset;
  for (int face = 0; face < 8; ++face) offset[face] = Armor::offset(turret, face, surface);
  const double height = turret.real("height");
  // A positive offset points away from the shell, hence downward for the floor. Thick plates could
  // push the inner roof through the inner floor, so at least 0.12 m is kept between them.
  const double floor = -offset[Armor::FLOOR], roof = std::max(floor + 0.12, height + offset[Armor::ROOF]);

  Rings moved = nominal;
  for (int i = 0; i < RINGS; ++i) {
    const bool end = i == 0 || i == RINGS - 1;
    const Ring &below = nominal[std::max(0, i - 1)], &ring = nominal[i],
               &above = nominal[std::min(RINGS - 1, i + 1)];
    const double level = lerp(floor, roof, ring[0].y / height);
    // A ring may give its points at most 0.26 of the smaller gap to its neighbours, so two rings
    // moving toward each other use up little more than half of it. The end rings get none, which
    // keeps floor and roof flat.
    const double room = end ? 0 : 0.26 * std::min(ring[0].y - below[0].y, above[0].y - ring[0].y);
    for (int side = 0; side < SIDES; ++side) {
      const Vec2 out = heading(side / double(SIDES));
      // The normal comes from the neighbours on both sides and the rings above and below, always
      // from the nominal shape, so points already moved do not affect the next ones.
      const Vec3 along = ring[(side + 1) % SIDES] - ring[(side + SIDES - 1) % SIDES];
      Vec3 normal = normalized(cross(along, above[side] - below[side]));
      if (normal.x * out.x + normal.z * out.y < 0) normal = -normal;

      // 0 straight ahead or behind, 1 straight to the side and 0.5 on the diagonal. Around the
      // diagonal the armour of the two zones is blended, so unequal thicknesses do not leave a
      // step in the skin.
      const double sideways = std::abs(out.x) / (std::abs(out.x) + std::abs(out.y));
      const double push =
          lerp(offset[normal.z < 0 ? Armor::FRONT : Armor::REAR],
               offset[normal.x < 0 ? Armor::LEFT_SIDE : Armor::RIGHT_SIDE], smoothstep(0.39, 0.61, sideways));
      moved[i][side] = ring[side] + normal * push;
      // Replaces the height that the push has just given: the ring's level between the new floor
      // and roof, plus the limited vertical part of the push.
      moved[i][side].y = level + clamp(normal.y * push, -room, room);
    }
  }
  return moved;
}

// ---- The solid

// Planes that touch the shell from eight sides and at four slopes.
std::vector<Plane> support_planes(const ArmorSolid& shell) {
  // Starts with the roof and floor planes, which make_shell must have put first. Each further
  // plane is moved out to the farthest point in its direction, so the whole shell lies behind it.
  std::vector<Plane> supports{shell.planes[0], shell.planes[1]};
  for (int side = 0; side < 8; ++side) {
    const Vec2 out = heading(side / 8.0);
    for (const double slope : {-0.55, 0.0, 0.58, 1.45}) {
      const Vec3 normal = normalized(Vec3(out.x, slope, out.y));
      double reach = -INF;
      for (const Vec3& point : shell.points) reach = std::max(reach, dot(normal, point));
      supports.push_back({normal, reach});
    }
  }
  return supports;
}

// Rays look at a group's facets only when they cross its box.
void add_ray_cells(ArmorSolid& shell) {
  std::vector<int> groups;
  for (std::size_t i = 0; i < shell.faces.size(); ++i) {
    // Roof and floor share group -1. The floor gets a number of its own here, as a common box for
    // both would span the whole shell and spare the rays nothing.
    const int group = i == 1 ? -2 : shell.faces[i].group;
    const std::size_t cell = std::ranges::find(groups, group) - groups.begin();
    if (cell == groups.size()) {
      groups.push_back(group);
      shell.ray_cells.emplace_back();
    }
    shell.ray_cells[cell].faces.push_back(int(i));
    shell.ray_cells[cell].bounds.add(Box::of(shell.faces[i].points));
  }
  // Roof and floor are flat and their boxes have no height. The margin keeps rounding from losing
  // a ray that just touches one.
  for (ArmorSolid::RayCell& cell : shell.ray_cells) cell.bounds = cell.bounds.grown(0.002);
}

// Makes one skin. `other` is the opposite skin with the same rings and sides, and supplies the
// point behind every corner.
Shared<ArmorSolid> make_shell(Rings rings, const Rings& other) {
  auto shell = std::make_shared<ArmorSolid>();
  shell->kind = ArmorSolid::Kind::CAST;
  // Ring after ring, so that a point's index is ring × SIDES + side. The lookup in `behind` and
  // the triangles below depend on this order.
  for (const Ring& ring : rings) shell->points.insert(shell->points.end(), ring.begin(), ring.end());

  const auto reversed = [](const Ring& ring) { return Ring(ring.rbegin(), ring.rend()); };
  // Roof first and floor second, in faces and planes alike: support_planes, add_ray_cells and the
  // smoothing below find them by place. The ring is reversed for the roof so that it faces up,
  // where the floor's order already faces down.
  shell->faces.push_back({.index = 0,
                          .points = reversed(rings.back()),
                          .back = reversed(other.back()),
                          .zone = Armor::ROOF,
                          .group = -1});
  shell->faces.push_back(
      {.index = 1, .points = rings[0], .back = other[0], .zone = Armor::FLOOR, .group = -1});
  shell->planes = {Plane::through(rings.back()[0], UP), Plane::through(rings[0][0], -UP)};

  const std::vector<Vec3>& points = shell->points;
  const auto behind = [&](int point) { return other[point / SIDES][point % SIDES]; };
  std::vector<Vec3> smooth(points.size(), Vec3(0.0));
  std::vector<std::array<int, 3>> corners;
  for (int band = 0; band < RINGS - 1; ++band) {
    for (int side = 0; side < SIDES; ++side) {
      const int a = band * SIDES + side, b = band * SIDES + (side + 1) % SIDES;
      const Vec2 out = heading((side + 0.5) / SIDES);
      // Each four-sided patch is cut into two triangles, since its corners need not lie in one
      // plane. The order of the corners makes the normals point outward.
      for (const auto& [i, j, k] : {std::array{a, a + SIDES, b}, std::array{b, a + SIDES, b + SIDES}}) {
        // Left at its full length, which is twice the triangle's area, so larger triangles weigh
        // more in the smoothed normals.
        const Vec3 normal = cross(points[j] - points[i], points[k] - points[i]);
        for (const int corner : {i, j, k}) smooth[corner] += normal;
        corners.push_back({i, j, k});
        shell->planes.push_back(Plane::through(points[i], normalized(normal)));
        // Both halves of a patch take their zone from the middle of its side, whatever their
        // slope. A group joins up to three bands and two sides, and serves as one cell for rays.
        shell->faces.push_back({.index = int(shell->faces.size()),
                                .points = {points[i], points[j], points[k]},
                                .back = {behind(i), behind(j), behind(k)},
                                .zone = zone({out.x, 0, out.y}),
                                .group = band / 3 * SIDES + side / 2});
      }
    }
  }
  // The top ring takes the roof's direction, so that the shading runs into the flat roof without
  // an edge.
  for (std::size_t i = 0; i < smooth.size(); ++i)
    smooth[i] = i >= points.size() - SIDES ? UP : normalized(smooth[i]);
  // Facets begin behind roof and floor, hence the 2. This waits until all triangles have added to
  // the shared corners.
  for (std::size_t i = 0; i < corners.size(); ++i)
    for (const int corner : corners[i]) shell->faces[i + 2].smooth.push_back(smooth[corner]);
  shell->supports = support_planes(*shell);
  add_ray_cells(*shell);
  shell->rings = std::move(rings);
  return shell;
}

}  // namespace

// Both skins are built and cached together, since each one's faces carry points of the other.
Shared<ArmorSolid> shell(const Dict& turret, ArmorSide side) {
  static Cache<Array, std::array<Shared<ArmorSolid>, 2>> known(10);
  // The key has to hold whatever loft and with_armor read from the record. A new field that shapes
  // the turret must be added here, or old shells would be handed out for it.
  const Array shape{turret["width"], turret["length"], turret["height"], turret["cast"],
                    turret[turret.has("plating") ? "plating" : "armor"]};
  const auto& both = known.get(shape, [&] {
    const Rings nominal = loft(turret);
    const Rings outer = with_armor(nominal, turret, ArmorSide::OUTER);
    const Rings inner = with_armor(nominal, turret, ArmorSide::INNER);
    return std::array{make_shell(outer, inner), make_shell(inner, outer)};
  });
  return both[int(side)];
}

// The radius of the largest circle around the axis that fits the bottom ring, measured to the
// edges and not the corners: a square floor 2 m wide gives 1, not 1.41. It would turn negative if
// the axis lay outside.
double floor_radius(const ArmorSolid& shell) {
  const std::vector<Vec3>& ring = shell.rings[0];
  double radius = INF;
  for (std::size_t i = 0; i < ring.size(); ++i) {
    const Vec3& next = ring[(i + 1) % ring.size()];
    const Vec2 a{ring[i].x, ring[i].z}, edge = Vec2(next.x, next.z) - a;
    radius = std::min(radius, cross(edge, -a) / length(edge));
  }
  return radius;
}

// A radius that fits exactly is still accepted.
bool floor_supports(const ArmorSolid& shell, double radius) {
  return floor_radius(shell) >= radius;
}

}  // namespace tess::Cast
