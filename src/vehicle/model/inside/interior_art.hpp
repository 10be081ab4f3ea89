#pragma once

// How bulkheads and liners look.

#include "engine/render/drawable.hpp"
#include "vehicle/interior/interior_layout.hpp"

namespace tess::InteriorArt {

// Adds the fitting under `root`, which stands at its pose. Simplified it keeps ribs, doors and
// large brackets only, and casts no shadow.
MeshNode& build(Node& root, const InteriorLayout::Fitting& fitting, bool simplified = false);

// What overhead liners show while the cabin is looked into.
MaterialRef roof_inspection_material();

std::string card_file(std::string_view kind);  // a picture for lists

}  // namespace tess::InteriorArt
