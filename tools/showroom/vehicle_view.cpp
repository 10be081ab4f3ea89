#include "showroom/vehicle_view.hpp"

#include "showroom/parts.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/model/livery_art.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess {

Node3D& show_vehicle(Node& parent, const Blueprint& blueprint, VehicleLook look) {
  auto& root = parent.add<Node3D>("Vehicle");
  root.set_position({0, blueprint.report->spawn - 0.03, 0});
  const Dict livery = LiveryCatalog::config(blueprint.design);
  const auto* main_livery = LiveryCatalog::find(livery.text("id"));
  Showroom::Paints paints{.coat = Geometry::finish(Geometry::VEHICLE_PAINT, "assets/finish/coated-steel.png",
                                                   1.17, 0.3, 0.61, false),
                          .tint = main_livery ? main_livery->colors[0] : Geometry::VEHICLE_PAINT};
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
    if (!livery.empty()) LiveryArt::Coat({.shell = root, .height = blueprint.report->spawn}).apply(livery);
  }
  return root;
}

}  // namespace tess
