/*
 * Carries the condition and the pose of a host vehicle to a frozen copy, and checks that the copy
 * becomes like it and refuses what cannot be. A Pair holds the two, built from one design: shoot()
 * hurts the host, send() takes its whole condition over as packed bytes, and expect_alike()
 * compares both. Changes to the host therefore show in the copy only after a send(). Poses go
 * another way: Replica::approach moves the copy a share of the way towards one, and
 * Replica::Course works out where a vehicle should be between and after the poses it has heard.
 */
#include "online/battle/replica.hpp"
#include "vehicle/model/vehicle_model.hpp"

#include "engine/core/pack.hpp"
#include "support/spoilt.hpp"
#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

using Replica::Audience;

// A vehicle in battle, and the frozen copy of it that a guest has.
struct Pair : Field {
  Vehicle& host;
  Vehicle& copy;

  explicit Pair(const Dict& design) : host(place(design)), copy(place(design, {60, 0, 0})) {
    copy.set_frozen(true);
    copy.listen(Node::STEP, false);
    // A fixed seed, so that the same shots do the same damage in every run.
    host.damage_rng = Random(3);
    run(0.5);
  }

  // Over the line, in messages of that size.
  void send(std::size_t limit = 48u << 10) {
    for (const Audience audience : {Audience::EVERYBODY, Audience::PLAYER}) {
      // Each portion is applied by itself and must be accepted by itself, whether or not the
      // others have come yet.
      for (const Dict& record : Replica::portions(Replica::condition(host, audience), limit)) {
        // Packed and read again, so the copy gets only what survives the bytes, and the limit is
        // held against the size that is really sent.
        const Bytes message = Pack::bytes(record);
        EXPECT_LE(message.size(), limit);
        EXPECT_TRUE(Replica::apply(copy, Pack::value(message)->dict()));
      }
    }
  }

  void expect_alike() const {
    for (const Audience audience : {Audience::EVERYBODY, Audience::PLAYER}) {
      // What would still have to be sent to make the copy like the host; it must be nothing, and
      // each key left over is a failure of its own.
      const Dict wrong =
          Replica::changes(Replica::condition(copy, audience), Replica::condition(host, audience));
      for (const auto& [key, value] : wrong) ADD_FAILURE() << key.written();
    }
    // Equal records do not show that the copy has acted on them. From here on it is what the
    // vehicle makes of them that is compared: health, stages, turrets, crew and rates.
    for (const HitZone& zone : host.damage.damage.zones)
      EXPECT_NEAR(copy.damage.part_health(zone.key), host.damage.part_health(zone.key), 0.0001) << zone.label;
    // Index for index, which works because both vehicles were built from the same design.
    for (std::size_t i = 0; i < host.armor.tiles().size(); ++i)
      EXPECT_EQ(copy.armor.tiles()[i].stage, host.armor.tiles()[i].stage);
    for (const auto& [key, panel] : host.model.add_on.panels.panels)
      EXPECT_EQ(copy.model.add_on.panels.panels.at(key).stage, panel.stage) << panel.label;
    for (std::size_t i = 0; i < host.body.turrets().size(); ++i)
      EXPECT_EQ(copy.body.turrets()[i].thrown, host.body.turrets()[i].thrown);
    EXPECT_EQ(copy.wrecked(), host.wrecked());
    EXPECT_EQ(copy.damage.effective_crew(), host.damage.effective_crew());
    for (int duty = 0; duty < DUTIES; ++duty)
      EXPECT_NEAR(copy.condition.rates[duty], host.condition.rates[duty], 0.0001);
  }

  // Fires from a circle of 30 around the host, 0 to 9 above it, at a point given in the host's own
  // space, so the aim stays on the vehicle however it stands or is turned. The round goes straight
  // to the damage; no shell flies.
  void shoot(Random& random, const Round& round) {
    const double around = random.real(0, TAU);
    const Vec3 from = host.position() + Vec3(30 * std::sin(around), random.real(0, 9), 30 * std::cos(around));
    const Vec3 to = host.world() * Vec3(random.real(-1, 1), random.real(-0.5, 0.8), random.real(-2.4, 2.4));
    host.damage.receive_round(round, from, normalized(to - from), round.speed);
  }
};

