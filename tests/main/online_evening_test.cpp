// Friends play online one battle after the other, each with a whole game of his own, while everything goes
// wrong that can: machines stand still or are slow, lines lose and delay, people leave, come back and are
// sent away. After each battle all have seen the same, and nobody has fallen out for nothing.
//
//   EVENINGS=300      so many; without it one
//   EVENING=17        only that one, with all that happens in it

#include <cstdlib>

#include "engine/core/text.hpp"
#include "main/real_screens.hpp"
#include "online/battle/battle_players.hpp"
#include "online/battle/seen_parts.hpp"
#include "vehicle/body/vehicle_body.hpp"

namespace tess {
namespace {

// A text that is no number counts as 0.
int number(const char* name, int usual) {
  const char* text = std::getenv(name);
  return text ? std::atoi(text) : usual;
}

// Reaches a member that only derived classes may name. The pointer is formed through Log, but it
// applies to any TextLog, so the logs on the screens need not be of this type.
struct Log : TextLog {
  static bool follows(TextLog& log) { return (log.*&Log::at_end)(); }
};

// One player with his own stage, session and line. `act` and `step` are how the evening moves him:
// orders are queued in his tree, and his machine takes them up at its own pace.
struct Friend {
  const std::string name;
  Stage stage{1280, 720, Window::Kind::HEADLESS};
  // Must stay declared before `session`: building the session sets it, and an initialiser that ran
  // later would put it back to null. The session owns the transport.
  BadTransport* line = nullptr;
  // This and the root are references into the stage, which is therefore declared first and
  // outlives them.
  Session& session;
  Root& root;
  int pace = 1;    // steps from one frame to the next
  int still = 0;   // steps that his machine does nothing yet
  int missed = 0;  // steps since the last frame
  bool is_in = false, may_fall_out = false;
  std::string fell_out;  // why, though he should not have

  Friend(const std::string& name, MemoryNetwork& network)
      : name(name), session(add_session(network)), root(stage.add<Root>("Root")) {
    wait_for_workers(stage.tree());
    stage.seconds(5);  // the intro
    root.show_online_lobby();
    session.session_closed.connect(&session, [this] {
      // Leaving counts as a fault only if he was in a room and nothing had happened to excuse it.
      // The flag is cleared in any case, so one closing is reported once.
      if (std::exchange(is_in, false) && !may_fall_out) fell_out = session.notice();
    });
    session.room_changed.connect(&session, [this] {
      // Coming into a room again takes back the excuse; a later loss of the room must have a
      // reason of its own.
      if (!std::exchange(is_in, true)) may_fall_out = false;
    });
  }
  Session& add_session(MemoryNetwork& network) {
    // The raw pointer is kept because the transport itself moves into the session, and the evening
    // still has to spoil and mend the line.
    auto transport = std::make_unique<BadTransport>(network);
    line = transport.get();
    return stage.tree().add_service<Session>(MatchService::NAME,
                                             Session::Means{std::move(transport), {}, free_port()});
  }
  Encounter* battle() const { return dynamic_cast<Encounter*>(root.screen()); }
  // Queued rather than called at once, so it runs as part of his own game; on a machine that
  // stands still it waits.
  void act(const std::function<void()>& what) { stage.tree().add_call(&session, what); }
  void step() {
    ++missed;
    // With still = 3 two steps are skipped and the third goes on, so a value of 1 means that he is
    // back with the next step.
    if (still > 0 && --still > 0) return;
    if (missed < pace) return;
    // The frame covers all steps missed, but at most one second: after a long standstill the rest
    // of the time is lost to him, as on a machine that hung.
    stage.tree().frame(std::min(1.0, std::exchange(missed, 0) * SceneTree::STEP));
  }
};

// Plays battles between several friends in one process and on one held clock. `run` moves time for
// all of them, lets each act by himself and now and then causes trouble; `play_battle` leads them
// from room to results and calls `compare` at calm moments. The first problem ends everything,
// since all loops stop once `problems` has an entry.
class Evening {
 public:
  // The number seeds both this random source and the common one, so an evening can be played again
  // by its number.
  Evening(int number, bool tells) : random_(std::uint64_t(number)), tells_(tells) {
    Random::common() = Random(std::uint64_t(number));
    for (int i = 0; i < 2; ++i)
      vehicles_.push_back(Samples::read(Samples::SAMPLES[std::size_t(random_.whole(0, 2))].id));
    const int count = int(random_.whole(3, 5));
    // The first is the host. From four friends on two share the name Ben, so nothing may depend on
    // names being unique.
    constexpr const char* NAMES[]{"张三", "Anna", "Ben", "Ben", "李四"};
    for (int i = 0; i < count; ++i) friends_.push_back(std::make_unique<Friend>(NAMES[i], network_));
    for (auto& one : friends_) one->pace = int(random_.whole(1, 3));
  }

