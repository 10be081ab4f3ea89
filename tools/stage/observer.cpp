// Watching an online battle. `--subject follow`, `overhead`, `alone` (everybody fights alone),
// `roster`, `results` or `choose`.

#include "maps/battle_maps.hpp"
#include "maps/map_scenes.hpp"
#include "online/battle/observer_hud.hpp"
#include "pages.hpp"
#include "settings/graphics.hpp"
#include "vehicle/simulation/vehicle.hpp"
#include "world/weather.hpp"

namespace tess {

namespace {

class Watching : public Node3D {
 public:
  Watching() {
    Formation::Vehicles fit;
    Formation formation;
    // Gathers the first five samples that can be used. The plan below takes the first three by
    // index, so at least that many have to be fit.
    for (const StoredVehicle& entry : Samples::catalog()) {
      auto vehicle = formation.prepare(entry);
      if (vehicle->problem.empty()) fit.push_back(std::move(vehicle));
      if (fit.size() == 5) break;
    }
    plan_ = Formation::plan({fit[0], fit[1], fit[2]}, fit, 7, wish.subject == "alone");
    rules_.kind = plan_.kind;
    // Figures of a battle that is well under way, so that clock and scores have something to show.
    rules_.elapsed = 214;
    rules_.tickets = {742, 655.5};
    rules_.owner = 1;
  }

 private:
  void ready() override {
    const auto* entry = BattleMaps::find("town");
    auto& field = add(Loader::take<MapScene>(entry->scene())->make());
    auto& camera = add<OrbitCamera>("Camera");
    auto& weather = add<Weather>("Weather");
    weather.set_conditions(WeatherKind::CLEAR, TimeOfDay::NOON);
    weather.configure(field, camera);
    // The members get their names, scores and vehicles before the hud is given the roster.
    deploy(field);

    hud_ = &add(make_hud(*entry));
    hud_->configure(camera, field, plan_.roster, wish.subject == "alone");
    hud_->open_map();
    hud_->recording_changed.connect([](bool on) { std::puts(on ? "recording" : "not recording"); });
    // Reads the roster and the watcher when the signal comes, not now, so it shows their state at
    // that time.
    hud_->roster_toggled.connect(this, [this] { hud_->toggle_roster(plan_.roster, watcher_); });
    watcher_.team = -1;
    hud_->show_combat();
    hud_->push_feed("铁壁 [主炮] AI 04", UI::ENEMY, rules_.elapsed);
    hud_->push_feed("AI 02 · 乘员不足", UI::MUTED, rules_.elapsed);
    hud_->banner("战斗开始");
    if (wish.subject == "follow") hud_->select_mode(ObserverHud::Mode::FOLLOW);
    if (wish.subject == "overhead") hud_->select_mode(ObserverHud::Mode::OVERHEAD);
    if (wish.subject == "roster") hud_->toggle_roster(plan_.roster, watcher_);
    if (wish.subject == "choose") {
      // The slots of the first member serve as the vehicles to choose from.
      hud_->show_choices(plan_.roster[0].slots, false, "");
      hud_->update_choice_wait(12, false);
    }
    if (wish.subject != "results") return;
    // Once there is a result, frame no longer updates the scores.
    rules_.result = {.winner = 0, .reason = "敌方积分耗尽"};
    hud_->show_results(rules_, plan_.roster, watcher_);
  }

  static std::unique_ptr<ObserverHud> make_hud(const BattleMaps::Entry& map) {
    auto hud = std::make_unique<ObserverHud>();
    hud->online = true;
    hud->kind.free_for_all = wish.subject == "alone";
    hud->map_title = std::string(map.name);
    hud->map_preview = BattleUi::map_preview(map);
    return hud;
  }

  // One of them has left, one has just been shot.
  void deploy(const Battlefield& field) {
    for (EncounterPlan::Member& member : plan_.roster) {
      // Every third member is a person: numbers 1, 4, 7 and so on, with peers 2, 5, 8. The others
      // keep peer 0 and the name from the plan.
      const bool human = member.number % 3 == 1;
      member.peer = human ? member.number + 1 : 0;
      if (human) member.name = member.number == 1 ? "铁壁" : "北风下的守夜人";
      member.last_slot = 0;
      member.kills = member.number % 3;
      member.assists = member.number % 2;
      member.capture = 11.5 * member.number;
      // He stays in the roster with his scores but gets no vehicle and no active slot, so the hud
      // must cope with a member without one.
      if (member.number == 3) {
        member.left = true;
        continue;
      }
      member.active_slot = 0;
      auto vehicle = Vehicle::prepare(*member.slots[0].vehicle->blueprint);
      // When all fight alone they start from the corners, otherwise from the spawn places of their
      // team.
      const Transform spot = plan_.kind.free_for_all ? field.corner_pose(member.team, {12, 12})
                                                     : field.spawn_pose(member.team, member.spawn);
      // A prepared vehicle already has its height above the ground, and that is added to the spot:
      // ground at 2 and a height of 0.9 put it at 2.9.
      vehicle->set_pose({spot.basis, spot.origin + UP * vehicle->position().y});
      member.vehicle = &add(std::move(vehicle));
      // Destroyed after it has joined the tree, and only number 5, so that the roster and the
      // field show one wreck.
      if (member.number == 5) member.vehicle->damage.destroy(WreckReason::CREW, spot.origin);
    }
  }

  void frame(double seconds) override {
    // The camera is told when the hud does not accept input, so that the two do not both answer to
    // it.
    hud_->tick_camera(seconds, !hud_->accepts_input());
    hud_->refresh_targets();
    if (!rules_.result) hud_->update_scores(rules_, plan_.roster, watcher_, false);
  }

  EncounterPlan plan_;
  EncounterPlan::Member watcher_;
  EncounterRules rules_;
  // Owned by the tree and null until ready, which runs before the first frame.
  ObserverHud* hud_ = nullptr;
};

const Page OBSERVER{
    "observer", "who watches an online battle; --subject follow, overhead, alone, roster, results, choose",
    [](Stage& stage) {
      Graphics::apply(SceneView::main());
      join_maps();
      stage.add<Watching>();
    }};

}  // namespace

}  // namespace tess
