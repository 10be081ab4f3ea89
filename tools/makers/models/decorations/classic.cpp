// What vehicles have carried since the first ones.

#include "models/decorations/decorations.hpp"
#include "models/running_gear/running_gear.hpp"

namespace tess {

namespace {

// The foot of an aerial; the rod stands in its socket.
void aerial_foot(Form& form) {
  form.paint = Paints::OLIVE;
  // The profile starts and ends on the axis, which closes the solid and makes it face outward.
  form.lathe({{0, 0},
              {0.082, 0},
              {0.085, 0.004},
              {0.085, 0.02},
              {0.08, 0.025},
              {0.058, 0.03},
              {0.048, 0.062},
              {0, 0.062}},
             {}, 24);
  form.paint = Paints::RUBBER;
  // This profile never reaches the axis, so its direction counts: going up, its right side is the
  // outer one. It starts at 0.06, just inside the foot that ends at 0.062, so no gap shows.
  // Alternating radii make the folds.
  form.lathe({{0.044, 0.06},
              {0.046, 0.068},
              {0.033, 0.076},
              {0.037, 0.086},
              {0.028, 0.094},
              {0.031, 0.104},
              {0.022, 0.112},
              {0.02, 0.12}},
             {}, 16);
  form.paint = Paints::STEEL;
  Path spring;
  for (int i = 0; i <= 50; ++i) {
    // Five turns of ten steps each, rising 0.046 in all. That is 0.0092 for each turn, just over
    // the 0.009 that the wire is thick, so the turns lie close without cutting into each other.
    const double angle = TAU * 5 * i / 50.0;
    spring.push_back({0.019 * std::cos(angle), 0.116 + 0.046 * i / 50, 0.019 * std::sin(angle)});
  }
  if (form.full()) form.tube(spring, 0.0045, 6);
  // The core stays at 0.013 within the spring, whose inner side is at 0.0145. At the top the
  // profile turns back down at radius 0.008, from 0.19 to 0.176, and leaves the socket for the
  // rod.
  form.lathe({{0, 0.116},
              {0.013, 0.116},
              {0.013, 0.158},
              {0.022, 0.16},
              {0.022, 0.17},
              {0.013, 0.176},
              {0.013, 0.19},
              {0.008, 0.19},
              {0.008, 0.176},
              {0, 0.176}},
             {}, 12);
  for (int i = 0; i < 4; ++i) {
    const double angle = PI / 4 + i * PI / 2;
    form.bolt(at({0.07 * std::cos(angle), 0.025, 0.07 * std::sin(angle)}), 0.009);
  }
}

void spare_track(Form& form) {
  track_strip(form, 0, 5, {1.08, 0.22, 0.24});
}

void log(Form& form) {
  trunk(form, 1.24, 0.112, at({0, 0.112, 0}), 3);
  // A strap of 14 straight pieces comes closest to the log in the middle of each piece, at 0.117 ×
  // cos(π / 14) = 0.114. That still clears the radius of 0.112; fewer sides or a tighter circle
  // could sink into the wood.
  for (double x : {-0.36, 0.35}) strap(form, x, scaled(circle(0.117, 14), {1, 1}, {0, 0.112}), 0.034);
}

// Two loops beside each other, with an eye at either end.
void tow_cable(Form& form) {
  const double y = 0.042;
  form.paint = Paints::IRON;
  // The outer loop is open on the left. Both ends stop at x = −0.33, inside the steel sleeves that
  // run from −0.42 to −0.31 and hide them.
  const Vec3 through[] = {{-0.33, y, -0.085}, {-0.12, y, -0.1}, {0.2, y, -0.1},
                          {0.42, y, -0.085},  {0.5, y, 0},      {0.42, y, 0.085},
                          {0.2, y, 0.1},      {-0.12, y, 0.1},  {-0.33, y, 0.085}};
  wire_rope(form, curve(through, form.full() ? 12 : 4), 0.021);
  const Vec3 inner[] = {
      {-0.35, y + 0.01, -0.03}, {0, y + 0.005, -0.045}, {0.25, y, -0.04},       {0.31, y, 0},
      {0.25, y, 0.04},          {0, y + 0.005, 0.045},  {-0.35, y + 0.01, 0.03}};
  wire_rope(form, curve(inner, form.full() ? 12 : 3), 0.021);
  for (double z : {-0.085, 0.085}) {
    form.paint = Paints::STEEL;
    form.rod({-0.42, y, z}, {-0.31, y, z}, 0.028, 10);
    form.paint = Paints::DARK;
    Path eye;
    // The eye's near side is at −0.5 + 0.075 = −0.425, so its thickness of 0.017 to either side
    // runs into the sleeve that starts at −0.42.
    for (const Vec2& p : circle(1, 14)) eye.push_back({-0.5 + 0.075 * p.x, y, z * 0.98 + 0.042 * p.y});
    form.tube(eye, 0.017, 8, true);
  }
  form.paint = Paints::OLIVE;
  for (double x : {-0.16, 0.14}) {
    // The ropes reach up to 0.042 + 0.021 = 0.063 and the plate begins at 0.066, so it lies just
    // over them. Its upper side is at 0.08, where the bolts sit.
    form.box({0.05, 0.014, 0.27}, at({x, 0.073, 0}), 0.004);
    for (double z : {-0.066, 0.066}) form.bolt(at({x, 0.08, z}), 0.011);
  }
}

void canvas(Form& form) {
  form.paint = Paints::CANVAS_SAND;
  cloth_roll(form, 0.66, 0.119, 0.122, 4);
  for (double x : {-0.18, 0.17}) strap(form, x, scaled(circle(0.124, 16), {1, 1}, {0, 0.122}));
}

void pack(Form& form) {
  form.paint = Paints::KHAKI;
  backpack(form, {0.43, 0.42, 0.27});
}

void crate(Form& form) {
  const Vec3 size(0.78, 0.31, 0.43);
  form.paint = Paints::BOARDS;
  wooden_chest(form, size, 3);
  form.paint = Paints::IRON;
  for (double x : {-0.3, 0.3}) {
    // z is only a side here, −1 or 1: it places the iron strip on the front or back and turns the
    // bolts by 90 degrees either way to face outwards.
    for (double z : {-1.0, 1.0}) {
      form.box({0.036, 0.285, 0.006}, at({x, 0.145, z * 0.207}), 0.002);
      for (double y : {0.04, 0.14, 0.24}) form.bolt(pose_at({x, y, z * 0.21}, {z * 90, 0, 0}), 0.007);
    }
    form.box({0.036, 0.006, 0.43}, at({x, 0.311, 0}), 0.002);
  }
  for (double x : {-0.12, 0.12}) clasp(form, {x, 0.25, 0.203}, 0.06);
  form.paint = Paints::ROPE;
  for (double side : {-1.0, 1.0}) {
    const double x = side * 0.385;
    if (form.full()) grip(form, {x, 0.19, -0.08}, {x, 0.19, 0.08}, {side * 0.012, -0.06, 0}, 0.009);
  }
}

void toolbox(Form& form) {
  form.paint = Paints::GREEN;
  form.box({0.585, 0.16, 0.32}, at({0, 0.08, 0}), 0.008);
  form.box({0.6, 0.045, 0.335}, at({0, 0.185, 0}), 0.01);
  for (double z : {-0.09, 0.09}) form.box({0.5, 0.012, 0.03}, at({0, 0.21, z}), 0.005);
  for (double x : {-0.2, 0.2}) {
    clasp(form, {x, 0.165, 0.163}, 0.055);
    form.paint = Paints::STEEL;
    form.rod({x - 0.04, 0.163, -0.166}, {x + 0.04, 0.163, -0.166}, 0.009, 8);
    // Back to green for the second round, since the steel of the hinge would otherwise still be
    // set when the next clasp is made.
    form.paint = Paints::GREEN;
  }
  form.paint = Paints::DARK;
  grip(form, {-0.1, 0.206, 0}, {0.1, 0.206, 0}, {0, 0.042, 0}, 0.009);
  for (double x : {-0.1, 0.1}) form.box({0.03, 0.01, 0.04}, at({x, 0.21, 0}), 0.003);
}

void spare_wheel(Form& form) {
  // A form of its own, so that repainting and laying the wheel down touch nothing that `form`
  // already holds.
  Form wheel(form.detail);
  road_wheel(wheel, "RW01", false);
  const Color paint = Paints::OLIVE.color;
  wheel.repaint(Stuff::PAINTED,
                [&](const Color& own) { return lerp(own, own * paint, own.a).with_alpha(1); });
  // A quarter turn around z lays the wheel flat, with its axle upright.
  form.add(wheel, pose_at({0, 0.145, 0}, {0, 0, 90}));
  form.paint = Paints::IRON;
  // Six sides make this a hexagonal nut rather than a round one.
  form.lathe({{0, 0.3}, {0.02, 0.3}, {0.02, 0.318}, {0.035, 0.32}, {0.035, 0.335}, {0, 0.335}}, {}, 6);
  form.box({0.24, 0.012, 0.045}, at({0, 0.3, 0}), 0.003);
}

// Shovel, axe and crowbar in their clamps.
void pioneer_tools(Form& form) {
  form.paint = Paints::OLIVE;
  for (double x : {-0.27, 0.16}) {
    form.box({0.045, 0.012, 0.4}, at({x, 0.006, 0}), 0.003);
    // The clamps stand where the tools lie: the shovel at −0.105, the axe at 0.06 and the crowbar
    // at 0.165. Move a tool and its clamp together.
    for (double z : {-0.105, 0.06, 0.165}) {
      // The two jaws are 0.056 apart and 0.012 thick, which leaves 0.044 between them for a
      // handle; the third box closes them on top.
      form.box({0.042, 0.05, 0.012}, at({x, 0.032, z - 0.028}), 0.003);
      form.box({0.042, 0.05, 0.012}, at({x, 0.032, z + 0.028}), 0.003);
      form.box({0.03, 0.01, 0.075}, at({x, 0.082, z}), 0.003);
    }
  }
  shovel(form, 1.0, at({0.01, 0.055, -0.105}));
  axe(form, 0.74, pose_at({-0.12, 0.055, 0.06}, {0, 0, 0}));
  form.paint = Paints::DARK;
  const Vec3 bar[] = {{-0.5, 0.075, 0.165},
                      {-0.46, 0.055, 0.165},
                      {0.36, 0.055, 0.165},
                      {0.44, 0.062, 0.165},
                      {0.48, 0.092, 0.165}};
  form.tube(Path(std::begin(bar), std::end(bar)), 0.013, 6);
}

void drum(Form& form) {
  form.paint = Paints::OLIVE;
  // Built standing on its own and then raised as a whole, so its middle is 0.236 high, the same
  // height that the straps are shifted to.
  Form barrel(form.detail);
  barrel.paint = Paints::OLIVE;
  oil_drum(barrel, 0.74, 0.208);
  form.add(barrel, at({0, 0.236, 0}));
  for (double x : {-0.25, 0.25}) {
    form.paint = Paints::IRON;
    // The hollow follows the drum, whose lowest point is at 0.236 − 0.208 = 0.028, slightly below
    // the 0.03 in the middle of the cradle, so it rests without a gap. A new radius or height
    // needs a new outline.
    const Polygon cradle{{-0.23, 0}, {0.23, 0},     {0.23, 0.1},   {0.19, 0.13}, {0.13, 0.07},
                         {0, 0.03},  {-0.13, 0.07}, {-0.19, 0.13}, {-0.23, 0.1}};
    form.slab(cradle, 0.045, at({x, 0, 0}) * ACROSS_X, 0.003);
    strap(form, x, scaled(circle(0.211, 20), {1, 1}, {0, 0.236}), 0.032);
  }
}

void net(Form& form) {
  folded_net(form, {1.14, 0.12, 0.83}, 5);
}

// Each number belongs to one decoration and is paired with its builder here.
constexpr Decoration ALL[] = {
    {1, aerial_foot}, {2, spare_track}, {3, log},         {4, tow_cable},      {5, canvas}, {6, pack},
    {7, crate},       {8, toolbox},     {9, spare_wheel}, {10, pioneer_tools}, {11, drum},  {12, net},
};

}  // namespace

std::span<const Decoration> classic_decorations() {
  return ALL;
}

}  // namespace tess
