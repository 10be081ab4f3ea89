// Designs of others may name turrets and guns that are gone. They open on every page all the same.

#include "vehicle/compiler/compiler.hpp"
#include "vehicle/design/record.hpp"
#include "workshop/editor/pages.hpp"
#include "workshop/pages/shop.hpp"

namespace tess {
namespace {

constexpr double GONE = 77;  // the id of nothing

// All that may name a turret or a gun names what is gone.
Dict lost_its_turrets(const Dict& whole) {
  const Dict design = whole.copy();
  for (Dict part : records(design, "modules")) {
    const ModuleKind kind = module_kind(part);
    if (is_stabilizer(kind) || is_autoloader(kind)) continue;  // these are refused without their gun
    part.merge({{"turret_id", GONE}, {"gun_id", GONE}});
    if (part.is("zone", "hull")) part.set("zone", "ring");
  }
  for (const Dict& device : records(design, "optics")) device.dict("mount").set("turret_id", GONE);
  for (Dict gun : records(design, "guns")) {
    gun.set("elevation_link", GONE);
    if (is_machine_gun(gun)) gun.dict("mg").set("cupola_id", GONE);
  }
  return design;
}

class StrangersDesign : public Shop {};

TEST_F(StrangersDesign, OpensWithoutTheTurretsThatItNames) {
  for (const char* stem : {"offensive_tank", "utility_assault_tank_bvm", "heavy_assault_tank"}) {
    SCOPED_TRACE(stem);
    const auto sample = std::ranges::find(Samples::SAMPLES, stem, &Samples::Sample::stem);
    ASSERT_NE(sample, Samples::SAMPLES.end());
    const Dict design = Design::decode(lost_its_turrets(Samples::read(sample->id)->design));
    ASSERT_FALSE(design.empty());
    EXPECT_FALSE(Compiler::compile(design).ready());
    enter(design, "hull");
    for (const Pages::Category& category : Pages::CATEGORIES) {
      for (const Pages::Page& page : category.pages) {
        shop->navigation.select_page(page.key);
        stage.frames(2);
      }
    }
    expect_it_loads();
    shop->free();
    stage.frames(2);
  }
}

}  // namespace
}  // namespace tess
