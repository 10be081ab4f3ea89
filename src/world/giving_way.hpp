#pragma once

#include "engine/render/material.hpp"

namespace tess {

// The same paint on a surface that gives way right before the camera, as leaves do: for trunks and posts.
MaterialRef giving_way(const Material& painted);

}  // namespace tess
