/*
 * Checks edits of a vehicle design: mirroring, copying and removing parts, moving what serves a
 * gun, and laying out road wheels. The broad tests try an edit on each part of many vehicles and
 * check general rules, for example that the design still decodes and that a second sync changes
 * nothing. The narrow ones build a small design and check exact values. Dict and Array are handles
 * to shared data: an edit through a const Dict changes the design, a record fetched earlier sees
 * later edits, and a state to compare with must be taken with copy().
 */
#include "workshop/planning/edit.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/loose_parts.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/kit/battle_tank.hpp"
#include "vehicle/kit/freed.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/running/track_wheels.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

// Road wheels are not listed, as they are kept per side and have tests of their own further down.
constexpr std::array<std::string_view, 6> LISTS{"modules", "armor", "accessories",
                                                "hatches", "guns",  "turrets"};

// A tank with some of everything, and with parts that others carry.
Dict laden_tank() {
  const Dict design = battle_tank();
  WeaponLayout::set_primary(design, 2);
  // The context gets a copy, so the surfaces and the gun pose below belong to the tank as it was
  // before the armour was added.
  const DesignContext context(design.copy());
  const auto surfaces = ReactiveMounts::frames(context);
  // The search has to succeed, since its result is used at once: battle_tank() must keep a surface
  // on host 1 whose support id is above 0.
  const auto on_module = std::ranges::find_if(
      *surfaces, [](const MountFrame& frame) { return frame.support_id > 0 && frame.host == 1; });
  const Vec3 middle = on_module->to_vehicle(on_module->rect.center());
  WeaponLayout::insert(design, "armor", ReactiveMounts::fit(0, *on_module, middle, *surfaces));
  const Transform gun = WeaponLayout::gun_pose(context, WeaponLayout::gun(context.design, 2));
  // This plate is placed by a pose, 0.4 along the gun's x axis, while the one before was fitted to
  // a surface.
  WeaponLayout::insert(design, "armor",
                       ReactiveMounts::position_free(ERA::new_part(0), 1, gun.moved({0.4, 0, 0}), 2));

  // Hands the new part back, so that it can be bound to a carrier after it has joined the design.
  const auto decorate = [&](std::string_view kind, const Vec3& at) {
    const Dict part{{"type", kind}, {"p", numbers(at)}};
    design.array("accessories").push(part);
    return part;
  };
  Addons::bind(decorate("dec028", {}), Addons::Carrier::GUN, 2, 1, gun, gun.moved({0.1, 0.2, 0}));
  const Dict crate = decorate("crate", {0.9, 0.93, 2});
  // The crate needs its id first, because the binding below names its carrier by id.
  const int id = Addons::identify(design, crate);
  Addons::bind(decorate("dec030", {}), Addons::Carrier::STORAGE, id, 0, own_pose(crate), at({0.9, 1.3, 2.1}));
  return design;
}

// The vehicles that come with the game, and one that has some of everything.
std::vector<std::pair<std::string_view, Dict>> vehicles() {
  std::vector<std::pair<std::string_view, Dict>> designs{{"laden tank", laden_tank()},
                                                         {"free tank", freed(laden_tank())}};
  for (const Samples::Sample& sample : Samples::SAMPLES)
    designs.emplace_back(sample.stem, Samples::read(sample.id)->design);
  return designs;
}

// Tries something with every part of theirs. The edit gets a design of its own each time.
template <class Edit>
void with_every_part(Edit edit) {
  for (const auto& [name, design] : vehicles()) {
    for (const std::string_view list : LISTS) {
      // The edits work on copies, so the size and the indices of this list hold through the loop.
      for (int i = 0; i < int(design.array(list).size()); ++i) {
        SCOPED_TRACE(testing::Message()
                     << name << ": " << list << " " << i << " " << design.array(list).dict(i).text("type"));
        edit(design.copy(), list, i);
      }
    }
  }
}

// Decoding gets a copy, so it can't alter the design that the caller goes on to compare. An empty
// result means refusal.
void expect_loads(const Dict& design) {
  EXPECT_FALSE(Design::decode(design.copy()).empty()) << "it would be refused when it is loaded";
}

