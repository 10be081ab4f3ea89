#include "battle/crews/repairs.hpp"

namespace tess::Repairs {

namespace {

enum class Use { NONE, DRIVING, SEEING, GUN, MACHINE_GUN };

Use use(const HitZone& zone) {
  switch (zone.key.kind) {
    using enum PartKind;
    case TRACK:
    case WHEEL:
    case SUSPENSION:
    case SPROCKET:
    case TRANSMISSION:
    case TIRE:
    case HUB:
    case ROAD_SPRING:
    case ROAD_JOINT:
      return Use::DRIVING;
    case BREECH:
    case BARREL:
    case FEED:
      return Use::GUN;
    case MG_MOUNT:
      return Use::MACHINE_GUN;
    case OPTIC:
      return Use::SEEING;
    case MODULE:
      break;
    default:
      return Use::NONE;
  }
  switch (zone.module) {
    using enum ModuleKind;
    case ENGINE:
    case GEARBOX:
    case FUEL:
    case RADIATOR:
      return Use::DRIVING;
    case HULL_MG:
      return Use::MACHINE_GUN;
    case POWER_MODULE:
      return Use::GUN;
    default:
      return is_drive(zone.module) || is_autoloader(zone.module) ? Use::GUN : Use::NONE;
  }
}

// Guns are worth it as soon as one of their parts has failed, though another weapon still fires.
bool needed(const Vehicle& tank, const HitZone& zone, const Needs& now) {
  switch (use(zone)) {
    case Use::DRIVING:
      return !now.drives;
    case Use::SEEING:
      return !now.sees;
    case Use::GUN:
      return tank.condition.efficiency(zone.key) == 0;
    case Use::MACHINE_GUN:
      return !now.armed;
    default:
      return false;
  }
}

}  // namespace

std::optional<PartKey> next(const Vehicle& tank, const Needs& now) {
  std::optional<PartKey> worst;
  double least = INF;
  for (const HitZone& zone : tank.damage.damage.zones) {
    const double health = tank.condition.health(zone.key);
    if (health >= least || !needed(tank, zone, now) || !tank.work.repairable(tank, zone)) continue;
    least = health;
    worst = zone.key;
  }
  return worst;
}

}  // namespace tess::Repairs
