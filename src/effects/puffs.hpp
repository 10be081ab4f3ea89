#pragma once

// What smoke, dust and fire are made of: meshes that face the camera (billboards), and the two
// pictures they share. Both are worked out once, from heaps of balls: one holds single
// puffs, the other billows that repeat without a seam.
//
// Puffs are lit by the sun, the sky and the lamps around. A material knows these inputs,
// which a node may set for itself (`set_input`):
//
//   heat, cooling    burns at first: heat of 1 is dull red, 3 white; `cooling` is the
//                    exponent by which it falls over the life
//   body             how soon it hides what is behind it; 4.5, and less for vapour
//   stretch          longer along its flight, times the speed in m/s; needs `along_motion`
//   ground           a plane (normal, distance from the origin) that it thins out towards

#include "engine/render/mesh.hpp"

namespace tess::Puffs {

// Each call makes a new mesh with a material of its own: keep what you get.
MeshRef billboard(double size, bool additive = false);  // a square; an additive one is fire, not smoke
MeshRef cloud(double size, int priority = 0);           // cut to what is not transparent anyway
MeshRef tongues(double size);                           // a flame, 1.62 times as high as wide

// The pictures, for effects of one's own. Red and green hold the normal, blue how open a
// place lies to the sky, alpha the density of a puff or the height of a billow.
const TextureRef& heaps();    // 2 × 2 different puffs
const TextureRef& billows();  // repeats

// Points (share of the life, factor) as the evenly spaced list that `Emission::growth` wants.
std::vector<double> growth(std::initializer_list<Vec2> points);

// The corners of what a puff's picture fills, as places in it from 0 to 1.
const std::vector<Vec2>& outline();

}  // namespace tess::Puffs
