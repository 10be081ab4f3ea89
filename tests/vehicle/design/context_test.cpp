/*
 * Checks that a DesignContext keeps the answers worked out for one design, and that records hold
 * their attitude. Each module keeps its notes in a type of its own, fetched with notes<T>(), and
 * Remembered runs the given function only when a key has no answer yet. The asked counters show
 * how often that happened.
 */
#include "vehicle/design/context.hpp"

#include <gtest/gtest.h>

#include "vehicle/design/record.hpp"

namespace tess {
namespace {

struct Heights {
  Remembered<double> by_turret;
  int asked = 0;
};
struct Widths {
  int asked = 0;
};

double height(const DesignContext& context, int turret) {
  Heights& notes = context.notes<Heights>();
  // The function may come back into get for another turret before its own answer is stored. A
  // turret without "below" reads 0, the hull's id, which ends the chain.
  return notes.by_turret.get(turret, [&] {
    ++notes.asked;
    // A turret that stands on another one asks again while its own answer is made.
    const int below = int(context.structure(turret).whole("below"));
    return context.structure(turret).real("height") + (below ? height(context, below) : 0);
  });
}

Dict two_turrets() {
  return {
      {"hull", Dict{{"length", 5.0}}},
      {"turrets", Array{Dict{{"id", 4}, {"height", 0.75}}, Dict{{"id", 9}, {"height", 0.5}, {"below", 4}}}}};
}

TEST(DesignContext, RemembersAnswersOfEachModuleApart) {
  const DesignContext context(two_turrets());
  EXPECT_DOUBLE_EQ(height(context, 9), 1.25);
  EXPECT_DOUBLE_EQ(height(context, 4), 0.75);
  // Turret 9 needs turret 4, so 0.5 + 0.75 = 1.25 already takes both answers, and the later
  // question about 4 adds none.
  EXPECT_EQ(context.notes<Heights>().asked, 2);
  EXPECT_EQ(context.notes<Widths>().asked, 0);
}

TEST(DesignContext, TakesAPlainDesignForOneCall) {
  Dict design = two_turrets();
  // A plain Dict makes a context that lasts for this call only, so the changed height is seen by
  // the next one.
  EXPECT_DOUBLE_EQ(height(design, 4), 0.75);
  design.array("turrets").dict(0).set("height", 1.0);
  EXPECT_DOUBLE_EQ(height(design, 4), 1.0);
}

TEST(DesignContext, KnowsHostsAndItsOwnRecords) {
  const DesignContext context(two_turrets());
  EXPECT_EQ(context.hosts(), (std::vector<int>{0, 4, 9}));
  EXPECT_EQ(context.structure(0).real("length"), 5.0);
  EXPECT_TRUE(context.structure(7).empty());
  const Dict own = context.design.array("turrets").dict(1);
  EXPECT_TRUE(context.owns("turrets", own));
  // Ownership goes by identity: a copy with equal contents is not the design's own record.
  EXPECT_FALSE(context.owns("turrets", own.copy()));
}

TEST(Record, KeepsItsAttitudeThroughABasis) {
  // A yaw beyond 90 degrees shows whether the angles come back in the right quadrant, and the roll
  // left out must return as 0.
  Dict part{{"p", numbers(Vec3(1, 2, 3))}, {"tilt", 12.0}, {"yaw", -140.0}};
  const Transform before = own_pose(part);
  set_angles(part, before.basis);
  EXPECT_NEAR(part.real("tilt"), 12, 1e-9);
  EXPECT_NEAR(part.real("yaw"), -140, 1e-9);
  EXPECT_NEAR(part.real("roll"), 0, 1e-9);
  EXPECT_EQ(before.origin, Vec3(1, 2, 3));
}

}  // namespace
}  // namespace tess
