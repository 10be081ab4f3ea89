/*
 * Books the rounds that leave the vehicle: gun, calibre and pose of each module are worked out
 * once, at construction, so that remove can charge a round's mass, at its place in vehicle space,
 * to the shared SpentMass.
 */
#include "vehicle/simulation/stowage.hpp"

#include "vehicle/modules/modules.hpp"

namespace tess {

Stowage::Stowage(const DesignContext& context, const Report& report, SpentMass& spent)
    : magazines(report.magazines), spent_(spent) {
  const Array modules = context.design.array("modules");
  for (const auto& [module, rounds] : magazines) {
    const Dict part = modules.dict(module);
    const int gun = int(part.whole("gun_id"));
    known_[module] = {gun, Ammo::caliber(context.design, part), Design::part_pose(context, part)};
    by_gun_[gun].push_back(module);
  }
}

std::span<const int> Stowage::stores(int gun) const {
  const auto found = by_gun_.find(gun);
  if (found == by_gun_.end()) return {};
  return found->second;
}

int Stowage::gun_of(int module) const {
  const auto store = known_.find(module);
  return store == known_.end() ? 0 : store->second.gun;
}

Vec3 Stowage::place(int module, const Vec3& at) const {
  return known_.at(module).pose * at;
}

double Stowage::round_mass(int module, RoundKind kind) const {
  return Ammo::mass(known_.at(module).caliber, kind);
}

// The round is copied before it is erased, because its kind and place are still needed. Later
// entries move down by one, so indices taken before the call no longer fit.
RoundKind Stowage::remove(int module, int entry) {
  Magazine& rounds = magazines.at(module);
  const StowedRound round = rounds[entry];
  rounds.erase(rounds.begin() + entry);
  spent_.lose(round_mass(module, round.kind), place(module, round.at));
  return round.kind;
}

}  // namespace tess
