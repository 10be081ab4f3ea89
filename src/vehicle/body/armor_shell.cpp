/*
 * Turns a straight line into the sorted list of armour layers that it crosses, and keeps the
 * damage that later lines will meet. Faces and tiles are added first, then index() notes where
 * they stand, so that path() need not try each one. path() carries the line into the space of
 * every host or anchor, crosses plain faces, layered cells and tiles there, sorts the layers by
 * distance and merges doubles at seams. mark() records holes and wear in `breaches` under a
 * layer's key, and the next path() reads them back as the fraction of armour left.
 */
#include "vehicle/body/armor_shell.hpp"

#include <numeric>

#include "kernels/armor.hpp"
#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/interior/armor_openings.hpp"
#include "vehicle/structure/armor.hpp"

namespace tess {

// The same line in the world and in the space of what carries a face.
struct ArmorShell::Line {
  Vec3 world_origin, world_direction;
  Transform frame;
  Vec3 origin, direction;

  // Distances found in the local space are used unchanged along the world line, so a point at 3
  // along one must be the same point at 3 along the other.
  Line(const Vec3& from, const Vec3& along, const Transform& space)
      : world_origin(from), world_direction(along), frame(space) {
    const Transform back = space.inverse();
    origin = back * from;
    direction = back.direction(along);
  }
  bool meets(const Box& box, double reach) const {
    return box.entry(origin, origin + direction * reach).has_value();
  }
};

// The same line in one space after another: what hangs on one node mostly comes in a row.
class ArmorShell::Follower {
 public:
  // Keeps references to both vectors, so they must outlive the follower.
  Follower(const Vec3& origin, const Vec3& direction) : origin_(origin), direction_(direction) {}
  const Line& line_in(const Node3D& space) {
    // The line is rebuilt in place when the node differs from the last one, which spares an
    // inverse for each further face on it. A reference returned earlier then shows the new line,
    // so use it before asking for the next.
    if (&space != space_) line_.emplace(origin_, direction_, space.world());
    space_ = &space;
    return *line_;
  }

