/*
 * Puts a see-through shade under a displayed vehicle; the material is made at the first call and
 * shared by later ones.
 */
#include "workshop/hall/exhibited_vehicle.hpp"

#include "vehicle/model/paint/shell_light.hpp"
#include "workshop/hall/seen.hpp"

namespace tess {

void ExhibitedVehicle::add_ground_shade() {
  static const MaterialRef SHADE = Material::make(
      {.vertex_colors = true, .unshaded = true, .mixing = Material::Mixing::ALPHA, .priority = -4});
  MeshNode& shade =
      overlay(*this, "Ground shade").add<MeshNode>("Shade", ShellLight::ground_shade(context()), SHADE);
  // Lifted 8 mm, so that it does not share a plane with a floor at 0.
  shade.set_position({0, 0.008, 0});
  shade.shadow = Casting::OFF;
}

}  // namespace tess