// Vehicle space.
Transform pose_of(const Dict& design, std::string_view list, const Dict& part) {
  const DesignContext context(design);
  if (list == "modules") return Design::part_pose(context, part);
  if (list == "armor") return Plate::pose(part, *ReactiveMounts::frames(context));
  if (list == "accessories") return Addons::pose(part, *Plate::frames(context), context);
  if (list == "guns") return WeaponLayout::gun_pose(context, part);
  if (list == "turrets") return WeaponLayout::turret_pose(context, part);
  // Hatches end up here: their own pose is relative to the host, so it is set on the host's pose.
  return WeaponLayout::host_pose(context, host_of(part)) * own_pose(part);
}

// Finds the twin by the shared pair number, then compares its pose with the reflected pose of the
// part. The part must already have been mirrored.
void expect_opposite(const Dict& design, std::string_view list, int index) {
  const Array items = design.array(list);
  const Dict part = items.dict(index);
  // The part carries the same pair number as its twin, so it has to be left out of the search.
  const auto is_twin = [&](const Value& other) {
    return !other.dict().same(part) && other.dict()["pair"] == part["pair"];
  };
  const auto twin = std::ranges::find_if(items, is_twin);
  // A failed assertion leaves this helper before the missing twin is used, but the calling test
  // goes on.
  ASSERT_NE(twin, items.end());
  const Transform found = pose_of(design, list, twin->dict());
  Transform wanted = mirrored(pose_of(design, list, part));
  // The twin of a cupola's gun has no cupola to stand on, so its height may differ. Its x and z
  // must still match.
  if (part.dict("mg").has("cupola_id")) wanted.origin.y = found.origin.y;  // there is no second cupola
  EXPECT_LT(distance(wanted.origin, found.origin), 0.002);
  // In a rigid pose axis 0 follows from the other two. A dot product of 0.9999 allows a tilt of
  // about 0.8 degrees.
  for (const int axis : {1, 2}) EXPECT_GT(dot(wanted.basis[axis], found.basis[axis]), 0.9999);
}

// Parts that sync_part declines are passed over and not counted, so the check at the end has to
// show that enough were mirrored.
TEST(Edit, MirrorsEveryPartOnceOnly) {
  std::map<std::string_view, int> mirrored;
  with_every_part([&](const Dict& design, std::string_view list, int index) {
    if (!Edit::sync_part(design, list, index)) return;
    ++mirrored[list];
    expect_loads(design);
    expect_opposite(design, list, index);
    // The second sync must find the twin that the first one made. If it added another, or shifted
    // the first by a little each time, the design would differ from this copy.
    const Dict once = design.copy();
    EXPECT_TRUE(Edit::sync_part(design, list, index));
    EXPECT_EQ(design, once);
  });
  // A list where nothing was mirrored reads as 0 here and fails, since at least two are needed.
  // For turrets the bound is −1, so none at all is accepted.
  for (const std::string_view list : LISTS) EXPECT_GT(mirrored[list], list == "turrets" ? -1 : 1) << list;
}

// A turret's twin brings along what belongs to the turret, so the parts on it are checked as well
// as the turret itself.
TEST(Edit, MirrorsWholeTurrets) {
  int twins = 0;
  for (const auto& [name, design] : vehicles()) {
    SCOPED_TRACE(name);
    Dict turret = design.array("turrets").dict(0);
    // A vehicle without turrets gives an empty record here.
    if (turret.empty()) continue;
    // Moves the turret sideways and turns it, so that its mirror image has another place and
    // another yaw than the turret itself.
    turret.merge({{"p", numbers(turret.vec3("p") + RIGHT * 0.7)}, {"yaw", 15.0}});
    for (Dict part : records(design, "accessories")) part.remove("pair");
    if (!Edit::sync_part(design, "turrets", 0)) continue;
    ++twins;
    expect_loads(design);
    expect_opposite(design, "turrets", 0);
    for (const std::string_view list : {"modules", "armor", "guns"}) {
      const Array items = design.array(list);
      for (int i = 0; i < int(items.size()); ++i) {
        const Dict part = items.dict(i);
        // Armour names its host through its mount, the other two lists name it directly.
        const int host = list == "armor" ? mount_host(part) : host_of(part);
        SCOPED_TRACE(testing::Message() << list << " " << i << " " << part.text("type"));
        // Parts without a pair number have no twin to compare with, so they are passed over.
        if (host == id_of(turret) && part.has("pair")) expect_opposite(design, list, i);
      }
    }
    const Dict once = design.copy();
    EXPECT_TRUE(Edit::sync_part(design, "turrets", 0));
    EXPECT_EQ(design, once);
  }
  // The loop skips vehicles in two places. This bound makes the test fail if fewer than six
  // turrets got a twin.
  EXPECT_GT(twins, 5);
}

