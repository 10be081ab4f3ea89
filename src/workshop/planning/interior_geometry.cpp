/*
 * Measures the inside of a vehicle with rays, plane cuts and boxes against the wall triangles that
 * InteriorLayout supplies for each host. Those triangles lie in host space, while module boxes,
 * picking rays and sections lie in vehicle space, so most functions first bring both sides into
 * one frame. For a bulkhead, bounds comes first and its Readout goes into proposal, which takes
 * the free gaps from it; only the cross-section fit casts rays of its own. analyze joins the
 * module boxes, the regions and the installed liners into one set of figures. A wall that no ray
 * meets is reported as INF, and callers compare with exactly that value.
 */
#include "workshop/planning/interior_geometry.hpp"

#include <algorithm>

#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::InteriorGeometry {

namespace {

int host_of_item(const Dict& item) {
  return int(item.whole("host"));
}

// The box is centred on the item's own origin, so anything compared with it must first be brought
// into the item's space.
Box size_box(const Dict& item) {
  return Box::around(Vec3(0.0), item.vec3("size"));
}

// ---- Walls round a bulkhead

// m from the bulkhead's middle to the next wall that faces it.
double wall_distance(const Sites& sites, const Transform& board, const Vec2& way) {
  // A wall counts only when its normal points back against the ray. The small margin below zero
  // also drops walls that run almost parallel to the ray.
  constexpr double FACING = -0.0001;
  const Vec3 direction = board.direction({way, 0});
  double nearest = INF;
  for (const auto& [id, site] : sites) {
    for (std::size_t i = 0; i < site.normals.size(); ++i) {
      if (dot(direction, site.normals[i]) >= FACING) continue;
      // Each normal belongs to one triangle, that is to three corners in a row: normal 2 goes with
      // corners 6 to 8.
      const Vec3* corner = &site.triangles[3 * i];
      const std::optional<double> hit =
          ray_triangle(board.origin, direction, corner[0], corner[1], corner[2]);
      if (hit) nearest = std::min(nearest, *hit);
    }
  }
  return nearest;
}

// Fills the cross-section that the bulkhead stands in.
bool fill_section(Dict board, const Sites& sites, const Transform& stands, double inset) {
  // One ray every 15 degrees, counterclockwise from the board's x axis, gives an outline of 24
  // corners.
  constexpr int RAYS = 24;
  constexpr double CLOSE = 0.02, SMALLEST = 0.04;  // m; no smaller one can be stored
  Polygon border;
  for (int i = 0; i < RAYS; ++i) {
    const double angle = i * TAU / RAYS;
    const Vec2 way{std::cos(angle), std::sin(angle)};
    const double wall = wall_distance(sites, stands, way);
    // One open direction is enough to give up, since the outline could not be closed. The second
    // test keeps every corner at least 2 cm from the middle the rays start at.
    if (wall == INF || wall < inset + CLOSE) return false;
    border.push_back(way * (wall - inset));
  }
  // The rays need not start in the middle of the section, so the outline is centred anew and
  // stored as shares of its size. Corners from x = -0.6 to 1.0 give size 1.6 and centre 0.2, and
  // end up at -0.5 and 0.5.
  const Rect rect = Rect::of(border);
  const Vec2 size = rect.size(), center = rect.center();
  if (std::min(size.x, size.y) < SMALLEST) return false;
  for (Vec2& point : border) point = (point - center) / size;
  // Every way to fail lies before the first set, so a refused board keeps its old outline, size
  // and place.
  if (!InteriorLayout::valid_outline(border)) return false;

  Array outline;
  for (const Vec2& point : border) outline.push(numbers(point));
  board.set("outline", outline);
  // Only width and height follow the walls; z, the thickness, is kept.
  board.set("size", numbers(Vec3(size, board.vec3("size").z)));
  // The origin moves by the same offset that was taken from the corners, so the outline stays
  // where the rays found the walls.
  board.set("p", numbers(stands * Vec3(center, 0)));
  return true;
}

// ---- Lined area

// Where a liner lies on its site.
struct Window {
  Vec2 center{0.0}, half{0.0};
  Vec2 across{1, 0};  // its own x axis

