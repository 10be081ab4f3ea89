/*
 * Builds and reworks the vertex data of one surface: appends shapes, derives normals and tangents,
 * merges or splits vertices, mixes in blends and joins surfaces. An empty index stands for the
 * vertices in their order, and number_vertices writes that order out where an explicit index is
 * needed. Merging and splitting both go through reorder, which keeps the channels in step.
 * Tangents need uv and normals first. Dissolving an index also throws away the reduced forms, so
 * these belong after flat or grouped normals.
 */
#include "engine/render/mesh_surface.hpp"

#include <array>
#include <cstring>
#include <string_view>
#include <unordered_map>

namespace tess {

namespace {

struct PlaceHash {
  std::size_t operator()(const Vec3& p) const {
    std::size_t hash = 0;
    // +0.0 turns a negative zero into the positive one that it equals.
    for (double part : {p.x + 0.0, p.y + 0.0, p.z + 0.0})
      hash = (hash ^ std::hash<double>()(part)) * 0x9e3779b97f4a7c15ull;
    // The products gather their mixing in the high bits; this folds it back into the low ones,
    // which may pick the bucket.
    return hash ^ hash >> 29;
  }
};

Vec3 outward(const Vec3& a, const Vec3& b, const Vec3& c) {
  // With a = (0,0,0), b = (0,1,0) and c = (1,0,0) this gives (0,0,1), towards a viewer who sees
  // the corners run clockwise.
  return normalized(cross(c - a, b - a));
}

template <class Part>
void reorder(std::vector<Part>& channel, const std::vector<std::uint32_t>& order) {
  // An absent channel stays absent. The others come out as long as order, which may repeat or
  // leave out vertices: {0, 2, 2} yields three vertices, the last two alike.
  if (channel.empty()) return;
  std::vector<Part> moved;
  moved.reserve(order.size());
  for (std::uint32_t i : order) moved.push_back(channel[i]);
  channel = std::move(moved);
}

// Vertex i becomes what vertex order[i] was.
void reorder(MeshSurface& surface, const std::vector<std::uint32_t>& order) {
  reorder(surface.positions, order);
  reorder(surface.normals, order);
  reorder(surface.tangents, order);
  reorder(surface.colors, order);
  reorder(surface.uv, order);
  reorder(surface.uv2, order);
  for (MeshSurface::Blend& blend : surface.blends) {
    reorder(blend.moves, order);
    reorder(blend.turns, order);
  }
}

template <class Part>
void write(std::string& key, const std::vector<Part>& channel, std::size_t i) {
  // Raw bytes make the match exact: numbers that differ in their last bit, or as 0.0 and −0.0 do,
  // keep vertices apart.
  if (!channel.empty()) key.append(reinterpret_cast<const char*>(&channel[i]), sizeof(Part));
}

// All that makes a vertex what it is, as bytes to compare.
void write_key(std::string& key, const MeshSurface& surface, std::size_t i) {
  key.clear();
  write(key, surface.positions, i);
  write(key, surface.normals, i);
  write(key, surface.tangents, i);
  write(key, surface.colors, i);
  write(key, surface.uv, i);
  write(key, surface.uv2, i);
  for (const MeshSurface::Blend& blend : surface.blends) {
    write(key, blend.moves, i);
    write(key, blend.turns, i);
  }
}

template <class Part>
void append(std::vector<Part>& to, const std::vector<Part>& from, std::size_t had, std::size_t added,
            const Part& blank) {
  if (to.empty() && from.empty()) return;
  // Fills what the old vertices lacked, as the last resize does for the new ones. With had 3,
  // added 2 and an empty `to`, three blanks come before the two values of `from`.
  to.resize(had, blank);
  to.insert(to.end(), from.begin(), from.end());
  to.resize(had + added, blank);
}

void number_vertices(MeshSurface& surface) {
  if (!surface.indices.empty()) return;
  surface.indices.resize(surface.positions.size());
  for (std::size_t i = 0; i < surface.indices.size(); ++i) surface.indices[i] = std::uint32_t(i);
}

}  // namespace

Box bounds(const MeshSurface& surface) {
  Box box;
  for (const Vec3& p : surface.positions) {
    box.low = glm::min(box.low, p);
    box.high = glm::max(box.high, p);
  }
  return box;
}

void add_triangle(MeshSurface& surface, const Vec3& a, const Vec3& b, const Vec3& c) {
  surface.positions.insert(surface.positions.end(), {a, b, c});
}

void add_quad(MeshSurface& surface, const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& d) {
  // Cut along a–c; both halves keep the winding of the quad.
  surface.positions.insert(surface.positions.end(), {a, b, c, a, c, d});
}

void add_line(MeshSurface& surface, const Vec3& a, const Vec3& b, const Color& color) {
  surface.kind = MeshSurface::Kind::LINES;
  surface.positions.insert(surface.positions.end(), {a, b});
  // Earlier vertices that had no colour yet get this one too.
  surface.colors.resize(surface.positions.size(), color);
}

// ---- Normals and tangents

void make_flat_normals(MeshSurface& surface) {
  // A vertex shared by two faces could hold only one normal.
  dissolve_index(surface);
  std::vector<Vec3>& p = surface.positions;
  surface.normals.resize(p.size());
  for (std::size_t i = 0; i + 2 < p.size(); i += 3) {
    Vec3 normal = outward(p[i], p[i + 1], p[i + 2]);
    surface.normals[i] = surface.normals[i + 1] = surface.normals[i + 2] = normal;
  }
}

void make_smooth_normals(MeshSurface& surface, std::span<const int> groups) {
  // Without groups a normal depends on the place alone, so the index can stay. With groups one
  // vertex might need two normals, and i / 3 below must be the triangle of vertex i.
  if (!groups.empty()) dissolve_index(surface);
  std::vector<Vec3>& p = surface.positions;
  // Each corner counts by its angle, so that it does not matter how a face was cut into triangles.
  struct Sum {
    int group;
    Vec3 normal;
  };
  std::unordered_multimap<Vec3, Sum, PlaceHash> sums;
  sums.reserve(p.size());
  auto sum_at = [&](const Vec3& place, int group) -> Vec3& {
    auto [first, last] = sums.equal_range(place);
    for (auto found = first; found != last; ++found)
      if (found->second.group == group) return found->second.normal;
    return sums.emplace(place, Sum{group, Vec3(0.0)})->second.normal;
  };
  auto group_of = [&](std::size_t corner) { return corner / 3 < groups.size() ? groups[corner / 3] : 0; };

  std::size_t count = surface.corner_count();
  std::vector<Vec3> flat(groups.empty() ? 0 : count / 3);
  for (std::size_t i = 0; i + 2 < count; i += 3) {
    std::array<Vec3, 3> corners{p[surface.corner(i)], p[surface.corner(i + 1)], p[surface.corner(i + 2)]};
    Vec3 normal = outward(corners[0], corners[1], corners[2]);
    if (!flat.empty()) flat[i / 3] = normal;
    if (group_of(i) < 0) continue;
    for (int k = 0; k < 3; ++k) {
      // The corner of a square weighs 90° whether one triangle holds it or the diagonal splits it
      // into 45° and 45°.
      double angle = angle_between(corners[(k + 1) % 3] - corners[k], corners[(k + 2) % 3] - corners[k]);
      sum_at(corners[k], group_of(i)) += normal * angle;
    }
  }

  surface.normals.assign(p.size(), Vec3(0.0));
  for (std::size_t i = 0; i < p.size(); ++i) {
    int group = groups.empty() ? 0 : group_of(i);
    // Looked up by place, not by vertex, so vertices that differ only in uv or colour get the same
    // normal and show no seam.
    surface.normals[i] = group < 0 ? flat[i / 3] : normalized(sum_at(p[i], group));
  }
}

void make_tangents(MeshSurface& surface) {
  if (surface.uv.empty() || surface.normals.empty()) return;
  std::vector<Vec3>& p = surface.positions;
  std::vector<Vec3> along(p.size(), Vec3(0.0)), up(p.size(), Vec3(0.0));
  for (std::size_t i = 0; i + 2 < surface.corner_count(); i += 3) {
    std::array<std::uint32_t, 3> at{surface.corner(i), surface.corner(i + 1), surface.corner(i + 2)};
    Vec3 e1 = p[at[1]] - p[at[0]], e2 = p[at[2]] - p[at[0]];
    Vec2 d1 = surface.uv[at[1]] - surface.uv[at[0]], d2 = surface.uv[at[2]] - surface.uv[at[0]];
    // Solves e1 = right · d1.x + down · d1.y, and the same for e2. With d1 = (1,0) and d2 = (0,1)
    // the area is 1, right is e1 and down is e2. An area of zero gives no direction.
    double area = cross(d1, d2);
    if (area == 0) continue;
    Vec3 right = (e1 * d2.y - e2 * d1.y) / area, down = (e2 * d1.x - e1 * d2.x) / area;
    for (std::uint32_t corner : at) {
      along[corner] += right;
      up[corner] -= down;
    }
  }
  surface.tangents.resize(p.size());
  for (std::size_t i = 0; i < p.size(); ++i) {
    Vec3 normal = surface.normals[i];
    Vec3 tangent = normalized(slide(along[i], normal));
    // No usable uv around this vertex, so any direction across the normal will do. UP fails as a
    // helper when the normal is nearly parallel to it.
    if (tangent == Vec3(0.0)) tangent = normalized(cross(std::abs(normal.y) < 0.9 ? UP : RIGHT, normal));
    surface.tangents[i] = Vec4(tangent, dot(cross(normal, tangent), up[i]) < 0 ? -1 : 1);
  }
}

// ---- Index

void make_index(MeshSurface& surface) {
  // Maps the bytes of a vertex to its new number. For vertices A, B, A, C, `place` becomes {0, 1,
  // 0, 2} and `kept` {0, 1, 3}.
  std::unordered_map<std::string, std::uint32_t> known;
  known.reserve(surface.positions.size());
  std::vector<std::uint32_t> kept, place(surface.positions.size());
  std::string key;
  for (std::size_t i = 0; i < surface.positions.size(); ++i) {
    write_key(key, surface, i);
    auto [found, is_new] = known.try_emplace(key, std::uint32_t(kept.size()));
    if (is_new) kept.push_back(std::uint32_t(i));
    place[i] = found->second;
  }
  // Must come before reorder, while the positions still have their old count.
  number_vertices(surface);
  for (std::uint32_t& index : surface.indices) index = place[index];
  for (MeshSurface::Reduced& reduced : surface.reduced)
    for (std::uint32_t& index : reduced.indices) index = place[index];
  reorder(surface, kept);
}

void dissolve_index(MeshSurface& surface) {
  if (surface.indices.empty()) return;
  auto order = std::move(surface.indices);
  surface.indices.clear();
  surface.reduced.clear();  // they name vertices that are gone
  reorder(surface, order);
}

void add_reduced(MeshSurface& surface, const MeshSurface& form, double error) {
  std::erase_if(surface.reduced, [&](const MeshSurface::Reduced& own) { return own.error >= error; });
  // Without an index of its own, the surface would draw the form's vertices as part of its full
  // shape.
  number_vertices(surface);
  const std::size_t corners = surface.indices.size();
  add_surface(surface, form);
  // add_surface put the form's corners at the end of the index. With 300 corners before and 60
  // added, entries 300 to 359 move into the reduced form and the index shrinks back to 300.
  surface.reduced.push_back(
      {error, {surface.indices.begin() + std::ptrdiff_t(corners), surface.indices.end()}});
  surface.indices.resize(corners);
}

MeshSurface blended(const MeshSurface& surface, std::span<const BlendWeight> weights) {
  MeshSurface result = surface;
  result.blends.clear();
  for (const MeshSurface::Blend& blend : surface.blends) {
    for (auto& [name, weight] : weights) {
      if (name != blend.name || weight == 0) continue;
      // Always added to the running result, so several forms, or one name given twice, sum up.
      for (std::size_t i = 0; i < blend.moves.size(); ++i) result.positions[i] += blend.moves[i] * weight;
      for (std::size_t i = 0; i < blend.turns.size(); ++i) result.normals[i] += blend.turns[i] * weight;
    }
  }
  for (Vec3& normal : result.normals) normal = normalized(normal);
  return result;
}

// ---- Joining

void add_surface(MeshSurface& to, const MeshSurface& from, const Transform& pose) {
  std::size_t had = to.positions.size(), added = from.positions.size();
  bool mirrors = pose.mirrors();
  // Mirroring reverses the winding, which is put right by swapping index entries, so it needs an
  // index.
  bool indexed = !to.indices.empty() || !from.indices.empty() || mirrors;
  if (had == 0) to.kind = from.kind;
  // Before the positions grow, so that only the old vertices are numbered.
  if (indexed) number_vertices(to);

  append(to.normals, from.normals, had, added, UP);
  append(to.tangents, from.tangents, had, added, Vec4(1, 0, 0, 1));
  append(to.colors, from.colors, had, added, Color{1, 1, 1});
  append(to.uv, from.uv, had, added, Vec2(0.0));
  append(to.uv2, from.uv2, had, added, Vec2(0.0));
  for (const Vec3& p : from.positions) to.positions.push_back(pose * p);
  if (!from.normals.empty()) {
    // The inverse transpose keeps normals upright on their faces under uneven scale: stretched by
    // 2 along x, a normal along (1,1,0) turns towards (0.5,1,0).
    auto turn = glm::transpose(pose.inverse().basis);
    for (std::size_t i = had; i < to.normals.size(); ++i) to.normals[i] = normalized(turn * to.normals[i]);
  }
  if (!from.tangents.empty()) {
    for (std::size_t i = had; i < to.tangents.size(); ++i) {
      Vec4& t = to.tangents[i];
      t = Vec4(normalized(pose.direction(Vec3(t.x, t.y, t.z))), mirrors ? -t.w : t.w);
    }
  }

  if (!indexed) return;
  std::size_t first = to.indices.size();
  for (std::size_t i = 0; i < from.corner_count(); ++i)
    to.indices.push_back(std::uint32_t(had) + from.corner(i));
  // Corners 4, 5, 6 become 5, 4, 6.
  if (mirrors && from.kind == MeshSurface::Kind::TRIANGLES)
    for (std::size_t i = first; i + 2 < to.indices.size(); i += 3)
      std::swap(to.indices[i], to.indices[i + 1]);
}

}  // namespace tess
