#pragma once

// The score of one battle: who holds the objective, whose tickets run out, when it is over
// and who has won.

#include <array>
#include <optional>
#include <vector>

#include "battle/formation.hpp"

namespace tess {

// How a battle stands. A host sends it, and its guests take it over.
struct Standing {
  static constexpr double INITIAL_TICKETS = 1000;

  std::array<double, 2> tickets{INITIAL_TICKETS, INITIAL_TICKETS};
  double elapsed = 0;                             // s
  double influence = 0;                           // −1 team 0 holds the objective … 1 team 1
  int owner = -1, advancing = -1, draining = -1;  // teams; −1: none
  bool contested = false;
};

class EncounterRules : public Standing {
 public:
  using Member = EncounterPlan::Member;
  static constexpr double CAPTURE_SECONDS = 20, TICKETS_A_SECOND = 2;

  BattleKind kind;  // to be set before it starts

  double duration() const { return kind.duration(); }
  // `occupants`: of either team, who stands on the objective now.
  void tick(double seconds, const std::array<std::vector<Member*>, 2>& occupants,
            const std::vector<Member>& members);

  const Standing& standing() const { return *this; }
  void set_standing(const Standing& now) { static_cast<Standing&>(*this) = now; }

  struct Result {
    int winner = -1;  // a team, or whose `team` it is when all fight alone; −1: nobody
    std::string reason;
  };
  std::optional<Result> result;

 private:
  void capture(double seconds, const std::array<std::vector<Member*>, 2>& occupants);
  void check_teams(const std::vector<Member>& members);
  void check_alone(const std::vector<Member>& members);
  bool time_is_up() const { return elapsed >= duration(); }
};

}  // namespace tess
