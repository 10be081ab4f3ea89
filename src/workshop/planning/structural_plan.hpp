#pragma once

// Engineering plans: a change to a design, worked out on a copy, that the player looks at
// before it is written.
//
//   EngineeringPlan plan = Plan::stage(design, 0, new_hull);
//   if (!plan) show(plan.error);

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "vehicle/design/context.hpp"
#include "vehicle/structure/free.hpp"

namespace tess {

struct EngineeringPlan {
  std::string error;  // for the player: why there is no plan; all else is empty then

  Dict design;  // the whole design with the change
  int host = 0;
  double mass = 0;                    // kg of armour and equipment that come on
  double volume = 0;                  // m³ of room inside that come on
  std::vector<std::string> affected;  // for the player: what else changes
  Dict before_shape;                  // the host's structure as it was; empty when its surface stays
  std::optional<int> selection;       // the place in its list of the part to select afterwards

  // What those who present a plan add to it.
  std::string warning;
  std::string new_draft;      // the name of a template: the whole draft makes way for the design
  bool running_only = false;  // only the running gear changes
  Dict alternative;           // another design that the player may take instead
  bool power_pack = false;
  std::string install_kind, install_name;  // the list a part is installed in, and its caption
  struct InteriorView {
    bool open = false;
    int view = 0;
  };
  std::optional<InteriorView> previous_view;  // to go back to when the plan is dropped

  explicit operator bool() const { return error.empty(); }
};

}  // namespace tess

namespace tess::Plan {

inline EngineeringPlan refused(std::string_view why) {
  return {.error = std::string(why)};
}

// How the points of a host's old surface come to their new places, in host space.
struct Motion {
  std::function<Vec3(const Vec3& point, int panel)> move;  // unset: they stay where they are
  bool rebuilt = false;                                    // parts may settle on any plate of the same zone
};
Motion moved(const Transform& pose, const Vec3& pivot = Vec3(0.0));  // the whole surface
Motion moved(const Transform& pose, const Vec3& pivot, std::vector<int> panels);

// Gives a host another structure, the complete record. What is mounted on it follows its
// surface, and what finds no place any more is marked and named, never removed.
EngineeringPlan stage(const DesignContext& old, int host, const Dict& next_shape, Motion motion = {});

struct Stats {
  double mass = 0;    // kg of structural armour
  double volume = 0;  // m³ inside
};
Stats stats(const DesignContext& context, int host);

// ---- A host's structure, taken apart for editing

ArmorPanels pieces(const Dict& structure, int host);
// Its faces carry their own armour and removal, as StructureOperations wants them.
Free::Mesh edit_mesh(const Dict& structure, int host);
Array seed_sections(const Dict& structure, int host);  // four that span what is there

}  // namespace tess::Plan
