#pragma once

// A battle of three against three, or of four who all fight alone: the player among crews of
// the computer. It keeps everything that a driver has on the range, and adds the battle.
//
// Its source lies in three files: encounter.cpp (loading, first choice, deployment),
// encounter_battle.cpp (the battle itself) and encounter_view.cpp (what the player sees and
// presses).

#include <set>

#include "battle/crews/tank_ai.hpp"
#include "battle/match_hud.hpp"
#include "combat/combat_screen.hpp"
#include "engine/scene/task.hpp"

namespace tess {

class AiInspector;
class BattleMinimap;
class Preparation;

class Encounter : public CombatScreen {
 public:
  using Member = EncounterPlan::Member;
  using Slot = EncounterPlan::Slot;
  static constexpr double START_SECONDS = 10;
  static constexpr double RESPAWN_SECONDS = 6;  // from a player's choice to his next vehicle
  static constexpr int FIELD_LIMIT = 10;        // vehicles on the field, wrecks too

  explicit Encounter(const EncounterPlanRef& plan);
  bool autopilot = false;  // to be set: a computer's crew drives for the player, too
  ~Encounter() override;

  enum class Phase { LOAD, SELECT, DEPLOY, COUNTDOWN, LIVE, FINISHED };
  Phase phase() const { return phase_; }
  EncounterRules rules;
  Tactics tactics;
  const std::vector<Member>& members() const { return plan_->roster; }
  Member& player() const { return plan_->player(); }
  const TankAI* pilot(int member) const;  // null: none
  MatchHud& match_hud() const { return *hud_; }
  bool free_for_all() const override { return plan_->kind.free_for_all; }

  // ---- What the player does
  virtual void confirm_vehicle(int slot);
  virtual void end_loss();  // does not wait until the notice goes by itself
  void go_back() override;

  void begin_shutdown() override;
  std::vector<Handle<Node>> shutdown_vehicles() override;

 protected:
  void entered() override;
  void step(double seconds) override;
  void frame(double seconds) override;
  void driver_input(InputEvent& event) override;
  void spawn() override {}  // vehicles come by deployment
  bool can_start_battle_touch() const override;
  void launch(const Shot& shot, Vehicle& source) override;
  void impact(const ImpactEvent& event) override;
  bool voice_enemy_target(const Vehicle& vehicle) const override;

  // ---- For battles online to change: the order of things, from the loaded field to the results

  virtual std::unique_ptr<MatchHud> make_match_hud();
  virtual void connect_exits(MatchHud& hud);  // the buttons that lead out of the battle
  virtual void field_ready();                 // map, weather and others' vehicles stand
  virtual void deployment_problem(const std::string& why);
  Task rehearse();                     // all that it may show, once the first vehicles stand there
  virtual void deployment_complete();  // and that is done
  virtual bool spawn_member(Member& member, int slot, bool setup);  // `setup`: before the countdown
  virtual void countdown(double seconds);
  virtual void tick_battle(double seconds);
  virtual void drive_player(double seconds);
  virtual void vehicle_event(const CombatResult& event, Member& member, Vehicle& vehicle);
  virtual void finish_battle();
  virtual bool shows_tags() const { return true; }  // to who only watches
  virtual void place_feed();                        // above what is told at the lower edge
  virtual void way_out();                           // the back key, when nothing is left to close

  // ---- What they need for it

  std::vector<Member>& roster() { return plan_->roster; }
  Member* owner_of(int combat_id);  // also of a wreck; null: nobody
  bool has_objective() const { return rules.kind.has_objective(); }
  bool player_live() const { return phase_ == Phase::LIVE && player().vehicle; }

