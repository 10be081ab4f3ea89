#pragma once

// How fire extinguishers look.

#include "engine/core/value.hpp"
#include "engine/render/drawable.hpp"

namespace tess::ExtinguisherArt {

struct BottleModel {
  Handle<MeshNode> vessel, lever;
  void show_spent();  // emptied, or broken
};
BottleModel build(Node& parent, const Dict& part);  // its valve up, the wall behind it at +z

}  // namespace tess::ExtinguisherArt
