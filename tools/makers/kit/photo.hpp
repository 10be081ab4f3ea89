#pragma once

#include <string>

#include "engine/render/image.hpp"

namespace tess {

void save_photo(const std::string& path, const Image& image);  // as JPEG

}  // namespace tess
