// What grows around the proving ground. The same on every run at the same level, and what can hide
// somebody at every level.

#include "settings/graphics.hpp"
#include "world/field_landscape.hpp"
#include "world/horizon.hpp"
#include "world/proving_field.hpp"

namespace tess {
namespace {

constexpr int TREES_IN_GROVE = 17;

// By the level of trees.
constexpr double NEAR_RANGE[] = {0, 35, 56, 87};  // m
// Goes into the near mesh alone, which level 0 does without.
constexpr double LEAF_WIND[] = {0, 0, 0.12, 0.21};

// By the level of grass.
constexpr double GRASS_RANGE[] = {20, 38, 59, 88};  // m
constexpr double MEADOW_WIND[] = {0, 0.28, 0.72, 1.0};
// Over the 254 by 234 m that are sown, this makes about 8,800 points at the lowest level and
// 38,000 at the highest.
constexpr double SPACING[] = {2.6, 2.1, 1.6, 1.25};  // m

// The order matters: a grove's index modulo 3 picks its main species, and all groves draw from one
// generator in turn.
constexpr Vec2 GROVES[] = {{-48, -45}, {62, -19},   {-63, 47},  {62, 45},  {-85, -83},
                           {81, -95},  {-42, -108}, {36, -115}, {-33, 60}, {38, 62}};
constexpr Vec2 SINGLE_TREES[] = {{-14, 44},  {-25, 47}, {17, 55}, {22, 60},  {-14, -5}, {31, 42},
                                 {-44, -29}, {48, -5},  {54, 40}, {-56, 41}, {58, -54}};

// Sinks the foot 12 mm so that no gap shows beneath it. The height includes the banks, so grass on
// them stands on their surface.
Transform planted(const Vec2& point, Random& random, const Vec3& scale) {
  return Plants::standing({point.x, ProvingField::height_at(point) - 0.012, point.y}, random, scale);
}

// x is drawn before z; swapping them would move everything planted.
Vec2 scattered(Random& random, const Vec2& reach) {
  const double x = random.real(-reach.x, reach.x);
  return {x, random.real(-reach.y, reach.y)};
}

// How much grows there: −1 … 1. Along the lanes nobody mows.
double lushness(const Vec2& point) {
  // The main lane's half width of 6.25 m and 4.25 m beside it; then the lane across, centred on z
  // = 18, with some 3 m beside it. These numbers follow LANES by hand. 0.7 is enough for bushes
  // and for the tallest grass.
  if (std::abs(point.x) < 10.5 || std::abs(point.y - 18) < 7.8) return 0.7;
  return std::sin(0.13 * point.x + 1.7 * std::sin(0.11 * point.y)) *
         std::cos(0.17 * point.y - 0.05 * point.x);
}

Plants::Placements bushes() {
  constexpr double APART = 5;  // m
  // A generator of its own: grass draws a different number of times at each level, and would shift
  // the bushes if they shared one.
  Random random(714'025);
  Plants::Placements all;
  const Rect field = ProvingField::AREA.grown(-3);
  for (double z = field.low.y; z < field.high.y; z += APART) {
    for (double x = field.low.x; x < field.high.x; x += APART) {
      // Shifted by at most 2.45 m, points of neighbouring cells stay 0.1 m apart, and none leaves
      // AREA, as the field is taken 3 m in.
      const Vec2 point = Vec2(x, z) + scattered(random, Vec2(0.49 * APART));
      const bool in_line_of_fire = std::abs(point.x) < 24 && point.y > -80;
      if (in_line_of_fire || lushness(point) < 0.4 || !ProvingField::may_grow(point, 0.38)) continue;
      const double size = random.real(0.4, 0.8);
      if (random.chance(0.3)) all.push_back(planted(point, random, {1.7 * size, size, 1.7 * size}));
    }
  }
  return all;
}

// Grass of all kinds, in the order of Plants::Undergrowth.
struct Meadow {
  Random& random;
  int level;
  double spacing;
  // sow() leaves the place of SHRUB empty; plant_meadow() fills it with bushes().
  std::array<Plants::Placements, 4> plants;

  void sow();

 private:
  void sow(const Vec2& point);
  void add(Plants::Undergrowth kind, const Vec2& point, double size) {
    plants[kind].push_back(planted(point, random, {1.7 * size, size, 1.7 * size}));
  }
};

void Meadow::sow() {
  const Rect field = ProvingField::AREA.grown(-3);
  for (double z = field.low.y; z < field.high.y; z += spacing)
    for (double x = field.low.x; x < field.high.x; x += spacing)
      sow(Vec2(x, z) + scattered(random, Vec2(0.49 * spacing)));
}

// Low turf with tall grass in it, and along the lanes, where nobody mows. What few tufts the lowest
// level affords stand together in such places.
void Meadow::sow(const Vec2& point) {
  // At a lushness of 0.35, tall is 0.5: a tuft then stands with a chance of 0.5 at level 0 and 0.9
  // at the others. Where tall is 0, level 0 has no grass.
  const double tall = smoothstep(0.1, 0.6, lushness(point));
  if (!ProvingField::may_grow(point, 0.38) || !random.chance(level == 0 ? tall : 0.8 + 0.2 * tall)) return;
  Plants::Undergrowth kind = random.chance(0.22) ? Plants::DRY_GRASS : Plants::FIELD_GRASS;
  if (tall > 0.8 && random.chance(0.06)) kind = Plants::REEDS;
  add(kind, point, random.real(0.5, 0.9) + random.real(0.1, 0.6) * tall);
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
  // Woods come before the meadow. They draw equally often at every level, whereas grass does not,
  // so the other order would move trees with the grass level.
  plant_woods(random);
  plant_meadow(random);
}

void Landscape::plant_woods(Random& random) {
  const int level = Graphics::level(Graphics::TREES);
  std::array<Plants::Placements, 3> trees;
  auto add = [&](int species, const Vec2& point, const Vec3& scale) {
    trees[species].push_back(planted(point, random, scale));
    // The shade widens with the tree. The plan is optional, and it goes to the material once,
    // after the last tree.
    if (field_plan_) field_plan_->shade(point, Plants::CROWN[species] * scale.x, 0.4);
  };
  for (int grove = 0; grove < int(std::size(GROVES)); ++grove) {
    for (int i = 0; i < TREES_IN_GROVE; ++i) {
      const Vec2 point = GROVES[grove] + scattered(random, {17, 13});
      if (!ProvingField::may_grow(point, 3.1)) continue;
      // Two thirds take the grove's own species outright and the rest any of the three, so about
      // 77 % end up with it.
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
    // At level 0 the range is 0 and there is no near mesh: trees show their distant form at any
    // distance.
    MeshRef near = near_range > 0 ? Plants::mesh(Plants::TREES[species], LEAF_WIND[level]) : nullptr;
    MeshRef distant = Plants::mesh(Plants::DISTANT_TREES[species]);
    for (std::vector<Transform>& patch : Plants::patches(trees[species]))
      add_trees(Plants::label(Plants::TREES[species]), near, distant, patch, near_range);
  }
}

void Landscape::plant_meadow(Random& random) {
  // Shares the generator that the woods have already drawn from.
  Meadow meadow{random, grass_, SPACING[grass_] * (mobile_ ? 1.08 : 1), {}};
  meadow.sow();
  meadow.plants[Plants::SHRUB] = bushes();

  const double range = GRASS_RANGE[grass_] * (mobile_ ? 0.88 : 1);
  MaterialRef grass = meadow_material(range, MEADOW_WIND[grass_]);
  for (int kind = 0; kind < 4; ++kind) {
    const bool bushes = kind == Plants::SHRUB;
    MeshRef mesh = Plants::mesh(Plants::UNDERGROWTH[kind]);
    // Grass ends 24 m past its range, at 83 m on level 2. Bushes get the same limit at every
    // level, since they can hide somebody.
    const Showing showing{.shadows = bushes && Graphics::level(Graphics::SHADOWS) >= 2,
                          .end = bushes ? 0 : range + 24};
    for (std::vector<Transform>& patch : Plants::patches(meadow.plants[kind]))
      add_batch(Plants::label(Plants::UNDERGROWTH[kind]), mesh, patch, bushes ? nullptr : grass, showing);
  }
}

}  // namespace tess
