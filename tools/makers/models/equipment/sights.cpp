// Gun sights: heads on the roof that look along −z. Their enamel takes the paint of the
// vehicle; the node "SightEye" stands before the window that the gunner looks through.

#include "engine/core/text.hpp"
#include "kit/model_file.hpp"
#include "models/models.hpp"
#include "models/paints.hpp"

namespace tess {

namespace {

// Models twelve gun sights from code and writes each at three levels of detail. make_sights goes
// through SIGHTS, lets the entry's function draw into a Form in metres and gets back the point
// where the eye stands. It then measures the form, shades it, fills it into a unit box and
// converts the eye in the same way before saving. The sight functions share helpers for windows,
// lenses, flanges, bolts and housings; these leave form.paint changed, so the paint has to be set
// again before drawing anything else after them.
const Finish ENAMEL{"Sight enamel", 0.27, 0.72, 4, hex_color("777d63")};
const Finish STEEL{"Sight steel", 0.55, 0.5, 4};
const Finish BLACK{"Sight recess", 0.1, 0.85, 4};
// Shared by all the glass paints below, which differ in colour alone.
const Finish COATED{"Sight glass", 0.55, 0.12, 1};
const Paint PAINT{&ENAMEL, {1, 1, 1}, 0, {}, 0.04};
const Paint BARE{&STEEL, hex_color("8f8f86"), 0.4, hex_color("c2c1b7")};
const Paint DARK{&BLACK, hex_color("2a2c2a"), 0.4, hex_color("4a4c47")};
const Paint GLASS{&COATED, hex_color("3d6068"), 0, {}, 0};
const Paint NIGHT{&COATED, hex_color("53284a"), 0, {}, 0};  // the bloom of a large objective
const Paint GERMANIUM{&COATED, hex_color("a5763f"), 0, {}, 0};
const Paint FILTER{&COATED, hex_color("3a1a18"), 0, {}, 0};  // lets only warmth through

// A lathe profile's height h ends up h metres ahead, at z = -h; negative heights lie behind the
// origin.
const Transform AHEAD = pose_at({}, {-90, 0, 0});  // what stood up now looks along −z

// A pane behind a frame, at the front of a wall that looks along −z.
void window(Form& form, const Vec3& middle, const Vec2& size, const Paint& glass, double hood = 0.018) {
  form.paint = PAINT;
  const Polygon pane = rounded(size, 0.008, 1);
  // The frame reaches 3 mm into the wall so that no gap shows. With a hood of 0.018 it runs from 3
  // mm behind `middle` to 15 mm ahead of it.
  form.add(hoop(pane, hood, 0.012), at(middle - Vec3(0, 0, hood / 2 - 0.003)));
  form.paint = glass;
  // The pane sits just ahead of the wall, deep within the frame.
  form.add(slab(pane, 0.004), at(middle - Vec3(0, 0, 0.003)));
}

void lens(Form& form, const Vec3& middle, double radius, const Paint& glass, double hood = 0.03) {
  form.paint = PAINT;
  // The profile goes around the section of a ring and returns to its first point. The ring is 1.22
  // times as wide as the glass, and its front edge is bevelled over the last 15% of the hood.
  form.lathe({{radius * 0.98, 0},
              {radius * 1.22, 0},
              {radius * 1.22, hood * 0.85},
              {radius * 1.14, hood},
              {radius, hood},
              {radius * 0.98, 0}},
             at(middle) * AHEAD, 22);
  form.paint = glass;
  // Bulges towards the front but stays inside the ring. With a hood of 0.03 the glass is 13.5 mm
  // ahead in the middle and 3.6 mm at its edge, while the ring ends at 30 mm.
  form.lathe({{0, hood * 0.45}, {radius * 0.6, hood * 0.36}, {radius, hood * 0.12}, {radius, 0}, {0, 0}},
             at(middle) * AHEAD, 22);
}

// The ring that is bolted to the roof.
void flange(Form& form, const Vec2& radii, double height, int bolts) {
  form.paint = PAINT;
  // A unit circle stretched by `radii`, so the flange may be an ellipse; the number of sides is
  // asked from the form, which knows the level of detail.
  const Polygon rim = circle(1, form.sides(28));
  form.add(loft({scaled(rim, radii), scaled(rim, radii), scaled(rim, radii * 0.94)},
                std::array{0.0, height * 0.7, height}));
  form.paint = BARE;
  for (int i = 0; i < bolts; ++i) {
    // Half a step of offset: eight bolts start at 22.5 degrees and go on at 67.5, so none lies
    // straight ahead or straight to the side.
    const double angle = TAU * (i + 0.5) / bolts;
    // At 0.86 of the radii the bolts stand on the flat top, which ends at 0.94.
    form.bolt(at({0.86 * radii.x * std::cos(angle), height, 0.86 * radii.y * std::sin(angle)}), 0.0075);
  }
}

// `size` is the distance between the bolts, not the size of the plate: {0.3, 0.29} puts them at x
// = ±0.15 and at ±0.145 around `z`.
void bolts_on_top(Form& form, const Vec2& size, double y, double z = 0) {
  form.paint = BARE;
  for (double x : {-0.5, 0.5})
    for (double deep : {-0.5, 0.5}) form.bolt(at({x * size.x, y, z + deep * size.y}), 0.007);
}

// A housing with a sloped brow: the outline is its side, −z to the left.
void housing(Form& form, double width, const Polygon& side, double x = 0, double bevel = 0.01) {
  form.paint = PAINT;
  // Seen from −x, −z lies to the left.
  form.slab(side, width, at({x, 0, 0}) * Transform{rotation(Angles{0, -90, 0}), {}}, bevel);
}

// Twin objectives under one visor.
Vec3 german_optic(Form& form) {
  flange(form, {0.15, 0.17}, 0.03, 8);
  housing(form, 0.24,
          {{-0.12, 0.025}, {0.13, 0.025}, {0.13, 0.13}, {0.08, 0.185}, {-0.1, 0.2}, {-0.12, 0.18}});
  // Set 2 mm behind the housing's front at z = -0.12, so the backs of the rings are buried in the
  // wall.
  for (double x : {-0.062, 0.062}) lens(form, {x, 0.108, -0.118}, 0.038, GLASS, 0.035);
  form.paint = PAINT;
  form.box({0.27, 0.012, 0.1}, pose_at({0, 0.212, -0.11}, {-6, 0, 0}), 0.004);
  bolts_on_top(form, {0.17, 0.1}, 0.198, 0.02);
  // Before the right-hand objective. Its ring ends at z = -0.118 - 0.035 = -0.153, which leaves
  // the eye 17 mm clear of it.
  return {0.062, 0.108, -0.17};
}

// A turning drum with a tilting head and its flap.
Vec3 soviet_optic(Form& form) {
  flange(form, {0.14, 0.165}, 0.03, 8);
  form.paint = PAINT;
  // Rises to 0.095 while the head starts at 0.085, so the two overlap and no slit opens.
  form.lathe({{0.115, 0.025}, {0.115, 0.08}, {0.105, 0.095}, {0, 0.095}}, {}, 24);
  housing(form, 0.17,
          {{-0.085, 0.085}, {0.08, 0.085}, {0.08, 0.26}, {0.04, 0.3}, {-0.06, 0.3}, {-0.085, 0.275}});
  window(form, {0, 0.205, -0.085}, {0.12, 0.09}, GLASS);
  form.paint = PAINT;
  form.box({0.16, 0.012, 0.09}, pose_at({0, 0.318, -0.11}, {18, 0, 0}), 0.004);  // the flap, folded up
  form.paint = BARE;
  form.rod({-0.09, 0.303, -0.07}, {0.09, 0.303, -0.07}, 0.007, 8);
  // The roll has the opposite sign to x, so that on both sides the knob's axis points outwards.
  for (double x : {-1.0, 1.0})
    form.lathe({{0, 0.014}, {0.022, 0.014}, {0.026, 0.008}, {0.026, 0}, {0, 0}},
               pose_at({x * 0.086, 0.17, 0}, {0, 0, -x * 90}), 12);
  return {0, 0.205, -0.12};
}

// A square periscope with a guard, a straight telescope beside it.
Vec3 american_optic(Form& form) {
  form.paint = PAINT;
  // The plate is drawn upright and turned to lie flat. Its centre is at half its thickness, which
  // brings the underside to y = 0.
  form.slab(rounded({0.35, 0.34}, 0.04, 2), 0.024, Transform{rotation(Angles{-90, 0, 0}), {0, 0.012, 0}},
            0.004);
  bolts_on_top(form, {0.3, 0.29}, 0.025);
  housing(form, 0.16,
          {{-0.1, 0.02}, {0.08, 0.02}, {0.08, 0.19}, {0.03, 0.245}, {-0.08, 0.245}, {-0.1, 0.225}}, -0.065);
  window(form, {-0.065, 0.165, -0.1}, {0.115, 0.08}, GLASS);
  form.paint = BARE;
  // The two hoops stand 0.085 to either side of the periscope's middle at x = -0.065, 5 mm clear
  // of its housing, and pass over its roof at 0.245.
  for (double x : {-0.15, 0.02})
    form.tube(
        {{x, 0.02, -0.13}, {x, 0.26, -0.13}, {x, 0.28, -0.1}, {x, 0.28, 0.03}, {x, 0.2, 0.1}, {x, 0.02, 0.1}},
        0.007, 6);
  form.rod({-0.15, 0.28, -0.03}, {0.02, 0.28, -0.03}, 0.006, 6);
  form.paint = PAINT;
  // The profile is laid along AHEAD, so the wide end at 0.13 is the front, at z = -0.13, where the
  // lens is set.
  form.lathe(
      {{0, -0.14}, {0.038, -0.14}, {0.042, -0.13}, {0.042, 0.08}, {0.05, 0.085}, {0.05, 0.13}, {0, 0.13}},
      at({0.1, 0.09, 0}) * AHEAD, 18);
  form.box({0.05, 0.06, 0.09}, at({0.1, 0.04, 0.02}), 0.005);
  lens(form, {0.1, 0.09, -0.13}, 0.034, GLASS, 0.032);
  // The eye is at the periscope's window and not at the telescope.
  return {-0.065, 0.165, -0.14};
}

// A low armoured case with two windows, its doors folded to the sides.
Vec3 cold_war_optic(Form& form) {
  flange(form, {0.2, 0.19}, 0.026, 10);
  housing(form, 0.36, {{-0.15, 0.02}, {0.17, 0.02}, {0.17, 0.2}, {0.1, 0.285}, {-0.12, 0.285}, {-0.15, 0.25}},
          0, 0.014);
  window(form, {-0.065, 0.155, -0.15}, {0.17, 0.11}, GLASS, 0.03);
  lens(form, {0.105, 0.16, -0.15}, 0.04, GLASS, 0.03);
  form.paint = PAINT;
  for (double side : {-1.0, 1.0}) {
    // The yaw follows the sign of `side`, which makes the two doors mirror images.
    form.box({0.016, 0.15, 0.1}, pose_at({side * 0.205, 0.155, -0.17}, {0, side * -16, 0}), 0.004);
    form.box({0.02, 0.04, 0.05}, at({side * 0.19, 0.2, -0.12}), 0.003);
    form.box({0.014, 0.1, 0.2}, at({side * 0.184, 0.12, 0.05}), 0.004);
  }
  bolts_on_top(form, {0.28, 0.16}, 0.285, 0);
  form.paint = PAINT;
  form.box({0.2, 0.012, 0.13}, at({0, 0.292, 0.01}), 0.004);
  return {-0.065, 0.155, -0.19};
}

// Facets, three windows, and a wiper: a camera as much as a sight.
Vec3 digital_optic(Form& form) {
  flange(form, {0.225, 0.2}, 0.028, 12);
  form.paint = PAINT;
  const Polygon low{{0.255, -0.12}, {0.255, 0.1},    {0.17, 0.195}, {-0.17, 0.195},
                    {-0.255, 0.1},  {-0.255, -0.12}, {-0.2, -0.2},  {0.2, -0.2}};
  // Between 0.07 and 0.24 the outline is unchanged, so the front is upright there. The windows and
  // the lens all fit in that band; above it the case narrows and its top moves 12 mm forward.
  form.add(loft({scaled(low, {0.9, 0.92}), low, low, scaled(low, {0.8, 0.72}, {0, -0.012})},
                std::array{0.02, 0.07, 0.24, 0.325}));
  window(form, {-0.07, 0.155, -0.196}, {0.2, 0.12}, GLASS, 0.032);
  window(form, {0.115, 0.175, -0.196}, {0.09, 0.085}, GERMANIUM, 0.026);
  lens(form, {0.115, 0.095, -0.196}, 0.02, GLASS, 0.018);
  form.paint = DARK;
  // Lies between the pane at about z = -0.2 and the front of the frame at -0.225, so the frame
  // still shields it.
  form.box({0.008, 0.11, 0.006}, pose_at({-0.05, 0.15, -0.216}, {0, 0, 24}), 0);
  form.paint = PAINT;
  for (double side : {-1.0, 1.0}) form.box({0.012, 0.11, 0.15}, at({side * 0.258, 0.155, 0}), 0.003);
  form.box({0.16, 0.014, 0.14}, at({0, 0.333, 0.01}), 0.005);
  bolts_on_top(form, {0.32, 0.14}, 0.322, 0.01);
  return {-0.07, 0.155, -0.24};
}

// Neck and drum are turned about the upright axis. The housing reaches from that axis to z =
// -0.125, so its rear is hidden in the drum of radius 0.11 and 15 mm stand out to carry the
// window.
Vec3 compact_optic(Form& form) {
  flange(form, {0.13, 0.13}, 0.026, 6);
  form.paint = PAINT;
  form.lathe({{0.075, 0.02}, {0.065, 0.1}, {0.068, 0.125}, {0, 0.125}}, {}, 18);
  form.lathe({{0, 0.115}, {0.1, 0.115}, {0.11, 0.128}, {0.11, 0.27}, {0.1, 0.3}, {0.06, 0.315}, {0, 0.318}},
             {}, 24);
  housing(form, 0.13, {{-0.125, 0.15}, {0, 0.15}, {0, 0.265}, {-0.12, 0.265}}, 0, 0.005);
  window(form, {0, 0.208, -0.125}, {0.092, 0.076}, GLASS, 0.016);
  form.paint = BARE;
  form.lathe({{0, 0.33}, {0.014, 0.33}, {0.014, 0.31}, {0, 0.31}}, {}, 8);
  return {0, 0.208, -0.15};
}

// A wide case: a large objective and the day channel beside it.
Vec3 american_night(Form& form) {
  form.paint = PAINT;
  form.slab(rounded({0.5, 0.36}, 0.05, 2), 0.026, Transform{rotation(Angles{-90, 0, 0}), {0, 0.013, 0}},
            0.004);
  bolts_on_top(form, {0.44, 0.3}, 0.026);
  housing(form, 0.45, {{-0.13, 0.02}, {0.15, 0.02}, {0.15, 0.19}, {0.09, 0.25}, {-0.11, 0.25}, {-0.13, 0.22}},
          0, 0.012);
  // This objective, not the day window beside it, is the one the returned eye belongs to.
  lens(form, {-0.1, 0.135, -0.13}, 0.078, NIGHT, 0.045);
  window(form, {0.115, 0.14, -0.13}, {0.13, 0.09}, GLASS, 0.026);
  form.paint = PAINT;
  form.box({0.5, 0.012, 0.15}, pose_at({0, 0.272, -0.1}, {-7, 0, 0}), 0.004);
  for (double side : {-1.0, 1.0}) form.box({0.05, 0.11, 0.12}, at({side * 0.24, 0.1, 0.03}), 0.006);
  form.paint = DARK;
  // Cooling slats would be too fine to see from afar, so the lesser levels leave them out. Each is
  // 2 mm wider than the box it crosses and shows 1 mm on either side.
  if (form.full())
    for (int i = 0; i < 5; ++i) form.box({0.052, 0.006, 0.1}, at({0.24, 0.07 + 0.016 * i, 0.03}), 0);
  return {-0.1, 0.135, -0.2};
}

// A lamp behind a dark filter throws the light that the small tube below it sees.
Vec3 russian_night(Form& form) {
  flange(form, {0.17, 0.165}, 0.028, 8);
  housing(form, 0.2,
          {{-0.1, 0.02}, {0.12, 0.02}, {0.12, 0.12}, {0.08, 0.155}, {-0.08, 0.155}, {-0.1, 0.135}});
  lens(form, {0, 0.088, -0.1}, 0.04, NIGHT, 0.05);
  form.paint = PAINT;
  // The inner faces are at 0.142, exactly the radius of the lamp's widest ring. A larger lamp
  // needs the arms, the crossbar and the pivots moved outwards too.
  for (double side : {-1.0, 1.0}) form.box({0.016, 0.17, 0.05}, at({side * 0.15, 0.2, 0.0}), 0.004);
  form.box({0.316, 0.016, 0.05}, at({0, 0.14, 0}), 0.004);
  // Bowl from the rear to the rim at 0.09, then back to a floor at 0.07, which leaves a recess for
  // the filter.
  form.lathe({{0, -0.1},
              {0.05, -0.095},
              {0.1, -0.06},
              {0.125, -0.01},
              {0.13, 0.05},
              {0.142, 0.055},
              {0.142, 0.085},
              {0.128, 0.09},
              {0.128, 0.07},
              {0, 0.07}},
             at({0, 0.235, -0.02}) * AHEAD, 28);
  form.paint = FILTER;
  // Starts below the lamp's floor and ends at 0.084, so it covers the floor and stays 6 mm behind
  // the rim.
  form.lathe({{0, 0.084}, {0.08, 0.08}, {0.127, 0.072}, {0.127, 0.06}, {0, 0.06}},
             at({0, 0.235, -0.02}) * AHEAD, 28);
  form.paint = BARE;
  for (double side : {-1.0, 1.0})
    form.lathe({{0, 0.012}, {0.016, 0.012}, {0.016, 0}, {0, 0}},
               pose_at({side * 0.158, 0.235, 0}, {0, 0, -side * 90}), 10);
  // The eye is at the small tube; the lamp above has no view.
  return {0, 0.088, -0.18};
}

// One very large objective under a deep hood.
Vec3 german_night(Form& form) {
  flange(form, {0.185, 0.185}, 0.028, 10);
  housing(form, 0.3, {{-0.12, 0.02}, {0.16, 0.02}, {0.16, 0.26}, {0.1, 0.34}, {-0.09, 0.34}, {-0.12, 0.31}},
          0, 0.014);
  lens(form, {0, 0.185, -0.12}, 0.1, NIGHT, 0.05);
  form.paint = PAINT;
  // Upper part of a cylinder around the lens: `u` goes from about 11 to 169 degrees, leaving the
  // lower side open, and `v` leads 95 mm forward, to z = -0.215.
  const auto hood = [](double u, double v) {
    const double angle = PI * (0.06 + 0.88 * u);
    return Vec3(0.138 * std::cos(angle), 0.185 + 0.138 * std::sin(angle), -0.12 - 0.095 * v);
  };
  form.add(hoop(circle(0.124, form.sides(28)), 0.06, 0.01), at({0, 0.185, -0.175}));
  // The curved sheet is drawn at full detail alone; the hoop before it keeps the shape of the hood
  // at the other levels.
  if (form.full()) form.add(sheet(14, 1, hood));
  for (double side : {-1.0, 1.0}) form.box({0.05, 0.15, 0.16}, at({side * 0.17, 0.13, 0.05}), 0.008);
  form.box({0.18, 0.016, 0.13}, at({0, 0.35, 0.01}), 0.005);
  bolts_on_top(form, {0.22, 0.12}, 0.34, 0.01);
  // 15 mm beyond the front edge of the hood, so that the hood does not stand before the eye.
  return {0, 0.185, -0.23};
}

// The large case with open doors that stands beside the hatch.
Vec3 american_thermal(Form& form) {
  form.paint = PAINT;
  form.slab(rounded({0.5, 0.46}, 0.05, 2), 0.03, Transform{rotation(Angles{-90, 0, 0}), {0, 0.015, 0}},
            0.005);
  bolts_on_top(form, {0.44, 0.4}, 0.03);
  housing(form, 0.42, {{-0.19, 0.025}, {0.2, 0.025}, {0.2, 0.28}, {0.13, 0.385}, {-0.15, 0.4}, {-0.19, 0.37}},
          0, 0.016);
  window(form, {-0.055, 0.235, -0.19}, {0.23, 0.19}, GERMANIUM, 0.03);
  window(form, {0.14, 0.25, -0.19}, {0.075, 0.12}, GLASS, 0.03);
  form.paint = PAINT;
  for (double side : {-1.0, 1.0}) {
    form.box({0.018, 0.25, 0.17}, pose_at({side * 0.24, 0.235, -0.165}, {0, side * -22, 0}), 0.005);
    form.paint = BARE;
    form.rod({side * 0.213, 0.12, -0.095}, {side * 0.213, 0.35, -0.095}, 0.009, 8);
    // Back to enamel for the side box, for the next round's door and for the roof plate after the
    // loop.
    form.paint = PAINT;
    form.box({0.014, 0.16, 0.2}, at({side * 0.214, 0.16, 0.08}), 0.004);
  }
  form.box({0.28, 0.014, 0.16}, pose_at({0, 0.4, 0}, {-2, 0, 0}), 0.005);
  return {-0.055, 0.235, -0.24};
}

// A squat case, a round shutter turned half open.
Vec3 russian_thermal(Form& form) {
  flange(form, {0.21, 0.185}, 0.028, 10);
  housing(form, 0.38,
          {{-0.14, 0.02}, {0.17, 0.02}, {0.17, 0.25}, {0.12, 0.325}, {-0.1, 0.325}, {-0.14, 0.28}}, 0, 0.014);
  lens(form, {-0.07, 0.165, -0.14}, 0.085, GERMANIUM, 0.04);
  window(form, {0.115, 0.17, -0.14}, {0.1, 0.1}, GLASS, 0.024);
  form.paint = PAINT;
  form.lathe({{0, 0}, {0.1, 0}, {0.1, 0.01}, {0, 0.01}}, at({-0.07, 0.29, -0.155}) * AHEAD, 24);
  form.paint = BARE;
  // The pivot is about 0.103 from the centre of the shutter, whose radius is 0.1, and so sits at
  // its edge.
  form.lathe({{0, 0.022}, {0.013, 0.022}, {0.013, 0}, {0, 0}}, at({0.025, 0.25, -0.15}) * AHEAD, 8);
  form.paint = PAINT;
  for (double side : {-1.0, 1.0}) form.box({0.04, 0.13, 0.2}, at({side * 0.205, 0.12, 0.03}), 0.007);
  // Half their height above the roof at 0.325, so that the strips rest on it.
  for (double z : {-0.02, 0.03, 0.08}) form.box({0.26, 0.012, 0.02}, at({0, 0.331, z}), 0.003);
  return {-0.07, 0.165, -0.2};
}

// A tall head that turns all round on its bearing.
Vec3 german_thermal(Form& form) {
  flange(form, {0.185, 0.185}, 0.03, 12);
  form.paint = PAINT;
  form.lathe({{0.15, 0.025}, {0.15, 0.09}, {0.14, 0.1}, {0, 0.1}}, {}, 28);
  form.paint = BARE;
  // A band of bare metal between the drum and the head. It overlaps both by 2 to 3 mm.
  form.lathe({{0.142, 0.098}, {0.142, 0.115}, {0, 0.115}}, {}, 28);
  form.paint = PAINT;
  const Polygon plan{{0.165, -0.06}, {0.165, 0.1},    {0.1, 0.165},   {-0.1, 0.165},
                     {-0.165, 0.1},  {-0.165, -0.06}, {-0.13, -0.16}, {0.13, -0.16}};
  // Widens to the full outline, stays upright from 0.15 to 0.44 and then narrows to the roof. The
  // windows and the lens lie within the upright part; moving one above 0.44 would detach it from
  // the wall.
  form.add(loft({scaled(plan, {0.88, 0.88}), plan, plan, scaled(plan, {0.82, 0.76})},
                std::array{0.112, 0.15, 0.44, 0.515}));
  window(form, {0, 0.34, -0.162}, {0.19, 0.17}, GERMANIUM, 0.034);
  window(form, {-0.048, 0.2, -0.162}, {0.085, 0.07}, GLASS, 0.026);
  lens(form, {0.06, 0.2, -0.162}, 0.026, GLASS, 0.022);
  form.paint = PAINT;
  for (double side : {-1.0, 1.0}) {
    form.box({0.014, 0.2, 0.13}, at({side * 0.168, 0.3, 0.02}), 0.004);
    form.box({0.02, 0.05, 0.06}, at({side * 0.16, 0.17, 0.02}), 0.005);
  }
  form.lathe({{0.05, 0.51}, {0.045, 0.53}, {0, 0.53}}, {}, 16);
  return {0, 0.34, -0.21};
}

// Ties a model's file name to the function that draws it. The function gets an empty Form and
// returns the eye in the metres it drew in, before the form is fitted to the unit box.
struct Sight {
  const char* kind;
  Vec3 (*build)(Form& form);  // answers where the eye is
};
// An entry here is all that make_sights needs for a new sight. `kind` must be unique, since equal
// names would write to the same files.
constexpr Sight SIGHTS[] = {{"opt01", german_optic},    {"opt02", soviet_optic},   {"opt03", american_optic},
                            {"opt04", cold_war_optic},  {"opt05", digital_optic},  {"opt06", compact_optic},
                            {"nv01", american_night},   {"nv02", russian_night},   {"nv03", german_night},
                            {"th01", american_thermal}, {"th02", russian_thermal}, {"th03", german_thermal}};

}  // namespace

void make_sights() {
  for (const Sight& sight : SIGHTS) {
    for (const Detail detail : {Detail::FULL, Detail::MIDDLE, Detail::FAR}) {
      Form form(detail);
      form.least = 0.1;
      const Vec3 eye = sight.build(form);
      // Measured before fill changes the form, because the eye has to be converted with the
      // original size.
      const Box box = form.bounds();
      // `foot` is the middle of the underside, the point that becomes the origin for the eye.
      const Vec3 size = box.high - box.low,
                 foot((box.low.x + box.high.x) / 2, box.low.y, (box.low.z + box.high.z) / 2);
      form.shade();
      form.fill(Vec3(1));
      ModelFile file{{{"Sight", &form}}};
      // The eye becomes a share of the size on each axis. In a box from z = -0.17 to 0.17, an eye
      // at -0.17 gives -0.5; one standing further ahead than the model goes beyond that. The
      // lesser levels carry no eye node.
      if (detail == Detail::FULL) file.nodes.push_back({"SightEye", nullptr, (eye - foot) / size});
      // Full detail has the plain name; the others add the number of their level.
      const std::string level = detail == Detail::FULL ? "" : Text::format("_lod%d", int(detail));
      file.save(Text::format("assets/sight_devices/%s%s.glb", sight.kind, level));
    }
  }
}

}  // namespace tess
