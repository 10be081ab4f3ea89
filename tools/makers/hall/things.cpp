// What stands in the hall. Within 15 m of the middle nothing is higher than 1.5 m, or than a
// fifth of its distance from the vehicle: it must never stand before it.

#include "engine/core/random.hpp"
#include "hall/shapes.hpp"

namespace tess::Hall {

namespace {

// Each of these points to the finish PAINTED, the default of paint(), which lives as long as the
// program.
const Paint RACK = paint("40535f"), SHELF = paint("b0683a"), DARK = paint("3a4347"), STEEL = paint("7a8285"),
            PALE = paint("9ba19f"), AMBER = paint("b98a3c"), WOOD = paint("8d7656");

// Everything is built around the origin, with its front to +z, and then put in its place.
using Thing = Form;

// The thing is turned around its own origin first and moved afterwards. A yaw of 90 turns its
// front from +z to +x, so things at the left wall face into the hall; −90 does the same at the
// right one.
void put(Form& to, const Thing& thing, const Vec3& place, double yaw) {
  to.add(thing, pose_at(place, {0, yaw, 0}));
}

// The seed alone decides what lies on the shelves, so a rack looks the same on each run. Any
// change to the number or order of the draws rearranges everything after it.
Thing rack(double length, std::uint64_t seed) {
  constexpr double HIGH = 4.8, DEEP = 1.1;
  Random random(seed);
  Thing rack;
  // As many fields as come closest to 2.7 m: 8.1 gives 3 and 10.8 gives 4. A length below 1.35
  // would round to none, and the next line divides by this number.
  const int fields = int(std::lround(length / 2.7));
  const double field = length / fields;
  rack.paint = RACK;
  for (int i = 0; i <= fields; ++i) {
    const double x = i * field - length / 2;
    for (const double z : {-DEEP / 2, DEEP / 2}) stand(rack, {x, 0, z}, {0.09, HIGH, 0.09}, BELOW | ABOVE);
    // The braces zigzag: each rises 1.1 and crosses to the other side, where the next one starts.
    // The last ends at 4.7, just below the top of the posts.
    for (int k = 0; k < 4; ++k)
      rack.rod({x, 0.3 + k * 1.1, k % 2 ? -0.5 : 0.5}, {x, 1.4 + k * 1.1, k % 2 ? 0.5 : -0.5}, 0.018, 4);
  }
  const char* const COLORS[] = {"8d8574", "77818a", "a29a86", "6d7663", "938c82", "5d6b75", "9c8a6c"};
  for (int level = 0; level < 3; ++level) {
    const double y = 1.45 + level * 1.42;
    rack.paint = SHELF;
    for (const double z : {-DEEP / 2, DEEP / 2})
      block(rack, {{-length / 2, y - 0.13, z - 0.03}, {length / 2, y, z + 0.03}}, ABOVE);
    rack.paint = WOOD;
    block(rack, {{-length / 2, y - 0.02, -DEEP / 2}, {length / 2, y + 0.01, DEEP / 2}},
          LEFT | RIGHT | FRONT | REAR);
  }
  // Level 0 is the floor, the others are the three shelves: 0.04 + 1.42 is 1.46, the top of the
  // first board at 1.45 + 0.01. The highest goods, 1.05, stay below the next beam, which begins at
  // 2.74.
  for (int level = 0; level < 4; ++level) {
    const double y = level == 0 ? 0.02 : 0.04 + 1.42 * level;
    // The step is taken at the end of the body, by the width of the thing and a gap. It is taken
    // for places left empty too, so about one in five or six shows as a hole in the row.
    for (double x = -length / 2 + 0.25; x < length / 2 - 0.9;) {
      // Braces fix the order of the three draws, which the arguments of a plain call would not.
      const Vec3 size{random.real(0.6, 1.15), random.real(0.4, 1.05), random.real(0.6, 0.95)};
      if (random.real(0, 1) < 0.82) {
        rack.paint = paint(COLORS[random.whole(0, 6)]);
        // The sides are named for the hall, where FRONT is −z, while a thing has its front at +z.
        // What is left out here is thus the back of the goods.
        stand(rack, {x + size.x / 2, y, 0.08}, size, BELOW | FRONT);
      }
      x += size.x + random.real(0.08, 0.3);
    }
  }
  return rack;
}

// A machining centre: a cabin with windows, a panel on an arm, and its pump beside it.
Thing machine() {
  Thing made;
  made.paint = paint("8a9294");
  stand(made, {0, 0, 0}, {3.6, 2.1, 2.1}, BELOW);
  made.paint = paint("4d6268");
  // The cabin is 2.1 deep, so its front lies at z = 1.05. The plates begin exactly there and stand
  // out a little; their hidden backs are the FRONT side that is left out.
  block(made, {{-1.8, 0.02, 1.05}, {1.8, 0.32, 1.07}}, FRONT | BELOW);
  block(made, {{-1.8, 1.78, 1.05}, {1.8, 1.9, 1.07}}, FRONT);
  made.paint = paint("343d41");
  block(made, {{-1.15, 0.75, 1.05}, {0.35, 1.62, 1.09}}, FRONT);
  block(made, {{0.85, 0.85, 1.05}, {1.45, 1.55, 1.12}}, FRONT);
  made.paint = paint("5f7f8a");
  block(made, {{0.95, 1.15, 1.12}, {1.35, 1.45, 1.13}}, FRONT);
  made.paint = DARK;
  stand(made, {-0.7, 2.1, -0.2}, {1.3, 0.3, 0.9}, BELOW);
  made.rod({1.2, 2.1, 0.3}, {1.2, 2.55, 0.3}, 0.05, 8);
  made.paint = AMBER;
  made.rod({1.2, 2.55, 0.3}, {1.2, 2.68, 0.3}, 0.055, 8);
  return made;
}

Thing bench() {
  Thing made;
  made.paint = WOOD;
  block(made, {{-0.9, 0.84, -0.4}, {0.9, 0.92, 0.4}}, 0);
  made.paint = paint("5f4a3c");
  // The legs end at 0.84, where the board begins, so their tops are covered by it. What lies on
  // the bench starts at 0.92, the top of the board.
  for (const double x : {-0.75, 0.75}) stand(made, {x, 0, 0}, {0.3, 0.84, 0.7}, BELOW | ABOVE);
  made.paint = DARK;
  stand(made, {0.5, 0.92, 0.15}, {0.2, 0.2, 0.28});
  stand(made, {-0.35, 0.92, -0.1}, {0.42, 0.15, 0.26});
  return made;
}

Thing trestles() {  // with gun barrels
  Thing made;
  for (const double x : {-1.7, 1.7}) {
    made.paint = AMBER;
    stand(made, {x, 0, -0.42}, {0.34, 0.72, 0.16}, BELOW);
    stand(made, {x, 0, 0.42}, {0.34, 0.72, 0.16}, BELOW);
    block(made, {{x - 0.12, 0.72, -0.6}, {x + 0.12, 0.84, 0.6}}, 0);
  }
  made.paint = paint("5a6264");
  for (int i = 0; i < 3; ++i) {
    const double z = (i - 1) * 0.38, shift = (i - 1) * 0.25;
    // The profile gives radius and height from the far end down to the axis at 0, which closes the
    // thick end. Turned by 90 around z, the height runs along −x: the middle barrel reaches from x
    // = 2.6 to −2.7, over both trestles at ±1.7. The shift staggers the three.
    made.lathe({{0.06, 5.3},
                {0.065, 3.2},
                {0.1, 3.1},
                {0.1, 2.5},
                {0.08, 2.4},
                {0.11, 0.2},
                {0.15, 0.1},
                {0.15, 0},
                {0, 0}},
               pose_at({2.6 + shift, 0.96, z}, {0, 0, 90}), 12);
  }
  return made;
}

Thing cabinets(int count) {
  Thing made;
  for (int i = 0; i < count; ++i) {
    // Centres the row on the origin: of five, the first stands at −1.84 and the last at 1.84. The
    // pitch of 0.92 leaves 2 cm between cabinets 0.9 wide.
    const double x = (i - (count - 1) / 2.0) * 0.92;
    made.paint = paint("6b7b83");
    stand(made, {x, 0, 0}, {0.9, 1.95, 0.5}, BELOW);
    made.paint = paint("51616a");
    block(made, {{x - 0.005, 0.1, 0.25}, {x + 0.005, 1.9, 0.256}}, FRONT);
    for (const double side : {-0.07, 0.07})
      block(made, {{x + side - 0.012, 0.95, 0.25}, {x + side + 0.012, 1.12, 0.28}}, FRONT);
  }
  return made;
}

// The size is that of the whole pallet: the runners take its height less 0.03, and the boards fill
// the rest.
Thing pallet(const Vec3& size) {
  Thing made;
  made.paint = WOOD;
  for (const double x : {-0.45, 0.0, 0.45})
    stand(made, {x * size.x, 0, 0}, {0.1, size.y - 0.03, size.z}, BELOW | ABOVE);
  for (int i = 0; i < 5; ++i) {
    // Boards are 0.16 of the depth wide and 0.21 apart, so the outer ones end at 0.42 + 0.08 = 0.5
    // of it, flush with the edge.
    const double z = (i - 2) * 0.21 * size.z;
    block(made, {{-size.x / 2, size.y - 0.03, z - 0.08 * size.z}, {size.x / 2, size.y, z + 0.08 * size.z}},
          0);
  }
  return made;
}

Thing crates(std::uint64_t seed) {
  Random random(seed);
  Thing made = pallet({1.2, 0.14, 0.9});
  for (int i = 0; i < 3; ++i) {
    made.paint = paint(i == 1 ? "7b7a5d" : "6a7058");
    // Crates start at the top of the pallet, 0.14. Even when shifted by 0.08 they reach only 0.43
    // from the middle, within its half depth of 0.45.
    stand(made, {(i - 1) * 0.37, 0.14, random.real(-0.08, 0.08)}, {0.34, random.real(0.3, 0.55), 0.7}, BELOW);
  }
  return made;
}

Thing steps() {  // to climb onto a vehicle
  Thing made;
  made.paint = AMBER;
  for (const double x : {-0.4, 0.4}) {
    made.rod({x, 0.05, 1.1}, {x, 1.35, -0.3}, 0.025, 5);
    made.rod({x, 0, -0.3}, {x, 1.35, -0.3}, 0.025, 5);
    made.rod({x, 0, -1.1}, {x, 1.35, -1.1}, 0.025, 5);
  }
  made.paint = STEEL;
  // Each tread is 0.25 higher and 0.26 further back than the one before. The fifth ends at 1.27,
  // one small step below the platform at 1.33.
  for (int i = 0; i < 5; ++i)
    block(made, {{-0.38, 0.24 + i * 0.25, 0.72 - i * 0.26}, {0.38, 0.27 + i * 0.25, 0.94 - i * 0.26}}, 0);
  block(made, {{-0.42, 1.33, -1.12}, {0.42, 1.37, -0.3}}, 0);
  return made;
}

Thing drums() {
  Thing made;
  const char* const COLORS[] = {"4f6470", "8c5a37", "4f6470"};
  for (int i = 0; i < 3; ++i) {
    made.paint = paint(COLORS[i]);
    const Vec3 place{(i - 1) * 0.66, 0, i == 1 ? 0.2 : 0};
    // From the top down: a sunken lid, the rim, and two ribs. The profile stops at the outer wall,
    // so there is no bottom face.
    made.lathe({{0, 0.88},
                {0.27, 0.88},
                {0.29, 0.9},
                {0.29, 0.6},
                {0.3, 0.59},
                {0.29, 0.57},
                {0.29, 0.31},
                {0.3, 0.3},
                {0.29, 0.28},
                {0.29, 0}},
               at(place), 16);
  }
  return made;
}

Thing trolley(const char* color) {  // for tools
  Thing made;
  made.paint = paint(color);
  stand(made, {0, 0.14, 0}, {0.95, 0.74, 0.55}, 0);
  made.paint = darker(paint(color), 0.25);
  // Four drawers with 3 cm between them; the last ends at 0.84, below the body's top at 0.88.
  for (int i = 0; i < 4; ++i)
    block(made, {{-0.43, 0.19 + i * 0.17, 0.275}, {0.43, 0.33 + i * 0.17, 0.29}}, FRONT);
  made.paint = DARK;
  block(made, {{-0.5, 0.88, -0.3}, {0.5, 0.95, 0.3}}, 0);
  // Wheels of radius 0.07 around a height of 0.07: they touch the floor and reach the body's
  // underside at 0.14.
  for (const double x : {-0.4, 0.4})
    for (const double z : {-0.2, 0.2}) made.rod({x - 0.02, 0.07, z}, {x + 0.02, 0.07, z}, 0.07, 8);
  made.paint = STEEL;
  made.tube({{0.5, 0.8, -0.2}, {0.6, 0.86, -0.2}, {0.6, 0.86, 0.2}, {0.5, 0.8, 0.2}}, 0.014, 6);
  return made;
}

Thing extinguisher() {
  Thing made;
  made.paint = paint("a33d30");
  made.lathe({{0, 0.52}, {0.05, 0.5}, {0.085, 0.42}, {0.085, 0}}, {}, 10);
  made.paint = DARK;
  made.rod({0, 0.5, 0}, {0, 0.6, 0}, 0.02, 6);
  return made;
}

}  // namespace

void add_things(Plan& plan) {
  // The references returned here stay in use while more groups are added. That works because a
  // deque does not move its elements when it grows at the end; a vector would.
  const auto group = [&](const char* name) -> Form& { return plan.building.emplace_back(Piece{name}).form; };
  const auto keep_off = [&](double x, double radius, double z) { plan.obstacles.push_back({x, radius, z}); };

  Form& left = group("Machine aisle");
  put(left, machine(), {-16.3, 0, -7.6}, 90);
  put(left, machine(), {-16.3, 0, -1.8}, 90);
  // Obstacles are not derived from the forms: whoever moves a thing has to move its cylinders by
  // hand.
  for (const double z : {-7.6, -1.8}) keep_off(-16.4, 2.1, z);
  put(left, cabinets(5), {-17.1, 0, 6.1}, 90);
  keep_off(-17.2, 1.6, 6.1);
  put(left, trestles(), {-11.6, 0, 3.9}, 78);
  put(left, steps(), {-14.9, 0, 8.9}, 35);
  put(left, bench(), {-9.9, 0, 10.3}, 12);
  put(left, bench(), {-12.4, 0, 11}, 4);
  put(left, crates(3), {-15.6, 0, 14.6}, 84);
  put(left, drums(), {-16.6, 0, -13.4}, 90);

  Form& rear = group("Rear racks");
  put(rear, rack(8.1, 5), {-11.6, 0, 20.5}, 180);
  put(rear, rack(8.1, 9), {8.4, 0, 20.5}, 180);
  // Three cylinders of radius 1.6, 2.6 or so apart, overlap to cover one rack of 8.1.
  for (const double x : {-14.2, -11.6, -9.0, 5.8, 8.4, 11.0}) keep_off(x, 1.6, 20.7);
  put(rear, pallet({1.7, 0.32, 0.8}), {-9.24, 0, 14.94}, 0);  // for spare links
  put(rear, crates(8), {3.6, 0, 16.6}, 5);
  put(rear, crates(12), {14.8, 0, 19}, -60);

  Form& right = group("Right racks");
  put(right, rack(10.8, 21), {16.9, 0, -8.2}, -90);
  put(right, rack(8.1, 33), {16.9, 0, 9.4}, -90);
  for (const double z : {-12.4, -9.6, -6.8, -4.0, 6.6, 9.4, 12.2}) keep_off(17.1, 1.7, z);
  put(right, bench(), {10.6, 0, 8.6}, -80);
  put(right, crates(44), {12.4, 0, 2.6}, -96);
  put(right, drums(), {15.9, 0, 1.2}, -90);

  Form& front = group("Front aisle");
  put(front, rack(8.1, 51), {11.6, 0, -20.5}, 0);
  for (const double x : {9.0, 11.6, 14.2}) keep_off(x, 1.6, -20.7);
  put(front, cabinets(6), {-2.2, 0, -21.15}, 0);
  put(front, pallet({1.6, 0.17, 1.3}), {-7.5, 0, -13.83}, -9.7);  // for spare wheels
  put(front, crates(61), {-12.3, 0, -17.8}, 20);
  put(front, crates(62), {-10.4, 0, -18.3}, -6);
  put(front, bench(), {3.4, 0, -17.6}, 3);

  // These z lie on the borders between bays: with bays of 6.1 around 0, borders come at ±3.05 and
  // ±9.15. The sign of x picks the group, so each hangs in the mesh of its own wall.
  for (const auto& [x, yaw] : {std::pair(-17.35, 90.0), {17.35, -90.0}})
    for (const double z : {-3.05, 9.15}) put(x < 0 ? left : right, extinguisher(), {x, 1.3, z}, yaw);

  // Props keep their form around the origin; place and yaw go along as data instead of being
  // worked into the vertices.
  plan.props.push_back({"tool_trolley_blue", {-8.9, 0, -2.4}, 98, trolley("3f5a70")});
  plan.props.push_back({"tool_trolley_red", {-8.6, 0, 4.6}, 74, trolley("8c3f37")});
}

}  // namespace tess::Hall
