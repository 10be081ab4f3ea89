/*
 * Builds bare shapes from points and from faces that name them by index: boxes, slabs, turned
 * bodies, tubes and the like. Most builders lay rings of points one after the other and let
 * bridge() join them; where a body needs ends, close() covers them. The order of a face's points
 * alone tells which side is outside, so the direction of each ring matters. outward() turns a
 * closed body round as a whole if it came out wrong. The helpers at the end make outlines and
 * paths for the builders.
 */
#include "kit/shell.hpp"

#include <algorithm>
#include <bit>

namespace tess {

namespace {

// Joins two rings of equal length that run counter-clockwise seen from `b`'s side.
void bridge(Shell& shell, std::span<const int> a, std::span<const int> b, bool edge = false) {
  const std::size_t count = a.size();
  for (std::size_t i = 0; i < count; ++i) {
    const std::size_t next = (i + 1) % count;
    // A ring may repeat one index where it shrinks to a point, as at a pole. A side that has no
    // length there turns the quad into a triangle, and if both have none there is no face.
    if (a[i] == a[next] && b[i] == b[next]) continue;
    if (a[i] == a[next])
      shell.face(a[i], b[next], b[i], -1, edge);
    else if (b[i] == b[next])
      shell.face(a[i], a[next], b[i], -1, edge);
    else
      shell.face(a[i], a[next], b[next], b[i], edge);
  }
}

std::vector<int> add_ring(Shell& shell, std::span<const Vec3> points) {
  std::vector<int> ring;
  for (const Vec3& point : points) ring.push_back(shell.add(point));
  return ring;
}

// Closes a ring with flat triangles.
void close(Shell& shell, std::span<const int> ring, std::span<const Vec2> outline, bool turned) {
  // `outline` is the flat image of `ring`, point for point, so the triangles found in one hold for
  // the other. `turned` makes the cap look the opposite way.
  for (const auto& [a, b, c] : triangulate(outline))
    if (turned)
      shell.face(ring[c], ring[b], ring[a]);
    else
      shell.face(ring[a], ring[b], ring[c]);
}

// Every corner moved inward by the same distance from both of its sides.
Polygon inset(const Polygon& outline, double distance) {
  Polygon result;
  const std::size_t count = outline.size();
  for (std::size_t i = 0; i < count; ++i) {
    const Vec2& at = outline[i];
    const Vec2 before = normalized(at - outline[(i + count - 1) % count]);
    const Vec2 after = normalized(outline[(i + 1) % count] - at);
    // The sum of both sides' left-hand normals, which points inward only if the outline runs
    // counter-clockwise. A negative distance moves outward.
    const Vec2 inward = normalized(Vec2(-before.y - after.y, before.x + after.x));
    // A corner has to go farther than its sides. At a right angle lean is 0.71, so the corner
    // moves 1.41 times the distance. The floor of 0.35 keeps sharp corners from shooting off: 2.9
    // times is the most.
    const double lean = std::max(dot(inward, Vec2(-before.y, before.x)), 0.35);
    result.push_back(at + inward * (distance / lean));
  }
  return result;
}

std::vector<Vec3> lifted(const Polygon& outline, double z) {
  std::vector<Vec3> points;
  for (const Vec2& p : outline) points.emplace_back(p, z);
  return points;
}

}  // namespace

int Shell::add(const Vec3& point) {
  points.push_back(point);
  return int(points.size()) - 1;
}

void Shell::face(int a, int b, int c, int d, bool edge) {
  // Triangles have −1 for `d`.
  faces.push_back({{a, b, c, d}, edge});
}

void Shell::join(const Shell& other, const Transform& pose) {
  const int first = int(points.size());
  for (const Vec3& point : other.points) points.push_back(pose * point);
  for (Face face : other.faces) {
    // Indices move up by the points that were here before; the −1 of a triangle has to stay.
    for (int& point : face.points) point += point < 0 ? 0 : first;
    // A mirroring pose would turn the faces inside out, so their order is reversed. Only the used
    // points are, which leaves a triangle's −1 at the end.
    if (pose.mirrors()) std::reverse(face.points.begin(), face.points.begin() + face.size());
    faces.push_back(face);
  }
}

Shell& Shell::bend(const std::function<Vec3(const Vec3&)>& shift) {
  // Only points move. A shift that mirrors the shape leaves the faces looking inward.
  for (Vec3& point : points) point = shift(point);
  return *this;
}

Shell& Shell::placed(const Transform& pose) {
  Shell result;
  // join() brings points and faces but not the crease, so that is carried over by hand.
  result.crease = crease;
  result.join(*this, pose);
  return *this = std::move(result);
}

Shell& Shell::outward() {
  double volume = 0;
  // Adds up six times the signed volume between the origin and each triangle of the faces. For a
  // closed body the sum is negative exactly when its faces look inward. All are turned or none, so
  // they must agree with one another beforehand.
  for (const Face& face : faces)
    for (int i = 2; i < face.size(); ++i)
      volume += dot(points[face.points[0]], cross(points[face.points[i - 1]], points[face.points[i]]));
  if (volume < 0)
    for (Face& face : faces) std::reverse(face.points.begin(), face.points.begin() + face.size());
  return *this;
}

Shell box(const Vec3& size, double bevel) {
  const Vec3 half = size * 0.5;
  // At most 0.6 of half a side, so that some flat face is left: a box 10 mm thick gets no more
  // than 3 mm.
  bevel = std::min({bevel, half.x * 0.6, half.y * 0.6, half.z * 0.6});
  Shell shell;
  if (bevel <= 0) {
    // Bits 0, 1 and 2 of a corner's number choose the positive side of x, y and z.
    for (int i = 0; i < 8; ++i) shell.add(half * Vec3(i & 1 ? 1 : -1, i & 2 ? 1 : -1, i & 4 ? 1 : -1));
    for (const auto& [a, b, c, d] :
         {std::array{4, 5, 7, 6}, {1, 0, 2, 3}, {5, 1, 3, 7}, {0, 4, 6, 2}, {6, 7, 3, 2}, {0, 1, 5, 4}})
      shell.face(a, b, c, d);
    return shell;
  }
  // Corner i gives three points, each on one of the faces that meet there.
  for (int i = 0; i < 8; ++i) {
    const Vec3 side(i & 1 ? 1 : -1, i & 2 ? 1 : -1, i & 4 ? 1 : -1);
    for (int axis = 0; axis < 3; ++axis) {
      Vec3 inner = half - Vec3(bevel);
      // The point lies in the full face across `axis` and is drawn in by the bevel along the other
      // two. Its index is corner * 3 + axis, on which all faces below rely.
      inner[axis] = half[axis];
      shell.add(side * inner);
    }
  }
  for (int axis = 0; axis < 3; ++axis) {
    // The bits of the three axes: for axis 0, u is 2 (y), v is 4 (z) and w is 1 (x).
    const int u = 1 << (axis + 1) % 3, v = 1 << (axis + 2) % 3, w = 1 << axis;
    for (int side : {0, w}) {
      const auto at = [&](int corner) { return (corner | side) * 3 + axis; };
      // The face on the negative side is seen from behind, so it takes its corners in reverse.
      if (side)
        shell.face(at(0), at(u), at(u | v), at(v));
      else
        shell.face(at(v), at(u | v), at(u), at(0));
    }
    // The four edges along this axis, between the faces across the other two.
    const int across = (axis + 1) % 3, beyond = (axis + 2) % 3;
    for (int corner : {0, u, v, u | v}) {
      const int a = corner * 3 + across, b = corner * 3 + beyond, c = (corner | w) * 3 + beyond,
                d = (corner | w) * 3 + across;
      // From one edge to the next around the axis the picture is mirrored, so the winding
      // alternates.
      if (bool(corner & u) == bool(corner & v))
        shell.face(a, b, c, d, true);
      else
        shell.face(d, c, b, a, true);
    }
  }
  for (int i = 0; i < 8; ++i) {
    // Each side that flips mirrors the corner once. Corner 7, with three bits set, takes its
    // points in the order x, y, z; corner 6, with two, in the order x, z, y.
    const bool odd = std::popcount(unsigned(i)) % 2 == 1;
    const int a = i * 3, b = a + (odd ? 1 : 2), c = a + (odd ? 2 : 1);
    shell.face(a, b, c, -1, true);
  }
  return shell;
}

Shell slab(const Polygon& outline, double depth, double bevel, int steps) {
  Polygon rim = outline;
  if (is_clockwise(rim)) std::ranges::reverse(rim);
  // Less than half the depth, so that the two bevels never meet.
  bevel = std::min(bevel, depth * 0.48);
  if (bevel <= 0) steps = 0;

  Shell shell;
  std::vector<int> before;
  Polygon cap;
  const auto rise = [&](double in, double z, bool edge) {
    // `cap` lives outside so that the last outline is still there for the closing face after the
    // loops.
    cap = in > 0 ? inset(rim, in) : rim;
    const auto ring = add_ring(shell, lifted(cap, z));
    if (before.empty()) close(shell, ring, cap, true);
    if (!before.empty()) bridge(shell, before, ring, edge);
    before = ring;
  };
  const double half = depth / 2;
  for (int side : {-1, 1}) {
    for (int i = 0; i <= steps; ++i) {
      // Goes from the back face to the front one in quarter circles. With depth 0.1, bevel 0.004
      // and one step the rings lie at z = −0.05, −0.046, 0.046 and 0.05, of which the first and
      // last are inset by 0.004. Without steps there is just one ring a side.
      const double angle = steps == 0 ? 0 : PI / 2 * (side < 0 ? i : steps - i) / steps;
      // At i = 0 of the front side the strip is the wall itself, so it is not marked as an edge.
      rise(bevel * (1 - std::sin(angle)), side * (half - bevel * (1 - std::cos(angle))),
           i > 0 && steps == 1 && bevel < 0.01);
    }
  }
  close(shell, before, cap, false);
  return shell;
}

Shell lathe(std::span<const Vec2> profile, int sides) {
  Shell shell;
  std::vector<std::vector<int>> rings;
  for (const Vec2& p : profile) {
    std::vector<int>& ring = rings.emplace_back();
    if (p.x < 1e-9) {
      // On the axis all sides share one point, which bridge() turns into a fan of triangles.
      ring.assign(sides, shell.add({0, p.y, 0}));
      continue;
    }
    // The minus makes the ring counter-clockwise seen from above, so a profile that runs upward
    // has its faces looking away from the axis.
    for (const Vec2& point : circle(p.x, sides)) ring.push_back(shell.add({point.x, p.y, -point.y}));
  }
  // A short strip between two bends is a rounded edge.
  const auto length = [&](std::size_t i) {
    return i + 1 < profile.size() ? distance(profile[i], profile[i + 1]) : 0;
  };
  for (std::size_t i = 0; i + 1 < rings.size(); ++i) {
    const double before = i > 0 ? length(i - 1) : 0, after = length(i + 1);
    // Lengths of 0.1, 0.01 and 0.1 make the middle strip an edge, as 0.01 is below half of 0.1.
    // The first and last strip never are, having a neighbour of length 0.
    const bool edge = before > 0 && after > 0 && length(i) < 0.5 * std::min(before, after);
    bridge(shell, rings[i], rings[i + 1], edge);
  }
  // Only a profile that touches the axis at an end or returns to its start is turned by its
  // volume. Any other keeps the side that its direction gives, so an open wall can look inward on
  // purpose.
  const bool closed =
      profile.front().x < 1e-9 || profile.back().x < 1e-9 || profile.front() == profile.back();
  return closed ? shell.outward() : shell;
}

Shell loft(const std::vector<Polygon>& outlines, std::span<const double> heights) {
  Shell shell;
  std::vector<int> before;
  for (std::size_t i = 0; i < outlines.size(); ++i) {
    std::vector<Vec3> points;
    // Outlines need equally many points, since bridge() pairs them by number, and one height each.
    // Whether the heights rise or fall does not matter, as outward() settles the side.
    for (const Vec2& p : outlines[i]) points.emplace_back(p.x, heights[i], -p.y);
    const auto ring = add_ring(shell, points);
    if (i == 0) close(shell, ring, outlines[i], true);
    if (i > 0) bridge(shell, before, ring);
    if (i + 1 == outlines.size()) close(shell, ring, outlines[i], false);
    before = ring;
  }
  return shell.outward();
}

Shell tube(const Path& path, std::span<const double> radii, const TubeShape& shape) {
  const int count = int(path.size());
  const auto point = [&](int i) {
    // Past its ends a closed path goes on from the other side, while an open one repeats its last
    // point. The heading there is then simply that of the end piece.
    return shape.closed ? path[(i + count) % count] : path[std::clamp(i, 0, count - 1)];
  };
  const auto heading = [&](int i) { return normalized(point(i + 1) - point(i - 1)); };

  // A rope has two points a strand, a ridge and a groove at 0.8 of the radius.
  const int sides = shape.strands > 0 ? 2 * shape.strands : shape.sides;
  Shell shell;
  std::vector<std::vector<int>> rings;
  Vec3 along = heading(0);
  // UP is of no use as a helper when the path itself runs nearly upright, as the cross product
  // would almost vanish.
  Vec3 side = normalized(cross(std::abs(along.y) > 0.9 ? RIGHT : UP, along));
  const Vec3 first_side = side;
  const auto carry = [&](int i) {
    const Vec3 next = heading(i);
    // Carries the frame along by the smallest turn from one heading to the next, so the tube does
    // not spin about itself in bends.
    side = normalized(slide(shortest_turn(along, next) * side, next));
    along = next;
  };
  // On a ring the frame comes back turned: spread that over the whole way.
  double twist = 0;
  if (shape.closed) {
    for (int i = 1; i <= count; ++i) carry(i);
    // A first trip around measures by how much the frame misses its start: 0.6 rad over 12 points
    // adds 0.05 at each. The frame must then be set back before the rings are laid.
    twist = signed_angle(side, first_side, heading(0)) / count;
    along = heading(0);
    side = first_side;
  }
  for (int i = 0; i < count; ++i) {
    if (i > 0) carry(i);
    const Vec3 up = cross(along, side);
    // If there are fewer radii than points, the last one holds for the rest, so a single one does
    // for the whole tube.
    const double radius = radii[std::min<std::size_t>(i, radii.size() - 1)];
    std::vector<Vec3> ring;
    for (int k = 0; k < sides; ++k) {
      // A rope's pattern moves on by one point a ring, which winds the strands. Denser path points
      // therefore wind it tighter.
      const double angle = TAU * k / sides + twist * i + (shape.strands > 0 ? TAU / sides * i : 0);
      const double reach = shape.strands > 0 && k % 2 ? 0.8 * radius : radius;
      ring.push_back(point(i) + (side * std::cos(angle) + up * (std::sin(angle) * shape.flat)) * reach);
    }
    rings.push_back(add_ring(shell, ring));
    if (i > 0) bridge(shell, rings[i - 1], rings[i]);
  }
  if (shape.closed) {
    bridge(shell, rings.back(), rings.front());
  } else if (shape.caps) {
    // The caps' triangles come from an even circle in place of the real ring; only the number and
    // order of the points matter.
    const Polygon flat = circle(1, sides);
    close(shell, rings.front(), flat, true);
    close(shell, rings.back(), flat, false);
  }
  return shell;
}

Shell hoop(const Polygon& inner, double width, double thickness) {
  Polygon in = inner;
  if (is_clockwise(in)) std::ranges::reverse(in);
  // The inner outline has to be counter-clockwise first, since only then does a negative inset
  // grow it.
  return hoop(in, inset(in, -thickness), width);
}

Shell hoop(const Polygon& in, const Polygon& out, double width) {
  Shell shell;
  const auto ring = [&](const Polygon& outline, double z) { return add_ring(shell, lifted(outline, z)); };
  const auto outer_back = ring(out, -width / 2), outer_front = ring(out, width / 2),
             inner_front = ring(in, width / 2), inner_back = ring(in, -width / 2);
  // The four strips go once around the cross-section: outside, front, inside, back. Both outlines
  // need the same number of points, starting at matching places.
  bridge(shell, outer_back, outer_front);
  bridge(shell, outer_front, inner_front, true);
  bridge(shell, inner_front, inner_back);
  bridge(shell, inner_back, outer_back, true);
  return shell;
}

Shell cushion(const Vec3& size, double roundness, int sides, int rings) {
  // A power of 1 leaves an ellipsoid; smaller ones push points out towards a box: with 0.5, a
  // quarter becomes a half.
  const auto bulge = [roundness](double x) { return sign(x) * std::pow(std::abs(x), roundness); };
  Shell shell;
  shell.crease = 70;
  std::vector<int> before;
  for (int row = 0; row <= rings; ++row) {
    const double up = PI * (double(row) / rings - 0.5), height = bulge(std::sin(up)),
                 out = bulge(std::cos(up));
    std::vector<int> ring;
    if (row == 0 || row == rings)
      ring.assign(sides, shell.add(size * 0.5 * Vec3(0, height, 0)));
    else
      for (const Vec2& p : circle(1, sides, PI / sides))
        ring.push_back(shell.add(size * 0.5 * Vec3(out * bulge(p.x), height, -out * bulge(p.y))));
    if (row > 0) bridge(shell, before, ring);
    before = ring;
  }
  return shell;
}

Shell sheet(int columns, int rows, const std::function<Vec3(double, double)>& at) {
  Shell shell;
  shell.crease = 80;
  for (int row = 0; row <= rows; ++row)
    for (int column = 0; column <= columns; ++column)
      shell.add(at(double(column) / columns, double(row) / rows));
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      // With 4 columns a line has 5 points: row 1, column 2 gives a = 7 and b = 12, and the face
      // 7, 12, 13, 8. Faces look towards the rows' direction crossed with the columns'.
      const int a = row * (columns + 1) + column, b = a + columns + 1;
      shell.face(a, b, b + 1, a + 1);
    }
  }
  return shell;
}

