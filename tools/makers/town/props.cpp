// What stands and lies in the streets.

#include "engine/core/random.hpp"
#include "town/town.hpp"

namespace tess::Town {

namespace {

// Field stones under flat slabs.
void stone_wall(Form& form) {
  // The fixed seed gives the same sequence of draws at every call. Each stone takes its draws in
  // turn, so one more or one fewer shifts the look of all stones after it.
  Random random(101);
  form.paint = darker(STONE, 0.08);
  form.box({5.96, 0.66, 0.5}, at({0, 0.28, 0}), 0);
  // Walks along the wall in stones 0.5 to 0.95 long, the last one cut at 2.98. As no stone starts
  // at 2.9 or beyond, even a cut one keeps at least 0.08 - 0.02 = 0.06 of width and never turns
  // negative.
  for (double x = -2.95; x < 2.9;) {
    const double next = std::min(x + random.real(0.5, 0.95), 2.98);
    form.paint = darker(STONE, random.real(-0.12, 0.18));
    form.box({next - x - 0.02, random.real(0.3, 0.42), 0.58 + random.real(-0.04, 0.04)},
             at({(x + next) / 2, 0.24, 0}), 0);
    form.paint = darker(STONE, random.real(-0.2, 0.05));
    form.box(
        {next - x - 0.02, 0.15, 0.64},
        pose_at({(x + next) / 2, 0.7 + random.real(0, 0.04), 0}, {0, random.real(-3, 3), random.real(-2, 2)}),
        0);
    x = next;
  }
}

void fountain(Form& form) {
  form.paint = STONE;
  // Points are radius and height, so the line runs up the outside, over the rim at 0.5 and down to
  // the basin's floor at 0.1. It starts below the ground to leave no gap there.
  form.lathe({{2.26, -0.3}, {2.26, 0.5}, {1.96, 0.5}, {1.96, 0.1}, {0, 0.1}}, {}, 8);
  form.paint = {&IRON, rgb(0x5a6c6c), 0, {}, 0.05};
  // A hundredth wider than the basin's inside of 1.96, so the edge vanishes in the stone. Both
  // need the same 8 sides, or their corners wouldn't meet.
  form.lathe({{1.97, 0.3}, {0, 0.3}}, {}, 8);  // water that nobody has drawn for days
  form.paint = darker(STONE, -0.1);
  form.lathe({{0.48, 0.1},
              {0.48, 0.6},
              {0.3, 0.75},
              {0.24, 1.9},
              {0.36, 2.0},
              {0.95, 2.15},
              {0.95, 2.3},
              {0.2, 2.3},
              {0.14, 2.9},
              {0, 3.0}},
             {}, 10);
}

void truck_wreck(Form& form) {
  form.paint = RUSTED;
  form.box({1.9, 0.2, 4.7}, at({0, 0.62, 0}), 0);
  form.paint = darker(RUSTED, 0.15);
  form.box({1.7, 0.72, 1.1}, at({0, 0.98, -1.85}), 0.02);              // engine
  form.box({2.0, 1.25, 0.1}, pose_at({0, 1.3, -1.25}, {8, 0, 0}), 0);  // dashboard
  form.paint = RUSTED;
  for (const double x : {-0.97, 0.97}) {
    form.box({0.06, 0.7, 1.15}, at({x, 1.02, -0.65}), 0);
    form.box({0.07, 0.75, 0.07}, pose_at({x, 1.62, -1.1}, {14, 0, 0}), 0);
    form.box({0.07, 0.8, 0.07}, at({x, 1.65, -0.1}), 0);
  }
  form.box({2.02, 0.06, 1.25}, pose_at({0, 2.02, -0.6}, {-3, 0, 2}), 0);
  form.box({2.0, 1.1, 0.06}, at({0, 1.2, -0.06}), 0);
  form.paint = CHARRED;
  form.box({2.04, 0.08, 2.6}, at({0, 0.8, 1.1}), 0);  // load bed and its burnt boards
  // Both boards begin at z -0.2. The right one reaches 1.1 + 1.3 = 2.4, the end of the bed, the
  // left one breaks off at 0.5 + 0.7 = 1.2.
  for (const double x : {-1.0, 1.0})
    form.box({0.05, 0.34, x > 0 ? 2.6 : 1.4}, at({x, 1.0, x > 0 ? 1.1 : 0.5}), 0);
  form.box({2.0, 0.3, 0.05}, pose_at({0, 0.9, 2.42}, {-40, 0, 0}), 0);
  form.paint = darker(RUSTED, 0.35);
  // A wheel is turned about the upright axis and then tipped onto its rim by 90 degrees. Those on
  // the left get only 84 and lean. The radius of 0.42 at a height of 0.38 lets them sink in a
  // little.
  for (const double z : {-1.6, 1.1, 1.95})
    for (const double x : {-0.9, 0.9})
      form.add(lathe({{0, -0.11}, {0.42, -0.11}, {0.42, 0.11}, {0, 0.11}}, 10),
               pose_at({x, 0.38, z}, {0, 0, x > 0 ? 90.0 : 84.0}));
}

void rock(Form& form) {
  const auto boulder = [&](const Vec3& size, const Transform& where, int seed) {
    Shell stone = cushion(size, 0.55, 9, 5);
    stone.crease = 30;
    // Pushes each point in or out along its line from the middle. The seed only shifts where the
    // noise is read, which gives the two boulders different lumps. It has to happen before the
    // stone is added to the form.
    stone.bend([&](const Vec3& p) { return p * (1 + 0.22 * mottled(p + Vec3(seed), 0.5)); });
    form.add(stone, where);
  };
  form.paint = {&MASONRY, rgb(0x8f8b7e), 0, {}, 0.16};
  boulder({1.7, 0.9, 1.25}, pose_at({-0.3, 0.12, 0}, {4, 20, 6}), 3);
  form.paint = darker(form.paint, 0.08);
  boulder({0.95, 0.6, 0.8}, pose_at({0.75, 0.1, 0.2}, {-8, 60, 0}), 8);
}

void fence(Form& form) {
  Random random(111);
  form.paint = darker(TIMBER, -0.1);
  for (const double x : {-1.45, 0.0, 1.45})
    form.box({0.12, 1.2, 0.12}, pose_at({x, 0.5, 0}, {random.real(-4, 4), 0, random.real(-3, 3)}), 0);
  // At z 0.07 the rails bite 0.015 into the posts, whose faces lie at 0.06, so they don't float in
  // front of them.
  for (const double y : {0.45, 0.85})
    form.box({3.0, 0.11, 0.05}, pose_at({0, y, 0.07}, {0, 0, random.real(-1.5, 1.5)}), 0);
}

void crate(Form& form) {
  const auto box = [&](const Transform& where) {
    form.paint = TIMBER;
    form.box({0.84, 0.64, 0.64}, where, 0);
    form.paint = darker(TIMBER, 0.25);
    // Multiplying by `where` first puts the bands in the crate's own frame, so they turn with it.
    // They stand out by 0.02 at the sides and 0.005 above and below, which keeps their faces off
    // the crate's.
    for (const double y : {-0.28, 0.28}) form.box({0.88, 0.09, 0.68}, where * at({0, y, 0}), 0);
  };
  box(pose_at({0, 0.32, 0}, {0, 8, 0}));
  box(pose_at({0.95, 0.32, 0.1}, {0, -14, 0}));
  // Rests on the two below: 0.64 for their height and 0.32 for half its own.
  box(pose_at({0.4, 0.96, 0.05}, {0, 31, 0}));
}

void barrels(Form& form) {
  const auto drum = [&](const Transform& where, const Paint& paint) {
    form.paint = paint;
    form.add(lathe({{0, 0},
                    {0.29, 0},
                    {0.3, 0.3},
                    {0.32, 0.3},
                    {0.3, 0.33},
                    {0.3, 0.58},
                    {0.32, 0.6},
                    {0.3, 0.62},
                    {0.29, 0.88},
                    {0, 0.88}},
                   10),
             where);
  };
  const Paint green{&IRON, rgb(0x5b614b), 0, {}, 0.1};
  drum(at({0, 0, 0}), green);
  drum(at({0.66, 0, 0.1}), RUSTED);
  drum(at({0.3, 0, 0.6}), darker(green, 0.15));
  // A drum's origin is its foot, not its middle. Lying down, it needs to be lifted by about its
  // radius, here 0.31.
  drum(pose_at({-0.75, 0.31, -0.1}, {90, 24, 0}), RUSTED);
}

void sandbags(Form& form) {
  Random random(121);
  for (int row = 0; row < 4; ++row) {
    // Whole-number division gives rows of 6, 6, 5 and 5 bags. The shift of 0.12 in odd rows keeps
    // the joints from lining up.
    const int count = 6 - row / 2;
    for (int i = 0; i < count; ++i) {
      form.paint = {&BOARDS, rgb(0x9c8f70), 0, {}, 0.16};
      form.paint = darker(form.paint, random.real(-0.1, 0.16));
      // Degrees from the middle of the row, which bends the wall into an arc. The first of 6 bags
      // gets -2.5 * 9 = -22.5 and so moves 0.0005 * 506 = 0.25 towards +z, while the middle stays
      // near 0.
      const double turn = (i - (count - 1) / 2.0) * 9;
      // Only the mesh gets coarser when the form isn't full. The random draws must stay the same
      // in number and order for both, or the far bags would lie elsewhere than the near ones.
      Shell bag = cushion({0.58, 0.2, 0.34}, 0.5, form.full() ? 8 : 5, form.full() ? 4 : 3);
      if (!form.full()) bag.crease = 180;  // it shall look round
      form.add(bag, pose_at({0.5 * (i - (count - 1) / 2.0) + 0.12 * (row % 2), 0.1 + 0.17 * row,
                             0.0005 * turn * turn},
                            {random.real(-4, 4), -turn + random.real(-6, 6), 0}));
    }
  }
}

void pole(Form& form) {
  form.paint = darker(TIMBER, 0.1);
  form.rod({0, -0.4, 0}, {0, 7.6, 0}, 0.13, 7);
  form.box({1.5, 0.12, 0.12}, at({0, 7.05, 0.12}), 0);
  form.paint = {&IRON, rgb(0xb9b7ac), 0, {}, 0};
  // The feet at 7.1 are sunk 0.01 into the crossarm, whose top is at 7.11.
  for (const double x : {-0.65, -0.25, 0.25, 0.65}) form.rod({x, 7.1, 0.12}, {x, 7.3, 0.12}, 0.045, 5);
}

void lamp(Form& form) {
  form.paint = METAL;
  form.lathe({{0.2, -0.2}, {0.2, 0.3}, {0.08, 0.5}, {0.055, 3.5}, {0, 3.5}}, {}, 8);
  form.box({0.5, 0.05, 0.05}, at({0, 3.2, 0}), 0);
  form.lathe({{0.13, 3.5}, {0.2, 3.95}, {0.26, 3.98}, {0.07, 4.2}, {0, 4.3}}, {}, 6);
  form.paint = {&OPENINGS, rgb(0xe7e0c4), 0, {}, 0};
  form.lathe({{0.12, 3.56}, {0.17, 3.9}}, {}, 6);
}

void sign(Form& form) {
  form.paint = METAL;
  form.rod({0, -0.3, 0}, {0, 2.6, 0}, 0.045, 6);
  form.paint = {&IRON, rgb(0xc8bf9d), 0, {}, 0.06};
  form.box({1.5, 0.42, 0.04}, pose_at({0.3, 2.3, 0.05}, {0, 0, 1.5}), 0);
  form.paint = METAL;
  form.box({1.2, 0.09, 0.05}, pose_at({0.3, 2.3, 0.055}, {0, 0, 1.5}), 0);
}

// ---- What vehicles and shells pass through

void debris(Form& form) {
  form.paint = darker(STONE, 0.05);
  add_rubble(form, {0, -0.06, 0}, {1.9, 1.5}, 30, 131);
  form.paint = BRICKS;
  add_rubble(form, {0.3, -0.05, 0.2}, {2.1, 1.4}, 22, 132);
  form.paint = CHARRED;
  form.box({2.4, 0.13, 0.16}, pose_at({0.1, 0.42, 0.1}, {0, 32, 11}), 0);
  form.box({1.7, 0.12, 0.14}, pose_at({-0.5, 0.3, -0.4}, {0, -50, -14}), 0);
}

void stall(Form& form) {
  form.paint = TIMBER;
  form.box({2.6, 0.08, 1.1}, at({0, 0.86, 0}), 0);
  // Posts are placed by half their height to stand on the ground. Those at the back are 0.4
  // taller, to follow the cloth's slope of 13 degrees.
  for (const double x : {-1.2, 1.2})
    for (const double z : {-0.7, 0.7})
      form.box({0.08, z < 0 ? 2.5 : 2.1, 0.08}, at({x, z < 0 ? 1.25 : 1.05, z}), 0);
  form.box({2.5, 0.6, 0.05}, at({0, 0.52, 0.5}), 0);
  for (int i = 0; i < 6; ++i) {  // striped cloth
    form.paint = {&PLASTER, i % 2 ? rgb(0xd8cfb6) : rgb(0x9a5a45), 0, {}, 0.1};
    // The step equals the width of a strip, so the six join without gaps.
    form.box({0.47, 0.05, 1.9}, pose_at({-1.18 + 0.47 * i, 2.3, 0}, {13, 0, 0}), 0);
  }
  form.paint = darker(TIMBER, 0.2);
  for (const double x : {-0.8, 0.0, 0.8})
    form.box({0.6, 0.2, 0.45}, pose_at({x, 1.0, 0.1}, {8, x * 9, 0}), 0);
}

void cart(Form& form) {
  form.paint = TIMBER;
  form.box({1.3, 0.08, 2.4}, pose_at({0, 0.78, 0}, {-7, 0, 0}), 0);
  for (const double x : {-0.66, 0.66})
    form.box({0.05, 0.42, 2.4}, pose_at({x, 1.0, 0}, {-7, 0, x > 0 ? -12.0 : 12.0}), 0);
  for (const double x : {-0.5, 0.5}) form.rod({x, 0.9, 1.1}, {x * 0.8, 0.16, 3.0}, 0.045, 5);
  form.paint = DARK_TIMBER;
  for (const double x : {-0.82, 0.82}) {
    form.ring(pose_at({x, 0.52, -0.1}, {0, 0, 90}), 0.5, 0.05, 12);
    // Each bar spans the whole wheel, so four of them at steps of 45 degrees make eight spokes.
    // Their ends at 0.49 stay hidden in the rim.
    for (int i = 0; i < 4; ++i) form.box({0.04, 0.98, 0.05}, pose_at({x, 0.52, -0.1}, {45.0 * i, 0, 0}), 0);
  }
}

void hay(Form& form) {
  Shell heap = lathe({{1.7, -0.15}, {1.75, 0.5}, {1.45, 1.3}, {0.8, 2.1}, {0.1, 2.7}, {0, 2.7}}, 11);
  heap.bend([](const Vec3& p) { return p * (1 + 0.1 * mottled(p, 0.9)); });
  form.paint = {&BOARDS, rgb(0xb09a5f), 0, {}, 0.2};
  form.add(heap);
  form.paint = darker(TIMBER, 0.1);
  // Starts well inside the heap, as the bending may have lowered its top of 2.7.
  form.rod({0, 2.4, 0}, {0.08, 3.3, 0}, 0.05, 5);
}

void well(Form& form) {
  form.paint = STONE;
  form.lathe({{0.85, -0.3}, {0.85, 0.85}, {0.62, 0.85}, {0.62, 0.2}, {0, 0.2}}, {}, 9);
  form.paint = TIMBER;
  for (const double x : {-0.78, 0.78}) form.box({0.11, 2.2, 0.11}, at({x, 1.1, 0}), 0);
  form.rod({-0.8, 1.6, 0}, {0.95, 1.6, 0}, 0.07, 6);
  form.paint = ROOF;
  // The sign of z both places a slab and tilts it. Each rises inwards by 0.5 * sin 35 = 0.29, and
  // they meet over the middle at about 2.64.
  for (const double z : {-1.0, 1.0})
    form.box({2.1, 0.06, 1.0}, pose_at({0, 2.35, 0.4 * z}, {z * 35, 0, 0}), 0);
}

void graves(Form& form) {
  Random random(141);
  for (int i = 0; i < 8; ++i) {
    form.paint = darker(STONE, random.real(-0.15, 0.2));
    // Two rows of four: grave 5 has column 1 and row 1, so x is -0.7 and z is 1. `i / 4` must stay
    // a whole-number division.
    const Vec3 foot(1.5 * (i % 4) - 2.2, 0, 2.0 * (i / 4) - 1);
    if (i % 3 == 0) {
      // The right half of the outline, from foot to top. The loop appends it mirrored and
      // backwards, from top to foot, so that the 12 points run round the cross without crossing
      // over. `right` is set before the list grows and so counts only the first six.
      Polygon cross{{0.06, -0.55}, {0.06, 0.19}, {0.275, 0.19}, {0.275, 0.31}, {0.06, 0.31}, {0.06, 0.55}};
      for (std::size_t right = cross.size(); right > 0; --right)
        cross.push_back({-cross[right - 1].x, cross[right - 1].y});
      form.slab(cross, 0.1, pose_at(foot + Vec3(0, 0.5, 0), {random.real(-6, 6), 0, random.real(-5, 5)}), 0);
    } else {
      form.box({0.62, 0.95, 0.16},
               pose_at(foot + Vec3(0, 0.36, 0), {random.real(-8, 8), random.real(-5, 5), random.real(-4, 4)}),
               0);
    }
    form.paint = STONE;
    form.box({0.7, 0.12, 1.3}, at(foot + Vec3(0, 0.02, 0.75)), 0);
  }
}

}  // namespace

// The builders above are reached through this table alone. A key is also the name of the model's
// file, and "sandbags" is compared in make_models, so renaming that one would also drop its far
// form.
const std::vector<Prop> PROPS = {
    {"stone_wall", stone_wall},
    {"fountain", fountain},
    {"truck_wreck", truck_wreck},
    {"rock", rock},
    {"fence", fence},
    {"crate", crate},
    {"barrels", barrels},
    {"sandbags", sandbags},
    {"pole", pole},
    {"lamp", lamp},
    {"sign", sign},
    {"debris", debris},
    {"stall", stall},
    {"cart", cart},
    {"hay", hay},
    {"well", well},
    {"graves", graves},
};

// Runs `build` a second time for bags, on a form of far detail. A builder therefore has to give
// the same layout at each call and keep no state between calls.
void save_prop(const std::string& path, void (*build)(Form& form), bool of_bags) {
  constexpr double BAGS = 0.045;  // m; automatic forms leave of each another half
  Form form, far(Detail::FAR);
  build(form);
  form.shade(0.5);
  if (!of_bags) return save_model(path, form);
  build(far);
  far.shade(0.5);
  save_model(path, form, {{&far, BAGS}});
}

void make_models() {
  for (const Building& building : BUILDINGS) {
    Form walls, roof;
    building.build(building, walls, roof);
    // Walls and roof are aged and shaded apart, as they are saved as two named parts. The walls
    // get their real eaves, the roof an infinite height, so that no part of it lies just below
    // them.
    age_walls(walls, building.wall);
    age_walls(roof, INF);
    walls.shade(0.5);
    roof.shade(0.35, false);
    // The file gets only pointers to the two forms, so it must be saved before this pass of the
    // loop ends.
    ModelFile{{{"Walls", &walls}, {"Roof", &roof}}}.save(FOLDER + "models/" + std::string(building.key) +
                                                         ".glb");
  }
  for (const Prop& prop : PROPS) {
    save_prop(FOLDER + "models/" + std::string(prop.key) + ".glb", prop.build, prop.key == "sandbags");
  }
}

}  // namespace tess::Town
