/*
 * Sets up a vehicle body for display and dresses it, then either bakes its light or turns its
 * shell to glass to show the inside.
 */
#include "showroom/vehicle_view.hpp"

#include "vehicle/model/paint/shell_light.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

// Nobody shoots at it.
struct Exhibited : VehicleBody {
  using VehicleBody::VehicleBody;
  // Lives in the body, so the reference handed to dress() lasts as long as the vehicle.
  ArmorShell armor{*this};
};

}  // namespace

VehicleModel& show_vehicle(Node& parent, const Blueprint& blueprint, VehicleLook look) {
  auto& body = parent.add(std::make_unique<Exhibited>(blueprint.context));
  body.set_name("Vehicle");
  body.set_position({0, blueprint.report->spawn - 0.03, 0});
  VehicleModel& model = VehicleModel::dress(body, body.armor, nullptr, blueprint.report->magazines);
  if (look == VehicleLook::WHOLE) {
    ShellLight::bake_now(body);
    return model;
  }
  for (const int host : blueprint.context->hosts()) body.inside(host).set_visible(true);
  const MaterialRef glass =
      Material::make({.albedo = Geometry::VEHICLE_PAINT.with_alpha(0.22), .mixing = Material::Mixing::ALPHA});
  for (Drawable* node : body.shell().below<Drawable>()) {
    node->material = glass;
    // Glass that cast shadows would darken the interior it is meant to show.
    node->shadow = Casting::OFF;
  }
  return model;
}

}  // namespace tess
