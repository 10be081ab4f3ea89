/*
 * Lets a RemoteDriver act on a vehicle as a guest's messages would have it. There are two ways in:
 * hold() keeps the latest controls, which drive() puts on the vehicle until they are too old, and
 * obey() carries out a single order and answers with a text for the player. The driver reads no
 * clock but is given now, in milliseconds, so the tests set the time themselves. Shots are
 * gathered from the vehicle's fired signal and counted by fired(), which also empties the list.
 */
#include "online/battle/remote_driving.hpp"
#include "vehicle/model/vehicle_model.hpp"

#include "online/protocol/protocol.hpp"
#include "vehicle/simulation/field.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

using BattleMessages::Controls;

constexpr int MAIN = 2, MACHINE_GUN = 3, LAUNCHER = 35;

// A guest's tank on the host. It has a twin autocannon, too.
class RemoteDriving : public testing::Test, protected Field {
 protected:
  static Dict design() {
    Dict design = sample("utility_assault_tank_bvm");
    Dict twin = WeaponLayout::new_autocannon(0);
    // With two barrels the gun has another way of firing to switch to, which the order "auto" is
    // tried on.
    twin.dict("auto").set("twin", true);
    WeaponLayout::insert(design, "guns", twin);
    return design;
  }
  RemoteDriving() {
    vehicle.fired.connect([this](const Shot& shot) { shots.push_back(shot.gun); });
    // The engine runs before each test, so the first "engine" order stops it and the second starts
    // it.
    vehicle.set_engine(true, true);
    run(1);
  }

  // What the player reads of it.
  std::string order(const std::string& kind, const Value& value = {}, int later = 25) {
    // 25 ms between orders is enough for each to count; with less, some are dropped, as the last
    // test shows.
    now += later;
    const auto answer = driver.obey(vehicle, {kind, value}, now);
    return answer.text;
  }
  std::size_t fired() { return std::exchange(shots, {}).size(); }

  // Must stay above guns and twin, which are initialised from it.
  Vehicle& vehicle = place(design());
  Gunnery& guns = vehicle.gunnery;
  // The design had the autocannon inserted last, so its state is at the back.
  const int twin = guns.states.back().id;
  RemoteDriver driver;
  RemoteDriver::Time now = 5000;
  std::vector<int> shots;
};

TEST_F(RemoteDriving, HoldsTheLatestControlsForAShortWhile) {
  driver.hold({.steering = {0.5, 1}, .aim = Vec3(40, 2, 0), .braking = false}, now);
  // Controls hold for 400 ms, the last one included. At 401 the vehicle is let go: no steering, no
  // aim, and the brake on.
  driver.drive(vehicle, now + 400);
  EXPECT_EQ(vehicle.controls, Vec2(0.5, 1));
  EXPECT_EQ(vehicle.aim_target, Vec3(40, 2, 0));
  EXPECT_FALSE(vehicle.braking);
  driver.drive(vehicle, now + 401);
  EXPECT_EQ(vehicle.controls, Vec2(0.0));
  EXPECT_FALSE(vehicle.aim_target);
  EXPECT_TRUE(vehicle.braking);

  driver.hold({.steering = {0, 1}, .aim = Vec3(1401, 0, 0), .braking = false}, now);
  // Only the aim is dropped; the steering that came in the same message still counts.
  driver.drive(vehicle, now);
  EXPECT_EQ(vehicle.controls, Vec2(0, 1));
  EXPECT_FALSE(vehicle.aim_target) << "nobody aims that far";
  vehicle.battle_hold = true;
  // While the battle holds the vehicle, steering that is still fresh has no effect.
  driver.drive(vehicle, now);
  EXPECT_EQ(vehicle.controls, Vec2(0.0));
}

TEST_F(RemoteDriving, HeldTriggersFireOnlyWhatRepeats) {
  const auto hold = [&](int triggers) {
    driver.hold({.triggers = triggers}, now);
    driver.drive(vehicle, now);
    return fired();
  };
  // A held trigger does not fire the main gun; that takes the order "fire", once for each shot.
  EXPECT_EQ(hold(OnlineProtocol::FIRE | OnlineProtocol::SALVO), 0u) << "a single-shot gun";
  EXPECT_GT(hold(OnlineProtocol::MG), 0u);
}

