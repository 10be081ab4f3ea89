#include "online/battle/remote_driving.hpp"

#include "combat/driving.hpp"
#include "online/protocol/protocol.hpp"
#include "vehicle/design/checks.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/weapons/auto.hpp"

namespace tess {

// ---- Controls

void RemoteDriver::drive(Vehicle& vehicle, Time now) const {
  if (!held_) return;
  const BattleMessages::Controls idle;
  const bool obeyed = now - held_->since <= CONTROLS_LIFE && !vehicle.operation_locked();
  const BattleMessages::Controls controls = obeyed ? held_->controls : idle;
  vehicle.controls = controls.steering;
  vehicle.braking = controls.braking;
  vehicle.aim_target = controls.aim;
  if (controls.aim && distance(*controls.aim, vehicle.world_position()) >= AIM_REACH)
    vehicle.aim_target.reset();

  using namespace OnlineProtocol;
  Driving::fire_automatic(vehicle, {.machine_gun = bool(controls.triggers & MG),
                                    .salvo = bool(controls.triggers & SALVO),
                                    .fire = bool(controls.triggers & FIRE)});
}

// ---- Orders

namespace {

using Answer = RemoteDriver::Answer;

Answer work(Vehicle& vehicle, const Value& value) {
  const auto mode = BattleWork::Mode(value.whole(0, BattleWork::REPAIR, BattleWork::EXTINGUISH));
  if (mode == BattleWork::NONE) return {};
  return {.caption = vehicle.work.toggle(vehicle, mode)};
}

Answer fire(Vehicle& vehicle, const Value&) {
  Gunnery& guns = vehicle.gunnery;
  if (!guns.current_weapon() || guns.fire_linked() > 0) return {};
  return {.caption = guns.last_fire_fault};
}

Answer fire_machine_gun(Vehicle& vehicle, const Value&) {
  Gunnery& guns = vehicle.gunnery;
  if (!guns.has_machine_gun() || guns.fire_machine_gun()) return {};
  return {.caption = guns.last_fire_fault};
}

Answer fire_group(Vehicle& vehicle, const Value&) {
  vehicle.gunnery.fire_group();
  return {};
}

Answer switch_engine(Vehicle& vehicle, const Value&) {
  const bool on = !vehicle.plant.ignition_on;
  if (!vehicle.set_engine(on)) return {.caption = "当前无法切换发动机。"};
  return {.voice = on ? "engine_start_command" : "engine_stop_command"};
}

Answer choose_round(Vehicle& vehicle, const Value& value) {
  if (const std::optional<RoundKind> kind = Arms::round_kind(value.text()))
    vehicle.gunnery.select_ammo(*kind);
  return {};
}

Answer choose_gun(Vehicle& vehicle, const Value& value) {
  const int gun = int(value.whole(0, 1, MAX_ID));
  const WeaponState* weapon = vehicle.gunnery.state(gun);
  if (weapon && !weapon->machine_gun()) vehicle.gunnery.active_gun = gun;
  return {};
}

Answer link_guns(Vehicle& vehicle, const Value& value) {
  return {.linked = vehicle.gunnery.set_link(int(value.whole(-1, 0, MAX_ID)))};
}

Answer toggle_arc(Vehicle& vehicle, const Value& value) {
  Gunnery& guns = vehicle.gunnery;
  if (guns.active_gun != 0 && value.whole() == guns.active_gun)
    guns.set_high_arc(guns.active_gun, !guns.high_arc(guns.active_gun));
  return {};
}

Answer next_twin_mode(Vehicle& vehicle, const Value&) {
  WeaponState* weapon = vehicle.gunnery.state(vehicle.gunnery.active_gun);
  if (weapon && !weapon->machine_gun() && weapon->lanes.size() == 2)
    weapon->mode = WeaponState::Mode((weapon->mode + 1) % int(Auto::MODES.size()));
  return {};
}

Answer refill(Vehicle& vehicle, const Value&) {
  vehicle.gunnery.reload_autocannon();
  return {};
}

Answer fire_smoke(Vehicle& vehicle, const Value&) {
  return {.caption = vehicle.smoke.fire(vehicle)};
}

Answer choose_smoke_rule(Vehicle& vehicle, const Value& value) {
  vehicle.smoke.choose(vehicle, int(value.whole(-1, 0, MAX_ID + SmokeControl::LAUNCHER)));
  return {};
}

Answer toggle_hatches(Vehicle& vehicle, const Value&) {
  return {.caption = vehicle.hatches.toggle_all()};
}

// See CrewWork::RoofOrder. The words for what was done come with the order.
Answer order_roof(Vehicle& vehicle, const Value& value) {
  constexpr double TURN = 30;  // °
  constexpr std::size_t LONGEST = 60;
  const Dict order = value.dict();
  const int hatch = int(order["id"].whole(0, 1, MAX_ID)), cover = int(order["leaf"].whole(-1, 0, MAX_ID));
  const double turn = order.real("turn");
  if (!vehicle.model.roof.hatches.contains(hatch)) return {};
  std::string why;
  if (std::abs(turn) == TURN)
    why = vehicle.hatches.turn_cupola(hatch, turn);
  else if (turn == 0 && cover >= 0 && order["open"].kind() == Kind::BOOL)
    why = vehicle.hatches.command(hatch, cover, order.flag("open"));
  else
    return {};
  return {.caption = why.empty() ? OnlineProtocol::clean_text(order.text("caption"), LONGEST) : why};
}

Answer operate_optic(Vehicle& vehicle, const Value& value) {
  const int device = int(value.whole(-1, 0, MAX_ID));
  if (vehicle.model.roof.devices.contains(device)) vehicle.optics.operate(device);
  return {};
}

struct Order {
  std::string_view kind;
  Answer (*obey)(Vehicle& vehicle, const Value& value);
};
constexpr Order ORDERS[]{
    {"work", work},                     // a mode of BattleWork
    {"fire", fire},                     //
    {"mg", fire_machine_gun},           //
    {"salvo", fire_group},              //
    {"engine", switch_engine},          //
    {"ammo", choose_round},             // the round's name
    {"weapon", choose_gun},             // a gun
    {"weapon_link", link_guns},         // a mode of Gunnery::link
    {"arc", toggle_arc},                // the chosen gun
    {"auto", next_twin_mode},           //
    {"reload", refill},                 //
    {"smoke", fire_smoke},              //
    {"smoke_rule", choose_smoke_rule},  // see SmokeControl::choose()
    {"hatch", toggle_hatches},          //
    {"roof", order_roof},               // hatch, and cover or turn
    {"optic", operate_optic},           // a vision device
};

}  // namespace

RemoteDriver::Answer RemoteDriver::obey(Vehicle& vehicle, const BattleMessages::Action& action, Time now) {
  if (last_order_ && now - *last_order_ < ORDER_GAP) return {};
  last_order_ = now;
  const Order* order = std::ranges::find(ORDERS, action.kind, &Order::kind);
  // A crew at work does nothing else, but its work can be given up.
  if (order == std::end(ORDERS) || (vehicle.operation_locked() && order->obey != work)) return {};
  return order->obey(vehicle, action.value);
}

}  // namespace tess