TEST(Edit, RemovesEveryPartCleanly) {
  with_every_part([&](const Dict& design, std::string_view list, int index) {
    for (const bool mirror : {false, true}) {
      // Both removals start from the whole design, so the index still means the same part the
      // second time.
      const Dict rest = design.copy();
      const std::size_t before = rest.array(list).size();
      Edit::remove_part(rest, list, index, mirror);
      // Not exactly one fewer: with mirror set a twin goes too, which makes it two.
      EXPECT_LT(rest.array(list).size(), before);
      expect_loads(rest);
      if (!rest.array("guns").empty()) {
        // If guns are left, one of them must be the primary one, even when the gun that held this
        // rank was just removed. Two would be as wrong as none.
        EXPECT_EQ(1, std::ranges::count_if(rest.array("guns"),
                                           [](const Value& gun) { return gun.dict().flag("primary"); }));
      }
    }
  });
}

// Where the armour mounted on a turret is, in the turret's space.
std::vector<Vec3> armor_on(const Dict& design, const Dict& turret) {
  const DesignContext context(design);
  // A turret and its copy stand in different places. Seen from the turret, armour that was copied
  // faithfully has the same coordinates on both.
  const Transform to_turret = WeaponLayout::turret_pose(context, turret).rigid_inverse();
  std::vector<Vec3> places;
  for (const Dict& part : records(design, "armor")) {
    if (mount_host(part) != id_of(turret)) continue;
    places.push_back(to_turret * Plate::pose(part, *ReactiveMounts::frames(context)).origin);
  }
  return places;
}

// The order of the plates doesn't matter: each place on the turret needs a plate within 0.0001 of
// it on the copy, and the counts must agree.
void expect_same_armor(const Dict& design, const Dict& turret, const Dict& copy) {
  const std::vector<Vec3> ours = armor_on(design, turret), theirs = armor_on(design, copy);
  EXPECT_EQ(ours.size(), theirs.size());
  for (const Vec3& place : ours) {
    EXPECT_TRUE(
        std::ranges::any_of(theirs, [&](const Vec3& other) { return distance(place, other) < 1e-4; }));
  }
}

TEST(Edit, CopiesEveryPart) {
  int copied = 0;
  with_every_part([&](Dict design, std::string_view list, int index) {
    const Dict before = design.copy();
    const bool station = list == "turrets" || list == "guns";
    // Stays −1 for armour and hatches, which none of the calls below copies. A refused copy gives
    // a negative index too, and in both cases the design must be unchanged.
    int copy = -1;
    if (station) copy = Edit::duplicate_station(design, list, index);
    if (list == "modules") copy = Edit::duplicate_module(design, index);
    if (list == "accessories") copy = Edit::duplicate_accessory(design, index, *Plate::frames(design));
    if (copy < 0) {
      EXPECT_EQ(design, before);
      return;
    }
    ++copied;
    // A copy goes to the end of its list: with 5 parts before, its index is 5.
    EXPECT_EQ(copy, int(before.array(list).size()));
    expect_loads(design);
    if (list == "turrets") {  // what stood on a turret outlives it
      const Array turrets = design.array(list);
      // Removing the copy would leave its armour behind, so the comparison with the old design
      // further down can't be used for turrets.
      return expect_same_armor(design, turrets.dict(index), turrets.dict(copy));
    }
    const auto away = [&](int part) {  // m from the armour
      return Design::distance_to_armor(design, list, design.array(list).dict(part));
    };
    // An accessory that touched the armour must not have its copy left floating: closer than 0.01
    // before, the copy has to be within 0.1.
    if (list == "accessories" && away(index) < 0.01) EXPECT_LT(away(copy), 0.1) << index;
    Edit::remove_part(design, list, copy, false);
    // Taking the copy away doesn't give its id back, so the counter is reset before the designs
    // are compared.
    design.set("next_station_id", before["next_station_id"]);
    EXPECT_EQ(design, before);
  });
  // Refused copies return early, so without this bound the test would pass even if nothing was
  // ever copied.
  EXPECT_GT(copied, 100);
}