  void play(int battles) {
    open_room();
    for (int i = 0; i < battles && problems.empty(); ++i) play_battle();
  }
  std::vector<std::string> problems;
  std::vector<std::string> told;
  int battles = 0;

 private:
  Friend& host() { return *friends_[0]; }

  template <class... Args>
  void say(const char* format, const Args&... args) {
    // Each line is kept for the report of a failed evening and printed at once only when a single
    // one was asked for. The time is that of the held clock.
    told.push_back(Text::format("%7.1f ", double(Clock::milliseconds()) / 1000) +
                   Text::format(format, args...));
    if (tells_) std::puts(told.back().c_str()), std::fflush(stdout);
  }
  template <class... Args>
  void blame(const char* format, const Args&... args) {
    problems.push_back(Text::format(format, args...));
    say("!!! %s", problems.back());
  }

  // ---- Time

  void run(double seconds, bool trouble = false) {
    for (int left = int(seconds * SceneTree::STEPS_PER_SECOND); left > 0 && problems.empty(); --left) {
      clock_.advance(SceneTree::STEP);
      for (auto& one : friends_) {
        one->step();
        if (one->fell_out.empty()) continue;
        blame("%s fell out: %s", one->name, std::exchange(one->fell_out, ""));
      }
      // The count goes on from call to call, so the many short runs of `run_until` also add up to
      // a turn every 30 steps.
      if (++steps_ % 30 > 0) continue;
      for (auto& one : friends_)
        if (one->still == 0) live(*one);
      if (trouble && random_.chance(0.12)) make_trouble();
    }
  }
  template <class Until>
  bool run_until(double seconds, bool trouble, const Until& until) {
    for (; seconds > 0 && problems.empty(); seconds -= 0.1) {
      if (until()) return true;
      run(0.1, trouble);
    }
    return until();
  }
  // Brings everybody to a state that can be compared: standstills end with the next step, slow
  // machines get at least every third step, lines are good and keys are up. Trouble stays off and
  // nobody drives while the last messages arrive.
  void calm_down() {
    for (auto& one : friends_) {
      if (one->still > 0) say("%s goes on", one->name);
      one->still = std::min(one->still, 1);
      one->pace = std::min(one->pace, 3);
      one->line->is_bad = false;
      for (const KeyCode key : KEYS) one->stage.key_up(key);
    }
    is_calm_ = true;
    run(4);
    // Somebody may be on his way from one screen to the next.
    run_until(5, false, [this] {
      return std::ranges::all_of(friends_, [](const auto& one) { return bool(one->root.screen()); });
    });
    is_calm_ = false;
  }

  // ---- What each does by himself

  static constexpr KeyCode KEYS[]{KeyCode::W, KeyCode::A, KeyCode::S, KeyCode::D, KeyCode::SPACE};

  void open_room() {
    host().act([this] {
      Friend& he = host();
      // Runs in the host's own frame, so the room is there only after some steps. Seat 3 goes to a
      // computer player.
      he.session.create(
          {{"respawns", random_.whole(0, 1)}, {"seconds", 60}, {"mode", random_.chance(0.25) ? 1 : 0}},
          he.name, PORT, vehicles_);
      he.session.manage(3, Session::SeatChange::COMPUTER, 1);
    });
    run(0.5);
  }

