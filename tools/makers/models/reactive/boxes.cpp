/*
 * Shapes reactive boxes from stacked outlines, slabs, thin blocks and bolts, placed mostly by
 * shares of a Tile so that a recipe follows the size given in ERA::MODELS. The row number in that
 * table also picks the builder in KINDS, so both must keep the same order. make_reactive_boxes
 * runs a builder with detail and again plain, adds a torn form from spent and saves the three as
 * one file, while reactive_box adds one detailed box to the caller's form. stack and lug draw in
 * whatever form.paint holds, so builders set it first.
 */
#include "models/reactive/boxes.hpp"

#include "kit/model_file.hpp"
#include "models/models.hpp"
#include "models/paints.hpp"
#include "vehicle/outside/era.hpp"

namespace tess {

namespace {

const Finish CASING{"Reactive casing", 0.27, 0.72, 4.2};
// Nearly white, because these colours shade the vehicle's paint instead of replacing it; the
// darker ones below set off rims and scorched metal.
const Paint SKIN{&CASING, hex_color("fbfcf7"), 0.35, hex_color("ffffff"), 0.03};
const Paint RIM{&CASING, hex_color("b7b9ae"), 0.4, hex_color("e6e6da"), 0.04};
const Paint STUD{&CASING, hex_color("dadcce"), 0.3, hex_color("ffffff"), 0.03};
const Paint SCORCH{&CASING, hex_color("666059"), 0.4, hex_color("8d867a"), 0.25};
const Paint TORN{&CASING, hex_color("9c9080"), 0.5, hex_color("c9bda8"), 0.2};

// Centred on the origin, so depth shares count from back(): with a depth of 0.1 m, share 0 lies at
// z = -0.05 and share 1 at +0.05.
struct Tile {
  Vec3 size;  // m: width, height, depth
  double back() const { return -size.z / 2; }
  Vec2 face() const { return Vec2(size); }
};

// Outlines one above the other towards +z: each a share of the size, at a share of the depth.
struct Layer {
  Vec2 share;
  double depth;
  double cut = 0.1;  // of the corners, as a share of the shorter side
  // Moves the outline off the centre, as a share of the face.
  Vec2 shift{0.0};
};
void stack(Form& form, const Tile& tile, const std::vector<Layer>& layers) {
  std::vector<Polygon> outlines;
  std::vector<double> heights;
  for (const Layer& layer : layers) {
    const Vec2 size = layer.share * tile.face();
    outlines.push_back(
        scaled(rounded(size, std::min(size.x, size.y) * layer.cut, 1), {1, 1}, layer.shift * tile.face()));
    heights.push_back(tile.back() + layer.depth * tile.size.z);
  }
  // The loft rises along its own y axis; the quarter turn brings that onto z, where the heights
  // were measured.
  form.add(loft(outlines, heights), Transform{rotation(Angles{90, 0, 0}), {}});
}

// Leaves form.paint at STUD, so a loop that goes on with another part must set its paint again.
void stud(Form& form, const Tile& tile, const Vec2& at_share, double depth, double radius = 0.011) {
  form.paint = STUD;
  form.bolt(
      Transform{rotation(Angles{90, 0, 0}), Vec3(at_share * tile.face(), tile.back() + depth * tile.size.z)},
      radius);
}

// Mixed units: at_share, from and to are shares of the tile, but size is in metres. Callers that
// want a share there multiply by the tile's size themselves.
void lug(Form& form, const Tile& tile, const Vec2& at_share, const Vec2& size, double from, double to) {
  const double depth = (to - from) * tile.size.z;
  form.box({size, depth}, at(Vec3(at_share * tile.face(), tile.back() + (from + to) / 2 * tile.size.z)),
           0.003);
}

// A tray of sheet steel: pressed rims, a latch on either side.
void pressed_tray(Form& form, const Tile& tile, bool plain) {
  form.paint = RIM;
  stack(form, tile, {{{1, 1}, 0}, {{1, 1}, 0.12}, {{0.95, 0.93}, 0.2}});
  form.paint = SKIN;
  // Starts at 0.18, below the rim's top at 0.2, so that no gap shows between them.
  stack(form, tile, {{{0.93, 0.9}, 0.18}, {{0.93, 0.9}, 0.8}, {{0.88, 0.83}, 0.96}});
  if (plain) return;
  for (double y : {-0.26, 0.0, 0.26}) {
    form.paint = SKIN;
    lug(form, tile, {0, y}, {0.74 * tile.size.x, 0.03}, 0.94, 1.0);
  }
  for (double x : {-0.47, 0.47}) {
    form.paint = STUD;
    lug(form, tile, {x, 0}, {0.022, 0.07}, 0.15, 0.82);
    for (double y : {-0.42, 0.42}) stud(form, tile, {x * 0.97, y}, 0.14, 0.009);
  }
}

// A bulging tile held at both sides.
void bulging_tile(Form& form, const Tile& tile, bool plain) {
  form.paint = RIM;
  stack(form, tile, {{{1, 0.9}, 0, 0.16}, {{1, 0.9}, 0.1, 0.16}, {{0.9, 0.96}, 0.16, 0.12}});
  form.paint = SKIN;
  // The cover is a piece of a cylinder: its sides fall away.
  Shell cover;
  const int steps = plain ? 6 : 12;
  Polygon arc_side;
  for (int i = 0; i <= steps; ++i) {
    // t runs from -1 to 1 across the tile. The depth share falls with its square, from 0.98 in the
    // middle to 0.62 at both sides.
    const double t = 2.0 * i / steps - 1;
    arc_side.emplace_back(t * 0.44 * tile.size.x, tile.back() + tile.size.z * (0.98 - 0.36 * t * t));
  }
  arc_side.emplace_back(0.45 * tile.size.x, tile.back() + 0.12 * tile.size.z);
  arc_side.emplace_back(-0.45 * tile.size.x, tile.back() + 0.12 * tile.size.z);
  // The outline is drawn as width and depth. Mirroring the depth makes its clockwise order
  // counter-clockwise, and the turn by -90 degrees then carries the mirrored depth back to +z.
  form.add(slab(scaled(arc_side, {1, -1}), 0.94 * tile.size.y, plain ? 0 : 0.006),
           Transform{rotation(Angles{-90, 0, 0}), {}});
  if (plain) return;
  for (double x : {-0.462, 0.462}) {
    form.paint = RIM;
    lug(form, tile, {x, 0}, {0.034, 0.5 * tile.size.y}, 0.08, 0.42);
    for (double y : {-0.17, 0.17}) stud(form, tile, {x, y}, 0.42);
  }
  form.paint = STUD;
  lug(form, tile, {0, 0.4}, {0.1, 0.016}, 0.95, 1.0);
}

// Low and wide: a flat lid in a frame, short ears.
void low_case(Form& form, const Tile& tile, bool plain) {
  form.paint = RIM;
  stack(form, tile, {{{0.94, 1}, 0, 0.05}, {{0.94, 1}, 0.5, 0.05}, {{0.9, 0.93}, 0.62, 0.05}});
  form.paint = SKIN;
  // The plain form has no raised panels, so its lid itself rises to the full depth that the panels
  // reach in the detailed one.
  stack(form, tile,
        {{{0.84, 0.83}, 0.6, 0.08}, {{0.84, 0.83}, 0.86, 0.08}, {{0.8, 0.75}, plain ? 1 : 0.95, 0.08}});
  if (plain) return;
  for (double x : {-0.2, 0.2}) {
    form.paint = darker(SKIN, 0.08);
    lug(form, tile, {x, 0}, {0.32 * tile.size.x, 0.52 * tile.size.y}, 0.94, 1.0);
  }
  for (double x : {-0.478, 0.478}) {
    for (double y : {-0.28, 0.28}) {
      form.paint = RIM;
      lug(form, tile, {x, y}, {0.024, 0.05}, 0, 0.3);
      stud(form, tile, {x, y}, 0.3, 0.008);
    }
  }
}

// A folded cover of two slopes that meet in a joint.
void folded_cover(Form& form, const Tile& tile, bool plain) {
  form.paint = RIM;
  stack(form, tile, {{{1, 1}, 0, 0.08}, {{1, 1}, 0.26, 0.08}, {{0.97, 0.95}, 0.32, 0.08}});
  const double w = 0.93 * tile.size.x, h = tile.size.y, back = tile.back(), d = tile.size.z;
  const Polygon side{{-0.46 * h, back + 0.3 * d}, {0.46 * h, back + 0.3 * d},   {0.46 * h, back + 0.62 * d},
                     {0.07 * h, back + 0.98 * d}, {-0.07 * h, back + 0.98 * d}, {-0.46 * h, back + 0.72 * d}};
  form.paint = SKIN;
  for (double half : {-1.0, 1.0}) {
    // The plain cover is one piece over the whole width, so one pass is enough.
    if (plain && half < 0) continue;
    // Halves centred a quarter of the width from the middle, each 4 mm short of half the width,
    // leave a joint 4 mm wide.
    const double width = plain ? w : w / 2 - 0.004, x = plain ? 0 : half * w / 4;
    // The outline's first number is the height, its second the depth.
    Shell cover = slab(side, width, plain ? 0 : 0.005);
    // Swapping the axes in a cycle keeps the handedness, so faces still point outwards; x then
    // moves the half to its side.
    cover.bend([&](const Vec3& p) { return Vec3(x + p.z, p.x, p.y); });
    form.add(cover);
  }
  if (plain) return;
  for (double x : {-0.24, 0.24}) {
    form.paint = RIM;
    lug(form, tile, {x, 0}, {0.3 * tile.size.x, 0.07 * h}, 0.96, 1.0);
    // The lower slope starts further out than the upper, at 0.72 against 0.62, and its studs
    // follow.
    for (double y : {-0.44, 0.44}) stud(form, tile, {x * 1.7, y}, y > 0 ? 0.6 : 0.68, 0.01);
  }
}

// The base stays, its cover torn outward.
void spent(Form& form, const Tile& tile) {
  form.paint = SCORCH;
  stack(form, tile, {{{1, 1}, 0}, {{1, 1}, 0.12}, {{0.95, 0.93}, 0.18}});
  const Polygon flap{{-0.47, -0.44}, {-0.25, -0.45}, {-0.18, -0.22}, {-0.27, -0.1},
                     {-0.16, 0.08},  {-0.36, 0.2},   {-0.31, 0.45},  {-0.47, 0.45}};
  for (double half : {1.0, -1.0}) {
    form.paint = TORN;
    // For the second flap both axes change sign, which is a half turn and not a mirror image, so
    // the outline keeps its winding.
    Shell sheet_metal = slab(scaled(flap, {half * tile.size.x, (half > 0 ? 1 : -1) * tile.size.y}), 0.006);
    sheet_metal.bend([&](const Vec3& p) {
      // 0 at the outer edge, where the sheet still holds, and about 0.66 at the flap's innermost
      // point, 0.16 of the width from the middle.
      const double in = 1 - std::abs(p.x) / (0.47 * tile.size.x);
      // Grows with the square, so the sheet bends ever more steeply. At that innermost point it
      // adds 0.28 to 0.70 of the depth, depending on the sine, whose waves are about 16 cm long on
      // a tile of any size.
      const double curl = in * in * 1.6 * (0.7 + 0.3 * std::sin(40 * p.y));
      return Vec3(p.x * (1 - 0.1 * in), p.y, p.z + tile.back() + tile.size.z * (0.2 + curl));
    });
    form.add(sheet_metal);
  }
  form.paint = SCORCH;
  lug(form, tile, {0, -0.43}, {0.72 * tile.size.x, 0.018}, 0.14, 0.26);
  for (double x : {-0.44, 0.44})
    for (double y : {-0.42, 0.42}) stud(form, tile, {x, y}, 0.16, 0.009);
}

// ---- Three that the game draws from its own recipes; these are their portraits

void latched_box(Form& form, const Tile& tile, bool) {
  form.paint = RIM;
  stack(form, tile, {{{0.98, 0.98}, 0}, {{0.98, 0.98}, 0.14}, {{0.93, 0.93}, 0.23}});
  form.paint = SKIN;
  stack(form, tile, {{{0.93, 0.93}, 0.24}, {{0.93, 0.93}, 0.76}, {{0.85, 0.85}, 0.94}});
  form.paint = STUD;
  for (double x : {-0.33, 0.33}) lug(form, tile, {x, -0.36}, tile.face() * Vec2(0.15, 0.07), 0.94, 1);
  form.paint = RIM;
  lug(form, tile, {0, 0.43}, tile.face() * Vec2(0.82, 0.045), 0.86, 0.92);
  for (double x : {-0.424, 0.424})
    for (double y : {-0.374, 0.374}) stud(form, tile, {x, y}, 0.3, 0.007);
}

// The flag has no name here, nor in latched_box and split_box: their details are drawn whatever
// the caller asks.
void wedge_box(Form& form, const Tile& tile, bool) {
  form.paint = RIM;
  stack(form, tile, {{{0.98, 0.98}, 0}, {{0.98, 0.98}, 0.14}, {{0.93, 0.93}, 0.23}});
  const double h = tile.size.y, d = tile.size.z, back = tile.back();
  form.paint = darker(SKIN, 0.05);
  Shell cover = slab({{-0.46 * h, back + 0.23 * d},
                      {0.46 * h, back + 0.23 * d},
                      {0.46 * h, back + 0.5 * d},
                      {0.42 * h, back + 0.97 * d},
                      {-0.37 * h, back + 0.5 * d},
                      {-0.46 * h, back + 0.42 * d}},
                     0.92 * tile.size.x, 0.005);
  form.add(cover.bend([](const Vec3& p) { return Vec3(p.z, p.x, p.y); }));
  form.paint = RIM;
  lug(form, tile, {0, 0.345}, tile.face() * Vec2(0.82, 0.064), 0.86, 0.97);
  form.paint = STUD;
  for (double x : {-0.31, 0.31}) lug(form, tile, {x, -0.3}, tile.face() * Vec2(0.12, 0.12), 0.45, 0.64);
  // The front slants outwards to the top, so the upper studs sit near 0.97 and the lower ones near
  // 0.5.
  for (double x : {-0.424, 0.424})
    for (double y : {-0.4, 0.4}) stud(form, tile, {x, y}, y > 0 ? 0.97 : 0.5, 0.009);
}

void split_box(Form& form, const Tile& tile, bool) {
  form.paint = RIM;
  stack(form, tile, {{{0.98, 0.98}, 0}, {{0.98, 0.98}, 0.14}, {{0.93, 0.93}, 0.23}, {{0.93, 0.93}, 0.5}});
  for (double side : {-1.0, 1.0}) {
    form.paint = side < 0 ? SKIN : darker(SKIN, 0.05);
    // Each half is 0.442 wide around 0.231, so it begins 0.01 from the middle and a groove of 0.02
    // of the width stays open.
    const Vec2 shift(side * 0.231, 0);
    stack(form, tile,
          {{{0.442, 0.84}, 0.49, 0.1, shift},
           {{0.442, 0.84}, 0.75, 0.1, shift},
           {{0.386, 0.71}, 0.94, 0.1, shift}});
    form.paint = STUD;
    lug(form, tile, {side * 0.23, 0.3}, tile.face() * Vec2(0.19, 0.055), 0.92, 0.98);
    // Here side picks bottom or top, so the two passes also lay one strip along each of these
    // edges.
    lug(form, tile, {0, side * 0.445}, tile.face() * Vec2(0.86, 0.045), 0.5, 0.62);
  }
}

struct Kind {
  void (*build)(Form& form, const Tile& tile, bool plain);
};
constexpr Kind KINDS[] = {{latched_box},  {wedge_box}, {split_box},   {pressed_tray},
                          {bulging_tile}, {low_case},  {folded_cover}};

}  // namespace

// The row must exist in both tables, as neither index is checked.
void reactive_box(Form& form, int model) {
  KINDS[model].build(form, {ERA::MODELS[model].size}, false);
}

void chevron_wing(Form& form, int model) {
  const bool heavy = model == 2;
  const Tile tile{ERA::MODELS[model].size};
  const double slant = (heavy ? -0.72 : -0.65) * tile.size.z, lip = heavy ? 1.2 : 0.94;
  // Builds the layers in a form of their own, so that the tilt moves only the new corners and not
  // what the caller's form already holds.
  const auto tilted = [&](std::vector<Layer> layers) {
    Form part;
    part.paint = form.paint;
    stack(part, tile, layers);
    // The base lies flat, the cover leans back.
    for (Form::Surface& surface : part.surfaces) {
      for (Form::Corner& corner : surface.corners) {
        // 0 up to a depth share of 0.13 and 1 from 0.14, so the base's two outlines stay put and
        // the lip moves fully. It is read before the corner moves, since it depends on the old z.
        const double share = smoothstep(0.13, 0.14, (corner.at.z - tile.back()) / tile.size.z);
        // With the lighter wing the lip, at 0.94, sinks to about 0.29 at the top edge and rises to
        // about 1.59 at the bottom.
        corner.at.z += share * slant * corner.at.y / (0.49 * tile.size.y);
        // A shear that adds k times y to z takes k times the normal's z from its y; without this
        // the light would fall as on an upright cover.
        corner.normal =
            normalized(corner.normal - Vec3(0, share * slant / (0.49 * tile.size.y) * corner.normal.z, 0));
      }
    }
    form.add(part);
  };
  form.paint = RIM;
  tilted({{{0.97, 0.99}, 0, 0.05}, {{0.97, 0.99}, 0.13, 0.05}, {{1, 0.99}, lip, 0.05}});
  form.paint = SKIN;
  tilted({{{1, 0.99}, lip, 0.05}, {{1, 0.99}, lip + 0.04, 0.05}, {{0.95, 0.95}, lip + 0.13, 0.05}});
}

void make_reactive_boxes() {
  for (int model = 0; model < int(ERA::MODELS.size()); ++model) {
    const ERA::Model& kind = ERA::MODELS[model];
    // Rows that name no model file get none.
    if (kind.model.empty()) continue;
    const Tile tile{kind.size};
    Form exterior, ruined, trace;
    KINDS[model].build(exterior, tile, false);
    KINDS[model].build(trace, tile, true);
    spent(ruined, tile);
    for (Form* form : {&exterior, &trace}) form->fill(kind.size, false);
    for (Form* form : {&exterior, &ruined}) form->shade(0.6, false);
    // The file takes pointers to the forms, so it is saved while they still live, within this pass
    // of the loop.
    ModelFile{{{"Exterior", &exterior}, {"Spent", &ruined}, {"Trace", &trace}}}.save(std::string(kind.model));
  }
}

}  // namespace tess
