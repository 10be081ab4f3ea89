#include "vehicle/compiler/bvm_performance.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "vehicle/compiler/design.hpp"
#include "vehicle/design/decor.hpp"

namespace tess {
namespace {

using BvmPerformance::Ray;
using BvmPerformance::ShellIndex;
using BvmPerformance::Surface;

TEST(BvmPerformance, KnowsTheReferenceByWhatCounts) {
  const Dict wheel{{"radius", 0.33}};
  Dict reference = Design::blank();
  reference.set("wheels", Array{Array{wheel}, Array{wheel.copy()}});
  const auto same = [&](auto change) {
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

TEST(BvmPerformance, FindsEverySurfaceThatAShotMeets) {
  std::mt19937 random(3);
  std::uniform_real_distribution<double> anywhere(-3, 3), size(0.01, 0.6);
  const auto point = [&] { return Vec3(anywhere(random), anywhere(random), anywhere(random)); };
  std::vector<Surface> surfaces;
  for (int i = 0; i < 500; ++i) {
    const Box bounds = Box::around(point(), {size(random), size(random), size(random)});
    surfaces.push_back({i % 3, i % 50 == 7 ? Box() : bounds});
  }
  const ShellIndex index = BvmPerformance::index_shell(surfaces);
  size_t most = 0;
  for (int shot = 0; shot < 500; ++shot) {
    const double reach = size(random) * 10;
    const std::map<int, Ray> rays{{0, {point(), normalized(point())}}, {2, {point(), normalized(point())}}};
    std::vector<int> expected;
    for (int i = 0; i < 500; ++i) {
      const auto ray = rays.find(surfaces[i].host);
      const bool met =
          ray != rays.end() && surfaces[i].bounds.grown(0.001).entry(
                                   ray->second.origin, ray->second.origin + ray->second.direction * reach);
      if (surfaces[i].bounds.empty() || met) expected.push_back(i);
    }
    const auto found = BvmPerformance::candidates(index, rays, reach);
    ASSERT_EQ(found, expected);
    most = std::max(most, found.size());
  }
  EXPECT_LT(most, 60);

  EXPECT_TRUE(BvmPerformance::index_shell({}).trees.empty());
}

TEST(BvmPerformance, JoinsCellsOfTheGrid) {
  Composite::Run run;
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
