#pragma once

// Engines, gearboxes, fuel tanks and radiators, modelled.

#include <string>

#include "engine/core/value.hpp"
#include "engine/render/drawable.hpp"

namespace tess::PowertrainArt {

std::string key_for(const Dict& part);           // names the model of a module; empty for other kinds
std::string model_file(const std::string& key);  // empty for none
std::string card_file(const std::string& key);   // its picture

// Fills the module's box. Engines show as many cylinders as they have; equal ones share a mesh.
MeshNode& build(Node& parent, const Dict& part, const Vec3& size);

}  // namespace tess::PowertrainArt
