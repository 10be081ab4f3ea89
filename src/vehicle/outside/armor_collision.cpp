/*
 * Turns armour into lists of points whose hulls serve for collision, and joins neighbours where
 * the union stays convex, so that there are fewer volumes without filling corners. Panels without
 * a back are pooled by plane and thickness and then extruded, while those with a back are pooled
 * by their cast group. Cells of a composite run are joined within the tiles of a grid. The last
 * function forces the number under a limit and gives up exactness for it.
 */
#include "vehicle/outside/armor_collision.hpp"

#include <algorithm>
#include <map>
#include <set>

#include "engine/core/polygon.hpp"
#include "vehicle/structure/armor.hpp"

namespace tess::ArmorCollision {

namespace {

// Joins a piece with every patch that it can swallow, then keeps it as a patch.
template <class Patch, class Join>
void merge_in(std::vector<Patch>& patches, Patch piece, Join join) {
  // After a join the search starts again from the end, since the grown piece may now fit patches
  // that refused it before. This relies on join leaving the piece unchanged when it returns false.
  for (std::size_t i = patches.size(); i-- > 0;) {
    if (!join(piece, patches[i])) continue;
    patches.erase(patches.begin() + i);
    i = patches.size();
  }
  patches.push_back(std::move(piece));
}

// The union of two convex outlines; empty when it is not convex.
Polygon convex_union(const Polygon& a, const Polygon& b) {
  constexpr double SAME_AREA = 0.000002;  // m²
  const std::vector<Polygon> whole = unite(a, b);
  // More than one outline means that the two lie apart or enclose a hole.
  if (whole.size() != 1) return {};
  Polygon points = a;
  points.insert(points.end(), b.begin(), b.end());
  Polygon hull = convex_hull(points);
  // A hull adds no area to a convex shape. Two unit squares side by side have 2 m² both ways and
  // are joined; with one slid half a metre along the common edge the hull has 2.5 m², and they
  // stay apart.
  const double difference = signed_area(hull) - std::abs(signed_area(whole[0]));
  return std::abs(difference) <= SAME_AREA ? hull : Polygon();
}

// The thickness goes against the normal that the caller multiplies in. The number of corners is
// read before the loop, because the list grows inside it.
Volume prism(std::vector<Vec3> face, const Vec3& depth) {
  for (std::size_t i = 0, corners = face.size(); i < corners; ++i) face.push_back(face[i] - depth);
  return face;
}

// ---- Plates of one thickness that lie in one plane

struct FlatPatch {
  Polygon outline;
  Rect rect;
};

struct FlatPlates {
  Plane snapped;  // tells planes apart
  double depth = 0;
  Vec3 normal, point, u, v;
  std::vector<FlatPatch> patches;
};

// Adds a face to the plates of its plane and thickness. False means that it is not flat enough or
// has no area, and the caller then extrudes it alone.
bool collect(std::vector<FlatPlates>& all, std::span<const Vec3> face, const Vec3& normal, double depth) {
  const Plane plane = Plane::through(face[0], normal);
  const auto off_plane = [&](const Vec3& point) { return std::abs(plane.distance(point)) > PLANE_TOLERANCE; };
  if (std::ranges::any_of(face, off_plane)) return false;

  // Normals that differ by rounding have to give the same key, so they are snapped before the
  // comparison. The thickness has to match exactly.
  const auto snapped = [](double x) { return snap(x, PLANE_TOLERANCE); };
  const Plane key{{snapped(normal.x), snapped(normal.y), snapped(normal.z)}, snapped(plane.d)};
  auto plates = std::ranges::find_if(
      all, [&](const FlatPlates& other) { return other.snapped == key && other.depth == depth; });
  if (plates == all.end()) {
    // For a normal close to vertical, the cross product with UP would shrink towards zero, so
    // RIGHT takes its place.
    const Vec3 u = normalized(cross(normal, std::abs(normal.y) < 0.95 ? UP : RIGHT));
    // The point of the plane nearest to the origin has u and v of 0, so a plain dot product gives
    // the flat coordinates of any corner.
    all.push_back({key, depth, normal, normal * plane.d, u, cross(normal, u), {}});
    plates = all.end() - 1;
  }

  Polygon points;
  for (const Vec3& point : face) points.emplace_back(dot(point, plates->u), dot(point, plates->v));
  const Polygon hull = convex_hull(points);
  if (hull.size() < 3) return false;
  merge_in(plates->patches, FlatPatch{hull, Rect::of(hull)}, [](FlatPatch& piece, const FlatPatch& patch) {
    // Spares the costly union for plates that are clearly apart.
    if (!piece.rect.touches(patch.rect)) return false;
    Polygon joined = convex_union(piece.outline, patch.outline);
    if (joined.empty()) return false;
    piece.outline = std::move(joined);
    piece.rect.add(patch.rect);
    return true;
  });
  return true;
}

// ---- Facets of cast surfaces, by their groups

struct CastGroups {
  std::set<int> occupied, interrupted;  // an interrupted group has a hole
  bool in_pairs = false;

