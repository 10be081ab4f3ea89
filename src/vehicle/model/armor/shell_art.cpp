#include "vehicle/model/armor/shell_art.hpp"

#include <array>
#include <cmath>
#include <map>

#include "vehicle/structure/armor.hpp"

namespace tess::ShellArt {

namespace {

constexpr double WELD = 0.0001;  // m: rims this near are one

// A weld bead, from the plate's edge inwards. Its brightness is the light that gets there.
struct BeadRow {
  double inwards, lift;  // m
  double light;
};
constexpr std::array BEAD{BeadRow{0, 0.002, 1}, BeadRow{0.0094, 0.0036, 0.95}, BeadRow{0.0136, 0.0018, 0.42},
                          BeadRow{0.0196, 0.0008, 0.62}};
constexpr double BEAD_SLOPE = 0.37;  // rad

using Place = std::array<std::int64_t, 3>;
Place snapped(const Vec3& p) {
  return {std::llround(p.x / WELD), std::llround(p.y / WELD), std::llround(p.z / WELD)};
}
using Edge = std::pair<Place, Place>;
Edge edge(const Vec3& a, const Vec3& b) {
  return std::minmax({snapped(a), snapped(b)});
}

void add_flat(MeshSurface& surface, const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& normal) {
  add_triangle(surface, a, b, c);
  surface.normals.insert(surface.normals.end(), 3, normal);
}

// Two facets of a curved or free surface share a rim: it lies inside and is never seen.
class Rims {
 public:
  void draw(const std::array<Vec3, 4>& quad, const Vec3& normal) {
    add_flat(surface_, quad[0], quad[1], quad[2], normal);
    add_flat(surface_, quad[0], quad[2], quad[3], normal);
  }
  void hold(const std::array<Vec3, 4>& quad, const Vec3& normal) {
    const auto [held, fresh] = held_.try_emplace(edge(quad[0], quad[1]), quad, normal);
    if (!fresh) held_.erase(held);
  }
  MeshSurface finish() {
    for (const auto& [key, rim] : held_) draw(rim.first, rim.second);
    return std::move(surface_);
  }

