/*
 * Runs the three games in one process, over a network in memory and a held clock that run() moves
 * on step by step. The fixture's constructor opens the room as the host and lets both guests join;
 * launch() then readies everybody, starts the match and waits for the choice of vehicles. A Player
 * answers his session's match request with a Battle of his own, which stays until leave_battle()
 * or his destructor takes it down. Only the games listed in players get frames from run(), so a
 * test stops a machine by leaving it out of that list.
 */
#pragma once

// A room of three players, each with a whole game of his own, who fight on a meadow.

#include <gtest/gtest.h>

#include <map>

#include "battle/meadow.hpp"
#include "engine/core/clock.hpp"
#include "engine/net/memory_transport.hpp"
#include "engine/ui/stage.hpp"
#include "maps/proving_ground.hpp"
#include "online/battle/online_battle.hpp"
#include "online/room/session.hpp"
#include "support/free_port.hpp"
#include "support/patience.hpp"
#include "support/user_folder.hpp"

namespace tess {

using Phase = Encounter::Phase;

class Battle : public OnlineBattle {
 public:
  using OnlineBattle::OnlineBattle;
  // Only shortens the wait: 3 seconds become 0.5, while 0.2 stay as they are.
  void hurry() { start_left_ = std::min(start_left_, 0.5); }
  // Shared by all games, since they must build the same map. Set it before the battles are made,
  // and set it back afterwards, for it outlives the test.
  static inline bool on_range = false;
  std::unique_ptr<Battlefield> make_map() override {
    if (on_range) return std::make_unique<ProvingGround>();
    return std::make_unique<Meadow>();
  }
};

// Loses what may be lost now and then, and is late with everything.
class BadTransport : public MemoryTransport {
 public:
  using MemoryTransport::MemoryTransport;
  bool is_bad = false;
  std::function<void(std::vector<Event>&)> meddle;  // with what comes here

  bool send(int peer, ByteView message, Delivery delivery, int channel) override {
    if (!is_bad) return MemoryTransport::send(peer, message, delivery, channel);
    // One message in twenty is lost. A reliable one then comes 200 ms later, and an unreliable one
    // not at all.
    const bool lost = chance_.chance(0.05), reliable = delivery == Delivery::RELIABLE;
    double& last = last_[{peer, channel}];
    double arrives = Clock::milliseconds() + chance_.real(50, 110) + (lost ? 200 : 0);  // said again
    // Keeps reliable messages in order. If the last one arrives at 1200 and this one would at
    // 1150, it is moved to 1200, and the multimap keeps equal times in the order they were put in.
    if (reliable) arrives = std::max(arrives, last);
    // An unreliable message that would overtake an earlier one is dropped too. The sender still
    // gets true, for he could not know of the loss.
    if (!reliable && (lost || arrives < last)) return true;
    last = arrives;
    // The view belongs to the caller, and the message has to outlast this call, hence the copy.
    late_.emplace(arrives, Late{peer, message.copy(), delivery, channel});
    return true;
  }
  std::vector<Event> poll() override {
    // The delay sits at the sending end: what is due goes out only when the sender polls, so a
    // game that stands still holds its late messages back.
    while (!late_.empty() && late_.begin()->first <= Clock::milliseconds()) {
      const Late late = std::move(late_.extract(late_.begin()).mapped());
      MemoryTransport::send(late.peer, late.message, late.delivery, late.channel);
    }
    std::vector<Event> events = MemoryTransport::poll();
    if (meddle) meddle(events);
    return events;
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
  Random chance_{5};
};

// One player's game: his own tree, window and session.
struct Player {
  Stage stage{1280, 720, Window::Kind::HEADLESS};
  BadTransport* line = nullptr;
  // Has to come after stage, in whose tree it lives, and after line. Were line declared later, its
  // nullptr would wipe out the pointer that add_session() stores.
  Session& session;
  Battle* battle = nullptr;
  int left = 0;  // battles that are over for him

