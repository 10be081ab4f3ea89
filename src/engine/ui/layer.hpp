#pragma once

#include "engine/scene/node.hpp"

namespace tess {

// An overlay above the 3D picture. Layers with higher numbers lie above lower ones
// and get the pointer first; controls under no layer count as layer 0.
class Layer : public Node {
 public:
  explicit Layer(int order = 1) : order_(order) {}

  int order() const { return order_; }

  // The display of a running game: keys drive and shoot there and press no buttons, also
  // none in the layers above it, until one of those covers the screen.
  void leave_keys() { leaves_keys_ = true; }
  bool leaves_keys() const { return leaves_keys_; }

  static int of(const Node& node) {
    const auto* layer = node.above<Layer>();
    return layer ? layer->order() : 0;
  }

 private:
  const int order_;
  bool leaves_keys_ = false;
};

}  // namespace tess
