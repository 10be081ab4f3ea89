#include "showroom/stand_ins.hpp"

#include <array>

#include "shapes/geometry.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/running/road_layout.hpp"

namespace tess::Showroom {

void add_crew(VehicleBody& body) {
  for (const Value& value : body.design().array("modules")) {
    const Dict part = value.dict();
    if (!is_crew(module_kind(part))) continue;
    const Anatomy::Body member = Staffing::body(part, Design::part_pose(body.context(), part));
    MeshSurface skin;
    for (const Anatomy::Body::Piece& piece : member.pieces) {
      for (const Vec3& point : reversed_winding(piece.geometry->triangles))
        skin.positions.push_back(piece.frame * point);
    }
    make_flat_normals(skin);
    const Color color = hex_color(Design::module_spec(module_kind(part)).color);
    body.cabin().add<MeshNode>("Crew member", Mesh::make(std::move(skin)), Geometry::material(color));
  }
}

namespace {

// A tyre with its hub, and the arm that holds it.
void add_road_wheel(VehicleBody& body, const Dict& axle, int side) {
  const MaterialRef rubber = Geometry::material(hex_color("30302d"), 0, 0.92),
                    steel = Geometry::material(Geometry::VEHICLE_PAINT, 0.3),
                    dark = Geometry::material(hex_color("2c2e2b"), 0.2, 0.85);
  const Dict wheel = axle.array("wheels").dict(side);
  const double radius = wheel.real("radius"), width = wheel.real("width"), rim = 0.58 * radius;
  const Vec3 center = RoadLayout::center(axle, side), out = RIGHT * (side == 0 ? -1.0 : 1.0);
  auto& node = body.shell().add<Node3D>("Road wheel");
  node.set_pose({facing(-out, UP), center});  // +z outward
  using Geometry::Station;
  const std::array tyre{
      Station{rim, 0.5 * width},      Station{0.93 * radius, 0.5 * width},  Station{radius, 0.34 * width},
      Station{radius, -0.34 * width}, Station{0.93 * radius, -0.5 * width}, Station{rim, -0.5 * width}};
  node.add<MeshNode>("Tyre", Mesh::make(Geometry::lathe(tyre, 36)), rubber);
  const std::array hub{Station{0, 0.46 * width},         Station{0.3 * rim, 0.46 * width},
                       Station{0.36 * rim, 0.3 * width}, Station{0.86 * rim, 0.26 * width},
                       Station{rim, 0.48 * width},       Station{rim, -0.5 * width},
                       Station{0, -0.5 * width}};
  node.add<MeshNode>("Hub", Mesh::make(Geometry::lathe(hub, 24)), steel);
  const Vec3 anchor = RoadLayout::anchor(axle, side), middle = (anchor + center) * 0.5;
  Geometry::box(body.shell(), "Arm", {std::max(0.1, std::abs(anchor.x - center.x)), 0.12, 0.16}, middle,
                dark);
}

}  // namespace

void add_road_wheels(VehicleBody& body) {
  if (!RoadLayout::active(body.design())) return;
  for (const Value& axle : body.design().dict("road").array("axles")) {
    for (const int side : {0, 1}) add_road_wheel(body, axle.dict(), side);
  }
}

}  // namespace tess::Showroom
