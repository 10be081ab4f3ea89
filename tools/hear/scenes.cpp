// Small plays on the field, as the player hears them: nine metres behind his vehicle, or
// through its sights.

#include <cmath>
#include <cstdio>
#include <functional>
#include <map>

#include "audio/field_audio.hpp"
#include "audio/game_audio.hpp"
#include "engine/audio/sound_system.hpp"
#include "engine/core/clock.hpp"
#include "engine/core/files.hpp"
#include "engine/core/json.hpp"
#include "engine/scene/tree.hpp"
#include "hear.hpp"
#include "settings/preferences.hpp"

namespace tess {

namespace {

// Both the step of run() and the width of the window in moments(), so the two must keep sharing
// this one value.
constexpr double FRAME = 1 / 60.0;

// A vehicle that drives straight ahead.
struct Mover {
  Node3D& node;
  double speed = 0;  // m/s
  double load = 0.5;
  EngineState engine{};

  // The revs climb within a gear and drop at the next one, as fmod starts again every 4.5 m/s. At
  // 7 m/s the remainder is 2.5 and the goal 1300 + 170 * 2.5 * 1.6 = 1980; at 9 m/s the remainder
  // is 0 and the goal is back at 1300. Below 0.1 m/s the goal is the idling 730.
  void drive(double seconds) {
    node.set_position(node.position() + FORWARD * speed * seconds);
    const double goal = speed < 0.1 ? 730 : 1300 + 170 * std::fmod(speed, 4.5) * 1.6;
    // Eased rather than set, so a sudden change of speed is still heard as the engine running up
    // or down. A phase before IDLE leaves the revs alone.
    if (engine.phase >= EnginePhase::IDLE) engine.rpm += (goal - engine.rpm) * ease(5, seconds);
    engine.load = speed < 0.1 ? 0 : load;
  }
  // Reports the load that drive() last stored. The gear uses the same 4.5 m/s as the revs there: 8
  // m/s gives 1 + int(1.78) = 2, and 14 m/s gives 4. If one of the two changes, the other must
  // follow, or the gear would change without the drop in revs.
  RunningState running() const {
    RunningState now{.velocity = FORWARD * speed, .mass = 30000, .engine_running = true, .has_drive = true};
    now.engine_load = engine.load;
    now.gear = speed < 0.1 ? 0 : 1 + int(speed / 4.5);
    now.track_speed = {speed, speed};
    // Equal speeds and loads on both sides, as the vehicle never turns.
    now.track_load = {147000, 147000};
    now.contacts = 12;
    // The entries add up to the 12 contacts above.
    now.surfaces = {9, 0, 3, 0};
    return now;
  }
};

// Five people, each at his post.
struct FullCrew : SpeakingCrew {
  CrewChange crew;
  // Holds wounded seats only; health() answers 100 for a seat that is not in it.
  std::map<int, double> wounds;
  std::string tongue;

  explicit FullCrew(std::string language) : tongue(std::move(language)) {
    for (const Duty duty :
         {Duty::COMMANDER, Duty::GUNNER, Duty::DRIVER, Duty::LOADER, Duty::RADIO_OPERATOR}) {
      // Read before the seat is added, so the seats are numbered from 0 in the order of the list:
      // the commander is 0 and the loader 3. Each person has the number of his seat. battle()
      // counts on this when it wounds seat 3.
      const int seat = int(crew.seats.size());
      crew.seats[seat] = {.index = seat, .roles = {duty}, .stations = {{1, {}}}};
      crew.occupants[seat] = seat;
    }
  }
  const CrewChange& people() const override { return crew; }
  double health(int seat) const override {
    const auto wound = wounds.find(seat);
    return wound == wounds.end() ? 100 : wound->second;
  }
  bool detached(int) const override { return false; }
  bool wrecked() const override { return false; }
  bool held() const override { return false; }
  std::string language() const override { return tongue; }
};

// The stage of one play: two vehicles, a listener and a clock that moves only with run(). Members
// are built in the order they are declared, so the tree must stay ahead of the nodes and movers
// made from it. The callbacks keep pointers to the movers and to the play itself, so a Play must
// not be moved or copied once built.
struct Play {
  HeldClock clock;
  SceneTree tree;
  SoundSystem& sound = SoundSystem::get();
  GameAudio& game = GameAudio::get();
  FieldAudio& field = tree.add<FieldAudio>("FieldAudio");
  Node3D& camera = tree.add<Node3D>("Camera");
  Mover own{tree.add<Node3D>("Own")}, other{tree.add<Node3D>("Other")};
  // Where the listener is, counted from the own vehicle. run() reads it each frame, so a play can
  // change the seat midway, as ride() does.
  Vec3 behind{0, 3.2, 9};
  // What measure_in() has taken so far, in order; play_scene() adds the remainder.
  std::vector<float> heard;

