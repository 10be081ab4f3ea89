#pragma once

// Autocannons: one or two barrels side by side, each with its receiver, feed and visible
// rounds, in a common cradle.

#include <span>
#include <vector>

#include "engine/core/value.hpp"
#include "vehicle/model/common/machined.hpp"
#include "vehicle/model/guns/weapon_lane.hpp"

namespace tess::AutocannonArt {

// Where everything is, without building anything: for a battle without pictures too. `rounds`
// is what the lane's feed has room for.
LaneLayout layout(const Dict& gun, int lane, int rounds = 0);

// Barrels hang on `outer`, receivers and feeds on `inner`, the pintle of an open mount on
// `mount`; `rounds` has a number for each lane.
std::vector<Lane> build(const Dict& gun, Node& mount, Node& outer, Node& inner, std::span<const int> rounds,
                        const Metals& metals);

}  // namespace tess::AutocannonArt
