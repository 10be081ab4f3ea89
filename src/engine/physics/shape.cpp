/*
 * Builds each solid twice over: as a Bullet shape for contacts, and as exact sizes or planes for
 * rays, mass and meeting the ground. Box, cylinder and hull answer a ray alike: they narrow the
 * stretch between entry and exit, part by part, and leave the verdict to `meet_solid`. Scaling
 * makes a new shape, which for hulls and unevenly stretched cylinders goes through `Shape::hull`.
 * That one thickens flat input and remembers its results by the bytes of the points.
 */
#include "engine/physics/shape.hpp"

#include <BulletCollision/CollisionShapes/btBoxShape.h>
#include <BulletCollision/CollisionShapes/btConvexHullShape.h>
#include <BulletCollision/CollisionShapes/btCylinderShape.h>
#include <LinearMath/btConvexHullComputer.h>

#include <map>
#include <unordered_map>

#include "engine/physics/form.hpp"

namespace tess {

namespace bullet {

namespace {

// Bullet rounds every solid by a margin that it likes to find contacts in. It is
// taken from the inside, so that faces stand where they should.
constexpr double MARGIN = 0.001;
// Half of this is the least side of a box, the least radius and height of a cylinder, and the
// thickness below which a hull is thickened.
constexpr double THINNEST = 0.002;

// What a ray that is inside from `entry` to `exit` meets, `normal` being the face it enters by.
bool meet_solid(const LocalRay& ray, double entry, double exit, const Vec3& normal, Touch& touch) {
  // Either the ray misses, or the solid lies wholly behind its start.
  if (entry > exit || exit < 0) return false;
  if (entry < 0) {
    if (!ray.from_inside) return false;
    // No face was entered, so the normal simply points back along the ray.
    touch = {0, -ray.way};
    return true;
  }
  // At equal distance the earlier touch stays.
  if (entry >= touch.share) return false;
  touch = {entry, normal};
  return true;
}

// ---- Boxes

struct BoxForm : Form {
  Vec3 size;

  explicit BoxForm(const Vec3& s) : size(s) {
    bounds = Box::around(Vec3{}, size);
    solid = Solid::box(size);
    const std::array<Vec3, 8> corners = bounds.corners();
    outline.corners.assign(corners.begin(), corners.end());
    for (int a = 0; a < 8; ++a) {
      for (int b = a + 1; b < 8; ++b) {
        const Vec3 along = corners[a] - corners[b];
        // Of the 28 pairs of corners, the 12 that differ along exactly one axis are edges.
        if ((along.x != 0) + (along.y != 0) + (along.z != 0) == 1) outline.edges.push_back({a, b});
      }
    }
    for (int axis = 0; axis < 3; ++axis) {
      Vec3 normal{0.0};
      normal[axis] = 1;
      outline.planes.push_back({normal, size[axis] / 2});
      outline.planes.push_back({-normal, size[axis] / 2});
    }
    set_native(std::make_unique<btBoxShape>(to_bullet(size * 0.5)));
    // Thin boxes get less margin, or it would eat up their inside: a side of 0.004 allows 0.0005.
    native->setMargin(std::min(MARGIN, std::min({size.x, size.y, size.z}) / 8));
  }

  // Cuts the ray with the space between each pair of opposite faces; the latest entry and the
  // earliest exit count. For a box 2 wide, a ray from x = −5 with a way of 10 along x enters at
  // 0.4 and leaves at 0.6, with normal −x.
  bool meet(const LocalRay& ray, Touch& touch) const override {
    double entry = -INF, exit = INF;
    Vec3 normal{0.0};
    for (int axis = 0; axis < 3; ++axis) {
      const double half = size[axis] / 2, from = ray.from[axis], way = ray.way[axis];
      // Along this axis the ray stands still: dividing is impossible, and it is between the faces
      // for its whole length or not at all.
      if (way == 0) {
        if (std::abs(from) > half) return false;
        continue;
      }
      const double side = sign(way);
      const double in = (-side * half - from) / way, out = (side * half - from) / way;
      if (in > entry) {
        entry = in;
        normal = Vec3{0.0};
        normal[axis] = -side;
      }
      exit = std::min(exit, out);
    }
    return meet_solid(ray, entry, exit, normal, touch);
  }

  Shape scaled(const Vec3& factors) const override { return Shape::box(size * abs(factors)); }
};

// ---- Upright cylinders

struct CylinderForm : Form {
  double across, height;

  CylinderForm(double r, double h) : across(r), height(h) {
    bounds = Box::around(Vec3{}, {2 * r, h, 2 * r});
    solid = Solid::cylinder(r, h);
    constexpr int SIDES = 16;
    for (int i = 0; i < SIDES; ++i) {
      const double angle = TAU * i / SIDES;
      const Vec3 rim{std::cos(angle), 0, std::sin(angle)};
      // Corners come in pairs, the lower at 2i and the upper at 2i + 1; the remainder joins the
      // last side to the first.
      const int low = 2 * i, next = 2 * ((i + 1) % SIDES);
      outline.corners.push_back({rim.x * r, -h / 2, rim.z * r});
      outline.corners.push_back({rim.x * r, h / 2, rim.z * r});
      outline.edges.insert(outline.edges.end(), {{low, low + 1}, {low, next}, {low + 1, next + 1}});
      // This plane touches the circle at the corner itself, not in the middle of a facet.
      outline.planes.push_back({rim, r});
    }
    outline.planes.push_back({UP, h / 2});
    outline.planes.push_back({-UP, h / 2});
    set_native(std::make_unique<btCylinderShape>(to_bullet(Vec3{r, h / 2, r})));
    native->setMargin(std::min(MARGIN, std::min(2 * r, h) / 8));
  }

