/*
 * Puts crews into real vehicles on simple ground and watches what they do over seconds of
 * simulated time. Fights go through the whole chain: the crew is ticked, the vehicle fires, a
 * projectile flies, and its impact is told back to the crew. Other tests take one part by itself,
 * such as the driver, the tactics, the repairs, the memory of hits or the search for a way. Those
 * for tactics move vehicles by hand and give the time directly, so no frame needs to run. In the
 * loops that do step, orders come before the frame that carries them out.
 */
#include "battle/crews/tank_ai.hpp"

#include "ballistics/projectile.hpp"
#include "battle/crews/level.hpp"
#include "battle/crews/repairs.hpp"
#include "battle/meadow.hpp"
#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

using Member = EncounterPlan::Member;

// Level ground with an objective in its middle, and a straight way to everywhere.
class FlatMap : public Battlefield {
 public:
  // The bounds reach 300 m to each side. A wall has to run out to them if nobody is to drive round
  // its end.
  FlatMap() {
    bounds = {{-300, -300}, {300, 300}};
    objective_enabled = false;
  }
  void build_step(int) override {}
  double elevation(const Vec2&) const override { return 0; }
  Transform spawn_pose(int team, int) const override { return at({0, 0, team == 0 ? 200.0 : -200.0}); }
  Vec3 support_point(int team) const override { return {0, 0, team == 0 ? 150.0 : -150.0}; }
  std::vector<Vec3> road_route(const Vec3& start, const Vec3& destination, const Traveller&,
                               const Vec3&) const override {
    // The road is the straight line, whatever stands on it, so a way round an obstacle has to come
    // from elsewhere.
    return {start, destination};
  }
};

class CrewsTest : public testing::Test {
 protected:
  CrewsTest()
      : map(field.tree.add<FlatMap>("Map")), smoke(field.tree.add<SmokeField>("Smoke", Mesh::make())) {
    members.resize(3);
    // Numbers start at 1 and are used as combat ids as well. The second member is the enemy, the
    // other two are friends.
    for (int i = 0; i < 3; ++i) members[i].number = i + 1;
    members[1].team = 1;
  }

  Vehicle& place(Member& member, const Vec3& at, std::string_view stem = "offensive_tank") {
    Vehicle& vehicle = field.place(sample(stem), at);
    // Vehicle and member get the same id, so that an impact on the vehicle can be told to the crew
    // as a hit on that member.
    vehicle.combat_id = member.combat_id = member.number;
    member.vehicle = &vehicle;
    vehicle.set_engine(true, true);
    return vehicle;
  }

  // The member needs its vehicle by now, so place() comes first. The setup refers to the tactics,
  // which must live as long as the crew.
  TankAI::Setup seat(Member& member, Tactics& tactics) {
    return {.tank = *member.vehicle,
            .member = member,
            .map = map,
            .ground = ground,
            .smoke = smoke,
            .director = tactics,
            .seed = 3};
  }

  static void empty_guns(Vehicle& tank, bool machine_guns) {
    for (WeaponState& gun : tank.gunnery.states) {
      if (gun.machine_gun() && !machine_guns) continue;
      // Goes over a copy of the kinds, because taking rounds out changes the stock that is being
      // read.
      for (const auto& [kind, count] : std::vector(gun.stock.kinds())) gun.stock.add(kind, -count);
    }
  }

