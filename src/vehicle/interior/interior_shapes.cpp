// Bulkheads and liners as bodies with a mass.

#include "vehicle/interior/interior_layout.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/structure/opening.hpp"

namespace tess::InteriorLayout {

namespace {

constexpr double TOLERANCE = 1e-7;  // m

// Holes are in metres around the board's middle, unlike the stored outline. Round ones follow the
// shorter side and so stay round: on a board of 1.35 by 0.9 m, BH06 gets a radius of 0.297 m.
std::vector<Polygon> openings(const Dict& board) {
  const Vec2 size(board.vec3("size"));
  const double small = std::min(size.x, size.y);
  const std::string kind = board.text("kind");
  if (kind == "BH06") return {ellipse(Vec2(0.33 * small), 20)};
  if (kind == "BH07") {
    const Vec2 half = size * Vec2(0.235, 0.34);
    return {{-half, {half.x, -half.y}, half, {-half.x, half.y}}};
  }
  if (kind != "BH08") return {};
  // The centres lie 0.4 widths apart and the radii add up to 0.3 of the shorter side, so the two
  // holes can't touch.
  const Vec2 radius(0.15 * small);
  return {ellipse(radius, 14, {-0.2 * size.x, 0}), ellipse(radius, 14, {0.2 * size.x, 0})};
}

}  // namespace

// ---- Bulkheads

Polygon outline(const Dict& board) {
  return Hull::decoded(board.array("outline"));
}

// Takes a simple polygon in shares: it must triangulate, have no edge shorter than 0.002 and not
// cross itself.
bool valid_outline(std::span<const Vec2> points) {
  constexpr double SHORTEST = 0.002;
  const std::size_t count = points.size();
  if (triangulate(points).empty()) return false;
  for (std::size_t i = 0; i < count; ++i) {
    const Vec2 &a = points[i], &b = points[(i + 1) % count];
    if (length_squared(b - a) < SHORTEST * SHORTEST) return false;
    // Edge i + 1 shares a corner with edge i and is left out. The first and the last edge meet as
    // well, hence the exception below: with four corners, edge 0 is tested against edge 2 and edge
    // 1 against edge 3.
    for (std::size_t j = i + 2; j < count; ++j) {
      if (i == 0 && j == count - 1) continue;  // neighbours
      if (segments_cross(a, b, points[j], points[(j + 1) % count])) return false;
    }
  }
  return true;
}

// Scales the outline to metres, splits it into triangles, cuts each hole from the pieces and
// splits what is left into triangles again. Area and centre come from that remainder, so openings
// count for neither.
BoardShape board_shape(const Dict& board) {
  const Vec3 size = board.vec3("size");
  BoardShape shape{.outline = outline(board), .holes = openings(board), .depth = size.z};
  for (Vec2& point : shape.outline) point *= Vec2(size);

  std::vector<std::vector<Vec3>> pieces;
  // Two corners are swapped for a clockwise outline, so the way the sheet faces does not depend on
  // the direction in which its corners were stored.
  const bool clockwise = is_clockwise(shape.outline);
  for (const auto& [a, b, c] : triangulate(shape.outline)) {
    const auto corner = [&](int i) { return Vec3(shape.outline[i], 0); };
    pieces.push_back({corner(a), corner(clockwise ? c : b), corner(clockwise ? b : c)});
  }
  for (const Polygon& hole : shape.holes) {
    const std::vector<Edge> edges = edges_of(hole);
    std::vector<std::vector<Vec3>> left;
    // Each hole is cut from what the holes before it left over. The strips are the parts outside
    // the hole; the inside is dropped.
    for (std::vector<Vec3>& piece : pieces) {
      Carved cut = carve(std::move(piece), edges, TOLERANCE);
      std::move(cut.strips.begin(), cut.strips.end(), std::back_inserter(left));
    }
    pieces = std::move(left);
  }

  std::vector<Vec3> triangles;
  for (const std::vector<Vec3>& piece : pieces) add_fan(triangles, piece);
  for (const Vec3& corner : triangles) shape.triangles.emplace_back(corner);
  const Armor::AreaCenter sheet = Armor::area_center(triangles, true);
  shape.area = sheet.area;
  shape.center = Vec2(sheet.center());
  return shape;
}

// ---- Liners

namespace {

// Cloth hangs in folds, so it needs more points than a board.
Patch free_patch(const Dict& liner) {
  // A soft sheet has 8 by 4 cells and thus 192 points, a stiff one a single cell with 6.
  const bool soft = liner.is("kind", "SL01") || liner.is("kind", "SL04") || liner.is("kind", "SL06");
  const int columns = soft ? 8 : 1, rows = soft ? 4 : 1;
  const Vec2 size(liner.vec3("size"));
  Patch patch{.pose = transform(liner)};
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      const auto corner = [&](int x, int y) {
        return Vec2(column + x, row + y) / Vec2(columns, rows) * size;
      };
      for (const Vec2& at :
           {corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 0), corner(1, 1), corner(0, 1)}) {
        // Points lie around the item's origin while uv counts from a corner: on a sheet 1 m wide,
        // x runs from -0.5 to 0.5 and u from 0 to 1.
        patch.triangles.emplace_back(at - size / 2.0, 0);
        patch.uv.push_back(at);
      }
    }
  }
  return patch;
}

