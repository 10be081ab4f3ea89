/*
 * Checks the records that tie guns, turrets and their modules together: how stations are numbered,
 * named and paired, which gun or module serves another, and how a turret's openings survive a
 * change of form. The records are shared handles, so a change made through one that WeaponLayout
 * hands out is seen by the next query on the same design. The tests lean on this and change one
 * field at a time between checks.
 */
#include <gtest/gtest.h>

#include "vehicle/design/module_kind.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

// Guns and turrets draw their numbers from one counter in the design. It starts at 7 here, so the
// two turrets become 7 and 8 and the next station, of either kind, becomes 9.
Dict two_turrets() {
  Dict design{{"next_station_id", 7.0}, {"guns", Array()}, {"turrets", Array()}, {"modules", Array()}};
  WeaponLayout::insert(design, "turrets", WeaponLayout::new_turret());  // 7
  WeaponLayout::insert(design, "turrets", WeaponLayout::new_turret());  // 8
  return design;
}

TEST(WeaponLayout, NumbersAndNamesStations) {
  Dict design = two_turrets();
  EXPECT_EQ(design.whole("next_station_id"), 9);
  // A design without guns answers 0, which is no station's number.
  EXPECT_EQ(WeaponLayout::primary(design), 0);
  Dict twin = WeaponLayout::new_autocannon(7);
  twin.dict("auto").set("twin", true);
  WeaponLayout::insert(design, "guns", WeaponLayout::new_machine_gun(0, 0, 0, 0));  // 9
  WeaponLayout::insert(design, "guns", WeaponLayout::new_gun(7));                   // 10
  WeaponLayout::insert(design, "guns", twin);                                       // 11
  EXPECT_EQ(WeaponLayout::primary(design), 9);
  WeaponLayout::set_primary(design, 10);
  EXPECT_EQ(WeaponLayout::primary(design), 10);

  // Only the mount mode changes the word in the label of turret 8; its place in the list still
  // makes it number 2.
  WeaponLayout::turret(design, 8).set("mount_mode", 2.0);
  // The number in a label is the place in its own list, not the station id: gun 10 is the second
  // gun and reads 2. Id 0 stands for the hull, and an id that no gun has, such as 12, reads as not
  // linked.
  for (const auto& [list, id, text] : {std::tuple{"guns", 0, "车体"},
                                       {"guns", 9, "MG42 · 机枪 1"},
                                       {"guns", 10, "主炮 2 · 75 mm"},
                                       {"guns", 11, "双联机炮 3 · 30 mm"},
                                       {"guns", 12, "未关联"},
                                       {"turrets", 7, "炮塔 1"},
                                       {"turrets", 8, "固定战斗室 2"}})
    EXPECT_EQ(WeaponLayout::label(design, list, id), text);

  const Array turrets = design.array("turrets");
  // A pair needs both turrets to carry the same value. While 7 is alone with it, it is answered
  // with its own id.
  turrets.dict(0).set("pair", 1.0);
  EXPECT_EQ(WeaponLayout::paired_id(turrets, 7), 7);
  turrets.dict(1).set("pair", 1.0);
  EXPECT_EQ(WeaponLayout::paired_id(turrets, 7), 8);
}