  // One turn of what a player would do, by the state he is in: leave the results, come into the
  // room, get ready, or fight. Chances spread these out, so the friends don't act in step.
  void live(Friend& he) {
    Session& session = he.session;
    const auto press = [&](const char* what) {
      if (he.stage.find(what)) he.stage.click(what);
    };
    // Some read for long, also when their host has closed the room.
    if (reads(he) && (!session.joined() || session.room().phase == RoomPhase::ROOM) && random_.chance(0.15))
      return press("返回原房间");
    if (!session.joined()) {
      // The host doesn't visit himself, and the others wait while they are connecting, still have
      // a battle on the screen or have no room to go to.
      if (&he == &host() || session.connecting() || he.battle() || !host().session.joined()) return;
      if (host().session.room().phase == RoomPhase::ROOM && he.root.screen() && random_.chance(0.5))
        he.act([&] { session.connect_to({.address = "127.0.0.1", .port = PORT}, "", he.name, vehicles_); });
      return;
    }
    Encounter* battle = he.battle();
    if (!battle) {
      const int seat = session.room().seat_of(session.self_id());
      // Ready only when his seat has been synced, and only once.
      if (seat >= 0 && session.room().seats[std::size_t(seat)].synced &&
          !session.room().seats[std::size_t(seat)].ready)
        he.act([&] { session.ready_local(true); });
      return;
    }
    if (random_.chance(0.7)) press("确认出击");
    if (random_.chance(0.3)) press("跳过");
    if (is_calm_ || battle->phase() != Phase::LIVE) return;
    // A key that is pressed stays down until a later turn releases it, so vehicles drive on
    // between turns.
    for (const KeyCode key : KEYS)
      if (random_.chance(0.4)) random_.chance(0.6) ? he.stage.key_down(key) : he.stage.key_up(key);
    constexpr KeyCode ORDERS[]{KeyCode::ENTER, KeyCode::B, KeyCode::U,   KeyCode::G,       KeyCode::X,
                               KeyCode::F,     KeyCode::K, KeyCode::TAB, KeyCode::DIGIT_1, KeyCode::DIGIT_2};
    if (random_.chance(0.1)) he.stage.key(ORDERS[random_.whole(0, int(std::size(ORDERS)) - 1)]);
  }

  // ---- What goes wrong

  void stand_still(Friend& he, double seconds) {
    // A standstill under way is neither prolonged nor cut short.
    if (he.still > 0) return;
    he.still = int(seconds * SceneTree::STEPS_PER_SECOND);
    say("%s stands still for %.1f s", he.name, seconds);
  }
  Friend& anybody() { return *friends_[std::size_t(random_.whole(0, int(friends_.size()) - 1))]; }

  // One of 14 equal draws for a random friend. Draws that don't fit the moment do nothing. Whoever
  // may lose the room through it is excused beforehand, and all of them if it is the host;
  // otherwise the loss would be blamed.
  void make_trouble() {
    Friend& he = anybody();
    const RoomPhase phase = host().session.room().phase;
    const bool fights = phase == RoomPhase::BATTLE || phase == RoomPhase::RESULTS;
    const bool is_host = &he == &host(), acts = he.still == 0 && he.session.joined();
    switch (random_.whole(0, 13)) {
      case 0:
      case 1:
        // In a fight up to 22 seconds, in the room up to 8. Nobody is excused, so these
        // standstills have to be survived.
        return stand_still(he, random_.real(0.5, phase == RoomPhase::ROOM ? 8 : 22));
      case 2:
        if (he.still > 0 || random_.chance(0.7)) return;
        // Long enough that falling out is accepted. Existing excuses stay, as this only adds to
        // them.
        for (auto& one : friends_) one->may_fall_out |= is_host || one.get() == &he;
        return stand_still(he, random_.real(27, 40));
      case 3:
        he.line->is_bad = !he.line->is_bad;
        return say("the line of %s is %s", he.name, he.line->is_bad ? "bad" : "good");
      case 4:
        if (!acts || random_.chance(is_host ? 0.9 : 0.5)) return;
        say("%s leaves", he.name);
        // Set before the order is queued, because the room closes for them when it runs, some
        // steps later.
        for (auto& one : friends_) one->may_fall_out |= is_host || one.get() == &he;
        return he.act([&] { he.session.disconnect_room(); });
      case 5:
        // Nobody is sent away during a battle or its results, nor while the host stands still.
        if (is_host || fights || host().still > 0 || random_.chance(0.7)) return;
        say("%s is sent away", he.name);
        he.may_fall_out = true;
        return host().act([&] { host().session.kick_player(he.session.self_id()); });
      case 6:
      case 7:
        return hurt();
      case 8:
      case 9:
        return shoot();
      case 10:
        if (phase != RoomPhase::ROOM || host().still > 0) return;
        say("other rules");
        return host().act([this] {
          host().session.configure({{"respawns", random_.whole(0, 1)}, {"seconds", 60}});
        });
      case 11:
        return acts ? he.act([&] { he.session.request_seat(int(random_.whole(-1, 5))); }) : void();
      default:
        return acts ? he.act([&] {
          he.session.talk().send_chat(Text::format("%s %d", he.name, steps_), random_.chance(0.3));
        })
                    : void();
    }
  }

