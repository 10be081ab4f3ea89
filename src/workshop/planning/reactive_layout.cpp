/*
 * Works out where reactive armour tiles go on the faces of the hull and turrets, and hands them
 * back as new records. context() sorts the faces by host, and area() or from_click() gathers those
 * that one field of tiles may cover. shared_edge() finds where two such areas meet, which can
 * serve as the anchor and seam of a field. plan() lays a grid over each area, casts every cell
 * onto its faces and then mirrors the result. Apart from that, a single tile can be repeated in a
 * line, a chevron tested for collisions and the covered share of each zone measured.
 */
#include "workshop/planning/reactive_layout.hpp"

#include <algorithm>
#include <set>
#include <tuple>

#include "engine/core/polygon.hpp"
#include "vehicle/compiler/clearance.hpp"
#include "vehicle/design/checks.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/planning/snap.hpp"

namespace tess::ReactiveLayout {

namespace {

// ---- Filling

class Filler {
 public:
  Filler(const Dict& design, const Surfaces& surfaces, const FillSettings& settings)
      : context_(design),
        turrets_(design.array("turrets")),
        room_(MAX_PARTS - std::min(MAX_PARTS, design.array("armor").size())),
        surfaces_(surfaces),
        settings_(settings),
        model_(ERA::MODELS[settings.kind]) {}

  // Mirroring waits until all areas are filled, so that `taken_` already knows the tiles on both
  // sides and copies can't double them. The plan is moved out at the end, so a Filler is good for
  // one call.
  FillPlan plan(std::span<const Area> areas) {
    for (const Area& area : areas) fill(area);
    if (settings_.mirror) mirror();
    return std::move(plan_);
  }

 private:
  // A grid in the area's own plane.
  struct Grid {
    Vec2 center{0.0}, stride{0.0};
    std::array<int, 2> count{};
    double top = 0;  // of the area's faces

    Vec2 at(int column, int row) const {
      return center + Vec2(column - (count[0] - 1) / 2.0, row - (count[1] - 1) / 2.0) * stride;
    }
  };

  // Upright box around the rolled tile, so that neighbours in the grid don't touch. A tile of 0.3
  // × 0.2 m rolled by 45° needs (0.3 + 0.2) × 0.707 = 0.354 m both ways.
  Vec2 footprint() const {
    const double turn = std::abs(radians(settings_.roll)), c = std::cos(turn), s = std::sin(turn);
    return {c * model_.size.x + s * model_.size.y, s * model_.size.x + c * model_.size.y};
  }

  Grid grid(const Area& area) const {
    Grid grid{.top = -INF};
    Rect rect;
    for (const MountFrame& face : area.faces) {
      for (const Vec3& corner : ReactiveMounts::vertices(face)) {
        const Vec3 local = corner * area.basis;
        rect.add(Vec2(local));
        grid.top = std::max(grid.top, local.z);
      }
    }
    const Vec2 tile = footprint(), size = rect.size();
    // The asked portion of the area, but room for at least one tile and no more than the area
    // itself. That upper limit also keeps the bounds of the clamp below in order.
    const Vec2 span = glm::min(glm::max(size * settings_.portion, tile), size);
    grid.stride = tile + settings_.gap;
    for (int axis : {0, 1}) {
      // n tiles need only n − 1 gaps, hence the gap added to the span. With 1.02 m, tiles of 0.3
      // and gaps of 0.05, 1.07 / 0.35 gives 3; without it there would be 2.
      const double tiles = std::floor((span[axis] + settings_.gap) / grid.stride[axis]);
      grid.count[axis] = std::max(1, int(tiles));
    }
    grid.center = rect.center();
    if (!area.anchor) return grid;
    const Vec2 anchor(*area.anchor * area.basis);
    grid.center = glm::clamp(anchor, rect.low + span * 0.5, rect.high - span * 0.5);
    if (area.seam) push_off_seam(grid, *area.seam * area.basis, anchor, rect);
    return grid;
  }

  // The field begins at the seam and doesn't reach over it.
  void push_off_seam(Grid& grid, const Vec3& seam, const Vec2& anchor, const Rect& rect) const {
    constexpr double BESIDE = 0.006;  // m
    // The field is pushed across the seam: along x when the seam runs mostly along y, else along
    // y.
    const int axis = std::abs(seam.y) > std::abs(seam.x) ? 0 : 1;
    const double block = footprint()[axis] + (grid.count[axis] - 1) * grid.stride[axis];
    const double pad = block / 2 + BESIDE;
    // A field too wide for the area stays where it is. This also keeps the limits of the clamp
    // below in order.
    if (rect.size()[axis] < 2 * pad) return;
    const double inward = sign(rect.center()[axis] - anchor[axis]);
    // With the anchor at 0, an area from 0 to 3 m and a block of 1 m, `pad` is 0.506, so the field
    // runs from 0.006 to 1.006.
    grid.center[axis] = clamp(anchor[axis] + inward * pad, rect.low[axis] + pad, rect.high[axis] - pad);
  }

