#include "engine/core/files.hpp"
#include "engine/render/model.hpp"
#include "showroom/parts.hpp"
#include "vehicle/model/sights_art.hpp"
#include "vehicle/model/smoke_art.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/sights.hpp"

namespace tess::Showroom {

namespace {

// Decorations are modelled in true size; painted surfaces take the vehicle's colour.
void add_decoration(const Subject& subject, Node3D& node, std::string_view kind, const Vec3& stretch) {
  const ModelRef model = Model::load(Files::data(Decor::model_file(kind)));
  if (!model || !model->first_mesh()) return;
  const MeshRef mesh = model->first_mesh()->copy();
  for (int i = 0; i < mesh->size(); ++i) {
    const MaterialRef finish = mesh->material(i)->copy();
    finish->both_faces = true;
    if (finish->name.starts_with("MAT_DEC01")) finish->albedo = lerp(subject.paints.tint, {1, 1, 1}, 0.5);
    mesh->set_material(i, finish);
  }
  node.add<MeshNode>("Decoration", mesh).set_scale(stretch);
}

// Whose models are still to come: a body of the right size.
void add_stand_in(const Subject& subject, Node3D& node, std::string_view kind, const Vec3& size,
                  bool on_base) {
  const Vec3 middle{0, on_base ? size.y / 2 : 0, 0};
  if (kind == "exhaust_straight" || kind == "exhaust_twin" || kind == "exhaust_swan") {
    for (const double x : kind == "exhaust_twin" ? std::vector{-0.09, 0.09} : std::vector{0.0})
      Geometry::cylinder(node, "Pipe", 0.07, size.z, middle + Vec3(x, 0, 0), subject.paints.steel, 18)
          .set_angles({90, 0, 0});
  } else {
    Geometry::box(node, "Body", size, middle,
                  Addons::is_exhaust(kind) ? subject.paints.steel : subject.paints.coat);
  }
}

}  // namespace

void add_accessories(const Subject& subject) {
  for (const Dict& part : subject.context.design.records("accessories")) {
    const std::string kind = part.text("type");
    const Transform pose = Addons::pose(part, subject.frames, subject.context);
    const Vec3 stretch = Addons::stretch(part), size = Addons::base_size(part) * stretch;
    Node3D& node = subject.part("Accessory", pose);
    if (kind == Smoke::KIND) {
      Smoke::build(node, part, UP * pose.basis, subject.paints.coat, subject.paints.dark);
    } else if (Sights::contains(kind)) {
      Sights::build(node, kind, size, subject.paints.coat, false);
    } else if (Decor::has(kind)) {
      add_decoration(subject, node, kind, stretch);
      if (kind == "antenna")
        Geometry::cylinder(node, "Whip", 0.008, size.y, {0, size.y / 2, 0}, subject.paints.dark, 6);
    } else {
      add_stand_in(subject, node, kind, size, part.flag("base_aligned", part.has("mount")));
    }
  }
}

}  // namespace tess::Showroom
