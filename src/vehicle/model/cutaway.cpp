/*
 * Opens a vehicle up to view and closes it again. open() hides the body's shell, then shows or
 * hides the inside of each host, with inner walls made from the armour panels that are kept;
 * close() puts shell, cabins, running gear and crew back. Wall meshes are made when first needed
 * and from then on only switched on and off. In the workshop, modules in conflict are also
 * repainted and the plate that an issue names gets a translucent cover.
 */
#include "vehicle/model/cutaway.hpp"

#include "shapes/geometry.hpp"
#include "vehicle/compiler/inspection.hpp"
#include "vehicle/model/armor/hull_art.hpp"
#include "vehicle/model/armor/shell_art.hpp"
#include "vehicle/model/armor/structural_armor.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

void Cutaway::open(CutawayView view, const Issue& issue) {
  active_ = true;
  view_ = view;
  const VehicleBody& body = model_.body();
  body.shell().set_visible(false);
  // A second open() may ask for a smaller view, so walls of the last one must go before this one's
  // are shown.
  hide_walls();
  for (const int host : body.context().hosts()) {
    body.inside(host).set_visible(shows(view, host));
    if (shows(view, host)) show_walls(host);
  }
  model_.show_running_gear(shows(view, 0));
  model_.add_on.tiles.show_inside(true, view);
  model_.interior.inspect(true, view);
  if (model_.detail != VehicleModel::Detail::WORKSHOP) return;
  mark_conflicts();
  mark_wall(issue.wall);
}

void Cutaway::close() {
  if (!active_) return;
  active_ = false;
  const VehicleBody& body = model_.body();
  hide_walls();
  // A negative wall only frees the marked plate.
  mark_wall(-1);
  body.shell().set_visible(true);
  model_.close_cabins();
  model_.show_running_gear(true);
  model_.add_on.tiles.show_inside(false);
  model_.interior.inspect(false, CutawayView::ALL);
  model_.crew.rest();
}

void Cutaway::hide_walls() {
  // An entry is null where show_walls() found no panels to keep.
  for (auto& [key, wall] : walls_)
    if (wall) wall->set_visible(false);
}

void Cutaway::show_walls(int host) {
  const DesignContext& context = model_.body().context();
  const Dict structure = context.structure(host);
  // The floor of a fixed casemate would hide the crew and engine below it.
  const bool floorless = host != 0 && view_ == CutawayView::ALL &&
                         WeaponLayout::mount_mode(structure) == WeaponLayout::MountMode::FIXED;
  // A fixed turret can need two meshes: host 2 is kept under {2, true} for the whole view and
  // under {2, false} for others, which leave its floor in.
  Handle<MeshNode>& walls = walls_[{host, floorless}];
  if (!walls) {
    ArmorPanels kept = Armor::retained(structure, *StructuralArmor::cabin_walls(context, host));
    if (floorless) std::erase_if(kept, [](const ArmorPanel& panel) { return panel.face == Armor::FLOOR; });
    if (kept.empty()) return;
    walls = Geometry::mesh(
        model_.body().inside(host), host == 0 ? "Visible inner walls and floor" : "Turret interior walls",
        Mesh::make(ShellArt::panels(kept, true, {})), Geometry::material(hex_color("65665e"), 0.17));
  }
  walls->set_visible(true);
}

const Issues& Cutaway::warnings() {
  const DesignContext& context = model_.body().context();
  // Worked out once: later calls answer the same list, even if the design has changed since.
  if (!warnings_) warnings_ = Design::module_issues(context, Design::weapon_profiles(context));
  return *warnings_;
}

void Cutaway::mark_conflicts() {
  // Sets the flag and answers its old value, so the repainting is done once however often the view
  // opens.
  if (std::exchange(flagged_, true)) return;
  const MaterialRef paint = Geometry::material(hex_color("d95d45"), 0.02);
  const std::vector<Node3D*>& modules = model_.body().modules();
  for (const Issue& warning : warnings()) {
    for (const int index : {warning.index, warning.other}) {
      // An issue need not name two modules; an index outside the list is passed over.
      if (index < 0 || index >= std::ssize(modules)) continue;
      if (CrewFigure* person = model_.crew.at(index)) {
        person->flag_conflict();
        continue;
      }
      for (Node* part : modules[index]->children())
        if (auto* drawn = dynamic_cast<Drawable*>(part)) drawn->material = paint;
    }
  }
}

void Cutaway::mark_wall(int wall) {
  // The old plate goes first, so there is at most one.
  if (conflicting_wall_) conflicting_wall_->free();
  conflicting_wall_ = nullptr;
  if (wall < 0) return;
  const Shared<ArmorSolid> room = Hull::profile(model_.body().context())->inner;
  MeshSurface surface = HullArt::face_mesh(*room, std::array{wall}, true);
  if (surface.positions.empty()) return;
  static const MaterialRef PAINT = Material::make({.albedo = {0.98, 0.27, 0.14, 0.28},
                                                   .unshaded = true,
                                                   .mixing = Material::Mixing::ALPHA,
                                                   .both_faces = true});
  // Moved 3 mm against the plate's normal, so that it does not lie in the very plane of the wall
  // and flicker.
  MeshNode& node = Geometry::mesh(model_.body().cabin(), "Conflicting hull plate",
                                  Mesh::make(std::move(surface)), PAINT, room->planes[wall].normal * -0.003);
  node.shadow = Casting::OFF;
  conflicting_wall_ = node;
}

}  // namespace tess
