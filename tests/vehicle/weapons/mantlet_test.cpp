/*
 * Checks how a gun's shield is sized, shaped and fitted to the armour, and how the ports around
 * its bore are cut. Designs and guns are Dicts changed by key, then handed to Mantlet::settings
 * for the sizes, to Mantlet::fit for bodies, ports, masses and a status text, or to
 * Mantlet::port_panels for the opened armour. A gun need not be in the design to be fitted. The
 * port test does insert its guns, since port_panels is given just the design and a host.
 */
#include <gtest/gtest.h>

#include <map>

#include "engine/core/random.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/kit/turreted_hull.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/mantlet.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

// Every edge is run through once in each direction.
bool closed_surface(std::span<const Vec3> triangles) {
  // The key holds the exact coordinates of both ends, so corners that differ by a rounding error
  // count as separate edges. Two neighbours run their shared edge in opposite directions, which
  // adds and subtracts one on the same key and leaves zero. An empty list passes too, so callers
  // need a second check that there is a body at all.
  std::map<std::array<double, 6>, int> edges;
  for (std::size_t i = 0; i < triangles.size(); ++i) {
    // The third corner of a triangle leads back to its first: i = 5 pairs with 3. The length must
    // be a multiple of three.
    const Vec3 &a = triangles[i], &b = triangles[i % 3 == 2 ? i - 2 : i + 1];
    ++edges[{a.x, a.y, a.z, b.x, b.y, b.z}];
    --edges[{b.x, b.y, b.z, a.x, a.y, a.z}];
  }
  return std::ranges::all_of(edges, [](const auto& edge) { return edge.second == 0; });
}

TEST(Mantlet, TakesItsSizeFromTheGun) {
  const Dict hull = Design::blank().dict("hull");
  const auto plain = Mantlet::settings(WeaponLayout::new_gun(0), hull);
  EXPECT_EQ(plain.style, 2);
  EXPECT_NEAR(plain.width, 0.59, 1e-9);
  EXPECT_NEAR(plain.height, 0.37, 1e-9);
  EXPECT_EQ(plain.mm, Armor::thickness(hull, 4));
  EXPECT_EQ(plain.offset, Mantlet::REST_OFFSET);
  EXPECT_EQ(plain.material, 1);
  // Both sides grow by the same factor, about 1.351: 0.59 becomes 0.79706 and 0.37 becomes
  // 0.49985.
  const auto large = Mantlet::settings(with(WeaponLayout::new_gun(0), {{"size", 120.0}}), hull);
  EXPECT_NEAR(large.width, 0.79706, 1e-5);
  EXPECT_NEAR(large.height, 0.49985, 1e-5);

  const Dict heavy = WeaponLayout::new_machine_gun(0, MG::HEAVY, MG::BALL, 0);
  const auto ball = Mantlet::settings(heavy, hull);
  EXPECT_EQ(ball.style, 4);
  EXPECT_NEAR(ball.width, 0.3876, 1e-9);
  EXPECT_NEAR(ball.height, 0.3648, 1e-9);
  EXPECT_LE(ball.mm, 31);
  EXPECT_NEAR(distance(Mantlet::socket(heavy), Vec2(0.1026, 0.09576)), 0, 1e-9);
}

// Every style on plates and on cast walls: closed bodies that stand before the armour.
TEST(Mantlet, FitsTheArmor) {
  for (const int form : {1, 3, 5, 7}) {
    const Dict design = turreted_hull(form);
    for (int style = 0; style < 6; ++style) {
      for (const int kind : {0, 1, 2}) {  // main gun, autocannon, twin
        Dict gun = kind == 0 ? WeaponLayout::new_gun(1) : WeaponLayout::new_autocannon(1);
        if (kind == 2) gun.dict("auto").set("twin", true);
        gun.merge({{"shield_style", double(style)}, {"shield_mm", 60.0}});
        const auto fit = Mantlet::fit(design, gun);
        // Stops the test when there is no wall, because the next lines dereference it.
        ASSERT_TRUE(fit->wall);
        EXPECT_NEAR(fit->wall->entry, 0, 1e-6);
        EXPECT_NEAR(fit->wall->exit, 0.033, 0.02);
        if (style == 0) {
          EXPECT_TRUE(fit->shape.faces.empty() && fit->frame.faces.empty());
          continue;
        }
        // The streamed digits name the failing combination: 352 is form 3, style 5, twin.
        EXPECT_EQ(fit->status, "已贴合装甲面") << form << style << kind;
        EXPECT_EQ(fit->shape.sections.size(), kind == 2 ? 2 : 1);
        EXPECT_EQ(fit->shield_ports.size(), kind == 2 ? 4 : 2);
        for (const Mantlet::Shape* body : {&fit->shape, &fit->frame}) {
          EXPECT_TRUE(closed_surface(body->faces));
          EXPECT_GT(moments(body->faces).volume, 0.0003);
        }
        EXPECT_GT(fit->shape.mass, 20);
        EXPECT_LT(fit->shape.mass, 400);
        const Vec2 span = Mantlet::bore_span(*fit);
        // A twin, with its two sections, must report a span of exactly zero, and the single guns
        // must not.
        EXPECT_EQ(span == Vec2(0.0), kind == 2);

        // The bore runs along the barrel.
        for (const auto& port : fit->shield_ports) {
          const Transform at = port.reference;
          const Vec3 barrel = at * Vec3(*port.lane, 0, 0), way = at.direction(FORWARD);
          // Moves along the bore until z equals the plane's d, so the barrel must not lie parallel
          // to the port. The point reached has to be within 3 cm of the port's origin.
          const Vec3 crossing = barrel + way * ((port.plane.d - barrel.z) / way.z);
          EXPECT_LT(length(Vec2(crossing)), 0.03);
        }
      }
    }
  }
}

