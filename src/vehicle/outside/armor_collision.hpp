#pragma once

// Convex volumes by which armour collides with the ground and other vehicles.
// A volume is a list of points; the physics takes their hull.

#include <span>
#include <vector>

#include "vehicle/design/shapes.hpp"
#include "vehicle/outside/composite.hpp"

namespace tess::ArmorCollision {

inline constexpr double PLANE_TOLERANCE = 0.000004;  // m
inline constexpr Vec3 CONTACT_PATCH{0.48, 0.32, 0.24};
inline constexpr double CONTACT_JOIN = 0.001;

using Volume = std::vector<Vec3>;

// Of an open shell, plate by plate: bodies can get inside. `panels` are the retained ones among `all`
// (which may be empty for the hull). The game's own hulls and turrets are filled, see contact_bodies().
std::vector<Volume> volumes(std::span<const ArmorPanel> panels, const Dict& structure,
                            std::span<const ArmorPanel> all, bool compact = false);
// Of one casing run, worked out once and kept with it.
Shared<std::vector<Volume>> composite_volumes(const Composite::Run& run, bool compact);
// At most so many: those that lie near each other become one, which fills the hollows between them.
std::vector<Volume> gathered(std::vector<Volume> volumes, std::size_t most);

}  // namespace tess::ArmorCollision