  // Picks among the vehicles that members still have, as the host sees them. Null outside a live
  // battle and while the host stands still, when he couldn't carry out the order.
  Vehicle* target() {
    Encounter* battle = host().battle();
    if (!battle || battle->phase() != Phase::LIVE || host().still > 0) return nullptr;
    std::vector<Vehicle*> all;
    for (const auto& member : battle->members())
      if (member.vehicle) all.push_back(member.vehicle.get());
    return all.empty() ? nullptr : all[std::size_t(random_.whole(0, int(all.size()) - 1))];
  }
  void hurt() {
    Vehicle* vehicle = target();
    if (!vehicle || random_.chance(0.5)) return;
    say("vehicle %d is destroyed", vehicle->combat_id);
    // The order runs later, when the vehicle may be gone; the handle tells.
    host().act([vehicle = Handle<Vehicle>(vehicle)] {
      if (!vehicle) return;
      CombatResult crash{.type = CombatResult::Type::COLLISION, .structural_failure = true};
      vehicle->damage.finish(crash);
    });
  }
  void shoot() {
    // Two independent draws; if they hit the same vehicle, nobody shoots.
    Vehicle *vehicle = target(), *by = target();
    if (!vehicle || by == vehicle) return;
    const double caliber = std::array{20.0, 40.0, 90.0}[std::size_t(random_.whole(0, 2))];
    const RoundKind kind =
        std::array{RoundKind::AP, RoundKind::APHE, RoundKind::HEAT}[std::size_t(random_.whole(0, 2))];
    // In the target's own axes: 6 along its x, at a random height and side. The shot flies back
    // along -x, so it meets the vehicle however that stands.
    const Vec3 from(6, random_.real(0, 0.6), random_.real(-1.5, 1.5));
    // Remembered so that `read` can later measure the armour along the same path on each machine.
    rays_.push_back({vehicle->combat_id, from});
    say("vehicle %d is shot at with %.0f mm", vehicle->combat_id, caliber);
    host().act([=, by = Handle<Vehicle>(by), vehicle = Handle<Vehicle>(vehicle)] {
      if (!by || !vehicle) return;
      const Round round =
          Arms::round_profile({.caliber = caliber, .speed = 170, .pierce = 2 * caliber}, kind);
      by->fired.emit({.start = vehicle->world() * from,
                      .velocity = -vehicle->world().basis[0] * round.speed,
                      .shooter = by.get(),
                      .round = round,
                      .gun = by->gunnery.active_gun});
    });
  }

  // ---- One battle