// Copies stand beside each other until the vehicle has no room for more.
TEST(Edit, CopiesNothingOutOfReach) {
  for (const char* list : {"modules", "accessories", "turrets"}) {
    Dict design = Samples::read(Samples::SAMPLES[0].id)->design.copy();
    int last = 0, copies = 0;
    // Each round copies the copy made before, so the row moves on until a call gives a negative
    // index. The refused call is counted too: after three copies the fourth call ends the loop
    // with copies at 4. The cap of 200 stops a row that never ends, and the check below then
    // fails.
    for (; last >= 0 && copies < 200; ++copies) {
      last = list == std::string_view("modules") ? Edit::duplicate_module(design, last)
             : list == std::string_view("accessories")
                 ? Edit::duplicate_accessory(design, last, *Plate::frames(design))
                 : Edit::duplicate_station(design, list, last);
    }
    EXPECT_LT(copies, 200) << list;
    expect_loads(design);
  }
}

// ---- Twins

Dict with_tank_at(double x) {
  // The template brings no modules, so the fuel tank has index 0 and a twin gets index 1.
  const Dict design = Design::hull_template(1);
  design.array("modules").push(Design::module_at(ModuleKind::FUEL, {x, 0, 0.4}));
  return design;
}

// What stands on the turret goes out with it. Whether sync_part makes a twin isn't asked here,
// only that the design can still be loaded afterwards.
TEST(Edit, MakesNoTwinsOutOfReach) {
  const Dict design = sample_tank();
  design.array("turrets").dict(0).set("p", numbers(Vec3(6.5, 0, 0)));  // dragged off the hull
  // The size is read again in each round, so twins added on the way get their turn as well.
  for (int i = 0; i < int(design.array("modules").size()); ++i) Edit::sync_part(design, "modules", i);
  expect_loads(design);
}

TEST(Edit, LeavesPartsOnTheCenterLineAlone) {
  // The two values lie on either side of the limit: at 0.02 a part still counts as being in the
  // middle, at 0.03 it gets a twin.
  const Dict middle = with_tank_at(0.02), aside = with_tank_at(0.03);
  EXPECT_FALSE(Edit::sync_part(middle, "modules", 0));
  EXPECT_EQ(middle, with_tank_at(0.02));

  ASSERT_TRUE(Edit::sync_part(aside, "modules", 0));
  const Dict tank = aside.array("modules").dict(0), twin = aside.array("modules").dict(1);
  // The first pair in a design gets the number 1, and both parts carry it.
  EXPECT_EQ(tank.real("pair"), 1);
  EXPECT_EQ(twin.real("pair"), 1);
  EXPECT_NEAR(twin.vec3("p").x, -0.03, 1e-9);
}

TEST(Edit, MirrorsNoHatchOntoItself) {
  // At 0.2 the hatch and its image would be 0.4 apart and get in each other's way. At 0.6 they are
  // 1.2 apart, and there is room for both.
  for (const double x : {0.2, 0.6}) {
    const Dict design = Design::hull_template(3);
    Dict hatch = Hatch::defaults("hatch_round");
    // Looks straight down from y = 5 to find the height of the roof at this x, so that the hatch
    // sits on the skin.
    const std::optional<SkinHit> roof =
        Hull::skin_hit(Hull::solids(design, 0), {x, 5, 1.5}, -UP, design.dict("hull"));
    ASSERT_TRUE(roof);
    hatch.set("p", numbers(roof->point));
    WeaponLayout::insert(design, "hatches", hatch);
    EXPECT_EQ(Edit::sync_part(design, "hatches", 0), x > 0.5) << x;
    // Each hatch in the design must also come out with a layout, whether there is one or a pair.
    EXPECT_EQ(Hatch::layouts(design, 0)->size(), design.array("hatches").size()) << x;
  }
}

