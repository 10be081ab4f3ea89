#pragma once

// Everybody who takes part, with kills, losses and what is left: a pane for each side.

#include <map>

#include "battle/encounter_rules.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

class RosterTable : public Row {
 public:
  using Member = EncounterPlan::Member;
  struct Kind {
    BattleKind battle;
    bool online = false;
    int team = 0;    // of the player: his side stands first; −1: he only watches
    int number = 0;  // his own
  };
  RosterTable(const Kind& kind, const std::vector<Member>& members);

  enum class State { COUNTDOWN, BATTLE, RESULT };
  void fill(const std::vector<Member>& members, State state);

 private:
  void add_pane(std::string_view title, const Color& color, const std::vector<const Member*>& members);
  struct Line {
    std::vector<Label*> scores;  // one under each heading
    Label *vehicle, *status;
  };

  std::vector<std::string> headings() const;  // of the scores

  const Kind kind_;
  std::map<int, Line> lines_;
};

}  // namespace tess
