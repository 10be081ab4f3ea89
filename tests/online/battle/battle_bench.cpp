// What an online battle costs: the host's work to tell of it, and the lines of the guests.

#include <benchmark/benchmark.h>

#include "online/battle/battle_host.hpp"
#include "online/battle/battle_players.hpp"

namespace tess {
namespace {

// Three players and three computers, in the thick of it.
struct Fight : OnlineBattleTest {
  Fight() {
    for (int seat = 0; seat < Room::seat_count(0); ++seat)
      host.session.manage(seat, Session::SeatChange::COMPUTER, 2);
    run(5);
    launch();
    run(20.1);
    wait_for(Phase::COUNTDOWN);
    host.battle->hurry();
    wait_for(Phase::LIVE);
    // Wrecks are told of, too.
    for (const auto& member : host.battle->members())
      if (member.peer == 0) destroy(member.number);
    run(11);
  }
  void TestBody() override {}
  std::size_t vehicles() const { return host.battle->fleet.items().size(); }
  OnlineBattle& battle() const { return *host.battle; }

  struct Load {
    double mean = 0, worst = 0;  // bytes a second
    void add(double now, int count) {
      mean += (now - mean) / count;
      worst = std::max(worst, now);
    }
  };
  Load down, up;
  void measure(int seconds) {
    for (Player* player : players) {
      player->stage.key_down(KeyCode::W);
      player->stage.key_down(KeyCode::M);  // nothing is told as often as machine guns
    }
    for (int i = 1; i <= seconds; ++i) {
      run(1);
      down.add(anna.session.statistics().down, i);
      up.add(anna.session.statistics().up, i);
    }
  }
};

void telling(benchmark::State& state) {
  Fight fight;
  fight.measure(60);
  auto& teller = *new BattleHost(fight.battle());  // the battle may call it until it ends
  for (auto _ : state) teller.sync(SceneTree::STEP);
  state.counters["vehicles"] = double(fight.vehicles());
  state.counters["down"] = fight.down.mean;
  state.counters["down at worst"] = fight.down.worst;
  state.counters["up"] = fight.up.mean;
  state.counters["up at worst"] = fight.up.worst;
}
BENCHMARK(telling)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace tess
