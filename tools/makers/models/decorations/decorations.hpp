#pragma once

#include <span>

#include "models/decorations/parts.hpp"

namespace tess {

struct Decoration {
  int number;
  void (*build)(Form& form);
  Vec3 size{0.0};  // m, of the classic ones; the others' stands in their catalogue
};

std::span<const Decoration> classic_decorations();
std::span<const Decoration> war_decorations();
std::span<const Decoration> cold_war_decorations();
std::span<const Decoration> modern_decorations();
std::span<const Decoration> engineering_decorations();
std::span<const Decoration> camouflage_decorations();
std::span<const Decoration> personal_decorations();

}  // namespace tess
