#include "showroom/vehicle_view.hpp"

#include "showroom/livery_coat.hpp"
#include "showroom/parts.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess {

namespace {

Showroom::Paints paints_of(const Dict& design) {
  const auto* livery = LiveryCatalog::find(LiveryCatalog::config(design).text("id"));
  Showroom::Paints paints{.tint = livery ? livery->colors[0] : Geometry::VEHICLE_PAINT};
  paints.coat =
      Material::make({.albedo_texture = Texture::make(
                          livery_coat(livery), {.filter = Texture::Filter::ANISOTROPIC, .repeat = true}),
                      .metallic = 0.2,
                      .roughness = 0.72,
                      .mapping = Material::Mapping::OBJECT,
                      .uv_scale = Vec3(1 / (livery ? livery->meters : 4)),
                      .blend_sharpness = 24});
  return paints;
}

}  // namespace

Node3D& show_vehicle(Node& parent, const Blueprint& blueprint, VehicleLook look) {
  auto& root = parent.add<Node3D>("Vehicle");
  root.set_position({0, blueprint.report->spawn - 0.03, 0});
  Showroom::Paints paints = paints_of(blueprint.design);
  if (look == VehicleLook::INSIDE) {
    paints.coat = Material::make({.albedo = paints.tint.with_alpha(0.22), .mixing = Material::Mixing::ALPHA});
  }
  const auto frames = Plate::frames(*blueprint.context, true);
  const Showroom::Subject subject{root, *blueprint.context, *blueprint.report, *frames, paints};
  add_structures(subject);
  add_running_gear(subject);
  add_weapons(subject);
  if (look == VehicleLook::INSIDE) {
    add_interior(subject);
  } else {
    add_protection(subject);
    add_accessories(subject);
  }
  return root;
}

}  // namespace tess
