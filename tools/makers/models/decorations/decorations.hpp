/*
 * Pairs each decoration's number with the function that builds it, and declares the functions
 * through which each group hands over its table.
 */
#pragma once

#include <span>

#include "models/decorations/parts.hpp"

namespace tess {

struct Decoration {
  // Counts from 1 and picks the kind, and with it the size and the file.
  int number;
  void (*build)(Form& form);
};

std::span<const Decoration> classic_decorations();
std::span<const Decoration> war_decorations();
std::span<const Decoration> cold_war_decorations();
std::span<const Decoration> modern_decorations();
std::span<const Decoration> engineering_decorations();
std::span<const Decoration> camouflage_decorations();
std::span<const Decoration> personal_decorations();

}  // namespace tess
