#pragma once

// The last step of a 3D picture: light becomes the colours of a screen.

#include "engine/render/texture.hpp"

namespace tess {

// Fills whatever is being drawn into.
void develop(const Texture& light);

}  // namespace tess
