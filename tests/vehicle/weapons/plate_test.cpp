/*
 * Checks how add-on plates hang on the faces of a hull or turret, follow them when the shape
 * changes, and are moved, mirrored, weighed and counted. Plate::frames turns a design into faces,
 * Plate::attach ties a part to one of them, and Plate::pose works out where the part stands on
 * whatever frames it is given. Most tests therefore compare poses taken from frames built before
 * and after a change. Frames do not follow later edits, so they are built anew each time the hull
 * or turret is altered.
 */
#include "vehicle/weapons/plate.hpp"

#include <gtest/gtest.h>

#include "vehicle/design/record.hpp"
#include "vehicle/kit/expect_pose.hpp"
#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

// Overrides the preset's size with round figures that the expected masses and offsets rely on: 1 m
// by 0.5 m, 20 mm thick.
Dict plate(int preset = 0) {
  Dict made = Plate::preset(preset);
  made.merge({{"p", numbers(Vec3(0.0))}, {"width", 1.0}, {"height", 0.5}, {"thickness", 20.0}});
  return made;
}

Dict design(const Dict& hull) {
  return {{"hull", hull}};
}

// The face must be present, since the search result is dereferenced directly.
const MountFrame& frame_of(const MountFrames& frames, int face) {
  return *std::ranges::find(frames, face, &MountFrame::face);
}

TEST(Plate, FollowsItsFace) {
  Dict hull = sample_hull();
  Dict part = plate();
  const auto before = Plate::frames(design(hull));
  const MountFrame& front = frame_of(*before, 4);
  const Vec3 at = front.to_vehicle(front.rect.low + front.rect.size() * Vec2(0.3, 0.6));
  Plate::attach(part, front, at);
  // The centre stands off the face by 3 mm of gap plus half the thickness, 10 mm of 20. The part's
  // own stored pose must agree, so attach has to write it too.
  expect_same(Plate::pose(part, *before), {front.basis, at + front.basis[2] * (0.003 + 0.01)});
  expect_same(Plate::pose(part, *before), own_pose(part));

  // A turned part keeps its turn on the face.
  part.set("roll", 20.0);
  hull.set("front_upper", 60.0);
  const auto after = Plate::frames(design(hull));
  const MountFrame& slope = frame_of(*after, 4);
  EXPECT_GT(slope.basis[2].y, front.basis[2].y + 0.5);
  const Transform moved = Plate::pose(part, *after);
  EXPECT_LT(distance(moved.basis[2], slope.basis[2]), 1e-9);
  EXPECT_NEAR(dot(moved.basis[0], slope.basis[0]), std::cos(radians(20)), 1e-9);
  // Multiplying by the basis gives coordinates along the face, and dropping the third leaves the
  // place within its rectangle. The shares 0.3 and 0.6 survive although the face has changed its
  // slope and size.
  const Vec2 share = (Vec2(moved.origin * slope.basis) - slope.rect.low) / slope.rect.size();
  EXPECT_LT(distance(share, Vec2(0.3, 0.6)), 1e-9);

  Plate::detach(part, *after);
  EXPECT_FALSE(part.has("mount"));
  // Detaching stores the last pose in the part itself, so nothing jumps when the mount goes.
  expect_same(own_pose(part), moved);
}

TEST(Plate, FindsAnotherFaceAfterAChangeOfProfile) {
  Dict hull = sample_hull();
  Dict part = plate();
  const auto plain = Plate::frames(design(hull));
  const MountFrame& side = frame_of(*plain, 3);
  // The lowest corner of the rectangle is an extreme place, which the new outline may no longer
  // cover.
  Plate::attach(part, side, side.to_vehicle(side.rect.low));
  hull.set("outline", Hull::encoded(Hull::outline({})));
  const auto outlined = Plate::frames(design(hull));
  const MountFrame* found = Plate::frame_for(*outlined, part.dict("mount"));
  ASSERT_TRUE(found);
  EXPECT_EQ(found->face, 3);
  EXPECT_GT(dot(found->basis[2], side.basis[2]), 0.99);
  const Vec3 foot = Plate::pose(part, *outlined).origin * found->basis;
  // The nearest point of the polygon is the foot itself, so the part has been kept within the new
  // face.
  EXPECT_LT(distance(Plate::on_polygon(Vec2(foot), found->polygon), Vec2(foot)), 1e-9);

  part.dict("mount").set("surface_missing", true);
  // A mount marked this way finds no frame, and the pose falls back to the one stored in the part.
  EXPECT_FALSE(Plate::frame_for(*outlined, part.dict("mount")));
  expect_same(Plate::pose(part, *outlined), own_pose(part));
}

