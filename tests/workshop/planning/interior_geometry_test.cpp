/*
 * Measures the inside of the sample tank and checks the boards, linings and cuts that are fitted
 * to it. Room prepares the surfaces and module boxes once; a board is read for its gaps to the
 * walls, and that readout then feeds a proposal for a better size or place. Proposals are read
 * again or met with rays, so the result is checked against the walls themselves.
 */
#include "workshop/planning/interior_geometry.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/storage.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/kit/sample_tank.hpp"

namespace tess {
namespace {

using namespace InteriorGeometry;

// The members are built in the order they are declared, and each needs those before it: the
// context reads the design, the sites and boxes read the context. Tests that add parts do so on a
// copy of the design, so these stay true.
struct Room {
  Dict design = sample_tank(1);
  DesignContext context{design};
  HostSites sites = all_sites(context);
  std::vector<ModuleBox> modules = module_boxes(context);

  const Sites& hull() const { return *sites.at(0); }
  Readout read(const Dict& board) const { return bounds(context, board, hull(), modules); }
};

TEST(InteriorGeometry, FitsBulkheads) {
  constexpr double INSET = 0.015;
  const Room room;
  Dict board = InteriorLayout::board("BH01", 0, {0.1, 0.05, 0.9});
  board.set("size", numbers(Vec3(0.5, 0.4, 0.04)));
  const Readout readout = room.read(board);
  for (const double gap : readout.gaps) EXPECT_TRUE(gap > 0 && gap < 3) << gap;

  // Each fit starts from the same board and readout, so the results don't build on one another.
  // Inside the hull there must be a proposal, so it is read without asking.
  const auto fitted = [&](Fit fit) { return *proposal(board, room.hull(), fit, INSET, readout); };
  for (const Side side : {LEFT_EDGE, RIGHT_EDGE, TOP_EDGE, BOTTOM_EDGE}) {
    // Turns a side into the fit that moves the board there, which works only while both enums list
    // the sides in the same order.
    const Dict moved = fitted(Fit(int(Fit::LEFT) + side));
    EXPECT_NEAR(room.read(moved).gaps[side], INSET, 1e-6) << side;
  }
  const auto centered = room.read(fitted(Fit::CENTER)).gaps;
  EXPECT_NEAR(centered[LEFT_EDGE], centered[RIGHT_EDGE], 1e-6);
  EXPECT_NEAR(centered[TOP_EDGE], centered[BOTTOM_EDGE], 1e-6);

  const Dict filled = fitted(Fit::SECTION);
  EXPECT_EQ(filled.array("outline").size(), 24u);
  const Vec3 middle = board.vec3("p"), size = filled.vec3("size");
  for (const Vec2& corner : InteriorLayout::outline(filled)) {
    // Outline corners are fractions of the board's size. The ray runs from the old middle through
    // a corner to the wall, which has to lie 15 mm behind it: a corner 1.2 m away means a wall at
    // 1.215 m.
    const Vec3 way = filled.vec3("p") + Vec3(corner, 0) * size - middle;
    const auto wall = pick_surface(room.context, {{0, room.sites.at(0)}}, middle, normalized(way));
    EXPECT_NEAR(wall->distance - length(way), INSET, 1e-6);
  }
  EXPECT_FALSE(room.read(filled).overlap.empty());  // the engine stands there
  const Dict saved = room.design.copy();
  InteriorLayout::add(saved, InteriorLayout::BOARDS, filled);
  EXPECT_FALSE(Design::decode(saved).empty());

  // Out of doors nothing closes round it.
  board.set("p", numbers(Vec3(0, 6, 0)));
  const Readout open = room.read(board);
  // An endless gap leaves nothing to fit to, so every fit tried below has to come back empty.
  EXPECT_EQ(open.gaps[TOP_EDGE], INF);
  for (const Fit fit : {Fit::SECTION, Fit::TOP, Fit::CENTER})
    EXPECT_FALSE(proposal(board, room.hull(), fit, INSET, open));
}

TEST(InteriorGeometry, LinesRegions) {
  const Room room;
  Dict region = InteriorLayout::region(0, 0);
  // A cube of 8 m holds the whole hull, so all its surfaces get a lining and all modules lie
  // within.
  region.set("size", numbers(Vec3(8, 8, 8)));
  const Dict design = room.design.copy();
  InteriorLayout::add(design, InteriorLayout::REGIONS, region);
  for (const Dict& liner : region_linings(room.context, 0, room.hull(), region, "SL01")) {
    InteriorLayout::add(design, InteriorLayout::LINERS, liner);
    InteriorLayout::add(design, InteriorLayout::LINERS, liner.copy());  // twice counts once
  }
  EXPECT_FALSE(Design::decode(design.copy()).empty());
  const DesignContext context(design);
  const HostSites hull{{0, room.sites.at(0)}};
  const Statistics figures = analyze(context, hull, *InteriorLayout::installed(context));
  EXPECT_GT(figures.main_area, 10);
  // With two equal liners on each surface a plain sum would be twice the wall area. The union
  // counts covered ground once and stays at the wall area, while the number of liners does double.
  EXPECT_NEAR(figures.union_area, figures.main_area, 0.001 * figures.main_area);
  EXPECT_EQ(figures.liners, int(2 * room.hull().size()));
  ASSERT_EQ(figures.regions.size(), 1u);
  EXPECT_EQ(figures.regions[0].name, region.text("name"));
  EXPECT_EQ(figures.regions[0].names.size(), room.modules.size());
  EXPECT_GT(figures.regions[0].occupied, 0);

  region.set("size", numbers(Vec3(0.1, 0.1, 0.1)));  // in the air
  region.set("p", numbers(Vec3(0, 0, -0.2)));
  EXPECT_TRUE(region_linings(room.context, 0, room.hull(), region, "SL01").empty());
}

TEST(InteriorGeometry, CutsAndPicksWalls) {
  const std::vector<Vec3> wall{{0, 0, 0}, {2, 0, 0}, {0, 2, 0}};
  // The plane x = 1 cuts the bottom edge at (1, 0) and the slanting one, where x + y = 2, at (1,
  // 1).
  EXPECT_EQ(section_lines(wall, 0, 1), (std::vector<Vec3>{{1, 0, 0}, {1, 1, 0}}));
  EXPECT_TRUE(section_lines(wall, 0, 2).empty());  // a corner
  EXPECT_TRUE(section_lines(wall, 2, 0).empty());  // all of it

  const Room room;
  const Section cut = section(room.context, room.sites, 2, 0.5);
  EXPECT_GT(cut.lines.size(), 6u);
  EXPECT_NEAR(cut.bounds.size().z, 0, 1e-9);
  // At z = 30 there is nothing to cut, and the bounds fall back to an empty box at the origin.
  EXPECT_EQ(section(room.context, room.sites, 2, 30).bounds, Box({Vec3(0.0), Vec3(0.0)}));

  // Seen from outside the near wall is looked through.
  const auto far = pick_surface(room.context, room.sites, {6, 0.05, 0.9}, {-1, 0, 0});
  const auto near = pick_surface(room.context, room.sites, {6, 0.05, 0.9}, {-1, 0, 0}, false);
  ASSERT_TRUE(far && near);
  EXPECT_LT(far->point.x, 0);
  EXPECT_GT(near->point.x, 0);
  // The direction has unit length, so the distance is in metres along the ray: a wall at x = -1 is
  // 7 m from the start at 6.
  EXPECT_NEAR(6 - far->distance, far->point.x, 1e-9);
}

}  // namespace
}  // namespace tess
