/*
 * Turns armour panels into surfaces for drawing: their faces, the inner faces of an open shell and
 * the weld beads along their edges. The three functions do not depend on each other, and each
 * returns a new surface. Edges of different plates are matched by rounding their ends to a grid,
 * since computed corners seldom agree to the last digit. Outlines are taken to run
 * counterclockwise as seen from outside, while drawn triangles wind the other way.
 */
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
// The crest lies 9.4 mm in and 3.6 mm above the plate. seams() lists one normal for each of these
// rows, so the two have to change together.
constexpr std::array BEAD{BeadRow{0, 0.002, 1}, BeadRow{0.0094, 0.0036, 0.95}, BeadRow{0.0136, 0.0018, 0.42},
                          BeadRow{0.0196, 0.0008, 0.62}};
// About 21 degrees, by which the normal at the crest leans inwards.
constexpr double BEAD_SLOPE = 0.37;  // rad

using Place = std::array<std::int64_t, 3>;
// Counts in steps of WELD: 1.23456 m becomes 12346.
Place snapped(const Vec3& p) {
  return {std::llround(p.x / WELD), std::llround(p.y / WELD), std::llround(p.z / WELD)};
}
using Edge = std::pair<Place, Place>;
// The smaller end comes first, so both directions give one key. The braces matter: with a list
// std::minmax returns values, with two arguments it would return references to temporaries.
Edge edge(const Vec3& a, const Vec3& b) {
  return std::minmax({snapped(a), snapped(b)});
}

void add_flat(MeshSurface& surface, const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& normal) {
  add_triangle(surface, a, b, c);
  surface.normals.insert(surface.normals.end(), 3, normal);
}

// Where plates end, their thickness is seen. What another plate meets of an edge lies inside the armour.
class Rims {
 public:
  // All corners must be known before the first edge is added, since edges are split where other
  // plates' corners touch them.
  explicit Rims(std::span<const ArmorPanel> pieces) {
    for (const ArmorPanel& piece : pieces)
      for (const Vec3& point : piece.points) corners_.emplace(snapped(point), point);
  }

  // From corner to corner of the outer face, and back along the inner one.
  void add(const std::array<Vec3, 4>& quad, const Vec3& outward) {
    const auto between = [&](double from, double to) {
      return std::array{lerp(quad[0], quad[1], from), lerp(quad[0], quad[1], to), lerp(quad[3], quad[2], to),
                        lerp(quad[3], quad[2], from)};
    };
    each_part(quad[0], quad[1], [&](Part& part, double from, double to) {
      part.rim = between(from, to);
      part.outward = outward;
    });
  }
  // Counts an edge as used without giving it a rim, so that a plate ending there shows none
  // either.
  void cover(const Vec3& a, const Vec3& b) {
    each_part(a, b, [](Part&, double, double) {});
  }

  MeshSurface finish() const {
    MeshSurface surface;
    for (const auto& [place, part] : parts_) {
      // A part used twice is shared by two plates. One known only from cover() has no outward
      // direction and nothing to draw.
      if (part.uses > 1 || part.outward == Vec3(0.0)) continue;
      add_flat(surface, part.rim[0], part.rim[1], part.rim[2], part.outward);
      add_flat(surface, part.rim[0], part.rim[2], part.rim[3], part.outward);
    }
    return surface;
  }

 private:
  struct Part {  // of an edge, between neighbouring corners of any plates
    int uses = 0;
    std::array<Vec3, 4> rim{};
    Vec3 outward{0.0};
  };

  // Splits an edge at the corners that lie on it and counts each part. Where a plate 1 m long
  // meets one of 2 m, the long edge falls into two parts: the shared one is used twice, and only
  // the other shows its rim.
  template <class Use>
  void each_part(const Vec3& a, const Vec3& b, const Use& use) {
    const Vec3 way = b - a;
    const Place first = snapped(a), last = snapped(b);
    // Ends in one cell give no usable direction to divide by below.
    if (first == last) return;
    std::map<double, Place> stops{{0, first}, {1, last}};  // shares of the way
    const auto [low, high] = std::minmax(first[0], last[0]);
    // Corners are sorted by x, so only those within the edge's range are tried, with one cell more
    // at either end for rounding.
    for (auto corner = corners_.lower_bound({low - 1, INT64_MIN, INT64_MIN});
         corner != corners_.end() && corner->first[0] <= high + 1; ++corner) {
      const double along = dot(corner->second - a, way) / length_squared(way);
      if (along <= 0 || along >= 1 || corner->first == first || corner->first == last) continue;
      if (distance(corner->second, a + way * along) < WELD) stops.emplace(along, corner->first);
    }
    for (auto from = stops.begin(), to = std::next(from); to != stops.end(); from = to++) {
      Part& part = parts_[std::minmax(from->second, to->second)];
      ++part.uses;
      use(part, from->first, to->first);
    }
  }

  std::map<Place, Vec3> corners_;  // by x first
  std::map<Edge, Part> parts_;
};

// The corners of its inner face.
std::vector<Vec3> back_of(const ArmorPanel& piece, const Dict& shell) {
  // Given inner corners count only if there is one for each outer corner. Otherwise the outline
  // moves in along the normal by the plate's thickness, 80 mm being 0.08 m.
  if (piece.back.size() == piece.points.size()) return piece.back;
  std::vector<Vec3> back = piece.points;
  for (Vec3& point : back) point -= piece.normal * (Armor::piece_mm(shell, piece) * 0.001);
  return back;
}

