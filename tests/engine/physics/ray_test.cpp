/*
 * Checks what the physics world answers to rays, overlapping boxes and swept balls, against
 * positions worked out by hand or from the height formula. The tests put static bodies into the
 * fixture's tree and ask the world at once, with no step in between, so an answer has to follow
 * from the state of the bodies at the time of the call. Expected numbers derive from the sizes and
 * places given where a body is built, so the two must be changed together.
 */
#include <random>

#include "engine/physics/scene.hpp"

using namespace tess;

namespace {

// A wall of one sheet, 4 m wide and high, whose front looks along +z.
std::vector<Vec3> sheet() {
  const Vec3 a{-2, -2, 0}, b{2, -2, 0}, c{2, 2, 0}, d{-2, 2, 0};
  // Both triangles run clockwise as seen from +z: (c − a) × (b − a) is (0, 0, −16), so the front
  // is the side that this product points away from.
  return {a, c, b, a, d, c};
}

}  // namespace

TEST_F(Bodies, RaysMeetShapesByTheirFlags) {
  const Vec3 away{0, 0, 100};
  auto& box = slab({2, 2, 2}, Vec3{});
  auto& tube = tree.add<StaticBody>();
  tube.add_shape(Shape::cylinder(1, 2));
  tube.set_position(away);
  auto& hull = tree.add<StaticBody>();
  const auto corners = Box::around(Vec3{}, {2, 2, 2}).corners();
  hull.add_shape(Shape::hull(corners));
  hull.set_position(2.0 * away);
  auto& wall = tree.add<StaticBody>();
  wall.add_shape(Shape::mesh(sheet()));
  wall.set_position(3.0 * away);
  auto& ground = tree.add<StaticBody>();
  ground.add_shape(Shape::field(hills()));
  // The field reaches almost 97 m from its middle, so at z 500 it begins near 403 and stays clear
  // of the wall at 300. Every ray can thus meet one body at most.
  ground.set_position({0, 0, 500});
  const double top = hills().at({0.3, 0.4});
  const Vec3 spot{0.3, top, 500.4};

  struct Row {
    const char* what;
    Vec3 from, to;
    Body* plain;       // what it hits with both flags as they start
    Body* front_only;  // … when back faces are passed through
    Body* inside;      // … when a solid around the start counts
    // The normal is compared only for the plain cast, so in the rows that start inside a solid it
    // has no effect.
    Vec3 point, normal;
  };
  const Vec3 s2 = 2.0 * away, s3 = 3.0 * away;
  const Row rows[] = {
      {"box from outside", {0.2, 0, 5}, {0.2, 0, -5}, &box, &box, &box, {0.2, 0, 1}, BACK},
      {"box from inside", {0, 0.5, 0}, {0, 0.5, -5}, nullptr, nullptr, &box, {0, 0.5, 0}, BACK},
      {"cylinder's side", away + Vec3{3, 0, 0}, away - Vec3{3, 0, 0}, &tube, &tube, &tube, away + RIGHT,
       RIGHT},
      {"cylinder's top", away + Vec3{0.5, 9, 0}, away + Vec3{0.5, 0, 0}, &tube, &tube, &tube,
       away + Vec3{0.5, 1, 0}, UP},
      {"cylinder from inside", away, away + UP * 9.0, nullptr, nullptr, &tube, away, -UP},
      {"hull from below", s2 - UP * 4.0, s2 + UP, &hull, &hull, &hull, s2 - UP, -UP},
      {"hull from inside", s2, s2 + UP * 9.0, nullptr, nullptr, &hull, s2, -UP},
      {"front of a sheet", s3 + BACK, s3 - BACK, &wall, &wall, &wall, s3, BACK},
      {"back of a sheet", s3 - BACK, s3 + BACK, &wall, nullptr, &wall, s3, -BACK},
      {"ground from above", spot + UP, spot - UP, &ground, &ground, &ground, spot,
       hills().normal({0.3, 0.4})},
      {"ground from below", spot - UP, spot + UP, &ground, nullptr, &ground, spot,
       -hills().normal({0.3, 0.4})},
      {"short of it", {0, 0, 5}, {0, 0, 1.001}, nullptr, nullptr, nullptr, {}, {}},
  };
  for (const Row& row : rows) {
    SCOPED_TRACE(row.what);
    Ray ray{row.from, row.to};
    RayHit met;
    EXPECT_EQ(world().cast(ray, met), row.plain != nullptr);
    EXPECT_EQ(met.body.get(), row.plain);
    if (row.plain) {
      EXPECT_LT(distance(met.point, row.point), 1e-6);
      EXPECT_LT(distance(met.normal, row.normal), 1e-6);
      // The share is the part of the way from start to end: the first row goes from z 5 to −5 and
      // meets the face at z 1, so 4 / 10 = 0.4.
      EXPECT_NEAR(met.share, distance(ray.from, row.point) / distance(ray.from, ray.to), 1e-6);
    }
    ray.back_faces = false;
    // The same result is used for all the casts of a row, so a miss has to clear the body: behind
    // the sheet the plain cast finds the wall, and this one must leave null.
    world().cast(ray, met);
    EXPECT_EQ(met.body.get(), row.front_only);
    ray.back_faces = ray.from_inside = true;
    world().cast(ray, met);
    EXPECT_EQ(met.body.get(), row.inside);
    // For a start within a solid the expected point is the start itself.
    if (row.inside) {
      EXPECT_LT(distance(met.point, row.point), 1e-6);
    }
    // With the expected body left out nothing else lies on the ray. Rows that expect none get the
    // box, as they miss anyway.
    ray.except = {row.inside ? row.inside : &box};
    EXPECT_FALSE(world().cast(ray, met));
  }
}

