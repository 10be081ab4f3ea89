#pragma once

// Skirts, grilles and side skirts in groups. The settings of a group make a plan of
// plates along the hull, which changes nothing yet; an accepted plan is installed in
// the design.
//
//   const DesignContext context(design);  // good for many plans, until the design changes
//   const ProtectionLayout::Plan plan = ProtectionLayout::plan(context, settings, keep);
//   if (plan.problem.empty() && !plan.parts.empty())
//     ProtectionLayout::install_group(design, settings, plan.parts, keep);
//
// Sides are −1 left and 1 right, ends −1 front and 1 rear. Each plate of a group has a
// place of its own there, its side and slot: along a side they count from the front,
// across the ends (side 0) from External::REAR_SLOT and FRONT_SLOT, and the corners are
// External::CORNER_SLOT at the rear and the next one at the front.

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::ProtectionLayout {

struct Plan {
  // Plates as they would stand in `armor`. The id is that of the installed plate whose
  // place they take, else 0.
  std::vector<Dict> parts;
  std::vector<std::string> notes;    // for the player; some repeat
  std::string problem;               // why it can't be installed; empty when it can
  double mass = 0;                   // kg
  std::optional<double> ground_gap;  // m below the lowest plate; side skirts in one piece only
};

// `group` is an entry of `skirt_groups` or a copy that is being edited (External::group_defaults).
// `keep`: plates that the player edited stay as they are, and places that he emptied stay empty.
Plan plan(const DesignContext& context, const Dict& group, bool keep);

Box hull_bounds(std::span<const MountFrame> frames);  // of the hull's faces and the origin, vehicle space
Basis side_basis(const Vec3& normal);                 // of an upright plate facing that way: y up, z outward

// ---- Changes of the design. Mirror twins (`peer`) always name each other.

// Puts the plates of a plan in place of those that the group had. Answers the group's id,
// a new one when the settings have none.
int install_group(Dict design, const Dict& settings, std::span<const Dict> parts, bool keep);
void remove_group(Dict design, int id);
// Takes a plate off, and its mirror twin as well when `mirror` is set. Their places stay empty
// when the group is planned again with `keep`.
void remove_module(Dict design, const Dict& part, bool mirror);
void release_group(Dict design, Dict part);  // makes it a plate on its own
// Makes the plate's twin on the other side its mirror image, or adds one. `frames` are the
// structure's, Plate::frames().
void mirror_module(Dict design, Dict part, std::span<const MountFrame> frames);

}  // namespace tess::ProtectionLayout