// The two tanks have no pair number yet. The partner at −0.5 mirrors the place the tank has left,
// so it can be found only by the record from before the move. It must then go to −0.3, without a
// third tank being added.
TEST(Edit, FindsTheTwinOfAPartThatMoved) {
  const Dict design = with_tank_at(0.5);
  Array modules = design.array("modules");
  modules.push(Design::module_at(ModuleKind::FUEL, {-0.5, 0, 0.4}));
  Dict tank = modules.dict(0);
  const Dict before = tank.copy();
  tank.set("p", numbers(Vec3(0.3, 0.1, -0.2)));
  ASSERT_TRUE(Edit::sync_part(design, "modules", 0, before));
  ASSERT_EQ(modules.size(), 2u);
  EXPECT_LT(distance(modules.dict(1).vec3("p"), Vec3(-0.3, 0.1, -0.2)), 1e-9);
}

// Two turrets side by side, each other's mirror image, with a gun (2) in the right one (1).
Dict twin_turrets() {
  const Dict design = armed_hull(2);
  Dict turret = design.array("turrets").dict(0);
  // The turrets end up at 0.6 and −0.6, which is 1.2 apart and more than their width of 1.0, so
  // there is room for the twin.
  turret.merge({{"p", numbers(Vec3(0.6, 0, 0))}, {"yaw", 10.0}, {"width", 1.0}, {"length", 1.0}});
  EXPECT_TRUE(Edit::sync_part(design, "turrets", 0));
  return design;
}

TEST(Edit, KeepsTurretsAndWhatServesThemAlike) {
  const Dict design = twin_turrets();
  ASSERT_EQ(design.array("turrets").size(), 2u);
  ASSERT_EQ(design.array("guns").size(), 2u);
  // Both are handles on the twins, so the checks further down read what later syncs have written
  // into them.
  const Dict turret = design.array("turrets").dict(1), gun = design.array("guns").dict(1);
  EXPECT_EQ(turret.real("yaw"), -10);
  EXPECT_EQ(host_of(gun), id_of(turret));

  // A drive on one side, another kind on the other: neither is touched.
  Array modules = design.array("modules");
  // These become modules 0 and 1, the second on the twin turret, where the first one's twin would
  // have to go.
  ASSERT_TRUE(Design::add_module(design, {.kind = ModuleKind::ELECTRIC_TRAVERSE_UNIT, .host = 1}));
  ASSERT_TRUE(Design::add_module(design, {.kind = ModuleKind::TRAVERSE_UNIT, .host = id_of(turret)}));
  EXPECT_FALSE(Edit::sync_part(design, "modules", 0));
  // With the other kind gone the place is free, so the same call now adds a twin, again as module
  // 1.
  modules.remove(1);
  EXPECT_TRUE(Edit::sync_part(design, "modules", 0));
  ASSERT_EQ(modules.size(), 2u);
  EXPECT_EQ(host_of(modules.dict(1)), id_of(turret));

  // What one gun lost its twin loses too, but each keeps its own rank.
  Dict first = design.array("guns").dict(0);
  Arms::set_template(first, GunFamily::HOWITZER);
  first.set("primary", true);
  Edit::sync_part(design, "guns", 0);
  EXPECT_EQ(gun.text("cannon_template"), "howitzer");
  // A rifled gun carries no template entry. The sync therefore has to delete the twin's entry, as
  // copying the entries that exist would leave "howitzer" in place.
  Arms::set_template(first, GunFamily::RIFLED);
  first.set("elevation_link", double(id_of(gun)));
  Edit::sync_part(design, "guns", 0);
  EXPECT_FALSE(gun.has("cannon_template"));
  EXPECT_FALSE(gun.flag("primary"));
  EXPECT_EQ(gun.whole("elevation_link"), 0) << "both guns would wait for the other to lift them";
}

// ---- Stations