TEST_F(Bodies, QuestionsSeeEveryBodyAsItIsNow) {
  auto& wall = slab({1, 1, 1}, Vec3{});
  const auto seen = [&] { return hit({0, 0, 9}, {0, 0, -9}).body == &wall; };
  EXPECT_TRUE(seen());
  wall.set_position({5, 0, 0});
  EXPECT_FALSE(seen());
  // The body stands at x 5, so the offset of −5 brings the cylinder back to x 0, into the path of
  // the ray.
  Collider& second = wall.add_shape(Shape::cylinder(0.5, 2), at({-5, 0, 0}));
  EXPECT_TRUE(seen());
  // The ray's mask is 1, which has no bit in common with 4.
  wall.set_layer(4);
  EXPECT_FALSE(seen());
  wall.set_layer(1);
  const Handle<Collider> handle(second);
  // This frees the box, which is 5 m off the ray; the cylinder must go on being found.
  wall.colliders().front()->free();
  EXPECT_TRUE(seen());
  auto other = std::make_unique<StaticBody>();
  // The new owner is not in the tree yet, so the cylinder must be out of the world until it is
  // added.
  second.move_to(*other);
  EXPECT_FALSE(seen());
  auto& moved = tree.top().add(std::move(other));
  // The new body stands at the origin, so this fails if the collider keeps its old offset of −5
  // under it.
  EXPECT_EQ(hit({0, 0, 9}, {0, 0, -9}).body, &moved);
  moved.free();
  EXPECT_FALSE(hit({0, 0, 9}, {0, 0, -9}));
  EXPECT_FALSE(handle);
}

TEST_F(Bodies, ShapesTakeTheScaleOfTheirParents) {
  auto& model = tree.add<Node3D>("Model");
  // The box reaches from 0.5 to 1.5 along its parent's x, so times 2 it lies between z −1 and −3
  // in the world. Its half height is 0.5 · 3 = 1.5, and its half depth 0.5 · 4 = 2 turns into x 8
  // to 12. The negative factor mirrors, but must not give a negative size.
  model.set_pose(pose_at({10, 0, 0}, {0, 90, 0}) * scaled({2, 3, -4}));
  auto& body = model.add<StaticBody>();
  body.add_shape(Shape::box({1, 1, 1}), at({1, 0, 0}));
  // 2 m along the model's x, which points along −z in the world.
  EXPECT_LT(distance(hit({10, 9, -2}, {10, 0, -2}).point, {10, 1.5, -2}), 1e-6);
  EXPECT_LT(distance(hit({0, 0, -2}, {10, 0, -2}).point, {8, 0, -2}), 1e-6);
  // The box begins at z −1, so this ray passes 0.1 m beside it.
  EXPECT_FALSE(hit({10, 9, -0.9}, {10, 0, -0.9}));
}

