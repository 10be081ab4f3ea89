/*
 * Builds a two-sided quad, twice the radius wide, that adds its light to the picture; the effect
 * gets ahead as a number.
 */
#include "world/lamp_glow.hpp"

#include "engine/render/shapes.hpp"

namespace tess {

MeshRef LampGlow::make(const Color& light, double radius, bool ahead) {
  const MaterialRef glow = Material::make(Effect::named("world/lamp_glow"));
  glow->mixing = Material::Mixing::ADDITIVE;
  glow->both_faces = true;
  glow->set("light", light);
  glow->set("ahead", ahead ? 1.0 : 0.0);
  return Mesh::make(Shapes::quad(Vec2(2 * radius)), glow);
}

}  // namespace tess