TEST(WeaponLayout, FindsWhatServesAGun) {
  Dict design = two_turrets();
  const int first = WeaponLayout::insert(design, "guns", WeaponLayout::new_gun(7));
  const int second = WeaponLayout::insert(design, "guns", WeaponLayout::new_gun(7));
  Dict linked = WeaponLayout::gun(design, second), owner = WeaponLayout::gun(design, first);
  linked.set("elevation_link", double(first));
  EXPECT_EQ(WeaponLayout::pitch_owner(design, linked), first);
  // A rigidly mounted gun cannot lead another in elevation, so the linked gun falls back to itself
  // although the link is still there.
  owner.set("rigid_mount", true);
  EXPECT_EQ(WeaponLayout::pitch_owner(design, linked), second);
  // Lifted again, so that the different turret is the only reason left for the next refusal.
  owner.remove("rigid_mount");
  linked.set("turret_id", 8.0);
  EXPECT_EQ(WeaponLayout::pitch_owner(design, linked), second);

  // The order matters: drive_index answers with the position in this list, 0 for the elevation
  // drive and 1 for the traverse drive.
  design.set("modules", Array{Dict{{"type", "electric_elevation_unit"}, {"gun_id", double(second)}},
                              Dict{{"type", "traverse_unit"}, {"turret_id", 8.0}},
                              Dict{{"type", "carousel_loader"}, {"gun_id", double(first)}}});
  // The kind asked for and the kind installed differ here: either variant of a drive answers for
  // the other. Turret 7 has none and gives -1.
  EXPECT_EQ(WeaponLayout::drive_index(design, ModuleKind::ELEVATION_UNIT, second), 0);
  EXPECT_EQ(WeaponLayout::drive_index(design, ModuleKind::ELECTRIC_TRAVERSE_UNIT, 8), 1);
  EXPECT_EQ(WeaponLayout::drive_index(design, ModuleKind::TRAVERSE_UNIT, 7), -1);
  EXPECT_TRUE(WeaponLayout::uses_carousel(design, first));
  EXPECT_FALSE(WeaponLayout::takes_autoloader(owner, ModuleKind::CAROUSEL_LOADER));
  EXPECT_TRUE(WeaponLayout::takes_autoloader(owner, ModuleKind::BUSTLE_LOADER));
  EXPECT_FALSE(WeaponLayout::takes_autoloader({}, ModuleKind::BUSTLE_LOADER));

  EXPECT_EQ(WeaponLayout::autoloader_zone(design, 7, ModuleKind::CAROUSEL_LOADER), "ring");
  EXPECT_EQ(WeaponLayout::autoloader_zone(design, 7, ModuleKind::BUSTLE_LOADER), "turret");
  EXPECT_EQ(WeaponLayout::autoloader_zone(design, 0, ModuleKind::CAROUSEL_LOADER), "hull");

  // Each record sets a single field, so each figure shows the effect of that field alone.
  EXPECT_NEAR(WeaponLayout::drive_gain({{"tilt", 11.0}}), 1.28, 1e-9);
  EXPECT_NEAR(WeaponLayout::drive_gain({{"p", numbers(Vec3(0.5, 0, 0))}}), 1.108, 0.0005);
  EXPECT_NEAR(WeaponLayout::drive_gain({{"p", numbers(Vec3(9, 0, 0))}}), 0.7325, 1e-9);
  EXPECT_NEAR(WeaponLayout::drive_gain({{"scale", 1.4}}), 2.016, 0.0005);
}

TEST(WeaponLayout, CarriesOpeningsToAnotherForm) {
  Dict turret = WeaponLayout::new_turret();
  Armor::set_present(turret, 4, false);  // its front
  WeaponLayout::turret_form(turret, 6);
  int open = 0;
  const std::array shell{Hull::turret_solid(turret)};
  // The new form may split the front into several panels, so the opening is checked by the face
  // each one belongs to: those of face 4 are open and the others present.
  for (const ArmorPanel& panel : Hull::panel_pieces(shell)) {
    const bool present = Armor::present(turret, panel.panel);
    EXPECT_EQ(present, panel.face != 4);
    open += !present;
  }
  // Without this the loop would also pass if the new form had no front panel at all.
  EXPECT_GT(open, 0);
  WeaponLayout::turret_form(turret, 0);
  EXPECT_FALSE(turret.has("cast"));
  EXPECT_FALSE(Armor::present(turret, 4));
  // Copied, because turret_form works on the record in place and could change the expected value
  // along with it.
  const Value openings = turret["open_panels"].copy();
  WeaponLayout::turret_form(turret, 2);
  EXPECT_EQ(turret["open_panels"], openings);
}

}  // namespace
}  // namespace tess
