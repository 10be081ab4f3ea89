#pragma once

// Models of trees and undergrowth, and where they stand.

#include <array>
#include <string>
#include <vector>

#include "engine/core/kind_table.hpp"
#include "engine/core/random.hpp"
#include "engine/render/mesh.hpp"

namespace tess::Plants {

enum Species { PINE, BIRCH, OAK };
extern const PerKind<Species, const char*> TREES;                  // as seen from near
extern const PerKind<Species, const char*> DISTANT_TREES;          // of few triangles
inline constexpr PerKind<Species, double> CROWN({2.2, 2.3, 3.6});  // radius of the shade, m

enum Undergrowth { FIELD_GRASS, DRY_GRASS, REEDS, SHRUB };
extern const PerKind<Undergrowth, const char*> UNDERGROWTH;

// The first mesh of a model. Its leaves get a material that sways by `wind` and is
// tinted. Kept for the run, and shared by all maps; null when there is no such model.
MeshRef mesh(const std::string& path, double wind = 0, const Color& canopy_tint = {1, 1, 1});
std::string label(const std::string& path);  // "pine" of ".../pine.glb"
void load_ahead();                           // all models, on a worker

using Placements = std::vector<Transform>;

Transform standing(const Vec3& point, Random& random, const Vec3& scale);  // turned anyhow

// Sorted into squares, so that distant ones can be left out as a whole: none is
// empty, they come in the order of their first placements, which keep theirs.
inline constexpr double PATCH = 24;  // m
std::vector<Placements> patches(const Placements& placements, double side = PATCH);

}  // namespace tess::Plants
