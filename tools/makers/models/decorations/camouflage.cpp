// What makes a vehicle look like its surroundings.

#include "kit/tile_noise.hpp"
#include "models/decorations/decorations.hpp"

namespace tess {

namespace {

const Foliage FRESH{hex_color("72873f"), hex_color("4d6431"), 0.075, 0.038, 0.2};
const Foliage DENSE{hex_color("647a3c"), hex_color("3f552c"), 0.06, 0.036, 0.1};
const Foliage THIN{hex_color("7d8c4c"), hex_color("5a6e38"), 0.08, 0.022, 0.3};
const Foliage DRY{hex_color("a98f54"), hex_color("7f6a3e"), 0.07, 0.022, 0.5};

// A rope around the cut ends that holds a bundle together.
void binding(Form& form, const Vec3& at_bundle, const Vec2& half, int turns) {
  // The form keeps its paint until the next change, so whatever is added after a binding is
  // rope-coloured too unless it sets its own.
  form.paint = Paints::ROPE;
  for (int i = 0; i < turns; ++i) {
    Path around;
    // The unit circle is stretched to an ellipse across x, and each turn lies 0.016 further along
    // x than the last.
    for (const Vec2& p : circle(1, form.full() ? 14 : 6))
      around.push_back(at_bundle + Vec3(0.016 * i, half.x * p.x, half.y * p.y));
    form.tube(around, 0.007, 5, true);
  }
}

// Branches cut on one side and spread out on the other.
void fresh_branches(Form& form) {
  Random random(53);
  for (int i = 0; i < 15; ++i) {
    // Runs from −1 to 1 over the 15 branches. The feet stay within 0.07 of the middle while the
    // tips fan out to 0.4, which gives the bundle its narrow, cut end.
    const double spread = (i - 7) / 7.0;
    const Vec3 foot(-0.4, 0.05 + 0.03 * (i % 3), 0.07 * spread);
    const Vec3 tip(random.real(0.22, 0.42), random.real(0.07, 0.3), 0.4 * spread + random.real(-0.05, 0.05));
    sprig(form, foot, tip, 46, FRESH, random);
    if (form.full())
      sprig(form, lerp(foot, tip, 0.55), lerp(foot, tip, 0.7) + Vec3(0.1, 0.05, random.real(-0.16, 0.16)), 22,
            FRESH, random);
  }
  // The ellipse has to enclose the stems near their feet, which lie 0.05 to 0.11 high and up to
  // 0.07 to either side. Move it along with them.
  binding(form, {-0.31, 0.075, 0}, {0.06, 0.095}, 4);
}

void dead_branches(Form& form) {
  Random random(54);
  const Foliage none;
  for (int i = 0; i < 11; ++i) {
    const double spread = (i - 5) / 5.0;
    const Vec3 foot(-0.48, 0.04 + 0.025 * (i % 3), 0.06 * spread);
    const Vec3 tip(random.real(0.25, 0.5), random.real(0.04, 0.17), 0.3 * spread + random.real(-0.04, 0.04));
    sprig(form, foot, tip, 0, none, random);
    // Twigs leave at 0.35, 0.48, 0.61, 0.74 and 0.87 of the branch, on alternating sides, so none
    // grows from the tip itself.
    for (int k = 0; k < 5; ++k) {
      const Vec3 from = lerp(foot, tip, 0.35 + 0.13 * k);
      const double side = k % 2 ? 1 : -1;
      sprig(form, from,
            from + Vec3(random.real(0.08, 0.2), random.real(-0.02, 0.07), side * random.real(0.05, 0.13)), 3,
            DRY, random);
    }
  }
  binding(form, {-0.36, 0.065, 0}, {0.05, 0.085}, 4);
}

void bush(Form& form, const Vec3& size, int stems, int leaves, const Foliage& foliage, std::uint64_t seed) {
  Random random(seed);
  for (int i = 0; i < stems; ++i) {
    // Steps of 2.4 radians, close to the golden angle, keep stems from lining up. The root spreads
    // the tips evenly over the area: of 26 stems the first reaches 0.14 of the way out and the
    // last 0.99.
    const double angle = i * 2.4, out = std::sqrt((i + 0.5) / stems);
    const Vec3 foot(0.12 * size.x * std::cos(angle), 0.02, 0.12 * size.z * std::sin(angle));
    // The bush is a dome: before the random factor, a stem in the middle rises to almost 0.95 of
    // the height and one at the rim to about 0.45.
    const Vec3 tip(0.42 * size.x * out * std::cos(angle),
                   size.y * (0.95 - 0.5 * out * out) * random.real(0.85, 1),
                   0.42 * size.z * out * std::sin(angle));
    sprig(form, foot, tip, leaves, foliage, random);
  }
}

void dense_bush(Form& form) {
  bush(form, {0.88, 0.47, 0.71}, 26, 54, DENSE, 55);
}

void sparse_bush(Form& form) {
  bush(form, {0.92, 0.22, 0.66}, 15, 26, THIN, 56);
}

void dry_growth(Form& form) {
  bush(form, {0.66, 0.36, 0.49}, 17, 26, DRY, 57);
  // Blades of grass between them.
  Random random(157);
  Shell grass;
  // Only joints flatter than 10 degrees are smoothed, so the bend in a blade stays visible where
  // the usual 40 could round it off.
  grass.crease = 10;
  for (int i = 0; i < (form.full() ? 170 : 60); ++i) {
    // `wide` is half the width of a blade. With less detail there are fewer blades, each almost
    // twice as wide, so that the tuft does not look too thin.
    const double angle = random.real(0, TAU), lean = random.real(0.05, 0.26),
                 wide = form.full() ? 0.004 : 0.007;
    const Vec3 foot(0.1 * std::cos(angle), 0, 0.08 * std::sin(angle));
    const Vec3 out(std::cos(angle), 0, std::sin(angle)), side = cross(out, UP) * wide;
    const double high = random.real(0.2, 0.35);
    // At 0.62 of its height a blade has made only 0.45 of its lean, so it stands steeper below the
    // bend than above it.
    const Vec3 bend = foot + out * (lean * 0.45) + UP * (high * 0.62);
    const int a = grass.add(foot - side), b = grass.add(foot + side), c = grass.add(bend + side),
              d = grass.add(bend - side), tip = grass.add(foot + out * lean + UP * high);
    // Counter-clockwise seen from above and from the middle of the tuft, so the single skin of
    // each blade faces that way. Another order of points would turn it over.
    grass.face(a, b, c, d);
    grass.face(d, c, tip);
  }
  // A shell takes its colour when it is added, so the paint has to be set first.
  form.paint = Paints::LEAVES.colored("b59d62");
  form.add(grass);
}

// Torn strips of printed cloth, knotted on a line.
void ribbons(Form& form) {
  Random random(58);
  const Paint cloths[] = {Paints::CANVAS_GREEN, Paints::KHAKI, Paints::CANVAS_DARK, Paints::CANVAS_SAND};
  for (int row = 0; row < 3; ++row) {
    const double z = -0.18 + 0.18 * row, y = 0.31 - 0.05 * std::abs(row - 1);
    form.paint = Paints::ROPE;
    form.tube({{-0.39, y, z}, {-0.13, y - 0.02, z}, {0.13, y - 0.02, z}, {0.39, y, z}}, 0.006, 5);
    const int count = form.full() ? 26 : 11;
    for (int i = 0; i < count; ++i) {
      // Steps of 3 through four cloths visit all of them before one repeats: the first line goes
      // 0, 3, 2, 1. The row shifts the start, so ribbons at the same place on neighbouring lines
      // differ.
      form.paint = cloths[(i * 3 + row) % 4];
      // Each ribbon hangs in the middle of its share of the line. With less detail, 11 ribbons of
      // about 0.075 cover nearly as much as 26 of about 0.034.
      const double x = -0.38 + 0.76 * (i + 0.5) / count,
                   wide = (form.full() ? 0.034 : 0.075) * random.real(0.8, 1.2);
      const double swing = random.real(-0.03, 0.03), fall = random.real(0.2, 0.3),
                   away = random.real(-0.09, 0.09);
      form.add(sheet(1, form.full() ? 5 : 2, [&](double u, double v) {
        const double twist = 2.2 * v * (i % 2 ? 1 : -1);
        // At v = 0 nothing is twisted or shifted, so the ribbon starts on its line. An outer line
        // is 0.26 high and a ribbon may fall 0.3, which would end at −0.04; the limit lays that
        // end on the ground instead.
        return Vec3(x + (u - 0.5) * wide * std::cos(twist) + swing * v, std::max(0.004, y - fall * v),
                    z + (u - 0.5) * wide * std::sin(twist) + away * v * v);
      }));
    }
  }
}

// Hung from its upper edge, with holes where it was torn.
void torn_net(Form& form) {
  const auto drape = [](double u, double v) {
    // Folds grow with v, so the upper edge stays straight along its rope while the lower one
    // swings.
    const double fold = std::sin(u * 15 + 2 * v) * 0.035 * v;
    return Vec3((u - 0.5) * 1.12, 0.61 - 0.6 * v * (0.92 + 0.08 * std::sin(9 * u)),
                -0.19 + 0.34 * v * v + fold);
  };
  const auto gap = [](const Vec2& at) {
    // In (u, v), not in metres. The factor 0.7 makes the second hole taller than wide, with its
    // middle at v = 0.89; it and the third reach past v = 1 and so open the lower edge.
    return distance(at, {0.29, 0.62}) < 0.1 || distance(at * Vec2(1, 0.7), {0.7, 0.62}) < 0.12 ||
           distance(at, {0.52, 0.95}) < 0.09;
  };
  // Strings and scraps share the surface and the holes, otherwise scraps would hang in empty air.
  net_strings(form, drape, {17, 10}, gap);
  scrim(form, drape, {.scraps = 520, .seed = 59, .length = 0.055, .gap = gap});
  form.paint = Paints::ROPE;
  rope(form,
       curve(
           std::array<Vec3, 4>{
               {{-0.57, 0.615, -0.19}, {-0.2, 0.605, -0.19}, {0.2, 0.605, -0.19}, {0.57, 0.615, -0.19}}},
           form.full() ? 12 : 1),
       0.01);
}

// A large garnished sheet, thrown over and sagging.
void large_net(Form& form) {
  const auto drape = [](double u, double v) {
    const Vec2 at(u * 2 - 1, v * 2 - 1);
    // Fourth powers keep the middle flat and drop the rim steeply: halfway out along one axis the
    // net sinks by 0.02, at the rim by 0.33. Corners would add up to 2, hence the limit below.
    const double edge = std::pow(std::abs(at.x), 4) + std::pow(std::abs(at.y), 4);
    const double bumps = 0.05 * std::sin(7 * u + 1) * std::cos(6 * v) + 0.02 * std::sin(17 * u + 5 * v);
    return Vec3(at.x * 0.87, std::max(0.012, 0.38 + bumps - 0.33 * std::min(edge, 1.0)), at.y * 0.58);
  };
  form.paint = Paints::CANVAS_DARK.colored("49523a");
  // The cloth lies 0.008 under the scraps so that the two do not share a surface. As the net never
  // goes below 0.012, the cloth stays above the ground.
  form.add(sheet(form.full() ? 22 : 9, form.full() ? 16 : 7,
                 [&](double u, double v) { return drape(u, v) - Vec3(0, 0.008, 0); }));
  scrim(form, drape,
        {.scraps = 1400,
         .seed = 60,
         .length = 0.065,
         .cloths = {Paints::CANVAS_GREEN, Paints::CANVAS_DARK, Paints::CANVAS_GREEN.colored("7a7f52"),
                    Paints::KHAKI, Paints::CANVAS_GREEN}});
}

void tied_logs(Form& form) {
  // Three logs lie side by side and two rest in the hollows. The fourth is 0.164 from the middle
  // of the first, with radii that add up to 0.16, so they almost touch; a new radius needs new
  // places.
  const struct {
    Vec3 at;
    double radius;
  } LOGS[] = {{{0, 0.085, -0.135}, 0.082},
              {{0.01, 0.082, 0.03}, 0.08},
              {{-0.01, 0.075, 0.17}, 0.062},
              {{0, 0.225, -0.05}, 0.078},
              {{0.015, 0.215, 0.1}, 0.066}};
  int seed = 61;
  for (const auto& one : LOGS) trunk(form, 0.9, one.radius, at(one.at), ++seed);
  // The rope's way around the whole pile, seen along x: the first number becomes z, the second y.
  // It does not follow from the logs, so it has to be changed with them.
  const Polygon around{{-0.2, 0.0}, {0.2, 0.0},     {0.238, 0.05}, {0.235, 0.11},  {0.15, 0.275},
                       {0.06, 0.3}, {-0.06, 0.312}, {-0.12, 0.29}, {-0.225, 0.12}, {-0.225, 0.05}};
  for (double x : {-0.27, 0.27}) {
    form.paint = Paints::ROPE;
    for (double beside : {-0.016, 0.0, 0.016}) {
      Path path;
      for (const Vec2& p : around) path.push_back({x + beside, p.y + 0.004, p.x * 1.02});
      form.tube(path, 0.009, 6, true);
    }
    if (form.full()) form.add(cushion({0.07, 0.04, 0.05}, 0.8, 10, 6), at({x, 0.325, 0.01}));
  }
}

// What a battle leaves of a tarpaulin: it sags, and its edge hangs in tatters.
void torn_tarpaulin(Form& form) {
  form.paint = Paints::CANVAS_GREEN.colored("6f6c50");
  const int columns = form.full() ? 30 : 12, rows = form.full() ? 18 : 7;
  const TileNoise noise(62);
  Shell cloth = sheet(columns, rows, [&](double u, double v) {
    // Uneven steps, so that no tear looks cut with a knife.
    const double inner = 4 * std::min(u, 1 - u) * 4 * std::min(v, 1 - v);
    // `inner` is 0 along the border and reaches its limit of 1 further in, at u = v = 0.25 for
    // example. So the noise moves only inner points and leaves the border to `ragged`.
    u += 0.03 * std::min(1.0, inner) * noise.at({u, v}, 19);
    v += 0.05 * std::min(1.0, inner) * noise.at({v, u}, 17);
    const Vec2 at(u * 2 - 1, v * 2 - 1);
    const double edge = std::max(std::abs(at.x), std::abs(at.y));
    double high = 0.3 + 0.07 * std::sin(5 * u + 2 * v) * std::cos(4 * v) + 0.035 * std::sin(13 * u - 6 * v);
    high -= 0.3 * std::pow(edge, 5) + 0.1 * smoothstep(0.3, 0, distance({u, v}, {0.62, 0.5}));
    // Pulls points towards the middle, by up to 12% at the rim but by less than 1% at 0.7 of the
    // way out, so only the edge is tattered.
    const double ragged = 1 - 0.12 * std::pow(edge, 8) * std::abs(std::sin(23 * u + 17 * v));
    return Vec3(at.x * 0.61 * ragged, std::max(0.006, high), at.y * 0.375 * ragged);
  });
  // Holes: whole faces are missing.
  std::erase_if(cloth.faces, [&](const Shell::Face& face) {
    // One corner decides for the whole face, and a diamond around the middle is always kept. Only
    // faces go; the points stay, so the indices in the other faces remain valid.
    const Vec3 p = cloth.points[face.points[0]];
    return mottled(p + Vec3(4, 0, 2), 0.11) > 0.34 && std::abs(p.x) + std::abs(p.z) > 0.25;
  });
  form.add(cloth);
  form.paint = Paints::ROPE;
  // Three corners still have their ring and a loose end of rope; the fourth has lost both.
  for (const Vec3& corner : {Vec3(-0.56, 0.03, 0.33), Vec3(0.56, 0.03, 0.33), Vec3(0.54, 0.03, -0.33)}) {
    form.ring(pose_at(corner, {25, 0, 0}), 0.02, 0.004, 10);
    form.tube({corner, corner + Vec3(sign(corner.x) * 0.05, -0.015, 0.03)}, 0.006, 5);
  }
}

// The number of each decoration goes with the function that builds it. The functions use the same
// numbers for their random seeds, but nothing ties the two together.
constexpr Decoration ALL[] = {
    {53, fresh_branches}, {54, dead_branches}, {55, dense_bush}, {56, sparse_bush}, {57, dry_growth},
    {58, ribbons},        {59, torn_net},      {60, large_net},  {61, tied_logs},   {62, torn_tarpaulin},
};

}  // namespace

// The span points into a table that lasts as long as the program, so callers may keep it.
std::span<const Decoration> camouflage_decorations() {
  return ALL;
}

}  // namespace tess
