/*
 * Checks where turrets and guns stand, how they move together, how far guns can swing, whether
 * they are exposed, and the sizes of turret rings. The helpers build parts, insert them into a
 * design and return handles that still refer to the inserted part, so a test can alter it
 * afterwards. Guns find their turret, parent gun or cupola by id, which is why ids are read after
 * insertion and hosts are inserted before the parts they carry. Expected positions are worked out
 * in the test from the roof, the hull's measures or another pose.
 */
#include <gtest/gtest.h>

#include "vehicle/compiler/design.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

namespace Weapons = WeaponLayout;

// The returned handle shares its data with the design: setting mount_mode on it later changes the
// turret that guns look up.
Dict turret_at(const Dict& design, const Vec3& place, double yaw = 0) {
  Dict turret = Weapons::new_turret();
  turret.merge({{"p", numbers(place)}, {"yaw", yaw}});
  Weapons::insert(design, "turrets", turret);
  return turret;
}

// The changes go in before the insertion. A copy of the handle is taken by value, yet it still
// refers to the caller's gun.
Dict gun_on(const Dict& design, Dict gun, std::initializer_list<std::pair<Key, Value>> changes = {}) {
  gun.merge(Dict(changes));
  Weapons::insert(design, "guns", gun);
  return gun;
}

void expect_near(const Vec3& a, const Vec3& b, double tolerance = 1e-9) {
  EXPECT_LT(distance(a, b), tolerance)
      << a.x << " " << a.y << " " << a.z << " / " << b.x << " " << b.y << " " << b.z;
}

TEST(WeaponPoses, TurretsStandOnTheRoof) {
  const Dict design = Design::blank();
  Dict turret = turret_at(design, {0.3, 0.05, 0.4}, 30);
  const double roof = Weapons::roof(design);
  // Height above the roof with the turret's own 0.05 taken off, so that just the part due to the
  // ring remains.
  const auto gap = [&] { return Weapons::turret_pose(design, turret).origin.y - roof - 0.05; };
  EXPECT_NEAR(gap(), 0.08, 1e-9);
  turret.set("ring_height", 0.5);
  // With the starting mount mode the ring height counts; mode 1 ignores the 0.5 still set and
  // returns to 0.08, and mode 2 puts the turret straight on the roof.
  EXPECT_NEAR(gap(), 0.46, 1e-9);
  turret.set("mount_mode", 1.0);
  EXPECT_NEAR(gap(), 0.08, 1e-9);
  turret.set("mount_mode", 2.0);
  EXPECT_NEAR(gap(), 0, 1e-9);
  // An id that belongs to no turret gives the identity, the same as standing in the hull's axes.
  EXPECT_EQ(Weapons::host_pose(design, 99), Transform());
}

TEST(WeaponPoses, GunsStandWhereTheirMountSays) {
  const Dict design = Design::blank();
  const double height = design.dict("hull").real("height"), length = design.dict("hull").real("length");
  const Dict bow = gun_on(design, Weapons::new_gun(0), {{"p", numbers(Vec3(0.2, 0, 0.1))}});
  const Vec3 muzzle = Weapons::gun_mount(design, bow).origin;
  EXPECT_NEAR(muzzle.y, 0.02 * height, 1e-9);
  // A ray starts well ahead of the hull at the muzzle's own x and y and runs back to the first
  // armour. The gun's z of 0.1 is thus measured from the skin and not from the hull's origin.
  const auto skin =
      Hull::skin_hit(Hull::solids(design, 0), {muzzle.x, muzzle.y, -9}, BACK, design.dict("hull"));
  ASSERT_TRUE(skin);
  EXPECT_NEAR(muzzle.z, skin->point.z + 0.1, 1e-6);

  const double roof = Weapons::roof(design);
  // These guns are never inserted, as gun_mount can place a gun from its own settings and the
  // design.
  const auto stands = [&](Dict gun) { return Weapons::gun_mount(design, gun).origin; };
  Dict open = Weapons::new_autocannon(0);
  open.dict("auto").set("open", true);
  expect_near(stands(open), {0, roof + 0.22, 0});
  expect_near(stands(Weapons::new_machine_gun(0, 0, MG::FREE, 0)), {0, roof + 0.2, 0});
  Dict howitzer = Weapons::new_gun(0);
  Arms::set_template(howitzer, GunFamily::HOWITZER);
  expect_near(stands(howitzer), {0, roof + 0.9, 0});
  turret_at(design, {0, 0, 0});
  // With a turret in the design the howitzer moves forward by 0.29 of the hull length, at an
  // unchanged height.
  expect_near(stands(howitzer), {0, roof + 0.9, -0.29 * length});
}

