/*
 * Compares the index with a plain loop over 500 random boxes. Surfaces belong to hosts, and each
 * host has a ray of its own in its own space.
 */
#include "vehicle/body/shell_index.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace tess {
namespace {

TEST(ShellIndex, FindsEverySurfaceThatAShotMeets) {
  std::mt19937 random(3);
  std::uniform_real_distribution<double> anywhere(-3, 3), size(0.01, 0.6);
  const auto point = [&] { return Vec3(anywhere(random), anywhere(random), anywhere(random)); };
  std::vector<ShellIndex::Surface> surfaces;
  for (int i = 0; i < 500; ++i) {
    const Box bounds = Box::around(point(), {size(random), size(random), size(random)});
    // Ten of the boxes are empty. A surface without bounds can't be ruled out, so it is expected
    // in every answer, even when its host has no ray.
    surfaces.push_back({i % 3, i % 50 == 7 ? Box() : bounds});
  }
  const ShellIndex index = ShellIndex::of(surfaces);
  std::size_t most = 0;
  for (int shot = 0; shot < 500; ++shot) {
    const double reach = size(random) * 10;
    // Host 1 gets no ray, so its surfaces with bounds must stay out.
    const std::map<int, ShellIndex::Ray> rays{{0, {point(), normalized(point())}},
                                              {2, {point(), normalized(point())}}};
    std::vector<int> expected;
    for (int i = 0; i < 500; ++i) {
      const auto ray = rays.find(surfaces[i].host);
      const bool met =
          ray != rays.end() && surfaces[i].bounds.grown(0.001).entry(
                                   ray->second.origin, ray->second.origin + ray->second.direction * reach);
      if (surfaces[i].bounds.empty() || met) expected.push_back(i);
    }
    const auto found = index.candidates(rays, reach);
    // Compared as lists, so the candidates must come in ascending order and without duplicates.
    ASSERT_EQ(found, expected);
    most = std::max(most, found.size());
  }
  EXPECT_LT(most, 60);

  EXPECT_TRUE(ShellIndex::of({}).trees.empty());
}

}  // namespace
}  // namespace tess
