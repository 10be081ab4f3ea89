/*
 * Turns a tap on the screen into a plate of the structure, and a command into a proposed new
 * shape. `read` fills `mesh` from the design; picking, outlines and edits then work on that copy,
 * so it must be read again once the design has changed. `propose` leaves the copy as it is and
 * hands the result to the editor's proposal.
 */
#include "workshop/shaping/workpiece.hpp"

#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/planning/shape_operations.hpp"

namespace tess {

Dict Workpiece::structure() const {
  return editor_.context().structure(host);
}

void Workpiece::read() {
  mesh = Plan::edit_mesh(structure(), host);
  if (!focus) return;
  // Faces can change places in the list, so the focus stays only if its old place still holds the
  // same plate id.
  const bool there =
      std::size_t(focus->loop) < mesh.faces.size() && mesh.faces[focus->loop].id == focus->face;
  if (!there) focus.reset();
}

Transform Workpiece::pose() const {
  return WeaponLayout::host_pose(editor_.context(), host);
}

std::vector<Vec3> Workpiece::focused_outline() const {
  return focus ? mesh.polygon(mesh.faces[focus->loop]) : std::vector<Vec3>();
}

std::optional<Workpiece::Focus> Workpiece::under(const Vec2& screen) const {
  const VehicleModel* model = editor_.space().model();
  if (!model) return {};
  // Brings the ray into host space, where the mesh lies.
  const Transform inside = (model->body().world() * pose()).rigid_inverse();
  const Sightline line = editor_.space().camera.ray(screen);
  const ArmorPanels pieces = Plan::editable_pieces(mesh);
  const std::optional<Armor::Pick> hit =
      Armor::pick(pieces, inside * line.origin, inside.direction(line.direction), true);
  if (!hit) return {};
  // `hit->panel` counts the editable pieces; their own `panel` leads back to the face in `mesh`.
  const int face = pieces[hit->panel].panel;
  const std::optional<StructureOperations::Patch> patch = StructureOperations::patch(mesh, face, hit->point);
  if (!patch) return {};
  const Polygon flat = Free::project(patch->polygon, hit->point, Free::basis_for(patch->normal));
  return Focus{patch->face, face, hit->point, patch->normal, Rect::of(flat).size()};
}

void Workpiece::propose(const StructureOperations::Command& command, Plan::Motion motion) const {
  const StructureOperations::Edit edited = StructureOperations::edit(mesh, command);
  if (!edited) return editor_.message(edited.error);
  editor_.proposal.present(
      Plan::stage(editor_.context(), host, Plan::free_shape(structure(), edited.mesh), std::move(motion)));
}

}  // namespace tess
