// One player of an online match who plays by himself: the whole game in a process of its own,
// over real sockets, from the lobby to the results and back. For whoever works on online play.
//
//   rehearsal host --players=3 --seconds=120 --bad      waits for two guests; prints their port
//   rehearsal guest --port=41873 --picture=anna         saves anna-1.png, anna-2.png, …
//   rehearsal watcher --port=41873
//
// Everybody prints now and then where he sees each vehicle, and at the end the score.

#include <chrono>
#include <cstdio>
#include <thread>

#include "engine/core/clock.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/ui/stage.hpp"
#include "main/root.hpp"
#include "online/online_battle.hpp"
#include "online/session.hpp"
#include "support/bad_line.hpp"
#include "support/user_folder.hpp"

namespace tess {

namespace {

using Phase = Encounter::Phase;

// An absent argument and one whose text gives no whole number both yield the usual value, so a
// mistyped number passes without a message.
int number(const char* name, int usual) {
  const auto text = RunFacts::argument_value(name);
  return text ? int(Text::to_whole(*text).value_or(usual)) : usual;
}

// Time moves for the whole game only inside run, one frame after another on this thread. Every
// wait goes through until, which calls run in slices, so a loop that polls the session or the
// screen without them would never see a change.
class Player {
 public:
  explicit Player(const std::string& role)
      : role_(role),
        picture_(RunFacts::argument_value("--picture")),
        stage_(1280, 720, picture_ ? Window::Kind::OFFSCREEN : Window::Kind::HEADLESS),
        session_(stage_.tree().add_service<Session>(MatchService::NAME)) {
    session_.status_changed.connect(&session_, [this] { say(session_.notice()); });
    join_screens();
    root_ = &stage_.add<Root>("Root");
  }

  // Walks through the match in order and gives the exit code: 0 once the lobby screen is back,
  // otherwise a number from 1 to 6 for the stage that was not reached in time.
  int play() {
    constexpr double OTHERS_LOOK = 15;  // s, for those who draw slowly
    if (!wait("多人对战", 60)) return 1;
    root_->show_online_lobby();
    const auto tank = Samples::read(-12), other = Samples::read(-10);
    // Any role but host joins. The two sides pass the same pair of vehicles in opposite order.
    role_ == "host" ? open_room({tank, other}) : join_room({other, tank});
    if (!reaches(Phase::SELECT)) return 2;
    if (picture_) run(10);  // the cover goes
    save();
    battle()->autopilot = role_ == "host";
    // The button may be missing for this player, and that is no failure; what counts is that the
    // next phase comes.
    if (stage_.find("确认出击")) stage_.click("确认出击");
    if (!reaches(Phase::COUNTDOWN)) return 3;
    run(4);
    save();
    if (!reaches(Phase::LIVE)) return 4;
    fight();
    if (!until([this] { return stage_.find("返回原房间") != nullptr; }, 60)) return 5;
    run(1);
    save();
    tell_score();
    // Only the host presses the button; the others just wait for the lobby screen to appear. He
    // first keeps the results up for 15 s so that slower players can still save theirs.
    if (role_ == "host") {
      run(OTHERS_LOOK);
      stage_.click("返回原房间");
    }
    const bool back = until([this] { return dynamic_cast<LobbyScreen*>(root_->screen()) != nullptr; }, 60);
    run(2);
    save();
    say(back && session_.joined() ? "back in the room" : "not back in the room");
    // The host's process holds the room, so it stays 15 s longer while the others come back and
    // save their last picture.
    if (role_ == "host") run(OTHERS_LOOK);
    return back ? 0 : 6;
  }

 private:
  // ---- Into the room

  void open_room(const Session::Vehicles& vehicles) {
    constexpr int PORT = 27180;
    session_.create({{"name", "彩排"}, {"public", false}, {"map", "town"}, {"weather", 0}, {"moment", 0}},
                    "张三", PORT, vehicles);
    if (RunFacts::has_argument("--bad")) line_.emplace(PORT);
    // With a bad line the guests must use its port and not the session's own, hence the one
    // printed here. The flush lets a script that reads through a pipe see it at once.
    std::printf("port %d\n", line_ ? line_->port() : PORT);
    std::fflush(stdout);
    const int players = number("--players", 2);
    // The number of players has to be tested too, because all_synced passes over empty seats and
    // would hold with the host alone. Running out of time is only printed here; play notices it
    // when the phase does not come.
    until([&] { return session_.summary().players >= players && all_synced(); }, 600);
    session_.ready_local(true);
    until([this] { return session_.start_problem().empty(); }, 60);
    session_.start_match();
  }
  void join_room(const Session::Vehicles& vehicles) {
    session_.connect_to({.address = "127.0.0.1", .port = number("--port", 27180)}, "", role_, vehicles);
    until([this] { return session_.joined(); }, 20);
    // A watcher takes no part in getting ready, so he is done once he has asked for his seat.
    if (role_ == "watcher") return session_.request_seat(OBSERVER_SEAT);
    session_.request_seat(3);  // of the other team
    // A seat is only asked for, so the guest waits until the room shows him in it, with everyone
    // synced, before he reports ready.
    until([this] { return session_.room().seat_of(session_.self_id()) == 3 && all_synced(); }, 60);
    session_.ready_local(true);
  }
  bool all_synced() const {
    return std::ranges::all_of(session_.room().seats,
                               [](const Seat& seat) { return !seat.is_player() || seat.synced; });
  }

