// What is left on the frontline: trees without crowns, walls without roofs, wire and steel.

#include "engine/core/random.hpp"
#include "town/front.hpp"

namespace tess::Front {

using namespace Town;

namespace {

const Paint BURNT{&BOARDS, rgb(0x3d3731), 0, {}, 0.25}, SOOT{&PLASTER, {0.66, 0.62, 0.57}, 0, {}, 0.18},
    RUST{&IRON, rgb(0x6d4e3c), 0, {}, 0.2};

void tree(Form& form, std::uint64_t seed, double height, int boughs) {
  Random random(seed);
  form.paint = BURNT;
  const double lean = random.real(-0.5, 0.5);
  const Path trunk{{0, -0.4, 0},
                   {0.1 * lean, height * 0.4, 0},
                   {0.5 * lean, height * 0.75, 0.2 * lean},
                   {lean, height, 0.3 * lean}};
  const double radii[] = {0.36, 0.27, 0.21, 0.15};
  form.add(tess::tube(trunk, radii, {.sides = 6}));
  form.paint = {&BOARDS, rgb(0x8f7a5d), 0, {}, 0.2};  // where it broke
  for (int i = 0; i < 4; ++i)
    form.add(lathe({{0.09, 0}, {0.05, 0.4}, {0, random.real(0.6, 1.1)}}, 4),
             pose({lean + random.real(-0.1, 0.1), height - 0.15, 0.3 * lean + random.real(-0.1, 0.1)},
                  {random.real(-14, 14), 0, random.real(-14, 14)}));
  form.paint = BURNT;
  for (int i = 0; i < boughs; ++i) {
    const double at = random.real(0.4, 0.92), turn = random.real(0, TAU), long_ = random.real(0.8, 2.6);
    const Vec3 foot(lean * at * 0.7, height * at, 0),
        out(std::cos(turn) * long_, random.real(0.2, 1.1), std::sin(turn) * long_);
    const double thin[] = {0.09, 0.06, 0.02};
    form.add(
        tess::tube({foot, foot + out * 0.55, foot + out + Vec3(0, 0.25 * long_, 0)}, thin, {.sides = 4}));
  }
}
void snapped_1(Form& form) {
  tree(form, 301, 6.2, 6);
}
void snapped_2(Form& form) {
  tree(form, 302, 4.1, 3);
}
void snapped_3(Form& form) {
  tree(form, 303, 7.8, 8);
}
void snapped_4(Form& form) {
  tree(form, 304, 5.3, 5);
}
void stump(Form& form) {
  tree(form, 305, 1.1, 0);
}
void fallen(Form& form) {
  Form lying(form.detail);
  tree(lying, 306, 6.5, 6);
  form.add(lying, pose({0, 0.3, 2.8}, {-86, 0, 0}));
}

// Two walls that still hold each other.
void ruin_corner(Form& form) {
  Random random(311);
  form.paint = SOOT;
  for (const double yaw : {0.0, 90.0}) {
    const Transform side = pose({}, {0, yaw, 0}) * at({yaw > 0 ? -3.0 : 3.0, 0, 0});
    double height = 4.6;
    for (double x = -3; x < 3;) {
      const double next = std::min(x + random.real(0.7, 1.2), 3.0), away = yaw > 0 ? x + 3 : 3 - x;
      height = clamp(5.0 - 0.62 * (6 - away) + random.real(-0.35, 0.35), 0.5, 5.2);
      form.paint = SOOT;
      form.box({next - x, height + 0.5, 0.4}, side * at({(x + next) / 2, height / 2 - 0.25, 0}), 0);
      form.paint = BRICKS;
      form.box({next - x - 0.06, 0.2, 0.34}, side * at({(x + next) / 2, height + 0.08, 0}), 0);
      x = next;
    }
  }
  form.paint = darker(STONE, 0.1);
  add_rubble(form, {1.6, -0.05, -1.6}, {2.6, 2.4}, 46, 312);
}
void ruin_gable(Form& form) {
  form.paint = SOOT;
  const std::vector<Hole> holes{window(-2.2, 1.1, BROKEN), window(2.2, 1.1, BROKEN), window(0, 3.6, BROKEN)};
  add_wall(form, at({0, 0, 0.2}), 8, -0.4, 3.4, {holes[0], holes[1]});
  add_wall(form, pose({0, 0, -0.2}, {0, 180, 0}), 8, -0.4, 3.4, {holes[0], holes[1]});
  form.slab({{-4, 3.4}, {4, 3.4}, {3.1, 4.6}, {1.9, 5.0}, {0.5, 6.7}, {-0.3, 6.5}, {-1.6, 5.3}, {-3.2, 4.2}},
            0.4, {}, 0);
  for (const double x : {-4.0, 4.0}) form.box({0.06, 3.8, 0.4}, at({x, 1.5, 0}), 0);
  form.paint = BURNT;
  form.box({0.2, 0.2, 4}, pose({-1.4, 2.4, 1.7}, {24, 8, 0}), 0);
  form.paint = BRICKS;
  add_rubble(form, {0, -0.05, 0.4}, {4.2, 2.2}, 50, 313);
}
// The landmark: half of a church tower above everything else.
void ruin_tower(Form& form) {
  Random random(321);
  constexpr double SIDE = 5.2, TOP = 13;
  const std::vector<Hole> windows{{ARCH, 0, 4.6, {1.0, 1.8}}, {ARCH, 0, 9.4, {1.3, 2.4}}};
  for (int side = 0; side < 4; ++side) {
    const Transform wall = pose({}, {0, 90.0 * side, 0}) * at({0, 0, SIDE / 2});
    const double high = side < 2 ? TOP : TOP - 3.2;
    form.paint = SOOT;
    add_wall(form, wall, SIDE, -0.5, high, high > 12 ? windows : std::vector<Hole>{windows[0]});
    form.paint = darker(SOOT, 0.4);
    form.box({SIDE - 0.1, high, 0.1}, wall * at({0, high / 2, -0.42}), 0);
    for (double x = -SIDE / 2; x < SIDE / 2 - 0.1; x += 0.74) {
      form.paint = SOOT;
      const double more = random.real(0.1, 1.6);
      form.box({0.74, more, 0.44}, wall * at({x + 0.37, high + more / 2, -0.22}), 0);
    }
  }
  form.paint = BURNT;
  for (int i = 0; i < 5; ++i)
    form.box({0.18, 0.2, 4.6},
             pose({-1.6 + 0.8 * i, TOP - 1.5 + random.real(0, 2), 0},
                  {random.real(20, 50), random.real(-20, 20), 0}),
             0);
  form.paint = darker(STONE, 0.08);
  add_rubble(form, {0, -0.05, 0}, {5.2, 5.2}, 90, 322);
}

void hedgehog(Form& form) {
  form.paint = RUST;
  for (const Angles& turn : {Angles{45, 0, 35}, Angles{-45, 30, 0}, Angles{10, -60, 50}})
    form.box({0.14, 2.1, 0.14}, pose({0, 0.62, 0}, turn), 0);
}
void wire(Form& form) {
  form.paint = darker(BURNT, -0.15);
  for (const double x : {-2.4, 0.0, 2.4}) form.rod({x, -0.2, 0}, {x + 0.1, 1.15, 0}, 0.05, 5);
  form.paint = RUST;
  Path coil;
  for (int i = 0; i <= 66; ++i) {
    const double angle = i * 0.85;
    coil.push_back({-2.6 + 5.2 * i / 66, 0.62 + 0.5 * std::sin(angle), 0.5 * std::cos(angle)});
  }
  const double thin[] = {0.014};
  form.add(tess::tube(coil, thin, {.sides = 3, .caps = false}));
}
void field_gun(Form& form) {  // knocked out long ago
  form.paint = RUST;
  form.box({1.9, 1.1, 0.06}, pose({0, 1.0, 0}, {-14, 0, 4}), 0);
  form.rod({0, 1.0, 0.4}, {0.1, 1.35, -2.9}, 0.075, 8);
  for (const double x : {-0.35, 0.35}) form.rod({x, 0.7, 0.4}, {x * 3.2, 0.05, 3.1}, 0.07, 6);
  form.paint = darker(RUST, 0.3);
  for (const double x : {-0.95, 0.95})
    form.add(lathe({{0, -0.07}, {0.5, -0.07}, {0.5, 0.07}, {0, 0.07}}, 10),
             pose({x, 0.46, 0.3}, {0, 0, x > 0 ? 90.0 : 76.0}));
}
void dugout(Form& form) {  // logs and earth
  form.paint = {&BOARDS, rgb(0x6d6150), 0, {}, 0.2};
  for (int i = 0; i < 9; ++i) form.rod({-2.3, 0.95, -1.6 + 0.4 * i}, {2.3, 0.95, -1.6 + 0.4 * i}, 0.2, 6);
  for (const double x : {-2.1, 2.1}) form.box({0.3, 1.2, 3.4}, at({x, 0.3, 0}), 0);
  form.paint = {&MASONRY, rgb(0x6f6554), 0, {}, 0.2};
  form.add(cushion({5.4, 1.1, 4.4}, 0.5, 12, 5), at({0, 1.3, -0.1}));
}

}  // namespace

const std::vector<Relic> RELICS = {
    {"snapped_tree_01", {0.55, 4, 0.55}, "timber", snapped_1},
    {"snapped_tree_02", {0.55, 3, 0.55}, "timber", snapped_2},
    {"snapped_tree_03", {0.55, 4, 0.55}, "timber", snapped_3},
    {"snapped_tree_04", {0.55, 4, 0.55}, "timber", snapped_4},
    {"stump_01", {}, "", stump},
    {"fallen_tree", {}, "", fallen},
    {"ruin_corner", {6.0, 2.4, 0.7}, "masonry", ruin_corner},
    {"ruin_gable", {8.0, 4.4, 0.5}, "masonry", ruin_gable},
    {"ruin_tower", {5.4, 13, 5.4}, "masonry", ruin_tower},
    {"hedgehog", {1.3, 1.2, 1.3}, "metal", hedgehog},
    {"wire", {}, "", wire},
    {"field_gun", {1.9, 1.2, 1.4}, "metal", field_gun},
    {"dugout", {5.0, 1.7, 4.0}, "soil", dugout},
    {"sandbag_wall",
     {2.8, 0.75, 0.5},
     "soil",
     [](Form& form) {
       for (const Prop& prop : PROPS)
         if (prop.key == "sandbags") prop.build(form);
     }},
};

void make_models() {
  for (const Relic& relic : RELICS) {
    Form form;
    relic.build(form);
    form.shade(0.5);
    save_model(KIT + "models/" + std::string(relic.key) + ".glb", form);
  }
}

}  // namespace tess::Front
