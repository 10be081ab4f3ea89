// What grows around the proving ground. The same on every run at the same level.

#include "settings/graphics.hpp"
#include "world/field_landscape.hpp"
#include "world/horizon.hpp"
#include "world/proving_field.hpp"

namespace tess {
namespace {

// By the level of trees.
constexpr int TREES_IN_GROVE[] = {6, 11, 17, 25};
constexpr double NEAR_RANGE[] = {0, 35, 56, 87};  // m
constexpr double LEAF_WIND[] = {0, 0, 0.12, 0.21};

// By the level of grass.
constexpr double GRASS_RANGE[] = {20, 38, 59, 88};  // m
constexpr double MEADOW_WIND[] = {0, 0.28, 0.72, 1.0};
constexpr double SPACING[] = {4.0, 2.38, 1.58, 1.25};  // m
constexpr int ROADSIDE_BANDS[] = {2, 3, 4, 5};

constexpr Vec2 GROVES[] = {{-48, -45}, {62, -19},   {-63, 47},  {62, 45},  {-85, -83},
                           {81, -95},  {-42, -108}, {36, -115}, {-33, 60}, {38, 62}};
constexpr Vec2 SINGLE_TREES[] = {{-14, 44},  {-25, 47}, {17, 55}, {22, 60},  {-14, -5}, {31, 42},
                                 {-44, -29}, {48, -5},  {54, 40}, {-56, 41}, {58, -54}};
constexpr double CROWN[] = {2.2, 2.3, 3.6};  // radius of the shade by species, m

Transform planted(const Vec2& point, Random& random, const Vec3& scale) {
  return Plants::standing({point.x, ProvingField::height_at(point) - 0.012, point.y}, random, scale);
}

Vec2 scattered(Random& random, const Vec2& reach) {
  const double x = random.real(-reach.x, reach.x);
  return {x, random.real(-reach.y, reach.y)};
}

// Grass of all kinds, in the order of Plants::Undergrowth.
struct Meadow {
  Random& random;
  int level;
  double spacing;
  std::array<Plants::Placements, 4> plants;