  void play_battle() {
    rays_.clear();
    if (!host().session.joined()) open_room();
    // Makes a condition for `run_until` from a phase of the host's room.
    const auto in = [this](RoomPhase phase) {
      return [this, phase] { return host().session.room().phase == phase; };
    };
    const auto all_in = [this] {
      return std::ranges::all_of(friends_, [](const auto& one) { return one->session.joined(); });
    };
    // Thirty seconds with trouble, then ninety without. It is blamed only if the host still has a
    // room to come into.
    if (!run_until(30, true, all_in) && !run_until(90, false, all_in) && host().session.joined())
      return blame("not all come into the room: %s", standing());
    // Only with four or five friends, so at least three others are left to play.
    if (random_.chance(0.3) && friends_.size() > 3)
      friends_.back()->act([this] { friends_.back()->session.request_seat(OBSERVER_SEAT); });
    run(random_.real(1, 4), true);
    bool begun = false;
    for (int tries = 0; tries < 60 && !begun && problems.empty(); ++tries) {
      if (!host().session.joined()) return say("the room has been closed");
      // Tried once a second, up to 60 times. Trouble stops after 20 tries, so that the rest can
      // succeed.
      host().act([this] {
        if (host().session.start_problem().empty()) host().session.start_match();
      });
      run(1, tries < 20);
      begun = host().session.room().phase != RoomPhase::ROOM;
    }
    // No match is told but not blamed, and it doesn't count as a battle.
    if (!begun) return say("no match: %s", host().session.start_problem());
    ++battles;
    for (auto& one : friends_)
      if (one->session.room().is_observer(one->session.self_id()) && random_.chance(0.5)) one->pace = 40;
    say("a match begins");
    run_until(200, true, [&] { return host().session.room().phase != RoomPhase::LOADING; });
    const auto is_over = [this] { return !host().session.joined(); };
    // Asked before the phase, because without a room the host has no phase worth reading.
    if (is_over()) return part();
    // Loading was given up and they are back in the room, which is allowed if all agree on it.
    if (in(RoomPhase::ROOM)()) {
      say("given up: %s", host().session.notice());
      calm_down();
      return compare();
    }
    if (!in(RoomPhase::BATTLE)()) return blame("the match does not load: %s", standing());
    run_until(90, true,
              [&] { return is_over() || (host().battle() && host().battle()->phase() >= Phase::LIVE); });
    run_until(random_.real(5, 50), true, in(RoomPhase::RESULTS));
    // Half of the battles are compared while they are still being fought, the rest only at the
    // end.
    if (random_.chance(0.5)) {
      say("they look at each other");
      calm_down();
      compare();
      run_until(random_.real(2, 20), true, in(RoomPhase::RESULTS));
    }
    if (is_over()) return part();
    if (Encounter* battle = host().battle(); battle && battle->phase() == Phase::LIVE) {
      say("time is up");
      // The limit is set to the time already played, so the battle ends by its own rules and the
      // results come in the usual way.
      battle->rules.kind.time_limit = battle->rules.elapsed;
    }
    if (!run_until(40, false, in(RoomPhase::RESULTS))) return blame("it does not end: %s", standing());
    say("results");
    if (random_.chance(0.3)) run(random_.real(1, 8), true);
    if (is_over()) return part();
    calm_down();
    compare();
    if (random_.chance(0.4)) stand_still(*friends_.back(), random_.real(1, 14));
    run(random_.real(0, 5));
    for (auto& one : friends_)
      if (one->still == 0 && (one == friends_[0] || random_.chance(0.2)) && one->stage.find("返回原房间"))
        one->stage.click("返回原房间");
    run(random_.real(0.1, 3));
    if (!run_until(10, false, in(RoomPhase::ROOM))) return blame("nobody returns: %s", standing());
    calm_down();
    compare();
    // After 20 more seconds an old notice must have gone from the screens.
    if (random_.chance(0.2)) {
      run(20);
      for (const auto& one : friends_)
        if (one->session.joined() && one->session.has_news())
          blame("%s still reads “%s”", one->name, one->session.notice());
    }
  }
  // The host has closed the room.
  void part() {
    say("the room is closed");
    calm_down();
    // Only those who read results have to press something; the others are expected in the list of
    // rooms by themselves.
    for (auto& one : friends_)
      if (reads(*one)) one->stage.click("返回原房间");
    run(2);
    for (const auto& one : friends_)
      if (one->session.joined() || !one->stage.find("房间大厅"))
        blame("%s does not see the rooms: %s", one->name, standing());
  }

  // ---- What they see

  std::string standing() {
    std::string all;
    for (const auto& one : friends_) {
      const Encounter* battle = one->battle();
      all += Text::format("[%s: %s, room phase %d, %s, still %d, “%s”] ", one->name,
                          one->session.joined() ? "in" : "out", int(one->session.room().phase),
                          battle ? Text::format("battle phase %d", int(battle->phase())) : "no battle",
                          one->still, one->session.notice());
    }
    return all;
  }

