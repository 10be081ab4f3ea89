/*
 * Checks the kernel that lays a closed belt round a set of wheels and the one that places the
 * belt's shoes along it. Supports are given as x, height and radius, with the road wheels first,
 * because the kernel is told only how many of them there are. A route comes back as a closed line
 * of points with running lengths, plus its lower run. The shoe tests feed such a route on to the
 * shoe kernel and read its float buffer back as axes, place and colour.
 */
#include "kernels/track.hpp"

#include <gtest/gtest.h>

#include "engine/core/geometry.hpp"
#include "engine/core/polygon.hpp"

namespace tess {
namespace {

// Six road wheels, sprocket in front, idler behind and two return rollers.
std::vector<Vec3> running_gear() {
  // Radius equals height for the road wheels, so they touch the ground at y = 0; they stand at x =
  // -2, -1.2, -0.4, 0.4, 1.2 and 2.
  std::vector<Vec3> supports;
  for (int i = 0; i < 6; ++i) supports.push_back({-2 + 0.8 * i, 0.36, 0.36});
  supports.insert(supports.end(), {{-2.95, 0.75, 0.3}, {2.95, 0.72, 0.32}, {-1.2, 1, 0.1}, {0.9, 1, 0.1}});
  return supports;
}

// Holds for taut, hanging and lifted routes alike. A failed ASSERT leaves this helper, not the
// test that called it.
void expect_sound(const Kernels::BeltRoute& route, std::span<const Vec3> supports) {
  ASSERT_EQ(route.points.size(), route.lengths.size());
  // The first point is repeated at the end, so the last running length covers the whole loop.
  EXPECT_EQ(route.points.front(), route.points.back());
  EXPECT_GT(signed_area(route.points), 0) << "rearward on the ground, forward on top";
  for (std::size_t i = 1; i < route.points.size(); ++i) {
    ASSERT_GT(route.lengths[i], route.lengths[i - 1]);
    for (const Vec3& wheel : supports) {
      const Vec2 near = nearest_on_segment(Vec2{wheel}, route.points[i - 1], route.points[i]);
      // The points are joined by straight chords, which cut a little inside a wheel's circle;
      // 0.008 allows for that.
      EXPECT_GT(distance(near, Vec2{wheel}), wheel.z - 0.008) << "it runs through a wheel";
    }
  }
  for (std::size_t i = 1; i < route.lower.size(); ++i) EXPECT_GT(route.lower[i].x, route.lower[i - 1].x);
}

TEST(BeltRoute, IsTautRoundTwoWheels) {
  const std::vector<Vec3> pair{{-1, 0.5, 0.4}, {2, 0.5, 0.4}};
  const auto route = Kernels::belt_route(pair, 1, {}, 0);
  // Two straight runs of 3 between the axles and two half turns that make one circumference of
  // radius 0.4: 6 + 2.513 = 8.513.
  EXPECT_NEAR(route.lengths.back(), 2 * 3 + TAU * 0.4, 0.01);
  expect_sound(route, pair);
}

TEST(BeltRoute, KeepsItsLengthByHanging) {
  const auto rest = running_gear();
  const auto taut = Kernels::belt_route(rest, 6, {}, 0);
  expect_sound(taut, rest);
  ASSERT_EQ(taut.lower.size(), 31u);
  EXPECT_NEAR(taut.lower.front().x, -2, 1e-12);
  EXPECT_NEAR(taut.lower.front().y, 0, 1e-12);

  auto sunk = rest;
  // Raising the road wheels towards the sprocket and idler shortens the way round them, so the
  // belt has slack to hang with.
  for (Vec3& wheel : std::span(sunk).first(6)) wheel.y += 0.08;
  const double nominal = taut.lengths.back();
  const auto hanging = Kernels::belt_route(sunk, 6, {}, nominal);
  expect_sound(hanging, sunk);
  EXPECT_EQ(hanging.points.size(), taut.points.size());
  EXPECT_NEAR(hanging.lengths.back(), nominal, 0.0005);
  // Without a nominal length the same wheels give a clearly shorter belt, so the length matched
  // above does come from hanging.
  EXPECT_LT(Kernels::belt_route(sunk, 6, {}, 0).lengths.back(), nominal - 0.02);
  EXPECT_GT(Kernels::belt_route(rest, 6, {}, nominal - 0.3).lengths.back(), nominal - 0.001)
      << "it can't shrink";
}

TEST(BeltRoute, GroundLiftsTheLowerRunBetweenWheels) {
  auto gear = running_gear();
  // Out of order on purpose of coverage: (0, 0.1) lies midway between the wheels at -0.4 and 0.4
  // and sets the peak; (1.5, -0.3) is below the belt, (-1.2, 0.5) is right under a wheel and (9,
  // 9) is beyond the gear.
  const std::vector<Vec2> bump{{0.9, 0.05}, {0, 0.1}, {1.5, -0.3}, {-1.2, 0.5}, {9, 9}};
  const auto flat = Kernels::belt_route(gear, 6, {}, 0), lifted = Kernels::belt_route(gear, 6, bump, 0);
  expect_sound(lifted, gear);
  EXPECT_EQ(lifted.points.size(), flat.points.size());
  double highest = 0;
  for (const Vec2& point : lifted.lower) {
    EXPECT_GE(point.y, -1e-9);
    if (std::abs(point.x) < 0.8) highest = std::max(highest, point.y);
    if (point.x < -1.3) {
      EXPECT_NEAR(point.y, 0, 1e-9) << "the point under a wheel lifts nothing";
    }
  }
  EXPECT_NEAR(highest, 0.1, 0.01);
}

TEST(BeltRoute, RefusesWhatCarriesNoBelt) {
  // Tells whether a route was refused, which shows as a route without points.
  const auto empty = [](std::vector<Vec3> supports, int road_wheels) {
    return Kernels::belt_route(supports, road_wheels, {}, 0).points.empty();
  };
  EXPECT_TRUE(empty({}, 0));
  EXPECT_TRUE(empty({{0, 0, 1}}, 1));
  EXPECT_TRUE(empty({{0, 0, 1}, {2, 0, 0}}, 1));
  EXPECT_TRUE(empty({{0, 0, 1}, {2, NOT_A_NUMBER, 1}}, 1));
  // Three road wheels are claimed where only two supports exist.
  EXPECT_TRUE(empty({{0, 0, 1}, {2, 0, 1}}, 3));
  EXPECT_FALSE(empty({{0, 0, 1}, {0, 0, 1}}, 2)) << "two wheels on one axle";
}

struct Shoe {
  Vec3 across, outward, along, place, colour;
};

// Sixteen floats a shoe: three rows of four, whose columns are the three axes and the place, then
// the colour. The last float is not read.
std::vector<Shoe> shoes_of(const std::vector<float>& buffer) {
  std::vector<Shoe> list;
  for (std::size_t i = 0; i < buffer.size(); i += 16) {
    const float* n = &buffer[i];
    list.push_back({{n[0], n[4], n[8]},
                    {n[1], n[5], n[9]},
                    {n[2], n[6], n[10]},
                    {n[3], n[7], n[11]},
                    {n[12], n[13], n[14]}});
  }
  return list;
}

TEST(ShoeBuffer, LaysShoesEndToEnd) {
  const auto route = Kernels::belt_route(running_gear(), 6, {}, 0);
  Kernels::BeltShoes look{.count = 90, .size = {0.5, 0.04, route.lengths.back() / 90}, .phase = 0.37};
  // Pairs of z and x: the line between them is x = 1.3 + 0.05 z, held at 1.2 and 1.4 beyond its
  // ends.
  const std::vector<Vec2> lateral{{-2, 1.2}, {2, 1.4}};
  std::vector<float> buffer;
  Kernels::shoe_buffer(route, lateral, look, buffer);
  const auto shoes = shoes_of(buffer);
  ASSERT_EQ(shoes.size(), 90u);
  const Vec2 middle{0, 0.5};
  for (std::size_t i = 0; i < shoes.size(); ++i) {
    // The remainder makes the last shoe meet the first, so the joint that closes the loop is
    // checked too.
    const Shoe &shoe = shoes[i], &next = shoes[(i + 1) % shoes.size()];
    EXPECT_NEAR(length(shoe.across), 0.5, 1e-5);
    EXPECT_NEAR(length(shoe.outward), 0.04, 1e-5);
    EXPECT_LT(distance(cross(normalized(shoe.across), normalized(shoe.outward)), normalized(shoe.along)),
              1e-5);
    EXPECT_GT(dot(Vec2{shoe.outward.z, shoe.outward.y}, Vec2{shoe.place.z, shoe.place.y} - middle), 0);
    // Half of each shoe reaches to the joint between them.
    const Vec3 gap = (next.place + next.along * 0.5) - (shoe.place - shoe.along * 0.5);
    // Sideways offset is left out, since x follows the lateral line and may differ between
    // neighbours.
    EXPECT_LT(length(Vec2{gap.y, gap.z}), 0.005) << "shoe " << i;
    EXPECT_NEAR(shoe.place.x, clamp(1.3 + 0.05 * shoe.place.z, 1.2, 1.4), 1e-5);
  }

  // A shoe on the ground goes rearward as the vehicle drives on.
  look.phase = 0.05;
  Kernels::shoe_buffer(route, lateral, look, buffer);
  const Vec3 before = shoes_of(buffer)[0].place;
  look.phase = 0.06;
  Kernels::shoe_buffer(route, lateral, look, buffer);
  EXPECT_NEAR(before.y, 0, 1e-6);
  // Phase counts whole loops: a step of 0.01 moves a shoe by a hundredth of the belt's length.
  EXPECT_NEAR(shoes_of(buffer)[0].place.z - before.z, route.lengths.back() * 0.01, 1e-4);
}

TEST(ShoeBuffer, BreaksAndDirt) {
  const auto route = Kernels::belt_route(running_gear(), 6, {}, 0);
  Kernels::BeltShoes look{.count = 90, .size = {0.5, 0.04, route.lengths.back() / 90}};
  std::vector<float> buffer;
  Kernels::shoe_buffer(route, {}, look, buffer);
  EXPECT_EQ(shoes_of(buffer)[0].colour, Vec3{1.0});

  look.break_point = {0, 0};
  look.dirt = 1;
  Kernels::shoe_buffer(route, {}, look, buffer);
  const auto broken = shoes_of(buffer);
  // A broken shoe keeps its slot in the buffer but has axes of zero length; the break takes
  // exactly two here.
  EXPECT_EQ(std::ranges::count(broken, 0, [](const Shoe& shoe) { return length(shoe.along); }), 2);
  const Vec3 dry = broken[0].colour;
  EXPECT_GT(dry.x, dry.z) << "earth is brown";
  look.wetness = 1;
  Kernels::shoe_buffer(route, {}, look, buffer);
  EXPECT_LT(shoes_of(buffer)[0].colour.x, dry.x);

  // The buffer still holds the shoes of the last call, so this also shows that they are
  // overwritten and that the size stays 90 * 16.
  Kernels::shoe_buffer({}, {}, look, buffer);
  EXPECT_EQ(buffer, std::vector<float>(90 * 16, 0)) << "without a belt its shoes are gone";
}

}  // namespace
}  // namespace tess
