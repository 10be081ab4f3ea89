// What a crew can see and open, and what it is told when it can't.

#include "engine/core/text.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

// The same call closes the lid and opens it again. The controls stay at full ahead from the first
// drive to the second, so nothing but the driver's sight can explain the difference in speed.
TEST(Lookout, ADriverWhoSeesNothingStands) {
  Field field;
  Vehicle& vehicle = field.place(sample("support_tank_destroyer"));  // its driver has a window with a lid
  field.run(1);
  vehicle.set_engine(true, true);
  EXPECT_TRUE(vehicle.optics.driver_sees());
  ASSERT_TRUE(vehicle.optics.operate(0));
  EXPECT_FALSE(vehicle.optics.driver_sees());
  // The status says that the vehicle can't move, though nothing on it is damaged.
  EXPECT_EQ(vehicle.combat_status(), "机动失能");
  vehicle.controls = {0, 1};
  field.run(3);
  EXPECT_LT(std::abs(vehicle.speed_kph), 0.5);
  ASSERT_TRUE(vehicle.optics.operate(0));
  field.run(3);
  EXPECT_GT(vehicle.speed_kph, 3);
}

TEST(Lookout, SightsSayWhyTheyFail) {
  Field field;
  Vehicle& vehicle = field.place(sample("offensive_tank_modernized"));
  field.run(0.5);
  const Optics& optics = vehicle.optics;
  // A copy of the list is kept, since the iterator into it is used down to the last fault.
  const auto sights = optics.sights(vehicle.gunnery.active_gun);
  const auto night = std::ranges::find(sights, "nv02", &Optics::Sight::kind);
  ASSERT_NE(night, sights.end());

  // Checks two devices at once: the night sight's fault, where an empty text means that it works,
  // and whether the gun has a rangefinder that measures.
  const auto expect = [&](const char* fault, bool measures) {
    EXPECT_EQ(optics.sight_fault(*night), fault);
    EXPECT_EQ(bool(optics.rangefinder(vehicle.gunnery.active_gun)), measures) << fault;
  };
  // The engine is still off, so without a reserve there is no current for either device.
  vehicle.electrics.reserve = 0;
  expect("供电不足", false);
  vehicle.set_engine(true, true);
  field.run(0.1);
  expect("", true);
  vehicle.condition.set_health(night->key, 0);
  // Only the sight is broken; the rangefinder has a health of its own and goes on measuring.
  expect("设备损坏", true);

  // A laser reaches 850 m, and 60° to either side.
  const Transform axis = optics.rangefinder(vehicle.gunnery.active_gun)->axis->world();
  // The point is laid out from the rangefinder's own axis, where -Z is ahead and a positive angle
  // is to the right. At 90° the sine is 1 and the cosine 0, so the way would be +X.
  const auto reaches = [&](double metres, double turned) {
    const Vec3 way = axis.basis * Vec3(std::sin(radians(turned)), 0, -std::cos(radians(turned)));
    return bool(optics.rangefinder(vehicle.gunnery.active_gun, axis.origin + way * metres));
  };
  EXPECT_TRUE(reaches(849, 0));
  EXPECT_FALSE(reaches(851, 0));
  EXPECT_TRUE(reaches(300, 59));
  EXPECT_FALSE(reaches(300, 61));
}

TEST(Lookout, HatchesOpenTogetherUnlessTheyAreBroken) {
  Field field;
  Vehicle& vehicle = field.place(sample("offensive_tank"));
  field.run(0.5);
  Hatches& hatches = vehicle.hatches;
  const auto all = hatches.summary();
  ASSERT_GE(all.working, 3);
  const int first = vehicle.model.roof.hatches.begin()->first;
  EXPECT_EQ(hatches.command(first, 0, true), "");
  // One open cover is enough to make the common command close, and it counts just the covers it
  // moves: 1 here. With all closed, the next call opens every working one.
  EXPECT_EQ(hatches.toggle_all(), "关闭舱门 · 1 扇");
  EXPECT_EQ(hatches.toggle_all(), Text::format("开启舱门 · %d 扇", all.working));
  field.run(1);
  // Covers take time to swing, hence the second before; 1 is fully open.
  EXPECT_EQ(vehicle.model.roof.hatches.at(first).art.covers[0].open, 1);

  vehicle.condition.set_health({PartKind::HATCH_FRAME, first}, 0);
  EXPECT_EQ(hatches.command(first, 0, false), "舱门机构受损，需要先维修。");
  // This hatch has no cover 7, which is answered like a leaf that was torn off. That answer comes
  // before the one about the broken frame.
  EXPECT_EQ(hatches.command(first, 7, false), "舱门已脱离车体。");
  // A broken frame takes all covers of its hatch out of the count, not only the one that was
  // commanded.
  EXPECT_EQ(hatches.summary().working,
            all.working - int(vehicle.model.roof.hatches.at(first).art.covers.size()));
  EXPECT_EQ(hatches.turn_cupola(first, 30), "指挥塔当前无法旋转。");
  vehicle.battle_hold = true;
  EXPECT_EQ(hatches.toggle_all(), "当前阶段不可操作车辆");
}

TEST(Lookout, EyesAndInstrumentsCanBeShotAway) {
  Field field;
  Vehicle& vehicle = field.place(sample("offensive_tank_modernized"));
  field.run(0.5);
  std::set<std::string> kinds;
  for (const HitZone& zone : vehicle.damage.damage.zones) kinds.emplace(part_spec(zone.kind()).key);
  for (const char* kind : {"optic", "rangefinder", "sight_device", "hatch_frame", "hatch_leaf", "cupola"})
    EXPECT_TRUE(kinds.contains(kind)) << kind;

  // Straight at the sight's face.
  const Transform eye = vehicle.optics.sights(vehicle.gunnery.active_gun)[0].axis->world();
  // A sight looks along its -Z, so a round that flies along +Z comes from in front, here from 20 m
  // away.
  const Vec3 heading = eye.basis[2], from = eye.origin - heading * 20.0;
  const Round round{.kind = RoundKind::MG, .caliber = 12.7, .speed = 800, .pen = 20, .damage = 30};
  vehicle.damage.receive_round(round, from, heading, 800);
  EXPECT_LT(vehicle.condition.health(vehicle.optics.sights(vehicle.gunnery.active_gun)[0].key), 1);
}

// It has no windows in a ring, but a periscope beside it.
TEST(Lookout, AnOpenRingLosesItsPeriscopeToo) {
  // The records are handles into the design, so merge changes what is compiled below, and it has
  // to come before place().
  Field field;
  const Dict design = sample("offensive_tank");
  for (Dict hatch : records(design, "hatches"))
    if (Hatch::cupola(hatch)) hatch.merge({{"style", "cupola_open"}, {"lid", false}, {"wall", 10.0}});
  Vehicle& vehicle = field.place(design);
  field.run(0.5);
  // Devices are ordered by index, and those of cupolas start at CUPOLA_OPTICS. If the last one is
  // below that, the design has no such periscope and the shot would prove nothing.
  const auto& [index, device] = *vehicle.model.roof.devices.rbegin();
  ASSERT_GE(index, RoofFittings::CUPOLA_OPTICS);
  const Transform eye = device.model.sights.at(0)->world();
  const Round round{.kind = RoundKind::MG, .caliber = 12.7, .speed = 800, .pen = 20, .damage = 30};
  vehicle.damage.receive_round(round, eye * Vec3(0, 0, -20), eye.basis[2], 800);
  EXPECT_LT(vehicle.condition.health({PartKind::OPTIC, index}), 1);
}

}  // namespace
}  // namespace tess