  // ---- The battle

  OnlineBattle* battle() const { return dynamic_cast<OnlineBattle*>(root_->screen()); }

  // Plays turns of about two seconds while the battle is live. The guest drives by key presses and
  // the host is left to the autopilot set in play. Places are told on turns 0, 5, 10 and pictures
  // saved on turns 3, 13, 23.
  void fight() {
    constexpr double TURN = 2;
    const double seconds = number("--seconds", 60);
    // The seed is the length of the role, 5 for a guest, so each run steers by the same sequence
    // of choices.
    Random chance(role_.size());
    for (int turn = 0; battle() && battle()->phase() == Phase::LIVE; ++turn) {
      // Moves the limit to a moment already passed. It is looked at once a turn, so with 60 it may
      // be set some two seconds late.
      if (role_ == "host" && battle()->rules.elapsed > seconds) battle()->rules.time_limit = seconds;
      if (role_ == "guest") {
        stage_.key_down(KeyCode::W);
        const KeyCode side = chance.chance(0.5) ? KeyCode::A : KeyCode::D;
        stage_.key_down(side);
        run(0.3);
        stage_.key_up(side);
        stage_.key(KeyCode::SPACE);
      } else if (role_ == "watcher" && turn == 2) {
        stage_.key(KeyCode::PERIOD);
      }
      run(TURN);
      if (turn % 5 == 0) tell_places();
      if (turn % 10 == 3) save();
    }
    // W stays down through all turns of a guest and is let go only here.
    stage_.key_up(KeyCode::W);
  }
  void tell_places() const {
    if (!battle()) return;
    std::string line = Text::format("%6.1f s", battle()->rules.elapsed);
    for (const auto& member : battle()->members()) {
      if (!member.vehicle) continue;
      const Vec3 at = member.vehicle->world_position();
      line += Text::format("   %s %.1f %.1f %.1f", member.name, at.x, at.y, at.z);
    }
    say(line);
  }
  void tell_score() const {
    for (const auto& member : battle()->members())
      say(Text::format("%s: kills %d deaths %d shots %d hits %d", member.name, member.kills, member.deaths,
                       member.shots, member.hits));
  }

  // ---- Time, as it really passes

  void run(double seconds) {
    // Runs at least one frame, even for 0 seconds.
    const std::int64_t end = Clock::microseconds() + std::int64_t(seconds * 1e6);
    do {
      const std::int64_t now = Clock::microseconds();
      // Measured from the last frame of the previous run, so time spent between two runs counts as
      // well. A stall of 1.5 s still moves the tree by only 0.2 s, because of the cap below.
      const double passed = double(now - std::exchange(last_, now)) / 1e6;
      if (line_) line_->carry();
      stage_.tree().frame(std::min(passed, 0.2));
      // Sleeps away what the frame left of one step; a slow frame is followed by the next at once.
      const double spare = SceneTree::STEP - double(Clock::microseconds() - now) / 1e6;
      if (spare > 0) std::this_thread::sleep_for(std::chrono::duration<double>(spare));
    } while (Clock::microseconds() < end);
  }
  // Tests before running, so a condition that already holds costs no time. The limit counts slices
  // of 0.1 s and not the clock, so slow frames stretch it.
  bool until(const std::function<bool()>& happens, double seconds) {
    for (double left = seconds; left > 0; left -= 0.1) {
      if (happens()) return true;
      run(0.1);
    }
    say("it takes too long");
    return false;
  }
  bool reaches(Phase phase) {  // who watches may go through several at once
    return until([&] { return battle() && battle()->phase() >= phase; }, 200);
  }
  bool wait(std::string_view control, double seconds) {
    return until([&] { return stage_.find(control) != nullptr; }, seconds);
  }

  void say(const std::string& line) const {
    std::printf("%s: %s\n", role_.c_str(), line.c_str());
    std::fflush(stdout);
  }
  void save() {
    if (picture_) stage_.save(Text::format("%s-%d.png", *picture_, ++pictures_));
  }

  const std::string role_;
  const std::optional<std::string> picture_;
  // The order of these members matters: the folder is made before the stage and outlives it, and
  // the session is a service in the stage's tree.
  UserFolder folder_;
  Stage stage_;
  Session& session_;
  Root* root_ = nullptr;
  std::optional<BadLine> line_;
  std::int64_t last_ = Clock::microseconds();
  int pictures_ = 0;
};

}  // namespace
}  // namespace tess

int main(int count, char** values) {
  // Must come before the Player is made, whose constructor already reads the arguments.
  tess::RunFacts::start(count, values);
  if (count < 2) {
    std::puts("rehearsal host|guest|watcher; see the head of its source");
    return 1;
  }
  return tess::Player(values[1]).play();
}
