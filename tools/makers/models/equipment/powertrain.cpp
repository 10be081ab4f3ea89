// Engines, gearboxes, fuel tanks and radiators, each built in its own size and then brought to
// a unit box, which the game stretches to the module's. Of a piston engine's file the game takes
// the node "Core" once and "Cylinder" for every cylinder that the engine has.

#include "engine/core/text.hpp"
#include "kit/model_file.hpp"
#include "models/models.hpp"
#include "models/paints.hpp"
#include "vehicle/running/power.hpp"

namespace tess {

namespace {

const Transform AHEAD = pose_at({}, {-90, 0, 0});  // what stood up now looks along −z
const Transform BEHIND = pose_at({}, {90, 0, 0});

const Finish CAST{"Machinery", 0.26, 0.68, 4};
// The only finish besides CAST: metal parts share that one and differ by their tints.
const Finish SOFT{"Machinery rubber", 0, 0.88, 4};
const Paint IRON{&CAST, hex_color("5c6459"), 0.5, hex_color("8f9587"), 0.06};
const Paint ALLOY{&CAST, hex_color("8c9086"), 0.5, hex_color("bdbfb4"), 0.06};
const Paint COVER{&CAST, hex_color("46514c"), 0.5, hex_color("7f887e"), 0.05};
const Paint STEEL{&CAST, hex_color("a3a399"), 0.4, hex_color("cfcec4"), 0.05};
const Paint DARK{&CAST, hex_color("373b38"), 0.4, hex_color("646762"), 0.06};
const Paint HOT{&CAST, hex_color("735a48"), 0.3, hex_color("93775f"), 0.16};  // exhaust steel
const Paint BRASS{&CAST, hex_color("a3854f"), 0.4, hex_color("cdb37c"), 0.05};
const Paint TANK{&CAST, hex_color("737557"), 0.5, hex_color("a5a689"), 0.06};
const Paint RUBBER{&SOFT, hex_color("2d2f2d"), 0.3, hex_color("4c4e4a"), 0.06};

// A solid of revolution along any direction from `from`, through (radius, distance) points.
void turned(Form& form, const Vec3& from, const Vec3& along, std::initializer_list<Vec2> profile,
            int sides = 20) {
  // The direction is normalised here, so callers may pass any length, such as {0.3, 1, 0}, but not
  // zero. The points are (radius, distance), the order that the lathe takes them in.
  form.add(lathe(profile, form.sides(sides)), {shortest_turn(UP, normalized(along)), from});
}

// A closed cylinder with bevelled rims. The bevel is 8 mm at most and never more than a fifth of
// the radius or the length: a disc 18 mm thick gets 3.6 mm, so the two rims cannot meet.
void drum(Form& form, const Vec3& from, const Vec3& along, double radius, double length, int sides = 20) {
  const double rim = std::min(0.008, 0.2 * std::min(radius, length));
  turned(
      form, from, along,
      {{0, 0}, {radius - rim, 0}, {radius, rim}, {radius, length - rim}, {radius - rim, length}, {0, length}},
      sides);
}

void hose(Form& form, std::initializer_list<Vec3> through, double radius, const Paint& paint = RUBBER) {
  form.paint = paint;
  // Pipes under 1 cm get half the sides and fewer steps to the curve, as an engine has many of
  // them.
  const bool thin = radius < 0.01;
  form.tube(curve(std::span(through.begin(), through.size()), thin ? 3 : 4), radius, thin ? 4 : 8);
}

// Sets bolts in a circle around `center`, which should lie on the face they are screwed into, with
// their heads along `along`. STEEL is left as the form's paint.
void bolts(Form& form, const Vec3& center, const Vec3& along, double radius, int count, double size = 0.008) {
  form.paint = STEEL;
  const Basis turn = shortest_turn(UP, normalized(along));
  for (int i = 0; i < count; ++i) {
    // The half step keeps a bolt off the circle's starting direction; six of them stand at 30, 90,
    // 150 degrees and so on.
    const double angle = TAU * (i + 0.5) / count;
    form.bolt({turn, center + turn * (Vec3(std::cos(angle), 0, std::sin(angle)) * radius)}, size);
  }
}

// A flange with its bolts.
void flange(Form& form, const Vec3& from, const Vec3& along, double radius, double thick = 0.018) {
  form.paint = STEEL;
  drum(form, from, along, radius, thick);
  // The bolts stand on the outer face, hence the step by the thickness. A flange of radius 0.075
  // has them at 0.06, each about 8 mm in size.
  bolts(form, from + normalized(along) * thick, along, 0.8 * radius, 6, 0.11 * radius);
}

// Puts two pulleys on the front of an engine, the upper at 0.7 of the crank's radius, and lays a
// belt around them. The generator is placed separately, and its caller has to give it the same x
// and y as `upper`.
void belt_drive(Form& form, const Vec2& crank, const Vec2& upper, double z, double radius) {
  // The profile dips to 0.86 of the radius between 12 and 20 mm, which is the groove for the belt.
  const auto pulley = [&](const Vec2& at_place, double r) {
    form.paint = STEEL;
    turned(form, {at_place, z}, FORWARD,
           {{0, 0},
            {r, 0},
            {0.86 * r, 0.012},
            {0.86 * r, 0.02},
            {r, 0.032},
            {0.4 * r, 0.034},
            {0.3 * r, 0.045},
            {0, 0.045}},
           24);
  };
  pulley(crank, radius);
  pulley(upper, 0.7 * radius);
  // The belt around both.
  form.paint = RUBBER;
  const Vec2 way = upper - crank;
  // The direction from crank to upper pulley. The loop takes the half circle that faces away from
  // the crank at the upper pulley, then the opposite half at the crank; the straight runs come
  // from joining the two halves.
  const double lean = std::atan2(way.y, way.x);
  Polygon loop;
  for (int i = 0; i <= 8; ++i) {
    const double angle = lean - PI / 2 + PI * i / 8;
    // Just above the bottom of the groove, which for this smaller pulley is at 0.7 × 0.86 = 0.602
    // of the radius. At the crank it is 0.9 against 0.86.
    loop.push_back(upper + Vec2(std::cos(angle), std::sin(angle)) * (0.64 * radius));
  }
  for (int i = 0; i <= 8; ++i) {
    const double angle = lean + PI / 2 + PI * i / 8;
    loop.push_back(crank + Vec2(std::cos(angle), std::sin(angle)) * (0.9 * radius));
  }
  // 16 mm ahead of z is the middle of the groove.
  form.add(hoop(loop, 0.014, 0.006), at({0, 0, z - 0.016}));
}

void generator(Form& form, const Vec3& from, const Vec3& along, double radius, double length) {
  form.paint = DARK;
  drum(form, from, along, radius, length);
  form.paint = ALLOY;
  const Vec3 n = normalized(along);
  // The end cap starts 6 mm before the body so that it shows, and the ring further along is 3 %
  // wider than the body for the same reason.
  drum(form, from - n * 0.006, along, 0.9 * radius, 0.03);
  drum(form, from + n * (0.72 * length), along, 1.03 * radius, 0.12 * length);
}

void oil_filter(Form& form, const Vec3& foot) {
  form.paint = COVER;
  turned(form, foot, UP, {{0, 0}, {0.035, 0}, {0.04, 0.01}, {0.04, 0.11}, {0.03, 0.125}, {0, 0.128}}, 16);
  form.paint = STEEL;
  // A band from 95 to 107 mm up, on the straight part of the can that ends at 110 mm.
  turned(form, foot + UP * 0.095, UP, {{0.04, 0}, {0.044, 0}, {0.044, 0.012}, {0.04, 0.012}}, 16);
}

// What all engines with a crankshaft end in: the clutch's bell behind, the timing case in front.
void engine_ends(Form& form, const Vec3& half, double low, double width, double high) {
  form.paint = ALLOY;
  // `low` is the bottom edge and `high` the height, so this is the axis on which the case in front
  // and the bell behind are both centred.
  const double middle = low + 0.5 * high;
  form.add(slab(rounded({width, high}, 0.3 * high, 2), 0.05, 0.004), at({0, middle, -0.78 * half.z}));
  form.paint = IRON;
  // Widens from 0.42 to 0.6 of the height and ends at 0.72 + 0.26 = 0.98 of the half length.
  turned(form, {0, middle, 0.72 * half.z}, BACK,
         {{0, 0},
          {0.42 * high, 0},
          {0.56 * high, 0.1 * half.z},
          {0.56 * high, 0.22 * half.z},
          {0.6 * high, 0.22 * half.z},
          {0.6 * high, 0.26 * half.z},
          {0, 0.26 * half.z}},
         28);
  // On the rear face of the bell; 0.57 lies between the bell's wall at 0.56 and its outer edge at
  // 0.6.
  bolts(form, {0, middle, 0.98 * half.z}, BACK, 0.57 * high, 10, 0.009);
}

// ---- V engines: heads stand on either side of the valley

// Both hold so many cylinders a row in the length that the game gives them.
constexpr double ROW = 0.686;

// Builds what a V engine has once, whatever its number of cylinders: case, oil pan, ends, belt,
// pipes and what stands in the valley. Heads are left out, as they come from v_head() in a node of
// their own. Larger parts are shares of the size, while small fittings are in metres.
void v_core(Form& form, const Vec3& size, bool diesel) {
  const Vec3 half = size / 2.0;
  // Turns shares of width and height into metres, so the outlines below can be read as fractions
  // of the box.
  const auto place = [&](std::initializer_list<Vec2> shares) {
    Polygon outline;
    for (const Vec2& share : shares) outline.push_back(share * Vec2(size));
    return outline;
  };
  form.paint = IRON;
  form.add(slab(place({{-0.2, -0.34},
                       {0.2, -0.34},
                       {0.24, -0.2},
                       {0.4, -0.02},
                       {0.37, 0.07},
                       {0.14, 0.13},
                       {0, 0.0},
                       {-0.14, 0.13},
                       {-0.37, 0.07},
                       {-0.4, -0.02},
                       {-0.24, -0.2}}),
                0.76 * size.z, 0.008));
  form.paint = COVER;  // the oil pan
  form.add(
      slab(place({{-0.13, -0.5}, {0.13, -0.5}, {0.2, -0.44}, {0.22, -0.335}, {-0.22, -0.335}, {-0.2, -0.44}}),
           0.7 * size.z, 0.01));
  // Six ribs from −0.3 to 0.3. The limit of 0.31 allows for rounding in the repeated sum, which
  // could otherwise drop the last one.
  for (double z = -0.3; z <= 0.31; z += 0.12) {
    form.paint = IRON;  // ribs that stiffen the case
    for (const double side : {-1.0, 1.0})
      form.box({0.022, 0.16 * size.y, 0.016},
               pose_at({side * 0.315 * size.x, -0.14 * size.y, z * size.z}, {0, 0, -side * 42}), 0.003);
  }
  engine_ends(form, half, -0.3 * size.y, 0.62 * size.x, 0.42 * size.y);
  // The second place is the generator's as well, so the upper pulley and the generator below share
  // one axis and have to be moved together.
  belt_drive(form, {0, -0.16 * size.y}, {0.13 * size.x, 0.14 * size.y}, -0.86 * half.z, 0.1);
  generator(form, {0.13 * size.x, 0.14 * size.y, -0.8 * half.z}, BACK, 0.06, 0.2);
  for (const double side : {-1.0, 1.0}) {
    form.paint = HOT;  // exhaust pipes along both sides, which end behind
    const double x = side * 0.415 * size.x, y = -0.005 * size.y;
    // Runs straight along the heads, then drops 5 cm and bends slightly inwards at the rear.
    form.tube(curve(std::array{Vec3(x, y, -0.35 * size.z), Vec3(x, y, 0.1 * size.z),
                               Vec3(x, y, 0.36 * size.z), Vec3(x * 0.98, y - 0.05, 0.48 * size.z)},
                    6),
              0.036, 12);
    form.paint = ALLOY;  // engine mounts
    form.box({0.12, 0.05, 0.12}, at({side * 0.3 * size.x, -0.3 * size.y, 0.18 * size.z}), 0.008);
    form.box({0.05, 0.09, 0.1}, at({side * 0.34 * size.x, -0.26 * size.y, 0.18 * size.z}), 0.006);
    oil_filter(form, {side * 0.27 * size.x, -0.42 * size.y, -0.2 * size.z});
  }
  // The height from which everything in the valley is measured, in either kind of engine.
  const double deck = 0.16 * size.y;
  if (diesel) {
    // The injection pump lies in the valley, a line for each pair of cylinders.
    form.paint = ALLOY;
    form.box({0.12, 0.12, 0.5 * size.z}, at({0, deck + 0.03, 0}), 0.01);
    form.paint = COVER;
    form.box({0.08, 0.05, 0.44 * size.z}, at({0, deck + 0.11, 0}), 0.012);
    // Six outlets spaced by 0.075 of the length around the middle, so they run from −0.1875 to
    // 0.1875 and stay on the pump, which is 0.5 long.
    for (int i = 0; i < 6; ++i) {
      const double z = (i - 2.5) * 0.075 * size.z;
      form.paint = BRASS;
      turned(form, {0, deck + 0.13, z}, UP, {{0, 0}, {0.013, 0}, {0.013, 0.02}, {0.008, 0.03}, {0, 0.03}}, 8);
      // Both lines start in the outlet at the middle and go out to x = ±0.2. At a radius of 5 mm
      // they take hose()'s thin form.
      for (const double side : {-1.0, 1.0})
        hose(form,
             {{0, deck + 0.155, z},
              {side * 0.06, deck + 0.17, z},
              {side * 0.14, deck + 0.1, z + 0.01},
              {side * 0.2, deck + 0.05, z + 0.01}},
             0.005, STEEL);
    }
    form.paint = DARK;
    // The drum is meant to be dark and the long box alloy, so the paint is put back at the end of
    // the pass for the second side.
    for (const double side : {-1.0, 1.0}) {
      drum(form, {side * 0.045, deck + 0.02, 0.3 * size.z}, UP, 0.042, 0.15, 16);
      form.paint = ALLOY;
      form.box({0.1, 0.06, 0.58 * size.z}, at({side * 0.15 * size.x, deck - 0.02, 0}), 0.012);
      form.paint = DARK;
    }
  } else {
    // A manifold in the valley, and a pair of carburettors under round filters.
    form.paint = ALLOY;
    form.box({0.2, 0.09, 0.58 * size.z}, at({0, deck, 0}), 0.014);
    // The filters have a radius of 0.132 and stand 0.34 of the length apart, so they are clear of
    // each other as long as the engine is longer than about 0.78.
    for (const double z : {-0.17, 0.17}) {
      form.paint = BRASS;
      form.box({0.1, 0.07, 0.1}, at({0, deck + 0.07, z * size.z}), 0.008);
      form.paint = DARK;
      turned(form, {0, deck + 0.1, z * size.z}, UP,
             {{0, 0}, {0.125, 0}, {0.132, 0.008}, {0.132, 0.05}, {0.125, 0.058}, {0.04, 0.066}, {0, 0.068}},
             26);
      form.paint = STEEL;
      turned(form, {0, deck + 0.165, z * size.z}, UP, {{0, 0}, {0.02, 0}, {0.014, 0.012}, {0, 0.014}}, 8);
    }
    hose(form,
         {{0.04, deck + 0.08, -0.1 * size.z}, {0.08, deck + 0.09, 0}, {0.04, deck + 0.08, 0.1 * size.z}},
         0.007, BRASS);
  }
}

// One head with its cover; outward is +x, and the next one follows along z.
void v_head(Form& form, double pitch, bool diesel) {
  // Built around its own origin with `pitch` as the distance to the next head. Lengths along z are
  // shares of the pitch, and widths and heights are metres, so a change of pitch alters the length
  // alone. The block is 0.97 of the pitch long, which leaves a narrow gap between neighbours.
  form.paint = IRON;
  form.box({0.23, 0.1, 0.97 * pitch}, at({0, -0.01, 0}), 0.006);
  form.paint = diesel ? COVER : ALLOY;
  form.add(slab({{-0.085, 0.035}, {0.085, 0.035}, {0.085, 0.07}, {0.055, 0.1}, {-0.055, 0.1}, {-0.085, 0.07}},
                0.92 * pitch, 0.006));
  form.paint = STEEL;
  form.bolt(at({0, 0.1, 0}), 0.012);
  for (const double x : {-0.1, 0.1}) form.bolt(at({x, 0.04, 0.3 * pitch}), 0.009);
  form.paint = HOT;  // to the exhaust pipe
  // The exhaust leaves towards +x, and the manifold's stub below goes to −x, so a head for the
  // other bank has to be turned and not just moved.
  form.rod({0.1, -0.02, 0}, {0.17, -0.07, 0}, 0.24 * pitch, 10);
  form.paint = STEEL;
  form.box({0.014, 0.07, 0.7 * pitch}, pose_at({0.117, -0.015, 0}, {0, 0, 0}), 0.003);
  form.paint = ALLOY;  // from the manifold
  form.rod({-0.1, 0.0, 0}, {-0.2, 0.03, 0}, 0.22 * pitch, 10);
  // A diesel has an injector near the top of the cover; the petrol engine has a thinner plug lower
  // down and away from the middle of the head.
  if (diesel) {
    form.paint = BRASS;
    turned(form, {0.07, 0.07, 0}, {0.3, 1, 0},
           {{0, 0}, {0.012, 0}, {0.012, 0.03}, {0.006, 0.045}, {0, 0.045}}, 8);
  } else {
    form.paint = BRASS;
    turned(form, {0.095, 0.04, -0.1 * pitch}, {0.7, 1, 0}, {{0, 0}, {0.009, 0}, {0.007, 0.05}, {0, 0.05}}, 8);
  }
}

// ---- One row: carburettor or injection pump on one side, exhaust on the other

void inline_core(Form& form, const Vec3& size, bool diesel) {
  const Vec3 half = size / 2.0;
  // The block's middle is a little to the left of the box's. Block, pan, belt, mounts and pipes
  // are all placed from x, while engine_ends() stays centred on the box.
  const double x = -0.048 * size.x, deck = 0.1 * size.y;
  form.paint = IRON;
  // Across, the outline is in metres, and upwards in shares of the height, so a different size.x
  // moves the block but does not widen it.
  form.add(slab({{-0.17, -0.3 * size.y},
                 {0.17, -0.3 * size.y},
                 {0.18, -0.12 * size.y},
                 {0.13, -0.04 * size.y},
                 {0.12, deck},
                 {-0.12, deck},
                 {-0.13, -0.04 * size.y},
                 {-0.18, -0.12 * size.y}},
                0.77 * size.z, 0.008),
           at({x, 0, 0}));
  form.paint = COVER;
  form.add(slab({{-0.1, -half.y},
                 {0.1, -half.y},
                 {0.15, -0.42 * size.y},
                 {0.165, -0.295 * size.y},
                 {-0.165, -0.295 * size.y},
                 {-0.15, -0.42 * size.y}},
                0.72 * size.z, 0.01),
           at({x, 0, 0}));
  engine_ends(form, half, -0.34 * size.y, 0.5 * size.x, 0.46 * size.y);
  belt_drive(form, {x, -0.16 * size.y}, {x + 0.17, 0.02 * size.y}, -0.86 * half.z, 0.095);
  // At the upper pulley's place, starting just behind it and running back.
  generator(form, {x + 0.17, 0.02 * size.y, -0.8 * half.z}, BACK, 0.055, 0.2);
  form.paint = HOT;
  // The pipe lies 0.235 from the block's middle, which is where the stub of inline_head() ends.
  // The two numbers belong together.
  form.tube(
      curve(
          std::array{Vec3(x + 0.235, deck + 0.03, -0.34 * size.z), Vec3(x + 0.235, deck + 0.03, 0.2 * size.z),
                     Vec3(x + 0.24, deck - 0.04, 0.34 * size.z), Vec3(x + 0.24, deck - 0.16, 0.42 * size.z)},
          6),
      0.038, 12);
  for (const double z : {-0.2, 0.2}) {
    form.paint = ALLOY;
    for (const double side : {-1.0, 1.0})
      form.box({0.16, 0.045, 0.09}, at({x + side * 0.22, -0.25 * size.y, z * size.z}), 0.008);
  }
  if (diesel) {
    form.paint = ALLOY;
    // The pump's top is at −0.04 + 0.065 = 0.025, the height at which the outlets below start.
    form.box({0.1, 0.13, 0.42 * size.z}, at({x - 0.21, -0.04, -0.04}), 0.01);
    for (int i = 0; i < 6; ++i) {
      // The −0.04 is the pump's own shift along z; the outlets follow it so that they stay centred
      // on the pump.
      const double z = -0.04 + (i - 2.5) * 0.062 * size.z;
      form.paint = BRASS;
      turned(form, {x - 0.21, 0.025, z}, UP, {{0, 0}, {0.012, 0}, {0.012, 0.02}, {0.007, 0.03}, {0, 0.03}},
             8);
      // From the outlet up and across to the heads, ending 0.1 above the deck and 0.09 beside the
      // block's middle.
      hose(form,
           {{x - 0.21, 0.05, z},
            {x - 0.2, 0.12, z},
            {x - 0.15, deck + 0.11, z + 0.01},
            {x - 0.09, deck + 0.1, z + 0.01}},
           0.005, STEEL);
    }
    for (const double z : {0.24, 0.33}) oil_filter(form, {x - 0.2, -0.02, z * size.z});
    form.paint = ALLOY;
    form.box({0.07, 0.07, 0.64 * size.z}, at({x - 0.16, deck + 0.03, 0}), 0.014);
  } else {
    form.paint = ALLOY;
    form.box({0.08, 0.08, 0.62 * size.z}, at({x - 0.19, deck + 0.02, 0}), 0.016);
    form.paint = BRASS;
    form.box({0.1, 0.12, 0.11}, at({x - 0.23, deck - 0.05, 0}), 0.01);
    form.paint = DARK;
    // The filter hangs from the carburettor, pointing mostly down and a little outwards.
    turned(form, {x - 0.23, deck - 0.09, 0}, {-0.4, -1, 0},
           {{0, 0}, {0.08, 0}, {0.086, 0.01}, {0.086, 0.08}, {0.08, 0.09}, {0, 0.09}}, 22);
    form.paint = DARK;  // the distributor with its leads
    turned(form, {x + 0.12, deck - 0.02, 0.1}, {0.6, 1, 0},
           {{0, 0}, {0.03, 0}, {0.034, 0.05}, {0.026, 0.07}, {0, 0.07}}, 12);
  }
}

// Follows the scheme of v_head(): metres across and shares of the pitch along z. Here `diesel`
// changes only the paint of the cover; the brass fitting is the same for both kinds.
void inline_head(Form& form, double pitch, bool diesel) {
  form.paint = IRON;
  form.box({0.25, 0.1, 0.97 * pitch}, at({0, -0.015, 0}), 0.006);
  form.paint = diesel ? COVER : ALLOY;
  form.add(slab({{-0.08, 0.03}, {0.08, 0.03}, {0.08, 0.075}, {0.05, 0.115}, {-0.05, 0.115}, {-0.08, 0.075}},
                0.95 * pitch, 0.006));
  form.paint = STEEL;
  form.bolt(at({0, 0.115, 0}), 0.012);
  for (const double x : {-0.105, 0.105}) form.bolt(at({x, 0.035, 0.32 * pitch}), 0.01);
  form.paint = HOT;
  // Reaches out to 0.235, where inline_core() lays its exhaust pipe.
  form.rod({0.11, -0.01, 0}, {0.235, -0.03, 0}, 0.2 * pitch, 10);
  form.paint = ALLOY;
  form.rod({-0.11, -0.01, 0}, {-0.17, -0.01, 0}, 0.22 * pitch, 10);
  form.paint = BRASS;
  turned(form, {0.095, 0.03, -0.12 * pitch}, {0.5, 1, 0}, {{0, 0}, {0.01, 0}, {0.007, 0.05}, {0, 0.05}}, 8);
}

// ---- A star: the shaft lies along z

void radial_core(Form& form, const Vec3& size) {
  const double deep = size.z;
  form.paint = IRON;
  // Distances count forward from 0.26 of the depth behind the middle; the nose ends 0.52 m ahead
  // of there.
  turned(form, {0, 0, 0.26 * deep}, FORWARD,
         {{0, 0},
          {0.19, 0},
          {0.215, 0.02},
          {0.215, 0.3},
          {0.19, 0.32},
          {0.16, 0.36},
          {0.13, 0.43},
          {0.09, 0.5},
          {0.055, 0.52},
          {0, 0.52}},
         28);
  bolts(form, {0, 0, 0.26 * deep - 0.322}, FORWARD, 0.175, 14, 0.009);
  form.paint = STEEL;
  // Goes from 0.5 to 0.555 on the same scale, so 35 mm of the shaft stand out of the nose.
  drum(form, {0, 0, 0.26 * deep - 0.5}, FORWARD, 0.035, 0.055, 16);
  form.paint = ALLOY;  // the case with pumps and magnetos behind
  // Starts at 0.25 of the depth, a little inside the crankcase that ends at 0.26, so no gap shows
  // between them.
  turned(form, {0, 0, 0.25 * deep}, BACK,
         {{0, 0}, {0.21, 0}, {0.21, 0.04}, {0.16, 0.08}, {0.15, 0.13}, {0.12, 0.14}, {0, 0.14}}, 28);
  for (const double side : {-1.0, 1.0}) {
    form.paint = DARK;
    drum(form, {side * 0.085, 0.05, 0.42 * deep}, BACK, 0.04, 0.055, 14);
  }
  oil_filter(form, {0, -0.15, 0.45 * deep});
  form.paint = HOT;  // the ring that collects the exhaust
  // The radius of 0.4 is also the height at which the cylinders' exhaust pipes end.
  form.ring(at({0, 0, 0.36 * deep}) * BEHIND, 0.4, 0.032, 40);
}

// Stands up from the shaft.
void radial_cylinder(Form& form, const Vec3& size) {
  // The top comes from the engine's height, since the cylinder reaches from the shaft to the edge
  // of the circle. The foot is a fixed distance, so a larger engine gets longer cylinders.
  const double top = size.y / 2, foot = 0.19;
  // Sharp fins, so that each costs two bands.
  const auto finned = [&](double low, double high, double root, double tip, double pitch) {
    std::vector<Vec2> profile{{0, low}, {root, low}};
    // With a pitch of 0.022 the first edge is 8.8 mm above `low` and the next valley 11 mm
    // further. The condition looks half a pitch ahead, so that no valley passes `high` and folds
    // the profile over.
    for (double y = low + 0.4 * pitch; y + 0.5 * pitch < high; y += pitch)
      profile.insert(profile.end(), {{tip, y}, {root, y + 0.5 * pitch}});
    profile.insert(profile.end(), {{root, high}, {0, high}});
    Shell barrel = lathe(profile, 14);
    barrel.crease = 20;
    form.add(barrel);
  };
  form.paint = STEEL;
  finned(foot, top - 0.13, 0.07, 0.094, 0.022);
  form.paint = ALLOY;
  // The head starts 1 cm below the end of the barrel, so the two overlap.
  finned(top - 0.14, top - 0.045, 0.08, 0.1, 0.024);
  form.paint = DARK;  // rocker boxes, and the rods that move them
  // The rocker box is dark and its rod steel, so DARK is set again before the second side.
  for (const double side : {-1.0, 1.0}) {
    form.box({0.05, 0.045, 0.1}, pose_at({side * 0.05, top - 0.03, -0.01}, {0, side * 12, side * -14}), 0.01);
    form.paint = STEEL;
    form.rod({side * 0.045, foot + 0.01, -0.105}, {side * 0.052, top - 0.04, -0.07}, 0.008, 8);
    form.paint = DARK;
  }
  form.paint = HOT;
  // Bends back and down to a height of 0.4, the radius of the ring in radial_core().
  form.tube(curve(std::array{Vec3(0.04, top - 0.1, 0.06), Vec3(0.045, top - 0.1, 0.14),
                             Vec3(0.03, 0.43, 0.22), Vec3(0.02, 0.4, 0.26)},
                  3),
            0.026, 7);
  form.paint = ALLOY;
  // The intake goes lower than the exhaust, to 0.18 from the shaft, which is within the rear
  // case's radius of 0.21.
  form.tube(curve(std::array{Vec3(-0.04, top - 0.1, 0.06), Vec3(-0.06, top - 0.13, 0.14),
                             Vec3(-0.06, 0.26, 0.17), Vec3(-0.05, 0.18, 0.19)},
                  3),
            0.022, 7);
}

// ---- Turbines: air comes in from the front

void turbine(Form& form, const Vec3& size, bool heavy) {
  const Vec3 half = size / 2.0;
  // The axis is 0.08 of the height above the middle; with a radius of 0.4 the engine's round part
  // reaches 0.48, just under the top of the box.
  const double r = 0.4 * size.y, y = 0.08 * size.y;
  // Adds one section that begins at z, a share of the length, and runs back. Within the profile
  // distances are metres, so those that should follow the engine's length are multiplied by
  // size.z.
  const auto ring = [&](const Paint& paint, double z, std::initializer_list<Vec2> profile) {
    form.paint = paint;
    turned(form, {0, y, z * size.z}, BACK, profile, 32);
  };
  // The mouth with its grille.
  ring(ALLOY, -0.5,
       {{0.62 * r, 0.06},
        {0.7 * r, 0},
        {0.98 * r, 0},
        {r, 0.014},
        {r, 0.05},
        {0.86 * r, 0.12},
        {0.62 * r, 0.13},
        {0.62 * r, 0.06}});
  form.paint = DARK;
  turned(form, {0, y, -0.47 * size.z}, BACK,
         {{0, 0}, {0.1 * r, 0}, {0.3 * r, 0.06}, {0.66 * r, 0.065}, {0.66 * r, 0.08}, {0, 0.08}}, 24);
  // The vanes reach from 0.31 to 0.65 of the radius, between the hub's cone and its rim at 0.66.
  // Each is pitched by 28 degrees about its own length first and then turned to its place around
  // the axis.
  for (int i = 0; i < 12; ++i) {
    const Transform turn = at({0, y, -0.455 * size.z}) * Transform{rotation(BACK, TAU * i / 12), {}};
    form.paint = STEEL;
    form.box({0.34 * r, 0.012, 0.05}, turn * pose_at({0.48 * r, 0, 0}, {28, 0, 0}), 0.002);
  }
  // Compressor, combustion chamber, turbine.
  ring(ALLOY, -0.4,
       {{0, 0},
        {0.84 * r, 0},
        {0.8 * r, 0.05},
        {0.78 * r, 0.14 * size.z},
        {0.86 * r, 0.15 * size.z},
        {0.86 * r, 0.17 * size.z},
        {0, 0.17 * size.z}});
  ring(HOT, -0.24,
       {{0, 0},
        {0.74 * r, 0},
        {0.95 * r, 0.05 * size.z},
        {0.98 * r, 0.08 * size.z},
        {0.98 * r, 0.24 * size.z},
        {0.9 * r, 0.28 * size.z},
        {0.72 * r, 0.31 * size.z},
        {0, 0.31 * size.z}});
  ring(STEEL, 0.05,
       {{0, 0},
        {0.8 * r, 0},
        {0.84 * r, 0.01},
        {0.84 * r, 0.03},
        {0.8 * r, 0.04},
        {0.78 * r, 0.16 * size.z},
        {0, 0.16 * size.z}});
  bolts(form, {0, y, -0.23 * size.z}, FORWARD, 0.81 * r, 18, 0.009);
  for (int i = 0; i < 12; ++i) {  // fuel nozzles, joined by a ring of pipe
    const double angle = TAU * i / 12;
    const Vec3 outward(std::cos(angle), std::sin(angle), 0);
    form.paint = BRASS;
    // Rooted at 0.96 of the radius, under the chamber's skin at 0.98. The tips are 35 mm further
    // out, so the ring of pipe at 32 mm passes through them.
    turned(form, Vec3(0, y, -0.13 * size.z) + outward * (0.96 * r), outward,
           {{0, 0}, {0.016, 0}, {0.016, 0.014}, {0.009, 0.018}, {0.009, 0.035}, {0, 0.035}}, 8);
  }
  form.paint = STEEL;
  form.ring(at({0, y, -0.13 * size.z}) * BEHIND, 0.96 * r + 0.032, 0.007, 40);
  // The gearbox behind, and the shaft to the transmission.
  form.paint = IRON;
  form.add(slab(rounded({0.62 * size.x, 0.74 * size.y}, 0.16 * size.y, 2), 0.16 * size.z, 0.012),
           at({0, 0, 0.3 * size.z}));
  form.paint = ALLOY;
  turned(form, {0, -0.06 * size.y, 0.38 * size.z}, BACK,
         {{0, 0},
          {0.24 * size.y, 0},
          {0.22 * size.y, 0.04},
          {0.16 * size.y, 0.06},
          {0.16 * size.y, 0.085 * size.z},
          {0, 0.085 * size.z}},
         26);
  // Begins 25 mm before the end of the box and is 20 mm thick, which leaves 5 mm for the bolts'
  // heads.
  flange(form, {0, -0.06 * size.y, 0.5 * size.z - 0.025}, BACK, 0.13 * size.y, 0.02);
  // Pumps on a case below, and the cradle that carries all of it.
  form.paint = IRON;
  form.box({0.42 * size.x, 0.16 * size.y, 0.3 * size.z}, at({0, -0.36 * size.y, -0.06 * size.z}), 0.014);
  for (const double side : {-1.0, 1.0}) {
    generator(form, {side * 0.12 * size.x, -0.37 * size.y, -0.2 * size.z}, FORWARD, 0.065 * size.y + 0.01,
              0.17 * size.z);
    form.paint = COVER;
    form.box({0.035, 0.07, 0.74 * size.z}, at({side * 0.36 * size.x, -0.455 * size.y, 0}), 0.006);
    for (const double z : {-0.26, 0.3}) {
      form.paint = COVER;
      // A strut from the cradle's rail up and inwards to the engine, near the front and near the
      // rear on either side.
      form.rod({side * 0.36 * size.x, -0.44 * size.y, z * size.z},
               {side * 0.2 * size.x, -0.12 * size.y, z * size.z}, 0.018, 8);
    }
  }
  form.paint = COVER;
  for (const double z : {-0.3, 0.3})
    form.box({0.74 * size.x, 0.05, 0.06}, at({0, -0.46 * size.y, z * size.z}), 0.006);
  hose(form,
       {{0.2 * size.x, -0.3 * size.y, -0.1 * size.z},
        {0.34 * size.x, -0.1 * size.y, -0.05 * size.z},
        {0.3 * size.x, 0.16 * size.y, -0.1 * size.z},
        {0.2 * size.x, 0.3 * size.y, -0.13 * size.z}},
       0.014);
  if (heavy) {
    // Exhaust gas warms the air on its way in: two heat exchangers beside the chamber.
    for (const double side : {-1.0, 1.0}) {
      form.paint = ALLOY;
      // Covers 0.355 to 0.495 of the width, so the slats at 0.494 stand out of its outer face.
      form.box({0.14 * size.x, 0.72 * size.y, 0.46 * size.z},
               at({side * 0.425 * size.x, 0.06 * size.y, -0.02 * size.z}), 0.012);
      form.paint = HOT;
      // Nine slats from −0.2 to 0.16, within the exchanger's own −0.25 to 0.21.
      for (double z = -0.2; z <= 0.17; z += 0.045)
        form.box({0.012, 0.6 * size.y, 0.02}, at({side * 0.494 * size.x, 0.06 * size.y, z * size.z}), 0.002);
      form.tube(curve(std::array{Vec3(side * 0.2 * size.x, y + 0.1, 0.14 * size.z),
                                 Vec3(side * 0.32 * size.x, y + 0.12, 0.2 * size.z),
                                 Vec3(side * 0.4 * size.x, y + 0.08, 0.17 * size.z)},
                      5),
                0.07, 14);
    }
  } else {
    // The exhaust goes up.
    form.paint = HOT;
    // Widens from half the radius square to 1.1 by 0.7. With a height of 1 the duct starts at 0.08
    // + 0.2 = 0.28, and its last section is 0.22 above that, which is exactly the top of the box
    // at 0.5. The heights must rise in order: 0, 0.16, 0.22.
    form.add(loft({rounded({0.5 * r, 0.5 * r}, 0.1 * r, 2), rounded({0.9 * r, 0.62 * r}, 0.1 * r, 2),
                   rounded({1.1 * r, 0.7 * r}, 0.1 * r, 2)},
                  std::array{0.0, 0.16 * size.y, 0.5 * size.y - y - 0.5 * r}),
             at({0, y + 0.5 * r, 0.13 * size.z}));
    form.paint = DARK;
    // A dark sheet in the mouth of the duct, a little smaller than its last section, so a rim is
    // left around it.
    form.box({r, 0.004, 0.58 * r}, at({0, half.y, 0.13 * size.z}), 0);
  }
}

// ---- Gearboxes: driven from the front, the tracks' shafts to both sides

void output_shafts(Form& form, const Vec3& size, double radius, const Vec2& place) {
  for (const double side : {-1.0, 1.0}) {
    // `place` is (height, distance along z) of the shafts' common axis. The starting point is 70
    // mm inside either side of the box, and the flange ends 45 + 20 = 65 mm further out, so 5 mm
    // are left for its bolts.
    const Vec3 from(side * (0.5 * size.x - 0.07), place);
    form.paint = ALLOY;
    turned(form, from - RIGHT * (side * 0.08), RIGHT * side,
           {{0, 0}, {1.5 * radius, 0}, {1.2 * radius, 0.05}, {1.2 * radius, 0.085}, {0, 0.085}}, 24);
    flange(form, from + RIGHT * (side * 0.045), RIGHT * side, radius, 0.02);
  }
}

void input_flange(Form& form, const Vec3& size, double radius, double y) {
  form.paint = ALLOY;
  // The bell narrows towards the front, from 0.36 to 0.46 of the length ahead of the middle.
  turned(form, {0, y, -0.36 * size.z}, FORWARD,
         {{0, 0},
          {1.7 * radius, 0},
          {1.3 * radius, 0.06 * size.z},
          {1.1 * radius, 0.1 * size.z},
          {0, 0.1 * size.z}},
         24);
  // Ends 5 mm before the front of the box, as the flanges of the output shafts do at its sides.
  flange(form, {0, y, 0.025 - 0.5 * size.z}, FORWARD, radius, 0.02);
}

void mechanical_gearbox(Form& form, const Vec3& size) {
  // Seen from −x, −z lies to the left. Thin slices a little larger than the case are its ribs.
  const Transform side{rotation(Angles{0, -90, 0}), {}};
  Polygon outline;
  // These shares are (along z, height), which is why they are multiplied by size.z and size.y; the
  // case's width comes from the depth of the slab.
  for (const Vec2& share : {Vec2(-0.34, -0.4), Vec2(0.44, -0.4), Vec2(0.48, -0.3), Vec2(0.48, 0.14),
                            Vec2(0.4, 0.3), Vec2(-0.3, 0.3), Vec2(-0.36, 0.2)})
    outline.push_back(share * Vec2(size.z, size.y));
  form.paint = IRON;
  form.add(slab(outline, 0.72 * size.x, 0.012), side);
  // Six slices of 12 mm, scaled by 1.03, lie from −0.325 to 0.325 of the width, inside the case
  // that ends at 0.36. They stand out around its edge and nowhere else.
  for (int i = 0; i < 6; ++i)
    form.add(slab(scaled(outline, Vec2(1.03)), 0.012, 0.002), at({(i - 2.5) * 0.13 * size.x, 0, 0}) * side);
  form.paint = ALLOY;  // the cover with its selector rods and lever
  form.box({0.5 * size.x, 0.035, 0.6 * size.z}, at({0, 0.31 * size.y, 0.04 * size.z}), 0.006);
  form.box({0.3 * size.x, 0.05, 0.34 * size.z}, at({0, 0.37 * size.y, 0.04 * size.z}), 0.01);
  for (const double x : {-0.22, 0.22})
    for (const double z : {-0.21, 0.04, 0.29}) {
      form.paint = STEEL;
      // Half the cover's 35 mm above its middle, so on its top face.
      form.bolt(at({x * size.x, 0.31 * size.y + 0.0175, z * size.z}), 0.008);
    }
  for (const double x : {-0.06, 0.0, 0.06}) {
    form.paint = STEEL;
    form.rod({x, 0.38 * size.y, -0.3 * size.z}, {x, 0.38 * size.y, -0.1 * size.z}, 0.009, 8);
  }
  form.paint = DARK;
  drum(form, {0, 0.4 * size.y, 0.08 * size.z}, UP, 0.03, 0.1 * size.y, 14);
  // The same line is used by neither the input nor the cover: the tracks' shafts lie behind the
  // middle and slightly below it.
  output_shafts(form, size, 0.075, {-0.06 * size.y, 0.2 * size.z});
  input_flange(form, size, 0.07, 0.02 * size.y);
  form.paint = COVER;
  form.box({0.5 * size.x, 0.1 * size.y, 0.66 * size.z}, at({0, -0.45 * size.y, 0.06 * size.z}), 0.012);
}

void automatic_gearbox(Form& form, const Vec3& size) {
  form.paint = ALLOY;  // the converter's bell, then a case that narrows
  // The bell is the widest part: its radius of 0.48 around an axis raised by 0.02 just reaches the
  // top of the box at 0.5.
  turned(form, {0, 0.02 * size.y, -0.4 * size.z}, BACK,
         {{0, 0},
          {0.46 * size.y, 0},
          {0.48 * size.y, 0.012},
          {0.48 * size.y, 0.03},
          {0.45 * size.y, 0.035},
          {0.44 * size.y, 0.2 * size.z},
          {0.36 * size.y, 0.28 * size.z},
          {0.34 * size.y, 0.62 * size.z},
          {0.26 * size.y, 0.68 * size.z},
          {0, 0.68 * size.z}},
         32);
  bolts(form, {0, 0.02 * size.y, -0.4 * size.z}, FORWARD, 0.44 * size.y, 12, 0.009);
  for (int i = 0; i < 8; ++i) {
    const double angle = TAU * i / 8 + 0.2;
    form.paint = ALLOY;
    // Read from right to left: the rib is lifted to 0.345 of the height, close to the case's
    // surface, turned around z to its angle, and then moved to the case's raised axis.
    form.box({0.016, 0.05, 0.42 * size.z},
             at({0, 0.02 * size.y, 0.06 * size.z}) * Transform{rotation(BACK, angle), {}} *
                 at({0, 0.345 * size.y, 0}),
             0.003);
  }
  form.paint = COVER;  // valves and oil below
  form.box({0.48 * size.x, 0.14 * size.y, 0.6 * size.z}, at({0, -0.42 * size.y, 0.1 * size.z}), 0.014);
  form.paint = IRON;
  // The cross housing that the output shafts come out of; both are at 0.27 of the length, so they
  // move together.
  form.box({0.66 * size.x, 0.5 * size.y, 0.24 * size.z}, at({0, -0.02 * size.y, 0.27 * size.z}), 0.016);
  output_shafts(form, size, 0.085, {-0.03 * size.y, 0.27 * size.z});
  for (const double side : {-1.0, 1.0})
    hose(form,
         {{side * 0.14, -0.3 * size.y, -0.05 * size.z},
          {side * 0.2, -0.1 * size.y, -0.1 * size.z},
          {side * 0.18, 0.3 * size.y, -0.02 * size.z},
          {side * 0.1, 0.42 * size.y, 0.1 * size.z}},
         0.012, STEEL);
  form.paint = DARK;
  form.box({0.16, 0.06, 0.14}, at({0, 0.4 * size.y, 0.2 * size.z}), 0.01);
  input_flange(form, size, 0.075, 0.02 * size.y);
}

void heavy_gearbox(Form& form, const Vec3& size) {
  form.paint = IRON;
  // The main case takes 0.56 of the width and leaves the rest to the steering drives. The four
  // hoops after it repeat its outline, so the two calls of rounded() have to stay alike.
  form.add(slab(rounded({0.56 * size.x, 0.8 * size.y}, 0.12 * size.y, 2), 0.78 * size.z, 0.014),
           at({0, -0.02 * size.y, 0.05 * size.z}));
  for (const double z : {-0.2, -0.05, 0.1, 0.25})
    form.add(hoop(rounded({0.56 * size.x, 0.8 * size.y}, 0.12 * size.y, 2), 0.016, 0.012),
             at({0, -0.02 * size.y, z * size.z}));
  // Steering drives with brake drums on both sides.
  for (const double side : {-1.0, 1.0}) {
    // Just inside the main case, which ends at 0.28 of the width, so the drive grows out of its
    // wall. Height and length are those given to output_shafts() below, which keeps drum and shaft
    // on one axis.
    const Vec3 axis(side * 0.27 * size.x, -0.04 * size.y, 0.12 * size.z);
    form.paint = ALLOY;
    turned(form, axis, RIGHT * side,
           {{0, 0},
            {0.42 * size.y, 0},
            {0.42 * size.y, 0.02},
            {0.39 * size.y, 0.03},
            {0.39 * size.y, 0.05 * size.x},
            {0, 0.05 * size.x}},
           30);
    form.paint = DARK;
    // The drum starts where the drive's housing ends, 0.05 of the width further out, and is 0.1
    // wide.
    turned(form, axis + RIGHT * (side * 0.05 * size.x), RIGHT * side,
           {{0, 0},
            {0.35 * size.y, 0},
            {0.36 * size.y, 0.006},
            {0.36 * size.y, 0.09 * size.x},
            {0.3 * size.y, 0.1 * size.x},
            {0, 0.1 * size.x}},
           30);
    form.paint = STEEL;
    // A steel band around the drum: its inner radius of 0.36 is the drum's own, and it is left
    // open there, since the drum closes it.
    form.add(
        lathe({{0.36 * size.y, 0}, {0.375 * size.y, 0}, {0.375 * size.y, 0.03}, {0.36 * size.y, 0.03}}, 30),
        {shortest_turn(UP, RIGHT * side), axis + RIGHT * (side * 0.085 * size.x)});
    oil_filter(form, {side * 0.19 * size.x, 0.3 * size.y, -0.2 * size.z});
  }
  output_shafts(form, size, 0.1, {-0.04 * size.y, 0.12 * size.z});
  form.paint = COVER;
  form.box({0.38 * size.x, 0.07, 0.46 * size.z}, at({0, 0.4 * size.y, 0.1 * size.z}), 0.012);
  form.paint = ALLOY;
  form.box({0.2 * size.x, 0.05, 0.2 * size.z}, at({0, 0.45 * size.y, 0.14 * size.z}), 0.01);
  hose(form,
       {{0.12, 0.42 * size.y, -0.05 * size.z},
        {0.2, 0.46 * size.y, -0.12 * size.z},
        {0.19 * size.x, 0.45 * size.y, -0.2 * size.z}},
       0.011, STEEL);
  input_flange(form, size, 0.085, 0);
}

// ---- Radiators: air goes through along z

void radiator(Form& form, const Vec3& size, int fans) {
  // The core that air passes through. It reaches 0.37 of the height up and down, while the tanks
  // start at 0.36, so its edges are covered.
  const Vec2 face = Vec2(size) * Vec2(0.86, 0.74);
  form.paint = DARK;
  // The dark block, the brass fins and the steel tubes are 0.62, 0.66 and 0.68 of the depth. Each
  // layer stands a little out of the one before, so it is seen from the front and from behind
  // without being cut through the block.
  form.box({face, 0.62 * size.z}, {}, 0);
  const int rows = fans > 1 ? 22 : 18;
  for (int i = 0; i < rows; ++i) {
    form.paint = BRASS;
    // The half step centres the rows: with 18 the first lies 0.472 of the face's height below the
    // middle and the last as far above.
    const double y = ((i + 0.5) / rows - 0.5) * face.y;
    form.box({face.x, 0.004, 0.66 * size.z}, at({0, y, 0}), 0);
  }
  form.paint = STEEL;
  for (const double x : {-0.3, -0.1, 0.1, 0.3})
    form.box({0.012, face.y, 0.68 * size.z}, at({x * size.x, 0, 0}), 0);
  // Tanks above and below, posts at the sides.
  form.paint = COVER;
  for (const double side : {-1.0, 1.0}) {
    form.add(slab(rounded({0.98 * size.x, 0.12 * size.y}, 0.02, 2), 0.82 * size.z, 0.006),
             at({0, side * 0.42 * size.y, 0}));
    form.box({0.06 * size.x, 0.76 * size.y, 0.74 * size.z}, at({side * 0.46 * size.x, 0, 0}), 0.006);
  }
  form.paint = BRASS;
  drum(form, {0.3 * size.x, 0.47 * size.y, 0}, UP, 0.032, 0.03 * size.y, 16);
  for (const double side : {-1.0, 1.0}) {
    form.paint = ALLOY;
    // The sign of x is opposite to that of y, so the upper pipe is at the left and the lower one
    // at the right, across the core from each other.
    turned(form, {-0.34 * size.x * side, side * 0.42 * size.y, 0.36 * size.z}, BACK,
           {{0, 0}, {0.028, 0}, {0.028, 0.02}, {0.033, 0.024}, {0.033, 0.03}, {0.022, 0.032}, {0, 0.032}},
           14);
  }
  // Fans behind, each in its ring.
  const double r = std::min(0.36 * size.y, 0.4 * size.x / fans);
  for (int fan = 0; fan < fans; ++fan) {
    // Spread evenly around the middle: one fan at 0, two at −0.22 and 0.22 of the width.
    const double x = (fan - 0.5 * (fans - 1)) * 0.44 * size.x;
    form.paint = COVER;
    turned(
        form, {x, 0, 0.32 * size.z}, BACK,
        {{0.94 * r, 0}, {1.04 * r, 0}, {1.04 * r, 0.15 * size.z}, {0.94 * r, 0.15 * size.z}, {0.94 * r, 0}},
        30);
    form.paint = DARK;
    drum(form, {x, 0, 0.34 * size.z}, BACK, 0.24 * r, 0.13 * size.z, 16);
    for (int i = 0; i < 7; ++i) {
      form.paint = ALLOY;
      // A blade reaches from 0.21 to 0.91 of the radius, from inside the hub at 0.24 to just short
      // of the ring at 0.94. It is pitched by 32 degrees before it is turned around the axis.
      form.box({0.7 * r, 0.28 * r, 0.005},
               at({x, 0, 0.4 * size.z}) * Transform{rotation(BACK, TAU * i / 7), {}} *
                   pose_at({0.56 * r, 0, 0}, {32, 0, 0}),
               0);
    }
  }
}

// ---- Fuel tanks

void tank_fittings(Form& form, const Vec3& size, double top) {
  // `top` is the height of the tank's upper surface. Filler and gauge start 1 cm below it, so they
  // look fixed into the sheet and not laid on it. Their sizes are metres and do not follow the
  // tank's.
  form.paint = DARK;
  turned(form, {0, top - 0.01, -0.28 * size.z}, UP,
         {{0, 0}, {0.052, 0}, {0.052, 0.012}, {0.044, 0.016}, {0.044, 0.032}, {0.03, 0.038}, {0, 0.038}}, 18);
  form.paint = STEEL;
  form.box({0.07, 0.008, 0.014}, at({0, top + 0.028, -0.28 * size.z}), 0.002);
  form.paint = BRASS;  // the gauge and the line to the engine
  turned(form, {0, top - 0.01, 0.1 * size.z}, UP,
         {{0, 0}, {0.035, 0}, {0.035, 0.016}, {0.012, 0.02}, {0.012, 0.034}, {0, 0.034}}, 14);
}

// `around` has to be the outline of the tank itself, and y its shift. The default suits the two
// tanks that are lowered by 18 mm; the round one passes 0.
void straps(Form& form, const Polygon& around, const Vec3& size, double y = -0.018) {
  form.paint = IRON;
  for (const double z : {-0.14, 0.24}) form.add(hoop(around, 0.03, 0.005), at({0, y, z * size.z}));
}

void rectangular_tank(Form& form, const Vec3& size) {
  // Kept for the straps as well, so they fit the body.
  const Polygon body = rounded({0.96 * size.x, 0.93 * size.y}, 0.03, 2);
  form.paint = TANK;
  form.add(slab(body, 0.985 * size.z, 0.01), at({0, -0.018, 0}));
  for (const double side : {-1.0, 1.0})  // pressed ribs
    for (const double y : {-0.24, -0.02, 0.2})
      form.box({0.01, 0.035, 0.78 * size.z}, at({side * 0.482 * size.x, y * size.y, 0}), 0.004);
  straps(form, body, size);
  // Half of 0.93 of the height, less the 18 mm by which the body is lowered.
  tank_fittings(form, size, 0.465 * size.y - 0.018);
}

void round_tank(Form& form, const Vec3& size) {
  const double r = 0.465;
  // Built in unit size and stretched afterwards, so that a size with unequal width and height
  // gives an oval tank. Straps and fittings are added to `form` after the stretch and keep their
  // true shape.
  Form unit;
  unit.paint = TANK;
  unit.add(lathe({{0, -0.47},
                  {0.3, -0.46},
                  {r - 0.02, -0.44},
                  {r, -0.42},
                  {r, 0.42},
                  {r - 0.02, 0.44},
                  {0.3, 0.46},
                  {0, 0.47}},
                 36),
           AHEAD);
  for (const double z : {-0.4, 0.4}) {
    unit.paint = IRON;
    unit.add(lathe({{r, -0.012}, {r + 0.012, -0.008}, {r + 0.012, 0.008}, {r, 0.012}}, 36),
             at({0, 0, z}) * AHEAD);
  }
  unit.place(scaled(size));
  form.add(unit);
  // An ellipse with the same share r as the stretched body, so the straps lie on its surface.
  straps(form, ellipse(Vec2(size) * r, 36), size, 0);
  tank_fittings(form, size, r * size.y);
}

// The game narrows it towards its top.
void wedge_tank(Form& form, const Vec3& size) {
  // Like the rectangular tank, but with a single step at smaller corners, and with upright ribs in
  // place of lying ones.
  const Polygon body = rounded({0.97 * size.x, 0.94 * size.y}, 0.02, 1);
  form.paint = TANK;
  form.add(slab(body, 0.985 * size.z, 0.01), at({0, -0.018, 0}));
  for (const double side : {-1.0, 1.0})
    for (const double z : {-0.34, -0.02, 0.36})
      form.box({0.01, 0.74 * size.y, 0.04}, at({side * 0.487 * size.x, -0.02, z * size.z}), 0.004);
  straps(form, body, size);
  tank_fittings(form, size, 0.47 * size.y - 0.018);
}

// ---- Files

void save(std::string_view key, ModelFile file) {
  // The file's nodes point at forms that belong to the caller; writing it here, before returning,
  // means they are still alive.
  file.save(Text::format("assets/powertrain/%s.glb", key));
}

// For modules of a single piece. It shades in true proportions, then changes the caller's form to
// fill the unit box.
void save_whole(std::string_view key, Form& form) {
  form.shade(0.65, false);
  form.fill(Vec3(1), false);
  save(key, {{{"Core", &form}}});
}

// The head is built at the pitch of a usual engine and saved one unit long.
struct Engine {
  // Also the name of the saved file, and its beginning tells save_engine() whether there are two
  // banks.
  const char* key;
  void (*core)(Form&, const Vec3&, bool);
  // Takes the pitch in place of the size, since a head needs no more than the room along its row.
  void (*head)(Form&, double, bool);
  bool diesel;
};
constexpr Engine ENGINES[] = {{"v_gas", v_core, v_head, false},
                              {"v_diesel", v_core, v_head, true},
                              {"inline_gas", inline_core, inline_head, false},
                              {"inline_diesel", inline_core, inline_head, true}};

void save_engine(const Engine& engine) {
  // V engines look up their size by their own key; the inline ones share the key "inline" and are
  // told apart by the diesel flag.
  const bool banks = std::string_view(engine.key).starts_with("v_");
  const EngineProfile profile = Power::engine_spec(banks ? engine.key : "inline", engine.diesel);
  const Vec3& size = profile.size;
  // The length of a row divided by the cylinders in it; a V has half of them on each side. Twelve
  // in a V that is 1.6 long would give 0.686 × 1.6 / 6, about 0.183.
  const double pitch = ROW * size.z / (profile.usual_cylinders / (banks ? 2 : 1));
  Form core, head;
  engine.core(core, size, engine.diesel);
  engine.head(head, pitch, engine.diesel);
  for (Form* form : {&core, &head}) form->shade(0.6, false);
  // Scaled by the nominal size and not fitted to its bounds, so that core and head keep the same
  // measure across and upwards.
  core.place(scaled(1.0 / size));
  // Taken before the head is scaled, as its own length is needed for the next step.
  const Box box = head.bounds();
  // Width and height shrink as the core's do, but z is divided by the head's real length, so it
  // comes out exactly one unit long whatever the pitch was.
  head.place(scaled({1 / size.x, 1 / size.y, 1 / box.size().z}));
  save(engine.key, {{{"Core", &core}, {"Cylinder", &head}}});
}

}  // namespace

void make_powertrain() {
  for (const Engine& engine : ENGINES) save_engine(engine);
  {
    // The radial engine does not fit the table above: its builders take the size and have no
    // diesel form.
    const Vec3 size = Power::engine_spec("radial_gas", false).size;
    Form core, cylinder;
    radial_core(core, size);
    radial_cylinder(cylinder, size);
    for (Form* form : {&core, &cylinder}) {
      form->shade(0.6, false);
      // Round, as the game turns it.
      form->place(scaled({1 / size.y, 1 / size.y, 1 / size.z}));
    }
    save("radial_gas", {{{"Core", &core}, {"Cylinder", &cylinder}}});
  }
  for (const bool heavy : {false, true}) {
    // The key serves twice, for the engine's measures and for the file's name.
    const char* key = heavy ? "turbine_heavy" : "turbine_compact";
    Form form;
    turbine(form, Power::engine_spec(key, false).size, heavy);
    save_whole(key, form);
  }
  // Builders in the order of the tables in Power: entry i here is given the size and the file name
  // of entry i there, so the lists must be reordered together.
  constexpr void (*GEARBOXES[])(Form&, const Vec3&) = {mechanical_gearbox, automatic_gearbox, heavy_gearbox};
  constexpr void (*TANKS[])(Form&, const Vec3&) = {rectangular_tank, round_tank, wedge_tank};
  for (int i = 0; i < 3; ++i) {
    Form gearbox, tank;
    GEARBOXES[i](gearbox, Power::GEARBOXES[i].size);
    save_whole(Power::GEARBOXES[i].art, gearbox);
    // The three tanks are built in one common size and differ by their shape alone.
    TANKS[i](tank, Power::TANK_SIZE);
    save_whole(Power::TANK_ART[i], tank);
  }
  for (int i = 0; i < 2; ++i) {
    Form form;
    // The number of fans follows from the place in Power::RADIATORS: the first has one, the second
    // two.
    radiator(form, Power::RADIATORS[i].size, i + 1);
    save_whole(Power::RADIATORS[i].art, form);
  }
}

}  // namespace tess