  void build_match_hud();
  // In the vehicle of that slot, held until the battle starts. `origin` lies on the ground.
  Vehicle& put_on_field(Member& member, int slot, const Vec3& origin, double yaw);
  void forget_vehicle(const Vehicle& vehicle);  // it goes: neither camera nor map follow it
  void begin_countdown();
  void show_count();
  void announce_start();
  void player_takes_over(bool may_drive);  // his vehicle on the field
  void player_lets_go();                   // of the controls
  void queue_sortie(Member& member, int slot, double delay);
  void spot(bool tell_losses = true);
  void watch_from_now_on();  // the player has nothing left to drive
  void toggle_roster();
  void ask_to_leave(std::string_view title, std::string_view text, std::function<void()> agreed);
  bool asks_to_leave() const { return exit_question_ && exit_question_->is_open(); }
  void player_lost(Vehicle* vehicle, const std::string& cause);
  // For everybody to read. No attacker: it happened without one.
  static std::string loss_line(const CombatResult& event, const Member& member, const Member* attacker);
  void update_hud();
  void show_driver_display(bool shown, bool keep_confirmation = false);

  Phase phase_ = Phase::LOAD;
  std::array<OpenGround, 2> ground_;        // of the map, for light vehicles and for heavy ones
  std::vector<Member*> debut_;              // still to be placed
  double start_left_ = START_SECONDS;       // of the countdown
  double loss_until_ = -1, next_scan_ = 0;  // s of the battle
  std::map<int, Member*> owners_;           // by combat id, wrecks too
  MatchHud* hud_ = nullptr;

 private:
  // ---- Loading and deployment
  Task load_battle();
  void load_weather();
  Task reveal();
  void deploy_one();
  Vehicle& prepare_sortie(Member& member, int slot);
  bool make_room();
  std::optional<Transform> departure(const Member& member, const Blueprint& vehicle) const;
  void activate(Member& member);

  // ---- The battle
  std::array<std::vector<Member*>, 2> occupants();
  void call_events(const Standing& before);
  void call_off(double seconds);
  void tick_pilots(double seconds);
  void abandon_vehicle(Member& member);
  void mark_wrecks();
  void tick_deployments();
  int ai_reserve(const Member& member);
  CombatResult blamed(const CombatResult& loss, const Vehicle& vehicle, double seconds = BLAME_SECONDS) const;
  void report_loss(const CombatResult& event, Member& member, Member* attacker);
  static constexpr double BLAME_SECONDS = 20;  // who burns out so long after a hit was destroyed by it
  void show_results();
  void leave();

  // ---- The view
  void update_banner();
  void update_minimap();
  void switch_spectator(int step);
  void toggle_inspector();
  Color side_tone(int team) const;
  Color objective_tone() const;
  BattleMinimap* minimap() const;  // null for who only watches

  const EncounterPlanRef plan_;
  Random rng_;
  std::vector<Members> opponents_;                                    // of each team
  std::map<std::pair<int, int>, std::unique_ptr<Vehicle>> prepared_;  // by member and slot
  bool preload_ = false;                                              // every sortie of the computer's crews
  std::vector<int> wrecks_;                                           // the oldest first
  double next_marks_ = 0;
  double in_vain_ = 0;                             // s for which nobody has had a round
  std::map<int, std::unique_ptr<TankAI>> pilots_;  // by member
  std::unique_ptr<Preparation> curtain_;           // up to the countdown
  std::set<int> hits_, penetrations_;              // shots that count already
  struct Wound {
    int attacker = -1;  // combat id
    std::optional<WeaponKind> weapon_kind;
    double time = 0;
  };
  std::map<int, Wound> wounds_;  // the last that did harm, by combat id

  int last_count_ = -1;

  Perception sensor_;  // of the player's crew
  Contacts contacts_;
  double start_notice_until_ = 0;
  std::string loss_caption_;
  bool spectating_ = false;
  int spectated_ = -1;  // member

  double next_refresh_ = 0;
  Handle<Node> minimap_home_;
  Handle<AiInspector> inspector_;
  bool results_shown_ = false, results_noticed_ = false;
  Handle<Dialog> exit_question_;
};

}  // namespace tess
