/*
 * Carries out a driver's orders, each a word with a value. obey() finds the word in a table, turns
 * it away if the crew is locked in other work, and otherwise calls the row's handler, which acts
 * on the vehicle and puts the outcome into an Answer. Handlers mostly rely on the called system to
 * return a reason, where an empty one means success. roof_orders() lists what the hatches can do
 * now, and the handler of "roof" builds that same list again to find the order it was sent.
 */
#include "combat/vehicle_orders.hpp"

#include <algorithm>

#include "combat/display/readouts.hpp"
#include "engine/core/text.hpp"
#include "vehicle/design/checks.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/hatch.hpp"

namespace tess::VehicleOrders {

namespace {

// An empty reason gives an empty, unrefused Answer, so a handler can pass on what it was told
// without testing for success.
Answer refusal(const std::string& why) {
  return {.text = why, .refused = !why.empty()};
}

// ---- The crew

Answer work(Vehicle& vehicle, const Value& value) {
  const auto mode = BattleWork::Mode(value.whole(0, BattleWork::REPAIR, BattleWork::EXTINGUISH));
  return mode == BattleWork::NONE ? Answer() : refusal(vehicle.work.toggle(vehicle, mode));
}

Answer toggle_hatches(Vehicle& vehicle, const Value&) {
  return {vehicle.hatches.toggle_all()};
}

Answer order_roof(Vehicle& vehicle, const Value& value) {
  // Matching against a fresh list means that only what is possible now gets done. Once a cover
  // counts as open the list offers only its closing, so a second order to open it finds no match
  // and has no effect.
  for (const RoofOrder& order : roof_orders(vehicle)) {
    if (order.value() != value) continue;
    const std::string why = order.turn != 0 ? vehicle.hatches.turn_cupola(order.hatch, order.turn)
                                            : vehicle.hatches.command(order.hatch, order.cover, order.open);
    // Without a reason against it the order was carried out, and its menu text serves as the
    // report.
    return {why.empty() ? order.text : why};
  }
  return {};
}

Answer operate_optic(Vehicle& vehicle, const Value& value) {
  const auto found = vehicle.model.roof.devices.find(int(value.whole(-1, 0, MAX_ID)));
  // The search must be tested first, since found->first may not be read at the end of the map.
  if (found == vehicle.model.roof.devices.end() || !vehicle.optics.operate(found->first))
    return {"该装置没有可操作的盖板或升降机构。"};
  const RoofFittings::Device& device = found->second;
  // Read after operate(), so the text tells the new state. A device with a cover reports that
  // cover, the others whether they are raised.
  return {device.model.cover ? device.open ? "盖板已打开" : "盖板已关闭"
          : device.raised    ? "潜望镜已升起"
                             : "潜望镜已降下"};
}

Answer switch_engine(Vehicle& vehicle, const Value&) {
  // The order is a toggle. The wanted state is taken before the call and afterwards selects both
  // the text and the voice.
  const bool on = !vehicle.plant.ignition_on;
  if (!vehicle.set_engine(on)) return refusal(Readouts::engine(vehicle));
  return {.text = on ? "发动机正在启动。" : "已切断发动机动力与耗油。",
          .voice = on ? "engine_start_command" : "engine_stop_command"};
}

Answer fire_smoke(Vehicle& vehicle, const Value&) {
  SmokeControl& smoke = vehicle.smoke;
  if (const std::string why = smoke.fire(vehicle); !why.empty()) return refusal(why);
  return {Text::format("控制组 %d · %s", smoke.group, Smoke::MODES[smoke.mode(vehicle)])};
}

Answer choose_smoke_rule(Vehicle& vehicle, const Value& value) {
  vehicle.smoke.choose(vehicle, int(value.whole(-1, 0, MAX_ID + SmokeControl::LAUNCHER)));
  return {};
}

// ---- The guns

Answer fire(Vehicle& vehicle, const Value&) {
  Gunnery& guns = vehicle.gunnery;
  // Without a current weapon nothing is fired and nothing is said. Only an attempt that fires no
  // gun is a refusal.
  return guns.current_weapon() && guns.fire_linked() == 0 ? refusal(guns.last_fire_fault) : Answer();
}

Answer fire_machine_gun(Vehicle& vehicle, const Value&) {
  Gunnery& guns = vehicle.gunnery;
  // The fault is returned as text alone, so unlike in fire() it is not marked as refused.
  return guns.has_machine_gun() && !guns.fire_machine_gun() ? Answer{guns.last_fire_fault} : Answer();
}

Answer fire_group(Vehicle& vehicle, const Value&) {
  if (vehicle.gunnery.active_gun == 0) return {};
  const int fired = vehicle.gunnery.fire_group();
  return {fired > 0 ? Text::format("同组开火 · %d 门", fired) : "同组火炮暂不可开火。"};
}

Answer choose_round(Vehicle& vehicle, const Value& value) {
  if (const std::optional<RoundKind> kind = Arms::round_kind(value.text()))
    vehicle.gunnery.select_ammo(*kind);
  return {};
}

Answer choose_gun(Vehicle& vehicle, const Value& value) {
  // Gun numbers begin at 1, as 0 means no gun. A machine gun can't become the active gun, so such
  // a number leaves the choice as it was.
  const int gun = int(value.whole(0, 1, MAX_ID));
  const WeaponState* weapon = vehicle.gunnery.state(gun);
  if (weapon && !weapon->machine_gun()) vehicle.gunnery.active_gun = gun;
  return {};
}

Answer link_guns(Vehicle& vehicle, const Value& value) {
  if (!vehicle.gunnery.set_link(int(value.whole(-1, 0, MAX_ID)))) return {};
  return {"武器控制 · " + std::string(Design::WEAPON_LINK_NAMES[vehicle.gunnery.link])};
}

Answer toggle_arc(Vehicle& vehicle, const Value& value) {
  Gunnery& guns = vehicle.gunnery;
  const int gun = guns.active_gun;
  // The value must name the gun that is active now. An order meant for a gun that has since been
  // switched away from is dropped instead of flipping the arc of its successor.
  if (gun == 0 || value.whole() != gun) return {};
  guns.set_high_arc(gun, !guns.high_arc(gun));
  return {guns.high_arc(gun) ? "曲射 · 将准星移到目标或地面" : "榴弹炮直射"};
}

Answer next_twin_mode(Vehicle& vehicle, const Value&) {
  WeaponState* weapon = vehicle.gunnery.state(vehicle.gunnery.active_gun);
  if (!weapon || weapon->machine_gun() || weapon->lanes.size() != 2) return {"请选择双联装机炮。"};
  // Steps through the modes and wraps round: with three of them, 2 is followed by 0.
  weapon->mode = WeaponState::Mode((weapon->mode + 1) % int(Auto::MODES.size()));
  return {Text::format("双联机炮 · %s", Auto::MODES[weapon->mode])};
}

Answer refill(Vehicle& vehicle, const Value&) {
  return {vehicle.gunnery.reload_autocannon() ? "正在重新供弹。" : "当前无法补充供弹装置。"};
}

// All handlers share this signature so that one table can hold them; those without use for the
// value leave it unnamed.
struct Row {
  std::string_view word;
  Answer (*obey)(Vehicle& vehicle, const Value& value);
};
constexpr Row ROWS[]{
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
    {"roof", order_roof},               // see RoofOrder
    {"optic", operate_optic},           // a vision device
};

}  // namespace

Answer obey(Vehicle& vehicle, std::string_view word, const Value& value) {
  const Row* row = std::ranges::find(ROWS, word, &Row::word);
  if (row == std::end(ROWS)) return {};
  // A crew at work does nothing else, but its work can be given up, and its driver can make up his mind.
  const bool decides = row->obey == choose_gun || row->obey == choose_smoke_rule;
  // Rows are told apart by handler, not by word. A new row is therefore locked while the crew
  // works unless its handler is added to `decides`.
  if (vehicle.operation_locked() && row->obey != work && !decides) return refusal(vehicle.operation_fault());
  return row->obey(vehicle, value);
}

// ---- The roof

Value RoofOrder::value() const {
  // This is the identity of an order, compared as a whole by order_roof(). The text is left out,
  // and turn alone decides the form: hatch 3 turned right is id 3 with turn -30, without leaf or
  // open.
  return turn != 0 ? Dict{{"id", hatch}, {"turn", turn}}
                   : Dict{{"id", hatch}, {"leaf", cover}, {"open", open}};
}

std::vector<RoofOrder> roof_orders(const Vehicle& vehicle) {
  std::vector<RoofOrder> orders;
  for (const auto& [id, station] : vehicle.model.roof.hatches) {
    const std::string name(Hatch::name_of(station.art.part));
    const std::vector<HatchArt::Station::Cover>& covers = station.art.covers;
    for (const HatchArt::Station::Cover& cover : covers) {
      const int number = cover.shape.number;
      // The act is the opposite of the present state, in line with `open` below.
      const char* act = cover.opened ? "关闭" : "开启";
      const char* side = covers.size() < 2 ? "" : number == 0 ? "（左）" : "（右）";
      orders.push_back({.hatch = id,
                        .cover = number,
                        .open = !cover.opened,
                        .text = Text::format("%s · %s%s  #%d", act, name, side, id)});
    }
    if (!station.art.part.flag("swivel")) continue;
    // Negative is to the right and positive to the left, as the text says.
    for (const double turn : {-30.0, 30.0})
      orders.push_back({.hatch = id,
                        .turn = turn,
                        .text = Text::format("%s · %s转 30° #%d", name, turn < 0 ? "右" : "左", id)});
  }
  return orders;
}

}  // namespace tess::VehicleOrders
