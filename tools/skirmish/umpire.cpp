#include "umpire.hpp"

#include <cstdio>

#include "engine/core/text.hpp"

namespace tess {

namespace {

constexpr double STEP = 3;      // m: so far counts as driving
constexpr double IN_VIEW = 1;   // s since an enemy has seen him
constexpr double LONGEST = 30;  // s of no use
constexpr double RETURN = 30;   // s until a fresh vehicle stands on the field
constexpr double DEEP = 1.5;    // m below the ground; a ditch is not that steep
constexpr double UPSET = 15;    // s on its side or on its roof

bool exposed(const LoggedBattle& battle, const EncounterPlan::Member& member) {
  for (const EncounterPlan::Member& enemy : battle.members()) {
    if (enemy.team == member.team) continue;
    const Contacts& seen = battle.tactics.side(enemy.team).contacts;
    const auto contact = seen.find(member.number);
    if (contact != seen.end() && battle.rules.elapsed - contact->second.time < IN_VIEW) return true;
  }
  return false;
}

// Who can't drive has nothing else to do meanwhile, and few hurt men take half a minute.
bool loads(const TankAI& crew) {
  const WeaponState* gun = crew.tank.gunnery.current_weapon();
  return crew.status && !crew.status->mobile && gun && gun->cooldown > 0;
}

}  // namespace

void Umpire::complain(const LoggedBattle& battle, const std::string& what, const std::string& why) {
  if (told_.insert(what).second)
    std::printf("  WRONG at %.0f s: %s%s\n", battle.rules.elapsed, what.c_str(), why.c_str());
}

void Umpire::watch(const LoggedBattle& battle) {
  const double seconds = battle.fought() - now_;
  now_ = battle.fought();
  if (battle.phase() != Encounter::Phase::LIVE) return;
  for (const EncounterPlan::Member& member : battle.members()) watch(battle, member, seconds);
}

void Umpire::watch(const LoggedBattle& battle, const EncounterPlan::Member& member, double seconds) {
  Crew& crew = crews_[member.number];
  const Vehicle* tank = member.vehicle.get();
  if (!tank) {
    crew.without = member.remaining() > 0 ? crew.without + seconds : 0;
    if (crew.without > RETURN) complain(battle, member.name + " does not come back");
    return;
  }
  crew.without = 0;
  if (tank->wrecked()) complain(battle, member.name + " fights on in a wreck");
  const TankAI* pilot = battle.pilot(member.number);
  if (!pilot) return complain(battle, member.name + " has no crew");
  watch_place(battle, member, seconds);
  const bool on_post = pilot->action == TankAI::ORDER && pilot->arrived();
  const Vec3 at = tank->world_position();
  if (crew.combat_id != member.combat_id || !(distance(at, crew.at) < STEP) || member.shots != crew.shots ||
      on_post || loads(*pilot) || tank->work.mode != BattleWork::NONE)
    crew = {.at = at, .combat_id = member.combat_id, .shots = member.shots, .upset = crew.upset};
  else if (exposed(battle, member))
    crew.idle += seconds;
  if (crew.idle > LONGEST)
    complain(battle,
             Text::format("%s in %s stands in view", member.name,
                          member.slots[member.active_slot].vehicle->entry.name),
             Text::format(": %s · %s · %s", pilot->behaviour, pilot->reason, pilot->fire.reason));
}

// It stays on the map, above the ground and on its wheels.
void Umpire::watch_place(const LoggedBattle& battle, const EncounterPlan::Member& member, double seconds) {
  const Battlefield& map = battle.battlefield();
  const Vec3 at = member.vehicle->world_position(), up = member.vehicle->world().basis[1];
  const std::string who =
      Text::format("%s in %s", member.name, member.slots[member.active_slot].vehicle->entry.name);
  if (!map.bounds.contains({at.x, at.z}))
    complain(battle, Text::format("%s has left the map at %.0f %.0f", who, at.x, at.z));
  else if (!(at.y > map.elevation({at.x, at.z}) - DEEP))
    complain(battle, Text::format("%s fell through the ground at %.0f %.0f", who, at.x, at.z));
  double& upset = crews_[member.number].upset;
  upset = up.y < 0.3 ? upset + seconds : 0;
  if (upset > UPSET) complain(battle, Text::format("%s lies on its side at %.0f %.0f", who, at.x, at.z));
}

void Umpire::judge(const LoggedBattle& battle) {
  const EncounterRules& rules = battle.rules;
  std::map<int, int> kills, deaths, left;  // the last by team
  for (const Loss& loss : battle.losses()) {
    ++deaths[loss.member];
    if (loss.killer > 0) ++kills[loss.killer];
  }
  for (const EncounterPlan::Member& member : battle.members()) {
    const int destroyed =
        int(std::ranges::count(member.slots, EncounterPlan::Slot::DESTROYED, &EncounterPlan::Sortie::state));
    left[member.team] += int(member.slots.size()) - destroyed;
    if (member.kills != kills[member.number] || member.deaths != deaths[member.number] ||
        destroyed != member.deaths || member.sorties != member.deaths + (member.vehicle ? 1 : 0))
      complain(battle, Text::format("%s has %d kills of %d, %d deaths of %d, %d sorties, %d lost",
                                    member.name, member.kills, kills[member.number], member.deaths,
                                    deaths[member.number], member.sorties, destroyed));
    if (member.hits > member.shots || member.penetrations > member.hits)
      complain(battle, member.name + " hits more often than he fires");
  }
  const auto standing = std::ranges::count_if(left, [](const auto& team) { return team.second > 0; });
  const bool out_of_tickets = rules.kind.has_objective() && std::min(rules.tickets[0], rules.tickets[1]) <= 0;
  const bool timed_out = rules.elapsed >= rules.duration();
  if (standing > 1 && !out_of_tickets && !timed_out) complain(battle, "it ended for no reason");
  const int winner = rules.result->winner;
  if (winner >= 0 && left[winner] == 0) complain(battle, "who has nothing left has won");
  if (standing == 1 && (winner < 0 || left[winner] == 0)) complain(battle, "who is left has not won");
  if (!rules.kind.has_objective() &&
      (rules.tickets[0] != Standing::INITIAL_TICKETS || rules.tickets[1] != Standing::INITIAL_TICKETS))
    complain(battle, "tickets were lost without an objective");
}

}  // namespace tess
