/*
 * Turns nodes with meshes into draw items for the painter. Drawable::draw() drops what is out of
 * range, off the wanted layers or out of reach, then picks a detail and a material for each
 * surface and hands the item to add_to(). MeshNode shows its mesh, or a reshaped copy once blends
 * are set; BatchNode splits the item into runs of instances. World boxes and reshaped meshes are
 * kept between pictures.
 */
#include "engine/render/drawable.hpp"

#include <algorithm>

#include "engine/render/drawing/scene_painter.hpp"
#include "engine/render/instance_set.hpp"

namespace tess {

// With end 70 and end_margin 4, a node is whole up to 68 m, 0.75 at 69 m and gone from 72 m. One
// that begins at 70 with the same margin gives -0.25 at 69 m, the missing quarter. Without a
// margin it switches at the distance itself.
float VisibleRange::shown(double distance) const {
  auto passed = [&](double at, double margin) {  // 0 before the margin, 1 behind it
    return margin > 0 ? clamp((distance - at) / margin + 0.5, 0, 1) : distance >= at ? 1.0 : 0.0;
  };
  double come = begin > 0 ? passed(begin, begin_margin) : 1;
  double gone = end > 0 ? passed(end, end_margin) : 0;
  if (come == 0 || gone == 1) return 0;
  return float(gone > 0 ? 1 - gone : come < 1 ? -come : 1);
}

std::unique_ptr<Node> Drawable::kind_copy() const {
  std::unique_ptr<Drawable> twin = same();
  // Only the appearance is carried over; joined_ and the kept boxes stay the twin's own.
  static_cast<Appearance&>(*twin) = *this;
  return twin;
}

void Drawable::set_surface_material(int surface, MaterialRef paint) {
  if (std::size_t(surface) >= surface_materials.size()) surface_materials.resize(surface + 1);
  surface_materials[surface] = std::move(paint);
}

const MaterialRef& Drawable::active_material(int surface) const {
  // A static null, as the result is a reference and must outlive the call.
  static const MaterialRef NONE;
  if (material) return material;
  if (std::size_t(surface) < surface_materials.size() && surface_materials[surface])
    return surface_materials[surface];
  Mesh* mesh = shown_mesh();
  return mesh && surface < mesh->size() ? mesh->material(surface) : NONE;
}

void Drawable::set_input(std::string_view name, EffectValue value) {
  for (OwnInput& input : inputs) {
    if (input.name != name) continue;
    input.value = std::move(value);
    return;
  }
  inputs.push_back({std::string(name), std::move(value)});
}

Box Drawable::bounds() const {
  return cull_box ? *cull_box : measured_bounds();
}

Box Drawable::world_box(const Transform& pose) const {
  Box own = bounds();
  const MaterialRef& paint = active_material(0);
  if (paint && paint->faces_camera)
    own = Box::around(own.center(), Vec3(length(own.size())));  // turned any way
  // The margin is added after this, so changing it needs no new transform.
  if (own != boxed_ || pose != boxed_pose_) {
    boxed_ = own;
    boxed_pose_ = pose;
    world_box_ = transformed(own, pose);
  }
  return cull_margin > 0 ? world_box_.grown(cull_margin) : world_box_;
}

void Drawable::draw(drawing::ScenePainter& painter, double detail, std::uint32_t seen_layers) const {
  Mesh* mesh = shown_mesh();
  if (!mesh || mesh->size() == 0 || transparency >= 1) return;
  Transform pose = drawn_pose();
  Box box = world_box(pose);
  if (box.empty()) return;
  const Eye& eye = painter.eye();
  drawing::DrawItem item;
  double away = length(box.center() - eye.pose.origin);
  item.shown = range == VisibleRange() ? 1 : range.shown(away);
  if (item.shown == 0) return;

  Casting casting = shadow;
  // Out of the camera's sight, a node can still throw its shadow into the picture.
  if (!(layers & seen_layers)) {
    if (shadow == Casting::OFF) return;
    casting = Casting::ONLY;
  }
  drawing::Reach reach = painter.reach_of(box, casting);
  if (!reach.any()) return;
  reach.distance = float(distance(sorted_at(box), eye.pose.origin));
  item.opacity = float(1 - transparency);
  item.mirrored = pose.mirrors();
  // Poses are given relative to the eye: floats are finest near zero, so things far from the
  // world's origin keep their precision.
  item.instance.set_pose(pose.moved(-eye.pose.origin));

  // What is seen from afar may be drawn with fewer triangles.
  double error = detail * (eye.lens.parallel ? 1 : box.distance(eye.pose.origin));
  // The allowed error is in metres of the world, the mesh's in its own: 0.02 m at a stretch of 2
  // leaves 0.01. The floor keeps the division finite for a node scaled to nothing.
  item.stretch = float(std::max(stretch() * tess::stretch(pose), 1e-6));
  error /= item.stretch;
  for (int surface = 0; surface < mesh->size(); ++surface) {
    item.buffers = &mesh->buffers(surface);
    item.detail = item.buffers->detail_for(error);
    if (item.buffers->triangles(item.detail) == 0) continue;  // too small to be seen
    const MaterialRef& paint = active_material(surface);
    const auto wear = [&](const MaterialRef& shown) {
      item.material = shown.get();
      item.own = shown->effect && !inputs.empty() ? &inputs : nullptr;
    };
    wear(paint ? paint : Material::plain());
    add_to(painter, item, reach);
    if (!overlay) continue;
    // The surface itself was added with the full reach, so the overlay goes without a shadow.
    wear(overlay);
    item.over = true;
    add_to(painter, item, reach.without_shadow());
    item.over = false;
  }
}

void Drawable::add_to(drawing::ScenePainter& painter, const drawing::DrawItem& item,
                      const drawing::Reach& reach) const {
  painter.add(item, reach);
}

void Drawable::kind_shown() {
  joined_.update(*this, &SceneView::drawables);
}

void Drawable::kind_leaving() {
  joined_.leave();
  Node3D::kind_leaving();
}

MeshNode::MeshNode(MeshRef shown, MaterialRef paint) : mesh(std::move(shown)) {
  material = std::move(paint);
}

// An unknown name counts as 0. A weight put back to 0 keeps its entry, so the node goes on showing
// its own copy.
void MeshNode::set_blend(std::string_view name, double weight) {
  auto known = std::find_if(weights_.begin(), weights_.end(), [&](auto& w) { return w.name == name; });
  double had = known == weights_.end() ? 0 : known->weight;
  if (had == weight) return;
  if (known == weights_.end())
    weights_.push_back({std::string(name), weight});
  else
    known->weight = weight;
  reshaped_from_ = nullptr;
}

// The vertices' buffers stay for as long as the mesh is the same.
Mesh* MeshNode::reshaped() const {
  if (!mesh || reshaped_from_ == mesh) return mesh ? reshaped_.get() : nullptr;
  if (!reshaped_ || reshaped_->size() != mesh->size()) reshaped_ = mesh->copy();
  for (int i = 0; i < mesh->size(); ++i) {
    // Blended from the mesh's own surface, not from the last result, so weights do not pile up.
    reshaped_->replace(i, blended(mesh->surface(i), weights_));
    reshaped_->set_material(i, mesh->material(i));
  }
  reshaped_from_ = mesh;
  return reshaped_.get();
}

std::unique_ptr<Drawable> MeshNode::same() const {
  auto twin = std::make_unique<MeshNode>(mesh);
  twin->weights_ = weights_;
  return twin;
}

BatchNode::BatchNode(InstanceSetRef shown, MaterialRef paint) : instances(std::move(shown)) {
  material = std::move(paint);
}

Mesh* BatchNode::shown_mesh() const {
  return instances ? instances->mesh.get() : nullptr;
}

Box BatchNode::measured_bounds() const {
  return instances ? instances->bounds() : Box();
}

double BatchNode::stretch() const {
  return instances->stretch();
}

void BatchNode::add_to(drawing::ScenePainter& painter, const drawing::DrawItem& item,
                       const drawing::Reach& reach) const {
  InstanceSet::Runs runs = instances->runs();
  drawing::DrawItem part = item;
  part.run = runs.upright;
  // An item whose run has count 0 is drawn as a single mesh, so an empty run must not be added.
  if (part.run.count > 0) painter.add(part, reach);
  part.run = runs.mirrored;
  // Mirrored instances in a mirrored node are upright again.
  part.mirrored = !item.mirrored;
  if (part.run.count > 0) painter.add(part, reach);
}

}  // namespace tess
