/*
 * Advances a battle's clock, shifts the hold on the objective, drains tickets and settles who has
 * won. The entry is tick(): a free-for-all goes straight to check_alone(), while a team battle
 * runs capture() first where there is an objective, so that check_teams() judges tickets already
 * drained in the same tick. The standing carries over from tick to tick, and the checks leave
 * result untouched until they find an end.
 */
#include "battle/encounter_rules.hpp"

#include <algorithm>
#include <cmath>

namespace tess {

namespace {

constexpr double SAME = 1e-5;

}  // namespace

void EncounterRules::tick(double seconds, const std::array<std::vector<Member*>, 2>& occupants,
                          const std::vector<Member>& members) {
  elapsed = std::min(duration(), elapsed + seconds);
  if (kind.free_for_all) return check_alone(members);
  if (kind.has_objective()) capture(seconds, occupants);
  check_teams(members);
}

void EncounterRules::capture(double seconds, const std::array<std::vector<Member*>, 2>& occupants) {
  const bool there[]{!occupants[0].empty(), !occupants[1].empty()};
  contested = there[0] && there[1];
  advancing = contested ? -1 : there[0] ? 0 : there[1] ? 1 : -1;
  if (advancing >= 0) {
    const double target = advancing == 0 ? -1 : 1, before = influence, step = seconds / CAPTURE_SECONDS;
    // A tick of 1 s moves influence by 1 / 20 = 0.05, so turning one team's full hold into the
    // other's takes 40 s.
    influence = target < 0 ? std::max(target, influence - step) : std::min(target, influence + step);
    if (owner >= 0 && influence * (owner == 0 ? -1 : 1) <= SAME) owner = -1;
    if (std::abs(influence - target) < SAME) owner = advancing;
    for (Member* member : occupants[advancing])
      member->capture += std::abs(influence - before) * CAPTURE_SECONDS;
  }
  draining = -1;
  // A hold pushed back to 0.95 drains nothing although its owner is still set; a full hold goes on
  // draining when nobody stands there.
  if (owner < 0 || contested || std::abs(influence) < 1 - SAME) return;
  draining = 1 - owner;
  double& left = tickets[draining];
  left = std::max(0.0, left - seconds * TICKETS_A_SECOND);
}

// ---- The end

void EncounterRules::check_teams(const std::vector<Member>& members) {
  int left[2]{};
  for (const Member& member : members) left[member.team] += member.remaining();
  if (left[0] == 0 && left[1] == 0) {
    result = {-1, "双方装甲力量同时耗尽。"};
  } else if (left[0] == 0 || left[1] == 0) {
    result = {left[0] == 0 ? 1 : 0, "一方全部出击载具已被消灭。"};
  } else if (tickets[0] <= 0 || tickets[1] <= 0) {
    result = {tickets[0] <= 0 ? 1 : 0, "一方战斗积分耗尽。"};
  } else if (time_is_up()) {
    if (!kind.has_objective() && left[0] != left[1])
      result = {left[0] > left[1] ? 0 : 1, "时间结束，获胜方剩余可出战载具较多。"};
    else if (std::abs(tickets[0] - tickets[1]) < SAME)
      result = {-1, "时间结束，双方积分相同。"};
    else
      result = {tickets[0] > tickets[1] ? 0 : 1, "时间结束，获胜方积分领先。"};
  }
}

void EncounterRules::check_alone(const std::vector<Member>& members) {
  int fit = 0, winner = -1;
  for (const Member& member : members) {
    if (member.remaining() == 0) continue;
    ++fit;
    winner = member.team;
  }
  if (fit == 1) result = {winner, "唯一尚有载具可出击的参战者获胜。"};
  if (fit == 0) result = {-1, "所有参战者均已淘汰。"};
  if (fit <= 1 || !time_is_up()) return;

  std::pair best{-1, -1};
  for (const Member& member : members) {
    const std::pair score{member.kills, member.remaining()};
    if (score.second == 0 || score < best) continue;
    // Kills count first, then vehicles left. A tie clears the winner but keeps best, so a later,
    // higher score can still win.
    winner = score == best ? -1 : member.team;
    best = score;
  }
  result = {winner, winner < 0 ? "时间结束，击毁数和剩余载具均并列。" : "时间结束，按击毁数、剩余载具结算。"};
}

}  // namespace tess
