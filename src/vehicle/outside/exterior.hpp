#pragma once

// Room on the outside of a vehicle: what new parts have to keep clear of.

#include <span>
#include <vector>

#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::Exterior {

// All add-on armour and the host's accessories; in vehicle space.
std::vector<Box> fittings(const DesignContext& context, int host);
std::vector<Box> parts(const DesignContext& context, int host = 0);  // and, for the hull, the turrets
std::vector<Box> openings(const DesignContext& context, int host);   // hatches and vision devices
Box turret_deck(const DesignContext& context, const Dict& turret);   // what it sweeps as it turns
bool is_free(std::span<const Box> occupied, const Box& candidate);

// Offsets −0.5 … 0.5 in rows and columns, the nearest to `preferred` first.
std::vector<Vec2> search_grid(int samples, const Vec2& preferred = Vec2(0.0));

}  // namespace tess::Exterior
