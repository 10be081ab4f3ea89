/*
 * Plays a battle, a free drive and an online match on an off-screen window and fails if a GPU
 * program is built once the loading cover has gone. Each test brings a game to the point where the
 * field is seen, calls uncovered() to note how many programs exist, then sets off key presses,
 * fires and wrecks, and late_programs() lists what was added since. SmoothPictures lets time pass
 * and causes damage through play() and decide(). SmoothOnline overrides both, so that the same
 * steps drive two games in turn and make their changes in the host's.
 */
#include "battle/encounter.hpp"
#include "combat/hud.hpp"
#include "engine/core/text.hpp"
#include "engine/net/memory_transport.hpp"
#include "engine/render/gpu.hpp"
#include "engine/render/preparation.hpp"
#include "main/real_screens.hpp"
#include "maps/battle_maps.hpp"
#include "maps/map_scenes.hpp"
#include "online/battle/online_battle.hpp"
#include "online/room/session.hpp"
#include "range/test_range.hpp"
#include "support/free_port.hpp"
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
    stage.tree().set_most_steps(STEPS);
  }

  void draw_at(Graphics::Tier tier) {
    Graphics::tier = tier;
    Graphics::apply(SceneView::main());
    SceneView::main().settings.scale = 0.25;
    // Only lowers the two sizes: a tier that has less than 64 keeps its own value. This comes
    // after apply(), so that the tier's settings do not replace it.
    for (int* side : {&SceneView::sun_map, &SceneView::main().settings.lamp_map}) *side = std::min(*side, 64);
  }

  // From then on the player sees the field.
  void uncovered() {
    while (Preparation::hides(SceneView::main())) stage.frames();
    stage.frames(3);
    // The mark that late_programs() counts from, so it relies on new programs being added at the
    // end of the list. It is taken after three frames in plain view; what those still build is not
    // counted as late.
    before_ = std::ptrdiff_t(Gpu::programs().size());
  }
  std::vector<std::string> late_programs() const {  // by name
    return {Gpu::programs().begin() + before_, Gpu::programs().end()};
  }

  // Gives up after 3000 frames. The condition is asked once more after the loop, so it must be
  // free of side effects, and one that comes true in the last frame still counts.
  bool wait_until(const std::function<bool()>& condition) {
    for (int frame = 0; frame < 3000 && !condition(); ++frame) stage.frames();
    return condition();
  }
  void press_everything() {
    using enum KeyCode;
    // The order matters, as a key may act on what an earlier one opened. The 19 keys at 0.4 s each
    // take about 7.6 s of game time.
    for (const KeyCode key : {SPACE, M, Z, N, N, N, Z, Y, N, Y, ESCAPE, L, TAB, TAB, Q, V, J, I, J}) {
      stage.key(key);
      play(0.4);
    }
  }
  void wreck(Vehicle& vehicle) {
    // The damage goes through decide() because in an online match only the host's game may settle
    // it; the second played afterwards lets its effects be drawn.
    decide([&] {
      CombatResult crash{.type = CombatResult::Type::COLLISION, .structural_failure = true};
      vehicle.damage.finish(crash);
    });
    play(1);
  }
  void burn(Vehicle& vehicle) {
    decide([&] {
      CombatResult harm{.type = CombatResult::Type::FIRE};
      vehicle.damage.ignite(vehicle.report.engine_index, "发动机", harm);
    });
    play(1);
  }
  // s of a frame; the second where nothing new is to be seen
  static constexpr double BRIEF = 0.1, LONG = 0.3;
  // Lets the scene tree catch up with a whole LONG frame. At 60 steps a second, say, that is 0.3 *
  // 60 = 18, and one more makes up for the fraction that int() cuts off.
  static constexpr int STEPS = int(LONG * SceneTree::STEPS_PER_SECOND) + 1;
  // Virtual so that press_everything(), wreck() and burn() also work with two games. Default
  // arguments follow the static type of the caller, so an override has to repeat BRIEF.
  virtual void play(double seconds, double frame = BRIEF) { pass(seconds, frame); }
  virtual void decide(const std::function<void()>& what) {
    what();
  }  // in the game that the battle is decided in

  // Everybody close to the objective, face to face.
  void gather(Encounter& battle) {
    const Vec3 middle = battle.battlefield().objective->world_position();
    // Every member must still have its vehicle here, so this is called before anything is wrecked.
    for (const EncounterPlan::Member& member : battle.members()) {
      const double side = member.team == 0 ? 1 : -1;
      // Spawns 0, 1 and 2 stand at x -9, 0 and +9 from the middle, and the teams at z +18 and -18,
      // which puts 36 m between them. The second part of this Vec2 is the world's z.
      const Vec2 at(middle.x + 9.0 * (member.spawn - 1), middle.z + 18 * side);
      Vehicle& vehicle = *member.vehicle;
      vehicle.halt_motion();
      // Team 1 is turned by half a circle to face team 0. The extra 0.2 sets the vehicle down from
      // just above the ground instead of inside it.
      vehicle.set_pose({rotation(UP, member.team == 0 ? 0 : PI),
                        battle.battlefield().on_ground(at) + UP * (vehicle.report.spawn + 0.2)});
      vehicle.reset_smoothing();
    }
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
  // Cuts the countdown short. The test calls it after uncovered(), so the field is in view before
  // the battle goes live.
  void hurry() { start_left_ = 0.1; }
};

