// Three games on this machine meet in a room and fight a match, each in a process of its own:
// a host, a guest whose line loses and delays, and somebody who only watches. They press what
// players press. For whoever works on online play.

#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdio>
#include <deque>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

#include "battle/encounter.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/ui/stage.hpp"
#include "main/root.hpp"
#include "maps/battle_maps.hpp"
#include "online/battle/seen_parts.hpp"
#include "online/room/session.hpp"
#include "support/bad_line.hpp"
#include "support/user_folder.hpp"
#include "vehicle/model/running/running_side.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

constexpr const char* HELP =
    R"(party --minutes=2                  from the main menu into a battle and back to the room
party --map=city                   on another map than usual
party --end=host --when=battle     that game is killed there; what do the others see?
party --close=host --when=battle   its window is closed there
party --public                     they meet in the list of the room server in assets/game.cfg; the host
                                   takes the room off it for a while, and nobody has to leave
party --hiccups --pictures=FOLDER  the watcher loads slowly, the guest is shot full of holes (everybody
                                   takes a picture of them from near), and his machine and the host's
                                   stand still for a while

`when` is room, loading, battle or results. Afterwards it compares what each of them has seen:
where vehicles were, how evenly they moved from frame to frame, and what became of them.
)";

constexpr int INTRO_SECONDS = 6;
constexpr const char* PASSWORD = "1234";
constexpr const char* ROLES[] = {"host", "guest", "watcher"};
constexpr int PICTURE_FRAMES = 300;
constexpr double NOTE_SECONDS = 0.1;  // between two notes of where everybody is
constexpr int LATE_FRAME = 120;       // ms from one frame to the next
constexpr double CATCHING_UP = 0.5;   // s
constexpr double HIDDEN_SECONDS = 25, LISTING_SECONDS = 3;
constexpr double SHOT_SECONDS = 12;  // of battle in which the guest is shot at
constexpr int MEETING = 3;           // s until he is brought to the host

int number(const char* name, int usual) {
  const auto text = RunFacts::argument_value(name);
  return text ? int(Text::to_whole(*text).value_or(usual)) : usual;
}
int minutes() {
  return number("--minutes", 2);
}
bool wants_pictures() {
  return !RunFacts::argument_value("--pictures").value_or("").empty();
}
bool is_public() {
  return RunFacts::has_argument("--public");
}
int port() {
  return number("--port", 27341);
}

// Somebody does not see what he should.
struct Stuck : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// His window is closed.
struct Closed {};
volatile std::sig_atomic_t is_closed = 0;

// ---- One of the three

class Game {
 public:
  Game(const std::string& role, const std::string& notes) : role_(role), notes_(notes) {
    session_.status_changed.connect(&session_, [this] { say("“" + session_.notice() + "”"); });
  }

  // From the main menu into a battle and back to the room.
  void play() {
    for (int i = 0; i < INTRO_SECONDS * 60; ++i) frame();
    press("多人对战");
    if (role_ == "host")
      open_room();
    else
      join_room();
    mark("room");
    if (role_ == "watcher")
      press("加入观察");
    else
      press("准备");
    if (role_ == "host") {
      for (int i = 0; i < 1200 && session_.room().summary().players < 3; ++i) frame();
      if (is_public()) hide_room();
      press("开始战斗");
    }
    reach(Phase::LOAD, 60);
    mark("loading");
    if (role_ != "watcher") {
      reach(Phase::SELECT, 180);
      press("确认出击");
    }
    reach(Phase::LIVE, 180);
    mark("battle");
    fight();
    reach(Phase::FINISHED, 30);
    mark("results");
    note_scores();
    note_damage();
    for (int i = 0; i < (role_ == "host" ? 180 : 360); ++i) frame();  // the others read on without him
    press("返回原房间");
    if (!wait_for(role_ == "host" ? "关闭房间" : "离开房间", 30)) throw Stuck("does not come back");
  }

