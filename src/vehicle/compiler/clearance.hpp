#pragma once

// Keeping add-on armour out of the way of wheels, hatches, optics and guns.

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/outside/external.hpp"

namespace tess::Clearance {

// Where running gear moves, and where equipment needs room. Vehicle space; remembered.
Shared<std::vector<Box>> running_space(const DesignContext& context);
struct Space {
  std::string_view label;
  Box bounds;
  int turret = 0;  // the one that sweeps it in turning
};
Shared<std::vector<Space>> equipment_space(const DesignContext& context);

External::Envelope track_envelope(int side, std::span<const Box> running);  // −1 left, 1 right

// A plate's layout where it hangs: wrapped round the track or plain.
Shared<External::Layout> external_layout(const DesignContext& context, const Dict& plate,
                                         const Transform& pose);

std::vector<std::string> warnings(const DesignContext& context, const Dict& plate, const Transform& pose,
                                  const External::Layout& layout);
std::vector<std::string> composite_warnings(const DesignContext& context, const Dict& part,
                                            const Composite::Layout& layout);
// Whether a tile at this pose, x and y along its face, lies over a hatch of that host.
bool over_hatch(const DesignContext& context, int host, const Transform& pose, const Vec2& size);
// Where a plate at this pose hangs free of the running gear.
Vec3 separate_running(const DesignContext& context, const Dict& plate, const Transform& pose);

}  // namespace tess::Clearance