TEST(Edit, CopiesATurretWithItsLinks) {
  // Three kinds of link are tested: to a gun that is copied along, to a gun that stays behind, and
  // between a plate and its mirrored copy.
  const Dict design = armed_hull(1);
  Array guns = design.array("guns");
  const int coaxial = Mounts::install_machine_gun(design, 1, 0, MG::COAX, 2);
  const int hull_gun = Mounts::install_gun(design, 0);
  // The hull gun doesn't stand on the turret, so this link points to something that won't be
  // copied.
  guns.dict(0).set("elevation_link", guns.dict(hull_gun)["id"]);
  const Dict spot_design = design.copy();
  // Worked out on a copy, which stays as it was while the skirt goes into the design.
  const auto frames = Plate::frames(spot_design);
  WeaponLayout::insert(design, "armor", [&] {
    const MountSpot spot = spot_near(*frames, {3, 1, 0}, 1, 3);
    return skirt(spot_design, spot, 0);
  }());

  const Dict plain = design.copy();
  ASSERT_EQ(Edit::duplicate_station(plain, "turrets", 0), 1);
  const Array copies = plain.array("guns");
  // Three guns before, and the hull gun stays single. The copy of the turret's gun is at 3 and
  // that of the coaxial one at 4.
  ASSERT_EQ(copies.size(), 5u);
  // The link to the hull gun is cut, not shared by both guns. 0 means no link.
  EXPECT_EQ(copies.dict(3).whole("elevation_link"), 0);
  // The copied coaxial gun must name the copied main gun as its parent. The original, checked
  // below, still names gun 2.
  EXPECT_EQ(copies.dict(4).dict("mg").whole("parent"), id_of(copies.dict(3)));
  EXPECT_TRUE(plain.array("turrets").dict(1).flag("provisional"));
  EXPECT_EQ(copies.dict(coaxial).dict("mg").whole("parent"), 2);

  // On the center line a turret would be its own mirror image, so it is moved aside before the
  // mirrored copy is made.
  design.array("turrets").dict(0).set("p", numbers(Vec3(0.4, 0, 0)));
  ASSERT_EQ(Edit::duplicate_station(design, "turrets", 0, true), 1);
  const Dict plate = design.array("armor").dict(0), twin = design.array("armor").dict(1);
  // Peers must name each other. If just one side were set, the link could be followed from one
  // plate but not back.
  EXPECT_EQ(plate.dict("external").whole("peer"), id_of(twin));
  EXPECT_EQ(twin.dict("external").whole("peer"), id_of(plate));
  EXPECT_EQ(mount_host(twin), id_of(design.array("turrets").dict(1)));
}

TEST(Edit, WhatServesAGunGoesAlongWithIt) {
  const Dict design = armed_hull(1);
  const Dict gun = design.array("guns").dict(0);
  // A machine gun with the main gun as its parent, so it has to move when that gun does, and its
  // own drive after it.
  const Dict coaxial = design.array("guns").dict(Mounts::install_machine_gun(design, 1, 0, MG::COAX, 2));
  for (const Dict& served : {gun, coaxial})
    ASSERT_TRUE(Design::add_module(design, {.kind = ModuleKind::ELEVATION_UNIT, .gun_id = id_of(served)}));
  // A second handle on the same record, so the gun in the design moves too. follow_gun comes after
  // this and brings the rest to the gun's new host, here 0, the hull.
  Dict moved = gun;
  moved.set("turret_id", 0);
  Edit::follow_gun(design, moved);
  EXPECT_EQ(host_of(coaxial), 0);
  for (const Dict& drive : records(design, "modules"))
    if (is_elevation(module_kind(drive))) {
      EXPECT_EQ(host_of(drive), 0);
      // Host and zone are separate entries, and both must change.
      EXPECT_EQ(drive.text("zone"), "hull");
    }
}

// Copying the turret would copy the guns in it as well, so a full list rules that out too.
TEST(Edit, RefusesMoreGunsThanFit) {
  const Dict design = armed_hull(1);
  while (design.array("guns").size() < WeaponLayout::MAX_GUNS)
    ASSERT_GE(Edit::duplicate_station(design, "guns", 0), 0);
  const Dict full = design.copy();
  EXPECT_EQ(Edit::duplicate_station(design, "guns", 0), -1);
  EXPECT_EQ(Edit::duplicate_station(design, "turrets", 0), -1);
  // A refusal must come before anything is added, so that no half-made copy stays behind.
  EXPECT_EQ(design, full);
}

