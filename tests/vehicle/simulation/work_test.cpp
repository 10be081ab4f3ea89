/*
 * Follows the crew's work on a damaged vehicle: repairs, fire fighting and smoke. Crew places a
 * vehicle and records its work messages and voice cues. The tests set the damage directly, start a
 * job with work.begin(), which answers with a line of text when it refuses, and run the field to
 * let time pass. What the crew said and the condition of the parts then show how the job went.
 */
#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

// The order of the members matters: the vehicle is placed in the field declared above it. The
// handlers hold this, so a Crew has to stay where it was built.
struct Crew {
  Field field;
  Vehicle& vehicle = field.place(sample("utility_assault_tank_bvm"));
  std::vector<std::string> told;
  std::vector<std::string> calls;

  Crew() {
    vehicle.work_changed.connect([this](std::string_view line) { told.emplace_back(line); });
    vehicle.crew_voice_event.connect([this](const CrewCue& cue) { calls.emplace_back(cue.event); });
    field.run(2);
  }
};

TEST(BattleWork, RepairsTheWorstFirstAndOnlyWhileTheVehicleStands) {
  Crew crew;
  Vehicle& vehicle = crew.vehicle;
  EXPECT_EQ(vehicle.work.begin(vehicle, BattleWork::REPAIR), "当前没有可维修的损坏部件。");
  const PartKey engine = module_key(vehicle.report.engine_index), track{PartKind::TRACK, 0};
  // The track at 0 is worse off than the engine at 0.6, so the repair must begin with the track.
  vehicle.condition.set_health(engine, 0.6);
  vehicle.condition.set_health(track, 0);
  EXPECT_TRUE(vehicle.work.available(vehicle));
  EXPECT_EQ(vehicle.work.begin(vehicle, BattleWork::REPAIR), "");
  EXPECT_EQ(vehicle.work.current.key, track);
  // One job at a time: even a job of another kind is refused while this one runs.
  EXPECT_EQ(vehicle.work.begin(vehicle, BattleWork::EXTINGUISH), "请先结束当前作业。");
  EXPECT_EQ(vehicle.operation_fault(), "车辆正在维修");

  // A paused job must not count down at all, hence the exact comparison after the push.
  const double left = vehicle.work.remaining;
  vehicle.set_linear_velocity({0, 0, -3});  // it is pushed
  crew.field.run(0.1);
  EXPECT_TRUE(vehicle.work.paused);
  EXPECT_EQ(vehicle.work.remaining, left);
  // One begin() serves both parts. The 3 s to spare leave time for the vehicle to come to a stop.
  crew.field.run(vehicle.work.seconds_left(vehicle) + 3);
  EXPECT_EQ(crew.told.back(), "战斗维修完成。");
  EXPECT_EQ(vehicle.condition.health(track), 0.8);
  EXPECT_EQ(vehicle.condition.health(engine), 0.8);
  // Only the track, which had been at 0, is announced as restored; the engine was merely weakened.
  EXPECT_EQ(std::ranges::count(crew.calls, "track_restored"), 1);
  EXPECT_EQ(std::ranges::count(crew.calls, "engine_restored"), 0);
  EXPECT_FALSE(vehicle.operation_locked());
}

TEST(BattleWork, AHardHitInterruptsARepair) {
  Crew crew;
  Vehicle& vehicle = crew.vehicle;
  vehicle.condition.set_health({PartKind::TRACK, 0}, 0);
  const HitZone& gearbox = *vehicle.damage.damage.module_zone(vehicle.report.gearbox_index);
  CombatResult result;
  ASSERT_EQ(vehicle.work.begin(vehicle, BattleWork::REPAIR), "");
  // The same result collects both blows. The one of 0.2 must leave the repair running and add no
  // event, so the single event below comes from the one of 0.5.
  vehicle.damage.damage_part(gearbox, 0.2, Harm::SHELL, {}, result);
  EXPECT_EQ(vehicle.work.mode, BattleWork::REPAIR);
  vehicle.damage.damage_part(gearbox, 0.5, Harm::SHELL, {}, result);
  EXPECT_EQ(vehicle.work.mode, BattleWork::NONE);
  EXPECT_EQ(crew.told.back(), "新增重损，维修中断。");
  EXPECT_EQ(result.events, std::vector<std::string>{"维修中断"});
}

TEST(BattleWork, OneBottlePutsOutAllFires) {
  Crew crew;
  Vehicle& vehicle = crew.vehicle;
  const int bottles = vehicle.work.extinguishers(vehicle);
  ASSERT_GT(bottles, 0);
  EXPECT_EQ(vehicle.work.begin(vehicle, BattleWork::EXTINGUISH), "当前没有活动火源。");
  CombatResult result;
  vehicle.damage.ignite(vehicle.report.engine_index, "发动机", result);
  EXPECT_EQ(vehicle.work.begin(vehicle, BattleWork::EXTINGUISH), "");
  // The bottle is spent when the job begins, not when the fire is out, and the refusal above cost
  // none.
  EXPECT_EQ(vehicle.work.extinguishers(vehicle), bottles - 1);
  crew.field.run(9);
  EXPECT_TRUE(vehicle.damage.burning().empty());
  EXPECT_EQ(crew.told.back(), "灭火完成。");
}

TEST(DamageControl, AnEngineBurnsOutByItself) {
  Crew crew;
  CombatResult result;
  const int engine = crew.vehicle.report.engine_index;
  crew.vehicle.damage.ignite(engine, "发动机", result);
  crew.field.run(25);
  // Nobody fights this fire: it still burns after 25 s and must be out after 35 s.
  EXPECT_EQ(std::ranges::count(crew.vehicle.damage.burning(), engine), 1);
  crew.field.run(10);
  EXPECT_EQ(std::ranges::count(crew.vehicle.damage.burning(), engine), 0);
  EXPECT_FALSE(crew.vehicle.wrecked()) << "else it proves nothing";
}

TEST(SmokeControl, FiresLeftAndRightInTurnUntilNothingIsLeft) {
  Crew crew;
  Vehicle& vehicle = crew.vehicle;
  std::vector<SmokeShot> shots;
  vehicle.smoke_fired.connect([&](const SmokeShot& shot) { shots.push_back(shot); });
  const auto loaded = vehicle.smoke.readout(vehicle);
  // More than three, so that two single shots leave something for the salvo.
  ASSERT_GT(loaded.usable, 3);
  vehicle.smoke.override_mode = Smoke::Mode::ALTERNATE;
  for (int i = 0; i < 2; ++i) EXPECT_EQ(vehicle.smoke.fire(vehicle), "");
  ASSERT_EQ(shots.size(), 2u);
  // In the vehicle's own axes a smaller x lies further left, so the left side fired first.
  EXPECT_LT((vehicle.world().inverse() * shots[0].point).x, (vehicle.world().inverse() * shots[1].point).x);
  vehicle.smoke.override_mode = Smoke::Mode::SALVO;
  EXPECT_EQ(vehicle.smoke.fire(vehicle), "");
  EXPECT_EQ(int(shots.size()), loaded.usable);
  EXPECT_EQ(vehicle.smoke.fire(vehicle), "所选发射组没有可用的已装弹管。");
  EXPECT_EQ(vehicle.smoke.readout(vehicle).loaded, 0);
}

}  // namespace
}  // namespace tess
