/*
 * Checks automatic placement on a hull: the order in which points of a face are searched, plates
 * that must lie wholly inside the polygon of their mount, and plates or accessories put on a
 * chosen surface. Dict is a shared handle, so add_armor and add_accessory change a const design in
 * place, and the tests read the newest part back from the end of its list.
 */
#include "vehicle/compiler/mounts.hpp"

#include <gtest/gtest.h>

#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/exterior.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess {
namespace {

TEST(Mounts, SearchesFromTheMiddleOut) {
  const auto grid = Exterior::search_grid(5);
  ASSERT_EQ(grid.size(), 25u);
  EXPECT_EQ(grid[0], Vec2(0.0));
  EXPECT_EQ(grid[1], Vec2(0, -0.25));  // rows from the front, then columns from the left
  EXPECT_EQ(grid[2], Vec2(-0.25, 0));
  // The last four of the 25 points are the corners, (±0.5, ±0.5), which lie sqrt(0.25 + 0.25) from
  // the middle.
  for (int i = 21; i < 25; ++i) EXPECT_NEAR(length(grid[i]), std::sqrt(0.5), 1e-12);
  // Thirteen points a side are 1/12 apart, so (-0.45, 0.4), or (-5.4, 4.8) steps, starts the
  // search at (-5, 5) steps.
  EXPECT_LT(distance(Exterior::search_grid(13, {-0.45, 0.4})[0], Vec2(-5, 5) / 12.0), 1e-12);
}

TEST(Mounts, CoversTheHullWithPlates) {
  const Dict design{{"hull", sample_hull()}, {"armor", Array{Dict{{"external", Dict{}}}}}};
  int attached = 0;
  for (int i = 0; i < 32; ++i) {
    const std::vector<Box> before = Exterior::parts(design);
    ASSERT_TRUE(Mounts::add_armor(design, i % 4));
    const Dict plate = design.array("armor").back().dict();
    EXPECT_EQ(plate.whole("preset"), i % 4);
    // Exactly one of the two holds: a plate has a mount or is marked provisional.
    EXPECT_NE(plate.has("mount"), plate.flag("provisional"));
    if (!plate.has("mount")) continue;
    ++attached;
    const MountFrames frames = *Plate::frames(design);
    const MountFrame* frame = Plate::frame_for(frames, plate.dict("mount"));
    const Vec3 at = plate.vec3("p") * frame->basis;
    EXPECT_NEAR(at.z - frame->plane_z, 0.018, 1e-9);
    for (const double x : {-0.5, 0.5}) {
      for (const double y : {-0.5, 0.5}) {
        const Vec2 corner = Vec2(at) + Vec2(x * plate.real("width"), y * plate.real("height"));
        EXPECT_TRUE(contains(frame->polygon, corner));
      }
    }
  }
  // Provisional plates skip the geometry checks, so this makes sure that enough plates went
  // through them.
  EXPECT_GT(attached, 8);
  // The external entry from the start does not count towards the limit: 32 plates were added, the
  // next is refused, and the list holds 33.
  EXPECT_FALSE(Mounts::add_armor(design));
  EXPECT_EQ(design.array("armor").size(), 33u);
}

TEST(Mounts, PutsAPlateWhereItIsAskedFor) {
  const Dict design{{"hull", sample_hull()}};
  ASSERT_TRUE(Mounts::add_armor(design, 1, Mounts::ChosenSurface{{1.5, 0.4, 0.3}, 0, 3}));
  const Dict plate = design.array("armor").dict(0);
  EXPECT_EQ(plate.dict("mount").whole("face"), 3);
  EXPECT_NEAR(plate.vec3("p").z, 0.3, 0.1);
  EXPECT_NEAR(plate.real("width"), 2.3, 1e-9);

  // A narrow strip still gets a plate that can be gripped.
  ASSERT_TRUE(Mounts::add_armor(design, 0, Mounts::ChosenSurface{{0, -0.05, -2.8}, 0, 5}));
  EXPECT_GE(design.array("armor").dict(1).real("height"), 0.14);
}

// However a surface leans, sights stand upright and look ahead. What stands on a deck faces the front too.
TEST(Mounts, TurnsAccessoriesToTheFront) {
  for (const double lean : {0.0, 30.0, 50.0, 75.0}) {
    const Dict design{
        {"hull", with(sample_hull(), {{"front_upper", lean}, {"rear_upper", lean / 2}, {"roof", 0.3}})}};
    const auto frames = Plate::frames(design);
    for (const MountFrame& frame : *frames) {
      const MountSpot spot{&frame, frame.to_vehicle(frame.rect.center())};
      // The face counts as a deck when its normal is within about 41 degrees of straight up.
      const bool deck = frame.basis[2].y > 0.75;
      for (const char* kind : {"opt01", "crate"}) {
        const bool sight = std::string_view(kind) == "opt01";
        if (!deck && !sight) continue;  // it hangs on the wall
        ASSERT_TRUE(Mounts::add_accessory(design, kind, spot));
        const Dict part = design.array("accessories").back().dict();
        const Transform pose = Addons::pose(part, *frames, design);
        // A sight may stray by less than one degree (0.9999), a crate on a deck by about 45 (0.7).
        EXPECT_GT(dot(-pose.basis[2], FORWARD), sight ? 0.9999 : 0.7) << kind << " on face " << frame.face;
        EXPECT_GT(pose.basis[1].y, sight ? 0.9999 : 0.7) << "upright";
        EXPECT_LT(distance(pose.origin, part.vec3("p")), 0.01);
      }
    }
  }
}

}  // namespace
}  // namespace tess
