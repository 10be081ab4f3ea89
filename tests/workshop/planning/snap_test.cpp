/*
 * Asks for the snap targets of one module or wheel along one axis and compares them by label. A
 * target's value is the position to move to and not the distance to it, which is why a rack at 0.3
 * gets 0 for the middle of the hull. Targets that would put the part into another one must be
 * absent.
 */
#include "workshop/planning/snap.hpp"

#include <gtest/gtest.h>

#include "vehicle/kit/sample_tank.hpp"
#include "vehicle/modules/modules.hpp"

namespace tess {
namespace {

// The size of the rack that add_rack places. The expected positions below are worked out from it.
constexpr Vec3 RACK{0.66, 0.56, 0.67};  // m

// The position is relative to the host. The index returned stays right as long as no earlier
// module is removed.
int add_rack(const Dict& design, const Vec3& at, int host = 0) {
  Dict rack = Design::module_at(ModuleKind::AMMO, at, host == 0 ? "hull" : "turret");
  rack.set("turret_id", double(host));
  design.array("modules").push(rack);
  return int(design.array("modules").size()) - 1;
}

std::vector<Snap::Target> module_targets(const Dict& design, int index, Snap::Axis axis) {
  const Vec3 point = Design::part_pose(design, design.array("modules").dict(index)).origin;
  return Snap::targets(design, {.list = "modules", .index = index, .point = point}, axis, {});
}

// Where targets of that label are, lowest first.
std::vector<double> values(std::span<const Snap::Target> targets, std::string_view label) {
  std::vector<double> found;
  for (const Snap::Target& target : targets)
    if (target.label == label) found.push_back(target.value);
  std::ranges::sort(found);
  return found;
}

// The wanted values must be given lowest first, as the found ones are sorted. An empty list
// demands that no target has this label.
void expect_values(std::span<const Snap::Target> targets, std::string_view label,
                   const std::vector<double>& wanted) {
  const std::vector<double> found = values(targets, label);
  ASSERT_EQ(found.size(), wanted.size()) << label;
  for (std::size_t i = 0; i < wanted.size(); ++i) EXPECT_NEAR(found[i], wanted[i], 1e-9) << label;
}

TEST(Snap, OffersTheMiddleOfTheHullAndItsFloor) {
  const Dict design = armed_hull(1);
  const int rack = add_rack(design, {0.3, 0, 0.2});
  expect_values(module_targets(design, rack, Snap::ACROSS), "对齐车体中心", {0});
  EXPECT_TRUE(module_targets(design, rack, Snap::ALONG).empty());
  const auto up = module_targets(design, rack, Snap::UPWARD);
  ASSERT_EQ(up.size(), 1u);
  EXPECT_EQ(up[0].label, "贴合舱底");
  // The rack's origin is at height 0, and the floor is below it.
  EXPECT_LT(up[0].value, 0);
}

TEST(Snap, LinesUpWithNeighboursButNotInThem) {
  const Dict design = armed_hull(1);
  const int rack = add_rack(design, {0.75, 0, 0});
  const int beside = add_rack(design, {0, 0, 0});
  // Two racks side by side: half a width each and 2 cm between them, 0.33 + 0.33 + 0.02 = 0.68 m
  // from centre to centre.
  const double away = RACK.x + 0.02;
  const auto across = module_targets(design, rack, Snap::ACROSS);
  expect_values(across, "对齐部件边缘", {-away, away});
  expect_values(across, "对齐相邻部件", {});  // it would stand in the other one
  expect_values(across, "对齐车体中心", {});

  // Moves the neighbour 0.77 m along the hull, 10 cm more than a rack is long. Both can now stand
  // at x = 0, so that target appears.
  design.array("modules").dict(beside).set("p", numbers(Vec3(0, 0, RACK.z + 0.1)));
  const auto behind = module_targets(design, rack, Snap::ACROSS);
  expect_values(behind, "对齐相邻部件", {0});
  EXPECT_GT(behind.back().penalty, 0);

  // One in the turret is no neighbour, yet it is in the way.
  const Vec3 turret = WeaponLayout::host_pose(design, 1).origin;
  design.array("modules").remove(beside);
  // Taking the turret's position off again puts the rack at the origin of the vehicle, where it
  // blocks the middle.
  add_rack(design, -turret, 1);  // in the middle of the hull
  EXPECT_TRUE(module_targets(design, rack, Snap::ACROSS).empty());
}

TEST(Snap, LinesUpRoadWheels) {
  const Dict design = armed_hull(1);
  const double length = design.dict("hull").real("length"), offset = design.dict("running").real("offset");
  const Array left = design.array("wheels").array(0), right = design.array("wheels").array(1);
  for (int i = 0; i < 3; ++i) {
    // Wheel positions are fractions of the hull's length. The left wheel 1 is at 0 and the right
    // ones are at -0.19, 0.01 and 0.21; only the one at 0.01 may be offered, as 0.01 * length in
    // metres.
    left.dict(i).set("z", 0.2 * (i - 1));
    right.dict(i).set("z", 0.2 * (i - 1) + 0.01);
  }
  const auto targets = [&](Snap::Axis axis) {
    return Snap::targets(design, {.list = "wheels", .index = 1, .side = 0}, axis, {});
  };
  expect_values(targets(Snap::ACROSS), "对齐履带中心", {-offset});
  expect_values(targets(Snap::ALONG), "对齐对侧轮轴", {0.01 * length});
  EXPECT_EQ(values(targets(Snap::UPWARD), "对齐悬挂基线").size(), 1u);
}

// An overlap of 1 cm still counts as touching, one of 2 cm doesn't.
TEST(Snap, LetsBoxesTouch) {
  const Box box{Vec3(0.0), Vec3(1.0)};
  const auto beside = [](double x) { return Box{Vec3(x, 0, 0), Vec3(x + 1, 1, 1)}; };
  EXPECT_FALSE(Snap::overlaps(box, beside(1)));
  EXPECT_FALSE(Snap::overlaps(box, beside(0.99)));
  EXPECT_TRUE(Snap::overlaps(box, beside(0.98)));
}

}  // namespace
}  // namespace tess
