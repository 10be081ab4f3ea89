#pragma once

// What the device is and what it is doing. Whatever the system does not tell stays
// empty or 0. What the graphics card says of itself is in Gpu::facts().

#include <cstdint>
#include <string>

#include "engine/core/math.hpp"

namespace tess::Device {

struct Facts {
  std::string system, system_version;  // "Linux", "6.1.0"
  std::string architecture;            // "arm64", "arm32", "x86_64" or "x86_32"
  std::string processor;               // its name
  int cores = 1;                       // that the system schedules on
  std::int64_t memory = 0;             // bytes
  Vec2 screen{0.0};                    // pixels of the screen that shows the window
  double refresh_rate = 0;             // Hz
};
Facts facts();

std::int64_t memory_in_use();  // by this program, in bytes

// Phones only; elsewhere nothing happens.
void vibrate(int milliseconds, double strength);  // strength 0 … 1

}  // namespace tess::Device
