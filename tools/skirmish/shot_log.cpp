#include "shot_log.hpp"

#include <cstdio>

#include "battle/crews/level.hpp"
#include "engine/core/text.hpp"
#include "vehicle/weapons/arms.hpp"

namespace tess {

bool LoggedBattle::spawn_member(Member& member, int slot, bool setup) {
  if (!Encounter::spawn_member(member, slot, setup)) return false;
  member.vehicle->damage_rng = Random(seed + std::uint32_t(member.combat_id));
  vehicles_[member.combat_id] = member.slots[slot].vehicle->entry.name;
  return true;
}

// Loading takes as many frames as it takes.
void LoggedBattle::countdown(double seconds) {
  if (!std::exchange(counts_, true)) Random::common() = Random(seed);
  Encounter::countdown(seconds);
}

void LoggedBattle::launch(const Shot& shot, Vehicle& source) {
  const Member* member = owner_of(source.combat_id);
  const TankAI* crew = member ? pilot(member->number) : nullptr;
  if (crew && crew->contact) {
    const Contact& target = *crew->contact;
    Series& series = series_[member->number];
    if (series.target != target.combat_id || series.since != target.first_seen)
      series = {target.combat_id, 0, target.first_seen};
    const WeaponState* weapon = source.gunnery.state(shot.gun);
    const int serial = gunfire.next_shot_id;
    aimed_at_[serial] = target.combat_id;
    const Member& enemy = *owner_of(target.combat_id);
    shots_[serial] = {.time = rules.elapsed,
                      .shooter = member->name,
                      .target = enemy.name,
                      .nature = crew->profile.name,
                      .weapon = weapon ? weapon->stats->kind : WeaponKind::MACHINE_GUN,
                      .ammo = shot.round.kind,
                      .order = ++series.count,
                      .seen_for = rules.elapsed - target.first_seen,
                      .gap = target.distance,
                      .own_speed = std::abs(source.speed_kph),
                      .speed = length(target.velocity),
                      .known = tactics.side(enemy.team).contacts.contains(member->number),
                      .facing = dot(level(target.heading), level(source.world_position() - target.center))};
  }
  Encounter::launch(shot, source);
}

void LoggedBattle::impact(const ImpactEvent& event) {
  const auto known = shots_.find(event.shot.serial);
  if (known != shots_.end()) {
    LoggedShot& shot = known->second;
    const Member* shooter = owner_of(event.attacker_id);
    const Member* victim = event.vehicle ? owner_of(event.vehicle->combat_id) : nullptr;
    const bool meant = event.vehicle && event.vehicle->combat_id == aimed_at_[event.shot.serial];
    const bool pierced = event.result && event.result->impact && event.result->impact->penetrated;
    const bool own = victim && shooter && victim != shooter && victim->team == shooter->team &&
                     (!event.vehicle->wrecked() || (event.result && event.result->destroyed));
    const LoggedShot::End end = meant           ? pierced ? LoggedShot::PIERCED : LoggedShot::BOUNCED
                                : own           ? LoggedShot::FRIEND
                                : event.vehicle ? LoggedShot::OTHER
                                                : LoggedShot::GROUND;
    shot.end = std::max(shot.end, end);
  }
  Encounter::impact(event);
}

void LoggedBattle::vehicle_event(const CombatResult& event, Member& member, Vehicle& vehicle) {
  const TankAI* crew = pilot(member.number);
  if (event.destroyed && member.vehicle == &vehicle && crew) {
    const Member* enemy = event.impact ? owner_of(event.impact->attacker_id) : nullptr;
    const Vec3 here = vehicle.world_position(),
               there = enemy && enemy->vehicle ? enemy->vehicle->world_position() : here;
    const TankAI::Status own = crew->status.value_or(TankAI::Status());
    losses_.push_back(
        {.team = member.team,
         .member = member.number,
         .killer = enemy && enemy->team != member.team ? enemy->number : 0,
         .time = rules.elapsed,
         .vehicle = vehicles_[vehicle.combat_id],
         .by = enemy && enemy->team != member.team ? vehicles_[event.impact->attacker_id] : "",
         .at_repairs = crew->action == TankAI::REPAIR,
         .text = Text::format("%.1f %s in %s at %.0f %.0f %s (%s, %s, %s)%s%s by %s at %.0f %.0f, %.0f m: %s",
                              rules.elapsed, member.name, vehicles_[vehicle.combat_id], here.x, here.z,
                              TankAI::ACTION_NAMES[crew->action], crew->behaviour, crew->reason,
                              crew->fire.reason, own.mobile ? "" : ", crippled", own.armed ? "" : ", unarmed",
                              enemy ? enemy->name : "nobody", there.x, there.z, distance(here, there),
                              WRECK_REASONS[event.reason])});
  }
  Encounter::vehicle_event(event, member, vehicle);
}

void print_marksmanship(const LoggedBattle& battle) {
  std::array<int, 2> fired{}, hits{};  // first rounds and later ones
  int friends = 0, machine_gun = 0;
  for (const auto& [serial, shot] : battle.shots()) {
    friends += shot.end == LoggedShot::FRIEND;
    machine_gun += shot.weapon == WeaponKind::MACHINE_GUN;
    if (shot.weapon != WeaponKind::MAIN_GUN) continue;
    const bool later = shot.order > 1;
    ++fired[later];
    hits[later] += shot.end >= LoggedShot::BOUNCED;
  }
  std::printf(
      "  cannons hit with %d of %d first rounds and %d of %d later ones; %d rounds struck friends, %d came "
      "from machine guns\n",
      hits[0], fired[0], hits[1], fired[1], friends, machine_gun);
}

void print(const LoggedShot& shot) {
  static constexpr std::array ENDS{"unseen", "ground", "other", "friend", "bounced", "pierced"};
  std::printf("shot %.2f %s %s %s %s %s order %d seen %.1f gap %.0f own %.0f speed %.1f facing %+.2f %s %s\n",
              shot.time, shot.shooter.c_str(), std::string(shot.nature).c_str(), shot.target.c_str(),
              std::string(weapon_traits(shot.weapon).key).c_str(), std::string(Arms::key(shot.ammo)).c_str(),
              shot.order, shot.seen_for, shot.gap, shot.own_speed, shot.speed, shot.facing,
              shot.known ? "known" : "hidden", ENDS[shot.end]);
}

}  // namespace tess
