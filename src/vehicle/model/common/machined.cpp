/*
 * Builds simple machined shapes and shares their meshes through one cache, keyed by the numbers
 * that define each shape. Flat-sided bodies are made as convex hulls of their corners, round ones
 * by turning a profile around z, and gears as a toothed annulus around y. The functions that
 * return nodes place such a mesh in the scene, so position, angles and paint belong to the node
 * and the form to everyone who uses it. A shared mesh must therefore not be changed for the sake
 * of one part.
 */
#include "vehicle/model/common/machined.hpp"

#include <algorithm>
#include <vector>

#include "engine/core/cache.hpp"

namespace tess::Machined {

namespace {

// The first number tells the kind of shape: 0 block, 1 gear, 2 loft, 3 turned, 4 drawn out.
// Without it, shapes of different kinds with equal measures could get each other's mesh. A new
// kind needs a number of its own, and every measure that changes the form has to be in the key.
// Numbers are compared exactly, so the slightest difference makes another mesh.
struct Key {
  std::vector<double> numbers;
  Key(std::initializer_list<double> all) : numbers(all) {}
  void add(const Vec2& point) { numbers.insert(numbers.end(), {point.x, point.y}); }
  bool operator==(const Key&) const = default;
  std::size_t hash() const {
    std::size_t sum = numbers.size();
    for (const double number : numbers) sum = sum * 1000003 ^ std::hash<double>{}(number);
    return sum;
  }
};

// Whole vehicles ask for the same parts again and again, and the garage for new ones with
// every change of a slider.
Cache<Key, MeshRef>& known() {
  static Cache<Key, MeshRef> meshes(640);
  return meshes;
}

// What a small part would gain from it nobody sees.
double broken_edge(double smallest) {
  // Under 12 mm the edge stays sharp. Above, the cut is 7% of the smallest measure, up to 5 mm: 20
  // mm gives 1.4 mm, while 100 mm would give 7 and gets 5.
  return smallest < 0.012 ? 0 : clamp(0.07 * smallest, 0, 0.005);
}

// A closed convex body with flat faces. Meshes wind the other way round.
MeshRef convex(std::span<const Vec3> points) {
  // The hull finds the faces by itself, so the order of the points does not matter, but any dent
  // between them is filled.
  MeshSurface surface{.positions = reversed_winding(convex_hull(points))};
  make_flat_normals(surface);
  return Mesh::make(std::move(surface));
}

MeshRef gear_mesh(const Ring& shape) {
  return known().get({1, shape.outer, shape.inner, shape.length, double(shape.teeth)}, [&] {
    MeshSurface surface = Geometry::annulus(
        {.outer = shape.outer, .inner = shape.inner, .height = shape.length, .teeth = shape.teeth});
    make_flat_normals(surface);
    return Mesh::make(std::move(surface));
  });
}

Angles turn(Along axis) {  // of what was made along z
  // A quarter turn about y brings z onto x, one about x brings it onto y.
  return axis == Along::X ? Angles{0, 90, 0} : axis == Along::Y ? Angles{-90, 0, 0} : Angles{};
}

MeshNode& round_part(Node& parent, std::string_view name, MeshRef mesh, Along axis, const Vec3& at,
                     const MaterialRef& paint) {
  MeshNode& node = Geometry::mesh(parent, name, std::move(mesh), paint, at);
  node.set_angles(turn(axis));
  return node;
}

}  // namespace

void put(MeshSurface& to, MeshSurface part, const Transform& pose) {
  // `part` is a copy, so clearing it leaves the caller's surface whole.
  part.uv.clear();
  part.uv2.clear();
  part.colors.clear();
  part.tangents.clear();
  part.reduced.clear();
  add_surface(to, part, pose);
}

MeshRef block(const Vec3& size) {
  return known().get({0, size.x, size.y, size.z}, [&] {
    const double cut = broken_edge(std::min({size.x, size.y, size.z}));
    const Vec3 half = size / 2.0;
    std::vector<Vec3> corners;
    for (int corner = 0; corner < 8; ++corner) {
      const Vec3 out(corner & 1 ? 1 : -1, corner & 2 ? 1 : -1, corner & 4 ? 1 : -1);
      // Each corner becomes three points, each at full reach along one axis and held back by the
      // cut along the other two. A cube of 0.1 m has a cut of 0.005, so one corner gives (0.05,
      // 0.045, 0.045) and its two permutations. The hull then closes the bevels. Without a cut the
      // three points coincide.
      for (int axis = 0; axis < 3; ++axis) {
        Vec3 reach = half - Vec3(cut);
        reach[axis] = half[axis];
        corners.push_back(out * reach);
      }
    }
    return convex(corners);
  });
}

MeshRef bar(double radius, double length, int sides) {
  // The cut is at most 14% of radius or length, whichever is less, so it cannot reach the axis or
  // the middle of the bar.
  const double cut = broken_edge(2 * std::min(radius, length)), end = length / 2;
  std::vector<Vec2> profile{{0, end}, {radius - cut, end}};
  // Left out for a sharp edge, where these points would only repeat their neighbours. The profile
  // starts and ends at radius 0, which closes both ends.
  if (cut > 0) profile.insert(profile.end(), {{radius, end - cut}, {radius, cut - end}});
  profile.insert(profile.end(), {{radius - cut, -end}, {0, -end}});
  return turned(profile, sides);
}

MeshNode& block(Node& parent, std::string_view name, const Vec3& size, const Vec3& at,
                const MaterialRef& paint) {
  return Geometry::mesh(parent, name, block(size), paint, at);
}

MeshNode& bar(Node& parent, std::string_view name, double radius, double length, Along axis, const Vec3& at,
              const MaterialRef& paint, int sides) {
  return round_part(parent, name, bar(radius, length, sides), axis, at, paint);
}

MeshNode& ring(Node& parent, std::string_view name, const Ring& shape, Along axis, const Vec3& at,
               const MaterialRef& paint) {
  // gear_mesh() lies around y and not z, so it needs angles other than those of turn(). Its edges
  // are not broken.
  if (shape.teeth > 0) {  // made around y
    MeshNode& node = Geometry::mesh(parent, name, gear_mesh(shape), paint, at);
    node.set_angles(axis == Along::X ? Angles{0, 0, -90} : axis == Along::Z ? Angles{90, 0, 0} : Angles{});
    return node;
  }
  const double cut = broken_edge(std::min(shape.outer - shape.inner, shape.length)), end = shape.length / 2;
  std::vector<Vec2> profile{{shape.outer - cut, end}};
  if (cut > 0) profile.insert(profile.end(), {{shape.outer, end - cut}, {shape.outer, cut - end}});
  // Goes on across the front end, back through the bore and over the rear end. Repeating the first
  // point closes the loop, so the ring is hollow but has no open side.
  profile.insert(profile.end(),
                 {{shape.outer - cut, -end}, {shape.inner, -end}, {shape.inner, end}, profile[0]});
  return round_part(parent, name, turned(profile, shape.outer < 0.035 ? 14 : 24), axis, at, paint);
}

MeshNode& segment(Node& parent, std::string_view name, const Segment& shape, const MaterialRef& paint) {
  // Half the length. Ahead is −z, so the root gets the positive end: from 1 to 3 m ahead, the
  // middle lies at z = −2, the root at −1 and the tip at −3.
  const double end = (shape.end - shape.start) / 2;
  const Vec3 middle{shape.x, 0, -(shape.start + shape.end) / 2};
  // Only the mantle, without end faces or broken edges.
  if (shape.open) {
    const std::array<Vec2, 2> profile{{{shape.root, end}, {shape.tip, -end}}};
    return Geometry::mesh(parent, name, turned(profile, 28), paint, middle);
  }
  const double cut = broken_edge(2 * std::min({shape.root, shape.tip, end}));
  const std::array<Vec2, 6> profile{{{0, end},
                                     {shape.root - cut, end},
                                     {shape.root, end - cut},
                                     {shape.tip, cut - end},
                                     {shape.tip - cut, -end},
                                     {0, -end}}};
  return Geometry::mesh(parent, name, turned(profile, 18), paint, middle);
}

MeshNode& loft(Node& parent, std::string_view name, const Vec3& size, double taper, const Vec3& at,
               const MaterialRef& paint) {
  constexpr std::array<Vec2, 8> OUTLINE{{{-0.37, -0.5},
                                         {0.37, -0.5},
                                         {0.5, -0.34},
                                         {0.5, 0.32},
                                         {0.34, 0.5},
                                         {-0.34, 0.5},
                                         {-0.5, 0.32},
                                         {-0.5, -0.34}}};
  const MeshRef mesh = known().get({2, size.x, size.y, size.z, taper}, [&] {
    std::vector<Vec3> corners;
    for (const Vec2& point : OUTLINE) {
      // The rear, at +z, has the full outline and the front the tapered one. Both shrink towards
      // the axis: at 0.4 m width and a taper of 0.5 the front is 0.2 m wide.
      corners.push_back(Vec3(point, 0.5) * size);
      corners.push_back(Vec3(point * taper, -0.5) * size);
    }
    return convex(corners);
  });
  return Geometry::mesh(parent, name, mesh, paint, at);
}

MeshRef turned(std::span<const Vec2> profile, int sides) {
  Key key{3, double(sides)};
  // Points enter in their order, so the same outline begun at another point counts as a new shape.
  for (const Vec2& point : profile) key.add(point);
  return known().get(key, [&] {
    std::vector<Geometry::Station> stations;
    for (const Vec2& point : profile) stations.push_back({point.x, point.y});
    return Mesh::make(Geometry::lathe(stations, sides));
  });
}

MeshRef drawn_out(std::span<const Vec2> outline, double length) {
  Key key{4, length};
  for (const Vec2& point : outline) key.add(point);
  return known().get(key, [&] {
    std::vector<Vec3> corners;
    // Each point gives one corner at either end, half the length from the middle, so the part is
    // centred on z = 0.
    for (const Vec2& point : outline) {
      corners.emplace_back(point, length / 2);
      corners.emplace_back(point, -length / 2);
    }
    return convex(corners);
  });
}

}  // namespace tess::Machined
