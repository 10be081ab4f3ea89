/*
 * Builds the props and parts that decorations share, from bars, ropes and boards to cloth, tools
 * and twigs. The public functions add shapes to the given Form in whatever form.paint holds at
 * that moment, and many ask form.full() or form.sides() for a coarser version. Larger props call
 * the smaller functions: a chest is made of boards, a folded net of strings, scrim and straps.
 * folded_net, net_strings, scrim, shovel, axe, trunk and sprig leave their own paint set, so a
 * caller must choose its paint again after them; the others hand it back as it was.
 */
#include "models/decorations/parts.hpp"

#include "kit/tile_noise.hpp"

namespace tess {

namespace {

// Spreads directions evenly over the sphere: slices of equal height cut equal areas from it, so a
// uniform height is right, while two uniform angles would crowd the poles. At up = 0.6 the circle
// has the radius 0.8.
Vec3 any_direction(Random& random) {
  const double up = random.real(-1, 1), angle = random.real(0, TAU), out = std::sqrt(1 - up * up);
  return {out * std::cos(angle), up, out * std::sin(angle)};
}

// Creases that go around a body, deepest at places given by the noise.
std::function<Vec3(const Vec3&)> crumpled(const Vec3& middle, double depth, double size, int seed) {
  // Captures by value, because the function outlives this call. Each point moves on the line from
  // middle through itself, so middle must not be a vertex. The seed only shifts where the noise is
  // read.
  return [=](const Vec3& p) {
    const Vec3 out = normalized(p - middle);
    return p + out * (depth * mottled(p + Vec3(seed * 1.7, seed * 0.9, 0), size));
  };
}

}  // namespace

// Six points make the bar: it follows rise for 70% of its height, cuts the corner to the full
// height 12% of the length further in, and comes back the same way. From x = 0 to 0.1 the level
// part runs from 0.012 to 0.088. As rise can point sideways, this also makes the handles of pots
// and mugs.
void grip(Form& form, const Vec3& from, const Vec3& to, const Vec3& rise, double radius) {
  const Vec3 along = (to - from) * 0.12;
  const Vec3 through[] = {from, from + rise * 0.7, from + rise + along, to + rise - along, to + rise * 0.7,
                          to};
  form.tube(form.full() ? curve(through, 2) : Path(std::begin(through), std::end(through)), radius, 8);
}

void wire_frame(Form& form, const Path& path, double radius, bool closed) {
  // An open path needs at least one point, as the size is unsigned and is reduced by one. A closed
  // one gets one more bar, for which the modulo below leads from the last point back to the first.
  const std::size_t bars = closed ? path.size() : path.size() - 1;
  for (std::size_t i = 0; i < bars; ++i) form.rod(path[i], path[(i + 1) % path.size()], radius, 8);
  // Joints measure 2.5 radii across against 2 for the bar, so they stand out a little and cover
  // the corners where bars meet.
  if (form.full())
    for (const Vec3& joint : path) form.add(cushion(Vec3(radius * 2.5), 1, 8, 4), at(joint));
}

void wire_rope(Form& form, const Path& path, double radius, bool closed) {
  const double radii[] = {radius};
  // Without full detail a plain round tube, 5% thinner, takes the place of the six strands.
  if (!form.full()) return form.tube(path, radius * 0.95, 8, closed);
  form.add(tube(path, radii, {.closed = closed, .strands = 6}));
}

// Works like wire_rope, but with three strands instead of six.
void rope(Form& form, const Path& path, double radius, bool closed) {
  const double radii[] = {radius};
  if (!form.full()) return form.tube(path, radius * 0.95, 8, closed);
  form.add(tube(path, radii, {.closed = closed, .strands = 3}));
}

void board(Form& form, const Vec3& size, const Transform& pose, Random& random) {
  const Paint own = form.paint;
  // Takes exactly one number from random, so the order in which boards are added decides which
  // shade each one gets.
  form.paint = darker(own, random.real(-0.08, 0.14));
  Transform along = pose;
  Vec3 turned = size;
  // The box is always built with its longest side along x and then turned into place, which keeps
  // the grain along it. A size of {0.02, 0.1, 0.5} becomes {0.5, 0.1, 0.02}, turned about y. If z
  // and y tie for longest, z wins; if x ties with the longest, nothing is turned.
  if (size.z > size.x && size.z >= size.y) {
    along = pose * ACROSS_X;
    turned = {size.z, size.y, size.x};
  } else if (size.y > size.x) {
    // Reached with y above x only when y is the longest side, since a longer z was taken by the
    // branch before.
    along = pose * ALONG_X;
    turned = {size.y, size.x, size.z};
  }
  form.add(box(turned, form.bevel(0.004)), along);
  form.paint = own;
}

void wooden_chest(Form& form, const Vec3& size, int boards) {
  // The seed comes from the width in millimetres, so chests of the same width repeat the same
  // sequence of shades.
  Random random(std::uint64_t(size.x * 1000));
  // boards must be above zero. A chest 0.43 high with 4 boards has walls of 0.4, so each board
  // gets 0.1 and is made 0.096 high, which leaves a gap of 4 mm.
  const double lid = 0.03, wall = size.y - lid, each = wall / boards, thick = 0.022;
  for (int i = 0; i < boards; ++i) {
    const double y = (i + 0.5) * each;
    for (double side : {1.0, -1.0}) {
      // The centre lies 1.5 thicknesses inside size.z / 2, so the outer face ends one thickness
      // inside it. The short walls below are set back equally, and the lid overhangs all four.
      board(form, {size.x - 2 * thick, each - 0.004, thick}, at({0, y, side * (size.z - 3 * thick) / 2}),
            random);
      board(form, {thick, each - 0.004, size.z - 2 * thick}, at({side * (size.x - 3 * thick) / 2, y, 0}),
            random);
    }
  }
  const int planks = 3;
  for (int i = 0; i < planks; ++i) {
    // The planks together reach 3 mm past size.z at either end. For size.z = 0.35 they are 0.116
    // deep, at -0.12, 0 and 0.12. The (i - 1) below centres them only as long as there are three.
    const double deep = (size.z + 0.01) / planks;
    board(form, {size.x, lid, deep - 0.004}, at({0, size.y - lid / 2, (i - 1) * deep}), random);
  }
}

void clasp(Form& form, const Vec3& at_wall, double size) {
  const Paint own = form.paint;
  form.paint = Paints::STEEL;
  form.box({size * 0.6, size, 0.008}, at(at_wall + Vec3(0, -size * 0.2, 0.004)), 0.002);
  // The upper plate starts 6 mm from the wall and the lower one ends at 8 mm, so they overlap and
  // no gap shows between them.
  form.box({size * 0.42, size * 0.7, 0.01}, at(at_wall + Vec3(0, size * 0.2, 0.011)), 0.003);
  if (form.full())
    form.rod(at_wall + Vec3(-size * 0.32, -size * 0.1, 0.012),
             at_wall + Vec3(size * 0.32, -size * 0.1, 0.012), 0.004, 6);
  form.paint = own;
}

void strap(Form& form, double x, const Polygon& outline, double width) {
  const Paint own = form.paint;
  form.paint = Paints::WEBBING;
  // The highest point of the outline carries the buckle, so the outline needs at least one point.
  double top = -INF;
  for (const Vec2& p : outline) top = std::max(top, p.y);
  // Seen from +x, z runs to the left.
  form.add(hoop(scaled(outline, {-1, 1}), width, 0.005), at({x, 0, 0}) * ACROSS_X);
  form.paint = Paints::STEEL;
  if (form.full()) {
    // The buckle's frame is 1.5 times as wide as the strap, 42 mm for one of 28 mm, so that it
    // shows on both sides.
    const double half = width * 0.75;
    form.add(hoop(rounded({2 * half, 0.036}, 0.004, 1), 0.005, 0.004),
             pose_at({x, top + 0.009, 0.02}, {90, 0, 0}));
  }
  form.paint = own;
}

void cloth_roll(Form& form, double length, double radius, double height, int seed) {
  const TileNoise noise{std::uint32_t(seed)};
  const int rings = form.full() ? 14 : 4, sides = form.sides(20);
  Path path;
  std::vector<double> radii;
  for (int i = 0; i <= rings; ++i) {
    const double t = double(i) / rings;
    path.push_back({(t - 0.5) * length, height, 0});
    radii.push_back(radius * (i == 0 || i == rings ? 0.93 : 1));
  }
  // No caps, as the ends get their own hollow discs below.
  Shell roll = tube(path, radii, {.sides = sides, .caps = false});
  roll.bend([&](const Vec3& p) {
    // turn is 0 at the top of the roll and along runs from 0 to 1. Where turn jumps from PI to
    // -PI, the first noise coordinate changes by exactly 1, so the noise must repeat with that
    // period or a seam would show.
    const double turn = std::atan2(p.z, p.y - height), along = p.x / length + 0.5;
    // Long folds that wander around the roll, and the loose edge of the cloth.
    double out = 1 + 0.05 * noise.at({turn / TAU + 0.2 * along, along}, Cell{7, 2}, 2);
    // Raises a ridge of up to 5% of the radius where the cosine is above 0.9, about 26 degrees to
    // either side of its line. That line wanders by up to 0.25 radians along the roll.
    out += 0.05 * smoothstep(0.9, 1, std::cos(turn - 0.9 + 0.25 * std::sin(5 * along)));
    // Only y and z are scaled, about the roll's axis, so its length stays as given.
    return Vec3(p.x, height + (p.y - height) * out, p.z * out);
  });
  form.add(roll);

  // The ends show how it is wound.
  for (double side : {-1.0, 1.0}) {
    const double x = side * length * 0.5;
    const auto end = [&](double in, double out) {
      // A shallow cone whose centre lies 12 mm inside the roll's end. Its rim at 0.95 of the
      // radius reaches past the tube's end ring at 0.93 and closes it.
      return tess::lathe({{0, in}, {radius * 0.95, out}}, sides).placed(at({x, height, 0}) * ALONG_X);
    };
    form.add(end(-0.012 * side, 0));
    if (!form.full()) continue;
    const Paint own = form.paint;
    form.paint = darker(own, 0.28);
    Path spiral;
    for (int i = 0; i <= 30; ++i) {
      // The line winds from 0.1 to 0.92 of the radius, inside the disc's rim, in 16.5 radians or
      // about 2.6 turns.
      const double out = radius * (0.1 + 0.82 * i / 30), angle = 0.55 * i;
      spiral.push_back({x + side * 0.001, height + out * std::cos(angle), out * std::sin(angle)});
    }
    form.tube(spiral, 0.0045, 4);
    form.paint = own;
  }
}

void folded_net(Form& form, const Vec3& size, int seed) {
  const Vec3 half = size * 0.5;
  form.paint = Paints::CANVAS_DARK;
  Shell bundle = cushion({size.x * 0.95, size.y * 0.8, size.z * 0.94}, 0.3, form.sides(24), 6);
  // The noise pushes away from a point 0.3 below the bundle's centre, so on a flat bundle the
  // creases mostly go up and down. The bundle is bent around the origin first and then raised to
  // stand on y = 0.
  form.add(bundle.bend(crumpled({0, -0.3, 0}, 0.018, 0.16, seed)), at({0, size.y * 0.4, 0}));
  const auto top = [&](double u, double v) {
    const Vec2 place(u * 2 - 1, v * 2 - 1);
    // The seventh power keeps the top flat and drops it steeply near the rim: halfway out the
    // slope is under 0.01, at 0.9 it is 0.48. The height falls from 0.86 of size.y in the middle
    // to 0.24 at the edge.
    const double slope = std::pow(std::max(std::abs(place.x), std::abs(place.y)), 7);
    return Vec3(place.x * half.x * 0.97, size.y * (0.86 - 0.62 * slope), place.y * half.z * 0.97);
  };
  net_strings(form, top, {16, 12});
  scrim(form, top, {.scraps = 260, .seed = seed, .length = 0.07});
  for (double x : {-0.52, 0.5})
    strap(form, x * half.x,
          scaled(rounded({size.z * 0.98, size.y * 0.9}, 0.03, 2), {1, 1}, {0, size.y * 0.46}), 0.03);
}

void net_strings(Form& form, const std::function<Vec3(double, double)>& surface, Cell count,
                 const std::function<bool(const Vec2&)>& gap) {
  // Returns before the paint is touched, so without full detail the caller's paint stays.
  if (!form.full()) return;
  form.paint = Paints::ROPE.colored("787453");
  for (int along = 0; along < 2; ++along) {
    // Each string has two steps per mesh. A count of {16, 12} gives 17 strings of 24 steps one way
    // and 13 of 32 the other. Both counts must be above zero, as they are divisors.
    const int lines = along ? count.y : count.x, steps = 2 * (along ? count.x : count.y);
    for (int i = 0; i <= lines; ++i) {
      Path path;
      for (int k = 0; k <= steps; ++k) {
        const double a = double(i) / lines, b = double(k) / steps;
        const Vec2 place = along ? Vec2(b, a) : Vec2(a, b);
        if (!gap(place)) path.push_back(surface(place.x, place.y));
        // A string is drawn in pieces: a gap ends the piece collected so far, and the last step
        // ends whatever remains. Single points are dropped, as they make no tube. Clearing has to
        // come after drawing.
        if ((gap(place) || k == steps) && path.size() > 1) form.tube(path, 0.0032, 3);
        if (gap(place)) path.clear();
      }
    }
  }
}

void scrim(Form& form, const std::function<Vec3(double, double)>& surface, const Scrim& shape) {
  Random random(std::uint64_t(shape.seed));
  const int scraps = form.full() ? shape.scraps : shape.scraps / 5;
  // A fifth of the scraps at 2.1 times the length and width still has 88% of the area, so the net
  // looks about as dense from afar.
  const double large = form.full() ? 1 : 2.1;
  for (const Paint& cloth : shape.cloths) {
    Shell all;
    all.crease = 10;
    // Every cloth gets the same share and a remainder is dropped: 260 scraps in 4 cloths are 65
    // each, or 13 without full detail. A cloth listed twice gets twice as many.
    for (std::size_t i = 0; i < scraps / shape.cloths.size(); ++i) {
      // Stays 0.01 away from the edges, so the neighbouring points read below to find the slope
      // are still on the surface.
      const Vec2 place(random.real(0.01, 0.99), random.real(0.01, 0.99));
      const Vec3 middle = surface(place.x, place.y);
      const Vec3 right = surface(place.x + 0.01, place.y) - middle,
                 down = surface(place.x, place.y + 0.01) - middle;
      // The order of the cross product makes this point up for a surface whose u runs along x and
      // v along z. Swapping the two would put the scraps underneath.
      const Vec3 out = normalized(cross(down, right));
      // A skipped scrap leaves its other random numbers undrawn, so changing a gap also changes
      // the scraps that come after it.
      if (shape.gap(place)) continue;
      // Lifts each scrap by up to 12 mm, so that overlapping ones do not share a plane.
      const Transform lie{shortest_turn(UP, out), middle + out * random.real(0, 0.012)};
      const Transform turn =
          lie * pose_at({}, {random.real(-20, 20), random.real(0, 360), random.real(-20, 20)});
      const double l = shape.length * random.real(0.5, 0.95) * large, w = l * random.real(0.28, 0.42);
      const int a = all.add(turn * Vec3(-l, 0, -w * 0.4)), b = all.add(turn * Vec3(-l * 0.2, 0.006, w)),
                c = all.add(turn * Vec3(l, 0.002, w * 0.5)), d = all.add(turn * Vec3(l * 0.3, 0.008, -w));
      all.face(a, b, c, d);
    }
    form.paint = cloth;
    form.add(all);
  }
}

void sack(Form& form, const Vec3& size, const Transform& pose, int seed, double roundness) {
  Shell shell = cushion(size, roundness, form.sides(18), form.full() ? 10 : 5);
  // The creases are 12% of the smallest side deep. They are made around the origin before the pose
  // is applied, so sacks of equal size, roundness and seed look the same wherever they stand.
  shell.bend(crumpled(Vec3(0.0), std::min({size.x, size.y, size.z}) * 0.12, 0.15, seed));
  form.add(shell, pose);
}

void jerrycan(Form& form) {
  const Paint enamel = form.paint;
  const double depth = 0.148;
  const Polygon side{{-0.145, 0},   {0.145, 0},     {0.168, 0.025}, {0.168, 0.33},  {0.155, 0.355},
                     {0.105, 0.41}, {-0.115, 0.41}, {-0.15, 0.4},   {-0.168, 0.37}, {-0.168, 0.025}};
  form.slab(side, depth, {}, 0.03, 3);
  // The seam where both halves are welded.
  form.slab(scaled(side, {1.022, 1.01}, {0, -0.002}), 0.006, {}, 0);
  for (double face : {1.0, -1.0}) {
    const double z = face * (depth / 2 + 0.001);
    for (double turn : {38.0, -38.0})
      form.box({0.33, 0.024, 0.01}, pose_at({0, 0.19, z}, {0, 0, turn}), 0.005);
    form.box({0.25, 0.02, 0.01}, at({0, 0.345, z}), 0.005);
  }
  for (double z : {-0.048, 0.0, 0.048}) {
    // Of the three handles only the middle one stays without full detail.
    if (!form.full() && z != 0) continue;
    grip(form, {-0.125, 0.4, z}, {0.06, 0.4, z}, {0, 0.045, 0}, 0.0085);
  }
  if (form.full()) form.box({0.02, 0.012, 0.12}, at({-0.03, 0.443, 0}), 0.004);

  // The neck leans 42 degrees towards +x. The cap's parts are placed through the same transform
  // and so follow when it moves.
  const Transform neck = pose_at({0.118, 0.405, 0}, {0, 0, -42});
  form.lathe({{0, 0.045}, {0.026, 0.045}, {0.031, 0.038}, {0.031, 0.014}, {0.024, 0.012}, {0.024, -0.03}},
             neck, 14);
  form.paint = Paints::STEEL;
  form.box({0.012, 0.012, 0.075}, neck * at({0, 0.05, 0}), 0.003);
  form.box({0.05, 0.008, 0.02}, neck * at({-0.02, 0.052, 0}), 0.003);
  form.paint = enamel;
}

void oil_drum(Form& form, double length, double radius) {
  const double half = length / 2, r = radius - 0.006;
  // The profile runs along y from one end to the other, with the head 18 mm inside the rim. These
  // six points are mirrored further down to make the other end.
  std::vector<Vec2> profile{{0, -half + 0.018}, {r - 0.02, -half + 0.018}, {r - 0.012, -half},
                            {radius, -half},    {radius, -half + 0.012},   {r, -half + 0.02}};
  // The lower hoop must come first, since the profile has to keep rising. Each adds four points
  // and stands out 6 mm to the full radius.
  for (double hoop : {-0.19, 0.19}) {
    if (!form.full()) break;
    const double y = hoop * length;
    for (const Vec2& p : {Vec2(r, -0.016), Vec2(radius, -0.006), Vec2(radius, 0.006), Vec2(r, 0.016)})
      profile.emplace_back(p.x, y + p.y);
  }
  // Goes backwards through the first six points, so the outline continues from the wall to the
  // middle of the far end. That makes 20 points with hoops and 12 without.
  for (int i = 5; i >= 0; --i) profile.emplace_back(profile[i].x, -profile[i].y);
  form.add(lathe(profile, form.sides(26)), ALONG_X);
  const Paint own = form.paint;
  form.paint = Paints::STEEL;
  form.lathe({{0, 0.022}, {0.024, 0.022}, {0.028, 0.018}, {0.028, 0}},
             at({half - 0.016, radius * 0.55, 0}) * ALONG_X, 10);
  form.lathe({{0, 0.02}, {0.014, 0.02}, {0.016, 0}},
             at({half - 0.016, -radius * 0.5, radius * 0.2}) * ALONG_X, 8);
  form.paint = own;
}

void backpack(Form& form, const Vec3& size) {
  const Paint cloth = form.paint;
  const double w = size.x, h = size.y, d = size.z;
  // Stands on y = 0 and ends at 0.86 of the height, where the lid is centred, so the two overlap
  // and leave no opening.
  sack(form, {w * 0.9, h * 0.86, d * 0.66}, at({0, h * 0.43, -d * 0.08}), 3, 0.42);
  sack(form, {w * 0.86, h * 0.26, d * 0.7}, at({0, h * 0.86, -d * 0.05}), 5, 0.5);  // the lid
  form.paint = darker(cloth, 0.1);
  for (double side : {-1.0, 1.0}) {
    sack(form, {w * 0.37, h * 0.36, d * 0.3}, at({side * w * 0.21, h * 0.3, d * 0.28}), 7, 0.4);
    sack(form, {w * 0.16, h * 0.42, d * 0.4}, at({side * w * 0.45, h * 0.32, -d * 0.02}), 9, 0.45);
    form.box({w * 0.38, 0.022, d * 0.2}, pose_at({side * w * 0.21, h * 0.46, d * 0.31}, {14, 0, 0}), 0.006);
  }
  form.paint = Paints::WEBBING;
  for (double side : {-1.0, 1.0}) {
    const double x = side * w * 0.21;
    form.box({0.024, h * 0.3, 0.005}, pose_at({x, h * 0.66, d * 0.3}, {8, 0, 0}), 0);
    // The straps run down the back, on the -z side, and spread from 0.21 to 0.315 of the width.
    const Vec3 shoulder[] = {{x, h * 0.9, -d * 0.33},
                             {x, h * 0.72, -d * 0.47},
                             {x * 1.1, h * 0.4, -d * 0.46},
                             {x * 1.5, h * 0.1, -d * 0.34}};
    const double radii[] = {0.02};
    if (form.full()) form.add(tube(curve(shoulder, 3), radii, {.sides = 6, .flat = 0.35}));
  }
  form.paint = Paints::DARK;
  if (form.full())
    for (double side : {-1.0, 1.0})
      form.box({0.036, 0.028, 0.012}, at({side * w * 0.21, h * 0.53, d * 0.385}), 0.003);
  form.paint = cloth;
}

void shovel(Form& form, double length, const Transform& pose) {
  // The last 0.3 of the length belongs to the blade, so length must be well above that. For a
  // length of 1 the neck is at 0.2 and the tip at 0.49.
  const double end = length / 2, neck = end - 0.3;
  form.paint = Paints::HANDLE;
  form.add(
      tube({{-end + 0.02, 0, 0}, {neck, 0, 0}}, std::vector<double>{0.017, 0.015}, {.sides = form.sides(10)}),
      pose);
  form.add(tube({{-end + 0.012, 0, -0.06}, {-end + 0.012, 0, 0.06}}, std::vector<double>{0.014},
                {.sides = form.sides(8)}),
           pose);
  form.paint = Paints::DARK;
  form.add(tube({{neck - 0.08, 0, 0}, {neck + 0.02, 0, 0}}, std::vector<double>{0.021, 0.019},
                {.sides = form.sides(10)}),
           pose);
  // The blade: a bent sheet that narrows to its point.
  const auto blade = [&](double u, double v) {
    // The half width grows from 0.092 to about 0.115 at the shoulders and shrinks from u = 0.6 on.
    // At the tip 22% remains, about 26 mm, so the sheet never closes to a single point.
    const double along = u * 0.29,
                 wide = 0.115 * (u < 0.12 ? 0.8 + u * 1.7 : 1) *
                        (u > 0.6 ? std::sqrt(std::max(0.0, 1 - std::pow((u - 0.6) / 0.4, 2) * 0.95)) : 1);
    const double across = (v - 0.5) * 2;
    // The sides rise by 34 mm with the square of the distance from the middle, and the sheet sags
    // by 18 mm halfway along.
    return Vec3(neck + along, -0.01 + 0.034 * across * across - 0.018 * std::sin(u * PI), across * wide);
  };
  form.paint = Paints::STEEL;
  form.paint.wear = 0;
  form.add(sheet(form.full() ? 9 : 4, form.full() ? 6 : 2, blade), pose);
  form.add(tube({{neck, 0.003, 0}, {neck + 0.16, -0.01, 0}}, std::vector<double>{0.017, 0.004},
                {.sides = form.sides(8)}),
           pose);
}

void axe(Form& form, double length, const Transform& pose) {
  const double end = length / 2;
  form.paint = Paints::HANDLE;
  const Vec3 through[] = {
      {-end, 0, -0.012}, {-end * 0.7, 0, 0.004}, {0, 0, -0.004}, {end * 0.8, 0, 0}, {end, 0, 0}};
  const double radii[] = {0.02};
  form.add(tube(curve(through, form.full() ? 3 : 1), radii, {.sides = form.sides(10), .flat = 0.62}), pose);
  form.paint = Paints::DARK;
  // Seen from above: the poll behind the handle, the edge before it.
  const Polygon head{{-0.03, -0.045}, {0.03, -0.045}, {0.032, 0.03},
                     {0.062, 0.1},    {-0.07, 0.1},   {-0.036, 0.03}};
  Shell iron = slab(head, 0.034, form.bevel(0.004));
  // Thins the slab towards the edge: full thickness up to y = 0, then down to 12% at y = 0.1, from
  // 34 mm to about 4.
  iron.bend([](const Vec3& p) { return Vec3(p.x, p.y, p.z * lerp(1, 0.12, smoothstep(0, 0.1, p.y))); });
  // Turns the head so that its edge looks along z. The steel strip is placed through the same
  // seat.
  const Transform seat = pose * Transform{rotation(Angles{90, 0, 0}), {end - 0.05, 0, 0}};
  form.add(iron, seat);
  form.paint = Paints::STEEL;
  // At 6 mm the strip is thicker than the iron around it, so it shows on both faces, and it
  // reaches 2 mm past the edge.
  form.add(box({0.13, 0.014, 0.006}), seat * at({-0.004, 0.095, 0}));
}

void trunk(Form& form, double length, double radius, const Transform& pose, int seed) {
  const TileNoise noise{std::uint32_t(seed)};
  const int rings = form.full() ? 10 : 2;
  Path path;
  std::vector<double> radii;
  for (int i = 0; i <= rings; ++i) {
    const double t = double(i) / rings;
    path.push_back(
        {(t - 0.5) * length, 0.06 * radius * std::sin(5 * t + seed), 0.08 * radius * std::cos(4 * t)});
    radii.push_back(radius * lerp(1, 0.9, t));
  }
  Shell wood = tube(path, radii, {.sides = form.sides(18), .caps = false});
  wood.crease = 28;
  const auto rough = [&](const Vec3& p) {
    // Not normalized, so the bumps grow with the distance from the axis, up to 9% of it for a
    // noise of 1, and the middle of a cut end stays where it is.
    const Vec3 out(0, p.y, p.z);
    const double ridge = noise.at({std::atan2(p.y, p.z) / TAU, p.x / length * 0.5 + 0.5}, Cell{9, 3}, 2);
    return p + out * (0.09 * ridge);
  };
  form.paint = Paints::BARK;
  form.add(wood.bend(rough), pose);
  form.paint = Paints::END_GRAIN;
  for (double side : {-1.0, 1.0}) {
    const double size = radius * (side < 0 ? 0.985 : 0.885), x = side * (length * 0.5 - 0.002);
    // Placed first and bent after, so that rough sees the disc where it lies on the trunk and
    // gives its rim the same bumps as the bark.
    form.add(lathe({{0, 0}, {size, 0}}, form.sides(18)).placed(at({x, 0, 0}) * ALONG_X).bend(rough), pose);
    if (!form.full()) continue;
    form.paint = darker(Paints::END_GRAIN, 0.22);
    for (double ring : {0.28, 0.5, 0.7, 0.86}) {
      // Each ring is a flat band 5% of the disc's radius wide, 1.5 mm in front of the cut so that
      // the two do not share a plane.
      Shell year = lathe({{size * ring, 0}, {size * (ring + 0.05), 0}}, 16);
      form.add(year, pose * at({x + side * 0.0015, 0, 0}) * ALONG_X);
    }
    form.paint = Paints::END_GRAIN;
  }
}

void sprig(Form& form, const Vec3& from, const Vec3& to, int leaves, const Foliage& foliage, Random& random) {
  // from and to must differ, as the direction between them is normalized. The twig bows by 8% of
  // its length to a random side.
  const Vec3 way = to - from, side = normalized(cross(way, any_direction(random)));
  const Vec3 through[] = {from, from + way * 0.5 + side * (0.08 * length(way)), to};
  const Path path = curve(through, form.full() ? 3 : 1);
  form.paint = Paints::TWIGS;
  std::vector<double> radii;
  // Twigs shorter than about 0.71 m are thinner as a whole: one of 0.5 m starts at 11 mm instead
  // of 16.
  for (std::size_t i = 0; i < path.size(); ++i)
    radii.push_back(lerp(0.016, 0.005, double(i) / double(path.size())) * std::min(1.0, 1.4 * length(way)));
  form.add(tube(path, radii, {.sides = form.full() ? 5 : 3, .caps = false}));

  // Farther away, fewer and larger ones cover as much.
  const double grown = form.full() ? 1 : 1.75;
  leaves = form.full() ? leaves : leaves / 3;
  for (int shade = 0; shade < 2; ++shade) {
    Shell all;
    all.crease = 20;
    // Even leaves are light and odd ones dark, so 7 leaves make 4 and 3. Each shade needs its own
    // shell, as the paint applies to a whole add.
    for (int i = shade; i < leaves; i += 2) {
      const double t = random.real(0.25, 1);
      // When t reaches 1 the product equals the size, and the minimum keeps the index on the last
      // point.
      const Vec3 at = path[std::min(path.size() - 1, std::size_t(t * double(path.size())))];
      const Vec3 out = normalized(any_direction(random) + normalized(way) * 0.5 - UP * foliage.droop);
      const Vec3 across = normalized(cross(out, any_direction(random))), up = cross(across, out);
      const double size = random.real(0.75, 1.25) * grown, l = foliage.length * size,
                   w = foliage.width * size;
      const int a = all.add(at), b = all.add(at + out * (l * 0.45) + across * (w / 2) + up * (w * 0.22)),
                c = all.add(at + out * l),
                d = all.add(at + out * (l * 0.45) - across * (w / 2) + up * (w * 0.22));
      // Two triangles share the line from base to tip. Their outer corners are raised by 22% of
      // the width, which folds the leaf along its middle.
      all.face(a, b, c);
      all.face(a, c, d);
    }
    form.paint = Paints::LEAVES;
    form.paint.color = shade ? foliage.dark : foliage.light;
    form.add(all);
  }
}

}  // namespace tess
