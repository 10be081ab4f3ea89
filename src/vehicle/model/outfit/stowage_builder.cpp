/*
 * Gathers triangles by the name of their stuff and turns them into one mesh with a painted surface
 * for each name. Blocks and tubes are made as rings of points, which bridge() joins and lid()
 * closes; both end up in triangle(). finish() hands the mesh over and empties the builder, which
 * can then start on another.
 */
#include "vehicle/model/outfit/stowage_builder.hpp"

#include <algorithm>

#include "shapes/geometry.hpp"

namespace tess {

namespace {

struct Stuff {
  std::string_view name, color;
  const char* texture;
  double repeat, metallic, roughness;
};
constexpr const char *STEEL = "assets/finish/coated-steel.png", *WOOD = "assets/finish/wood-grain.png",
                     *CANVAS = "assets/finish/field-canvas.png";
// clang-format off
constexpr Stuff STUFFS[] = {
    {"steel", "72786b", STEEL,   6.0, 0.49, 0.68},
    {"edge",  "9c9c8a", STEEL,   7.5, 0.57, 0.53},
    {"paint", "626747", STEEL,   5.5, 0.24, 0.68},
    {"dark",  "393d34", nullptr, 0,   0.22, 0.88},
    {"wood",  "ac8051", WOOD,    3.1, 0,    0.86},
    {"bark",  "6e533a", WOOD,    5.0, 0,    0.92},
    {"cloth", "77784c", CANVAS,  8.0, 0,    0.95},
    {"sand",  "9c8e64", CANVAS,  9.0, 0,    0.91},
    {"green", "555f3b", CANVAS,  8.0, 0,    0.92},
    {"strap", "696449", CANVAS,  9.0, 0,    0.94},
};
// clang-format on

MaterialRef paint_of(std::string_view name) {
  const Stuff* known = std::ranges::find(STUFFS, name, &Stuff::name);
  // A name not in the table gets its last row, so a row appended there becomes the new fallback.
  const Stuff& stuff = known == std::end(STUFFS) ? std::end(STUFFS)[-1] : *known;
  const Color color = hex_color(stuff.color);
  if (!stuff.texture) return Geometry::material(color, stuff.metallic, stuff.roughness);
  return Geometry::finish(color, stuff.texture, stuff.repeat, stuff.metallic, stuff.roughness, false);
}

}  // namespace

void StowageBuilder::triangle(std::string_view stuff, const Vec3& a, const Vec3& b, const Vec3& c,
                              bool smooth) {
  auto target = std::ranges::find(surfaces_, stuff, &Surface::stuff);
  if (target == surfaces_.end()) target = surfaces_.insert(target, {stuff, {}, {}});
  add_triangle(target->shape, a, b, c);
  // One entry for each triangle, in the order they were added: 0 rounds it off with its smooth
  // neighbours, −1 leaves it flat.
  target->groups.push_back(smooth ? 0 : -1);
}

void StowageBuilder::panel(std::string_view stuff, const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& d,
                           bool smooth) {
  triangle(stuff, a, b, c, smooth);
  triangle(stuff, a, c, d, smooth);
}

// Corner i of one ring is joined to corner i of the other, so both need the same count and the
// same starting side.
void StowageBuilder::bridge(std::string_view stuff, const Ring& from, const Ring& to, bool smooth) {
  for (std::size_t i = 0; i < from.size(); ++i) {
    const std::size_t next = (i + 1) % from.size();
    panel(stuff, from[i], from[next], to[next], to[i], smooth);
  }
}

void StowageBuilder::lid(std::string_view stuff, const Vec3& center, const Ring& ring, bool top) {
  for (std::size_t i = 0; i < ring.size(); ++i) {
    const Vec3 &a = ring[i], &b = ring[(i + 1) % ring.size()];
    triangle(stuff, center, top ? a : b, top ? b : a);
  }
}

void StowageBuilder::block(std::string_view stuff, const Vec3& size, const Vec3& center, double bevel,
                           const Basis& turn) {
  constexpr double INSET = 0.62;  // of the chamfer, at top and bottom
  const Vec3 half = size / 2.0;
  // Stays below half the thinnest side, so the two middle rings cannot pass each other: a block
  // 0.02 high is cut by at most 0.0075.
  const double cut = std::min(bevel, 0.75 * std::min({half.x, half.y, half.z}));
  const auto octagon = [&](double y, double inset, double corner) {
    const double w = half.x - inset, l = half.z - inset, k = corner;
    Ring ring;
    for (const Vec2& p : {Vec2(w, k - l), Vec2(w, l - k), Vec2(w - k, l), Vec2(k - w, l), Vec2(-w, l - k),
                          Vec2(-w, k - l), Vec2(k - w, -l), Vec2(w - k, -l)})
      ring.push_back(center + turn * Vec3(p.x, y, p.y));
    return ring;
  };
  // A cut of 0.01 draws the end faces in by 0.0062 and leaves their corners a smaller cut of
  // 0.00535.
  const double inset = INSET * cut, corner = cut - 0.75 * inset;
  const Ring rings[] = {octagon(-half.y, inset, corner), octagon(cut - half.y, 0, cut),
                        octagon(half.y - cut, 0, cut), octagon(half.y, inset, corner)};
  for (int i = 0; i < 3; ++i) bridge(stuff, rings[i], rings[i + 1], false);
  lid(stuff, center - turn[1] * half.y, rings[0], false);
  lid(stuff, center + turn[1] * half.y, rings[3], true);
}

// Needs at least two points in `path` and one entry in `radii`.
void StowageBuilder::tube(std::string_view stuff, const Path& path, std::span<const double> radii,
                          const Tube& shape) {
  const int last = int(path.size()) - 1;
  // What stands upright is as wide along x as its radius, and flattened along z.
  const Vec3 reference = std::abs(normalized(path[1] - path[0]).y) < 0.9 ? UP : BACK;
  Ring first, before;
  for (int row = 0; row <= last; ++row) {
    // Inner rings face along the line between their neighbours, which splits a bend evenly; the
    // ends use their single segment.
    const Vec3 heading = normalized(path[std::min(row + 1, last)] - path[std::max(row - 1, 0)]);
    const Vec3 across = normalized(cross(heading, reference)), second = cross(across, heading);
    // The last radius serves for the remaining points: 0.1 and 0.08 over four points give 0.1,
    // 0.08, 0.08, 0.08.
    const double usual = radii[std::min<std::size_t>(row, radii.size() - 1)];
    Ring ring;
    for (int i = 0; i < shape.sides; ++i) {
      const double angle = TAU * i / shape.sides, phase = angle + row * shape.twist;
      // Whole multiples of the angle make the bumps meet where the ring closes. The sum stays
      // within ±1.42, so a wobble of 0.05 changes the radius by 7.1% at most.
      const double uneven = std::sin(3 * angle + 0.53 * row) + 0.42 * std::cos(7 * angle);
      const Vec3 out = across * std::cos(phase) + second * (std::sin(phase) * shape.oval);
      ring.push_back(path[row] + out * (usual * (1 + shape.wobble * uneven)));
    }
    if (row == 0)
      first = ring;
    else
      bridge(stuff, before, ring, true);
    before = std::move(ring);
  }
  if (!shape.caps) return;
  const std::string_view ends = shape.grain.empty() ? stuff : shape.grain;
  lid(ends, path[0], first, false);
  lid(ends, path[last], before, true);
}

MeshRef StowageBuilder::finish() {
  const MeshRef mesh = Mesh::make();
  for (Surface& surface : surfaces_) {
    // The order matters: groups refer to triangles as they were added, so normals come first, and
    // the reduced forms are lists of corner numbers, which make_index() has to settle before.
    make_smooth_normals(surface.shape, surface.groups);
    make_index(surface.shape);
    make_reduced(surface.shape);
    mesh->add(std::move(surface.shape), paint_of(surface.stuff));
  }
  surfaces_.clear();
  return mesh;
}

}  // namespace tess