  // Lets the first member fight the second; true when he has hit him within the time. `to_the_end`:
  // goes on after the first hit.
  bool fight(double seconds, bool to_the_end = false) {
    Vehicle &shooter = *members[0].vehicle, &target = *members[1].vehicle;
    Tactics tactics;
    TankAI crew(seat(members[0], tactics));
    const std::vector<Handle<Vehicle>> all{&shooter, &target};
    int hits = 0;
    double now = 0;
    shooter.fired.connect(&map, [&](const Shot& shot) {
      ++rounds;
      last_round = now;
      // The shot's number goes to the crew at launch, and the impact below brings back the same
      // one. It is captured there by value: by then the counter may have moved on with further
      // shots.
      crew.note_launch(rounds, now);
      auto shell = std::make_unique<Projectile>(shot.round, shot.start, shot.velocity);
      shell->ignore = shot.shooter;
      shell->vehicles = &all;
      shell->impact_event.connect(&map, [&, serial = rounds](const ImpactEvent& event) {
        hits += event.vehicle == &target;
        // An impact on the ground has no result, and a result need not have an impact, so both are
        // checked before the penetration is read.
        const bool pierced = event.result && event.result->impact && event.result->impact->penetrated;
        crew.note_impact(serial, event.vehicle ? event.vehicle->combat_id : -1, pierced, now);
      });
      field.tree.top().add(std::move(shell));
    });
    for (; now < seconds && (to_the_end || hits == 0); now += SceneTree::STEP) {
      // The objective is the shooter's own position, so he has no reason to drive off and the
      // fight stays where it was set up.
      crew.tick(SceneTree::STEP, now, {&members[1]}, shooter.world_position());
      field.tree.frame(SceneTree::STEP);
    }
    // Kept for the message of a failed check, since the crew is gone when this returns.
    reason = crew.fire.reason;
    return hits > 0;
  }

  // Declared before the map and the smoke, which are made inside its tree.
  Field field;
  FlatMap& map;
  OpenGround ground;
  SmokeField& smoke;
  std::vector<Member> members;
  std::string reason;
  int rounds = 0;
  double last_round = 0;  // s
};

TEST_F(CrewsTest, SeeTheirEnemyAndHitHimUnlessSomethingIsInTheWay) {
  place(members[0], {0, 0, 0});
  place(members[1], {0, 0, -90});
  EXPECT_TRUE(fight(20)) << reason;
}

TEST_F(CrewsTest, TurnTheHullWhereAStuckTurretNeedsIt) {
  Vehicle& shooter = place(members[0], {0, 0, 0});
  place(members[1], {0, 0, -60});
  for (const auto& [host, mount] : shooter.report.traverses) {
    // Without a drive there is no module to break, and the test would pass without showing
    // anything.
    ASSERT_GE(mount.drive, 0);
    shooter.condition.set_health(module_key(mount.drive), 0);
    // Turned 50° away from the enemy straight ahead with its drive broken, the turret can be
    // brought to bear by the hull.
    shooter.body.set_turret_angle(host, radians(50));
  }
  EXPECT_TRUE(fight(30)) << reason;
}

TEST_F(CrewsTest, TurnAGunInTheHullToTheirEnemyWithOneTrackLeft) {
  // The same track is lost both times while the enemy stands about 50° to the left and then to the
  // right, so the hull has to be able to turn either way on the track that is left.
  for (const double side : {-1.0, 1.0}) {
    Vehicle& shooter = place(members[0], {0, 0, 0}, "support_tank_destroyer");
    Vehicle& target = place(members[1], {60 * side, 0, -50});
    shooter.condition.set_health({PartKind::TRACK, 0}, 0);
    EXPECT_TRUE(fight(40)) << reason;
    // Both go before the next round puts new vehicles in the same places.
    shooter.free();
    target.free();
  }
}

TEST_F(CrewsTest, DoNotShootAtWallsOrFriends) {
  place(members[0], {0, 0, 0});
  place(members[1], {0, 0, -90});
  auto& wall = field.tree.add<StaticBody>("Wall");
  wall.add_shape(Shape::box({60, 12, 1}), at({0, 6, -45}));
  EXPECT_FALSE(fight(8)) << reason;
  wall.free();

  Vehicle& friendly = place(members[2], {0, 0, -40});
  friendly.set_frozen(true);
  Perception eyes;
  // The line begins in front of the shooter and ends short of the target, so the vehicle standing
  // at -40 is what it can meet.
  const Vec3 from{0, 1.2, -10}, to{0, 1.2, -85};
  // The same vehicle gives two answers: listed among the friends it is named as a friend in the
  // line of fire, and without the list as some other vehicle in the way.
  EXPECT_EQ(eyes.line_blocker(*members[0].vehicle, from, to, members[1].vehicle.get(), smoke, {&friendly}),
            "友军挡住弹道");
  EXPECT_EQ(eyes.line_blocker(*members[0].vehicle, from, to, members[1].vehicle.get(), smoke, {}),
            "其他车辆遮挡");
}

