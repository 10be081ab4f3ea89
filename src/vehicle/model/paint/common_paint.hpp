#pragma once

// What paints have in common, so that many parts of a vehicle can be drawn at once: what they
// differ in goes into the vertices.

#include "engine/render/drawable.hpp"

namespace tess::CommonPaint {

// One for all that differ only in colour, in their sides, and in what the brightness of their
// vertices means. Null for a paint that has to stay itself.
MaterialRef of(const MaterialRef& paint);
// What a surface keeps of its own paint in its vertices. A worker may put it on.
struct Dress {
  Material paint;  // its colours and sides alone
  bool livery = false;
  double value = 0;  // 1 / the usual brightness of its vertices, where that shows through a livery
};
Dress dress_of(const MaterialRef& paint);
MeshSurface dressed(MeshSurface surface, const Dress& dress);

}  // namespace tess::CommonPaint
