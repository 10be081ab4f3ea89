/*
 * Asks the planners for places for hatches, optics and engines and checks the plan that comes
 * back, which holds either an error text or a changed design. Many requests miss on purpose, so
 * that the tests can follow how far a part is moved, what message says so and when the planner
 * gives up. A plan's design often becomes the input of the next request, as when a hatch is
 * planned, given a machine gun and then planned again. Dict values share their content: editing
 * one taken out of a design edits that design, and copy() is what separates them.
 */
#include "workshop/planning/equipment_plans.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/loose_parts.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/kit/sample_tank.hpp"
#include "vehicle/modules/lookouts.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "workshop/planning/hull_templates.hpp"
#include "workshop/planning/shape_operations.hpp"

namespace tess {
namespace {

// A failed plan is never decoded, because the test stops at its error. Decoding gets a copy, so
// whatever it does to its input stays out of the design that the caller goes on reading.
bool loads(const EngineeringPlan& plan) {
  return plan && !Design::decode(plan.design.copy()).empty();
}

// The roof of this hull ends at x = 1.59 m in its middle part.
Dict hatch_at(double x, double z = 0) {
  // The hatch is 0.6 m square, so its centre has to stay 0.3 m or more inside the roof's end: at
  // most x = 1.59 - 0.3 = 1.29.
  Dict hatch = Hatch::defaults("hatch_round");
  hatch.merge({{"width", 0.6}, {"length", 0.6}, {"p", numbers(Vec3(x, 0.85, z))}});
  return hatch;
}

TEST(EquipmentPlans, HatchesMoveToWhereTheyFit) {
  const Dict design = Plan::hull_template(0);
  const auto plan = Plan::hatch_install(design, hatch_at(1.45, 0.2));
  ASSERT_TRUE(loads(plan)) << plan.error;
  // Asked for at 1.45, the hatch would reach out to 1.75. It moves in by 0.19 to 1.26, where its
  // outer edge lies at 1.56, 3 cm inside the roof's end.
  EXPECT_EQ(plan.affected, std::vector<std::string>{"圆形单开舱门 · 底座移动 19 cm，按新位置生成开口。"});
  EXPECT_EQ(plan.selection, 0);
  EXPECT_NEAR(plan.design.array("hatches").dict(0).vec3("p").x, 1.26, 1e-9);
  EXPECT_EQ(Hatch::layouts(plan.design, 0)->size(), 1u);
  // Planning leaves its input alone: the hatch is in the plan's design and not in the one handed
  // over.
  EXPECT_TRUE(design.array("hatches").empty());
  // At x = 3 the centre is 1.41 m beyond the roof, too far for a suggestion, so an error is
  // expected instead of a move.
  EXPECT_FALSE(Plan::hatch_install(design, hatch_at(3)).error.empty());

  // Not where somebody looks out.
  const Vec3 suggested = plan.design.array("hatches").dict(0).vec3("p");
  // The optic goes exactly where the hatch was suggested before, so the same hatch request can't
  // get the same answer again.
  const auto watched = Plan::optic_install(design, {.kind = 6, .at = suggested});
  ASSERT_TRUE(loads(watched)) << watched.error;
  const auto beside = Plan::hatch_install(watched.design, hatch_at(1.45, 0.2));
  // Both outcomes are fine: no plan at all, or a hatch more than 0.4 m from the spot that is now
  // taken.
  EXPECT_TRUE(!beside || distance(beside.design.array("hatches").dict(0).vec3("p"), suggested) > 0.4);

  // A hatch keeps clear of its neighbours, and takes the machine gun on its ring along.
  Dict placed = plan.design;
  Dict gun = WeaponLayout::new_machine_gun(1, 2, MG::ROOF, 0);
  // The gun is tied to the hatch by its id, not by its place in the list, so the link has to
  // survive the hatch being planned again.
  gun.dict("mg").set("cupola_id", placed.array("hatches").dict(0)["id"]);
  WeaponLayout::insert(placed, "guns", gun);
  // The combined design has to be readable by itself, or a failure further down would say nothing
  // about the planner.
  ASSERT_FALSE(Design::decode(placed.copy()).empty());
  Dict moved = placed.array("hatches").dict(0).copy();
  moved.merge({{"p", numbers(Vec3(1.45, 0.85, 0.2))}, {"layout_locked", true}});
  // The last argument is the index of the hatch being replaced. A locked hatch that doesn't fit
  // where it is asked for gets no suggestion.
  EXPECT_EQ(Plan::hatch_install(placed, moved, 0).error,
            "舱门已锁定辅助布局。请手动选择安装面，或先解锁再查看建议。");
  const auto copied = Plan::hatch_install(placed, moved, 0, true);
  // With the extra flag the planner adds a hatch instead of moving the old one. It may fail for
  // lack of room, but a success has to leave two openings in the hull.
  EXPECT_FALSE(copied && Hatch::layouts(copied.design, 0)->size() < 2) << copied.error;
  moved.remove("layout_locked");
  const auto back = Plan::hatch_install(placed, moved, 0);
  ASSERT_TRUE(loads(back)) << back.error;
  EXPECT_EQ(back.design.array("hatches").size(), 1u);
  // The mass is the change that the plan makes, not a total, so moving one and the same hatch
  // comes out near zero.
  EXPECT_NEAR(back.mass, 0, 1);
  EXPECT_EQ(host_of(back.design.array("guns").dict(0)), 0);
}

TEST(EquipmentPlans, HatchesOpenAboveTheCrew) {
  const Dict design = sample_tank();
  EXPECT_TRUE(Plan::hatch_for_crew(Plan::hull_template(0), "hatch_round").empty()) << "nobody is there";
  for (std::size_t count = 1; count <= 2; ++count) {
    // The second round plans on a design that already has the first hatch. The number of openings
    // on hull and turret together must then be 2, so the new hatch needs a free place of its own.
    const Dict hatch = Plan::hatch_for_crew(design, "hatch_round");
    ASSERT_FALSE(hatch.empty());
    WeaponLayout::insert(design, "hatches", hatch);
    EXPECT_EQ(Hatch::layouts(design, 0)->size() + Hatch::layouts(design, 1)->size(), count);
  }
  EXPECT_FALSE(Design::decode(design.copy()).empty());
}

TEST(EquipmentPlans, DevicesMoveToTheNearestFace) {
  const Dict design = Plan::hull_template(0);
  const Plan::OpticRequest beside{.kind = 2, .at = {0.3, 0.85, -3.05}};  // over the sloping nose
  const auto plan = Plan::optic_install(design, beside);
  ASSERT_TRUE(loads(plan)) << plan.error;
  EXPECT_EQ(plan.affected, std::vector<std::string>{"棱镜式驾驶员潜望镜 · 移至附近可用面。"});
  const Dict device = plan.design.array("optics").dict(0);
  EXPECT_TRUE(Observation::fits(device, Plate::frame_for(*Plate::frames(plan.design), device.dict("mount"))));
  // This point hangs 0.35 m above the height used for the hatches, and no face is near enough to
  // take the device.
  EXPECT_EQ(Plan::optic_install(design, {.kind = 2, .at = {0.3, 1.2, 0}}).error,
            "附近缺少足够的观察窗安装空间。可先制作安装平台或换用较小的装置。");

  Dict full = plan.design.copy();
  Dict old = full.array("optics").dict(0);
  // Both values belong to the old device and not to its kind, so a replacement has to take them
  // over. They land in the full design because old is part of it.
  old.merge({{"bearing", 40.0}, {"station_id", double(WeaponLayout::take_id(full))}});
  while (full.array("optics").size() < Observation::LIMIT) full.array("optics").push(device.copy());
  EXPECT_EQ(Plan::optic_install(full, beside).error, "观察装置已达数量上限。");
  // Replacing doesn't raise the number of devices, so the limit that refused a new one just before
  // doesn't apply here.
  const auto replaced = Plan::optic_install(full, {.kind = 3, .at = beside.at, .replacing = 0});
  ASSERT_TRUE(loads(replaced)) << replaced.error;
  const Dict made = replaced.design.array("optics").dict(0);
  EXPECT_EQ(made.real("bearing"), 40);
  EXPECT_EQ(made["station_id"], old["station_id"]);
  old.set("layout_locked", true);
  EXPECT_EQ(Plan::optic_install(full, {.kind = 3, .at = beside.at, .replacing = 0}).error,
            "该观察装置已锁定辅助布局。可以手动更换安装面。");
}

TEST(EquipmentPlans, NewDevicesSeeTheSkyAndServeTheirCrew) {
  const Dict design = sample_tank();
  add_modules(design, {ModuleKind::DRIVER});
  const int driver = int(design.array("modules").size()) - 1;
  Dict member = design.array("modules").dict(std::size_t(driver));
  const Vec3 turret = WeaponLayout::host_pose(design, 1).origin;
  for (const double ahead : {0.6, 1.0, 1.6}) {  // below the turret, at its edge and before it
    // The member is part of the design, so this moves the driver for the planner, too.
    member.set("p", numbers(Vec3(0.3, 0, turret.z - ahead)));
    const Dict device = Plan::device_for(design, driver, Duty::DRIVER);
    if (device.empty()) {
      ADD_FAILURE() << ahead;
      continue;
    }
    Dict equipped = design.copy();
    equipped.make_array("optics").push(device);
    const DesignContext with(equipped);
    EXPECT_TRUE(Design::loose_parts(with).empty()) << ahead;
    // The new device has to give this driver his view, so he must not be the one reported as
    // having none.
    EXPECT_NE(Design::without_view(with, Duty::DRIVER), driver) << ahead;
  }
  member.set("p", numbers(Vec3(0, -3, 0)));
  EXPECT_TRUE(Plan::device_for(design, driver, Duty::DRIVER).empty()) << "out of reach";
}

TEST(EquipmentPlans, AnEngineThatStandsInTheRoofMovesDownOrGetsRoom) {
  Dict design = Plan::hull_template(0);
  add_modules(design, {ModuleKind::ENGINE});
  Dict engine = design.array("modules").dict(0);
  const Vec3 free(0, -0.2, 2);
  Design::set_part_point(design, engine, free);
  // The engine must fit at first, or the loop below would end at once and the distance of 8 cm
  // would not hold.
  ASSERT_EQ(Plan::bounds_problem(design, 0), "");
  // Raises the engine in steps of 2 cm until it no longer fits. With 6 cm more it stands 2 + 6 = 8
  // cm above the last height that fitted, which is the distance the plan below reports.
  while (Plan::bounds_problem(design, 0).empty())
    Design::set_part_point(design, engine, Design::part_pose(design, engine).origin + UP * 0.02);
  Design::set_part_point(design, engine, Design::part_pose(design, engine).origin + UP * 0.06);

  const auto lower = Plan::relocate_engine(design, 0);
  ASSERT_TRUE(loads(lower)) << lower.error;
  EXPECT_EQ(lower.affected, std::vector<std::string>{"发动机移至空余舱位 · 8 cm"});
  EXPECT_EQ(Plan::bounds_problem(lower.design, 0), "");

  // The other way out leaves the engine where it is and changes the hull above it, so the plan
  // carries the earlier shape as well.
  const auto raised = Plan::raise_engine(design, 0);
  ASSERT_TRUE(loads(raised)) << raised.error;
  EXPECT_EQ(Plan::bounds_problem(raised.design, 0), "");
  EXPECT_FALSE(raised.before_shape.empty());

  engine.set("layout_locked", true);
  EXPECT_EQ(Plan::relocate_engine(design, 0).error,
            "该发动机已锁定位置。可以预览局部增高，或手动解锁后移动。");
  // The engine is still locked here, but the lock only matters for moving it. Raising fails
  // because 9 m to the side there is no roof above it.
  Design::set_part_point(design, engine, free + RIGHT * 9.0);
  EXPECT_EQ(Plan::raise_engine(design, 0).error, "发动机上方没有合适的顶板。可先调整安装位置。");
}

}  // namespace
}  // namespace tess
