/*
 * Checks how the vehicle's weight spreads over its wheels and how close it is to tipping. A design
 * becomes a list of stations through geometry, and solve balances these against a mass and its
 * centre, giving loads, ground strips and a support polygon. Stability reads that polygon together
 * with a direction of gravity, so it can be tested on a hand-made result. Where no balance exists,
 * solve still returns a result, marked as not valid.
 */
#include "vehicle/running/balance.hpp"

#include <gtest/gtest.h>

#include <numeric>

#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/wheels.hpp"

namespace tess {
namespace {

Dict tracked_design() {
  Dict design = Design::blank();
  for (const int side : {0, 1}) {
    design.array("tracks").set(side, true);
    design.array("suspension").set(side, true);
    for (const double z : {-0.3, -0.1, 0.1, 0.3})
      design.array("wheels").array(side).push(Dict{{"z", z}, {"y", 0.0}, {"radius", 0.36}});
  }
  return design;
}

Dict road_design(int axles) {
  Dict design = Design::blank();
  design.set("road", RoadLayout::quick(design.dict("hull"), axles));
  return design;
}

double carried(const Balance::Result& balance) {
  return std::accumulate(balance.slots.begin(), balance.slots.end(), 0.0,
                         [](double sum, const Balance::Slot& slot) { return sum + slot.load; });
}

// The moment of all loads about the centre of mass, N·m.
Vec2 moment(const Balance::Result& balance) {
  Vec2 sum{0.0};
  for (const auto& slot : balance.slots)
    sum += (Vec2(slot.anchor.x, slot.anchor.z) - balance.center) * slot.load;
  return sum;
}

TEST(Balance, CarriesTheWeightWithoutAMoment) {
  struct Case {
    Dict design;
    Vec3 center;
  };
  for (const Case& c : {Case{tracked_design(), {0, 0.1, 0}}, Case{tracked_design(), {0.3, 0.1, -0.4}},
                        Case{road_design(2), {0, 0, 0}}, Case{road_design(3), {0.1, 0, 0.3}},
                        Case{road_design(4), {-0.1, 0, 0.2}}}) {
    const auto balance = Balance::solve(Balance::geometry(c.design), 9000, c.center);
    EXPECT_TRUE(balance.valid);
    EXPECT_LT(balance.load_error, 0.008);
    // The weight is 9000 * 9.81 = 88290 N, so the sum may be off by about 706 N. The moment limit
    // of 2 % equals shifting the whole weight by 20 mm.
    EXPECT_NEAR(carried(balance), 9000 * 9.81, 0.008 * 9000 * 9.81);
    EXPECT_LT(length(moment(balance)), 0.02 * 9000 * 9.81);
  }
}

TEST(Balance, RestsLevelWhenSymmetric) {
  const auto balance = Balance::solve(Balance::geometry(tracked_design()), 9000, {0, 0.1, 0});
  EXPECT_NEAR(length(balance.gradient), 0, 1e-9);
  // An even share is 88290 / 8, about 11036 N for each wheel.
  for (const auto& slot : balance.slots) EXPECT_NEAR(slot.load, 9000 * 9.81 / 8, 40);
  ASSERT_EQ(balance.strips.size(), 2u);
  EXPECT_NEAR(balance.strips[0].length, 0.6 * 5.65, 1e-9);
  EXPECT_NEAR(balance.strips[0].area, 0.6 * 5.65 * 0.46, 1e-9);
  EXPECT_NEAR(balance.strips[0].kpa, balance.strips[0].load / balance.strips[0].area / 1000, 1e-9);
  // Slots run through one side and then the other, so index 5 is the second wheel on the right.
  EXPECT_EQ(balance.slots[5].label, "右负重轮 2");
  EXPECT_EQ(balance.tire_load, 0);
}

TEST(Balance, FindsNoneWithoutSupport) {
  auto stations = Balance::geometry(tracked_design());
  // This is the underside of a wheel on its unloaded spring. It is the offset reported when the
  // centre of mass lies outside the wheels, here at z = 3 against wheels within about 1.7.
  double lowest = stations[0].anchor.y - stations[0].rest - stations[0].radius;
  const auto outside = Balance::solve(stations, 9000, {0, 0, 3});
  EXPECT_FALSE(outside.valid);
  EXPECT_DOUBLE_EQ(outside.offset, lowest);
  EXPECT_EQ(carried(outside), 0);
  // Springs are made for the mass they carry, so only a bad station can be too weak.
  for (auto& station : stations) station.spring_tuning = 0.05;
  EXPECT_FALSE(Balance::solve(stations, 9000, {0, 0, 0}).valid);

  // Two supports span no area. Unlike the case above, the offset is then 0 and not the lowest
  // wheel.
  for (std::size_t i = 2; i < stations.size(); ++i) stations[i].eligible = false;
  const auto two = Balance::solve(stations, 9000, {0, 0, 0});
  EXPECT_FALSE(two.valid);
  EXPECT_EQ(two.offset, 0);
  EXPECT_EQ(Balance::load_color(two.slots[0], true).hex(), "84908d");
}

TEST(Balance, LeavesOutASideWithoutSuspension) {
  const Dict design = tracked_design();
  design.array("suspension").set(1, false);
  const auto balance = Balance::solve(Balance::geometry(design), 9000, {-1.4, 0, 0});
  // The side without suspension keeps its slots, so the numbering stays the same even when its
  // wheels cannot help.
  EXPECT_EQ(balance.slots.size(), 8u);
  EXPECT_FALSE(balance.valid);  // four wheels in a row hold nothing upright
}

// Fills in just the flag and the polygon, a rectangle centred on the origin, which is enough for
// the stability checks.
Balance::Result floor_of(double width, double length) {
  Balance::Result balance;
  balance.valid = true;
  balance.polygon = {
      {-width / 2, -length / 2}, {width / 2, -length / 2}, {width / 2, length / 2}, {-width / 2, length / 2}};
  return balance;
}

TEST(Balance, TellsHowFarItIsFromTipping) {
  const auto level = floor_of(2, 4);
  const auto upright = Balance::stability(level, {0, 1, 0}, -UP);
  EXPECT_TRUE(upright.inside);
  EXPECT_DOUBLE_EQ(upright.margin, 1);
  // The distances come as two across and then two along, with the right edge at index 1.
  EXPECT_EQ(upright.directions, (std::array{1.0, 1.0, 2.0, 2.0}));

  // The centre of mass is projected along gravity to the ground: 1 up with a slope of 0.5 lands at
  // x = 0.5, leaving 0.5 to the right edge. A slope of 1.5 lands 0.5 beyond it, hence the margin
  // of -0.5.
  const auto leaning = Balance::stability(level, {0, 1, 0}, {0.5, -1, 0});  // downhill is to the right
  EXPECT_DOUBLE_EQ(leaning.point.x, 0.5);
  EXPECT_EQ(leaning.directions->at(1), 0.5);
  const auto tipping = Balance::stability(level, {0, 1, 0}, {1.5, -1, 0});
  EXPECT_FALSE(tipping.inside);
  EXPECT_DOUBLE_EQ(tipping.margin, -0.5);
  // A point 0.05 mm over the edge still counts as inside, and its distance is cut to 0 instead of
  // going negative.
  const auto edge = Balance::stability(level, {1.00005, 1, 0}, -UP);
  EXPECT_TRUE(edge.inside);
  EXPECT_EQ(edge.directions->at(1), 0);
  EXPECT_FALSE(Balance::stability(level, {0, 0.004, 0}, -UP).inside);
}

TEST(Balance, ColoursLoads) {
  Balance::Slot tire;
  tire.rating = 1000;
  // Limits are shares of the rating: the colour changes at exactly 75 %, while 100 % still has the
  // warning colour and only more than that the last one. A load of 1 looks the same as an invalid
  // balance.
  for (const auto& [load, color] :
       {std::pair{1.0, "84908d"}, std::pair{749.0, "80bea2"}, std::pair{750.0, "e9cb77"},
        std::pair{1000.0, "eb9d5e"}, std::pair{1000.1, "e9746e"}}) {
    tire.load = load;
    EXPECT_EQ(Balance::load_color(tire, true).hex(), color);
  }
  EXPECT_EQ(Balance::load_color(tire, false).hex(), "84908d");
}

}  // namespace
}  // namespace tess
