// The two halves of an online battle: what the host tells, and what guests make of it.

#include "combat/display/readouts.hpp"
#include "online/battle/battle_players.hpp"
#include "online/battle/replica.hpp"
#include "support/spoilt.hpp"
#include "vehicle/body/vehicle_body.hpp"

namespace tess {
namespace {

using namespace BattleMessages;
using Message = OnlineProtocol::Message;

// A live battle of three: the host and Ben on one side, Anna on the other. Tests change something
// on the host, let time run and then compare what each player's own copy of the battle shows.
// `heard` keeps the events that reached each player, `read` the lines told to them.
class BattleEndsTest : public OnlineBattleTest {
 protected:
  static constexpr int HOST = 1, BEN = 2, ANNA = 4;  // their numbers; she fights alone

  // The order matters: seats are taken before the launch, and everybody confirms before the
  // countdown can come. The listeners are connected only once the battle is live, so what was told
  // on the way there is not in `heard`.
  BattleEndsTest() {
    sit(ben, 1);
    launch();
    for (Player* player : players) player->stage.click("确认出击");
    wait_for(Phase::COUNTDOWN);
    host.battle->hurry();
    wait_for(Phase::LIVE);
    for (Player* player : players) {
      player->session.battle_packet.connect([this, player](Message message, const Value& data, int) {
        // Other messages, and events that cannot be read, are left out.
        const auto event = message == Message::EVENT ? read_event(data) : std::nullopt;
        if (event) heard[player].push_back(*event);
      });
    }
  }

  template <class T>
  std::size_t count(const Player& player) {
    // Somebody who has heard nothing gets an empty list here and so counts 0.
    return std::size_t(std::ranges::count_if(
        heard[&player], [](const Event& event) { return std::holds_alternative<T>(event); }));
  }
  // From beside it, into the side of somebody's vehicle.
  void shoot(int shooter, int target, double caliber, RoundKind kind) {
    // Emits the shot on the host's vehicle itself, so neither the aim nor the loading of its gun
    // matters. It starts 6 m from the middle along the sideways axis and flies back along it; at
    // 170 m/s it is there in about 0.035 s. Piercing is twice the caliber: 80 for 40 mm, 150 for
    // 75 mm.
    Vehicle& by = *vehicle(host, shooter);
    const Vec3 middle = vehicle(host, target)->world_position(),
               side = vehicle(host, target)->world().basis[0];
    const GunProfile gun{.caliber = caliber, .speed = 170, .pierce = 2 * caliber};
    const Round round = Arms::round_profile(gun, kind);
    host.act([&] {
      by.fired.emit({.start = middle + side * 6.0,
                     .velocity = -side * round.speed,
                     .shooter = &by,
                     .round = round,
                     .gun = by.gunnery.active_gun});
    });
  }
  // The number must belong to a member of this player's battle, as the result is not checked.
  static const EncounterPlan::Member& member(const Player& player, int number) {
    return *player.battle->member(number);
  }

  // From now on.
  void note_what_they_read() {
    // Joins all lines in one string, each ended by a line break, so a test compares order and
    // number of lines at once.
    for (Player* player : players)
      player->battle->told.connect(&player->session,
                                   [this, player](const std::string& line) { read[player] += line + "\n"; });
  }

