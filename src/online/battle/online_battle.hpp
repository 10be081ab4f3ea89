#pragma once

// The battle that the players of a room fight together. The host runs it as one against the
// computer, and drives the guests' vehicles by what they send. A guest decides nothing: each
// vehicle is a copy, and everything that happens is told by the host.
//
// This class is the order of things, from the session's call to the way back into the room.
// What the host tells is BattleHost, what a guest makes of it BattleGuest; one of them exists.
// Sources: online_battle.cpp up to the start, online_battle_view.cpp driving, watching, leaving.

#include <deque>

#include "battle/encounter.hpp"
#include "online/battle/battle_messages.hpp"
#include "online/protocol/protocol.hpp"

namespace tess {

class AwaitedPlayers;
class BattleGuest;
class BattleHost;
class Chat;
class ObserverHud;
class Session;

class OnlineBattle : public Encounter {
 public:
  static constexpr int FIRST_CHOICE_SECONDS = 20;
  static constexpr const char* WAITING = "等待参战者与车辆状态…";  // for the host to tell of them

  // Null when this player has no part in the match, or somebody's vehicles are not here.
  static EncounterPlanRef make_plan(const Dict& manifest, const Session& session);

  OnlineBattle(const EncounterPlanRef& plan, Session& session);
  ~OnlineBattle() override;

  // ---- What the player does
  void confirm_vehicle(int slot) override;
  void end_loss() override;
  void go_back() override;

  // ---- For the two ends. They may also use whatever a battle keeps from others.

  Session& session() const { return session_; }
  bool is_host() const { return host_ != nullptr; }
  Member* member(int number);
  Member* member_of_peer(int peer);  // null: he only watches
  using Encounter::owner_of;

  void go_live();                                                           // a guest: the host says so
  void remove_replica(int id);                                              // a guest: that vehicle has gone
  void lost(Member& member, Vehicle* vehicle, const std::string& caption);  // what its driver sees of it
  void refresh_targets();  // somebody has come, gone or fallen: for those who watch

 private:
  friend BattleHost;
  friend BattleGuest;
  using Message = OnlineProtocol::Message;

  void entered() override;
  void step(double seconds) override;
  void frame(double seconds) override;
  void notice(Notice notice) override;

  // ---- Up to the start
  static constexpr int LONGEST_CHOICE = 600;  // s
  void packet(Message message, const Value& data, int from);
  void hear_guest(Message message, const Value& data, int from);
  void hear_host(Message message, const Value& data);
  void hear_early();
  void field_ready() override;
  void field_arrived(int peer);
  void open_first_choice(int seconds);
  int seconds_to_choose() const;
  void record_first_choice(int peer, const Value& slot);
  void tick_first_choice();
  void begin_deployment();
  void show_awaited(double seconds);
  void deployment_complete() override;
  void deployment_problem(const std::string& why) override;
  bool spawn_member(Member& member, int slot, bool setup) override;
  void spawn_replica(const Value& data);
  void start();
  void countdown(double seconds) override;

  // ---- The battle
  void tick_battle(double seconds) override;
  void drive_player(double seconds) override;
  void sample_controls(double seconds);
  void send_controls(const BattleMessages::Controls& controls);
  void hold_triggers(const Triggers& held) override;
  void obey(std::string_view word, const Value& value) override;
  void launch(const Shot& shot, Vehicle& source) override;
  void impact(const ImpactEvent& event) override;
  bool tracks_hit_confirmation(int attacker) const override;
  bool valid_hit_confirmation(int attacker, const Vehicle& target) const override;
  void show_hit_confirmation(HitGrade grade, int attacker) override;
  void vehicle_event(const CombatResult& event, Member& member, Vehicle& vehicle) override;
  void finish_battle() override;

  // ---- Watching, talking, leaving
  std::unique_ptr<MatchHud> make_match_hud() override;
  void connect_exits(MatchHud& hud) override;
  void configure_observer();
  bool shows_tags() const override;
  void place_feed() override;
  void show_recording(bool active);
  bool observer_blocked() const;
  void driver_input(InputEvent& event) override;
  void observer_input(InputEvent& event);
  bool begin_battle_touch() override;
  void chat_opened(bool editing);
  void way_out() override;
  void ask_exit();
  void called_off();

  Session& session_;
  std::unique_ptr<BattleHost> host_;
  std::unique_ptr<BattleGuest> guest_;

  bool field_built_ = false, deployed_ = false;  // here
  std::int64_t choice_until_ = 0;                // ms of the clock
  int first_choice_ = -1;                        // slot that this player has confirmed
  struct Early {
    Message message;
    Bytes data;  // packed
  };
  std::deque<Early> early_;      // what a guest has heard before his field was built
  std::size_t early_bytes_ = 0;  // of it

  BattleMessages::Controls controls_;  // a guest's, in this step
  double input_left_ = 0;              // s until they are sent again

  ObserverHud* observer_ = nullptr;  // hud_, while this player watches
  Chat* chat_ = nullptr;
  AwaitedPlayers* awaited_ = nullptr;
  double waits_ = 0;  // s for others, before the battle
  std::string_view waiting_text_;
};

}  // namespace tess
