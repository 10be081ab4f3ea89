#pragma once

// A track seen from the side: points are (z, y), so the vehicle drives toward −z.

#include <span>
#include <vector>

#include "engine/core/math.hpp"

namespace tess::Kernels {

struct BeltRoute {
  // Once round: rearward on the ground, forward on top. The first point comes again at the end.
  std::vector<Vec2> points;
  std::vector<double> lengths;  // from the first point to each one, m; the last is the whole belt
  std::vector<Vec2> lower;      // the run on the ground, from the first road wheel to the last
  double looseness = 0;         // of the upper run, 1/m²
};

// Lays a belt round its supports (z, y, radius), the road wheels first. Ground points lift
// the lower run, but never into a wheel. A belt of `nominal_length` (0: as long as it needs)
// lets what is left over hang from the upper run. How many points there are depends on the
// number of supports alone. Empty when the supports can't carry a belt. `looseness`: of the same belt a
// moment ago; from there the new one is found sooner.
BeltRoute belt_route(std::span<const Vec3> supports, int road_wheels, std::span<const Vec2> ground,
                     double nominal_length, double looseness = 0);

struct BeltShoes {
  int count = 0;
  Vec3 size{1.0};         // width, thickness and pitch, m
  double phase = 0;       // 0 … 1, of the first shoe's place along the belt
  Vec2 break_point{INF};  // not finite: the belt is whole
  double dirt = 0, wetness = 0;
};

// Sixteen numbers a shoe, for drawing them all at once: three rows of four that place the
// shoe's mesh (x across, y outward, z along), then its colour. `lateral` tells the belt's
// x at some z, ascending.
void shoe_buffer(const BeltRoute& route, std::span<const Vec2> lateral, const BeltShoes& shoes,
                 std::vector<float>& buffer);

}  // namespace tess::Kernels