 private:
  const Vec3 &origin_, &direction_;
  const Node3D* space_ = nullptr;
  std::optional<Line> line_;
};

namespace {

constexpr double NEAREST = 0.0005;                  // m: what is closer was left behind
// A line within about 0.006 degrees of a face's plane counts as running along it and does not
// cross it.
constexpr double GRAZING = 0.0001;                  // cosine
constexpr double JOINT_REACH = 0.12, SEAM = 0.002;  // m
constexpr double DEAD_PANEL = 0.05;                 // health

// "车体 左上侧板", "车体顶板", "炮塔正面": most names say what they belong to.
std::string plate_name(int host, int face) {
  const std::string name(Armor::names(host != 0, face));
  const bool flat = face == Armor::ROOF || face == Armor::FLOOR || face == Armor::STEP_UNDERSIDE;
  return host != 0 || flat ? name : "车体 " + name;
}

// One of two shell layers at a seam is only there because the faces meet.
void merge_seams(std::vector<PathLayer>& layers, const Vec3& direction) {
  // Needs layers sorted by distance, as only neighbours are compared. Going backwards keeps the
  // indices still to come valid after an erase, and the survivor is compared again with the layer
  // before it, so three faces meeting at one corner can shrink to one.
  for (std::size_t i = layers.size(); i-- > 1;) {
    const PathLayer &near = layers[i - 1], &far = layers[i];
    if (!near.structure || !far.structure || near.host != far.host || near.entering != far.entering ||
        far.distance - near.distance >= SEAM)
      continue;
    bool drop_near = false;
    // Between an opening and a solid face the solid one stays, so that a seam beside a hole still
    // stops a round. Otherwise the face met more squarely stays: with cosines 0.5 near and 0.9
    // far, the near one goes.
    if (near.opening != far.opening)
      drop_near = near.opening;
    else
      drop_near = std::abs(dot(direction, near.normal)) < std::abs(dot(direction, far.normal));
    layers.erase(layers.begin() + std::ptrdiff_t(drop_near ? i - 1 : i));
  }
}

}  // namespace

// ---- Taking stock

int ArmorShell::add(ArmorSurface surface) {
  // Remembers that there was an anchor even after its node is gone. path() then skips the face
  // instead of taking its points for host space.
  surface.anchored = bool(surface.anchor);
  surfaces_.push_back(std::move(surface));
  // A new face is not in the index yet, so path() tries all faces until index() has run again.
  indexed_ = false;
  return int(surfaces_.size()) - 1;
}

void ArmorShell::add_tile(ReactiveTile tile) {
  indexed_ = false;
  tile_places_[tile.key] = int(tiles_.size());
  tiles_.push_back(std::move(tile));
}

// The pointer leads into the vector of tiles, so it is good only until the next add_tile().
ReactiveTile* ArmorShell::tile(const PartKey& key) {
  const auto place = tile_places_.find(key);
  return place == tile_places_.end() ? nullptr : &tiles_[place->second];
}

void ArmorShell::add_structure() {
  const DesignContext& context = body_.context();
  for (const int host : context.hosts()) {
    const Dict structure = context.structure(host);
    const Armor::OpenPanels open(structure);
    for (const ArmorPanel& panel : opened_armor(context, host, true)->panels) {
      ArmorSurface face{.points = panel.points, .triangles = panel.triangles, .normal = panel.normal};
      face.host = host;
      face.thickness = Armor::piece_mm(structure, panel);
      face.material = Armor::piece_material(structure, panel);
      face.joint = Armor::piece_joint(structure, panel);
      face.structure = true;
      face.zone = panel.face;
      // Pieces with the same panel number share a key, such as "shell:0:7", and with it their
      // wear.
      face.key = "shell:" + std::to_string(host) + ":" + std::to_string(panel.panel);
      // Removed pieces are added too: path() reports them as openings, which tells a hole in the
      // shell from no shell at all.
      face.removed = panel.port || open.contains(panel.panel);
      face.label = plate_name(host, panel.face);
      // Castings and triangulated pieces get no outline, so a hit on them is not counted as near a
      // joint.
      if (!panel.triangles && !panel.cast) face.outline = panel.points;
      // The extra millimetre gives the box of a flat plate some depth, so that rounding does not
      // make a line miss it.
      face.bounds = Box::of(panel.points).grown(0.001);
      add(std::move(face));
    }
  }
}

void ArmorShell::index() {
  // Modules stand still on their host; panels swing and bend a little. All else with an anchor moves.
  const auto place_of = [&](const ArmorSurface& face) {
    constexpr double LEANS = 0.2;  // rad, more than a panel ever does
    if (!face.anchored) return face.bounds;
    // These have no lasting place on the host, so they go in with an empty box instead of one that
    // would soon be wrong.
    if (!face.anchor || (!face.composite && !face.health)) return Box();
    const Transform stands = face.anchor->relative_to(body_.outside(face.host));
    // The margin is the arc that the box's diagonal sweeps at that angle: a panel with a diagonal
    // of 2 m gets 0.4 m on each side.
    return transformed(face.bounds, stands).grown(face.composite ? 0 : LEANS * length(face.bounds.size()));
  };
  std::vector<ShellIndex::Surface> boxes, tiles;
  // One box for each face, in the same order, because the index answers with positions that path()
  // uses as face numbers.
  for (const ArmorSurface& face : surfaces_) boxes.push_back({face.host, place_of(face)});
  for (const ReactiveTile& tile : tiles_) tiles.push_back({tile.host, tile.on_gun ? Box() : tile.bounds});
  index_ = ShellIndex::of(boxes);
  tile_index_ = ShellIndex::of(tiles);
  indexed_ = true;
}

// ---- Following a line

std::vector<PathLayer> ArmorShell::path(const Vec3& origin, const Vec3& direction, double reach,
                                        bool screening) const {
  std::map<int, Line> lines;
  std::map<int, ShellIndex::Ray> rays;
  lines.emplace(0, Line(origin, direction, body_.world()));
  // A thrown turret gets no line, and without one its faces and tiles are skipped below.
  for (const TurretFrame& turret : body_.turrets())
    if (!turret.thrown) lines.emplace(turret.id, Line(origin, direction, turret.exterior->world()));
  for (const auto& [host, line] : lines) rays[host] = {line.origin, line.direction};
  const auto near = [&](const ShellIndex& index, std::size_t count) {
    if (indexed_) return index.candidates(rays, reach);
    std::vector<int> all(count);
    std::iota(all.begin(), all.end(), 0);
    return all;
  };

  std::vector<PathLayer> layers;
  Follower spaces(origin, direction);
  for (const int id : near(index_, surfaces_.size())) {
    const ArmorSurface& face = surfaces_[std::size_t(id)];
    const auto host = lines.find(face.host);
    // A face without health counts as whole, while a panel at exactly 0.05 is already gone.
    if (host == lines.end() || face.separated || face.health.value_or(1) <= DEAD_PANEL) continue;
    if (face.anchored && !face.anchor) continue;
    const Line& line = face.anchored ? spaces.line_in(*face.anchor) : host->second;
    if (!face.bounds.empty() && !line.meets(face.bounds, reach)) continue;
    if (face.cells.empty())
      cross_face(face, id, line, reach, screening, layers);
    else
      cross_cells(face, id, line, reach, layers);
  }
  for (const int id : near(tile_index_, tiles_.size())) {
    const ReactiveTile& tile = tiles_[std::size_t(id)];
    if (lines.contains(tile.host) && tile.parent)
      cross_tile(tile, spaces.line_in(*tile.parent), reach, layers);
  }
  // Equal distances keep the order of the faces, so that a battle can be repeated.
  std::ranges::stable_sort(layers, {}, &PathLayer::distance);
  // Has to follow the sorting, since it looks at neighbours only.
  merge_seams(layers, direction);
  return layers;
}

std::optional<PathLayer> ArmorShell::muzzle_tile(const Vec3& origin, const Vec3& direction,
                                                 double reach) const {
  std::vector<PathLayer> layers;
  Follower spaces(origin, direction);
  // Tries the tiles without the index and ignores walls, so a tile behind a plate is found as
  // well. Of two at the same distance the one added first wins.
  for (const ReactiveTile& tile : tiles_) {
    const TurretFrame* turret = body_.turret(tile.host);
    if (tile.parent && !(turret && turret->thrown))
      cross_tile(tile, spaces.line_in(*tile.parent), reach, layers);
  }
  if (layers.empty()) return {};
  return *std::ranges::min_element(layers, {}, &PathLayer::distance);
}

std::optional<ArmorShell::Backing> ArmorShell::backing(const ReactiveTile& tile, const Vec3& contact) const {
  if (tile.backing.empty() || !tile.parent) return {};
  const Vec3 inward = -normalized(tile.parent->world().basis * tile.seat_normal);
  // Starts 25 mm outside the contact, because a wall right at the start of the line would be
  // dropped as left behind.
  const Vec3 origin = contact - inward * 0.025;
  const bool shell = tile.backing.starts_with("shell:");
  for (const PathLayer& layer : path(origin, inward, 0.62)) {
    if (layer.opening || layer.tile) continue;
    // On the shell any outer face of the same host will do, so a tile across a seam finds the
    // neighbouring plate too. Elsewhere the key or the written name of the part must match
    // exactly.
    const bool carries =
        shell ? layer.structure && layer.entering && layer.host == tile.host
              : layer.armor_key == tile.backing || (layer.fitting && written(*layer.fitting) == tile.backing);
    if (!carries) continue;
    // Layered armour knows where the line leaves it. For a plain wall the thickness is stretched
    // by the slant, at most four times: 50 mm met squarely at 0.03 m ends at 0.08 m, and the point
    // behind lies 8 mm further on.
    const double way =
        layer.exit_distance > 0
            ? layer.exit_distance
            : layer.distance + tile.backing_mm * 0.001 / std::max(0.25, -dot(inward, layer.normal));
    return Backing{layer, origin + inward * (way + 0.008), inward};
  }
  return {};
}

double ArmorMark::radius() const {
  // A caliber of 100 mm gives 0.058 m when it penetrates and 0.041 m when it does not. The upper
  // limit is reached at 250 mm for penetrations; an exit is 13 % wider, up to 0.157 m.
  const double size = clamp(caliber * (penetrated ? 0.00058 : 0.00041), 0.006, 0.145);
  return exit ? std::min(0.157, size * 1.13) : size;
}

double ArmorMark::opening(const PathLayer& layer) const {
  using Arms::TerminalFamily;
  // `wear` is tested for being set, not for its value, so even a wear of 0 makes no hole.
  if (!penetrated || !layer.structure || wear) return 0;
  const double share = scar == TerminalFamily::JET ? 0.56 : scar == TerminalFamily::DART ? 0.7 : 0.82;
  return radius() * share;
}

void ArmorShell::mark(const PathLayer& layer, const ArmorMark& mark) {
  if (mark.penetrated) {
    // Leaves before the signal as well, so listeners hear nothing of this hit.
    if (layer.fraction < 0.18) return;  // there is hardly anything left to pierce
    breaches.add(layer.armor_key, {.point = layer.local_point,
                                   .normal = layer.local_normal,
                                   .radius = mark.radius(),
                                   .wear = mark.wear.value_or(1),
                                   .opening = mark.opening(layer)});
  }
  // Sent after the breach is stored, so a listener that asks for the armour sees the new state.
  // Hits that did not penetrate are sent too.
  marked.emit(layer, mark);
}

// Fills in what plain faces and layered cells have in common; distance, world point and thickness
// are left to the caller. `point` and `normal` are in the space that carries the face.
PathLayer ArmorShell::layer_at(int surface, const Vec3& point, const Vec3& normal) const {
  const ArmorSurface& face = surfaces_[surface];
  PathLayer layer;
  layer.surface = surface;
  layer.armor_key = face.key.empty() ? "surface:" + std::to_string(surface) : face.key;
  layer.host = face.host;
  layer.label = face.label;
  layer.structure = face.structure;
  layer.local_point = point;
  layer.local_normal = normal;
  return layer;
}

std::vector<Vec3> ArmorShell::skin_around(const PathLayer& layer, double reach) const {
  // The layer must come from a surface: those of tiles keep the number -1.
  const ArmorSurface& struck = surfaces_[layer.surface];
  const Box near = Box::of(std::array{layer.local_point}).grown(reach);
  std::vector<Vec3> skin;
  const auto add = [&](const Vec3& a, const Vec3& b, const Vec3& c) {
    if (Box::of(std::array{a, b, c}).grown(0.001).touches(near)) skin.insert(skin.end(), {a, b, c});
  };
  for (const ArmorSurface& face : surfaces_) {
    // Faces without a key match only themselves, otherwise all the unnamed ones would count as a
    // single plate. The anchor must agree as well, because the points are compared in its space.
    const bool same = &face == &struck || (!face.key.empty() && face.key == struck.key);
    if (!same || face.removed || face.anchor != struck.anchor) continue;
    if (face.triangles)
      for (std::size_t i = 0; i + 2 < face.points.size(); i += 3)
        add(face.points[i], face.points[i + 1], face.points[i + 2]);
    else
      for (std::size_t i = 2; i < face.points.size(); ++i)
        add(face.points[0], face.points[i - 1], face.points[i]);
  }
  return skin;
}

void ArmorShell::cross_face(const ArmorSurface& face, int id, const Line& line, double reach, bool screening,
                            std::vector<PathLayer>& layers) const {
  // Drops faces seen from behind before any triangle is tried. Anchored faces are judged triangle
  // by triangle below, and the shell may be met from either side.
  if (!face.anchored && !face.structure && dot(line.direction, face.normal) >= -GRAZING) return;
  double nearest = reach;
  Vec3 normal{0.0};
  const std::vector<Vec3>& points = face.points;
  const auto try_triangle = [&](std::size_t a, std::size_t b, std::size_t c) {
    if (face.anchored && dot(line.direction, face.normals[a]) >= -GRAZING) return;
    const std::optional<double> hit =
        ray_triangle(line.origin, line.direction, points[a], points[b], points[c]);
    if (!hit || *hit >= nearest) return;
    nearest = *hit;
    if (face.anchored) {
      normal = face.normals[a];
    } else if (face.triangles) {
      normal = normalized(cross(points[b] - points[a], points[c] - points[a]));
      // The winding of the triangles is not relied on: the normal is turned to the side that the
      // face's own normal points to.
      if (dot(normal, face.normal) < 0) normal = -normal;
    } else {
      normal = face.normal;
    }
  };
  if (face.triangles)
    for (std::size_t i = 0; i + 2 < points.size(); i += 3) try_triangle(i, i + 1, i + 2);
  else
    for (std::size_t i = 2; i < points.size(); ++i) try_triangle(0, i - 1, i);
  // `nearest` still equals `reach` when nothing was hit.
  if (nearest >= reach || nearest <= NEAREST) return;
  const double facing = dot(line.direction, normal);
  if (std::abs(facing) < GRAZING || (!face.structure && facing >= 0)) return;

  PathLayer layer = layer_at(id, line.origin + line.direction * nearest, normal);
  layer.distance = nearest;
  layer.point = line.world_origin + line.world_direction * nearest;
  // Leaving a shell turns `normal` around, so that it still points against the line, while
  // `surface_normal` stays outward.
  layer.entering = facing < 0;
  layer.surface_normal = line.frame.normal(normal);
  layer.normal = layer.entering ? layer.surface_normal : -layer.surface_normal;
  if (!screening) {
    for (std::size_t i = 0; i < face.outline.size() && !layer.edge; ++i) {
      const Vec3 &a = face.outline[i], &b = face.outline[(i + 1) % face.outline.size()];
      layer.edge = distance(nearest_on_segment(layer.local_point, a, b), layer.local_point) <= JOINT_REACH;
    }
  }
  // Wear at this spot and the health of the whole panel multiply. At health 0.5 the second factor
  // is 0.635, so an unworn 20 mm plate counts as 12.7 mm. Long skirts leave health out here.
  layer.fraction = breaches.protection(layer.armor_key, layer.local_point, normal) *
                   (face.long_skirt ? 1 : lerp(0.27, 1, face.health.value_or(1)));
  layer.original_thickness = face.thickness;
  layer.thickness = face.thickness * layer.fraction;
  layer.material = face.material;
  layer.joint = face.joint;
  layer.optic = face.optic;
  layer.fitting = face.fitting;
  layer.long_skirt = face.long_skirt;
  if (face.structure) {
    const TurretFrame* turret = body_.turret(face.host);
    // A turret's floor is open within the ring, measured from the axis of its own space, so a line
    // can pass there between turret and hull.
    const bool in_ring = turret && face.zone == Armor::FLOOR &&
                         std::hypot(layer.local_point.x, layer.local_point.z) < turret->ring_clearance;
    layer.opening = face.removed || layer.fraction == 0 || in_ring;
  }
  layers.push_back(std::move(layer));
}

void ArmorShell::cross_cells(const ArmorSurface& face, int id, const Line& line, double reach,
                             std::vector<PathLayer>& layers) const {
  for (const Kernels::ArmorStretch& stretch :
       Kernels::trace_armor_cells(face.cells, line.origin, line.direction, reach)) {
    // A line that starts inside a cell still gets a distance just above zero. The chord below uses
    // the unclamped entry.
    const double entry = std::max(0.0006, stretch.entry);
    PathLayer layer = layer_at(id, line.origin + line.direction * entry, stretch.normal);
    layer.distance = entry;
    layer.exit_distance = stretch.exit;
    layer.point = line.frame * layer.local_point;
    layer.normal = layer.surface_normal = line.frame.direction(stretch.normal);
    layer.fraction = breaches.protection(face.key, layer.local_point, stretch.normal);
    const double chord = (stretch.exit - stretch.entry) * 1000;
    if (face.composite) {
      // Only damaged modules have an entry, so a missing one means full health.
      const auto health = composite_health.find(*face.composite);
      layer.fraction *= lerp(0.24, 1, health == composite_health.end() ? 1 : health->second);
      // The chord runs along the line, the thickness along the normal: 200 mm of chord at a cosine
      // of 0.5 is 100 mm thick. At health 0.5 the factor is 0.62, which leaves 62 mm of thickness
      // and 124 mm of path.
      layer.original_thickness = chord * std::abs(dot(line.direction, stretch.normal));
      layer.joint = 2;
      layer.durability = face.durability;
      layer.fitting = face.composite;
    } else {
      layer.original_thickness = face.thickness;
      layer.material = face.material;
      layer.joint = face.joint;
      layer.fitting = face.fitting;
      layer.long_skirt = true;
    }
    layer.thickness = layer.original_thickness * layer.fraction;
    layer.path_mm = chord * layer.fraction;
    layer.rating = face.rating;
    layers.push_back(std::move(layer));
  }
}

void ArmorShell::cross_tile(const ReactiveTile& tile, const Line& outside, double reach,
                            std::vector<PathLayer>& layers) const {
  // The bounds are in the parent's space, so they are tested before the line is carried on into
  // the tile's own.
  if (tile.stage != ReactiveTile::Stage::READY || !outside.meets(tile.bounds, reach)) return;
  const Vec3 &origin = outside.world_origin, &direction = outside.world_direction;
  const Line line(origin, direction, outside.frame * tile.pose);
  const Kernels::PanelHit hit =
      Kernels::trace_external_panel(tile.points, tile.normals, line.origin, line.direction, reach);
  if (hit.index < 0 || hit.distance <= NEAREST) return;
  PathLayer layer;
  layer.distance = hit.distance;
  layer.point = origin + direction * hit.distance;
  layer.normal = line.frame.normal(tile.normals[hit.index]);
  // The tile's z axis, whichever side was struck; `normal` above belongs to the triangle that was
  // met.
  layer.surface_normal = normalized(line.frame.basis[2]);
  layer.host = tile.host;
  layer.label = tile.label;
  layer.tile = tile.key;
  layers.push_back(std::move(layer));
}

}  // namespace tess