  // Whatever has become of it, he must stand before the rooms or in one, and know why.
  bool ends_well() {
    constexpr double GUEST = 5, HOST = 8, LAST = 40;  // s; the host goes last
    const double least = role_ == "host" ? HOST : GUEST, most = role_ == "host" ? LAST : GUEST;
    for (double time = 0; time < least || (time < most && session_.summary().players > 1);
         time += SceneTree::STEP)
      frame();
    say(Text::format("stands %s, “%s”",
                     battle()            ? "in the battle"
                     : session_.joined() ? "in the room"
                                         : "outside",
                     session_.notice()));
    return !battle() && stage_.find(session_.joined() ? "房间聊天" : "房间大厅");
  }
  void close() { session_.say_goodbye(); }
  void say(const std::string& text) {
    std::printf("%7.1f  %-8s %s\n", double(Clock::milliseconds()) / 1000, role_.c_str(), text.c_str());
    std::fflush(stdout);
  }

 private:
  using Phase = Encounter::Phase;

  // ---- Time goes as for a player

  void frame() {
    if (is_closed) throw Closed();
    const std::int64_t begin = Clock::milliseconds();
    stage_.frames();
    const double took = double(Clock::milliseconds() - begin) / 1000;
    if (took > 0.5) say(Text::format("a frame of %.1f s", took));
    late_ = begin - std::exchange(began_, begin) > LATE_FRAME ? CATCHING_UP : late_ - SceneTree::STEP;
    const bool slow = role_ == "watcher" && RunFacts::has_argument("--hiccups");
    if (slow && battle() && battle()->phase() == Phase::LOAD)
      std::this_thread::sleep_for(std::chrono::milliseconds(800));
    if (line_) line_->carry();
    note_places();
    note_motion();
    next_ += std::chrono::microseconds(16'667);
    const auto now = std::chrono::steady_clock::now();
    if (next_ < now - std::chrono::milliseconds(100)) next_ = now;
    std::this_thread::sleep_until(next_);
  }
  bool wait_for(std::string_view what, double seconds = 20) {
    for (double left = seconds; left > 0 && !stage_.find(what); left -= SceneTree::STEP) frame();
    return stage_.find(what);
  }
  void press(std::string_view what) {
    if (!wait_for(what)) throw Stuck(Text::format("does not see %s", what));
    for (int i = 0; i < 1200; ++i) {  // until it can be pressed
      const auto* button = dynamic_cast<Button*>(stage_.find(what));
      if (!button || !button->disabled()) break;
      frame();
    }
    if (stage_.find(what)) stage_.click(what);
    frame();
  }
  void type(std::string_view field, std::string_view text) {
    press(field);
    stage_.key(KeyCode::A, true);
    stage_.type(text);
  }

  Encounter* battle() const { return dynamic_cast<Encounter*>(root_.screen()); }
  void reach(Phase phase, double seconds) {
    for (double left = seconds; left > 0; left -= SceneTree::STEP) {
      if (battle() && battle()->phase() >= phase) return;
      if (!battle() && phase > Phase::LOAD) throw Stuck("is out of the battle");
      frame();
    }
    throw Stuck(Text::format("does not get to phase %d", int(phase)));
  }

  // ---- What he does

  void open_room() {
    press("创建房间");
    type("房间名称", "夜战");
    type("房间密码（可选）", PASSWORD);
    type("监听 UDP 端口", std::to_string(port()));
    type("单局分钟数", std::to_string(minutes()));
    const auto map =
        std::ranges::find(BattleMaps::MAPS, RunFacts::argument_value("--map").value_or(RoomRules().map),
                          &BattleMaps::Entry::id);
    if (map == BattleMaps::MAPS.end()) throw Stuck("does not know that map");
    dynamic_cast<OptionPicker&>(*stage_.find("RoomMap")).menu().choose(int(map - BattleMaps::MAPS.begin()));
    if (is_public()) press("公开房间");
    press("创建并进入");
    for (const int seat : {2, 3}) session_.manage(seat, Session::SeatChange::COMPUTER, 1);
  }

  // Nobody finds it then, and nobody has to leave.
  void hide_room() {
    for (const double seconds : {HIDDEN_SECONDS, LISTING_SECONDS}) {
      press("房间设置");
      press("公开房间");
      press("应用房间规则");
      for (double left = seconds; left > 0; left -= SceneTree::STEP) frame();
      say(Text::format("%s, %d players", session_.room().is_listed ? "listed" : "not listed",
                       session_.room().summary().players));
    }
  }

  void join_room() {
    if (is_public()) return join_public_room();
    if (role_ == "guest") line_.emplace(port());
    const int entrance = line_ ? line_->port() : port();
    for (const char* password : {"4321", PASSWORD}) {
      press("直接连接");
      type("IP、主机名或分享信息", Text::format("127.0.0.1:%d", entrance));
      type("房间密码（可选）", password);
      press("连接");
      for (int i = 0; i < 900 && session_.connecting(); ++i) frame();
    }
  }

  void join_public_room() {
    press("公开房间");  // the list; they see each other on the local network, too
    press("夜战");
    press("加入房间");
    type("房间密码", PASSWORD);
    press("加入房间");
    for (int i = 0; i < 900 && session_.connecting(); ++i) frame();
  }

  // Drives about and shoots; the host ends the guest's first vehicle after half of the time.
  void fight() {
    if (draw_) look_closely();
    for (int count = 0; battle() && battle()->phase() == Phase::LIVE; ++count) {
      frame();
      if (count % PICTURE_FRAMES == 0) take_picture();
      if (draw_ && !has_looked_ && battle() && battle()->rules.elapsed > SHOT_SECONDS) look_at_guest();
      if (role_ == "host" && RunFacts::has_argument("--hiccups") && count % 60 == 0 && battle() &&
          battle()->rules.elapsed < SHOT_SECONDS - 1)
        shoot_guest(count);
      if (role_ == "host" && draw_ && count == MEETING * 60) fetch_guest();
      if (role_ == "watcher") continue;
      if (count % 600 == 0) stage_.key_down(KeyCode::W);
      if (count % 600 == 300) stage_.key_down(role_ == "host" ? KeyCode::A : KeyCode::D);
      if (count % 600 == 420) stage_.key_up(role_ == "host" ? KeyCode::A : KeyCode::D);
      if (count % 240 == 0) stage_.key(KeyCode::SPACE);
      if (battle() && role_ == "host" && !has_ended_ && battle()->rules.elapsed > minutes() * 30) end_guest();
      if (count % 60 == 0 && stage_.find("确认出击")) stage_.click("确认出击");
    }
  }
  // To where the host has begun, so that all look at the same ground from near.
  void fetch_guest() {
    const Fleet::Item* own = battle()->fleet.item_of(*battle()->player().vehicle);
    for (const auto& member : battle()->members()) {
      if (member.peer <= PeerTransport::HOST || !member.vehicle) continue;
      member.vehicle->set_world({rotation(UP, own->yaw), own->origin + UP * 0.3});
      member.vehicle->halt_motion();
    }
  }
  // From beside his vehicle, into its side.
  void shoot_guest(int seed) {
    const GunProfile gun{.caliber = 20, .speed = 170, .pierce = 70};
    const Round round = Arms::round_profile(gun, RoundKind::AP);
    Vehicle* by = battle()->player().vehicle.get();
    for (const auto& member : battle()->members()) {
      if (member.peer <= PeerTransport::HOST || !member.vehicle || !by) continue;
      const Transform& place = member.vehicle->world();
      const Vec3 aim = place * Vec3(0, 0.2, 0.003 * seed - 1);
      by->fired.emit({.start = aim + place.basis[0] * 6.0,
                      .velocity = -place.basis[0] * round.speed,
                      .shooter = by,
                      .round = round,
                      .gun = by->gunnery.active_gun});
    }
  }
  // The guest's vehicle, for everybody from the same places: its side from so near that one sees its holes
  // and so that one sees how it stands on the ground, and what it leaves behind there.
  void look_at_guest() {
    constexpr int SIDE = 0, BACK = 2;  // axes
    has_looked_ = true;
    for (const auto& member : battle()->members()) {
      if (member.peer <= PeerTransport::HOST || !member.vehicle) continue;
      battle()->photo.enter();
      for (const auto& [from, axis] :
           {std::pair(Vec3(4.5, 0.9, 0), SIDE), {Vec3(6.5, 1.5, 0), SIDE}, {Vec3(1, 4, 13), BACK}}) {
        const Transform& place = member.vehicle->drawn_world();
        const Vec3 off = place.basis[axis];
        battle()->camera().start_observer_flight(place * from, std::atan2(off.x, off.z), 0.15, false, true);
        take_picture();
      }
      battle()->photo.leave();
      if (Vehicle* own = battle()->player().vehicle.get())
        battle()->camera().follow(*own, own->camera_length());
    }
  }
  void end_guest() {
    has_ended_ = true;
    for (const auto& member : battle()->members()) {
      if (member.peer <= PeerTransport::HOST || !member.vehicle) continue;
      CombatResult crash{.type = CombatResult::Type::COLLISION, .structural_failure = true};
      member.vehicle->damage.finish(crash);
      say("ends the vehicle of " + member.name);
    }
  }

  // ---- Notes

  void mark(const char* place) {
    say(Text::format("— %s", place));
    notes_ << "at " << place << std::endl;
  }
  void note_places() {
    const Encounter* now = battle();
    if (!now || now->phase() != Phase::LIVE) return;
    const bool is_due = now->rules.elapsed >= noted_ + NOTE_SECONDS;
    if (is_due || role_ == "host") note_wheels();
    if (!is_due) return;
    noted_ = now->rules.elapsed;
    if (role_ != "host" && late_ > 0) return;  // his own machine stood still: he sees it in a moment
    for (const Fleet::Item& item : now->fleet.items()) {
      if (!item.vehicle) continue;
      const Vec3 at = item.vehicle->world_position();
      notes_ << "place " << item.vehicle->combat_id << ' ' << noted_ << ' ' << at.x << ' ' << at.y << ' '
             << at.z << '\n';
    }
  }
  // How high they stand. The host tells of each frame, since the ground is another after a few decimetres.
  void note_wheels() {
    for (const Fleet::Item& item : battle()->fleet.items()) {
      if (!item.vehicle || item.vehicle->wrecked()) continue;
      const Vehicle& vehicle = *item.vehicle;
      const Vec3 at = vehicle.world_position();
      notes_ << "wheels " << vehicle.combat_id << ' ' << battle()->rules.elapsed << ' ' << at.x << ' ' << at.y
             << ' ' << at.z;
      if (vehicle.road)
        for (const RoadMotion::Wheel& wheel : vehicle.road->wheels)
          notes_ << ' ' << (vehicle.world() * (wheel.anchor - UP * wheel.extension)).y;
      else
        for (const RunningSide* side : vehicle.model.running_sides)
          for (const Node3D* wheel : side->wheels) notes_ << ' ' << wheel->world_position().y;
      notes_ << '\n';
    }
  }
  // Of vehicles that drive at a steady speed: by how much a frame shows them faster or slower than the
  // host says they are.
  void note_motion() {
    constexpr double SLOWEST = 3, STEADY = 0.03;  // m/s; share in half a second
    if (!battle() || battle()->phase() != Phase::LIVE) return steps_.clear();
    for (const auto& member : battle()->members()) {
      if (!member.vehicle) continue;
      Step& last = steps_[member.combat_id];
      const Vec3 at = member.vehicle->drawn_world().origin;
      const double speed = length(member.vehicle->linear_velocity()), moved = distance(at, last.at);
      last.at = at;
      last.speeds.push_back(speed);
      if (last.speeds.size() <= 30) continue;
      last.speeds.pop_front();
      const auto [least, most] = std::ranges::minmax(last.speeds);
      if (least > SLOWEST && most - least < STEADY * least)
        notes_ << "pace " << moved / SceneTree::STEP / speed << '\n';
    }
  }
  void note_scores() {
    for (const auto& member : battle()->members())
      notes_ << "score " << member.number << ' ' << member.kills << ' ' << member.deaths << ' '
             << member.assists << ' ' << member.sorties << '\n';
    notes_.flush();
  }

  // A player at the list of his vehicle's parts, who only watches at the guest.
  void look_closely() {
    for (const char* button : {"展开车辆损伤详情", "部件"})
      if (stage_.find(button)) stage_.click(button);
    if (role_ != "watcher") return;
    for (int i = 0; i < 2; ++i) stage_.key(KeyCode::COMMA);
    stage_.key_down(KeyCode::D);  // around to his side
    for (int i = 0; i < 80; ++i) frame();
    stage_.key_up(KeyCode::D);
  }
  // What an engineer reads of each vehicle, and whether its armour is pierced.
  void note_damage() {
    for (const Fleet::Item& item : battle()->fleet.items()) {
      if (!item.vehicle) continue;
      notes_ << "damage " << item.vehicle->combat_id << ' ' << WRECK_REASONS[item.vehicle->damage.reason]
             << seen_parts(*item.vehicle) << '\n';
    }
    notes_.flush();
  }
  // Nothing is drawn in between: that takes long without a graphics card.
  void take_picture() {
    if (!draw_) return;
    stage_.tree().stages.draw = draw_;
    stage_.frames();
    stage_.save(Text::format("%s/%s-%03d.png", *RunFacts::argument_value("--pictures"), role_, ++pictures_));
    stage_.tree().stages.draw = idle_;
  }

  const std::string role_;
  std::ofstream notes_;
  int pictures_ = 0;
  const UserFolder folder_;
  Stage stage_{1280, 720, wants_pictures() ? Window::Kind::OFFSCREEN : Window::Kind::HEADLESS};
  // Maps build what is to be seen only for who draws, even if that is nothing yet.
  const std::function<void()> idle_ = wants_pictures() ? std::function<void()>([] {}) : nullptr;
  const std::function<void()> draw_ = std::exchange(stage_.tree().stages.draw, idle_);
  Session& session_ = stage_.tree().add_service<Session>(MatchService::NAME);
  Root& root_ = stage_.add<Root>("Root");
  std::optional<BadLine> line_;
  std::chrono::steady_clock::time_point next_ = std::chrono::steady_clock::now();
  struct Step {
    Vec3 at{0.0};
    std::deque<double> speeds;  // m/s, of the last frames
  };
  std::map<int, Step> steps_;  // by combat id
  double noted_ = -1;
  std::int64_t began_ = Clock::milliseconds();  // the last frame
  double late_ = 0;                             // s until he has caught up with the others
  bool has_ended_ = false, has_looked_ = false;
};

// ---- What they have seen

struct Notes {
  struct Place {
    double time;
    Vec3 at;
    std::vector<double> wheels;  // m, their heights
  };
  std::map<int, std::vector<Place>> places, stands;  // by vehicle
  std::vector<std::string> scores, damage;
  std::vector<double> paces;  // 1 is as fast as the host's

