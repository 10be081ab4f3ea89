/*
 * Checks how armour is merged into fewer convex volumes for collision: flat plates, the facets of
 * cast turrets and the cells of composite modules. Pieces may be joined only if the result is
 * still convex and uniform, so most cases pair a shape that merges with one that must not.
 */
#include "vehicle/outside/armor_collision.hpp"

#include <gtest/gtest.h>

#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess {
namespace {

using Volumes = std::vector<ArmorCollision::Volume>;

// A level plate at height 1 with its outer side up, so its thickness reaches downwards.
ArmorPanel slab(double x, double z, double width, double length, double mm = 20) {
  return {.points = {{x, 1, z}, {x, 1, z + length}, {x + width, 1, z + length}, {x + width, 1, z}},
          .normal = UP,
          .steel = Steel{.mm = mm}};
}

// Goes through the convex hull, so the order of the corners does not matter.
double volume(const ArmorCollision::Volume& points) {
  return moments(convex_hull(points)).volume;
}

TEST(ArmorCollision, JoinsPlatesOfOnePlaneToConvexPrisms) {
  const auto prisms = [](std::vector<ArmorPanel> panels) { return ArmorCollision::volumes(panels, {}, {}); };
  // The widths add up to 2 and the length is 1, so 20 mm of steel gives a volume of 0.04.
  const Volumes joined = prisms({slab(0, 0, 1, 1), slab(1, 0, 0.5, 1), slab(1.5, 0, 0.5, 1)});
  ASSERT_EQ(joined.size(), 1u);
  EXPECT_NEAR(volume(joined[0]), 2 * 0.02, 1e-9);
  EXPECT_NEAR(Box::of(joined[0]).low.y, 0.98, 1e-9);

  EXPECT_EQ(prisms({slab(0, 0, 1, 1), slab(1, 0, 1, 0.5)}).size(), 2u);    // an L
  EXPECT_EQ(prisms({slab(0, 0, 1, 1), slab(1, 0, 1, 1, 30)}).size(), 2u);  // another thickness
  EXPECT_EQ(prisms({slab(0, 0, 1, 1), slab(1.01, 0, 1, 1)}).size(), 2u);   // a gap
  ArmorPanel bent = slab(1, 0, 1, 1);
  // A hundredth of a millimetre out of plane is enough to keep the plates apart.
  bent.points[2].y += 0.00001;
  EXPECT_EQ(prisms({slab(0, 0, 1, 1), bent}).size(), 2u);
}

TEST(ArmorCollision, JoinsFacetsOfCastTurrets) {
  const Dict turret{{"form", 5},     {"width", 1.8},  {"length", 1.9},
                    {"height", 0.8}, {"armor", 60.0}, {"cast", Cast::defaults(5)}};
  const ArmorSolids solids{Cast::shell(turret)};
  ArmorPanels panels = Hull::panel_pieces(solids);
  const auto count = [&](bool compact) {
    return ArmorCollision::volumes(panels, turret, panels, compact).size();
  };
  EXPECT_EQ(count(false), 2 + 64u);  // roof, floor and the groups
  // Compact mode joins the 64 groups in pairs.
  EXPECT_EQ(count(true), 2 + 32u);

  // A port in one group leaves its partner alone and its own facets apart.
  const auto port = std::ranges::find(panels, 5, &ArmorPanel::group);
  port->port = true;
  const std::size_t facets = std::ranges::count(panels, 5, &ArmorPanel::group);
  // Of the 32 pairs 31 stay whole; the partner of group 5 makes one volume and each of its facets
  // another, which gives 32 + facets.
  EXPECT_EQ(count(true), 2 + 32 + facets);
}

Volumes cells(std::initializer_list<Vec2> corners) {
  Volumes made;
  for (const Vec2& at : corners) {
    ArmorCollision::Volume cell;
    for (const double z : {0.0, 0.05})
      for (const Vec2& to : {Vec2(0, 0), Vec2(0.1, 0), Vec2(0.1, 0.1), Vec2(0, 0.1)})
        cell.emplace_back(at + to, z);
    made.push_back(cell);
  }
  return made;
}

TEST(ArmorCollision, JoinsCompositeCellsWithinATile) {
  const auto patches = [](std::initializer_list<Vec2> corners) {
    Composite::Run run;
    run.convexes = cells(corners);
    // Without compacting, the cells come back unchanged.
    EXPECT_EQ(*ArmorCollision::composite_volumes(run, false), run.convexes);
    const auto compact = ArmorCollision::composite_volumes(run, true);
    // This compares the handles, so the second call must return the very same result.
    EXPECT_EQ(compact, ArmorCollision::composite_volumes(run, true));
    return compact->size();
  };
  EXPECT_EQ(patches({{0, 0}, {0.1, 0}, {0, 0.1}, {0.1, 0.1}}), 1u);
  EXPECT_EQ(patches({{0, 0}, {0.1, 0}, {0, 0.1}}), 2u);  // an L
  EXPECT_EQ(patches({{0, 0}, {0.1, 0.1}}), 2u);          // a common corner
  EXPECT_EQ(patches({{0.35, 0}, {0.45, 0}}), 2u);        // two tiles
}

}  // namespace
}  // namespace tess
