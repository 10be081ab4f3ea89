/*
 * Grades each result of a round and keeps the best: record() collects until a kill settles the
 * matter, otherwise finish() gives the grade.
 */
#include "combat/hit_confirmation.hpp"

namespace tess {

HitGrade HitConfirmation::classify(const CombatResult& result) {
  if (result.destroyed) return HitGrade::DESTROYED;
  if (result.wrecked) return HitGrade::NONE;
  // Lost armour alone counts as HIT.
  const bool damaged = std::ranges::any_of(result.hits, [](const PartHit& hit) {
    const bool armor = hit.key.kind == PartKind::EXTERNAL_ARMOR || hit.key.kind == PartKind::COMPOSITE ||
                       hit.key.kind == PartKind::ERA;
    return !armor && hit.after < hit.before;
  });
  return damaged ? HitGrade::DAMAGED : HitGrade::HIT;
}

HitGrade HitConfirmation::record(const CombatResult& result) {
  if (settled_) return HitGrade::NONE;
  // Relies on HitGrade's values rising from NONE to DESTROYED.
  highest_ = std::max(highest_, classify(result));
  return highest_ == HitGrade::DESTROYED ? finish() : HitGrade::NONE;
}

HitGrade HitConfirmation::finish() {
  return std::exchange(settled_, true) ? HitGrade::NONE : highest_;
}

}  // namespace tess