TEST_F(CrewsTest, DoNotEmptyAMachineGunAtArmour) {
  Vehicle& shooter = place(members[0], {0, 0, 0});
  place(members[1], {0, 0, -50});
  empty_guns(shooter, false);  // it has nothing else left
  // The fight runs its full 30 s in spite of hits. More than five rounds show that he tried, and a
  // last one before 20 s shows that he then held his fire for the rest.
  EXPECT_TRUE(fight(30, true)) << reason;
  EXPECT_GT(rounds, 5);
  EXPECT_LT(last_round, 20) << rounds << " rounds";
}

TEST_F(CrewsTest, GoForTheObjectivePastAnEnemyWhenTheyHaveNothingLeftToFire) {
  Vehicle& tank = place(members[0], {0, 0, 0});
  // Frozen 12 m beside the straight way, the enemy is a temptation to stop and not an obstacle.
  place(members[1], {12, 0, -15}).set_frozen(true);
  empty_guns(tank, true);
  // The survey has to come before the crew looks for a way over this ground.
  ground.survey(map);
  Tactics tactics;
  TankAI crew(seat(members[0], tactics));
  const Vec3 objective(0, 0, -60);
  for (double now = 0; now < 30; now += SceneTree::STEP) {
    crew.tick(SceneTree::STEP, now, {&members[1]}, objective);
    field.tree.frame(SceneTree::STEP);
  }
  EXPECT_LT(flat_distance(tank.world_position(), objective), 20) << crew.behaviour;
}

TEST(ExperienceTest, AfterBouncesHeAimsElsewhereChangesTheRoundAndGivesUp) {
  Experience enemy;
  // Aiming points are plain numbers. Those below PLACES.size() are general places on the vehicle,
  // while seats have numbers of their own, which is how the checks below tell them apart.
  const std::vector<std::size_t> seats{Experience::seat(4), Experience::seat(7)};
  EXPECT_EQ(enemy.place(seats), 0u);
  enemy.note_hit(0, RoundKind::AP, false);
  const std::size_t beside = enemy.place(seats);
  EXPECT_NE(beside, 0u);
  EXPECT_LT(beside, Experience::PLACES.size());
  enemy.note_hit(beside, RoundKind::AP, false);
  // Two bounces at different places make one doubt, and the round may still be used; the third
  // makes it useless. Another kind is not blamed for it.
  EXPECT_EQ(enemy.doubts(RoundKind::AP), 1);
  EXPECT_EQ(enemy.doubts(RoundKind::HEAT), 0);
  EXPECT_FALSE(enemy.useless(RoundKind::AP));
  enemy.note_hit(enemy.place(seats), RoundKind::AP, false);
  EXPECT_TRUE(enemy.useless(RoundKind::AP));
  enemy.forget_bounces();
  EXPECT_FALSE(enemy.useless(RoundKind::AP)) << "after a while he tries again";

  enemy.note_hit(0, RoundKind::AP, true);
  EXPECT_EQ(enemy.place(seats), seats[0]) << "pierced, he fights on: now at his people, one after the other";
  enemy.note_hit(seats[0], RoundKind::AP, true);
  EXPECT_EQ(enemy.place(seats), seats[1]);
  // Without seats the choice has to fall back on a general place, even after hits that pierced.
  EXPECT_LT(enemy.place({}), Experience::PLACES.size()) << "nobody is known to sit there";
}

