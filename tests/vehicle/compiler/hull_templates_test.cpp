/*
 * Builds each of the four hull templates and checks that its shape holds together, then pins some
 * figures of single ones and shows that editing a template leaves later ones untouched.
 */
#include <gtest/gtest.h>

#include "vehicle/compiler/design.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess {
namespace {

TEST(HullTemplates, EachGivesASoundHullOfItsOwn) {
  for (int i = 0; i < 4; ++i) {
    const Dict design = Design::hull_template(i), hull = design.dict("hull");
    const Hull::Profile profile = Hull::build(hull);
    EXPECT_GT(Hull::union_moments(profile.cabins).volume, 2);
    EXPECT_TRUE(Hull::shoulders_fit(profile.shells) && Hull::shoulders_fit(profile.cabins));
    // The last template has no outline of its own and is shaped by figures such as its shoulder.
    EXPECT_EQ(hull.has("outline"), i < 3);
    EXPECT_TRUE(Hull::convex_outline(Hull::outline(hull)));
    // The tracks may reach under the side by less than 0.2 * 0.46 = 0.092.
    EXPECT_GT(design.dict("running").real("offset"), Hull::width(*profile.outer) / 2 - 0.2 * 0.46);
  }

  const Dict light = Design::hull_template(0);
  EXPECT_TRUE(about_equal(light.dict("hull").array("outline")[0].vec2(), Vec2(-0.33, -0.5)));
  EXPECT_EQ(light.dict("hull").array("plating").array(10), (Array{18, 0, 0, 0}));
  EXPECT_EQ(light.dict("running").real("layout_count"), 5);
  EXPECT_EQ(Design::hull_template(3).dict("hull").real("shoulder"), 0.43);

  light.dict("hull").array("outline").clear();  // of this vehicle only
  EXPECT_EQ(Design::hull_template(0).dict("hull").array("outline").size(), 8u);
}

}  // namespace
}  // namespace tess
