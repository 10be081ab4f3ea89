#pragma once

// The pieces that show_vehicle() puts together.

#include "shapes/geometry.hpp"
#include "vehicle/compiler/blueprint.hpp"

namespace tess::Showroom {

struct Paints {
  MaterialRef coat;  // the vehicle's livery
  Color tint;        // and its main colour
  MaterialRef steel = Geometry::material(hex_color("6f716c"), 0.6, 0.5);
  MaterialRef dark = Geometry::material(hex_color("2c2e2b"), 0.2, 0.85);
  MaterialRef rubber = Geometry::material(hex_color("30302d"), 0, 0.92);
  MaterialRef glass = Geometry::material(hex_color("4d6a70"), 0.5, 0.15);
};

// Each adds its part of the vehicle to `root`, which stands in vehicle space.
struct Subject {
  Node3D& root;
  const DesignContext& context;
  const Report& report;
  const MountFrames& frames;
  const Paints& paints;

  Node3D& part(std::string_view name, const Transform& pose) const {
    auto& node = root.add<Node3D>(name);
    node.set_pose(pose);
    return node;
  }
};
void add_structures(const Subject& subject);    // walls, rings, hatches, vision devices
void add_running_gear(const Subject& subject);  // wheels and tracks
void add_weapons(const Subject& subject);       // barrels, receivers, mantlets
void add_protection(const Subject& subject);    // plates, skirts, composite modules, reactive tiles
void add_accessories(const Subject& subject);
void add_interior(const Subject& subject);  // crew, modules and breeches

}  // namespace tess::Showroom