TEST_F(CrewsTest, FindTheGapInAWallAndNoWayIntoAClosedYard) {
  const auto wall = [&](const Vec2& middle, const Vec2& size) {
    field.tree.add<StaticBody>("Wall").add_shape(Shape::box({size.x, 2, size.y}),
                                                 at({middle.x, 1, middle.y}));
  };
  // This one covers x from -300 to 90 and the next from 110 to 300, which leaves the gap around
  // 100.
  wall({-105, 0}, {390, 1});  // across the map but for 20 m
  wall({205, 0}, {190, 1});
  // Four walls of 21 m around (-100, 100), set 10 m from the middle, overlap at the corners. The
  // ground inside is bare but can't be reached, and so must not count as open.
  for (const double side : {-10.0, 10.0}) {
    wall({side - 100, 100}, {1, 21});
    wall({-100, 100 + side}, {21, 1});
  }
  ground.survey(map);
  const Vec3 here(0, 0, 60), there(0, 0, -60);
  EXPECT_FALSE(ground.straight(here, there));
  EXPECT_FALSE(ground.open({-100, 0, 100})) << "no gate";

  const auto way = ground.way(here, there);
  // The last point is the goal, so a way through the gap needs at least one corner before it.
  ASSERT_GE(way.size(), 2u);
  EXPECT_EQ(way.back(), there);
  Vec3 from = here;
  for (const Vec3& corner : way) {
    EXPECT_TRUE(ground.straight(from, corner));
    from = corner;
  }
  ground.place_wrecks({{at({98, 0, 0})}, {at({101, 0, 0})}, {at({105, 0, 0})}});
  EXPECT_FALSE(ground.open({100, 0, 0})) << "wrecks fill the gap";
  EXPECT_FALSE(ground.way(here, there).empty()) << "but can be pushed";
  // The wrecks are cleared so that what follows depends on the friend alone.
  ground.place_wrecks({});

  const std::vector<Vec3> friends{{0, 0, -60}};  // one stands in the open
  from = {-40, 0, -60};
  // A friend in the middle doesn't make the line less straight; it is the search for a way that
  // has to lead round him.
  EXPECT_TRUE(ground.straight(from, {40, 0, -60}));
  for (const Vec3& corner : ground.way(from, {40, 0, -60}, friends)) {
    EXPECT_EQ(OpenGround::passed(from, corner, friends), 0);
    from = corner;
  }
  // This also catches an empty way, which would skip the loop and leave the start in place.
  EXPECT_EQ(from, Vec3(40, 0, -60));
}

TEST_F(CrewsTest, RepairOnlyWhatTheyNeedAndBreakOffWhenTheyAreHitOrAnEnemyComes) {
  Vehicle& tank = place(members[0], {0, 0, 0});
  const auto part = [&](const auto& fits) {
    const auto& zones = tank.damage.damage.zones;
    return std::ranges::find_if(zones, fits)->key;
  };
  const PartKey engine = part([](const HitZone& zone) { return zone.module == ModuleKind::ENGINE; });
  const PartKey hatch = part([](const HitZone& zone) { return zone.key.kind == PartKind::HATCH_LEAF; });
  // Both are broken alike, so that the choice between them rests on how much they are needed.
  for (const PartKey& key : {engine, hatch}) tank.condition.set_health(key, 0);
  Tactics tactics;
  TankAI crew(seat(members[0], tactics));
  Members enemies;
  double now = 0;
  const auto run = [&](double seconds) {
    for (const double end = now + seconds; now < end; now += SceneTree::STEP) {
      // The enemies are read anew at each tick, so filling the list later is enough to let one
      // appear.
      crew.tick(SceneTree::STEP, now, enemies, tank.world_position());
      field.tree.frame(SceneTree::STEP);
    }
  };
  run(4);
  EXPECT_EQ(tank.work.mode, BattleWork::REPAIR);
  EXPECT_EQ(tank.work.current.key, engine);
  // A hit from behind with no enemy to be seen: the work is dropped at once, and the 45 quiet
  // seconds further on let it be taken up again.
  crew.note_pressure({0, 0, 1}, now);
  run(1);
  EXPECT_EQ(tank.work.mode, BattleWork::NONE) << "he looks for whoever fired";
  run(45);
  EXPECT_GT(tank.condition.health(engine), 0.7) << "then he goes on";
  // The work is over although the hatch is still broken.
  EXPECT_EQ(tank.work.mode, BattleWork::NONE);
  EXPECT_EQ(tank.condition.health(hatch), 0) << "that can wait";

  tank.condition.set_health(engine, 0);
  run(4);
  EXPECT_EQ(tank.work.mode, BattleWork::REPAIR);
  place(members[1], {0, 0, -60});
  enemies = {&members[1]};
  // Connected after the repairs, so the count holds the shots at the enemy who has now come.
  tank.fired.connect(&map, [&](const Shot&) { ++rounds; });
  run(1);
  EXPECT_EQ(tank.work.mode, BattleWork::NONE);
  run(30);  // the turret is turned by hand
  EXPECT_GT(rounds, 0) << crew.fire.reason;
}

