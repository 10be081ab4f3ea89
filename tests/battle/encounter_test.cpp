/*
 * Plays whole battles on a stage, from the choice of the first vehicle through countdown and live
 * fight to the results. Most tests start from fight(), which goes through these phases in order,
 * and then bring about one event: a wreck, a hit, a key or the end of time. Hits are fed straight
 * into impact() and wrecks made through the vehicle's damage, so nothing depends on aim. What
 * follows is read from the members, the texts on the stage and the lines told to the driver.
 */
#include "battle/encounter.hpp"

#include <ranges>

#include "battle/meadow.hpp"
#include "combat/hud.hpp"
#include "settings/optimization.hpp"
#include "ui/kit/fresh_stage.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {
namespace {

using Phase = Encounter::Phase;

// Opens the inherited constructor, impact() and step() to the tests and puts the battle on a
// Meadow, whatever map the plan has.
class Battle : public Encounter {
 public:
  using Encounter::Encounter;
  using Encounter::impact;
  using Encounter::step;
  // Leaves a tenth of a second of the countdown, so that the battle goes live within a few frames.
  void hurry() { start_left_ = 0.1; }
  std::unique_ptr<Battlefield> make_map() override { return std::make_unique<Meadow>(); }
};

class EncounterTest : public FreshStage {
 protected:
  // The setting is static, so the destructor turns it on again for the tests that follow.
  EncounterTest() { Optimization::preload_reserves = false; }
  ~EncounterTest() override { Optimization::preload_reserves = true; }

