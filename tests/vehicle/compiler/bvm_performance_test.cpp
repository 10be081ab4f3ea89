/*
 * Checks which changes to a design still let it count as the reference vehicle, and how contact
 * shapes are joined by grid cells.
 */
#include "vehicle/compiler/bvm_performance.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/design.hpp"
#include "vehicle/design/decor.hpp"

namespace tess {
namespace {

TEST(BvmPerformance, KnowsTheReferenceByWhatCounts) {
  const Dict wheel{{"radius", 0.33}};
  Dict reference = Design::blank();
  // The second wheel is a copy because dictionaries are shared on assignment; otherwise a change
  // to one side would change both.
  reference.set("wheels", Array{Array{wheel}, Array{wheel.copy()}});
  const auto same = [&](auto change) {
    // For the same reason each change works on its own deep copy, though the copy is declared
    // const.
    const Dict design = reference.copy();
    change(design);
    return BvmPerformance::is_same(design, reference);
  };
  EXPECT_TRUE(same([](Dict design) {
    design.set("vehicle_livery", Dict{{"preset", "sand"}});
    design.set("interior_layout", Dict{});
    design.set("crew_language", "de");
    design.set("warehouse", Dict{{"name", "mine"}});
  }));
  // Another model name alone makes no difference, while a radius does, both for road wheels and
  // for end wheels.
  EXPECT_TRUE(same([](const Dict& design) {
    design.array("wheels").array(0).dict(0).set("model", "RW03");
    design.dict("running").set("end_wheels", Array{Array{Dict{{"model", "DS06"}}}, Array{Dict{}}});
  }));
  EXPECT_FALSE(same([](const Dict& design) {
    design.dict("running").set("end_wheels", Array{Array{Dict{{"radius", 0.3}}}, Array{Dict{}}});
  }));
  EXPECT_FALSE(same([](const Dict& design) { design.array("wheels").array(0).dict(0).set("radius", 0.34); }));
  EXPECT_FALSE(same([](const Dict& design) { design.dict("hull").set("length", 5.0); }));
}

TEST(BvmPerformance, JoinsCellsOfTheGrid) {
  Composite::Run run;
  // The boxes at 0.01, 0.05 and 0.06 share a cell and are joined into 3 * 8 = 24 corners. The one
  // at 0.3 stays alone, until the coarse grid takes in all four.
  for (const double x : {0.01, 0.05, 0.3, 0.06}) {
    const auto corners = Box::around({x, 0.05, 0.05}, {0.01, 0.01, 0.01}).corners();
    run.convexes.emplace_back(corners.begin(), corners.end());
  }
  const auto fine = BvmPerformance::contact_shapes(run), coarse = BvmPerformance::contact_shapes(run, true);
  ASSERT_EQ(fine->size(), 2);
  EXPECT_EQ((*fine)[0].size(), 24);
  EXPECT_EQ(coarse->size(), 1);
  EXPECT_EQ(BvmPerformance::contact_shapes(run), fine);
}

}  // namespace
}  // namespace tess
