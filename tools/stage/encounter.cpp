// A battle: `--subject` is its phase: choose, count, fight or result; or watch, once all is lost.
// Words after colons change it: a map (fight:city), the weather or the time of day, nobody has friends
// (alone), nothing is to be captured (open), or how chance decides (a number).

#include "battle/encounter.hpp"
#include "engine/core/text.hpp"
#include "maps/battle_maps.hpp"
#include "maps/map_scenes.hpp"
#include "pages.hpp"

namespace tess {

namespace {

// Brings a battle to a chosen phase and leaves it there. The page prepares fit sample vehicles,
// makes a plan from them and from the words of the subject, and hands it to an Encounter in the
// stage's tree. From then on it lets frames run, confirms a vehicle, and returns as soon as the
// phase asked for is reached. To show what a loser sees, it ends vehicles through a made-up crash
// instead of waiting for the fight to do it.
void lose(const EncounterPlan::Member& member) {
  if (!member.vehicle) return;
  CombatResult crash{.type = CombatResult::Type::COLLISION, .structural_failure = true};
  member.vehicle->damage.finish(crash);
}

// None: what chance brings.
std::optional<Conditions> wished_sky(const std::vector<std::string_view>& words) {
  std::optional<Conditions> sky;
  // The conditions come into being with the first word that names one, so words without weather or
  // time leave the result empty. Where one of the two is named, the other keeps its default.
  const auto told = [&]() -> Conditions& { return sky ? *sky : sky.emplace(); };
  for (const auto& word : words) {
    // A key's place in the list becomes the enum's value, so both must keep the same order; the
    // same holds for the times below.
    if (const auto kind = std::ranges::find(WEATHER_KEYS, word); kind != WEATHER_KEYS.end())
      told().weather = WeatherKind(kind - WEATHER_KEYS.begin());
    if (const auto time = std::ranges::find(TIME_KEYS, word); time != TIME_KEYS.end())
      told().time = TimeOfDay(time - TIME_KEYS.begin());
  }
  return sky;
}

const Page ENCOUNTER{
    "encounter",
    "a battle against the computer; --subject choose, count, fight, watch, result; fight:city:alone",
    [](Stage& stage) {
      const auto words = Text::split(wish.subject, ":");
      const auto says = [&](std::string_view word) { return std::ranges::count(words, word) > 0; };
      join_maps();
      Formation formation;
      Formation::Vehicles fit;
      for (const StoredVehicle& entry : Samples::catalog()) {
        auto vehicle = formation.prepare(entry);
        if (vehicle->problem.empty()) fit.push_back(std::move(vehicle));
        if (fit.size() == 5) break;
      }
      const auto* map = BattleMaps::find("town");
      int seed = 7;
      // Each word is tried both as a map and as a number, and the last that fits wins:
      // fight:city:12 gives the map "city" and seed 12, while "fight" changes neither.
      for (const auto& word : words) {
        if (const auto* named = BattleMaps::find(word)) map = named;
        if (const auto number = Text::to_whole(word)) seed = int(*number);
      }
      // At least three vehicles without a problem are needed, since the first three are read here
      // by index.
      auto plan = std::make_shared<EncounterPlan>(
          Formation::plan({fit[0], fit[1], fit[2]}, fit, std::uint32_t(seed), says("alone")));
      plan->kind.capture_enabled = !says("open");
      plan->environment = wished_sky(words);
      auto made = std::make_unique<Encounter>(plan);
      made->map = {map->scene(), Loader::take(map->scene())};
      made->autopilot = wish.inside;
      Encounter& battle = stage.tree().top().add(std::move(made));
      using Phase = Encounter::Phase;
      const auto wait_for = [&](Phase phase) {
        // The limit ends the wait if the phase never comes; the page then goes on with the battle
        // as it stands.
        for (int frame = 0; frame < 3000 && battle.phase() != phase; ++frame) stage.frames();
      };
      wait_for(Phase::SELECT);
      if (says("choose")) return;
      battle.confirm_vehicle(0);
      wait_for(Phase::COUNTDOWN);
      if (says("count")) return;
      wait_for(Phase::LIVE);
      if (says("watch")) {
        // The slots are marked before the vehicle is lost, so that no sortie is left to the player
        // when the loss is dealt with.
        for (auto& sortie : battle.player().slots) sortie.state = EncounterPlan::Slot::DESTROYED;
        lose(battle.player());
        stage.seconds(5);
        // And whom he watches first.
        const auto watched = std::ranges::find_if(battle.members(), [&](const auto& member) {
          return member.vehicle && (battle.free_for_all() || member.team == battle.player().team);
        });
        if (watched != battle.members().end()) lose(*watched);
      }
      // "fight" is tested nowhere: a battle without one of the other words simply stays live from
      // here.
      if (!says("result")) return;
      battle.rules.kind.time_limit = 1;
      wait_for(Phase::FINISHED);
    }};

}  // namespace

}  // namespace tess
