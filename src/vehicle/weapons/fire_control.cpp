/*
 * Looks up the first stabiliser module of a given kind fitted to a given gun, and forms
 * rangefinder keys such as "rangefinder:3" for accessory 3.
 */
#include "vehicle/weapons/fire_control.hpp"

namespace tess::FireControl {

int installed(const Dict& design, ModuleKind stabilizer, int gun) {
  const Array modules = design.array("modules");
  for (std::size_t i = 0; i < modules.size(); ++i) {
    const Dict part = modules.dict(i);
    if (module_kind(part) == stabilizer && part.whole("gun_id") == gun) return int(i);
  }
  return -1;
}

std::string key(int accessory) {
  return "rangefinder:" + std::to_string(accessory);
}

}  // namespace tess::FireControl
