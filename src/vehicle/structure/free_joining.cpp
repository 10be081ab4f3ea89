// Joining faces whose corners rounding has moved apart to one closed mesh.

#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"

namespace tess::Free {

namespace {

// How often the faces run along an edge, from its lower vertex to its higher one and back.
struct Uses {
  int forward = 0, backward = 0;
  int face = 0;  // one of them
};

std::map<std::pair<int, int>, Uses> edge_uses(const Mesh& mesh) {
  std::map<std::pair<int, int>, Uses> edges;
  for (std::size_t face = 0; face < mesh.faces.size(); ++face) {
    const std::vector<int>& loop = mesh.faces[face].indices;
    for (std::size_t i = 0; i < loop.size(); ++i) {
      const int from = loop[i], to = loop[(i + 1) % loop.size()];
      Uses& uses = edges[std::minmax(from, to)];
      ++(from < to ? uses.forward : uses.backward);
      uses.face = int(face);
    }
  }
  return edges;
}

// Moves corners that lie nearer than this to one place, whatever grid line runs between them.
Shapes drawn_together(Shapes shapes) {
  constexpr double NEAR = 0.0002;  // m
  std::map<std::array<std::int64_t, 3>, std::vector<Vec3>> places;
  const auto place_of = [&](const Vec3& point) {
    const std::array cell{std::llround(point.x / NEAR), std::llround(point.y / NEAR),
                          std::llround(point.z / NEAR)};
    for (int i = 0; i < 27; ++i) {  // it and its neighbours
      const auto known = places.find({cell[0] + i % 3 - 1, cell[1] + i / 3 % 3 - 1, cell[2] + i / 9 - 1});
      if (known == places.end()) continue;
      for (const Vec3& place : known->second)
        if (distance(place, point) <= NEAR) return place;
    }
    places[{cell[0], cell[1], cell[2]}].push_back(point);
    return point;
  };
  for (Shape& shape : shapes)
    for (Vec3& point : shape.points) point = place_of(point);
  return shapes;
}

// Gives the gaps that are left, slits finer than a cut can fill, to the plates beside them.
void fill_slits(Mesh& mesh) {
  constexpr double SLIT = 0.00002;  // m²
  struct Way {
    int to, face;
  };
  std::multimap<int, Way> ways;  // along the open edges, the way that no face runs
  for (const auto& [edge, uses] : edge_uses(mesh)) {
    const int missing = uses.forward - uses.backward;
    for (int i = 0; i < missing; ++i) ways.insert({edge.second, {edge.first, uses.face}});
    for (int i = 0; i < -missing; ++i) ways.insert({edge.first, {edge.second, uses.face}});
  }
  while (!ways.empty()) {
    Mesh::Loop slit{mesh.faces[ways.begin()->second.face], {}};
    const int start = ways.begin()->first;
    int at = start;
    do {
      const auto way = ways.find(at);
      if (way == ways.end()) break;
      slit.indices.push_back(at);
      at = way->second.to;
      ways.erase(way);
    } while (at != start);
    const std::vector<Vec3> polygon = mesh.polygon(slit);
    const bool closes = at == start && Armor::area_center(polygon, false).area < SLIT;
    if (closes && normal(polygon) != Vec3(0.0)) mesh.faces.push_back(std::move(slit));
  }
}

}  // namespace

double gaps(const Mesh& mesh) {
  double sum = 0;
  for (const auto& [edge, uses] : edge_uses(mesh)) {
    const int surplus = std::abs(uses.forward - 1) + std::abs(uses.backward - 1);
    if (surplus > 0) sum += surplus * distance(mesh.vertices[edge.first], mesh.vertices[edge.second]);
  }
  return sum;
}

Mesh join(const Shapes& shapes, int next) {
  Mesh mesh = pack(shapes, next);
  if (gaps(mesh) == 0) return mesh;
  Mesh drawn = pack(drawn_together(shapes), next);
  if (gaps(drawn) < gaps(mesh)) mesh = std::move(drawn);
  fill_slits(mesh);
  return mesh;
}

}  // namespace tess::Free
