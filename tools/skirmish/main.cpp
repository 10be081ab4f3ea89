// Battles without a player and without pictures, as fast as the machine allows; for whoever
// works on the computer's crews or on a map.

#include <cmath>
#include <cstdio>

#include "battle/encounter.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/ui/stage.hpp"
#include "ground/surfaces.hpp"
#include "lulls.hpp"
#include "maps/battle_maps.hpp"
#include "maps/map_scenes.hpp"
#include "settings/tick_profile.hpp"
#include "shot_log.hpp"
#include "umpire.hpp"

namespace tess {

namespace {

constexpr const char* HELP = R"(skirmish --battles=20 --seed=7 --map=town --limit=300
skirmish --profile                where the time of the steps goes
skirmish --shots --losses         what became of every shot, and how every vehicle was lost
skirmish --lulls                  what everybody does while nobody has been lost for a minute
skirmish --alone --trace          four who fight alone; where every crew is and what it does
skirmish --mirrored               both sides have the same vehicles and crews: what differs is the map
skirmish --with=offensive_tank    one crew of each side has nothing else: is the vehicle as good as others?
skirmish --idle --limit=40        the player stands at his start: does he live so long?
skirmish --every                  a battle of every kind, in every weather, with one to three vehicles each;
                                  without a map on all of them

The same seed tells the same battle. Each prints how it went, who stood about without a reason,
and what was WRONG by the rules.
The last lines compare both sides over all battles: a map that favours one shows there long before it
shows in the wins. Then they say how lively the battles were, and how many enemies each vehicle destroyed
for every one of its kind that was lost.
)";

int number(const char* name, int usual) {
  const auto text = RunFacts::argument_value(name);
  return text ? int(Text::to_whole(*text).value_or(usual)) : usual;
}

Formation::Vehicles vehicles(Formation& formation) {
  Formation::Vehicles fit;
  for (const StoredVehicle& entry : Samples::catalog()) {
    auto vehicle = formation.prepare(entry);
    if (vehicle->problem.empty()) fit.push_back(std::move(vehicle));
  }
  return fit;
}

// What a vehicle has before its nose, and what else it touches beside the ground.
std::string obstacle(Vehicle& tank, const Battlefield& map) {
  constexpr double NEAR = 0.25, SIGHT = 6;  // m
  const Vec2 size = tank.report.external_size + 2 * NEAR;
  std::vector<Handle<Body>> except = map.soil;
  except.emplace_back(&tank);
  const auto name = [&](const Body* body) {
    if (!body) return std::string("nothing");
    const Vec3 at = tank.world().rigid_inverse() * body->world_position();
    return Text::format("%s (%.1f m ahead, %.1f m right)", body->name(), -at.z, at.x);
  };
  const auto meets = [&](const Vec3& room, double ahead) {
    return name(World::current().in_box(room, tank.world() * at({0, 0, -ahead}),
                                        Layers::SUPPORT | Layers::VEHICLE, except));
  };
  return meets({size.x, 0.8, SIGHT}, (size.y + SIGHT) / 2) + " ahead, " + meets({size.x, 1.6, size.y}, 0) +
         " around";
}

// Who has stood still for long although he wanted to go somewhere, and what he did meanwhile.
class Idlers {
 public:
  explicit Idlers(bool trace) : trace_(trace) {}

  struct Helpless {
    double seconds = 0, until = 0;
    std::string who, what;
  };
  const Helpless& longest() const { return helpless_; }  // that anybody was of no use