  void add(Plants::Undergrowth kind, const Vec2& point, const Vec3& scale) {
    plants[kind].push_back(planted(point, random, scale));
  }
  void add_field();
  void add_belts();
  void add_north();
  void add_roadsides();
};

void Meadow::add_field() {
  const int columns = int(std::ceil(62 / spacing));
  for (int row = int(std::floor(-106 / spacing)); row < int(std::ceil(83 / spacing)); ++row) {
    for (int column = -columns; column <= columns; ++column) {
      const Vec2 p = Vec2(column, row) * spacing + Vec2(0, 10) + scattered(random, Vec2(0.49 * spacing));
      if (std::abs(p.x) > 62 || p.y > 93 || p.y < -96) continue;
      const double lush = std::sin(0.26 * p.x + std::sin(0.23 * p.y)) * std::cos(0.31 * p.y);
      if (!ProvingField::may_grow(p, 0.38) || !random.chance(0.65 + 0.3 * lush)) continue;

      const bool by_lane = std::abs(p.x) < 10 || std::abs(p.y - 18) < 7.8;
      Plants::Undergrowth kind = random.chance(0.2 + 0.1 * lush) ? Plants::DRY_GRASS : Plants::FIELD_GRASS;
      if (by_lane && lush > 0.1 && random.chance(0.2)) kind = Plants::REEDS;
      const double size = random.real(0.68, 1.6), width = size * random.real(1.38, 2.05);
      add(kind, p, {width, size, width});

      if (by_lane && level >= 2 && random.chance(0.39)) {
        const Vec2 beside = p + scattered(random, Vec2(0.49));
        if (ProvingField::may_grow(beside, 0.31))
          add(Plants::FIELD_GRASS, beside, {0.72 * width, 0.58 * size, 0.72 * width});
      }
      if (!by_lane && lush > 0.32 && random.chance(0.048))
        add(Plants::SHRUB, p, Vec3(random.real(0.52, 1.14)));
    }
  }
}

void Meadow::add_belts() {
  const double wide = 1.5 * spacing;
  for (int side : {-1, 1}) {
    for (int row = int(std::floor(-100 / wide)); row < int(std::ceil(95 / wide)); ++row) {
      for (int column = int(std::ceil(58 / wide)); column < int(std::floor(113 / wide)); ++column) {
        const Vec2 p = Vec2(side * column, row) * wide + scattered(random, Vec2(0.49 * wide));
        const double coverage = lerp(0.8, 0.4, smoothstep(59, 113, std::abs(p.x)));
        if (std::abs(p.x) < 59 || !random.chance(coverage) || !ProvingField::may_grow(p, 0.4)) continue;
        const Plants::Undergrowth kind = random.chance(0.24) ? Plants::DRY_GRASS : Plants::FIELD_GRASS;
        const double size = random.real(0.64, 1.28);
        add(kind, p, {1.6 * size, size, 1.6 * size});
      }
    }
  }
}

// Behind the backstops, where one of the teams starts, nobody mows.
void Meadow::add_north() {
  const double wide = 1.1 * spacing;
  for (double z = -137; z < -96; z += wide) {
    for (double x = -62; x < 62; x += wide) {
      const Vec2 p = Vec2(x, z) + scattered(random, Vec2(0.49 * wide));
      const double lush = std::sin(0.12 * p.x + std::sin(0.1 * p.y)) * std::cos(0.17 * p.y);
      if (!ProvingField::may_grow(p, 0.4) || !random.chance(0.62 + 0.5 * lush)) continue;
      const double size = random.real(0.7, 1.5);
      add(random.chance(0.25) ? Plants::DRY_GRASS : Plants::FIELD_GRASS, p, {1.8 * size, size, 1.8 * size});
    }
  }
}

void Meadow::add_roadsides() {
  for (int side : {-1, 1}) {
    for (int step = 0; step < 111; ++step) {
      for (int band = 0; band < ROADSIDE_BANDS[level]; ++band) {
        const double x = side * (6.78 + 0.72 * band + random.real(-0.27, 0.28));
        const Vec2 p(x, -50 + 1.29 * step + random.real(-0.57, 0.57));
        if (!ProvingField::may_grow(p, 0.28) || random.chance(0.16)) continue;
        const double size = random.real(0.77, 1.51);
        const Plants::Undergrowth kind = band > 0 && step % 13 < 2 ? Plants::REEDS
                                         : step % 11 < 3           ? Plants::DRY_GRASS
                                                                   : Plants::FIELD_GRASS;
        add(kind, p, {1.8 * size, size, 1.8 * size});
      }
    }
  }
}

}  // namespace

void Landscape::build_range_surroundings() {
  Random random(361480);
  add_clouds();
  Horizon::Settings around{.terrain_edge = ProvingField::height_at,
                           .detail = Graphics::level(Graphics::HORIZON),
                           .shrub = Plants::mesh(Plants::UNDERGROWTH[Plants::SHRUB])};
  for (std::size_t i = 0; i < 3; ++i) around.trees[i] = Plants::mesh(Plants::DISTANT_TREES[i]);
  add<Horizon>({}, std::move(around));
  plant_woods(random);
  plant_meadow(random);
}

void Landscape::plant_woods(Random& random) {
  const int level = Graphics::level(Graphics::TREES);
  std::array<Plants::Placements, 3> trees;
  auto add = [&](int species, const Vec2& point, const Vec3& scale) {
    trees[species].push_back(planted(point, random, scale));
    if (field_plan_) field_plan_->shade(point, CROWN[species] * scale.x, 0.4);
  };
  for (int grove = 0; grove < int(std::size(GROVES)); ++grove) {
    for (int i = 0; i < TREES_IN_GROVE[level]; ++i) {
      const Vec2 point = GROVES[grove] + scattered(random, {17, 13});
      if (!ProvingField::may_grow(point, 3.1)) continue;
      const int species = random.chance(0.66) ? grove % 3 : int(random.whole(0, 2));
      const double size = random.real(0.61, 1.19), height = size * random.real(0.91, 1.12);
      add(species, point, {size, height, size});
    }
  }
  for (const Vec2& point : SINGLE_TREES) {
    if (!ProvingField::may_grow(point, 1.0)) continue;
    const int species = int(random.whole(0, 2));
    add(species, point, Vec3(random.real(0.78, 1.04)));
  }
  if (field_plan_) field_plan_->apply(*field_ground_);

  const double near_range = NEAR_RANGE[level] * (mobile_ ? 0.85 : 1);
  for (int species = 0; species < 3; ++species) {
    MeshRef near = near_range > 0 ? Plants::mesh(Plants::TREES[species], LEAF_WIND[level]) : nullptr;
    MeshRef distant = Plants::mesh(Plants::DISTANT_TREES[species]);
    for (std::vector<Transform>& patch : Plants::patches(trees[species]))
      add_trees(Plants::label(Plants::TREES[species]), near, distant, patch, near_range);
  }
}

void Landscape::plant_meadow(Random& random) {
  Meadow meadow{random, grass_, SPACING[grass_] * (mobile_ ? 1.08 : 1), {}};
  meadow.add_field();
  if (grass_ >= 2) meadow.add_belts();
  meadow.add_north();
  meadow.add_roadsides();

  const double range = GRASS_RANGE[grass_] * (mobile_ ? 0.88 : 1);
  MaterialRef grass = meadow_material(range, MEADOW_WIND[grass_]);
  for (int kind = 0; kind < 4; ++kind) {
    const bool shrubs = kind == Plants::SHRUB;
    MeshRef mesh = Plants::mesh(Plants::UNDERGROWTH[kind]);
    const Showing showing{.shadows = shrubs && Graphics::level(Graphics::SHADOWS) >= 2,
                          .end = range + (shrubs ? 34 : 24)};
    for (std::vector<Transform>& patch : Plants::patches(meadow.plants[kind]))
      add_batch(Plants::label(Plants::UNDERGROWTH[kind]), mesh, patch, shrubs ? nullptr : grass, showing);
  }
}

}  // namespace tess