  // uv holds centre x, centre y, width and height as shares of the site's rectangle. With low (-1,
  // 0), size (2, 1) and uv (0.5, 0.5, 0.25, 1) the centre is (0, 0.5) and half is (0.25, 0.5).
  Window(const Dict& liner, const Rect& rect) {
    const Array uv = liner.array("uv");
    const double twist = radians(liner.real("twist"));
    center = rect.low + rect.size() * Vec2(uv.real(0), uv.real(1));
    half = rect.size() * Vec2(uv.real(2), uv.real(3)) / 2.0;
    across = {std::cos(twist), std::sin(twist)};
  }
  bool covers(const Vec2& point) const {
    const Vec2 away = point - center;
    // As `across` has length 1, the dot product is the distance along the liner's own x axis and
    // the cross product the distance along its y axis. Points on the edge count as covered.
    return std::abs(dot(away, across)) <= half.x && std::abs(cross(across, away)) <= half.y;
  }
};

// Estimated from points spread over every triangle, so that liners may lie over each other.
double lined_area(const InteriorLayout::Site& site, std::span<const Dict> liners) {
  // Rows of 9, 8, … 1 points make 45 in each triangle. INSIDE keeps them off the edges: in the
  // outermost places the two shares add up to (8 + 0.64) / 9 = 0.96, still below 1.
  constexpr int ROWS = 9, POINTS = ROWS * (ROWS + 1) / 2;
  constexpr double INSIDE = 0.32, NARROW = 0.001;
  const Vec2 size = site.rect.size();
  if (std::min(size.x, size.y) < NARROW) return 0;
  std::vector<Window> windows;
  for (const Dict& liner : liners) windows.emplace_back(liner, site.rect);

  double area = 0;
  for (std::size_t i = 0; i + 2 < site.triangles.size(); i += 3) {
    const Vec3 &a = site.triangles[i], ab = site.triangles[i + 1] - a, ac = site.triangles[i + 2] - a;
    int covered = 0;
    for (int j = 0; j < ROWS; ++j) {
      for (int k = 0; k < ROWS - j; ++k) {
        const Vec3 point = a + ab * ((j + INSIDE) / ROWS) + ac * ((k + INSIDE) / ROWS);
        // With the vector on the left, the product holds its dot products with the basis columns,
        // so `local` is the place along the site's first two axes, the same plane as site.rect.
        const Vec2 local(point * site.basis);
        // A point under several liners still adds one, which is what keeps overlapping liners from
        // being counted twice.
        covered += std::ranges::any_of(windows, [&](const Window& window) { return window.covers(local); });
      }
    }
    // Half the cross product is the triangle's area: 0.9 m² with 15 of 45 points covered adds 0.3.
    // The factors run from left to right in floating point; `covered / POINTS` on its own would be
    // a whole-number division.
    area += length(cross(ab, ac)) / 2 * covered / POINTS;
  }
  return area;
}

Statistics::Region fill_of(const DesignContext& context, const Dict& region,
                           std::span<const ModuleBox> modules) {
  Statistics::Region figures{.name = region.text("name"), .size = region.vec3("size")};
  figures.volume = figures.size.x * figures.size.y * figures.size.z;
  const Box room = size_box(region);
  const Transform to_region = InteriorLayout::placement(context, region).rigid_inverse();
  double filled = 0;
  for (const ModuleBox& module : modules) {
    const Box common = room.intersection(transformed(module.bounds, to_region * module.pose));
    // Equipment that only touches the region shares no volume with it and is not named.
    if (!common.has_volume()) continue;
    const Vec3 size = common.size();
    filled += size.x * size.y * size.z;
    figures.names.push_back(module.name);
  }
  // Modules that overlap each other are each counted in full, hence the cap: two that take 0.6 of
  // the region each give 1.0, not 1.2. A region without volume keeps the share 0.
  if (figures.volume > 0) figures.occupied = std::min(1.0, filled / figures.volume);
  return figures;
}

}  // namespace

HostSites all_sites(const DesignContext& context) {
  HostSites sites;
  for (const int host : context.hosts()) sites[host] = InteriorLayout::surfaces(context, host);
  return sites;
}

// ---- Looking at the walls

std::optional<SurfaceHit> pick_surface(const DesignContext& context, const HostSites& sites,
                                       const Vec3& origin, const Vec3& direction, bool front_only) {
  std::optional<SurfaceHit> best;
  for (const auto& [host, walls] : sites) {
    const Transform to_host = WeaponLayout::host_pose(context, host).rigid_inverse();
    // The ray goes into host space so that the triangles can stay as they are. The transform is
    // rigid, so distances from different hosts can be compared and also hold along the original
    // ray. They are counted in lengths of `direction`, which makes them metres for a unit vector.
    const Vec3 from = to_host * origin, way = to_host.direction(direction);
    for (const auto& [id, site] : *walls) {
      for (std::size_t i = 0; i < site.normals.size(); ++i) {
        if (front_only && dot(way, site.normals[i]) >= 0) continue;
        const Vec3* corner = &site.triangles[3 * i];
        const std::optional<double> hit = ray_triangle(from, way, corner[0], corner[1], corner[2]);
        if (hit && (!best || *hit < best->distance))
          best = SurfaceHit{host, id, origin + direction * *hit, *hit};
      }
    }
  }
  return best;
}