  bool meet(const LocalRay& ray, Touch& touch) const override {
    double entry = -INF, exit = INF;
    Vec3 normal{0.0};
    const Vec2 from{ray.from.x, ray.from.z}, way{ray.way.x, ray.way.z};
    // Solves a·t² + 2b·t + c = 0 for the round side. With radius 1, a start at x = −5 and a way of
    // 10 along x, a = 100, b = −50 and c = 24, so the ray enters at 0.4 and leaves at 0.6.
    const double a = dot(way, way), b = dot(from, way), c = dot(from, from) - across * across;
    if (a > 0) {
      const double root = b * b - a * c;
      if (root < 0) return false;
      entry = (-b - std::sqrt(root)) / a;
      exit = (-b + std::sqrt(root)) / a;
      normal = {from.x + way.x * entry, 0, from.y + way.y * entry};
    } else if (c > 0) {
      // An upright ray outside the circle never gets in; inside it, the two ends alone decide.
      return false;
    }
    const double half = height / 2;
    if (ray.way.y == 0) {
      if (std::abs(ray.from.y) > half) return false;
    } else {
      const double side = sign(ray.way.y);
      const double in = (-side * half - ray.from.y) / ray.way.y;
      // If the ray passes an end later than the round side, it enters through that end, and the
      // normal changes with it.
      if (in > entry) {
        entry = in;
        normal = {0, -side, 0};
      }
      exit = std::min(exit, (side * half - ray.from.y) / ray.way.y);
    }
    return meet_solid(ray, entry, exit, normal, touch);
  }

  Shape scaled(const Vec3& factors) const override {
    const Vec3 by = abs(factors);
    // Stretched unevenly across, the circle becomes an ellipse, which Bullet's cylinder cannot be;
    // a hull of the faceted corners takes its place.
    if (about_equal(by.x, by.z)) return Shape::cylinder(across * by.x, height * by.y);
    std::vector<Vec3> points = outline.corners;
    for (Vec3& point : points) point *= by;
    return Shape::hull(points);
  }
};

// ---- Convex hulls

Outline outline_of(std::span<const Vec3> triangles) {
  Outline outline;
  const auto corner = [&](const Vec3& point) {
    // Only exactly equal points become one corner, so triangles must repeat their shared corners
    // bit for bit.
    const int known = int(std::ranges::find(outline.corners, point) - outline.corners.begin());
    if (known == int(outline.corners.size())) outline.corners.push_back(point);
    return known;
  };
  const auto plane = [&](const Plane& new_plane) {
    for (int i = 0; i < int(outline.planes.size()); ++i) {
      const Plane& known = outline.planes[i];
      // Triangles of one flat face share a plane despite rounding, which is what keeps their
      // diagonals from counting as edges.
      if (dot(known.normal, new_plane.normal) > 1 - 1e-10 && std::abs(known.d - new_plane.d) < 1e-7) return i;
    }
    outline.planes.push_back(new_plane);
    return int(outline.planes.size()) - 1;
  };
  std::map<std::array<int, 2>, int> sides;  // edge → the plane on its first side
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
    const std::array at{corner(triangles[i]), corner(triangles[i + 1]), corner(triangles[i + 2])};
    const int face = plane(Plane::through(triangles[i], triangles[i + 1], triangles[i + 2]));
    for (int k = 0; k < 3; ++k) {
      const int a = std::min(at[k], at[(k + 1) % 3]), b = std::max(at[k], at[(k + 1) % 3]);
      const auto [known, first_seen] = sides.try_emplace({a, b}, face);
      // An edge is kept when its second triangle lies in another plane. A cube's 12 triangles have
      // 18 sides; the 6 diagonals drop out and 12 edges remain.
      if (!first_seen && known->second != face) outline.edges.push_back({a, b});
    }
  }
  return outline;
}

// For each plane, finds how far the deepest corner lies behind it, and answers the least of these:
// 0.1 for a plate of 3 × 2 × 0.1. No planes at all count as flat.
double thickness(const Outline& outline) {
  double least = INF;
  for (const Plane& plane : outline.planes) {
    double lowest = 0;
    for (const Vec3& point : outline.corners) lowest = std::min(lowest, plane.distance(point));
    least = std::min(least, -lowest);
  }
  return outline.planes.empty() ? 0 : least;
}

struct HullForm : Form {
  // Needs at least one triangle, as the address of the first corner is taken.
  explicit HullForm(std::span<const Vec3> triangles) {
    outline = outline_of(triangles);
    bounds = Box::of(outline.corners);
    solid = Solid::closed(triangles);
    const std::vector<Vec3>& corners = outline.corners;
    btConvexHullComputer inner;
    // Moves the faces inwards by the margin, but by no more than a quarter of the distance from
    // the hull's centre to its nearest face. The answer is how far they really moved; if that is
    // not positive, the corners are used as they are, without margin.
    const double taken = inner.compute(&corners[0].x, sizeof(Vec3), int(corners.size()), MARGIN, 0.25f);
    auto hull = std::make_unique<btConvexHullShape>();
    if (taken > 0)
      for (int i = 0; i < inner.vertices.size(); ++i) hull->addPoint(inner.vertices[i], false);
    else
      for (const Vec3& point : corners) hull->addPoint(to_bullet(point), false);
    // Must be exactly what was taken off, or the faces would not stand where the outline has them.
    hull->setMargin(std::max(taken, 0.0));
    // The points were added without updating the box, so it is worked out once here.
    hull->recalcLocalAabb();
    set_native(std::move(hull));
  }

