#pragma once

// The vertices of one surface, and the tools that make them.
//
//   MeshSurface side;
//   add_triangle(side, a, b, c);       // clockwise seen from outside
//   make_smooth_normals(side);
//   add_surface(all, side, pose);      // another surface's vertices, placed
//
// Front faces wind clockwise: (c − a) × (b − a) points outward.

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/core/color.hpp"
#include "engine/core/geometry.hpp"

namespace tess {

struct MeshSurface {
  enum class Kind : std::uint8_t { TRIANGLES, LINES };

  // Fewer triangles over the same vertices, for when the surface looks small.
  struct Reduced {
    double error = 0;  // m by which the outline may be off
    std::vector<std::uint32_t> indices;
  };

  // A change of form that can be mixed in by its weight.
  struct Blend {
    std::string name;
    std::vector<Vec3> moves, turns;  // added to the positions and to the normals
  };

  // Every channel but the positions may be empty.
  Kind kind = Kind::TRIANGLES;
  std::vector<Vec3> positions;
  std::vector<Vec3> normals;
  std::vector<Vec4> tangents;  // along growing u; w is 1, or −1 where the picture lies mirrored
  std::vector<Color> colors;
  std::vector<Vec2> uv, uv2;           // v runs down the picture
  std::vector<std::uint32_t> indices;  // empty: the vertices in their order
  std::vector<Reduced> reduced;        // levels of detail (LOD), coarser and coarser
  std::vector<Blend> blends;

  std::size_t corner_count() const { return indices.empty() ? positions.size() : indices.size(); }
  std::uint32_t corner(std::size_t i) const { return indices.empty() ? std::uint32_t(i) : indices[i]; }
};

Box bounds(const MeshSurface& surface);

void add_triangle(MeshSurface& surface, const Vec3& a, const Vec3& b, const Vec3& c);  // without index
void add_quad(MeshSurface& surface, const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& d);
void add_line(MeshSurface& surface, const Vec3& a, const Vec3& b, const Color& color);

void make_flat_normals(MeshSurface& surface);  // gives every triangle its own corners
// Normals averaged over equal positions. `groups` holds a number for each
// triangle: only triangles of one group share normals, negative ones stay flat.
void make_smooth_normals(MeshSurface& surface, std::span<const int> groups = {});
void make_tangents(MeshSurface& surface);  // from uv and normals

// Coarser and coarser forms, for when it is seen from afar. Surfaces of few triangles have none.
struct Reducing {
  bool patchwork = true;     // else parts that show several pictures side by side keep all their triangles
  bool new_vertices = true;  // some faces need a corner of their own; else all keep to those that are there
  Vec3 size{1.0};            // the scale at which it is shown: a cube may become a plate
};
void make_reduced(MeshSurface& surface, const Reducing& rules = {});
// Takes over a coarser form that was modelled by itself. From `error` on it stands in for those that
// the surface had.
void add_reduced(MeshSurface& surface, const MeshSurface& form, double error);

void make_index(MeshSurface& surface);      // equal vertices become one
void dissolve_index(MeshSurface& surface);  // three vertices for every triangle

// The same vertices with forms mixed in, each by its weight; they are not kept in the result.
struct BlendWeight {
  std::string name;
  double weight = 0;
};
MeshSurface blended(const MeshSurface& surface, std::span<const BlendWeight> weights);

// Appends another surface through a pose. A mirroring pose keeps faces outward.
// Channels that only one of both has are filled with zeros, white or an upright normal.
void add_surface(MeshSurface& to, const MeshSurface& from, const Transform& pose = {});

}  // namespace tess
