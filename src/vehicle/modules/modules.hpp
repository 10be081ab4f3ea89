#pragma once

// Modules: everything that sits inside a vehicle, from crew to fuel tanks. A
// module record has no id; it is known by its place in the design's `modules`.

#include <string_view>
#include <vector>

#include "vehicle/crew/anatomy.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/part_kind.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::Design {

inline const ModuleSpec& module_spec(ModuleKind kind) {  // all empty for an unknown one
  return part_spec(kind).module;
}

inline constexpr int MAX_MODULES = 64;

// ---- Where modules stand and how large they are

Dict module_at(ModuleKind kind, const Vec3& point, std::string_view zone = "hull");  // a new record
Vec3 module_size(const Dict& part, const Dict& design = {});
Transform part_local(const DesignContext& context, const Dict& part);  // host space
Transform part_pose(const DesignContext& context, const Dict& part);   // vehicle space
Vec3 part_origin(const DesignContext& context, const Dict& part);      // its posed origin less its `p`
void set_part_point(const DesignContext& context, Dict part, const Vec3& at);
Box world_bounds(const DesignContext& context, const Dict& part);
void snap_round(const DesignContext& context, Dict part, int face);  // straps a single round to a wall

// The boxes a module fills: a drum or a tank is several.
std::vector<Box> local_module_boxes(const Dict& part, const Dict& design);                   // its own frame
std::vector<Box> module_boxes(const Dict& design, const Dict& part, const Transform& pose);  // enclosing ones

// The boxes of composite armour inside the vehicle, vehicle space. Remembered.
Shared<std::vector<Box>> interior_armor_space(const DesignContext& context);

// ---- Placing them

struct ModuleRequest {
  ModuleKind kind = ModuleKind::UNKNOWN;
  std::string_view zone = {};  // "hull", "turret", "ring"; empty lets the kind choose
  int replacing = -1;          // re-place this module under the new zone, host or gun
  int host = 0, gun_id = 0;    // 0 lets it choose
  int model_variant = -1;      // an extinguisher's bottle
  Dict configuration = {};     // merged into the new record
  bool require_fit = false;    // refuse rather than overlap
  bool search = true;          // else it takes its usual place, free or not
};
bool add_module(Dict design, const ModuleRequest& request);          // whether the design changed
Dict planned_module(const Dict& design, const ModuleRequest& seat);  // the record it would add, or empty

// Elevation drives and stabilisers have their seats beside the gun. Where walls or others are in the way
// there, this moves one to the nearest free place.
void clear_seat(Dict design, int module);

// Height in the turret's frame at which an autoloader stands in the ring.
double autoloader_ring_floor(const DesignContext& context, int host);

}  // namespace tess::Design
