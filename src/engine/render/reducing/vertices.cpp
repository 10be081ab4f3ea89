#include "engine/render/reducing/vertices.hpp"

#include <algorithm>

namespace tess::reducing {

namespace {

constexpr double ALIKE = 0.85;  // cosine between faces that may share a shade
constexpr double DARK = 0.3;    // … that is lit as if it faced elsewhere

}  // namespace

Vertices::Vertices(MeshSurface& surface, const Places& places, const Parts& parts, bool may_grow)
    : surface_(surface), places_(places), parts_(parts), may_grow_(may_grow) {
  if (may_grow && surface.indices.empty()) {  // or new vertices would be triangles
    surface.indices.resize(surface.positions.size());
    std::iota(surface.indices.begin(), surface.indices.end(), 0);
  }
  spread_.resize(surface.positions.size());
  neighbours_.resize(places.count());
  for (std::size_t i = 0; i < places.triangles().size(); ++i) {
    const Triangle& triangle = places.triangles()[i];
    const double area = places.area(triangle);
    for (const int k : {0, 1, 2}) {
      spread_[surface.corner(3 * i + k)] += area;
      neighbours_[triangle[k]].push_back(triangle[(k + 1) % 3]);
    }
  }
}

Triangles Vertices::of(const Triangles& triangles, double error) {
  error_ = error;
  Triangles found;
  found.reserve(triangles.size());
  for (const Triangle& triangle : triangles) found.push_back(of(triangle));
  return found;
}

Triangles Vertices::grown(const Triangles& triangles, double times) {
  Box box;
  for (const Triangle& triangle : triangles)
    for (const std::uint32_t vertex : triangle) box.add(surface_.positions[vertex]);
  Triangles larger = triangles;
  for (Triangle& triangle : larger)
    for (std::uint32_t& vertex : triangle)
      vertex = copied(vertex, lerp(box.center(), surface_.positions[vertex], times));
  return larger;
}

Triangle Vertices::of(const Triangle& places) {
  Face face{places, places_.facing(places)};
  for (const int k : {0, 1, 2}) face.vertices[k] = places_.vertices(places[k])[0];
  if (surface_.normals.empty()) return face.vertices;
  for (const int k : {0, 1, 2}) choose(face, k);
  if (may_grow_ && places_.area(places) > error_ * error_) mend(face);
  return face.vertices;
}

// Takes the one that faces as the triangle does, and lies near the first one in the picture.
void Vertices::choose(Face& face, int corner) const {
  constexpr double AWAY = 0.2;   // so much worse is the farthest
  constexpr double TORN = 0.02;  // … one at the other end of the picture
  const std::uint32_t own = face.places[corner];
  double best = -INF;
  const auto consider = [&](std::uint32_t place, double away) {
    for (const std::uint32_t vertex : places_.vertices(place)) {
      double fit = dot(surface_.normals[vertex], face.normal) - AWAY * away;
      if (!surface_.uv.empty() && corner > 0)
        fit -= TORN * distance(surface_.uv[vertex], surface_.uv[face.vertices[0]]);
      if (fit > best) best = fit, face.vertices[corner] = vertex;
    }
  };
  // Where a thin plate has lost its edges, its face may hang on the shaded side's places. Single places
  // may be off by more than the whole form is, and those that suit lie far apart along a lip.
  const auto look_around = [&](double reach) {
    for (const std::uint32_t place : near(own, reach))
      consider(place, distance(places_.position(place), places_.position(own)) / reach);
  };
  consider(own, 0);
  if (best < ALIKE) look_around(error_);
  for (const double farther : {3, 6})
    if (best < DARK) look_around(farther * error_);
  face.dark[corner] = best < DARK;
}

// Where a face gets a corner that only others had, no vertex faces as it does: half a plate would turn dark.
// And those of a thin barrel's other sides would twist it. So a vertex that suits gets a copy there.
void Vertices::mend(Face& face) {
  const bool thin = parts_.all[parts_.of_place[face.places[0]]].is_thin();
  for (const int k : {0, 1, 2}) {
    const int next = (k + 1) % 3, lit = face.dark[next] ? (k + 2) % 3 : next;
    const bool lend = face.dark[k] && !face.dark[lit];
    std::uint32_t& vertex = face.vertices[k];
    if (lend || thin)
      vertex = brought(face.vertices[lend ? lit : k], face.places[k]);
    else if (!face.dark[k])
      vertex = lit_as_most(vertex, face.places[k], face.normal);
  }
}

std::uint32_t Vertices::brought(std::uint32_t vertex, std::uint32_t place) {
  constexpr double NEAR = 0.1;  // of the error
  const Vec3& to = places_.position(place);
  if (distance(surface_.positions[vertex], to) < NEAR * error_) return vertex;
  const auto [known, is_new] = brought_.try_emplace({place, vertex});
  if (is_new) known->second = copied(vertex, to);
  return known->second;
}

std::uint32_t Vertices::copied(std::uint32_t vertex, const Vec3& to) {
  const auto copy = [&](auto& channel) {
    if (!channel.empty()) channel.push_back(channel[vertex]);
  };
  copy(surface_.positions), copy(surface_.normals), copy(surface_.tangents), copy(surface_.colors);
  copy(surface_.uv), copy(surface_.uv2);
  for (MeshSurface::Blend& blend : surface_.blends) copy(blend.moves), copy(blend.turns);
  surface_.positions.back() = glm::clamp(to, space_.low, space_.high);
  return std::uint32_t(surface_.positions.size() - 1);
}

// A corner that the whole face now hangs on may have lain in the dark of a groove.
std::uint32_t Vertices::lit_as_most(std::uint32_t vertex, std::uint32_t place, const Vec3& normal) {
  constexpr double SEEN = 0.05;
  if (surface_.colors.empty() || distance(surface_.positions[vertex], places_.position(place)) > 0)
    return vertex;
  std::uint32_t most = vertex;
  for (const std::uint32_t other : near(place, 2 * error_))
    for (const std::uint32_t i : places_.vertices(other))
      if (spread_[i] > spread_[most] && dot(surface_.normals[i], normal) > ALIKE) most = i;
  const double darker = surface_.colors[most].g - surface_.colors[vertex].g;
  const double turned = 1 - dot(surface_.normals[most], surface_.normals[vertex]);
  return std::max(std::abs(darker), turned) > SEEN ? brought(most, place) : vertex;
}

// The places around one that a form may mistake for it.
Numbers Vertices::near(std::uint32_t place, double reach) const {
  constexpr std::size_t MOST = 60;
  Numbers found{place};
  for (std::size_t i = 0; i < found.size() && found.size() < MOST; ++i)
    for (const std::uint32_t next : neighbours_[found[i]])
      if (std::ranges::find(found, next) == found.end() &&
          distance(places_.position(next), places_.position(place)) <= reach)
        found.push_back(next);
  return found;
}

}  // namespace tess::reducing