  void fill(const Area& area) {
    // Rays start this far above the area's highest point, so none begins beneath a face, and reach
    // deep enough for parts that slope or bend away.
    constexpr double ABOVE = 0.16, DEEPEST = 3.8;  // m
    if (area.empty()) return;
    // `this->` is needed, as the plain name would mean the variable being declared.
    const Grid grid = this->grid(area);
    const Vec3& normal = area.basis[2];
    for (int row = 0; row < grid.count[1]; ++row) {
      for (int column = 0; column < grid.count[0]; ++column) {
        const Vec3 at = area.basis * Vec3(grid.at(column, row), grid.top);
        const std::optional<MountSpot> seat =
            ReactiveMounts::cast(area.faces, at + normal * ABOVE, -normal, DEEPEST, {.normal = normal});
        if (!seat) {
          miss(at, normal);
          continue;
        }
        // The halves are split at the host's own origin and not the vehicle's, so a turret that
        // stands off centre gets its chevron about its own middle. At a roll of 20° tiles left of
        // it get −20°.
        const bool other_half = seat->point.x < seat->frame->host_pose.origin.x;
        const double bank = settings_.chevron && other_half ? -settings_.roll : settings_.roll;
        add(ReactiveMounts::fit(settings_.kind, *seat->frame, seat->point, surfaces_.of(area.host), bank),
            seat->frame);
      }
    }
  }

  void mirror() {
    constexpr double CENTER_LINE = 0.04;  // m
    // A copy of the list, because add() appends to `plan_.parts` while the loop runs.
    const std::vector<Dict> tiles = plan_.parts;
    for (const Dict& tile : tiles) {
      const int host = mount_host(tile), target = WeaponLayout::paired_id(turrets_, host);
      const double x = Plate::pose(tile, *surfaces_.all).origin.x;
      // A tile on the centre line of an unpaired host is its own mirror image. On a paired turret
      // it still needs a copy on the other one.
      if (target == host && std::abs(x) < CENTER_LINE) continue;
      const Dict copy = tile.copy();
      ReactiveMounts::reflect(tile, copy, *surfaces_.all, target);
      add(copy, Plate::frame_for(*surfaces_.all, copy.dict("mount")));
    }
  }

  void add(const Dict& tile, const MountFrame* seat) {
    constexpr double NEAR = 0.02;  // m
    const Vec3 at = tile.vec3("p") / NEAR;
    const auto cell = [](double x) { return int(std::floor(x + 0.5)); };
    // Places are rounded to cells of 2 cm: 0.031 and 0.049 both land in cell 2, and the second
    // tile is dropped. The cell is claimed before the checks below, so a tile refused there isn't
    // counted again when another area offers the same place.
    if (!taken_.emplace(mount_host(tile), cell(at.x), cell(at.y), cell(at.z)).second) return;
    const Transform pose = Plate::pose(tile, *surfaces_.all);
    if (Clearance::over_hatch(context_, mount_host(tile), pose, Vec2(model_.size))) {
      ++plan_.issues["避让舱门"];
      return;
    }
    if (plan_.parts.size() >= room_) {  // a design with more could not be loaded again
      ++plan_.issues["装甲件数量已达上限"];
      return;
    }
    plan_.parts.push_back(tile);
    plan_.mass += model_.mass;
    if (!seat || seat->armor_mm < ERA::MIN_BACKING_MM) ++plan_.thin;
  }

  void miss(const Vec3& point, const Vec3& normal) {
    constexpr std::size_t SHOWN = 160;
    // Every gap is counted, but only the first 160 are kept to be shown.
    ++plan_.issues["板面空缺"];
    if (plan_.missing.size() < SHOWN) plan_.missing.push_back({point, normal});
  }

