#pragma once

// The last steps of a 3D picture (post-processing): bright light glows (bloom), light becomes the
// colours of a screen (tone mapping), and stairs along edges are softened (anti-aliasing).

#include <memory>
#include <vector>

#include "engine/render/scene_view.hpp"
#include "engine/render/texture.hpp"

namespace tess::drawing {

class Developer {
 public:
  struct Finish {
    double glow = 0;   // its strength; 0: none
    double bloom = 0;  // share of all light that glows, not only of what is brighter than white
    double moonlight = 0;
    SceneView::Smoothing smoothing = SceneView::Smoothing::OFF;
    bool operator==(const Finish&) const = default;
  };

  // Fills whatever is being drawn into.
  void develop(const Texture& light, const Finish& finish);

 private:
  const Texture& glow_of(const Texture& light, double bloom);
  Target& target(std::unique_ptr<Target>& kept, int width, int height, bool floats);

  std::unique_ptr<Target> picture_;             // before its edges are softened
  std::vector<std::unique_ptr<Target>> glows_;  // each half as large as the one before
};

}  // namespace tess::drawing
