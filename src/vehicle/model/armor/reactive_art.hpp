#pragma once

// Boxes of explosive reactive armour: how they look, ready and spent, and the form that rounds
// meet. Tile space: width along x, height along y, the outer face towards +z, the middle at the
// origin, in metres.
//
// A box is told by its row in ERA::MODELS and its cover, see ERA::skin().

#include <span>

#include "engine/render/drawable.hpp"

namespace tess::ReactiveArt {

// For tracing rounds, in a battle without pictures too.
struct TraceGeometry {
  Box bounds;
  std::vector<Vec3> points, normals;  // triangles, and a normal for every point
};
const TraceGeometry& trace_geometry(int model, int skin = 0);  // kept for the run

// The vehicle's paint as boxes wear it; of a host with an effect for its paint, the usual one.
MaterialRef finish(const MaterialRef& host = {}, int skin = 0);

struct Look {
  int model = 0;
  int skin = 0;
  bool spent = false;
  bool plain = false;  // the simple form that rounds are traced against
  auto operator<=>(const Look&) const = default;
};
MeshRef mesh(const Look& look);  // shared by all that look so

MeshNode& draw(Node& parent, const Look& look, const Transform& pose, const MaterialRef& host = {});

// Many at once; tile i starts with paint row i.
BatchNode& batch(Node& parent, const Look& look, std::span<const Transform> poses,
                 const MaterialRef& paint = {});
// Liveries find a tile's place on its host by the paint row, which it keeps when it changes its slot.
void set_batch_cell(InstanceSet& tiles, int slot, const Transform& pose, int paint_row);

}  // namespace tess::ReactiveArt
