/*
 * Turns the driver's wishes for repair, firefighting and smoke into orders for the screen, and
 * drops them while nobody drives or an overlay is open.
 */
#include "combat/crew_work.hpp"

#include "combat/combat_screen.hpp"
#include "engine/core/text.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

bool CrewWork::busy() const {
  return !screen_.driven() || screen_.overlays.any();
}

void CrewWork::toggle(BattleWork::Mode mode) {
  if (!busy()) screen_.order("work", int(mode));
}

void CrewWork::fire_smoke() {
  if (!busy() && !screen_.driven()->model.accessories.smoke_launchers.empty()) screen_.order("smoke");
}

void CrewWork::next_smoke_group() {
  if (busy() || screen_.driven()->smoke.running()) return;
  const SmokeControl& smoke = screen_.driven()->smoke;
  const std::vector<int> groups = smoke.groups(*screen_.driven());
  if (groups.size() < 2) return;
  // The search relies on ascending groups. With groups 1, 2 and 4, group 2 leads to 4, and 4 finds
  // nothing higher and wraps round to 1.
  const auto next = std::ranges::upper_bound(groups, smoke.group);
  const int chosen = next == groups.end() ? groups.front() : *next;
  choose_smoke_rule(chosen);
  screen_.tell(Text::format("控制组 %d", chosen));
}

void CrewWork::choose_smoke_rule(int rule) {
  if (!busy()) screen_.order("smoke_rule", rule);
}

}  // namespace tess
