#pragma once

// What hangs together in a surface: its shape, and how small it may look before nobody misses it.
//
// Errors are in metres. One is shown as a pixel at most; so they also tell from how far a form is seen.

#include "engine/render/reducing/places.hpp"

namespace tess::reducing {

struct Part {
  Box box;
  std::size_t places = 0;
  Triangles triangles;  // of vertices
  double area = 0, light = 0;
  double straight = 0;         // from 0.33 for a ball, over 0.5 for a ring, to 1 for a line
  bool is_wire = false;        // so thin that its sides can't be counted
  bool is_patchwork = false;   // of several pictures side by side: it keeps all its triangles
  double heap_area = 0;        // of all that lies together with it
  double alone = 0, gone = 0;  // from which error on nobody misses it: if it were alone, and where it lies

  double length() const { return tess::length(box.size()); }
  double thickness() const { return area / (PI * length()); }
  bool is_thin() const;
  bool is_rod() const;

  // From which error on nobody misses what it has lost, if a form that may be off by `most` leaves so much
  // of its area. 0: it would be missed.
  double unseen_from(double area_left, double most) const;
};

struct Parts {
  std::vector<Part> all;
  Numbers of_place;
};

// What a form shows of a part.
struct Rest {
  Triangles triangles;  // of vertices, or of places that haven't chosen theirs
  double unseen = 0;    // from which error on nobody misses what is gone
  double choosing = 0;  // they do so for this error, once a form is kept; 0: they have
};

double gone_from(double area);  // from which error on nobody misses so much, both its sides counted

Parts find_parts(const MeshSurface& surface, const Places& places, double size, bool with_patchwork);

}  // namespace tess::reducing
