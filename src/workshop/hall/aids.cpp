#include "workshop/hall/aids.hpp"

namespace tess {

void weapon_arc_preview(WorkshopSpace&, const WeaponArc&) {}
void clear_weapon_arc(WorkshopSpace&) {}
void smoke_preview(WorkshopSpace&, const SmokePlan&) {}
int pick_smoke_tube(const WorkshopSpace&, const Vec2&, int) {
  return -1;
}
void observation_preview(WorkshopSpace&, int) {}
void road_envelopes(WorkshopSpace&, const std::set<std::pair<int, int>>&, int) {}
std::optional<ReactiveAnchor> reactive_anchor(const WorkshopSpace&, const Sightline&, double) {
  return {};
}
Obstacles decoration_obstacles(const WorkshopSpace&) {
  return {};
}

}  // namespace tess
