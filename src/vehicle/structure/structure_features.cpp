// Features cut into one face: openings, insets, raised blocks, pockets and notches.

#include <algorithm>

#include "vehicle/structure/structure_cuts.hpp"

namespace tess::StructureOperations {

Polygon footprint(int form, const Vec2& size) {
  Polygon outline;
  Vec2 half = size / 2.0;
  switch (form) {
    case 1:
      half = Vec2(std::min(half.x, half.y));
      [[fallthrough]];
    case 2:
      outline = ellipse(Vec2(1.0), 16);
      break;
    case 3:
      outline = {{-1, -1}, {1, -1}, {0.64, 1}, {-0.64, 1}};
      break;
    case 4:
      outline = ellipse(Vec2(1.0), 6);
      break;
    default:
      outline = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
  }
  for (Vec2& point : outline) point *= half;
  return outline;
}

Basis feature_frame(const Vec3& normal, double degrees) {
  return rotation(normal, radians(degrees)) * Free::basis_for(normal);
}

namespace {

Vec3 feature_center(const Patch& patch, const Command& command) {
  return Plane::through(patch.polygon[0], patch.normal).project(command.point) +
         feature_frame(patch.normal, command.angle) * Vec3(command.offset.x, command.offset.y, 0);
}

}  // namespace

std::vector<Vec3> feature_outline(const Patch& patch, const Command& command) {
  return Free::lift(footprint(command.form, command.size), feature_center(patch, command),
                    feature_frame(patch.normal, command.angle));
}

namespace {

struct Feature {
  Vec3 normal, center;
  std::vector<Vec3> outline;
  std::vector<Plane> volume;  // the prism over the outline
  Free::Face target;