Patch wall_patch(const Dict& liner, const Site& site) {
  constexpr double LIFT = 0.016;  // m off the wall
  const Array uv = liner.array("uv");
  const Vec2 size = site.rect.size();
  // On a wall whose rectangle starts at (-1, -0.5) and measures 2 by 1 m, a uv of 0.5, 0.5, 1, 1
  // gives the middle (0, 0) and the half size (1, 0.5).
  const Vec2 middle = site.rect.low + size * Vec2(uv.real(0), uv.real(1));
  const Vec2 half = size * Vec2(uv.real(2), uv.real(3)) / 2.0;
  const double turn = radians(liner.real("twist"));
  const Vec2 across{std::cos(turn), std::sin(turn)}, along{-across.y, across.x};
  // Each edge is a direction and the farthest a point may lie along it. Without twist, a middle at
  // x = 0.2 and a half width of 0.5 give the limits 0.7 and 0.3, so x runs from -0.3 to 0.7.
  const Edge edges[]{{across, dot(across, middle) + half.x},
                     {-across, -dot(across, middle) + half.x},
                     {along, dot(along, middle) + half.y},
                     {-along, -dot(along, middle) + half.y}};

  // The pose moves but does not turn: the points below keep the host's axes and are stored
  // relative to the site's centre.
  Patch patch{.pose = at(site.center), .overhead = site.face == Armor::ROOF};
  for (std::size_t i = 0; i < site.triangles.size(); i += 3) {
    std::vector<Vec3> corners;
    for (std::size_t j = i; j < i + 3; ++j)
      corners.push_back(site.triangles[j] * site.basis);  // in the site's axes
    const std::vector<Vec3> covered = carve(std::move(corners), edges, TOLERANCE).inside;
    const Vec3& inward = site.normals[i / 3];
    std::vector<Vec3> triangles;
    add_fan(triangles, covered);
    for (std::size_t j = 0; j < triangles.size(); j += 3) {
      const Vec3 facing =
          site.basis * cross(triangles[j + 1] - triangles[j], triangles[j + 2] - triangles[j]);
      // The cross product is twice the area, so slivers up to half a square millimetre are left
      // out; their direction would be unreliable.
      if (length_squared(facing) <= 1e-12) continue;
      // Carving in the site's axes may leave either winding, so triangles are turned to face the
      // compartment.
      if (dot(facing, inward) < 0) std::swap(triangles[j + 1], triangles[j + 2]);
      for (std::size_t k = j; k < j + 3; ++k) {
        const Vec2 away = Vec2(triangles[k]) - middle;
        // Goes back from the site's axes to the host's, lifts the cloth off the wall along that
        // triangle's own normal and takes off the centre the pose adds.
        patch.triangles.push_back(site.basis * triangles[k] + inward * LIFT - site.center);
        patch.uv.push_back(Vec2(dot(away, across), dot(away, along)) + half);
      }
    }
  }
  return patch;
}

}  // namespace

// Empty when the named wall is gone, when it is too narrow to have a rectangle, or when next to
// nothing of the cloth lands on it.
std::optional<Patch> lining(const Dict& liner, const Sites& sites) {
  const std::string surface = liner.text("surface");
  Patch patch;
  if (surface.empty()) {
    patch = free_patch(liner);
  } else {
    const auto site = sites.find(surface);
    if (site == sites.end()) return {};
    const Vec2 size = site->second.rect.size();
    if (std::min(size.x, size.y) < 0.001) return {};
    patch = wall_patch(liner, site->second);
  }
  const Armor::AreaCenter cloth = Armor::area_center(patch.triangles, true);
  if (cloth.area < 0.00001) return {};
  patch.area = cloth.area;
  patch.center = cloth.center();
  patch.bounds = Box::of(patch.triangles);
  return patch;
}

// ---- What is installed

std::optional<Fitting> resolve(const DesignContext& context, std::string_view group, const Dict& item) {
  Fitting fitting{.group = group, .part = item};
  if (group == BOARDS) {
    fitting.board = board_shape(item);
    fitting.pose = transform(item);
    fitting.area = fitting.board->area;
    fitting.center = Vec3(fitting.board->center, 0);
    // Openings save weight, since the area is measured after they are cut. A solid BH01 of 1.35 by
    // 0.9 m has 1.215 m² and weighs 4 + 1.215 * (16 + 190 * 0.038), about 32.2 kg.
    fitting.mass = 4 + fitting.area * (16 + 190 * fitting.board->depth);
    return fitting;
  }
  const bool on_wall = !item.text("surface").empty();
  // A free sheet gets an empty map, which spares working out the walls of its host.
  fitting.liner = lining(item, on_wall ? *surfaces(context, int(item.whole("host"))) : Sites());
  if (!fitting.liner) return {};
  fitting.pose = fitting.liner->pose;
  fitting.area = fitting.liner->area;
  fitting.center = fitting.liner->center;
  // Goes by area alone; the stored thickness has no effect. A free sheet of 1 by 0.65 m weighs
  // 2.86 kg.
  fitting.mass = 4.4 * fitting.area;
  return fitting;
}

// Items that don't resolve are skipped, so a position in this list need not match one in the
// design's lists.
Shared<std::vector<Fitting>> installed(const DesignContext& context) {
  struct Notes : Once<Shared<std::vector<Fitting>>> {};
  return context.notes<Notes>().get([&] {
    auto fittings = std::make_shared<std::vector<Fitting>>();
    for (const std::string_view group : {BOARDS, LINERS}) {
      for (const Value& item : items(context.design, group))
        if (std::optional<Fitting> fitting = resolve(context, group, item.dict()))
          fittings->push_back(std::move(*fitting));
    }
    return fittings;
  });
}

}  // namespace tess::InteriorLayout
