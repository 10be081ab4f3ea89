/*
 * Builds a field under the tree's top node, sets the angles and energy of its sun, adds a floor
 * and returns the field to be filled.
 */
#include "pages.hpp"

#include "shapes/geometry.hpp"

namespace tess {

Node3D& open_ground(Stage& stage, double sun_heading) {
  auto& field = stage.tree().top().add<Node3D>("Field");
  const auto world = Geometry::paint_world(field, false);
  world.sun.set_angles({-38, sun_heading, 0});
  world.sun.energy = 1.4;
  Geometry::body(field, "Floor", {400, 2, 400}, {0, -1, 0}, Geometry::material(hex_color("7d7a55")));
  return field;
}

}  // namespace tess
