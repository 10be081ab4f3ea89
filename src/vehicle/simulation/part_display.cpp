/*
 * Passes the present condition of one part on to whatever displays it, the kind of the key
 * choosing between electrics, armour shell and model, and kinds without a branch changing nothing.
 */
#include "vehicle/simulation/part_display.hpp"

#include "vehicle/model/vehicle_model.hpp"

namespace tess {

void show_part_damage(VehicleModel& model, ArmorShell& armor, Electrical& electrics,
                      const Condition& condition, const PartKey& key, const std::optional<Vec3>& point) {
  const double health = condition.health(key);
  const bool works = condition.efficiency(key) > 0;
  const int station = key.station;
  if (key.kind == PartKind::MODULE) {
    electrics.set_health(station, health);
    model.modules.show_pack_damage(station, health);
    if (!works) model.modules.empty_extinguisher(station);
  } else if (key.kind == PartKind::INTERIOR_LINER) {
    model.interior.set_liner_operational(station, works);
  } else if (key.kind == PartKind::COMPOSITE) {
    armor.composite_health[key] = health;
    model.add_on.modules.show_health(key, health);
  } else if (key.kind == PartKind::ERA) {
    // Only the loss is handled: a tile that works is left as it is.
    if (!works) model.add_on.tiles.spend(key);
  } else if (key.kind == PartKind::TRACK || key.kind == PartKind::WHEEL) {
    RunningSide* side = station == 0 || station == 1 ? model.running_sides[station] : nullptr;
    if (!side) return;
    // A working track has its break cleared; a broken one needs `point`, turned into the side's
    // own space, and stays as shown without it.
    if (key.kind == PartKind::WHEEL)
      side->set_wheel_damage(key.index, !works);
    else if (works)
      side->set_break({});
    else if (point)
      side->set_break(side->world().inverse() * *point);
  }
}

}  // namespace tess