  const DesignContext context_;
  const Array turrets_;
  // Tiles that the design can still take. The constructor caps the subtracted size at MAX_PARTS,
  // since this unsigned number would otherwise wrap round to a huge one.
  const std::size_t room_;
  const Surfaces& surfaces_;
  const FillSettings& settings_;
  const ERA::Model& model_;
  std::set<std::tuple<int, int, int, int>> taken_;  // host and place
  FillPlan plan_;
};

// ---- Edges

struct Edge {
  Vec3 start{0.0}, way{0.0};  // unit
  double length = 0;
};

std::vector<Edge> edges(const MountFrame& face) {
  const std::vector<Vec3> corners = ReactiveMounts::vertices(face);
  std::vector<Edge> edges;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const Vec3 along = corners[(i + 1) % corners.size()] - corners[i];
    edges.push_back({corners[i], normalized(along), length(along)});
  }
  return edges;
}

// How far apart two faces may be and still share an edge; 0 when they can't.
double largest_gap(const Area& a, const MountFrame& face_a, const Area& b, const MountFrame& face_b) {
  constexpr double JOINT = 0.028, SKIRT = 0.36, PARALLEL = 0.997;
  const auto on_plate = [](const MountFrame& face) {
    return face.carrier_key.starts_with("external_armor:");
  };
  // An external plate stands off the structure behind it. So between a face of an installed part
  // and one that isn't, in the same group, a much wider gap still counts as a joint.
  const bool raised = (on_plate(face_a) || on_plate(face_b)) &&
                      (face_a.support_id > 0) != (face_b.support_id > 0) && a.group == b.group;
  if (raised) return SKIRT;
  // Normals within about 4° of parallel, or of opposite, make no corner to share.
  return std::abs(dot(face_a.basis[2], face_b.basis[2])) > PARALLEL ? 0 : JOINT;
}

// The stretch of `a` that runs beside `b`.
std::optional<SharedEdge> beside(const Edge& a, const Edge& b) {
  constexpr double ALIGNED = 0.88, SHORTEST = 0.055;
  if (std::abs(dot(a.way, b.way)) < ALIGNED) return {};
  const Vec3 end = b.start + b.way * b.length;
  // Both ends of `b` are measured along `a` and put in order, as the edges may run in opposite
  // directions. If `a` is 2 m long and `b` covers 1.5 to 3, they share 1.5 to 2, with the middle
  // at 1.75.
  const double first = dot(b.start - a.start, a.way), second = dot(end - a.start, a.way);
  const double from = std::max(0.0, std::min(first, second)),
               to = std::min(a.length, std::max(first, second));
  if (to - from < SHORTEST) return {};
  const Vec3 middle = a.start + a.way * ((from + to) / 2);
  return SharedEdge{middle, nearest_on_segment(middle, b.start, end), a.start + a.way * from,
                    a.start + a.way * to};
}

// ---- Coverage

int zone_of(int host, int face, int turret) {
  const FaceGroup group = group_of(face);
  const bool side = group == LEFT_SIDE || group == RIGHT_SIDE;
  // Host 0 is the hull, with zones 0 and 1; zones 2 to 4 belong to the chosen turret. −1 leaves a
  // face out of the count, as with the hull's roof and every other turret.
  if (host == 0) return group == FRONT ? 0 : side ? 1 : -1;
  if (host != turret) return -1;
  return group == FRONT ? 2 : side ? 3 : group == ROOF ? 4 : -1;
}

}  // namespace

FaceGroup group_of(int face) {
  constexpr std::array<FaceGroup, 11> GROUPS{ROOF, NO_GROUP, LEFT_SIDE, RIGHT_SIDE, FRONT,     FRONT,
                                             REAR, REAR,     NO_GROUP,  LEFT_SIDE,  RIGHT_SIDE};
  return face >= 0 && face < int(GROUPS.size()) ? GROUPS[face] : NO_GROUP;
}

const MountFrames& Surfaces::of(int host) const {
  static const MountFrames NONE;
  const auto frames = by_host.find(host);
  return frames == by_host.end() ? NONE : frames->second;
}

Surfaces context(Shared<MountFrames> frames) {
  Surfaces surfaces{.all = std::move(frames)};
  // These are copies, so a face has another address here than in `all`. That is why same_faces()
  // compares support, face and patch instead of pointers.
  for (const MountFrame& frame : *surfaces.all) surfaces.by_host[frame.host].push_back(frame);
  return surfaces;
}

// ---- Areas

bool Area::same_faces(const Area& other) const {
  const auto same = [](const MountFrame& a, const MountFrame& b) {
    return a.support_id == b.support_id && a.face == b.face && a.patch == b.patch;
  };
  return host == other.host && std::ranges::equal(faces, other.faces, same);
}