TEST(Plate, TurnsWithItsTurret) {
  Dict turret = WeaponLayout::new_turret();
  turret.set("id", 7);
  const Dict armed{{"hull", sample_hull()}, {"turrets", Array{turret}}};
  const auto before = Plate::frames(armed);
  const Transform stood = WeaponLayout::turret_pose(armed, turret);
  const auto front = std::ranges::find_if(
      *before, [](const MountFrame& frame) { return frame.host == 7 && frame.face == 4; });
  const Dict part = plate();
  Plate::attach(part, *front, front->to_vehicle(front->rect.center()));
  // Expressed in the turret's axes, the pose must not depend on the yaw. The turret's first pose
  // is taken before the turn for this reason.
  const Transform on_turret = stood.rigid_inverse() * Plate::pose(part, *before);
  turret.set("yaw", 130.0);
  expect_same(
      WeaponLayout::turret_pose(armed, turret).rigid_inverse() * Plate::pose(part, *Plate::frames(armed)),
      on_turret);
}

TEST(Plate, MovesOnAndOffItsFace) {
  const auto frames = Plate::frames(design(sample_hull()));
  const MountFrame& roof = frame_of(*frames, 0);
  Dict part = plate();
  part.set("provisional", true);
  Plate::attach(part, roof, {0.1, 0.74, 0.2});
  Plate::move(part, *frames, {0.3, 0.95, -0.4});
  EXPECT_FALSE(part.has("provisional"));
  // The gap runs from the face to the back of the plate: 0.95 - 0.74 is 0.21, less 0.01 of half
  // thickness leaves 0.20.
  EXPECT_NEAR(part.dict("mount").real("gap"), 0.95 - 0.74 - 0.01, 1e-9);
  EXPECT_LT(distance(Plate::pose(part, *frames).origin, {0.3, 0.95, -0.4}), 1e-9);
}

TEST(Plate, MirrorsOntoTheOtherSide) {
  const auto frames = Plate::frames(design(sample_hull()), true);
  // Pairs of a face and its mirror partner. The roof is its own partner, and -1 stands for no
  // mount on the copy.
  for (const auto& [face, other] : {std::pair{2, 3}, {10, 9}, {0, 0}, {1, -1}}) {
    const MountFrame& frame = frame_of(*frames, face);
    Dict part = plate();
    part.set("vertices", Array{numbers(Vec2(-0.5, 0)), numbers(Vec2(0.4, 0)), numbers(Vec2(0, 0.5))});
    Plate::attach(part, frame, frame.to_vehicle(frame.rect.low + frame.rect.size() * Vec2(0.4, 0.5)), true,
                  0.05);
    part.set("roll", 15.0);
    const Dict copy = part.copy();
    Plate::reflect(part, copy, *frames);
    const Transform from = Plate::pose(part, *frames), to = Plate::pose(copy, *frames);
    expect_same(to, mirrored(from));
    // Mirroring negates x and reverses the order, which keeps the winding: (-0.5, 0), (0.4, 0),
    // (0, 0.5) becomes (0, 0.5), (-0.4, 0), (0.5, 0).
    EXPECT_EQ(copy.array("vertices").array(0), (Array{0.0, 0.5}));
    EXPECT_EQ(copy.array("vertices").array(2), (Array{0.5, 0.0}));
    EXPECT_EQ(copy.dict("mount").whole("face", -1), other);  // the floor is no place for a copy
  }
}

TEST(Plate, WeighsSteelFastenersAndSpacers) {
  Dict part = plate();
  // 1 * 0.5 * 0.02 cubic metres at 7850 kg each.
  EXPECT_NEAR(Plate::mass(part), 78.5, 1e-9);
  part.set("joint", 1.0);
  EXPECT_NEAR(Plate::mass(part), 78.5 + 1.9, 1e-9);
  // An absurd number of rows must be capped, or the fasteners would outweigh the plate without
  // limit.
  part.set("rows", 1e9);
  EXPECT_LT(Plate::mass(part), 100);
  part.merge({{"joint", 0.0}, {"layers", 2.0}});
  // Two layers weigh 2 * 78.5, and 2.25 comes from the spacers. With joint back at zero the huge
  // row count has no effect.
  EXPECT_NEAR(Plate::mass(part), 157 + 2.25, 1e-9);
  EXPECT_NEAR(Plate::layer_center(part, 1), 0.14, 1e-12);

  // A bulge adds surface; every triangle still looks outward.
  const Dict curved = plate(2);
  const auto triangles = Plate::slab_triangles(curved, 0);
  for (std::size_t i = 0; i < triangles.size(); i += 3)
    EXPECT_GT(area_vector(std::span(triangles).subspan(i, 3)).z, 0);
  // A trapezoid 0.5 high with sides of 1 and 0.66, so 0.415 square metres. The factor 7700 * 1.02
  // is 7854, just above the 7850 of steel, so a flat plate would fail.
  const double flat_area = 0.5 * (1 + 0.66) / 2;
  EXPECT_GT(Plate::mass(curved), flat_area * 0.02 * 7700 * 1.02);
}

// The mere presence of one of the three keys excludes a plate, even with an empty Dict behind it.
TEST(Plate, CountsOnlyRegularPlates) {
  const Array armor{plate(), Dict{{"external", Dict{}}}, Dict{{"composite", Dict{}}}, Dict{{"era", Dict{}}},
                    plate()};
  EXPECT_EQ(Plate::count_regular(armor), 2);
}

}  // namespace
}  // namespace tess
