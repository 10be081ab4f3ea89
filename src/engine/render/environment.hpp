#pragma once

// What surrounds a 3D world: its background, the light from all around, and the
// air in between. Copy it before changing what others use too.

#include <memory>

#include "engine/render/material.hpp"

namespace tess {

struct Environment;
using EnvironmentRef = std::shared_ptr<Environment>;

struct Environment {
  Color background{0.3, 0.3, 0.3};  // where there is no sky
  MaterialRef sky = {};             // made from a sky effect

  Color ambient_color{1, 1, 1};
  double ambient_energy = 0;
  double exposure = 1;          // of all that is lit; sky, air and what glows keep their strength
  double moonlight = 0;         // 0 … 1: what is dim loses its own colours and looks blue
  bool sky_reflections = true;  // smooth surfaces mirror the background instead of the ambient colour

  bool fog = false;
  Color fog_color{0.5, 0.5, 0.5};
  double fog_density = 0.001;  // per metre

  bool glow = false;
  double glow_intensity = 0.2, glow_bloom = 0;  // of what is brighter than white; of everything
  bool occlusion = false;                       // corners get less light from around (ambient occlusion)
  double occlusion_radius = 0.86, occlusion_intensity = 0.7;

  static EnvironmentRef make() { return std::make_shared<Environment>(); }
  EnvironmentRef copy() const;  // with its own sky material
};

struct GradientSky {
  Color top, horizon, ground_bottom, ground_horizon;
  double curve = 0.24;   // small: the horizon's colour stays low
  double sun_glow = 18;  // degrees around the sun
};
MaterialRef make_sky(const GradientSky& gradient);

}  // namespace tess
