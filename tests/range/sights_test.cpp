// Looking and measuring through a vehicle's instruments, by keys.

#include "engine/core/text.hpp"
#include "range/visit.hpp"
#include "vehicle/body/vehicle_body.hpp"

namespace tess {
namespace {

// Sets every zone of that kind, since one intact part could otherwise stand in for the damaged
// one. On a vehicle without such a part it does nothing.
void set_part(Visit& visit, PartKind kind, double health) {
  Vehicle& vehicle = *visit.range->driven();
  for (const HitZone& zone : vehicle.damage.damage.zones)
    if (zone.key.kind == kind) vehicle.condition.set_health(zone.key, health);
}

TEST(Sights, OpenZoomAndFail) {
  Visit visit("breakthrough_tank");
  visit.run(1);
  GunSight& sight = visit.range->gun_sight;
  OrbitCamera& camera = visit.range->camera();
  visit.strike(KeyCode::Z);
  ASSERT_TRUE(sight.is_open());
  EXPECT_EQ(visit.last_line, "滚轮调倍率 · N 切换模式 · Z 退出");
  visit.run(1);
  // Magnification is the ratio of the tangents of the half angles: 59° of free view against 29° in
  // the sight makes about 2.19.
  EXPECT_NEAR(sight.magnification(), std::tan(radians(29.5)) / std::tan(radians(14.5)), 0.01);
  // Both factors go far past the ends, so the view has to stop at its narrowest, 8, and at its
  // widest, 43.
  sight.zoom(0.01);
  EXPECT_EQ(camera.scope_fov, 8);
  sight.zoom(100);
  EXPECT_EQ(camera.scope_fov, 43);
  visit.strike(KeyCode::N);
  EXPECT_EQ(visit.last_line, "昼间 · 没有其他可用瞄准镜");

  // Taken while the sight is open and kept as a copy, to be put back after Z has closed it.
  const auto setting = *sight.setting();
  visit.strike(KeyCode::Z);
  EXPECT_FALSE(sight.is_open());
  EXPECT_TRUE(visit.range->driven()->body.visible());
  sight.restore(setting);
  EXPECT_EQ(camera.scope_fov, 43);

  set_part(visit, PartKind::SIGHT_DEVICE, 0);
  visit.run(0.2);
  EXPECT_FALSE(sight.is_open());
  EXPECT_FALSE(camera.scoped());
  EXPECT_TRUE(visit.last_line.ends_with(" · 设备损坏")) << visit.last_line;
}

TEST(Sights, RangefindersReadAsWellAsTheyAre) {
  Visit visit("utility_assault_tank");  // an optical one
  visit.run(1);
  Ranging& ranging = visit.range->ranging;
  // Gives -1 when there is no reading. A failed attempt leaves the last reading in place, so the
  // number alone does not prove success; the line told has to be checked too.
  const auto measure = [&] {
    visit.strike(KeyCode::F3);
    visit.run(0.05);
    return ranging.sample() ? ranging.sample()->readout : -1;
  };
  const struct {
    double health;
    int step;
  } table[] = {{1, 10}, {0.5, 20}, {0.3, 25}};
  // The worse the instrument, the coarser its steps: a reading is a multiple of 10 when whole, of
  // 20 at half health and of 25 at 0.3.
  for (const auto& row : table) {
    set_part(visit, PartKind::RANGEFINDER, row.health);
    const int read = measure();
    ASSERT_GT(read, 0) << visit.last_line;
    EXPECT_EQ(read % row.step, 0) << row.health;
    EXPECT_EQ(visit.last_line, Text::format("光学测距 · %d m", read));
  }
  visit.range->camera().toggle_free_look();
  measure();
  EXPECT_EQ(visit.last_line, "返回瞄准视角后测距。");
  // Back to the aiming view, or the next attempt would be refused for the same reason and never
  // reach the smoke.
  visit.range->camera().toggle_free_look();

  // Behind smoke there is nothing to measure, and the gun looks past it.
  const Vec3 aimed = *visit.range->driven()->aim_target;
  // Seven tenths of the way to the aimed point, so the clouds stand between camera and target.
  // They get 4 s to spread.
  const Vec3 between = lerp(visit.range->camera().world_position(), aimed, 0.7);
  for (int i = 0; i < 3; ++i) visit.range->smoke().trigger(between, UP, {});
  visit.run(4);
  measure();
  EXPECT_EQ(visit.last_line, "测距失败 · 准星前没有可见目标");
  EXPECT_GT(distance(*visit.range->driven()->aim_target, aimed), 20);

  EXPECT_TRUE(ranging.sample()) << "the last reading stays";
  set_part(visit, PartKind::RANGEFINDER, 0);
  visit.run(0.05);
  EXPECT_FALSE(ranging.sample());
}

TEST(Sights, TheCrewLooksOutInTurn) {
  Visit visit;
  visit.run(1);
  Lookout& lookout = visit.range->lookout;
  const OrbitCamera& camera = visit.range->camera();
  // Y goes round from the driver to the commander and then back out. N changes the direction
  // within one post; the driver has just one.
  visit.strike(KeyCode::Y);
  EXPECT_EQ(lookout.role(), Duty::DRIVER);
  EXPECT_TRUE(visit.last_line.ends_with(" · 方向 1/1")) << visit.last_line;
  visit.strike(KeyCode::Y);
  EXPECT_EQ(lookout.role(), Duty::COMMANDER);
  visit.strike(KeyCode::N);
  EXPECT_NE(visit.last_line.find("方向 2/"), std::string::npos) << visit.last_line;
  visit.strike(KeyCode::O);
  EXPECT_FALSE(visit.last_line.empty());
  visit.strike(KeyCode::Y);
  EXPECT_FALSE(lookout.role() || camera.observing());

  visit.strike(KeyCode::Y);
  // Broken while the driver is looking out: the view must end by itself on the next steps, without
  // another key.
  set_part(visit, PartKind::OPTIC, 0);
  visit.run(0.05);
  EXPECT_FALSE(camera.observing());
  EXPECT_EQ(visit.last_line, "驾驶员没有可用观察装置。");
}

}  // namespace
}  // namespace tess
