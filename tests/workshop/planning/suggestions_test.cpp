/*
 * Adds modules to designs at the places the planner picks, and checks how those places are judged.
 * Plan::add_module and Plan::add_spare_rack choose the place, and Plan::place_problem answers with
 * a text that is empty when nothing is wrong. A Dict refers to shared contents, so a change
 * through a const Dict or a nested one shows in the design itself.
 */
#include "workshop/planning/suggestions.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/inspection.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/kit/sample_tank.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/planning/hull_templates.hpp"

namespace tess {
namespace {

using enum ModuleKind;

Dict hull_of(double width, double height, double length) {
  const Dict design = Design::hull_template(1);
  design.dict("hull").merge({{"width", width}, {"height", height}, {"length", length}});
  return design;
}

// Whoever takes what is offered gets a vehicle in which nothing stands in another's way.
TEST(Suggestions, FitOneAfterTheOther) {
  std::vector<std::pair<std::string, Dict>> hulls;
  for (int i = 0; i < int(Design::HULL_NAMES.size()); ++i)
    hulls.emplace_back(Design::HULL_NAMES[i], Design::hull_template(i));
  for (int i = 0; i < int(Plan::TEMPLATE_NAMES.size()); ++i)
    hulls.emplace_back(Plan::TEMPLATE_NAMES[i], Plan::hull_template(i));
  hulls.emplace_back("low", hull_of(2.9, 1.3, 5.6));  // whoever sits upright meets the glacis
  hulls.emplace_back("narrow", hull_of(2.3, 1.7, 6.4));
  hulls.emplace_back("short", hull_of(3.2, 1.6, 4.4));

  for (const auto& [name, design] : hulls) {
    SCOPED_TRACE(name);
    if (design.array("turrets").empty()) Mounts::install_turret(design);
    const int turret = id_of(design.array("turrets").dict(0));
    Mounts::install_gun(design, turret, true);  // a small gun, whose parts are close together
    const int gun = WeaponLayout::primary(design);
    // Each kind goes in while the earlier ones already stand, so their order decides how much room
    // is left. Only traverse units name the turret as their host.
    for (const ModuleKind kind :
         {ELECTRIC_TRAVERSE_UNIT, ELECTRIC_ELEVATION_UNIT, ENGINE, FUEL, GEARBOX, RADIATOR, DRIVER, GUNNER,
          COMMANDER, LOADER, AMMO, AZIMUTH_STABILIZER, ELEVATION_STABILIZER, EXTINGUISHER}) {
      const int made = Plan::add_module(design, {.kind = kind, .host = is_traverse(kind) ? turret : 0});
      ASSERT_GE(made, 0) << key(kind);
      EXPECT_EQ(Plan::place_problem(design, made), "");
    }
    // A negative answer passes here, but a rack that is put in must stand without a problem.
    const int rack = Plan::add_spare_rack(design, gun);
    EXPECT_TRUE(rack < 0 || Plan::place_problem(design, rack).empty());
    EXPECT_FALSE(Design::decode(design.copy()).empty());
  }
}

TEST(Suggestions, EveryGunGetsItsGunner) {
  Dict design = hull_of(3.4, 1.7, 8);
  // Turrets 1.7 long stand 2.4 apart, which leaves 0.7 between them.
  for (const double z : {-2.4, 0.0, 2.4}) {
    Dict turret = WeaponLayout::new_turret();
    turret.merge({{"width", 1.7}, {"length", 1.7}, {"p", numbers(Vec3(0, 0, z))}});
    Mounts::install_gun(design, WeaponLayout::insert(design, "turrets", turret), true);
  }
  for (std::size_t waiting = 3; waiting > 0; --waiting) {
    EXPECT_EQ(Design::guns_without(design, Duty::GUNNER).size(), waiting);
    const Issues issues = Design::inspect(design);
    const auto names_gun = [](const Issue& issue) { return issue.text.find("没有炮手") != issue.text.npos; };
    // With 3 waiting no issue has this text, with 2 there are 2 and with 1 there is 1. The count
    // falls only if each new gunner serves a gun that had none.
    EXPECT_EQ(std::ranges::count_if(issues, names_gun), waiting == 3 ? 0 : waiting) << "all: said at once";
    Plan::add_module(design, {.kind = GUNNER});
  }
  EXPECT_TRUE(Design::guns_without(design, Duty::GUNNER).empty());
}

TEST(Suggestions, AGunnerWhoReachesNoGunIsTold) {
  const Dict design = sample_tank();
  add_modules(design, {ModuleKind::GUNNER});
  const int gunner = int(design.array("modules").size()) - 1;
  Dict member = design.array("modules").dict(std::size_t(gunner));
  member.merge({{"zone", "turret"}, {"turret_id", 1}});
  // This text is part of the longer one below, so that complaint is ruled out while other problems
  // may still be told.
  EXPECT_EQ(Plan::place_problem(design, gunner).find("够不到火炮"), std::string::npos);
  member.merge({{"zone", "hull"}, {"turret_id", 0}, {"gun_id", -1}});
  // The seat was changed through member, which the design shares. A find of 0 means that the
  // answer begins with this text.
  EXPECT_EQ(Plan::place_problem(design, gunner).find("在这个座位上够不到火炮"), 0u);
}

}  // namespace
}  // namespace tess
