// Long marches, deep rivers, and everything strapped to the outside.

#include "models/decorations/decorations.hpp"
#include "models/running_gear/running_gear.hpp"

namespace tess {

namespace {

// The log and its two bands share one axis height, 0.17, written separately in the trunk, the
// hoops and the buckles. Change one and the others must follow, or the bands leave the wood.
void unditching_log(Form& form) {
  trunk(form, 1.94, 0.158, at({0, 0.17, 0}), 8);
  form.paint = Paints::IRON;
  for (double x : {-0.62, 0.62}) {
    form.add(hoop(scaled(circle(0.163, 18), {1, 1}, {0, 0.17}), 0.05, 0.006), at({x, 0, 0}) * ACROSS_X);
    // The buckle is 0.03 deep around z = 0.175, so its face ends at 0.19, which is where the bolt
    // is seated.
    form.box({0.05, 0.05, 0.03}, at({x, 0.17, 0.175}), 0.003);
    form.bolt(pose_at({x, 0.17, 0.19}, {90, 0, 0}), 0.012);
  }
}

void twin_drums(Form& form) {
  for (double side : {-1.0, 1.0}) {
    // Each drum is built about its own origin in a separate Form of the same detail, so a single
    // add places the whole drum and its paint stays apart from the paint of the cradles.
    Form drum(form.detail);
    drum.paint = side < 0 ? Paints::OLIVE : darker(Paints::OLIVE, 0.08);
    oil_drum(drum, 0.78, 0.235);
    form.add(drum, at({side * 0.41, 0.285, 0}));
    for (double x : {-0.25, 0.25}) {
      // Cradles and bands are spaced from the middle of their own drum: -0.41 - 0.25 = -0.66 and
      // -0.16 on one side, 0.16 and 0.66 on the other.
      const double place = side * 0.41 + x;
      form.paint = Paints::IRON;
      // The upper edge dips to 0.045 in the middle, just under the drum, whose lowest line is
      // 0.285 - 0.235 = 0.05. The horns at either side keep the drum from rolling.
      const Polygon arm{{-0.24, 0}, {0.24, 0},     {0.24, 0.12}, {0.2, 0.15},  {0.14, 0.08},
                        {0, 0.045}, {-0.14, 0.08}, {-0.2, 0.15}, {-0.24, 0.12}};
      form.slab(arm, 0.035, at({place, 0, 0}) * ACROSS_X, 0.003);
      form.add(hoop(scaled(circle(0.238, 22), {1, 1}, {0, 0.285}), 0.035, 0.005),
               at({place, 0, 0}) * ACROSS_X);
      // The band's top is at 0.285 + 0.238 = 0.523, so a block from 0.515 to 0.545 straddles it
      // like a tensioner.
      form.box({0.05, 0.03, 0.05}, at({place, 0.53, 0}), 0.003);
    }
  }
  form.paint = Paints::IRON;
  // Two rails run under all four cradles and tie them together: they reach x = ±0.75, past the
  // outermost cradles at ±0.66.
  for (double z : {-0.2, 0.2}) form.box({1.5, 0.03, 0.03}, at({0, 0.016, z}), 0.002);
}

// A wading tube with a flange at its foot, and its shorter upper part beside it.
void snorkel(Form& form) {
  form.paint = Paints::GREEN;
  // Points are radius and place along the axis, which ALONG_X lays down along x. The profile runs
  // up the outside, turns in at 0.56 and goes back to 0.46 before it meets the axis, which leaves
  // a mouth 10 cm deep. The other end stays open here, because the profile starts at radius 0.082
  // and not at 0.
  form.lathe({{0.082, -0.56},
              {0.1, -0.56},
              {0.1, -0.535},
              {0.086, -0.53},
              {0.086, -0.2},
              {0.092, -0.195},
              {0.092, -0.17},
              {0.086, -0.165},
              {0.086, 0.2},
              {0.092, 0.205},
              {0.092, 0.23},
              {0.086, 0.235},
              {0.086, 0.53},
              {0.1, 0.535},
              {0.1, 0.56},
              {0.08, 0.56},
              {0.08, 0.46},
              {0, 0.46}},
             at({0, 0.105, -0.04}) * ALONG_X, 24);
  form.paint = Paints::DARK;
  // A dark, shallow cone closes the end left open by the profile above, so that end reads as a
  // hollow too.
  form.lathe({{0.083, -0.56}, {0.079, -0.5}, {0, -0.5}}, at({0, 0.105, -0.04}) * ALONG_X, 20);
  // Eight bolts, 45 degrees apart, sit on a circle of 0.093, between the bore of 0.082 and the
  // flange's rim of 0.1. They take only the basis of ALONG_X, since each one needs its own
  // position.
  for (int i = 0; i < 8; ++i) {
    const double angle = TAU * i / 8;
    for (double end : {-0.565, 0.565})
      form.bolt(Transform{ALONG_X.basis,
                          Vec3(end, 0.105 + 0.093 * std::cos(angle), -0.04 + 0.093 * std::sin(angle))},
                0.0065);
  }
  form.paint = darker(Paints::GREEN, -0.08);
  // This part lies higher and further forward. The axes are about 0.156 apart and the plain radii
  // add up to 0.136, so the two tubes run clear of each other by 2 cm.
  form.lathe({{0, -0.4}, {0.05, -0.4}, {0.05, 0.34}, {0.07, 0.36}, {0.074, 0.42}, {0.055, 0.44}, {0, 0.44}},
             at({0.05, 0.21, 0.075}) * ALONG_X, 18);
  form.paint = Paints::IRON;
  for (double x : {-0.33, 0.3}) {
    form.box({0.04, 0.025, 0.27}, at({x, 0.0125, 0}), 0.003);
    // ACROSS_X turns a profile's first coordinate into minus z. That is why the tube at z = -0.04
    // needs a band shifted by +0.04, and the one at z = 0.075 a band shifted by -0.075.
    form.add(hoop(scaled(circle(0.09, 18), {1, 1}, {0.04, 0.105}), 0.03, 0.005), at({x, 0, 0}) * ACROSS_X);
    form.add(hoop(scaled(circle(0.054, 14), {1, 1}, {-0.075, 0.21}), 0.03, 0.005), at({x, 0, 0}) * ACROSS_X);
    form.box({0.03, 0.16, 0.012}, at({x, 0.09, 0.1}), 0.002);
  }
}

void tarpaulin(Form& form) {
  form.paint = Paints::CANVAS_GREEN;
  cloth_roll(form, 0.95, 0.162, 0.166, 12);
  for (double x : {-0.33, 0.0, 0.34}) {
    form.paint = Paints::ROPE;
    // Each lashing is two turns, 14 mm to either side of its place. The small share of p.x in the
    // x coordinate leans the loop by up to 1.7 mm, so the rope doesn't look machined.
    for (double beside : {-0.014, 0.014}) {
      Path around;
      for (const Vec2& p : circle(0.172, form.full() ? 22 : 8))
        around.push_back({x + beside + 0.01 * p.x, 0.166 + p.x, p.y});
      rope(form, around, 0.0075, true);
    }
    // The knot sits where the turns pass over the top, near 0.166 + 0.172 = 0.338. The far model
    // goes without it.
    if (form.full()) form.add(cushion({0.05, 0.03, 0.05}, 0.8, 10, 6), at({x, 0.342, 0.02}));
  }
}

// A pressed bin with a domed lid, ribs and toggles.
void turret_bin(Form& form) {
  form.paint = Paints::GREEN;
  const Polygon side{
      {-0.2, 0}, {0.13, 0}, {0.2, 0.07}, {0.2, 0.3}, {-0.2, 0.3}};  // as seen from +x, z to the left
  // The outline is written with z as its first coordinate, while ACROSS_X would negate it.
  // Mirroring first cancels that, so the sloped lower edge ends up at +z, the side with the ribs
  // and clasps.
  form.slab(scaled(side, {-1, 1}), 0.62, ACROSS_X, 0.008);
  const Polygon lid{{-0.205, 0.3}, {0.205, 0.3},   {0.205, 0.34},
                    {0.15, 0.375}, {-0.17, 0.375}, {-0.205, 0.35}};
  form.slab(scaled(lid, {-1, 1}), 0.635, ACROSS_X, 0.008);
  for (double x : {-0.2, 0.0, 0.2}) {
    // The ribs span 0.075 to 0.295, starting just above the slope, which ends at 0.07.
    form.box({0.03, 0.22, 0.01}, at({x, 0.185, 0.203}), 0.004);
    form.box({0.03, 0.01, 0.28}, at({x, 0.378, 0}), 0.004);
  }
  for (double x : {-0.1, 0.1}) clasp(form, {x, 0.285, 0.2}, 0.065);
  form.paint = Paints::STEEL;
  // Hinges go on the back, at -z, opposite the clasps.
  for (double x : {-0.2, 0.2}) form.rod({x - 0.05, 0.318, -0.208}, {x + 0.05, 0.318, -0.208}, 0.009, 8);
  form.paint = Paints::DARK;
  for (double side_x : {-1.0, 1.0})
    grip(form, {side_x * 0.31, 0.2, -0.06}, {side_x * 0.31, 0.2, 0.06}, {side_x * 0.02, -0.03, 0}, 0.007);
}

void long_bin(Form& form) {
  form.paint = Paints::OLIVE;
  form.box({1.1, 0.2, 0.29}, at({0, 0.1, 0}), 0.006);
  // The lid's underside is at 0.2045 and the body ends at 0.2, which leaves a thin seam. The
  // clasps in front and the hinge rods behind are set at that height.
  form.box({1.12, 0.035, 0.31}, at({0, 0.222, 0}), 0.008);
  for (double x : {-0.36, 0.0, 0.36}) {
    form.box({0.3, 0.1, 0.006}, at({x, 0.095, 0.146}), 0.003);
    form.box({0.28, 0.006, 0.22}, at({x, 0.242, 0}), 0.003);
  }
  for (double x : {-0.4, 0.0, 0.4}) clasp(form, {x, 0.2, 0.148}, 0.055);
  form.paint = Paints::STEEL;
  for (double x : {-0.4, 0.0, 0.4}) form.rod({x - 0.05, 0.204, -0.15}, {x + 0.05, 0.204, -0.15}, 0.009, 8);
  form.paint = Paints::IRON;
  // The skids reach down to -0.015, so the lowest point of this model lies below the bin's own
  // floor at y = 0.
  for (double x : {-0.45, 0.45}) form.box({0.05, 0.02, 0.32}, at({x, -0.005, 0}), 0.003);
}

void spare_tracks(Form& form) {
  track_strip(form, 1, 7, {1.4, 0.22, 0.61});
}

// A canister for long things, with a hinged cap.
void tube_case(Form& form) {
  form.paint = Paints::OLIVE;
  form.lathe({{0, -0.37},
              {0.1, -0.37},
              {0.114, -0.355},
              {0.114, -0.16},
              {0.12, -0.15},
              {0.12, -0.13},
              {0.114, -0.12},
              {0.114, 0.12},
              {0.12, 0.13},
              {0.12, 0.15},
              {0.114, 0.16},
              {0.114, 0.255},
              {0.125, 0.26},
              {0.125, 0.35},
              {0.112, 0.37},
              {0, 0.375}},
             at({0, 0.135, 0}) * ALONG_X, 26);
  form.paint = Paints::STEEL;
  // The hinge and, below it, the latch both straddle x = 0.255 to 0.26, where the tube widens from
  // 0.114 into the cap's 0.125. Move them together with that step in the profile.
  form.box({0.08, 0.014, 0.03}, at({0.25, 0.262, 0}), 0.003);
  form.box({0.06, 0.03, 0.014}, at({0.25, 0.135, 0.126}), 0.003);
  form.paint = Paints::IRON;
  for (double x : {-0.24, 0.2}) {
    // The feet are 0.03 high and the tube's underside is at 0.135 - 0.114 = 0.021, so the tube
    // sinks 9 mm into them and no gap shows.
    form.box({0.045, 0.03, 0.22}, at({x, 0.015, 0}), 0.003);
    form.add(hoop(scaled(circle(0.117, 20), {1, 1}, {0, 0.135}), 0.03, 0.004), at({x, 0, 0}) * ACROSS_X);
  }
  form.paint = Paints::DARK;
  grip(form, {-0.09, 0.25, 0}, {0.09, 0.25, 0}, {0, 0.03, 0}, 0.006);
}

void coiled_cable(Form& form) {
  form.paint = Paints::IRON;
  Path coil;
  const int steps = form.full() ? 210 : 30;
  for (int i = 0; i <= steps; ++i) {
    // As t goes from 0 to 1 the cable makes 3.05 turns and shrinks to 1 - 0.42 = 0.58 of its
    // width, from 0.285 to about 0.165 along x. The ripple in height is multiplied by t, so the
    // outer end lies flat and the inner turns wander.
    const double t = double(i) / steps, angle = TAU * 3.05 * t + 0.6, out = 1 - 0.14 * 3 * t;
    coil.push_back({0.285 * out * std::cos(angle), 0.026 + 0.012 * std::sin(2 * angle) * t,
                    0.225 * out * std::sin(angle)});
  }
  wire_rope(form, coil, 0.0175);
  for (const Vec3& end : {coil.front(), coil.back()}) {
    form.paint = Paints::DARK;
    const bool first = end == coil.front();
    // Both directions point away from the coil. Taking them over three steps evens out the bend at
    // the end; it needs at least four points, and even the far model has 31.
    const Vec3 out = normalized(first ? coil[0] - coil[3] : coil[coil.size() - 1] - coil[coil.size() - 4]);
    form.paint = Paints::STEEL;
    form.rod(end - out * 0.03, end + out * 0.05, 0.023, 10);
    form.paint = Paints::DARK;
    // The eye is 0.052 long to each side of its centre, so at a distance of 0.1 its near edge is
    // at 0.048, just inside the sleeve that ends at 0.05.
    const Transform eye{facing(out), end + out * 0.1};
    Path ring;
    for (const Vec2& p : circle(1, 14)) ring.push_back(eye * Vec3(0.03 * p.x, 0, 0.052 * p.y));
    form.tube(ring, 0.013, 8, true);
  }
  form.paint = Paints::WEBBING;
  // Each tie is centred between the inner and outer turns and turned by its own angle, so its long
  // side crosses the cable. Angles takes degrees, hence the conversion.
  for (double angle : {0.4, 2.6, 4.6}) {
    const Vec3 middle(0.235 * std::cos(angle), 0.034, 0.185 * std::sin(angle));
    form.add(hoop(rounded({0.125, 0.062}, 0.02, 3), 0.025, 0.004),
             Transform{rotation(Angles{0, degrees(-angle), 0}), middle});
  }
}

// A rubberised bag, rolled shut at its top.
void dry_bag(Form& form) {
  form.paint = Paints::CANVAS_DARK.colored("5b6348");
  // The bag is stacked from overlapping pieces: a full body, a narrow neck set into its top, and
  // the rolled closure above that. Changing the body's height means moving the other two.
  sack(form, {0.37, 0.39, 0.33}, at({0, 0.19, 0}), 21, 0.5);
  sack(form, {0.34, 0.09, 0.12}, at({0, 0.385, 0}), 22, 0.6);
  form.paint = Paints::RUBBER;
  form.add(cushion({0.36, 0.05, 0.075}, 0.6, form.sides(14), 6), at({0, 0.43, 0}));
  form.paint = Paints::WEBBING;
  for (double x : {-0.1, 0.1})
    form.add(hoop(scaled(rounded({0.345, 0.39}, 0.1, 3), {1, 1}, {0, 0.195}), 0.028, 0.005),
             at({x, 0, 0}) * ACROSS_X);
  form.paint = Paints::DARK;
  for (double x : {-0.1, 0.1}) form.box({0.045, 0.035, 0.014}, at({x, 0.27, 0.175}), 0.003);
  grip(form, {-0.07, 0.44, 0}, {0.07, 0.44, 0}, {0, 0.02, 0}, 0.007);
}

// The number decides which kind a model is saved as; the order of the entries has no effect on
// that.
constexpr Decoration ALL[] = {
    {23, unditching_log}, {24, twin_drums},   {25, snorkel},   {26, tarpaulin},    {27, turret_bin},
    {28, long_bin},       {29, spare_tracks}, {30, tube_case}, {31, coiled_cable}, {32, dry_bag},
};

}  // namespace

std::span<const Decoration> cold_war_decorations() {
  return ALL;
}

}  // namespace tess
