#pragma once

// Leaves out triangles wherever that hardly changes the outline.

#include "engine/render/reducing/parts.hpp"

namespace tess::reducing {

class Simplifier {
 public:
  Simplifier(const MeshSurface& surface, const Places& places, const Parts& parts, double size);

  struct Result {
    std::vector<Triangles> of_parts;  // those that are left, between places
    double error = 0;                 // by which the outline is off, `most` at most
  };
  Result simplified(double most) const;

 private:
  const Parts& parts_;
  Triangles triangles_;            // of all parts but patchwork
  std::vector<glm::vec3> points_;  // the places, with paint in relief
  double scale_;                   // of the errors that the library reckons with
};

}  // namespace tess::reducing