TEST(Mantlet, SaysWhatIsWrong) {
  const Dict design = turreted_hull(1);
  // Each call starts from a new gun, so the changes of one case do not carry over into the next.
  const auto status = [&](std::initializer_list<std::pair<Key, Value>> changes) {
    return Mantlet::fit(design, with(WeaponLayout::new_gun(1), changes))->status;
  };
  EXPECT_EQ(status({{"shield_width", 2.4}, {"shield_height", 1.5}}), "炮盾边缘超出塔面，可调尺寸或安装高度");
  EXPECT_EQ(status({{"shield_offset", numbers(Vec3(0.1, 0, -0.07))}}),
            "炮盾偏离自动位置，请检查炮口周围的间隙");
  EXPECT_EQ(status({{"mount_height", 3.0}}), "炮口轴线未落在有效装甲面");
  Dict open = WeaponLayout::new_autocannon(1);
  open.dict("auto").set("open", true);
  EXPECT_EQ(Mantlet::fit(design, open)->status, "开放式炮架 · 前部装甲盾");
  const auto howitzer = Mantlet::fit(
      design, with(WeaponLayout::new_gun(0), {{"cannon_template", "howitzer"}, {"size", 108.0}}));
  EXPECT_EQ(howitzer->status, "高角炮架 · 炮尾位于甲板上方");
  EXPECT_NEAR(howitzer->frame.mass, 115, 1e-9);
}

TEST(Mantlet, FixedBoresLeaveRoomForTheSwing) {
  const Dict design = turreted_hull(1);
  const auto moving = Mantlet::fit(design, WeaponLayout::new_gun(1));
  const auto fixed = Mantlet::fit(design, with(WeaponLayout::new_gun(1), {{"shield_fixed", true}}));
  // Each of the two ports gains more than 4 mm of half height, hence over 8 mm from edge to edge.
  for (int i = 0; i < 2; ++i)
    EXPECT_GT(fixed->shield_ports[i].half.y, moving->shield_ports[i].half.y + 0.004);
}

TEST(Mantlet, CutsGunPorts) {
  // The seed is fixed, and the generator lives outside the loop so that each form gets other
  // positions.
  Random random(11);
  for (int form = 0; form < 9; ++form) {
    const Dict design = turreted_hull(form);
    for (int i = 0; i < 6; ++i) {
      const int host = i % 2;
      // Guns 0 to 3 alternate between hull and turret; the last two are ball machine guns in the
      // hull.
      Dict gun = i < 4 ? WeaponLayout::new_gun(host) : WeaponLayout::new_machine_gun(0, 0, MG::BALL, 0);
      gun.set("p", numbers(Vec3(random.real(-0.5, 0.5), random.real(-0.1, 0.1), 0)));
      gun.set("yaw", random.real(-8, 8));
      WeaponLayout::insert(design, "guns", gun);
    }
    for (const int host : {0, 1}) {
      const ArmorPanels whole = Hull::panel_pieces(Hull::solids(design, host));
      const ArmorPanels opened = Mantlet::port_panels(design, host, whole);
      // Cutting divides the panels and marks pieces as ports but removes none, so the total area
      // stays.
      EXPECT_NEAR(area(opened), area(whole), 1e-4);
      ArmorPanels ports;
      for (const ArmorPanel& panel : opened)
        if (panel.port) ports.push_back(panel);
      const Vec2 half = Mantlet::socket(WeaponLayout::new_gun(0));
      // A rectangle with these half extents covers 4 * half.x * half.y, so 3.5 asks for seven
      // eighths of one gun's opening. Ports may overlap, so the bound does not count the guns.
      EXPECT_GT(area(ports), 3.5 * half.x * half.y);
    }
  }
}

}  // namespace
}  // namespace tess