  explicit Notes(const std::string& file) {
    std::ifstream notes(file);
    for (std::string line; std::getline(notes, line);) {
      std::istringstream words(line);
      std::string kind;
      words >> kind;
      if (kind == "score") scores.push_back(line);
      if (kind == "damage") damage.push_back(line);
      if (kind == "pace") words >> paces.emplace_back();
      if (kind != "place" && kind != "wheels") continue;
      int vehicle;
      Place place;
      words >> vehicle >> place.time >> place.at.x >> place.at.y >> place.at.z;
      for (double height; words >> height;) place.wheels.push_back(height);
      (kind == "place" ? places : stands)[vehicle].push_back(place);
    }
    std::ranges::sort(paces);
  }

  // 0: the slowest, 1: the fastest.
  double pace(double share) const {
    return paces.empty() ? NOT_A_NUMBER : paces[std::size_t(share * double(paces.size() - 1))];
  }

  // How far a vehicle is from where it has been here within the last moments: others see it later. So they
  // also see it drive on for a moment after it has struck a wall.
  double off(const std::vector<Place>& path, const Place& seen) const {
    constexpr double NEWS = 0.15;    // s
    constexpr double BRAKES = 1;     // m/s from one note to the next
    double least = INF, struck = 0;  // m/s
    std::optional<Vec3> before;
    for (std::size_t i = 1; i < path.size(); ++i) {
      if (path[i].time < seen.time - LATEST || path[i - 1].time > seen.time + AHEAD) continue;
      const Vec3 way = path[i].at - path[i - 1].at, to = seen.at - path[i - 1].at;
      const double share = dot(way, way) > 0 ? clamp(dot(to, way) / dot(way, way), 0, 1) : 0;
      least = std::min(least, distance(seen.at, path[i - 1].at + way * share));
      const Vec3 speed = way / std::max(0.001, path[i].time - path[i - 1].time);
      struck = std::max(struck, distance(speed, std::exchange(before, speed).value_or(speed)) - BRAKES);
    }
    return std::max(0.0, least - struck * NEWS);
  }

