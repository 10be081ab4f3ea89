// Free structures as armour: their solids, and what rays and boxes find on them.

#include <algorithm>
#include <numeric>

#include "engine/core/cache.hpp"
#include "kernels/armor.hpp"
#include "kernels/closed_solid.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"

namespace tess::Free {

namespace {

constexpr double BESIDE = 0.002;  // m beyond a piece that rays may still meet it

using Skins = std::array<Shared<ArmorSolid>, 2>;  // by ArmorSide

// The normals of cast faces, blended at every vertex that they share.
std::vector<Vec3> smooth_normals(const Mesh& mesh) {
  // Each cast face adds its unit normal whatever its size. A vertex between faces toward (1, 0, 0)
  // and (0, 1, 0) ends near (0.71, 0.71, 0).
  std::vector<Vec3> normals(mesh.vertices.size(), Vec3(0.0));
  for (const Mesh::Loop& face : mesh.faces) {
    if (!face.cast) continue;
    const Vec3 flat = normal(mesh.polygon(face));
    for (const int vertex : face.indices) normals[vertex] += flat;
  }
  for (Vec3& normal : normals) normal = normalized(normal);
  return normals;
}

// Makes the outer and inner skins in one pass, so that a piece has the same index in both. The
// faces come first: they fill the points, triangles and plate moments from which build() then
// works out the values of the whole solid.
class Builder {
 public:
  explicit Builder(const Dict& structure)
      : structure_(structure),
        open_(structure),
        properties_(structure.dict("engineering").dict("properties")),
        mesh_(mesh(structure)),
        smooth_(smooth_normals(mesh_)) {}

  Skins build() {
    for (std::size_t i = 0; i < mesh_.faces.size(); ++i) add_face(int(i));
    if (!outer_->points.empty()) outer_->bounds = Box::of(outer_->points);
    if (outer_->points.empty()) outer_->bounds = {Vec3(0.0), Vec3(0.0)};
    outer_->planes = bounds_planes(outer_->bounds);
    outer_->moments = Kernels::armor_volume_moments(outer_->triangles);
    outer_->space = std::make_shared<Kernels::ClosedSolid>(outer_->triangles);

    // The inner skin shares the outer one's points, space and bounds; its pieces and moments are
    // its own. A test against its space therefore still measures the outer surface, and the
    // thickness of the plates shows in the pieces alone.
    inner_->points = outer_->points;
    inner_->triangles = outer_->triangles;
    inner_->space = outer_->space;
    inner_->bounds = outer_->bounds;
    inner_->planes = outer_->planes;
    // What the surface encloses less the plates: 10 m³ with 0.8 m³ of steel leaves 9.2 m³. Thick
    // plates on a small body can add up to more than it encloses, hence the floor of zero.
    inner_->moments = {outer_->moments.first - plates_.first,
                       std::max(0.0, outer_->moments.volume - plates_.volume)};
    for (ArmorSolid* skin : {outer_.get(), inner_.get()}) {
      std::vector<int> all(skin->pieces.size());
      std::iota(all.begin(), all.end(), 0);
      // The boxes are grown by the same margin that hit() grants on_polygon(). Otherwise the
      // search would pass over pieces that a ray may still meet just beside their edge.
      skin->places = {all, [&](int piece) { return Box::of(skin->pieces[piece].points).grown(BESIDE); }};
    }
    return {outer_, inner_};
  }

 private:
  // The first source that answers wins: the properties stored under the face's id, then the steel
  // the face carries, then the values of its zone.
  Steel steel_of(const Mesh::Loop& face) const {
    const Value& own = properties_[std::to_string(face.id)];
    if (own.is_array()) return read_steel(own.array());
    if (face.steel) return *face.steel;
    return {Armor::thickness(structure_, face.zone), Armor::material_at(structure_, face.zone),
            Armor::joint_at(structure_, face.zone)};
  }

