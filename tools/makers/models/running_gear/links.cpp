// Track links of unit size: x across, the pins at y = 0, the ground towards +y, z along
// the belt. They are drawn about 50 cm wide, 4.5 cm thick and 16 cm long, so a round
// pin is flat here.

#include "engine/core/text.hpp"
#include "kit/model_file.hpp"
#include "models/models.hpp"
#include "models/running_gear/running_gear.hpp"

namespace tess {

namespace {

const Finish LINK{"Track link", 0.35, 0.72, 3};
const Paint BODY{&LINK, hex_color("5e594f"), 0.8, hex_color("948f84"), 0.14};
const Paint WORN{&LINK, hex_color("8d887c"), 0.5, hex_color("b3aea2"), 0.1};  // polished by the ground
const Paint DIRT{&LINK, hex_color("4f473b"), 0.2, hex_color("6b6252"), 0.2};
const Paint HOLLOW{&LINK, hex_color("332f28")};  // between worn bars
const Paint PAD{&LINK, hex_color("30302d"), 0.4, hex_color("47473f"), 0.1};

constexpr Vec3 METRES(0.5, 0.045, 0.16);  // what a unit stands for
constexpr double GROUND = 0.62, INSIDE = -0.32;
constexpr double LOW = -0.24, HIGH = 0.42;  // of its ends

// A block between two heights.
void block(Form& form, const Vec3& from, const Vec3& to) {
  const Vec3 size = (to - from) * METRES;
  form.add(box(size), scaled(1.0 / METRES) * at((from + to) * 0.5 * METRES));
}

// One whose long edges to the ground are worn.
void worn_block(Form& form, const Vec3& from, const Vec3& to, double bevel) {
  const Vec3 low = from * METRES, high = to * METRES;
  const std::array<Vec2, 6> profile{{{low.z, low.y},  // z, y
                                     {low.z, high.y - bevel},
                                     {low.z + bevel, high.y},
                                     {high.z - bevel, high.y},
                                     {high.z, high.y - bevel},
                                     {high.z, low.y}}};
  Shell bar;
  for (const double x : {low.x, high.x})
    for (const Vec2& point : profile) bar.add({x, point.y, point.x});
  for (int i = 0; i < 6; ++i) bar.face(i, i + 6, (i + 1) % 6 + 6, (i + 1) % 6, i == 1 || i == 3);
  for (const int side : {0, 6}) {
    const auto corner = [&](int i) { return side + (side == 0 ? i : 5 - i); };
    bar.face(corner(0), corner(1), corner(4), corner(5));
    bar.face(corner(1), corner(2), corner(3), corner(4));
  }
  form.add(bar.outward(), scaled(1.0 / METRES));
}

// Only what is seen of a flat place from outside.
void patch(Form& form, const Vec2& from, const Vec2& to, double y) {  // x, z
  Shell flat;
  for (const Vec2& p : {from, Vec2(from.x, to.y), to, Vec2(to.x, from.y)})
    flat.add(Vec3(p.x, y, p.y) * METRES);
  flat.face(0, 1, 2, 3);
  form.add(flat, scaled(1.0 / METRES));
}

// An eye for the pin, from x to x, at the front or rear edge.
void eye(Form& form, double from, double to, double z, int sides, bool closed = true) {
  const double radius = 0.0125;
  const Path axle{Vec3(from, 0, z) * METRES, Vec3(to, 0, z) * METRES};
  form.add(tube(axle, std::vector<double>{radius}, {.sides = sides, .caps = closed}), scaled(1.0 / METRES));
}

// What is seen from beside the vehicle: both ends are closed from pin to pin, and meet the neighbours'.
void close_ends(Form& form, double x, double from = -0.53, double to = 0.47) {
  constexpr double SLANT = 0.08;
  const std::array<Vec2, 8> outline{{{from, LOW + 0.14},  // z, y
                                     {from, HIGH - 0.14},
                                     {from + SLANT, HIGH},
                                     {to - SLANT, HIGH},
                                     {to, HIGH - 0.14},
                                     {to, LOW + 0.14},
                                     {to - SLANT, LOW},
                                     {from + SLANT, LOW}}};
  for (const double side : {-1.0, 1.0}) {
    Shell end;
    for (const Vec2& point : outline) end.add(Vec3(side * x, point.y, point.x) * METRES);
    for (const auto& [a, b, c, d] : {std::array{0, 1, 4, 5}, {1, 2, 3, 4}, {5, 6, 7, 0}})
      side < 0 ? end.face(d, c, b, a) : end.face(a, b, c, d);
    form.add(end, scaled(1.0 / METRES));
  }
}

// Eyes that reach between those of the next link.
void hinge(Form& form, int knuckles) {
  for (int i = 0; i < knuckles; ++i) {
    const double from = -0.47 + 0.94 * i / knuckles, to = from + 0.94 / knuckles - 0.012;
    eye(form, from, to, i % 2 ? 0.46 : -0.46, 5, false);
  }
  close_ends(form, 0.492);
  form.paint = WORN;
  for (double side : {-1.0, 1.0})
    eye(form, side * 0.492 - 0.008, side * 0.492 + 0.008, -0.4, 5);  // heads of the pin
}

// One low tooth that keeps the wheels in line, or two, to the right and left of the middle.
struct Guides {
  double apart = 0, width = 0.07;
};
void add_guides(Form& form, const Guides& guides, bool pointed = false) {
  form.paint = BODY;
  const Polygon tooth = pointed ? Polygon{{-0.24, 0}, {0, INSIDE}, {0.24, 0}}
                                : Polygon{{-0.24, 0}, {-0.1, INSIDE}, {0.1, INSIDE}, {0.24, 0}};  // z, y
  const Shell horn = slab(scaled(tooth, {METRES.z, METRES.y}), guides.width * METRES.x);
  for (double side : {-1.0, 1.0}) {
    if (guides.apart == 0 && side > 0) break;
    form.add(horn, scaled(1.0 / METRES) * at({side * guides.apart * METRES.x, 0, 0}) * ACROSS_X);
  }
}

// A cast plate with one bar across and the hollows of its casting.
void steel_link(Form& form) {
  form.paint = BODY;
  block(form, {-0.49, -0.14, -0.4}, {0.49, 0.2, 0.4});
  form.paint = DIRT;
  for (double x : {-0.34, -0.115, 0.115, 0.34}) patch(form, {x - 0.085, 0.12}, {x + 0.085, 0.33}, 0.205);
  form.paint = WORN;
  worn_block(form, {-0.49, 0.1, -0.12}, {0.49, GROUND, 0.06}, 0.006);
  form.paint = BODY;
  for (double x : {-0.47, 0.47}) block(form, {x - 0.02, 0.1, -0.34}, {x + 0.02, 0.3, 0.34});
  hinge(form, 5);
}

// Deep slanting cleats that bite, open between them so that mud falls out.
void grouser_link(Form& form) {
  form.paint = BODY;
  block(form, {-0.49, -0.14, -0.4}, {0.49, 0.16, 0.4});
  form.paint = WORN;
  for (double side : {-1.0, 1.0}) {
    const Polygon cleat{{0.02, -0.3}, {0.47, -0.02}, {0.47, 0.18}, {0.02, -0.1}};  // x, z
    Polygon seen = scaled(cleat, {side * METRES.x, -METRES.z});
    Shell bar = slab(seen, (GROUND - 0.1) * METRES.y, 0.004);
    form.add(bar, scaled(1.0 / METRES) * at({0, (GROUND + 0.1) / 2 * METRES.y, 0}) *
                      Transform{rotation(Angles{-90, 0, 0}), {}});
    form.paint = BODY;
    block(form, {side * 0.46 - 0.025, 0.1, -0.36}, {side * 0.46 + 0.025, 0.27, 0.36});
    form.paint = DIRT;
    patch(form, {side * 0.24 - 0.13, 0.2}, {side * 0.24 + 0.13, 0.36}, 0.165);
    form.paint = WORN;
  }
  hinge(form, 7);
}

// A steel frame with two rubber pads.
void rubber_link(Form& form) {
  form.paint = BODY;
  block(form, {-0.49, -0.14, -0.38}, {0.49, 0.2, 0.38});
  for (double side : {-1.0, 1.0}) {
    form.paint = PAD;
    const double from = side < 0 ? -0.45 : 0.06, to = from + 0.39;
    worn_block(form, {from, 0.15, -0.32}, {to, GROUND, 0.32}, 0.009);
    form.paint = DIRT;
    patch(form, {from + 0.17, -0.27}, {to - 0.17, 0.27}, GROUND + 0.002);
  }
  form.paint = WORN;
  block(form, {-0.03, 0.15, -0.3}, {0.03, 0.42, 0.3});
  hinge(form, 5);
}

// Twin pads on two pins, held by connectors at the ends and in the middle.
void heavy_link(Form& form) {
  form.paint = BODY;
  block(form, {-0.43, -0.16, -0.33}, {0.43, 0.24, 0.33});
  for (double side : {-1.0, 1.0}) {
    form.paint = PAD;
    const double from = side < 0 ? -0.4 : 0.055, to = from + 0.345;
    const Polygon pad{{from + 0.02, -0.27}, {to - 0.02, -0.27},  {to, -0.2},  {to, 0.2},
                      {to - 0.02, 0.27},    {from + 0.02, 0.27}, {from, 0.2}, {from, -0.2}};
    Shell rubber = slab(scaled(pad, {METRES.x, METRES.z}), (GROUND - 0.2) * METRES.y, 0.006);
    form.add(rubber, scaled(1.0 / METRES) * at({0, (GROUND + 0.2) / 2 * METRES.y, 0}) *
                         Transform{rotation(Angles{-90, 0, 0}), {}});
    form.paint = WORN;
    // The connectors reach over to the next link.
    worn_block(form, {side * 0.465 - 0.032, -0.27, -0.53}, {side * 0.465 + 0.032, 0.34, -0.03}, 0.006);
    form.bolt(scaled(1.0 / METRES) *
                  Transform{rotation(Angles{0, 0, -side * 90}), Vec3(side * 0.497, 0.03, -0.28) * METRES},
              0.007);
  }
  form.paint = WORN;
  worn_block(form, {-0.045, -0.2, -0.53}, {0.045, 0.36, -0.03}, 0.006);
  form.paint = BODY;
  close_ends(form, 0.45, -0.06, 0.5);
  for (double z : {-0.42, 0.42}) eye(form, -0.43, 0.43, z, 6);
}

// ---- Coarser forms: a plate that reaches from joint to joint, and what stands on it

// On the plate, its front and rear slanting. Both ends lie at an x, and reach from z to z.
struct Cleat {
  double from, to;
  Vec2 at_from, at_to;
  const Paint* paint;
  double top = GROUND;
};

struct Style {
  const char* file;
  void (*build)(Form& form);
  std::vector<Cleat> cleats;
  double plate = 0.2;       // its upper face
  bool connectors = false;  // at the ends, where others are closed
};
const std::array STYLES{Style{"steel", steel_link, {{-0.49, 0.49, {-0.12, 0.06}, {-0.12, 0.06}, &WORN}}},
                        Style{"grouser",
                              grouser_link,
                              {{-0.47, -0.02, {-0.02, 0.18}, {-0.3, -0.1}, &WORN},
                               {0.02, 0.47, {-0.3, -0.1}, {-0.02, 0.18}, &WORN}},
                              0.16},
                        Style{"rubber",
                              rubber_link,
                              {{-0.45, -0.06, {-0.32, 0.32}, {-0.32, 0.32}, &PAD},
                               {0.06, 0.45, {-0.32, 0.32}, {-0.32, 0.32}, &PAD}}},
                        Style{"heavy",
                              heavy_link,
                              {{-0.4, -0.055, {-0.27, 0.27}, {-0.27, 0.27}, &PAD},
                               {0.055, 0.4, {-0.27, 0.27}, {-0.27, 0.27}, &PAD}},
                              0.2,
                              true}};

void add_cleat(Form& form, const Cleat& cleat, double plate) {
  constexpr double SLANT = 0.04;
  Shell bar;
  for (const auto& [x, reach] : {std::pair(cleat.from, cleat.at_from), std::pair(cleat.to, cleat.at_to)})
    for (const Vec2& p : {Vec2(reach.x, plate), Vec2(reach.x + SLANT, cleat.top),
                          Vec2(reach.y - SLANT, cleat.top), Vec2(reach.y, plate)})
      bar.add(Vec3(x, p.y, p.x) * METRES);
  for (int i = 0; i < 3; ++i) bar.face(i + 4, i, i + 1, i + 5);
  if (cleat.from < -0.3) bar.face(3, 2, 1, 0);  // of the ends only those are seen that look outwards
  if (cleat.to > 0.3) bar.face(4, 5, 6, 7);
  form.paint = *cleat.paint;
  form.add(bar, scaled(1.0 / METRES));
}

// Neighbours hide its front and rear.
void add_plate(Form& form, double top, double reach, bool with_ends = true) {
  Shell plate;
  for (const double z : {-reach, reach})
    for (const Vec2& p : {Vec2(-0.49, -0.14), Vec2(-0.49, top), Vec2(0.49, top), Vec2(0.49, -0.14)})
      plate.add(Vec3(p, z) * METRES);
  for (int i = with_ends ? 0 : 1; i < 4; i += with_ends ? 1 : 2)
    plate.face(i, i + 4, (i + 1) % 4 + 4, (i + 1) % 4);
  form.paint = BODY;
  form.add(plate, scaled(1.0 / METRES));
}

// Upright, at both ends of the link, from z to z.
void add_ends(Form& form, double x, double from, double to, double low, double high) {
  Shell ends;
  for (const double side : {-x, x})
    for (const Vec2& p : {Vec2(from, low), Vec2(from, high), Vec2(to, high), Vec2(to, low)})  // z, y
      ends.add(Vec3(side, p.y, p.x) * METRES);
  ends.face(3, 2, 1, 0);
  ends.face(4, 5, 6, 7);
  form.add(ends, scaled(1.0 / METRES));
}

// As seen from some metres, when its eyes and bolts are smaller than a pixel.
void plain_link(Form& form, const Style& style, const Guides& guides) {
  constexpr double REACH = 0.53;  // into the next one, or one would see through where the belt bends
  add_plate(form, style.plate, REACH, false);
  if (style.connectors) {
    add_ends(form, 0.45, -0.06, 0.5, LOW, HIGH);
    form.paint = WORN;
    for (const double side : {-1.0, 1.0})
      patch(form, {side * 0.465 - 0.032, -0.53}, {side * 0.465 + 0.032, -0.03}, 0.34);
    add_ends(form, 0.497, -0.53, -0.03, -0.27, 0.34);
  } else {
    add_ends(form, 0.49, -0.5, 0.5, LOW, HIGH);  // as high as the real ones
  }
  for (const Cleat& cleat : style.cleats) add_cleat(form, cleat, style.plate);
  add_guides(form, guides, true);
}

// As seen from so far that its height is about a pixel: a roof, whose crests keep the belt's outline rough.
void flat_link(Form& form, const Style& style) {
  constexpr double EAVES = 0.12;
  const std::array<Vec2, 5> outline{{{-0.5, -0.14}, {-0.5, EAVES}, {0, GROUND}, {0.5, EAVES}, {0.5, -0.14}}};
  Shell ends, slopes[2], floor;
  for (const double x : {-0.49, 0.49})
    for (const Vec2& p : outline)  // z, y
      for (Shell* part : {&ends, &slopes[0], &slopes[1], &floor}) part->add(Vec3(x, p.y, p.x) * METRES);
  ends.face(4, 3, 1, 0), ends.face(5, 6, 8, 9);
  ends.face(3, 2, 1), ends.face(6, 7, 8);
  floor.face(9, 4, 0, 5);
  slopes[0].face(6, 1, 2, 7), slopes[1].face(7, 2, 3, 8);
  form.paint = BODY;
  for (const Shell& part : {ends, floor}) form.add(part, scaled(1.0 / METRES));
  const Paint* const cleat = style.cleats[0].paint;
  form.paint = *cleat;
  form.add(slopes[0], scaled(1.0 / METRES));
  form.paint = cleat == &WORN ? HOLLOW : BODY;
  form.add(slopes[1], scaled(1.0 / METRES));
}

void save(const Style& style, const char* variant, const Guides& guides) {
  const auto finished = [](Form form) {
    form.drop_hidden(std::array{at({0, 0, -1}), at({0, 0, 1})});
    form.shade(0.7, false);
    return form;
  };
  Form link, plain, flat, thin;
  style.build(link);
  add_guides(link, guides);
  plain_link(plain, style, guides);
  flat_link(flat, style);
  add_plate(thin, 0.4, 0.5, false);
  for (Form* form : {&link, &plain, &flat, &thin}) *form = finished(std::move(*form));
  for (Form* form : {&plain, &thin}) form->match_light(link);
  flat.match_light(link, {1, 1, 0});  // its front is light and its rear dark: both faces are seen from above
  save_model(Text::format("assets/running_gear/%s%s.glb", style.file, variant), link,
             {{&plain, 0.009}, {&flat, 0.042}, {&thin, 0.13}});
}

}  // namespace

void track_strip(Form& form, int style, int links, const Vec3& size) {
  const double step = size.x / links;
  for (int i = 0; i < links; ++i) {
    Form link;
    if (form.full()) {
      STYLES[style].build(link);
      add_guides(link, {});
    } else {
      link.paint = BODY;
      block(link, {-0.49, INSIDE, -0.46}, {0.49, 0.2, 0.46});
      link.paint = WORN;
      block(link, {-0.49, 0.2, -0.12}, {0.49, GROUND, 0.06});
    }
    link.repaint(Stuff::IRON, [](const Color& own) { return own; });
    const Transform place = pose_at({(i + 0.5) * step - size.x / 2, 0.33 * size.y, 0}, {0, 90, 0});
    form.add(link, place * scaled({size.z, size.y, step}));
  }
}

void make_links() {
  for (const Style& style : STYLES) {
    // In the middle for wheels in a row; beside it where wheels stand one behind the other.
    save(style, "", {});
    save(style, "-interleaved", {.apart = 0.2, .width = 0.05});
    if (style.build == heavy_link) save(style, "-overlap", {.apart = 0.12, .width = 0.05});
  }
}

}  // namespace tess
