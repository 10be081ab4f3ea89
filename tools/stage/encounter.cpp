// A battle: `--subject` is its phase: choose, count, fight or result; or watch, once all is lost.

#include "battle/encounter.hpp"
#include "maps/battle_maps.hpp"
#include "maps/map_scenes.hpp"
#include "pages.hpp"

namespace tess {

namespace {

void lose(const EncounterPlan::Member& member) {
  CombatResult crash{.type = CombatResult::Type::COLLISION, .structural_failure = true};
  member.vehicle->damage.finish(crash);
}

const Page ENCOUNTER{
    "encounter", "a battle against the computer; --subject choose, count, fight, watch, result",
    [](Stage& stage) {
      join_maps();
      Formation formation;
      Formation::Vehicles fit;
      for (const StoredVehicle& entry : Samples::catalog()) {
        auto vehicle = formation.prepare(entry);
        if (vehicle->problem.empty()) fit.push_back(std::move(vehicle));
        if (fit.size() == 5) break;
      }
      auto plan = std::make_shared<EncounterPlan>(Formation::plan({fit[0], fit[1], fit[2]}, fit, 7));
      auto made = std::make_unique<Encounter>(plan);
      const auto* map = BattleMaps::find("town");
      made->map = {map->scene(), Loader::take(map->scene())};
      made->autopilot = wish.inside;
      Encounter& battle = stage.tree().top().add(std::move(made));
      using Phase = Encounter::Phase;
      const auto wait_for = [&](Phase phase) {
        for (int frame = 0; frame < 3000 && battle.phase() != phase; ++frame) stage.frames();
      };
      wait_for(Phase::SELECT);
      if (wish.subject == "choose") return;
      battle.confirm_vehicle(0);
      wait_for(Phase::COUNTDOWN);
      if (wish.subject == "count") return;
      wait_for(Phase::LIVE);
      if (wish.subject == "watch") {
        for (auto& sortie : battle.player().slots) sortie.state = EncounterPlan::Slot::DESTROYED;
        lose(battle.player());
        stage.seconds(5);
        const auto mate = [&](const auto& member) {
          return member.team == battle.player().team && member.vehicle;
        };
        lose(*std::ranges::find_if(battle.members(), mate));
      }
      if (wish.subject != "result") return;
      battle.rules.kind.time_limit = 1;
      wait_for(Phase::FINISHED);
    }};

}  // namespace

}  // namespace tess
