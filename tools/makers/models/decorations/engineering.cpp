// What it takes to get moving again.

#include "models/decorations/decorations.hpp"

namespace tess {

namespace {

void spade(Form& form) {
  shovel(form, 0.83, at({0, 0.033, 0}));
}

void pickaxe(Form& form) {
  form.paint = Paints::HANDLE;
  // The handle takes one radius for each point, so the two lists must stay equally long. It
  // thickens from 0.017 to 0.026 towards the head.
  form.add(tube({{-0.36, 0.035, 0}, {0.3, 0.045, 0}, {0.35, 0.047, 0}},
                std::vector<double>{0.017, 0.02, 0.026}, {.sides = form.sides(10), .flat = 0.7}));
  form.paint = Paints::IRON;
  const int steps = form.full() ? 10 : 4;
  Path arc_path;
  std::vector<double> radii;
  // Running to 2 * steps takes t from -1 to 1 with 0 exactly in the middle: 21 points in full, 9
  // from afar.
  for (int i = 0; i <= 2 * steps; ++i) {
    const double t = double(i) / steps - 1;
    arc_path.push_back({0.345 - 0.075 * t * t, 0.05, 0.222 * t});
    // The power keeps the head stout near the eye and thins it late: 0.021 at the middle, about
    // 0.016 halfway out, about 0.006 at the tips.
    radii.push_back(0.021 * (1 - 0.72 * std::pow(std::abs(t), 1.6)));
  }
  form.add(tube(arc_path, radii, {.sides = form.sides(8)}));
  // The eye covers the place where the handle's end, at x = 0.35, meets the middle of the curved
  // head, at 0.345.
  form.box({0.07, 0.105, 0.055}, at({0.34, 0.053, 0}), 0.012);
  form.paint = Paints::STEEL;
  form.box({0.022, 0.062, 0.012}, at({0.271, 0.05, 0.222}), 0.003);  // the broad end
}

void felling_axe(Form& form) {
  // It lies on its edge and on the end of its handle.
  axe(form, 0.63, pose_at({0, 0.045, -0.04}, {-17, 0, 0}));
}

void wrench(Form& form) {
  form.paint = Paints::STEEL;
  // The outline is concave: on the right it runs in from 0.214 to 0.158 and out again, and that
  // notch is the open jaw. The lower and upper halves mirror each other.
  const Polygon body{{-0.19, -0.018}, {0.1, -0.014},   {0.125, -0.045}, {0.165, -0.058}, {0.2, -0.045},
                     {0.214, -0.028}, {0.175, -0.022}, {0.158, 0},      {0.175, 0.022},  {0.214, 0.028},
                     {0.2, 0.045},    {0.165, 0.058},  {0.125, 0.045},  {0.1, 0.014},    {-0.19, 0.018}};
  const Transform flat{rotation(Angles{-90, 0, 0}), {0, 0.024, 0}};
  form.slab(body, 0.038, flat, 0.004);
  // Multiplying by flat first places the ring in the wrench's own plane and then lays it down with
  // the body. At 0.046 it is thicker than the 0.038 body and stands out 4 mm on both faces.
  form.add(hoop(circle(0.028, 6), 0.046, 0.02), flat * at({-0.185, 0, 0}));
  form.paint = darker(Paints::STEEL, 0.25);
  // The body's upper face is at 0.024 + 0.019 = 0.043. The strip reaches 0.0455, so 2.5 mm of it
  // shows.
  form.box({0.2, 0.004, 0.012}, at({-0.03, 0.0435, 0}), 0);
}

// A bottle jack on its foot, the pump handle beside it.
void jack(Form& form) {
  form.paint = Paints::ACCENT;
  form.slab(rounded({0.3, 0.27}, 0.03, 2), 0.03, Transform{rotation(Angles{-90, 0, 0}), {-0.03, 0.015, 0}},
            0.004);
  // Both cylinders start at 0.028, 2 mm inside the foot, which is 0.03 high. The ram and its head
  // are sunk into the part below in the same way, so no seam opens between them.
  form.lathe({{0.085, 0.028}, {0.085, 0.19}, {0.078, 0.2}, {0.05, 0.205}, {0.05, 0.225}, {0, 0.225}},
             at({-0.06, 0, 0}), 24);
  form.lathe({{0.035, 0.028}, {0.035, 0.12}, {0.028, 0.13}, {0, 0.13}}, at({0.07, 0, 0}), 14);
  form.paint = Paints::STEEL;
  form.lathe({{0.03, 0.22}, {0.03, 0.3}, {0, 0.3}}, at({-0.06, 0, 0}), 16);
  form.lathe({{0, 0.35}, {0.05, 0.35}, {0.052, 0.345}, {0.052, 0.31}, {0.036, 0.295}, {0, 0.295}},
             at({-0.06, 0, 0}), 12);
  form.rod({0.07, 0.12, 0}, {0.07, 0.165, 0}, 0.014);
  form.paint = Paints::DARK;
  // The socket's 12 degrees match the slope of the lever in it, which rises 0.025 over 0.115.
  // Change the lever's end and this angle has to follow.
  form.box({0.09, 0.035, 0.045}, pose_at({0.09, 0.17, 0}, {0, 0, 12}), 0.006);
  form.rod({0.1, 0.17, 0}, {0.215, 0.195, 0}, 0.014);
  // The loose handle lies above the foot: its underside is at 0.045 - 0.012 = 0.033, 3 mm over the
  // plate.
  form.rod({-0.21, 0.045, 0.115}, {0.2, 0.045, 0.115}, 0.012);
}

void shackle(Form& form) {
  form.paint = Paints::ACCENT;
  const Transform flat{rotation(Angles{-90, 0, 0}), {0, 0.05, 0}};
  // The bow is open at x = -0.07, and the eyes at -0.09 take up its two ends. Its points are
  // symmetrical about the middle, so it doesn't matter which way flat turns the second coordinate.
  const Vec3 through[] = {{-0.07, -0.068, 0}, {0.0, -0.075, 0}, {0.065, -0.08, 0},
                          {0.1, -0.06, 0},    {0.115, 0, 0},    {0.1, 0.06, 0},
                          {0.065, 0.08, 0},   {0.0, 0.075, 0},  {-0.07, 0.068, 0}};
  // A single radius serves for the whole length of the curve.
  const double radii[] = {0.026};
  form.add(tube(curve(through, form.full() ? 4 : 1), radii, {.sides = form.sides(12)}), flat);
  // The eyes have a radius of 0.05 at a height of 0.05, so they just touch the ground. Their outer
  // faces are at z = ±0.094, which fixes the pin: it sticks out 4 mm at one end and meets the
  // bolt's head at the other.
  for (double z : {-0.072, 0.072})
    form.lathe({{0, -0.022}, {0.044, -0.022}, {0.05, -0.016}, {0.05, 0.016}, {0.044, 0.022}, {0, 0.022}},
               Transform{ALONG_Z.basis, {-0.09, 0.05, z}}, 18);
  form.paint = Paints::STEEL;
  form.rod({-0.09, 0.05, -0.098}, {-0.09, 0.05, 0.094}, 0.017, 12);
  form.bolt(Transform{rotation(Angles{90, 0, 0}), {-0.09, 0.05, 0.094}}, 0.03);
  form.paint = Paints::DARK;
  grip(form, {-0.09, 0.062, -0.092}, {-0.11, 0.04, -0.092}, {-0.01, 0.005, -0.012}, 0.003);
}

void chain(Form& form) {
  form.paint = Paints::IRON;
  Path way;
  const int links = form.full() ? 56 : 40;
  for (int i = 0; i <= links; ++i) {
    // The chain winds inwards for 2.7 turns down to 0.38 of its width and climbs from 0.022 to
    // 0.062, so the inner turns lie higher. The wobble grows with t and leaves the outer end
    // level.
    const double t = double(i) / links, angle = TAU * 2.7 * t, out = 1 - 0.62 * t;
    way.push_back({0.205 * out * std::cos(angle), 0.022 + 0.04 * t + 0.012 * std::sin(3 * angle) * t,
                   0.15 * out * std::sin(angle)});
  }
  // From afar the path becomes one plain tube, with no links and no hook.
  if (!form.full()) {
    form.tube(way, 0.02, 5);
    return;
  }
  for (int i = 0; i < links; ++i) {
    const Vec3 along = way[i + 1] - way[i];
    // Each link sits on the middle of its stretch of path. Odd and even links are rolled to 0.85
    // and -0.7, 1.55 radians apart, so neighbours stand nearly at right angles as in a real chain.
    const Transform place{facing(along) * rotation(BACK, i % 2 ? 0.85 : -0.7), (way[i] + way[i + 1]) * 0.5};
    // Half the stretch plus 11 mm: each link reaches past the point it shares with its neighbour,
    // so the two hook into one another.
    const double reach = length(along) * 0.5 + 0.011, half = 0.0135;
    Path link;
    // The circle is cut in two and its halves are pushed apart into a long link. Points with p.y
    // near zero stay in the middle of the straight sides; without the threshold, rounding noise in
    // the sign would throw them to one end.
    for (const Vec2& p : circle(1, 10))
      link.push_back(place *
                     Vec3(half * p.x, 0, half * p.y + sign(p.y) * (std::abs(p.y) > 0.05 ? reach - half : 0)));
    form.tube(link, 0.0062, 5, true);
  }
  form.paint = Paints::STEEL;
  const Vec3 end = way.front();
  const Vec3 hook[] = {end, end + Vec3(0, 0.012, 0.03), end + Vec3(0.006, 0.014, 0.055),
                       end + Vec3(-0.02, 0.014, 0.075), end + Vec3(-0.045, 0.014, 0.055)};
  form.tube(curve(hook, 4), 0.008, 8);
}

// Pins for the track, a drift, a hammer and a roll of wire.
void pins(Form& form) {
  form.paint = Paints::CANVAS_DARK;
  form.add(cushion({0.45, 0.014, 0.22}, 0.3, form.sides(18), 4).bend([](const Vec3& p) {
    return p + Vec3(0, 0.004 * mottled(p, 0.08), 0);
  }),
           at({0, 0.007, 0}));
  form.paint = Paints::STEEL;
  for (int i = 0; i < 4; ++i) {
    // The pins are 27 mm thick and 34 mm apart. The i % 2 term shifts every other pin, and its
    // head with it, by 1 cm.
    const double z = -0.088 + 0.034 * i;
    form.rod({-0.19, 0.028, z}, {0.12 + 0.01 * (i % 2), 0.028, z}, 0.0135, 10);
    form.lathe({{0, 0.012}, {0.018, 0.012}, {0.02, 0.008}, {0.02, 0}, {0, 0}},
               at({0.125 + 0.01 * (i % 2), 0.028, z}) * ALONG_X, 10);
  }
  // The upper two lie in the grooves of the lower row: z = -0.07 falls between the pins at -0.088
  // and -0.054. They keep the same spacing, so change both rows together.
  for (int i = 0; i < 2; ++i)
    form.rod({-0.16, 0.052, -0.07 + 0.034 * i}, {0.14, 0.052, -0.07 + 0.034 * i}, 0.0135, 10);
  form.paint = Paints::HANDLE;
  form.rod({-0.21, 0.032, 0.076}, {0.16, 0.036, 0.076}, 0.013);
  form.paint = Paints::DARK;
  form.box({0.05, 0.05, 0.1}, at({0.165, 0.037, 0.07}), 0.008);
  form.paint = Paints::WEBBING;
  // The straps hold the pins only. Their shift of 0.036 becomes z = -0.036 through ACROSS_X, the
  // middle of the lower row.
  for (double x : {-0.12, 0.05})
    form.add(hoop(scaled(rounded({0.15, 0.07}, 0.02, 3), {1, 1}, {0.036, 0.036}), 0.022, 0.004),
             at({x, 0, 0}) * ACROSS_X);
  form.paint = Paints::IRON;
  // Each turn of wire is 11 mm higher, 2 mm smaller and tilted 4 degrees more than the last. At 12
  // mm thick they still touch.
  for (int i = 0; i < 3; ++i)
    form.ring(pose_at({0.02, 0.075 + 0.011 * i, 0.065}, {0, 0, 4.0 * i}), 0.044 - 0.002 * i, 0.006, 18);
}

// Two lengths of steel planking: rows of holes between pressed ribs, hooks along the side.
void steel_track(Form& form) {
  const Transform flat{rotation(Angles{-90, 0, 0}), {}};
  for (double y : {0.03, 0.085}) {
    form.paint = y > 0.05 ? Paints::OLIVE : Paints::GREEN;
    for (double z : {-0.104, 0.0, 0.104}) {
      // Real holes are cut only in the upper sheet of the full model. The lower sheet is mostly
      // hidden beneath it and uses plain strips, as the far model does.
      if (form.full() && y > 0.05) {
        form.add(
            perforated({1.12, 0.08}, {.columns = 14, .rows = 1, .rim = 0.42, .depth = 0.006, .sides = 8}),
            at({0, y, z}) * flat);
      } else {
        form.box({1.12, 0.006, 0.08}, at({0, y, z}), 0);
      }
    }
    // The ribs also bridge the gaps between the strips: one strip ends at 0.04, the next begins at
    // 0.064, and the rib at 0.052 covers 0.038 to 0.066.
    for (double z : {-0.157, -0.052, 0.052, 0.157}) {
      const Polygon rib{{-0.014, 0}, {0.014, 0}, {0.009, 0.022}, {-0.009, 0.022}};
      form.slab(rib, 1.13, at({0, y, z}) * ACROSS_X, 0);
      // Squaring tests the distance from the middle whatever the sign: 0.157 passes and 0.052 does
      // not, so only the two outer ribs get a turned-down edge.
      if (z * z > 0.01) form.box({1.13, 0.035, 0.006}, at({0, y - 0.014, z}), 0);
    }
    form.paint = Paints::STEEL;
    for (int i = 0; i < 7; ++i) form.box({0.035, 0.04, 0.006}, at({(i - 3) * 0.16, y - 0.004, 0.168}), 0.002);
  }
  form.paint = Paints::WEBBING;
  for (double x : {-0.4, 0.4})
    form.add(hoop(scaled(rounded({0.34, 0.112}, 0.01, 1), {1, 1}, {0, 0.056}), 0.03, 0.004),
             at({x, 0, 0}) * ACROSS_X);
}

void ladder(Form& form) {
  for (int half = 0; half < 2; ++half) {
    form.paint = half ? Paints::GREY : darker(Paints::GREY, 0.08);
    // The second half lies 58 mm higher, which leaves 14 mm between rails 44 mm tall, and is 3 cm
    // wider on each side.
    const double y = 0.03 + 0.058 * half, wide = half ? 0.185 : 0.155;
    for (double side : {-1.0, 1.0}) form.box({0.92, 0.044, 0.022}, at({0, y, side * wide}), 0.004);
    form.paint = darker(Paints::GREY, -0.1);
    for (int i = 0; i < 4; ++i) form.rod({(i - 1.5) * 0.235, y, -wide}, {(i - 1.5) * 0.235, y, wide}, 0.014);
  }
  form.paint = Paints::ACCENT;
  for (double side : {-1.0, 1.0}) {
    // The bracket spans 0.005 to 0.115 and so holds the rails of both halves, with one bolt near
    // the height of each.
    form.box({0.07, 0.11, 0.012}, at({0.42, 0.06, side * 0.202}), 0.004);
    form.paint = Paints::DARK;
    // Turning by side * 90 makes the heads face outwards on both sides.
    form.bolt(Transform{rotation(Angles{side * 90, 0, 0}), {0.42, 0.03, side * 0.208}}, 0.011);
    form.bolt(Transform{rotation(Angles{side * 90, 0, 0}), {0.42, 0.09, side * 0.208}}, 0.011);
    form.paint = Paints::RUBBER;
    form.box({0.025, 0.05, 0.03}, at({-0.46, 0.03, side * 0.155}), 0.004);
    // Sets the paint back for the next pass, which begins with the bracket. Without this the
    // second bracket would come out in rubber.
    form.paint = Paints::ACCENT;
  }
}

constexpr Decoration ALL[] = {
    {43, spade},   {44, pickaxe}, {45, felling_axe}, {46, wrench},      {47, jack},
    {48, shackle}, {49, chain},   {50, pins},        {51, steel_track}, {52, ladder},
};

}  // namespace

std::span<const Decoration> engineering_decorations() {
  return ALL;
}

}  // namespace tess
