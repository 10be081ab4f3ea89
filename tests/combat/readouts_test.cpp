/*
 * Sets single values on a vehicle and checks the text the driver reads for them. The long test
 * goes from a whole vehicle to a wreck, and its order matters: of several reasons only the
 * foremost is shown, so each must be removed before the next can appear.
 */
#include "combat/display/readouts.hpp"

#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

TEST(Readouts, SayWhatTheDriverHasToKnow) {
  Field field;
  Vehicle& vehicle = field.place(sample("offensive_tank"));
  auto& plant = vehicle.plant;
  // Gear, number of reverse gears and text. Only with several reverse gears does the R get a
  // number.
  for (const auto& [gear, reverse, text] : std::vector<std::tuple<int, int, std::string>>{
           {-2, 3, "R2"}, {-1, 1, "R"}, {0, 1, "N"}, {4, 1, "4"}}) {
    plant.gear = gear;
    vehicle.report.drive.reverse = reverse;
    EXPECT_EQ(Readouts::gear(vehicle), text);
  }
  for (const auto& [capacity, fuel, low] :
       std::vector<std::tuple<double, double, bool>>{{500, 19, true}, {500, 20, false}, {100, 16, false}}) {
    vehicle.report.fuel_capacity = capacity;
    plant.fuel = fuel;
    EXPECT_EQ(Readouts::fuel_low(vehicle), low) << fuel << " of " << capacity;
  }
  vehicle.speed_kph = -3.24;
  // One decimal, with the typographic minus and not the hyphen.
  EXPECT_EQ(Readouts::speed(vehicle), "−3.2");

  // The first seat in the crew is the driver's here, which the texts below depend on.
  const int seat = vehicle.condition.crew.begin()->first;
  for (const auto& [health, text] : std::vector<std::pair<double, std::string>>{
           {60, "驾驶员 · 受伤 · 体力剩 60%"}, {20, "驾驶员 · 失去行动能力"}, {0, "驾驶员 · 阵亡"}})
    EXPECT_EQ(Readouts::injury(vehicle, seat, health), text);

  EXPECT_EQ(Readouts::condition(vehicle), "") << "nothing to tell of a whole vehicle";
  vehicle.damage.fires[0] = {};
  EXPECT_EQ(Readouts::condition(vehicle), vehicle.combat_status() + " · 起火");
  const std::string blind = "驾驶视野中断";
  EXPECT_EQ(Readouts::drive(vehicle, "").find(blind), std::string::npos);
  EXPECT_EQ(Readouts::standstill(vehicle), "发动机已停");
  vehicle.set_engine(true, true);
  EXPECT_EQ(Readouts::standstill(vehicle), "");
  for (const int side : {0, 1}) vehicle.condition.set_health({PartKind::TRACK, side}, 0);
  EXPECT_EQ(Readouts::standstill(vehicle), "行走机构失效");
  // Takes the ruined tracks out of the record. They would otherwise still be named as the reason,
  // ahead of the missing view.
  vehicle.condition.parts.clear();
  for (const auto& [member, health] : vehicle.condition.crew) vehicle.crew_change.active_health[member] = 0;
  EXPECT_TRUE(Readouts::drive(vehicle, "").ends_with(blind)) << "nobody at the wheel sees";
  EXPECT_EQ(Readouts::standstill(vehicle), blind);

  vehicle.damage.destroy(WreckReason::CREW, Vec3(0.0));
  EXPECT_EQ(Readouts::engine(vehicle), "车辆已击毁");
  EXPECT_NE(Readouts::weapon(vehicle).find("火力已停用"), std::string::npos);
}

TEST(Readouts, TellWhereTheElectricityComesFrom) {
  Field field;
  Vehicle& vehicle = field.place(sample("offensive_tank"));
  // Replaced by an empty system and bound by reference, so what follows changes the vehicle's own.
  auto& electrics = vehicle.electrics = {};
  // Without any device there is no readout at all, not even an empty one.
  EXPECT_FALSE(Readouts::supply(vehicle));
  electrics.has_devices = true;
  EXPECT_EQ(Readouts::supply(vehicle)->text, "断电 · 未装供电模块");
  electrics.install(0);
  EXPECT_EQ(Readouts::supply(vehicle)->text, "备用供电 · 100% · 剩余 30 秒");
  EXPECT_FALSE(Readouts::supply(vehicle)->warns);
  electrics.reserve = 4.2;
  // 4.2 of 30 seconds is 14 percent, and the seconds are rounded up to 5.
  EXPECT_EQ(Readouts::supply(vehicle)->text, "备用供电 · 14% · 剩余 5 秒");
  EXPECT_TRUE(Readouts::supply(vehicle)->warns);
}

}  // namespace
}  // namespace tess
