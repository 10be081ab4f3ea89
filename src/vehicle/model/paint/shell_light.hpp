#pragma once

// The light that reaches the armour of a design: worked out once beside the game, and kept in
// the vertices of meshes that all its vehicles share. See openness.hpp.

#include <functional>
#include <string>

#include "engine/render/drawable.hpp"
#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/model/paint/openness.hpp"

namespace tess::ShellLight {

// Painted steel: the node shows a mesh that is made once for all vehicles of the design, and
// learns its light. `part` names it among the design's parts.
void share(const DesignContext& context, MeshNode& node, const std::string& part,
           const std::function<MeshRef()>& make, Openness::Steel steel = Openness::Steel::PLATES);

// The same for a part that is drawn as many instances, which keep their numbers as paint rows:
// each takes the light at its place.
void share(const DesignContext& context, BatchNode& node, const std::string& part);
// In the workshop each of them is a node of its own.
void share(const DesignContext& context, MeshNode& node, const std::string& part, int row);

bool shared(const Drawable& node);  // one of the first kind

// The answer arrives within some frames. `edited`: another version of the design may follow.
void bake(VehicleBody& body, bool edited = false);
bool awaited(const VehicleBody& body);  // until then
bool known(const VehicleBody& body);    // from then on
void bake_now(VehicleBody& body);

// The shade on level ground below the vehicle, black with as much alpha as light is missing.
// Vehicle space; empty until the light is known.
MeshRef ground_shade(const DesignContext& context);

// While somebody works on a design, its next version begins in the light of the last one, and
// learns its own once there has been no newer one for a while.
void hand_on(const DesignContext& last, const DesignContext& next);

}  // namespace tess::ShellLight
