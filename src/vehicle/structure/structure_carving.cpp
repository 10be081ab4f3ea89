// Cutting volumes out of a structure and closing what is left.

#include <algorithm>

#include "kernels/armor.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/structure_cuts.hpp"

namespace tess::StructureOperations {

double area(std::span<const Vec3> polygon) {
  return Armor::area_center(polygon, false).area;
}

// An id that is already listed keeps its old place, so naming it again does not save it from being
// dropped as one of the oldest.
void add_ancestors(std::vector<int>& lineage, std::span<const int> ids) {
  for (const int id : ids)
    if (std::ranges::find(lineage, id) == lineage.end()) lineage.push_back(id);
  if (lineage.size() > Free::MAX_LINEAGE) lineage.erase(lineage.begin(), lineage.end() - Free::MAX_LINEAGE);
}

// The child still carries the parent's id; the caller has to give it a new one before it goes into
// a mesh.
Free::Face descendant(const Free::Face& face) {
  Free::Face child = face;
  child.open = child.cast = false;
  child.group = -1;
  add_ancestors(child.lineage, {&face.id, 1});
  return child;
}

Cutout cut_out(const Free::Face& face, std::span<const std::vector<Vec3>> fragments,
               std::span<const Plane> volume) {
  Cutout result;
  Free::Face cut_face = face;
  // Strips of a cut face leave its group, while fragments that the volume misses stay in it.
  cut_face.group = -1;
  for (const std::vector<Vec3>& fragment : fragments) {
    Free::Difference parts = Free::difference(fragment, volume);
    if (parts.inside.empty()) {
      // The fragment goes back uncut and its strips are discarded, so planes that pass beside the
      // volume leave no needless seams.
      result.rest.push_back({face, fragment});
      continue;
    }
    for (std::vector<Vec3>& strip : parts.strips) result.rest.push_back({cut_face, std::move(strip)});
    result.inside.push_back(std::move(parts.inside));
  }
  return result;
}

// ---- Closing

namespace {

// A face whose corners lie in a line, but for rounding: its neighbours close without it.
bool is_sliver(const Free::Shape& shape) {
  constexpr double THIN = 0.00001;  // m
  // Area over diagonal is a measure of width, so a long thin face and a short one are held to the
  // same limit.
  return length(area_vector(shape.points)) <= THIN * length(Box::of(shape.points).size());
}

}  // namespace

Edit finish_cut(const Free::Mesh& before, Free::Shapes shapes, int next) {
  constexpr double MAX_GAPS = 0.008;  // m of open edges that a cut may leave
  // Slivers have to go before the join: the gap test below then measures the mesh without them.
  std::erase_if(shapes, is_sliver);
  Free::Mesh mesh = Free::join(shapes, next);
  // Gaps that were there before the cut are not held against it: a mesh with 0.5 m of open edges
  // may end with 0.508 m.
  if (const double left = Free::gaps(mesh); left > 0 && left > Free::gaps(before) + MAX_GAPS)
    return refused("加工边界未能完整接合。原车体已保留，可移动轮廓或略微调整尺寸。");
  const auto has_area = [&](const Free::Mesh::Loop& face) {
    return !Free::fragments(mesh.polygon(face)).empty();
  };
  if (!std::ranges::all_of(mesh.faces, has_area))
    return refused("加工会留下无效装甲面。原车体已保留，请缩小加工范围。");
  return {std::move(mesh), {}};
}

Edit if_storable(Edit result) {
  // A refusal passes through unchanged and keeps its own message.
  return !result || Free::storable(result.mesh) ? result : refused(BROKEN);
}

// ---- Sections

namespace {

struct Segment {
  Vec3 a, b;
  std::array<std::array<std::int64_t, 3>, 2> key;  // the ends on a grid, the lower first

  Segment(const Vec3& from, const Vec3& to) : a(from), b(to), key{place(from), place(to)} {
    // Neighbouring faces may run a shared line in opposite directions. Sorting the ends gives both
    // the same key, while a and b keep the direction they came in. On this grid x = 0.5 and x =
    // 0.5001 both become 2000.
    if (key[1] < key[0]) std::swap(key[0], key[1]);
  }

