#pragma once

// Free structures: a hull or turret whose `engineering` record replaces the
// parametric shape by cross-sections or by a polygon mesh that can be cut.

#include <array>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/core/polygon.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::Free {

inline bool active(const Dict& structure) {
  return structure.has("engineering");
}
// Whether a stored `engineering` record can be trusted.
bool validate(const Value& engineering);
// Left for right. The armour of whole zones (`plating`) is the caller's.
void mirror(Dict structure);

// ---- Sections: records across the structure, listed from front to rear

inline constexpr double SECTION_GAP = 0.06;  // m, at least, between neighbours
inline constexpr int MAX_SECTIONS = 128, MAX_SECTION_ID = 2999;
inline constexpr auto JOINS = std::to_array<std::string_view>({"直线过渡", "渐变过渡", "垂直台阶"});
inline constexpr auto SECTION_FIELDS = std::to_array<std::string_view>(
    {"z", "top", "bottom", "upper", "lower", "center", "lean", "left", "right"});

Dict section(int id, double z, double bottom, double top, double lower, double upper);
std::array<Vec3, 4> section_outline(const Dict& section, double z);  // from bottom left, facing the rear
std::string fit_sections(const Array& sections);                     // what is wrong; empty when they fit
Dict interpolate_section(const Dict& a, const Dict& b, double weight);

// ---- The mesh

inline constexpr double WELD = 0.00005;  // m on each axis: corners this near become one vertex
inline constexpr int FIRST_EDITED_ID = 100000, MAX_LINEAGE = 64;

// What a face is, apart from its corners. Faces of one id are pieces of one plate.
struct Face {
  int id = 0;
  int zone = 0;                // 0 … 10
  std::optional<Steel> steel;  // its own armour, which wins over the zone's
  bool open = false;           // the plate is taken out; the face still closes the structure
  bool cast = false;           // part of a curved surface
  int group = -1;              // the facets of that surface it came from
  std::vector<int> lineage;    // ids of the faces it descends from, the newest last
  int legacy = -1;             // the panel of the parametric structure it replaced
};

// A face with its corners, for editing.
struct Shape : Face {
  std::vector<Vec3> points;
};
using Shapes = std::vector<Shape>;

// Corners that faces share are one vertex; a closed mesh has two faces on every edge.
struct Mesh {
  struct Loop : Face {
    std::vector<int> indices;
  };
  std::vector<Vec3> vertices;
  std::vector<Loop> faces;
  int next = FIRST_EDITED_ID;  // the next free face id

  std::vector<Vec3> polygon(const Loop& face) const;
};

Mesh mesh(const Dict& structure);  // the stored one, else made from the sections
Mesh from_legacy(std::span<const ArmorPanel> panels, const Dict& structure);
Mesh read_mesh(const Dict& record);
Dict record(const Mesh& mesh);
bool storable(const Mesh& mesh);       // within what a design may hold
Steel read_steel(const Array& armor);  // [mm, material, joint]

Mesh pack(std::span<const Shape> shapes, int next, double weld = WELD);
Mesh join(const Shapes& shapes, int next);  // packs them and closes the slits that rounding leaves
Shapes unpack(const Mesh& mesh);
double gaps(const Mesh& mesh);  // m of edges without two faces that run opposite ways; 0 when closed
std::map<std::pair<int, int>, std::vector<int>> edges(const Mesh& mesh);  // lower vertex first → face ids

// ---- Polygons in space

inline constexpr double EPS = 0.0001;  // m: what sticks out no farther is not cut

Vec3 normal(std::span<const Vec3> polygon);  // zero when degenerate
Vec3 center(std::span<const Vec3> points);
bool is_flat(std::span<const Vec3> polygon);  // else it is made of triangles
Basis basis_for(const Vec3& normal);          // z along the normal, x level unless the normal is steep
Polygon project(std::span<const Vec3> points, const Vec3& origin, const Basis& basis);
std::vector<Vec3> lift(std::span<const Vec2> points, const Vec3& origin, const Basis& basis);
std::vector<std::array<int, 3>> triangles(std::span<const Vec3> polygon);
std::vector<std::vector<Vec3>> fragments(std::span<const Vec3> polygon);  // convex and flat
std::vector<Vec3> clip(std::span<const Vec3> polygon, const Plane& plane);
std::vector<Plane> prism_planes(std::span<const Vec3> outline, const Vec3& axis);  // of a convex outline
struct Difference {
  std::vector<std::vector<Vec3>> strips;  // outside the planes
  std::vector<Vec3> inside;
};
Difference difference(std::span<const Vec3> polygon, std::span<const Plane> planes);
bool on_polygon(std::span<const Vec3> polygon, const Vec3& normal, const Vec3& point,
                double tolerance = 0.002);
// What the corners of a triangle have, blended at a point on it.
Vec3 blended(std::span<const Vec3> triangle, std::span<const Vec3> values, const Vec3& point);

// ---- Solids and queries

inline constexpr int PANEL_PROFILE = 1001;

// Both skins are built together; the last 18 states of structures are kept.
Shared<ArmorSolid> solid(const Dict& structure, ArmorSide side = ArmorSide::OUTER);
std::vector<Plane> bounds_planes(const Box& box);

std::optional<SkinHit> hit(const ArmorSolid& solid, const Vec3& start, const Vec3& direction);
// Below or above that x and z.
std::optional<SkinHit> floor_at(const ArmorSolid& solid, const Vec3& position);
std::optional<SkinHit> roof_at(const ArmorSolid& solid, const Vec3& position);
// Whether a round or oval foot rests on the surface; a negative length means round.
bool fit_at_plane(const ArmorSolid& solid, const Vec3& position, const Vec3& axis, double radius,
                  double longitudinal = -1, const Basis& facing = Basis(1.0));
std::optional<WallContact> extent_issue(const ArmorSolid& solid, const Box& box, bool skip_floor = false);

}  // namespace tess::Free