 private:
  std::map<Edge, std::pair<std::array<Vec3, 4>, Vec3>> held_;
  MeshSurface surface_;
};

// The corners of its inner face.
std::vector<Vec3> back_of(const ArmorPanel& piece, const Dict& shell) {
  if (piece.back.size() == piece.points.size()) return piece.back;
  std::vector<Vec3> back = piece.points;
  for (Vec3& point : back) point -= piece.normal * (Armor::piece_mm(shell, piece) * 0.001);
  return back;
}

template <class Add>
void for_each_triangle(const ArmorPanel& piece, const Add& add) {
  const int corners = int(piece.points.size());
  for (int i = 0; piece.triangles && i + 2 < corners; i += 3) add(i, i + 1, i + 2);
  for (int i = 1; !piece.triangles && i + 1 < corners; ++i) add(0, i, i + 1);
}

Vec3 normal_at(const ArmorPanel& piece, int corner) {
  const bool smooth = piece.cast && piece.smooth.size() == piece.points.size();
  return smooth ? piece.smooth[std::size_t(corner)] : piece.normal;
}

}  // namespace

MeshSurface panels(std::span<const ArmorPanel> pieces, bool inside, const Dict& open_shell) {
  MeshSurface surface;
  Rims rims;
  for (const ArmorPanel& piece : pieces) {
    const std::vector<Vec3>& points = piece.points;
    const int corners = int(points.size());
    const double way = inside && piece.cast ? -1 : 1;
    for_each_triangle(piece, [&](int a, int b, int c) {
      if (!inside) std::swap(b, c);  // drawn faces wind the other way round
      add_triangle(surface, points[a], points[b], points[c]);
      for (const int i : {a, b, c}) surface.normals.push_back(normal_at(piece, i) * way);
    });
    if (open_shell.empty() || piece.triangles) continue;
    const std::vector<Vec3> back = back_of(piece, open_shell);
    for (int i = 0; i < corners; ++i) {
      const int next = (i + 1) % corners;
      const std::array quad{points[i], points[next], back[next], back[i]};
      const Vec3 outward = normalized(cross(points[next] - points[i], piece.normal));
      if (piece.cast || piece.free)
        rims.hold(quad, outward);
      else
        rims.draw(quad, outward);
    }
  }
  add_surface(surface, rims.finish());
  return surface;
}

MeshSurface lining(std::span<const ArmorPanel> pieces, const Dict& open_shell) {
  MeshSurface surface;
  for (const ArmorPanel& piece : pieces) {
    const std::vector<Vec3> back = back_of(piece, open_shell);
    for_each_triangle(piece, [&](int a, int b, int c) {
      add_triangle(surface, back[a], back[b], back[c]);
      for (const int i : {a, b, c}) surface.normals.push_back(-normal_at(piece, i));
    });
  }
  return surface;
}

MeshSurface seams(std::span<const ArmorPanel> pieces) {
  const auto welded = [](const ArmorPanel& piece) {
    return !piece.triangles && !piece.cast && !piece.points.empty();
  };
  // Where two pieces of one plate meet it is folded, not welded.
  std::map<std::pair<int, Edge>, int> uses;
  const auto uses_of = [&](const ArmorPanel& piece, std::size_t corner) -> int& {
    const std::vector<Vec3>& points = piece.points;
    return uses[{piece.panel, edge(points[corner], points[(corner + 1) % points.size()])}];
  };
  for (const ArmorPanel& piece : pieces)
    for (std::size_t i = 0; piece.free && welded(piece) && i < piece.points.size(); ++i) ++uses_of(piece, i);

  std::map<Edge, Vec3> facing;  // of both plates together
  for (const ArmorPanel& piece : pieces)
    for (std::size_t i = 0; welded(piece) && i < piece.points.size(); ++i)
      facing[edge(piece.points[i], piece.points[(i + 1) % piece.points.size()])] += piece.normal;

  MeshSurface surface;
  std::vector<std::uint32_t> strips;  // from some metres a bead is a band that darkens inwards
  for (const ArmorPanel& piece : pieces) {
    if (!welded(piece)) continue;
    Vec3 center{0.0};
    for (const Vec3& point : piece.points) center += point / double(piece.points.size());
    const Vec3& normal = piece.normal;
    const auto at = [&](const Vec3& point, const BeadRow& row) {
      return point + normalized(center - point) * row.inwards + normal * row.lift;
    };
    for (std::size_t i = 0; i < piece.points.size(); ++i) {
      if (piece.free && uses_of(piece, i) > 1) continue;
      const Vec3 &a = piece.points[i], &b = piece.points[(i + 1) % piece.points.size()];
      const Vec3 inwards = normalized(cross(normal, b - a));
      const std::array normals{normalized(facing.at(edge(a, b))),
                               normal * std::cos(BEAD_SLOPE) + inwards * std::sin(BEAD_SLOPE), normal,
                               normal};
      const auto first = std::uint32_t(surface.positions.size());
      for (std::size_t row = 0; row + 1 < BEAD.size(); ++row) {
        const auto add = [&](const Vec3& point, std::size_t of) {
          surface.positions.push_back(at(point, BEAD[of]));
          surface.normals.push_back(normals[of]);
          surface.colors.push_back(Color{1, 1, 1}.darkened(1 - BEAD[of].light));
          surface.uv.emplace_back(BEAD[of].light, 0);
        };
        add(a, row), add(a, row + 1), add(b, row);
        add(b, row), add(a, row + 1), add(b, row + 1);
      }
      const std::uint32_t last =
          first + 6 * (BEAD.size() - 2);  // where the innermost row of triangles begins
      strips.insert(strips.end(), {first, last + 1, first + 2, first + 2, last + 1, last + 5});
    }
  }
  if (!surface.positions.empty())  // from afar there are none
    surface.reduced = {{.error = 0.0045, .indices = std::move(strips)}, {.error = 0.013}};
  return surface;
}

}  // namespace tess::ShellArt
