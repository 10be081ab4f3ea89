#include <chrono>
#include <thread>

#include "battle/encounter.hpp"
#include "combat/hud.hpp"
#include "engine/core/text.hpp"
#include "engine/render/gpu.hpp"
#include "engine/render/preparation.hpp"
#include "main/real_screens.hpp"
#include "maps/battle_maps.hpp"
#include "maps/map_scenes.hpp"
#include "range/test_range.hpp"
#include "ui/kit/fresh_stage.hpp"
#include "vehicle/compiler/samples.hpp"

namespace tess {
namespace {

// What a card may need another program for, all in one minute. Drawn small: what counts is which programs
// are built, and when.
class SmoothPictures : public FreshStage {
 protected:
  SmoothPictures() : FreshStage(Window::Kind::OFFSCREEN) {
    stage.resize(320, 180);
    join_maps();
  }

  void draw_at(Graphics::Tier tier) {
    Graphics::tier = tier;
    Graphics::apply(SceneView::main());
    SceneView::main().settings.scale = 0.25;
    for (int* side : {&SceneView::sun_map, &SceneView::main().settings.lamp_map}) *side = std::min(*side, 64);
  }

  // From then on the player sees the field.
  void uncovered() {
    while (Preparation::hides(SceneView::main())) stage.frames();
    stage.frames(3);
    before_ = std::ptrdiff_t(Gpu::programs().size());
  }
  std::vector<std::string> late_programs() const {  // by name
    return {Gpu::programs().begin() + before_, Gpu::programs().end()};
  }

  // Files are read meanwhile, in real time.
  bool wait_until(const std::function<bool()>& condition) {
    using namespace std::chrono;
    for (const auto end = steady_clock::now() + 60s; !condition() && steady_clock::now() < end;) {
      stage.frames();
      std::this_thread::sleep_for(100us);
    }
    return condition();
  }
  void press_everything() {
    using enum KeyCode;
    for (const KeyCode key : {SPACE, M, Z, N, N, N, Z, Y, N, Y, ESCAPE, L, TAB, TAB, Q, V, J, I, J}) {
      stage.key(key);
      pass(0.4, 0.1);
    }
  }
  void wreck(Vehicle& vehicle) {
    CombatResult crash{.type = CombatResult::Type::COLLISION, .structural_failure = true};
    vehicle.damage.finish(crash);
    pass(1, 0.1);
  }
  void burn(Vehicle& vehicle) {
    CombatResult harm{.type = CombatResult::Type::FIRE};
    vehicle.damage.ignite(vehicle.report.engine_index, "发动机", harm);
    pass(1, 0.1);
  }

 private:
  std::ptrdiff_t before_ = 0;
};

// ---- Battles

struct Field {
  const char* map;
  Graphics::Tier tier;
  TimeOfDay time;
  WeatherKind weather;
};

struct Battle : Encounter {
  using Encounter::Encounter;
  void hurry() { start_left_ = 0.1; }
};

class SmoothBattle : public SmoothPictures, public testing::WithParamInterface<Field> {
 protected:
  Battle& enter(const Field& field) {
    Formation formation;
    Formation::Vehicles fit;
    for (const StoredVehicle& entry : Samples::catalog()) {
      Shared<PreparedVehicle> vehicle = formation.prepare(entry);
      if (vehicle->problem.empty()) fit.push_back(std::move(vehicle));
    }
    auto plan = std::make_shared<EncounterPlan>(Formation::plan({fit[0], fit[1], fit[2]}, fit, 7));
    plan->environment = {field.weather, field.time, 0};
    auto made = std::make_unique<Battle>(plan);
    const std::string scene = BattleMaps::find(field.map)->scene();
    made->map = {scene, Loader::take(scene)};
    return stage.tree().top().add(std::move(made));
  }

  void wait_for(const Encounter& battle, Encounter::Phase phase) {
    ASSERT_TRUE(wait_until([&] { return battle.phase() == phase; }));
  }

