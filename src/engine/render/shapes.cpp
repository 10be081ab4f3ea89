/*
 * Builds meshes from formulas: flat faces corner by corner, round walls as a grid of rows that
 * join_rows() turns into triangles, and their ends as fans. Triangles run clockwise seen from
 * outside throughout, and each helper appends to the surface, numbering its indices from the
 * vertices already there. Faces that meet at an edge don't share vertices, so each keeps its own
 * normal and the edge stays sharp.
 */
#include "engine/render/shapes.hpp"

namespace tess {

namespace {

// A face with its corners clockwise from outside, beginning at the picture's top left.
void add_face(MeshSurface& surface, const Vec3& top_left, const Vec3& top_right, const Vec3& bottom_right,
              const Vec3& bottom_left) {
  // One normal serves all four corners, so they have to lie in one plane. The order of the factors
  // makes it point to the side from which the corners run clockwise.
  Vec3 normal = normalized(cross(bottom_right - top_left, top_right - top_left));
  auto first = std::uint32_t(surface.positions.size());
  surface.positions.insert(surface.positions.end(), {top_left, top_right, bottom_right, bottom_left});
  surface.normals.insert(surface.normals.end(), 4, normal);
  surface.uv.insert(surface.uv.end(), {Vec2(0, 0), Vec2(1, 0), Vec2(1, 1), Vec2(0, 1)});
  for (std::uint32_t corner : {0u, 1u, 2u, 0u, 2u, 3u}) surface.indices.push_back(first + corner);
}

// Rows of vertices from top to bottom, each going counter-clockwise seen from above.
void join_rows(MeshSurface& surface, std::uint32_t first, int rows, int sides) {
  // A row has one vertex more than it has sides: the seam is there twice, with u = 0 and u = 1.
  // With 32 sides a step is 33, so row 1, side 2 joins vertices 35 and 36 to 68 and 69 below them.
  auto step = std::uint32_t(sides + 1);
  for (int row = 0; row + 1 < rows; ++row) {
    for (int side = 0; side < sides; ++side) {
      std::uint32_t a = first + row * step + side, b = a + 1, c = a + step, d = c + 1;
      // At a tip a whole row is one point: half of the triangles have no area.
      std::vector<Vec3>& p = surface.positions;
      if (p[a] != p[b]) surface.indices.insert(surface.indices.end(), {a, b, d});
      if (p[c] != p[d]) surface.indices.insert(surface.indices.end(), {a, d, c});
    }
  }
}

// A fan around a middle vertex, with vertices apart from the wall's because its normals point
// straight up or down. The sign of y tells which end it is.
void add_cap(MeshSurface& surface, double radius, double y, int sides) {
  auto middle = std::uint32_t(surface.positions.size());
  double facing = sign(y);
  auto add = [&](const Vec2& at) {
    surface.positions.emplace_back(at.x * radius, y, at.y * radius);
    surface.normals.emplace_back(0, facing, 0);
    // The second part turns with the facing, so that the picture isn't mirrored when the lower cap
    // is seen from below.
    surface.uv.push_back(Vec2(0.5) + Vec2(at.x, at.y * facing) * 0.5);
  };
  add({0, 0});
  for (int i = 0; i < sides; ++i) add({std::sin(TAU * i / sides), std::cos(TAU * i / sides)});
  for (int i = 0; i < sides; ++i) {
    std::uint32_t a = middle + 1 + i, b = middle + 1 + (i + 1) % sides;
    // The ring runs counter-clockwise seen from above, which is already clockwise from below; only
    // the upper cap has to change it.
    if (facing > 0) std::swap(a, b);
    surface.indices.insert(surface.indices.end(), {middle, a, b});
  }
}

}  // namespace

MeshSurface Shapes::box(const Vec3& size) {
  Vec3 h = size * 0.5;
  MeshSurface box;
  for (int axis = 0; axis < 3; ++axis) {
    for (double side : {1.0, -1.0}) {
      Vec3 normal(0.0), right(0.0), up(0.0);
      normal[axis] = side;
      // The top and bottom can't take +y as their up, since it lies along their normal: the top
      // takes −z, the bottom +z.
      up[axis == 1 ? 2 : 1] = axis == 1 ? -side : 1;
      right = cross(up, normal);
      Vec3 middle = normal * h, r = right * h, u = up * h;
      add_face(box, middle - r + u, middle + r + u, middle + r - u, middle - r - u);
    }
  }
  return box;
}

MeshSurface Shapes::quad(const Vec2& size) {
  Vec2 h = size * 0.5;
  MeshSurface quad;
  add_face(quad, {-h.x, h.y, 0}, {h.x, h.y, 0}, {h.x, -h.y, 0}, {-h.x, -h.y, 0});
  return quad;
}

MeshSurface Shapes::plane(const Vec2& size) {
  Vec2 h = size * 0.5;
  MeshSurface plane;
  add_face(plane, {-h.x, 0, -h.y}, {h.x, 0, -h.y}, {h.x, 0, h.y}, {-h.x, 0, h.y});
  return plane;
}

MeshSurface Shapes::prism(const Vec3& size) {
  Vec3 h = size * 0.5;
  Vec3 front(0, h.y, h.z), back(0, h.y, -h.z);
  MeshSurface prism;
  add_face(prism, front, back, {h.x, -h.y, -h.z}, {h.x, -h.y, h.z});
  add_face(prism, back, front, {-h.x, -h.y, h.z}, {-h.x, -h.y, -h.z});
  add_face(prism, {-h.x, -h.y, h.z}, {h.x, -h.y, h.z}, {h.x, -h.y, -h.z}, {-h.x, -h.y, -h.z});
  // The two gable ends have three corners, so add_face() can't make them. Multiplying x by the
  // side as well keeps `right` on the right hand of whoever looks at that end, and tip, right,
  // left clockwise.
  for (double side : {1.0, -1.0}) {
    auto first = std::uint32_t(prism.positions.size());
    Vec3 right(side * h.x, -h.y, side * h.z);
    prism.positions.insert(prism.positions.end(), {{0, h.y, side * h.z}, right, {-right.x, -h.y, right.z}});
    prism.normals.insert(prism.normals.end(), 3, Vec3(0, 0, side));
    prism.uv.insert(prism.uv.end(), {Vec2(0.5, 0), Vec2(1, 1), Vec2(0, 1)});
    prism.indices.insert(prism.indices.end(), {first, first + 1, first + 2});
  }
  return prism;
}

MeshSurface Shapes::cylinder(const Cylinder& shape) {
  MeshSurface surface;
  int sides = std::max(shape.sides, 3), rows = std::max(shape.rings, 0) + 2;
  for (int row = 0; row < rows; ++row) {
    double t = row / (rows - 1.0), radius = lerp(shape.top, shape.bottom, t);
    for (int side = 0; side <= sides; ++side) {
      double angle = TAU * side / sides;
      Vec3 out(std::sin(angle), 0, std::cos(angle));
      surface.positions.emplace_back(out.x * radius, shape.height * (0.5 - t), out.z * radius);
      // Square to the slope of the wall: with a bottom of 1, a top of 0 and a height of 1 it leans
      // upward by 45°. Equal radii leave it level.
      surface.normals.push_back(normalized(out * shape.height + UP * (shape.bottom - shape.top)));
      surface.uv.emplace_back(double(side) / sides, t);
    }
  }
  join_rows(surface, 0, rows, sides);
  if (shape.top_cap && shape.top > 0) add_cap(surface, shape.top, shape.height / 2, sides);
  if (shape.bottom_cap && shape.bottom > 0) add_cap(surface, shape.bottom, -shape.height / 2, sides);
  return surface;
}

MeshSurface Shapes::sphere(double radius, double height, int segments, int rings) {
  MeshSurface surface;
  segments = std::max(segments, 3);
  int rows = std::max(rings, 2) + 1;
  for (int row = 0; row < rows; ++row) {
    double t = row / (rows - 1.0), up = std::cos(PI * t);
    // Exactly 0 at the poles, where the sine of a rounded π would leave a tiny rest. join_rows()
    // compares points for equality to leave out the triangles without area.
    double around = row == 0 || row == rows - 1 ? 0 : std::sin(PI * t);
    for (int side = 0; side <= segments; ++side) {
      double angle = TAU * side / segments;
      Vec3 out(std::sin(angle) * around, up, std::cos(angle) * around);
      surface.positions.push_back(out * Vec3(radius, height / 2, radius));
      // Scaled the other way round than the position, as a stretched ball needs: with a radius of
      // 1 and a height of 4, `out` is weighted 2 sideways and 1 upward. Scaling it like the
      // position would tilt the shading.
      surface.normals.push_back(normalized(out * Vec3(height / 2, radius, height / 2)));
      surface.uv.emplace_back(double(side) / segments, t);
    }
  }
  join_rows(surface, 0, rows, segments);
  return surface;
}

}  // namespace tess
