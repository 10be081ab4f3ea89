/*
 * Models stowage in code: a recipe for each kind puts tubes, rods, blocks and panels into a
 * StowageBuilder, each call naming the stuff that its piece is made of. mesh() looks the kind up,
 * runs its recipe on first request and hands out the stored mesh from then on. mast() works
 * differently: it stretches one shared rod to the wanted length and gives each aerial a material
 * of its own. Irregular shapes come from sines and remainders and not from chance, so a kind looks
 * the same each time it is built.
 */
#include "vehicle/model/outfit/accessory_art.hpp"

#include <map>

#include "engine/render/shapes.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/outfit/stowage_builder.hpp"

namespace tess::AccessoryArt {

namespace {

using Builder = StowageBuilder;
using Path = Builder::Path;

Path along_x(std::initializer_list<double> places, double y, double z = 0) {
  Path path;
  for (const double x : places) path.emplace_back(x, y, z);
  return path;
}

Path upright(std::initializer_list<double> heights) {
  Path path;
  for (const double y : heights) path.emplace_back(0, y, 0);
  return path;
}

void aerial_base(Builder& b) {
  // One radius goes with each point of the path: the foot swells from 0.076 to 0.079, then narrows
  // to 0.047 at the top. A list of one radius, as for the cable, serves the whole path.
  b.tube("paint", upright({0.005, 0.022, 0.041, 0.061}), {0.076, 0.079, 0.059, 0.047}, {.sides = 12});
  b.tube("dark", upright({0.055, 0.074, 0.138, 0.151}), {0.044, 0.035, 0.025, 0.025}, {.sides = 11});
  for (int i = 0; i < 7; ++i) {
    const double y = 0.076 + 0.0105 * i;
    b.rod("steel", UP * y, UP * (y + 0.004), 0.031 - 0.0012 * i, 10);
  }
  // The socket ends at 0.186, above the 0.174 at which mast() starts its rod, so the joint stays
  // hidden. Keep the two in step.
  b.rod("edge", UP * 0.138, UP * 0.186, 0.013);
  for (int i = 0; i < 4; ++i) {
    const Vec3 at = Vec3(std::cos(TAU * i / 4), 0, std::sin(TAU * i / 4)) * 0.058;
    b.rod("edge", at + UP * 0.018, at + UP * 0.029, 0.009, 6);
  }
}

void log(Builder& b) {
  b.tube("bark",
         {{-0.62, 0.105, -0.019},
          {-0.44, 0.111, -0.012},
          {-0.09, 0.112, 0.003},
          {0.31, 0.102, 0.01},
          {0.61, 0.102, 0.015}},
         {0.107, 0.114, 0.103, 0.097, 0.086}, {.sides = 15, .wobble = 0.09, .twist = 0.01, .grain = "wood"});
  // Thin strips along the trunk roughen its outline. Numbers 0, 4, 8 and 12 are wood and the rest
  // bark; 12 and 0 are neighbours, which makes one broader bare patch.
  for (int i = 0; i < 13; ++i) {
    const double angle = TAU * i / 13;
    const Vec3 out{0, std::sin(angle), std::cos(angle)};
    b.rod(i % 4 == 0 ? "wood" : "bark", Vec3(-0.58, 0.111, -0.019) + out * 0.107,
          Vec3(0.55, 0.102, 0.017) + out * 0.095, 0.003, 4);
  }
  for (const double x : {-0.36, 0.35}) {
    // Two close points and one radius make a hoop. It needs no caps, since the trunk, 0.114 at its
    // thickest point, runs through its 0.124.
    b.tube("steel", along_x({x - 0.019, x + 0.019}, 0.106), {0.124},
           {.sides = 16, .wobble = 0.04, .caps = false});
    b.block("dark", {0.06, 0.023, 0.054}, {x, 0.211, 0.05}, 0.006);
  }
}

void tow_cable(Builder& b) {
  constexpr int POINTS = 39;
  Path rope;
  for (int i = 0; i < POINTS; ++i) {
    // Dividing by POINTS - 1 brings the last point to t = 1, and so to x = 0.47. The sideways wave
    // stops in mid-swing, at z of about 0.049, so the eyes are placed from the rope's ends.
    const double t = i / (POINTS - 1.0);
    rope.emplace_back(-0.47 + 0.94 * t, 0.049 + 0.013 * std::sin(TAU * t), 0.083 * std::sin(2.8 * PI * t));
  }
  b.tube("steel", rope, {0.019}, {.sides = 9, .wobble = 0.19, .twist = 0.38});
  for (int strand = 0; strand < 3; ++strand) {
    Path path = rope;
    for (int i = 0; i < POINTS; ++i) {
      // The three strands lie a third of a turn apart and wind on by 0.71 rad a point, a little
      // over four turns in all. At 0.0178 out with a radius of 0.0032 they stand 0.002 proud of
      // the rope's 0.019.
      const double angle = 0.71 * i + TAU * strand / 3;
      path[i] += Vec3(0, std::cos(angle), std::sin(angle)) * 0.0178;
    }
    b.tube("edge", path, {0.0032}, {.sides = 5});
  }
  for (const double end : {-1, 1}) {
    const Vec3& at = end < 0 ? rope.front() : rope.back();
    b.rod("dark", at - RIGHT * (0.027 * end), at + RIGHT * (0.028 * end), 0.027);
    Path eye;
    std::vector<double> radii;
    for (int k = 0; k <= 10; ++k) {
      // The loop starts 0.002 beyond the rope's end, reaches 0.124 out at angle 0 and stops at
      // 0.55 PI, before it closes. The factor end mirrors it for the other side.
      const double angle = lerp(-PI, 0.55 * PI, k / 10.0);
      eye.push_back(at + Vec3(end * (0.063 + 0.061 * std::cos(angle)), 0.004, 0.046 * std::sin(angle)));
      radii.push_back(lerp(0.023, 0.01, k / 10.0));
    }
    b.tube("steel", eye, radii, {.sides = 8});
  }
}

void canvas_roll(Builder& b) {
  b.tube("sand",
         {{-0.322, 0.119, 0},
          {-0.288, 0.119, 0},
          {-0.1, 0.125, -0.008},
          {0.12, 0.114, 0.008},
          {0.285, 0.115, 0.005},
          {0.32, 0.113, 0.005}},
         {0.096, 0.113, 0.119, 0.112, 0.112, 0.092}, {.sides = 20, .wobble = 0.092, .oval = 1.03});
  for (const double x : {-0.18, 0.17}) {
    b.tube("strap", along_x({x - 0.014, x + 0.014}, 0.121), {0.124},
           {.sides = 18, .wobble = 0.033, .caps = false});
    b.block("edge", {0.037, 0.017, 0.04}, {x, 0.224, 0.049}, 0.005);
  }
  for (const double x : {-0.323, 0.323}) {
    Path spiral;
    for (int k = 0; k <= 16; ++k) {
      // One and a quarter turns, just outside each end face, show the rolled cloth. The spiral
      // opens from 0.016 to 0.086 and so stays within the end radii of 0.096 and 0.092.
      const double angle = 0.49 * k, radius = 0.016 + 0.07 * k / 16;
      spiral.emplace_back(x, 0.116 + radius * std::cos(angle), radius * std::sin(angle));
    }
    b.tube("strap", spiral, {0.003}, {.sides = 5});
  }
}

void pack(Builder& b) {
  b.tube("cloth",
         {{0, 0.012, 0},
          {0, 0.052, 0},
          {-0.014, 0.16, 0.005},
          {0.009, 0.29, -0.013},
          {0, 0.365, -0.018},
          {0, 0.391, -0.015}},
         {0.134, 0.195, 0.222, 0.207, 0.165, 0.133}, {.sides = 16, .wobble = 0.071, .oval = 0.57});
  b.block("sand", {0.359, 0.082, 0.159}, {0, 0.337, 0.043}, 0.038);
  for (const double x : {-0.099, 0.099}) {
    b.block("green", {0.154, 0.161, 0.089}, {x, 0.119, 0.112}, 0.031);
    b.block("cloth", {0.159, 0.039, 0.074}, {x, 0.187, 0.129}, 0.017);
    b.block("strap", {0.029, 0.207, 0.013}, {x, 0.237, 0.148}, 0.005);
    b.block("steel", {0.038, 0.03, 0.015}, {x, 0.184, 0.161}, 0.007);
    b.tube("strap", {{x, 0.357, -0.108}, {x, 0.289, -0.165}, {x, 0.136, -0.158}, {x, 0.022, -0.103}},
           {0.013, 0.017, 0.017, 0.013}, {.sides = 7, .oval = 0.65});
  }
}

void crate(Builder& b) {
  b.block("wood", {0.74, 0.28, 0.39}, {0, 0.155, 0}, 0);  // from afar the boards are flat, and this is seen
  // Boards 0.079 high stand 0.081 apart, which leaves gaps of 0.002. They reach past the inner
  // block on each side, so that it shows only through these.
  for (int i = 0; i < 3; ++i) b.block("wood", {0.76, 0.079, 0.408}, {0, 0.054 + 0.081 * i, 0}, 0.01);
  // Taking 1.5 from i centres the four lid boards: z is -0.156, -0.052, 0.052 and 0.156.
  for (int i = 0; i < 4; ++i) b.block("wood", {0.779, 0.045, 0.101}, {0, 0.28, 0.104 * (i - 1.5)}, 0.006);
  for (const double x : {-0.31, 0.31}) {
    b.block("steel", {0.037, 0.298, 0.016}, {x, 0.156, 0.213}, 0.005);
    b.block("steel", {0.037, 0.018, 0.419}, {x, 0.307, 0}, 0.004);
    for (const double y : {0.049, 0.14, 0.253}) b.rod("edge", {x, y, 0.218}, {x, y, 0.227}, 0.006, 6);
  }
  b.block("dark", {0.085, 0.077, 0.022}, {0, 0.215, 0.216}, 0.008);
  b.block("edge", {0.047, 0.066, 0.023}, {0, 0.238, 0.234}, 0.01);
}

void toolbox(Builder& b) {
  b.block("paint", {0.58, 0.171, 0.318}, {0, 0.093, 0}, 0.025);
  // This dark slab makes the seam under the lid. It sticks out 0.003 beyond the body at each end
  // and stays 0.006 behind the lid, so it shows as a thin line of shadow.
  b.block("dark", {0.586, 0.016, 0.328}, {0, 0.174, 0}, 0.009);
  b.block("paint", {0.598, 0.039, 0.335}, {0, 0.193, 0}, 0.016);
  for (const double x : {-0.19, 0.19}) {
    b.rod("edge", {x - 0.035, 0.178, -0.174}, {x + 0.035, 0.178, -0.174}, 0.013);
    b.block("steel", {0.043, 0.077, 0.021}, {x, 0.16, 0.168}, 0.006);
  }
  b.tube("dark", {{-0.09, 0.208, 0}, {-0.075, 0.25, 0}, {0.075, 0.25, 0}, {0.09, 0.208, 0}}, {0.011},
         {.sides = 8});
  for (const double z : {-0.089, 0.089}) b.block("steel", {0.49, 0.009, 0.027}, {0, 0.214, z}, 0.004);
}

void pioneer_tools(Builder& b) {
  b.rod("wood", {-0.5, 0.061, -0.104}, {0.28, 0.061, -0.104}, 0.025);
  b.tube("steel",
         {{0.23, 0.058, -0.104}, {0.31, 0.057, -0.104}, {0.41, 0.039, -0.104}, {0.495, 0.028, -0.104}},
         {0.034, 0.095, 0.101, 0.057}, {.sides = 12, .oval = 0.24});
  b.rod("wood", {-0.48, 0.071, 0.074}, {0.23, 0.062, 0.103}, 0.023);
  b.block("steel", {0.166, 0.058, 0.164}, {0.21, 0.064, 0.131}, 0.02, rotation(UP, -0.19));
  b.block("edge", {0.14, 0.02, 0.035}, {0.238, 0.044, 0.206}, 0.008);
  b.tube("dark",
         {{-0.48, 0.073, 0.168}, {-0.433, 0.045, 0.182}, {0.325, 0.045, 0.183}, {0.459, 0.056, 0.149}},
         {0.016, 0.019, 0.017, 0.012}, {.sides = 7});
  // The clamps sit on the three tools, so their z must change with them. The middle shaft runs
  // aslant from 0.074 to 0.103, and the clamp's width of 0.065 covers it at both places.
  for (const double x : {-0.24, 0.15})
    for (const double z : {-0.104, 0.084, 0.183})
      b.block("paint", {0.042, 0.074, 0.065}, {x, 0.055, z}, 0.008);
}

void drum(Builder& b) {
  b.tube("paint",
         {{-0.36, 0.223, 0},
          {-0.345, 0.226, 0},
          {-0.16, 0.226, 0},
          {0.16, 0.226, 0},
          {0.345, 0.226, 0},
          {0.36, 0.223, 0}},
         {0.203, 0.216, 0.214, 0.214, 0.216, 0.203}, {.sides = 24});
  // Even the widest bands, 0.224 around a centre at 0.226, clear the ground by 0.002. The blocks
  // below carry the drum.
  for (const double x : {-0.335, -0.202, 0.202, 0.335})
    b.tube("edge", along_x({x - 0.01, x + 0.01}, 0.226), {0.221}, {.sides = 24, .caps = false});
  for (const double x : {-0.244, 0.244}) {
    b.tube("dark", along_x({x - 0.019, x + 0.019}, 0.226), {0.224}, {.sides = 24, .caps = false});
    b.block("steel", {0.078, 0.065, 0.476}, {x, 0.033, 0}, 0.01);
  }
  b.rod("dark", {0.351, 0.32, 0.085}, {0.374, 0.32, 0.085}, 0.043, 10);
  b.rod("edge", {0.371, 0.32, 0.085}, {0.38, 0.32, 0.085}, 0.028, 6);
}

void camouflage_net(Builder& b) {
  constexpr std::array STUFFS{"green", "cloth", "sand"};
  for (int row = 0; row < 8; ++row) {
    for (int column = 0; column < 12; ++column) {
      // Leaves out three of eleven remainders, which scatters holes without a visible pattern. In
      // row 0 they fall on columns 2, 6 and 10.
      const int hole = (7 * row + 13 * column) % 11;
      if (hole == 1 || hole == 4 || hole == 9) continue;
      const double x = 0.091 * (column - 5.5) + 0.021 * std::sin(3.8 * row + column),
                   z = 0.102 * (row - 3.5) + 0.019 * std::cos(1.8 * column + row);
      const Transform scrap{
          rotation(UP, 0.95 * std::sin(1.07 * row + 2.9 * column)) * rotation(BACK, 0.21 * std::cos(18 * x)),
          {x, 0.052 + 0.024 * std::sin(8.9 * x + 6.3 * z), z}};
      const Vec3 c[] = {scrap * Vec3(-0.078, 0.005, -0.014), scrap * Vec3(0.067, -0.006, -0.023),
                        scrap * Vec3(0.079, 0.011, 0.026), scrap * Vec3(-0.057, -0.004, 0.015)};
      const char* stuff = STUFFS[(11 * row + 5 * column) % 3];
      b.panel(stuff, c[0], c[1], c[2], c[3], true);
      // The corners in reverse order turn the panel over, so that the scrap can be seen from both
      // sides.
      b.panel(stuff, c[3], c[2], c[1], c[0]);
    }
  }
  // The same eight cords are laid twice, the second time turned by a quarter, and so cross into a
  // mesh under the scraps.
  for (const Basis& turn : {Basis(1.0), rotation(UP, PI / 2)}) {
    for (int i = 0; i < 8; ++i) {
      Path cord;
      for (int j = 0; j < 9; ++j)
        cord.push_back(turn *
                       Vec3(0.116 * (i - 3.5), 0.043 + 0.012 * std::sin(1.5 * j + 0.8 * i), 0.097 * (j - 4)));
      b.tube("strap", cord, {0.005, 0.004, 0.004, 0.004, 0.004, 0.004, 0.004, 0.004, 0.005}, {.sides = 4});
    }
  }
  for (const double z : {-0.292, 0.298}) b.block("strap", {1.108, 0.014, 0.026}, {0, 0.079, z}, 0.005);
}

struct Recipe {
  std::string_view kind;
  void (*build)(Builder&);
};
// Each kind may stand here once: mesh() does not stop at the first match, so two entries would
// both build into one mesh.
constexpr Recipe RECIPES[] = {
    {"antenna", aerial_base}, {"log", log},           {"tow_cable", tow_cable}, {"canvas", canvas_roll},
    {"pack", pack},           {"crate", crate},       {"toolbox", toolbox},     {"pioneer", pioneer_tools},
    {"drum", drum},           {"net", camouflage_net}};

}  // namespace

MeshRef mesh(std::string_view kind) {
  // Kinds without a recipe are remembered too, with their empty mesh. std::less<> lets a
  // string_view be looked up without making a string of it.
  static std::map<std::string, MeshRef, std::less<>> known;
  if (const auto found = known.find(kind); found != known.end()) return found->second;
  Builder builder;
  for (const Recipe& recipe : RECIPES)
    if (recipe.kind == kind) recipe.build(builder);
  return known.emplace(kind, builder.finish()).first->second;
}

MeshNode& mast(Node& parent, double length) {
  constexpr double FOOT = 0.174;  // m, in the base's socket
  static const MeshRef UNIT = [] {
    const auto rod = [](int sides, int rings) {
      // At height 1 the rod can be scaled in y alone, which keeps its thickness the same for every
      // length. The rings give it points along its height at which it can bend.
      return Shapes::cylinder({.bottom = 0.009, .top = 0.0035, .height = 1, .sides = sides, .rings = rings});
    };
    MeshSurface mast = rod(7, 7);
    add_reduced(mast, rod(5, 2), 0.002);  // fewer sides would be narrower than a pixel from some directions
    mast.reduced.push_back({.error = 0.16});  // a line of few pixels by then: nobody sees it go
    return Mesh::make(std::move(mast));
  }();
  // The bend is kept in the material, so a shared one would make all aerials sway alike.
  auto node = std::make_unique<MeshNode>(UNIT, Material::make(Effect::named("vehicle/model/outfit/mast")));
  node->set_name("Flexible aerial");
  node->marks().set(ArtMarks::UNFRAMED, true);
  // The unit rod is centred on its origin, so it goes up by half its length: 1.28 m puts it at
  // 0.174 + 0.64 = 0.814.
  node->set_position({0, FOOT + length / 2, 0});
  node->set_scale({1, length, 1});
  // A bent tip leaves the bounds of the straight rod, and without a wider box the aerial could
  // vanish at the edge of the view. The box is in the unit rod's space: y grows with the length,
  // while x and z stay in metres.
  node->cull_box = {{-0.35, -0.51, -0.35}, {0.35, 0.51, 0.35}};
  return parent.add(std::move(node));
}

}  // namespace tess::AccessoryArt
