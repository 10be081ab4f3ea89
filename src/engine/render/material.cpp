#include "engine/render/material.hpp"

namespace tess {

MaterialRef Material::make(const Effect* effect) {
  auto material = std::make_shared<Material>();
  if (!effect) return material;
  material->name = effect->name();
  material->effect = effect;
  material->values = EffectValues(*effect);
  return material;
}

const MaterialRef& Material::plain() {
  static const MaterialRef material = make(Material{.name = "Plain"});
  return material;
}

void Material::set(std::string_view input, EffectValue value) {
  int index = effect ? effect->find(input) : -1;
  if (index >= 0) values.set(*effect, index, std::move(value));
}

EffectValue Material::get(std::string_view input) const {
  int index = effect ? effect->find(input) : -1;
  return index >= 0 ? values.get(index) : EffectValue();
}

}  // namespace tess