  void fight(Encounter& battle) {
    gather(battle);
    press_everything();
    const EncounterPlan::Member& own = battle.player();
    for (const EncounterPlan::Member& member : battle.members()) {
      if (&member == &own || !member.vehicle || member.vehicle->wrecked()) continue;
      burn(*member.vehicle);
      if (member.number % 2) wreck(*member.vehicle);
    }
    if (own.vehicle && !own.vehicle->wrecked()) wreck(*own.vehicle);
    battle.end_loss();
    pass(1, 0.1);
    battle.confirm_vehicle(1);
    pass(10, 0.1);
  }

  // Everybody close to the objective, face to face.
  void gather(Encounter& battle) {
    const Vec3 middle = battle.battlefield().objective->world_position();
    for (const EncounterPlan::Member& member : battle.members()) {
      const double side = member.team == 0 ? 1 : -1;
      const Vec2 at(middle.x + 9.0 * (member.spawn - 1), middle.z + 18 * side);
      Vehicle& vehicle = *member.vehicle;
      vehicle.halt_motion();
      vehicle.set_pose({rotation(UP, member.team == 0 ? 0 : PI),
                        battle.battlefield().on_ground(at) + UP * (vehicle.report.spawn + 0.2)});
      vehicle.reset_smoothing();
    }
  }
};

TEST_P(SmoothBattle, BuildsNoProgramOnceTheFieldIsSeen) {
  if (!Gpu::ready()) return;
  draw_at(GetParam().tier);
  Battle& battle = enter(GetParam());
  using enum Encounter::Phase;
  wait_for(battle, SELECT);
  battle.confirm_vehicle(0);
  wait_for(battle, COUNTDOWN);
  uncovered();
  battle.hurry();
  wait_for(battle, LIVE);
  fight(battle);
  battle.rules.kind.time_limit = battle.rules.elapsed;
  wait_for(battle, FINISHED);
  pass(3, 0.1);
  EXPECT_EQ(late_programs(), std::vector<std::string>());
}

// The whole table takes long: EVERY_FIELD=1 test_main --gtest_filter='*SmoothBattle*'
std::vector<Field> fields() {
  if (!std::getenv("EVERY_FIELD")) return {{"town", Graphics::MEDIUM, TimeOfDay::NIGHT, WeatherKind::STORM}};
  std::vector<Field> all;
  for (const BattleMaps::Entry& map : BattleMaps::MAPS) {
    for (const Graphics::Tier tier : Graphics::PRESET_ORDER) {
      all.push_back({map.id, tier, TimeOfDay::NOON, WeatherKind::CLEAR});
      all.push_back({map.id, tier, TimeOfDay::NIGHT, WeatherKind::STORM});
    }
  }
  return all;
}
INSTANTIATE_TEST_SUITE_P(Fields, SmoothBattle, testing::ValuesIn(fields()), [](const auto& field) {
  return Text::format("%s_%d_%s", field.param.map, int(field.param.tier), TIME_KEYS[field.param.time]);
});

// ---- Driving alone

TEST_F(SmoothPictures, BuildNoProgramOnAFreeDrive) {
  if (!Gpu::ready()) return;
  draw_at(Graphics::MEDIUM);
  const RealScreens screens;
  Root& root = stage.add<Root>("Root");
  pass(5);  // the intro
  root.show_free_drive(Samples::read(-12)->design, 0, "town");
  const auto drive = [&] { return dynamic_cast<TestRange*>(root.screen()); };
  ASSERT_TRUE(wait_until([&] { return drive() != nullptr; }));
  uncovered();
  press_everything();
  drive()->change_weather(WeatherKind::STORM, TimeOfDay::NIGHT);
  pass(2, 0.1);
  burn(*drive()->driven());
  wreck(*drive()->driven());
  EXPECT_EQ(late_programs(), std::vector<std::string>());
}

}  // namespace
}  // namespace tess
