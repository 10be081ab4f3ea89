#pragma once

// Leads the vehicles of every side: shares what they have seen, keeps them from all firing at
// the same enemy, and gives each computer's crew its part around the objective.

#include "battle/crews/perception.hpp"
#include "battle/encounter_rules.hpp"
#include "world/battlefield.hpp"

namespace tess {

// How a computer's crew is by nature; 0 … 1 but for the first, which is a factor of its speed,
// reaction in s and reach in m.
struct Temperament {
  std::string_view name;
  double pace = 1, reaction = 0.5, attack = 0, reach = 320, burst = 0, skill = 0, caution = 0, guard = 0,
         roam = 0, support = 0;
};

class Tactics {
 public:
  using Member = EncounterPlan::Member;
  static const std::array<Temperament, Formation::PROFILES> PROFILES;
  static constexpr double CONTACT_LIFE = 8;  // s that a report counts

  enum class Role { CAPTURE, DEFEND, COVER, FLANK, PATROL };
  static std::string_view name(Role role);
  static bool lies_in_wait(const Vehicle& vehicle);  // its gun stands in the hull: others shall come to it

  struct Assignment {
    Role role = Role::CAPTURE;
    Vec3 at{0.0};             // on the ground
    Vec3 waypoint = NOWHERE;  // to pass first
    int vehicle = -1;         // combat id
    bool urgent = false;
    bool leads = false;           // to the objective, before all others of its side
    double objective_radius = 0;  // m
    double since = 0;             // s of the battle when it was told to go there
    int step = 0;                 // of a patrol
    bool operator==(const Assignment&) const = default;
  };

  struct Trace {
    Vec3 place{0.0};
    double time = 0;       // s of the battle
    double reached = INF;  // when somebody who looks for him came near
  };

  struct Side {
    std::map<int, Contact> contacts;  // enemies, by member
    std::map<int, int> observers;     // who reported them
    Friends bodies;
    std::map<int, Vec3> positions;    // of its vehicles, by member
    std::map<int, double> pressured;  // until when each counts as under fire
    std::map<int, Trace> traces;      // of enemies, until somebody has looked there
    double disturbed = 0;             // s of the battle when an enemy was last seen near the objective
    bool searches = false;            // its crews have left for enemies who don't come
  };

  void use_free_for_all(int players) { sides_.resize(std::size_t(players)); }
  const Side& side(int team) const { return sides_[team]; }

  // ---- Reports
  void share(int team, const Contacts& seen, int observer);
  void prune(double now);
  void report_pressure(int team, int number, double now);
  void commit_target(const Member& member, int target, double now);
  int other_engagements(const Member& member, int target, double now) const;
  void forget(int number);  // its vehicle is destroyed

  // ---- Orders
  void update(std::vector<Member>& members, const Battlefield& map, const EncounterRules& rules,
              bool force = false);
  const Assignment* assignment(int number) const;  // null: none
  double next_order = 0;                           // s of the battle; 0: at once

 private:
  struct Engagement {
    int target = 0, team = 0;
    double until = 0;
  };
  struct Ground;  // what a side's orders go by
  std::array<Vec3, 2> hideouts(int team, const Ground& ground, double time);
  void patrol(std::vector<Member>& members, const Battlefield& map, double time);
  std::optional<Vec3> heard(const Member& member, const std::vector<Member>& members, double time) const;
  void lead(int team, std::vector<Member>& members, const Battlefield& map, const EncounterRules& rules);
  double priority(const Member& member, Role role, const Ground& ground, double time) const;
  Assignment place(const Member& member, Role role, int order, const Ground& ground) const;

  std::vector<Side> sides_ = std::vector<Side>(2);
  std::map<int, Engagement> engagements_;
  std::map<int, Assignment> assignments_;
  double next_expiry_ = INF;
};

}  // namespace tess
