// Stations on free structures: they stand where they stood before the conversion.

#include <gtest/gtest.h>

#include "vehicle/compiler/design.hpp"
#include "vehicle/interior/armor_openings.hpp"
#include "vehicle/interior/interior_layout.hpp"
#include "vehicle/kit/freed.hpp"
#include "vehicle/kit/turreted_hull.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/mantlet.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

// Equips a blank design with a turret, two guns, two machine guns and a hatch on either host,
// frees a copy and compares the two. Host 0 is the hull, host 1 the turret. Form 6 adds a cast
// turret to the plain ones.
TEST(FreeStations, StandWhereTheyStood) {
  for (const int form : {0, 2, 6}) {
    const Dict design = Design::blank();
    Dict turret = WeaponLayout::new_turret();
    turret.merge({{"ring_width", 1.2}, {"ring_length", 1.2}});
    WeaponLayout::insert(design, "turrets", turret);
    // The turret is already in the design; the design shares its content, so the change of form
    // arrives there as well.
    WeaponLayout::turret_form(turret, form);
    WeaponLayout::insert(design, "guns", WeaponLayout::new_gun(1));
    WeaponLayout::insert(design, "guns", WeaponLayout::new_gun(0));
    WeaponLayout::insert(design, "guns", WeaponLayout::new_machine_gun(1, 0, MG::ROOF, 0));
    WeaponLayout::insert(design, "guns", WeaponLayout::new_machine_gun(0, 0, MG::FREE, 0));
    for (const int host : {0, 1}) {
      Dict hatch = Hatch::defaults("hatch_round");
      // The hull's hatch goes on the roof that this design has, the turret's at a fixed height.
      const double top = host == 0 ? WeaponLayout::roof(design) : 0.77;
      hatch.merge({{"turret_id", double(host)}, {"p", numbers(Vec3(0.3, top, host == 0 ? 1.8 : 0.1))}});
      hatch.merge({{"width", 0.6}, {"length", 0.6}});
      WeaponLayout::insert(design, "hatches", hatch);
    }

    const Dict free = freed(design);
    const DesignContext before(design), after(free);
    // Only the places are compared, not the directions.
    const auto moved = [](const Transform& a, const Transform& b) { return distance(a.origin, b.origin); };
    EXPECT_LT(moved(WeaponLayout::host_pose(before, 1), WeaponLayout::host_pose(after, 1)), 1e-4);
    // Both lists keep their order, so the same index means the same gun. It may shift by 1 mm, and
    // its mantlet's mass by 5 %.
    for (std::size_t i = 0; i < 4; ++i) {
      const Dict gun = design.array("guns").dict(i), same = free.array("guns").dict(i);
      EXPECT_LT(moved(WeaponLayout::gun_pose(before, gun), WeaponLayout::gun_pose(after, same)), 1e-3);
      const auto fit = Mantlet::fit(before, gun), free_fit = Mantlet::fit(after, same);
      EXPECT_EQ(fit->status, free_fit->status);
      EXPECT_NEAR(fit->shape.mass, free_fit->shape.mass, 0.05 * fit->shape.mass);
    }
    // A free turret has no form to read a ring from, so the suggestion must at least be a usable
    // size.
    const double round = WeaponLayout::recommended_ring(after.structure(1));
    EXPECT_GE(round, 0.27);
    EXPECT_LT(round, 0.8);

    for (const int host : {0, 1}) {
      const auto armor = opened_armor(before, host, true), free_armor = opened_armor(after, host);
      EXPECT_EQ(free_armor->fittings.size(), 1);
      // The conversion may cut the plates up differently, so areas are compared, not panels.
      EXPECT_NEAR(port_area(free_armor->panels), port_area(armor->panels), 0.01);
      EXPECT_NEAR(area(free_armor->panels), area(armor->panels), 0.001);
      double lined = 0;
      for (const auto& [id, site] : *InteriorLayout::surfaces(after, host)) lined += site.area;
      const ArmorPanels walls = Hull::panel_pieces(Hull::solids(after, host, ArmorSide::INNER));
      // Two independent ways to one number: the surfaces offered for lining must add up to the
      // inner walls less the openings.
      EXPECT_NEAR(lined, area(walls) - port_area(free_armor->panels), 0.02);
    }
  }
}

TEST(FreeStations, VisionDevicesCarryGuns) {
  const Dict design = Design::blank();
  WeaponLayout::insert(design, "turrets", WeaponLayout::new_turret());
  Dict free = freed(design);
  // In the second round the hull's device is still in the list, so the gun has to find the one on
  // its own host.
  for (const int host : {0, 1}) {
    const Dict device = Observation::recommend(free, 5, {0.2, 1, 0.5}, host);
    ASSERT_FALSE(device.empty());
    free.make_array("optics").push(device);
    const Dict gun = WeaponLayout::new_machine_gun(host, 0, MG::ROOF, 0);
    ASSERT_TRUE(WeaponLayout::bind_cupola(free, gun));
    // The device's place is given in the design, the gun's seat on its host, so the former is
    // brought over first.
    const Vec3 foot = WeaponLayout::host_pose(free, host).rigid_inverse() * device.vec3("p");
    const Vec3 seat = WeaponLayout::gun_mount(free, gun).origin;
    EXPECT_NEAR(seat.x, foot.x, 1e-6);
    // The gun sits 0.59 m above the foot of the device and straight over it in x.
    EXPECT_NEAR(seat.y - foot.y, 0.29 + 0.1 + 0.2, 1e-6);
  }
}

}  // namespace
}  // namespace tess