  void watch(const Encounter& battle) {
    constexpr double LONG = 15, STEP = 3, ROUND = PI / 2;  // s, m; rad that it turns meanwhile
    for (const EncounterPlan::Member& member : battle.members()) {
      const TankAI* pilot = battle.pilot(member.number);
      if (!pilot) {
        still_.erase(member.number);
        continue;
      }
      const double now = battle.rules.elapsed;
      const Vec3 at = pilot->tank.world_position();
      State& state = still_[member.number];
      const Vec3 ahead = -pilot->tank.world().basis[2];
      watch_use(*pilot, now, state);
      state.turned += std::acos(clamp(dot(ahead, state.ahead), -1, 1));
      state.ahead = ahead;
      note(*pilot, now, state);
      const bool works = pilot->action == TankAI::ENGAGE || pilot->action == TankAI::REPAIR ||
                         pilot->action == TankAI::EXTINGUISH || pilot->action == TankAI::HOLD;
      const bool travels = !works && !pilot->driver.arrived(pilot->destination());
      if (!travels || distance(at, state.at) > STEP) {
        state.at = at;
        state.since = now;
        state.turned = 0;
        state.notes.clear();
      } else if (now - state.since > (state.turned > ROUND ? 2 * LONG : LONG)) {  // heavy ones turn slowly
        const Vehicle& tank = pilot->tank;
        const TankAI::Status own = pilot->status.value_or(TankAI::Status());
        const double power = own.drive * own.transmission * tank.plant.condition * tank.plant.output;
        const bool limps = power < 0.4;  // that is a reason
        std::printf(
            "  %.0f s: %s %s at %.0f %.0f, leans %.0f°, drive %.2f gear %.2f engine %.2f driver %.2f, "
            "%s, against %s\n",
            now, member.name.c_str(), limps ? "limps" : "stands", at.x, at.z,
            degrees(std::acos(std::min(1.0, tank.world().basis[1].y))), own.drive, own.transmission,
            tank.plant.condition * tank.plant.output,
            tank.condition.rates[int(Duty::DRIVER)] * tank.gunnery.coordination(),
            member.slots[member.active_slot].vehicle->entry.name.c_str(),
            obstacle(pilot->tank, battle.battlefield()).c_str());
        std::fputs(state.notes.c_str(), stdout);
        state.notes.clear();
        state.since = now + 60;  // once is enough
      }
    }
  }

 private:
  struct State {
    Vec3 at{0.0}, ahead{0.0}, used_at = NOWHERE;
    double since = 0, next_note = 0, turned = 0, used = 0;
    int shots = 0;
    std::string act, notes;
  };

  // Whether he drives, shoots, repairs or stands where he should.
  void watch_use(const TankAI& pilot, double now, State& state) {
    constexpr double STEP = 3;  // m
    const Vec3 at = pilot.tank.world_position();
    const bool on_post = pilot.action == TankAI::ORDER && pilot.arrived();
    if (!(distance(at, state.used_at) < STEP) || pilot.member.shots != state.shots || on_post ||
        pilot.tank.work.mode != BattleWork::NONE) {
      state.used = now;
      state.used_at = at;
      state.shots = pilot.member.shots;
    }
    if (now - state.used <= helpless_.seconds) return;
    helpless_ = {now - state.used, now, pilot.member.name, std::string(pilot.behaviour)};
  }

  // Every second, and whenever he changes his mind.
  void note(const TankAI& pilot, double now, State& state) const {
    const std::string_view role = pilot.order ? Tactics::name(pilot.order->role) : "";
    const std::string act =
        Text::format("%s · %s · %s · %s", role, pilot.behaviour, pilot.reason, pilot.fire.reason);
    if (now < state.next_note && act == state.act) return;
    state.next_note = now + 1;
    state.act = act;
    const Vehicle& tank = pilot.tank;
    const Vec3 at = tank.world_position(), ahead = -tank.world().basis[2];
    const Route& route = pilot.driver.route;
    const Vec3 next = route.next < route.corners.size() ? route.corners[route.next] : at;
    const std::string line = Text::format(
        "%6.1f %-8s %6.1f %6.1f towards %4.0f°, %+5.1f km/h, steers %+.2f %+.2f to %4.0f %4.0f (%d/%d) for "
        "%4.0f %4.0f  %s\n",
        now, pilot.member.name, at.x, at.z, degrees(std::atan2(ahead.x, -ahead.z)), tank.speed_kph,
        tank.controls.x, tank.controls.y, next.x, next.z, int(route.next), int(route.corners.size()),
        pilot.movement_goal.x, pilot.movement_goal.z, act);
    if (trace_)
      std::fputs(line.c_str(), stdout);
    else
      state.notes += line;
  }

