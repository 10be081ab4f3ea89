/*
 * Copies an environment along with its sky, and turns a gradient's values into a sky material.
 */
#include "engine/render/environment.hpp"

namespace tess {

EnvironmentRef Environment::copy() const {
  auto environment = std::make_shared<Environment>(*this);
  // Copying the struct alone would share the sky, and changing one would change both.
  if (sky) environment->sky = sky->copy();
  return environment;
}

MaterialRef make_sky(const GradientSky& gradient) {
  MaterialRef sky = Material::make(Effect::named("engine/render/shaders/gradient_sky"));
  sky->set("top", gradient.top);
  sky->set("horizon", gradient.horizon);
  sky->set("ground_bottom", gradient.ground_bottom);
  sky->set("ground_horizon", gradient.ground_horizon);
  sky->set("curve", gradient.curve);
  sky->set("sun_glow", gradient.sun_glow);
  return sky;
}

}  // namespace tess
