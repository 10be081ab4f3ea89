#include "combat/crew_work.hpp"

#include "audio/game_audio.hpp"
#include "combat/combat_screen.hpp"
#include "engine/core/text.hpp"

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

}  // namespace tess