// Two turrets, one of them cast, each with a gun, its coaxial machine gun and one on the
// roof; another machine gun on a cupola, and one in the hull.
Dict armed_design(double side) {
  // Passing 1 or -1 gives two mirrored designs: x positions, yaws and the side of the coaxial gun
  // change sign, while heights, z and tilt stay. The order of insertion matters, because the test
  // pairs guns by index and takes guns 0 and 1 as parent and coaxial.
  const Dict design = Design::blank();
  const Dict first = turret_at(design, {0.2 * side, 0, 0.4}, 25 * side);
  const Dict second = turret_at(design, {-0.1 * side, 0.1, -1}, -70 * side);
  Weapons::turret_form(second, 6);
  for (const Dict& turret : {first, second}) {
    const int host = int(turret.whole("id"));
    const Dict gun = gun_on(design, Weapons::new_gun(host),
                            {{"p", numbers(Vec3(0.15 * side, 0, 0))}, {"yaw", 3.0 * side}, {"tilt", 2.0}});
    const Dict coaxial = gun_on(design, Weapons::new_machine_gun(host, 1, MG::COAX, int(gun.whole("id"))));
    coaxial.dict("mg").set("side", -side);
    gun_on(design, Weapons::new_machine_gun(host, 2, MG::ROOF, 0),
           {{"p", numbers(Vec3(0.3 * side, 0, 0.2))}});
  }
  gun_on(design, Weapons::new_machine_gun(0, 1, MG::BALL, 0), {{"p", numbers(Vec3(0.4 * side, 0, 0))}});

  Dict cupola = Hatch::defaults("cupola_modern");
  cupola.merge({{"turret_id", first["id"]}, {"p", numbers(Vec3(-0.3 * side, 0.8, 0.3))}, {"bracket", 3.0}});
  Weapons::insert(design, "hatches", cupola);
  const Dict on_cupola = gun_on(design, Weapons::new_machine_gun(int(first.whole("id")), 0, MG::ROOF, 0));
  // A fatal ASSERT cannot be used here, since it needs a function that returns void.
  EXPECT_TRUE(Weapons::bind_cupola(design, on_cupola));
  return design;
}

TEST(WeaponPoses, GunsFollowTheirTurretAndMirror) {
  const Dict right = armed_design(1), left = armed_design(-1);
  const DesignContext before(right), opposite(left);
  // A separate copy is needed, as setting values through a plain handle would move the turret in
  // the first design too.
  const Dict moved = right.copy();
  Dict turret = moved.array("turrets").dict(0);
  turret.merge({{"p", numbers(Vec3(0.1, 0.2, 0.6))}, {"yaw", -100.0}, {"tilt", 8.0}});
  const DesignContext after(moved);
  const Array guns = right.array("guns");
  for (std::size_t i = 0; i < guns.size(); ++i) {
    const Dict gun = guns.dict(i);
    const Transform pose = Weapons::gun_pose(before, gun);
    const Transform mirror = Weapons::gun_pose(opposite, left.array("guns").dict(i));
    // Facets of cast walls are not quite symmetric.
    expect_near(mirror.origin, mirrored(pose.origin), 1e-4);
    expect_near(mirror.basis[2], mirrored(pose.basis[2]));

    const bool follows = gun.whole("turret_id") == turret.whole("id");
    // Takes a point from the old turret into its axes and out again through the new pose. Guns of
    // the other turret and of the hull get the identity, so they must not move at all.
    const Transform way = follows ? Weapons::turret_pose(after, turret) *
                                        Weapons::host_pose(before, int(turret.whole("id"))).rigid_inverse()
                                  : Transform();
    expect_near(Weapons::gun_pose(after, moved.array("guns").dict(i)).origin, way * pose.origin);
  }

  // The coaxial gun stands beside its parent, in the parent's own axes.
  const Dict gun = guns.dict(0);
  // The parent's inverse pose removes turret yaw, gun yaw and tilt together. What is left is 0.3
  // plus the parent's tube radius to the left and 0.03 forward.
  const Vec3 beside =
      Weapons::gun_pose(before, gun).rigid_inverse() * Weapons::gun_pose(before, guns.dict(1)).origin;
  expect_near(beside, {-0.3 - Arms::tube_radii(gun)[0], 0, -0.03});
}