// Piercing grows with the caliber: 30 gives 51 and 105 gives 178.5.
Round round_of(double caliber, RoundKind kind) {
  GunProfile gun;
  gun.caliber = caliber;
  gun.speed = 170;
  gun.pierce = 1.7 * caliber;
  return Arms::round_profile(gun, kind);
}

TEST(Replica, ACopyFollowsTheWholeStoryOfAVehicle) {
  for (const Samples::Sample& entry : Samples::SAMPLES) {
    SCOPED_TRACE(entry.stem);
    Pair pair(sample(entry.stem));
    Random random(7);
    // Uses what can change without a hit: engine, hatches, roof devices, smoke and guns. The first
    // send() has to carry all of it while the vehicle is still whole.
    pair.host.set_engine(true, true);
    pair.host.hatches.toggle_all();
    for (const auto& [index, device] : pair.host.model.roof.devices) pair.host.optics.operate(index);
    pair.host.smoke.fire(pair.host);
    pair.host.gunnery.fire_linked();
    pair.send();
    pair.expect_alike();
    pair.host.smoke.show_running(true);
    pair.send();
    EXPECT_TRUE(pair.copy.smoke.running()) << "the driver sees that he has to wait";
    pair.host.smoke.show_running(false);

    const Round light = round_of(30, RoundKind::AP), heavy = round_of(105, RoundKind::HEAT);
    // Every third round is heavy, from the first on: 8 heavy and 16 light ones.
    for (int i = 0; i < 24; ++i) pair.shoot(random, i % 3 ? light : heavy);
    pair.run(1);
    pair.host.work.begin(pair.host, BattleWork::REPAIR);
    pair.run(9);
    // A small limit splits the record into more portions; together they must bring the copy to the
    // same state as a few large ones.
    pair.send(1500);
    pair.expect_alike();

    for (int i = 0; i < 150 && !pair.host.wrecked(); ++i) pair.shoot(random, heavy);
    // A vehicle that outlasts the 150 rounds is wrecked here, so each sample ends as a wreck.
    pair.host.damage.destroy(WreckReason::STRUCTURE, pair.host.position());
    pair.run(1);
    pair.send();
    pair.expect_alike();
  }
}

TEST(Replica, ATrackIsBrokenWhereItWasHitUntilItIsMended) {
  Pair pair(sample("offensive_tank"));
  const PartKey left{PartKind::TRACK, 0};
  const auto zone = std::ranges::find(pair.host.damage.damage.zones, left, &HitZone::key);
  const RunningSide &theirs = *pair.host.model.running_sides[0], &ours = *pair.copy.model.running_sides[0];
  // In the vehicle's own space. The hit needs it in the world, hence host.world() below, while a
  // rupture is given in the plane of the track as (z, y): a pivot at height 0.6 and z = -2.5 is
  // expected as (-2.5, 0.6).
  const Vec3 front = theirs.fixed[0].pivot->position();
  CombatResult hit;
  pair.host.damage.damage_part(*zone, 1, Harm::SHELL, pair.host.world() * front, hit);
  // Has to stop the test here, because the rupture is dereferenced further down.
  ASSERT_TRUE(theirs.rupture());
  pair.send();
  ASSERT_TRUE(ours.rupture());
  EXPECT_LT(distance(*ours.rupture(), Vec2(front.z, front.y)), 0.001);

  // The next record no longer tells of a break, and the copy has to drop the one it shows.
  pair.host.damage.restore_module(left);
  pair.send();
  EXPECT_FALSE(ours.rupture());
}

