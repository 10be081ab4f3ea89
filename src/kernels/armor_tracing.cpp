#include <algorithm>

#include "kernels/armor.hpp"

namespace tess::Kernels {

namespace {

constexpr double FACES_SHOT = -0.0001;  // normal · direction of a panel that can be met
constexpr std::size_t CELL_PLANES = 5;
// Stretches (in multiples of the direction) and planes (m) this near each other touch.
constexpr double TOUCHING = 0.00001;
// A shot along the border between two cells, this near it (m), runs in both.
constexpr double ON_BORDER = 1e-7;

// The same border, seen from either side.
bool opposite(const Plane& a, const Plane& b) {
  return std::abs(a.d + b.d) < TOUCHING && length_squared(a.normal + b.normal) < TOUCHING * TOUCHING;
}

class CellTracer {
 public:
  CellTracer(std::span<const Plane> planes, const Vec3& origin, const Vec3& direction)
      : planes_(planes), origin_(origin), direction_(direction), parallel_(1e-9 * length(direction)) {}

  std::vector<ArmorStretch> trace(double reach) const {
    std::vector<ArmorStretch> stretches;
    for (std::size_t first = 0; first + CELL_PLANES <= planes_.size(); first += CELL_PLANES) {
      ArmorStretch stretch;
      if (cross(planes_.subspan(first, CELL_PLANES), stretch)) stretches.push_back(stretch);
    }
    if (stretches.size() > 1) join(stretches);
    std::erase_if(stretches, [&](const ArmorStretch& s) {
      return s.entry >= reach || s.exit <= 0 || s.exit - s.entry < TOUCHING;
    });
    return stretches;
  }

 private:
  bool cross(std::span<const Plane> cell, ArmorStretch& stretch) const {
    double entry = -INF, exit = INF;
    const Plane* face = nullptr;
    for (const Plane& plane : cell) {
      const double height = plane.distance(origin_), rate = dot(plane.normal, direction_);
      if (std::abs(rate) <= parallel_) {
        if (height > ON_BORDER) return false;
        continue;
      }
      const double t = -height / rate;
      if (rate > 0) {
        exit = std::min(exit, t);
      } else if (t > entry) {
        entry = t;
        face = &plane;
      }
      if (entry > exit + TOUCHING) return false;
    }
    if (!face) return false;
    stretch = {outer_face(cell, *face, entry).normal, entry, std::max(entry, exit)};
    return true;
  }

  // A shot that enters right on the seam of two cells meets the border between them
  // and the true face at once: the true face is the one that counts.
  const Plane& outer_face(std::span<const Plane> cell, const Plane& met, double entry) const {
    for (const Plane& plane : cell) {
      const double rate = dot(plane.normal, direction_);
      if (&plane == &met || rate >= -parallel_) continue;
      if (std::abs(-plane.distance(origin_) / rate - entry) > TOUCHING) continue;
      if (is_border(met)) return plane;
    }
    return met;
  }

  bool is_border(const Plane& face) const {
    return std::ranges::any_of(planes_, [&](const Plane& other) { return opposite(face, other); });
  }

  static void join(std::vector<ArmorStretch>& stretches) {
    std::ranges::stable_sort(stretches, {}, &ArmorStretch::entry);
    std::size_t last = 0;
    for (std::size_t i = 1; i < stretches.size(); ++i)
      if (stretches[i].entry <= stretches[last].exit + TOUCHING)
        stretches[last].exit = std::max(stretches[last].exit, stretches[i].exit);
      else
        stretches[++last] = stretches[i];
    stretches.resize(last + 1);
  }

  std::span<const Plane> planes_;
  const Vec3 origin_, direction_;
  const double parallel_;
};

}  // namespace

PanelHit trace_external_panel(std::span<const Vec3> points, std::span<const Vec3> normals, const Vec3& origin,
                              const Vec3& direction, double reach) {
  PanelHit hit;
  for (std::size_t i = 0; i + 2 < points.size() && i < normals.size(); i += 3) {
    if (dot(normals[i], direction) >= FACES_SHOT) continue;
    const std::optional<double> t = ray_triangle(origin, direction, points[i], points[i + 1], points[i + 2]);
    if (!t || *t > reach || (hit.index >= 0 && *t >= hit.distance)) continue;
    hit = {int(i), *t};
  }
  return hit;
}

std::vector<ArmorStretch> trace_armor_cells(std::span<const Plane> planes, const Vec3& origin,
                                            const Vec3& direction, double reach) {
  return CellTracer(planes, origin, direction).trace(reach);
}

}  // namespace tess::Kernels
