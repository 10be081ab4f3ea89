#include "workshop/hall/picking.hpp"

namespace tess {

ScenePick pick_part(const WorkshopSpace&, const Vec2&) {
  return {};
}
ScenePick pick_armor(const WorkshopSpace&, const Vec2&, const VehicleSight&) {
  return {};
}
ScenePick pick_addon(const WorkshopSpace&, const Vec2&) {
  return {};
}
std::vector<ScenePick> pickable_parts(const WorkshopSpace&) {
  return {};
}
std::vector<Box> engineering_bounds(const WorkshopSpace&, const std::vector<PartName>&) {
  return {};
}
void WorkshopSpace::highlight(const ScenePick&) {}
void WorkshopSpace::external_preview(const std::vector<Dict>&, int) {}
void WorkshopSpace::composite_preview(const std::vector<Dict>&, bool) {}
void WorkshopSpace::geometry_diff(const Dict&, const Dict&, int) {}

}  // namespace tess