Shell perforated(const Vec2& size, const Grid& grid) {
  const int sides = grid.sides;
  const Vec2 cell = size / Vec2(grid.columns, grid.rows);
  // Measured in shares of a cell: a rim of 0.2 leaves a hole of radius 0.4.
  const double radius = 0.5 - grid.rim / 2, half = grid.depth / 2;
  // Around a hole lies the square's outline, with as many points.
  Polygon hole = circle(radius, sides), square;
  // Pushes each point of the circle straight out to the square. Corners arise only from points on
  // the diagonals, so `sides` should be a multiple of 8; with 6 the cells would not fill their
  // squares.
  for (const Vec2& p : circle(0.5, sides)) square.push_back(p / std::max(std::abs(p.x), std::abs(p.y)) * 0.5);
  // At a `round` of 0 the hole is a smaller square, at 1 a circle.
  for (int i = 0; i < sides; ++i) hole[i] = lerp(square[i] * (2 * radius), hole[i], grid.round);

  Shell shell;
  for (int row = 0; row < grid.rows; ++row) {
    for (int column = 0; column < grid.columns; ++column) {
      const Vec2 middle = cell * Vec2(column + 0.5, row + 0.5) - size * 0.5;
      const auto ring = [&](const Polygon& outline, double z) {
        return add_ring(shell, lifted(scaled(outline, cell, middle), z));
      };
      const auto outer_front = ring(square, half), inner_front = ring(hole, half),
                 outer_back = ring(square, -half), inner_back = ring(hole, -half);
      // Front, wall of the hole, back. Nothing joins the outer rings to each other, so the plate's
      // outer sides stay open.
      bridge(shell, outer_front, inner_front);
      bridge(shell, inner_front, inner_back, true);
      bridge(shell, inner_back, outer_back);
    }
  }
  return shell;
}