  Battle& enter() {
    Formation formation;
    const auto vehicle = formation.prepare(*Samples::read(-12));
    // The player gets the same vehicle three times, so he has two in reserve after the first; the
    // computer's crews draw on a pool of that one.
    const Formation::Vehicles line_up{vehicle, vehicle, vehicle};
    auto plan = std::make_shared<EncounterPlan>(Formation::plan(line_up, {vehicle}, 7));
    return stage.tree().top().add(std::make_unique<Battle>(plan));
  }
  void wait_for(const Battle& battle, Phase phase) {
    // Gives up after 100 frames, so a phase that never comes fails the test instead of hanging it.
    for (int frame = 0; frame < 100 && battle.phase() != phase; ++frame) stage.frames();
    ASSERT_EQ(battle.phase(), phase);
  }
  Battle& fight() {
    Battle& battle = enter();
    wait_for(battle, Phase::SELECT);
    battle.confirm_vehicle(0);
    wait_for(battle, Phase::COUNTDOWN);
    battle.hurry();
    wait_for(battle, Phase::LIVE);
    return battle;
  }
  void destroy(Vehicle& vehicle) {
    // A structural failure wrecks the vehicle at once and names no attacker. The frame afterwards
    // lets the battle take notice of it.
    CombatResult crash{.type = CombatResult::Type::COLLISION, .structural_failure = true};
    vehicle.damage.finish(crash);
    stage.frames();
  }
};

TEST_F(EncounterTest, LeadsFromTheFirstChoiceToTheResults) {
  Battle& battle = enter();
  const auto& own = battle.player();
  wait_for(battle, Phase::SELECT);
  EXPECT_TRUE(stage.find("选择首发载具"));
  stage.click("确认出击");
  wait_for(battle, Phase::COUNTDOWN);
  // During the countdown everybody already has his vehicle, but it is held.
  for (const auto& member : battle.members()) EXPECT_TRUE(member.vehicle && member.vehicle->battle_hold);

  battle.hurry();
  wait_for(battle, Phase::LIVE);
  EXPECT_FALSE(own.vehicle->battle_hold);
  for (const int team : {0, 1}) {
    EXPECT_EQ(std::ranges::count_if(battle.members(),
                                    [&](const auto& member) {
                                      const auto* order = battle.tactics.assignment(member.number);
                                      return member.team == team && order && order->leads;
                                    }),
              1)
        << "one of each side takes the objective";
  }
  stage.key(KeyCode::TAB);
  EXPECT_TRUE(stage.find("战斗统计"));
  stage.key(KeyCode::TAB);
  EXPECT_FALSE(stage.find("战斗统计"));

  destroy(*own.vehicle);
  EXPECT_EQ(own.remaining(), 2);
  stage.click("跳过");
  EXPECT_TRUE(stage.find("重新出击"));
  stage.click("确认出击");
  // Confirming does not bring the vehicle at once: the place stays empty until the wait is over.
  EXPECT_FALSE(own.vehicle);
  stage.seconds(6.5);
  ASSERT_TRUE(own.vehicle) << "the second one has come";
  EXPECT_EQ(own.active_slot, 1);

  destroy(*own.vehicle);
  stage.click("跳过");
  // With the limit set to the time already played, the next step ends the battle. Tickets decide
  // then: 600 against 599.6, which the results show as 599, rounded down.
  battle.rules.kind.time_limit = battle.rules.elapsed;
  battle.rules.tickets = {600, 600};
  battle.rules.tickets[1 - own.team] -= 0.4;
  wait_for(battle, Phase::FINISHED);
  for (const auto& member : battle.members()) {
    // A member between two vehicles has none, and a wreck is not asked.
    if (!member.vehicle || member.vehicle->wrecked()) continue;
    EXPECT_EQ(member.vehicle->plant.rpm, 0) << "an engine is heard as long as it turns";
  }
  stage.frames(2);
  EXPECT_FALSE(stage.find("重新出击"));
  EXPECT_TRUE(stage.find(BattleUi::time_text(battle.rules.elapsed) + "   600 比 599"));
  bool again = false;
  battle.replay_requested.connect([&] { again = true; });
  stage.click("再次出击");
  EXPECT_TRUE(again) << "the results come although a choice was open";
}

TEST_F(EncounterTest, TheBackKeyThatComesTooLateDoesNotLeaveTheBattle) {
  Battle& battle = fight();
  int left = 0;
  battle.deployment_requested.connect([&] { ++left; });
  destroy(*battle.player().vehicle);
  stage.key(KeyCode::ESCAPE);  // for a menu that went with his vehicle
  EXPECT_EQ(left, 0);
  EXPECT_TRUE(stage.find("重新出击"));

  battle.rules.kind.time_limit = battle.rules.elapsed;
  // A single step ends the battle without the time that frames would let pass, so the presses
  // below come right after the end.
  battle.step(SceneTree::STEP);
  ASSERT_EQ(battle.phase(), Phase::FINISHED);
  for (int press = 0; press < 2; ++press) {
    battle.go_back();
    EXPECT_EQ(left, 0);
    EXPECT_TRUE(stage.find("再次出击"));
  }
  // After a second the results take the back key, and the same call leaves.
  stage.seconds(1);
  battle.go_back();
  EXPECT_EQ(left, 1);
}

TEST_F(EncounterTest, TheBackKeyAsksBeforeItEndsALiveBattle) {
  constexpr const char* ASKS = "离开本局战斗并返回战斗编组。";
  Battle& battle = fight();
  int left = 0;
  battle.deployment_requested.connect([&] { ++left; });
  stage.key(KeyCode::ESCAPE);
  EXPECT_TRUE(stage.find(ASKS));
  stage.key(KeyCode::ESCAPE);
  EXPECT_FALSE(stage.find(ASKS));
  EXPECT_EQ(left, 0);
  stage.key(KeyCode::ESCAPE);
  stage.click("确认离开");
  EXPECT_EQ(left, 1);

  // The listener only counts, so the battle is still running after the confirmed leave. Now it
  // ends while the question is being asked.
  stage.key(KeyCode::ESCAPE);
  battle.rules.kind.time_limit = battle.rules.elapsed;
  wait_for(battle, Phase::FINISHED);
  stage.frames(2);
  EXPECT_FALSE(stage.find(ASKS)) << "nothing lies over the results";
  EXPECT_TRUE(stage.find("再次出击"));
}

TEST_F(EncounterTest, WhoeverHitAVehicleLastHasDestroyedItWhenItBurnsOut) {
  Battle& battle = fight();
  const auto& own = battle.player();
  const auto enemies = [&](const auto& member) { return member.team != own.team; };
  const auto burns_out = [&](const EncounterPlan::Member& victim, bool hit) {
    Vehicle& vehicle = *victim.vehicle;
    if (hit) {
      // Reports a hit by the player that halves one module, which makes him the last to have
      // harmed this vehicle.
      CombatResult harm{.hits = {{.key = module_key(0), .before = 1, .after = 0.5}}, .impact = Impact()};
      battle.impact({.vehicle = &vehicle, .result = &harm, .attacker_id = own.vehicle->combat_id});
    }
    // The fire's event carries no attacker, so a kill can only be credited from the hit remembered
    // before it.
    vehicle.combat_event.emit({.type = CombatResult::Type::FIRE,
                               .destroyed = true,
                               .wrecked = true,
                               .reason = WreckReason::AMMUNITION});
  };
  // Pointers, because burns_out() needs the battle's own members and their vehicles, not copies.
  std::vector<const EncounterPlan::Member*> victims;
  for (const auto& member : battle.members() | std::views::filter(enemies)) victims.push_back(&member);
  burns_out(*victims[0], false);
  EXPECT_EQ(own.kills, 0) << "nobody has touched it";
  burns_out(*victims[1], true);
  EXPECT_EQ(own.kills, 1);
  EXPECT_TRUE(battle.hud()->hits().showing_destroyed());
  stage.frames(2);
  EXPECT_TRUE(stage.find(own.name + " [火力] " + victims[1]->name));
}

TEST_F(EncounterTest, ACrewWithoutARoundChangesToAFreshVehicleWhileThereIsOne) {
  Battle& battle = fight();
  const auto& own = battle.player();
  std::vector<EncounterPlan::Member*> enemies;
  // members() gives read access only; the cast lets the test change the slots below.
  for (const auto& member : battle.members())
    if (member.team != own.team) enemies.push_back(&const_cast<EncounterPlan::Member&>(member));
  // Empties every gun of both sides. The list of kinds is copied first, since add() changes the
  // stock while the loop runs.
  for (const auto& member : battle.members())
    for (WeaponState& gun : member.vehicle->gunnery.states)
      for (const auto& [kind, count] : std::vector(gun.stock.kinds())) gun.stock.add(kind, -count);
  // The second enemy loses his reserves and keeps the vehicle he sits in.
  for (auto& sortie : enemies[1]->slots)
    if (sortie.state == EncounterPlan::Slot::AVAILABLE) sortie.state = EncounterPlan::Slot::DESTROYED;
  const int own_id = own.vehicle->combat_id;
  // After 19 s without a round nobody has given up yet; 2 s later the first enemy has. The hit in
  // between comes from the player, so the abandoned vehicle counts as his kill, while the second
  // enemy stays in his last one.
  stage.seconds(19);
  EXPECT_EQ(enemies[0]->deaths, 0);
  CombatResult harm{.hits = {{.key = module_key(0), .before = 1, .after = 0.5}}, .impact = Impact()};
  battle.impact({.vehicle = enemies[0]->vehicle.get(), .result = &harm, .attacker_id = own_id});
  stage.seconds(2);
  EXPECT_EQ(enemies[0]->deaths, 1);
  EXPECT_GE(enemies[0]->next_slot, 0) << "he comes back";
  EXPECT_EQ(own.kills, 1) << "who hit it last has beaten it";
  EXPECT_EQ(enemies[1]->deaths, 0) << "his last vehicle";

  battle.rules.kind.capture_enabled = false;
  for (const auto& known : battle.members()) {
    auto& member = const_cast<EncounterPlan::Member&>(known);
    // Also calls off the first enemy's return, who would otherwise bring fresh ammunition. With no
    // objective, no rounds and no reserves, nothing can decide the battle but time.
    member.next_slot = -1;
    for (auto& sortie : member.slots)
      if (sortie.state != EncounterPlan::Slot::ACTIVE) sortie.state = EncounterPlan::Slot::DESTROYED;
  }
  stage.seconds(22);
  // The clock has to stand within the last 31 s of the battle's duration by now.
  EXPECT_GT(battle.rules.elapsed, battle.rules.duration() - 31) << "nobody can hurt anybody any more";
}

TEST_F(EncounterTest, NamesNoWreckAfterALookAtAHit) {
  Battle& battle = fight();
  const auto enemy = std::ranges::find(battle.members(), 1 - battle.player().team, &Encounter::Member::team);
  Vehicle& wreck = *enemy->vehicle;
  const Fleet::Item& item = *battle.fleet.item_of(wreck);
  destroy(wreck);
  // Sets the hit that J will show, as if the wreck had just been struck.
  battle.impacts.latest = {&wreck, CombatResult{.impact = Impact()}};
  // The first J begins the look and the second ends it; the wreck's tag must stay hidden both
  // times.
  for (const bool looks : {true, false}) {
    stage.key(KeyCode::J);
    stage.seconds(0.5);
    EXPECT_EQ(battle.inspection.vehicle() == &wreck, looks);
    // Emitted by hand, so that whatever is settled just before drawing is up to date when the tag
    // is asked.
    stage.tree().before_draw.emit();
    EXPECT_FALSE(item.tag->visible());
  }
}

TEST_F(EncounterTest, TellsTheDriverFromWhereHeWasHit) {
  Battle& battle = fight();
  Vehicle& own = *battle.player().vehicle;
  const auto enemy = std::ranges::find(battle.members(), 1 - battle.player().team, &Encounter::Member::team);
  const Basis hull = own.world().basis;
  const CombatResult hit{.impact = Impact()};
  std::string told;
  battle.told.connect([&](const std::string& line) { told = line; });
  // The direction is that of the flight, not of the shooter. The hull faces along -hull[2], so a
  // shot flying along hull[2] meets its front, and one flying along hull[0], to the right, meets
  // its left side.
  for (const auto& [flight, words] : {std::pair(hull[2], "本车正面"), std::pair(-hull[2], "本车后部"),
                                      std::pair(hull[0], "本车左侧"), std::pair(-hull[0], "本车右侧")}) {
    battle.impact(
        {.vehicle = &own, .direction = flight, .result = &hit, .attacker_id = enemy->vehicle->combat_id});
    EXPECT_TRUE(told.starts_with(words)) << told;
  }

  // Bullets that harm nobody don't hide that.
  for (const bool harms : {false, true}) {
    CombatResult bullet = hit;
    if (harms) bullet.hits.push_back({.key = module_key(0), .before = 1, .after = 0.5});
    told.clear();
    battle.impact({.vehicle = &own,
                   .round = {.machine_gun = true},
                   .result = &bullet,
                   .attacker_id = enemy->vehicle->combat_id});
    EXPECT_EQ(told.empty(), !harms);
  }

  // And what he has lost by it.
  CombatResult grave = hit;
  // The gunner is hit twice and named once, with his last state; the hatch leaf is left out
  // although it is gone; the track, down from 0.4 to 0, is reported as failed.
  grave.hits = {
      {.key = module_key(1), .label = "炮手", .before = 1, .after = 0.1, .crew_after = "失能"},
      {.key = module_key(2), .label = "炮塔", .kind = PartKind::HATCH_LEAF, .before = 1, .after = 0},
      {.key = module_key(3), .label = "左履带", .kind = PartKind::TRACK, .before = 0.4, .after = 0},
      {.key = module_key(1), .label = "炮手", .before = 0.1, .after = 0, .crew_after = "阵亡"}};
  battle.impact({.vehicle = &own, .result = &grave, .attacker_id = enemy->vehicle->combat_id});
  EXPECT_TRUE(told.ends_with(" · 炮手 阵亡、左履带 失效")) << told;

  // Any seat that this vehicle really has will do. The event comes from the vehicle itself, not
  // through impact(), and 0.6 is told as 60%.
  const int seat = own.condition.crew.begin()->first;
  own.combat_event.emit({.type = CombatResult::Type::COLLISION,
                         .hits = {{.key = module_key(seat), .after = 0.6, .crew_after = "轻伤"}}});
  EXPECT_TRUE(told.starts_with("撞击 · ") && told.ends_with("体力剩 60%")) << told;
}

TEST_F(EncounterTest, TheRosterClosesAlsoAboveTheChoiceOfTheNextVehicle) {
  Battle& battle = fight();
  destroy(*battle.player().vehicle);
  stage.key(KeyCode::TAB);
  // Nobody clicks 跳过 here: the choice comes by itself while the roster is open, and both are there
  // together.
  stage.seconds(4.5);
  ASSERT_TRUE(stage.find("重新出击") && stage.find("战斗统计"));
  stage.click("返回战斗");
  EXPECT_FALSE(stage.find("战斗统计"));
  stage.click("确认出击");
  EXPECT_GE(battle.player().next_slot, 0);
}

TEST_F(EncounterTest, AFireDoesNotSayTheSameAllTheTime) {
  Battle& battle = fight();
  Vehicle& own = *battle.player().vehicle;
  int words = 0;
  battle.told.connect([&](const std::string&) { ++words; });
  const int seat = own.condition.crew.begin()->first;
  // 25 injuries of 1 each, as a fire deals them, may give two lines in all, not 25.
  for (int i = 0; i < 25; ++i) own.damage.injure_crew(seat, 1);
  EXPECT_EQ(words, 2);
  // Brings the amounts dealt to 79 and the next call to 80; together they add two more lines, so a
  // worse state is still told.
  own.damage.injure_crew(seat, 54);
  own.damage.injure_crew(seat, 1);
  EXPECT_EQ(words, 4) << "he can do nothing any more";
}

TEST_F(EncounterTest, WhoInspectsAHitHearsWhyHeCannotDriveAndKeepsHisMapWhenHeIsLost) {
  Battle& battle = fight();
  Vehicle& own = *battle.player().vehicle;
  std::string told;
  battle.told.connect([&](const std::string& line) { told = line; });
  battle.impacts.latest = {&own, CombatResult{.impact = Impact()}};
  // Opens the cutaway of his own vehicle, which J then leaves for the look at the hit. While that
  // lasts, K and W only get the answer that J ends it.
  stage.key(KeyCode::I);
  EXPECT_TRUE(own.model.cutaway.active());
  stage.key(KeyCode::J);
  for (const KeyCode key : {KeyCode::K, KeyCode::W}) {
    told.clear();
    stage.key(key);
    EXPECT_TRUE(told.ends_with("J 退出分析")) << told;
  }
  CombatResult next{.impact = Impact()};
  next.impact->kind = RoundKind::HEAT;
  // A newer hit replaces the one being looked at, so the report now begins with the new round's
  // name.
  battle.impact({.vehicle = &own, .result = &next});
  EXPECT_TRUE(battle.inspection.report().starts_with(Arms::ammo_name(RoundKind::HEAT)));
  stage.seconds(0.3);
  EXPECT_FALSE(battle.hud()->minimap()->visible()) << "the report has its place";
  // Losing the vehicle ends the look by itself: the minimap returns and the cutaway closes.
  destroy(own);
  EXPECT_TRUE(battle.hud()->minimap()->visible_in_tree());
  EXPECT_FALSE(own.model.cutaway.active()) << "a wreck without its armour";

  stage.click("跳过");
  stage.click("确认出击");
  stage.seconds(6.5);
  // The hit on the lost vehicle is still the latest, and it must go on being called his own
  // although he sits in another one.
  stage.key(KeyCode::J);
  stage.seconds(0.3);
  EXPECT_TRUE(stage.find("本车命中")) << "the vehicle that he has lost";
}

TEST_F(EncounterTest, LinesAtTheBottomNeverLieOverEachOther) {
  Battle& battle = fight();
  stage.key(KeyCode::Z);
  // A short line and one too long for its place, with two more below, so that the box at the
  // bottom has to grow.
  for (const std::string told : {"一行", "很长的一行，长得放不下，还要再长一些才行\n第二行\n第三行"}) {
    battle.tell(told);
    battle.match_hud().push_feed("玩家01 [主炮] 玩家02", UI::FRIEND, battle.rules.elapsed);
    stage.frames(4);
    // Screen heights grow downwards: the feed must end above the sight's keys, and these above the
    // told line.
    const double feed = stage.find("玩家01 [主炮] 玩家02")->screen_rect().high.y;
    const Rect keys = stage.find("SightControls")->screen_rect();
    EXPECT_LT(feed, keys.low.y) << told;
    EXPECT_LT(keys.high.y, stage.find("feedback")->screen_rect().low.y) << told;
  }

  // The sight's keys don't slip away from under the mouse, and who just misses one doesn't fire.
  const Rect keys = stage.find("SightControls")->screen_rect();
  battle.tell("一行");
  stage.frames(4);
  EXPECT_EQ(stage.find("SightControls")->screen_rect().low.y, keys.low.y);
  // Six units above the upper edge of the keys, a near miss that must not count as the trigger.
  stage.mouse_down({keys.center().x, keys.low.y - 6});
  EXPECT_FALSE(battle.driving.held.fire);
  stage.mouse_up({keys.center().x, keys.low.y - 6});
}

}  // namespace
}  // namespace tess
