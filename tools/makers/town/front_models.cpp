// What is left on the frontline: trees without crowns, walls without roofs, wire and steel.

#include <algorithm>
#include <functional>

#include "engine/core/random.hpp"
#include "town/front.hpp"

namespace tess::Front {

using namespace Town;

namespace {

// Builds the relics from tubes, boxes, slabs and lathed parts, and lists them in `RELICS` with the
// solids that stand for them. Each builder sets `form.paint` ahead of the shapes that wear it, so
// moving a line can change colours. Chance comes from `Random` with fixed seeds, so an added draw
// changes what is drawn after it. For some ruins one height function shapes both the wall and its
// solids; other solids are typed by hand and have to follow the shape. `make_models` walks the
// list and saves a model for each entry.
const Paint BURNT{&BOARDS, rgb(0x4a433b), 0, {}, 0.3}, SOOT{&PLASTER, {0.66, 0.62, 0.57}, 0, {}, 0.18},
    RUST{&IRON, rgb(0x5e483a), 0, {}, 0.2};

// A limb that bends twice and carries a few twigs.
void bough(Form& form, Random& random, const Vec3& foot, double turn, double reach, double thick) {
  const auto way = [](double angle) { return Vec3(std::cos(angle), 0, std::sin(angle)); };
  // The three stretches cover 0.45, 0.35 and 0.25 of `reach` sideways, and the tip ends 0.67 to
  // 0.92 of `reach` above the foot.
  const Vec3 knee = foot + way(turn) * reach * 0.45 + UP * (random.real(0.05, 0.3) * reach),
             bent = knee + way(turn + random.real(-0.6, 0.6)) * reach * 0.35 + UP * (0.32 * reach),
             tip = bent + way(turn + random.real(-0.9, 0.9)) * reach * 0.25 + UP * (0.3 * reach);
  // One radius for each of the four points of the path; keep the two in step.
  const double radii[] = {thick, 0.7 * thick, 0.45 * thick, 0.012};
  form.add(tess::tube({foot, knee, bent, tip}, radii, {.sides = 4, .caps = false}));
  const double twig[] = {0.35 * thick, 0.01};
  // A twig leaves each bend to the left or right by 0.6 to 1.3 rad, about 34 to 74 degrees, so it
  // doesn't run along the limb.
  for (const Vec3& from : {knee, bent}) {
    const double aside = turn + random.real(0.6, 1.3) * (random.chance(0.5) ? 1 : -1);
    form.add(tess::tube({from, from + way(aside) * (0.4 * reach) + UP * (random.real(0.0, 0.35) * reach)},
                        twig, {.sides = 3, .caps = false}));
  }
}

void tree(Form& form, std::uint64_t seed, double height, int boughs) {
  Random random(seed);
  form.paint = BURNT;
  const Vec3 top(random.real(-0.5, 0.5), height, random.real(-0.4, 0.4));
  // The lean grows with the square of the height: halfway up the trunk has gone only a quarter of
  // the way sideways. The seed shifts the waves, so that trees sway differently.
  const auto stem = [&](double share) {  // crooked, as trees are
    return Vec3(top.x * share * share + 0.09 * std::sin(5 * share + double(seed)), height * share,
                top.z * share * share + 0.09 * std::cos(4 * share + double(seed)));
  };
  // The trunk starts half a metre below ground, so no gap opens at its foot on uneven soil.
  const Path trunk{stem(0) - UP * 0.5, stem(0.04), stem(0.3), stem(0.65), stem(1)};
  const double radii[] = {0.5, 0.32, 0.24, 0.19, 0.13};
  form.add(tess::tube(trunk, radii, {.sides = 7}));
  form.paint = {&BOARDS, rgb(0x8f7a5d), 0, {}, 0.2};  // where it broke
  // Four thin spikes, sunk 0.15 m into the trunk so that their open feet don't show.
  for (int i = 0; i < 4; ++i)
    form.add(lathe({{0.08, 0}, {0.05, 0.4}, {0, random.real(0.5, 1.2)}}, 4),
             pose_at(top + Vec3(random.real(-0.07, 0.07), -0.15, random.real(-0.07, 0.07)),
                     {random.real(-12, 12), 0, random.real(-12, 12)}));
  form.paint = BURNT;
  for (int i = 0; i < boughs; ++i) {
    // Each bough gets its own slice of the height and a random place in it, so they don't bunch
    // up. With two boughs, the second at a draw of 0.5 sits at 0.81 of the height. With none the
    // loop is skipped, and so is the division.
    const double share = lerp(0.38, 0.95, (i + random.real()) / boughs);
    // Each bough turns 2.4 rad further, about 138 degrees, which spreads them round the trunk;
    // higher ones are shorter and thinner.
    bough(form, random, stem(share), 2.4 * i + random.real(-0.5, 0.5),
          random.real(1.3, 3.0) * lerp(1.15, 0.6, share), lerp(0.12, 0.07, share));
  }
}
void snapped_1(Form& form) {
  tree(form, 301, 7.4, 7);
}
void snapped_2(Form& form) {
  tree(form, 302, 4.2, 2);
}
void snapped_3(Form& form) {
  tree(form, 303, 9.2, 9);
}
void snapped_4(Form& form) {
  tree(form, 304, 5.8, 4);
}
void stump(Form& form) {
  tree(form, 305, 1.1, 0);
}
// Built upright in a form of its own, then tipped as a whole. At 86 degrees instead of 90 the
// broken end lies about 0.45 m higher than the root end.
void fallen(Form& form) {
  Form lying(form.detail);
  tree(lying, 306, 6.5, 6);
  form.add(lying, pose_at({0, 0.3, 2.8}, {-86, 0, 0}));
}

// A wall along x that is broken off at the height `top` tells for each place, with windows
// that one sees the sky through. Bricks show where it broke.
void broken_wall(Form& form, const Transform& foot, double from, double to,
                 const std::function<double(double)>& top, const std::vector<double>& windows,
                 Random& random) {
  constexpr double THICK = 0.42, SILL = 1.0, LINTEL = 2.3, HALF = 0.5;  // m
  // Draws one stretch without openings. The outline runs along the base from left to right and
  // back along the broken top, first as plaster, then again as a thinner core of bricks.
  const auto piece = [&](double left, double right, double low) {
    Polygon plaster{{left, low}, {right, low}};
    for (double x = right; x > left;) {
      // Steps are at most 0.8 m, and a rest under 0.9 m is taken whole, so no sliver narrower than
      // 0.1 m is left at the end.
      const double next = x - left < 0.9 ? left : x - random.real(0.35, 0.8);
      // The lower limit keeps the top above the base even after the next line takes off up to 0.08
      // m; the brick pass relies on that to tell the two apart.
      const double height = std::max(low + 0.12, top((x + next) / 2) + random.real(-0.3, 0.3));
      plaster.push_back({x, height + random.real(-0.08, 0.08)});
      // Stops 5 cm short of the next step, so two points of the top don't share an x and the break
      // slants a little.
      plaster.push_back({next + (next > left ? 0.05 : 0), height});
      x = next;
    }
    form.paint = SOOT;
    form.slab(plaster, THICK, foot, 0);
    for (Vec2& point : plaster) {
      // Only the top rises, so the bricks show as a rim of 13 cm above the plaster; elsewhere the
      // core is 10 cm thinner and stays hidden inside it.
      if (point.y > low) point.y += 0.13;
      point.x = clamp(point.x, left + 0.02, right - 0.02);
    }
    form.paint = darker(BRICKS, 0.15);
    form.slab(plaster, THICK - 0.1, foot, 0);
  };
  double left = from;
  // Windows must be in ascending order and at least a metre apart from middle to middle, with half
  // a metre to the ends, since `left` only moves forward.
  for (const double window : windows) {
    piece(left, window - HALF, -0.5);
    form.paint = SOOT;
    form.box({2 * HALF, SILL + 0.5, THICK}, foot * at({window, (SILL - 0.5) / 2, 0}), 0);
    form.paint = STONE;
    form.box({2 * HALF + 0.2, 0.09, THICK + 0.14}, foot * at({window, SILL + 0.03, 0}), 0);
    // The wall over a window stays only where it reaches above 2.8 m; otherwise the opening is
    // free at the top.
    if (top(window) > LINTEL + 0.5) piece(window - HALF, window + HALF, LINTEL);
    left = window + HALF;
  }
  piece(left, to, -0.5);
}

// Such a wall as boxes, each as high as what is left there. None is so low that one could hang on it.
std::vector<Solid> boxes(const Vec2& from, const Vec2& to, const std::function<double(const Vec2&)>& top) {
  constexpr double LONG = 1.7, THICK = 0.6, LEAST = 1.15;  // m
  constexpr double ABOVE = 0.9;                            // the game sinks a tenth of each into the ground
  std::vector<Solid> all;
  const Vec2 way = to - from;
  // Rounded to the nearest count: 10 m give 6 boxes of 1.67 m, 7.6 m give 4 of 1.9 m. A wall under
  // 0.85 m would give none.
  const int count = int(std::lround(length(way) / LONG));
  for (int i = 0; i < count; ++i) {
    const Vec2 middle = from + way * ((i + 0.5) / count);
    const double high = std::max(LEAST, top(middle));
    // Meant for walls along x or z: the side across has length 0 and is raised to THICK. The
    // height is divided by 0.9 to make up for the sinking, so the least, 1.15 m, becomes 1.28 m.
    all.push_back(
        {glm::max(Vec3(std::abs(way.x) / count, high / ABOVE, std::abs(way.y) / count), THICK), middle});
  }
  return all;
}
std::vector<Solid> both(std::vector<Solid> some, const std::vector<Solid>& others) {
  some.insert(some.end(), others.begin(), others.end());
  return some;
}

// Two walls that still hold each other.
double corner_top(const Vec2& at) {
  // On either wall the larger coordinate plus 3 is the distance from the corner at (−3, −3). The
  // top is 5.3 m up to 0.8 m away, 3 m at 3.2 m and 0.7 m from 5.6 m on.
  return 0.7 + 4.6 * smoothstep(5.6, 0.8, std::max(at.x, at.y) + 3);
}
void ruin_corner(Form& form) {
  Random random(311);
  broken_wall(
      form, at({0, 0, -3}), -3, 3,
      [](double x) {
        return corner_top({x, -3});
      },
      {-1.0}, random);
  broken_wall(
      form, pose_at({-3, 0, 0}, {0, 90, 0}), -3, 3,
      [](double x) {
        // After the quarter turn the wall's x runs towards −z, hence the minus sign; without it
        // the height would rise at the wrong end.
        return corner_top({-3, -x});
      },
      {1.2}, random);
  form.paint = darker(STONE, 0.1);
  add_rubble(form, {-0.8, -0.05, -1.0}, {2.6, 2.4}, 40, 312);
  form.paint = BURNT;
  form.box({0.18, 0.2, 4.4}, pose_at({-1.3, 1.4, -1.2}, {26, -20, 0}), 0);
}

// What is left of a farm: four walls round a heap of bricks.
constexpr Vec2 FARM{5, 3.8};       // m, half of its sides
double farm_top(const Vec2& at) {  // one corner still reaches up to the eaves
  // Before the mottling, the corner at (5, −3.8) would reach 6.8 m and is cut to 5.4, while the
  // opposite one falls below 0 and is held at 0.5.
  return clamp(3.3 + 0.42 * at.x - 0.36 * at.y + 0.9 * mottled({at.x, 0, at.y}, 2.4), 0.5, 5.4);
}
// The sides come from FARM here, but are written out as 5 and 3.8 in `RELICS`; change both
// together.
void ruin_house(Form& form) {
  Random random(331);
  for (const double side : {-1.0, 1.0}) {
    broken_wall(
        form, at({0, 0, side * FARM.y}), -FARM.x, FARM.x,
        [&](double x) {
          return farm_top({x, side * FARM.y});
        },
        {-2.9, 0.2, 3.0}, random);
    broken_wall(
        form, pose_at({side * FARM.x, 0, 0}, {0, 90, 0}), -FARM.y, FARM.y,
        [&](double x) {
          return farm_top({side * FARM.x, -x});
        },
        {side * 1.2}, random);
  }
  form.paint = BRICKS;
  add_chimney(form, {2.2, 0, -1.4}, 6.4);
  form.paint = BURNT;
  for (int i = 0; i < 5; ++i)
    form.box({0.18, 0.2, 5.2},
             pose_at({-2.4 + 1.3 * i, random.real(1.0, 2.4), random.real(-0.6, 0.6)},
                     {random.real(14, 38), random.real(-26, 26), 0}),
             0);
  form.paint = darker(BRICKS, 0.2);
  add_rubble(form, {-0.6, 0, 0.5}, {4.2, 3.0}, 60, 332);
  form.paint = darker(STONE, 0.1);
  add_rubble(form, {-5.2, -0.05, 2.8}, {2.0, 2.2}, 26, 333);
}
// Garden and barn walls, none of them hit in the same way.
double wall_top(double x) {
  // Falls in two steps: 3.1 m at the left, 2.3 m between 0.2 and 0.8, and 0.8 m from 4 on.
  return 3.1 - 0.8 * smoothstep(-2.4, 0.2, x) - 1.5 * smoothstep(0.8, 4.0, x);
}
void ruin_wall(Form& form) {
  Random random(341);
  broken_wall(form, {}, -4.1, 4.1, wall_top, {-2.1}, random);
  form.paint = darker(BRICKS, 0.2);
  add_rubble(form, {2.4, -0.08, 0.9}, {2.6, 1.2}, 34, 342);
  add_rubble(form, {1.6, -0.08, -0.8}, {2.8, 0.8}, 22, 343);
}
void ruin_wall_2(Form& form) {  // a shell went through the middle
  Random random(344);
  // Only 0.7 m is left in the middle, but about 2.4 m two metres to either side. The three solids
  // in `RELICS` follow this by hand, with a low one between −1.2 and 1.2.
  const auto top = [](double x) { return 2.7 - 0.12 * std::abs(x) - 2.0 * std::exp(-x * x / 1.3); };
  broken_wall(form, {}, -4.1, 4.1, top, {}, random);
  form.paint = darker(BRICKS, 0.2);
  add_rubble(form, {0.2, -0.08, 1.1}, {2.6, 1.6}, 46, 345);
  form.paint = BURNT;
  form.box({0.16, 0.18, 3.4}, pose_at({-1.2, 0.9, 0.8}, {30, 24, 0}), 0);
}
void ruin_wall_3(Form& form) {  // two windows, and sky above them
  Random random(346);
  // At the window at −1.5 the top is 2.73 m, too low for a lintel, so it is open above; at 1.7 it
  // is 3.19 m and a strip of wall stays.
  const auto top = [](double x) {
    return 2.9 + 0.5 * std::sin(0.9 * x + 1) - 1.2 * smoothstep(2.6, 4.1, std::abs(x));
  };
  broken_wall(form, {}, -4.1, 4.1, top, {-1.5, 1.7}, random);
  form.paint = darker(STONE, 0.1);
  add_rubble(form, {-2.6, -0.08, 0.7}, {2.4, 1.0}, 26, 347);
  add_rubble(form, {3.2, -0.08, -0.4}, {1.6, 1.4}, 20, 348);
}
void ruin_gable(Form& form) {
  form.paint = SOOT;
  const std::vector<Hole> holes{window(-2.2, 1.1, BROKEN), window(2.2, 1.1, BROKEN), window(0, 3.6, BROKEN)};
  // Two faces back to back, the second turned round. The holes lie at equal distances from the
  // middle, so they still line up after the turn and one can look through.
  add_wall(form, at({0, 0, 0.2}), 8, -0.4, 3.4, {holes[0], holes[1]});
  add_wall(form, pose_at({0, 0, -0.2}, {0, 180, 0}), 8, -0.4, 3.4, {holes[0], holes[1]});
  form.slab({{-4, 3.4}, {4, 3.4}, {3.1, 4.6}, {1.9, 5.0}, {0.5, 6.7}, {-0.3, 6.5}, {-1.6, 5.3}, {-3.2, 4.2}},
            0.4, {}, 0);
  // Closes the gap between the two faces at both ends, over the same height from −0.4 to 3.4 m.
  for (const double x : {-4.0, 4.0}) form.box({0.06, 3.8, 0.4}, at({x, 1.5, 0}), 0);
  form.paint = BURNT;
  form.box({0.2, 0.2, 4}, pose_at({-1.4, 2.4, 1.7}, {24, 8, 0}), 0);
  form.paint = BRICKS;
  add_rubble(form, {0, -0.05, 0.4}, {4.2, 2.2}, 50, 313);
}
// The landmark: half of a church tower above everything else.
void ruin_tower(Form& form) {
  Random random(321);
  constexpr double SIDE = 5.2, TOP = 13;
  const std::vector<Hole> windows{{ARCH, 0, 4.6, {1.0, 1.8}}, {ARCH, 0, 9.4, {1.3, 2.4}}};
  for (int side = 0; side < 4; ++side) {
    // Turned first, then moved out by half a side along the wall's own z, which puts the four
    // walls round the middle.
    const Transform wall = pose_at({}, {0, 90.0 * side, 0}) * at({0, 0, SIDE / 2});
    const double high = side < 2 ? TOP : TOP - 3.2;
    form.paint = SOOT;
    // The lower walls end at 9.8 m, where the upper window would stick out, so they get only the
    // lower one.
    add_wall(form, wall, SIDE, -0.5, high, high > 12 ? windows : std::vector<Hole>{windows[0]});
    form.paint = darker(SOOT, 0.4);
    form.box({SIDE - 0.1, high, 0.1}, wall * at({0, high / 2, -0.42}), 0);
    // Seven jagged pieces of 0.74 m cover 5.18 of the 5.2 m; the 0.1 in the condition keeps out an
    // eighth that would jut past the corner.
    for (double x = -SIDE / 2; x < SIDE / 2 - 0.1; x += 0.74) {
      form.paint = SOOT;
      const double more = random.real(0.1, 1.6);
      form.box({0.74, more, 0.44}, wall * at({x + 0.37, high + more / 2, -0.22}), 0);
    }
  }
  form.paint = BURNT;
  for (int i = 0; i < 5; ++i)
    form.box({0.18, 0.2, 4.6},
             pose_at({-1.6 + 0.8 * i, TOP - 1.5 + random.real(0, 2), 0},
                     {random.real(20, 50), random.real(-20, 20), 0}),
             0);
  form.paint = darker(STONE, 0.08);
  add_rubble(form, {0, -0.05, 0}, {5.2, 5.2}, 90, 322);
}

// ---- Vehicles that did not come back

const Paint PLATE{&IRON, rgb(0x4e443a), 0, {}, 0.34}, TRACK{&IRON, rgb(0x453c34), 0, {}, 0.2};

void hull(Form& form, bool burnt_out) {
  form.paint = PLATE;
  const auto across = pose_at({}, {0, 90, 0});  // outlines look from the side, the bow is at −x
  form.slab({{-3.1, 0.75}, {-2.6, 0.42}, {2.7, 0.42}, {3.05, 0.9}, {2.9, 1.45}, {-1.9, 1.45}}, 1.9, across,
            0);
  form.slab({{-2.9, 1.08}, {2.95, 1.08}, {2.85, 1.5}, {-1.95, 1.5}}, 3.1, across, 0);
  for (const double side : {-1.0, 1.0}) {
    const bool thrown = burnt_out && side > 0;  // one track came off
    form.paint = TRACK;
    // The lathed wheels have their axis upright and are turned 90 degrees about z to stand on
    // edge.
    for (int i = 0; i < 6; ++i)
      form.add(lathe({{0, -0.17}, {0.36, -0.17}, {0.36, 0.17}, {0, 0.17}}, 9),
               pose_at({side * 1.25, 0.42, -2.05 + 0.82 * i}, {0, 0, 90}));
    for (const double end : {-2.85, 2.75})
      form.add(lathe({{0, -0.16}, {0.3, -0.16}, {0.3, 0.16}, {0, 0.16}}, 9),
               pose_at({side * 1.25, 0.68, end}, {0, 0, 90}));
    form.paint = darker(TRACK, 0.15);
    // A thrown track lies on the ground in two pieces; otherwise four strips make the loop:
    // bottom, top and a slanted one at either end.
    if (thrown) {
      form.box({0.46, 0.07, 6.4}, pose_at({2.1, 0.05, -2.2}, {0, 13, 0}), 0);
      form.box({0.46, 0.07, 1.5}, pose_at({1.3, 0.25, 3.2}, {-16, 0, 0}), 0);
    } else {
      form.box({0.48, 0.07, 4.9}, at({side * 1.28, 0.04, 0}), 0);
      form.box({0.48, 0.07, 5.6}, at({side * 1.28, 0.99, 0}), 0);
      form.box({0.48, 0.07, 0.95}, pose_at({side * 1.28, 0.32, -2.83}, {42, 0, 0}), 0);
      form.box({0.48, 0.07, 0.95}, pose_at({side * 1.28, 0.32, 2.75}, {-42, 0, 0}), 0);
    }
    form.paint = darker(PLATE, 0.1);
    form.box({0.66, 0.05, thrown ? 2.6 : 5.4},
             pose_at({side * 1.34, 1.1, thrown ? 1.2 : 0.1}, {0, 0, side * 3}), 0);
  }
  form.paint = {&IRON, rgb(0x221e1b), 0, {}, 0.2};  // hatches and grilles that the fire left open
  form.box({0.7, 0.03, 0.6}, at({0.55, 1.51, -1.45}), 0);
  form.box({1.7, 0.03, 1.1}, at({0, 1.51, 2.1}), 0);
  form.paint = PLATE;
  form.box({0.66, 0.05, 0.56}, pose_at({1.0, 1.75, -1.4}, {0, 0, 62}), 0);
}
void turret(Form& form, const Transform& where, double gun) {
  Form part(form.detail);
  part.paint = darker(PLATE, -0.08);
  // One height for each outline; the outlines need equally many points in the same order, so that
  // corner joins corner.
  const double heights[] = {0, 0.3, 0.72};
  part.add(loft({{{-1.0, -1.25}, {1.0, -1.25}, {1.25, 0.3}, {0.75, 1.45}, {-0.75, 1.45}, {-1.25, 0.3}},
                 {{-1.05, -1.5}, {1.05, -1.5}, {1.35, 0.3}, {0.8, 1.6}, {-0.8, 1.6}, {-1.35, 0.3}},
                 {{-0.8, -1.2}, {0.8, -1.2}, {1.0, 0.2}, {0.6, 1.1}, {-0.6, 1.1}, {-1.0, 0.2}}},
                heights));
  part.box({0.8, 0.5, 0.5}, at({0, 0.34, -1.55}), 0);
  // `gun` is how far the muzzle droops in metres, from 1.6 to 5.1 m ahead.
  part.rod({0, 0.34, -1.6}, {0, 0.34 - gun, -5.1}, 0.085, 8);
  // The thicker end has to follow the same droop: at 4.85 m, 3.25 of the 3.5 m are behind it,
  // hence 0.93.
  part.rod({0, 0.34 - gun * 0.93, -4.85}, {0, 0.34 - gun * 1.03, -5.25}, 0.13, 8);
  part.lathe({{0.38, 0.7}, {0.38, 0.92}, {0.3, 0.92}, {0.3, 0.74}, {0, 0.74}}, at({0.4, 0, 0.3}), 9);
  part.box({0.6, 0.05, 0.6}, pose_at({0.85, 1.15, 0.35}, {0, 0, 70}), 0);
  form.add(part, where);
}
void tank_wreck(Form& form) {
  hull(form, false);
  turret(form, pose_at({0, 1.5, -0.35}, {0, 34, 0}), 0.5);
}
void tank_blown(Form& form) {  // its ammunition went up
  hull(form, true);
  form.paint = {&IRON, rgb(0x1d1917), 0, {}, 0.2};
  form.lathe({{0.95, 1.49}, {0.95, 1.53}, {0, 1.53}}, at({0, 0, -0.35}), 12);
  // Rolled by 152 degrees, so it lies almost on its roof beside the hull. The second solid of
  // `tank_blown` sits at the same (−2.7, 1.3) and must move with it.
  turret(form, pose_at({-2.7, 1.05, 1.3}, {12, 118, 152}), 0.1);
}

void hedgehog(Form& form) {
  form.paint = RUST;
  for (const Angles& turn : {Angles{45, 0, 35}, Angles{-45, 30, 0}, Angles{10, -60, 50}})
    form.box({0.14, 2.1, 0.14}, pose_at({0, 0.62, 0}, turn), 0);
}
void wire(Form& form) {
  form.paint = darker(BURNT, -0.15);
  for (const double x : {-2.4, 0.0, 2.4}) form.rod({x, -0.2, 0}, {x + 0.1, 1.15, 0}, 0.05, 5);
  form.paint = RUST;
  Path coil;
  // 66 steps of 0.85 rad make almost nine turns over 5.2 m, with seven or so points to a turn.
  for (int i = 0; i <= 66; ++i) {
    const double angle = i * 0.85;
    coil.push_back({-2.6 + 5.2 * i / 66, 0.62 + 0.5 * std::sin(angle), 0.5 * std::cos(angle)});
  }
  const double thin[] = {0.014};
  form.add(tess::tube(coil, thin, {.sides = 3, .caps = false}));
}
void field_gun(Form& form) {  // knocked out long ago
  form.paint = RUST;
  form.box({1.9, 1.1, 0.06}, pose_at({0, 1.0, 0}, {-14, 0, 4}), 0);
  form.rod({0, 1.0, 0.4}, {0.1, 1.35, -2.9}, 0.075, 8);
  for (const double x : {-0.35, 0.35}) form.rod({x, 0.7, 0.4}, {x * 3.2, 0.05, 3.1}, 0.07, 6);
  form.paint = darker(RUST, 0.3);
  // The left wheel is turned 76 degrees instead of 90, so it leans.
  for (const double x : {-0.95, 0.95})
    form.add(lathe({{0, -0.07}, {0.5, -0.07}, {0.5, 0.07}, {0, 0.07}}, 10),
             pose_at({x, 0.46, 0.3}, {0, 0, x > 0 ? 90.0 : 76.0}));
}
void dugout(Form& form) {  // logs and earth
  form.paint = {&BOARDS, rgb(0x6d6150), 0, {}, 0.2};
  // Logs of 0.2 m radius lie 0.4 m apart, so they just touch.
  for (int i = 0; i < 9; ++i) form.rod({-2.3, 0.95, -1.6 + 0.4 * i}, {2.3, 0.95, -1.6 + 0.4 * i}, 0.2, 6);
  for (const double x : {-2.1, 2.1}) form.box({0.3, 1.2, 3.4}, at({x, 0.3, 0}), 0);
  form.paint = {&MASONRY, rgb(0x6f6554), 0, {}, 0.2};
  form.add(cushion({5.4, 1.1, 4.4}, 0.5, 12, 5), at({0, 1.3, -0.1}));
}

void duckboard(Form& form) {  // so that nobody stands in the mud of a trench; along x
  Random random(1251);
  form.paint = {&BOARDS, rgb(0x8a7a64), 0, {}, 0.2};
  for (const double side : {-0.3, 0.3}) form.box({2.5, 0.07, 0.08}, at({0, 0.03, side}), 0);
  // Eleven slats from −1.15 to 1.15; the limit lies a little beyond the last one, so that rounding
  // can't drop it. Now and then one is missing.
  for (double x = -1.15; x < 1.2; x += 0.23)
    if (random.chance(0.92))
      form.box({0.15, 0.03, 0.85}, pose_at({x, 0.08, random.real(-0.04, 0.04)}, {0, random.real(-5, 5), 0}),
               0);
}

}  // namespace

// `boxes` and `both` run while this list is being built at start-up, whereas the builders run only
// when called, so the last entry looks through `PROPS` no sooner than that.
const std::vector<Relic> RELICS = {
    {"snapped_tree_01", {{{0.55, 4, 0.55}}}, "timber", snapped_1},
    {"snapped_tree_02", {{{0.55, 3, 0.55}}}, "timber", snapped_2},
    {"snapped_tree_03", {{{0.55, 4, 0.55}}}, "timber", snapped_3},
    {"snapped_tree_04", {{{0.55, 4, 0.55}}}, "timber", snapped_4},
    {"stump_01", {}, "", stump},
    {"fallen_tree", {}, "", fallen},
    {"ruin_corner", both(boxes({-3, -3}, {3, -3}, corner_top), boxes({-3, -3}, {-3, 3}, corner_top)),
     "masonry", ruin_corner},
    {"ruin_house",
     both(both(boxes({-5, -3.8}, {5, -3.8}, farm_top), boxes({-5, 3.8}, {5, 3.8}, farm_top)),
          both(boxes({-5, -3.8}, {-5, 3.8}, farm_top), boxes({5, -3.8}, {5, 3.8}, farm_top))),
     "masonry", ruin_house},
    {"ruin_wall", boxes({-4.1, 0}, {4.1, 0}, [](const Vec2& at) { return wall_top(at.x); }), "masonry",
     ruin_wall},
    {"ruin_wall_02",
     {{{2.9, 2.8, 0.5}, {-2.65, 0}}, {{2.9, 2.8, 0.5}, {2.65, 0}}, {{2.4, 1.1, 0.5}}},
     "masonry",
     ruin_wall_2},
    {"ruin_wall_03", {{{8.2, 2.8, 0.5}}}, "masonry", ruin_wall_3},
    {"ruin_gable", {{{8.0, 4.4, 0.5}}}, "masonry", ruin_gable},
    {"ruin_tower", {{{5.4, 13, 5.4}}}, "masonry", ruin_tower},
    {"tank_wreck", {{{3.1, 2.4, 6.2}}}, "metal", tank_wreck},
    {"tank_blown", {{{3.1, 1.7, 6.2}}, {{2.2, 1.7, 2.6}, {-2.7, 1.3}}}, "metal", tank_blown},
    {"hedgehog", {{{1.3, 1.2, 1.3}}}, "metal", hedgehog},
    {"wire", {}, "", wire},
    {"field_gun", {{{1.9, 1.2, 1.4}}}, "metal", field_gun},
    {"dugout", {{{4.6, 1.7, 3.6}}}, "soil", dugout},
    {"duckboard", {}, "", duckboard},
    {"sandbag_wall",
     {{{2.8, 0.75, 0.5}}},
     "soil",
     [](Form& form) {
       // Borrows the town's sandbags by their key; if no prop has it, the form stays empty.
       for (const Prop& prop : PROPS)
         if (prop.key == "sandbags") prop.build(form);
     }},
};

// The key becomes the file name, so two relics with the same key would end up in one file.
void make_models() {
  for (const Relic& relic : RELICS) {
    Town::save_prop(KIT + "models/" + std::string(relic.key) + ".glb", relic.build,
                    relic.key == "sandbag_wall");
  }
}

}  // namespace tess::Front
