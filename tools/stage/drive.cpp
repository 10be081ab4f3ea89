// A vehicle that drives over a flat field, seen from behind: `--subject` is a sample's file stem.

#include "combat/orbit_camera.hpp"
#include "engine/core/files.hpp"
#include "engine/core/json.hpp"
#include "engine/scene/tree.hpp"
#include "pages.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

namespace {

const Page DRIVE{
    "drive", "a vehicle on a flat field, driving for as long as --wait says", [](Stage& stage) {
      auto& field = stage.add<Node3D>("Field");
      Geometry::paint_world(field, false);
      Geometry::body(field, "Floor", {400, 2, 400}, {0, -1, 0}, Geometry::material(hex_color("7d7a55")));
      const std::string stem = wish.subject.empty() ? "offensive_tank" : wish.subject;
      const Blueprint blueprint = Compiler::compile(
          Design::decode(Json::load(Files::data("assets/presets/" + stem + ".json")).content));
      if (!blueprint.ready()) return;
      Vehicle& vehicle = field.add(Vehicle::prepare(blueprint));
      vehicle.set_engine(true, true);
      vehicle.controls = {0.2, 1};
      auto& camera = field.add<OrbitCamera>();
      camera.make_current();
      camera.follow(vehicle, vehicle.camera_length());
      camera.heading += 0.9;
    }};

}  // namespace

}  // namespace tess
