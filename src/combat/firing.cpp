#include "combat/firing.hpp"

#include "audio/game_audio.hpp"
#include "combat/combat_screen.hpp"
#include "engine/core/text.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

Vehicle* Firing::ready() const {
  return screen_.overlays.is_open(Overlays::INSPECTION) ? nullptr : screen_.driven();
}

void Firing::refuse(const std::string& fault) const {
  GameAudio::get().ui("error");
  screen_.tell(fault);
}

// ---- Triggers

void Firing::fire() {
  Vehicle* vehicle = ready();
  if (!vehicle || screen_.send_driver_action("fire") || !vehicle->gunnery.current_weapon()) return;
  Gunnery& guns = vehicle->gunnery;
  if (guns.fire_linked() == 0 && !guns.last_fire_fault.empty()) refuse(guns.last_fire_fault);
}

void Firing::fire_machine_gun() {
  Vehicle* vehicle = ready();
  if (!vehicle || !vehicle->gunnery.has_machine_gun() || screen_.send_driver_action("mg")) return;
  Gunnery& guns = vehicle->gunnery;
  if (!guns.fire_machine_gun() && !guns.last_fire_fault.empty()) screen_.tell(guns.last_fire_fault);
}

void Firing::fire_group() {
  Vehicle* vehicle = ready();
  if (!vehicle || vehicle->gunnery.active_gun == 0 || screen_.send_driver_action("salvo")) return;
  const int fired = vehicle->gunnery.fire_group();
  screen_.tell(fired > 0 ? Text::format("同组开火 · %d 门", fired) : "同组火炮暂不可开火。");
}

// ---- Rounds and feeds

void Firing::next_round() {
  Vehicle* vehicle = ready();
  const WeaponState* weapon = vehicle ? vehicle->gunnery.current_weapon() : nullptr;
  if (!weapon) return;
  const std::vector<RoundKind> kinds = Arms::ammo_types(weapon->gun);
  const int count = int(kinds.size()), now = int(std::ranges::find(kinds, weapon->kind) - kinds.begin());
  const int first = now == count ? -1 : now;
  for (int step = 1; step < count; ++step) {
    const RoundKind kind = kinds[remainder(first + step, count)];
    if (weapon->stock.count(kind) > 0 && choose_round(kind)) return;
  }
}

bool Firing::choose_round(RoundKind kind) {
  Vehicle* vehicle = screen_.driven();
  if (!vehicle) return false;
  const bool chosen =
      screen_.send_driver_action("ammo", Arms::key(kind)) || vehicle->gunnery.select_ammo(kind);
  if (chosen) screen_.driving.forget_prediction();
  return chosen;
}

bool Firing::has_twin() const {
  const WeaponState* weapon = screen_.driven() ? screen_.driven()->gunnery.current_weapon() : nullptr;
  return weapon && !weapon->machine_gun() && weapon->lanes.size() == 2;
}

void Firing::next_twin_mode() {
  Vehicle* vehicle = ready();
  if (!vehicle || vehicle->operation_locked() || screen_.send_driver_action("auto")) return;
  if (!has_twin()) return screen_.tell("请选择双联装机炮。");
  WeaponState& weapon = *vehicle->gunnery.state(vehicle->gunnery.active_gun);
  const int next = (weapon.mode + 1) % int(Auto::MODES.size());
  weapon.mode = WeaponState::Mode(next);
  screen_.tell(Text::format("双联机炮 · %s", Auto::MODES[next]));
}

void Firing::refill() {
  Vehicle* vehicle = ready();
  if (!vehicle || screen_.send_driver_action("reload")) return;
  screen_.tell(vehicle->gunnery.reload_autocannon() ? "正在重新供弹。" : "当前无法补充供弹装置。");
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
  Vehicle* vehicle = screen_.driven();
  if (!vehicle || !vehicle->gunnery.state(gun)) return;
  vehicle->gunnery.active_gun = gun;
  screen_.send_driver_action("weapon", gun);
  screen_.driving.forget_prediction();
  screen_.ranging.forget();
  if (const std::optional<GunSight::Setting> sight = screen_.gun_sight.setting())
    screen_.gun_sight.restore(*sight);
}

void Firing::next_gun() {
  const Vehicle* vehicle = ready();
  const std::vector<int> choice = guns();
  if (!vehicle || choice.size() < 2) return;
  const auto now = std::ranges::find(choice, vehicle->gunnery.active_gun);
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

void Firing::choose_link(int mode) {
  const Vehicle* vehicle = screen_.driven();
  if (!vehicle || vehicle->operation_locked() || screen_.send_driver_action("weapon_link", mode)) return;
  apply_link(mode);
}

void Firing::apply_link(int mode) {
  Vehicle* vehicle = screen_.driven();
  if (vehicle && vehicle->gunnery.set_link(mode)) screen_.tell("武器控制 · " + link_name());
}

}  // namespace tess
