#pragma once

// What open country is made of: pictures of ground, clouds and leaves, and the models
// of plants.

#include <string>

#include "engine/render/image.hpp"

namespace tess {

void make_ground();
void make_clouds();
void make_foliage();
void make_plants();

void save_photo(const std::string& path, const Image& image);  // as JPEG

}  // namespace tess
