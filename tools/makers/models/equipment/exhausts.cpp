// Exhausts in their own size, the middle at the origin. Nodes called "Outlet_…" stand where gas
// leaves, their +z the way it goes: without one an engine would not start.

#include "engine/core/text.hpp"
#include "kit/model_file.hpp"
#include "models/models.hpp"
#include "models/paints.hpp"
#include "vehicle/outside/addon_catalog.hpp"

namespace tess {

namespace {

const Transform BEHIND = pose_at({}, {90, 0, 0});  // what stood up now looks along +z

const Finish HOT{"Exhaust steel", 0.3, 0.78, 4};
// The paints refer to HOT by address, so it must outlive any form painted with them.
const Paint PIPE{&HOT, hex_color("4b433a"), 0.3, hex_color("75634f"), 0.22};
const Paint SOOT{&HOT, hex_color("211f1d"), 0, {}, 0.06};
const Paint CLAMP{&HOT, hex_color("5e5c53"), 0.3, hex_color("858378"), 0.08};
const Paint GUARD{&Stuff::PAINTED, hex_color("727860"), 0.55, hex_color("a3a38f"), 0.06};

// The path runs towards the mouth, and its last two points must differ, as they give the gas its
// direction. open_pipe() needs at least three points: with two, the end would stay in the path and
// the tube would double back on it.
struct Pipe {
  Path path;
  double radius = 0;
};

// Answers where its gas leaves: a pipe that is open, and black inside.
ModelFile::Node open_pipe(Form& form, const Pipe& pipe, int number) {
  const Vec3 end = pipe.path.back(), along = normalized(end - pipe.path[pipe.path.size() - 2]);
  // Carries a turned profile to the mouth: height 0 falls on the pipe's end and negative heights
  // reach back into the pipe.
  const Transform mouth{shortest_turn(UP, along), end};
  const double r = pipe.radius;
  form.paint = PIPE;
  // Points near the end are dropped so that the last stretch runs straight into the collar. The
  // tube stops 0.012 short, hidden by the soot disc. In straight() the z values -0.24, 0, 0.26
  // become -0.24, 0, 0.248.
  Path until = pipe.path;
  while (until.size() > 2 && distance(until.back(), end) < 0.04) until.pop_back();
  until.push_back(end - along * 0.012);
  form.tube(until, r, 14);
  // A closed ring of wall, not a disc: the profile returns to its first point. For a radius of
  // 0.062 the bore is 0.053 and the outside 0.065, with a bevel over the last 0.004.
  form.add(lathe({{0.86 * r, -0.05},
                  {1.04 * r, -0.05},
                  {1.05 * r, -0.02},
                  {1.05 * r, -0.004},
                  {r, 0},
                  {0.86 * r, 0},
                  {0.86 * r, -0.05}},
                 20),
           mouth);
  form.paint = SOOT;
  // The disc is a little wider than the bore, 0.88 against 0.86 of the radius, so its edge sinks
  // into the collar and leaves no slit.
  form.add(lathe({{0, -0.011}, {0.88 * r, -0.011}, {0.88 * r, -0.006}, {0, -0.006}}, 20), mouth);
  // The null form makes this a bare marker with a place and a turn. make_exhausts() still has to
  // move it along with the mesh.
  return {Text::format("Outlet_%d", number), nullptr, end, {}, shortest_turn(BACK, along)};
}

void clamp_ring(Form& form, const Vec3& at_place, double radius) {
  form.paint = CLAMP;
  // BEHIND lays the ring's axis along z, so this fits level pipes that run fore and aft; a sloping
  // one needs its own pose, as in swan_neck().
  form.add(lathe({{radius, -0.011}, {radius + 0.008, -0.011}, {radius + 0.008, 0.011}, {radius, 0.011}}, 20),
           at(at_place) * BEHIND);
  form.box({0.02, 0.022, 0.022}, at(at_place + UP * (radius + 0.012)), 0.003);
}

// A curved sheet with slots that keeps hands off the pipe.
void heat_shield(Form& form, const Vec3& middle, double radius, double length) {
  form.paint = GUARD;
  Shell sheet_metal = perforated({1, 1}, {.columns = 4,
                                          .rows = std::max(2, int(length / 0.1)),
                                          .rim = 0.4,
                                          .depth = 0.03,
                                          .sides = 8,
                                          .round = 0.4});
  sheet_metal.bend([&](const Vec3& p) {
    // The sheet's width of 1 becomes 190.8 degrees, with its middle straight up, so it reaches a
    // little below the pipe's middle on both sides. Its depth of 0.03 shrinks to 0.003 of radius.
    const double angle = PI / 2 - p.x * PI * 1.06;
    return middle + Vec3(std::cos(angle), std::sin(angle), 0) * (radius + 0.1 * p.z) + BACK * (p.y * length);
  });
  // The bend sends the sheet's y along z and its z outwards, which mirrors it and turns its faces
  // inside out. This must therefore follow the bend.
  sheet_metal.outward();
  form.add(sheet_metal);
}

// `place` is the middle of the plate. Callers put it at -s.y / 2 + 0.007, half the plate's 0.014,
// so that the underside lies on the bottom of the catalogue size.
void foot(Form& form, const Vec3& size, const Vec3& place) {
  form.paint = GUARD;
  form.box(size, at(place), 0.004);
  form.paint = CLAMP;
  for (const double x : {-0.36, 0.36}) form.bolt(at(place + Vec3(x * size.x, size.y / 2, 0)), 0.009);
}

using Outlets = std::vector<ModelFile::Node>;

Outlets straight(Form& form, const Vec3& s) {
  const double r = 0.062, y = 0.01;
  const Outlets outlets{open_pipe(form, {{{0, y, -0.24}, {0, y, 0}, {0, y, 0.26}}, r}, 0)};
  form.paint = PIPE;
  form.add(lathe({{0, -0.02}, {0.1, -0.02}, {0.1, 0}, {0.07, 0.02}, {0, 0.02}}, 20),
           at({0, y, -0.24}) * BEHIND);
  heat_shield(form, {0, y, -0.02}, 0.08, 0.34);
  for (const double z : {-0.17, 0.13}) {
    clamp_ring(form, {0, y, z}, r);
    foot(form, {0.2, 0.014, 0.05}, {0, -s.y / 2 + 0.007, z});
    form.paint = GUARD;
    // The post spans y -0.091 to -0.041 and ends inside the pipe, whose underside is at -0.052. It
    // does not follow s.y as the foot does, so a new size means checking that they still meet.
    form.box({0.05, 0.05, 0.016}, at({0, -0.066, z}), 0.003);
  }
  return outlets;
}

Outlets twin(Form& form, const Vec3& s) {
  Outlets outlets;
  for (const double side : {-1.0, 1.0}) {
    const double x = side * 0.088;
    // The number is taken before the node is added, so the pipes become Outlet_0 and Outlet_1.
    outlets.push_back(open_pipe(form,
                                {curve(std::array{Vec3(x, -0.02, -0.2), Vec3(x, -0.015, 0),
                                                  Vec3(x, 0.005, 0.15), Vec3(x, 0.035, 0.24)},
                                       5),
                                 0.058},
                                int(outlets.size())));
    clamp_ring(form, {x, -0.018, -0.12}, 0.058);
    heat_shield(form, {x, -0.016, 0.0}, 0.076, 0.2);
  }
  form.paint = PIPE;  // both leave one flange
  // A slab's thickness already lies along z, so it needs no BEHIND, unlike the bolts. Its rear
  // face is at -0.232 + 0.012 = -0.22, where they sit.
  form.add(slab(rounded({0.34, 0.15}, 0.07, 4), 0.024, 0.004), at({0, -0.02, -0.232}));
  form.paint = CLAMP;
  for (const double x : {-0.15, 0.0, 0.15}) form.bolt(at({x, -0.02, -0.22}) * BEHIND, 0.01);
  for (const double z : {-0.12, 0.06}) {
    foot(form, {0.33, 0.014, 0.05}, {0, -s.y / 2 + 0.007, z});
    form.paint = GUARD;
    for (const double x : {-0.088, 0.088}) form.box({0.05, 0.06, 0.016}, at({x, -0.082, z}), 0.003);
  }
  return outlets;
}

Outlets box_silencer(Form& form, const Vec3& s) {
  const Polygon side = rounded({0.2, 0.26}, 0.05, 3);
  // The quarter turn lays the slab's thickness across the vehicle, making it the 0.5 length of the
  // box. The outline's width of 0.26 becomes the depth, from z -0.16 to 0.1.
  const Transform across = pose_at({0, 0.015, -0.03}, {0, 90, 0});
  form.paint = PIPE;
  form.add(slab(scaled(side, {1.3, 0.78}), 0.5, 0.006), across);
  for (const double x : {-0.24, -0.08, 0.08, 0.24}) {  // pressed bands
    // Squaring picks the outer pair on both sides: 0.24 gives 0.058, but 0.08 gives 0.006. The
    // inner bands keep the colour of the box.
    form.paint = x * x > 0.03 ? CLAMP : PIPE;
    form.add(hoop(scaled(side, {1.3, 0.78}), 0.022, 0.007), at({x, 0, 0}) * across);
  }
  Outlets outlets;
  // The pipes start at z 0.05, inside the box, so that its rear wall at 0.1 hides their open
  // beginnings.
  for (const double x : {-0.13, 0.13})
    outlets.push_back(
        open_pipe(form, {{{x, 0.03, 0.05}, {x, 0.03, 0.1}, {x, 0.03, 0.17}}, 0.042}, int(outlets.size())));
  for (const double x : {-0.2, 0.2}) {
    form.paint = GUARD;
    form.box({0.04, 0.05, 0.24}, at({x, -0.085, -0.03}), 0.004);
    foot(form, {0.09, 0.014, 0.3}, {x, -s.y / 2 + 0.007, -0.02});
  }
  return outlets;
}

Outlets stack(Form& form, const Vec3& s) {
  const double r = 0.058, low = -s.y / 2;
  // The foot of the pipe follows the size through `low`, while the bend at the top has fixed
  // heights.
  const Outlets outlets{
      open_pipe(form,
                {curve(std::array{Vec3(0, low + 0.01, -0.02), Vec3(0, 0.1, -0.02), Vec3(0, 0.2, -0.016),
                                  Vec3(0, 0.262, 0.02), Vec3(0, 0.285, 0.06)},
                       6),
                 r},
                0)};
  form.paint = PIPE;
  form.lathe({{0, low}, {0.1, low}, {0.1, low + 0.02}, {0.075, low + 0.035}, {0, low + 0.035}},
             at({0, 0, -0.02}));
  form.paint = CLAMP;
  for (int i = 0; i < 6; ++i)
    form.bolt(at({0.084 * std::cos(TAU * i / 6), low + 0.02, -0.02 + 0.084 * std::sin(TAU * i / 6)}), 0.009);
  // A guard of perforated sheet all round.
  form.paint = GUARD;
  Shell guard =
      perforated({1, 1}, {.columns = 9, .rows = 3, .rim = 0.4, .depth = 0.03, .sides = 8, .round = 0.6});
  guard.bend([&](const Vec3& p) {
    // The width goes once round, so the two edges of the sheet meet. The height runs from -0.22 to
    // 0.12, where the two rings below close the gap between pipe and guard.
    const double angle = -p.x * TAU;
    return Vec3(std::cos(angle), 0, std::sin(angle)) * (0.086 + 0.1 * p.z) +
           Vec3(0, p.y * 0.34 - 0.05, -0.02);
  });
  guard.outward();
  form.add(guard);
  for (const double y : {-0.22, 0.12}) {
    form.paint = CLAMP;
    form.add(lathe({{r, -0.009}, {0.096, -0.009}, {0.096, 0.009}, {r, 0.009}}, 24), at({0, y, -0.02}));
  }
  return outlets;
}

Outlets recessed(Form& form, const Vec3& s) {
  const Vec3 half = s / 2.0;
  // A box of armour that is open behind.
  form.paint = GUARD;
  form.box({s.x, 0.02, s.z}, at({0, half.y - 0.01, 0}), 0.004);
  form.box({s.x, 0.02, s.z}, at({0, 0.01 - half.y, 0}), 0.004);
  for (const double x : {-1.0, 1.0}) form.box({0.022, s.y, s.z}, at({x * (half.x - 0.011), 0, 0}), 0.004);
  // A wall down the middle parts the two pipes.
  form.box({0.02, s.y, s.z * 0.96}, at({0, 0, 0}), 0.004);
  form.box({s.x, s.y, 0.02}, at({0, 0, 0.01 - half.z}), 0.004);
  form.paint = SOOT;
  // The soot lies just before the front plate, so that one looks into darkness past the pipes.
  form.box({s.x - 0.05, s.y - 0.045, 0.01}, at({0, 0, 0.028 - half.z}), 0);
  Outlets outlets;
  for (const double side : {-1.0, 1.0}) {
    const double x = side * 0.106;
    outlets.push_back(
        open_pipe(form, {{{x, 0, -0.09}, {x, 0, -0.02}, {x, 0, 0.045}}, 0.06}, int(outlets.size())));
    form.paint = GUARD;
    for (const double y : {-0.045, 0.0, 0.045})
      form.box({0.19, 0.01, 0.022}, pose_at({x, y, half.z - 0.016}, {24, 0, 0}), 0.002);
  }
  form.paint = CLAMP;
  for (const double x : {-0.19, 0.19})
    for (const double z : {-0.08, 0.08}) form.bolt(at({x, half.y, z}), 0.01);
  return outlets;
}

Outlets wide_duct(Form& form, const Vec3& s) {
  // It widens towards the rear; vanes turn the hot gas upwards.
  form.paint = PIPE;
  // Both outlines need the same number of points, hence the same last argument, because the faces
  // below join point i of one ring to point i of the next.
  const Polygon mouth = rounded({0.7, 0.27}, 0.03, 2), throat = rounded({0.5, 0.2}, 0.06, 2);
  const double front = -s.z / 2;
  const auto ring_at = [&](const Polygon& outline, double z, double y, double grow) {
    std::vector<Vec3> ring;
    for (const Vec2& p : outline) ring.emplace_back(p * grow, z), ring.back().y += y;
    return ring;
  };
  Shell duct;
  // The first four rings form the outer skin from front to rear, the last three the inner skin on
  // the way back. The step from 1.03 to 0.98 at one z is the rear lip.
  const std::vector<std::vector<Vec3>> rings{ring_at(throat, front, -0.02, 1),
                                             ring_at(throat, front + 0.06, -0.02, 1),
                                             ring_at(mouth, 0.12, 0, 0.97),
                                             ring_at(mouth, s.z / 2 - 0.01, 0, 1.03),
                                             ring_at(mouth, s.z / 2 - 0.01, 0, 0.98),
                                             ring_at(mouth, 0.12, 0, 0.93),
                                             ring_at(throat, front + 0.06, -0.02, 0.93)};
  for (const auto& ring : rings)
    for (const Vec3& p : ring) duct.add(p);
  const int n = int(throat.size());
  // Seven rings give six bands. Point i of ring k has the index k * n + i, which holds because the
  // rings were added whole and in order to an empty shell; the remainder closes each band.
  for (int k = 0; k + 1 < int(rings.size()); ++k)
    for (int i = 0; i < n; ++i)
      duct.face(k * n + i, k * n + (i + 1) % n, (k + 1) * n + (i + 1) % n, (k + 1) * n + i);
  form.add(duct);
  form.paint = SOOT;
  // Stands just behind the end of the inner skin at front + 0.06 and fills its opening, so one
  // cannot see out through the front.
  form.box({0.46, 0.18, 0.01}, at({0, -0.02, front + 0.07}), 0);
  form.paint = CLAMP;
  form.add(hoop(scaled(throat, {1, 1}), 0.03, 0.014), at({0, -0.02, front + 0.02}));
  for (const double y : {-0.075, 0.0, 0.075}) {
    form.paint = PIPE;
    form.box({0.67, 0.008, 0.12}, pose_at({0, y, 0.15}, {-14, 0, 0}), 0.002);
  }
  for (const double x : {-0.17, 0.0, 0.17}) form.box({0.008, 0.25, 0.11}, at({x, 0, 0.15}), 0.002);
  for (const double x : {-0.3, 0.3}) foot(form, {0.09, 0.014, 0.3}, {x, -s.y / 2 + 0.007, 0});
  Outlets outlets;
  // A rise of 0.24 on 1 is about 13.5 degrees, close to the 14 by which the vanes lift their rear
  // edges. Change both together.
  const Vec3 along = normalized(Vec3(0, 0.24, 1));
  for (const double x : {-0.18, 0.18})
    outlets.push_back({Text::format("Outlet_%d", int(outlets.size())),
                       nullptr,
                       {x, 0.02, s.z / 2},
                       {},
                       shortest_turn(BACK, along)});
  return outlets;
}

Outlets swan_neck(Form& form, const Vec3& s) {
  const double r = 0.055;
  const Outlets outlets{
      open_pipe(form,
                {curve(std::array{Vec3(0, -0.05, -0.17), Vec3(0, 0.01, -0.09), Vec3(0, 0.055, 0),
                                  Vec3(0, 0.04, 0.1), Vec3(0, -0.03, 0.155), Vec3(0, -0.095, 0.165)},
                       6),
                 r},
                0)};
  form.paint = PIPE;
  form.add(slab(rounded({0.2, 0.16}, 0.05, 3), 0.022, 0.004), at({0, -0.04, -0.19}));
  form.paint = CLAMP;
  for (const double x : {-0.078, 0.078})
    for (const double y : {-0.095, 0.015}) form.bolt(at({x, y, -0.179}) * BEHIND, 0.009);
  // A saddle carries the bend.
  form.paint = GUARD;
  form.box({0.14, 0.014, 0.07}, at({0, -s.y / 2 + 0.007, -0.02}), 0.004);
  for (const double x : {-0.06, 0.06}) form.box({0.012, 0.16, 0.05}, at({x, -0.045, -0.02}), 0.003);
  form.paint = CLAMP;
  // The pipe still climbs here, so the ring is turned by 84 degrees rather than the 90 of a level
  // one.
  form.add(lathe({{r, -0.012}, {r + 0.01, -0.012}, {r + 0.01, 0.012}, {r, 0.012}}, 20),
           pose_at({0, 0.052, -0.01}, {84, 0, 0}));
  return outlets;
}

struct Kind {
  std::string_view name;
  Outlets (*build)(Form& form, const Vec3& size);
};
// The name is both the key in the catalogue and the name of the saved file.
constexpr Kind KINDS[] = {{"exhaust_straight", straight}, {"exhaust_twin", twin},
                          {"exhaust_box", box_silencer},  {"exhaust_stack", stack},
                          {"exhaust_recessed", recessed}, {"exhaust_turbine", wide_duct},
                          {"exhaust_swan", swan_neck}};

}  // namespace

void make_exhausts() {
  for (const Kind& kind : KINDS) {
    // The result is used at once, so each name in KINDS must be in the catalogue.
    const Vec3 size = Addons::spec(kind.name)->size;
    Form form;
    ModelFile file{kind.build(form, size)};
    form.shade(0.6, false);
    // Brought to exactly its size, and the outlets with it.
    const Box box = form.bounds();
    const Vec3 stretch = size / box.size();
    // The shift to the origin acts first, then the stretch, axis by axis: a width of 0.25 for a
    // size of 0.3 grows by 1.2. The outlets repeat the same two steps in the same order, but keep
    // their turn.
    form.place(scaled(stretch) * at(-box.center()));
    for (ModelFile::Node& outlet : file.nodes) outlet.at = (outlet.at - box.center()) * stretch;
    // Put in front after the loop, so that the loop moves outlets alone. The node points at
    // `form`, which has to live until the file is saved.
    file.nodes.insert(file.nodes.begin(), {"Exhaust", &form});
    file.save(Text::format("assets/exhaust/%s.glb", kind.name));
  }
}

}  // namespace tess