class SmoothBattle : public SmoothPictures, public testing::WithParamInterface<Field> {
 protected:
  Battle& enter(const Field& field) {
    Formation formation;
    Formation::Vehicles fit;
    for (const StoredVehicle& entry : Samples::catalog()) {
      Shared<PreparedVehicle> vehicle = formation.prepare(entry);
      // Samples that report a problem are left out. The plan below takes the first three of the
      // rest by index, so at least three must be fit.
      if (vehicle->problem.empty()) fit.push_back(std::move(vehicle));
    }
    auto plan = std::make_shared<EncounterPlan>(Formation::plan({fit[0], fit[1], fit[2]}, fit, 7));
    plan->environment = {field.weather, field.time, 0};
    auto made = std::make_unique<Battle>(plan);
    const std::string scene = BattleMaps::find(field.map)->scene();
    made->map = {scene, Loader::take(scene)};
    // The tree owns the battle from here on; the reference holds only as long as the battle stays
    // in it.
    return stage.tree().top().add(std::move(made));
  }

  void wait_for(const Encounter& battle, Encounter::Phase phase) {
    // A failed ASSERT leaves only this helper, not the test that called it.
    ASSERT_TRUE(wait_until([&] { return battle.phase() == phase; }));
  }

  void fight(Encounter& battle) {
    gather(battle);
    press_everything();
    const EncounterPlan::Member& own = battle.player();
    for (const EncounterPlan::Member& member : battle.members()) {
      // The player's own vehicle is spared until the others are done, because its loss leads on to
      // the choice of the next one.
      if (&member == &own || !member.vehicle || member.vehicle->wrecked()) continue;
      burn(*member.vehicle);
      if (member.number % 2 && member.vehicle) wreck(*member.vehicle);  // the fire may have ended it
    }
    if (own.vehicle && !own.vehicle->wrecked()) wreck(*own.vehicle);
    battle.end_loss();
    play(1);
    // Vehicle 0 was confirmed at the start, so this brings in another one, whose arrival must not
    // need a new program either.
    battle.confirm_vehicle(1);
    play(9, LONG);  // until it is there
    play(1);
  }
};

TEST_P(SmoothBattle, BuildsNoProgramOnceTheFieldIsSeen) {
  // Without a usable GPU the test returns at once and counts as passed.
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
  // Makes the time run out now, so that the end of the battle is drawn as well.
  battle.rules.kind.time_limit = battle.rules.elapsed;
  wait_for(battle, FINISHED);
  play(3, LONG);
  // Compared with an empty list, not just tested for emptiness, so that a failure prints the names
  // of the late programs.
  EXPECT_EQ(late_programs(), std::vector<std::string>());
}

// The whole table takes long: EVERY_FIELD=1 test_main --gtest_filter='*SmoothBattle*'
std::vector<Field> fields() {
  // Any value of the variable will do, even an empty one. Otherwise a single field stands for all:
  // night and storm on the medium tier.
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
  // Names must be unique within the suite. Weather can be left out because each time of day comes
  // with just one kind of weather.
  return Text::format("%s_%d_%s", field.param.map, int(field.param.tier), TIME_KEYS[field.param.time]);
});

// ---- Driving alone

TEST_F(SmoothPictures, BuildNoProgramOnAFreeDrive) {
  if (!Gpu::ready()) return;
  draw_at(Graphics::MEDIUM);
  const RealScreens screens;
  Root& root = stage.add<Root>("Root");
  play(5, LONG);  // the intro
  root.show_free_drive(Samples::read(-12)->design, 0, "town");
  // Gives null while another screen is shown, which is what the wait below goes by.
  const auto drive = [&] { return dynamic_cast<TestRange*>(root.screen()); };
  ASSERT_TRUE(wait_until([&] { return drive() != nullptr; }));
  Node& results = *stage.tree().service<Node>("Workers");
  results.set_mode(Mode::DISABLED);  // what is under way comes late, as on a busy machine
  uncovered();
  // Switched on again only after uncovered() has taken its count, so whatever the workers deliver
  // from now on has to manage with the programs already built.
  results.set_mode(Mode::ALWAYS);
  press_everything();
  drive()->change_weather(WeatherKind::STORM, TimeOfDay::NIGHT);
  play(2);
  burn(*drive()->driven());
  wreck(*drive()->driven());
  EXPECT_EQ(late_programs(), std::vector<std::string>());
}

// ---- Online

// One player's game. The host's is seen by nobody, so it makes nothing ready.
struct OnlineGame {
  Stage& stage;
  Session& session;
  Handle<OnlineBattle> battle;

