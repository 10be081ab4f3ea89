/*
 * Walks through the drawables of a scene in small slices of time and draws each new combination of
 * material, vertices and light once, ahead of need. add() gathers the nodes; work() first has
 * step() go through them, where look_at() orders programs and queues what is new, and then draws
 * the queue. The place within a node outlasts each call, so work() can break off after any step.
 */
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
  if (nodes_.empty()) return 1;
  // The walk counts as the first half and the drawing as the second: 10 of 40 nodes make 0.125.
  if (next_ < nodes_.size()) return 0.5 * double(next_) / double(nodes_.size());
  return rehearsals_.empty() ? 1 : 0.5 + 0.5 * double(drawn_) / double(rehearsals_.size());
}

bool Preparation::work(double seconds) {
  // Without a renderer the walk is skipped, so that a loading loop still comes to its end.
  if (!Gpu::ready()) next_ = nodes_.size();
  const auto done = [this] { return next_ == nodes_.size() && drawn_ == rehearsals_.size(); };
  const std::int64_t end = Clock::microseconds() + std::int64_t(seconds * 1e6);
  // At least one piece of work is done in each call, even when no time is given.
  do {
    if (done()) return true;
    next_ < nodes_.size() ? step() : rehearse(rehearsals_[drawn_++], SceneView::Rehearsal::PICTURE);
  } while (Clock::microseconds() < end);
  return done();
}

void Preparation::step() {
  const Drawable* node = nodes_[next_].get();
  // A node that has gone since add() has no mesh here and is passed over.
  Mesh* mesh = node ? node->shown_mesh() : nullptr;
  if (mesh && surface_ < mesh->size()) {
    look_at(*node);
    // For each surface the lamps count 0, 1 and, if some lamp throws shadows, 2; then the same
    // again for the overlay, if there is one. A surface with both so takes six steps. When no more
    // lamps will come, one step with the highest number replaces the round.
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

void Preparation::look_at(const Drawable& node) {
  const Mesh& mesh = *node.shown_mesh();
  Rehearsal one{.surface = surface_,
                .material = over_ ? node.overlay : node.active_material(surface_),
                .over = over_,
                .see_through = node.transparency > 0,
                .lamps = last_lamps_ ? (lamp_shadows_ ? 2 : 1) : lamps_};
  if (!one.material) one.material = Material::plain();
  const MeshSurface::Kind kind = mesh.buffers(surface_).kind();
  // Another mesh with the same material and kind of vertices brings nothing new, so it is neither
  // copied nor queued.
  if (!known_.emplace(one.material.get(), kind, one.over, one.see_through, one.lamps).second) return;
  one.mesh = mesh.copy();
  rehearse(one, SceneView::Rehearsal::PROGRAMS);
  rehearsals_.push_back(std::move(one));
}

void Preparation::rehearse(const Rehearsal& one, SceneView::Rehearsal how) {
  drawing::DrawItem item;
  item.buffers = &one.mesh->buffers(one.surface);
  item.material = one.material.get();
  item.opacity = one.see_through ? 0.5f : 1;
  item.over = one.over;
  item.stretch = 1e9f;           // too small a thing would throw no shadow
  const bool casts = !one.over;  // what throws none now may do so once it is drawn with its neighbours
  view_.rehearse(item, casts, SceneView::Lamps(one.lamps), how);
}

}  // namespace tess
