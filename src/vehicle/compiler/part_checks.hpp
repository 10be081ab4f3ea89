#pragma once

// The checks of Design::decode() that are shared between its files.

#include "engine/core/math.hpp"
#include "engine/core/value.hpp"
#include "vehicle/design/context.hpp"

namespace tess::Design {

bool valid_armor_part(Dict part);  // gives a free mount to a reactive tile without one
bool in_reach(const DesignContext& design, std::string_view list, const Dict& part);  // of its host
bool valid_structure(const Dict& structure, bool turret);
bool valid_host(const Dict& structure, bool turret);  // and of a size that it may have

struct SizeLimits {  // m: width, height, length
  Vec3 low, high;
};
inline constexpr SizeLimits HULL_SIZE{{1.5, 0.95, 2.8}, {4.6, 2.8, 8.5}},
    TURRET_SIZE{{0.94, 0.44, 0.89}, {3.61, 1.46, 3.81}};

}  // namespace tess::Design