  std::map<const Player*, std::vector<Event>> heard;
  std::map<const Player*, std::string> read;
};

TEST_F(BattleEndsTest, AShotIsSeenByEverybodyAndConfirmedOnceToWhoFiredIt) {
  const auto flying = [](const Player& player) {
    return player.battle->projectiles().below<Projectile>().size();
  };
  shoot(ANNA, HOST, 40, RoundKind::AP);
  run(SceneTree::STEP);
  EXPECT_EQ(flying(anna), 1u);
  // Ben is neither the shooter nor the host: the recoil on his copy of her vehicle can only come
  // from what he was told.
  const Gunnery& guns = vehicle(ben, ANNA)->gunnery;
  EXPECT_GT(guns.state(guns.active_gun)->cycle, 0) << "its barrel recoils";
  run(0.5);
  EXPECT_EQ(flying(anna), 0u) << "it ends with its impact";
  for (const Player* player : {&anna, &ben}) {
    // Exactly one of each for the shooter as for a bystander: Anna must not be told of her own
    // shot twice.
    EXPECT_EQ(count<Fired>(*player), 1u);
    EXPECT_EQ(count<Struck>(*player), 1u);
  }
  EXPECT_EQ(count<Confirmed>(anna), 1u);
  EXPECT_EQ(count<Confirmed>(ben), 0u);
  // The target is Anna's own copy of the host's vehicle, not the host's object.
  EXPECT_EQ(anna.battle->impacts.latest.target.get(), vehicle(anna, HOST)) << "she can look into it";
  EXPECT_FALSE(ben.battle->impacts.latest.target);
  for (const Player* player : players) {
    EXPECT_EQ(member(*player, ANNA).shots, 1);
    EXPECT_EQ(member(*player, ANNA).hits, 1);
  }

  shoot(HOST, BEN, 40, RoundKind::AP);
  run(0.5);
  EXPECT_EQ(count<Confirmed>(ben), 0u) << "nobody boasts of hitting a friend";
}

TEST_F(BattleEndsTest, WhoHelpedToDestroySomebodyHasAnAssist) {
  // Has to hurt without destroying, as the final blow below belongs to the host.
  shoot(BEN, ANNA, 75, RoundKind::APHE);
  run(0.5);
  // Taken for the same audience on every side; a player's own view may hold more, and the
  // comparison would fail for that reason alone.
  const auto condition = [](const Player& player) {
    return Replica::condition(*player.battle->fleet.find(member(player, ANNA).combat_id)->vehicle,
                              Replica::Audience::EVERYBODY);
  };
  EXPECT_FALSE(condition(host).dict("parts").empty());
  // A fire that has started goes on changing, and guests hear of it a little later.
  const auto agree = [&] { return Replica::changes(condition(ben), condition(host)).empty(); };
  // Waits for the first step at which both agree, 100 at most. A fixed wait might end just when
  // the host is ahead again.
  for (int i = 0; i < 100 && !agree(); ++i) run(SceneTree::STEP);
  EXPECT_TRUE(agree());
  // Only the words of the readout, without how its parts are drawn.
  const auto parts = [](const Player& player) {
    std::string text;
    for (const Label::Part& part : Readouts::parts(*vehicle(player, ANNA))) text += part.text;
    return text;
  };
  // The host's text must name the damage; then equal texts below cannot simply be empty or unhurt
  // ones.
  EXPECT_NE(parts(host).find("车体装甲 · 严重受损"), std::string::npos);
  for (const Player* player : players) EXPECT_EQ(parts(*player), parts(host));

  // The final blow is handed to the damage directly, with no shot fired. It names only who did it
  // and with what, which is enough for the score: a kill for the host, an assist for Ben for his
  // earlier hit.
  CombatResult last{.structural_failure = true};
  last.impact.emplace();
  last.impact->attacker_id = member(host, HOST).combat_id;
  last.impact->weapon_kind = WeaponKind::MAIN_GUN;
  host.act([&] { vehicle(host, ANNA)->damage.finish(last); });
  run(0.3);
  for (const Player* player : players) {
    EXPECT_EQ(member(*player, HOST).kills, 1);
    EXPECT_EQ(member(*player, HOST).assists, 0);
    EXPECT_EQ(member(*player, BEN).assists, 1);
    EXPECT_EQ(member(*player, ANNA).deaths, 1);
  }
  EXPECT_TRUE(ben.stage.find("张三 [主炮] Anna"));
  EXPECT_TRUE(Replica::changes(condition(anna), condition(host)).empty()) << "the wreck, too";
}

TEST_F(BattleEndsTest, EverybodySeesHowTheLastVehicleEnds) {
  // Both are under way when the battle ends, so that standing still at the end means something.
  for (Player* player : {&host, &anna}) player->stage.key_down(KeyCode::W);
  run(4);
  const Vehicle& tank = *vehicle(host, ANNA);
  // Kept from before the blast, to find the same wreck in every player's fleet afterwards.
  const int id = tank.combat_id;
  // With this slot gone, the loss of the tank she drives ends the battle, as the check of the
  // phase below demands.
  host.battle->member(ANNA)->slots[1].state = EncounterPlan::Slot::DESTROYED;
  // Two steps of one frame: the battle is over before the turret flies.
  const auto explode = [&](double) {
    CombatResult blast;
    blast.catastrophe.emplace().host = tank.body.turrets().front().id;
    blast.catastrophe->point = tank.world_position();
    vehicle(host, ANNA)->damage.finish(blast);
  };
  // Runs once, before the first of the two steps that the next line puts into one frame. The
  // second step then already belongs to the same frame in which the battle ends.
  host.stage.tree().before_step.connect(host.battle, explode).once();
  host.stage.tree().frame(2 * SceneTree::STEP);
  ASSERT_EQ(host.battle->phase(), Phase::FINISHED);
  wait_for(Phase::FINISHED);
  run(2);
  for (const Player* player : players) {
    EXPECT_TRUE(player->battle->fleet.find(id)->vehicle->body.turrets().front().thrown);
    const Vehicle& last = *vehicle(*player, HOST);
    // Guests must show the survivor where the host has it, to within 10 cm, even though no more
    // driving follows.
    EXPECT_LT(distance(last.world_position(), vehicle(host, HOST)->world_position()), 0.1);
    EXPECT_NEAR(last.tracks->speed[0], 0, 0.01) << "it stands";
  }
}

TEST_F(BattleEndsTest, AStreetLooksTheSameToEverybody) {
  const auto is_flat = [](const Player& player) {
    return player.battle->battlefield().crushables.front()->is_flat();
  };
  Vehicle& tank = *vehicle(host, HOST);
  // Only those in `players` are run, so Ben's game stands still until he is put back.
  players = {&host, &anna};  // Ben's game hangs
  // Moves the tank but keeps its heading: the new place is joined with the old basis alone. The
  // height is that of a spawn and 0.1 m more.
  host.act([&] { tank.set_world(at({60, tank.report.spawn + 0.1, 66}) * Transform{tank.world().basis}); });
  host.stage.key_down(KeyCode::W);
  run(3);
  EXPECT_TRUE(is_flat(host));
  EXPECT_TRUE(is_flat(anna));
  EXPECT_FALSE(is_flat(ben));
  players = {&host, &anna, &ben};
  run(1);
  // He was not there when it was crushed and has to learn of it once he runs again.
  EXPECT_TRUE(is_flat(ben));
}

// Holds the static flag for as long as it lives, so that it cannot stay on for later tests.
struct OnRange {
  OnRange() { Battle::on_range = true; }
  ~OnRange() { Battle::on_range = false; }
};
// OnRange stands first because bases are built in this order and torn down in reverse: the flag is
// on before BattleEndsTest launches its battle and goes off only after that has ended.
class RangeEndsTest : OnRange, public BattleEndsTest {};

TEST_F(RangeEndsTest, WhoHitsATargetReadsIt) {
  note_what_they_read();
  // The cast is to a reference, so it throws if a battle on the range is held on another map.
  const Transform& target =
      dynamic_cast<ProvingGround&>(host.battle->battlefield()).targets.front().body->world();
  // Fired from 6 m in front of the target, along its own z axis, straight back at it.
  Vehicle& by = *vehicle(host, ANNA);
  const Round round = Arms::round_profile({.caliber = 75, .speed = 170, .pierce = 150}, RoundKind::AP);
  host.act([&] {
    by.fired.emit({.start = target * Vec3(0, 0, 6),
                   .velocity = -target.basis[2] * round.speed,
                   .shooter = &by,
                   .round = round,
                   .gun = by.gunnery.active_gun});
  });
  run(0.5);
  // A damage of 49 leaves the target 51 of 100.
  EXPECT_EQ(read[&anna], "穿甲弹 · 击穿 · 损伤 49 · 靶标 51%\n");
  EXPECT_EQ(read[&host] + read[&ben], "");
}

TEST_F(BattleEndsTest, WhoseCrewACrashHurtsReadsWhy) {
  note_what_they_read();
  Vehicle& crashed = *vehicle(host, ANNA);
  const int seat = crashed.condition.crew.begin()->first;
  host.act([&] {
    // The crew's state is set by hand to agree with the hit told of next: 60 here, 0.6 there.
    crashed.condition.crew[seat] = 60;
    crashed.combat_event.emit(
        {.type = CombatResult::Type::COLLISION,
         .hits = {{.key = {PartKind::MODULE, seat}, .after = 0.6, .crew_after = "受伤"}}});
  });
  run(0.5);
  // Worded by the same function the game uses, so the test depends on who reads it and in which
  // order, not on the words.
  const std::string hurt = Readouts::injury(crashed, seat, 60);
  EXPECT_EQ(read[&anna], hurt + "\n撞击 · " + hurt + "\n") << "the last line stays";
  EXPECT_EQ(read[&host] + read[&ben], "");
}

TEST_F(BattleEndsTest, AGuestHearsWhichGunIsReallyChosen) {
  int& chosen = vehicle(anna, ANNA)->gunnery.active_gun;
  // Changes only her own copy, as if her choice had been shown before the host answered. 999 is no
  // gun of this vehicle, so the host's answer has to put the old one back.
  const int before = std::exchange(chosen, 0);  // she takes another one at once
  anna.session.send_battle(Message::ACTION, to_row(Action{"weapon", 999}));
  run(0.3);
  EXPECT_EQ(chosen, before) << "the host has refused it";
}

// Other mistakes in every repetition: --gtest_repeat=100 is a long run.
TEST_F(BattleEndsTest, NothingThatAPeerSendsBreaksABattle) {
  // Static, so it goes on counting when GoogleTest repeats the test within one process: the seeds
  // are 11, 12, 13 and so on, and each run repeats the same mistakes.
  static int repetition = 0;
  Random random(11 + unsigned(repetition++));
  const Vehicle& tank = *vehicle(host, ANNA);
  const int id = tank.combat_id;
  const Round round = Arms::round_profile({.caliber = 75, .speed = 170, .pierce = 150}, RoundKind::HEAT);
  const ImpactEvent contact{.point = UP, .normal = UP, .round = round};
  CombatResult result{.hits = {{.key = module_key(0)}}, .events = {"乘员"}};
  result.impact.emplace().layers.resize(2);
  result.impact->path = {UP, FORWARD};
  Scores scores;
  for (const auto& member : host.battle->members()) scores.rows.push_back(score_of(member));
  // One well-formed example of each message, written by the same `to_row` as real ones. Spoiling
  // starts from these, so that much of a message is still right and gets further than noise would.
  const std::vector<std::pair<Message, Value>> to_guest{
      {Message::POSES, to_row(Poses{.clock = {{.elapsed = 5}}, .states = {{id, Replica::pose(tank)}}})},
      {Message::CONDITION, to_row(Changed{id, Replica::condition(tank, Replica::Audience::EVERYBODY)})},
      {Message::CONDITION, to_row(Changed{id, Replica::condition(tank, Replica::Audience::PLAYER)})},
      {Message::SCORE, to_row(scores)},
      {Message::SPAWN, to_row(Spawn{ANNA, 1, id + 20, UP, 1})},
      {Message::REMOVE, id},
      {Message::EVENT, to_row(Event(Live()))},
      {Message::EVENT, to_row(Event(Fired{id, 2, UP, FORWARD, round, 5}))},
      {Message::EVENT, to_row(Event(Struck{id, contact, result}))},
      {Message::EVENT, to_row(Event(Scarred{id, {{.normal = UP, .mark = {.penetrated = true}}}}))},
      {Message::EVENT, to_row(Event(Confirmed{HitGrade::DAMAGED, id}))},
      {Message::EVENT, to_row(Event(Spoken{id, "reload_done", {.gun = 2}}))},
      {Message::EVENT, to_row(Event(Caption{"炮手无法操作"}))},
      {Message::EVENT, to_row(Event(Linked{id, 1}))},
      {Message::EVENT, to_row(Event(Exploded{id, UP, false}))},
      {Message::EVENT, to_row(Event(Failed{id, "track", UP}))},
      {Message::EVENT, to_row(Event(SmokeFired{UP, FORWARD}))},
      {Message::EVENT, to_row(Event(SmokeOpened{UP, id, 3}))},
      {Message::EVENT, to_row(Event(Crushed{0}))},
      {Message::EVENT, to_row(Event(Destroyed{BEN, id, "弹药架殉爆", "Ben"}))},
      {Message::EVENT, to_row(Event(Queued{BEN, 1, 8}))},
      {Message::SELECT_START, 20}};
  // Not const, since the actions are added below: 4 messages and 16 actions make 20.
  std::vector<std::pair<Message, Value>> to_host{
      {Message::INPUT, to_row(Controls{.steering = {0, 1}, .aim = UP, .triggers = 7})},
      {Message::RESPAWN, 1},
      {Message::FIRST_SORTIE, 0},
      {Message::FIELD_READY, {}}};
  const Dict cover{{"id", 4}, {"leaf", 0}, {"open", true}};
  for (const auto& [kind, value] : std::initializer_list<std::pair<const char*, Value>>{{"work", 1},
                                                                                        {"fire", {}},
                                                                                        {"mg", {}},
                                                                                        {"salvo", {}},
                                                                                        {"engine", {}},
                                                                                        {"ammo", "HEAT"},
                                                                                        {"weapon", 2},
                                                                                        {"weapon_link", 1},
                                                                                        {"arc", 2},
                                                                                        {"auto", {}},
                                                                                        {"reload", {}},
                                                                                        {"smoke", {}},
                                                                                        {"smoke_rule", 32},
                                                                                        {"hatch", {}},
                                                                                        {"roof", cover},
                                                                                        {"optic", 0}})
    to_host.emplace_back(Message::ACTION, to_row(Action{kind, value}));

  heard.clear();
  // The host has to take these for Anna's, while she takes hers from 1, the host.
  const int peer = anna.session.self_id();
  // In each round Anna gets 22 messages and the host 20, each spoilt anew, which makes 880 and
  // 800. They are emitted on the signal itself, so the listeners get them without the network
  // between. The step after each round lets the game live with what it has taken in.
  for (int i = 0; i < 40; ++i) {
    anna.act([&] {
      for (const auto& [message, value] : to_guest)
        anna.session.battle_packet.emit(message, spoilt(value, random), 1);
    });
    host.act([&] {
      for (const auto& [message, value] : to_host)
        host.session.battle_packet.emit(message, spoilt(value, random), peer);
    });
    run(SceneTree::STEP);
  }
  // Results come last and go to Anna alone: they tell of the end of a battle, and the messages
  // before them are meant for one that still goes on.
  const Value results = to_row(Results{.scores = scores, .result = {.reason = "时间"}});
  anna.act([&] {
    for (int i = 0; i < 20; ++i) anna.session.battle_packet.emit(Message::RESULT, spoilt(results, random), 1);
  });
  run(1);
  // Neither Anna's messages nor what she made of her own may end the battle for the host.
  EXPECT_EQ(host.battle->phase(), Phase::LIVE);
  // Anna is left out: she was told nonsense in the host's name, so her picture may be wrong. Ben
  // shows whether the host passed any of it on.
  for (const Player* player : {&host, &ben}) {
    EXPECT_EQ(player->battle->members().size(), 3u);
    // Spoilt requests for a new vehicle must not fill the field beyond its limit, and no position
    // may have become infinite or NaN.
    EXPECT_LE(player->battle->fleet.items().size(), std::size_t(Encounter::FIELD_LIMIT));
    for (const auto& item : player->battle->fleet.items())
      EXPECT_TRUE(finite(item.vehicle->world_position()));
  }
}

}  // namespace
}  // namespace tess
