/*
 * Checks the mass analysis of compiled designs in four load states: as designed, full, half and
 * empty. Each test compiles a design and evaluates the blueprint under a load, so one blueprint
 * serves all states. The results are held against each other, against the compiler's report and
 * against sums worked out here. The last test looks at the labels and warnings given for
 * incomplete vehicles.
 */
#include "workshop/planning/engineering_analysis.hpp"

#include <gtest/gtest.h>

#include <algorithm>

#include "vehicle/compiler/compiler.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/kit/battle_tank.hpp"
#include "vehicle/kit/freed.hpp"
#include "vehicle/running/road_layout.hpp"

namespace tess {
namespace {

using namespace Analysis;

Blueprint compiled(const Dict& design) {
  return Compiler::compile(design, {.draft_report = true, .mass_breakdown = true});
}

// Takes anything that can be indexed by category.
double sum(const auto& values) {
  double total = 0;
  for (std::size_t i = 0; i < CATEGORIES.size(); ++i) total += values[i];
  return total;
}

TEST(Analysis, AddsUpInEveryState) {
  for (const Dict& design : {battle_tank(), sample_tank(0), freed(sample_tank(2))}) {
    const Blueprint blueprint = compiled(design);
    ASSERT_TRUE(blueprint.report);
    std::array<Result, 4> results;
    for (const Load load : {DESIGNED, FULL, HALF, EMPTY}) {
      SCOPED_TRACE(LOADS[load]);
      // The load is also the index into the results, which the comparisons after the loop rely on.
      const Result& result = results[load] = evaluate(blueprint, load);
      const Vec4 regions = result.regions;
      EXPECT_NEAR(regions.x + regions.y + regions.z + regions.w, result.mass, 0.01);
      EXPECT_NEAR(sum(result.groups), result.mass, 0.01);
      // The center must be the mean of the part centers weighted by mass: 2 t at 0 and 1 t at 3
      // would give 1.
      Vec3 moment{0.0};
      for (const Part& part : result.parts) moment += part.center * part.mass;
      EXPECT_LT(distance(moment / result.mass, result.center), 1e-4);
      EXPECT_TRUE(std::ranges::is_sorted(result.parts, std::greater(), &Part::mass));
    }
    // Compared exactly: the designed state must repeat the report's mass, not work out one that is
    // merely close.
    EXPECT_EQ(results[DESIGNED].mass, blueprint.report->mass);
    EXPECT_EQ(results[DESIGNED].ammo, blueprint.report->ammo);
    int shells = 0;
    for (const auto& [module, rounds] : blueprint.report->magazines) shells += int(rounds.size());
    // Belted rounds count as ammo but are in no magazine, so they are taken off first.
    EXPECT_EQ(results[DESIGNED].ammo - results[DESIGNED].belted, shells);
    EXPECT_GT(results[FULL].mass, results[HALF].mass);
    EXPECT_GT(results[HALF].mass, results[EMPTY].mass);
    EXPECT_EQ(results[EMPTY].ammo, 0);
    EXPECT_NEAR(results[HALF].fuel, blueprint.report->fuel_capacity / 2, 1e-9);
  }
}

TEST(Analysis, RefillsRacksInProportion) {
  const Dict design = sample_tank(1);
  Dict rack;
  // Keeps the last ammo rack found. It is a handle, so the merge below changes the design itself.
  for (const Dict& part : records(design, "modules"))
    if (module_kind(part) == ModuleKind::AMMO) rack = part;
  const Dict gun = WeaponLayout::served_gun(design, rack);
  const int limit = Ammo::storage_limit(rack, Ammo::caliber(design, rack), gun);
  rack.merge({{"round_type", "MIX"},
              {"capacity", 6.0},
              {"load_mix", Dict{{"AP", 3.0}, {"HE", 2.0}, {"HEAT", 1.0}}}});
  const Blueprint blueprint = compiled(design);
  EXPECT_EQ(evaluate(blueprint, DESIGNED).ammo, 6);
  EXPECT_EQ(evaluate(blueprint, FULL).ammo, limit);
  // Whole rounds: a limit of 25 would give 12.
  EXPECT_EQ(evaluate(blueprint, HALF).ammo, limit / 2);

  const Result full = evaluate(blueprint, FULL);
  const auto rounds =
      std::ranges::find_if(full.parts, [](const Part& part) { return part.title.ends_with("弹药"); });
  ASSERT_NE(rounds, full.parts.end());
  const double mm = Ammo::caliber(design, rack);
  // Mean mass of a round in the mix of 3, 2 and 1.
  const double mean = (3 * Ammo::mass(mm, RoundKind::AP) + 2 * Ammo::mass(mm, RoundKind::HE) +
                       Ammo::mass(mm, RoundKind::HEAT)) /
                      6;
  // Racks hold whole rounds, so a full one can't always keep the ratio exactly: 20 rounds would
  // need 6.67 HE. Hence the 2 percent.
  EXPECT_NEAR(rounds->mass / limit, mean, mean * 0.02);
}

TEST(Analysis, TellsWhatIsWrong) {
  // Joins all warnings, so an empty string means there were none.
  const auto notes = [](const Dict& design) {
    std::string all;
    for (const std::string& text : evaluate(compiled(design), DESIGNED).diagnoses) all += text + "\n";
    return all;
  };
  const Dict design = sample_tank(1);
  EXPECT_EQ(notes(design), "");
  EXPECT_EQ(evaluate(compiled(design), DESIGNED).drive_label, "履带式 · 双侧履带");

  Dict idle = armed_hull(1);
  const Result bare = evaluate(compiled(idle), DESIGNED);
  EXPECT_EQ(bare.engine, "未安装发动机");
  EXPECT_EQ(bare.kw_t, 0);
  EXPECT_NE(notes(idle).find("当前设计没有可用额定动力。"), std::string::npos);

  // The 3 comes out as six wheels in the label.
  idle.set("road", RoadLayout::quick(idle.dict("hull"), 3));
  const Result wheeled = evaluate(compiled(idle), DESIGNED);
  EXPECT_TRUE(wheeled.mixed_saved);
  EXPECT_TRUE(wheeled.drive_label.starts_with("轮式 · 6×"));

  Dict legless = sample_tank(1);
  // Still one list per side, both empty, so the record keeps its shape.
  legless.set("wheels", Array{Array(), Array()});
  const Result lying = evaluate(compiled(legless), DESIGNED);
  EXPECT_FALSE(lying.balance.valid);
  // Without a valid balance the gradient must be zero, not a leftover of the search.
  EXPECT_EQ(lying.balance.gradient, Vec2(0.0));
  EXPECT_NE(notes(legless).find("未找到仅由当前轮位支撑的静态平衡"), std::string::npos);
}

}  // namespace
}  // namespace tess
