#include "vehicle/body/contact_bodies.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/design.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess {
namespace {

// A hull that was cut freely leaves the same room over its tracks as the one that it was made from.
TEST(ContactBodies, FreeStructuresAreAsSolidAsTheyLook) {
  for (int index = 0; index < 4; ++index) {
    Dict hull = Design::hull_template(index).dict("hull").copy();
    const ArmorSolids solids = Hull::segments(hull);
    const Free::Mesh mesh = Free::from_legacy(Hull::panel_pieces(solids), hull);
    hull.set("engineering", Dict{{"mesh", Free::record(mesh)}});
    double filled = 0;
    for (const ContactBody& body : contact_bodies(*Free::solid(hull)))
      filled += moments(convex_hull(body)).volume;
    const double real = Hull::union_moments(solids).volume;
    EXPECT_NEAR(filled, real, 0.02 * real) << index;
  }
}

}  // namespace
}  // namespace tess