  const bool trace_;
  std::map<int, State> still_;
  Helpless helpless_;
};

// Both sides fight with the same vehicles and temperaments, in the same lanes.
void mirror(EncounterPlan& plan) {
  for (int i = 0; i < Formation::TEAM_SIZE; ++i) {
    const EncounterPlan::Member& one = plan.roster[i];
    EncounterPlan::Member& other = plan.roster[i + Formation::TEAM_SIZE];
    other.profile = one.profile;
    other.slots = one.slots;
  }
}

void favour(EncounterPlan& plan, const Formation::Vehicles& pool, std::string_view stem) {
  const auto sample = std::ranges::find(Samples::SAMPLES, stem, &Samples::Sample::stem);
  if (sample == Samples::SAMPLES.end()) return;
  const auto vehicle =
      std::ranges::find(pool, sample->id, [](const auto& prepared) { return prepared->entry.id; });
  for (const int crew : {0, Formation::TEAM_SIZE})
    for (EncounterPlan::Sortie& sortie : plan.roster[crew].slots) sortie.vehicle = *vehicle;
}

// What one side did in all battles together.
struct Account {
  int wins = 0, kills = 0, deaths = 0, at_repairs = 0, shots = 0, hits = 0, penetrations = 0;
  double arrival = 0, capture = 0;  // s until the first of them stood on the objective; held by them
};
using Accounts = std::array<Account, 2>;

using Arrivals = std::array<double, 2>;  // s of the battle; ∞: not yet

void note_arrivals(const EncounterRules& rules, Arrivals& arrivals) {
  for (int team = 0; team < 2; ++team)
    if (rules.contested || rules.advancing == team) arrivals[team] = std::min(arrivals[team], rules.elapsed);
}

void add_up(const LoggedBattle& battle, const Arrivals& arrivals, Accounts& sides) {
  if (battle.rules.kind.free_for_all) return;
  for (int team = 0; team < 2; ++team)  // who never got there did at the end
    sides[team].arrival += std::min(arrivals[team], battle.rules.elapsed);
  if (const int winner = battle.rules.result->winner; winner >= 0) ++sides[winner].wins;
  for (const Loss& loss : battle.losses()) sides[loss.team].at_repairs += loss.at_repairs;
  for (const EncounterPlan::Member& member : battle.members()) {
    Account& side = sides[member.team];
    side.kills += member.kills;
    side.deaths += member.deaths;
    side.shots += member.shots;
    side.hits += member.hits;
    side.penetrations += member.penetrations;
    side.capture += member.capture;
  }
}

struct Wish {
  const BattleMaps::Entry& map;
  BattleKind kind;
  std::optional<Conditions> environment;  // none: what the seed brings
  int sorties = INT_MAX;                  // of each member, at most
};

int fight(const Formation::Vehicles& pool, int seed, const Wish& wish, Accounts& sides,
          Liveliness& liveliness) {
  const bool alone = wish.kind.free_for_all;
  auto plan = std::make_shared<EncounterPlan>(
      Formation::plan({pool[0], pool[1], pool[2]}, pool, std::uint32_t(seed), alone));
  plan->kind = wish.kind;
  plan->environment = wish.environment;
  for (EncounterPlan::Member& member : plan->roster)
    member.slots.resize(std::min(member.slots.size(), std::size_t(wish.sorties)));
  if (RunFacts::has_argument("--mirrored") && !alone) mirror(*plan);
  if (const auto stem = RunFacts::argument_value("--with")) favour(*plan, pool, *stem);
  const bool idle = RunFacts::has_argument("--idle");
  plan->player().player = idle;  // else a crew like all others: it also comes back by itself
  Stage stage(1280, 720, Window::Kind::HEADLESS);
  auto made = std::make_unique<LoggedBattle>(plan);
  made->autopilot = !idle;
  made->seed = std::uint32_t(seed);
  made->map = {wish.map.scene(), Loader::take(wish.map.scene())};
  LoggedBattle& battle = stage.tree().top().add(std::move(made));
  if (RunFacts::has_argument("--profile")) TickProfile::enable(stage.tree());
  for (int frame = 0; frame < 2000 && battle.phase() == Encounter::Phase::LOAD; ++frame) stage.frames();
  battle.confirm_vehicle(0);
  Idlers idlers(RunFacts::has_argument("--trace"));
  Arrivals arrivals{INF, INF};
  LullReport lulls;
  Umpire umpire;
  const auto comes_back = [&] {
    const auto& own = battle.player();
    const auto fresh =
        std::ranges::find(own.slots, EncounterPlan::Slot::AVAILABLE, &EncounterPlan::Sortie::state);
    if (own.vehicle || own.next_slot >= 0 || fresh == own.slots.end()) return;
    battle.end_loss();
    battle.confirm_vehicle(int(fresh - own.slots.begin()));
  };
  constexpr int STEPS = 5;  // nobody looks: one frame does for several
  while (battle.phase() != Encounter::Phase::FINISHED) {
    stage.tree().frame(STEPS * SceneTree::STEP);
    if (idle) comes_back();
    idlers.watch(battle);
    if (!idle) umpire.watch(battle);
    note_arrivals(battle.rules, arrivals);
    if (RunFacts::has_argument("--lulls")) lulls.watch(battle);
    if (battle.phase() == Encounter::Phase::LOAD) {
      std::puts("  WRONG: could not be deployed");
      return 1;
    }
  }
  const EncounterRules& rules = battle.rules;
  std::printf("seed %d  %.0f s  winner %d  tickets %.0f : %.0f  %s\n", seed, battle.fought(),
              rules.result->winner, rules.tickets[0], rules.tickets[1],
              std::string(rules.result->reason).c_str());
  for (const EncounterPlan::Member& member : battle.members())
    std::printf("  team %d %-8s kills %d deaths %d shots %d hits %d pierced %d capture %.0f s\n", member.team,
                member.name.c_str(), member.kills, member.deaths, member.shots, member.hits,
                member.penetrations, member.capture);
  print_marksmanship(battle);
  if (RunFacts::has_argument("--shots"))
    for (const auto& [serial, shot] : battle.shots()) print(shot);
  if (RunFacts::has_argument("--losses"))
    for (const Loss& loss : battle.losses()) std::printf("loss %s\n", loss.text.c_str());
  const Idlers::Helpless& longest = idlers.longest();
  std::printf("  of no use for %.0f s at most, until %.0f s: %s, %s%s\n", longest.seconds, longest.until,
              longest.who.c_str(), longest.what.c_str(),
              !idle                         ? ""
              : battle.player().deaths == 0 ? "; the player lives"
                                            : "; the player was lost");
  liveliness.add(battle);
  umpire.judge(battle);
  std::fflush(stdout);
  add_up(battle, arrivals, sides);
  return umpire.complaints();
}

// All that a battle can be. It takes long: --part=2 and --parts=8 leave all but one of eight parts to others.
int fight_every(const Formation::Vehicles& pool, int seed, std::string_view only, Accounts& sides,
                Liveliness& liveliness) {
  constexpr BattleKind KINDS[]{{}, {.capture_enabled = false}, {.free_for_all = true}};
  constexpr const char* NAMES[]{"objective", "no objective", "alone"};
  const int part = number("--part", 0), parts = number("--parts", 1);
  int next = 0, complaints = 0;
  for (int sorties = 1; sorties <= Formation::SLOTS; ++sorties)
    for (const BattleMaps::Entry& map : BattleMaps::MAPS)
      for (int weather = 0; weather < map.weather_count; ++weather)
        for (int kind = 0; kind < 3; ++kind) {
          if (!only.empty() && only != map.id) continue;
          const int turn = next++;
          if (turn % parts != part) continue;
          const Conditions sky{WeatherKind(weather), TimeOfDay((weather + kind + sorties) % 3)};
          std::printf("%s, %s, %s, %s, %d vehicles each:\n", map.id, NAMES[kind], WEATHER_KEYS[sky.weather],
                      TIME_KEYS[sky.time], sorties);
          complaints += fight(pool, seed + turn, {map, KINDS[kind], sky, sorties}, sides, liveliness);
        }
  return complaints;
}

}  // namespace

}  // namespace tess

