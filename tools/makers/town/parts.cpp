// Walls with windows in them, roofs that sag a little, and the dirt of a hundred years.

#include <algorithm>

#include "engine/core/random.hpp"
#include "town/town.hpp"

namespace tess::Town {

namespace {

// Builds the pieces of a house as faces and boxes added to a Form: pierced walls, a plinth, a
// roof, a chimney, heaps of rubble, and the dirt on them. Each piece starts from the form's
// current paint, switches it where it needs another material, and puts it back at the end, so one
// piece does not colour the next. add_walls sets up four sides through add_wall, which lays a grid
// of panels around the holes. age_walls only recolours corners that already exist, so it has to
// run after the pieces it should dirty.
constexpr double DEEP = 0.16, PANEL = 1.7;  // m

// A four-cornered face, counter-clockwise seen from outside, with its picture laid by hand.
struct Corner {
  Vec3 at;
  Vec2 uv;
};
// The shell is added first, and then the uv of the last six corners of that finish is overwritten.
// Nothing else may be added in between, or the picture would land on the wrong face.
void add_face(Form& form, const Corner& a, const Corner& b, const Corner& c, const Corner& d) {
  Shell shell;
  for (const Corner* corner : {&a, &b, &c, &d}) shell.add(corner->at);
  shell.face(0, 1, 2, 3);
  form.add(shell);
  const auto surface = std::ranges::find(form.surfaces, *form.paint.finish, &Form::Surface::finish);
  // The face is stored as two triangles, a b c and a c d, which is why a and c appear twice.
  const Vec2 uv[] = {a.uv, b.uv, c.uv, a.uv, c.uv, d.uv};
  for (std::size_t i = 0; i < 6; ++i) surface->corners[surface->corners.size() - 6 + i].uv = uv[i];
}

// Returns sorted grid positions from one end to the other. Cuts outside the range are dropped,
// cuts closer than 1e-6 are merged, and wide gaps are split evenly. From -3 to 3 without cuts, the
// gap of 6 gives ceil(6 / 1.7) = 4 parts, each 1.5 m wide.
std::vector<double> cuts(double from, double to, std::vector<double> at) {
  at.insert(at.end(), {from, to});
  std::ranges::sort(at);
  std::vector<double> fine;
  for (const double cut : at) {
    if (cut < from || cut > to) continue;
    if (!fine.empty()) {
      const double last = fine.back(), gap = cut - last;
      if (gap < 1e-6) continue;
      const int parts = int(std::ceil(gap / PANEL));
      for (int i = 1; i < parts; ++i) fine.push_back(last + gap * i / parts);
    }
    fine.push_back(cut);
  }
  return fine;
}

}  // namespace

// The wall lies in its own plane z = 0 with +z pointing outwards. A hole's x is its middle and its
// y is its lower edge.
void add_wall(Form& form, const Transform& pose, double width, double low, double high,
              const std::vector<Hole>& holes) {
  std::vector<double> xs, ys;
  for (const Hole& hole : holes) {
    xs.insert(xs.end(), {hole.x - hole.size.x / 2, hole.x + hole.size.x / 2});
    ys.insert(ys.end(), {hole.y, hole.y + hole.size.y});
  }
  // Splashes need a row of corners near the ground.
  if (low < 0.4 && high > 1.2) ys.push_back(0.9);
  xs = cuts(-width / 2, width / 2, std::move(xs));
  ys = cuts(low, high, std::move(ys));

  const Paint wall = form.paint;
  Shell panels;
  for (std::size_t i = 0; i + 1 < xs.size(); ++i) {
    for (std::size_t j = 0; j + 1 < ys.size(); ++j) {
      // Grid lines run along the edges of every hole, so a panel lies either wholly inside a hole
      // or wholly outside, and testing its middle is enough.
      const Vec2 middle((xs[i] + xs[i + 1]) / 2, (ys[j] + ys[j + 1]) / 2);
      const bool open = std::ranges::any_of(holes, [&](const Hole& hole) {
        return std::abs(middle.x - hole.x) < hole.size.x / 2 && middle.y > hole.y &&
               middle.y < hole.y + hole.size.y;
      });
      if (open) continue;
      const int first = panels.add({xs[i], ys[j], 0});
      panels.add({xs[i + 1], ys[j], 0});
      panels.add({xs[i + 1], ys[j + 1], 0});
      panels.add({xs[i], ys[j + 1], 0});
      panels.face(first, first + 1, first + 2, first + 3);
    }
  }
  form.add(panels, pose);

  for (const Hole& hole : holes) {
    const double l = hole.x - hole.size.x / 2, r = hole.x + hole.size.x / 2, b = hole.y,
                 t = hole.y + hole.size.y;
    Shell reveal;  // the sides of the hole
    // Corners 0 to 3 go around the hole in the wall's plane, and 4 to 7 repeat them at the back,
    // so corner i has its partner at i + 4.
    for (const double z : {0.0, -DEEP})
      for (const Vec2& p : {Vec2(l, b), Vec2(r, b), Vec2(r, t), Vec2(l, t)}) reveal.add({p, z});
    for (int side = 0; side < 4; ++side) {
      const int next = (side + 1) % 4;
      // In this order the four sides look into the opening, the lower one upwards.
      reveal.face(side, next, next + 4, side + 4);
    }
    form.paint = darker(wall, 0.12);
    form.add(reveal, pose);

    form.paint = {&OPENINGS, {1, 1, 1}, 0, {}, 0};
    // The openings share one picture of four columns and two rows. Kind 5 takes column 1, row 1,
    // from (0.254, 0.504) to (0.496, 0.996); the small inset keeps neighbouring cells from
    // bleeding in.
    const Vec2 cell(0.25, 0.5), edge(0.004);
    const Vec2 from = Vec2(hole.kind % 4, hole.kind / 4) * cell + edge, to = from + cell - 2.0 * edge;
    const auto corner = [&](double x, double y, double u, double v) {
      return Corner{pose * Vec3(x, y, -DEEP), {u, v}};
    };
    // v grows downwards in the picture, so the lower corners take to.y and the upper ones from.y.
    add_face(form, corner(l, b, from.x, to.y), corner(r, b, to.x, to.y), corner(r, t, to.x, from.y),
             corner(l, t, from.x, from.y));

    constexpr double ON_REVEAL = 0.01;  // m; in one plane both would flicker
    // Kinds up to BOARDED get a sill and DOOR gets a step; other kinds get neither. Both have
    // their top 1 cm above the lower edge of the hole.
    if (hole.kind <= BOARDED) {
      form.paint = STONE;
      form.box({hole.size.x + 0.24, 0.09, 0.16}, pose * at({hole.x, b - 0.045 + ON_REVEAL, 0.03}), 0);
    } else if (hole.kind == DOOR) {
      form.paint = STONE;
      form.box({hole.size.x + 0.4, 0.16, 0.55}, pose * at({hole.x, b - 0.08 + ON_REVEAL, 0.2}), 0);
    }
    form.paint = wall;
  }
}

void add_walls(Form& form, const Vec2& size, double low, double high,
               const std::array<std::vector<Hole>, 4>& holes) {
  // The sides go front (+z), right (+x), back, left, and holes must be listed in that order. Sides
  // 0 and 2 are as wide as size.x, the others as size.y.
  const Transform sides[] = {pose_at({0, 0, size.y / 2}, {}), pose_at({size.x / 2, 0, 0}, {0, 90, 0}),
                             pose_at({0, 0, -size.y / 2}, {0, 180, 0}),
                             pose_at({-size.x / 2, 0, 0}, {0, -90, 0})};
  for (std::size_t i = 0; i < 4; ++i)
    add_wall(form, sides[i], i % 2 == 0 ? size.x : size.y, low, high, holes[i]);
}

void add_plinth(Form& form, const Vec2& size, double high) {
  const Paint before = form.paint;
  form.paint = STONE;
  constexpr double PROUD = 0.07, CELLAR = 0.9;
  // The box runs from 0.9 m below zero up to high. With high = 0.5 it is 1.4 m tall and centred at
  // -0.2.
  form.box({size.x + 2 * PROUD, high + CELLAR, size.y + 2 * PROUD}, at({0, (high - CELLAR) / 2, 0}), 0);
  form.paint = before;
}

void add_roof(Form& form, const Vec2& size, const Gable& gable, const Paint& gable_paint) {
  const Paint before = form.paint;
  const double x = size.x / 2, z = size.y / 2, rise = gable.ridge - gable.eaves;
  // The ridge runs along x. A hip above zero slopes both ends as well, and they then overhang like
  // the eaves; with zero the ends are upright gables with a verge of 0.3 m.
  const double verge = gable.hip > 0 ? gable.overhang : 0.3, steep = rise / z;
  constexpr double THICK = 0.13;

  // The ridge sags between its ends.
  constexpr int STEPS = 4;
  // The slope continues past the wall, so the eaves hang lower than gable.eaves. A rise of 4 over
  // a half depth of 4 with an overhang of 0.5 puts them 0.5 m lower.
  const double end = x - gable.hip, far = x + verge, low = gable.eaves - steep * gable.overhang;
  const double repeat = TILES.repeat;
  const auto ridge = [&](double share) {
    // Runs from -1 to 1, so the sag is full in the middle and zero at both ends. A sag of 0.2
    // lowers the ridge by 0.15 a quarter of the way along.
    const double at = lerp(-1, 1, share);
    return Vec3(at * (gable.hip > 0 ? end : far), gable.ridge - gable.sag * (1 - at * at) + THICK, 0);
  };
  const auto eave = [&](double share, double side) {
    return Vec3(lerp(-far, far, share), low + THICK, side * (z + gable.overhang));
  };
  const double slope = std::hypot(z + gable.overhang, gable.ridge - low) * repeat;
  for (const double side : {1.0, -1.0}) {
    for (int i = 0; i < STEPS; ++i) {
      const double a = double(i) / STEPS, b = double(i + 1) / STEPS;
      const Corner low_a{eave(a, side), {eave(a, side).x * repeat, slope}},
          low_b{eave(b, side), {eave(b, side).x * repeat, slope}}, high_a{ridge(a), {ridge(a).x * repeat, 0}},
          high_b{ridge(b), {ridge(b).x * repeat, 0}};
      // The far slope is a mirror image, so its corners are taken the other way round to keep
      // facing outwards.
      if (side > 0)
        add_face(form, low_a, low_b, high_b, high_a);
      else
        add_face(form, low_b, low_a, high_a, high_b);
    }
  }
  // The ridge does not sag at its ends, so the tips of these triangles meet it exactly. The sign
  // of side also flips z, which keeps both facing outwards.
  if (gable.hip > 0) {
    const double length = std::hypot(gable.hip + verge, gable.ridge - low) * repeat;
    for (const double side : {1.0, -1.0}) {
      Shell face;
      face.add({side * far, low + THICK, side * (z + gable.overhang)});
      face.add({side * far, low + THICK, -side * (z + gable.overhang)});
      face.add({side * end, gable.ridge + THICK, 0});
      face.face(0, 1, 2);
      form.add(face);
      // add_face takes four corners only, so the last three are given their uv here in the same
      // way.
      auto& corners = std::ranges::find(form.surfaces, *form.paint.finish, &Form::Surface::finish)->corners;
      const Vec2 uv[] = {
          {0, length}, {2 * (z + gable.overhang) * repeat, length}, {(z + gable.overhang) * repeat, 0}};
      for (std::size_t i = 0; i < 3; ++i) corners[corners.size() - 3 + i].uv = uv[i];
    }
  }

  // Its edge and its underside.
  form.paint = DARK_TIMBER;
  for (const double side : {1.0, -1.0}) {
    form.box({2 * far, THICK, 0.05}, at({0, low + THICK / 2, side * (z + gable.overhang - 0.02)}), 0);
    Shell under;
    under.add({-far, low, side * (z + gable.overhang)});
    under.add({far, low, side * (z + gable.overhang)});
    under.add({far, gable.eaves + 0.02, side * z});
    under.add({-far, gable.eaves + 0.02, side * z});
    if (side > 0)
      under.face(3, 2, 1, 0);
    else
      under.face(0, 1, 2, 3);
    form.add(under);
  }
  if (gable.hip == 0) {
    for (const double side : {1.0, -1.0}) {
      for (const double half : {1.0, -1.0}) {  // boards along the verges
        const Vec3 foot(side * far, low + THICK / 2, half * (z + gable.overhang)),
            top(side * far, gable.ridge + THICK / 2, 0);
        const Vec3 way = top - foot;
        // The box is long in z, and facing turns that axis from the foot to the ridge.
        form.box({0.05, THICK, length(way)}, Transform{facing(way), (foot + top) * 0.5}, 0);
      }
      for (const double half : {1.0, -1.0}) {  // and boards below the tiles
        Shell under;
        under.add({side * x, low, half * (z + gable.overhang)});
        under.add({side * far, low, half * (z + gable.overhang)});
        under.add({side * far, gable.ridge, 0});
        under.add({side * x, gable.ridge, 0});
        // Mirroring along either axis reverses the order of corners and mirroring along both
        // restores it, hence the product.
        if (side * half > 0)
          under.face(3, 2, 1, 0);
        else
          under.face(0, 1, 2, 3);
        form.add(under);
      }
      form.paint = gable_paint;
      Shell gable_end;
      gable_end.add({side * x, gable.eaves - 0.02, side * z});
      gable_end.add({side * x, gable.eaves - 0.02, -side * z});
      gable_end.add({side * x, gable.ridge, 0});
      gable_end.face(0, 1, 2);
      form.add(gable_end);
      // The next end starts with timber boards again.
      form.paint = DARK_TIMBER;
    }
  }
  form.paint = before;
}

void add_chimney(Form& form, const Vec3& foot, double height) {
  const Paint before = form.paint;
  form.paint = BRICKS;
  form.box({0.62, height, 0.62}, at(foot + Vec3(0, height / 2, 0)), 0);
  form.paint = STONE;
  form.box({0.78, 0.12, 0.78}, at(foot + Vec3(0, height, 0)), 0);
  form.paint = METAL;
  // The stone cap ends 0.06 above height and this plate starts at 0.05, so they overlap by 1 cm
  // and leave no gap.
  form.box({0.3, 0.06, 0.3}, at(foot + Vec3(0, height + 0.08, 0)), 0);
  form.paint = before;
}

namespace {

// A lump of broken wall, no two of its faces parallel.
void add_lump(Form& form, Random& random, const Vec3& size, const Transform& pose) {
  constexpr int SIDES = 5;
  std::vector<Polygon> outlines(2);
  for (int i = 0; i < SIDES; ++i) {
    // Corners are 72 degrees apart and shift by at most 0.3 of that, so they keep their order and
    // the outline never crosses itself.
    const double angle = TAU * (i + random.real(-0.3, 0.3)) / SIDES;
    for (Polygon& outline : outlines)
      outline.push_back(Vec2(std::cos(angle) * size.x, std::sin(angle) * size.z) * random.real(0.34, 0.62));
  }
  const double heights[] = {-size.y / 2, size.y / 2};
  const Vec2 slant(random.real(-0.5, 0.5), random.real(-0.5, 0.5));
  // Only the upper face is tilted; the lower one stays flat.
  form.add(loft(outlines, heights)
               .bend([&](const Vec3& p) { return p + UP * (p.y > 0 ? slant.x * p.x + slant.y * p.z : 0); })
               .outward(),
           pose);
}

}  // namespace

void add_rubble(Form& form, const Vec3& middle, const Vec2& reach, int pieces, std::uint64_t seed) {
  Random random(seed);
  // The smaller reach sets the height: a heap of 3 by 2 m rises about 0.68 m before the noise. Its
  // rim starts below zero, so the edge sinks into the ground.
  const double high = 0.34 * std::min(reach.x, reach.y);
  const Paint before = form.paint;
  form.paint = darker(before, 0.18);
  form.paint.mottle = 0.3;
  form.add(
      lathe({{1, -0.12}, {0.8, 0.12 * high}, {0.5, 0.62 * high}, {0.2, 0.94 * high}, {0, high}}, 13)
          .bend([&](const Vec3& p) {  // dust and grit
            const Vec2 out = Vec2(p.x, p.z) * reach * (0.88 + 0.14 * mottled({p.x, double(seed), p.z}, 0.6));
            return Vec3(out.x, p.y * (1 + 0.35 * mottled({p.z, double(seed), p.x}, 0.5)), out.y);
          }),
      at(middle));
  form.paint = before;
  for (int i = 0; i < pieces; ++i) {
    // The root spreads the pieces evenly over the area; without it they would crowd in the middle.
    const double angle = random.real(0, TAU), away = std::sqrt(random.real());
    const double size = random.real(0.16, 0.62) * (1.2 - 0.6 * away);
    // Pieces follow the curve of the mound, from 1.15 times its height in the middle down to zero
    // at the rim.
    const double heap = 1.15 * high * (1 - away * away);
    form.paint = darker(before, random.real(-0.12, 0.2));
    add_lump(form, random, {size * random.real(1, 2), size * random.real(0.35, 0.8), size},
             pose_at(middle + Vec3(std::cos(angle) * reach.x * away, heap + size * 0.1,
                                   std::sin(angle) * reach.y * away),
                     {random.real(-28, 28), random.real(0, 360), random.real(-28, 28)}));
  }
  form.paint = before;
}

// Colours are held by corners and blended between them, so the splashes depend on the extra row
// that add_wall cuts at 0.9 m.
void age_walls(Form& form, double eaves) {
  const Color soil = rgb(0x8a7a64);
  for (auto& surface : form.surfaces) {
    if (surface.finish == TILES || surface.finish == OPENINGS) continue;
    for (auto& corner : surface.corners) {
      const Vec3& at = corner.at;
      if (surface.finish == PLASTER) {
        // Without the mottling, soil covers 45 % up to 0.2 m, about 2 % at 0.9 m and nothing from
        // 1 m.
        const double splashed = smoothstep(1.0 + 0.3 * mottled(at, 2.1), 0.2, at.y);
        corner.color = lerp(corner.color, soil, 0.45 * splashed);
      }
      // Darkens the top 0.8 m of the wall by up to 14 %, 7 % halfway. Above the eaves it stops, so
      // gables keep their colour.
      const double damp = smoothstep(eaves - 0.8, eaves, at.y) * (at.y <= eaves + 0.1 ? 0.14 : 0);
      const double stain = 0.05 * mottled(at, 3.0);
      const double light = 1 - damp + stain;
      corner.color = {clamp(corner.color.r * light, 0, 1), clamp(corner.color.g * light, 0, 1),
                      clamp(corner.color.b * light, 0, 1), corner.color.a};
    }
  }
}

}  // namespace tess::Town