// Without `base` the whole group is taken. With it, only faces on the same support that turn less
// than about 61° away from it.
Area area(std::span<const MountFrame> host_frames, FaceGroup group, const MountFrame* base,
          std::optional<Vec3> anchor) {
  constexpr double CONTINUES = 0.48;
  const bool plate_by_plate = group == FRONT || group == REAR;  // upper and lower ones are filled apart
  Area area{.group = group, .anchor = anchor};
  Vec3 sum{0.0};
  for (const MountFrame& frame : host_frames) {
    if (!frame.present || group_of(frame.face) != group) continue;
    if (base && (frame.support_id != base->support_id || dot(frame.basis[2], base->basis[2]) < CONTINUES ||
                 (plate_by_plate && frame.face != base->face)))
      continue;
    area.faces.push_back(frame);
    // Weighted by size, so that small facets hardly tilt the plane of the grid.
    sum += frame.basis[2] * std::abs(signed_area(frame.polygon));
  }
  // Has to come before the first face is read and the sum is normalised, as neither works for an
  // empty area.
  if (area.empty()) return {};
  area.host = area.faces[0].host;
  area.basis = Hull::face_basis(base ? base->basis[2] : normalized(sum));
  return area;
}

Area from_click(const Surfaces& surfaces, const MountSpot& hit) {
  const FaceGroup group = group_of(hit.frame->face);
  if (group == NO_GROUP) return {};
  return area(surfaces.of(hit.frame->host), group, hit.frame, hit.point);
}

std::optional<SharedEdge> shared_edge(const Area& a, const Area& b) {
  constexpr double SHORTEST = 0.065, FAR = 0.012;  // m; weight of the way from the anchors
  if (a.host != b.host || a.same_faces(b)) return {};
  const auto away = [](const Area& area, const Vec3& at) {
    return area.anchor ? distance(*area.anchor, at) : 0;
  };
  std::optional<SharedEdge> best;
  double least = INF;
  for (const MountFrame& face_a : a.faces) {
    const std::vector<Edge> edges_a = edges(face_a);
    for (const MountFrame& face_b : b.faces) {
      const double largest = largest_gap(a, face_a, b, face_b);
      if (largest == 0) continue;
      const std::vector<Edge> edges_b = edges(face_b);
      for (const Edge& edge_a : edges_a) {
        if (edge_a.length < SHORTEST) continue;
        for (const Edge& edge_b : edges_b) {
          const std::optional<SharedEdge> found = beside(edge_a, edge_b);
          if (!found) continue;
          const double gap = distance(found->a, found->b);
          // The gap counts most, and each metre from the anchors adds 1.2 cm. A gap of 1 cm at 0.5
          // and 0.7 m scores 0.0244 and loses to one of 2 cm at 0.1 and 0.1 m with 0.0224.
          const double score = gap + FAR * (away(a, found->a) + away(b, found->b));
          if (gap >= largest || score >= least) continue;
          least = score;
          best = found;
        }
      }
    }
  }
  return best;
}

// ---- Tiles

FillPlan plan(std::span<const Area> areas, const Dict& design, const Surfaces& surfaces,
              const FillSettings& settings) {
  return Filler(design, surfaces, settings).plan(areas);
}

namespace {

// Whether a free tile has armour beside it, and doesn't hang in the air.
bool is_beside_armor(const Dict& tile, const Transform& pose, std::span<const MountFrame> frames) {
  constexpr double NEAR = 0.25;  // m
  const Vec2 half(tile.real("width") / 2, tile.real("height") / 2);
  // Tries the centre, the corners and the middles of the sides; one of them near armour is enough.
  for (const int x : {-1, 0, 1})
    for (const int y : {-1, 0, 1})
      if (Plate::nearest(frames, pose * Vec3(half * Vec2(x, y), 0), {.farthest = NEAR, .floors = true}))
        return true;
  return false;
}

}  // namespace

