/*
 * Checks that wheels which cut into the hull are found, that arches cut into the mesh free them,
 * and how far an axle must move out to get clear. A hull is turned into a mesh,
 * WheelClearance::opening cuts it, and the result is stored in a copied hull, which conflicts then
 * examines in place of the plain plates.
 */
#include "vehicle/running/wheel_clearance.hpp"

#include <gtest/gtest.h>

#include "vehicle/kit/closed_mesh.hpp"
#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess {
namespace {

Dict wheeled(const Dict& hull, int axles) {
  return {{"hull", hull}, {"road", RoadLayout::quick(hull, axles)}};
}

Free::Mesh converted(const Dict& hull) {
  return Free::from_legacy(Hull::panel_pieces(Hull::segments(hull)), hull);
}

TEST(WheelClearance, ArchesFreeTheWheels) {
  int arches = 0;
  for (const int index : {0, 2, 3}) {
    const Dict hull = Design::hull_template(index).dict("hull");
    for (const int axles : {2, 4}) {
      const Dict design = wheeled(hull, axles);
      const Array chassis = design.dict("road").array("axles");
      // The wheels must collide before the cut, or the empty result after it would prove nothing.
      EXPECT_FALSE(WheelClearance::conflicts(design).empty());
      for (int style = 0; style < 5; ++style) {
        const auto cut = WheelClearance::opening(hull, converted(hull), chassis, style, style == 0 ? 2 : 0.7);
        // The copy keeps the uncut hull intact for the next style.
        const Dict freed = with(hull.copy(), {{"engineering", Dict{{"mesh", Free::record(cut.mesh)}}}});
        EXPECT_TRUE(WheelClearance::conflicts(with(design.shallow(), {{"hull", freed}})).empty())
            << "hull " << index << " axles " << axles << " style " << style;
        EXPECT_EQ(cut.skipped, 0);
        // A cut has to leave the mesh closed, with no open edges.
        EXPECT_LT(open_length(cut.mesh), 1e-9);
        EXPECT_TRUE(style != 4 || cut.created == 2) << "one slot a side";
        arches += cut.created;
      }
    }
  }
  EXPECT_GT(arches, 100);
}

TEST(WheelClearance, LetsWheelsGrazeThePlates) {
  const Dict design = wheeled(Design::hull_template(3).dict("hull"), 2);
  // A handle into design, so every gauge set on it below is seen by conflicts.
  Dict rear = design.dict("road").array("axles").dict(1);
  const double side = Hull::width(*Hull::profile(design)->outer) / 2;
  const double inner = 0.55 * rear.array("wheels").dict(0).real("width") + 0.025;
  const auto contacts = [&](double depth) {
    // Places the wheel's inner face exactly depth inside the hull's side: half the gauge minus
    // inner equals side - depth. Contact starts somewhere between 2 and 4 mm.
    rear.set("gauge", 2 * (side - depth + inner));
    const auto found = WheelClearance::conflicts(design);
    const auto right = found.find({2, 1});
    return right == found.end() ? 0 : right->second;
  };
  EXPECT_EQ(contacts(0.002), 0);
  EXPECT_GT(contacts(0.004), 0);
  EXPECT_LT(contacts(0.004), contacts(0.25));
  // Called for its effect: it puts the axle back to 0.25 deep, which way_out then has to undo.
  contacts(0.25);
  const auto way_out = [&](double most) { return WheelClearance::way_out(design, rear, 1, most); };
  EXPECT_NEAR(way_out(0.5).value(), 0.25, 0.011);
  EXPECT_FALSE(way_out(0.2));
  // Half of 0.52 goes to each side, so the wheel moves 0.26 out and is just clear of the 0.25.
  rear.set("gauge", rear.real("gauge") + 0.52);
  EXPECT_EQ(way_out(0.5), 0);
  design.dict("road").set("active", false);
  EXPECT_EQ(contacts(0.25), 0);
}

}  // namespace
}  // namespace tess
