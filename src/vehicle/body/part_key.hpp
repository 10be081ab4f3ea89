#pragma once

// The name of one damageable part, the same for damage, repair, displays and peers.
//
// Modules and crew seats go by their place in the design's `modules`. All other
// parts go by what they are, the station that they belong to (a gun, a fitting, a
// side …) and, where there are several, their number there.

#include <compare>
#include <optional>
#include <string>
#include <string_view>

#include "vehicle/design/part_kind.hpp"

namespace tess {

struct PartKey {
  PartKind kind = PartKind::MODULE;
  int station = -1;
  int index = -1;

  auto operator<=>(const PartKey&) const = default;
};

constexpr PartKey module_key(int module) {
  return {PartKind::MODULE, module, -1};
}

// As displays, files and peers have it: "3", "track:1", "feed:4:0". Nothing for what names no part.
std::string written(const PartKey& key);
std::optional<PartKey> part_key(std::string_view text);

}  // namespace tess
