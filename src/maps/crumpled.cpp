#include "maps/crumpled.hpp"

#include <cmath>

#include "ground/crushable.hpp"

namespace tess {

namespace {

constexpr double SHEET = 0.24;                 // m that stay straight
constexpr double DENTS = 0.16, FOLDS = 0.025;  // of its height; m aside
constexpr double WIDER = 0.16, LONGER = 0.03;  // of its size
constexpr double ROOF = 0.04;                  // m above what it lies on: bent, they would cut each other

struct Corner {
  Vec3 at;
  Color color;
  Vec2 uv;
};

// Long sheets get corners to bend at. Both sides of an edge get the same ones.
void split(MeshSurface& to, const Corner& a, const Corner& b, const Corner& c) {
  const double ab = distance(a.at, b.at), bc = distance(b.at, c.at), ca = distance(c.at, a.at);
  if (bc > ab && bc >= ca) return split(to, b, c, a);
  if (ca > ab) return split(to, c, a, b);
  if (ab > SHEET) {
    const Corner middle{(a.at + b.at) / 2.0, lerp(a.color, b.color, 0.5), (a.uv + b.uv) / 2.0};
    split(to, a, middle, c);
    return split(to, middle, b, c);
  }
  for (const Corner* corner : {&a, &b, &c}) {
    to.positions.push_back(corner->at);
    to.colors.push_back(corner->color);
    to.uv.push_back(corner->uv);
  }
}

// Goes up and down between −1 and 1, once in each whole, with a sharp edge at either end.
double crease(double at) {
  return 4 * std::abs(at - std::floor(at) - 0.5) - 1;
}

Vec3 bent(const Vec3& at, double height) {
  const double up = at.y / height, fold = crease(0.9 * at.x + 0.7 * at.z);
  const double dent = fold + crease(1.1 * at.z - 0.8 * at.x + 0.3) + crease(1.6 * at.x + 0.5 * at.z + 0.6);
  return {at.x * (1 + WIDER * up) + FOLDS * dent,
          at.y * Crushable::LEFT * (1 + DENTS * dent) + ROOF * std::pow(up, 30),
          at.z * (1 + LONGER) + FOLDS * fold};
}

}  // namespace

MeshRef crumpled(const Mesh& car) {
  const double height = car.bounds().high.y;
  MeshRef made = Mesh::make();
  for (int i = 0; i < car.size(); ++i) {
    const MeshSurface& whole = car.surface(i);
    const auto corner = [&](std::size_t number) {
      const std::uint32_t at = whole.corner(number);
      return Corner{whole.positions[at], whole.colors.empty() ? Color{1, 1, 1} : whole.colors[at],
                    whole.uv.empty() ? Vec2(0.0) : whole.uv[at]};
    };
    MeshSurface sheets;
    for (std::size_t first = 0; first + 2 < whole.corner_count(); first += 3)
      split(sheets, corner(first), corner(first + 1), corner(first + 2));
    for (Vec3& at : sheets.positions) at = bent(at, height);
    make_flat_normals(sheets);
    if (!whole.tangents.empty()) make_tangents(sheets);
    made->add(std::move(sheets), car.material(i));
  }
  return made;
}

}  // namespace tess