TEST(Edit, SetsDownWhatStoodOnATurret) {
  const Dict design = laden_tank();
  // Reads the design anew at each call and gives places in vehicle space, so they can be compared
  // even though the host changes in between.
  const auto armor = [&] {
    std::vector<Vec3> places;
    for (const Dict& part : records(design, "armor"))
      places.push_back(Plate::pose(part, *ReactiveMounts::frames(design)).origin);
    return places;
  };
  const std::vector<Vec3> before = armor();
  const std::string said = Edit::remove_part(design, "turrets", 0, false);
  // The report must mention the traverse drive, and the next check wants it to say that something
  // was moved to the armour below.
  EXPECT_NE(said.find("方向机"), std::string::npos) << said;
  EXPECT_NE(said.find("移到下方装甲面"), std::string::npos) << said;
  const std::vector<Vec3> after = armor();
  ASSERT_EQ(before.size(), after.size());
  // The plates change their host but neither their order nor their place on the vehicle.
  for (std::size_t i = 0; i < before.size(); ++i) EXPECT_LT(distance(before[i], after[i]), 1e-6) << i;
  // The text looked for means hanging in the air: nothing may be left without support.
  for (const Issue& issue : Design::loose_parts(design))
    EXPECT_EQ(issue.text.find("悬空"), std::string::npos) << issue.text;

  int lost = 0;
  for (const Dict& part : records(design, "armor")) {
    EXPECT_EQ(mount_host(part), 0);
    // A composite plate whose surface went with the turret is marked as missing it. The laden tank
    // has two of them.
    lost += part.has("composite") && part.dict("mount").flag("surface_missing");
  }
  EXPECT_EQ(lost, 2);
  // Guns and hatches, unlike armour, go with the turret they stand on.
  EXPECT_TRUE(design.array("guns").empty());
  EXPECT_TRUE(design.array("hatches").empty());
}

TEST(Edit, ATurretComesDownWithTheOneBelow) {
  // At 0.5 the upper turret sits halfway up the lower one, at 1.1 it is a tenth of that height
  // above its top. Both must count as standing on it.
  for (const double share : {0.5, 1.1}) {  // of the lower one's height
    const Dict design = battle_tank();
    const Array turrets = design.array("turrets");
    WeaponLayout::insert(design, "turrets", WeaponLayout::new_turret());
    // A handle on the record in the design, so the check at the end sees where the turret has come
    // down.
    Dict upper = turrets.back().dict();
    const Vec3 place = turrets.dict(0).vec3("p");
    upper.set("p", numbers(place + UP * (share * turrets.dict(0).real("height"))));
    Edit::remove_part(design, "turrets", 0, false);
    ASSERT_EQ(turrets.size(), 1);
    EXPECT_EQ(upper.vec3("p").y, 0) << share;
  }
}

TEST(Edit, RemovesTheMachineGunOfACupola) {
  const Dict design = battle_tank();
  const Array guns = design.array("guns"), hatches = design.array("hatches");
  // Makes one pair of the hatches, so that removing either with mirror set takes the other along.
  for (Dict hatch : records(hatches)) hatch.merge({{"pair", 1.0}, {"bracket", 1.0}});
  ASSERT_TRUE(WeaponLayout::bind_cupola(design, guns.back().dict()));
  const std::size_t before = guns.size();
  const int cupola = int(guns.back().dict().dict("mg").whole("cupola_id"));
  // Picks the hatch that doesn't carry the gun. The gun can then be lost only through the twin,
  // which is the harder case.
  const int other = id_of(hatches.dict(0)) == cupola ? 1 : 0;
  const std::string said = Edit::remove_part(design, "hatches", other, true);
  EXPECT_NE(said.find("机枪"), std::string::npos) << said;
  EXPECT_TRUE(hatches.empty());
  EXPECT_EQ(guns.size(), before - 1);
}

// ---- Running gear

std::vector<double> row(const Dict& design, int side = 0) {
  // Places along the vehicle in list order; side 0 is the left one.
  std::vector<double> places;
  for (const Dict& wheel : records(design.array("wheels").array(side))) places.push_back(wheel.real("z"));
  return places;
}

