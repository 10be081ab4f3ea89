// The houses of the town, and what the fighting has left of some.

#include "engine/core/random.hpp"
#include "town/town.hpp"

namespace tess::Town {

namespace {

// Rows of windows, one above the other.
void add_windows(std::vector<Hole>& wall, std::initializer_list<double> xs,
                 std::initializer_list<double> sills, int pattern = 0) {
  // The kinds are dealt out in a fixed round of nine, and pattern says where it begins. The number
  // runs on from row to row: two columns, two sills and pattern 4 give WINDOW and BROKEN below,
  // WINDOW and SHUTTERED above. Other patterns keep the walls of a house from looking alike.
  int number = pattern;
  for (const double y : sills) {
    for (const double x : xs) {
      constexpr Opening KINDS[] = {WINDOW, WINDOW, SHUTTERED, WINDOW, WINDOW,
                                   BROKEN, WINDOW, SHUTTERED, BOARDED};
      wall.push_back(window(x, y, KINDS[number++ % 9]));
    }
  }
}

// A gutter runs along each long side, half a metre out from the wall. The sign of side moves the
// downpipe in x as well as in z, so the two pipes stand at opposite corners. The paint is left at
// METAL; whoever adds more to the form must set it again.
void add_gutters(Form& form, const Vec2& size, double eaves) {
  form.paint = METAL;
  for (const double side : {1.0, -1.0}) {
    const double z = side * (size.y / 2 + 0.5), x = size.x / 2;
    form.rod({-x - 0.2, eaves - 0.12, z}, {x + 0.2, eaves - 0.12, z}, 0.06, 5);
    form.rod({side * (x - 0.15), eaves - 0.2, side * (size.y / 2 + 0.07)},
             {side * (x - 0.15), 0.2, side * (size.y / 2 + 0.07)}, 0.045, 5);
  }
}

// The middle lies on the ground. The legs end at 0.445 and the seat begins at 0.42, so they reach
// into it and leave no gap.
void add_bench(Form& form, const Vec3& middle) {
  form.paint = TIMBER;
  form.box({1.5, 0.06, 0.36}, at(middle + Vec3(0, 0.45, 0)), 0);
  for (const double x : {-0.6, 0.6}) form.box({0.08, 0.45, 0.32}, at(middle + Vec3(x, 0.22, 0)), 0);
}

void add_firewood(Form& form, const Vec3& middle, double width) {
  for (int row = 0; row < 4; ++row) {
    form.paint = row % 2 ? TIMBER : darker(TIMBER, 0.2);
    // Each row is 0.12 shorter and moved by 0.03, so the left end steps back by 0.09 and the right
    // by 0.03. With a width of 2.2 the fourth row is 1.84 long, and the stack ends 0.97 above the
    // ground.
    form.box({width - 0.12 * row, 0.24, 0.4}, at(middle + Vec3(0.03 * row, 0.13 + 0.24 * row, 0)), 0);
  }
}

// The pattern for the other houses: plinth, holes, walls, things by the walls, roof. holes[0] is
// the front at +z, holes[2] the back, 1 and 3 the ends; x is counted from the middle of the wall.
// All holes must be in the lists before add_walls is called, which builds the walls with them.
void cottage(const Building& self, Form& walls, Form& roof) {
  const Vec2& size = self.footprint;
  add_plinth(walls, size);
  std::array<std::vector<Hole>, 4> holes;
  add_windows(holes[0], {-3.1, 2.0, 3.4}, {1.05});
  // The door stands at 0.5, the height where the walls begin, and its x lies in the gap that the
  // windows leave between -3.1 and 2.0.
  holes[0].push_back(door(-0.6, 0.5));
  add_windows(holes[1], {-1.4, 1.4}, {1.05}, 1);
  add_windows(holes[2], {-2.4, 2.4}, {1.05}, 4);
  add_windows(holes[3], {0.2}, {1.05}, 2);
  walls.paint = WALL;
  add_walls(walls, size, 0.5, self.wall, holes);
  walls.paint = STONE;
  // The depth of 0.9 and the middle at 0.45 put the back of the step exactly at the wall; change
  // them together. The x is that of the door.
  walls.box({1.5, 0.34, 0.9}, at({-0.6, 0.17, size.y / 2 + 0.45}), 0);
  add_bench(walls, {2.6, 0, size.y / 2 + 0.35});
  add_firewood(walls, {-size.x / 2 + 1.4, 0, -size.y / 2 - 0.3}, 2.2);
  roof.paint = ROOF;
  add_roof(roof, size, {.eaves = self.wall, .ridge = self.wall + 2.7});
  add_chimney(roof, {1.7, self.wall + 1.5, -0.5}, 2.1);
  add_gutters(roof, size, self.wall);
}

void farm(const Building& self, Form& walls, Form& roof) {
  const Vec2& size = self.footprint;
  // The 0.7 comes back in add_walls, the door and the gate. They have to agree, or the openings
  // would not begin where the wall does.
  add_plinth(walls, size, 0.7);
  std::array<std::vector<Hole>, 4> holes;
  add_windows(holes[0], {-5.2, -3.4, 3.2}, {1.2}, 2);
  holes[0].push_back(door(-1.4, 0.7));
  // The gate is 1.7 wide and takes the wall from 4.25 to 5.95, which leaves room for the window at
  // 3.2 and for the corner at 6.6.
  holes[0].push_back({GATE, 5.1, 0.7, {1.7, 2.2}});
  add_windows(holes[1], {-2.2, 0, 2.2}, {1.2}, 5);
  add_windows(holes[2], {-4.4, -1.4, 1.6, 4.6}, {1.2}, 6);
  add_windows(holes[3], {-1.8, 1.8}, {1.2}, 1);
  walls.paint = WALL;
  add_walls(walls, size, 0.7, self.wall, holes);
  walls.paint = STONE;
  walls.box({2.2, 0.5, 1.2}, at({-1.4, 0.25, size.y / 2 + 0.6}), 0);
  // From 0.4 to 2.4 along the front, between the step, which ends at -0.3, and the window at 3.2.
  add_firewood(walls, {1.4, 0, size.y / 2 + 0.32}, 2.0);
  roof.paint = darker(ROOF, 0.14);
  add_roof(roof, size, {.eaves = self.wall, .ridge = self.wall + 3.5, .overhang = 0.6, .hip = 3.2});
  add_chimney(roof, {-1.2, self.wall + 2.5, 0.4}, 2.0);
  add_chimney(roof, {2.4, self.wall + 2.5, -0.4}, 1.8);
  // The pipes hang 0.1 lower on the houses with hipped roofs than on those with plain gables.
  add_gutters(roof, size, self.wall - 0.1);
}

// Two floors below a gable.
void house(const Building& self, Form& walls, Form& roof) {
  const Vec2& size = self.footprint;
  add_plinth(walls, size);
  std::array<std::vector<Hole>, 4> holes;
  // The front needs two calls, since the rows differ: below, the gap at -1.1 is for the door, and
  // above it there is a window. The second call starts its own round of kinds.
  add_windows(holes[0], {-3.2, 1.2, 3.2}, {1.05}, 3);
  add_windows(holes[0], {-3.2, -1.1, 1.2, 3.2}, {3.75});
  holes[0].push_back(door(-1.1, 0.5));
  add_windows(holes[1], {-2.2, 2.2}, {1.05, 3.75}, 4);
  add_windows(holes[2], {-2.9, 0.2, 2.9}, {1.05, 3.75}, 2);
  add_windows(holes[3], {0}, {1.05, 3.75}, 1);
  walls.paint = WALL;
  add_walls(walls, size, 0.5, self.wall, holes);
  walls.paint = STONE;
  walls.box({1.7, 0.34, 0.9}, at({-1.1, 0.17, size.y / 2 + 0.45}), 0);
  // A slab through the whole house, 0.05 wider on every side, so that just its rim shows as a
  // band. It lies between the lower windows and the sills at 3.75.
  walls.box({size.x + 0.1, 0.16, size.y + 0.1}, at({0, 3.12, 0}), 0);  // between the floors
  add_bench(walls, {2.2, 0, size.y / 2 + 0.35});
  roof.paint = ROOF;
  add_roof(roof, size, {.eaves = self.wall, .ridge = self.wall + 3.3});
  add_chimney(roof, {2.6, self.wall + 1.7, -0.7}, 2.5);
  add_gutters(roof, size, self.wall);
}

void long_house(const Building& self, Form& walls, Form& roof) {
  const Vec2& size = self.footprint;
  add_plinth(walls, size);
  std::array<std::vector<Hole>, 4> holes;
  add_windows(holes[0], {-5.8, -4.0, 1.0, 2.8, 5.8}, {1.05}, 1);
  add_windows(holes[0], {-5.8, -4.0, -1.6, 1.0, 2.8, 5.8}, {3.75}, 3);
  // The gate takes the wall from -2.75 to -0.45, so the lower row has no window between -4.0 and
  // 1.0, while the upper row keeps the one at -1.6.
  holes[0].push_back({GATE, -1.6, 0.15, {2.3, 2.5}});
  holes[0].push_back(door(4.3, 0.5));
  add_windows(holes[1], {-2, 2}, {1.05, 3.75}, 5);
  add_windows(holes[2], {-5.2, -2.4, 0.4, 3.2, 5.6}, {1.05, 3.75}, 0);
  add_windows(holes[3], {-2, 2}, {3.75}, 2);
  walls.paint = WALL;
  add_walls(walls, size, 0.5, self.wall, holes);
  walls.paint = STONE;
  walls.box({1.7, 0.34, 0.8}, at({4.3, 0.17, size.y / 2 + 0.4}), 0);
  walls.box({size.x + 0.1, 0.14, size.y + 0.1}, at({0, 3.12, 0}), 0);
  roof.paint = darker(ROOF, 0.08);
  add_roof(roof, size, {.eaves = self.wall, .ridge = self.wall + 3.0, .hip = 2.2});
  // Both stand 0.6 in front of the ridge line, which runs along x through the middle.
  for (const double x : {-3.4, 2.8}) add_chimney(roof, {x, self.wall + 2.0, 0.6}, 2.1);
  add_gutters(roof, size, self.wall - 0.1);
}

void shop(const Building& self, Form& walls, Form& roof) {
  const Vec2& size = self.footprint;
  add_plinth(walls, size, 0.4);
  std::array<std::vector<Hole>, 4> holes;
  // An assignment, which replaces the whole list; it has to come before add_windows, which appends
  // the upper row. The shop windows reach from 1.6 to 4.2 on both sides, and the door stands
  // between them.
  holes[0] = {{SHOP, -2.9, 0.75, {2.6, 1.8}}, {SHOP, 2.9, 0.75, {2.6, 1.8}}, door(0, 0.4)};
  add_windows(holes[0], {-3.3, -1.1, 1.1, 3.3}, {3.85});
  add_windows(holes[1], {-2, 2}, {3.85}, 2);
  add_windows(holes[2], {-2.6, 2.6}, {1.05, 3.85}, 4);
  add_windows(holes[3], {-2, 2}, {3.85}, 6);
  walls.paint = WALL;
  add_walls(walls, size, 0.4, self.wall, holes);
  walls.paint = STONE;
  walls.box({1.8, 0.26, 0.8}, at({0, 0.13, size.y / 2 + 0.4}), 0);
  walls.box({size.x + 0.12, 0.2, size.y + 0.12}, at({0, 3.3, 0}), 0);
  // Sign board and awnings.
  walls.paint = DARK_TIMBER;
  walls.box({size.x - 1.4, 0.5, 0.08}, at({0, 2.92, size.y / 2 + 0.06}), 0);
  walls.paint = {&BOARDS, rgb(0x8f5a42), 0, {}, 0.1};
  // Tilted by 16 degrees, a depth of 1.2 covers about 1.15 from the wall. With the middle 0.58
  // out, the inner edge just meets the wall and the outer one hangs down.
  for (const double x : {-2.9, 2.9})
    walls.box({2.9, 0.05, 1.2}, pose_at({x, 2.52, size.y / 2 + 0.58}, {16, 0, 0}), 0);
  roof.paint = darker(ROOF, 0.05);
  add_roof(roof, size, {.eaves = self.wall, .ridge = self.wall + 3.1, .hip = 1.8});
  add_chimney(roof, {-2.2, self.wall + 1.9, -0.4}, 2.2);
  add_gutters(roof, size, self.wall - 0.1);
}

void town_hall(const Building& self, Form& walls, Form& roof) {
  const Vec2& size = self.footprint;
  add_plinth(walls, size, 0.8);
  std::array<std::vector<Hole>, 4> holes;
  holes[0] = {{ARCH, -2.1, 0.8, {1.7, 2.6}}, {ARCH, 0, 0.8, {1.7, 2.6}}, {ARCH, 2.1, 0.8, {1.7, 2.6}}};
  for (const double x : {-7.2, -5.0, 5.0, 7.2}) {
    holes[0].push_back({WINDOW, x, 1.6, {1.1, 1.6}});
    holes[0].push_back({WINDOW, x, 4.9, {1.1, 1.7}});
  }
  for (const double x : {-2.1, 0.0, 2.1}) holes[0].push_back({WINDOW, x, 4.7, {1.15, 1.9}});
  // Both ends get the same list: the middle window below is shuttered, and the one at 3.2 above is
  // broken.
  for (const std::size_t side : {1, 3}) {
    for (const double x : {-3.2, 0.0, 3.2}) {
      holes[side].push_back({x == 0 ? SHUTTERED : WINDOW, x, 1.6, {1.1, 1.6}});
      holes[side].push_back({x > 0 ? BROKEN : WINDOW, x, 4.9, {1.1, 1.7}});
    }
  }
  for (const double x : {-7.0, -4.2, -1.4, 1.4, 4.2, 7.0}) {
    holes[2].push_back({WINDOW, x, 1.6, {1.1, 1.6}});
    holes[2].push_back({WINDOW, x, 4.9, {1.1, 1.7}});
  }
  walls.paint = WALL;
  add_walls(walls, size, 0.8, self.wall, holes);
  walls.paint = STONE;
  walls.box({size.x + 0.16, 0.24, size.y + 0.16}, at({0, 4.1, 0}), 0);
  walls.box({size.x + 0.3, 0.3, size.y + 0.3}, at({0, self.wall - 0.16, 0}), 0);
  // Each step is 0.4 less deep than the one below and its middle lies 0.2 further back, so all
  // touch the wall and the treads are 0.4 deep. Four steps of 0.2 end at 0.8, where the arches
  // begin.
  for (int step = 0; step < 4; ++step)
    walls.box({8.4 - 0.5 * step, 0.2, 1.9 - 0.4 * step},
              at({0, 0.1 + 0.2 * step, size.y / 2 + 0.95 - 0.2 * step}), 0);
  // Pillars beside the arches. The arches leave 0.4 between them, from 0.85 to 1.25, and the
  // pillars are 0.34 wide. They rise from 0.8 to 0.1 below the top of the wall, into the stone
  // band there.
  for (const double x : {-3.35, -1.05, 1.05, 3.35})
    walls.box({0.34, self.wall - 0.9, 0.2}, at({x, 0.8 + (self.wall - 0.9) / 2, size.y / 2 + 0.08}), 0);
  walls.paint = DARK_TIMBER;
  walls.box({7.2, 0.14, 1.0}, at({0, 4.35, size.y / 2 + 0.5}), 0);  // a balcony
  // Fifteen bars from -3.5 to 3.5. They stand from 4.4 to 5.2, with their feet in the floor, which
  // ends at 4.42, and their heads in the rail.
  for (int i = 0; i < 15; ++i) walls.box({0.06, 0.8, 0.06}, at({-3.5 + 0.5 * i, 4.8, size.y / 2 + 0.95}), 0);
  walls.box({7.2, 0.08, 0.1}, at({0, 5.22, size.y / 2 + 0.95}), 0);

  roof.paint = darker(ROOF, 0.16);
  add_roof(roof, size,
           {.eaves = self.wall, .ridge = self.wall + 4.0, .overhang = 0.55, .hip = 4.2, .sag = 0.1});
  // The clock turret on the ridge.
  const double top = self.wall + 3.4;
  // The turret begins 0.6 below the ridge, so that its foot is hidden in the roof.
  roof.paint = WALL;
  roof.box({2.2, 3.0, 2.2}, at({0, top + 1.5, 0}), 0);
  roof.paint = STONE;
  roof.box({2.5, 0.18, 2.5}, at({0, top + 3.0, 0}), 0);
  roof.paint = METAL;
  // Pairs of radius and height; the last one, at radius 0, closes the tip.
  roof.lathe({{1.75, top + 3.08}, {1.2, top + 3.9}, {0.3, top + 4.9}, {0.06, top + 6.0}, {0, top + 6.0}}, {},
             8);
  roof.paint = {&PLASTER, {0.98, 0.96, 0.9}, 0, {}, 0};
  for (const double yaw : {0.0, 90.0, 180.0, 270.0}) {
    const Transform face = pose_at({0, top + 2.0, 0}, {0, yaw, 0});
    // Set anew for each face, because the hands before it have left the paint at METAL.
    roof.paint = {&PLASTER, {0.98, 0.96, 0.9}, 0, {}, 0};
    roof.box({1.3, 1.3, 0.06}, face * at({0, 0, 1.12}), 0);
    roof.paint = METAL;
    roof.box({0.07, 0.52, 0.04}, face * pose_at({0.0, 0.2, 1.17}, {0, 0, 0}), 0);
    // The short hand is turned by 60 degrees and moved along its own direction, so the clock shows
    // two. Hands begin at 1.15, right where the face ends, so they lie on it and do not sink in.
    roof.box({0.07, 0.36, 0.04}, face * pose_at({0.13, 0.06, 1.17}, {0, 0, -60}), 0);
  }
  for (const double x : {-5.5, 5.5}) add_chimney(roof, {x, self.wall + 2.2, -1.2}, 2.6);
  add_gutters(roof, size, self.wall - 0.1);
}

// The tower stands at the front, between two low porches that fill the corners.
void church(const Building& self, Form& walls, Form& roof) {
  const Vec2& size = self.footprint;
  constexpr double TOWER = 5.2, TOP = 15.5;
  // The length is shared out: with 21.0 and a tower of 5.2 the nave is 15.8 long and lies around
  // -2.6, the tower around 7.9, and they meet at 5.3.
  const double nave = size.y - TOWER, back = -TOWER / 2, front = size.y / 2 - TOWER / 2;
  add_plinth(walls, size, 0.7);

  std::array<std::vector<Hole>, 4> holes;
  for (const std::size_t side : {1, 3})
    for (int i = 0; i < 4; ++i)
      holes[side].push_back({ARCH, -nave / 2 + nave * (i + 0.5) / 4, 1.9, {1.25, 3.3}});
  // Built around its own middle, as add_walls does it, and then moved back as a whole. Its holes
  // are therefore counted from the middle of the nave and not of the church.
  Form hall(walls.detail);
  hall.paint = WALL;
  add_walls(hall, {size.x, nave}, 0.7, self.wall, holes);
  walls.add(hall, at({0, 0, back}));
  walls.paint = STONE;
  // Five on each side stand between and beside the four windows: 3.825 apart from the middle of
  // the nave, where the windows are at 1.975 and 5.925.
  for (const double side : {-1.0, 1.0})  // buttresses; the outer ones stand out from the gables as well
    for (int i = 0; i <= 4; ++i)
      walls.box({0.5, 5.2, 0.6},
                at({side * (size.x / 2 + 0.1), 2.6, back - nave / 2 + 0.25 + (nave - 0.5) * i / 4}), 0);
  const double aside = (size.x - TOWER) / 2;
  for (const double side : {-1.0, 1.0}) {
    // The porch fills what the tower leaves of the width: (9.6 - 5.2) / 2 = 2.2 on each side, with
    // its middle at 3.7.
    const Vec3 middle(side * (TOWER + aside) / 2, 0, front);
    walls.paint = WALL;
    walls.box({aside, 3.1, TOWER - 0.3}, at(middle + Vec3(0, 1.55, 0)), 0);
    walls.paint = ROOF;
    Shell lean;  // a lean-to roof against the tower
    const double l = side * (TOWER / 2), r = side * (size.x / 2 + 0.35), z = TOWER / 2 + 0.1;
    for (const Vec3& p : {Vec3(r, 2.95, front + z), Vec3(r, 2.95, front - z), Vec3(l, 4.6, front - z),
                          Vec3(l, 4.6, front + z)})
      lean.add(p);
    // The order of the corners decides which side of a face is the outer one. The other porch is a
    // mirror image, which turns the order round, so it is read backwards to keep the tiles facing
    // up.
    if (side > 0)
      lean.face(0, 1, 2, 3);
    else
      lean.face(3, 2, 1, 0);
    walls.add(lean);
    walls.paint = WALL;
    // Closes the triangle between the porch and its sloping roof, at the front alone: at the back
    // the roof runs into the nave.
    Shell end;
    end.add({l, 3.0, front + z - 0.15});
    end.add({r - side * 0.35, 3.0, front + z - 0.15});
    end.add({l, 4.5, front + z - 0.15});
    if (side > 0)
      end.face(0, 1, 2);
    else
      end.face(1, 0, 2);
    walls.add(end);
  }

  Form nave_roof(roof.detail);
  nave_roof.paint = darker(ROOF, 0.06);
  // The ridge of add_roof runs along the first length. The nave lies along z, so length and width
  // are swapped here and the finished roof is turned by 90 degrees.
  add_roof(nave_roof, {nave, size.x},
           {.eaves = self.wall, .ridge = self.wall + 4.6, .overhang = 0.4, .sag = 0.12});
  roof.add(nave_roof, pose_at({0, 0, back}, {0, 90, 0}));

  std::array<std::vector<Hole>, 4> openings;
  openings[0] = {{DOOR, 0, 0.7, {1.9, 3.1}}, {ARCH, 0, 5.4, {0.9, 1.7}}, {ARCH, 0, 11.6, {1.3, 2.3}}};
  // The walls at the sides and the back have just the opening for the bells, at the same height as
  // in front.
  for (const std::size_t side : {1, 2, 3}) openings[side] = {{ARCH, 0, 11.6, {1.3, 2.3}}};
  Form tower(roof.detail);
  tower.paint = WALL;
  add_walls(tower, Vec2(TOWER), 0.7, TOP, openings);
  tower.paint = STONE;
  tower.box({TOWER + 0.2, 0.24, TOWER + 0.2}, at({0, 10.6, 0}), 0);
  tower.box({TOWER + 0.4, 0.3, TOWER + 0.4}, at({0, TOP, 0}), 0);
  // Corner stones, up to the band at 10.6. Their middles lie 0.3 inside the corner and they are
  // 0.7 wide, so they stand out by 0.05.
  for (const double x : {-1.0, 1.0})
    for (const double z : {-1.0, 1.0})
      for (const double y : {1.4, 3.0, 4.6, 6.2, 7.8, 9.4})
        tower.box({0.7, 0.75, 0.7}, at({x * (TOWER / 2 - 0.3), y, z * (TOWER / 2 - 0.3)}), 0);
  // A helm that starts wide and ends in a needle.
  tower.paint = {&TILES, rgb(0x4a4f52), 0, {}, 0.1};
  const double helm[][2] = {
      {TOWER / 2 + 0.5, TOP + 0.1}, {TOWER / 2 - 0.7, TOP + 1.7}, {1.05, TOP + 4.6}, {0.08, TOP + 9.4}};
  std::vector<Polygon> rings;
  std::vector<double> heights;
  // Each ring is a square of half the width given, with its corners in the same order, so that the
  // loft joins corner to corner. Rings and heights belong together by their index.
  for (const auto& [half, height] : helm) {
    rings.push_back({{-half, -half}, {half, -half}, {half, half}, {-half, half}});
    heights.push_back(height);
  }
  Shell spire = loft(rings, heights);
  spire.outward();
  tower.add(spire);
  tower.paint = METAL;
  // Starts 0.15 below the tip of the helm, so that the cross does not float.
  tower.box({0.07, 1.3, 0.07}, at({0, TOP + 9.9, 0}), 0);
  tower.box({0.7, 0.07, 0.07}, at({0, TOP + 10.1, 0}), 0);
  roof.add(tower, at({0, 0, front}));
}

void shed(const Building& self, Form& walls, Form& roof) {
  const Vec2& size = self.footprint;
  add_plinth(walls, size, 1.0);
  std::array<std::vector<Hole>, 4> holes;
  holes[0] = {{GATE, 0, 0.1, {3.4, 3.3}}, {BOARDED, -4.2, 1.9, {0.9, 0.8}}, {BOARDED, 4.2, 1.9, {0.9, 0.8}}};
  holes[2] = {{BOARDED, -3, 1.9, {0.9, 0.8}}, {BOARDED, 3, 1.9, {0.9, 0.8}}};
  walls.paint = TIMBER;
  add_walls(walls, size, 1.0, self.wall, holes);
  walls.paint = DARK_TIMBER;
  // Seven posts on each long side, the outer two centred on the corners. They reach from 1.0,
  // where the boards begin, up to the eaves at 4.3.
  for (int i = 0; i <= 6; ++i)
    for (const double side : {-1.0, 1.0})
      walls.box({0.18, self.wall - 1, 0.1},
                at({-size.x / 2 + size.x * i / 6, 0.5 + self.wall / 2, side * (size.y / 2 + 0.03)}), 0);
  // A dark board behind the two leaves of the gate. Each leaf ends 0.04 from the middle, so a dark
  // slit remains between them.
  walls.box({3.5, 3.4, 0.12}, at({0, 1.75, size.y / 2 + 0.05}), 0);
  walls.paint = TIMBER;
  for (const double x : {-0.87, 0.87}) {
    walls.box({1.66, 3.2, 0.06}, at({x, 1.7, size.y / 2 + 0.13}), 0);
    walls.paint = DARK_TIMBER;
    // The braces lean in opposite directions, as the leaves mirror each other. The paint goes back
    // to TIMBER afterwards for the next leaf.
    walls.box({0.16, 3.3, 0.05}, pose_at({x, 1.7, size.y / 2 + 0.17}, {0, 0, x > 0 ? 26.0 : -26.0}), 0);
    walls.paint = TIMBER;
  }
  roof.paint = darker(ROOF, 0.2);
  add_roof(roof, size, {.eaves = self.wall, .ridge = self.wall + 3.2, .overhang = 0.6, .sag = 0.3}, TIMBER);
}

// ---- Ruins: outer walls, broken at the top, and what fell down between them

void add_ruin(Form& walls, const Vec2& size, double high, std::uint64_t seed, const Paint& paint) {
  // All chance comes from the seed, so the same ruin stands there with every run. The rubble takes
  // seed + 1 and does not depend on how many numbers the walls have used.
  Random random(seed);
  std::array<std::vector<Hole>, 4> holes;
  for (std::size_t side = 0; side < 4; ++side) {
    const double half = (side % 2 ? size.y : size.x) / 2;
    // As many windows as the wall has room for: a width of 10.2 gives -3.3, -0.7 and 1.9; the
    // next, 4.5, would be too near the corner.
    for (double x = -half + 1.8; x < half - 1; x += 2.6) {
      holes[side].push_back(window(x, 1.05, BROKEN));
      holes[side].push_back(window(x, 3.75, BROKEN));
    }
  }
  walls.paint = paint;
  add_walls(walls, size, 0.4, high - 0.7, holes);
  // Its ragged crown, its thickness, and the inner side.
  for (std::size_t side = 0; side < 4; ++side) {
    const double width = side % 2 ? size.y : size.x, away = (side % 2 ? size.x : size.y) / 2;
    // The wall's own axes: x along it, z outwards. Depth 0.4 around away - 0.2 puts the outer side
    // of the crown flush with the wall.
    const Transform wall = pose_at({}, {0, 90.0 * double(side), 0}) * at({0, 0, away - 0.2});
    walls.paint = darker(paint, 0.15);
    double height = random.real(0.2, 0.7);
    // The height wanders by at most 0.35 from block to block and stays between 0.05 and 1.0, so
    // the edge looks broken and not like a comb. The last block is cut off at the corner; the 0.01
    // prevents a sliver after it from rounding.
    for (double x = -width / 2; x < width / 2 - 0.01;) {
      const double next = std::min(x + random.real(0.5, 1.1), width / 2);
      height = clamp(height + random.real(-0.35, 0.35), 0.05, 1.0);
      walls.box({next - x, height, 0.4}, wall * at({(x + next) / 2, high - 0.7 + height / 2, 0}), 0);
      x = next;
    }
    walls.paint = darker(paint, 0.45);
    // The wall seen from inside, 0.4 behind its outer side. The corners run so that this face
    // looks inwards.
    Shell inner;
    inner.add({width / 2, 0.4, -0.2});
    inner.add({-width / 2, 0.4, -0.2});
    inner.add({-width / 2, high - 0.7, -0.2});
    inner.add({width / 2, high - 0.7, -0.2});
    inner.face(0, 1, 2, 3);
    walls.add(inner, wall);
  }
  walls.paint = darker(STONE, 0.35);
  // What has fallen down lies on this slab, between the lower windows and the upper ones. The
  // rubble begins 0.05 below its top and so sits in it.
  walls.box({size.x - 0.5, 0.3, size.y - 0.5}, at({0, 2.2, 0}), 0);
  add_rubble(walls, {0, 2.3, 0}, size * 0.42, 46, seed + 1);
}

void burned_shop(const Building& self, Form& walls, Form& roof) {
  const Vec2& size = self.footprint;
  add_plinth(walls, size, 0.4);
  add_ruin(walls, size, self.wall, 71, {&PLASTER, {0.62, 0.58, 0.54}, 0, {}, 0.16});
  // Soot above every window.
  for (auto& surface : walls.surfaces) {
    // Just the plaster darkens. This has to come after add_ruin, which makes these surfaces; the
    // roof is another form and keeps its colours.
    if (!(surface.finish == PLASTER)) continue;
    for (auto& corner : surface.corners) {
      // The soot depends on the place of the corner: mottled patches, and bands that come again
      // every 2.7 in height, as the rows of windows do. At most 65 percent of the colour turns to
      // soot.
      const double sooty =
          smoothstep(-0.4, 0.5, mottled(corner.at, 1.6) + 0.25 * std::sin(corner.at.y * 2.3));
      corner.color = lerp(corner.color, rgb(0x35312d), 0.65 * sooty);
    }
  }
  Random random(73);
  roof.paint = CHARRED;
  for (double x = -size.x / 2 + 0.6; x < size.x / 2; x += 1.35) {  // rafters that still stand
    for (const double side : {-1.0, 1.0}) {
      // The share of the rafter that is left, counted from its foot: 0.35 is a stump, 1.0 reaches
      // the ridge. The beam is laid around the middle between foot and end and turned along it.
      const double left = random.real(0.35, 1.0);
      const Vec3 foot(x, self.wall - 0.1, side * size.y / 2), top(x, self.wall + 2.9, 0),
          end = lerp(foot, top, left);
      roof.box({0.16, 0.2, length(end - foot)}, Transform{facing(end - foot), (foot + end) * 0.5}, 0);
    }
  }
  roof.box({size.x * 0.55, 0.2, 0.2}, pose_at({-size.x * 0.16, self.wall + 2.8, 0}, {0, 0, 3}), 0);
  roof.box({size.x * 0.7, 0.2, 0.2}, pose_at({0.5, self.wall - 0.9, 0.8}, {0, 24, 17}), 0);
  add_chimney(roof, {2.4, 2.0, -1.2}, self.wall + 1.6);
}

void brick_breach(const Building& self, Form& walls, Form& roof) {
  const Vec2& size = self.footprint;
  add_plinth(walls, size, 0.5);
  std::array<std::vector<Hole>, 4> holes;
  add_windows(holes[0], {-3.6, 3.8}, {1.05, 3.75}, 4);
  add_windows(holes[1], {-2.2, 2.2}, {1.05, 3.75}, 5);
  add_windows(holes[2], {-3.2, 0, 3.2}, {1.05, 3.75}, 7);
  add_windows(holes[3], {-2.2, 2.2}, {1.05, 3.75}, 1);
  walls.paint = BRICKS;
  add_walls(walls, size, 0.5, self.wall, holes);
  // The breach: a ragged dark hole with its bricks below it.
  walls.paint = {&BRICK, rgb(0x231f1c), 0, {}, 0.3};
  Polygon rim;
  Random random(81);
  // Fourteen corners around an oval, each drawn in or out by chance between 0.8 and 1.25. The wall
  // is not cut: a thin dark slab lies before it and looks like a hole.
  for (int i = 0; i < 14; ++i) {
    const double angle = TAU * i / 14, radius = random.real(0.8, 1.25);
    rim.push_back({0.1 + std::cos(angle) * 1.7 * radius, 2.5 + std::sin(angle) * 1.65 * radius});
  }
  walls.slab(rim, 0.04, at({0, 0, size.y / 2 + 0.01}), 0);
  walls.paint = darker(BRICKS, 0.1);
  // Loose bricks around the oval, set askew; they stand further out than the slab and break up its
  // outline.
  for (int i = 0; i < 22; ++i) {
    const double angle = TAU * i / 22, radius = random.real(1.02, 1.22);
    walls.box({random.real(0.2, 0.45), 0.16, 0.14},
              pose_at({0.1 + std::cos(angle) * 1.7 * radius, 2.5 + std::sin(angle) * 1.65 * radius,
                       size.y / 2 + 0.03},
                      {0, 0, random.real(-25, 25)}),
              0);
  }
  add_rubble(walls, {0.1, 0, size.y / 2 + 0.5}, {2.1, 0.7}, 34, 82);
  roof.paint = darker(ROOF, 0.1);
  add_roof(roof, size, {.eaves = self.wall, .ridge = self.wall + 3.2}, BRICKS);
  roof.paint = CHARRED;  // tiles are missing above it
  // Five rafters lie on the front slope. Their 36 degrees are close to the roof's own, which rises
  // 3.2 over half the depth of 4.2, about 37 degrees.
  for (int i = 0; i < 5; ++i)
    roof.box({0.14, 0.07, 2.3}, pose_at({-1.6 + 0.85 * i, self.wall + 1.15, size.y / 4 + 0.5}, {36, 0, 0}),
             0);
  add_chimney(roof, {-2.9, self.wall + 1.7, -0.6}, 2.4);
}

void shed_breach(const Building& self, Form& walls, Form& roof) {
  const Vec2& size = self.footprint;
  // The whole shed is built for its walls and gate, and then its roof is thrown away. Clearing
  // empties the form, so nothing that should stay may be put into roof before.
  shed(self, walls, roof);
  roof.surfaces.clear();
  Random random(91);
  roof.paint = darker(DARK_TIMBER, 0.1);
  // Nine pairs of rafters, one at each end; the 0.01 keeps the last in spite of rounding.
  for (double x = -size.x / 2; x <= size.x / 2 + 0.01; x += size.x / 8) {
    for (const double side : {-1.0, 1.0}) {
      const Vec3 foot(x, self.wall - 0.1, side * (size.y / 2 + 0.3)), top(x, self.wall + 3.1, 0);
      // With a chance of 0.3 a rafter is broken off at 30 to 70 percent of its length; otherwise
      // it goes up to the ridge.
      const Vec3 end = lerp(foot, top, random.chance(0.3) ? random.real(0.3, 0.7) : 1);
      roof.box({0.16, 0.2, length(end - foot)}, Transform{facing(end - foot), (foot + end) * 0.5}, 0);
    }
  }
  // Half of the tiles are still there.
  Form half(roof.detail);
  half.paint = darker(ROOF, 0.25);
  add_roof(half, {size.x * 0.46, size.y},
           {.eaves = self.wall, .ridge = self.wall + 3.2, .overhang = 0.6, .sag = 0.25}, TIMBER);
  // 0.46 of the length, moved by 0.27 of it: the tiles' part runs from the end wall at -6.2 almost
  // to the middle, and the rafters beyond stay bare.
  roof.add(half, at({-size.x * 0.27, 0, 0}));
  walls.paint = DARK_TIMBER;
  walls.box({size.x - 0.3, 0.1, size.y - 0.3}, at({0, 2.4, 0}), 0);
}

}  // namespace

// Name, footprint, height of the walls and the function that builds it. The functions take their
// corners and eaves from these numbers, but the places of windows, doors and chimneys are fixed in
// them, so a new footprint needs a look at those too. shed_breach builds on shed and has the same
// measures.
const std::vector<Building> BUILDINGS = {
    {"cottage", {9.4, 7.2}, 3.25, cottage},
    {"farm_hip", {13.2, 8.6}, 3.25, farm},
    {"house", {9.0, 8.2}, 5.9, house},
    {"long_house", {14.4, 8.4}, 5.9, long_house},
    {"shop", {9.8, 8.6}, 5.9, shop},
    {"town_hall", {18.2, 11.2}, 7.5, town_hall},
    {"church", {9.6, 21.0}, 7.0, church},
    {"shed", {12.4, 8.2}, 4.3, shed},
    {"burned_shop", {10.2, 8.6}, 5.9, burned_shop},
    {"brick_breach", {11.0, 8.4}, 5.9, brick_breach},
    {"shed_breach", {12.4, 8.2}, 4.3, shed_breach},
};

}  // namespace tess::Town
