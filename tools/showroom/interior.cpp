/*
 * Fills the vehicle with its crew, modules and gun breeches, all as nodes below the subject's
 * root. Records of modules are split by kind: crew become one body mesh, other modules a set of
 * boxes in the module's own space. Guns follow in a second pass and add their breech and recoil
 * unit.
 */
#include "showroom/parts.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/gun_parts.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Showroom {

namespace {

void add_member(const Subject& subject, const Dict& part, const MaterialRef& paint) {
  const Anatomy::Body body = Staffing::body(part, Design::part_pose(subject.context, part));
  MeshSurface skin;
  for (const Anatomy::Body::Piece& piece : body.pieces) {
    // The triangles are turned round before make_flat_normals() runs, as the normals have to match
    // the final winding. The mesh node gets no pose, so piece.frame has to carry each point all
    // the way into vehicle space.
    for (const Vec3& point : reversed_winding(piece.geometry->triangles))
      skin.positions.push_back(piece.frame * point);
  }
  make_flat_normals(skin);
  subject.root.add<MeshNode>("Crew member", Mesh::make(std::move(skin)), paint);
}

}  // namespace

void add_interior(const Subject& subject) {
  const Dict& design = subject.context.design;
  for (const Dict& part : records(design, "modules")) {
    const Design::ModuleSpec& kind = Design::module_spec(module_kind(part));
    const MaterialRef paint = Geometry::material(hex_color(kind.color));
    if (is_crew(kind.kind)) {
      add_member(subject, part, paint);
      continue;
    }
    Node3D& node = subject.part(kind.name, Design::part_pose(subject.context, part));
    // These boxes are local to the module; the pose of the node places them.
    for (const Box& box : Design::local_module_boxes(part, design))
      Geometry::box(node, "Box", box.size(), box.center(), paint);
  }
  for (const Dict& gun : records(design, "guns")) {
    Node3D& node = subject.part("Breech", WeaponLayout::gun_pose(subject.context, gun));
    const Design::GunPieces pieces = Design::weapon_parts(gun, design);
    for (const Design::GunPiece& piece : {pieces.breech, pieces.recoil_unit})
      Geometry::box(node, "Piece", piece.size, piece.center, subject.paints.steel);
  }
}

}  // namespace tess::Showroom