TEST_F(CrewsTest, MendTheirGunOnlyWhileThereIsARoundForIt) {
  Vehicle& tank = place(members[0], {0, 0, 0});
  const auto& zones = tank.damage.damage.zones;
  const PartKey barrel =
      std::ranges::find(zones, PartKind::BARREL, [](auto& zone) { return zone.key.kind; })->key;
  tank.condition.set_health(barrel, 0.3);
  // The same damage is judged twice: with a round to fire the barrel comes first, and without one
  // nothing is worth doing.
  EXPECT_EQ(Repairs::next(tank, {}), barrel) << "it fires, but badly";
  EXPECT_EQ(Repairs::next(tank, {.rounds = false}), std::nullopt);
}

TEST_F(CrewsTest, WhoHoldsTheObjectiveAndIsLeftAloneLooksForThoseWhoHide) {
  auto& meadow = field.tree.add<Meadow>("Meadow");
  meadow.build_step(0);
  for (Member& member : members) {
    // All three are put on one side here, against what the fixture set. Frozen and without frames,
    // they stand where they are put, and the test alone decides who has got where.
    member.team = 0;
    place(member, {15.0 * member.number, 0, 10}).set_frozen(true);
  }
  Tactics tactics;
  EncounterRules rules;
  rules.owner = 0;
  const auto searchers = [&](double time, const Vec3& place) {
    rules.elapsed = time;
    tactics.update(members, meadow, rules, true);
    return std::ranges::count_if(members, [&](const Member& member) {
      // Counts the members whose orders lead to within 40 m of the place, wherever they stand at
      // the moment.
      return flat_distance(tactics.assignment(member.number)->at, place) < 40;
    });
  };
  const Vec3 hideout(80, 0, -90), start = meadow.support_point(1);
  const auto seen = [&](const Vec3& place, double time) {
    tactics.share(0, {{9, {.number = 9, .center = place, .time = time}}}, 1);
  };
  seen(hideout, 4);
  // The report is one second old. At 30 it is 26 s old, and two of the three set out.
  EXPECT_EQ(searchers(5, hideout), 0) << "they wait for him";
  EXPECT_EQ(searchers(30, hideout), 2) << "one stays on the objective";
  // The wall stands 6 m beside the hideout and the searcher 12 m, so he is near the place but
  // can't see it.
  field.tree.add<StaticBody>("Wall").add_shape(Shape::box({1, 8, 40}), at(hideout + Vec3(6, 0, 0)));
  members[1].vehicle->set_position(hideout + Vec3(12, 0, 0));
  EXPECT_EQ(searchers(45, hideout), 2) << "the wall still hides him";
  members[1].vehicle->set_position(hideout);
  EXPECT_EQ(searchers(60, start), 1) << "nobody was there, and the other looks elsewhere";
  seen({0, 0, 0}, 80);
  EXPECT_EQ(searchers(81, start), 0) << "he comes by himself";
  const Vec3 beside(-50, 0, 0);
  seen(beside, 100);
  // One second is enough this time, where the first report had them waiting: they are already
  // searching and change over without a pause.
  EXPECT_EQ(searchers(101, beside), 2) << "they don't turn back from whom they were looking for";
  seen(hideout, 120);
  members[1].vehicle->set_position(hideout + Vec3(12, 0, 0));
  EXPECT_EQ(searchers(130, hideout), 2);
  // Beside the wall he sees no more than at 45, but now 25 s have passed since he was first
  // counted there, and the search ends without a view of the place.
  EXPECT_EQ(searchers(155, hideout), 0) << "who has long stood beside the wall looks elsewhere";
}

