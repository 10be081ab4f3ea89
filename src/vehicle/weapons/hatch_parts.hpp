#pragma once

// What a hatch or cupola consists of, as numbers: the covers that move, the windows
// that are looked through, and the pieces that stop a round. Its model follows them.
//
// Everything lies in the fitting's own space: it stands on `Fitting::visual`, y up and
// −z ahead. On a cupola all but the frame turns about y.

#include "vehicle/weapons/hatch.hpp"

namespace tess::Hatch {

struct Cover {
  int number = 0;    // 0 is cover A, 1 is cover B
  double side = -1;  // of its hinge along x
  Vec3 hinge{0.0};   // while it is closed
  Vec3 size{0.0};    // m
};
std::vector<Cover> covers(const Dict& hatch);  // none when it has no lid
// Its rim in x and z around the fitting's middle; `size` is that of all covers together.
Polygon cover_outline(std::string_view style, double side, const Vec2& size);
// Where the hinge is, and how it has turned, from closed (0) to fully open (1).
Transform cover_pose(const Dict& hatch, const Cover& cover, double open);

double glass(const Dict& hatch);                    // mm, of a cupola's windows; 0 without any
std::vector<Transform> windows(const Dict& hatch);  // each looks along its −z; none on an open ring
Vec3 bracket(const Dict& hatch);                    // the middle of a machine gun's support

struct ArmorPiece {
  enum class Kind { FRAME, RING, WINDOW, BRACKET, SHIELD, COVER };
  Kind kind = Kind::FRAME;
  int number = 0;  // of a shield or cover
  double mm = 0;
  std::vector<Vec3> triangles;  // closed; those of a cover lie in its hinge's space
};
std::vector<ArmorPiece> armor(const Fitting& fitting);

Fitting on_flat_armor(const Dict& hatch);       // by itself, to be looked at
std::string thumbnail(std::string_view style);  // a picture for lists

}  // namespace tess::Hatch
