/*
 * Makes a new bark material that takes only name, texture and tint from the given paint.
 */
#include "world/giving_way.hpp"

namespace tess {

MaterialRef giving_way(const Material& painted) {
  MaterialRef material = Material::make(Effect::named("world/bark"));
  material->name = painted.name;
  material->set("bark", painted.albedo_texture);
  material->set("tint", painted.albedo);
  return material;
}

}  // namespace tess