  Play() {
    Preferences::apply_audio();
    sound.set_listener(&camera);
    for (Mover* mover : {&own, &other}) {
      mover->engine = {.phase = EnginePhase::IDLE, .rpm = 730};
      VehicleFacts facts;
      facts.running.sides = {{.x = -1.3}, {.x = 1.3}};
      for (auto& side : facts.running.sides) side.ends = {{0.32, &mover->node}, {0.32, &mover->node}};
      // The lambdas copy the pointer, which leads to a member of the play and not to the loop
      // variable, so they read the state of the moment long after the loop has ended.
      facts.engine_now = [mover] { return mover->engine; };
      facts.running_now = [mover](RunningState& now) { now = mover->running(); };
      field.attach(mover->node, facts, mover == &own);
    }
    // Far off until a play brings it nearer. far() and levels() measure the own drive while it
    // still stands there.
    other.node.set_position({0, 0, 5000});
    game.set_ambience("field");
    run(1, {});  // everything has faded in
    sound.record();
  }

  // Goes on by whole frames, with t counted from 0 at each call; a part of a frame is rounded up,
  // and zero seconds run nothing. Within a frame `act` comes first, so what it changes already
  // counts in that frame. The camera follows after the vehicles have moved, or the listener would
  // lag one frame behind.
  void run(double seconds, const std::function<void(double)>& act) {
    for (double t = 0; t < seconds; t += FRAME) {
      // Callers pass {} when they only want time to go by, and calling an empty std::function
      // would throw.
      if (act) act(t);
      for (Mover* mover : {&own, &other}) mover->drive(FRAME);
      camera.set_position(own.node.position() + behind);
      clock.advance(FRAME);
      tree.frame(FRAME);
    }
  }
  // Offsets are along the world's axes, which is enough while the vehicles face straight ahead.
  // Whose shot it is follows from the address, so `who` must be the play's own member and not a
  // copy of it.
  void fire(const Mover& who, double caliber) {
    const Vec3 at = who.node.position();
    field.shot({.muzzle = at + Vec3(0, 2, -4),
                .breech = at + Vec3(0, 2, 0),
                .caliber = caliber,
                .length = 50,
                .brake_ports = 2,
                .own = &who == &own});
  }
  // Everything said from now on is printed, too.
  FullCrew& bring_crew(const std::string& language) {
    auto made = std::make_unique<FullCrew>(language);
    // Taken before the pointer is handed over. battle() uses it later to wound the crew that the
    // voice is asking about.
    FullCrew& crew = *made;
    game.crew_voice.bind(&own.node, std::move(made));
    const Dict events =
        Json::load(Files::data(CrewVoice::ROOT + language + "/lines.json")).content.dict().dict("events");
    // The lambda has its own copy of the lines, as it outlives this call, and its times count from
    // here and not from the start of the play.
    game.crew_voice.spoken.connect([this, events, start = Clock::milliseconds()](const std::string& speaker,
                                                                                 const CrewEvent& event,
                                                                                 const CrewLine& line) {
      // Stays empty when no line of the event has this id; the line is then printed without words.
      std::string text;
      for (const Value& each : events.array(event.name))
        if (each.dict().text("id") == line.id) text = each.dict().text("text");
      std::printf("%6.2f s  %-14s %-18s %s\n", double(Clock::milliseconds() - start) / 1000, speaker.c_str(),
                  std::string(event.name).c_str(), text.c_str());
    });
    return crew;
  }
  // Time runs after each shot, so the next one starts from where the vehicle is by then. 20 shots
  // with a gap of 0.05 s take about a second.
  void burst(int model, int shots, double gap) {
    for (int i = 0; i < shots; ++i) {
      field.rapid_shot({.muzzle = own.node.position() + Vec3(0, 2, -2), .machine_gun = model, .own = true});
      run(gap, {});
    }
  }
};

// True once, at the first frame from `at` on.
auto moments() {
  // The window is one frame wide: for 2.5 it is open from 2.5 up to just before 2.5167, and steps
  // of FRAME land in it once. Larger steps could jump over it.
  return [last = -1.0](double t, double at) mutable { return t >= at && t - FRAME < at; };
}

// Another vehicle comes up, passes six metres away and goes. The own engine stands.
void pass_by(Play& play) {
  play.own.engine = {};
  play.own.node.set_position({0, 0, 0});
  // It starts 70 m behind and covers 9 * 15 = 135 m, so it is level with the own vehicle after
  // about 7.8 s and ends some 65 m ahead.
  play.other.node.set_position({6, 0, 70});
  play.other.speed = 9;
  play.run(15, {});
}

void ride(Play& play) {
  auto now = moments();
  play.run(16, [&](double t) {
    // Stands for 2 s, then gains 1 m/s each second and reaches 9 m/s at 11 s, having changed gear
    // at 4.5 m/s on the way.
    play.own.speed = clamp(t - 2, 0, 9);
    // Cabin, mix and listener change in the same frame, just as full speed is reached; the last 5
    // s are heard from inside.
    if (now(t, 11)) play.game.set_cabin(true), play.field.interior_mix = true, play.behind = {0, 2, 0};
  });
}

void duel(Play& play) {
  play.own.node.set_position({0, 0, 0});
  play.other.node.set_position({15, 0, -60});
  play.own.speed = 3;
  auto now = moments();
  // Takes a copy and fills in the place at the moment of the hit, as the vehicle has been driving
  // since the play began.
  const auto hit_me = [&](ImpactSound hit) {
    hit.point = play.own.node.position() + Vec3(0, 1.5, -2);
    hit.target = &play.own.node;
    hit.own = hit.report = true;
    play.field.impact(hit);
  };
  // Each hit comes 0.1 s after its shot. The four steps of loading lie between the own shots at 1
  // and 5.8 s.
  play.run(12, [&](double t) {
    if (now(t, 1)) play.fire(play.own, 88);
    if (now(t, 1.1)) play.field.impact({.point = play.other.node.position(), .report = true});
    if (now(t, 2.5)) play.fire(play.other, 100);
    if (now(t, 2.6)) hit_me({.ricochet = true});
    if (now(t, 3.2)) play.field.gun_moved(play.own.node, {"breech_open", play.own.node.position()});
    if (now(t, 3.7)) play.field.gun_moved(play.own.node, {"shell_case", play.own.node.position()});
    if (now(t, 4.4)) play.field.gun_moved(play.own.node, {"load_round", play.own.node.position()});
    if (now(t, 5)) play.field.gun_moved(play.own.node, {"breech_close", play.own.node.position()});
    if (now(t, 5.8)) play.fire(play.own, 88);
    if (now(t, 7)) play.fire(play.other, 100);
    if (now(t, 7.1)) hit_me({.family = "dart", .penetrated = true});
    if (now(t, 7.2)) play.field.module_failed(play.own.node, PartKind::TRACK, play.own.node.position());
    if (now(t, 9.5)) play.fire(play.own, 88);
    if (now(t, 9.6)) play.field.ammunition_exploded(play.other.node, play.other.node.position(), true);
  });
}

// A minute of a battle, with everything that is said in it.
void battle(Play& play, const std::string& language) {
  FullCrew& crew = play.bring_crew(language);
  CrewVoice& voice = play.game.crew_voice;
  play.own.node.set_position({0, 0, 0});
  play.other.node.set_position({20, 0, -190});
  // A lambda and not a value, because the vehicle drives on between the events.
  const auto at = [&] { return play.own.node.position() + Vec3(0, 1.5, -1); };
  // One whole round: shot, 0.15 s of flight, hit, a second's pause and four steps of loading, 0.9
  // s each, so about 4.75 s pass before it returns. Any result other than "ricochet" is heard as a
  // hit that went through.
  const auto shot = [&](std::string_view result) {
    play.fire(play.own, 88);
    voice.report("shot", {{"gun", 1}});
    play.run(0.15, {});
    play.field.impact({.point = play.other.node.position(),
                       .target = &play.other.node,
                       .report = true,
                       .ricochet = result == "ricochet",
                       .penetrated = result != "ricochet"});
    voice.report(result, {{"gun", 1}});
    play.run(1, {});
    voice.report("reload_start", {{"gun", 1}});
    for (const char* part : {"breech_open", "shell_case", "load_round", "breech_close"}) {
      play.run(0.9, {});
      play.field.gun_moved(play.own.node, {part, at()});
    }
    voice.report("reload_done", {{"gun", 1}});
  };
  // Returns without running on after the hit, so what the caller reports next falls in the same
  // moment: the wound, the broken track and the fire all follow one shot.
  const auto hit_by = [&](const ImpactSound& hit, const CrewDamage& damage) {
    play.fire(play.other, 100);
    play.run(0.15, {});
    ImpactSound mine = hit;
    mine.point = at();
    mine.target = &play.own.node;
    mine.own = mine.report = true;
    play.field.impact(mine);
    voice.damaged(damage);
  };

  voice.announce_readiness(true);
  play.run(9, {});
  play.own.speed = 7;
  play.run(5, {});
  voice.report("enemy_seen", {}, [] { return true; });
  play.run(3, {});
  shot("ricochet");
  hit_by({.ricochet = true}, {.impact = true});
  play.run(3, {});
  shot("hit");
  hit_by(
      {.family = "dart", .penetrated = true},
      {.impact = true, .penetrated = true, .parts = {{ModuleKind::ENGINE, 1, 0.4}, {PartKind::TRACK, 1, 0}}});
  // Set before the report, so that health(3) already answers 10 if the voice asks for it while
  // handling the report.
  crew.wounds[3] = 10;
  voice.crew_hurt(3, 10);
  play.field.module_failed(play.own.node, PartKind::TRACK, at());
  play.field.fire_changed(play.own.node, play.own.node, true);
  voice.fire_started();
  play.own.speed = 0;
  play.run(4, {});
  voice.report("extinguish_start");
  play.field.work_stage(play.own.node, false, at());
  play.run(3, {});
  play.field.fire_changed(play.own.node, play.own.node, false);
  voice.report("extinguished");
  play.run(2, {});
  shot("kill");
  play.field.ammunition_exploded(play.other.node, play.other.node.position(), true);
  voice.announce_result("win");
  // Only time that has run is recorded; without this the explosion and the last words would be
  // missing.
  play.run(7, {});
}

// Takes what has been recorded since the last take, including sound from before this call, such as
// a burst. A caller that wants a transition left out runs it first and drops its take; those
// seconds are then missing from `heard` as well.
void measure_in(Play& play, const std::string& what, double seconds) {
  play.run(seconds, {});
  const auto now = play.sound.take_recording();
  print_heard(what.c_str(), now);
  play.heard.insert(play.heard.end(), now.begin(), now.end());
}

// The own drive alone, then others' shots and explosions alone: does it hide them?
void far(Play& play) {
  measure_in(play, "idle", 3);
  for (const double speed : {8, 14}) {
    play.own.speed = speed;
    play.run(2, {});
    play.sound.take_recording();
    measure_in(play, "at " + std::to_string(int(speed)) + " m/s", 4);
  }
  play.own.speed = 0;
  play.own.engine = play.other.engine = {};
  play.game.set_ambience("");
  // Time for the own drive to die away, dropped by the take below so that it doesn't count towards
  // the first gun.
  play.run(5, {});
  play.sound.take_recording();
  for (const int away : {30, 60, 100, 150, 170}) {
    const std::string place = std::to_string(away) + " m";
    // Undoes the offsets of fire(), which puts the muzzle 2 m up and 4 m ahead. For 30 m the
    // vehicle stands at z = -26 from the camera and the muzzle at -30, level with the listener.
    play.other.node.set_position(play.camera.position() + Vec3(0, -2, 4 - away));
    play.fire(play.other, 75);
    measure_in(play, "a gun, " + place, 3);
    play.field.rapid_shot({.muzzle = play.other.node.position(), .caliber = 30});
    measure_in(play, "an autocannon, " + place, 3);
    play.field.ammunition_exploded(play.other.node, play.other.node.position(), false);
    measure_in(play, "an explosion, " + place, 3);
  }
}

// One thing at a time, each for a few seconds: to compare with the table of levels.
void levels(Play& play) {
  const auto measure = [&](const char* what, double seconds) { measure_in(play, what, seconds); };
  measure("idle", 3);
  play.own.speed = 8;
  play.run(2, {});
  play.sound.take_recording();
  measure("driving", 4);
  play.own.speed = 0;
  play.run(4, {});
  play.sound.take_recording();
  for (const double caliber : {50, 75, 105, 152}) {
    play.fire(play.own, caliber);
    measure(("own gun of " + std::to_string(int(caliber)) + " mm").c_str(), 4);
  }
  // The burst itself takes about a second, and the take then covers it together with the second
  // that follows.
  play.burst(0, 20, 0.05);
  measure("MG 42", 1);
  play.burst(2, 10, 0.11);
  measure("M2", 1);
  // Counted from the own vehicle, where far() counts from the camera.
  play.other.node.set_position(play.own.node.position() + Vec3(0, 0, -60));
  play.fire(play.other, 75);
  measure("another's gun, 60 m", 3);
  play.field.ammunition_exploded(play.other.node, play.own.node.position() + Vec3(0, 0, -40), false);
  measure("explosion, 40 m", 3);
  for (const bool penetrated : {false, true}) {
    play.field.impact(
        {.point = play.own.node.position(), .own = true, .report = true, .penetrated = penetrated});
    measure(penetrated ? "pierced" : "armour holds", 3);
  }
}

// The names that play_scene() accepts. The battle is listed once per language, which also picks
// the file of lines.
const std::map<std::string, std::function<void(Play&)>> PLAYS = {
    {"battle-en", [](Play& play) { battle(play, "en"); }},
    {"battle-ru", [](Play& play) { battle(play, "ru"); }},
    {"battle-de", [](Play& play) { battle(play, "de"); }},
    {"battle-ja", [](Play& play) { battle(play, "ja"); }},
    {"levels", levels},
    {"far", far},
    {"pass", pass_by},
    {"ride", ride},
    {"duel", duel}};

}  // namespace

// An unknown name gives an empty result before a Play is built, so the sound system is not
// touched. Each call plays on a fresh stage.
std::vector<float> play_scene(const std::string& name) {
  const auto found = PLAYS.find(name);
  if (found == PLAYS.end()) return {};
  Play play;
  found->second(play);
  // For plays that never measure, such as "duel", this is the whole recording; for the others it
  // is what came after their last take.
  const auto rest = play.sound.take_recording();
  play.heard.insert(play.heard.end(), rest.begin(), rest.end());
  return play.heard;
}

}  // namespace tess
