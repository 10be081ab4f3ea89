#include "engine/render/preparation.hpp"

#include "engine/core/clock.hpp"
#include "engine/render/drawing/scene_painter.hpp"
#include "engine/render/instance_set.hpp"
#include "engine/render/light_nodes.hpp"

namespace tess {

void show_later(Node& scene, MeshRef mesh, MaterialRef material) {
  scene.add<MeshNode>("Shown later", std::move(mesh), std::move(material)).set_visible(false);
}

bool Preparation::hides(const SceneView& view) {
  return view.covered_;
}

void Preparation::add(const Node& scene) {
  auto look = [&](const Node& node) {
    if (auto* drawable = dynamic_cast<const Drawable*>(&node)) nodes_.emplace_back(*drawable);
    if (auto* lamp = dynamic_cast<const LampNode*>(&node)) lamp_shadows_ |= lamp->shadows;
  };
  look(scene);
  scene.walk(look);
}

double Preparation::share() const {
  return nodes_.empty() ? 1 : double(next_) / double(nodes_.size());
}

bool Preparation::work(double seconds) {
  if (!Gpu::ready()) next_ = nodes_.size();
  std::int64_t end = Clock::microseconds() + std::int64_t(seconds * 1e6);
  do {
    if (next_ == nodes_.size()) return true;
    step();
  } while (Clock::microseconds() < end);
  return next_ == nodes_.size();
}

void Preparation::step() {
  const Drawable* node = nodes_[next_].get();
  Mesh* mesh = node ? node->shown_mesh() : nullptr;
  if (mesh && surface_ < mesh->size()) {
    rehearse(*node);
    lamps_ = last_lamps_ ? 0 : (lamps_ + 1) % (lamp_shadows_ ? 3 : 2);
    if (lamps_ > 0) return;
    over_ = !over_ && node->overlay;
    if (!over_) ++surface_;
    return;
  }
  if (auto* batch = dynamic_cast<const BatchNode*>(node); batch && mesh) batch->instances->runs();
  ++next_;
  surface_ = lamps_ = 0;
  over_ = false;
}

void Preparation::rehearse(const Drawable& node) {
  const int lamps = last_lamps_ ? (lamp_shadows_ ? 2 : 1) : lamps_;
  MaterialRef material = over_ ? node.overlay : node.active_material(surface_);
  if (!material) material = Material::plain();
  drawing::DrawItem item;
  item.buffers = &node.shown_mesh()->buffers(surface_);
  item.material = material.get();
  item.opacity = float(node.transparency > 0 ? 0.5 : 1);
  item.over = over_;
  bool casts = !over_ && node.shadow != Casting::OFF;
  if (rehearsed_.emplace(material, item.buffers->kind(), over_, item.opacity < 1, casts, lamps).second)
    view_.rehearse(item, casts, SceneView::Lamps(lamps));
}

}  // namespace tess