int main(int count, char** values) {
  using namespace tess;
  RunFacts::start(count, values);
  if (RunFacts::has_argument("--help")) return std::fputs(HELP, stdout), 0;
  join_maps();
  const std::optional<std::string> wanted = RunFacts::argument_value("--map");
  const auto* map = BattleMaps::find(wanted.value_or("town"));
  if (!map) {
    std::puts("no such map");
    return 1;
  }
  Formation formation;
  const Formation::Vehicles pool = vehicles(formation);
  const int battles = number("--battles", 1), first = number("--seed", 7);
  Accounts sides;
  Liveliness liveliness;
  if (RunFacts::has_argument("--every")) {
    const int complaints = fight_every(pool, first, wanted.value_or(""), sides, liveliness);
    std::printf("%d complaints\n", complaints);
    return complaints > 0;
  }
  const BattleKind kind{.free_for_all = RunFacts::has_argument("--alone"),
                        .time_limit = double(number("--limit", 0))};
  for (int battle = 0; battle < battles; ++battle)
    fight(pool, first + battle, {*map, kind}, sides, liveliness);
  for (const Account& side : sides)
    std::printf(
        "side %d: wins %d kills %d lost %d, at repairs %d, shots %d hits %d pierced %d arrival %.1f s "
        "capture %.0f s\n",
        int(&side - sides.data()), side.wins, side.kills, side.deaths, side.at_repairs, side.shots, side.hits,
        side.penetrations, side.arrival / battles, side.capture / battles);
  liveliness.print();
}