  void add_face(int index) {
    const Mesh::Loop& face = mesh_.faces[index];
    // A removed face still yields pieces, so the surface stays closed for the volume and the
    // space. hit() and extent_issue() skip them by their port flag.
    const bool removed = face.open || open_.contains(face.id);
    ArmorPanel panel{.face = face.zone,
                     .panel = face.id,
                     .profile = PANEL_PROFILE,
                     .group = face.group,
                     .port = removed,
                     .structural_open = removed,
                     .free = true,
                     .steel = steel_of(face),
                     .lineage = face.lineage,
                     .legacy = face.legacy};
    const std::vector<Vec3> polygon = mesh_.polygon(face);
    for (std::vector<Vec3>& fragment : fragments(polygon)) {
      panel.plane_index = int(outer_->pieces.size());
      panel.normal = normal(fragment);
      // blended() needs exactly three corners. A cast face left whole with more of them is hit
      // with its flat normal, though its back still follows the smooth ones.
      panel.cast = face.cast && fragment.size() == 3;
      const std::vector<Vec3> smooth =
          face.cast ? corner_normals(face, polygon, fragment, panel.normal) : std::vector<Vec3>{};
      if (panel.cast) panel.smooth = smooth;
      add_panel(panel, std::move(fragment), smooth);
    }
  }

  std::vector<Vec3> corner_normals(const Mesh::Loop& face, std::span<const Vec3> polygon,
                                   std::span<const Vec3> fragment, const Vec3& flat) const {
    std::vector<Vec3> normals;
    for (const Vec3& point : fragment) {
      // The exact comparison works because fragments() copies corners unchanged. The position in
      // the polygon also serves as the position in the face's indices.
      const std::size_t corner = std::ranges::find(polygon, point) - polygon.begin();
      const Vec3& smooth = smooth_[face.indices[corner]];
      // A zero normal would leave the back corner on the front, without thickness, so the flat one
      // takes its place.
      normals.push_back(smooth == Vec3(0.0) ? flat : smooth);
    }
    return normals;
  }

  // Each corner of the back lies one thickness behind its front corner, 0.05 m for 50 mm. On cast
  // faces the shared vertex normals make the backs of neighbours of equal thickness meet, where
  // flat normals would leave a gap or an overlap.
  void add_panel(ArmorPanel panel, std::vector<Vec3> points, std::span<const Vec3> smooth) {
    const double depth = panel.steel->mm / 1000;
    std::vector<Vec3> back;
    back.reserve(points.size());
    for (std::size_t i = 0; i < points.size(); ++i)
      back.push_back(points[i] - (smooth.empty() ? panel.normal : smooth[i]) * depth);

    outer_->points.insert(outer_->points.end(), points.begin(), points.end());
    add_fan(outer_->triangles, points);
    const Armor::AreaCenter surface = Armor::area_center(points, false);
    if (surface.area > 1e-8) {
      // The plate counts as a flat slab with its center half a thickness behind the surface: 2 m²
      // at 50 mm make 0.1 m³.
      const double volume = surface.area * depth;
      plates_.first += (surface.center() - panel.normal * (depth / 2)) * volume;
      plates_.volume += volume;
    }

    panel.points = points;
    panel.back = back;
    outer_->pieces.push_back(panel);
    // The outer piece has to be stored before these moves empty both lists. The inner piece swaps
    // front and back but keeps the outward normal, so rays from outside meet either skin alike.
    panel.points = std::move(back);
    panel.back = std::move(points);
    panel.inner = true;
    inner_->pieces.push_back(std::move(panel));
  }

  const Dict structure_;
  const Armor::OpenPanels open_;
  const Dict properties_;
  const Mesh mesh_;
  const std::vector<Vec3> smooth_;  // by vertex
  std::shared_ptr<ArmorSolid> outer_ = made(), inner_ = made();
  Moments plates_;

