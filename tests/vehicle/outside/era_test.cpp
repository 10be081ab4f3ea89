/*
 * Checks reactive armour tiles from their geometry to their effect on a round. A model number and
 * a layout go into new_part, and the Dict that comes back is what cell_poses, mass and label read,
 * so edits to its width or id must show in them. Damage reduction and backing risk need no tile
 * and are asked for by model alone. The models are walked by number, 0 to 6, and pairs without
 * support for a layout are skipped.
 */
#include "vehicle/outside/era.hpp"
#include "vehicle/weapons/rounds.hpp"

#include <gtest/gtest.h>

#include "engine/core/geometry.hpp"

namespace tess {
namespace {

using ERA::Layout;

// The case stands centred on the origin in its own frame, so a cell pose alone carries it to its
// place in the tile.
Box case_of(int model) {
  return Box::around(Vec3(0.0), ERA::MODELS[model].size);
}

// Boxes of a group lie side by side inside its footprint, none in another.
TEST(ReactiveArmor, GroupsFillTheirFootprint) {
  for (int model = 0; model < 7; ++model) {
    for (int i = 0; i < 5; ++i) {
      const auto layout = Layout(i);
      if (!ERA::supports_layout(model, layout)) continue;
      const Dict tile = ERA::new_part(model, layout);
      const double width = tile.real("width"), height = tile.real("height");
      const auto cells = ERA::cell_poses(tile);
      // The layout's number picks the expected count, so the order of this array has to follow the
      // enum.
      EXPECT_EQ(cells.size(), (std::array{1u, 4u, 3u, 3u, 2u})[i]);
      Box all;
      double area = 0;
      for (const Transform& cell : cells) {
        const Box box = transformed(case_of(model), cell);
        for (const Transform& other : cells) {
          // The neighbour is shrunk by 1e-9, since cells that merely share an edge would otherwise
          // count as overlapping.
          const Box beside = transformed(case_of(model), other).grown(-1e-9);
          EXPECT_TRUE(&other == &cell || !box.overlaps(beside));
        }
        all.add(box);
        area += box.size().x * box.size().y;
      }
      const Box footprint = Box::around(Vec3(0.0), {width, height, ERA::MODELS[model].size.z});
      EXPECT_TRUE(footprint.grown(1e-9).contains(all.low) && footprint.grown(1e-9).contains(all.high));
      // As no two cells overlap, their summed areas are the area covered; gaps must stay below a
      // tenth of the tile.
      EXPECT_GT(area, 0.9 * width * height);
    }
  }
}

TEST(ReactiveArmor, ChevronsLeaveASeam) {
  const Chevron chevron{.upper_share = 0.5, .lower_width = 0.9};
  const Vec3 box{0.4, 0.2, 0.1};
  const auto [upper, lower] = chevron.poses(box, {0.8, 1});
  const Box top = transformed(Box::around(Vec3(0.0), box), upper),
            bottom = transformed(Box::around(Vec3(0.0), box), lower);
  // The seam of 0.009 comes off the height first: (1 - 0.009) * 0.5 = 0.4955. The lower width is
  // 0.9 * 0.8 = 0.72.
  EXPECT_NEAR(top.size().y, 0.4955, 1e-12);
  EXPECT_NEAR(top.low.y - bottom.high.y, 0.009, 1e-12);
  EXPECT_NEAR(bottom.size().x, 0.72, 1e-12);
  EXPECT_LT((lower * Vec3(0, 0.1, 0)).y, lower.origin.y);  // upside down
  // The lower box is turned round, not reflected; a reflection would also flip y but reverse the
  // handedness.
  EXPECT_FALSE(lower.mirrors());
}

TEST(ReactiveArmor, NamesAndWeighsTiles) {
  Dict tile = ERA::new_part(0, Layout::SIDE_PANEL);
  tile.set("id", 12);
  tile.set("width", 2 * tile.real("width"));
  EXPECT_NEAR(ERA::mass(tile), 6 * 7.4, 1e-9);
  EXPECT_EQ(ERA::label(tile), "Kontakt-1（接触-1） · 板式侧挂  #12");

  const Dict square = ERA::new_part(1, Layout::QUAD, true);
  EXPECT_NEAR(square.real("width"), 0.8944, 1e-9);
  EXPECT_EQ(square.real("width"), square.real("height"));

  for (const int model : {1, 2}) {
    const Dict chevron = ERA::new_part(model, Layout::CHEVRON);
    EXPECT_TRUE(ERA::chevron_known(chevron.text("era_asset")));
    EXPECT_EQ(ERA::label(chevron), ERA::chevron_for(model)->title + "  #0");
    EXPECT_EQ(ERA::mass(chevron), 2 * ERA::MODELS[model].mass);
  }
  EXPECT_FALSE(ERA::supports_layout(0, Layout::CHEVRON));
  EXPECT_FALSE(ERA::supports_layout(2, Layout::QUAD));
}

TEST(ReactiveArmor, TakesItsShareOfAHit) {
  struct Hit {
    int model;
    RoundKind kind;
    double budget, facing, taken;
  };
  // Rows sit on both sides of a limit: APCR takes effect from a budget of 38 but not at 37.9, and
  // APFSDS at a facing of 0.24 but not at 0.23.
  const Hit hits[]{{2, RoundKind::APCR, 37.9, 1, 0},       {2, RoundKind::APCR, 38, 1, 0.23},
                   {2, RoundKind::AP_TRACER, 38, 1, 0.23}, {2, RoundKind::APFSDS, 2, 0.24, 0.36},
                   {2, RoundKind::APFSDS, 2, 0.23, 0},     {2, RoundKind::HESH, 50, 1, 0.42},
                   {1, RoundKind::HESH, 50, 1, 0},         {0, RoundKind::HEAT, 1, 1, 0},
                   {0, RoundKind::HEAT, 300, 1, 0.57},     {6, RoundKind::HE, 300, 1, 0}};
  for (const Hit& hit : hits)
    EXPECT_EQ(ERA::reduction(hit.model, hit.kind, hit.budget, hit.facing), hit.taken);
  EXPECT_DOUBLE_EQ(ERA::backing_risk(2, 12.5), 0.5);
  EXPECT_EQ(ERA::backing_risk(2, 30), 0);
}

}  // namespace
}  // namespace tess
