/*
 * Checks how a battle is scored and ended, on the bare rules without a scene. Each tick gets the
 * time step, the members standing at the objective by team, and the whole roster; the tests then
 * read owner, tickets and result. Losses are played by marking slots as destroyed.
 */
#include "battle/encounter_rules.hpp"

#include <gtest/gtest.h>

namespace tess {
namespace {

using Member = EncounterPlan::Member;
using Slot = EncounterPlan::Slot;

class EncounterRulesTest : public testing::Test {
 protected:
  // Members 0 and 1 are blue (team 0), 2 and 3 red (team 1), with three vehicles each. The tests
  // rely on these places.
  EncounterRulesTest() {
    for (int team : {0, 0, 1, 1}) {
      Member& member = members.emplace_back();
      member.team = team;
      member.slots.resize(3);
    }
  }
  // Marks the first slots, so count must not exceed the three there are.
  void lose(Member& member, int count) {
    for (int i = 0; i < count; ++i) member.slots[i].state = Slot::DESTROYED;
  }

  std::vector<Member> members;
  EncounterRules rules;
};

TEST_F(EncounterRulesTest, AHeldObjectiveChangesHandsOnlyThroughNeutral) {
  const std::vector<Member*> blue{&members[0], &members[1]}, red{&members[2]}, nobody;
  const auto hold = [&](double seconds, const std::vector<Member*>& first,
                        const std::vector<Member*>& second) {
    // Half-second steps; the added 0.5 rounds to the nearest whole number, so 19.5 s makes 39
    // steps.
    for (int step = 0; step < int(seconds * 2 + 0.5); ++step) rules.tick(0.5, {first, second}, members);
  };
  hold(1, nobody, red);
  // One second moves the influence by 0.05, so a neutral objective needs 20 s: this one and the 19
  // below.
  EXPECT_NEAR(rules.influence, 0.05, 1e-9);
  EXPECT_NEAR(members[2].capture, 1, 1e-9);
  hold(19, nobody, red);
  EXPECT_EQ(rules.owner, 1);

  const double before = rules.tickets[0];
  hold(10, nobody, nobody);  // it goes on counting while nobody is there …
  // An objective held by red costs blue 2 tickets a second, 20 in 10 s.
  EXPECT_NEAR(rules.tickets[0], before - 20, 1e-6);
  hold(10, blue, red);  // … but not while both are
  EXPECT_TRUE(rules.contested);
  EXPECT_NEAR(rules.tickets[0], before - 20, 1e-6);

  // Taking it back needs 20 s down to neutral, where nobody owns it, and 20 s more to own it. Half
  // a second before neutral it is still red's.
  hold(19.5, blue, nobody);
  EXPECT_EQ(rules.owner, 1);
  hold(0.5, blue, nobody);
  EXPECT_EQ(rules.owner, -1);
  hold(20, blue, nobody);
  EXPECT_EQ(rules.owner, 0);
  EXPECT_FALSE(rules.result);
}

TEST_F(EncounterRulesTest, TheFirstReasonThatHoldsEndsTheBattle) {
  struct Case {
    int lost_blue, lost_red;  // vehicles of one member each; 9: all of the team
    double tickets_blue, tickets_red;
    bool time_up, objective;
    int winner;  // −2: it goes on
  };
  // In order: both wiped out is a draw; a side wiped out loses in spite of more tickets; no
  // tickets left loses; at time up the tickets decide if there is an objective, otherwise the
  // fewer vehicles lost, and equal losses draw; with none of these it goes on.
  const Case cases[]{{9, 9, 0, 0, true, true, -1},       {9, 0, 1000, 10, false, true, 1},
                     {0, 0, 0, 400, false, true, 1},     {1, 0, 500, 400, true, true, 0},
                     {1, 0, 1000, 1000, true, false, 1}, {1, 1, 1000, 1000, true, false, -1},
                     {2, 1, 1000, 900, false, true, -2}};
  for (const Case& c : cases) {
    EncounterRules rules;
    rules.kind.capture_enabled = c.objective;
    rules.tickets = {c.tickets_blue, c.tickets_red};
    rules.kind.time_limit = 300;
    rules.elapsed = c.time_up ? 300 : 0;
    // A copy for each case, so that its losses do not reach the next.
    std::vector<Member> roster = members;
    const auto strike = [&](int first, int count) {
      // 9 also strikes the second member of the team; the first one's count is cut to his three
      // slots.
      if (count == 9) lose(roster[std::size_t(first) + 1], 3);
      lose(roster[first], std::min(count, 3));
    };
    strike(0, c.lost_blue);
    strike(2, c.lost_red);
    rules.tick(0.1, {}, roster);
    EXPECT_EQ(rules.result ? rules.result->winner : -2, c.winner) << &c - cases;
  }
}

TEST_F(EncounterRulesTest, AloneTheMostKillsWinUnlessTwoAreEqual) {
  rules.kind.free_for_all = true;
  rules.elapsed = rules.duration();
  for (int i = 0; i < 4; ++i) members[i].team = i;
  members[0].kills = members[1].kills = 2;
  rules.tick(0.1, {}, members);
  EXPECT_EQ(rules.result->winner, -1);
  members[3].kills = 3;
  // The result is judged anew at each tick, so one rules object can serve all three situations.
  rules.tick(0.1, {}, members);
  EXPECT_EQ(rules.result->winner, 3);
  // Only member 0 has vehicles left, and he wins with 2 kills against 3: being the last one counts
  // before the kills.
  for (int i = 1; i < 4; ++i) lose(members[i], 3);
  rules.tick(0.1, {}, members);
  EXPECT_EQ(rules.result->winner, 0);
}

}  // namespace
}  // namespace tess
