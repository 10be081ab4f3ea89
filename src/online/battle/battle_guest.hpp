#pragma once

// A guest's half of an online battle: what he makes of all that the host tells. Nothing is
// decided here. Vehicles follow what is heard of them, shots and hits are only seen.

#include <deque>
#include <set>

#include "online/battle/battle_messages.hpp"
#include "online/battle/online_battle.hpp"
#include "online/battle/replica.hpp"

namespace tess {

class BattleGuest {
 public:
  explicit BattleGuest(OnlineBattle& battle) : battle_(battle) {}

  // ---- Messages. Whatever is unsound, or of something that is not here, is ignored.

  void poses(const Value& said);
  void condition(const Value& said);
  void scores(const Value& said);
  void event(const Value& said);
  void result(const Value& said);

  void frame(double seconds);  // vehicles move on to where they belong
  void forget(int vehicle) {
    courses_.erase(vehicle);
    holes_.erase(vehicle);
  }

 private:
  Vehicle* vehicle(int id) const;     // null: not here
  bool is_driven(int vehicle) const;  // by this player
  void apply(const BattleMessages::Scores& scores);
  void build_ahead(const Encounter::Member& member);  // his next vehicle

  void play(const BattleMessages::Live&);
  void play(const BattleMessages::Fired& shot);
  void play(const BattleMessages::Struck& struck);
  void play(const BattleMessages::Scarred& scarred);
  void play(const BattleMessages::Confirmed& hit);
  void play(const BattleMessages::Spoken& word);
  void play(const BattleMessages::Caption& caption);
  void play(const BattleMessages::Linked& link);
  void play(const BattleMessages::Exploded& blast);
  void play(const BattleMessages::Failed& failure);
  void play(const BattleMessages::SmokeFired& smoke);
  void play(const BattleMessages::SmokeOpened& smoke);
  void play(const BattleMessages::Crushed& crushed);
  void play(const BattleMessages::Destroyed& loss);
  void play(const BattleMessages::Queued& sortie);

  void set_clock(double host);
  void show_flight(const BattleMessages::Fired& shot);
  void end_flight(int serial);
  static void feel(Vehicle& copy, CombatResult result);

  OnlineBattle& battle_;
  std::map<int, Replica::Course> courses_;     // by combat id
  std::map<int, int> holes_;                   // in armour, likewise
  double now_ = 0;                             // s of this end's frames
  double host_ahead_ = 0;                      // s of the host's clock before that
  std::map<int, Handle<Projectile>> flights_;  // by the shot's serial
  std::set<std::pair<int, int>> built_;        // ahead: by member and slot
  std::deque<int> struck_;                     // serials of shots that have ended, the latest last
};

}  // namespace tess
