#pragma once

// Layered armour: the materials of its layers, schemes built from them, and the
// player's own library of schemes.
//
// A scheme is a record {`name`, `shell` mm, `layers` [{`material`, `mm`}]},
// listed from the vehicle's outside to its inside.

#include <array>
#include <string_view>
#include <vector>

#include "engine/core/math.hpp"
#include "engine/core/value.hpp"

namespace tess {
enum class FileError;
}

namespace tess::Materials {

struct Material {
  std::string_view key, name, color;
  double density = 0;     // kg/m³; 0 for air
  Vec3 rating{0.0};       // per mm against kinetic rounds, shaped charges, blast
  double durability = 0;  // divides the health lost to a hit
  std::string_view era, family;
};
extern const std::array<Material, 8> TYPES;
const Material* find(std::string_view key);  // null when unknown

inline constexpr double MIN_MM = 2, MAX_MM = 150, MAX_SHELL_MM = 32;
inline constexpr int MAX_LAYERS = 12, MAX_NAME = 48;

std::vector<Dict> presets();  // the four schemes of the game, fresh copies

struct Layer {
  const Material* material = nullptr;
  double mm = 0;
  bool shell = false;  // one of the two steel skins around the scheme
  bool brace = false;  // the support of a spaced module, not armour
};

double thickness(const Dict& scheme);          // mm
std::vector<Layer> stack(const Dict& scheme);  // what is built, outside to inside
Dict scaled(const Dict& scheme, double mm);    // a copy of that total thickness; empty when impossible
Dict change_layer(const Dict& scheme, int index, double mm, bool keep_size);  // a copy, or empty
bool valid(const Value& scheme);

// ---- The player's schemes, read anew each time

std::vector<Dict> library();  // in their order; what is not valid is left out
// Puts a copy under that name at the end of the library, in place of one of the same name.
[[nodiscard]] FileError save(const Dict& scheme, std::string_view caption);

}  // namespace tess::Materials
