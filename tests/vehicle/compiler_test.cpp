/*
 * Compiles sample tanks and checks the blueprint as a whole: that its report agrees with its own
 * rows, that the design is left alone, and what is still delivered when something blocks. Without
 * draft_report an error leaves the blueprint with no report, while a draft carries both the errors
 * and the report. The fixture's SetUp states what the tests need before any of them compiles.
 */
#include "vehicle/equipment/compiler.hpp"

#include <gtest/gtest.h>

#include "engine/core/json.hpp"
#include "neighbours.hpp"
#include "sample_tank.hpp"
#include "vehicle/armor/composite_armor.hpp"

namespace tess {
namespace {

constexpr Compiler::Options DRAFT{.draft_report = true, .mass_breakdown = true};

class Compile : public testing::Test {
 protected:
  void SetUp() override { NEEDS(Composite::collect); }
};

// Adds up weight and weight times position over all samples. Their quotient must be the reported
// centre, and what separates full from dry mass must be the fuel.
void expect_rows_add_up(const Report& report) {
  double mass = 0;
  Vec3 moment{0.0};
  for (const MassRow& row : report.mass_breakdown) {
    for (const MassSample& sample : row.samples) {
      mass += sample.w;
      moment += Vec3(sample) * sample.w;
    }
  }
  EXPECT_NEAR(mass, report.mass, 1e-6);
  EXPECT_NEAR(distance(moment / mass, report.center), 0, 1e-9);
  EXPECT_NEAR(report.mass - report.dry_mass, report.fuel * report.fuel_density, 1e-6);
}

TEST_F(Compile, WeighsEveryPartOnce) {
  for (const int hull : {0, 1, 2}) {
    const Dict design = sample_tank(hull), before = design.copy();
    const Blueprint blueprint = Compiler::compile(design, DRAFT);
    ASSERT_TRUE(blueprint.report);
    expect_rows_add_up(*blueprint.report);
    EXPECT_EQ(design, before);

    // A design that has been through JSON must compile to the same record, so nothing may hang on
    // what the text form loses.
    const Dict stored = Json::parse(*Json::write(design))->dict();
    EXPECT_EQ(Compiler::record(Compiler::compile(stored, DRAFT)), Compiler::record(blueprint));
    EXPECT_TRUE(Json::write(Compiler::record(blueprint)));
  }
}

TEST_F(Compile, StopsAtWhatBlocks) {
  const Dict design = sample_tank();
  EXPECT_TRUE(Compiler::compile(design).ready());
  design.array("accessories").clear();  // its exhaust
  const Blueprint stopped = Compiler::compile(design);
  EXPECT_EQ(stopped.errors.size(), 1u);
  EXPECT_FALSE(stopped.report);
  const Blueprint draft = Compiler::compile(design, DRAFT);
  EXPECT_EQ(draft.errors, stopped.errors);
  EXPECT_TRUE(draft.report && !draft.ready());

  // This switch is shared by the whole process and has to be set back at once, or later tests
  // would compile without the core.
  Compiler::core_available = false;
  const Blueprint bare = Compiler::compile(design, DRAFT);
  Compiler::core_available = true;
  // The missing exhaust and the missing core are both listed, and without the core even a draft
  // has no report.
  EXPECT_EQ(bare.errors.size(), 2u);
  EXPECT_FALSE(bare.report);
}

}  // namespace
}  // namespace tess
