#include "combat/crew_work.hpp"

#include "audio/game_audio.hpp"
#include "combat/combat_screen.hpp"
#include "engine/core/text.hpp"
#include "vehicle/weapons/hatch.hpp"

namespace tess {

bool CrewWork::busy() const {
  return !screen_.driven() || screen_.overlays.any();
}

void CrewWork::refuse(const std::string& why) {
  if (why.empty()) return;
  GameAudio::get().ui("error");
  screen_.tell(why);
}

void CrewWork::toggle(BattleWork::Mode mode) {
  if (busy() || screen_.send_driver_action("work", double(mode))) return;
  Vehicle& vehicle = *screen_.driven();
  if (vehicle.work.mode != mode) return refuse(vehicle.work.begin(vehicle, mode));
  if (mode == BattleWork::REPAIR) {
    vehicle.work.stop(vehicle, "已取消维修。", "repair_interrupted");
  } else {
    vehicle.work.stop(vehicle, "已取消灭火，灭火器已使用。");
  }
}

void CrewWork::toggle_hatches() {
  if (screen_.can_operate() && !screen_.send_driver_action("hatch"))
    screen_.tell(screen_.driven()->hatches.toggle_all());
}

std::vector<CrewWork::RoofOrder> CrewWork::roof_orders() const {
  std::vector<RoofOrder> orders;
  if (!screen_.can_operate()) return orders;
  for (const auto& [id, station] : screen_.driven()->model.roof.hatches) {
    const std::string name(Hatch::name_of(station.art.part));
    const auto& covers = station.art.covers;
    for (const auto& cover : covers) {
      const int number = cover.shape.number;
      const char* act = cover.opened ? "关闭" : "开启";
      const char* side = covers.size() < 2 ? "" : number == 0 ? "（左）" : "（右）";
      const std::string text = Text::format("%s · %s%s  #%d", act, name, side, id);
      orders.push_back({.hatch = id, .cover = number, .open = !cover.opened, .text = text, .done = text});
    }
    if (!station.art.part.flag("swivel")) continue;
    for (const double turn : {-30.0, 30.0}) {
      const std::string text = Text::format("%s · %s转 30° #%d", name, turn < 0 ? "右" : "左", id);
      orders.push_back({.hatch = id, .turn = turn, .text = text, .done = text});
    }
  }
  return orders;
}

void CrewWork::order_roof(const RoofOrder& order) {
  if (!screen_.can_operate()) return;
  const Dict command{
      {"id", double(order.hatch)}, {"leaf", double(order.cover)}, {"open", order.open}, {"turn", order.turn}};
  if (screen_.send_driver_action("roof", command)) return;
  Hatches& hatches = screen_.driven()->hatches;
  const std::string why = order.turn != 0 ? hatches.turn_cupola(order.hatch, order.turn)
                                          : hatches.command(order.hatch, order.cover, order.open);
  screen_.tell(why.empty() ? order.done : why);
}

void CrewWork::fire_smoke() {
  if (busy() || screen_.driven()->model.accessories.smoke_launchers.empty() ||
      screen_.send_driver_action("smoke"))
    return;
  Vehicle& vehicle = *screen_.driven();
  if (const std::string why = vehicle.smoke.fire(vehicle); !why.empty()) return refuse(why);
  screen_.tell(
      Text::format("控制组 %d · %s", vehicle.smoke.group, Smoke::MODES[int(vehicle.smoke.mode(vehicle))]));
}

void CrewWork::next_smoke_group() {
  if (busy() || screen_.driven()->smoke.running()) return;
  SmokeControl& smoke = screen_.driven()->smoke;
  const std::vector<int> groups = smoke.groups(*screen_.driven());
  if (groups.size() < 2) return;
  const auto next = std::ranges::upper_bound(groups, smoke.group);
  smoke.activate(next == groups.end() ? groups.front() : *next);
  screen_.tell(Text::format("控制组 %d", smoke.group));
}

void CrewWork::choose_smoke_rule(int rule) {
  if (busy() || screen_.send_driver_action("smoke_rule", double(rule))) return;
  SmokeControl& smoke = screen_.driven()->smoke;
  if (rule <= Smoke::MAX_GROUP) {
    smoke.activate(rule);
  } else if (rule >= LAUNCHER) {
    smoke.override_single = rule - LAUNCHER;
  } else if (rule == LEFT || rule == RIGHT) {
    smoke.override_single = rule == LEFT ? Smoke::LEFT_ONLY : Smoke::RIGHT_ONLY;
  } else if (rule == AS_DESIGNED) {
    smoke.activate(smoke.group);
  } else {
    smoke.override_mode = Smoke::Mode(rule - MODE);
  }
}

}  // namespace tess
