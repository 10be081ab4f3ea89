#pragma once

// Exhausts, and where their gas comes out.
//
// `outlets()` builds nothing: a battle without pictures asks it too, for an engine only runs
// when its gas gets out.

#include <string>
#include <vector>

#include "engine/render/drawable.hpp"

namespace tess::ExhaustArt {

struct Outlet {
  std::string name;
  Transform pose;  // in the exhaust's frame; gas leaves along its +z
};
// At least one. `stretch` are the accessory's factors.
std::vector<Outlet> outlets(std::string_view kind, const Vec3& stretch = Vec3(1.0));

// Adds the model and answers a marker for each outlet, in the same order. Smoke hangs on them.
std::vector<Handle<Node3D>> build(Node& exhaust, std::string_view kind, const Vec3& stretch = Vec3(1.0));

std::string model_file(std::string_view kind);
std::string card_file(std::string_view kind);  // its picture

}  // namespace tess::ExhaustArt
