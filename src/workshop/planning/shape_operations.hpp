#pragma once

// New structures for Plan::stage(), and the armour of single faces.

#include "vehicle/structure/armor.hpp"
#include "workshop/planning/structural_plan.hpp"

namespace tess::Plan {

struct Shaped {
  Dict shape;  // the complete structure
  Motion motion;
  std::string error;  // for the player; empty when it worked
  explicit operator bool() const { return error.empty(); }
};

// The source with an edited mesh as its surface. Its plates bring their own armour.
Dict free_shape(const Dict& source, const Free::Mesh& mesh);

// Both take free structures only.
Shaped resize(const Dict& source, int host, const Vec3& ratio);  // of width, height and length
struct HullEnd {
  bool front = true;
  double extension = 0;         // m; longer above 0
  double upper = 1, lower = 1;  // factors of the width at the end's top and bottom
  double rake = 0;              // °
};
Shaped reshape_end(const Dict& hull, const HullEnd& end);

ArmorPanels editable_pieces(const Free::Mesh& mesh);  // what can be picked; `panel` is the face id

// Of a face alone: its thickness, material or joint.
void set_armor(Dict structure, int face, int zone, Armor::Column column, double value);

// What is wrong with a module's place; empty when nothing is.
std::string bounds_problem(const DesignContext& context, int module);

}  // namespace tess::Plan