  OnlineGame(Stage& shown, MemoryNetwork& network)
      : stage(shown),
        session(stage.tree().add_service<Session>(
            MatchService::NAME,
            Session::Means{std::make_unique<MemoryTransport>(network), {}, free_port()})) {
    // The handler keeps `this`, so an OnlineGame has to stay where it was made. `battle` is empty
    // until the match is requested.
    session.match_requested.connect(&session, [this](const Dict& manifest) {
      auto made = std::make_unique<OnlineBattle>(OnlineBattle::make_plan(manifest, session), session);
      const std::string scene = BattleMaps::find(manifest.dict("room").text("map"))->scene();
      made->map = {scene, Loader::take(scene)};
      made->set_visible(!stage.tree().headless());
      battle = stage.tree().top().add(std::move(made));
    });
  }
};

struct Network {  // outlives the games
  MemoryNetwork network;
};

// Network has to be the first base. The guest's session lives in the stage of SmoothPictures, and
// bases are destroyed after members, so a network held as a member would be gone before that
// session.
class SmoothOnline : private Network, public SmoothPictures, public testing::WithParamInterface<bool> {
 protected:
  SmoothOnline() { hidden.tree().set_most_steps(STEPS); }

  void play(double seconds, double frame = BRIEF) override {
    // Both games advance by one frame in turn, so their clocks stay together and each can answer
    // the other along the way.
    for (; seconds > 0; seconds -= frame) {
      hidden.tree().frame(frame);
      pass(frame, frame);
    }
  }
  void act(OnlineGame& game, const std::function<void()>& what) {
    // The call is queued in the game's own tree and runs while that tree is played. The 0.3 s give
    // both games frames to carry it out and to pass on the result.
    game.stage.tree().add_call(&game.session, what);
    play(0.3);
  }
  void decide(const std::function<void()>& what) override { act(host, what); }
  void reach(Encounter::Phase phase) {
    const auto is_there = [phase](const OnlineGame* game) {
      // Asks for "at least" this phase, since one game may already be further than the other, or a
      // long frame may have skipped past it.
      return game->battle && game->battle->phase() >= phase;
    };
    const std::array games{&host, &guest};
    // At most 1000 frames of 0.3 s, that is 300 s of game time.
    for (int i = 0; i < 1000 && !std::ranges::all_of(games, is_there); ++i) play(LONG, LONG);
    ASSERT_TRUE(std::ranges::all_of(games, is_there));
  }

  // Declared before `host`, which is built on it.
  Stage hidden{320, 180, Window::Kind::HEADLESS};
  OnlineGame host{hidden, network}, guest{stage, network};
};

TEST_P(SmoothOnline, BuildsNoProgramOnceTheFieldIsSeen) {
  if (!Gpu::ready()) return;
  draw_at(Graphics::MEDIUM);
  const bool watches = GetParam();
  constexpr int PORT = 27180;
  const Session::Vehicles vehicles{Samples::read(-12), Samples::read(-17)};  // the second has wheels
  act(host, [&] { host.session.create({}, "铁壁", PORT, vehicles); });
  act(guest, [&] { guest.session.connect_to({.address = "127.0.0.1", .port = PORT}, "", "北风", vehicles); });
  if (watches) act(guest, [&] { guest.session.request_seat(OBSERVER_SEAT); });
  act(host, [&] {
    for (int seat = 0; seat < Room::seat_count(0); ++seat)
      host.session.manage(seat, Session::SeatChange::COMPUTER, 2);
  });
  play(3);
  for (OnlineGame* game : {&host, &guest}) act(*game, [game] { game->session.ready_local(true); });
  act(host, [&] { host.session.start_match(); });
  using enum Encounter::Phase;
  reach(SELECT);
  act(host, [&] { host.battle->confirm_vehicle(0); });
  // A watcher has no vehicle to confirm.
  if (!watches) act(guest, [&] { guest.battle->confirm_vehicle(0); });
  reach(LIVE);
  uncovered();
  decide([&] { gather(*host.battle); });
  press_everything();
  // Goes through the host's members, as the damage has to be done to the vehicles of the game that
  // decides.
  for (const EncounterPlan::Member& member : host.battle->members()) {
    if (!member.vehicle) continue;
    burn(*member.vehicle);
    if (member.number % 2 && member.vehicle) wreck(*member.vehicle);  // the fire may have ended it
  }
  decide([&] {
    host.battle->end_loss();
    host.battle->confirm_vehicle(1);
  });
  // The time is rounded up to whole frames: 27 of 0.3 s, or 8.1 s.
  play(8, LONG);  // until it is there
  play(1);
  EXPECT_EQ(late_programs(), std::vector<std::string>());
}
INSTANTIATE_TEST_SUITE_P(As, SmoothOnline, testing::Bool(),
                         [](const auto& watches) { return watches.param ? "Watcher" : "Guest"; });

}  // namespace
}  // namespace tess