TEST_F(CrewsTest, WhoFightsAloneGoesWhereAnEngineRunsAndOnIfHeCantGetThere) {
  auto& meadow = field.tree.add<Meadow>("Meadow");
  meadow.build_step(0);
  Vehicle& hunter = place(members[0], {0, 0, 0});
  Vehicle& enemy = place(members[1], {0, 0, -60});
  Tactics tactics;
  tactics.use_free_for_all(2);
  EncounterRules rules;
  rules.kind.free_for_all = true;
  const auto from_enemy = [&](double time) {
    rules.elapsed = time;
    tactics.update(members, meadow, rules, true);
    // Measures where he is sent and not where he is: without frames he moves by set_position
    // alone.
    return flat_distance(tactics.assignment(members[0].number)->at, enemy.world_position());
  };
  EXPECT_LT(from_enemy(40), 15);
  EXPECT_LT(from_enemy(50), 15) << "he is on his way";
  // 25 s after the first order he hasn't moved, so the place counts as out of reach and he is sent
  // elsewhere.
  EXPECT_GT(from_enemy(65), 15) << "he has stood about for long";
  hunter.set_position(tactics.assignment(members[0].number)->at);
  // With the engine off there is nothing to hear, so finding the enemy at 80 must come from going
  // through the places one after another.
  enemy.set_engine(false, true);
  EXPECT_GT(from_enemy(70), 15) << "silence";
  hunter.set_position(tactics.assignment(members[0].number)->at);
  EXPECT_LT(from_enemy(80), 15) << "in the end he finds everybody";
}

TEST_F(CrewsTest, WhoCantGetToHisPostStaysOnTheObjectiveAndLooksWhereOthersSeeAnEnemy) {
  auto& meadow = field.tree.add<Meadow>("Meadow");
  meadow.build_step(0);
  // Surveyed before the walls go up, so the ways that are planned lead straight into them.
  ground.survey(meadow);
  Vehicle& tank = place(members[0], {0, 0, -9});
  const Vec3 start = tank.world_position();
  for (const double side : {-1.0, 1.0}) {  // the survey doesn't know them
    // The four walls overlap at the corners and shut him in a space about 8 m wide and 12 m long.
    field.tree.add<StaticBody>("Wall").add_shape(Shape::box({12, 2, 1}), at(start + Vec3(0, 1, 6 * side)));
    field.tree.add<StaticBody>("Wall").add_shape(Shape::box({1, 2, 12}), at(start + Vec3(4 * side, 1, 0)));
  }
  Tactics tactics;
  TankAI::Setup setup{tank, members[0], meadow, ground, smoke, tactics, 3};
  TankAI crew(setup);
  EncounterRules rules;
  const auto run = [&](double seconds) {
    for (const double end = rules.elapsed + seconds; rules.elapsed < end; rules.elapsed += SceneTree::STEP) {
      tactics.update(members, meadow, rules);
      // No enemy is handed to the crew, so what turns its sight has to be the report shared
      // through the tactics.
      crew.tick(SceneTree::STEP, rules.elapsed, {}, {});
      field.tree.frame(SceneTree::STEP);
    }
  };
  run(20);
  EXPECT_TRUE(crew.arrived()) << crew.behaviour;
  // The two stand on opposite sides, so a sight left from the first report would fail the second.
  for (const Vec3& enemy : {Vec3(60, 0, 0), Vec3(-60, 0, 0)}) {
    tactics.share(0, {{2, {.number = 2, .center = enemy, .time = rules.elapsed}}}, 3);
    run(1);
    const Vec3 here = tank.world_position();
    EXPECT_GT(dot(level(*tank.aim_target - here), level(enemy - here)), 0.9);
  }
}