TEST_F(Bodies, GroundRaysEqualTheHeightFormula) {
  const HeightGrid grid = hills();
  auto& ground = tree.add<StaticBody>();
  ground.add_shape(Shape::field(grid));
  std::mt19937 random(7);
  // The samples run from −96.75 to 95.25, so a vertical ray within ±95 has ground under it. A
  // slant of up to 6 m can lead past the edge.
  std::uniform_real_distribution place(-95.0, 95.0), slant(-6.0, 6.0);
  Ray ray;
  RayHit met;
  for (int i = 0; i < 10'000; ++i) {
    const Vec2 p{place(random), place(random)};
    ray.from = {p.x, 20, p.y};
    ray.to = {p.x, 0, p.y};
    ASSERT_TRUE(world().cast(ray, met));
    ASSERT_NEAR(met.point.y, grid.at(p), 0.001);
    // A slanted one ends on the surface too, and nothing stands in its way before.
    ray.to += Vec3{slant(random), 0, slant(random)};
    // A slanted ray may leave the field sideways before it comes down, so a miss is no failure
    // here.
    if (!world().cast(ray, met)) continue;
    ASSERT_NEAR(met.point.y, grid.at({met.point.x, met.point.z}), 0.001);
    // Looks every 2 % of the way, about 0.4 m of height, and stops just short of the hit, where
    // ray and ground are equally high.
    for (double share = 0; share < met.share - 0.001; share += 0.02) {
      const Vec3 before = lerp(ray.from, ray.to, share);
      ASSERT_GT(before.y, grid.at({before.x, before.z}));
    }
  }
}

// Two edges that cross: no face of either lies between them.
TEST_F(Bodies, ABoxPassesAnEdgeOfAHull) {
  std::vector<Vec3> corners;
  for (const double x : {-1, 1}) {
    for (const double y : {-1, 1})
      for (const double z : {-1, 1}) corners.emplace_back(x, y, z);
  }
  auto& block = tree.add<StaticBody>();
  block.add_shape(Shape::hull(corners));
  // The cube's edge at x = y = 1 is √2 from the middle along this direction, and the turned box
  // points an edge at it that lies √2 / 2 from its own middle. At 1.5 · √2 the two just touch, so
  // the gap is their true distance. Only the cross product of both edges separates them.
  const Vec3 out = normalized(Vec3(1, 1, 0)), along = normalized(Vec3(1, -1, 0));
  const Basis turned(along, normalized(out + Vec3(0, 0, 1)), normalized(out - Vec3(0, 0, 1)));
  const auto touches = [&](double gap) {
    return world().in_box(Vec3(1), {turned, out * (1.5 * std::numbers::sqrt2 + gap)}, 1) == &block;
  };
  EXPECT_FALSE(touches(0.05));
  EXPECT_TRUE(touches(-0.05));
}

TEST_F(Bodies, BoxesAndBallsFindRoom) {
  auto& house = slab({4, 4, 4}, {0, 2, 0});
  auto& ground = tree.add<StaticBody>();
  HeightGrid flat{Vec2{-50}, Vec2{2}, 51, 51, std::vector<float>(51 * 51, 0.0f)};
  ground.add_shape(Shape::field(flat));
  // The box is 2 m high and its middle is 1.1 m up, so it hovers 0.1 m over the given place.
  const auto parked = [&](const Vec3& place, double yaw) {
    return world().in_box({2, 2, 6}, pose_at(place + UP * 1.1, {0, yaw, 0}), 3);
  };
  // The house ends at x 2 and the box is 1 m wide to each side: from 2.9 it reaches 1.9 and
  // touches, from 3.1 only 2.1. Turned by 90° its half length of 3 m reaches 0.1.
  EXPECT_EQ(parked({2.9, 0, 0}, 0), &house);
  EXPECT_EQ(parked({3.1, 0, 0}, 0), nullptr);
  EXPECT_EQ(parked({3.1, 0, 0}, 90), &house);
  EXPECT_EQ(parked({9, -0.2, 0}, 0), &ground);
  EXPECT_EQ(parked({9, -5, 0}, 0), &ground);  // under the ground is no room either
  const Handle<Body> list[] = {house, ground};
  // At the origin the box cuts into both bodies, so only the list of exceptions can make the
  // answer null.
  EXPECT_EQ(world().in_box({2, 2, 6}, at(Vec3{}), 3, list), nullptr);

  // The ball stops when its middle is 0.25 before the face at z 2, after 9.75 of 10 m. In the next
  // line it stops at y 0.25, after 10 of 20 m.
  EXPECT_NEAR(world().free_way(0.25, {0, 2, 12}, {0, 2, 2}, 1), 0.975, 1e-3);
  EXPECT_NEAR(world().free_way(0.25, {9, 10.25, 0}, {9, -9.75, 0}, 1), 0.5, 1e-3);
  EXPECT_EQ(world().free_way(0.25, {9, 2, 12}, {9, 2, 2}, 1), 1);
  // A ball that starts within a solid has no free way at all.
  EXPECT_EQ(world().free_way(0.25, {0, 2, 0}, {9, 2, 0}, 1), 0);
}
