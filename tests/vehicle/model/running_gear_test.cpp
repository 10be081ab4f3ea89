/*
 * Checks the running gear from its stored records to the laid belt: belt formulas and link files,
 * where new road wheels go, the models and arrangements of the wheels, and the layout made from
 * them. Several tests start from tracked() and then change the design through its Dicts. These are
 * handles onto the design's own data, so a record fetched earlier shows later changes, and only
 * copy() detaches it.
 */
#include <gtest/gtest.h>

#include "kernels/track.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/track_wheel_catalog.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/model/running/tracks_art.hpp"
#include "vehicle/running/running_layout.hpp"
#include "vehicle/running/track_wheels.hpp"
#include "vehicle/running/wheels.hpp"

namespace tess {
namespace {

using TrackWheels::Arrangement;
using TrackWheels::Role;
using TrackWheels::Scope;

// Both sides with a track and so many wheels.
Dict tracked(int wheels) {
  Dict design = Design::blank();
  for (const int side : {0, 1}) {
    design.array("tracks").set(side, true);
    for (int i = 0; i < wheels; ++i) Design::add_wheel(design, side);
  }
  return design;
}

TEST(Tracks, FollowTheBeltsThickness) {
  EXPECT_NEAR(Tracks::pitch_radius(0.045), 0.0204, 1e-12);
  EXPECT_NEAR(Tracks::ground_clearance(0.045), 0.0483, 1e-12);
  EXPECT_NEAR(Tracks::mass_kg(10, 0.5, 0.045, 3), 10 * 0.5 * 0.045 * 4380 * 1.28, 1e-9);
  // A stored length of 0 stands for the style's own, 0.184 for style 3, while a positive one is
  // used as it is.
  EXPECT_EQ(Tracks::shoe_length({{"track_style", 3.0}, {"shoe_length", 0.0}}), 0.184);
  EXPECT_EQ(Tracks::shoe_length({{"track_style", 3.0}, {"shoe_length", 0.2}}), 0.2);
}

TEST(Tracks, HaveLinksForEveryArrangement) {
  EXPECT_TRUE(TracksArt::shoe_file(3, Arrangement::OVERLAPPING).ends_with("/heavy-overlap.glb"));
  // Style 2 uses its plain link file even where the wheels overlap.
  EXPECT_TRUE(TracksArt::shoe_file(2, Arrangement::OVERLAPPING).ends_with("/rubber.glb"));
  EXPECT_TRUE(TracksArt::shoe_file(0, Arrangement::INTERLEAVED).ends_with("/steel-interleaved.glb"));
  const Box far = TracksArt::distant_shoe(2)->bounds();
  EXPECT_NEAR(far.low.y, -0.32, 1e-9);
  EXPECT_NEAR(far.high.y, 0.62, 1e-9);
}

TEST(Wheels, GoIntoTheWidestGap) {
  Dict design = tracked(0);
  // Each wheel goes to the middle of a widest gap. The middles at ±0.245 put the ends at ±0.49, so
  // the last gap runs from -0.49 to -0.24, and its middle -0.365 rounds up to -0.36.
  for (const double z : {0.0, -0.24, 0.25, -0.36}) {  // −0.245 and 0.245 round up
    ASSERT_TRUE(Design::add_wheel(design, 1));
    EXPECT_NEAR(design.array("wheels").array(1).dict(design.array("wheels").array(1).size() - 1).real("z"), z,
                1e-12);
  }
  // Adds wheels until the side is full and add_wheel refuses.
  while (Design::add_wheel(design, 1)) {
  }
  EXPECT_EQ(design.array("wheels").array(1).size(), 12u);
  // A blank design stores no end wheels, so this model came along with the road wheels.
  EXPECT_EQ(TrackWheels::fixed_record(design.dict("running"), 1, Role::DRIVE).text("model"), "DS06");

  const Vec3 anchor = Design::wheel_anchor(design, 0, {{"z", 0.1}, {"y", 0.02}, {"x_trim", 0.1}});
  EXPECT_NEAR(anchor.x, -1.49, 1e-12);
  EXPECT_NEAR(anchor.y, -0.74 + 0.27 + 0.02, 1e-12);
  // Stored z is a share of a length and not metres: 0.1 becomes 0.565 m. Side 0 is the left one,
  // hence the negative x above.
  EXPECT_NEAR(anchor.z, 0.565, 1e-12);
  EXPECT_EQ(Design::wheel_rest(design, {{"rest_trim", -0.4}}), 0.07);
}

TEST(TrackWheels, ReadWithoutStoring) {
  Dict running = Design::blank().dict("running");
  EXPECT_TRUE(TrackWheels::fixed_record(running, 1, Role::ROLLER, 3).empty());
  EXPECT_FALSE(running.has("end_wheels"));
  EXPECT_NEAR(TrackWheels::road_width(running, {{"style", 1.0}}), 0.276, 1e-12);
  EXPECT_NEAR(TrackWheels::fixed_width(running, {}), 0.3312, 1e-12);
  // The last argument stores a missing record in running. Without it, as above, the caller gets an
  // empty one and running stays as it was.
  TrackWheels::fixed_record(running, 0, Role::DRIVE, 0, true).set("radius", 0.45);
  EXPECT_NEAR(TrackWheels::drive_radius(running), 0.44, 1e-12);
}

TEST(TrackWheels, InstallDefaultModels) {
  Dict design = tracked(3);
  Dict running = design.dict("running");
  Dict roller = TrackWheels::fixed_record(running, 0, Role::ROLLER, 2);
  EXPECT_FALSE(roller.has("model"));
  roller.merge({{"gap", 0.4}, {"radius", 0.2}});
  TrackWheels::set_roller_count(design, 4);
  // Raising the count fills in the missing model and drops the gap, but keeps the radius that was
  // already chosen. The roller fetched before the call shows this because it is the stored record
  // itself.
  EXPECT_EQ(roller, (Dict{{"radius", 0.2}, {"model", "RR04"}}));
  const Dict before = running.copy();
  TrackWheels::set_roller_count(design, 1);
  // Lowering the count leaves the records of the surplus rollers stored.
  EXPECT_EQ(running["end_wheels"], before["end_wheels"]);
  TrackWheels::clear_side(running, 0);
  // The record is emptied in place, so the old handle sees it too, and the other side keeps its
  // wheels.
  EXPECT_TRUE(roller.empty());
  EXPECT_FALSE(TrackWheels::fixed_record(running, 1, Role::IDLER).empty());
}

TEST(TrackWheels, ArrangeTheRoadWheels) {
  Dict design = tracked(3);
  const auto wheel = [&](int order) {  // they were added middle, front, rear
    return design.array("wheels").array(0).dict(std::array{1, 0, 2}[order]);
  };
  TrackWheels::set_arrangement(design, 0, Arrangement::OVERLAPPING);
  // Neighbours move to opposite sides of the belt's middle by the same distance, so that they can
  // overlap.
  EXPECT_NEAR(wheel(0).real("x_trim"), 0.1127, 1e-12);
  EXPECT_NEAR(wheel(1).real("x_trim"), -0.1127, 1e-12);
  EXPECT_NEAR(wheel(1).real("width"), 0.1472, 1e-12);
  TrackWheels::set_arrangement(design, 0, Arrangement::INTERLEAVED);
  EXPECT_TRUE(TrackWheels::paired(wheel(0)));
  EXPECT_FALSE(TrackWheels::paired(wheel(1)));
  EXPECT_NEAR(wheel(2).real("width"), 0.4232, 1e-12);
  // The offset from the arrangement before must be undone, or the wheel would stay beside the
  // middle.
  EXPECT_EQ(wheel(2).real("x_trim"), 0);
  EXPECT_EQ(TrackWheels::arrangement(design.dict("running"), 0), Arrangement::INTERLEAVED);
  EXPECT_EQ(TrackWheels::arrangement(design.dict("running"), 1), Arrangement::FOLLOW_WHEELS);

  // One span for each disc across the wheel's width. The first ends 0.06 short of the middle,
  // which leaves the gap between the discs. A disc layout in the record overrules the model's.
  const auto spans = TrackWheels::wheel_spans(0, 0.4, {{"model", "RW07"}});
  ASSERT_EQ(spans.size(), 2u);
  EXPECT_NEAR(spans[0].y, -0.06, 1e-12);
  EXPECT_EQ(TrackWheels::wheel_spans(0, 0.4, {{"model", "RW07"}, {"disc_layout", "single"}}).size(), 1u);
}

TEST(TrackWheels, SwapModels) {
  Dict design = tracked(2);
  const TrackWheels::WheelPick sprocket{.role = Role::DRIVE, .side = 1}, front{.slot = 1, .peer = -1};
  // Returns how many records changed: one on each side, and none the second time, since both
  // already have the model.
  EXPECT_EQ(TrackWheels::apply_model(design, sprocket, Scope::VEHICLE, "DS01", true), 2);
  EXPECT_EQ(TrackWheels::apply_model(design, sprocket, Scope::VEHICLE, "DS01", true), 0);
  EXPECT_EQ(TrackWheels::fixed_record(design.dict("running"), 0, Role::DRIVE).real("width"), 0.44);
  // With a peer of -1 there is no wheel to mirror to, so only the picked one changes.
  EXPECT_EQ(TrackWheels::apply_model(design, front, Scope::MIRROR, "RW01", false), 1);
  // An empty name takes the model out of the records, here of both wheels on the side.
  EXPECT_EQ(TrackWheels::apply_model(design, front, Scope::SIDE, "", false), 2);
  EXPECT_FALSE(design.array("wheels").array(0).dict(0).has("model"));
  design.array("tracks").set(0, false);
  // Side 0 has lost its track, so VEHICLE reaches the sprocket of side 1 alone.
  EXPECT_EQ(TrackWheels::apply_model(design, sprocket, Scope::VEHICLE, "", false), 1);
}

TEST(TrackWheels, RefuseBrokenRecords) {
  const auto running = [](const Dict& roller, int count = 6) {
    Array side;
    // The sixth record belongs to a roller, so it accepts RR01 and refuses the sprocket model
    // DS01.
    for (int i = 0; i < count; ++i) side.push(i == 5 ? roller : Dict());
    return Dict{{"end_wheels", Array{side, side}}};
  };
  EXPECT_TRUE(TrackWheels::valid_running({}));
  EXPECT_TRUE(TrackWheels::valid_running(running({{"radius", 0.28}, {"model", "RR01"}})));
  // In turn: a record too few, a roller too large, a sprocket's model on a roller, a disc layout
  // on a roller, an arrangement out of range, a fractional one, a number for a flag, and text for
  // a list.
  for (const Dict& broken : {running({}, 5), running({{"radius", 0.3}}), running({{"model", "DS01"}}),
                             running({{"disc_layout", "twin"}}), Dict{{"wheel_arrangement", Array{4.0, 0.0}}},
                             Dict{{"wheel_arrangement", Array{1.5, 0.0}}}, Dict{{"rear_drive", 1.0}},
                             Dict{{"end_wheels", "none"}}})
    EXPECT_FALSE(TrackWheels::valid_running(broken));
  EXPECT_FALSE(TrackWheels::valid_part({{"model", "RW99"}}, Role::ROAD));
  EXPECT_FALSE(TrackWheels::valid_part({{"width", 0.05}}, Role::ROAD));
}

TEST(RunningLayout, KeepsEndWheelsClearOfRoadWheels) {
  for (const bool rear_drive : {false, true}) {
    Dict design = tracked(5);
    Dict running = design.dict("running");
    // A sprocket this large takes up the room at its end, so the layout has to keep it off the
    // nearest road wheel, whether it sits in front or at the rear.
    running.merge(
        {{"end_gap", 0.35}, {"drive_lift", 0.05}, {"drive_radius", 0.68}, {"rear_drive", rear_drive}});
    const auto supports = RunningLayout::fixed_layout(design, 1);
    ASSERT_EQ(supports.size(), 4u);
    EXPECT_EQ(supports[0].name, "Drive sprocket");
    EXPECT_EQ(supports[0].point.z > 0, rear_drive);
    EXPECT_EQ(supports[1].point.z < 0, rear_drive);
    EXPECT_EQ(supports[3].slot, 1);
    EXPECT_EQ(supports[3].radius, 0.17);
    double nearest = INF;
    for (const Dict& wheel : records(design.array("wheels").array(1))) {
      const Vec3 center = Design::wheel_center(design, 1, wheel);
      // The distance of the centres less both radii is the gap between the rims. The smallest one
      // must come to 15 mm.
      nearest = std::min(nearest, distance(center, supports[0].point) - wheel.real("radius") - 0.68);
    }
    EXPECT_NEAR(nearest, 0.015, 1e-9);
  }
}

TEST(RunningLayout, LaysTheBeltRoundAllWheels) {
  const Dict design = tracked(5);
  const Kernels::BeltRoute route = RunningLayout::rest_route(design, 0);
  const auto supports = RunningLayout::fixed_layout(design, 0);
  // The two long runs between the end wheels. The half turns round both ends add 2 * PI * r, so
  // the limits below stand for radii of 0.4 and 0.45, with 1 m to spare for the way over the other
  // wheels.
  const double straight = 2 * distance(supports[0].point, supports[1].point);
  ASSERT_FALSE(route.lengths.empty());
  EXPECT_GT(route.lengths.back(), straight + PI * 0.8);
  EXPECT_LT(route.lengths.back(), straight + PI * 0.9 + 1);
}

}  // namespace
}  // namespace tess