  // Pairs are formed only for compact volumes of structures without engineering or edits to the
  // cast.
  CastGroups(std::span<const ArmorPanel> all, const Dict& structure, bool compact)
      : in_pairs(compact && !structure.has("engineering") && !structure.dict("cast").has("edits")) {
    const Armor::OpenPanels open(structure);
    for (const ArmorPanel& panel : all) {
      if (!panel.cast) continue;
      // A group can be in both sets when just some of its panels are whole; sector() then goes by
      // the interruption. Joining such a group into one hull would close its hole.
      const bool whole = !panel.clipped && !panel.port && !open.contains(panel.panel);
      (whole ? occupied : interrupted).insert(panel.group);
    }
  }

  // The group whose volume a facet joins; −1 when it stands alone.
  int sector(int group) const {
    if (group < 0 || interrupted.contains(group)) return -1;
    // Flipping the lowest bit gives the partner: 6 and 7 find each other, and both then use 6 as
    // their common number. Negative groups have returned by now.
    const int partner = group ^ 1;
    const bool paired = in_pairs && occupied.contains(partner) && !interrupted.contains(partner);
    return paired ? group & ~1 : group;
  }
};

}  // namespace

std::vector<Volume> volumes(std::span<const ArmorPanel> panels, const Dict& structure,
                            std::span<const ArmorPanel> all, bool compact) {
  const CastGroups groups(all, structure, compact);
  std::vector<Volume> made;
  std::vector<std::pair<int, Volume>> sectors;
  std::vector<FlatPlates> plates;

  // Sorts one face into plates, a sector or a volume of its own. Sectors and plates are only
  // collected here and become volumes after the loop over the panels.
  const auto add_face = [&](const ArmorPanel& panel, std::span<const Vec3> face, double depth) {
    Volume points(face.begin(), face.end());
    if (panel.back.empty()) {
      if (!collect(plates, face, panel.normal, depth)) made.push_back(prism(points, panel.normal * depth));
      return;
    }
    points.insert(points.end(), panel.back.begin(), panel.back.end());
    const int group = groups.sector(panel.group);
    if (group < 0) {
      made.push_back(std::move(points));
      return;
    }
    auto sector = std::ranges::find(sectors, group, &std::pair<int, Volume>::first);
    if (sector == sectors.end()) sector = sectors.insert(sector, {group, {}});
    sector->second.insert(sector->second.end(), points.begin(), points.end());
  };
  for (const ArmorPanel& panel : panels) {
    const double depth = Armor::piece_mm(structure, panel) / 1000;
    // A list of triangles is cut into threes, so 9 points give 3 faces; otherwise the panel is one
    // face and the loop runs once. The test for 3 corners also keeps a panel without points from
    // looping forever with a step of 0.
    const std::size_t corners = panel.triangles ? 3 : panel.points.size();
    for (std::size_t i = 0; corners >= 3 && i + corners <= panel.points.size(); i += corners)
      add_face(panel, std::span(panel.points).subspan(i, corners), depth);
  }

  for (auto& [group, points] : sectors) made.push_back(std::move(points));
  for (const FlatPlates& plane : plates) {
    for (const FlatPatch& patch : plane.patches) {
      std::vector<Vec3> face;
      // Back from flat coordinates, with the axes of the first plate found in this plane, which
      // the outlines were measured in.
      for (const Vec2& at : patch.outline) face.push_back(plane.point + plane.u * at.x + plane.v * at.y);
      made.push_back(prism(std::move(face), plane.normal * plane.depth));
    }
  }
  return made;
}

// ---- Composite modules

namespace {

struct CellPatch {
  Volume points;
  Polygon outline;  // seen along the module's normal
  Box bounds;
};

// A common corner is not enough: two points apart in the plane have to coincide.
bool share_edge(const Volume& cell, const Volume& patch) {
  std::optional<Vec2> before;
  for (const Vec3& point : cell) {
    const auto same = [&](const Vec3& other) { return distance(point, other) <= CONTACT_JOIN; };
    if (std::ranges::none_of(patch, same)) continue;
    // Only x and y count, so a front corner and the back corner behind it are one place. Cells
    // that touch just along such a line do not share an edge.
    if (before && distance(*before, Vec2(point)) > CONTACT_JOIN) return true;
    before = Vec2(point);
  }
  return false;
}

// Cheap tests come first, and the cell is changed only after the last one has passed, as
// merge_in() requires.
bool join_cells(CellPatch& cell, const CellPatch& patch) {
  if (!patch.bounds.touches(cell.bounds.grown(CONTACT_JOIN))) return false;
  if (!share_edge(cell.points, patch.points)) return false;
  Polygon joined = convex_union(cell.outline, patch.outline);
  if (joined.empty()) return false;
  cell.outline = std::move(joined);
  cell.points.insert(cell.points.end(), patch.points.begin(), patch.points.end());
  cell.bounds.add(patch.bounds);
  return true;
}

std::vector<Volume> contact_patches(std::span<const Volume> cells) {
  std::map<std::array<int, 3>, std::vector<CellPatch>> tiles;
  for (const Volume& points : cells) {
    CellPatch cell{points, {}, Box::of(points)};
    for (const Vec3& point : points) cell.outline.emplace_back(point.x, point.y);
    cell.outline = convex_hull(cell.outline);
    const Vec3 at = cell.bounds.center() / CONTACT_PATCH;
    // Rounds down rather than towards zero, so that centres on both sides of 0 fall into different
    // tiles: (0.5, −0.1, 0.1) lies in tile (1, −1, 0). Cells are joined only within a tile, which
    // keeps the patches small.
    const std::array tile{int(std::floor(at.x)), int(std::floor(at.y)), int(std::floor(at.z))};
    merge_in(tiles[tile], std::move(cell), join_cells);
  }
  std::vector<Volume> made;
  for (auto& [tile, patches] : tiles)
    for (CellPatch& patch : patches) made.push_back(std::move(patch.points));
  return made;
}

}  // namespace

Shared<std::vector<Volume>> composite_volumes(const Composite::Run& run, bool compact) {
  // One slot for each value of compact. The result is kept even though the run is const, and a
  // later change of its convexes would not show in it.
  auto& known = run.collision[compact];
  if (!known)
    known = std::make_shared<std::vector<Volume>>(compact ? contact_patches(run.convexes) : run.convexes);
  return known;
}

namespace {

// Points into the list that gathered() owns, so it must not outlive that call.
struct Located {
  Vec3 center;
  const Volume* volume;
};

// Halves them across their longest way until there are so many groups.
void gather(std::span<Located> group, std::size_t most, std::vector<Volume>& made) {
  if (most > 1 && group.size() > 1) {
    Box box;
    for (const Located& one : group) box.add(one.center);
    const Vec3 way = box.size();
    const int axis = way.x >= std::max(way.y, way.z) ? 0 : way.y >= way.z ? 1 : 2;
    // Stable, so that volumes with equal centres keep their order and the same input gives the
    // same groups.
    std::ranges::stable_sort(group, {}, [&](const Located& one) { return one.center[axis]; });
    const std::size_t half = group.size() / 2;
    gather(group.first(half), most / 2, made);
    return gather(group.subspan(half), most - most / 2, made);
  }
  Volume all;
  for (const Located& one : group) all.insert(all.end(), one.volume->begin(), one.volume->end());
  made.push_back(std::move(all));
}

}  // namespace

std::vector<Volume> gathered(std::vector<Volume> volumes, std::size_t most) {
  if (volumes.size() <= most) return volumes;
  std::vector<Located> located;
  for (const Volume& volume : volumes) located.push_back({Box::of(volume).center(), &volume});
  std::vector<Volume> made;
  gather(located, most, made);
  return made;
}

}  // namespace tess::ArmorCollision
