// Battles without a player and without pictures, as fast as the machine allows; for whoever
// works on the computer's crews or on a map.
//
//   skirmish --battles=20 --seed=7 --map=town --limit=300
//   skirmish --alone --trace          four who fight alone; every decision of every crew
//
// Each battle prints how it went, and who stood about without a reason.

#include <cstdio>

#include "battle/encounter.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/ui/stage.hpp"
#include "maps/map_scenes.hpp"
#include "ui/pages/battle_maps.hpp"

namespace tess {

namespace {

int number(const char* name, int usual) {
  const auto text = RunFacts::argument_value(name);
  return text ? int(Text::to_whole(*text).value_or(usual)) : usual;
}

Formation::Vehicles vehicles(Formation& formation) {
  Formation::Vehicles fit;
  for (const Samples::Entry& entry : Samples::catalog()) {
    auto vehicle = formation.prepare(entry);
    if (vehicle->problem.empty()) fit.push_back(std::move(vehicle));
  }
  return fit;
}

// Who has stood still for long although he wanted to go somewhere.
class Idlers {
 public:
  explicit Idlers(bool trace) : trace_(trace) {}

  void watch(const Encounter& battle) {
    constexpr double LONG = 15, STEP = 3;  // s, m
    for (const EncounterPlan::Member& member : battle.members()) {
      const TankAI* pilot = battle.pilot(member.number);
      if (!pilot) {
        still_.erase(member.number);
        continue;
      }
      const double now = battle.rules.elapsed;
      const Vec3 at = pilot->tank.world_position();
      State& state = still_[member.number];
      const std::string act = pilot->behaviour + " · " + pilot->reason + " · " + pilot->fire.reason;
      if (trace_ && act != state.act) {
        const Vec3 next =
            pilot->next_waypoint < pilot->route.size() ? pilot->route[pilot->next_waypoint] : at;
        std::printf("%6.1f %-6s %4.0f %4.0f → %4.0f %4.0f for %4.0f %4.0f  %+.2f %+.2f %3.0f km/h  %s\n", now,
                    member.name.c_str(), at.x, at.z, next.x, next.z, pilot->movement_goal.x,
                    pilot->movement_goal.z, pilot->tank.controls.x, pilot->tank.controls.y,
                    pilot->tank.speed_kph, act.c_str());
      }
      state.act = act;
      const bool travels = pilot->action == TankAI::ORDER && pilot->behaviour != "占点或守点" &&
                           pilot->behaviour != "观察与支援";
      if (!travels || distance(at, state.at) > STEP) {
        state.at = at;
        state.since = now;
      } else if (now - state.since > LONG) {
        std::printf("  %.0f s: %s stands at %.0f %.0f: %s\n", now, member.name.c_str(), at.x, at.z,
                    act.c_str());
        state.since = now + 60;  // once is enough
      }
    }
  }

 private:
  struct State {
    Vec3 at{0.0};
    double since = 0;
    std::string act;
  };
  const bool trace_;
  std::map<int, State> still_;
};

int fight(Formation::Vehicles& pool, int seed, const BattleMaps::Entry& map) {
  const bool alone = RunFacts::has_argument("--alone");
  auto plan = std::make_shared<EncounterPlan>(
      Formation::plan({pool[0], pool[1], pool[2]}, pool, std::uint32_t(seed), alone));
  plan->player().player = false;  // a crew like all others: it also comes back by itself
  Stage stage(1280, 720, Window::Kind::HEADLESS);
  auto made = std::make_unique<Encounter>(plan);
  made->autopilot = true;
  made->rules.time_limit = number("--limit", 0);
  made->map = {map.scene(), Loader::take(map.scene())};
  Encounter& battle = stage.tree().top().add(std::move(made));
  for (int frame = 0; frame < 2000 && battle.phase() == Encounter::Phase::LOAD; ++frame) stage.frames();
  battle.confirm_vehicle(0);
  Idlers idlers(RunFacts::has_argument("--trace"));
  for (int frame = 0; battle.phase() != Encounter::Phase::FINISHED; ++frame) {
    stage.frames();
    if (frame % 10 == 0) idlers.watch(battle);
    if (battle.phase() == Encounter::Phase::LOAD) {
      std::puts("  could not be deployed");
      return -2;
    }
  }
  const EncounterRules& rules = battle.rules;
  std::printf("seed %d  %.0f s  winner %d  tickets %.0f : %.0f  %s\n", seed, rules.elapsed,
              rules.result->winner, rules.tickets[0], rules.tickets[1],
              std::string(rules.result->reason).c_str());
  for (const EncounterPlan::Member& member : battle.members())
    std::printf("  team %d %-8s kills %d deaths %d shots %d hits %d pierced %d capture %.0f s\n", member.team,
                member.name.c_str(), member.kills, member.deaths, member.shots, member.hits,
                member.penetrations, member.capture);
  std::fflush(stdout);
  return rules.result->winner;
}

}  // namespace

}  // namespace tess

int main(int count, char** values) {
  using namespace tess;
  RunFacts::start(count, values);
  join_maps();
  const auto* map = BattleMaps::find(RunFacts::argument_value("--map").value_or("town"));
  if (!map) {
    std::puts("no such map");
    return 1;
  }
  Formation formation;
  Formation::Vehicles pool = vehicles(formation);
  const int battles = number("--battles", 1), first = number("--seed", 7);
  std::map<int, int> wins;
  for (int battle = 0; battle < battles; ++battle) ++wins[fight(pool, first + battle, *map)];
  for (const auto& [winner, times] : wins) std::printf("winner %d: %d\n", winner, times);
}
