// A battle online as a guest sees it. Its host is another game in the same program.

#include "online/battle/online_battle.hpp"

#include "engine/core/clock.hpp"
#include "engine/net/memory_transport.hpp"
#include "maps/battle_maps.hpp"
#include "maps/map_scenes.hpp"
#include "online/room/session.hpp"
#include "pages.hpp"

namespace tess {

namespace {

constexpr int PORT = 27180;
using Phase = Encounter::Phase;

// One side of the match: its stage, its session on the shared network and, once the match is
// requested, its battle. The handler keeps this, so a Game must not be moved and has to outlive
// its session's signals; that is why they are static below.
struct Game {
  Stage& stage;
  Session& session;
  OnlineBattle* battle = nullptr;

  Game(Stage& shown, MemoryNetwork& network)
      : stage(shown),
        session(stage.tree().add_service<Session>(
            MatchService::NAME, Session::Means{std::make_unique<MemoryTransport>(network), {}, 0})) {
    session.match_requested.connect(&session, [this](const Dict& manifest) {
      auto made = std::make_unique<OnlineBattle>(OnlineBattle::make_plan(manifest, session), session);
      const auto* map = BattleMaps::find(manifest.dict("room").text("map"));
      // Needs a map that BattleMaps knows, since the pointer is used unchecked. Both games read
      // its name from the manifest and so load the same one.
      made->map = {map->scene(), Loader::take(map->scene())};
      // The tree owns the battle; this pointer is null until then, and is_at answers false for as
      // long.
      battle = &stage.tree().top().add(std::move(made));
    });
  }
  bool is_at(Phase phase) const { return battle && battle->phase() == phase; }
};

// --subject fight: some time later; observer: he only watches; result: how it went.
void show(Stage& stage) {
  static HeldClock clock;                     // the host says no more afterwards, and is not missed
  static auto& network = *new MemoryNetwork;  // the other game goes with the program
  static auto& other = *new Stage(1280, 720, Window::Kind::HEADLESS);
  // Replaced by a function that does nothing, as thousands of steps may pass before there is
  // anything to show. The old one is put back at the end.
  const auto draw = std::exchange(stage.tree().stages.draw, [] {});  // not on the way there
  join_maps();
  static Game host(other, network), guest(stage, network);
  // Moves both games by the same step of one clock, the host first, so neither runs ahead of the
  // other.
  const auto run = [&](double seconds) {
    for (; seconds > 0; seconds -= SceneTree::STEP) {
      clock.advance(SceneTree::STEP);
      other.frames();
      stage.frames();
    }
  };
  // Queues the action in the tree of the game it belongs to, then gives both games 0.3 s to carry
  // it out and exchange their messages.
  const auto act = [&](Game& game, const std::function<void()>& what) {
    game.stage.tree().add_call(&game.session, what);
    run(0.3);
  };
  const auto wait_for = [&](Phase phase) {
    // Both must reach the phase, for the guest learns of it later than the host. It gives up after
    // 6000 steps, so a phase that never comes cannot hang the program.
    for (int i = 0; i < 6000 && !(host.is_at(phase) && guest.is_at(phase)); ++i) run(SceneTree::STEP);
  };

  const auto& samples = Samples::SAMPLES;
  const Session::Vehicles vehicles{Samples::read(samples[0].id), Samples::read(samples[1].id)};
  // A result needs the battle to run to its end, so that one is kept to a minute.
  const int length = wish.subject == "result" ? 60 : 900;  // s
  act(host, [&] { host.session.create({{"name", "夜战"}, {"seconds", length}}, "铁壁", PORT, vehicles); });
  act(guest, [&] { guest.session.connect_to({.address = "127.0.0.1", .port = PORT}, "", "北风", vehicles); });
  act(host, [&] {
    for (int seat = 0; seat < Room::seat_count(0); ++seat)
      host.session.manage(seat, Session::SeatChange::COMPUTER, 2);
  });
  if (wish.subject == "observer") act(guest, [&] { guest.session.request_seat(OBSERVER_SEAT); });
  run(3);
  act(host, [&] { host.session.ready_local(true); });
  act(guest, [&] { guest.session.ready_local(true); });
  act(host, [&] { host.session.start_match(); });
  // The battles are made when the match is requested, so battle may not be used before this wait.
  wait_for(Phase::SELECT);
  act(host, [&] { host.battle->confirm_vehicle(0); });
  // An observer has no vehicle to confirm.
  if (wish.subject != "observer") act(guest, [&] { guest.battle->confirm_vehicle(0); });
  wait_for(Phase::LIVE);
  // Not released, so the key stays down for the 90 seconds that follow.
  if (wish.subject == "fight") stage.key_down(KeyCode::W);
  run(wish.subject == "fight" ? 90 : 3);
  if (wish.subject == "result") wait_for(Phase::FINISHED);
  host.battle->set_visible(false);  // both games draw into the same view
  stage.tree().stages.draw = draw;
}

// The host has loaded, and two others take their time.
void show_waiting(Stage& stage) {
  static HeldClock clock;
  static auto& network = *new MemoryNetwork;
  join_maps();
  // Only the host is a Game. The other sessions get no handler for match_requested here, so they
  // build no battle, and the host's goes on waiting for them.
  static Game host(stage, network);
  const auto run = [&](double seconds) {
    for (; seconds > 0; seconds -= SceneTree::STEP) {
      clock.advance(SceneTree::STEP);
      stage.frames();
    }
  };
  const auto entry = Samples::read(Samples::SAMPLES[0].id);
  const Session::Vehicles vehicles{entry, entry};
  host.session.create({{"name", "夜战"}}, "铁壁", PORT, vehicles);
  std::vector<Session*> others{&host.session};
  for (const char* name : {"Александр Северный", "北风"}) {
    // All three sessions live in one tree, so each is added under a name of its own.
    others.push_back(&stage.tree().add_service<Session>(
        name, Session::Means{std::make_unique<MemoryTransport>(network), {}, 0}));
    others.back()->connect_to({.address = "127.0.0.1", .port = PORT}, "", name, vehicles);
    run(1.5);
  }
  // Everyone, the host included, is ready before the match is started.
  for (Session* one : others) one->ready_local(true);
  run(0.3);
  host.session.start_match();
  run(8);
}

const Page WAITING{"online_waiting", "its host waits for others to load", show_waiting};
const Page ONLINE_BATTLE{"online_battle", "a battle online, at a guest; --subject fight, observer, result",
                         show};

}  // namespace
}  // namespace tess
