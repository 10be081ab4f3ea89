/*
 * Checks the wheeled chassis that RoadLayout::quick derives from a hull, and what is then computed
 * from it: turning circle, weights, steering angles, swept space and validity. The tests edit
 * single axles of a finished chassis and ask again, which works because Dict and Array are
 * handles: a changed axle is changed inside its chassis as well. No chassis is shared between
 * tests, since such edits last.
 */
#include "vehicle/running/road_layout.hpp"

#include <gtest/gtest.h>

#include <algorithm>

#include "vehicle/kit/sample_hull.hpp"

namespace tess {
namespace {

// The returned Dict still refers to the axle inside road, so setting a value on it alters the
// chassis, even through a const reference.
Dict axle(const Dict& road, int index) {
  return road.array("axles").dict(index);
}

TEST(RoadLayout, LaysOutAChassis) {
  struct Case {
    int count;
    double radius, turning, reference;
  };
  for (const Case& c :
       {Case{2, 0.5198, 5.43, 1.695}, Case{3, 0.45765, 5.97, 1.8645}, Case{4, 0.45765, 4.97, 1.243}}) {
    const Dict road = RoadLayout::quick(sample_hull(), c.count);
    const RoadLayout::Turning turning = RoadLayout::turning(road);
    EXPECT_TRUE(RoadLayout::valid(road));
    EXPECT_NEAR(axle(road, 0).array("wheels").dict(0).real("radius"), c.radius, 1e-6);
    EXPECT_NEAR(turning.radius, c.turning, 0.005);
    EXPECT_NEAR(turning.reference, c.reference, 0.001);
    EXPECT_EQ(axle(road, 0).whole("susp"), c.count - 2);
  }
  Dict road = RoadLayout::quick(sample_hull(), 4);
  // Four axles have eight wheels; with one axle undriven six of them still drive.
  axle(road, 2).set("drive", false);
  EXPECT_EQ(RoadLayout::drive_label(road), "8×6");
}

TEST(RoadLayout, WeighsAndLoadsWheels) {
  const Dict front = axle(RoadLayout::quick(sample_hull(), 2), 0), wheel = front.array("wheels").dict(0);
  const auto weight = RoadLayout::weight(front, wheel);
  EXPECT_NEAR(weight.tire, 39.89, 0.005);
  EXPECT_NEAR(weight.hub, 23.56, 0.005);
  EXPECT_NEAR(weight.suspension, 57.96, 1e-9);
  EXPECT_NEAR(RoadLayout::rated_load(wheel), 3753.6, 0.05);
  // The copy keeps front as it was; wheel is a handle into front.
  Dict low = front.copy();
  low.merge({{"rest", 0.2}, {"travel", 0.48}});
  low.array("wheels").dict(0).set("rest", -0.19);
  // Both results are limited: a rest of 0.2 with the wheel's own -0.19 comes out as 0.1, not 0.01,
  // and a travel of 0.48 as 0.152.
  EXPECT_DOUBLE_EQ(RoadLayout::rest(low, low.array("wheels").dict(0)), 0.1);
  EXPECT_DOUBLE_EQ(RoadLayout::travel(low, low.array("wheels").dict(0)), 0.152);
}

TEST(RoadLayout, TurnsTheInnerWheelFurther) {
  const Dict road = RoadLayout::quick(sample_hull(), 2);
  const auto turning = RoadLayout::turning(road);
  const auto angle = [&](int side, double command) {
    return degrees(RoadLayout::steer_angle(RoadLayout::steering(axle(road, 0), side), turning.reference,
                                           command, turning.curvature));
  };
  // Side 1 is the inner one for a positive command and stands at its limit of 32 degrees.
  EXPECT_NEAR(angle(1, 1), 32, 1e-9);
  EXPECT_NEAR(angle(0, 1), 26.6, 0.05);
  // The command scales the curvature, not the angle. Half of it doubles the radius from 5.43 to
  // about 10.86, where the wheels stand at 19.6 and 15.5 degrees rather than at 16 and 13.3.
  EXPECT_NEAR(angle(1, 0.5), 19.6, 0.05);
  EXPECT_NEAR(angle(0, 0.5), 15.5, 0.05);
  // Steer 2 turns the axle the opposite way by the same amount.
  axle(road, 0).set("steer", 2.0);
  EXPECT_NEAR(angle(0, 0.5), -15.5, 0.05);

  axle(road, 1).merge({{"steer", 1.0}, {"z", -1.695}});  // both at one place: nothing to turn about
  EXPECT_EQ(RoadLayout::turning(road).curvature, 0);
  EXPECT_EQ(RoadLayout::turning(road).radius, INF);
}

TEST(RoadLayout, SweepsInsideItsExtent) {
  const Dict road = RoadLayout::quick(sample_hull(), 2);
  for (const int index : {0, 1}) {
    const auto points = RoadLayout::sweep_points(axle(road, index), 1);
    // The front axle steers, so it is sampled with five times as many points as the fixed rear
    // one: 5 * 111 = 555.
    EXPECT_EQ(points.size(), index == 0 ? 555u : 111u);
    // The tiny margin absorbs rounding for points that lie exactly on the boundary.
    const Box extent = RoadLayout::extent(axle(road, index), 1).grown(1e-9);
    EXPECT_TRUE(std::ranges::all_of(points, [&](const Vec3& point) { return extent.contains(point); }));
  }
  const double width = axle(road, 1).array("wheels").dict(0).real("width");
  EXPECT_NEAR(RoadLayout::extent(axle(road, 1), 0).size().x, 2 * (0.565 * width + 0.035), 1e-12);
}

TEST(RoadLayout, CoversItsFootprint) {
  Dict design = Design::blank();
  // A blank design has no wheels yet, so the width comes from its tracks.
  EXPECT_NEAR(RoadLayout::dimensions(design).x, 2 * 1.39 + 0.46, 1e-12);
  design.set("road", RoadLayout::quick(design.dict("hull"), 2));
  const Vec2 size = RoadLayout::dimensions(design);
  const Dict front = axle(design.dict("road"), 0);
  const double width = front.array("wheels").dict(0).real("width");
  // The gauge is measured between wheel centres, so each side adds 0.57 of a wheel's width.
  EXPECT_NEAR(size.x, front.real("gauge") + 1.14 * width, 1e-12);
  EXPECT_EQ(size.y, 5.65);
}

TEST(RoadLayout, RefusesBrokenChassis) {
  // Builds a fresh chassis for each change, so that one breakage can't hide another. The change
  // reaches road even where the lambda takes its Dict by value.
  const auto broken = [](auto change) {
    const Dict road = RoadLayout::quick(sample_hull(), 3);
    change(road);
    return !RoadLayout::valid(road);
  };
  // A tiny excess over 42 degrees is tolerated; a tenth of a degree is not.
  EXPECT_FALSE(broken([](const Dict& road) { axle(road, 0).set("angle", 42.000009); }));
  EXPECT_TRUE(broken([](const Dict& road) { axle(road, 0).set("angle", 42.1); }));
  EXPECT_TRUE(broken([](const Dict& road) { axle(road, 0).set("id", 4.0); }));
  EXPECT_TRUE(broken([](const Dict& road) { axle(road, 0).set("id", 2.0); }));
  EXPECT_TRUE(broken([](Dict road) { road.set("arch_style", 2.5); }));
  EXPECT_TRUE(broken([](const Dict& road) { axle(road, 0).array("wheels").push(Dict()); }));
  EXPECT_TRUE(broken([](const Dict& road) { axle(road, 0).array("wheels").dict(1).set("color", "green"); }));
  EXPECT_TRUE(broken([](const Dict& road) { axle(road, 0).remove("gauge"); }));
  EXPECT_FALSE(RoadLayout::valid(Value()));
}

}  // namespace
}  // namespace tess