  // What can be read of a battle.
  std::vector<std::string> read(const Encounter& battle) {
    std::vector<std::string> lines;
    for (const auto& member : battle.members()) {
      const BattleMessages::Score score = BattleMessages::score_of(member);
      std::string line =
          Text::format("%s: kills %d, deaths %d, assists %d, shots %d, hits %d, left %d, slots", member.name,
                       score.tally.kills, score.tally.deaths, score.tally.assists, score.tally.shots,
                       score.tally.hits, int(score.tally.left));
      for (const auto slot : score.slots) line += Text::format(" %d", int(slot));
      lines.push_back(line + (member.vehicle ? " drives" : " has none"));
    }
    for (const Fleet::Item& item : battle.fleet.items()) {
      if (!item.vehicle) continue;
      Vehicle& vehicle = *item.vehicle;
      std::string line =
          Text::format("vehicle %d “%s”", vehicle.combat_id, WRECK_REASONS[vehicle.damage.reason]);
      line += seen_parts(vehicle);
      for (const TurretFrame& turret : vehicle.body.turrets()) line += turret.thrown ? " turret off" : "";
      for (const Ray& ray : rays_) {
        // The rays of this battle through this vehicle: the thickness left on the path shows
        // whether both machines have the same holes in the armour.
        if (ray.vehicle != vehicle.combat_id) continue;
        double thickness = 0;
        for (const PathLayer& layer :
             vehicle.armor.path(vehicle.world() * ray.from, -vehicle.world().basis[0], 5))
          thickness += layer.thickness;
        line += Text::format(" %.0f mm", thickness);
      }
      lines.push_back(line);
    }
    // The result is read only when the battle is finished.
    if (battle.phase() == Phase::FINISHED)
      lines.push_back(
          Text::format("winner %d, %s", battle.rules.result->winner, battle.rules.result->reason));
    return lines;
  }

  // What everybody may read, the last lines.
  static std::vector<std::string> written(const Friend& one, std::size_t most = 6) {
    std::vector<std::string> lines;
    for (const ChatLine& line : one.session.talk().chat_history())
      if (!line.team) lines.push_back(line.name + ": " + line.text);
    if (lines.size() > most) lines.erase(lines.begin(), lines.end() - std::ptrdiff_t(most));
    return lines;
  }
  // A player of a running battle can do something, or knows for what he waits.
  static bool goes_on(const Friend& one) {
    const Encounter& battle = *one.battle();
    const auto& player = battle.player();
    // Nothing is asked of him if no battle runs, he has a vehicle, his next one is chosen or he
    // belongs to no team. Otherwise one of the texts below must be on his screen.
    if (battle.phase() != Phase::LIVE || player.vehicle || player.next_slot >= 0 || player.team < 0)
      return true;
    for (const char* text : {"确认出击", "跳过", "阵亡观战 · 3v3 团队战", "阵亡观战 · 四人混战"})
      if (one.stage.find(text)) return true;
    return false;
  }
  // He still has the results of a finished battle before him.
  static bool reads(const Friend& one) { return one.battle() && one.battle()->phase() == Phase::FINISHED; }
  static bool drives(const Encounter& battle, int vehicle) {
    return std::ranges::any_of(battle.members(),
                               [&](const auto& one) { return one.vehicle && one.combat_id == vehicle; });
  }
  // Holds each friend against the host, whose view decides. Outside the room only the screen is
  // checked; inside it phase, chat and, if both have a battle, its whole state. It needs calm, or
  // messages on their way would look like errors.
  void compare() {
    if (!problems.empty()) return;
    Friend& he = host();
    for (auto& one : friends_) {
      if (!one->session.joined()) {
        if (one->battle() && !reads(*one)) blame("%s stays in a battle that is none of his", one->name);
        continue;
      }
      if (!(one->session.room().phase == he.session.room().phase))
        blame("%s believes in another phase: %s", one->name, standing());
      // While the results are shown, a friend may already be back in the room and so have no
      // battle.
      const bool returned = he.session.room().phase == RoomPhase::RESULTS && !one->battle();
      if (bool(one->battle()) != bool(he.battle()) && !returned && !reads(*one))
        blame("%s sees another screen: %s", one->name, standing());
      for (TextLog* log : one->stage.tree().top().below<TextLog>())
        if (log->visible_in_tree() && !Log::follows(*log)) blame("%s does not see the last line", one->name);
      // As many lines as he has himself: one who came late and knows four lines is held against
      // the host's last four.
      if (written(*one) != written(he, written(*one).size())) blame("%s reads other lines", one->name);
      if (!one->battle() && !one->stage.find("房间聊天"))
        blame("%s does not see the room: %s", one->name, standing());
      if (!one->battle() || !he.battle()) continue;
      if (one->battle()->phase() != he.battle()->phase())
        blame("%s is in another phase of the battle: %s", one->name, standing());
      if (!goes_on(*one)) blame("%s can do nothing", one->name);
      std::vector<std::string> here = read(*one->battle()), there = read(*he.battle());
      // Differences get ten tenths of a second to settle. Time passes meanwhile, so either battle
      // may end and has to be looked up again before it is read.
      for (int i = 0; i < 10 && here != there; ++i) {  // somebody may just have fired
        run(0.1);
        if (!one->battle() || !he.battle()) return;
        here = read(*one->battle());
        there = read(*he.battle());
      }
      if (here != there) blame("%s sees another battle", one->name);
      for (std::size_t i = 0; i < std::max(here.size(), there.size()); ++i) {
        const std::string a = i < here.size() ? here[i] : "", b = i < there.size() ? there[i] : "";
        if (a != b) say("  he   %s\n  host %s", a, b);
      }
      if (one->battle()->phase() == Phase::LIVE && one->stage.find("等待参战者与车辆状态…"))
        blame("%s reads that the host is silent", one->name);
      for (const Fleet::Item& item : he.battle()->fleet.items()) {
        // Places are compared only for vehicles that both have and that hardly move on the host; a
        // moving one is shown late by its nature.
        const Fleet::Item* copy = one->battle()->fleet.find(item.id);
        if (!copy || !copy->vehicle || !item.vehicle || length(item.vehicle->linear_velocity()) > 0.3)
          continue;
        const double off = distance(copy->vehicle->world_position(), item.vehicle->world_position());
        // Within 0.3, except in a finished battle for a vehicle that nobody drives any more: there
        // 99 lets practically everything pass.
        if (off > (one->battle()->phase() == Phase::FINISHED && !he.battle()->members().empty() &&
                           !drives(*he.battle(), item.id)
                       ? 99
                       : 0.3))
          blame("%s sees vehicle %d %.1f m off", one->name, item.id, off);
      }
    }
  }

