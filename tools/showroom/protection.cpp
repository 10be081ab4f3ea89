/*
 * Adds the armour that is mounted on the vehicle, choosing a builder by the key that a record
 * carries. Reactive tiles and composite blocks are gathered in one batch in vehicle space and
 * become a single mesh at the end. External and plain plates get nodes with poses of their own
 * instead.
 */
#include "engine/core/files.hpp"
#include "engine/render/model.hpp"
#include "engine/render/shapes.hpp"
#include "showroom/parts.hpp"
#include "vehicle/compiler/clearance.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/composite_art.hpp"
#include "vehicle/model/external_art.hpp"
#include "vehicle/model/plate_art.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess::Showroom {

namespace {

// Falls back to a plain box of the model's size when no file is named, it can't be loaded or it
// holds no mesh.
MeshRef box_mesh(const ERA::Model& model) {
  const ModelRef file = model.model.empty() ? nullptr : Model::load(std::string(model.model));
  return file && file->first_mesh() ? file->first_mesh() : Mesh::make(Shapes::box(model.size));
}

void add_tile(Geometry::Batches& painted, const Subject& subject, const Dict& tile,
              const MountFrames& surfaces) {
  // The tile's pose comes from the reactive mounts' frames, not from subject.frames. Cells are
  // relative to the tile, hence pose * cell.
  const MeshRef box = box_mesh(ERA::MODELS[tile["era"].whole()]);
  const Transform pose = Plate::pose(tile, surfaces);
  for (const Transform& cell : ERA::cell_poses(tile)) painted.add(*box, pose * cell, subject.paints.coat);
}

void add_external(const Subject& subject, const Dict& plate) {
  const Transform pose = Plate::pose(plate, subject.frames);
  // The order matters: the layout depends on the pose, the metrics on the layout, and the visual
  // on both.
  const auto layout = Clearance::external_layout(subject.context, plate, pose);
  const External::Metrics metrics = External::metrics(plate, subject.frames, layout.get());
  External::build_visual(subject.part("Add-on plate", pose), plate, *layout, metrics.braces,
                         subject.paints.coat);
}

}  // namespace

void add_protection(const Subject& subject) {
  const auto surfaces = ReactiveMounts::frames(subject.context);
  Geometry::Batches painted;  // in vehicle space, so that the pattern runs over it
  for (const Dict& part : records(subject.context.design, "armor")) {
    if (part.has("era")) {
      add_tile(painted, subject, part, *surfaces);
    } else if (part.has("external")) {
      add_external(subject, part);
    } else if (part.has("composite")) {
      const auto layout = Composite::layout(subject.context, part);
      // A composite without a layout, or one flagged as inside, adds nothing.
      if (!layout || part.dict("composite").flag("inside")) continue;
      painted.add(*Composite::mesh(layout->covers), layout->pose, subject.paints.coat);
    } else {
      Plate::build_visual(subject.part("Plate", Plate::pose(part, subject.frames)), part,
                          subject.paints.tint);
    }
  }
  // Added after the loop, when the batch has everything.
  subject.root.add<MeshNode>("Armour blocks", painted.mesh());
}

}  // namespace tess::Showroom
