#include "vehicle/model/armor/shell_art.hpp"

#include <gtest/gtest.h>

namespace tess {
namespace {

TEST(ShellArt, PlatesAreWeldedAlongTheirEdgesButNotWhereTheyFold) {
  const std::vector<Vec3> corners{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0.1}};
  const auto half = [&](int panel, std::array<int, 3> at) {
    return ArmorPanel{.panel = panel,
                      .points = {corners[at[0]], corners[at[1]], corners[at[2]]},
                      .normal = BACK,
                      .free = true};
  };
  const auto beads = [](const ArmorPanels& panels) { return ShellArt::seams(panels).positions.size() / 18; };
  EXPECT_EQ(beads({half(1, {0, 1, 2}), half(1, {0, 2, 3})}), 4u);  // one plate
  EXPECT_EQ(beads({half(1, {0, 1, 2}), half(2, {0, 2, 3})}), 6u);  // two
}

}  // namespace
}  // namespace tess
