/*
 * Keeps people and parts in two maps and answers for both on one scale. A module index found in
 * the crew map is a seat; every other key goes to the parts.
 */
#include "vehicle/simulation/condition.hpp"

namespace tess {

// Has to come first: until a seat is entered here, set_health() files it as a part.
void Condition::setup(std::span<const CrewMember> roster) {
  for (const CrewMember& member : roster) crew[member.index] = 100;
}

double Condition::health(const PartKey& key) const {
  if (key.kind == PartKind::MODULE) {
    if (const auto seat = crew.find(key.station); seat != crew.end()) return seat->second / 100;
  }
  const auto part = parts.find(key);
  return part == parts.end() ? 1 : part->second;
}

double Condition::efficiency(const PartKey& key) const {
  const double left = health(key);
  const bool seat = key.kind == PartKind::MODULE && is_seat(key.station);
  // Exactly at the limit counts as failed: a part at 0.05 gives 0, one at 0.06 gives 0.06.
  return left > (seat ? CREW_FAILS : PART_FAILS) ? left : 0;
}

double Condition::module_efficiency(int module) const {
  return module < 0 ? 0 : efficiency(module_key(module));
}

void Condition::set_health(const PartKey& key, double health) {
  if (key.kind == PartKind::MODULE && is_seat(key.station))
    crew[key.station] = health * 100;
  else
    parts[key] = health;
}

bool Condition::able(int seat) const {
  const auto member = crew.find(seat);
  return member != crew.end() && member->second > CREW_FAILS * 100;
}

}  // namespace tess