Polygon circle(double radius, int sides, double first) {
  Polygon points;
  for (int i = 0; i < sides; ++i) {
    // Counter-clockwise, and the first point is not repeated at the end.
    const double angle = first + TAU * i / sides;
    points.emplace_back(radius * std::cos(angle), radius * std::sin(angle));
  }
  return points;
}

Polygon rounded(const Vec2& size, double radius, int steps) {
  const Vec2 half = size * 0.5;
  // With a larger radius the arcs of neighbouring corners would overlap.
  radius = std::min({radius, half.x, half.y});
  Polygon points;
  for (int corner = 0; corner < 4; ++corner) {
    const Vec2 side(corner == 0 || corner == 3 ? 1 : -1, corner < 2 ? 1 : -1);
    const Vec2 middle = side * (half - Vec2(radius));
    for (int i = 0; i <= steps; ++i) {
      // Each corner takes its own quarter turn, beginning where the one before ended, so the
      // outline is counter-clockwise with 4 * (steps + 1) points.
      const double angle = PI / 2 * (corner + double(i) / steps);
      points.push_back(middle + Vec2(std::cos(angle), std::sin(angle)) * radius);
    }
  }
  return points;
}

Polygon scaled(Polygon outline, const Vec2& factors, const Vec2& shift) {
  // One negative factor mirrors the outline and so makes it clockwise.
  for (Vec2& point : outline) point = point * factors + shift;
  return outline;
}

Path curve(std::span<const Vec3> through, int steps) {
  const int last = int(through.size()) - 1;
  const auto at = [&](int i) { return through[std::clamp(i, 0, last)]; };
  Path path;
  for (int i = 0; i < last; ++i)
    for (int k = 0; k < steps; ++k)
      path.push_back(catmull_rom(at(i - 1), at(i), at(i + 1), at(i + 2), double(k) / steps));
  path.push_back(through[last]);
  return path;
}

Path arc(const Vec3& center, double radius, double from, double to, int steps) {
  Path path;
  for (int i = 0; i <= steps; ++i) {
    // Angles are in radians in a plane of constant z, both ends included; with `to` below `from`
    // the arc runs clockwise.
    const double angle = lerp(from, to, double(i) / steps);
    path.push_back(center + Vec3(std::cos(angle), std::sin(angle), 0) * radius);
  }
  return path;
}

}  // namespace tess
