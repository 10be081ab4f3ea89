/*
 * Gives the figures of a crew something to do in each step. step() runs down the timers that
 * observe() and call() set, then asks act_of() for one act per member, read from condition, crew
 * change and gunnery. The first case that fits wins, so being disabled comes before any duty.
 */
#include "vehicle/simulation/crew_motion.hpp"

#include "vehicle/model/inside/crew_figures.hpp"

namespace tess {

void CrewMotion::step(double steering, bool locked, double seconds) {
  observing_ = std::max(0.0, observing_ - seconds);
  calling_ = std::max(0.0, calling_ - seconds);
  for (const CrewMember& member : parts_.roster) {
    CrewFigure* figure = parts_.figures.at(member.index);
    // Figures that are missing or have left, and seats without an occupant, are passed over.
    if (!figure || figure->left() || !parts_.change.occupants.contains(member.index)) continue;
    const Act act = act_of(member, steering, locked);
    figure->work(act.work, act.amount, seconds);
  }
}

CrewMotion::Act CrewMotion::act_of(const CrewMember& member, double steering, bool locked) const {
  const int seat = member.index;
  if (!parts_.condition.able(seat) || parts_.condition.stun.contains(seat)) return {CrewActivity::DOWN, 1};
  if (locked || parts_.change.departing.contains(seat)) return {CrewActivity::REST, 0};
  const Gunnery& gunnery = parts_.gunnery;
  // True while the weapon at that station is still in its cycle; a station without a weapon state
  // does not count.
  const auto recoils = [&](const auto& station) {
    const WeaponState* weapon = gunnery.state(station.first);
    return weapon && weapon->cycle > 0;
  };
  if (member.has(Duty::LOADER) && std::ranges::any_of(member.stations, recoils))
    return {CrewActivity::LOAD, 1};
  if (observing_ > 0 && member.has(Duty::COMMANDER)) return {CrewActivity::OBSERVE, 1};
  if (calling_ > 0 && member.has(Duty::RADIO_OPERATOR)) return {CrewActivity::RADIO, 1};
  if (gunnery.bow_cooldown > 0 && member.has(Duty::HULL_GUNNER)) return {CrewActivity::AIM, 0.9};
  if (gunnery.aim_motion != Vec2(0.0) && member.has(Duty::GUNNER) &&
      member.stations.contains(gunnery.active_gun))
    return {CrewActivity::AIM, 0.58 + 0.42 * std::min(1.0, length(gunnery.aim_motion))};
  // Whoever has nothing else to do gets the driving pose at amount 0.
  return {CrewActivity::DRIVE, member.has(Duty::DRIVER) ? steering : 0};
}

}  // namespace tess
