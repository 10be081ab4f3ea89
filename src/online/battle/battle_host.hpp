#pragma once

// The host's half of an online battle: it does for the guests' vehicles what they want, and
// tells everybody what has become of the battle.
//
//   motion and the clock   every 65 ms; what is lost is soon outdated
//   conditions and scores  every 150 ms what has changed
//   events                 at once

#include "online/battle/online_battle.hpp"
#include "online/battle/remote_driving.hpp"

namespace tess {

class BattleHost {
 public:
  using Member = EncounterPlan::Member;

  explicit BattleHost(OnlineBattle& battle);  // its field is there

  // ---- What guests want. Whatever is unsound or not their due is ignored.

  void input(int peer, const Value& controls);
  void action(int peer, const Value& order);
  void respawn(int peer, const Value& slot);
  void left(int peer);    // his vehicles are lost
  void apply_controls();  // first thing in each step of the live battle

  // ---- What they are told

  void sync(double seconds);  // after each step
  void spawned(const Member& member, int slot, Vehicle& vehicle);
  void gone(int vehicle);  // a wreck, to make room
  void fired(const Shot& shot, const Vehicle& source, int serial);
  void hit(const ImpactEvent& event);
  // After the battle has counted it.
  void destroyed(const CombatResult& event, const Member& member, const Vehicle& vehicle);
  void finished();

 private:
  void send_poses(bool reliable = false);
  void send_conditions();
  void send_condition(const Vehicle& vehicle);
  void send_scars(int vehicle);
  void send_scores();
  void tell_smoke(const SmokeEvent& event);
  void tell(const BattleMessages::Event& event, int peer = 0, bool reliable = true);
  void caption(int peer, const std::string& text);
  void count_assists(const Vehicle& victim, const Member& member, const Member* killer);

  OnlineBattle& battle_;
  std::map<int, RemoteDriver> drivers_;  // by peer
  double pose_left_ = 0, status_left_ = 0;

  struct Told {  // of one vehicle
    Dict common, own;
  };
  std::map<int, Told> told_;                                         // by combat id
  std::map<int, std::vector<BattleMessages::Scarred::Scar>> scars_;  // not told yet, likewise
  std::map<int, std::map<int, double>> harmed_;  // vehicle → member → s of the battle of his last harm to it
  BattleMessages::Scores scores_;
};

}  // namespace tess
