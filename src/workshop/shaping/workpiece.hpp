#pragma once

// The structure that is being shaped, the hull or a turret, as a mesh that can be cut, and
// the plate on it that the player tapped. Everything here is in host space.

#include <optional>

#include "vehicle/structure/structure_operations.hpp"
#include "workshop/planning/structural_plan.hpp"

namespace tess {

class Workshop;

class Workpiece {
 public:
  explicit Workpiece(Workshop& workshop) : editor_(workshop) {}

  int host = 0;  // 0 the hull, else a turret's id
  Free::Mesh mesh;

  struct Focus {
    int loop = 0;                  // place in the mesh's faces
    int face = 0;                  // its id, which all pieces of the plate share
    Vec3 point{0.0}, normal{0.0};  // where it was tapped
    Vec2 size{0.0};                // of the flat piece under the point
  };
  std::optional<Focus> focus;

  Dict structure() const;
  void read();             // the mesh of the design as it is now; a focus that is gone is dropped
  Transform pose() const;  // into vehicle space
  std::vector<Vec3> focused_outline() const;
  std::optional<Focus> under(const Vec2& screen) const;

  // Proposes the mesh after that command, or says why it can't be done.
  void propose(const StructureOperations::Command& command, Plan::Motion motion = {}) const;

 private:
  Workshop& editor_;
};

}  // namespace tess
