/*
 * Carries out the driver's choice of round and gun, and answers what the display asks about them.
 * The stepping methods find the next candidate and hand it to choose_round() or choose_gun(),
 * which pass the order to the screen and drop what was worked out for the choice before. Stepping
 * and choosing a gun go through ready() and do nothing during an inspection, while the questions
 * look at the driven vehicle directly.
 */
#include "combat/firing.hpp"

#include "combat/combat_screen.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

Vehicle* Firing::ready() const {
  return screen_.overlays.is_open(Overlays::INSPECTION) ? nullptr : screen_.driven();
}

// ---- Rounds and feeds

void Firing::next_round() {
  Vehicle* vehicle = ready();
  const WeaponState* weapon = vehicle ? vehicle->gunnery.current_weapon() : nullptr;
  if (!weapon) return;
  const std::vector<RoundKind> kinds = Arms::ammo_types(weapon->gun);
  const int count = int(kinds.size()), now = int(std::ranges::find(kinds, weapon->kind) - kinds.begin());
  // A kind that isn't in the list counts as -1, so the search begins at the first. Of three kinds
  // with the second chosen, it tries the third, then the first.
  const int first = now == count ? -1 : now;
  for (int step = 1; step < count; ++step) {
    const RoundKind kind = kinds[remainder(first + step, count)];
    if (weapon->stock.count(kind) > 0) return choose_round(kind);
  }
}

void Firing::choose_round(RoundKind kind) {
  screen_.order("ammo", Arms::key(kind));
  // The kept impact point was worked out for the round before.
  screen_.driving.forget_prediction();
}

bool Firing::has_twin() const {
  const WeaponState* weapon = screen_.driven() ? screen_.driven()->gunnery.current_weapon() : nullptr;
  return weapon && !weapon->machine_gun() && weapon->lanes.size() == 2;
}

// ---- Which gun

std::vector<int> Firing::guns() const {
  std::vector<int> found;
  if (const Vehicle* vehicle = screen_.driven())
    for (const WeaponState& weapon : vehicle->gunnery.states)
      if (!weapon.machine_gun()) found.push_back(weapon.id);
  return found;
}

void Firing::choose_gun(int gun) {
  Vehicle* vehicle = ready();
  if (!vehicle || !vehicle->gunnery.state(gun)) return;
  vehicle->gunnery.active_gun = gun;  // at once, wherever it is driven
  screen_.order("weapon", gun);
  screen_.driving.forget_prediction();
  screen_.ranging.forget();
  // The sight's setting is applied again last, when the active gun is already the new one.
  if (const std::optional<GunSight::Setting> sight = screen_.gun_sight.setting())
    screen_.gun_sight.restore(*sight);
}

void Firing::next_gun() {
  const Vehicle* vehicle = ready();
  const std::vector<int> choice = guns();
  if (!vehicle || choice.size() < 2) return;
  const auto now = std::ranges::find(choice, vehicle->gunnery.active_gun);
  // With guns 2, 5 and 7 the one after 7 is 2. An active gun outside the list, such as a machine
  // gun, also leads to the first.
  choose_gun(now == choice.end() || now + 1 == choice.end() ? choice.front() : *(now + 1));
}

int Firing::group() const {
  const Vehicle* vehicle = screen_.driven();
  const WeaponState* weapon = vehicle ? vehicle->gunnery.current_weapon() : nullptr;
  return weapon ? weapon->group : 0;
}

bool Firing::has_group() const {
  const int wanted = group();
  if (wanted <= 0) return false;
  // The chosen gun counts itself, hence more than one. A group above 0 also proves that there is a
  // driven vehicle.
  return std::ranges::count_if(screen_.driven()->gunnery.states, [&](const WeaponState& weapon) {
           return !weapon.machine_gun() && weapon.group == wanted;
         }) > 1;
}

// ---- What moves with it

std::string Firing::link_name() const {
  const Vehicle* vehicle = screen_.driven();
  return std::string(
      Design::WEAPON_LINK_NAMES[vehicle ? vehicle->gunnery.link : Design::WeaponLink::INDEPENDENT]);
}

}  // namespace tess
