/*
 * Turns what a guest last held and ordered into actions of his vehicle on the host. hold() keeps
 * only the latest controls, which drive() applies in each step while they are fresh; obey()
 * handles single orders, spaced by ORDER_GAP.
 */
#include "online/battle/remote_driving.hpp"

#include "combat/driving.hpp"
#include "online/protocol/protocol.hpp"

namespace tess {

// ---- Controls

void RemoteDriver::drive(Vehicle& vehicle, Time now) const {
  if (!held_) return;
  const BattleMessages::Controls idle;
  const bool obeyed = now - held_->since <= CONTROLS_LIFE && !vehicle.operation_locked();
  // At 400 ms the held controls still count, at 401 idle ones replace them.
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

VehicleOrders::Answer RemoteDriver::obey(Vehicle& vehicle, const BattleMessages::Action& order, Time now) {
  if (last_order_ && now - *last_order_ < ORDER_GAP) return {};
  // Dropped orders do not move this time, so a flood still gets one through about every 20 ms.
  last_order_ = now;
  if (order.kind == "weapon" && vehicle.operation_locked()) return {.text = vehicle.operation_fault()};
  VehicleOrders::Answer answer = VehicleOrders::obey(vehicle, order.kind, order.value);
  if (order.kind == "engine" && answer.refused) answer.text = "当前无法切换发动机。";
  return answer;
}

}  // namespace tess
