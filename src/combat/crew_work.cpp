#include "combat/crew_work.hpp"

#include "audio/game_audio.hpp"
#include "combat/combat_screen.hpp"
#include "engine/core/text.hpp"
#include "vehicle/model/vehicle_model.hpp"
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
  refuse(screen_.driven()->work.toggle(*screen_.driven(), mode));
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
    const std::vector<HatchArt::Station::Cover>& covers = station.art.covers;
    for (const HatchArt::Station::Cover& cover : covers) {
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
  const Dict command{{"id", order.hatch},
                     {"leaf", order.cover},
                     {"open", order.open},
                     {"turn", order.turn},
                     {"caption", order.done}};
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
      Text::format("控制组 %d · %s", vehicle.smoke.group, Smoke::MODES[vehicle.smoke.mode(vehicle)]));
}

void CrewWork::next_smoke_group() {
  if (busy() || screen_.driven()->smoke.running()) return;
  const SmokeControl& smoke = screen_.driven()->smoke;
  const std::vector<int> groups = smoke.groups(*screen_.driven());
  if (groups.size() < 2) return;
  const auto next = std::ranges::upper_bound(groups, smoke.group);
  const int chosen = next == groups.end() ? groups.front() : *next;
  choose_smoke_rule(chosen);
  screen_.tell(Text::format("控制组 %d", chosen));
}

void CrewWork::choose_smoke_rule(int rule) {
  if (busy() || screen_.send_driver_action("smoke_rule", rule)) return;
  screen_.driven()->smoke.choose(*screen_.driven(), rule);
}

}  // namespace tess