  bool meet(const LocalRay& ray, Touch& touch) const override {
    double entry = -INF, exit = INF;
    const Plane* face = nullptr;
    for (const Plane& plane : outline.planes) {
      // Planes the ray runs against move the entry later, those it leaves through move the exit
      // earlier. One that it runs along rules it out if the start is in front.
      const double height = plane.distance(ray.from), rise = dot(plane.normal, ray.way);
      if (rise == 0) {
        if (height > 0) return false;
      } else if (rise > 0) {
        exit = std::min(exit, -height / rise);
      } else if (-height / rise > entry) {
        entry = -height / rise;
        face = &plane;
      }
      if (entry > exit) return false;
    }
    // A ray of no length runs against no plane, so there is no face to name and it meets nothing.
    return face && meet_solid(ray, entry, exit, face->normal, touch);
  }

  Shape scaled(const Vec3& factors) const override {
    std::vector<Vec3> points = outline.corners;
    // Mirroring and flattening are allowed, since the hull is built anew from the points and
    // thickened if need be.
    for (Vec3& point : points) point *= factors;
    return Shape::hull(points);
  }
};

// The hull of small octahedra around the points: what was flat has a body now.
std::vector<Vec3> thickened_hull(std::span<const Vec3> points) {
  std::vector<Vec3> around;
  for (const Vec3& point : points) {
    for (int axis = 0; axis < 3; ++axis) {
      Vec3 step{0.0};
      // A level plate becomes THINNEST thick. One tilted equally to all axes gets that divided by
      // √3, about 0.00115, still above the limit of 0.001 in `Shape::hull`.
      step[axis] = THINNEST / 2;
      around.insert(around.end(), {point + step, point - step});
    }
  }
  return convex_hull(around);
}

}  // namespace

}  // namespace bullet

using namespace bullet;

Shape Shape::box(const Vec3& size) {
  const Vec3 real = glm::max(size, Vec3{THINNEST / 2});
  return finite(size) ? Shape(std::make_shared<BoxForm>(real)) : Shape();
}

Shape Shape::cylinder(double radius, double height) {
  if (!std::isfinite(radius) || !std::isfinite(height)) return {};
  return Shape(
      std::make_shared<CylinderForm>(std::max(radius, THINNEST / 2), std::max(height, THINNEST / 2)));
}

Shape Shape::hull(std::span<const Vec3> points) {
  if (points.empty() || !std::ranges::all_of(points, [](const Vec3& p) { return finite(p); })) return {};
  // Finding the hull takes long, and a second vehicle of a design has the same ones.
  constexpr std::size_t MOST = 4000;
  static std::unordered_map<std::string, Shape> known;
  const auto bytes = std::as_bytes(points);
  // The key is the raw bytes, so the same points in another order make another entry.
  const auto [place, fresh] =
      known.try_emplace(std::string(reinterpret_cast<const char*>(bytes.data()), bytes.size()));
  if (!fresh) return place->second;
  std::vector<Vec3> triangles = convex_hull(points);
  if (thickness(outline_of(triangles)) < THINNEST / 2) triangles = thickened_hull(points);
  // Copied out before the map may be cleared, which destroys the entry. Forms still in use live on
  // through the shapes that share them.
  const Shape made = place->second = Shape(std::make_shared<HullForm>(triangles));
  if (known.size() > MOST) known.clear();
  return made;
}

Shape Shape::mesh(std::span<const Vec3> triangles) {
  return Shape(std::shared_ptr<const Form>(make_mesh(triangles)));
}

Shape Shape::field(HeightGrid heights) {
  return Shape(std::shared_ptr<const Form>(make_field(std::move(heights))));
}

const Box& Shape::bounds() const {
  static const Box NOTHING;
  return form_ ? form_->bounds : NOTHING;
}

const Solid& Shape::solid() const {
  static const Solid NOTHING;
  return form_ ? form_->solid : NOTHING;
}

Shape Shape::scaled(const Vec3& factors) const {
  // Factors of one hand back the same form, so nothing is built; an empty shape stays empty.
  return form_ && factors != Vec3{1.0} ? form_->scaled(factors) : *this;
}

}  // namespace tess
