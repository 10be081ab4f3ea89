/*
 * Checks where reactive tiles can be mounted on a design, and how they rise, mirror and are found
 * by rays. ReactiveMounts derives frames from the hull and the armour parts in the design; fit
 * then seats a tile on one frame, and the stored mount leads back to that frame. The TileMounts
 * fixture grows the design part by part. Frames are a snapshot, so they have to be taken anew
 * after each change to the armour.
 */
#include "vehicle/outside/reactive_mounts.hpp"

#include <gtest/gtest.h>

#include "vehicle/design/record.hpp"
#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

// Its counterpart across the middle is face 2, which the mirror test relies on.
constexpr int SIDE = 3;

// Parts go into the shared design, while bare and frames hold the latest results of hull_face and
// on. Pointers and references taken from them lead into those results, so use them before the same
// helper replaces its result.
class TileMounts : public testing::Test {
 protected:
  const MountFrame& hull_face(int face) {
    bare = Plate::frames(design, true);
    return *std::ranges::find(*bare, face, &MountFrame::face);
  }
  // Hangs a part 0.3 m off the side and numbers it.
  int hang(Dict plate) {
    const MountFrame& side = hull_face(SIDE);
    const Vec3 center = side.to_vehicle(side.rect.center());
    External::install(plate, side, center, {side.basis, center + side.basis[2] * 0.3});
    return WeaponLayout::insert(design, "armor", plate);
  }
  // Places a composite module on the side face with the given gap and returns its id. The gap is
  // set before attaching, so the module is already complete when it is mounted.
  int line(const Dict& scheme, double gap = 0) {
    Dict module = Composite::make(scheme, 0, false, true);
    module.dict("composite").set("gap", gap);
    const MountFrame& side = hull_face(SIDE);
    Plate::attach(module, side, side.to_vehicle(side.rect.center()), true, 0);
    return WeaponLayout::insert(design, "armor", module);
  }
  // Renews frames from the current design first, then keeps those whose support is the given part.
  // An empty result means that the part carries no tiles.
  std::vector<const MountFrame*> on(int part) {
    frames = ReactiveMounts::frames(design);
    std::vector<const MountFrame*> carried;
    for (const MountFrame& frame : *frames)
      if (frame.support_id == part) carried.push_back(&frame);
    return carried;
  }

  Dict design{{"hull", sample_hull()}, {"armor", Array()}, {"next_station_id", 1}};
  Shared<MountFrames> bare, frames;
};

TEST_F(TileMounts, StandOnSolidPlates) {
  const int steel = hang(External::fresh(0)), rubber = hang(External::fresh(3)),
            grille = hang(External::fresh(5));
  ASSERT_EQ(on(steel).size(), 1u);
  const MountFrame& plate = *on(steel)[0];
  EXPECT_EQ(plate.armor_mm, 12);
  EXPECT_EQ(plate.carrier_key, "external_armor:" + std::to_string(steel));
  // The plate's middle hangs 0.3 off the hull, and half of its 12 mm adds 0.006 to reach the outer
  // surface.
  EXPECT_NEAR(plate.plane_z, hull_face(SIDE).plane_z + 0.3 + 0.006, 1e-9);
  const MountFrame& soft = *on(rubber).at(0);
  // Rubber gives no backing of its own, so the frame reports the armour of the hull behind it.
  EXPECT_EQ(soft.armor_mm, hull_face(SIDE).armor_mm);
  EXPECT_TRUE(soft.shell_backing);
  EXPECT_TRUE(on(grille).empty());

  // A tile follows its carrier, and is lost with it.
  const MountFrame& seat = *on(steel)[0];
  const Dict tile = ReactiveMounts::fit(0, seat, seat.to_vehicle(seat.rect.center()), *frames);
  EXPECT_EQ(Plate::frame_for(*frames, tile.dict("mount")), &seat);
  // The old frames are still held, so only the newly derived set shows that the carrier has gone.
  design.array("armor").clear();
  EXPECT_FALSE(Plate::frame_for(*ReactiveMounts::frames(design), tile.dict("mount")));
}

TEST_F(TileMounts, StandOnCompositeCells) {
  const int module = line(Materials::presets()[1], 0.1);
  const auto cells = on(module);
  ASSERT_EQ(cells.size(), 1u);
  EXPECT_EQ(cells[0]->armor_mm, 8);  // its shell
  EXPECT_EQ(cells[0]->face, SIDE);
  // Counted from the hull face, the frame lies 0.1 + 0.0025 + 0.094 = 0.1965 out, where 0.1 is the
  // gap set above.
  EXPECT_NEAR(cells[0]->plane_z, hull_face(SIDE).plane_z + 0.1 + 0.0025 + 0.094, 1e-6);
}