std::vector<Vec3> section_lines(std::span<const Vec3> triangles, int axis, double distance) {
  std::vector<Vec3> lines;
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
    std::array<Vec3, 3> ends;
    int count = 0;
    for (int edge = 0; edge < 3; ++edge) {
      const Vec3 &a = triangles[i + edge], &b = triangles[i + (edge + 1) % 3];
      // A wall that ends in the plane is cut on one side of it only.
      if ((a[axis] < distance) == (b[axis] < distance)) continue;
      // The ends lie on different sides here, so the divisor is never zero. With a at 1, b at 3
      // and the plane at 1.5 the share is 0.25.
      ends[count++] = lerp(a, b, (distance - a[axis]) / (b[axis] - a[axis]));
    }
    // Going round a triangle the side changes twice or not at all, so `ends` can't overflow. Two
    // equal ends mean that the plane only touches a corner, which gives no line.
    if (count == 2 && !about_equal(ends[0], ends[1])) lines.insert(lines.end(), {ends[0], ends[1]});
  }
  return lines;
}

Section section(const DesignContext& context, const HostSites& sites, int axis, double distance) {
  Section cut;
  for (const auto& [host, walls] : sites) {
    const Transform pose = WeaponLayout::host_pose(context, host);
    for (const auto& [id, site] : *walls) {
      // The sites are shared with other users, so the corners are moved to vehicle space in a
      // copy.
      std::vector<Vec3> triangles = site.triangles;
      for (Vec3& point : triangles) point = pose * point;
      const std::vector<Vec3> lines = section_lines(triangles, axis, distance);
      cut.lines.insert(cut.lines.end(), lines.begin(), lines.end());
    }
  }
  // Without any line the bounds stay the zero box from the declaration.
  if (!cut.lines.empty()) cut.bounds = Box::of(cut.lines);
  return cut;
}

// ---- Equipment

std::vector<ModuleBox> module_boxes(const DesignContext& context) {
  std::vector<ModuleBox> boxes;
  for (const Dict& module : records(context.design, "modules")) {
    const Vec3 size = Design::module_size(module, context.design);
    // Modules without extent are left out, so a place in this list need not be the module's index
    // in the design.
    if (std::min({size.x, size.y, size.z}) <= 0) continue;
    const ModuleKind kind = module_kind(module);
    boxes.push_back({Design::part_pose(context, module),
                     is_crew(kind) ? Staffing::local_space(module) : Box::around(Vec3(0.0), size),
                     Design::module_spec(kind).name});
  }
  return boxes;
}

// ---- Bulkheads

Readout bounds(const DesignContext& context, const Dict& board, const Sites& sites,
               std::span<const ModuleBox> modules) {
  Readout readout;
  // `stands` is the board's place in host space, where the walls are; the equipment below is in
  // vehicle space and needs `to_board` instead.
  const Transform stands = InteriorLayout::transform(board);
  const Vec2 size(board.vec3("size"));
  const Polygon outline = InteriorLayout::outline(board);
  for (std::size_t side = 0; side < SIDES.size(); ++side) {
    double reach = -INF;
    // The outline is stored in shares, so it is scaled to metres before its farthest corner
    // towards this side is taken. A wall at 0.9 and a reach of 0.7 leave a gap of 0.2; without a
    // wall the gap stays INF, which proposal looks for.
    for (const Vec2& corner : outline) reach = std::max(reach, dot(corner * size, SIDES[side]));
    readout.stops[side] = wall_distance(sites, stands, SIDES[side]);
    readout.gaps[side] = readout.stops[side] - reach;
  }
  const Box box = size_box(board);
  const Transform to_board = InteriorLayout::placement(context, board).rigid_inverse();
  // The test uses the board's full box, not its outline, so equipment in a cut-off corner is named
  // as well.
  for (const ModuleBox& module : modules)
    if (box.overlaps(transformed(module.bounds, to_board * module.pose)))
      readout.overlap.push_back(module.name);
  return readout;
}

