/*
 * Places plates and composite modules on a sample tank and checks the warnings about the space
 * that moving or breathing parts need. The running gear's spaces come first, since the warnings
 * for side plates and the outward push rest on them. Most tests keep one design and vary the pose,
 * the host or the outline, then compare the joined warning text, where an empty text means that
 * nothing is in the way. Dictionaries are shared handles, so edits reach a design even through a
 * const variable.
 */
#include "vehicle/compiler/clearance.hpp"

#include <gtest/gtest.h>

#include "vehicle/kit/battle_tank.hpp"
#include "vehicle/kit/mutations.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/track_wheels.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess {
namespace {

// Each note ends in a line break, so comparing the text also checks how many notes there are and
// in which order.
std::string lines(const std::vector<std::string>& notes) {
  std::string all;
  for (const std::string& note : notes) all += note + "\n";
  return all;
}

// An upright plate beside the hull, facing out.
struct Hung {
  Dict plate;
  Transform pose;
};
// The sign of x decides everything about the side: which way the plate faces, which face of the
// hull it is mounted on (2 on the left, 3 on the right) and the side it records.
Hung hung(const Dict& design, const Vec3& at, int kind = 0) {
  Dict plate = External::fresh(kind);
  plate.dict("external").set("side", sign(at.x));
  const auto frames = *Plate::frames(design);
  const MountSpot spot = spot_near(frames, at, 0, at.x < 0 ? 2 : 3);
  const Transform pose{Hull::face_basis({sign(at.x), 0, 0}), at};
  External::install(plate, *spot.frame, spot.point, pose);
  return {plate, pose};
}

TEST(Clearance, FollowsTheRunningGear) {
  Dict design = armed_hull(1);
  const auto spaces = *Clearance::running_space(design);
  // Left and right have the same number of spaces, with the left half first. The loops below rely
  // on that order.
  const std::size_t side = spaces.size() / 2;
  EXPECT_EQ(side, 3u + 2 + TrackWheels::roller_count(design.dict("running")) + 2);
  for (std::size_t i = 0; i < side; ++i) EXPECT_LT(spaces[i].center().x, 0);

  const External::Envelope envelope = Clearance::track_envelope(1, spaces);
  Box right;
  for (std::size_t i = side; i < spaces.size(); ++i) right.add(spaces[i]);
  EXPECT_EQ(envelope.span, right);
  for (const Vec3& end : envelope.ends)  // the end wheels, not the belt's runs
    EXPECT_TRUE(std::abs(end.z) > 1.5 && end.y > right.low.y + 0.2);

  // The left side, cut down to one wheel, is left with a single space, while the right keeps all
  // of its own.
  resize(design.array("wheels").array(0), 1);
  EXPECT_EQ(Clearance::running_space(design)->size(), side + 1);
  // On wheels instead of tracks, 4 axles with a wheel on either side give the 8 spaces.
  design.set("road", RoadLayout::quick(design.dict("hull"), 4));
  EXPECT_EQ(Clearance::running_space(design)->size(), 8u);
}

TEST(Clearance, PushesSidePlatesOutward) {
  const Dict design = armed_hull(1);
  const Hung near = hung(design, {1.2, -0.6, 0.3});
  const auto notes = [&](const Transform& pose) {
    return lines(Clearance::warnings(design, near.plate, pose, *External::layout(near.plate)));
  };
  EXPECT_EQ(notes(near.pose), "侵入行走机构的运动空间。可外移、抬高、缩短或切出局部缺口。\n");
  // Only x may change, away from the hull; height and length position are the user's choice.
  const Vec3 free = Clearance::separate_running(design, near.plate, near.pose);
  EXPECT_GT(free.x, near.pose.origin.x);
  EXPECT_EQ(Vec2(free.y, free.z), Vec2(-0.6, 0.3));
  EXPECT_EQ(notes({near.pose.basis, free}), "");
  // A plate that is already clear stays exactly where it is and isn't drawn back in.
  EXPECT_EQ(Clearance::separate_running(design, near.plate, {near.pose.basis, free + RIGHT}), free + RIGHT);

  // A plate that doesn't face straight to the side is not pushed at all, even from a place that is
  // in the way.
  const Transform slanting{Hull::face_basis({0.6, 0.8, 0}), near.pose.origin};
  EXPECT_EQ(Clearance::separate_running(design, near.plate, slanting), near.pose.origin);
}

TEST(Clearance, KeepsRoomForEquipment) {
  const Dict design = armed_hull(1);
  design.array("modules").push(Design::module_at(ModuleKind::RADIATOR, {0.3, 0, 1.8}));
  const Vec3 turret = WeaponLayout::host_pose(design, 1).origin;
  const auto notes = [&](const Vec3& at, int host) {
    Dict plate = hung(design, {1.2, 0.5, 0}).plate;
    // The host decides what counts as an obstacle. At the same spot a plate on the hull (0) blocks
    // the turret's turning, while one on the turret (1) turns along with it.
    plate.dict("mount").set("turret_id", double(host));
    return lines(Clearance::warnings(design, plate, {Hull::face_basis(UP), at}, *External::layout(plate)));
  };
  const Vec3 beside = turret + Vec3(1.1, 0.3, 0.4);
  EXPECT_EQ(notes(beside, 0), "可能遮挡炮塔回转空间。请微调安装位置。\n");
  EXPECT_EQ(notes(beside, 1), "");
  EXPECT_EQ(notes({0.3, WeaponLayout::roof(design) + 0.1, 1.9}, 1),
            "可能遮挡散热口及上方空气间隙。请微调安装位置。\n");
  // The point is given in the gun's own space, 2.2 forward and 0.2 up, so it follows the gun
  // wherever the design puts it.
  const Vec3 muzzle = WeaponLayout::gun_pose(design, WeaponLayout::gun(design, 2)) * Vec3(0, 0.2, -2.2);
  EXPECT_EQ(notes(muzzle, 1), "可能遮挡武器俯仰空间。请微调安装位置。\n");
}

TEST(Clearance, AcceptsANotchRoundEquipment) {
  const Dict design = armed_hull(1);
  design.array("modules").push(Design::module_at(ModuleKind::RADIATOR, {0.3, 0, 1.8}));
  const Transform pose{Hull::face_basis(UP), {0.3, WeaponLayout::roof(design) + 0.1, 1.8}};
  const auto notes = [&](const std::vector<Vec2>& outline) {
    Dict plate = hung(design, {1.2, 0.5, 0}).plate;
    // Mounted on the turret, so that the warning about the turret's turning space stays out and
    // the radiator alone is tested.
    plate.dict("mount").set("turret_id", 1.0);
    plate.merge({{"shape", 3.0}, {"vertices", Hull::encoded(outline)}, {"width", 2.1}, {"height", 2.1}});
    return lines(Clearance::warnings(design, plate, pose, *External::layout(plate)));
  };
  const std::vector<Vec2> whole{{-0.5, -0.47}, {0.5, -0.5}, {0.5, 0.5}, {-0.5, 0.47}};
  std::vector<Vec2> notched = whole;
  // The four points go into the right edge and cut a channel from x = 0.5 to -0.41, between y =
  // -0.37 and 0.37. What remains is a C with a strip of 0.09 on the left. A test by the plate's
  // bounding box would still complain.
  notched.insert(notched.begin() + 2, {{0.5, -0.37}, {-0.41, -0.37}, {-0.41, 0.37}, {0.5, 0.37}});
  EXPECT_EQ(notes(whole), "可能遮挡散热口及上方空气间隙。请微调安装位置。\n");
  EXPECT_EQ(notes(notched), "");
}

TEST(Clearance, WrapsFullLengthPlates) {
  const Dict design = armed_hull(1);
  const Hung side = hung(design, {1.6, -0.3, 0}, 7);
  const auto layout = Clearance::external_layout(design, side.plate, side.pose);
  EXPECT_FALSE(layout->clearance_pieces.empty());
  // Without a side the same plate at the same place gets no pieces to wrap round the running gear.
  side.plate.dict("external").set("side", 0.0);
  EXPECT_TRUE(Clearance::external_layout(design, side.plate, side.pose)->clearance_pieces.empty());
}

TEST(Clearance, TestsCornersAsTheirWings) {
  Dict design = armed_hull(1);
  const Hung cage = hung(design, {1.25, -0.6, 0}, 5);
  // Copied first, since the corner would otherwise be added to the cage's own plate.
  Dict corner = cage.plate.copy();
  corner.set("corner", Dict{{"return_width", 0.8}, {"along", 1}, {"across", 1}, {"turn", 30.0}});
  const auto notes = Clearance::warnings(design, corner, cage.pose, *External::layout(corner));
  // Both hits give the same text, which is reported once.
  EXPECT_EQ(notes.size(), 1u);  // both wings reach into the track
}

TEST(Clearance, KeepsCompositesOffWhatMoves) {
  const Dict design = sample_tank();
  const auto frames = *Plate::frames(design, true);
  const auto notes = [&](const Dict& part) {
    // The part goes into the shared design and stays there, so later calls also have the earlier
    // modules around them.
    WeaponLayout::insert(design, "armor", part);
    return lines(Clearance::composite_warnings(design, part, *Composite::layout(design, part)));
  };
  EXPECT_EQ(notes(composite_module(spot_near(frames, {0, 0.3, -4}, 0, 4), 1, 0.3)), "");
  const Dict spaced = composite_module(spot_near(frames, {4, -0.6, 0.2}, 0, 3), 1, 0.4);
  spaced.dict("composite").set("gap", 0.3);
  // Only the beginning is compared, as other notes may follow for the same module.
  const std::string low = notes(spaced);
  EXPECT_TRUE(low.starts_with("侵入轮胎、履带或悬挂运动空间。")) << low;

  // On the floor, where the engine hangs a little low.
  Dict engine = design.array("modules").dict(6);
  // The dictionary is the design's own, so this lowers the engine in the vehicle itself by 0.02,
  // towards the module on the floor.
  engine.set("p", numbers(engine.vec3("p") - UP * 0.02));
  const std::string inner = notes(composite_module(spot_near(frames, engine.vec3("p"), 0, 1), 1, 1, true));
  EXPECT_TRUE(inner.find("侵入发动机空间。") != std::string::npos) << inner;
}

}  // namespace
}  // namespace tess
