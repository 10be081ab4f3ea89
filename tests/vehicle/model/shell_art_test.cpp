/*
 * Checks the drawn armour of a hull or turret. The first test holds each vertex of a sample tank's
 * skin and lining against the solids that the armour is made of, and the second counts the weld
 * beads along the edges of small panels.
 */
#include "vehicle/model/armor/shell_art.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/samples.hpp"
#include "vehicle/interior/armor_openings.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess {
namespace {

// Its nose is sharp, its plates are thick, and hatches and rings cut them into pieces.
TEST(ShellArt, ThickPlatesDontStandOutWhereTheyMeet) {
  const auto sample = std::ranges::find(Samples::SAMPLES, "breakthrough_tank", &Samples::Sample::stem);
  const DesignContext context(Samples::read(sample->id)->design);
  for (const int host : {0, 1}) {
    const Dict structure = context.structure(host);
    const ArmorPanels kept = Armor::retained(structure, opened_armor(context, host, true)->panels);
    const MeshSurface skin = ShellArt::panels(kept, false, structure);
    const MeshSurface bare = ShellArt::panels(kept, false, {});
    EXPECT_GT(skin.positions.size(), bare.positions.size());  // openings show how thick they are
    MeshSurface drawn = skin;
    add_surface(drawn, ShellArt::lining(kept, structure));
    for (const Vec3& point : drawn.positions) {
      double out = INF;
      for (const Shared<ArmorSolid>& solid : Hull::solids(context, host)) {
        // The largest distance from its planes tells how far a point lies outside a convex solid,
        // negative if inside. The smallest of these over all solids is how far it stands out of
        // the armour, and 1 mm is allowed.
        double beyond = -INF;
        for (const Plane& plane : solid->planes) beyond = std::max(beyond, plane.distance(point));
        out = std::min(out, beyond);
      }
      ASSERT_LT(out, 0.001);
    }
  }
}

TEST(ShellArt, PlatesAreWeldedAlongTheirEdgesButNotWhereTheyFold) {
  // The last corner is raised by 0.1, so the two halves fold along the diagonal from 0 to 2.
  const std::vector<Vec3> corners{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0.1}};
  const auto half = [&](int panel, std::array<int, 3> at) {
    return ArmorPanel{.panel = panel,
                      .points = {corners[at[0]], corners[at[1]], corners[at[2]]},
                      .normal = BACK,
                      .free = true};
  };
  const auto beads = [](const ArmorPanels& panels) { return ShellArt::seams(panels).positions.size() / 18; };
  // One panel has beads on its 4 outer sides and none on the fold. As two panels, each half has
  // all 3 sides welded, so the diagonal counts twice.
  EXPECT_EQ(beads({half(1, {0, 1, 2}), half(1, {0, 2, 3})}), 4u);  // one plate
  EXPECT_EQ(beads({half(1, {0, 1, 2}), half(2, {0, 2, 3})}), 6u);  // two
}

}  // namespace
}  // namespace tess
