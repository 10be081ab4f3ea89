/*
 * Registers a vehicle's zones once, at construction, and afterwards finds them by module, fitting
 * or optic, or by closeness to a point. The finders give null for an unknown key. measure_envelope
 * comes last because the envelope has to take in the zones added before it.
 */
#include "vehicle/damage/damage_model.hpp"

namespace tess {

int damage_level(double health, double failure) {
  // The first match wins: with a failure of 0.2, health 0.2 gives 3, 0.3 gives 2 and 0.7 gives 1.
  return health <= failure ? 3 : health < 0.5 ? 2 : health < 0.995 ? 1 : 0;
}

DamageModel::DamageModel(VehicleBody& body, ArmorShell& armor, VehicleModel& model)
    : body_(body), armor_(armor), model_(model) {
  add_modules();
  add_guns();
  add_smoke_launchers();
  add_lookouts();
  add_fittings();
  add_running_gear();
  add_road_gear();
  add_interior_fittings();
  measure_envelope();
}

const HitZone* DamageModel::module_zone(int module) const {
  const auto found = modules_.find(module);
  return found == modules_.end() ? nullptr : found->second;
}
const HitZone* DamageModel::fitting_zone(const PartKey& key) const {
  const auto found = fittings_.find(key);
  return found == fittings_.end() ? nullptr : found->second;
}
const HitZone* DamageModel::optical_zone(int optic) const {
  const auto found = optics_.find(optic);
  return found == optics_.end() ? nullptr : found->second;
}

std::vector<DamageModel::Neighbour> DamageModel::nearby(const Victim& vehicle, const Vec3& point, int host,
                                                        double radius, const PartKey& source) const {
  std::vector<Neighbour> found;
  const auto look = [&](const HitZone& zone) {
    if (!vehicle.damage_zone_present(zone)) return;
    const Vec3 middle = zone.anchor->world() * zone.bounds.center();
    const double away = distance(middle, point);
    // A radius of 0 finds nothing, so it is never divided by. At 0.5 m within a radius of 2 m the
    // weight is 0.75.
    if (away < radius) found.push_back({&zone, middle, 1 - away / radius});
  };
  // The hull's room also takes the zones in the turret ring. Only inner zones are compared with
  // source.
  for (const HitZone* zone : internal_)
    if (zone->key != source && (zone->host == host || (host == 0 && zone->ring))) look(*zone);
  for (const HitZone* zone : exposed_)
    if (zone->carrier == host) look(*zone);
  return found;
}

}  // namespace tess
