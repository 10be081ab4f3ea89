#pragma once

// The crew's room: where equipment and bodies meet the walls of the hull, a
// turret or the passage through its ring.

#include <optional>
#include <string_view>

#include "vehicle/crew/anatomy.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::Crew {

inline constexpr double BODY_WALL_MARGIN = 0.024;  // m

enum class GunPart { BREECH, RECOIL_UNIT, ELEVATION_UNIT };
Vec3 gun_relative(const Dict& gun, GunPart part);  // gun frame

// A compartment: the hull's cabin, or a turret with the passage below it. The
// tests for one host and zone share it; remembered.
struct Room;
Shared<Room> room(const DesignContext& context, int host, std::string_view zone);

// Boxes and bodies are in vehicle space for the zone "hull", else in turret
// space; contact points always in vehicle space. A turret that is missing is a
// contact too.
std::optional<WallContact> outside(const Room& room, const Box& box, bool floor_mounted = false);
std::optional<WallContact> body_outside(const Room& room, const Anatomy::Body& body);
// Whether nothing is outside; much quicker, the more so from one place to the next: `limb` is the one that
// stuck out last, and is tried first.
bool holds(const Room& room, const Anatomy::Body& body, std::size_t& limb);

}  // namespace tess::Crew
