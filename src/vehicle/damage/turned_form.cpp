/*
 * Turns a part's meshes once into a row of equally thick discs, then meets rays with those discs
 * alone. The constructor takes the bounds over all meshes first, because the slices are laid out
 * along them, and then hands each triangle's edges to measure, which keeps the largest radius per
 * slice. A query cuts the ray with every slice's disc inside the given box stretch. It answers one
 * span from the first entry to the last exit, so gaps between discs are filled.
 */
#include "vehicle/damage/turned_form.hpp"

#include "engine/render/drawable.hpp"

namespace tess {

TurnedForm::TurnedForm(const Node3D& part, Axis axis) : axis_(axis) {
  std::vector<const MeshNode*> drawn;
  for (const Node* child : part.children())
    if (const auto* node = dynamic_cast<const MeshNode*>(child); node && node->mesh) drawn.push_back(node);
  for (const MeshNode* node : drawn) bounds_.add(transformed(node->bounds(), node->pose()));
  from_ = laid(bounds_.low).x;
  thick_ = laid(bounds_.size()).x / SLICES;
  for (const MeshNode* node : drawn) {
    for (int i = 0; i < node->mesh->size(); ++i) {
      const MeshSurface& surface = node->mesh->surface(i);
      std::vector<Vec3> corners;
      for (std::size_t corner = 0; corner < surface.corner_count(); ++corner)
        corners.push_back(laid(node->pose() * surface.positions[surface.corner(corner)]));
      for (std::size_t first = 0; first + 2 < corners.size(); first += 3)
        for (const std::size_t side : {0, 1, 2})
          measure(corners[first + side], corners[first + (side + 1) % 3]);
    }
  }
}

// What reaches farthest in the middle of a slice lies on an edge.
void TurnedForm::measure(const Vec3& a, const Vec3& b) {
  if (a.x > b.x) return measure(b, a);
  // Starts at the first slice whose middle isn't before a. With slices of 0.05 and a at 0.12,
  // ceil(2.4 - 0.5) gives slice 2, its middle at 0.125. An edge square to the axis returns before
  // the division by zero.
  for (int slice = std::max(0, int(std::ceil((a.x - from_) / thick_ - 0.5))); slice < SLICES; ++slice) {
    const double middle = from_ + (slice + 0.5) * thick_;
    if (middle >= b.x) return;
    const Vec3 at = lerp(a, b, (middle - a.x) / (b.x - a.x));
    double& radius = radii_[slice];
    radius = std::max(radius, std::hypot(at.y, at.z));
  }
}

Span TurnedForm::operator()(const Vec3& origin, const Vec3& heading, const Span& box) const {
  const Vec3 from = laid(origin), way = laid(heading);
  Span met;
  for (int i = 0; i < SLICES; ++i) {
    const double low = from_ + i * thick_ - from.x, high = low + thick_;
    Span slice = box;
    if (std::abs(way.x) > 1e-9)
      slice = {std::max(box.near, std::min(low / way.x, high / way.x)),
               std::min(box.far, std::max(low / way.x, high / way.x))};
    else if (low > 0 || high < 0)
      continue;
    if (!slice) continue;
    const Span disc = within(radii_[i], from, way);
    slice = {std::max(slice.near, disc.near), std::min(slice.far, disc.far)};
    if (slice) met = {std::min(met.near, slice.near), std::max(met.far, slice.far)};
  }
  return met;
}

Span TurnedForm::within(double radius, const Vec3& origin, const Vec3& heading) {
  const Vec2 from{origin.y, origin.z}, way{heading.y, heading.z};
  const double a = dot(way, way), b = dot(from, way), c = dot(from, from) - radius * radius;
  // A ray along the axis never crosses the circle's rim: it is within it for good or not at all.
  if (a < 1e-12) return c <= 0 ? Span{-INF, INF} : Span{};
  const double root = b * b - a * c;
  if (root <= 0) return {};
  return {(-b - std::sqrt(root)) / a, (-b + std::sqrt(root)) / a};
}

}  // namespace tess