std::optional<Dict> proposal(const Dict& board, const Sites& sites, Fit fit, double inset,
                             const Readout& readout) {
  Dict fitted = board.copy();
  const Transform stands = InteriorLayout::transform(board);
  const std::array<double, 4>& gaps = readout.gaps;
  Vec2 shift{0.0};
  if (fit == Fit::SECTION) {
    if (!fill_section(fitted, sites, stands, inset)) return {};
    return fitted;
  }
  if (fit == Fit::CENTER) {
    if (std::ranges::find(gaps, INF) != gaps.end()) return {};
    // Half the difference evens out opposite gaps: 0.2 on the left and 0.6 on the right move the
    // board 0.2 to the right, leaving 0.4 on both sides. `inset` plays no part here.
    shift = Vec2(gaps[RIGHT_EDGE] - gaps[LEFT_EDGE], gaps[TOP_EDGE] - gaps[BOTTOM_EDGE]) / 2.0;
  } else {
    // LEFT to BOTTOM must stay in the same order as Side: TOP is 3, less 1 for LEFT, which is
    // TOP_EDGE.
    const int side = int(fit) - int(Fit::LEFT);
    if (gaps[side] == INF) return {};
    // A negative gap turns the shift round: at -0.05 with an inset of 0.02 the board moves 0.07
    // back from the wall.
    shift = SIDES[side] * (gaps[side] - inset);
  }
  fitted.set("p", numbers(stands * Vec3(shift, 0)));
  return fitted;
}

// ---- Liners

std::vector<Dict> region_linings(const DesignContext& context, int host, const Sites& sites,
                                 const Dict& region, std::string_view kind) {
  constexpr double SLIVER = 0.003, NARROWEST = 0.03;  // shares of the site
  constexpr double FLAT = 0.001, TOLERANCE = 1e-9;    // m
  const Transform to_region =
      InteriorLayout::placement(context, region).rigid_inverse() * WeaponLayout::host_pose(context, host);
  const Transform to_host = to_region.rigid_inverse();
  const Vec3 half = region.vec3("size") / 2.0;
  // The six faces of the region, with normals pointing out, each half a size from its middle.
  std::vector<Plane> walls;
  for (int axis = 0; axis < 3; ++axis) {
    for (const double side : {1, -1}) {
      Vec3 normal{0.0};
      normal[axis] = side;
      walls.push_back({normal, half[axis]});
    }
  }

  std::vector<Dict> liners;
  for (const auto& [id, site] : sites) {
    const Vec2 whole = site.rect.size();
    // Flat sites are skipped because the window below is divided by both sides of the rectangle.
    if (std::min(whole.x, whole.y) < FLAT) continue;
    Rect window;
    for (std::size_t i = 0; i + 2 < site.triangles.size(); i += 3) {
      std::vector<Vec3> piece;
      for (int corner = 0; corner < 3; ++corner) piece.push_back(to_region * site.triangles[i + corner]);
      // Each face cuts what the last one left. A triangle wholly outside ends as an empty piece
      // and adds nothing to the window.
      for (const Plane& wall : walls) piece = clip(piece, wall, TOLERANCE);
      for (const Vec3& point : piece)
        window.add((Vec2((to_host * point) * site.basis) - site.rect.low) / whole);
    }
    const Vec2 size = window.size(), center = window.center();
    // Windows under 0.3 % of the site in either direction are dropped. Those between that and 3 %
    // are widened round the same centre, so a share of 0.01 is stored as 0.03.
    if (window.empty() || std::min(size.x, size.y) < SLIVER) continue;
    Dict liner = InteriorLayout::liner(kind, host, id);
    liner.set("uv", Array{center.x, center.y, std::max(NARROWEST, size.x), std::max(NARROWEST, size.y)});
    liners.push_back(liner);
  }
  return liners;
}

// ---- Figures

Statistics analyze(const DesignContext& context, const HostSites& sites,
                   std::span<const InteriorLayout::Fitting> installed) {
  Statistics figures;
  const std::vector<ModuleBox> modules = module_boxes(context);
  for (const Dict& region : records(InteriorLayout::items(context.design, InteriorLayout::REGIONS)))
    figures.regions.push_back(fill_of(context, region, modules));

  // Keyed by host and site together, since sites are looked up within their own host.
  std::map<std::pair<int, std::string>, std::vector<Dict>> lined;
  for (const InteriorLayout::Fitting& fitting : installed) {
    if (fitting.group == InteriorLayout::BOARDS) {
      ++figures.boards;
      continue;
    }
    ++figures.liners;
    const std::string surface = fitting.part.text("surface");
    // A liner without a surface adds its whole area. The others are gathered by site first, as
    // overlaps can only be found with all liners of a site at hand.
    if (surface.empty())
      figures.free_area += fitting.area;
    else
      lined[{host_of_item(fitting.part), surface}].push_back(fitting.part);
  }
  for (const auto& [host, walls] : sites) {
    for (const auto& [id, site] : *walls) {
      figures.main_area += site.area;
      if (const auto liners = lined.find({host, id}); liners != lined.end())
        figures.union_area += lined_area(site, liners->second);
    }
  }
  return figures;
}

}  // namespace tess::InteriorGeometry