  // By how much each wheel is higher or lower than it was here at the same place; nothing if the vehicle
  // has not been there.
  std::vector<double> lifts(int vehicle, const Place& seen) const {
    constexpr double SAME_PLACE = 0.05;  // m
    const auto found = stands.find(vehicle);
    if (found == stands.end()) return {};
    const std::vector<Place>& path = found->second;
    double least = SAME_PLACE;
    std::vector<double> lifts;
    auto next = std::ranges::lower_bound(path, seen.time - LATEST, {}, &Place::time);
    for (; next != path.end() && next->time < seen.time + AHEAD; ++next) {
      if (next == path.begin() || next->wheels.size() != seen.wheels.size()) continue;
      const Place &from = next[-1], &to = *next;
      const Vec3 way = to.at - from.at;
      const double share = dot(way, way) > 0 ? clamp(dot(seen.at - from.at, way) / dot(way, way), 0, 1) : 0;
      const double away = distance(seen.at, from.at + way * share);
      if (away > least || from.wheels.size() != to.wheels.size()) continue;
      least = away;
      lifts.clear();
      for (std::size_t i = 0; i < to.wheels.size(); ++i)
        lifts.push_back(seen.wheels[i] - lerp(from.wheels[i], to.wheels[i], share));
    }
    return lifts;
  }