TEST(Replica, TurretsThatFlyOffLeaveTheCopyToo) {
  Pair pair(sample("offensive_tank"));
  const Vec3 middle = pair.host.position() + UP;
  pair.host.damage.destroy(WreckReason::AMMUNITION, middle, pair.host.body.turrets()[0].id);
  pair.run(0.1);
  ASSERT_TRUE(pair.host.body.turrets()[0].thrown);
  int told = 0;
  // Connected before the first send(), which wrecks the copy. The second brings the same wreck
  // again and must not announce it again, so one call is expected.
  pair.copy.destroyed.connect(&pair.copy, [&] { ++told; });
  pair.send();
  pair.send();
  pair.expect_alike();
  EXPECT_EQ(told, 1);
  EXPECT_FALSE(pair.copy.body.turrets()[0].exterior->is_below(pair.copy.body));

  Floats pose = Replica::pose(pair.host);
  pose[21] = 1;  // its angle is kept, but nothing turns
  // With a share of 1 the approach goes all the way at once: the angle becomes 1, yet the thrown
  // turret must stay exactly where it lies.
  const Transform lies = pair.copy.body.turrets()[0].exterior->pose();
  EXPECT_TRUE(Replica::approach(pair.copy, pose, 1, 0.016));
  EXPECT_EQ(pair.copy.gunnery.turret_angles.begin()->second, 1);
  EXPECT_EQ(pair.copy.body.turrets()[0].exterior->pose(), lies);
}

TEST(Replica, TellsWhatHasBecomeWorse) {
  Pair pair(sample("offensive_tank"));
  Vehicle& copy = pair.copy;
  std::string heard;
  copy.crew_hurt.connect(&copy,
                         [&](int, double health) { heard += "hurt " + std::to_string(int(health)) + " "; });
  copy.fire_changed.connect(&copy, [&](int, bool burns) { heard += burns ? "fire " : "out "; });
  const int seat = copy.condition.crew.begin()->first, engine = copy.report.engine_index;
  // Clears what was heard before, so the answer holds only the signals of this one record.
  const auto told = [&](const Dict& record) {
    heard.clear();
    EXPECT_TRUE(Replica::apply(copy, record));
    return heard;
  };
  // Only a turn for the worse is told: down to 60 is heard, back up to 80 is not.
  EXPECT_EQ(told({{"crew", Dict{{seat, 60.0}}}}), "hurt 60 ");
  EXPECT_EQ(told({{"crew", Dict{{seat, 80.0}}}}), "");
  // A fire is told when it starts and when it is gone. Going from 0.4 to 0.6 is the same fire, and
  // a second empty record has nothing left to put out.
  EXPECT_EQ(told({{"fires", Dict{{engine, Array{0.4, false}}}}}), "fire ");
  EXPECT_EQ(told({{"fires", Dict{{engine, Array{0.6, false}}}}}), "");
  EXPECT_EQ(told({{"fires", Dict()}}), "out ");
  EXPECT_EQ(told({{"fires", Dict()}}), "");
}

TEST(Replica, GlidesToWhereItBelongsAndJumpsFromFar) {
  Pair pair(sample("utility_assault_tank_bvm"));
  Vehicle &host = pair.host, &copy = pair.copy;
  // Puts the copy back to the origin each time and the host `away` along x, frozen so that it
  // stays there.
  const auto place = [&](double away, double heading) {
    copy.set_world({rotation(UP, 0), {0, 1, 0}});
    host.set_frozen(true);
    host.set_world({rotation(UP, heading), {away, 1, 0}});
  };
  place(10, 1);
  // The short way from 3.1 to -3.1 leads over PI and is 0.083 long, not 6.2. Half of it ends at
  // PI, with either sign, hence the std::abs below.
  host.gunnery.turret_angles.begin()->second = -3.1;
  copy.gunnery.turret_angles.begin()->second = 3.1;
  const int gun = host.model.weapons[0].id();
  host.model.elevate_gun(gun, 8);
  // Half the way in everything: 10 becomes 5, a heading of 1 rad becomes 0.5, and a gun raised to
  // 8 comes to 4.
  ASSERT_TRUE(Replica::approach(copy, Replica::pose(host), 0.5, 0.016));
  EXPECT_NEAR(copy.position().x, 5, 0.001);
  EXPECT_NEAR(angles_of(copy.world().basis).yaw, degrees(0.5), 0.01);
  EXPECT_NEAR(std::abs(copy.gunnery.turret_angles.begin()->second), PI, 0.001);
  EXPECT_NEAR(copy.body.gun(gun)->outer.pitch->angles().tilt, 4, 0.01);
  // One further than before. Gliding a tenth of the way would end at 1.1; that it stands at 11
  // shows that it jumped.
  place(11, 1);
  ASSERT_TRUE(Replica::approach(copy, Replica::pose(host), 0.1, 0.016));
  EXPECT_NEAR(copy.position().x, 11, 0.001);

  // place() also moves the copy, so its position is kept and set again. It then stands 11 from the
  // host, and a pose wrongly accepted with a share of 1 would move it.
  const Transform stands = copy.world();
  place(0, 0);
  copy.set_world(stands);
  // -1 makes the pose one number too long; odd places get a NaN and even ones a number far too
  // large.
  for (const int broken : {-1, 0, 5, 15, 22}) {
    Floats pose = Replica::pose(host);
    if (broken < 0)
      pose.push_back(0);
    else
      pose[broken] = broken % 2 ? std::nanf("") : 1e30f;
    EXPECT_FALSE(Replica::approach(copy, pose, 1, 0.016)) << broken;
  }
  EXPECT_EQ(copy.world(), stands);
}

