#include "pages.hpp"

#include <algorithm>

#include "shapes/geometry.hpp"
#include "vehicle/compiler/samples.hpp"

namespace tess {

std::optional<Dict> sample_design(std::string_view stem) {
  const auto sample = std::ranges::find(Samples::SAMPLES, stem, &Samples::Sample::stem);
  if (sample == Samples::SAMPLES.end()) return std::nullopt;
  return Samples::read(sample->id)->design;
}

Node3D& open_ground(Stage& stage, double sun_heading) {
  auto& field = stage.tree().top().add<Node3D>("Field");
  const auto world = Geometry::paint_world(field, false);
  world.sun.set_angles({-38, sun_heading, 0});
  world.sun.energy = 1.4;
  Geometry::body(field, "Floor", {400, 2, 400}, {0, -1, 0}, Geometry::material(hex_color("7d7a55")));
  return field;
}

}  // namespace tess
