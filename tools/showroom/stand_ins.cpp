/*
 * Puts a flat-shaded figure into the body's cabin for each crew record among the design's modules,
 * in the colour of its module kind.
 */
#include "showroom/stand_ins.hpp"

#include "shapes/geometry.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/modules/modules.hpp"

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
    // The node has no pose of its own; the part pose given to Staffing::body() is what places the
    // figure.
    body.cabin().add<MeshNode>("Crew member", Mesh::make(std::move(skin)), Geometry::material(color));
  }
}

}  // namespace tess::Showroom
