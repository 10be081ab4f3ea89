/*
 * Plays whole online battles with three complete games in one process and checks that each shows
 * what the host's battle decides. Every Player has a stage, a tree and a session of his own, and
 * the sessions meet over one memory network. Time is held: run() moves the common clock by one
 * step and then gives each listed player his frames. The fixture fills the room, launch() leads it
 * to the choice of vehicles, and wait_for() steps on until all listed battles are in the wanted
 * phase. Deeds that belong to one game go through act(), so that they happen within its frame.
 */
#include "online/online_battle.hpp"

#include <gtest/gtest.h>

#include "engine/core/clock.hpp"
#include "engine/net/memory_transport.hpp"
#include "engine/ui/stage.hpp"
#include "online/session.hpp"
#include "support/user_folder.hpp"
#include "ui/pages/battle_maps.hpp"

namespace tess {
namespace {

using Phase = Encounter::Phase;

// Flat ground, and an objective between two sides that start out of each other's reach.
class Meadow : public Battlefield {
 public:
  // It has no picture of its own and borrows the one of the town. A single build step makes the
  // whole map.
  Meadow() {
    bounds = {{-140, -140}, {140, 140}};
    build_steps = 1;
    minimap_picture = open_minimap = BattleMaps::find("town")->minimap();
  }
  // The box is 2 high with its middle at -1, so its top lies at 0, just as elevation() says.
  void build_step(int) override {
    add<StaticBody>("Floor").add_shape(Shape::box({4000, 2, 4000}), at({0, -1, 0}));
    build_objective({0, 0}, 15);
  }
  double elevation(const Vec2&) const override { return 0; }
  // Slots 0, 1 and 2 stand at x = -12, 0 and 12. The sides start at z = 125 and -125, 250 apart,
  // each facing the middle.
  Transform spawn_pose(int team, int slot) const override {
    const double side = team == 0 ? 1 : -1;
    return {facing({0, 0, -side}), {12.0 * (slot - 1), 0, 125 * side}};
  }
  Vec3 support_point(int team) const override { return {0, 0, team == 0 ? 60.0 : -60.0}; }
  // Nothing stands in the way, so the straight line is the route.
  std::vector<Vec3> road_route(const Vec3& start, const Vec3& destination, const Traveller&,
                               const Vec3&) const override {
    return {start, destination};
  }
};

class Battle : public OnlineBattle {
 public:
  using OnlineBattle::OnlineBattle;
  // Only ever shortens the countdown. The tests call it on the host, whose start the others
  // follow.
  void hurry() { start_left_ = std::min(start_left_, 0.5); }
  std::unique_ptr<Battlefield> make_map() override { return std::make_unique<Meadow>(); }
};

// Loses what may be lost now and then, and is late with everything.
class BadTransport : public MemoryTransport {
 public:
  using MemoryTransport::MemoryTransport;
  bool is_bad = false;

  // A message is not sent here but put aside with its time of arrival; poll() hands it on when
  // that has come.
  bool send(int peer, ByteView message, Delivery delivery, int channel) override {
    if (!is_bad) return MemoryTransport::send(peer, message, delivery, channel);
    const bool lost = chance_.chance(0.05), reliable = delivery == Delivery::RELIABLE;
    // One time for each peer and channel, so a delay on one channel does not hold up another.
    double& last = last_[{peer, channel}];
    // A lost reliable message comes after 250 to 310 ms instead of 50 to 110, as if it had been
    // repeated.
    double arrives = Clock::milliseconds() + chance_.real(50, 110) + (lost ? 200 : 0);  // said again
    // Reliable ones keep their order: if one is due at 300 and the next would be at 90, the next
    // waits until 300 too.
    if (reliable) arrives = std::max(arrives, last);
    // An unreliable one is dropped when lost or overtaken. The sender still hears true, since a
    // real line would not tell him either.
    if (!reliable && (lost || arrives < last)) return true;
    last = arrives;
    // The view belongs to the caller and may be gone by the time of arrival, hence the copy.
    late_.emplace(arrives, Late{peer, message.copy(), delivery, channel});
    return true;
  }
  // Entries with the same time leave a multimap in the order they were put in, which keeps
  // reliable messages in order when several wait for one.
  std::vector<Event> poll() override {
    while (!late_.empty() && late_.begin()->first <= Clock::milliseconds()) {
      const Late late = std::move(late_.extract(late_.begin()).mapped());
      MemoryTransport::send(late.peer, late.message, late.delivery, late.channel);
    }
    return MemoryTransport::poll();
  }