 private:
  static std::array<std::int64_t, 3> place(const Vec3& point) {
    constexpr double GRID = 0.00025;  // m
    return {std::llround(point.x / GRID), std::llround(point.y / GRID), std::llround(point.z / GRID)};
  }
};

// Where the outline of a convex face that reaches beyond the plane meets it.
std::vector<Vec3> crossings(std::span<const Vec3> face, const Plane& plane) {
  std::vector<Vec3> points;
  bool reaches_beyond = false;
  for (std::size_t i = 0; i < face.size(); ++i) {
    const Vec3 &last = face[(i + face.size() - 1) % face.size()], &point = face[i];
    const double before = plane.distance(last), now = plane.distance(point);
    reaches_beyond |= now > Free::EPS;
    // A corner on the plane is taken as it is, and the sides next to it add no crossing, so it
    // isn't counted twice. Otherwise the sign has to change: with distances 0.3 and -0.1 the
    // crossing lies 0.75 of the way along.
    if (std::abs(now) <= Free::EPS)
      points.push_back(point);
    else if (std::abs(before) > Free::EPS && (before > 0) != (now > 0))
      points.push_back(lerp(last, point, before / (before - now)));
  }
  // A face that merely touches the plane from the inner side gives nothing. Its neighbour beyond
  // the plane supplies that line, so the two don't cancel out.
  return reaches_beyond ? points : std::vector<Vec3>{};
}

std::vector<Segment> section_segments(std::span<const std::vector<Vec3>> faces, const Plane& plane) {
  std::vector<Segment> segments;
  for (const std::vector<Vec3>& face : faces) {
    const Vec3 way = cross(plane.normal, Free::normal(face));
    // A face parallel to the plane has no single line in common with it.
    if (length_squared(way) < Free::EPS) continue;
    std::vector<Vec3> points = crossings(face, plane);
    std::ranges::sort(points, {}, [&](const Vec3& point) { return dot(point, way); });
    for (std::size_t i = 1; i < points.size(); ++i) {
      if (distance(points[i - 1], points[i]) <= Free::EPS) continue;
      const Segment segment(points[i - 1], points[i]);
      // Two faces that meet in the plane have no boundary there.
      const auto known = std::ranges::find(segments, segment.key, &Segment::key);
      // Lines cancel in pairs: a second one with the same key removes the first, and a third would
      // put it back.
      if (known == segments.end())
        segments.push_back(segment);
      else
        segments.erase(known);
    }
  }
  return segments;
}

}  // namespace

// Chains the loose lines end to end, taking the nearest remaining one each time, until the start
// is nearer than any of them.
std::vector<std::vector<Vec3>> section_loops(std::span<const std::vector<Vec3>> faces, const Plane& plane) {
  constexpr double JOIN = 0.00065;  // m
  std::vector<Segment> left = section_segments(faces, plane);
  std::vector<std::vector<Vec3>> loops;
  while (!left.empty()) {
    std::vector<Vec3> chain{left[0].a, left[0].b};
    left.erase(left.begin());
    double gap = 0;
    for (;;) {
      const Vec3 end = chain.back();
      const auto away = [&](const Segment& segment) {
        return std::min(distance(segment.a, end), distance(segment.b, end));
      };
      gap = distance(end, chain.front());
      const auto next = std::ranges::min_element(left, {}, away);
      // The smaller of the two limits stops a chain that has come back to its start from running
      // on into another outline that passes close by.
      if (next == left.end() || away(*next) > std::min(gap, JOIN)) break;
      // The near end is as good as the chain's own end, so just the far one is added.
      chain.push_back(distance(next->a, end) <= distance(next->b, end) ? next->b : next->a);
      left.erase(next);
    }
    // A closed triangle has four points here, the start being there twice. Shorter chains and
    // those that stay open are dropped.
    if (chain.size() <= 3 || gap > JOIN) continue;
    chain.pop_back();
    loops.push_back(std::move(chain));
  }
  return loops;
}

// ---- Carving

namespace {

// The parts of a region with holes that lie in a window, cut so that none has a hole.
void add_parts(std::span<const Polygon> region, const std::vector<Vec3>& window,
               std::vector<Polygon>& parts) {
  const auto flat = [](const std::vector<Vec3>& polygon) {
    // The window is already in the axes of the side, so this merely drops its z.
    return Free::project(polygon, Vec3(0.0), Basis(1.0));
  };
  std::vector<Polygon> found = intersect(region, flat(window));
  // Outlines run counter-clockwise and holes clockwise, which is what tells them apart.
  const auto hole = std::ranges::find_if(found, [](const Polygon& part) { return is_clockwise(part); });
  if (hole == found.end()) {
    std::ranges::move(found, std::back_inserter(parts));
    return;
  }
  // A cut through the middle of the hole turns it into a notch in both halves. For a hole from x =
  // 1 to 3 the window is parted at x = 2, and further holes are parted in the same way one call
  // deeper.
  const Plane cut{RIGHT, Rect::of(*hole).center().x};
  for (const Plane& side : {cut, cut.flipped()}) add_parts(region, Free::clip(window, side), parts);
}

// What closes the wound along one side of the volume, facing into the space that it leaves.
std::vector<std::vector<Vec3>> caps(std::span<const std::vector<Vec3>> sections,
                                    std::span<const Plane> volume, const Plane& side) {
  const Vec3 origin = side.normal * side.d;
  // The reversed normal makes the caps look into the volume, which is empty space after the cut.
  const Basis frame = Free::basis_for(-side.normal);
  std::vector<Polygon> region, parts;
  for (const std::vector<Vec3>& loop : section_loops(sections, side))
    region.push_back(Free::project(loop, origin, frame));
  std::vector<Vec3> window;
  for (const Vec3& corner : wall_of(volume, side))
    window.push_back((corner - origin) * frame);  // x and y in the side
  if (!region.empty() && !window.empty()) add_parts(region, window, parts);
  std::vector<std::vector<Vec3>> closing;
  for (const Polygon& part : parts) closing.push_back(Free::lift(part, origin, frame));
  return closing;
}

}  // namespace

Edit carve(const Free::Mesh& mesh, std::span<const Plane> volume, const Free::Face& source) {
  constexpr double MIN_VOLUME = 0.04;  // m³
  Free::Shapes shapes;
  std::vector<std::vector<Vec3>> sections;  // every face in convex pieces
  bool touched = false;
  for (const Free::Shape& face : Free::unpack(mesh)) {
    const std::vector<std::vector<Vec3>> fragments = Free::fragments(face.points);
    if (fragments.empty()) return refused("原装甲面已有无效轮廓。请恢复该面后再切削。");
    // Faces that the volume misses are needed too: the section along a side closes into loops only
    // with the whole structure's outline, and the window trims it afterwards.
    sections.insert(sections.end(), fragments.begin(), fragments.end());
    Cutout cut = cut_out(face, fragments, volume);
    // An untouched face goes back whole, not as the convex pieces it was split into for the test.
    if (cut.inside.empty()) cut.rest = {face};
    touched |= !cut.inside.empty();
    std::ranges::move(cut.rest, std::back_inserter(shapes));
  }
  if (!touched) return refused("避让范围未与车体相交，请检查深度和位置。");

  const std::size_t uncapped = shapes.size();
  Free::Face cap = descendant(source);
  cap.lineage = {source.id};
  cap.id = mesh.next;
  for (const Plane& plane : volume) {
    for (std::vector<Vec3>& piece : caps(sections, volume, plane)) shapes.push_back({cap, std::move(piece)});
    // Pieces in one side of the volume share an id. With mesh.next at 7 and six planes the ids are
    // 7 to 12 and the next free one is 13, even if some side needed no cap.
    ++cap.id;
  }
  if (shapes.size() == uncapped) return refused("交界处无法封闭。请缩小避让范围或避开重叠缺口。");

  Edit result = finish_cut(mesh, shapes, cap.id);
  // A cut can close properly and still leave next to nothing of the structure, which the gap test
  // would not notice.
  if (result && Kernels::armor_volume_moments(triangles(result.mesh)).volume <= MIN_VOLUME)
    return refused(BROKEN);
  return result;
}

}  // namespace tess::StructureOperations