TEST_F(RemoteDriving, ObeysEveryOrder) {
  EXPECT_EQ(order("fire"), "");
  EXPECT_EQ(fired(), 1u);
  WeaponState& gun = *guns.state(MAIN);
  const int left = gun.stock.count(gun.kind);
  gun.stock.add(gun.kind, -left);
  // Without this the gun would still be loading after its shot, and the answer might speak of that
  // instead of the empty stock.
  gun.cooldown = 0;
  EXPECT_EQ(order("fire"), "当前弹种已耗尽");
  gun.stock.add(gun.kind, left);
  EXPECT_EQ(order("mg"), "");
  EXPECT_EQ(fired(), 1u);
  EXPECT_EQ(order("salvo"), "同组开火 · 1 门");

  EXPECT_EQ(order("engine"), "已切断发动机动力与耗油。");
  EXPECT_FALSE(vehicle.plant.ignition_on);
  // The tank is emptied for one order and filled again, or the engine could not start below.
  const double fuel = std::exchange(vehicle.plant.fuel, 0);
  EXPECT_EQ(order("engine"), "当前无法切换发动机。");
  vehicle.plant.fuel = fuel;
  EXPECT_EQ(order("engine"), "发动机正在启动。");

  for (const auto& [kind, count] : gun.stock.kinds()) {
    order("ammo", Arms::key(kind));
    // Holds for both outcomes: a kind in stock is taken, and one that has run out leaves the
    // choice as it was.
    EXPECT_EQ(gun.kind == kind, count > 0);
  }
  // A machine gun, an unknown id, a text and an empty value all leave the main gun active.
  for (const Value& nothing : {Value(MACHINE_GUN), Value(99), Value("2"), Value()}) order("weapon", nothing);
  EXPECT_EQ(guns.active_gun, MAIN);
  order("auto");
  order("arc", MAIN);
  EXPECT_FALSE(guns.high_arc(MAIN)) << "it is no howitzer";
  order("weapon", twin);
  EXPECT_EQ(guns.active_gun, twin);
  order("auto");
  EXPECT_EQ(guns.state(twin)->mode, WeaponState::ALTERNATING);
  EXPECT_NE(order("reload"), "");

  EXPECT_EQ(order("weapon_link", 1), "") << "nothing is linked";
  guns.linked = {MAIN, twin};
  // With two guns linked a code must still name a way of linking: 3 is ignored, 2 links their
  // fire.
  EXPECT_EQ(order("weapon_link", 3), "");
  EXPECT_EQ(order("weapon_link", 2), "武器控制 · 开火联动");
  EXPECT_EQ(guns.link, Gunnery::WeaponLink::FIRE);

  EXPECT_NE(order("hatch"), "");
  EXPECT_GT(vehicle.hatches.summary().open, 0);
  const int hatch = vehicle.model.roof.hatches.begin()->first;
  const Dict cover{{"id", hatch}, {"leaf", 0}, {"open", false}};
  const int open = vehicle.hatches.summary().open;
  // Closes a single hatch of those just opened, so the count goes down by exactly one.
  EXPECT_EQ(order("roof", cover).find("关闭 · "), 0u);
  EXPECT_EQ(vehicle.hatches.summary().open, open - 1);
  // None of these turns is carried out, be it 31.0, a whole 30 or a text, and each gets an empty
  // answer.
  for (const Value& turn : {Value(31.0), Value(30), Value("30")})
    EXPECT_EQ(order("roof", Dict{{"id", hatch}, {"turn", turn}}), "");
  for (const Value& device : {Value(0), Value(99), Value("0")})
    EXPECT_EQ(order("optic", device), "该装置没有可操作的盖板或升降机构。");
  EXPECT_EQ(order("selfdestruct", true), "");
}

TEST_F(RemoteDriving, ChoosesHowSmokeIsFired) {
  SmokeControl& smoke = vehicle.smoke;
  const auto rule = [&](int code) {
    smoke.activate(1);
    order("smoke_rule", code);
    // Gives the mode if one is set, otherwise the single launcher, and -1 if there is neither.
    return smoke.override_mode ? int(*smoke.override_mode) : smoke.override_single.value_or(-1);
  };
  struct Row {
    int code, expected;
  };
  // Codes from 30 to 35 stand for modes 0 to 5, 51 and 52 for one side, and 100 and more for a
  // launcher's id, so 135 picks launcher 35. There is no launcher 5, so 105 sets nothing, like the
  // codes in between.
  for (const auto [code, expected] : {Row{30, 0},
                                      {35, 5},
                                      {36, -1},
                                      {51, Smoke::LEFT_ONLY},
                                      {52, Smoke::RIGHT_ONLY},
                                      {53, -1},
                                      {100 + LAUNCHER, LAUNCHER},
                                      {105, -1},
                                      {2, -1},
                                      {20, -1},
                                      {-5, -1}})
    EXPECT_EQ(rule(code), expected) << code;
  EXPECT_EQ(smoke.group, 1);
  rule(int(Smoke::Mode::BURST) + 30);
  EXPECT_EQ(order("smoke").find("控制组 1 · "), 0u);
  if (smoke.running()) {
    order("smoke_rule", 51);
    EXPECT_FALSE(smoke.override_single) << "not while it goes on";
  }
}

TEST_F(RemoteDriving, ACrewAtWorkCanOnlyGiveItUp) {
  std::string told;
  vehicle.work_changed.connect([&](std::string_view line) { told = line; });
  EXPECT_EQ(order("work", 1), "当前没有可维修的损坏部件。");
  // A track without health gives the crew something to repair; before that the same order was
  // refused.
  vehicle.condition.set_health({PartKind::TRACK, 0}, 0);
  EXPECT_EQ(order("work", 1), "");
  ASSERT_EQ(vehicle.work.mode, BattleWork::REPAIR);
  EXPECT_EQ(order("fire"), "车辆正在维修");
  EXPECT_EQ(order("weapon", twin), "车辆正在维修");
  EXPECT_EQ(guns.active_gun, MAIN);
  EXPECT_EQ(fired(), 0u);
  // Other work has to wait, but the order that began the repair, given again, ends it. The news of
  // that comes through work_changed, while the order's own answer is empty.
  EXPECT_EQ(order("work", 2), "请先结束当前作业。");
  EXPECT_EQ(order("work", 1), "");
  EXPECT_EQ(told, "已取消维修。");
  EXPECT_EQ(order("work", 3), "");
}

TEST_F(RemoteDriving, AFloodOfOrdersIsCut) {
  // Counted at 5025 ms, which stops the engine. The order at 5035 is dropped; the one at 5045
  // counts again, since the wait runs from the last order that counted and not from the dropped
  // one.
  order("engine");
  order("engine", {}, 10);
  EXPECT_FALSE(vehicle.plant.ignition_on);
  order("engine", {}, 10);
  EXPECT_TRUE(vehicle.plant.ignition_on) << "20 ms after the last one that counted";
}

}  // namespace
}  // namespace tess
