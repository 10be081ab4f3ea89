// Racks, radios and light cloth.

#include "models/decorations/decorations.hpp"

namespace tess {

namespace {

// The floors of both baskets lie 5.5 cm above their feet: what they carry stands there.
constexpr double FLOOR = 0.055;

// Slats run front to back, each in the middle of its share of the width: with 26 bars over 1.77 m
// they are 68 mm apart. Their upper faces lie exactly at FLOOR. The paint stays changed
// afterwards, so a caller must set its own before adding more.
void basket_floor(Form& form, const Vec2& size, int bars) {
  form.paint = darker(Paints::OLIVE, 0.12);
  for (int i = 0; i < bars; ++i)
    form.box({0.012, 0.006, size.y}, at({size.x * ((i + 0.5) / bars - 0.5), FLOOR - 0.003, 0}), 0);
  // The bearers' tops are at 0.050 and the slats' undersides at 0.049, so they overlap by 1 mm
  // instead of merely touching.
  for (double z : {-0.25, 0.25}) form.box({size.x, 0.012, 0.018}, at({0, FLOOR - 0.011, z * size.y}), 0.002);
}

// A rack of bent tube around the rear of a turret.
void bustle_rack(Form& form) {
  form.paint = Paints::OLIVE;
  const double x = 0.885, back = 0.285, front = -0.285;
  // One rail as an open U: it starts at the front on one side, goes round the back and returns.
  // Two short steps stand in for each rounded corner.
  const auto rail = [&](double y, double radius) {
    const Vec3 through[] = {{-x, y, front},      {-x, y, back - 0.1}, {-x + 0.03, y, back - 0.03},
                            {-x + 0.1, y, back}, {x - 0.1, y, back},  {x - 0.03, y, back - 0.03},
                            {x, y, back - 0.1},  {x, y, front}};
    form.tube(Path(std::begin(through), std::end(through)), radius, 10);
  };
  rail(0.462, 0.016);
  rail(0.32, 0.011);
  rail(0.19, 0.011);
  rail(FLOOR, 0.014);
  // Only the lowest level is closed across the front; higher up the rack stays open on the side
  // towards the turret.
  form.rod({-x, FLOOR, front}, {x, FLOOR, front}, 0.014);
  for (double post : {-0.88, -0.53, -0.18, 0.18, 0.53, 0.88}) {
    // The outermost posts stand 6 cm further forward because the rails are already bending there.
    // At the full depth they would stand outside the corner, touching nothing.
    const double z = std::abs(post) > 0.8 ? back - 0.06 : back;
    form.rod({post, 0.02, z}, {post, 0.462, z}, 0.011);
  }
  for (double side : {-1.0, 1.0}) {
    for (double z : {front + 0.02, 0.0}) form.rod({side * x, 0.02, z}, {side * x, 0.462, z}, 0.011);
    form.box({0.02, 0.1, 0.05}, at({side * x, 0.42, front}), 0.003);
    form.box({0.02, 0.1, 0.05}, at({side * x, 0.07, front}), 0.003);
  }
  basket_floor(form, {2 * x, back - front}, 26);
  form.paint = Paints::WEBBING;
  for (double place : {-0.35, 0.36}) form.box({0.03, 0.42, 0.004}, at({place, 0.25, back + 0.015}), 0);
}

void side_basket(Form& form) {
  form.paint = Paints::OLIVE;
  const double x = 0.61, back = 0.155;
  // The test on y picks out the top frame, which gets the thicker tube.
  for (double y : {0.335, 0.195, FLOOR})
    wire_frame(form, {{-x, y, -back}, {-x, y, back}, {x, y, back}, {x, y, -back}}, y > 0.3 ? 0.013 : 0.009,
               true);
  for (double post : {-x, -0.3, 0.0, 0.3, x})
    for (double z : {-back, back}) form.rod({post, 0.012, z}, {post, 0.335, z}, 0.009);
  // An expanded sheet closes the outer side.
  form.paint = darker(Paints::OLIVE, 0.1);
  if (form.full()) {
    for (int i = 0; i < 24; ++i) {
      const double from = -x + 2 * x * i / 24;
      for (double lean : {-1.0, 1.0}) {
        // Every starting point on the floor rail sends up two rods, one leaning each way, to the
        // middle rail at 0.055 + 0.14 = 0.195. A rod that would pass the end of the basket is cut
        // there and rises by the same share, so its slope is kept. The last one, from 0.559, stops
        // at 0.61 with a share of 0.36.
        const double to = clamp(from + lean * 0.14, -x, x), share = std::abs(to - from) / 0.14;
        // Drops rods with next to no length. The first start, at the very end of the basket,
        // leaning outwards gives a share of 0.
        if (share > 0.05) form.rod({from, FLOOR, back}, {to, FLOOR + 0.14 * share, back}, 0.0035, 4);
      }
    }
  }
  basket_floor(form, {2 * x, 2 * back}, 18);
}

void tactical_pack(Form& form) {
  form.paint = Paints::CANVAS_SAND.colored("9a8c69");
  backpack(form, {0.42, 0.48, 0.32});
  form.paint = Paints::CANVAS_DARK;
  // A rolled mat under the lid's straps, and loops for what else there is.
  form.add(tube({{-0.2, 0.515, 0}, {0.2, 0.515, 0}}, std::vector<double>{0.048}, {.sides = form.sides(16)}));
  form.paint = Paints::WEBBING;
  for (double x : {-0.1, 0.1})
    form.add(hoop(scaled(circle(0.05, 14), {1, 1}, {0, 0.515}), 0.024, 0.004), at({x, 0, 0}) * ACROSS_X);
}

void packs(Form& form) {
  const Paint cloths[] = {Paints::CANVAS_SAND.colored("9a8c69"), Paints::CANVAS_GREEN, Paints::KHAKI};
  for (int i = 0; i < 3; ++i) {
    // Every pack is made upright in its own Form, then turned and placed as a whole.
    Form one(form.detail);
    one.paint = cloths[i];
    backpack(one, {0.37, i == 1 ? 0.43 : 0.39, 0.3});
    // The packs are 0.37 wide but only 0.345 apart, so they press into one another. The outer two
    // are turned by 7 and -7 degrees and tilted by 3 and -3; the middle one stands straight and 2
    // cm further forward.
    form.add(one, pose_at({(i - 1) * 0.345, 0, i == 1 ? 0.01 : -0.01}, {0, (1 - i) * 7.0, (i - 1) * -3.0}));
  }
}

// A moulded case with ribs, rounded corners and heavy latches.
void transport_case(Form& form) {
  form.paint = Paints::PLASTIC;
  const Polygon plan = rounded({0.73, 0.45}, 0.04, 3);
  // Each outline belongs to the height at the same place in the second list. All are scaled copies
  // of one plan, so their corners match up from level to level.
  form.add(loft({scaled(plan, {0.96, 0.94}), plan, plan}, std::array{0.0, 0.02, 0.185}));
  form.add(loft({plan, plan, scaled(plan, {0.96, 0.94})}, std::array{0.195, 0.285, 0.305}));
  form.paint = Paints::RUBBER;
  // The seal fills the gap between the tray's 0.185 and the lid's 0.195, reaching 1 mm into both.
  // Being slightly smaller than the plan, it shows as a recessed line.
  form.add(loft({scaled(plan, {0.985, 0.98}), scaled(plan, {0.985, 0.98})}, std::array{0.184, 0.196}));
  form.paint = darker(Paints::PLASTIC, 0.1);
  for (double x : {-0.28, -0.14, 0.0, 0.14, 0.28}) {
    form.box({0.05, 0.012, 0.36}, at({x, 0.304, 0}), 0.005);
    for (double z : {-1.0, 1.0}) form.box({0.045, 0.14, 0.016}, at({x, 0.09, z * 0.224}), 0.005);
  }
  form.paint = Paints::DARK;
  // The latches run from about 0.148 to 0.233, across the seam, so they grip both tray and lid.
  for (double x : {-0.21, 0.21}) form.box({0.06, 0.085, 0.022}, at({x, 0.19, 0.232}), 0.005);
  grip(form, {-0.07, 0.155, 0.228}, {0.07, 0.155, 0.228}, {0, -0.02, 0.022}, 0.009);
  for (double x : {-1.0, 1.0})
    grip(form, {x * 0.362, 0.13, -0.07}, {x * 0.362, 0.13, 0.07}, {x * 0.016, -0.02, 0}, 0.009);
}

void water_tank(Form& form) {
  form.paint = Paints::PLASTIC.colored("8c8768");
  // The dip between x = -0.15 and 0.05 leaves room for a hand. The grip further down ends at -0.16
  // and 0.06, on the shoulders to either side of it.
  const Polygon side{{-0.25, 0.02}, {-0.23, 0},   {0.23, 0},     {0.25, 0.02},  {0.25, 0.36},  {0.22, 0.39},
                     {0.05, 0.39},  {0.01, 0.36}, {-0.11, 0.36}, {-0.15, 0.39}, {-0.22, 0.39}, {-0.25, 0.36}};
  form.slab(side, 0.34, {}, 0.028, 3);
  for (double z : {-1.0, 1.0})
    for (double y : {0.08, 0.17, 0.26}) form.box({0.4, 0.026, 0.012}, at({0, y, z * 0.17}), 0.006);
  form.paint = Paints::DARK;
  grip(form, {-0.16, 0.385, 0}, {0.06, 0.385, 0}, {0, 0.03, 0}, 0.014);
  form.lathe({{0, 0.062}, {0.05, 0.062}, {0.058, 0.054}, {0.058, 0.012}, {0.045, 0.01}, {0.045, -0.02}},
             at({0.15, 0.398, 0}), 16);
  form.paint = Paints::STEEL;
  form.rod({-0.24, 0.05, 0.1}, {-0.275, 0.05, 0.1}, 0.014);
  form.box({0.012, 0.05, 0.012}, at({-0.262, 0.075, 0.1}), 0.002);
}

// A fixed foot up to `clamp`, a slim mast above it.
void mast(Form& form, const Vec3& foot, double clamp_height, double top, double radius) {
  form.paint = Paints::OLIVE;
  form.lathe({{0, 0}, {0.055, 0}, {0.058, 0.006}, {0.058, 0.018}, {0.036, 0.026}, {0.03, 0.05}, {0, 0.05}},
             at(foot), 18);
  form.paint = Paints::DARK;
  form.lathe({{0.026, 0.048},
              {0.028, clamp_height * 0.6},
              {0.018, clamp_height * 0.82},
              {0.018, clamp_height},
              {0, clamp_height}},
             at(foot), 14);
  Path path;
  // The rod starts 1 cm below the clamp's top so that it grows out of the socket without a gap.
  for (int i = 0; i <= 8; ++i) path.push_back(foot + Vec3(0, lerp(clamp_height - 0.01, top, i / 8.0), 0));
  // Nine radii for the nine points of the path: change the loop's count and this list must change
  // too. The rod thins from 1.5 to 0.9 of the given radius.
  form.add(tube(path,
                std::vector<double>{radius * 1.5, radius * 1.3, radius * 1.2, radius * 1.1, radius, radius,
                                    radius, radius, radius * 0.9},
                {.sides = form.sides(8)}));
  form.add(cushion(Vec3(radius * 3.4), 1, 8, 5), at(foot + Vec3(0, top, 0)));
  if (form.full())
    for (int i = 0; i < 4; ++i)
      form.bolt(
          at(foot + Vec3(0.046 * std::cos(i * PI / 2 + 0.78), 0.018, 0.046 * std::sin(i * PI / 2 + 0.78))),
          0.006);
}

void short_aerial(Form& form) {
  mast(form, {0, 0, 0}, 0.142, 0.48, 0.0075);
  form.paint = Paints::RUBBER;
  // A thicker sleeve around the middle of the mast, clear of both the clamp at 0.142 and the tip
  // at 0.48. It needs no transform because this mast stands at the origin.
  form.lathe({{0, 0.21}, {0.015, 0.21}, {0.017, 0.22}, {0.017, 0.36}, {0.013, 0.38}, {0, 0.38}}, {}, 12);
}

void aerials(Form& form) {
  form.paint = Paints::OLIVE;
  form.box({0.33, 0.03, 0.26}, at({0, 0.015, 0}), 0.006);
  form.box({0.14, 0.085, 0.1}, at({0.01, 0.072, 0.065}), 0.008);
  form.paint = Paints::DARK;
  // The knobs start at z = 0.115, the front face of the box, and the turn of 90 degrees points
  // them out of it.
  for (double x : {-0.03, 0.05})
    form.lathe({{0, 0.03}, {0.012, 0.03}, {0.014, 0}}, pose_at({x, 0.075, 0.115}, {90, 0, 0}), 10);
  // Both masts stand on the base plate, whose top is at 0.03. They share a clamp height and differ
  // in length and thickness.
  mast(form, {-0.1, 0.03, -0.06}, 0.185, 0.835, 0.0065);
  mast(form, {0.1, 0.03, -0.05}, 0.185, 0.6, 0.0085);
  form.paint = Paints::RUBBER;
  form.lathe({{0, 0.115}, {0.03, 0.115}, {0.034, 0.123}, {0.034, 0.19}, {0.022, 0.205}, {0, 0.208}},
             at({0.03, 0, 0.065}), 16);
}

// A flat dome for satellites on a short bracket.
void disc_aerial(Form& form) {
  form.paint = Paints::OLIVE;
  form.box({0.15, 0.016, 0.15}, at({0, 0.008, 0}), 0.004);
  form.lathe({{0.05, 0.014}, {0.05, 0.05}, {0.085, 0.062}, {0.085, 0.074}, {0, 0.074}}, {}, 20);
  for (double x : {-0.058, 0.058})
    for (double z : {-0.058, 0.058}) form.bolt(at({x, 0.017, z}), 0.007);
  form.paint = Paints::PLASTIC.colored("8f9082");
  form.lathe({{0, 0.072},
              {0.155, 0.072},
              {0.168, 0.08},
              {0.168, 0.092},
              {0.155, 0.102},
              {0.11, 0.113},
              {0.05, 0.119},
              {0, 0.12}},
             {}, 32);
  form.paint = Paints::DARK;
  // A thin dark line around the rim, halfway up its edge and half a millimetre outside it so that
  // it isn't buried.
  if (form.full()) form.ring(at({0, 0.0865, 0}), 0.1685, 0.003, 32);
}

void camouflage_roll(Form& form) {
  form.paint = Paints::CANVAS_GREEN;
  cloth_roll(form, 0.79, 0.104, 0.108, 31);
  // Blots of the printed pattern lie on the outermost turn.
  Random random(42);
  const Paint blots[] = {Paints::CANVAS_DARK, Paints::KHAKI, Paints::CANVAS_DARK, Paints::CANVAS_SAND};
  for (int i = 0; i < (form.full() ? 26 : 14); ++i) {
    form.paint = blots[i % 4];
    // The three draws happen in this order for each blot. Adding, dropping or swapping one changes
    // every blot that follows. Turns are counted from the top, so no blot is centred on the
    // underside.
    const double x = random.real(-0.33, 0.33), turn = radians(random.real(-120, 120)),
                 size = random.real(0.06, 0.11),
                 out = 0.1115 + 0.0003 * i;  // one over the other
    form.add(sheet(form.full() ? 8 : 4, 2, [&](double u, double v) {
      // The root is 0 at both ends and 0.5 in the middle, which makes an oval; the sine roughens
      // its edge and, at 0.35, can never turn the width negative. The max guards the root against
      // a tiny negative value from rounding.
      const double round = std::sqrt(std::max(0.0, u * (1 - u))) * (1 + 0.35 * std::sin(7 * u + i));
      // Dividing by 0.11, roughly the roll's radius, turns a width into an angle. A blot of size
      // 0.11 is 1.5 * 0.5 * 0.11 = 0.0825 wide at its middle before roughening, or 0.75 radians.
      // The last sine bends the blot along its length.
      const double angle = turn + (v - 0.5) * 1.5 * round * size / 0.11 + 0.15 * std::sin(5 * u + 2 * i);
      return Vec3(x + (u - 0.5) * 1.5 * size, 0.108 + out * std::cos(angle), out * std::sin(angle));
    }));
  }
  for (double x : {-0.24, 0.0, 0.24}) strap(form, x, scaled(circle(0.113, 16), {1.12, 1}, {0, 0.108}), 0.024);
}

constexpr Decoration ALL[] = {
    {33, bustle_rack}, {34, side_basket},  {35, tactical_pack}, {36, packs},       {37, transport_case},
    {38, water_tank},  {39, short_aerial}, {40, aerials},       {41, disc_aerial}, {42, camouflage_roll},
};

}  // namespace

std::span<const Decoration> modern_decorations() {
  return ALL;
}

}  // namespace tess