std::vector<Dict> repeat_line(const Dict& part, std::span<const MountFrame> frames, int count, double gap,
                              Direction direction, bool mirror, const Array& turrets) {
  constexpr double ABOVE = 0.16, SAME = 0.02;  // m
  const Dict mount = part.dict("mount");
  const Transform source = Plate::pose(part, frames);
  const bool upright = direction == UPWARD || direction == DOWNWARD;
  const double size = part.real(upright ? "height" : "width") + gap;
  const double way = direction == TO_LEFT || direction == DOWNWARD ? -1 : 1;
  const Vec3 step = source.basis[upright ? 1 : 0] * (size * way);
  const MountFrame* seat = Plate::frame_for(frames, mount);
  if (seat && !seat->present) seat = nullptr;

  std::vector<Dict> row;
  std::vector<Vec3> places{source.origin};
  for (int i = 1; i <= count; ++i) {
    Dict copy = part.copy();
    // The copies aren't the mirror twin of the source's partner, so they mustn't carry its link.
    copy.remove("pair");
    const Vec3 target = source.origin + step * double(i);
    std::optional<MountSpot> spot;
    if (seat) {
      const Vec3& normal = seat->basis[2];
      // The target is dropped onto the seat's plane and a ray is cast from 16 cm above to 16 cm
      // below it, on the same host and support only. So the line follows a bend but doesn't jump
      // to another plate.
      const Vec3 foot = Plane{normal, seat->plane_z}.project(target);
      spot = ReactiveMounts::cast(
          frames, foot + normal * ABOVE, -normal, 2 * ABOVE,
          {.normal = normal, .host = seat->host, .support = seat->support_id, .underside = true});
    }
    if (spot) {
      Plate::attach(copy, *spot->frame, spot->point, false, mount.real("gap"));
      // Turns the source by the rotation from its old face to the new one, which keeps its tilt
      // relative to the surface. On the same face the first two factors cancel out.
      set_angles(copy, spot->frame->basis * glm::transpose(seat->basis) * source.basis);
    } else if (const Transform stands{source.basis, target}; seat && !is_beside_armor(part, stands, frames)) {
      // Skips one place and not the rest, so the line can go on beyond a hole.
      continue;
    } else {
      ReactiveMounts::position_free(copy, host_of(mount), stands, int(mount.whole("gun_id")));
    }
    places.push_back(Plate::pose(copy, frames).origin);
    row.push_back(copy);
  }
  if (!mirror) return row;

  const int host = host_of(mount), target = WeaponLayout::paired_id(turrets, host);
  const std::size_t planned = row.size();
  // Runs by index up to the old size, because the copies are appended to the same list.
  for (std::size_t i = 0; i < planned; ++i) {
    const Dict copy = row[i].copy();
    ReactiveMounts::reflect(row[i], copy, frames, target);
    const Vec3 at = Plate::pose(copy, frames).origin;
    const bool there =
        std::ranges::any_of(places, [&](const Vec3& place) { return distance(place, at) < SAME; });
    // On the same host a mirror image within 2 cm of the source or of a planned tile is left out,
    // as in a row across the centre line. On a paired turret it is always added.
    if (target != host || !there) row.push_back(copy);
  }
  return row;
}

bool chevron_overlap(const Dict& part, const Array& installed, std::span<const MountFrame> frames, int moving,
                     int pair) {
  const std::array<Box, 2> wings = ReactiveMounts::chevron_bounds(part, Plate::pose(part, frames));
  const int carrier = int(part.dict("mount").whole("support_id"));
  return std::ranges::any_of(records(installed), [&](const Dict& other) {
    const int id = id_of(other);
    // The plate that carries the chevron touches it anyway, and the part being moved would collide
    // with itself. Parts without an id must not match a carrier of 0.
    if (id > 0 && (id == carrier || id == moving)) return false;
    if ((pair > 0 && other.whole("pair") == pair) || other.dict("composite").flag("inside")) return false;
    const Box box = Snap::armor_box(other, frames);
    return Snap::overlaps(wings[0], box) || Snap::overlaps(wings[1], box);
  });
}

std::array<double, 5> coverage(const Array& parts, std::span<const MountFrame> frames, int turret) {
  constexpr double NO_FACE = 0.0001;  // m²
  std::array<double, 5> whole{}, covered{};
  const auto add = [&](std::array<double, 5>& areas, const MountFrame& frame, double area) {
    if (const int zone = zone_of(frame.host, frame.face, turret); frame.present && zone >= 0)
      areas[zone] += area;
  };
  // Only the structure's own faces make up the whole; installed plates would enlarge it.
  for (const MountFrame& frame : frames)
    if (frame.support_id == 0) add(whole, frame, std::abs(signed_area(frame.polygon)));
  for (const Dict& part : records(parts)) {
    if (!part.has("era")) continue;
    // A tile counts with its full size for the face that it is mounted on, even where tiles
    // overlap, hence the limit of 100 below.
    if (const MountFrame* frame = Plate::frame_for(frames, part.dict("mount")))
      add(covered, *frame, part.real("width") * part.real("height"));
  }
  std::array<double, 5> shares{};
  // Percent of each zone: 0.9 m² of tiles on 3 m² gives 30. −1 marks a zone without faces, to tell
  // it from a bare one.
  for (std::size_t i = 0; i < shares.size(); ++i)
    shares[i] = whole[i] > NO_FACE ? clamp(covered[i] / whole[i] * 100, 0, 100) : -1;
  return shares;
}

}  // namespace tess::ReactiveLayout
