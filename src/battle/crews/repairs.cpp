#include "battle/crews/repairs.hpp"

namespace tess::Repairs {

namespace {

// Guns are worth it as soon as one of their parts hardly works, though they or another weapon still fire:
// through a worn breech it takes five times as long to load, and ten seconds to mend it.
constexpr double HARDLY = 0.4;

// What keeps it on the spot. With a broken wheel or radiator it still gets behind the next corner.
bool holds_it(Breakable kind) {
  constexpr Breakable KINDS[]{ModuleKind::ENGINE,     ModuleKind::GEARBOX, PartKind::TRACK,
                              PartKind::SPROCKET,     PartKind::HUB,       PartKind::ROAD_JOINT,
                              PartKind::TRANSMISSION, PartKind::OPTIC};
  return std::ranges::count(KINDS, kind) > 0;
}

bool needed(const Vehicle& tank, const HitZone& zone, const Needs& now) {
  switch (part_spec(zone.kind()).needed_for) {
    using enum PartSpec::Need;
    case DRIVING:  // who still moves has fuel left
      return !now.drives && !(now.moves && zone.module == ModuleKind::FUEL);
    case SEEING:
      return !now.sees;
    case GUN:
      return now.rounds && tank.condition.efficiency(zone.key) < HARDLY;
    case MACHINE_GUN:
      return !now.armed;
    case UNKNOWN:
    case LATER:
      break;
  }
  return false;
}

}  // namespace

std::optional<PartKey> next(const Vehicle& tank, const Needs& now) {
  std::optional<PartKey> worst;
  double least = INF;
  for (const HitZone& zone : tank.damage.damage.zones) {
    const double later = !now.moves && !holds_it(zone.kind()) ? 1 : 0;  // than all that is broken and does
    const double health = tank.condition.health(zone.key) + later;
    if (health >= least || !needed(tank, zone, now) || !tank.work.repairable(tank, zone)) continue;
    least = health;
    worst = zone.key;
  }
  return worst;
}

}  // namespace tess::Repairs