  explicit Player(MemoryNetwork& network) : session(add_session(network)) {
    wait_for_workers(stage.tree());
    session.match_requested.connect(&session, [this](const Dict& manifest) {
      if (battle) return;  // as at the root
      const auto plan = OnlineBattle::make_plan(manifest, session);
      if (!plan) return session.load_failed("出战载具蓝图未能完成同步。");
      battle = &stage.tree().top().add(std::make_unique<Battle>(plan, session));
      battle->return_requested.connect(battle, &FieldScreen::go_back);
      // The wish to return is only counted. The battle stays in the tree, so left may be 1 while
      // battle is still set.
      battle->deployment_requested.connect(battle, [this] { ++left; });
    });
  }
  ~Player() {
    // There are three windows, and another player's may be current when this game is taken down.
    stage.window().make_current();
    if (battle) leave_battle();
  }
  Session& add_session(MemoryNetwork& network) {
    auto transport = std::make_unique<BadTransport>(network);
    line = transport.get();
    return stage.tree().add_service<Session>(MatchService::NAME,
                                             Session::Means{std::move(transport), {}, free_port()});
  }
  // In a frame of his own game.
  void act(const std::function<void()>& what) {
    // The call is queued and the next frame runs it, so what may capture locals by reference. The
    // clock does not move.
    stage.tree().add_call(&session, what);
    stage.frames();
  }
  // As the root does.
  void leave_battle() {
    // Needs a battle to be there. The vehicles are freed before the battle that lists them, and
    // the pointer is emptied, without which the next match request would be ignored.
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
    // Time for the request to reach the host and for his answer to come back.
    run(0.3);
  }
  void sit(Player& player, int seat) {
    player.act([&] { player.session.request_seat(seat); });
    run(0.3);
  }
  void run(double seconds) {
    // Repeated subtraction may leave a tiny remainder, which must not cost one more step. A time
    // that is no multiple of the step is rounded up.
    for (double left = seconds; left > 1e-6; left -= SceneTree::STEP) {
      clock.advance(SceneTree::STEP);
      for (Player* player : players) player->stage.frames();
    }
  }
  bool everybody(Phase phase) const {
    // A player without a battle counts as not there yet, and players left out of the list are not
    // asked.
    return std::ranges::all_of(players,
                               [&](const Player* p) { return p->battle && p->battle->phase() == phase; });
  }
  void wait_for(Phase phase) {
    // Gives up after 600 steps, and the assertions below then tell who is behind. They end only
    // this function, not the test that called it.
    for (int frame = 0; frame < 600 && !everybody(phase); ++frame) run(SceneTree::STEP);
    for (const Player* player : players) ASSERT_EQ(player->battle->phase(), phase);
  }
  static Vehicle* vehicle(const Player& player, int member) {
    const auto& all = player.battle->members();
    // The number must be one of the plan's. The result is null while that member has no vehicle on
    // the field.
    return std::ranges::find(all, member, &EncounterPlan::Member::number)->vehicle.get();
  }
  // All vehicles are where the host has them, so many metres off.
  void expect_alike(double off) const {
    for (const auto& member : host.battle->members()) {
      for (const Player* player : players) {
        const Vehicle* copy = vehicle(*player, member.number);
        ASSERT_EQ(copy != nullptr, bool(member.vehicle));
        if (!copy) continue;
        EXPECT_LE(distance(copy->world_position(), member.vehicle->world_position()), off);
      }
    }
  }
  void destroy(int member) {
    host.act([&] {
      // Done on the host alone; the guests have to learn of the loss through the network.
      CombatResult crash{.type = CombatResult::Type::COLLISION, .structural_failure = true};
      vehicle(host, member)->damage.finish(crash);
    });
    run(0.2);
  }
  // From the room to the first choice.
  void launch() {
    for (Player* player : players) player->act([player] { player->session.ready_local(true); });
    run(0.3);
    host.act([this] { host.session.start_match(); });
    run(0.3);
    ASSERT_EQ(host.session.room().phase, RoomPhase::LOADING) << host.session.notice();
    wait_for(Phase::SELECT);
  }

  UserFolder folder;
  HeldClock clock;
  MemoryNetwork network;
  Session::Vehicles vehicles;
  // Declared after the folder, the clock and the network, so the games are destroyed before what
  // they use.
  Player host{network}, anna{network}, ben{network};
  std::vector<Player*> players{&host, &anna, &ben};
};

}  // namespace tess