 private:
  struct Late {
    int peer;
    Bytes message;
    Delivery delivery;
    int channel;
  };
  std::multimap<double, Late> late_;            // by the time, ms
  std::map<std::pair<int, int>, double> last_;  // by peer and channel
  // A fixed seed, so the losses do not change from run to run.
  Random chance_{5};
};

// One player's game: his own tree, window and session.
struct Player {
  Stage stage{1280, 720, Window::Kind::HEADLESS};
  BadTransport* line = nullptr;
  // Must stay below stage and line: add_session() needs the finished stage, and it sets line,
  // which a later initializer would overwrite with null.
  Session& session;
  Battle* battle = nullptr;
  int returned = 0, closed = 0;

  explicit Player(MemoryNetwork& network) : session(add_session(network)) {
    // Does what the game does when a match begins. Without a plan the session is told that loading
    // failed, and no battle is made.
    session.match_requested.connect(&session, [this](const Dict& manifest) {
      const auto plan = OnlineBattle::make_plan(manifest, session);
      if (!plan) return session.load_failed("出战载具蓝图未能完成同步。");
      battle = &stage.tree().top().add(std::make_unique<Battle>(plan, session));
      battle->return_requested.connect(battle, &FieldScreen::go_back);
    });
    session.room_returned.connect(&session, [this] { ++returned; });
    session.session_closed.connect(&session, [this] { ++closed; });
  }
  // Several windows live in this process, so his own is made current before his battle is freed.
  ~Player() {
    stage.window().make_current();
    if (battle) leave_battle();
  }
  Session& add_session(MemoryNetwork& network) {
    auto transport = std::make_unique<BadTransport>(network);
    // Taken before the move; from then on the session owns the transport.
    line = transport.get();
    // Opened only to be given a port number. The socket ends with this function, and just the
    // number is passed on.
    UdpSocket socket;
    socket.open(UdpSocket::Reach::ALL);
    return stage.tree().add_service<Session>(MatchService::NAME,
                                             Session::Means{std::move(transport), {}, socket.port()});
  }
  // In a frame of his own game.
  void act(const std::function<void()>& what) {
    stage.tree().add_call(&session, what);
    stage.frames();
  }
  // As the root does.
  void leave_battle() {
    act([this] {
      battle->shutting_down = true;
      battle->begin_shutdown();
      for (const auto& vehicle : battle->shutdown_vehicles())
        if (vehicle) vehicle->free();
      std::exchange(battle, nullptr)->free();
    });
  }
};

class OnlineBattleTest : public testing::Test {
 protected:
  static constexpr int PORT = 27180;

  // One respawn and two vehicles make two sorties: the second loss puts a player out of the
  // battle.
  OnlineBattleTest() {
    const auto entry = Samples::read(-12);
    vehicles = {entry, entry};
    host.act([this] { host.session.create({{"respawns", 1}}, "张三", PORT, vehicles); });
    join(anna, "Anna");
    join(ben, "Ben");
  }
  void join(Player& player, const char* name) {
    player.act(
        [&] { player.session.connect_to({.address = "127.0.0.1", .port = PORT}, "", name, vehicles); });
    run(0.3);
  }
  void sit(Player& player, int seat) {
    player.act([&] { player.session.request_seat(seat); });
    run(0.3);
  }
  void run(double seconds) {
    // The small remainder keeps rounding errors from adding a step.
    for (double left = seconds; left > 1e-6; left -= SceneTree::STEP) {
      clock.advance(SceneTree::STEP);
      for (Player* player : players) player->stage.frames();
    }
  }
  // A player without a battle counts as not there yet, so one who has left must be taken off the
  // list first.
  bool everybody(Phase phase) const {
    return std::ranges::all_of(players,
                               [&](const Player* p) { return p->battle && p->battle->phase() == phase; });
  }
  // Gives up after 600 steps, and then names the phase that does not fit.
  void wait_for(Phase phase) {
    for (int frame = 0; frame < 600 && !everybody(phase); ++frame) run(SceneTree::STEP);
    for (const Player* player : players) ASSERT_EQ(player->battle->phase(), phase);
  }
  // The number is not an index: Anna is member 4 but second in members(). The member must exist;
  // the result is null while he has no vehicle.
  static Vehicle* vehicle(const Player& player, int member) {
    const auto& all = player.battle->members();
    return std::ranges::find(all, member, &EncounterPlan::Member::number)->vehicle.get();
  }
  // All vehicles are where the host has them, so many metres off.
  void expect_alike(double off) const {
    for (const auto& member : host.battle->members()) {
      for (const Player* player : players) {
        const Vehicle* copy = vehicle(*player, member.number);
        // A vehicle that is gone on the host must be gone everywhere, not only be in the right
        // place while it exists.
        ASSERT_EQ(copy != nullptr, bool(member.vehicle));
        if (!copy) continue;
        EXPECT_LE(distance(copy->world_position(), member.vehicle->world_position()), off);
      }
    }
  }
  // Done on the host alone; the run afterwards carries the loss to the copies.
  void destroy(int member) {
    host.act([&] {
      CombatResult crash{.type = CombatResult::Type::COLLISION, .structural_failure = true};
      vehicle(host, member)->damage.finish(crash);
    });
    run(0.2);
  }
  // From the room to the first choice.
  void launch() {
    // Everybody's word has to reach the host before he starts, hence the run in between.
    for (Player* player : players) player->act([player] { player->session.ready_local(true); });
    run(0.3);
    host.act([this] { host.session.start_match(); });
    run(0.3);
    ASSERT_EQ(host.session.room().phase, RoomPhase::LOADING) << host.session.notice();
    wait_for(Phase::SELECT);
  }

