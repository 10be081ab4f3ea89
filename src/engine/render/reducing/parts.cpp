#include "engine/render/reducing/parts.hpp"

#include "engine/core/box_tree.hpp"

namespace tess::reducing {

namespace {

// ---- Shape

Parts hanging_together(const Places& places) {
  Groups groups(places.count());
  for (const auto& [a, b, c] : places.triangles()) groups.join(b, a), groups.join(c, a);
  Parts parts;
  Numbers number(places.count(), ~0u);
  for (std::uint32_t place = 0; place < places.count(); ++place) {
    std::uint32_t& part = number[groups.of(place)];
    if (part == ~0u) part = std::uint32_t(parts.all.size()), parts.all.emplace_back();
    parts.of_place.push_back(part);
  }
  return parts;
}

void measure(const MeshSurface& surface, const Places& places, Parts& parts) {
  for (std::uint32_t place = 0; place < places.count(); ++place) {
    Part& part = parts.all[parts.of_place[place]];
    part.box.add(places.position(place));
    ++part.places;
  }
  for (std::size_t i = 0; i < places.triangles().size(); ++i) {
    const Triangle& triangle = places.triangles()[i];
    Part& part = parts.all[parts.of_place[triangle[0]]];
    part.triangles.push_back({surface.corner(3 * i), surface.corner(3 * i + 1), surface.corner(3 * i + 2)});
    part.area += places.area(triangle);
    for (const std::uint32_t place : triangle) part.light += places.light(place);
  }
  for (Part& part : parts.all) {
    part.light /= std::max(1.0, 3.0 * double(part.triangles.size()));
    part.alone = part.gone = gone_from(part.area);
  }
}

void find_lines(const Places& places, Parts& parts) {
  std::vector<Basis> spread(parts.all.size(), Basis(0.0));
  for (std::uint32_t place = 0; place < places.count(); ++place) {
    const std::uint32_t part = parts.of_place[place];
    const Vec3 from = places.position(place) - parts.all[part].box.center();
    spread[part] += glm::outerProduct(from, from);
  }
  for (std::size_t i = 0; i < spread.size(); ++i) {
    const Basis& all = spread[i];
    const double sum = all[0][0] + all[1][1] + all[2][2];
    const double squares = dot(all[0], all[0]) + dot(all[1], all[1]) + dot(all[2], all[2]);
    if (sum > 0) parts.all[i].straight = squares / (sum * sum);
  }
}

// ---- Heaps

struct Heap {
  double area = 0;
  Box space;

  // Its rods are boards, that hold its sides together.
  bool is_crate() const {
    constexpr double CRATE = 1.3;  // times its length squared
    const Vec3 size = space.size();
    return area > CRATE * dot(size, size);
  }
};

// What lies side by side and is about as large.
Groups lying_together(const std::vector<Part>& parts) {
  constexpr double TOUCHING = 0.05;  // of their size, between them
  constexpr double ALIKE = 3;        // times the other's area
  Numbers all(parts.size());
  std::iota(all.begin(), all.end(), 0);
  const auto reach = [&](std::uint32_t i) { return parts[i].box.grown(TOUCHING * parts[i].length()); };
  const BoxTree<std::uint32_t> tree(all, reach);
  Groups heaps(parts.size());
  for (const std::uint32_t one : all)
    tree.each([&](const Box& box) { return box.touches(reach(one)); },
              [&](std::uint32_t other) {
                const double larger = parts[one].area / parts[other].area;
                if (larger >= 1 && larger < ALIKE && reach(other).touches(reach(one))) heaps.join(one, other);
              });
  return heaps;
}

// Sandbags are small, but a wall of them would be missed. Of trees the trunk is what counts.
void find_heaps(std::vector<Part>& parts) {
  constexpr double IN_HEAP = 2;  // times as far as one alone is a part of a heap seen
  Groups groups = lying_together(parts);
  std::vector<Heap> heaps(parts.size());
  for (std::uint32_t i = 0; i < parts.size(); ++i) {
    Heap& heap = heaps[groups.of(i)];
    heap.area += parts[i].area;
    heap.space.add(parts[i].box);
  }
  for (std::uint32_t i = 0; i < parts.size(); ++i) {
    Part& part = parts[i];
    const Heap& heap = heaps[groups.of(i)];
    part.heap_area = heap.area;
    if (!part.is_thin() || heap.is_crate()) part.gone = std::min(IN_HEAP * part.alone, gone_from(heap.area));
  }
}

// ---- Patchwork

// Fewer triangles would stretch one picture over the others.
void find_patchwork(const MeshSurface& surface, const Places& places, Parts& parts) {
  constexpr double SAME_SPOT = 0.01;  // of a picture
  if (surface.uv.empty()) return;
  std::vector<Vec3> facing(surface.positions.size());
  for (std::size_t i = 0; i < places.triangles().size(); ++i)
    for (const int k : {0, 1, 2}) facing[surface.corner(3 * i + k)] = places.facing(places.triangles()[i]);
  const auto torn = [&](std::uint32_t a, std::uint32_t b) {
    return dot(facing[a], facing[b]) > FLAT && distance(surface.uv[a], surface.uv[b]) > SAME_SPOT;
  };
  for (std::uint32_t place = 0; place < places.count(); ++place)
    for (const std::uint32_t one : places.vertices(place))
      for (const std::uint32_t other : places.vertices(place))
        if (torn(one, other)) parts.all[parts.of_place[place]].is_patchwork = true;
}

}  // namespace

double gone_from(double area) {
  constexpr double FEW_PIXELS = 8;
  return std::sqrt(area / FEW_PIXELS);
}

// What has little area for its length is thin: a rod if it is straight too, else a ring or a net.
bool Part::is_thin() const {
  constexpr double THIN = 0.9;  // times its length squared
  const Vec3 size = box.size();
  return area < THIN * dot(size, size);
}

bool Part::is_rod() const {
  constexpr double STRAIGHT = 0.65;
  return is_thin() && straight > STRAIGHT;
}

// A rod keeps four sides, or it would twist into a chain; and a form that is off by half its thickness
// would cut it to pieces.
double Part::unseen_from(double area_left, double most) const {
  constexpr double LEAST = 0.72, LEAST_OF_RODS = 0.88, LEAST_OF_WIRES = 0.6;  // of its area must be left
  constexpr double HALF = 0.5;
  constexpr double MANY_PIXELS = 12;  // less matters of parts that look shorter
  const bool rod = is_rod();
  double share = area_left / area / (is_wire ? LEAST_OF_WIRES : rod ? LEAST_OF_RODS : LEAST);
  if (rod && most > HALF * thickness()) share = std::min(share, 1.0);
  if (share > 1) return 0;
  return share > 0 ? std::min(gone, gone / alone * length() / share / MANY_PIXELS) : gone;
}

Parts find_parts(const MeshSurface& surface, const Places& places, double size, bool with_patchwork) {
  constexpr double WIRE = 0.01;  // of the whole surface's size
  Parts parts = hanging_together(places);
  measure(surface, places, parts);
  find_lines(places, parts);
  for (Part& part : parts.all) part.is_wire = part.is_thin() && part.thickness() < WIRE * size;
  find_heaps(parts.all);
  if (with_patchwork) find_patchwork(surface, places, parts);
  return parts;
}

}  // namespace tess::reducing
