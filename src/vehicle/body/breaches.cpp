/*
 * Sorts breaches into a grid of cells for each armour key and works out what protection is left at
 * a point. A query looks through the 27 cells around it, and the worst breach decides: the shares
 * are not multiplied.
 */
#include "vehicle/body/breaches.hpp"

namespace tess {

namespace {

constexpr double SAME_WAY = 0.64;  // normals farther apart belong to another face

std::array<int, 3> place_of(const Vec3& point) {
  return {cell(point.x, Breaches::CELL), cell(point.y, Breaches::CELL), cell(point.z, Breaches::CELL)};
}

}  // namespace

void Breaches::add(const std::string& armor, const Breach& breach) {
  cells_[armor][place_of(breach.point)].push_back(breach);
}

double Breaches::protection(const std::string& armor, const Vec3& at, const Vec3& normal) const {
  const auto found = cells_.find(armor);
  if (found == cells_.end()) return 1;
  const auto [x, y, z] = place_of(at);
  double left = 1;
  for (int dx = -1; dx <= 1; ++dx) {
    for (int dy = -1; dy <= 1; ++dy) {
      for (int dz = -1; dz <= 1; ++dz) {
        // A breach reaches at most CELL, so one that matters is no more than one cell away along
        // each axis.
        const auto near = found->second.find({x + dx, y + dy, z + dz});
        if (near == found->second.end()) continue;
        for (const Breach& breach : near->second) {
          if (dot(breach.normal, normal) < SAME_WAY) continue;
          const double away = distance(breach.point, at);
          if (away < breach.opening) return 0;
          if (away >= breach.radius) continue;
          // Full wear leaves 0.09 in the middle; that holds out to 0.26 of the radius, then rises
          // to 1 at its edge.
          const double middle = 1 - 0.91 * breach.wear;
          left = std::min(left, lerp(middle, 1, smoothstep(0.26 * breach.radius, breach.radius, away)));
        }
      }
    }
  }
  return left;
}

bool Breaches::any_of(std::string_view prefix) const {
  // Keys are sorted, so if any has the prefix, the first one not below it does.
  const auto first = cells_.lower_bound(prefix);
  return first != cells_.end() && first->first.starts_with(prefix);
}

}  // namespace tess
