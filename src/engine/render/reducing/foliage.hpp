#pragma once

// Of foliage a few leaves remain from afar, so much larger that they cover as much as all of them did.

#include "engine/render/reducing/vertices.hpp"

namespace tess::reducing {

class Foliage {
 public:
  // One for each part, empty for those that are none.
  static std::vector<Foliage> find(const MeshSurface& surface, const Parts& parts);

  bool empty() const { return leaves_.empty(); }
  // Leaves in `rest` what is seen in a form that may be off by `error`.
  void thin_out(Rest& rest, double error, Vertices& vertices);

 private:
  std::vector<Triangles> leaves_;  // of vertices
  std::size_t first_ = 0;          // its number among those of all parts
  double gone_ = 0;                // from which error on nobody misses a leaf
  int grown_ = 1;                  // times as large are those that are left
};

}  // namespace tess::reducing
