#pragma once

// Editing the mesh of a free structure: moves, merges, splits, openings, raised
// blocks, pockets, bevels and wheel arches. The mesh given is never changed.
//
// The faces carry their own armour and removal here: copy them from the structure's
// `properties` and `open_panels` first, and drop those with the mesh that comes back.

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "vehicle/structure/free.hpp"

namespace tess::StructureOperations {

inline constexpr double MIN_AREA = 0.00002;  // m², the smallest face
inline constexpr auto FORMS = std::to_array<std::string_view>({"矩形", "圆形", "椭圆形", "梯形", "六边形"});
inline constexpr auto ARCHES =
    std::to_array<std::string_view>({"圆弧", "半圆", "梯形", "折线", "连续避让槽"});

struct Command {
  enum Kind {
    TRANSFORM,
    REMOVE,
    RESTORE,
    CONNECT,
    MERGE,
    SPLIT,
    OPENING,  // this and the next four are the features: they cut a footprint into a face
    INSET,
    RAISE,
    RECESS,
    NOTCH,
    BEVEL,
    ARCH
  };
  Kind kind = TRANSFORM;
  bool mirror = false;  // do the same on the other side of x = 0

  std::vector<int> vertices;  // TRANSFORM; CONNECT: in their order round the hole
  Transform pose;             // TRANSFORM: about `point`
  bool all = false;           // TRANSFORM: the whole structure is resized

  std::vector<int> ids;  // REMOVE, RESTORE, MERGE: faces
  int zone = 0;          // CONNECT: of the new face

  int id = 0;                // SPLIT and the features: the face
  Vec3 point{0.0};           // and a point on it
  std::optional<Vec3> axis;  // SPLIT: across the cut

  int form = 0;      // features: a footprint; ARCH: an arch style
  Vec2 size{0.0};    // features: width and height, m
  Vec2 offset{0.0};  // features: m, in the feature's frame
  double angle = 0;  // features, ARCH: degrees
  double depth = 0;  // RAISE, RECESS, NOTCH: m
  double taper = 1;  // RAISE, RECESS: scale of the end face

  std::array<int, 2> edge{};  // BEVEL: lower vertex first
  double width = 0;           // BEVEL: m
  int segments = 1;           // BEVEL

  Box bounds;      // ARCH
  int side = 1;    // ARCH: 1 right, −1 left
  double arc = 1;  // ARCH: curvature exponent
};

struct Edit {
  Free::Mesh mesh;
  std::string error;  // for the player; empty when the edit succeeded
  explicit operator bool() const { return error.empty(); }
};

Edit edit(const Free::Mesh& mesh, const Command& command);
Edit remap(const Free::Mesh& mesh, const std::function<Vec3(const Vec3&)>& mapping);
Edit wheel_clearance(const Free::Mesh& mesh, const Box& bounds, int side, int style, double arc,
                     bool mirror = false, double angle = 0);

// The piece of a face under a point; none when all of the face is taken out.
struct Patch {
  int face = -1;  // place in the mesh's face list
  Vec3 normal{0.0};
  std::vector<Vec3> polygon;
};
std::optional<Patch> patch(const Free::Mesh& mesh, int id, const Vec3& point);
Polygon footprint(int form, const Vec2& size);

std::vector<Vec3> triangles(const Free::Mesh& mesh);  // the closed surface, removed plates included

}  // namespace tess::StructureOperations
