#pragma once

// What open country is made of: pictures of ground, clouds and leaves, and the models
// of plants.

#include "kit/photo.hpp"

namespace tess {

void make_ground();
void make_clouds();
void make_foliage();
void make_plants();

}  // namespace tess