  // Folder, clock and network come before the players, who use them from their first line to their
  // last.
  UserFolder folder;
  HeldClock clock;
  MemoryNetwork network;
  Session::Vehicles vehicles;
  Player host{network}, anna{network}, ben{network};
  std::vector<Player*> players{&host, &anna, &ben};
};

TEST_F(OnlineBattleTest, LeadsFromTheRoomThroughABattleAndBack) {
  sit(ben, OBSERVER_SEAT);
  launch();
  EXPECT_FALSE(ben.stage.find("确认出击")) << "he only watches";
  anna.stage.click("确认出击");
  host.stage.click("确认出击");
  wait_for(Phase::COUNTDOWN);
  expect_alike(0.05);
  anna.stage.key(KeyCode::ENTER);
  EXPECT_FALSE(anna.stage.find("对局聊天")) << "not before it starts";
  host.battle->hurry();
  wait_for(Phase::LIVE);

  // Her keys drive the vehicle on the host, and the copies follow it.
  const Vehicle& driven = *vehicle(host, 4);
  const Vec3 start = driven.world_position();
  anna.stage.key_down(KeyCode::W);
  run(5);
  EXPECT_GT(distance(driven.world_position(), start), 4);
  // A moving copy trails behind the host, so 1.5 is allowed here, and only 0.1 once she stands
  // again.
  expect_alike(1.5);
  anna.stage.key(KeyCode::ENTER);
  EXPECT_TRUE(anna.stage.find("对局聊天"));
  run(0.2);
  // W is still held down; the open chat alone makes the vehicle brake.
  EXPECT_TRUE(driven.braking) << "who types does not drive";
  anna.stage.key_up(KeyCode::W);
  run(3);
  expect_alike(0.1);

  // One thing after the other closes, and the battle last.
  anna.stage.key(KeyCode::ESCAPE);
  EXPECT_FALSE(anna.stage.find("对局聊天"));
  EXPECT_FALSE(anna.stage.find("确认离开"));
  anna.stage.key(KeyCode::ESCAPE);
  EXPECT_TRUE(anna.stage.find("确认离开"));
  anna.stage.key(KeyCode::ESCAPE);
  EXPECT_FALSE(anna.stage.find("确认离开"));

  ben.stage.key(KeyCode::PERIOD);
  EXPECT_TRUE(ben.stage.find("蓝方 · 张三 · " + host.battle->player().slots[0].vehicle->entry.name));
  ben.stage.key(KeyCode::F6);
  EXPECT_FALSE(ben.stage.find("自由"));
  ben.stage.key(KeyCode::ESCAPE);
  EXPECT_TRUE(ben.stage.find("自由"));

  // A loss, and the next sortie.
  destroy(4);
  EXPECT_FALSE(anna.battle->player().vehicle);
  anna.stage.click("跳过");
  EXPECT_TRUE(anna.stage.find("重新出击"));
  anna.stage.click("确认出击");
  run(7);
  EXPECT_EQ(anna.battle->player().active_slot, 1);
  ASSERT_TRUE(vehicle(anna, 4));
  expect_alike(0.1);

  // Her second loss uses up the one respawn. Ben only watches, so her side is empty and side 0
  // wins.
  destroy(4);
  wait_for(Phase::FINISHED);
  run(0.3);
  for (const Player* player : players) {
    EXPECT_EQ(player->battle->rules.result->winner, 0);
    EXPECT_EQ(player->battle->members()[1].deaths, 2);
    EXPECT_TRUE(player->stage.find("返回原房间"));
  }
  // A guest goes back alone, while the host takes everybody along.
  anna.stage.click("返回原房间");
  run(0.1);
  EXPECT_EQ(anna.returned, 1);
  EXPECT_EQ(ben.returned, 0);
  host.stage.click("返回原房间");
  run(0.1);
  EXPECT_EQ(ben.returned, 1);
  EXPECT_EQ(anna.session.room().phase, RoomPhase::ROOM);
}

TEST_F(OnlineBattleTest, PlayersMayLeaveAtAnyTime) {
  sit(ben, 4);
  launch();
  ben.act([this] { ben.session.disconnect_room(); });
  run(0.2);
  for (Player* player : players) {
    // Ben's session has closed and the others were sent back to the room: one of the two for each,
    // never both.
    EXPECT_EQ(player->returned + player->closed, 1);
    player->leave_battle();
  }
  EXPECT_EQ(anna.session.notice(), "有玩家在战场加载期间退出。");

  join(ben, "Ben");
  sit(ben, 4);
  launch();
  // The time for choosing runs out, and the battle goes on without a click.
  run(20.1);  // nobody chooses
  wait_for(Phase::COUNTDOWN);
  host.battle->hurry();
  wait_for(Phase::LIVE);

  // Who has lost everything watches the others.
  destroy(4);
  anna.stage.click("跳过");
  anna.stage.click("确认出击");
  run(7);
  destroy(4);
  run(4.2);
  EXPECT_TRUE(anna.stage.find("阵亡观战 · 3v3 团队战"));
  // Ben is on her side and still has his vehicle, so the battle continues.
  EXPECT_EQ(anna.battle->phase(), Phase::LIVE);

  ben.stage.key(KeyCode::ESCAPE);
  ben.stage.click("确认离开");
  run(0.2);
  // Once in the first match and once now.
  EXPECT_EQ(ben.closed, 2);
  ben.leave_battle();
  // He has no battle any more, and wait_for() would wait for him in vain.
  players.pop_back();
  wait_for(Phase::FINISHED);
  EXPECT_TRUE(anna.battle->members()[2].left);
  EXPECT_EQ(anna.battle->rules.result->winner, 0);
}

TEST_F(OnlineBattleTest, StaysInStepOverABadLine) {
  for (Player* player : players) player->line->is_bad = true;
  sit(ben, 4);
  launch();
  run(20.5);
  wait_for(Phase::COUNTDOWN);
  host.battle->hurry();
  wait_for(Phase::LIVE);
  constexpr KeyCode KEYS[]{KeyCode::W, KeyCode::A, KeyCode::S, KeyCode::D, KeyCode::SPACE};
  Random chance(3);
  // 80 rounds of 1.5 s. In each, every key is drawn anew: W is down in about 8 of 10, the others
  // in 3 of 10.
  for (double time = 0; time < 120; time += 1.5) {
    for (Player* player : players)
      for (const KeyCode key : KEYS)
        chance.chance(key == KeyCode::W ? 0.8 : 0.3) ? player->stage.key_down(key)
                                                     : player->stage.key_up(key);
    run(1.5);
    expect_alike(6);
  }
  for (Player* player : players)
    for (const KeyCode key : KEYS) player->stage.key_up(key);
  run(4);
  expect_alike(0.5);
  const auto& told = host.battle->members();
  // Shots by the two guests show that their keys really came through; standing still would pass
  // the other checks too.
  EXPECT_GT(told[1].shots + told[2].shots, 5);
  // Ends the battle by time on the host only, and the others must learn it from him.
  host.battle->rules.time_limit = host.battle->rules.elapsed;
  wait_for(Phase::FINISHED);
  for (const Player* player : players) {
    for (std::size_t i = 0; i < told.size(); ++i)
      EXPECT_EQ(BattleMessages::score_of(player->battle->members()[i]), BattleMessages::score_of(told[i]));
    EXPECT_EQ(player->battle->rules.result->winner, host.battle->rules.result->winner);
  }
  host.stage.click("返回原房间");
  run(0.5);
  for (const Player* player : players) EXPECT_EQ(player->returned, 1);
}

}  // namespace
}  // namespace tess