// No battle, no crew: only he, his vehicle and a wall across the straight way.
TEST_F(CrewsTest, ADriverAloneGoesRoundAWallArrivesAndTurnsToAPoint) {
  Vehicle& tank = place(members[0], {0, 0, 40});
  field.tree.add<StaticBody>("Wall").add_shape(Shape::box({40, 2, 1}), at({0, 1, 0}));
  // After the wall this time, so that the planned way already goes round it.
  ground.survey(map);
  Random chance(5);
  Driver driver({.tank = tank, .map = map, .ground = ground, .chance = chance});
  driver.health = Drivetrain::of(tank);
  const Vec3 goal(0, 0, -40);
  double now = 0;
  const auto until = [&](double seconds, const auto& done) {
    for (const double end = now + seconds; now < end; now += SceneTree::STEP) {
      driver.look(now);
      // The condition also gives the order: it steers the driver at each step, before the frame
      // that moves the vehicle, and is true when he is done.
      if (done()) return true;
      field.tree.frame(SceneTree::STEP);
    }
    return false;
  };
  bool stuck = false;
  EXPECT_TRUE(until(60,
                    [&] {
                      // Gathered over the whole drive, since being stuck for a moment would no
                      // longer show at the end.
                      stuck |= driver.stuck();
                      return driver.drive_to({goal}, SceneTree::STEP) == Driver::ARRIVED;
                    }))
      << tank.world_position().x << ' ' << tank.world_position().z;
  EXPECT_TRUE(driver.arrived(goal));
  EXPECT_FALSE(stuck);

  const Vec3 aside = tank.world_position() + tank.world().basis[0] * 50.0;
  // face() is true while he still has to turn, hence the negation.
  EXPECT_TRUE(until(20, [&] { return !driver.face(aside); }));
  EXPECT_GT(dot(-tank.world().basis[2], normalized(aside - tank.world_position())), 0.99);
}

TEST(TacticsTest, ReportsLastAndCommitmentsSpreadTheFire) {
  Tactics tactics;
  Contact contact{.number = 4, .combat_id = 9, .time = 10};
  tactics.share(0, {{4, contact}}, 1);
  // Older by 0.2 s but handed in later: the time of the sighting decides, not the order of the
  // reports.
  contact.time = 9.8;
  tactics.share(0, {{4, contact}}, 2);
  EXPECT_EQ(tactics.side(0).observers.at(4), 1) << "the newer report stays";
  // The sighting was at 10, so it is kept at an age of 7.9 s and dropped at 8.1.
  tactics.prune(17.9);
  EXPECT_EQ(tactics.side(0).contacts.size(), 1u);
  tactics.prune(18.1);
  EXPECT_TRUE(tactics.side(0).contacts.empty());

  Member first{.number = 1}, second{.number = 2}, enemy{.number = 3, .team = 1};
  tactics.commit_target(first, 4, 5);
  // Committed at 5, the engagement still counts after 1.1 s and no longer after 1.2, so it has to
  // be renewed for as long as he fires at that target.
  EXPECT_EQ(tactics.other_engagements(second, 4, 6.1), 1);
  EXPECT_EQ(tactics.other_engagements(second, 4, 6.2), 0);
  EXPECT_EQ(tactics.other_engagements(first, 4, 5.1), 0) << "not one's own";
  EXPECT_EQ(tactics.other_engagements(enemy, 4, 5.1), 0);
}

}  // namespace
}  // namespace tess
