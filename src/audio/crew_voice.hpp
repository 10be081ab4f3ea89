#pragma once

// The crew of the vehicle that the player drives, who say what they see and do.
//
//   voice.bind(&tank, std::make_unique<TankCrew>(tank));
//   voice.report("hit", {{"gun", 1}});
//
// A report becomes a call when somebody is there to make it and has a line for it. Each
// member says one thing at a time; what matters more comes first.

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "audio/crew_pack.hpp"
#include "engine/audio/sound_player.hpp"
#include "engine/scene/timer.hpp"
#include "vehicle/crew/crew_change.hpp"
#include "vehicle/design/part_kind.hpp"

namespace tess {

// What the voice must know of a crew and of the vehicle that carries it.
class SpeakingCrew {
 public:
  virtual ~SpeakingCrew() = default;
  virtual const CrewChange& people() const = 0;
  virtual double health(int seat) const = 0;  // 0 … 100
  virtual bool detached(int turret) const = 0;
  virtual bool wrecked() const = 0;
  virtual bool held() const = 0;             // before a battle begins
  virtual std::string language() const = 0;  // of the design; empty for the player's choice
};

// A hit, a fire or heat, as far as a crew notices.
struct CrewDamage {
  struct Part {
    Breakable kind;
    double before = 1, after = 1;  // its health, 0 … 1
  };
  bool impact = false, machine_gun = false, penetrated = false;
  bool overheating = false;
  std::vector<Part> parts;
};

class CrewVoice : public Node {
 public:
  // One folder a language: lines.json and a clip "<id>.ogg" for each line.
  static constexpr const char* ROOT = "assets/audio/crew/";

  CrewVoice();

  void bind(Node* vehicle, std::unique_ptr<SpeakingCrew> crew = nullptr);  // null: nobody's crew
  Node* vehicle() const { return vehicle_.get(); }

  // One of CrewEvents. The detail says more about it:
  //   gun, ammo     what it is about: only who serves that gun speaks
  //   automatic     loaded by a machine
  //   seat, exclude who says it; who doesn't
  //   external      said by others over the radio
  //   after_kill    not before the news of a kill is out
  // Once `valid` answers no, it is not said any more. True when it will be said.
  bool report(std::string_view event, const Dict& detail = {}, std::function<bool()> valid = {});
  void announce_readiness(bool for_range = false);  // one after the other
  void announce_result(std::string_view event);     // "win", "loss" or "draw"

  // What happens to the vehicle.
  void crew_hurt(int seat, double health);
  void fire_started() { report("fire"); }
  void damaged(const CrewDamage& damage);
  void destroyed(bool by_its_ammunition);

  bool has_urgent_call() const;  // one that the music gives way to
  void settings_changed();       // language, or whether they are heard at all
  void preview();                // a sample of the language
  void clear();                  // everybody falls silent

  Mood mood();  // how they feel now; it calms down by itself

  // Tells of each line when it is spoken: for logs and tests.
  // By whom: "crew/<seat he began in>" or "radio/<actor>".
  Signal<const std::string&, const CrewEvent&, const CrewLine&> spoken;

 private:
  struct Detail {
    int gun = 0, seat = -1, exclude = -1;
    std::string ammo;
    bool automatic = false, external = false, after_kill = false;
    bool start_after = false, primary_role = false;
    std::function<bool()> valid;
  };
  struct Pick {
    const CrewLine* line = nullptr;
    int seat = -1, person = -1;
    bool radio = false;
  };
  struct Call : Pick {
    const CrewEvent* event = nullptr;  // none: the sample
    std::string id;
    Detail detail;

    std::string speaker() const;
    int priority() const { return event ? event->priority : 0; }
    bool is(std::string_view name) const { return event && event->name == name; }
  };
  using Recent = std::vector<std::string>;  // ids, the newest first

  static Detail read(const Dict& record);
  bool take(std::string_view event, Detail detail);
  Pick pick(const CrewEvent& event, const Detail& detail);
  void offer(const CrewLine& line, const CrewEvent& event, std::optional<Duty> role, const Detail& detail,
             std::vector<Pick>& preferred, std::vector<Pick>& others) const;
  double score(const Pick& pick, const CrewEvent& event, std::optional<Duty> role);

  bool aboard(int seat) const;  // and able to speak
  bool valid(const Call& call) const;
  template <class Test>
  bool pending(Test test) const;  // spoken now, or about to be

  void leaving() override;
  SpeakingCrew* crew() const;  // null when nobody's is heard, or the vehicle is gone
  void configure();
  std::string wanted_language() const;
  void cast_crew();
  void dispatch();
  Clip clip(const std::string& id);
  bool play(const Call& call);
  void stop(const std::string& speaker);
  template <class Test>
  void stop_all(Test test);
  void mix();
  void finished(const std::string& speaker);
  void go_on_with_readiness(const CrewEvent& last, const Detail& detail);
  void wake(double seconds);
  void calm_down();

  Handle<Node> vehicle_;
  std::unique_ptr<SpeakingCrew> crew_;
  Timer& timer_;

  std::string language_;
  CrewPack pack_;
  std::map<int, std::string> actors_;  // by person, who is the seat he began in
  std::vector<int> casualties_;        // persons

  std::vector<Call> queued_;            // the oldest first
  std::map<std::string, Call> active_;  // by speaker
  std::map<std::string, SoundPlayer*> players_;
  std::vector<std::pair<std::string, Clip>> clips_;       // last played last
  std::map<std::string_view, std::int64_t> quiet_until_;  // ms, by event
  Recent last_lines_;
  std::map<std::string_view, Recent> recent_;  // of the varied events

  int pressure_ = int(Mood::CALM);
  std::int64_t pressure_at_ = 0, attacked_at_ = 0;  // ms
};

}  // namespace tess
