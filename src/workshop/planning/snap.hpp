#pragma once

// Where a part that is moved along one axis of the vehicle likes to stop: at the centre
// plane, on the floor, beside its neighbours.

#include <span>
#include <string_view>
#include <vector>

#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::Snap {

enum Axis { ACROSS, UPWARD, ALONG };  // x, y, z

// What is moved.
struct Part {
  std::string_view list;  // of the design; "wheels" for the road wheels of one side
  int index = 0;
  int side = 0;     // wheels only
  Vec3 point{0.0};  // where it stands, vehicle space
};

struct Target {
  double value = 0;        // of the point on the axis
  std::string_view label;  // shown while the part is held there
  double penalty = 0;      // of weaker alignments, in snap radii
};

// Ask once a drag: every target is checked against every other part of the list, so that
// none pushes the part into another. `frames` are those that plates and accessories of the
// model are mounted on.
std::vector<Target> targets(const DesignContext& context, const Part& moved, Axis axis,
                            std::span<const MountFrame> frames);

bool overlaps(const Box& a, const Box& b);                            // by more than a scratch, on every axis
Box armor_box(const Dict& part, std::span<const MountFrame> frames);  // around a plate or tile, vehicle space

}  // namespace tess::Snap