  static std::shared_ptr<ArmorSolid> made() {
    auto solid = std::make_shared<ArmorSolid>();
    solid->kind = ArmorSolid::Kind::FREE;
    return solid;
  }
};

}  // namespace

Shared<ArmorSolid> solid(const Dict& structure, ArmorSide side) {
  // By hash alone: structures are large, and this is asked for all the time.
  static Cache<std::uint64_t, Skins> known(18);
  // These four entries are the whole key. If the Builder comes to read another part of the
  // structure, it belongs here too, or a change to that part would return the old skins.
  const Array state{structure["engineering"], structure["plating"], structure["armor"],
                    structure["open_panels"]};
  const Skins& skins = known.get(state.hash(), [&] { return Builder(structure).build(); });
  return skins[int(side)];
}

// Eight planes in the order of Hull's eight_planes(). The box has one front and one rear, which
// are repeated so that the indices still match the zones.
std::vector<Plane> bounds_planes(const Box& box) {
  const Plane front{FORWARD, -box.low.z}, rear{BACK, box.high.z};
  return {{UP, box.high.y},
          {-UP, -box.low.y},
          {-RIGHT, -box.low.x},
          {RIGHT, box.high.x},
          front,
          front,
          rear,
          rear};
}

// ---- Rays

std::optional<SkinHit> hit(const ArmorSolid& solid, const Vec3& start, const Vec3& direction) {
  // Pieces seen from behind, or almost along their surface, don't count. The latter would also
  // make the division by facing unstable.
  constexpr double EDGE_ON = -0.001;
  const Vec3 away = solid.bounds.center() - start;
  // Far enough to cross the whole box from any start, counted in lengths of direction: 5 m from
  // the center and a diagonal of 8 m give 13 for a unit vector.
  const double reach = (length(away) + length(solid.bounds.size())) / length(direction);
  const Vec3 end = start + direction * reach;
  const ArmorPanel* met = nullptr;
  double nearest = INF;
  const auto on_the_way = [&](const Box& box) {
    const std::optional<double> entry = box.entry(start, end);
    // A box entered exactly at the nearest hit still passes, so that a tie is settled by the order
    // of the pieces and not by the order of the search.
    return entry && *entry * reach <= nearest;
  };
  solid.places.each(on_the_way, [&](int place) {
    const ArmorPanel& piece = solid.pieces[place];
    const double facing = dot(direction, piece.normal);
    if (piece.port || facing >= EDGE_ON) return;
    // For a roof at height 2 with its normal up and a ray falling from height 5, this is -3 / -1 =
    // 3.
    const double travel = dot(piece.points[0] - start, piece.normal) / facing;
    // Where two pieces meet, the first of them counts.
    if (travel < 0 || travel > nearest || (travel == nearest && &piece > met)) return;
    if (!on_polygon(piece.points, piece.normal, start + direction * travel, BESIDE)) return;
    nearest = travel;
    met = &piece;
  });
  if (!met) return {};
  SkinHit found{start + direction * nearest, met->normal, met->panel, met->face};
  // The flat normal stays in the hit; the blended one is added beside it.
  if (met->cast) found.smooth = normalized(blended(met->points, met->smooth, found.point));
  return found;
}

namespace {

constexpr double CLEAR = 1;  // m outside the bounds, where vertical rays begin

}  // namespace

// Comes from below, because floor pieces face down on both skins. On the inner skin the point
// found is the top of the floor plate.
std::optional<SkinHit> floor_at(const ArmorSolid& solid, const Vec3& position) {
  return hit(solid, {position.x, solid.bounds.low.y - CLEAR, position.z}, UP);
}

std::optional<SkinHit> roof_at(const ArmorSolid& solid, const Vec3& position) {
  return hit(solid, {position.x, solid.bounds.high.y + CLEAR, position.z}, -UP);
}

// Twelve points around an ellipse and its middle must all rest on the surface. Each looks back
// along the axis from 0.18 m above and accepts a surface within 0.12 m whose normal leans less
// than about 26 degrees from the axis. A negative longitudinal makes the ellipse a circle.
bool fit_at_plane(const ArmorSolid& solid, const Vec3& position, const Vec3& axis, double radius,
                  double longitudinal, const Basis& facing) {
  constexpr int SAMPLES = 12;
  constexpr double START = 0.18, MAX_GAP = 0.12;  // m
  constexpr double MIN_ALIGNMENT = 0.9;
  const auto rests = [&](const Vec3& sample) {
    const std::optional<SkinHit> below = hit(solid, sample + axis * START, -axis);
    return below && dot(below->normal, axis) >= MIN_ALIGNMENT && distance(below->point, sample) <= MAX_GAP;
  };
  const double length = longitudinal < 0 ? radius : longitudinal;
  for (int i = 0; i < SAMPLES; ++i) {
    const double turn = TAU * i / SAMPLES;
    if (!rests(position + facing * Vec3(radius * std::cos(turn), 0, -length * std::sin(turn)))) return false;
  }
  return rests(position);
}

// ---- Boxes

namespace {

// Corners, middles of edges and faces, and the center: 27 points. Levels at or below the given
// height are left out, so losing the lowest one leaves 18.
std::vector<Vec3> grid(const Box& box, double above) {
  std::vector<Vec3> points;
  points.reserve(27);
  const std::array levels{box.low, box.center(), box.high};
  for (const Vec3& x : levels) {
    for (const Vec3& y : levels) {
      if (y.y <= above) continue;
      for (const Vec3& z : levels) points.emplace_back(x.x, y.y, z.z);
    }
  }
  return points;
}

WallContact contact(int zone, const Vec3& point, double depth) {
  return {.place = std::string(Armor::names(false, zone)), .point = point, .depth = depth, .wall = zone};
}

// The shortest way back in, from any sample toward the middle of the box. A middle that is
// outside itself goes to the wall beside it.
WallContact way_back(const ArmorSolid& solid, std::span<const Vec3> outside, const Vec3& middle) {
  std::optional<WallContact> nearest;
  const auto consider = [&](int zone, const Vec3& point, double depth) {
    if (!nearest || depth < nearest->depth) nearest = contact(zone, point, depth);
  };
  // Exact comparison is enough, as grid() takes its middle point from the same box.center().
  if (std::ranges::find(outside, middle) == outside.end()) {
    for (const Vec3& sample : outside) {
      const double way = distance(sample, middle);
      const std::optional<SkinHit> wall = hit(solid, sample, (middle - sample) / way);
      // A wall met beyond the middle doesn't lie between the sample and the middle, so it says
      // nothing about the way back.
      if (wall && distance(sample, wall->point) <= way)
        consider(wall->zone, sample, distance(sample, wall->point));
    }
  } else {
    for (const ArmorPanel& piece : solid.pieces) {
      const Plane plane = Plane::through(piece.points[0], piece.normal);
      if (!piece.port && on_polygon(piece.points, piece.normal, plane.project(middle)))
        consider(piece.face, middle, std::abs(plane.distance(middle)));
    }
  }
  return nearest.value_or(WallContact{.place = "局部舱壁", .point = outside[0], .depth = 0.06});
}

}  // namespace

// First looks for samples outside the closed surface, then for samples within the plates. The
// second test matters for the inner skin, whose space doesn't know the thickness of the steel.
std::optional<WallContact> extent_issue(const ArmorSolid& solid, const Box& box, bool skip_floor) {
  constexpr double OPEN_FLOOR = 0.005, TOUCH = 0.002, BEHIND = 0.03;  // m
  const std::vector<Vec3> samples = grid(box, skip_floor ? solid.bounds.low.y + OPEN_FLOOR : -INF);
  const std::vector<Vec3> outside = solid.space->outside(samples);
  if (!outside.empty()) return way_back(solid, outside, box.center());

  std::optional<WallContact> deepest;
  // Grown by the thickest plate and the margin behind it, so that the search returns every piece
  // whose limit could apply below.
  const Box around = box.grown(Armor::MAX_MM / 1000 + BEHIND);
  const auto near = [&](const Box& place) { return place.touches(around); };
  solid.places.each(near, [&](int place) {
    const ArmorPanel& piece = solid.pieces[place];
    if (piece.port || (skip_floor && piece.face == Armor::FLOOR)) return;
    const Plane plane = Plane::through(piece.points[0], piece.normal);
    // Deeper than the plate and this margin, a sample belongs to another part of the solid and not
    // to this wall. For 50 mm the limit is 0.08 m.
    const double limit = piece.steel->mm / 1000 + BEHIND;
    // reach is half the box's extent along the normal, so middle plus and minus reach are its
    // farthest and nearest distances from the plane. Boxes that can't touch the plate are dropped
    // before their samples are tried.
    const double middle = plane.distance(box.center()), reach = dot(glm::abs(piece.normal), box.size()) / 2;
    if (middle + reach <= TOUCH || middle - reach > limit) return;
    for (const Vec3& sample : samples) {
      const double depth = plane.distance(sample);
      if (depth <= (deepest ? deepest->depth : TOUCH) || depth > limit) continue;
      if (on_polygon(piece.points, piece.normal, plane.project(sample)))
        deepest = contact(piece.face, sample, depth);
    }
  });
  return deepest;
}

}  // namespace tess::Free
