/*
 * Runs Design::inspect over whole vehicles and compares the joined text of the issues, so wording,
 * order and number all count. Sound vehicles must give an empty text. The largest test goes
 * through a table of harms, each done to a fresh sample tank and paired with the full text
 * expected; the others follow single rules, such as tracks under a mesh or armour moved off its
 * plate. Parts are numbered from 1 in the texts but from 0 in the lists.
 */
#include "vehicle/compiler/inspection.hpp"

#include <gtest/gtest.h>

#include <functional>

#include "vehicle/compiler/mounts.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/kit/mutations.hpp"
#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/kit/sample_tank.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/wheel_clearance.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess {
namespace {

class Inspection : public testing::Test {
 protected:
  // Both helpers are static, so the table's lambdas can call them without capturing anything.
  static Dict module(const Dict& design, int index) { return design.array("modules").dict(index); }
  static void put(const Dict& design, int index, const Vec3& at) {
    module(design, index).set("p", numbers(at));
  }
};
// Follows the order of modules in the sample tank, so GUNNER, 3, is reported as #4. A change of
// that order must be made here too.
enum Index { TRAVERSE, ELEVATION, DRIVER, GUNNER, COMMANDER, LOADER, ENGINE, GEARBOX, RADIATOR, FUEL, AMMO };

TEST_F(Inspection, FindsNothingOnASoundTank) {
  EXPECT_EQ(texts(Design::inspect(sample_tank())), "");
}

TEST_F(Inspection, FindsNothingWrongWithNewMachineGuns) {
  for (const int host : {0, 1}) {
    for (const int mount : {MG::ROOF, MG::FREE}) {
      const Dict design = sample_tank();
      // Guns are added one after another to the same host, so each must find a place that disturbs
      // none of those before it.
      for (int i = 0; i < 4; ++i) Mounts::install_machine_gun(design, host, 0, mount, 0);
      EXPECT_EQ(texts(Design::inspect(design)), "") << host << " " << mount;
    }
  }
}

TEST_F(Inspection, TellsWhatIsMissing) {
  EXPECT_EQ(texts(Design::inspect(Design::hull_template(1))),
            "! 左侧需安装悬挂、至少两个负重轮和履带。\n"
            "! 右侧需安装悬挂、至少两个负重轮和履带。\n"
            "! 缺少发动机。\n"
            "! 缺少油箱。\n"
            "! 缺少排气。请在「杂项 → 排气系统」至少安装一件。\n"
            "缺少驾驶员，试车时相应操作受限。\n"
            "缺少炮手，试车时相应操作受限。\n"
            "缺少装填手，试车时相应操作受限。\n");

  // Nobody need load an autocannon; added duties count.
  const Dict design = sample_tank();
  // The added duty lets the gunner stand in for the driver, who is removed next.
  module(design, GUNNER).set("duties", 1.0);
  // The higher index goes first; removing the driver before him would move the loader from 5 to 4.
  for (const int gone : {LOADER, DRIVER}) design.array("modules").remove(gone);
  design.array("guns").dict(0).merge({{"auto", Auto::defaults()}, {"size", 30.0}});
  EXPECT_EQ(texts(Design::inspect(design)), "");
}

// Moves the gearbox so far into the elevation drive.
void touch_drive(const Dict& design, double depth) {
  // Lines the gearbox up with the drive in height and length and brings it in from the low x side.
  // Its half width is taken off and the depth added, so with 0.03 its face ends 3 cm inside the
  // drive. The table shows that 2 cm is tolerated and 3 cm is not.
  const DesignContext context(design);
  const Dict gearbox = design.array("modules").dict(GEARBOX), drive = design.array("modules").dict(ELEVATION);
  const Box box = Design::world_bounds(context, gearbox), target = Design::world_bounds(context, drive);
  const Vec3 beside(target.low.x - box.size().x / 2 + depth, target.center().y, target.center().z);
  Design::set_part_point(context, gearbox, beside);
}

// Moves the wheels of the left side only, which is why the expected texts leave the right side
// out.
void place_wheels(const Dict& design, std::array<double, 3> places) {
  for (int i = 0; i < 3; ++i) design.array("wheels").array(0).dict(i).set("z", places[i]);
}

// Puts it on wheels that stand well clear of the hull.
Array put_on_wheels(Dict design, int count) {
  // The design is passed as a handle, so the caller's vehicle gets the road as well. The axles
  // returned are tied to it in the same way, and callers go on to change or drop some.
  design.set("road", RoadLayout::quick(design.dict("hull"), count));
  const Array axles = design.dict("road").array("axles");
  for (Dict axle : records(axles)) axle.set("gauge", 3.8);
  return axles;
}

// One row of the table: a name shown when it fails, an edit applied to the design through its
// handle, and all that the inspection must then say.
struct Harm {
  const char* name;
  std::function<void(Dict)> apply;
  std::string expected;
};

TEST_F(Inspection, FindsEveryFault) {
  // Serves only to make labels. It has the ids that the harmed tanks will have: turret 1, gun 2
  // and the added turret 3.
  const Dict two = armed_hull(1);
  WeaponLayout::insert(two, "turrets", WeaponLayout::new_turret());
  const std::string turret = WeaponLayout::label(two, "turrets", 1),
                    second = WeaponLayout::label(two, "turrets", 3),
                    gunned = WeaponLayout::label(two, "guns", 2);
  const Harm harms[]{
      {"no ring", [](Dict d) { d.array("turrets").dict(0).set("mount_mode", 1.0); },
       turret + " 已拆除座圈，可固定塔壳或重新安装座圈。\n"
                "炮手 #4 与炮塔内壁重叠 85.2 cm。\n"
                "车长 #5 与炮塔内壁重叠 83.2 cm。\n"},
      {"a makeshift turret", [](Dict d) { d.array("turrets").dict(0).set("provisional", true); },
       turret + " 座圈偏离有效车顶，可调整位置或尺寸。\n"},
      {"a wide ring",
       [](Dict d) {
         d.array("turrets").dict(0).merge({{"ring_width", 2.0}, {"ring_length", 2.0}});
       },
       turret + " 回转环超出塔底，可调小座圈宽度或长度。\n"},
      {"thick turret armour",
       [](Dict d) {
         // Plates of 300 mm take their room from the inside, so seats and drives that fitted
         // before now overlap the walls.
         d.array("turrets").dict(0).merge({{"height", 0.62}, {"growth", 2.0}});
         Armor::set_uniform(d.array("turrets").dict(0), 300);
       },
       turret + " 装甲挤占了舱室。可减薄基础装甲或加大炮塔。\n"
                "高低机 #2 与炮塔内壁重叠 24.5 cm。\n"
                "炮手 #4 与炮塔内壁重叠 13.4 cm。\n"
                "炮手 #4 进入炮尾后坐空间。\n"
                "车长 #5 与炮塔内壁重叠 4.5 cm。\n"},
      {"two turrets", [](Dict d) { WeaponLayout::insert(d, "turrets", WeaponLayout::new_turret()); },
       second + " 与另一座圈重叠，可调整炮塔位置。\n" + second + " 未安装方向机，可低速手动旋转。\n"},
      {"no traverse", [](Dict d) { d.array("modules").remove(TRAVERSE); },
       turret + " 未安装方向机，可低速手动旋转。\n"},
      {"an empty tank", [](Dict d) { module(d, FUEL).set("capacity", 0.0); },
       "! 油箱 #10 的容量或功率须大于零。\n"},
      {"a stuffed rack", [](Dict d) { module(d, AMMO).set("capacity", 120.0); },
       "弹药架 #11 空间不足，只会装入可容纳的炮弹。\n"},
      {"rounds for another gun",
       [](Dict d) {
         // The shortened gun can't fire this kind of round, so the rack assigned to it stays
         // without them.
         d.array("guns").dict(0).set("calibers", 20.0);
         module(d, AMMO).merge({{"gun_id", 2.0}, {"round_type", "APFSDS"}});
       },
       "弹药架 #11 的" + std::string(Arms::ammo_name("APFSDS")) + "与配属火炮不兼容，不会装入。\n"},
      {"a traverse drive before the hull",
       [](Dict d) {
         put(d, TRAVERSE, {0, 0, -5});
       },
       "方向机 #1 离开座圈，位于车外。可移回座圈旁。\n"},
      {"machine guns beside the deck, under the turret, against it and aimed at it",
       [](Dict d) {
         // These three are guns 2 to 4 in the texts, as the tank's own gun is number 1. Each place
         // draws a different complaint: off the armour, covered from above, and sunk into it.
         const Vec3 places[]{{3, 0, 0}, {0, 0, 0}, {0, 0, -1.3}};
         for (const Vec3& place : places) {
           const int gun = Mounts::install_machine_gun(d, 0, 0, MG::FREE, 0);
           d.array("guns").dict(gun).set("p", numbers(place));
         }
         const int gun = Mounts::install_machine_gun(d, 1, 0, MG::FREE, 0);
         // Turned straight down, the fifth gun has its muzzle in the armour, though its mount is
         // sound.
         d.array("guns").dict(gun).set("tilt", -90.0);
       },
       "MG42 · 机枪 2 离开装甲表面，部件悬空。可移到装甲表面。\n"
       "MG42 · 机枪 3 被上方的炮塔或车体遮住。可移动部件。\n"
       "MG42 · 机枪 4 伸入装甲。可调整角度或位置。\n"
       "MG42 · 机枪 5 的枪口伸入装甲。可调整角度或位置。\n"},
      {"a turret that looks into the deck", [](Dict d) { d.array("turrets").dict(0).set("tilt", -35.0); },
       "副炮 1 · 75 mm 的炮管伸入装甲。可移动炮塔或火炮。\n"},
      {"a driver in the gearbox", [](Dict d) { put(d, DRIVER, module(d, GEARBOX).vec3("p")); },
       "驾驶员 #3 与车底重叠 38.4 cm。\n"
       "驾驶员 #3 与变速箱 #8 相交。\n"},
      {"a gunner behind the breech",
       [](Dict d) {
         // Behind the breech the seat fails twice, against the edge of the ring and in the recoil
         // space.
         put(d, GUNNER, {0, 0, -0.2});
       },
       "炮手 #4 与座圈边缘重叠 10.2 cm。\n"
       "炮手 #4 进入炮尾后坐空间。\n"},
      {"a tank through the side",
       [](Dict d) {
         put(d, FUEL, {1.1, 0, 0.9});
       },
       "油箱 #10 与右侧板重叠 44.6 cm。\n"},
      {"a drive 2 cm in the gearbox", [](Dict d) { touch_drive(d, 0.02); },
       "变速箱 #8 与车顶重叠 65.0 cm。\n"},
      {"a drive 3 cm in the gearbox", [](Dict d) { touch_drive(d, 0.03); },
       "变速箱 #8 与车顶重叠 65.0 cm。\n"
       "变速箱 #8 与高低机 #2 相交。\n"},
      {"a bottle in the tank",
       [](Dict d) {
         d.array("modules").push(Design::module_at(ModuleKind::EXTINGUISHER, module(d, FUEL).vec3("p")));
       },
       "! 灭火器 #12 与油箱 #10 相交。\n"},
      {"a bottle found before the tank",
       [](Dict d) {
         // Put at the front of the list, the bottle becomes #1 and the tank moves from #10 to #11.
         // The text still names the bottle first, so it doesn't depend on which is found first.
         d.array("modules").insert(TRAVERSE,
                                   Design::module_at(ModuleKind::EXTINGUISHER, module(d, FUEL).vec3("p")));
       },
       "! 灭火器 #1 与油箱 #11 相交。\n"},
      {"a loose plate",
       [](Dict d) {
         d.array("armor").push(Dict{{"provisional", true}});
       },
       "部件 #1 使用暂定安装位，可手动移动。\n"},
      {"a roof that was taken out",
       [](Dict d) {
         // Both parts are fitted while the roofs are still there, so the complaint is about the
         // plate lost from under them.
         Mounts::install_machine_gun(d, 1, 0, MG::ROOF, 0);
         Mounts::add_accessory(d, "antenna");
         Armor::set_present(d.array("turrets").dict(0), Armor::ROOF, false);
         Armor::set_present(d.dict("hull"), Armor::ROOF, false);
       },
       "无线电天线 #2 所在的装甲板已拆除，部件悬空。可装回装甲板或移动部件。\n"
       "MG42 · 机枪 2 所在的装甲板已拆除，部件悬空。可装回装甲板或移动部件。\n"},
      {"narrow tracks", [](Dict d) { d.dict("running").set("offset", 0.7); },
       "履带与车体交叠。可增大轮组侧偏。\n"},
      {"tracks far beside the hull", [](Dict d) { d.dict("running").set("offset", 2.4); },
       "左侧履带离开车体，车轮悬空。可减小轮组侧偏。\n"
       "右侧履带离开车体，车轮悬空。可减小轮组侧偏。\n"},
      {"end wheels far before and behind the hull",
       [](Dict d) {
         // Only the end wheels leave the hull; the middle one stays and draws no complaint.
         place_wheels(d, {-0.55, 0.0, 0.55});
       },
       "左侧主动轮离开车体，车轮悬空。可减小端轮外伸距离或轮间距。\n"
       "左侧诱导轮离开车体，车轮悬空。可减小端轮外伸距离或轮间距。\n"},
      {"a mantlet down into the hull", [](Dict d) { d.array("guns").dict(0).set("shield_height", 1.6); },
       gunned + " 的炮盾伸入下方装甲。可减小炮盾高度。\n"},
      {"one wheel", [](Dict d) { resize(d.array("wheels").array(1), 1); },
       "! 右侧需安装悬挂、至少两个负重轮和履带。\n"},
      {"wheels close together",
       [](Dict d) {
         // The three stand within 0.04 of each other, so the rule on the spread of the wheels
         // fails along with the one on discs that meet.
         place_wheels(d, {0.0, 0.02, 0.04});
       },
       "左侧前后轮需拉开至少车长的四分之一。\n"
       "左侧负重轮 #2 和 #1 轮盘相交。可调整轮距、轮宽或横向位置。\n"
       "左侧负重轮 #3 和 #2 轮盘相交。可调整轮距、轮宽或横向位置。\n"},
      {"wheels of different widths close together",
       [](Dict d) {
         place_wheels(d, {0.0, 0.02, 0.04});
         // With equal widths only neighbours are reported. One wheel of another width brings in
         // the pair of #3 and #1 as well.
         d.array("wheels").array(0).dict(0).set("width", 0.3);
       },
       "左侧前后轮需拉开至少车长的四分之一。\n"
       "左侧负重轮 #2 和 #1 轮盘相交。可调整轮距、轮宽或横向位置。\n"
       "左侧负重轮 #3 和 #1 轮盘相交。可调整轮距、轮宽或横向位置。\n"
       "左侧负重轮 #3 和 #2 轮盘相交。可调整轮距、轮宽或横向位置。\n"},
      {"overlapping wheels",
       [](Dict d) {
         d.dict("running").set("wheel_arrangement", Array{2.0, 0.0});
       },
       "左侧负重轮 #2 与履带导齿空间重叠。可调整轮宽、轮间隙或履带母胚。\n"
       "左侧负重轮 #1 与履带导齿空间重叠。可调整轮宽、轮间隙或履带母胚。\n"
       "左侧负重轮 #3 与履带导齿空间重叠。可调整轮宽、轮间隙或履带母胚。\n"},
      {"an axle short", [](Dict d) { resize(put_on_wheels(d, 2), 1); },
       "! 轮式底盘至少需要两根车轴。\n"
       "! 请配置有效的转向轴，并留出前后轴距。\n"},
      {"an axle before the bow", [](Dict d) { put_on_wheels(d, 3).dict(0).set("z", -6.0); },
       "第 1 轴离开车体，车轮悬空。可调整轮距、高度或前后位置。\n"},
      {"wheels in each other", [](Dict d) { put_on_wheels(d, 3).dict(1).set("z", -1.6); },
       "第 2 轴左轮与相邻车轮重叠，可调整轴距或轮径。\n"
       "第 2 轴右轮与相邻车轮重叠，可调整轴距或轮径。\n"},
  };
  for (const Harm& harm : harms) {
    // A new tank for each row, so that no harm carries over to the next.
    const Dict design = sample_tank();
    harm.apply(design);
    EXPECT_EQ(texts(Design::inspect(design)), harm.expected) << harm.name;
  }
}

// Tracks may run under the sponsons of a mesh, as under those of plates.
TEST_F(Inspection, MeasuresHullsWhereTheTracksRun) {
  const Dict design = sample_tank();
  Dict hull = design.dict("hull"), running = design.dict("running");
  hull.set("recess", 0.5);
  // Looks for the one complaint about tracks in the hull and leaves others aside, since a changed
  // offset may cause more.
  const auto struck_at = [&](double offset) {
    running.set("offset", offset);
    return texts(Design::inspect(design)).find("履带与车体交叠") != std::string::npos;
  };
  const std::array offsets{1.0, 0.6};
  std::vector<bool> plates, mesh;
  // The plates must be measured before the mesh is set below, as the hull is the same one
  // throughout.
  for (const double offset : offsets) plates.push_back(struck_at(offset));
  // At 1.0 the tracks run clear under the sponsons, at 0.6 they cut into the hull.
  EXPECT_EQ(plates, (std::vector{false, true}));
  // The mesh is made from the hull's own panels, so both forms have the same shape and must give
  // the same answers.
  const Free::Mesh walls = Free::from_legacy(Hull::panel_pieces(Hull::segments(hull)), hull);
  hull.set("engineering", Dict{{"mesh", Free::record(walls)}});
  for (const double offset : offsets) mesh.push_back(struck_at(offset));
  EXPECT_EQ(mesh, plates);
}

TEST_F(Inspection, HangingPlatesNeedAWall) {
  const Dict design = sample_tank();
  const Dict plate = External::fresh(0);
  // A fresh plate was never attached to anything, so it has no surface to hang on.
  design.array("armor").push(plate);
  const Issues issues = Design::inspect(design);
  EXPECT_EQ(texts(issues), "! " + External::label(plate) + "缺少有效安装面，请重新吸附。\n");
  EXPECT_EQ(issues[0].page, "skirts");
}

TEST_F(Inspection, LayeredArmourIsFoundWhereverItWasMoved) {
  const Dict sample = Samples::read(-24)->design;
  // The sample must start without such complaints, or those found after the moves would prove
  // nothing.
  EXPECT_EQ(texts(Design::inspect(sample)).find("装甲表面"), std::string::npos);
  // Picks armour on the outside; a composite marked as inside is passed over.
  const auto outside = [](const Value& part) {
    return part.dict().has("composite") && !part.dict().dict("composite").flag("inside");
  };
  const Array armor = sample.array("armor");
  const auto index = std::size_t(std::ranges::find_if(armor, outside) - armor.begin());
  // Metres along the outward axis of the plate: 1.2 leaves the part hanging in the air, -0.4 sinks
  // it into the armour.
  const std::pair<double, const char*> moves[]{{1.2, "悬空"}, {-0.4, "陷入装甲"}};
  for (const auto& [meters, fault] : moves) {
    // The part belongs to the copy, so the move changes only that. Frames come from the untouched
    // sample, and each move starts from the same pose.
    const Dict design = sample.copy(), part = design.array("armor").dict(index);
    const DesignContext context(sample);
    const Transform stands = Plate::pose(part, *Plate::frames(context, true));
    Plate::move(part, *Plate::frames(context, true), stands.origin + stands.basis[2] * meters);
    EXPECT_NE(texts(Design::inspect(design)).find(fault), std::string::npos) << meters;
  }
}

}  // namespace
}  // namespace tess
