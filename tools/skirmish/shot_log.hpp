#pragma once

// What became of every shot of a battle, so that one can judge whether crews shoot like people.

#include "battle/encounter.hpp"

namespace tess {

struct LoggedShot {
  double time = 0;  // s of the battle
  std::string shooter, target;
  std::string_view nature;  // of the shooter
  WeaponKind weapon{};
  RoundKind ammo = RoundKind::AP;
  int order = 1;         // of his rounds at this target since he sees it
  double seen_for = 0;   // s
  double gap = 0;        // m
  double own_speed = 0;  // km/h
  double speed = 0;      // m/s, of the target
  bool known = false;    // the target's side had seen him
  double facing = 0;     // cosine: 1, he looks at the target's front, −1 at its rear
  enum End { NOWHERE_SEEN, GROUND, OTHER, FRIEND, BOUNCED, PIERCED } end = NOWHERE_SEEN;
};

struct Loss {
  int team = 0;
  int member = 0, killer = 0;  // their numbers; no killer: 0
  double time = 0;             // s of the battle
  std::string vehicle, by;     // whose: of the lost one, and of the enemy who did it; empty: nobody
  bool at_repairs = false;     // while its crew repaired
  std::string text;
};

class LoggedBattle : public Encounter {
 public:
  using Encounter::Encounter;
  const std::map<int, LoggedShot>& shots() const { return shots_; }  // by serial
  const std::vector<Loss>& losses() const { return losses_; }
  double fought() const { return fought_; }  // s; the battle's clock jumps when nobody can hurt anybody
  std::uint32_t seed = 1;                    // of all that the game leaves to chance: the same battle again

 private:
  bool spawn_member(Member& member, int slot, bool setup) override;
  void countdown(double seconds) override;
  void tick_battle(double seconds) override {
    fought_ += seconds;
    Encounter::tick_battle(seconds);
  }
  void launch(const Shot& shot, Vehicle& source) override;
  void impact(const ImpactEvent& event) override;
  void vehicle_event(const CombatResult& event, Member& member, Vehicle& vehicle) override;

  struct Series {
    int target = -1, count = 0;
    double since = 0;
  };
  std::map<int, LoggedShot> shots_;
  std::vector<Loss> losses_;
  std::map<int, Series> series_;         // by member
  std::map<int, std::string> vehicles_;  // their names, by combat id
  std::map<int, int> aimed_at_;          // combat id, by serial
  bool counts_ = false;
  double fought_ = 0;
};

void print_marksmanship(const LoggedBattle& battle);
void print(const LoggedShot& shot);

}  // namespace tess
