#pragma once

// Where reactive tiles sit: on structural armour, on composite modules and on
// solid add-on plates.

#include <array>
#include <optional>
#include <span>

#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::ReactiveMounts {

// Structure frames, then those on parts; remembered.
Shared<MountFrames> frames(const DesignContext& context);
std::vector<Vec3> vertices(const MountFrame& frame);  // vehicle space

struct CastRules {
  Vec3 normal{0.0};  // only frames facing about this way
  int host = -1;     // only this host's
  int support = -1;  // only those on this part; 0: on the structure
  bool underside = false;
};
// The nearest frame that a ray meets from its front.
std::optional<MountSpot> cast(std::span<const MountFrame> surfaces, const Vec3& origin, const Vec3& direction,
                              double limit, const CastRules& rules = {});

// Sets a tile on a frame, turned by `roll` degrees about the normal and lifted clear of
// what rises under its edges.
Dict snap(Dict part, const MountFrame& frame, const Vec3& anchor, std::span<const MountFrame> surfaces,
          double roll = 0);
Dict fit(int model, const MountFrame& frame, const Vec3& anchor, std::span<const MountFrame> surfaces,
         double roll = 0);  // a new one
// Lets it stand free at a pose in vehicle space, carried by its host or by a gun.
Dict position_free(Dict part, int host, const Transform& pose, int gun_id = 0);
// A new one.
Dict free_part(int model, int host, const Transform& pose, int gun_id = 0);
// Makes `copy` the mirror image across x = 0 on the host `target`; free-standing where no face is found.
void reflect(const Dict& source, Dict copy, std::span<const MountFrame> surfaces, int target);

Box bounds(const Dict& part, const Transform& pose);                         // vehicle space
std::array<Box, 2> chevron_bounds(const Dict& part, const Transform& pose);  // of the wings

}  // namespace tess::ReactiveMounts
