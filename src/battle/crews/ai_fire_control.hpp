#pragma once

// The gunner of a computer's crew: chooses weapon and round, aims with the errors of a human,
// and fires when a shot is worth it.

#include "battle/crews/experience.hpp"
#include "battle/crews/tactics.hpp"

namespace tess {

struct GunFrame;

class AiFireControl {
 public:
  // What he needs of the battle.
  struct Sight {
    Perception& sensor;
    const SmokeField& smoke;
    const Friends& friends;
    double now = 0;           // s
    bool under_fire = false;  // he hurries
  };

  void begin_target(const Vec2& bias);  // another one, or the same after a break
  void invalidate();
  // Every step. `contact`: null without a target; it may be an old one. `opening`: they are
  // still leaving their start.
  void assess(Vehicle& tank, const Contact* contact, const Temperament& crew, bool opening,
              const Sight& sight);
  bool fire_when_ready(Vehicle& tank, const Contact& target, const Temperament& crew, double react_at,
                       bool can_engage, const Sight& sight);         // true when a round left
  bool worth_firing(const Contact& target, double own_speed) const;  // m/s
  bool balked(double now) const;  // as of now, s, each shot has long ended at something in its way
  void record_outcome(bool hit, bool penetrated);               // of a shot that he could watch
  static bool spent(const Vehicle& tank);                       // it has guns, and no round for any
  bool misses_gun(const Vehicle& tank) const;                   // a machine gun fires instead of a loaded gun
  bool needs_hull(const Vehicle& tank, const Vec3& way) const;  // his gun only turns there with it
  void lay_anew(const Vec2& wobble) { wobble_ = wobble; }       // after a shot; no two go the same way

  // ---- How it stands

  static constexpr int NONE = -1, BOW_GUN = 0;
  int weapon = NONE;   // a gun's id, or one of these
  double reach = 0;    // m, of this round against this target
  double quality = 0;  // 0 … 1, of the shot
  double flight = 0;   // s; 0: there is no solution
  bool heading_problem = false, pitch_problem = false;
  bool turns_slowly = false;          // the gun, so that it takes long to bear
  bool bears_late = false;            // so long that a repair is quicker
  bool can_line_up = false;           // turning the hull would help
  std::string_view blocked;           // what is in the way
  std::string reason = "未发现目标";  // why he does not fire
  bool allowed = false;               // a shot left in this step
  double next_selection = 0, solve_stagger = 0;
  int failures = 0, deflections = 0;  // in a row, up to 4
  bool futile = false;    // nothing that this weapon fires pierces what the target shows of itself
  bool harmless = false;  // and it is a mere machine gun

 private:
  using Expected = Gunnery::Expected;
  struct Envelope {
    double reach = 0, time = 0;  // m, s
  };
  static std::optional<Expected> sight_round(const Vehicle& tank, int weapon);
  void select_weapon(Vehicle& tank, const Contact* target);
  int best_gun(const Vehicle& tank, const Contact* target) const;
  void open_cupola(Vehicle& tank) const;
  void select_ammo(Vehicle& tank, const Contact& target);
  Experience& experience(const Vehicle& tank, const Contact& target);
  bool uses_machine_gun(const Vehicle& tank) const;
  bool nothing_helps(const Vehicle& tank, const Experience& enemy) const;
  void choose_place(Vehicle& tank, const Contact& target, const Vec3& muzzle, const Sight& sight);
  double unfamiliar(const Contact& target, double now);
  Vec3 misjudged(Vehicle& tank, const Contact& target, const Vec3& muzzle, const Temperament& crew,
                 double unsure, const Sight& sight);
  void solve(Vehicle& tank, const Contact& target, const Temperament& crew, bool opening, const Sight& sight);
  Envelope envelope(const Vehicle& tank, const Round& round, const Contact& target,
                    const Temperament& crew) const;
  bool sees_through_sight(const Vehicle& tank) const;
  struct Bearing {
    const GunFrame* frame = nullptr;     // that carries the weapon; null: none does
    const WeaponState* owner = nullptr;  // of it
    double round = 0, rate = 0;          // °, to the left; °/s of its turret
    bool beyond = false;                 // its arc
  };
  Bearing bearing_of(const Vehicle& tank, const Vec3& way) const;
  void check_limits(const Vehicle& tank, const Vec3& way);
  std::string not_ready(const Vehicle& tank) const;
  std::string_view obstruction(Vehicle& tank, const Contact& target, const Expected& round,
                               const Vec3& muzzle, const Sight& sight) const;
  bool endangers_friends(const Vehicle& tank, const Vec3& muzzle, const Friends& friends) const;
  bool refuse(std::string_view why, bool settled = false);

  double next_solution_ = 0, next_attempt_ = 0;
  double hopeful_at_ = 0;                          // when some round still promised to pierce
  double settled_since_ = -1;                      // the muzzle has pointed at the target since then
  double balked_since_ = -INF, balked_at_ = -INF;  // when he would have fired, but for what was in the way
  int solved_target_ = -1;
  std::optional<Vec3> solution_;  // where to point the gun
  Vec2 aim_bias_{0.0}, wobble_{0.0};
  double error_ = 0;                                 // m, how far off he may be now
  std::map<std::pair<int, int>, Experience> known_;  // by combat id and side

  struct Measured {  // whose distance and speed he has come to know
    int enemy = -1;
    double since = 0, last = 0;  // s of the battle
  };
  Measured measured_;
  struct Laid {
    Experience* enemy = nullptr;
    std::size_t place = 0;
    Vec3 point{0.0};  // on the target
    RoundKind kind = RoundKind::AP;
  };
  Laid laid_, fired_;  // how he aims now, and did for the last round
};

}  // namespace tess