Dict with_gear() {
  const Dict design = Design::hull_template(3);  // a box: the whole length carries wheels
  design.dict("running").merge({{"layout_count", 8.0}, {"layout_spacing", 0.8}, {"layout_radius", 0.3}});
  Edit::generate_gear(design);
  Array wheels = design.array("wheels").array(0);
  // The mark is a hundredth of the rank, so wheel 5 gets 0.05. ranks() reads it back after wheels
  // have been dropped or added.
  for (std::size_t i = 0; i < wheels.size(); ++i) wheels.dict(i).set("y", 0.01 * double(i));  // to know them
  return design;
}

std::vector<int> ranks(const Dict& design) {  // −1 for a new wheel
  // Old wheels are known by the radius of 0.4 that the test gives them. Wheels laid out later come
  // with a different one.
  std::vector<int> found;
  for (const Dict& wheel : records(design.array("wheels").array(0)))
    found.push_back(wheel.real("radius") == 0.4 ? int(std::round(wheel.real("y") * 100)) : -1);
  return found;
}

TEST(Edit, LaysOutRoadWheels) {
  const Dict design = with_gear();
  ASSERT_EQ(row(design).size(), 8u);
  // The spread of 0.8 runs from −0.4 to 0.4, and eight wheels have seven gaps between them.
  EXPECT_NEAR(row(design)[0], -0.4, 1e-9);
  EXPECT_NEAR(row(design)[1], -0.4 + 0.8 / 7, 1e-9);
  EXPECT_TRUE(TrackWheels::has_belt(design, 1));
  expect_loads(design);

  for (Dict wheel : records(design.array("wheels").array(0))) wheel.set("radius", 0.4);
  Edit::set_gear_count(design, 5);
  // Five wheels out of eight are picked at even steps of 7/4: 0, 1.75, 3.5, 5.25 and 7 round to
  // these ranks. Both ends stay.
  EXPECT_EQ(ranks(design), (std::vector{0, 2, 4, 5, 7}));
  Edit::set_gear_count(design, 8);
  // The five old wheels go back to the same places, and new ones fill places 1, 3 and 6. Wheels
  // that were kept must not be replaced by fresh ones.
  EXPECT_EQ(ranks(design), (std::vector{0, -1, 2, -1, 4, 5, -1, 7}));

  design.array("wheels").array(0).dict(7).set("z", 0.45);
  Edit::update_gear_spread(design, 0.96);
  // From 0.8 to 0.96 is a factor of 1.2, which would carry the wheel at 0.45 out to 0.54. This
  // side grows by 0.49 / 0.45 instead, so its first wheel goes to about −0.436. The other side,
  // untouched, takes the full factor and reaches −0.48.
  EXPECT_NEAR(row(design)[0], -0.4 * 0.49 / 0.45, 1e-9);
  EXPECT_NEAR(row(design, 1)[0], -0.48, 1e-9);

  Edit::remove_gear(design, 0);
  EXPECT_TRUE(row(design).empty());
  expect_loads(design);
}

TEST(Edit, PairsRoadWheels) {
  const Dict design = with_gear();
  Array left = design.array("wheels").array(0), right = design.array("wheels").array(1);
  // Moved from about −0.171, so its place no longer matches that of its partner and the rank has
  // to decide.
  right.dict(2).set("z", -0.1);
  EXPECT_EQ(Edit::wheel_peer(design, 0, 2), 2) << "as many on both sides: the same rank";
  Edit::mirror_wheel(design, 0, 2);
  // The whole record is copied, not just the place.
  EXPECT_EQ(right.dict(2), left.dict(2));
  Edit::remove_wheel(design, 1, 2, true);
  EXPECT_EQ(left.size(), 7u);
  EXPECT_EQ(right.size(), 7u);

  while (right.size() < Design::MAX_WHEELS) Design::add_wheel(design, 1);
  // The right side is full and the counts now differ, so rank no longer pairs the wheels. If no
  // partner is found for this wheel, mirroring it must not push one wheel too many onto the right.
  left.dict(0).set("z", 0.003);
  const Array before = right.copy();
  if (Edit::wheel_peer(design, 0, 0) < 0) Edit::mirror_wheel(design, 0, 0);
  EXPECT_EQ(right, before);
}

}  // namespace
}  // namespace tess
