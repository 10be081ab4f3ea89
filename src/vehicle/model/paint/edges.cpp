/*
 * Finds the sharp sides of each triangle and stores the distance to them at its corners, so that
 * interpolation carries it across the face. A first pass gathers faces by their sides and sums
 * normals by place; the second relies on both being complete, as it compares each side with all
 * faces that meet there. The surface must have a normal for each position.
 */
#include "vehicle/model/paint/edges.hpp"

#include <algorithm>
#include <array>
#include <map>

#include "engine/core/geometry.hpp"

namespace tess {

namespace {

constexpr double FAR = 9;          // m
constexpr double SHORTEST = 0.06;  // m
constexpr double BENT = 0.866;     // cosine from which a side is sharp
constexpr double WELD = 0.0005;    // m

using Place = std::array<std::int64_t, 3>;
Place snapped(const Vec3& p) {
  return {std::llround(p.x / WELD), std::llround(p.y / WELD), std::llround(p.z / WELD)};
}

struct Face {
  std::array<Vec3, 3> at;
  Vec3 normal{0.0};

  // The sides run in the order that gave the normal, so a point inside yields no negative product.
  // The slack of 1e-5 m² lets a point lie 0.1 mm outside a side that is 0.1 m long.
  bool covers(const Vec3& point) const {
    if (std::abs(dot(normal, point - at[0])) > 0.002) return false;
    for (int k = 0; k < 3; ++k) {
      const Vec3 &a = at[k], &b = at[(k + 1) % 3];
      if (dot(cross(b - a, point - a), normal) < -1e-5) return false;
    }
    return true;
  }
};

}  // namespace

void mark_edges(MeshSurface& surface) {
  const std::size_t count = surface.positions.size() / 3;
  std::vector<Face> faces(count);
  std::map<std::pair<Place, Place>, std::vector<std::size_t>> sides;
  std::map<Place, Vec3> means;
  const auto side_of = [&](const Face& face, int k) -> std::vector<std::size_t>& {
    return sides[std::minmax({snapped(face.at[k]), snapped(face.at[(k + 1) % 3])})];
  };
  for (std::size_t i = 0; i < count; ++i) {
    Face& face = faces[i];
    for (std::size_t k = 0; k < 3; ++k) face.at[k] = surface.positions[3 * i + k];
    face.normal = normalized(cross(face.at[1] - face.at[0], face.at[2] - face.at[0]));
    for (std::size_t k = 0; k < 3; ++k) means[snapped(face.at[k])] += surface.normals[3 * i + k];
    if (face.normal == Vec3(0.0)) continue;  // it has no area
    for (int k = 0; k < 3; ++k) side_of(face, k).push_back(i);
  }

  // A plate may be cut into pieces whose sides don't match: nothing is sharp there.
  const auto goes_on = [&](std::size_t own, int k) {
    const Face& face = faces[own];
    const Vec3 &a = face.at[k], &b = face.at[(k + 1) % 3];
    // The cross product points into the face, so this is 4 mm outside the middle of the side, in
    // the plane of the face.
    const Vec3 beyond = (a + b) / 2.0 - normalized(cross(face.normal, b - a)) * 0.004;
    return std::ranges::any_of(faces, [&](const Face& other) {
      // The first test also keeps out faces without area: their zero normal would let covers()
      // accept any point.
      return dot(other.normal, face.normal) > BENT && other.covers(beyond);
    });
  };
  const auto sharp = [&](std::size_t own, int k) {
    const Face& face = faces[own];
    if (distance(face.at[k], face.at[(k + 1) % 3]) < SHORTEST) return false;
    const std::vector<std::size_t>& meeting = side_of(face, k);
    const bool bent = std::ranges::all_of(meeting, [&](std::size_t other) {
      return other == own || dot(faces[other].normal, face.normal) < BENT;
    });
    // goes_on() searches all faces, so it is asked last, and only about sides that are bent or
    // have no neighbour.
    return bent && !goes_on(own, k);
  };

  surface.uv.resize(3 * count);
  surface.uv2.resize(3 * count);
  surface.tangents.resize(3 * count);
  for (std::size_t i = 0; i < count; ++i) {
    std::array<Vec3, 3> away{Vec3(FAR), Vec3(FAR), Vec3(FAR)};  // of each corner, from each side
    for (int k = 0; k < 3; ++k) {
      if (!sharp(i, k)) continue;
      const std::array<Vec3, 3>& at = faces[i].at;
      const auto from = std::size_t(k), to = (from + 1) % 3, top = (from + 2) % 3;
      // With side 0 sharp and the top 0.3 m from it, uv.x becomes 1, 1 and 0.7. A side that isn't
      // sharp stays 9 m away at all three corners.
      away[from][k] = away[to][k] = 0;
      away[top][k] = length(cross(at[top] - at[from], normalized(at[to] - at[from])));
    }
    for (std::size_t k = 0; k < 3; ++k) {
      const std::size_t corner = 3 * i + k;
      surface.uv[corner] = {1 - away[k].x, 1 - away[k].y};
      surface.uv2[corner] = {1 - away[k].z, 0};
      Vec3 mean = means.at(snapped(faces[i].at[k]));
      // Opposed normals can cancel out, and a sum near zero gives no usable direction.
      mean = length(mean) > 0.1 ? normalized(mean) : surface.normals[corner];
      surface.tangents[corner] = Vec4(mean, 1);
    }
  }
}

}  // namespace tess
