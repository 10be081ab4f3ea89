// The screen of online play, with others in it.

#include "online/lobby/lobby.hpp"
#include "engine/core/clock.hpp"
#include "maps/map_scenes.hpp"
#include "online/room/players.hpp"
#include "pages.hpp"

namespace tess {

namespace {

constexpr int PORT = 27180;

// Two neighbouring samples. The second index wraps round to the start of the list, the first does
// not, so it must be below the number of samples.
Session::Vehicles vehicles(std::size_t first) {
  const auto& samples = Samples::SAMPLES;
  return {Samples::read(samples[first].id), Samples::read(samples[(first + 1) % samples.size()].id)};
}

// The rooms differ in what a row has to show: one is plain, one has a password and observers, one
// is full, and one has another version and is already in battle. Names in several scripts test the
// letters as well.
std::vector<RoomSummary> rooms() {
  const std::string version = OnlineProtocol::game_version();
  return {{.name = "周末装甲夜战",
           .version = version,
           .map = "边境小镇",
           .host = "铁壁",
           .port = 1,
           .players = 4},
          {.name = "Панцер-клуб «Северный ветер», комната 2",
           .version = version,
           .mode = 1,
           .map = "灰湾城区",
           .host = "Александр",
           .port = 2,
           .players = 7,
           .observers = 3,
           .is_protected = true},
          {.name = "練習部屋・誰でも歓迎",
           .version = version,
           .map = "试车场",
           .port = 3,
           .players = 10,
           .full = true},
          {.name = "Old friends",
           .version = "0.1",
           .map = "破碎前线",
           .port = 4,
           .players = 6,
           .phase = RoomPhase::BATTLE}};
}

// --subject host, guest or observer: in a room; else before the list of rooms.
void show(Stage& stage) {
  static HeldClock clock;  // rooms do not fall silent while pictures are drawn
  const auto run = [&](double seconds) {
    // Clock and frames go forward together, one step at a time; a remainder shorter than a step
    // still costs a whole one.
    for (; seconds > 0; seconds -= SceneTree::STEP) {
      clock.advance(SceneTree::STEP);
      stage.frames();
    }
  };
  // Static, because the lobby goes on using one of these sessions after this function has
  // returned.
  static std::unique_ptr<Players> players;
  players = std::make_unique<Players>(stage.tree());
  join_maps();
  Session& own = players->add();
  if (wish.subject.empty()) {
    stage.add<LocalRooms>("rooms", players->discovery_port(), rooms());
    own.toggle_favorite({.address = "fe80::1c2d:3e4f", .port = PORT, .name = "老地方", .is_protected = true});
  } else {
    const bool hosts = wish.subject == "host";
    // The session on the screen is the host itself or, for a guest or an observer, joins one that
    // is added here.
    Session& host = hosts ? own : players->add();
    host.create({{"name", "周末装甲夜战"}, {"password", "1234"}}, "铁壁", PORT, vehicles(0));
    std::vector<Session*> guests;
    for (const char* name : {"Александр Северный", "北风", "Fernmeldewagen 7"}) {
      // Unless we host, the first guest is our own session; the others are new ones.
      guests.push_back(hosts || !guests.empty() ? &players->add() : &own);
      // Port and password must be those given to create above. The guest is already in the list,
      // so size() is 1, 2, 3 and the vehicles begin at another sample than the host's 0.
      guests.back()->connect_to({.address = "127.0.0.1", .port = PORT}, "1234", name,
                                vehicles(guests.size()));
      run(1);  // they are let in one after the other
    }
    if (wish.subject == "observer") own.request_seat(OBSERVER_SEAT);
    host.manage(5, Session::SeatChange::COMPUTER, 2);
    run(1);
    guests.back()->ready_local(true);
    guests.back()->send_chat("我换一辆轻一点的，城里街道太窄，重坦转不过弯；你们先选位置。");
    run(0.5);
  }
  auto lobby = std::make_unique<OnlineLobby>();
  // Set before the lobby enters the tree, so that it has its session from its first frame there.
  lobby->session = own;
  stage.tree().top().add(std::move(lobby));
  stage.seconds(2.2);
}

const Page LOBBY{"lobby", "online play; --subject host, guest or observer: in a room", show};

}  // namespace

}  // namespace tess
