/*
 * Turns one editing command on a structure's mesh into a new mesh, or into a refusal that says
 * why; the mesh passed in is not changed. A face is addressed by its id and a point, because one
 * id can cover several flat pieces. Moving vertices keeps the faces' loops and checks the ones
 * affected, while splitting, merging and cutting take the mesh apart into loose shapes and join
 * them again. Mirrored work on a face is done twice, the second time on the result of the first.
 * Whatever comes out passes the storability check last.
 */
#include "vehicle/structure/structure_operations.hpp"

#include <algorithm>

#include "vehicle/design/record.hpp"
#include "vehicle/structure/structure_cuts.hpp"

namespace tess::StructureOperations {

// ---- Looking up

std::optional<Patch> patch(const Free::Mesh& mesh, int id, const Vec3& point) {
  // Pieces under the point compete by their height from it, the others by the distance of their
  // centre plus this. A piece 0.03 m below the point thus beats one beside it whose centre is 0.02
  // m away, as that scores 0.12.
  constexpr double BESIDE = 0.1;  // m, added where the point does not lie over the piece
  std::optional<Patch> best;
  double lowest = INF;
  for (std::size_t i = 0; i < mesh.faces.size(); ++i) {
    if (mesh.faces[i].id != id || mesh.faces[i].open) continue;
    for (std::vector<Vec3>& piece : Free::fragments(mesh.polygon(mesh.faces[i]))) {
      const Vec3 normal = Free::normal(piece);
      const Plane plane = Plane::through(piece[0], normal);
      const bool over = Free::on_polygon(piece, normal, plane.project(point));
      const double score =
          over ? std::abs(plane.distance(point)) : distance(Free::center(piece), point) + BESIDE;
      if (score >= lowest) continue;
      lowest = score;
      best = Patch{int(i), normal, std::move(piece)};
    }
  }
  return best;
}

// Open faces are included, so openings leave no hole in the surface whose volume is measured.
std::vector<Vec3> triangles(const Free::Mesh& mesh) {
  std::vector<Vec3> surface;
  for (const Free::Mesh::Loop& face : mesh.faces)
    for (const std::vector<Vec3>& piece : Free::fragments(mesh.polygon(face))) add_fan(surface, piece);
  return surface;
}

int opposite(const Free::Mesh& mesh, const Vec3& point) {
  constexpr double REACH = 0.021;  // m
  int nearest = -1;
  // Starting from the limit itself means that a vertex 21 mm away or farther is not accepted. A
  // point on the middle plane finds its own vertex.
  double best = REACH * REACH;
  for (std::size_t i = 0; i < mesh.vertices.size(); ++i) {
    const double away = length_squared(mesh.vertices[i] - mirrored(point));
    if (away >= best) continue;
    best = away;
    nearest = int(i);
  }
  return nearest;
}

namespace {

// `point` is the mirrored point dropped onto the face, so later steps can use it as if the user
// had tapped there.
struct MirrorFace {
  int id = 0;
  Vec3 point, normal;
};

// The face that mirrors the piece of a face under a point.
std::optional<MirrorFace> mirror_face(const Free::Mesh& mesh, int id, const Vec3& point) {
  // The two sides need not match exactly: the normals may differ by about 30 degrees, the plane
  // may lie 0.2 m off, and the foot may miss the piece by 35 mm.
  constexpr double MIN_ALIGNMENT = 0.86, REACH = 0.2, TOLERANCE = 0.035;  // m
  const std::optional<Patch> source = patch(mesh, id, point);
  if (!source) return {};
  const Vec3 target = mirrored(point), wanted = mirrored(source->normal);
  std::optional<MirrorFace> best;
  double nearest = REACH;
  for (const Free::Mesh::Loop& face : mesh.faces) {
    if (face.open) continue;
    const std::vector<Vec3> polygon = mesh.polygon(face);
    const Vec3 normal = Free::normal(polygon);
    const Plane plane = Plane::through(polygon[0], normal);
    const double away = std::abs(plane.distance(target));
    // `nearest` begins at REACH and shrinks with each match, so it serves as the limit and as the
    // best distance so far.
    if (dot(normal, wanted) < MIN_ALIGNMENT || away > nearest) continue;
    const Vec3 foot = plane.project(target);
    const auto holds_foot = [&](const std::vector<Vec3>& piece) {
      return Free::on_polygon(piece, normal, foot, TOLERANCE);
    };
    // The plane extends beyond the plate, so being close to it is not enough: the foot has to lie
    // on one of the plate's pieces.
    if (!std::ranges::any_of(Free::fragments(polygon), holds_foot)) continue;
    nearest = away;
    best = MirrorFace{face.id, foot, normal};
  }
  return best;
}

// ---- Moving vertices

// `moved` tells which vertices have a new place.
Edit move_vertices(const Free::Mesh& mesh, std::vector<Vec3> vertices, const std::vector<bool>& moved,
                   bool all) {
  constexpr double MIN_ALIGNMENT = 0.12;
  Edit result{mesh, {}};
  result.mesh.vertices = std::move(vertices);
  for (const Free::Mesh::Loop& face : mesh.faces) {
    // Faces without a moved corner keep their shape and are not tested, so a flaw elsewhere
    // doesn't block the edit.
    if (std::ranges::none_of(face.indices, [&](int index) { return moved[index]; })) continue;
    const std::vector<Vec3> before = mesh.polygon(face), after = result.mesh.polygon(face);
    // A face already below MIN_AREA may still shrink to half its size; with MIN_AREA alone, no
    // vertex beside it could be moved.
    const double least = std::min(MIN_AREA, area(before) / 2);  // cuts may have left smaller faces
    if (Free::fragments(after).empty() || area(after) < least)
      return refused("选区变形使相邻装甲面交叉或塌缩。可缩小移动幅度。");
    // A face may turn by about 83 degrees in one step. When the whole structure moves, a larger
    // turn is legitimate and the test is left out.
    if (!all && dot(Free::normal(before), Free::normal(after)) < MIN_ALIGNMENT)
      return refused("选区变形翻转了相邻装甲面。可分几次调整或减小角度。");
  }
  return result;
}

Edit transform(const Free::Mesh& mesh, const Command& command) {
  constexpr double CENTERED = 0.001;  // m
  std::vector<Vec3> vertices = mesh.vertices;
  std::vector<bool> moved(vertices.size());
  for (const int vertex : command.vertices) {
    // The vertex was listed twice or has been placed as the partner of an earlier one. With both
    // sides selected, the first listed decides for the pair.
    if (moved[vertex]) continue;
    const Vec3& old = mesh.vertices[vertex];
    // The pose acts about command.point, and old places are read from the untouched mesh, so the
    // order of the vertices doesn't add up moves.
    Vec3 place = command.point + command.pose * (old - command.point);
    if (command.mirror && !command.all) {
      if (std::abs(old.x) <= CENTERED) {
        // A vertex on the middle is its own partner; held at x = 0 it can't pull the two halves
        // apart.
        place.x = 0;
      } else {
        const int partner = opposite(mesh, old);
        if (partner < 0) return refused("选区在另一侧缺少对应顶点，关闭镜像后可独立编辑。");
        vertices[partner] = mirrored(place);
        moved[partner] = true;
      }
    }
    vertices[vertex] = place;
    moved[vertex] = true;
  }
  return move_vertices(mesh, std::move(vertices), moved, command.all);
}

// ---- Whole plates

Edit set_open(const Free::Mesh& mesh, const Command& command) {
  std::vector<int> ids = command.ids;
  const auto listed = [&](int id) { return std::ranges::find(ids, id) != ids.end(); };
  if (command.mirror) {
    for (const Free::Mesh::Loop& face : mesh.faces) {
      if (face.open || !listed(face.id)) continue;
      const std::optional<MirrorFace> twin = mirror_face(mesh, face.id, Free::center(mesh.polygon(face)));
      // `listed` looks at the growing list, so a twin that was selected as well is not added
      // again.
      if (twin && !listed(twin->id)) ids.push_back(twin->id);
    }
  }
  Edit result{mesh, {}};
  for (Free::Mesh::Loop& face : result.mesh.faces)
    if (listed(face.id)) face.open = command.kind == Command::REMOVE;
  return result;
}

Edit connect(const Free::Mesh& mesh, const Command& command) {
  const std::vector<int>& loop = command.vertices;
  if (loop.size() < 3) return refused("请依次点选至少三个开口边界顶点。");
  Free::Shape plate{{.id = mesh.next, .zone = command.zone}, {}};
  for (const int vertex : loop) plate.points.push_back(mesh.vertices[vertex]);
  if (Free::triangles(plate.points).empty()) return refused("选中的顶点无法连成有效装甲面。");

  const auto users = Free::edges(mesh);
  for (std::size_t i = 0; i < loop.size(); ++i) {
    // Edges are keyed with the lower vertex first, hence the minmax. One user means that the edge
    // is free; with two, a further plate would be a third face on it.
    const auto edge = users.find(std::minmax(loop[i], loop[(i + 1) % loop.size()]));
    if (edge == users.end() || edge->second.size() != 1)
      return refused("重新连接需要沿现有空边选点。删除的整块装甲可用「恢复装甲面」。");
  }
  // The neighbour along an edge runs it the other way round.
  const auto runs = [&](const Free::Mesh::Loop& face) {
    const auto from = std::ranges::find(face.indices, loop[0]);
    if (from == face.indices.end()) return false;
    const auto to = std::next(from) == face.indices.end() ? face.indices.begin() : std::next(from);
    return *to == loop[1];
  };
  // If a neighbour runs from vertex 4 to 9 and the loop was tapped as 4, 9, ..., the plate is
  // reversed to run from 9 to 4. Otherwise it would face the opposite way to its neighbour.
  if (std::ranges::any_of(mesh.faces, runs)) std::ranges::reverse(plate.points);

  Free::Shapes shapes = Free::unpack(mesh);
  shapes.push_back(std::move(plate));
  return {Free::pack(shapes, mesh.next + 1), {}};
}

constexpr double SAME_PLANE = 0.001;  // m

// Takes the others up into the base, each where it touches what there is; false: some don't, or
// a hole is left between them.
bool fuse(Free::Shape& base, Free::Shapes others) {
  const Vec3 origin = base.points[0], normal = Free::normal(base.points);
  const Basis frame = Free::basis_for(normal);
  // Kept from before the union, because projecting and uniting can shift corners by rounding.
  std::vector<Vec3> corners = base.points;
  for (const Free::Shape& shape : others)
    corners.insert(corners.end(), shape.points.begin(), shape.points.end());
  Polygon whole = Free::project(base.points, origin, frame);
  while (!others.empty()) {
    // On success this also stores the union in `whole`. find_if stops at the first success, so one
    // shape is taken in per round.
    const auto joins = [&](const Free::Shape& shape) {
      std::vector<Polygon> united = unite(whole, Free::project(shape.points, origin, frame));
      // Two outlines mean that the shapes don't touch, or that a hole lies within the union.
      if (united.size() != 1) return false;
      whole = std::move(united[0]);
      return true;
    };
    const auto next = std::ranges::find_if(others, joins);
    // The order of selection doesn't matter for a row A, B, C: with A as base, C fails at first, B
    // is taken in, and C then touches the result. It ends here when a whole round adds nothing.
    if (next == others.end()) return false;
    add_ancestors(base.lineage, next->lineage);
    add_ancestors(base.lineage, {&next->id, 1});
    others.erase(next);
  }
  base.points = Free::lift(whole, origin, frame);
  for (Vec3& point : base.points) {  // back to where the neighbours have them
    const auto away = [&](const Vec3& corner) { return distance(corner, point); };
    const Vec3 corner = *std::ranges::min_element(corners, {}, away);
    if (away(corner) <= 2 * SAME_PLANE) point = corner;
  }
  if (dot(Free::normal(base.points), normal) < 0) std::ranges::reverse(base.points);
  return true;
}

Edit merge(const Free::Mesh& mesh, const Command& command) {
  constexpr double MIN_ALIGNMENT = 0.999;
  if (command.ids.size() < 2) return refused("请选中两个使用相同装甲设置的相邻面。");
  Free::Shapes shapes = Free::unpack(mesh);
  const auto is_other = [&](const Free::Shape& shape) {
    return std::ranges::find(command.ids, shape.id) == command.ids.end();
  };
  // A stable partition keeps both groups in mesh order, so the base, whose id and settings
  // survive, is the first selected shape in the mesh and not the first one tapped.
  const auto split = std::ranges::stable_partition(shapes, is_other).begin();
  Free::Shapes selected(split, shapes.end());
  shapes.erase(split, shapes.end());
  if (selected.size() < 2) return refused("请选中两个可合并的装甲面。");

  Free::Shape base = selected[0];
  selected.erase(selected.begin());
  const Vec3 normal = Free::normal(base.points);
  const Plane plane = Plane::through(base.points[0], normal);
  const auto in_plane = [&](const Vec3& point) { return std::abs(plane.distance(point)) <= SAME_PLANE; };
  const auto matches = [&](const Free::Shape& shape) {
    return dot(Free::normal(shape.points), normal) >= MIN_ALIGNMENT &&
           std::ranges::all_of(shape.points, in_plane) && shape.steel == base.steel &&
           shape.zone == base.zone && shape.open == base.open;
  };
  // The base is tested against its own plane too, which turns away a plate that is folded.
  if (!matches(base) || !std::ranges::all_of(selected, matches))
    return refused("装甲面须共面，且厚度、材质与连接方式相同。");

  if (!fuse(base, std::move(selected))) return refused("部分选中面不相邻，或合并结果包含洞口。");
  shapes.push_back(std::move(base));
  // The merged face keeps the base's id, so no new one is used up.
  return {Free::pack(shapes, mesh.next), {}};
}

// ---- Splitting

Plane split_plane(const Patch& target, const Command& command) {
  const Vec3 middle = Plane::through(target.polygon[0], target.normal).project(command.point);
  const Vec3 axis = command.axis.value_or(Free::basis_for(target.normal)[0]);
  // Sliding the axis into the surface makes the cut stand upright on the plate, through the tapped
  // point.
  return Plane::through(middle, normalized(slide(axis, target.normal)));
}

Edit split(const Free::Mesh& mesh, const Command& command) {
  const std::optional<Patch> target = patch(mesh, command.id, command.point);
  if (!target) return refused("请选择要加工的有效装甲面。");
  const Plane plane = split_plane(*target, command);

  Free::Shapes shapes, fronts;
  for (Free::Shape& face : Free::unpack(mesh)) {
    if (face.id == command.id) {
      std::vector<Vec3> back = Free::clip(face.points, plane),
                        front = Free::clip(face.points, plane.flipped());
      // A plate that would leave a scrap on either side stays whole. One id may cover several
      // shapes, and those that the plane misses are left alone in the same way.
      if (area(back) >= MIN_AREA && area(front) >= MIN_AREA && back != front) {
        Free::Face half = face;
        // The front halves share one new id, while the back halves keep the old one. The old id
        // goes into the lineage, where id_under looks for it.
        half.id = mesh.next;
        add_ancestors(half.lineage, {&face.id, 1});
        fronts.push_back({half, std::move(front)});
        face.points = std::move(back);
      }
    }
    shapes.push_back(std::move(face));
  }
  if (fronts.empty()) return refused("分割线没有穿过所选装甲面。");
  std::ranges::move(fronts, std::back_inserter(shapes));
  return finish_cut(mesh, shapes, mesh.next + 1);
}

// ---- Commands on one face, and their mirror images

enum class Overlap { NONE, PART, WHOLE };

// How far the work on a plate across the middle and its mirror image are the same.
Overlap overlap_with_mirror(const Patch& target, const Command& command) {
  constexpr double SAME = 0.001;  // m
  // A plate that leans to one side has its mirror image in another plane, so the two can't
  // coincide.
  if (std::abs(target.normal.x) > SAME) return Overlap::NONE;
  if (command.kind == Command::SPLIT) {
    const Plane cut = split_plane(target, command);
    const bool across = std::abs(cut.normal.x)<SAME, along = std::abs(cut.normal.x)> 1 - SAME;
    // A cut straight across the vehicle is its own image, and so is one along the middle. One
    // along x = 0.3 has its image at x = -0.3, which is a second cut.
    return across || (along && std::abs(cut.d) < SAME) ? Overlap::WHOLE : Overlap::NONE;
  }
  const std::vector<Vec3> outline = feature_outline(target, command);
  std::vector<Vec3> image;
  // Mirroring reverses the winding, and inserting at the front turns it back, so that both
  // outlines run the same way for intersect.
  for (const Vec3& point : outline) image.insert(image.begin(), mirrored(point));
  const Basis frame = Free::basis_for(target.normal);
  const Vec3 origin{0, outline[0].y, outline[0].z};
  double common = 0;
  for (const Polygon& part :
       intersect(Free::project(outline, origin, frame), Free::project(image, origin, frame)))
    common += signed_area(part);
  if (common < MIN_AREA) return Overlap::NONE;
  // An outline from x = -0.1 to 0.3 has its image from -0.3 to 0.1. They share half their area,
  // which is PART; centred on x = 0 they would share all of it.
  return common < area(outline) * (1 - SAME) ? Overlap::PART : Overlap::WHOLE;
}

// What the plate is called under a point once it was split elsewhere.
int id_under(const Free::Mesh& mesh, int id, const Vec3& point) {
  constexpr double ON_PLATE = 0.001;  // m
  for (const Free::Mesh::Loop& face : mesh.faces) {
    if (face.open || std::ranges::find(face.lineage, id) == face.lineage.end()) continue;
    for (const std::vector<Vec3>& piece : Free::fragments(mesh.polygon(face))) {
      const Vec3 normal = Free::normal(piece);
      const Plane plane = Plane::through(piece[0], normal);
      if (std::abs(plane.distance(point)) <= ON_PLATE && Free::on_polygon(piece, normal, point))
        return face.id;
    }
  }
  // The piece that kept the old id doesn't name it in its lineage, so it is found here. After
  // plate 5 is split into 5 and 8, a point on the new piece gives 8 and one on the rest gives 5.
  return id;
}

Edit work_face(const Free::Mesh& mesh, const Command& command) {
  const auto apply = command.kind == Command::SPLIT ? split : cut_feature;
  const Edit first = apply(mesh, command);
  if (!first || !command.mirror) return first;

  // Looked up in the mesh before the first cut, which may have removed or renamed what lies under
  // the point.
  const std::optional<MirrorFace> twin = mirror_face(mesh, command.id, command.point);
  if (!twin) return refused("未找到同一位置的镜像装甲面。请关闭镜像，或先恢复左右对称。");
  // Can't be empty: mirror_face has just found this patch with the same arguments.
  const Patch source = *patch(mesh, command.id, command.point);
  if (twin->id == command.id) {  // one plate across the middle
    const Overlap overlap = overlap_with_mirror(source, command);
    // The second run would repeat the first cut in the same place.
    if (overlap == Overlap::WHOLE) return first;
    if (overlap == Overlap::PART)
      return refused("加工轮廓与它的镜像重叠。可移离中线、对准中线，或关闭镜像。");
  }
  const Vec3& normal = source.normal;
  Command other = command;
  other.id = id_under(first.mesh, twin->id, twin->point);
  other.point = twin->point;
  // A mirror image turns the other way: 30 degrees on one side is -30 on the other.
  other.angle = -command.angle;
  // The default axis is resolved on this side and then mirrored, since the twin's own default need
  // not be its mirror image.
  other.axis = mirrored(command.axis.value_or(Free::basis_for(normal)[0]));
  const Vec3 shift = feature_frame(normal, command.angle) * Vec3(command.offset.x, command.offset.y, 0);
  // The offset goes through host space, because the axes on the twin need not mirror those here:
  // out of the source's frame, across the middle, and into the twin's.
  other.offset = Vec2(mirrored(shift) * feature_frame(twin->normal, other.angle));
  // If the second side is refused, that refusal is the result and the first cut is dropped with
  // it, so no half-mirrored edit gets out.
  return apply(first.mesh, other);
}

Edit apply(const Free::Mesh& mesh, const Command& command) {
  switch (command.kind) {
    case Command::TRANSFORM:
      return transform(mesh, command);
    case Command::REMOVE:
    case Command::RESTORE:
      return set_open(mesh, command);
    case Command::CONNECT:
      return connect(mesh, command);
    case Command::MERGE:
      return merge(mesh, command);
    case Command::BEVEL:
      return bevel(mesh, command);
    case Command::ARCH:
      return wheel_clearance(mesh, command.bounds, command.side, command.form, command.arc, command.mirror,
                             command.angle);
    default:
      return work_face(mesh, command);
  }
}

}  // namespace

Edit edit(const Free::Mesh& mesh, const Command& command) {
  return if_storable(apply(mesh, command));
}

Edit remap(const Free::Mesh& mesh, const std::function<Vec3(const Vec3&)>& mapping) {
  std::vector<Vec3> vertices = mesh.vertices;
  std::vector<bool> moved(vertices.size());
  for (std::size_t i = 0; i < vertices.size(); ++i) {
    const Vec3 place = mapping(vertices[i]);
    // Vertices that the mapping leaves in place don't count as moved, so faces made up of them are
    // not tested.
    if (about_equal(place, vertices[i])) continue;
    vertices[i] = place;
    moved[i] = true;
  }
  // Even if each vertex moves, a face that turns over is refused here, unlike in a transform of
  // the whole structure.
  return if_storable(move_vertices(mesh, std::move(vertices), moved, false));
}

}  // namespace tess::StructureOperations