template <class Add>
void for_each_triangle(const ArmorPanel& piece, const Add& add) {
  // Triangles come in runs of three. An outline is divided like a fan, which suits convex ones:
  // five corners give 0 1 2, 0 2 3 and 0 3 4.
  const int corners = int(piece.points.size());
  for (int i = 0; piece.triangles && i + 2 < corners; i += 3) add(i, i + 1, i + 2);
  for (int i = 1; !piece.triangles && i + 1 < corners; ++i) add(0, i, i + 1);
}

Vec3 normal_at(const ArmorPanel& piece, int corner) {
  // Smooth normals are used only for cast pieces that have one for every corner.
  const bool smooth = piece.cast && piece.smooth.size() == piece.points.size();
  return smooth ? piece.smooth[corner] : piece.normal;
}

}  // namespace

MeshSurface panels(std::span<const ArmorPanel> pieces, bool inside, const Dict& open_shell) {
  MeshSurface surface;
  Rims rims(open_shell.empty() ? std::span<const ArmorPanel>() : pieces);
  for (const ArmorPanel& piece : pieces) {
    const std::vector<Vec3>& points = piece.points;
    const int corners = int(points.size());
    const double way = inside && piece.cast ? -1 : 1;
    for_each_triangle(piece, [&](int a, int b, int c) {
      if (!inside) std::swap(b, c);  // drawn faces wind the other way round
      add_triangle(surface, points[a], points[b], points[c]);
      for (const int i : {a, b, c}) surface.normals.push_back(normal_at(piece, i) * way);
    });
    if (open_shell.empty()) continue;
    if (piece.triangles) {
      // Closes each triangle on itself: corners 3, 4 and 5 give the edges 3-4, 4-5 and 5-3.
      for (int i = 0; i < corners; ++i) rims.cover(points[i], points[i % 3 == 2 ? i - 2 : i + 1]);
      continue;
    }
    const std::vector<Vec3> back = back_of(piece, open_shell);
    for (int i = 0; i < corners; ++i) {
      const int next = (i + 1) % corners;
      // With corners running counterclockwise, this points away from the plate in its own plane.
      rims.add({points[i], points[next], back[next], back[i]},
               normalized(cross(points[next] - points[i], piece.normal)));
    }
  }
  // Has to wait for all pieces, as a later one may still cover an earlier edge.
  add_surface(surface, rims.finish());
  return surface;
}

MeshSurface lining(std::span<const ArmorPanel> pieces, const Dict& open_shell) {
  const auto plain = [](const ArmorPanel& piece) { return !piece.triangles && !piece.cast && !piece.free; };
  struct Wall {
    Plane face;
    double depth;  // m
  };
  // The first plain piece of a panel stands for all of them, in its plane as in its thickness.
  std::map<int, Wall> walls;  // by panel
  for (const ArmorPanel& piece : pieces)
    if (plain(piece))
      walls.try_emplace(piece.panel, Plane{piece.normal, dot(piece.normal, piece.points[0])},
                        Armor::piece_mm(open_shell, piece) * 0.001);
  // Where plates meet at an edge, one's inner face ends at the other's.
  const auto trimmed = [&](const ArmorPanel& piece, std::vector<Vec3> back) {
    for (const auto& [panel, wall] : walls) {
      const auto behind = [&](const Vec3& point) { return wall.face.distance(point) < WELD; };
      // Only a plate that the whole piece lies behind cuts it. If that plate's outer face is at 1
      // m and it is 50 mm thick, the cut runs at 0.95 m.
      if (panel != piece.panel && std::ranges::all_of(piece.points, behind))
        back = clip(back, {wall.face.normal, wall.face.d - wall.depth}, WELD);
    }
    return back;
  };

  MeshSurface surface;
  for (const ArmorPanel& piece : pieces) {
    std::vector<Vec3> back = back_of(piece, open_shell);
    if (plain(piece)) {
      back = trimmed(piece, std::move(back));
      // If trimming leaves fewer than three points, nothing is drawn.
      for (std::size_t i = 2; i < back.size(); ++i)
        add_flat(surface, back[0], back[i - 1], back[i], -piece.normal);
      continue;
    }
    // These pieces are not trimmed. The corners keep the outline's order, which is the drawn
    // winding when seen from inside.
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
  // Counted by panel as well as by edge, so two different panels that meet still get their weld.
  const auto uses_of = [&](const ArmorPanel& piece, std::size_t corner) -> int& {
    const std::vector<Vec3>& points = piece.points;
    return uses[{piece.panel, edge(points[corner], points[(corner + 1) % points.size()])}];
  };
  for (const ArmorPanel& piece : pieces)
    for (std::size_t i = 0; piece.free && welded(piece) && i < piece.points.size(); ++i) ++uses_of(piece, i);

  std::map<Edge, Vec3> facing;  // of both plates together
  // The sum is normalised later, so the beads on both plates share one normal at the edge. Two
  // plates at right angles give one halfway between them.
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
    // Goes towards the middle of the piece, not straight in from the edge. Both edges at a corner
    // thus reach the same points, and their beads join without a gap.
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
      // Three bands of six corners each, so every edge adds 18. The indices below count on that
      // order.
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
      // A single quad from the outermost row to the innermost, using corners already there: 0, 13,
      // 2 and 2, 13, 17 counted from `first`. It needs two triangles where the full bead has six.
      strips.insert(strips.end(), {first, last + 1, first + 2, first + 2, last + 1, last + 5});
    }
  }
  if (!surface.positions.empty())  // from afar there are none
    surface.reduced = {{.error = 0.0045, .indices = std::move(strips)}, {.error = 0.013}};
  return surface;
}

}  // namespace tess::ShellArt