TEST(Replica, GoesOnBetweenPosesAsItDid) {
  Floats first(22), second(22);
  first[6] = 1;
  second[0] = 3;
  // Both signs are turned, which is the same rotation of 0.1 rad. Taken number by number it would
  // seem to be a long way round.
  second[4] = -std::sin(0.05f);  // a turn to the left, written the other way round
  second[6] = -std::cos(0.05f);
  second[7] = 10;
  first[21] = 3.1f;  // its turret looks back, and on past the middle
  second[21] = -3.1f;
  Replica::Course course;
  course.hear(first, 5);
  course.hear(second, 5.1);
  const Floats later = course.at(5.2);
  // 3 where it was heard of last, and 0.1 s on at a speed of 10. The heading likewise goes on from
  // 0.1 to 0.2, and the turret by another 0.0832, which is 2 PI - 6.2.
  EXPECT_NEAR(later[0], 4, 1e-5);
  EXPECT_NEAR(2 * std::atan(later[4] / later[6]), 0.2, 0.001);
  EXPECT_NEAR(wrap_radians(later[21]), 0.0832 - 3.1, 0.001);
  EXPECT_EQ(course.at(5.9), course.at(5.4)) << "not for long";
  // After a long silence it neither goes on nor keeps its speed: the last pose comes back with the
  // speed at 0.
  second[7] = 0;
  EXPECT_EQ(course.at(100), second) << "then it stands where it was heard of last";
}

TEST(Replica, BelievesNothingThatCannotBe) {
  Pair pair(sample("heavy_assault_tank"));
  Random random(5);
  // Some damage first, so that the records have contents that can be spoilt.
  for (int i = 0; i < 12; ++i) pair.shoot(random, round_of(60, RoundKind::AP));
  pair.send();
  const auto state = [&] {
    return Array{Replica::condition(pair.copy, Audience::EVERYBODY),
                 Replica::condition(pair.copy, Audience::PLAYER)};
  };
  int refused = 0;
  Array before = state();
  for (int i = 0; i < 4000; ++i) {
    const Dict whole = Replica::condition(pair.host, i % 2 ? Audience::PLAYER : Audience::EVERYBODY);
    const Value record = spoilt(whole, random);
    if (Replica::apply(pair.copy, record.dict())) {
      // A spoilt record may still be a possible one. What it did is then the state that the next
      // refusal is measured against.
      before = state();
      continue;
    }
    ++refused;
    // A refused record must leave no trace at all, not even of the entries before the bad one.
    ASSERT_EQ(state(), before);
  }
  // More than half must be refused, or the spoiling would hardly put the checks to the test.
  EXPECT_GT(refused, 2000);
  // The accepted nonsense is still in the copy, and the simulation has to go on with it.
  pair.run(0.1);

  Dict parts;  // of another vehicle
  // Keys that are written properly but belong to no part of this vehicle. If they were kept, a
  // sender could make the table as long as he liked.
  for (int i = 0; i < 5000; ++i) parts.set("era:" + std::to_string(i) + ":900", 0.5);
  EXPECT_FALSE(Replica::apply(pair.copy, {{"parts", parts}}));
  EXPECT_LT(pair.copy.condition.parts.size(), 1000u);
}

}  // namespace
}  // namespace tess
