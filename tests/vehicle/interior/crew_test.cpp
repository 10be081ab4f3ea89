/*
 * Measures when a crew member or a box counts as outside the space that Crew::room() gives for a
 * host. The hulls have walls that are simple to compute, and a body is shifted along x until it
 * reaches a chosen distance past one of them. An empty answer means that it fits; otherwise the
 * contact carries the place, the depth and a point.
 */
#include "vehicle/interior/crew.hpp"

#include <gtest/gtest.h>

#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess {
namespace {

// A box hull: its cabin's planes are easy to name.
Dict box_hull() {
  return with(sample_hull(), {{"nose", 0.0},
                              {"tail", 0.0},
                              {"roof", 0.0},
                              {"recess", 0.0},
                              {"front_upper", 0.0},
                              {"front_lower", 0.0},
                              {"height", 2.2}});
}

TEST(CrewSpace, BodiesKeepInsideTheHull) {
  const Dict hull = box_hull();
  const DesignContext design(Dict{{"hull", hull}});
  const auto room = Crew::room(design, 0, "hull");
  // Plane 3 is the right side. It stands upright in the box hull, so its distance from the origin
  // is also its x.
  const double wall = Hull::walls(design, 0)->front()[3].d;
  const double half = Anatomy::neutral(0).bounds.high.x;
  const auto beyond = [&](double depth) {
    // Puts the body's outermost x at wall + depth.
    return Crew::body_outside(*room, Anatomy::body(0, at({wall - half + depth, 0, 0})));
  };
  EXPECT_FALSE(beyond(-0.1));
  EXPECT_FALSE(beyond(0.02));  // clothes give way
  const auto contact = beyond(0.06);
  ASSERT_TRUE(contact);
  EXPECT_EQ(contact->place, "右侧板");
  // The give of the clothes decides whether there is a contact, but it is not taken off the depth.
  EXPECT_NEAR(contact->depth, 0.06, 1e-9);
  EXPECT_NEAR(contact->point.x, wall, 1e-9);

  // A removed plate holds nobody back.
  const Dict open = box_hull();
  // Index 3 is the same side as the plane used above. The body is then centred on the wall, far
  // deeper than clothes would excuse.
  Armor::set_present(open, 3, false);
  const DesignContext opened(Dict{{"hull", open}});
  EXPECT_FALSE(Crew::body_outside(*Crew::room(opened, 0, "hull"), Anatomy::body(0, at({wall, 0, 0}))));
}

TEST(CrewSpace, TheStepLeavesLessRoomBelow) {
  const DesignContext design(Dict{{"hull", with(box_hull(), {{"recess", 0.3}, {"shoulder", 0.5}})}});
  const auto room = Crew::room(design, 0, "hull");
  const double wall = Hull::walls(design, 0)->back()[3].d;
  // Leaves 5 cm to the plane of back(), so a contact has to come from the narrower part.
  const double x = wall - Anatomy::neutral(0).bounds.high.x - 0.05;
  // Seated above the step he fits; his boots reach down to the narrower part.
  EXPECT_FALSE(Crew::body_outside(*room, Anatomy::body(3, at({x, 0.45, 0}))));
  const auto low = Crew::body_outside(*room, Anatomy::body(0, at({x, 0.3, 0})));
  ASSERT_TRUE(low);
  EXPECT_EQ(low->segment, 0);
}

// A box of 2.4 × 2 × 5 m as a free structure, with 28 mm walls.
Dict free_hull() {
  // Two equal sections 5 m apart give straight walls with their outer faces at x = -1.2 and 1.2.
  const auto section = [](double id, double z) {
    return Dict{{"id", id},     {"z", z},       {"bottom", -1.0}, {"top", 1.0},
                {"lower", 2.4}, {"upper", 2.4}, {"center", 0.0},  {"lean", 0.0},
                {"left", 0.0},  {"right", 0.0}, {"join", 0.0}};
  };
  return with(sample_hull(), {{"recess", 0.0},
                              {"engineering", Dict{{"sections", Array{section(1, -2.5), section(2, 2.5)}}}}});
}

TEST(CrewSpace, FreeHullsHoldTheirCrewToo) {
  const DesignContext design(Dict{{"hull", free_hull()}});
  const auto room = Crew::room(design, 0, "hull");
  const double half = Anatomy::neutral(0).bounds.high.x;
  const auto at_wall = [&](double beyond) {
    return Crew::body_outside(*room, Anatomy::body(0, at({1.2 - half + beyond, 0, 0})));
  };
  EXPECT_FALSE(at_wall(-0.3));
  // He reaches 1.19 while the inner face is at 1.172: 18 mm into the wall, which the clothes still
  // excuse.
  EXPECT_FALSE(at_wall(-0.01));
  const auto through = at_wall(0.05);
  ASSERT_TRUE(through);
  EXPECT_EQ(through->place, "局部舱壁");
  // Depth counts from the inner face: 1.25 - 1.172 = 0.078.
  EXPECT_NEAR(through->depth, 0.05 + 0.028, 1e-6);
  EXPECT_TRUE(at_wall(3));  // wholly outside
  EXPECT_FALSE(Crew::outside(*room, Box::around(Vec3(0.0), Vec3(1))));
  // One metre wide, so it reaches x = 1.5.
  EXPECT_TRUE(Crew::outside(*room, Box::around({1, 0, 0}, Vec3(1))));
}

TEST(CrewSpace, NobodySitsInAMissingTurret) {
  const DesignContext design(Dict{{"hull", box_hull()}});
  // There is no host 5, yet room() still gives a room to ask, one that holds nobody.
  const auto room = Crew::room(design, 5, "ring");
  EXPECT_EQ(Crew::body_outside(*room, Anatomy::neutral(0))->place, "炮塔尚未安装");
  EXPECT_EQ(Crew::outside(*room, Box::around(Vec3(0.0), Vec3(0.1)))->depth, 0.01);
}

}  // namespace
}  // namespace tess
