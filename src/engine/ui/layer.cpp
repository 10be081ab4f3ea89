/*
 * Marks a layer's surface as disarranged when its order changes inside the tree.
 */
#include "engine/ui/layer.hpp"

#include "engine/ui/surface.hpp"

namespace tess {

void Layer::set_order(int order) {
  if (order_ == order) return;
  order_ = order;
  if (auto* surface = in_tree() ? Surface::of(*this) : nullptr) surface->disarranged_ = true;
}

}  // namespace tess
