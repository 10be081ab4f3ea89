/*
 * Collects facts about the machine from SDL, uname and Linux's /proc files, and drives the rumble
 * motor on Android. The sources are asked independently, so one that fails leaves its own fields
 * at their defaults while the others are still filled in.
 */
#include "engine/system/device.hpp"

#include <SDL.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <fstream>

#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/system/window.hpp"

namespace tess::Device {

namespace {

std::string first_architecture() {
  for (const char* name : {"arm64", "arm32", "x86_64", "x86_32"})
    if (RunFacts::has(name)) return name;
  return {};
}

std::string processor_name() {
  std::ifstream file("/proc/cpuinfo");
  for (std::string line; std::getline(file, line);) {
    const std::size_t colon = line.find(':');
    if (colon == std::string::npos) continue;
    const std::string_view key = Text::trim(std::string_view(line).substr(0, colon));
    // The kernel's name for this line depends on the processor; whichever comes first in the file
    // wins.
    if (key == "model name" || key == "Hardware")
      return std::string(Text::trim(std::string_view(line).substr(colon + 1)));
  }
  return {};
}

void read_screen(Facts& facts) {
  const Window* window = Window::current();
  if (!window || !window->handle()) return;
  SDL_DisplayMode mode;
  // SDL gives a negative index on failure; the first display is taken then.
  const int display = std::max(0, SDL_GetWindowDisplayIndex(window->handle()));
  if (SDL_GetDesktopDisplayMode(display, &mode) != 0) return;
  facts.screen = {mode.w, mode.h};
  facts.refresh_rate = mode.refresh_rate;
}

}  // namespace

Facts facts() {
  Facts facts;
  utsname system{};
  if (uname(&system) == 0) {
    facts.system = SDL_GetPlatform();
    facts.system_version = system.release;
  }
  facts.architecture = first_architecture();
  facts.processor = processor_name();
  facts.cores = SDL_GetCPUCount();
  // SDL counts in MiB. Widened before the shift, as 4096 << 20 no longer fits an int.
  facts.memory = std::int64_t(SDL_GetSystemRAM()) << 20;
  read_screen(facts);
  return facts;
}

std::int64_t memory_in_use() {
  std::int64_t all = 0, resident = 0;
  // Total and resident size, in pages; both stay 0 when the file cannot be read.
  std::ifstream("/proc/self/statm") >> all >> resident;
  return resident * sysconf(_SC_PAGESIZE);
}

void vibrate(int milliseconds, double strength) {
  if (!RunFacts::has("android") || milliseconds <= 0) return;
  // Opened once, at the first call that gets here; a failure is remembered as null and not tried
  // again.
  static SDL_Haptic* const motor = [] {
    SDL_Haptic* found = SDL_InitSubSystem(SDL_INIT_HAPTIC) == 0 ? SDL_HapticOpen(0) : nullptr;
    return found && SDL_HapticRumbleInit(found) == 0 ? found : nullptr;
  }();
  if (motor) SDL_HapticRumblePlay(motor, float(clamp(strength, 0, 1)), milliseconds);
}

}  // namespace tess::Device