 private:
  static constexpr double LATEST = 0.7, AHEAD = 0.2;  // s
};

// How wheels stand on the ground at somebody who only copies what the host simulates.
void tell_wheels(const char* role, const Notes& notes, const Notes& host) {
  std::vector<double> off;  // m
  for (const auto& [vehicle, seen] : notes.stands)
    for (const Notes::Place& place : seen)
      for (const double lift : host.lifts(vehicle, place)) off.push_back(std::abs(lift));
  if (off.empty()) return;
  std::ranges::sort(off);
  const auto within = std::ranges::lower_bound(off, 0.02) - off.begin();
  std::printf("%s: of %zu wheels %.1f %% within 2 cm of the host's; half of all within %.1f mm\n", role,
              off.size(), 100.0 * double(within) / double(off.size()), 1000 * off[off.size() / 2]);
}

bool compare(const std::string& folder) {
  const Notes host(folder + "/host");
  bool good = !host.scores.empty();
  for (const char* role : {"guest", "watcher"}) {
    const Notes notes(folder + "/" + role);
    double farthest = 0;
    int count = 0, far = 0;
    for (const auto& [vehicle, seen] : notes.places) {
      const auto path = host.places.find(vehicle);
      if (path == host.places.end()) continue;
      for (const Notes::Place& place : seen) {
        const double off = host.off(path->second, place);
        if (std::isinf(off)) continue;
        ++count;
        far += off > 0.5;
        farthest = std::max(farthest, off);
      }
    }
    const bool same = notes.scores == host.scores, looks_same = notes.damage == host.damage;
    std::printf("%s: %d places, at most %.2f m off, %d of them more than 0.5 m; scores %s, damage %s\n", role,
                count, farthest, far, same ? "the same" : "DIFFER", looks_same ? "the same" : "DIFFERS");
    tell_wheels(role, notes, host);
    for (std::size_t i = 0; !looks_same && i < std::min(notes.damage.size(), host.damage.size()); ++i)
      if (notes.damage[i] != host.damage[i])
        std::printf("  here %s\n  host %s\n", notes.damage[i].c_str(), host.damage[i].c_str());
    // Whoever has stood still needs a moment to catch up.
    const int allowed = RunFacts::has_argument("--hiccups") ? count / 50 : 0;
    good = good && same && looks_same && !notes.stands.empty() && far <= allowed;
  }
  std::printf("In nine of ten frames vehicles move at so much of their speed:\n");
  for (const char* role : ROLES) {
    const Notes notes(folder + "/" + role);
    std::printf("  %-8s %.2f … %.2f, in all %.2f … %.2f\n", role, notes.pace(0.05), notes.pace(0.95),
                notes.pace(0), notes.pace(1));
  }
  for (const std::string& line : host.scores) std::printf("  %s\n", line.c_str());
  return good;
}

// ---- All three

bool has_reached(const std::string& notes, const std::string& place) {
  std::ifstream file(notes);
  for (std::string line; std::getline(file, line);)
    if (line == "at " + place) return true;
  return false;
}

void wait_for(const std::string& notes, const std::string& place) {
  constexpr int LONGEST = 300, A_SECOND = 20;
  for (int i = 0; i < LONGEST * A_SECOND && !has_reached(notes, place); ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(1000 / A_SECOND));
}

auto who_ends() {
  const auto killed = RunFacts::argument_value("--end");
  return killed ? killed : RunFacts::argument_value("--close");
}

int start(const std::string& role, const std::string& folder) {
  const int process = fork();
  if (process != 0) return process;
  signal(SIGHUP, SIG_IGN);  // it would end who stands still when the shell above is gone
  const std::string as = "--as=" + role, notes = "--notes=" + folder + "/" + role,
                    time = Text::format("--minutes=%d", minutes()), at = Text::format("--port=%d", port()),
                    pictures =
                        "--pictures=" + std::string(RunFacts::argument_value("--pictures").value_or("")),
                    map = "--map=" + std::string(RunFacts::argument_value("--map").value_or(RoomRules().map));
  execl("/proc/self/exe", "party", as.c_str(), notes.c_str(), time.c_str(), at.c_str(), pictures.c_str(),
        map.c_str(), RunFacts::has_argument("--hiccups") ? "--hiccups" : "--smoothly",
        is_public() ? "--public" : "--direct", who_ends() ? "--short" : nullptr, nullptr);
  std::exit(1);
}

void stand_still(const char* role, int process, int seconds) {
  std::printf("—— the %s stands still for %d s\n", role, seconds);
  std::fflush(stdout);
  kill(process, SIGSTOP);
  std::this_thread::sleep_for(std::chrono::seconds(seconds));
  kill(process, SIGCONT);
  std::printf("—— the %s goes on\n", role);
  std::fflush(stdout);
}

int run_all() {
  char name[] = "/tmp/party-XXXXXX";
  const std::string folder = mkdtemp(name);
  const auto end = who_ends(), when = RunFacts::argument_value("--when");
  std::map<std::string, int> games;
  for (const char* role : ROLES) games[role] = start(role, folder);
  if (end && when && games.contains(*end)) {
    wait_for(folder + "/" + *end, *when);
    std::this_thread::sleep_for(std::chrono::seconds(2));
    std::printf("—— the %s is gone\n", end->c_str());
    kill(games[*end], RunFacts::argument_value("--end") ? SIGKILL : SIGTERM);
  }
  if (RunFacts::has_argument("--hiccups")) {
    wait_for(folder + "/guest", "battle");
    for (const auto& [role, seconds] : {std::pair{"host", 10}, {"guest", 20}}) {
      std::this_thread::sleep_for(std::chrono::seconds(15));
      stand_still(role, games[role], seconds);
    }
  }
  bool good = true;
  for (const auto& [role, process] : games) {
    int status = 0;
    waitpid(process, &status, 0);
    if (WIFSIGNALED(status))
      std::printf("—— the %s was ended by signal %d\n", role.c_str(), WTERMSIG(status));
    if (end != role) good = good && WIFEXITED(status) && WEXITSTATUS(status) == 0;
  }
  if (!end) good = compare(folder) && good;
  std::filesystem::remove_all(folder);
  std::puts(good ? "good" : "NOT GOOD");
  return good ? 0 : 1;
}

}  // namespace

}  // namespace tess

int main(int count, char** values) {
  using namespace tess;
  RunFacts::start(count, values);
  if (RunFacts::has_argument("--help")) return std::fputs(HELP, stdout), 0;
  const auto role = RunFacts::argument_value("--as"), notes = RunFacts::argument_value("--notes");
  if (!role || !notes) return run_all();
  signal(SIGTERM, [](int) { is_closed = 1; });
  join_screens();
  Game game(*role, *notes);
  bool played = true;
  try {
    game.play();
  } catch (const Stuck& stuck) {
    game.say(stuck.what());
    played = false;
  } catch (const Closed&) {
    const std::int64_t begin = Clock::milliseconds();
    game.close();
    return game.say(Text::format("has said goodbye in %d ms", int(Clock::milliseconds() - begin))), 0;
  }
  const bool ends_well = game.ends_well();
  game.close();
  // Without one of the others it may go another way.
  return ends_well && (played || RunFacts::has_argument("--short")) ? 0 : 1;
}
