#pragma once

#include <string_view>

namespace tess::drawing {

// The text of src/NAME.glsl; empty when there is no such file.
std::string_view shader_source(std::string_view name);

}  // namespace tess::drawing
