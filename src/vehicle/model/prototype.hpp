#pragma once

// Ways to show a vehicle without a frame that stands still.
//
// A prototype is a design's first vehicle, built a little a frame and thrown away. What it leaves
// with the design (meshes, volumes, batches) makes all others cheap:
//
//   co_await build_prototype(*this, blueprint.context);
//   auto vehicle = Vehicle::prepare(blueprint);

#include <vector>

#include "engine/render/texture.hpp"
#include "engine/scene/task.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess {

// At once over when the design has had one, and where nobody watches.
Task build_prototype(Node& owner, Shared<DesignContext> design);

// Reads and models what nearly all vehicles show: for a worker, before the first one is built. Keep
// the pictures until it stands.
std::vector<TextureRef> load_vehicle_art();

}  // namespace tess