TEST(WeaponPoses, ArcsAndExposure) {
  const Dict design = Design::blank();
  const int ring = int(turret_at(design, {0, 0, 0}).whole("id"));
  Dict casemate = turret_at(design, {0, 0, 1});
  // In this mode the turret does not turn, so its gun gets the 5 degrees of a hull gun instead of
  // the 0 of a gun on a turning ring.
  casemate.set("mount_mode", 2.0);
  const int fixed = int(casemate.whole("id"));
  Dict open = Weapons::new_autocannon(ring);
  open.dict("auto").set("open", true);
  const int open_id = int(gun_on(design, open).whole("id"));
  const int plain_id = int(gun_on(design, Weapons::new_gun(ring)).whole("id"));
  Dict rigid = Weapons::new_gun(0);
  rigid.set("rigid_mount", true);
  Dict circle = gun_on(design, Weapons::new_machine_gun(0, 0, MG::COAX, 0));
  // Made its own parent on purpose: the search through parents must end and give an answer.
  circle.dict("mg").set("parent", circle["id"]);

  struct Case {
    Dict gun;
    double arc;
    bool exposed;
  };
  // A coaxial gun is exposed when its parent is, here the open autocannon. With parent 99, which
  // does not exist, it counts as covered and has no arc.
  for (const Case& expected : {Case{Weapons::new_gun(ring), 0, false},
                               {Weapons::new_gun(fixed), 5, false},
                               {Weapons::new_gun(0), 5, false},
                               {rigid, 0, false},
                               {open, 0, true},
                               {Weapons::new_machine_gun(0, 0, MG::BALL, 0), 18, false},
                               {Weapons::new_machine_gun(0, 0, MG::FREE, 0), 110, true},
                               {Weapons::new_machine_gun(ring, 0, MG::COAX, open_id), 0, true},
                               {Weapons::new_machine_gun(ring, 0, MG::COAX, plain_id), 0, false},
                               {Weapons::new_machine_gun(ring, 0, MG::COAX, 99), 0, false},
                               {circle, 0, false}}) {
    EXPECT_EQ(Weapons::horizontal_arc(design, expected.gun), expected.arc);
    EXPECT_EQ(Weapons::weapon_exposed(design, expected.gun), expected.exposed);
  }
}

TEST(TurretRings, HaveSizesAndFit) {
  Dict turret = Weapons::new_turret();
  // The three figures hang together: the aperture is 0.8 of the radius, and the mass is 75 times
  // the radius.
  EXPECT_NEAR(Weapons::ring_radius(turret), 0.7812, 1e-9);
  EXPECT_NEAR(Weapons::ring_aperture(turret), 0.62496, 1e-9);
  EXPECT_NEAR(Weapons::ring_mass(turret), 58.59, 0.005);
  turret.set("ring_width", 1.2);
  // Setting the width leaves the length at twice the radius, 2 * 0.7812.
  EXPECT_NEAR(Weapons::ring_size(turret).y, 1.5624, 1e-9);
  turret.merge({{"ring_length", 1.4}, {"ring_diameter", 3.0}, {"mount_mode", 1.0}});
  // In mode 1 width and length count and the diameter of 3.0 is ignored. There is no opening below
  // either, so the aperture is zero.
  EXPECT_EQ(Weapons::ring_size(turret), Vec2(1.2, 1.4));
  EXPECT_EQ(Weapons::ring_aperture(turret), 0);
  // The recommended radius must stay within 0.27 and 0.99 for each of the nine forms, however
  // small or large the turret.
  for (int form = 0; form <= 8; ++form) {
    Weapons::turret_form(turret, form);
    const double radius = Weapons::recommended_ring(turret);
    EXPECT_GE(radius, 0.27);
    EXPECT_LE(radius, 0.5 * 1.98);
  }

  // Two half spaces, x up to 1 and y up to 0.
  const std::vector<Plane> walls{{RIGHT, 1}, {UP, 0}};
  // About 1 mm of overlap is allowed: 0.4009 + 0.6 reaches 1.0009 and passes, 0.4011 + 0.6 reaches
  // 1.0011 and fails.
  EXPECT_TRUE(Weapons::ring_fits(walls, {0.4009, 0, 0}, 0.6));
  EXPECT_FALSE(Weapons::ring_fits(walls, {0.4011, 0, 0}, 0.6));
  EXPECT_TRUE(Weapons::ring_fits(walls, {0.5, 0, 0}, 0.5, 3));
  // Same centre and size as the line before, but turned by 45 degrees. The answer changes, so the
  // check has to take the ring's orientation into account.
  EXPECT_FALSE(Weapons::ring_fits(walls, {0.5, 0, 0}, 0.5, 3, rotation(Angles{0, 45})));
}

}  // namespace
}  // namespace tess
