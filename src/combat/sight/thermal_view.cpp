/*
 * Keeps a heat film on the armour of each listed vehicle except the observer's. Each update takes
 * films off vehicles that no longer belong, covers new ones, then sets the heat of all from engine
 * temperature and fires. Every film remembers the overlay it replaced, so that uncover can put it
 * back.
 */
#include "combat/sight/thermal_view.hpp"

#include "vehicle/model/common/art_marks.hpp"

namespace tess {

void ThermalView::update(const std::vector<Handle<Vehicle>>& vehicles, const Vehicle* observer) {
  // Must come first: it drops entries whose vehicle is gone, and warm dereferences the handle
  // without a check.
  std::erase_if(entries_, [&](const Entry& entry) {
    const bool stays = entry.vehicle && entry.vehicle.get() != observer &&
                       std::ranges::find(vehicles, entry.vehicle) != vehicles.end();
    if (!stays) uncover(entry);
    return !stays;
  });
  for (const Handle<Vehicle>& vehicle : vehicles)
    if (vehicle && vehicle.get() != observer &&
        std::ranges::find(entries_, vehicle, &Entry::vehicle) == entries_.end())
      entries_.push_back(cover(*vehicle));
  for (const Entry& entry : entries_) warm(entry);
}

void ThermalView::clear() {
  for (const Entry& entry : entries_) uncover(entry);
  entries_.clear();
}

ThermalView::Entry ThermalView::cover(Vehicle& vehicle) {
  Entry entry{.vehicle = vehicle};
  const auto add = [&](MeshNode* mesh, bool hull) {
    if (!mesh) return;
    // Each mesh gets its own material, since hull and other parts are given different heat.
    const MaterialRef heat = Material::make(Effect::named("combat/sight/heat"));
    heat->mixing = Material::Mixing::ALPHA;
    heat->priority = -8;
    heat->fog = false;  // heat gets through
    entry.films.push_back({mesh, heat, mesh->overlay, hull});
    mesh->overlay = heat;
  };
  for (const int host : vehicle.body.context().hosts()) add(armor_skin(vehicle.body, host), host == 0);

  const int engine = vehicle.report.engine_index;
  // The engine's warm spot is set on the hull's film alone, and only if that was the first one
  // added.
  if (entry.films.empty() || !entry.films[0].hull || engine < 0) return entry;
  const Dict hull = vehicle.design().dict("hull");
  Material& film = *entry.films[0].heat;
  film.set("heat_origin", vehicle.body.modules()[engine]->relative_to(vehicle.body).origin);
  film.set("heat_radius",
           Vec3(hull.real("width") * 0.56, hull.real("height") * 0.83, hull.real("length") * 0.25));
  return entry;
}

void ThermalView::warm(const Entry& entry) {
  const Vehicle& vehicle = *entry.vehicle;
  // 22 or less counts as cold and 114 as fully warm. At 68 warmth is 0.5: the hull's shell gets
  // 0.195, other parts 0.145, and a fire lifts the hull to 0.615.
  const double warmth = clamp((vehicle.plant.temperature - 22) / 92, 0, 1);
  const bool burns = !vehicle.damage.fires.empty();
  for (const Film& film : entry.films) {
    film.heat->set("shell_heat",
                   0.08 + (film.hull ? 0.23 * warmth + 0.42 * burns : 0.13 * warmth + 0.34 * burns));
    if (film.hull) film.heat->set("local_heat", 0.62 * warmth + 0.11 * vehicle.plant.running);
  }
}

void ThermalView::uncover(const Entry& entry) {
  // An overlay that something else has put on since is left alone.
  for (const Film& film : entry.films)
    if (film.mesh && film.mesh->overlay == film.heat) film.mesh->overlay = film.before;
}

}  // namespace tess
