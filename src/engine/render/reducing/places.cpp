/*
 * Turns a surface's vertices into numbered places, and its triangles into triangles between
 * places. The constructor first merges vertices that share a grid cell, then lets tear() split the
 * places where two paints meet, and reads positions, lights and triangles from the map that
 * results. That order matters: tear() needs the merged groups and `whole_`, and whatever is read
 * before it would miss the torn places.
 */
#include "engine/render/reducing/places.hpp"

#include <meshoptimizer.h>

#include <optional>

namespace tess::reducing {

namespace {

// Answers how many places there are.
std::size_t find_places(const std::vector<Vec3>& positions, double apart, Numbers& place_of) {
  // Adding 0.0 turns -0.0 into 0.0, for the remap compares bytes and would keep the two zeros
  // apart. For a size of 2, `apart` is 0.00002, so x = 0.000041 and x = 0.000048 both snap to 2
  // and may share a place.
  std::vector<glm::vec3> snapped;
  snapped.reserve(positions.size());
  for (const Vec3& at : positions) snapped.emplace_back(glm::round(at / apart) + 0.0);
  place_of.resize(positions.size());
  return meshopt_generateVertexRemap(place_of.data(), nullptr, snapped.size(), snapped.data(), snapped.size(),
                                     sizeof snapped[0]);
}

class Paints {
 public:
  explicit Paints(const MeshSurface& surface) : surface_(surface) {}

  // Vertices of both, if two meet within a face.
  std::optional<std::pair<std::uint32_t, std::uint32_t>> meeting(std::span<const std::uint32_t> here) const {
    // Greys that differ by 0.2 in each channel are 0.35 apart, which is enough. Normals must
    // nearly agree as well, so a change of colour across an edge tears nothing.
    constexpr double OTHER = 0.3;  // between colours
    for (const std::uint32_t one : here)
      for (const std::uint32_t other : here)
        if (one < other && dot(surface_.normals[one], surface_.normals[other]) > FLAT &&
            distance(paint(one), paint(other)) > OTHER)
          return std::pair(one, other);
    return {};
  }

  // The hue counts for more than how dark it is where the vertex lies.
  double unlike(std::uint32_t one, std::uint32_t other) const {
    // Red and a red half as bright differ by 0.05 only, but red and blue by about 1.55, so a
    // shaded vertex stays with its own paint.
    constexpr double DARKNESS = 0.1;
    return distance(hue(one), hue(other)) + DARKNESS * distance(paint(one), paint(other));
  }

 private:
  Vec3 paint(std::uint32_t vertex) const {
    const Color& color = surface_.colors[vertex];
    return {color.r, color.g, color.b};
  }
  // The tiny addend keeps black from dividing by zero.
  Vec3 hue(std::uint32_t vertex) const { return paint(vertex) / (length(paint(vertex)) + 1e-6); }

  const MeshSurface& surface_;
};

double light_of(const MeshSurface& surface, std::span<const std::uint32_t> vertices) {
  if (surface.colors.empty()) return 1;
  double sum = 0;
  for (const std::uint32_t vertex : vertices) sum += surface.colors[vertex].g;
  return sum / double(vertices.size());
}

}  // namespace

Places::Places(const MeshSurface& surface, double size) : apart_(1e-5 * size) {
  Numbers place_of;
  whole_ = find_places(surface.positions, apart_, place_of);
  vertices_ = Members(place_of, whole_);
  std::size_t count = whole_;
  if (!surface.colors.empty() && !surface.normals.empty()) count = tear(surface, place_of);
  // Grouped anew only if something was torn, as the first groups still hold otherwise.
  if (count > whole_) vertices_ = Members(place_of, count);

  for (std::uint32_t place = 0; place < count; ++place) {
    positions_.push_back(surface.positions[vertices(place)[0]]);
    lights_.push_back(light_of(surface, vertices(place)));
  }
  triangles_.resize(surface.corner_count() / 3);
  for (std::size_t i = 0; i < triangles_.size(); ++i)
    for (const int k : {0, 1, 2}) triangles_[i][k] = place_of[surface.corner(3 * i + k)];
}

// Answers how many places there are now.
std::size_t Places::tear(const MeshSurface& surface, Numbers& place_of) const {
  const Paints paints(surface);
  std::size_t count = whole_;
  // Goes over the merged places only, so each is torn once at most. With 100 of them, the first
  // piece torn off becomes place 100, which is how is_torn_off() knows it.
  for (std::uint32_t place = 0; place < whole_; ++place) {
    const auto meeting = paints.meeting(vertices(place));
    if (!meeting) continue;
    const auto& [one, other] = *meeting;
    // Neither place ends up empty: `other` is nearest to itself and moves, `one` stays, and so do
    // ties.
    for (const std::uint32_t vertex : vertices(place))
      if (paints.unlike(vertex, other) < paints.unlike(vertex, one)) place_of[vertex] = std::uint32_t(count);
    ++count;
  }
  return count;
}

double Places::area(const Triangle& triangle) const {
  const Vec3& at = position(triangle[0]);
  return length(cross(position(triangle[1]) - at, position(triangle[2]) - at)) / 2;
}

double Places::area(const Triangles& triangles) const {
  double sum = 0;
  for (const Triangle& triangle : triangles) sum += area(triangle);
  return sum;
}

Vec3 Places::facing(const Triangle& triangle) const {
  const Vec3& at = position(triangle[0]);
  // The cross product runs the other way round than in area(): corners at (0,0,0), (1,0,0),
  // (0,1,0) face -z.
  return normalized(cross(position(triangle[2]) - at, position(triangle[1]) - at));
}

}  // namespace tess::reducing
