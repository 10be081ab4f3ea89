/*
 * Answers questions about a sight by looking its kind up in one fixed table. The queries share the
 * same search, and a kind without a row gets a common fallback row, so callers need not handle a
 * miss.
 */
#include "vehicle/outside/sights.hpp"

#include <algorithm>

namespace tess::Sights {

namespace {

struct Device {
  std::string_view kind;
  Mode mode;
  Vec2 zoom;
  int style, profile;
  bool powered;
};
// clang-format off
constexpr auto DEVICES = std::to_array<Device>({
    {"opt01", Mode::DAY,     {15, 34}, 0, 0, false},
    {"opt02", Mode::DAY,     {17, 37}, 1, 0, false},
    {"opt03", Mode::DAY,     {16, 40}, 2, 0, false},
    {"opt04", Mode::DAY,     {10, 36}, 3, 0, false},
    {"opt05", Mode::DAY,     { 8, 43}, 4, 0, true},
    {"opt06", Mode::DAY,     {12, 39}, 5, 0, false},
    {"nv01",  Mode::NIGHT,   {14, 40}, 4, 0, true},
    {"nv02",  Mode::NIGHT,   {16, 35}, 3, 1, true},
    {"nv03",  Mode::NIGHT,   {12, 38}, 5, 2, true},
    {"th01",  Mode::THERMAL, { 9, 40}, 4, 0, true},
    {"th02",  Mode::THERMAL, {11, 36}, 3, 1, true},
    {"th03",  Mode::THERMAL, { 8, 37}, 5, 2, true},
    {LEGACY,  Mode::DAY,     {17, 38}, 2, 0, false},
});
// clang-format on
constexpr Device UNKNOWN{"", Mode::DAY, {17, 38}, 0, 0, false};

// Refers to static data, so the result outlives the call. An unlisted kind reads as an unpowered
// day sight with a field of 17 to 38°.
const Device& device(std::string_view kind) {
  const auto row = std::ranges::find(DEVICES, kind, &Device::kind);
  return row == DEVICES.end() ? UNKNOWN : *row;
}

}  // namespace

// The legacy sight has a row, so its mode and zoom can be read, yet it does not count as a device.
// The fallback row gives itself away by its empty kind.
bool contains(std::string_view kind) {
  return kind != LEGACY && !device(kind).kind.empty();
}

Mode mode(std::string_view kind) {
  return device(kind).mode;
}

bool powered(std::string_view kind) {
  return device(kind).powered;
}

int style(std::string_view kind) {
  return device(kind).style;
}

int profile(std::string_view kind) {
  return device(kind).profile;
}

Vec2 zoom(std::string_view kind) {
  return device(kind).zoom;
}

std::string key(int accessory) {
  return std::string(PART) + ":" + std::to_string(accessory);
}

}  // namespace tess::Sights
