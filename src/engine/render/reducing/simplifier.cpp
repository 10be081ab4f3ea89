#include "engine/render/reducing/simplifier.hpp"

#include <meshoptimizer.h>

namespace tess::reducing {

namespace {

Vec3 facing(const MeshSurface& surface, std::span<const std::uint32_t> vertices) {
  Vec3 sum(0.0);
  if (!surface.normals.empty())
    for (const std::uint32_t vertex : vertices) sum += surface.normals[vertex];
  return normalized(sum);
}

// Shades would vanish if they were not part of the form.
std::vector<glm::vec3> in_relief(const MeshSurface& surface, const Places& places, const Parts& parts,
                                 double size) {
  constexpr double RELIEF = 0.03;  // of a part's size: black counts as so much deeper than white
  constexpr double LEAST = 0.5;    // of the whole surface's size, that counts for small parts
  std::vector<glm::vec3> points;
  points.reserve(places.count());
  for (std::uint32_t place = 0; place < places.count(); ++place) {
    const Part& part = parts.all[parts.of_place[place]];
    const double relief = RELIEF * std::max(part.length(), LEAST * size) * (places.light(place) - part.light);
    // A little apart, or what is torn would be joined again.
    const double torn = places.is_torn_off(place) ? 10 * places.apart() : 0;
    points.emplace_back(places.position(place) + facing(surface, places.vertices(place)) * relief +
                        Vec3(torn));
  }
  return points;
}

}  // namespace

Simplifier::Simplifier(const MeshSurface& surface, const Places& places, const Parts& parts, double size)
    : parts_(parts),
      points_(in_relief(surface, places, parts, size)),
      scale_(meshopt_simplifyScale(&points_[0].x, points_.size(), sizeof points_[0])) {
  for (const Triangle& triangle : places.triangles())
    if (!parts.all[parts.of_place[triangle[0]]].is_patchwork) triangles_.push_back(triangle);
}

Simplifier::Result Simplifier::simplified(double most) const {
  Numbers left(3 * triangles_.size());
  const auto* corners = reinterpret_cast<const std::uint32_t*>(triangles_.data());
  float error = 0;
  left.resize(meshopt_simplify(left.data(), corners, left.size(), &points_[0].x, points_.size(),
                               sizeof points_[0], 0, float(most / scale_), 0, &error));
  Result result{std::vector<Triangles>(parts_.all.size()), error * scale_};
  for (std::size_t i = 0; i < left.size(); i += 3)
    result.of_parts[parts_.of_place[left[i]]].push_back({left[i], left[i + 1], left[i + 2]});
  return result;
}

}  // namespace tess::reducing
