// What a crew brings along for itself.

#include "models/decorations/decorations.hpp"

namespace tess {

namespace {

// A kidney-shaped bottle in its cover, the cup below.
void canteen(Form& form) {
  const auto kidney = [&](double wide, double deep) {
    Polygon outline;
    // Moves the middle of the outline by 14 mm while its two ends stay, so one long side gets
    // flatter and the other rounder. For 0.188 by 0.1 the middle runs from -0.036 to 0.064 instead
    // of -0.05 to 0.05.
    for (const Vec2& p : circle(1, form.sides(20)))
      outline.emplace_back(p.x * wide / 2, p.y * deep / 2 + 0.014 * (1 - p.x * p.x));
    return outline;
  };
  form.paint = Paints::STEEL;
  // The cup reaches up to 0.08 and the cover begins at 0.06, so its rim is hidden inside the
  // cover.
  form.add(
      loft({kidney(0.155, 0.078), kidney(0.165, 0.086), kidney(0.172, 0.09)}, std::array{0.0, 0.012, 0.08}));
  form.paint = Paints::CANVAS_GREEN;
  // The same outline given twice, at 0.07 and 0.155, keeps the wall straight between them; above
  // that the cover closes in to the neck.
  form.add(loft({kidney(0.178, 0.092), kidney(0.188, 0.1), kidney(0.188, 0.1), kidney(0.165, 0.085),
                 kidney(0.1, 0.06), kidney(0.045, 0.04)},
                std::array{0.06, 0.07, 0.155, 0.19, 0.207, 0.214}));
  form.paint = Paints::DARK;
  // Starts at 0.2, below the top of the cover at 0.214, so that no gap shows around the neck.
  form.lathe({{0.018, 0.2}, {0.018, 0.216}, {0.024, 0.218}, {0.024, 0.244}, {0.021, 0.25}, {0, 0.25}},
             at({0, 0, -0.008}), 14);
  form.paint = Paints::WEBBING;
  // The hoop goes under the cup and over the shoulders of the cover, from just below 0 to just
  // above 0.2.
  form.add(hoop(scaled(rounded({0.112, 0.205}, 0.03, 3), {1, 1}, {0.006, 0.1}), 0.026, 0.003), ACROSS_X);
  form.paint = Paints::STEEL;
  form.lathe({{0, 0.006}, {0.008, 0.005}, {0.01, 0}}, pose_at({0, 0.15, 0.053}, {90, 0, 0}), 10);
}

void mess_tin(Form& form) {
  const Polygon plan = rounded({0.2, 0.13}, 0.055, 4);
  form.paint = Paints::STEEL.colored("8f928a");
  form.add(loft({scaled(plan, {0.94, 0.92}), plan, plan}, std::array{0.0, 0.01, 0.078}));
  // The lid is about 4% wider than the tin and begins 4 mm below its rim, so it sits over it like
  // a real one.
  form.add(loft({scaled(plan, {1.035, 1.04}), scaled(plan, {1.035, 1.04}), scaled(plan, {0.98, 0.97})},
                std::array{0.074, 0.108, 0.118}));
  form.add(loft({scaled(plan, {0.8, 0.75}), scaled(plan, {0.76, 0.7})}, std::array{0.118, 0.122}));
  form.paint = Paints::STEEL;
  // The angle changes sign with x, so both bolts point outwards from the tin.
  for (double x : {-1.0, 1.0}) form.bolt(pose_at({x * 0.103, 0.062, 0}, {0, 0, -x * 90}), 0.007);
  // The bail hangs folded down in front: it starts at both bolts and passes at z = 0.076, clear of
  // the tin's wall at 0.065.
  const Vec3 bail[] = {{-0.106, 0.062, 0},  {-0.106, 0.04, 0.05}, {-0.07, 0.03, 0.076},
                       {0.07, 0.03, 0.076}, {0.106, 0.04, 0.05},  {0.106, 0.062, 0}};
  form.tube(Path(std::begin(bail), std::end(bail)), 0.0035, 6);
  form.paint = Paints::DARK;
  form.box({0.02, 0.07, 0.004}, at({0, 0.09, 0.0715}), 0.001);  // the lid's folded handle
}

// A stove with a pot on it, a pan and mugs.
void cooking_set(Form& form) {
  form.paint = Paints::GREEN;
  form.box({0.21, 0.07, 0.2}, at({-0.1, 0.035, 0.02}), 0.006);
  form.paint = Paints::DARK;
  form.lathe({{0, 0.006}, {0.03, 0.006}, {0.034, 0}}, pose_at({-0.1, 0.035, 0.12}, {90, 0, 0}), 12);
  // The crossed bars reach from 0.072 to 0.084, and the pot's bottom lies at 0.084. Whoever
  // changes the stove's height has to move both.
  for (double turn : {45.0, -45.0})
    form.box({0.2, 0.012, 0.008}, pose_at({-0.1, 0.078, 0.02}, {0, turn, 0}), 0);
  form.paint = Paints::STEEL;
  form.lathe({{0, 0.084},
              {0.075, 0.084},
              {0.085, 0.092},
              {0.088, 0.18},
              {0.094, 0.183},
              {0.094, 0.188},
              {0.086, 0.192},
              {0.05, 0.203},
              {0, 0.205}},
             at({-0.1, 0, 0.02}), 26);
  form.paint = Paints::DARK;
  form.lathe({{0.008, 0.203}, {0.008, 0.212}, {0.016, 0.215}, {0.014, 0.228}, {0, 0.23}}, at({-0.1, 0, 0.02}),
             10);
  // The rise points along x here, away from the pot, so the handles stand out sideways.
  for (double x : {-1.0, 1.0})
    grip(form, {-0.1 + x * 0.088, 0.15, -0.01}, {-0.1 + x * 0.088, 0.15, 0.05}, {x * 0.022, 0, 0}, 0.005);
  // The profile goes up the inside to the rim and back down the outside, which gives the pan an
  // open hollow and a real wall. The mugs are made in the same way.
  form.lathe({{0, 0.004}, {0.06, 0.004}, {0.075, 0.03}, {0.078, 0.03}, {0.064, 0}, {0, 0}},
             at({0.125, 0, -0.05}), 22);
  form.box({0.018, 0.008, 0.12}, pose_at({0.125, 0.034, -0.025}, {4, 25, 0}), 0.002);
  for (int i = 0; i < 2; ++i) {
    form.paint = i ? Paints::STEEL : Paints::OLIVE;
    // The second mug stands 85 mm to the side and 12 mm further back, at x = 0.16 and z = 0.073.
    const Vec3 place(0.075 + 0.085 * i, 0, 0.085 - 0.012 * i);
    form.lathe({{0, 0.003}, {0.031, 0.003}, {0.034, 0.07}, {0.037, 0.07}, {0.035, 0}, {0, 0}}, at(place), 16);
    // Joins an upper and a lower point of the mug's wall, so the grip stands upright and bulges by
    // 22 mm along x.
    grip(form, place + Vec3(0.034, 0.055, 0), place + Vec3(0.034, 0.02, 0), {0.022, 0, 0}, 0.0035);
  }
}

void suitcase(Form& form) {
  form.paint = Paints::LEATHER;
  const Polygon plan = rounded({0.51, 0.33}, 0.03, 3);
  form.add(loft({scaled(plan, {0.97, 0.96}), plan, plan, scaled(plan, {0.97, 0.96})},
                std::array{0.0, 0.012, 0.21, 0.222}));
  form.paint = darker(Paints::LEATHER, 0.3);
  // A band slightly larger than the case, so the line between lid and body lies on the surface and
  // not within it.
  form.add(loft({scaled(plan, {1.005, 1.008}), scaled(plan, {1.005, 1.008})}, std::array{0.138, 0.145}));
  // Eight corner pads, each centred inside the case so that only about 9 mm of it stand out.
  for (double x : {-1.0, 1.0})
    for (double z : {-1.0, 1.0})
      for (double y : {0.02, 0.2})
        form.add(cushion({0.075, 0.06, 0.075}, 0.5, form.sides(12), 6), at({x * 0.226, y, z * 0.137}));
  // The hoops pass 3 mm outside the front and back. Their outline is symmetric, so it needs no
  // mirroring before ACROSS_X as it does in strap.
  for (double x : {-0.14, 0.14})
    form.add(hoop(scaled(rounded({0.336, 0.226}, 0.012, 1), {1, 1}, {0, 0.111}), 0.03, 0.004),
             at({x, 0, 0}) * ACROSS_X);
  form.paint = Paints::BRASS;
  for (double x : {-0.14, 0.14}) form.box({0.045, 0.04, 0.008}, at({x, 0.14, 0.175}), 0.003);
  form.box({0.04, 0.03, 0.006}, at({0, 0.145, 0.168}), 0.002);
  form.paint = darker(Paints::LEATHER, 0.35);
  // Begins at 0.222, the height of the case's top, and has to follow if the loft above changes.
  grip(form, {-0.06, 0.222, 0}, {0.06, 0.222, 0}, {0, 0.034, 0}, 0.009);
}

// A suitcase, a bedroll, a bag and a kettle under one cord.
void luggage(Form& form) {
  // suitcase always builds at the origin, so it gets a form of its own that is then posed as a
  // whole. Passing on the detail keeps both equally fine, and the paint of the outer form is not
  // touched.
  Form inner(form.detail);
  suitcase(inner);
  form.add(inner, pose_at({-0.13, 0.0, 0.07}, {0, 4, 0}));
  form.paint = Paints::CANVAS_GREEN;
  sack(form, {0.26, 0.27, 0.42}, at({0.265, 0.135, 0}), 68, 0.5);
  Form bed(form.detail);
  bed.paint = Paints::BLANKET;
  // The roll's axis is put at height 0, so that the pose below turns it about its own middle.
  cloth_roll(bed, 0.62, 0.078, 0, 67);
  // The height of 0.3 is the suitcase's top at 0.222 plus the roll's radius of 0.078, so the
  // bedroll rests on it.
  form.add(bed, pose_at({-0.06, 0.3, -0.03}, {0, -3, 0}));
  form.paint = Paints::KHAKI;
  sack(form, {0.4, 0.2, 0.15}, at({-0.16, 0.1, -0.19}), 70, 0.55);
  form.paint = Paints::ROPE;
  for (double x : {-0.24, 0.05, 0.3}) {
    // Points are (z, y). The first outline goes over the suitcase, the bedroll and the small bag
    // behind them; the cord at x = 0.3 only goes around the large sack. They are fitted by hand,
    // so moving a piece of luggage means changing them too.
    const Polygon around = x < 0.2 ? Polygon{{-0.27, 0.02}, {0.245, 0.01}, {0.25, 0.2},
                                             {0.06, 0.375}, {-0.1, 0.375}, {-0.26, 0.2}}
                                   : Polygon{{-0.2, 0.01}, {0.2, 0.01},    {0.218, 0.14}, {0.18, 0.255},
                                             {0, 0.28},    {-0.18, 0.255}, {-0.218, 0.14}};
    Path path;
    // Raised by 3 mm: the lowest points are then at 0.013, and a cord of 8 mm radius stays above
    // the floor.
    for (const Vec2& p : around) path.push_back({x, p.y + 0.003, p.x});
    form.tube(path, 0.008, 6, true);
  }
}

void sleeping_bag(Form& form) {
  form.paint = Paints::BLANKET.colored("5f6a52");
  cloth_roll(form, 0.4, 0.125, 0.115, 68);
  // Has to come before the straps and the handle, whose numbers are those of the finished,
  // flattened roll. Its radius of 0.125 becomes about 0.113 in height and 0.16 in depth.
  form.place(scaled({1, 0.9, 1.28}));  // pressed flat under its straps
  for (double x : {-0.1, 0.1}) strap(form, x, scaled(circle(1, 18), {0.17, 0.119}, {0, 0.106}), 0.024);
  form.paint = Paints::WEBBING;
  // Runs from one strap to the other, at x = -0.1 and 0.1, just under their top.
  grip(form, {-0.1, 0.222, 0.03}, {0.1, 0.222, 0.03}, {0, 0.02, 0}, 0.007);
}

// A foot that stays stiff up to 10 cm, and the staff in it.
void flag_foot(Form& form, double x) {
  form.paint = Paints::IRON;
  // Laid flat by the turn, the plate of 12 mm is centred at 6 mm and so stands on the floor.
  form.slab(rounded({0.1, 0.1}, 0.02, 1), 0.012, Transform{rotation(Angles{-90, 0, 0}), {x, 0.006, 0}},
            0.002);
  // The socket ends at 0.1 and the staff begins at 0.09, so the staff stands 1 cm inside it.
  form.lathe({{0.026, 0.01}, {0.022, 0.04}, {0.022, 0.085}, {0.027, 0.088}, {0.027, 0.1}, {0, 0.1}},
             at({x, 0, 0}), 14);
  for (double dx : {-0.034, 0.034})
    for (double z : {-0.034, 0.034}) form.bolt(at({x + dx, 0.013, z}), 0.007);
}

void staff(Form& form, double x, double top) {
  form.paint = Paints::HANDLE;
  Path path;
  // A straight line in eight pieces, which gives the staff vertices along its whole height and not
  // just at its ends.
  for (int i = 0; i <= 8; ++i) path.push_back({x, lerp(0.09, top - 0.04, i / 8.0), 0});
  form.add(tube(path, std::vector<double>{0.0125}, {.sides = form.sides(10)}));
  form.paint = Paints::BRASS;
  // The knob's tip is exactly at top. It reaches down to top - 0.05 and so covers the end of the
  // staff at top - 0.04.
  form.lathe({{0, top},
              {0.006, top - 0.006},
              {0.016, top - 0.022},
              {0.01, top - 0.034},
              {0.018, top - 0.04},
              {0.018, top - 0.05},
              {0, top - 0.05}},
             at({x, 0, 0}), 12);
}

void flagpole(Form& form) {
  flag_foot(form, 0);
  staff(form, 0, 0.79);
  form.paint = Paints::ROPE;
  // The cord keeps just outside the staff's radius of 12.5 mm and ends below the knob.
  form.tube({{0.014, 0.14, 0.01}, {0.02, 0.4, 0.012}, {0.014, 0.73, 0.004}}, 0.0028, 4);
  form.paint = Paints::DARK;
  form.box({0.03, 0.008, 0.01}, at({0.016, 0.17, 0.012}), 0.002);
}

// The cloth hangs beside the staff; its stripes are the paint of its vertices.
void flag(Form& form, const Vec3& size, double low, double wave) {
  // low is the lower edge of the cloth at the staff. A flag 0.6 high with low = 0.24 leaves 0.3
  // for the cloth, after the 0.06 kept for the knob.
  const double x = -0.45 * size.x, wide = size.x * 0.93, high = size.y - 0.06 - low;
  flag_foot(form, x);
  staff(form, x, size.y);
  const int columns = form.full() ? 22 : 9;
  // Maps the cloth to space: u goes from the staff to the free end and v from top to bottom. Both
  // waves are zero at u = 0, so the cloth stays attached there, and the free end sinks by 5% of
  // the flag's height. Stripes and mark go through this same function, which is what keeps them
  // together.
  const auto cloth = [&](double u, double v) {
    const double out = std::pow(u, 0.7);
    return Vec3(x + 0.012 + u * wide * (1 - 0.03 * v), low + high * (1 - v) - 0.05 * size.y * u * u,
                wave * out * std::sin(8.5 * u + 1.3 * v) + 0.3 * wave * u * std::cos(5 * v));
  };
  // Three bands, the accent between sand and green.
  const char* bands[] = {"5f6d4c", "b8703d", "c9ba90"};
  for (int band = 0; band < 3; ++band) {
    form.paint = {&Stuff::BANNER, hex_color(bands[band]), 0, {}, 0.08};
    // Each band covers a third of v with the same number of columns, so the lower edge of one and
    // the upper edge of the next have the same points and no slit opens.
    form.add(
        sheet(columns, form.full() ? 4 : 2, [&](double u, double v) { return cloth(u, (band + v) / 3); }));
  }
  // The game's mark: three plates that leave a T between them.
  const Polygon plates[] = {{{-0.5, -0.87}, {0.5, -0.87}, {0.84, -0.27}, {-0.84, -0.27}},
                            {{-0.97, -0.05}, {-0.11, -0.05}, {-0.11, 0.87}, {-0.5, 0.87}},
                            {{0.11, -0.05}, {0.97, -0.05}, {0.5, 0.87}, {0.11, 0.87}}};
  // u spans the width and v the height of the cloth, so the ratio keeps the mark from being
  // stretched. For the small flag it is 0.3 / 0.446, or 0.67.
  const Vec2 reach = Vec2(high / wide, 1) * 0.34;
  for (int i = 0; i < 3; ++i) {
    form.paint = {&Stuff::EMBLEM, hex_color(i == 0 ? "e6dfc8" : i == 1 ? "d6cfb6" : "c4bda3"), 0, {}, 0.04};
    const Polygon& plate = plates[i];
    // The mark is laid on both sides. Without full detail its sheets have fewer steps than the
    // cloth and follow the wave less closely, so they need 14 mm of distance instead of 2.5 to
    // avoid being cut by it.
    for (double side : {1.0, -1.0}) {
      form.add(sheet(form.full() ? 6 : 2, form.full() ? 5 : 2, [&](double u, double v) {
        // Blends the four corners, which must be listed in order around the plate: u goes from 0
        // to 1 and from 3 to 2, v between those two edges. Since v grows downwards, negative y is
        // the upper part of the mark.
        const Vec2 at = Vec2(0.5) + reach * lerp(lerp(plate[0], plate[1], u), lerp(plate[3], plate[2], u), v);
        return cloth(at.x, at.y) + Vec3(0, 0, side * (form.full() ? 0.0025 : 0.014));
      }));
    }
  }
}

void small_flag(Form& form) {
  // The free corner sinks 30 mm below the lower edge, to 0.21.
  flag(form, {0.48, 0.6, 0.16}, 0.24, 0.045);
}

void large_flag(Form& form) {
  flag(form, {0.82, 1.05, 0.22}, 0.46, 0.08);
}

// Sits, with arms open; a patch on its belly and one ear mended.
void bear(Form& form) {
  const Paint fur{&Stuff::PLUSH, hex_color("a07a4c"), 0, {}, 0.18},
      light{&Stuff::PLUSH, hex_color("cdb084"), 0, {}, 0.1};
  // Uses the paint that is set when it is called, so the order of the groups below matters.
  const auto ball = [&](const Vec3& place, const Vec3& size, const Angles& turn = {}) {
    form.add(cushion(size, 0.95, form.sides(18), form.full() ? 10 : 5), pose_at(place, turn));
  };
  form.paint = fur;
  ball({0, 0.095, 0}, {0.15, 0.18, 0.13});
  ball({0, 0.235, 0.008}, {0.145, 0.13, 0.125});
  for (double side : {-1.0, 1.0}) {
    ball({side * 0.052, 0.295, 0}, {0.05, 0.052, 0.025});
    // A mirror image across x = 0 reverses turns about y and z but not those about x. So only the
    // last angle takes the sign of side, and the legs do the same with y.
    ball({side * 0.088, 0.135, 0.03}, {0.055, 0.115, 0.055}, {-28, 0, side * 42});
    ball({side * 0.06, 0.035, 0.075}, {0.062, 0.062, 0.125}, {0, side * 18, 0});
  }
  form.paint = light;
  ball({0, 0.215, 0.06}, {0.062, 0.05, 0.045});
  // Sits mostly inside the body and stands out about 5 mm in front, which makes it a patch.
  ball({0, 0.1, 0.028}, {0.1, 0.12, 0.085});
  for (double side : {-1.0, 1.0}) {
    ball({side * 0.052, 0.295, 0.008}, {0.03, 0.032, 0.018});
    ball({side * 0.079, 0.038, 0.134}, {0.045, 0.045, 0.014}, {0, side * 18, 0});
  }
  form.paint = Paints::RUBBER;
  ball({0, 0.226, 0.082}, {0.022, 0.015, 0.012});
  for (double side : {-1.0, 1.0}) ball({side * 0.03, 0.25, 0.063}, {0.014, 0.015, 0.01});
  // A scarf in the accent colour.
  form.paint = {&Stuff::CLOTH, Paints::ACCENT.color, 0, {}, 0.1};
  // The ring lies at 0.178, where the head's lower end at 0.17 and the body's top at 0.185
  // overlap, and hides their seam.
  Path neck;
  for (const Vec2& p : circle(1, form.full() ? 20 : 8))
    neck.push_back({0.056 * p.x, 0.178, 0.052 * p.y + 0.004});
  form.add(tube(neck, std::vector<double>{0.014}, {.sides = form.sides(8), .closed = true}));
  form.box({0.03, 0.075, 0.01}, pose_at({0.03, 0.145, 0.07}, {-12, 10, 14}), 0.003);
}

// Pairs each number with the function that builds it. The numbers run from 63 to 72 and none
// appears twice.
constexpr Decoration ALL[] = {
    {63, canteen},      {64, mess_tin}, {65, cooking_set}, {66, suitcase},   {67, luggage},
    {68, sleeping_bag}, {69, flagpole}, {70, small_flag},  {71, large_flag}, {72, bear},
};

}  // namespace

// Returns a view and not a copy. It stays valid because ALL lives as long as the program.
std::span<const Decoration> personal_decorations() {
  return ALL;
}

}  // namespace tess
