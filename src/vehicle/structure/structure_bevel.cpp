// Rounding off an edge with one or more narrow faces.

#include <algorithm>

#include "vehicle/design/record.hpp"
#include "vehicle/structure/structure_cuts.hpp"

namespace tess::StructureOperations {

namespace {

// A circle in the corner that touches both faces at the bevel's width from the edge.
struct Corner {
  Vec3 start, end;  // of the edge
  Vec3 a, b;        // normals of its faces
  Vec3 middle;      // of the circle
  double radius = 0;

  Plane tangent(double way) const {
    const Vec3 normal = normalized(slerp(a, b, way));
    return {normal, dot(normal, middle) + radius};
  }
};

bool near_edge(std::span<const Vec3> loop, const Corner& corner, double reach) {
  return std::ranges::all_of(loop, [&](const Vec3& point) {
    return distance(nearest_on_segment(point, corner.start, corner.end), point) <= reach;
  });
}

// The two plates that meet at the edge; the bevel takes after the first.
std::vector<const Free::Mesh::Loop*> panels_at(const Free::Mesh& mesh, const std::array<int, 2>& edge,
                                               std::span<const int> ids) {
  std::vector<const Free::Mesh::Loop*> panels;
  const auto uses = [](const Free::Mesh::Loop& face, int vertex) {
    return std::ranges::find(face.indices, vertex) != face.indices.end();
  };
  for (const Free::Mesh::Loop& face : mesh.faces) {
    if (face.open || std::ranges::find(ids, face.id) == ids.end()) continue;
    if (uses(face, edge[0]) && uses(face, edge[1])) panels.push_back(&face);
  }
  return panels;
}

// `source`: the normal of the plate that the bevel takes after; on return, of the one it took
// after when none was given.
Edit bevel_edge(const Free::Mesh& mesh, const std::array<int, 2>& edge, double width, int segments,
                std::optional<Vec3>& source) {
  const auto users = Free::edges(mesh);
  const auto known = users.find({edge[0], edge[1]});
  if (known == users.end() || known->second.size() != 2 || known->second[0] == known->second[1])
    return refused("倒角需要一条连接两块不同装甲面的实边。");
  std::vector<const Free::Mesh::Loop*> panels = panels_at(mesh, edge, known->second);
  if (panels.size() != 2) return refused("选中的边缘存在开口，或没有两个有效相邻面。");
  const auto facing = [&](int panel) { return Free::normal(mesh.polygon(*panels[panel])); };
  if (source && dot(facing(1), *source) > dot(facing(0), *source)) std::swap(panels[0], panels[1]);
  source = facing(0);

  Corner corner{.start = mesh.vertices[edge[0]], .end = mesh.vertices[edge[1]]};
  const Vec3 along = normalized(corner.end - corner.start);  // twisted plates lean away from it
  corner.a = normalized(slide(facing(0), along));
  corner.b = normalized(slide(facing(1), along));
  const double fold = angle_between(corner.a, corner.b);
  const Plane first = Plane::through(corner.start, corner.a);
  if (fold < 0.08 || fold > 2.8 || first.distance(Free::center(mesh.polygon(*panels[1]))) > 0.001)
    return refused("请选择向外凸出的折边。");
  corner.radius = width / std::tan(fold / 2);
  corner.middle = corner.start - normalized(corner.a + corner.b) * (corner.radius / std::cos(fold / 2));

  Free::Shapes shapes = Free::unpack(mesh);
  Free::Face made = *panels[0];
  made.id = mesh.next;
  for (int i = 0; i < segments; ++i, ++made.id) {
    const Plane plane = corner.tangent((i + 0.5) / segments);
    std::vector<std::vector<Vec3>> faces;
    for (const Free::Shape& shape : shapes) {
      // A plate that isn't flat is clipped as a whole, so it meets the plane in one line.
      if (!Free::is_flat(shape.points)) {
        faces.push_back(shape.points);
        continue;
      }
      for (std::vector<Vec3>& fragment : Free::fragments(shape.points)) faces.push_back(std::move(fragment));
    }
    std::vector<std::vector<Vec3>> loops = section_loops(faces, plane);
    if (loops.size() != 1) return refused("倒角会切到其他结构，建议减小过渡范围。");
    if (!near_edge(loops[0], corner, width * 4 + 0.08))
      return refused("倒角会切到未选中的远处装甲，建议减小宽度。");
    for (Free::Shape& shape : shapes) shape.points = Free::clip(shape.points, plane);
    std::erase_if(shapes, [](const Free::Shape& shape) { return area(shape.points) < MIN_AREA; });
    if (dot(Free::normal(loops[0]), plane.normal) < 0) std::ranges::reverse(loops[0]);
    shapes.push_back({made, std::move(loops[0])});
  }
  return finish_cut(mesh, shapes, made.id);
}

}  // namespace

Edit bevel(const Free::Mesh& mesh, const Command& command) {
  constexpr double CENTERED = 0.002;  // m
  std::optional<Vec3> source;
  Edit result = bevel_edge(mesh, command.edge, command.width, command.segments, source);
  if (!result || !command.mirror) return result;
  const Vec3 &start = mesh.vertices[command.edge[0]], &end = mesh.vertices[command.edge[1]];
  if (start.x * end.x <= 0 && std::abs(start.x + end.x) <= CENTERED) return result;

  const auto [low, high] = std::minmax({opposite(result.mesh, start), opposite(result.mesh, end)});
  if (low < 0) return refused("另一侧没有对应的可倒角边。可关闭镜像后处理。");
  source = mirrored(*source);
  return bevel_edge(result.mesh, {low, high}, command.width, command.segments, source);
}

}  // namespace tess::StructureOperations
