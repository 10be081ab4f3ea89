/*
 * Lends mesh nodes and takes them back hidden, reusing idle ones before making more; handles let
 * it notice nodes that were destroyed while lent or idle.
 */
#include "effects/effect_pool.hpp"

namespace tess {

MeshNode* EffectPool::acquire(Node& parent, const MeshRef& mesh, const MaterialRef& material, bool priority) {
  MeshNode* node = nullptr;
  while (!node && !idle_.empty()) {
    node = idle_.back().get();
    idle_.pop_back();
  }
  if (!node) {
    // Lent nodes may have gone with whoever held them.
    std::erase_if(made_, [](auto& handle) { return !handle; });
    // With a capacity of 48 and a reserve of 8, ordinary requests fail at 40 living nodes,
    // priority ones at 48.
    if (int(made_.size()) >= (priority ? capacity : capacity - reserve)) return nullptr;
    node = &add<MeshNode>();
    node->shadow = Casting::OFF;
    made_.emplace_back(*node);
  }
  node->mesh = mesh;
  node->material = material;
  node->set_pose({});
  if (node->parent() != &parent) node->move_to(parent);
  node->set_visible(true);
  return node;
}

void EffectPool::recycle(MeshNode& node) {
  node.set_visible(false);
  if (node.parent() == this) {
    // A node returned twice would otherwise be lent to two holders.
    if (std::find(idle_.begin(), idle_.end(), Handle<MeshNode>(node)) != idle_.end()) return;
  } else {
    node.move_to(*this);
  }
  idle_.emplace_back(node);
}

}  // namespace tess