  static constexpr int PORT = 27180;
  struct Ray {
    int vehicle;
    Vec3 from;
  };
  Random random_;
  const bool tells_;
  UserFolder folder_;
  HeldClock clock_;
  MemoryNetwork network_;
  Session::Vehicles vehicles_;
  // Declared after the folder, the clock and the network, so the friends are gone before what they
  // use.
  std::vector<std::unique_ptr<Friend>> friends_;
  std::vector<Ray> rays_;
  int steps_ = 0;
  bool is_calm_ = false;
};

TEST(OnlineEvening, EverybodySeesTheSameWhateverGoesWrong) {
  const RealScreens screens;
  Screens::thumbnails = nullptr;
  // Replaces the factory after the real screens are in place. All friends share it, so the session
  // is taken from the tree that is running at that moment. Without a plan there is no screen.
  Screens::online_battle = [](const Dict& manifest) -> std::unique_ptr<FieldScreen> {
    Session& session = *SceneTree::current()->service<Session>(MatchService::NAME);
    const EncounterPlanRef plan = OnlineBattle::make_plan(manifest, session);
    return plan ? std::make_unique<Battle>(plan, session) : nullptr;
  };
  const int only = number("EVENING", 0), first = number("FIRST", 1), count = number("EVENINGS", 1);
  int bad = 0, battles = 0;
  // EVENING=17 plays just number 17; FIRST=5 with EVENINGS=3 plays 5, 6 and 7.
  for (int i = only ? only : first; i < (only ? only + 1 : first + count); ++i) {
    Evening evening(i, only > 0);
    evening.play(number("BATTLES", 2));
    battles += evening.battles;
    if (count > 1) std::printf("%d: %d battles, %d bad\n", i, battles, bad), std::fflush(stdout);
    if (evening.problems.empty()) continue;
    ++bad;
    std::printf("evening %d\n", i);
    for (const std::string& line : evening.told) std::puts(line.c_str());
    ADD_FAILURE() << "evening " << i << ": " << evening.problems.front();
    std::fflush(stdout);
  }
  std::printf("%d evenings, %d battles, %d bad\n", only ? 1 : count, battles, bad);
}

}  // namespace
}  // namespace tess
