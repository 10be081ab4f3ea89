#pragma once

// The body of a crew member: eleven bones, four postures and sixteen convex
// pieces, and where bodies meet each other and boxes.
//
// Body frame: x to the figure's right, y up, facing −z.

#include <array>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/core/geometry.hpp"

namespace tess::Anatomy {

inline constexpr double OVERLAP_MARGIN = 0.018;  // m; thinner overlaps do not count

enum class Profile { ROUNDED, JACKET, SLEEVE, TROUSERS, HELMET, BOOT, TRIM };
struct Bone {
  std::string_view name;
  int parent = -1;
  Vec3 offset{0.0};  // m, at rest
};
struct Piece {
  std::string_view name;
  int bone = 0;
  int paint = 0;  // one of a figure's six
  Profile profile = Profile::ROUNDED;
  Vec3 center{0.0}, size{0.0};  // m, in the bone's frame
};
extern const std::array<Bone, 11> BONES;
extern const std::array<Piece, 16> PIECES;

// A profile's convex solid in unit size.
struct Model {
  std::vector<Vec3> points;
  std::vector<Plane> planes;
  std::vector<std::pair<int, int>> edges;  // corners
  std::vector<Vec3> triangles;             // with flat faces
};
const Model& model(Profile profile);

// A body in space, its pieces in the order of PIECES.
struct Body {
  struct Piece {
    const Model* geometry = nullptr;
    Transform frame;  // unit size → the body's space
    Box bounds;
    int first = 0;  // of its corners in `points`
  };
  std::array<Piece, 16> pieces;
  std::vector<Vec3> points;  // every piece's corners
  Box bounds;

  std::span<const Vec3> corners(const Piece& piece) const {
    return std::span(points).subspan(piece.first, piece.geometry->points.size());
  }
};

inline constexpr int RECLINED = 3;  // of the postures, which Staffing::POSES names

Vec3 rest_position(int posture, int bone);
Angles rest_bend(int posture, int bone);
Transform piece_transform(const Piece& piece);
std::array<Transform, 11> joints(int posture);
const Body& neutral(int posture);  // in the body frame
Body body(int posture, const Transform& frame);
Body moved(Body body, const Vec3& way);  // quicker than another one
// A piece's corners, and with `edges` the middles of its edges.
std::vector<Vec3> samples(const Body& body, const Body::Piece& piece, bool edges);

// A point where they meet, if they do.
std::optional<Vec3> contact(const Body& body, const Body& other);
std::optional<Vec3> box_contact(const Body& body, const Box& box, const Transform& pose = {});

}  // namespace tess::Anatomy
