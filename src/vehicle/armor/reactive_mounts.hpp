#pragma once

// Where reactive tiles sit: on structural armour, on composite modules and on
// solid add-on plates.

#include <array>
#include <optional>
#include <span>

#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::ReactiveMounts {

Shared<MountFrames> frames(
    const DesignContext& context);                    // structure frames, then those on parts; remembered
std::vector<Vec3> vertices(const MountFrame& frame);  // vehicle space

struct CastRules {
  Vec3 normal{0.0};       // only frames facing about this way
  int same_support = -1;  // only frames on this part
  int id = -1;            // only this tile's
  bool underside = false;
};
std::optional<MountSpot> cast(std::span<const MountFrame> surfaces, const Vec3& origin, const Vec3& direction,
                              double limit, const CastRules& rules = {});

// Tiles turned by `roll` degrees about the normal and lifted clear of what is under them.
Dict fit(int model, const MountFrame& frame, const Vec3& anchor, std::span<const MountFrame> surfaces,
         double roll = 0);
Dict snap(Dict part, const MountFrame& frame, const Vec3& anchor, std::span<const MountFrame> surfaces,
          double roll = 0);
Dict free_part(int model, int host, const Transform& pose, int gun_id = 0);
Dict position_free(Dict part, int host, const Transform& pose, int gun_id = 0);
void reflect(const Dict& source, Dict copy, std::span<const MountFrame> surfaces, int target);

Box bounds(const Dict& part, const Transform& pose);                         // vehicle space
std::array<Box, 2> chevron_bounds(const Dict& part, const Transform& pose);  // of the wings

}  // namespace tess::ReactiveMounts
