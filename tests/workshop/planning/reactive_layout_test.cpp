/*
 * Lays tiles on a sample tank and checks where they end up. A test takes the design's mounting
 * surfaces, picks an Area from them by face group or by a click, and hands it to plan(), which
 * returns the placed parts together with what is missing, thin or left out. The design is read
 * again on each call, so hatches and armor inserted between two calls change the next plan
 * although the surfaces stay the same. Dict and Array act as handles: a const Dict can still have
 * its contents changed, hence the copies wherever the original is needed later.
 */
#include "workshop/planning/reactive_layout.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/design/checks.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/kit/battle_tank.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "workshop/planning/protection_layout.hpp"
#include "workshop/planning/snap.hpp"

namespace tess {
namespace {

using namespace ReactiveLayout;

Surfaces surfaces_of(const Dict& design) {
  return context(ReactiveMounts::frames(design));
}

// Host 0 is the hull and 1 the turret. A host that doesn't exist gives an empty area.
Area side_of(const Surfaces& surfaces, FaceGroup group, int host = 0) {
  return area(surfaces.of(host), group);
}

// Compares each tile with those before it, so a pair counts once and three tiles in one place give
// 3. Snap::overlaps lets boxes intrude a little, so 0 means no pair goes deeper than that
// tolerance.
int overlapping(const std::vector<Dict>& tiles, const MountFrames& frames) {
  std::vector<Box> boxes;
  int count = 0;
  for (const Dict& tile : tiles) {
    const Box box = ReactiveMounts::bounds(tile, Plate::pose(tile, frames));
    for (const Box& other : boxes) count += Snap::overlaps(box, other);
    boxes.push_back(box);
  }
  return count;
}

TEST(ReactiveLayout, FillsAreas) {
  const Dict design = sample_tank(1);
  const Surfaces surfaces = surfaces_of(design);
  const Area left = side_of(surfaces, LEFT_SIDE), front = side_of(surfaces, FRONT, 1);
  ASSERT_FALSE(left.empty() || front.empty());
  EXPECT_TRUE(side_of(surfaces, LEFT_SIDE, 77).empty());

  // The settings not named here keep their defaults, among them the tile model: the mass check
  // below holds because that default is model 0.
  FillSettings settings{.gap = 0.02};
  const FillPlan whole = plan({&left, 1}, design, surfaces, settings);
  EXPECT_GT(whole.parts.size(), 20u);
  EXPECT_NEAR(whole.mass, whole.parts.size() * ERA::MODELS[0].mass, 1e-6);
  EXPECT_EQ(overlapping(whole.parts, *surfaces.all), 0);

  settings.portion = {0.5, 0.001};  // never less than a tile
  // A share of 0.001 is far less than one tile high, yet a full row must remain. Places that got
  // no tile are in missing, so both lists together give the length of the row. Equal heights show
  // that it is a single row.
  const FillPlan row = plan({&left, 1}, design, surfaces, settings);
  EXPECT_GT(row.parts.size() + row.missing.size(), 3u);
  for (const Dict& tile : row.parts) EXPECT_NEAR(tile.vec3("p").y, row.parts[0].vec3("p").y, 0.02);
  settings.portion = {1, 1};

  // One side is repeated on the other; a field that is its own image stays as it is.
  settings.mirror = true;
  // Apart from the mirror these are the settings of the first plan, the portion being back at 1,
  // so the count must be exactly twice as large.
  const FillPlan both = plan({&left, 1}, design, surfaces, settings);
  EXPECT_EQ(both.parts.size(), 2 * whole.parts.size());
  // The turret front spans both sides of the middle. Mirroring it must not lay a second set of
  // tiles over the first, so the number is the same with and without the mirror.
  const std::size_t turret = plan({&front, 1}, design, surfaces, settings).parts.size();
  settings.mirror = false;
  EXPECT_EQ(plan({&front, 1}, design, surfaces, settings).parts.size(), turret);

  // Copies go into the design, which leaves both.parts as it was planned for the loop further
  // down.
  for (const Dict& tile : both.parts) WeaponLayout::insert(design, "armor", tile.copy());
  // An empty result means that the design can't be loaded. Decoding gets a copy so that the design
  // itself stays as it is.
  EXPECT_FALSE(Design::decode(design.copy()).empty());
  const auto shares = coverage(design.array("armor"), *surfaces.all, 1);
  EXPECT_EQ(shares[0], 0);
  EXPECT_GT(shares[1], 30);
  EXPECT_EQ(shares[3], 0);
  EXPECT_EQ(coverage(design.array("armor"), *surfaces.all, 0)[2], -1);

  // No more than can be loaded again.
  while (design.array("armor").size() < MAX_PARTS - 5) design.array("armor").push(both.parts[0]);
  // Armor already in the design counts against MAX_PARTS. With MAX_PARTS - 5 entries there is room
  // for 5 more, though the same area and settings gave over 20 at first.
  EXPECT_EQ(plan({&left, 1}, design, surfaces, settings).parts.size(), 5u);
}

TEST(ReactiveLayout, WrapsCorners) {
  const Dict design = sample_tank(1);
  const Surfaces surfaces = surfaces_of(design);
  // Acts as a click would: a ray from a point outside towards the middle of the tank. The front
  // lies at negative z and the right side at positive x, so the starting point decides which face
  // is met first. A miss gives an empty area.
  const auto pick = [&](const Vec3& from) {
    const auto hit = ReactiveMounts::cast(*surfaces.all, from, normalized(Vec3(0, 0.1, 0) - from), 10);
    return hit ? from_click(surfaces, *hit) : Area();
  };
  Area front = pick({0.3, 0.6, -5}), side = pick({5, 0.1, -1.2});
  ASSERT_EQ(front.group, FRONT);
  ASSERT_EQ(side.group, RIGHT_SIDE);
  // The edge has one point on each area, a and b, which may lie slightly apart. There is none
  // between an area and itself, nor between the two opposite sides.
  const auto edge = shared_edge(front, side);
  ASSERT_TRUE(edge);
  EXPECT_LT(distance(edge->a, edge->b), 0.028);
  EXPECT_FALSE(shared_edge(front, front));
  EXPECT_FALSE(shared_edge(side_of(surfaces, LEFT_SIDE), side_of(surfaces, RIGHT_SIDE)));

  // Each area starts from its own point on the edge, and both run along the same seam, so that the
  // tiles meet at the corner. This has to be set before the array below, which copies the areas.
  front.anchor = edge->a;
  side.anchor = edge->b;
  front.seam = side.seam = edge->to - edge->from;
  const std::array areas{front, side};
  const FillPlan wrapped = plan(areas, design, surfaces, {.gap = 0.02, .portion = {0.5, 0.5}});
  // Index 0 counts the tiles on the front, index 1 those on the right side. Both must get some, or
  // the plan didn't go round the corner.
  int hosts[2]{};
  for (const Dict& tile : wrapped.parts)
    ++hosts[group_of(int(tile.dict("mount").whole("face"))) == RIGHT_SIDE];
  EXPECT_TRUE(hosts[0] > 0 && hosts[1] > 0);
  EXPECT_EQ(overlapping(wrapped.parts, *surfaces.all), 0);
}

TEST(ReactiveLayout, CoversSkirtsAndTheHullBehindThem) {
  const Dict design = sample_tank(1);
  Dict settings = External::group_defaults(0);
  settings.set("auto_clearance", false);
  // The skirts go on before the surfaces are taken, because the search below needs their frames.
  // Those have a support_id above 0, the hull's own have 0; face 3 is the right side.
  ProtectionLayout::install_group(design, settings, ProtectionLayout::plan(design, settings, false).parts,
                                  false);
  const Surfaces surfaces = surfaces_of(design);
  const auto first = std::ranges::find_if(
      *surfaces.all, [](const MountFrame& frame) { return frame.support_id > 0 && frame.face == 3; });
  ASSERT_NE(first, surfaces.all->end());
  // Stands in for a ray: a hit is a frame and a point on it in vehicle coordinates, here the
  // middle of the face.
  const Area skirt = from_click(surfaces, {&*first, first->to_vehicle(first->rect.center())});
  EXPECT_EQ(skirt.faces.size(), 1u);
  // The two join although they are parallel, unlike two faces of the hull.
  const auto behind = std::ranges::find_if(
      *surfaces.all, [](const MountFrame& frame) { return frame.support_id == 0 && frame.face == 3; });
  EXPECT_TRUE(
      shared_edge(skirt, from_click(surfaces, {&*behind, behind->to_vehicle(behind->rect.center())})));
  const FillPlan tiles = plan({&skirt, 1}, design, surfaces, {});
  ASSERT_FALSE(tiles.parts.empty());
  // The tiles must hang on the skirt that was clicked and not on the hull behind it.
  for (const Dict& tile : tiles.parts) EXPECT_EQ(tile.dict("mount").whole("support_id"), first->support_id);
  EXPECT_EQ(tiles.thin, int(tiles.parts.size()));  // 12 mm of steel
}

TEST(ReactiveLayout, LeavesHatchesFree) {
  const Dict design = sample_tank(1);
  const Surfaces surfaces = surfaces_of(design);
  const Area front = side_of(surfaces, FRONT);
  // Planned without a hatch, as the measure for what the hatch costs.
  const std::vector<Dict> before = plan({&front, 1}, design, surfaces, {.gap = 0.02}).parts;
  const MountFrame& glacis = front.faces[0];
  Dict hatch = Hatch::defaults("hatch_rectangular");
  hatch.merge({{"width", 0.6},
               {"length", 0.6},
               {"p", numbers(glacis.to_vehicle(glacis.rect.center()))},
               {"normal", numbers(glacis.basis[2])}});
  WeaponLayout::insert(design, "hatches", hatch);
  // Makes sure that the hatch is really built. Otherwise the plan would have nothing to avoid.
  ASSERT_EQ(Hatch::layouts(design, 0)->size(), 1u);

  const FillPlan with = plan({&front, 1}, design, surfaces, {.gap = 0.02});
  const auto left_out = with.issues.find("避让舱门");
  ASSERT_NE(left_out, with.issues.end());
  // Tiles in the way are dropped one for one and the others don't move up, so placed and dropped
  // tiles add up to the plan without a hatch.
  EXPECT_EQ(with.parts.size() + left_out->second, before.size());

  // Those that lie there already are named, each once.
  const auto covering = [&](const std::vector<Dict>& tiles) {
    Dict clad = design.copy();
    for (const Dict& tile : tiles) WeaponLayout::insert(clad, "armor", tile.copy());
    const Issues issues = Compiler::compile(clad, {.draft_report = true}).warnings;
    return std::ranges::count_if(
        issues, [](const Issue& issue) { return issue.text.find("压住舱门") != issue.text.npos; });
  };
  EXPECT_EQ(covering(with.parts), 0);
  EXPECT_EQ(covering(before), left_out->second);
}

TEST(ReactiveLayout, RepeatsTilesInARow) {
  const Dict design = sample_tank(1);
  const Surfaces surfaces = surfaces_of(design);
  const MountFrames& frames = *surfaces.all;
  const MountSpot spot = spot_near(frames, {3, 0.4, 0}, 0, 3);
  const Dict tile = ReactiveMounts::fit(0, *spot.frame, spot.point, frames);
  const Array turrets = design.array("turrets");
  // The distance from one tile to the next: its width and the gap.
  const double width = tile.real("width") + 0.03;
  const Vec3 start = Plate::pose(tile, frames).origin;

  EXPECT_TRUE(repeat_line(tile, frames, 0, 0.03, TO_RIGHT, true, turrets).empty());
  // The first three are the row, the last three their mirror images in the same order, so row[i +
  // 3] belongs to row[i]. The original tile isn't among them: row[0] is already one step away,
  // row[2] three.
  const auto row = repeat_line(tile, frames, 3, 0.03, TO_LEFT, true, turrets);
  ASSERT_EQ(row.size(), 6u);
  for (int i = 0; i < 3; ++i) {
    const Vec3 at = Plate::pose(row[i], frames).origin;
    EXPECT_NEAR(distance(start, at), (i + 1) * width, 0.01);
    EXPECT_LT(distance(mirrored(at), Plate::pose(row[i + 3], frames).origin), 0.01);
  }
  // One may reach over the end of the hull and then stands free. Further ones would hang in the air.
  int free = 0;
  // Where the last tile falls relative to the end of the hull depends on the gap. Several are
  // tried, and at least one row must end in a free tile.
  for (const double gap : {0.0, 0.03, 0.06, 0.09, 0.12, 0.15}) {
    const auto long_row = repeat_line(tile, frames, 20, gap, TO_RIGHT, false, turrets);
    EXPECT_LT(long_row.size(), 20u);
    EXPECT_FALSE(long_row[0].dict("mount").flag("free"));
    free += long_row.back().dict("mount").flag("free");
  }
  EXPECT_GT(free, 0);
}

TEST(ReactiveLayout, NoticesChevronsInTheWay) {
  const Dict design = sample_tank(1);
  const MountFrames frames = *ReactiveMounts::frames(design);
  const int model = ERA::chevrons()[0].finish_kind;
  const MountSpot spot = spot_near(frames, {3, 0.4, 0}, 0, 3);
  Dict chevron =
      ReactiveMounts::snap(ERA::new_part(model, ERA::Layout::CHEVRON), *spot.frame, spot.point, frames);
  Dict tile = ReactiveMounts::fit(0, *spot.frame, spot.point, frames);
  // Chevron and tile share one spot, so they overlap unless the tile is exempt. The fourth
  // argument exempts a part by its id, the fifth by its pair; the third call passes id 0, so there
  // the pair alone must do it.
  tile.merge({{"id", 9.0}, {"pair", 100009.0}});
  const Array installed{tile};
  EXPECT_TRUE(chevron_overlap(chevron, installed, frames));
  EXPECT_FALSE(chevron_overlap(chevron, installed, frames, 9));
  EXPECT_FALSE(chevron_overlap(chevron, installed, frames, 0, 100009));
  const MountSpot away = spot_near(frames, {3, 0.1, 2}, 0, 3);
  // Moves the chevron itself, so the returned value isn't needed. The tile stays about 2 m away.
  ReactiveMounts::snap(chevron, *away.frame, away.point, frames);
  EXPECT_FALSE(chevron_overlap(chevron, installed, frames));
}

}  // namespace
}  // namespace tess
