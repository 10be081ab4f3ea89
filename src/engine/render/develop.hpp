#pragma once

// The last steps of a 3D picture: light becomes the colours of a screen, and stairs
// along edges are softened.

#include <memory>

#include "engine/render/scene_view.hpp"
#include "engine/render/texture.hpp"

namespace tess {

class Developer {
 public:
  // Fills whatever is being drawn into.
  void develop(const Texture& light, SceneView::Smoothing smoothing);

 private:
  std::unique_ptr<Target> picture_;  // before its edges are softened
};

}  // namespace tess
