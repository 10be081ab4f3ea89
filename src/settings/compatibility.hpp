#pragma once

// The device as the game has to reckon with it, and the diagnostics that players send.

#include <string>

#include "engine/core/value.hpp"
#include "engine/system/plugins.hpp"

namespace tess::Compatibility {

// What can be preferred at the start.
inline constexpr const char* RENDERERS[] = {"自动推荐", "Mobile Vulkan", "Compatibility"};
inline constexpr const char* REPORT_NAME = "Tessmark-diagnostics.txt";  // as it is offered to the player

inline Dict device;               // described by the stability plugin at the start; empty without it
inline Dict render_info;          // captured at the start, likewise
inline bool reset_error = false;  // the graphics settings should have been reset and could not

TessmarkStability* bridge();  // null where the platform has none
void read_device(TessmarkStability& native);
bool low_memory_start(const Dict& capabilities);

std::string actual_renderer();
std::string summary();
std::string report();
std::string prepare_report();  // writes the report; its path, or "" when that fails

}  // namespace tess::Compatibility
