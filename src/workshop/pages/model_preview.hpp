#pragma once

// Small pictures of modelled parts in a form, drawn once.

#include <string_view>

#include "vehicle/weapons/rounds.hpp"

namespace tess {

class Node;

void show_model(Node& parent, std::string_view asset, const Vec3& size, double height = 100);
void show_round(Node& parent, RoundKind kind, const Vec3& size);
void show_carousel_pair(Node& parent, RoundKind kind, double mm);  // projectile and charge

}  // namespace tess
