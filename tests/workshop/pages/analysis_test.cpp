// What the engineering analysis tells, as somebody reads it who uses it.

#include "engine/core/text.hpp"
#include "engine/ui/controls/label.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/simulation/vehicle.hpp"
#include "workshop/pages/shop.hpp"

namespace tess {
namespace {

// The tests open a sample on the hull page and switch to the analysis from there; what they expect
// is worked out from the design, apart from the page.
class AnalysisTest : public Shop {
 protected:
  void analyze() {
    enter(Samples::read(Samples::SAMPLES[0].id)->design, "hull");
    press("工程分析");
  }
  // Counts only labels visible in the tree, so text left in a hidden panel can't satisfy a test.
  bool reads(std::string_view text) {
    return std::ranges::any_of(shop->below<Label>(), [&](const Label* label) {
      return label->visible_in_tree() && label->text().find(text) != std::string::npos;
    });
  }
};

TEST_F(AnalysisTest, TheInertiaIsThatOfTheTestDrive) {
  analyze();
  press("惯量");
  // Compiled and prepared here, so the page has to agree with the simulation's own tensor, to the
  // whole number that %.0f leaves.
  const auto driven = Vehicle::prepare(Compiler::compile(shop->design), {});
  EXPECT_TRUE(reads(Text::format("偏航 Y   %.0f kg", driven->inertia()[1][1]))) << driven->inertia()[1][1];
}

TEST_F(AnalysisTest, WhatIsSeenThroughTheArmorCanBeChosen) {
  analyze();
  press("透明装甲");
  int gearbox = 0;  // nobody sits before it
  for (const Dict& part : records(shop->design, "modules")) {
    if (module_kind(part) == ModuleKind::GEARBOX) break;
    ++gearbox;
  }
  tap(Design::part_pose(shop->design, shop->design.array("modules").dict(std::size_t(gearbox))).origin);
  // The label counts from one: index 2 is read as #3.
  EXPECT_TRUE(reads(Text::format("%s #%d", Design::module_spec(ModuleKind::GEARBOX).name, gearbox + 1)));
}

}  // namespace
}  // namespace tess