  // The volume from so far outside the face to so far inside it.
  std::vector<Plane> closed(double outside, double inside) const {
    std::vector<Plane> planes = volume;
    planes.push_back(Plane::through(center + normal * outside, normal));
    planes.push_back(Plane::through(center - normal * inside, -normal));
    return planes;
  }
};

Feature place(const Free::Mesh& mesh, const Patch& patch, const Command& command) {
  Feature feature{.normal = patch.normal, .target = mesh.faces[patch.face]};
  feature.center = feature_center(patch, command);
  feature.outline = feature_outline(patch, command);
  feature.volume = Free::prism_planes(feature.outline, feature.normal);
  return feature;
}

constexpr double SAME_SURFACE = 0.48;  // least alignment of facets that an opening may reach over

// For openings that reach over several facets of a curved surface, or over the fold of a plate.
Edit curved_opening(const Free::Mesh& mesh, const Feature& feature) {
  constexpr double OUTSIDE = 0.14, INSIDE = 0.18;  // m
  const std::vector<Plane> window = feature.closed(OUTSIDE, INSIDE);
  Free::Shapes shapes;
  bool touched = false;
  for (const Free::Shape& face : Free::unpack(mesh)) {
    const bool faces_window = !face.open && dot(Free::normal(face.points), feature.normal) >= SAME_SURFACE;
    Cutout cut = faces_window ? cut_out(face, Free::fragments(face.points), window) : Cutout{};
    if (cut.inside.empty()) cut.rest = {face};
    touched |= !cut.inside.empty();
    std::ranges::move(cut.rest, std::back_inserter(shapes));
    Free::Face hole = face;
    hole.id = mesh.next;
    hole.open = true;
    hole.group = -1;
    hole.lineage = {feature.target.id};
    if (face.id != feature.target.id) hole.lineage.push_back(face.id);
    for (std::vector<Vec3>& part : cut.inside) shapes.push_back({hole, std::move(part)});
  }
  return touched ? finish_cut(mesh, shapes, mesh.next + 1) : refused("开口未落在所选曲面上。");
}

// A footprint that reaches beyond its flat piece of armour: over the edge of the plate, or
// over the facets of one that is folded or cast.
Edit cut_beyond(const Free::Mesh& mesh, const Feature& feature, const Command& command, bool over_fold) {
  constexpr double OVER_EDGE = 0.25, OVER_CURVE = 0.2;  // m outside the face
  if (command.kind == Command::NOTCH)
    return carve(mesh, feature.closed(OVER_EDGE, command.depth), feature.target);
  if (over_fold || feature.target.cast) {
    if (command.kind == Command::OPENING) return curved_opening(mesh, feature);
    if (command.kind == Command::RECESS)
      return carve(mesh, feature.closed(OVER_CURVE, command.depth), feature.target);
  }
  return refused(over_fold ? "加工轮廓跨过装甲面的折线。可移到折线一侧，或改用贯穿开口、凹槽。"
                           : "加工轮廓超出所选装甲面。可缩小尺寸、移动位置，或使用边缘缺口。");
}

// The end and the walls of a block that stands on the footprint, or of a pocket below it.
Free::Shapes body_of(const Feature& feature, const Free::Face& first, double lift, double taper) {
  Free::Shapes body{{first, {}}};
  for (const Vec3& point : feature.outline)
    body[0].points.push_back(feature.center + (point - feature.center) * taper + feature.normal * lift);
  const std::vector<Vec3> end = body[0].points;
  for (std::size_t i = 0; i < end.size(); ++i) {
    const std::size_t next = (i + 1) % end.size();
    Free::Face wall = first;
    wall.id += int(i) + 1;
    body.push_back({wall, {feature.outline[i], feature.outline[next], end[next], end[i]}});
  }
  return body;
}

// Whether other armour stands in the way of such a body.
bool is_obstructed(const Feature& feature, const Free::Shapes& body, double lift,
                   const Free::Shapes& others) {
  const double outward = lift > 0 ? 1 : -1;
  std::vector<Plane> volume{Plane::through(feature.center, feature.normal * -outward)};
  for (const Free::Shape& face : body)
    volume.push_back(Plane::through(face.points[0], Free::normal(face.points) * outward));
  return std::ranges::any_of(others, [&](const Free::Shape& other) {
    return !cut_out(other, Free::fragments(other.points), volume).inside.empty();
  });
}

// Cuts the footprint out of the pieces of a face that lie in its plane, and measures what
// lies over the others.
Cutout cut_flat(const Free::Face& face, std::span<const Vec3> polygon, const Feature& feature,
                double& beside) {
  constexpr double SAME_PLANE = 0.0002;  // m
  const Plane surface = Plane::through(feature.center, feature.normal);
  std::vector<std::vector<Vec3>> pieces = Free::fragments(polygon);
  const auto others = std::ranges::partition(pieces, [&](const std::vector<Vec3>& piece) {
    return std::ranges::all_of(
        piece, [&](const Vec3& point) { return std::abs(surface.distance(point)) <= SAME_PLANE; });
  });
  Cutout cut = cut_out(face, std::span(pieces.begin(), others.begin()), feature.volume);
  for (std::vector<Vec3>& piece : others) {
    const double facing = dot(Free::normal(piece), feature.normal);
    if (facing >= SAME_SURFACE) beside += facing * area(Free::difference(piece, feature.volume).inside);
    cut.rest.push_back({face, std::move(piece)});
  }
  return cut;
}

// Whether that much of the footprint is as good as all of it.
bool covers(const Feature& feature, double covered) {
  const double share = covered / area(feature.outline);
  return share >= 0.977 && share <= 1.03;
}

}  // namespace

Edit cut_feature(const Free::Mesh& mesh, const Command& command) {
  const std::optional<Patch> target = patch(mesh, command.id, command.point);
  if (!target) return refused("请选择要加工的有效装甲面。");
  const Feature feature = place(mesh, *target, command);

  Free::Shapes shapes;
  double covered = 0, beside = 0;  // m² of the footprint: on the tapped piece, on the rest of the plate
  for (const Free::Shape& face : Free::unpack(mesh)) {
    const bool is_target = !face.open && face.id == command.id;
    Cutout cut = is_target ? cut_flat(face, face.points, feature, beside) : Cutout{};
    if (cut.inside.empty()) cut.rest = {face};
    std::ranges::move(cut.rest, std::back_inserter(shapes));
    for (const std::vector<Vec3>& part : cut.inside) covered += area(part);
  }
  const bool on_plate = covers(feature, covered + beside), on_piece = on_plate && beside < MIN_AREA / 10;
  if (on_plate && command.kind == Command::NOTCH)
    return refused("边缘缺口需要让轮廓跨过装甲边缘。板面内部请用凹槽或贯穿开口。");
  if (!on_piece) return cut_beyond(mesh, feature, command, on_plate);

  Free::Face made = descendant(feature.target);
  made.id = mesh.next;
  made.open = command.kind == Command::OPENING;
  const bool flat = made.open || command.kind == Command::INSET || command.depth <= Free::EPS;
  if (flat) {
    shapes.push_back({made, feature.outline});
    return finish_cut(mesh, shapes, made.id + 1);
  }
  const double lift = command.kind == Command::RECESS ? -command.depth : command.depth;
  Free::Shapes body = body_of(feature, made, lift, clamp(command.taper, 0.35, 1));
  if (is_obstructed(feature, body, lift, shapes))
    return refused("加工端面会穿过另一块装甲。请缩小范围或减少加工深度。");
  const int next = made.id + int(body.size());
  std::ranges::move(body, std::back_inserter(shapes));
  return finish_cut(mesh, shapes, next);
}

}  // namespace tess::StructureOperations
