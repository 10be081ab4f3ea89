/*
 * Builds each hull template, decodes and compiles it, and checks its mass, running gear and
 * turrets. What is expected follows from the template's index alone, so a new or reordered
 * template needs the index rules here changed with it.
 */
#include "workshop/planning/hull_templates.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/running/wheel_clearance.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

// What the compiler misses is what the player has yet to put in. Nothing stands wrong.
TEST(HullTemplates, AreSoundToStartFrom) {
  for (int i = 0; i < int(Plan::TEMPLATE_NAMES.size()); ++i) {
    SCOPED_TRACE(Plan::TEMPLATE_NAMES[i]);
    const Dict design = Plan::hull_template(i);
    ASSERT_FALSE(Design::decode(design.copy()).empty());
    // The templates are unfinished designs, so the report has to be asked for as a draft.
    const Blueprint blueprint = Compiler::compile(design, {.draft_report = true});
    ASSERT_TRUE(blueprint.report);
    EXPECT_GT(blueprint.report->mass, 2000);
    for (const Issue& issue : blueprint.issues) {
      EXPECT_TRUE(issue.page == "running" || issue.text.starts_with("缺少") ||
                  issue.text.find("未安装") != issue.text.npos)
          << issue.text;
    }

    // Templates from 5 on have wheels and i - 3 axles: 2 for template 5, 3 for template 6. Those
    // and template 3 have no turret.
    const bool wheeled = i >= 5;
    EXPECT_EQ(design.dict("road").array("axles").size(), wheeled ? i - 3u : 0u);
    EXPECT_TRUE(WheelClearance::conflicts(design).empty());
    EXPECT_EQ(design.array("turrets").size(), wheeled || i == 3 ? 0u : 1u);
  }
  // Template 4 does have an entry among the turrets, but one that can't turn.
  const Dict casemate = Plan::hull_template(4).array("turrets").dict(0);
  EXPECT_EQ(WeaponLayout::mount_mode(casemate), WeaponLayout::MountMode::FIXED);
}

}  // namespace
}  // namespace tess