TEST_F(TileMounts, RiseOverWhatLiesUnderTheirEdges) {
  frames = ReactiveMounts::frames(design);
  const MountFrame& side = *std::ranges::find(*frames, SIDE, &MountFrame::face);
  const Vec3 center = side.to_vehicle(side.rect.center());
  const auto lift = [&](const MountFrames& surfaces) {
    return ReactiveMounts::fit(1, side, center, surfaces, 15).dict("mount").real("gap");
  };
  // On a flat face the tile keeps a gap of 5 mm, the base for the two step cases.
  EXPECT_NEAR(lift(*frames), 0.005, 1e-9);

  // A second face 30 mm higher: under a corner it lifts the tile, under the middle it does not.
  const auto with_step = [&](const Vec2& at) {
    MountFrames stepped = *frames;
    MountFrame step = side;
    step.plane_z += 0.03;
    // The step is a patch 40 mm square. Its rect and polygon are replaced together, or they would
    // describe different surfaces.
    step.rect = Rect{side.rect.center() + at - Vec2(0.02), side.rect.center() + at + Vec2(0.02)};
    step.polygon = {step.rect.low,
                    {step.rect.high.x, step.rect.low.y},
                    step.rect.high,
                    {step.rect.low.x, step.rect.high.y}};
    stepped.push_back(step);
    return stepped;
  };
  const double turn = radians(15);
  // Shares of 0.46 and 0.45 lie just inside the tile's corner at 0.5. The point is then turned by
  // the same 15 degrees as the tile, so that the patch comes under the turned corner.
  const Vec2 corner = Vec2(0.46, 0.45) * Vec2(ERA::MODELS[1].size);
  const Vec2 turned{corner.x * std::cos(turn) - corner.y * std::sin(turn),
                    corner.x * std::sin(turn) + corner.y * std::cos(turn)};
  // The 30 mm step adds to the usual 5 mm, giving 0.035.
  EXPECT_NEAR(lift(with_step(turned)), 0.035, 1e-9);
  EXPECT_NEAR(lift(with_step({0, 0})), 0.005, 1e-9);
}

TEST_F(TileMounts, AreMetByRaysFromOutside) {
  frames = ReactiveMounts::frames(design);
  const MountFrame& floor = *std::ranges::find(*frames, 1, &MountFrame::face);
  const Vec3 below = floor.to_vehicle(floor.rect.center()) - UP;
  // A ray coming up from below misses the floor unless underside is set. The start is 1 m beneath
  // it, so a range of 0.9 falls short.
  EXPECT_FALSE(ReactiveMounts::cast(*frames, below, UP, 5));
  const auto hit = ReactiveMounts::cast(*frames, below, UP, 5, {.underside = true});
  ASSERT_TRUE(hit);
  EXPECT_NEAR(hit->distance, 1, 1e-9);
  EXPECT_FALSE(ReactiveMounts::cast(*frames, below, UP, 0.9, {.underside = true}));
  EXPECT_FALSE(ReactiveMounts::cast(*frames, below, UP, 5, {.support = 4, .underside = true}));
}

TEST_F(TileMounts, Mirror) {
  const int plate = hang(External::fresh(0));
  const MountFrame& seat = *on(plate)[0];
  const MountFrame& side = *std::ranges::find(*frames, SIDE, &MountFrame::face);
  const auto mirror = [&](const Dict& tile) {
    Dict copy = tile.copy();
    ReactiveMounts::reflect(tile, copy, *frames, 0);
    const Transform here = Plate::pose(tile, *frames), there = Plate::pose(copy, *frames);
    EXPECT_LT(distance(mirrored(here.origin), there.origin), 1e-9);
    // A reflected x axis would be (-x, y, z). Negating it gives (x, -y, -z), which lets the copy
    // remain a rotation instead of becoming a mirror image.
    EXPECT_LT(distance(here.basis[0] * Vec3(1, -1, -1), there.basis[0]), 1e-9);
    return copy.dict("mount");
  };
  const Dict on_hull = ReactiveMounts::fit(0, side, side.to_vehicle(side.rect.center()), *frames, 20);
  EXPECT_EQ(mirror(on_hull).whole("face"), 2);
  // There is no plate on the other side, and the hull is too far behind it.
  const Dict on_plate = ReactiveMounts::fit(0, seat, seat.to_vehicle(seat.rect.center()), *frames);
  EXPECT_TRUE(mirror(on_plate).flag("free"));

  const Dict loose =
      ReactiveMounts::position_free(ERA::new_part(1), 0, pose_at({1, 0.5, 0.3}, {10, 20, 30}), 6);
  // The gun is kept when the copy stays on turret 0, but its number becomes 0 when the copy goes
  // to turret 2.
  EXPECT_EQ(mirror(loose).whole("gun_id"), 6);
  Dict elsewhere = loose.copy();
  ReactiveMounts::reflect(loose, elsewhere, *frames, 2);
  EXPECT_EQ(elsewhere.dict("mount"),
            (Dict{{"host", "turret"}, {"turret_id", 2}, {"free", true}, {"gun_id", 0}}));
}

}  // namespace
}  // namespace tess
