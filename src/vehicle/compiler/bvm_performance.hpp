#pragma once

// Cheaper contacts for one vehicle, the BVM: composite armour on its turret touches things with one volume
// for each cell of a coarse grid, in place of many small ones. A vehicle is a BVM when its design is that of
// a reference in assets/presets.

#include <vector>

#include "vehicle/design/context.hpp"
#include "vehicle/outside/armor_collision.hpp"

namespace tess::BvmPerformance {

bool matches(const DesignContext& context);  // it is one of the references; remembered
// Whether a design is that vehicle, whatever its paint, stowage and wheel finish. The
// reference has to be unfinished().
bool is_same(const Dict& design, const Dict& reference);
Dict unfinished(const Dict& design);  // its wheels without the keys that only change their look

// The volumes of a casing run, joined cell by cell of a grid; kept with the run.
Shared<std::vector<ArmorCollision::Volume>> contact_shapes(const Composite::Run& run, bool compact = false);

}  // namespace tess::BvmPerformance
