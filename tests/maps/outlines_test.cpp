// What one sees of a map is what stops shells, from near and from afar.

#include <gtest/gtest.h>

#include <set>

#include "engine/core/random.hpp"
#include "engine/core/text.hpp"
#include "engine/physics/world.hpp"
#include "engine/ui/stage.hpp"
#include "maps/border_town.hpp"
#include "maps/greybay_district.hpp"
#include "maps/proving_ground.hpp"
#include "maps/shattered_frontline.hpp"
#include "settings/graphics.hpp"
#include "support/drawn_map.hpp"
#include "world/horizon.hpp"

namespace tess {
namespace {

// One map under test: the name goes into the test's name and `make` builds a new map at each call.
// It is a plain function pointer, so whatever fills it can capture nothing.
struct Place {
  const char* name;
  std::unique_ptr<Battlefield> (*make)();
};
class Outlines : public testing::TestWithParam<Place> {};

// As gunners do, who aim at what they see.
TEST_P(Outlines, AreSeenWhereverShellsStop) {
  // Edges of the box looked into below are 2 * OFF = 1.2 m, so something drawn must reach to
  // within 0.6 m of the hit along each axis of that box.
  constexpr double OFF = 0.6, REACH = 300, PLACE = 4;  // m
  Graphics::tier = Graphics::ULTRA_LOW;                // where least is drawn
  Stage stage;
  Battlefield& map = stage.tree().top().add(GetParam().make());
  make_solid(map, [](const MaterialRef&) { return true; });
  struct Hits {
    int all = 0, unseen = 0;
    std::string what;
  };
  std::unordered_map<Cell, Hits> places;
  // A fixed seed, so that a place that fails does so again in the next run.
  Random random(41);
  RayHit hit;
  for (int i = 0; i < 30'000; ++i) {
    const double x = random.real(map.bounds.low.x, map.bounds.high.x),
                 z = random.real(map.bounds.low.y, map.bounds.high.y), turn = random.real(0, TAU);
    // Eyes are 0.8 to 2 m above the ground and look level, since `way` has no height. Where the
    // ground rises, the ray ends in it and is left out below.
    const Vec3 eye = map.on_ground({x, z}) + UP * random.real(0.8, 2);
    const Vec3 way(std::cos(turn), 0, std::sin(turn));
    if (!World::current().cast({.from = eye, .to = eye + way * REACH, .mask = Layers::SHOT}, hit)) continue;
    if (std::ranges::count(map.soil, hit.body)) continue;
    // Counted by squares of 4 m, or one bad wall would drown among 30,000 rays.
    Hits& hits = places[{cell(hit.point.x, PLACE), cell(hit.point.z, PLACE)}];
    ++hits.all;
    if (World::current().in_box(Vec3(2 * OFF), at(hit.point), DRAWN)) continue;
    ++hits.unseen;
    hits.what = Text::format("%s at %.0f, %.0f", hit.body->name(), hit.point.x, hit.point.z);
  }
  Graphics::tier = Graphics::MEDIUM;
  // Without enough places the loop below would pass with nothing to check.
  EXPECT_GT(places.size(), 100u);
  // Up to three hits prove nothing. The division is one of integers: of 4 hits one may be unseen
  // and two fail, of 9 three may be and four fail.
  for (const auto& [place, hits] : places)  // boxes are never quite what they stand for
    EXPECT_FALSE(hits.all > 3 && hits.unseen > hits.all / 3) << hits.what << " stops shells in thin air";
}

// Trees and bushes: who stands behind one is hidden from everybody.
TEST_P(Outlines, OfPlantsAreTheSameAtEveryLevel) {
  using Places = std::set<std::array<long, 2>>;  // cm
  // Builds the whole map anew for a tier. The tier is set first, and only rounded numbers leave
  // the lambda, since stage and map end with it.
  const auto seen_from_anywhere = [](Graphics::Tier tier) {
    Graphics::tier = tier;
    Stage stage;
    const Battlefield& map = stage.tree().top().add(GetParam().make());
    Places places;
    for (const BatchNode* batch : map.below<BatchNode>()) {
      // Batches with an end to their range and those below a Horizon are left out, as the levels
      // may differ in them.
      if (batch->range.end > 0 || batch->above<Horizon>()) continue;
      for (int i = 0; i < batch->instances->size(); ++i) {
        // In whole centimetres, so that tiny differences in arithmetic do not count: 12.344 m
        // becomes 1234. Height is ignored, and two plants on one spot count once.
        const Vec3 at = 100.0 * (batch->world() * batch->instances->pose(i)).origin;
        places.insert({std::lround(at.x), std::lround(at.z)});
      }
    }
    return places;
  };
  const Places lowest = seen_from_anywhere(Graphics::ULTRA_LOW), highest = seen_from_anywhere(Graphics::HIGH);
  Graphics::tier = Graphics::MEDIUM;
  // Two empty sets would be equal, too.
  EXPECT_GT(lowest.size(), 50u);
  EXPECT_EQ(lowest, highest);
}

// Leaves, trunks and posts open the way to one's own vehicle, all of them or they look like a fault.
TEST_P(Outlines, GiveWayBeforeTheOwnVehicle) {
  Stage stage;
  Battlefield& map = stage.tree().top().add(GetParam().make());
  const Vec4 place(3, 1, 4, 1);
  map.keep_in_sight(Vec3(place));
  // Many parts share a material; the set checks each one once.
  std::set<MaterialRef> giving;
  for (const Drawable* part : map.below<Drawable>())
    for (int i = 0; part->shown_mesh() && i < part->shown_mesh()->size(); ++i)
      if (const MaterialRef& look = part->active_material(i);
          look && look->effect && look->effect->find("watched") >= 0)
        giving.insert(look);
  EXPECT_FALSE(giving.empty());
  // The whole Vec4 is compared, its last 1 included, though only the first three numbers were
  // handed to the map.
  for (const MaterialRef& look : giving) EXPECT_EQ(look->get("watched"), EffectValue(place)) << look->name;
}

// Gives maps that need a plan the same signature as `Place::make`. The plan is loaded at every
// call, so tests share none.
template <class Map, class Plan>
std::unique_ptr<Battlefield> planned() {
  return std::make_unique<Map>(Plan::load());
}
// The first lambda names its result by hand: it becomes a function pointer only if it returns
// exactly a pointer to Battlefield.
constexpr Place PLACES[] = {
    {"ProvingGround", [] { return std::unique_ptr<Battlefield>(std::make_unique<ProvingGround>()); }},
    {"BorderTown", planned<BorderTown, TownPlan>},
    {"GreybayDistrict", planned<GreybayDistrict, CityPlan>},
    {"ShatteredFrontline", planned<ShatteredFrontline, FrontPlan>}};
// GoogleTest takes only letters, digits and underscores in these names, so PLACES has no spaces.
INSTANTIATE_TEST_SUITE_P(Maps, Outlines, testing::ValuesIn(PLACES),
                         [](const auto& place) { return std::string(place.param.name); });

}  // namespace
}  // namespace tess
