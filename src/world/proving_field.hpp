#pragma once

// The ground of the proving ground: flat where vehicles are tried, rolling land
// around that, and a bank along the edge. Points are (x, z), metres.

#include <array>

#include "engine/core/geometry.hpp"
#include "engine/core/height_grid.hpp"
#include "world/surface_plan.hpp"

namespace tess::ProvingField {

inline const Rect AREA{{-130, -140}, {130, 100}};

// The driving lanes: the main one, the one across it, those at the left and the right side.
inline const std::array<Rect, 4> LANES{{
    {{-6.25, -118}, {6.25, 58}},
    {{-50.5, 13.25}, {50.5, 22.75}},
    {{-35.2, -20.5}, {-28.8, 28.5}},
    {{28.8, -20.5}, {35.2, 28.5}},
}};

double height_at(const Vec2& point);  // exactly what is seen and driven on
const HeightGrid& heights();
const std::array<HeightGrid, 2>& backstops();  // banks of earth behind the targets, on top of that
SurfacePlan surface_plan();                    // its worn lanes and yards

// Nothing grows on the lanes nor where things are built; each of them is taken wider
// by `inset` on every side.
bool may_grow(const Vec2& point, double inset);

}  // namespace tess::ProvingField
