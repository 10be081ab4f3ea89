// Armour panels made from the solids of a hull or turret.

#include <algorithm>

#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess::Hull {

namespace {

constexpr int CAST_PROFILE = 700, LOWER_PANELS = 32;

// In a cutaway the roof is dropped and normals are turned inward, so the remaining walls face a
// viewer in the room. The points keep their order.
ArmorPanels free_panels(const ArmorSolid& solid, bool cutaway) {
  ArmorPanels panels;
  panels.reserve(solid.pieces.size());
  for (const ArmorPanel& piece : solid.pieces) {
    if (cutaway && piece.face == Armor::ROOF) continue;
    panels.push_back(piece);
    if (cutaway) panels.back().normal = -piece.normal;
  }
  return panels;
}

ArmorPanel cast_panel(const ArmorFace& wall) {
  return {.face = wall.zone,
          .panel = wall.zone,
          .profile = CAST_PROFILE,
          .group = wall.group,
          .cast = true,
          .back = wall.back,
          .smooth = wall.smooth};
}

// Segment is 0 for a hull in one piece, 1 for the lower and 2 for the upper part of a stepped one.
// Only 1 changes the zone and the panel number.
ArmorPanel plate_panel(const ArmorSolid& solid, const ArmorFace& wall, int segment) {
  const bool lower = segment == 1;
  return {.face = face_zone(solid.planes, wall.index, lower),
          .panel = panel_id(wall.index, lower),
          .profile = int(solid.planes.size()),
          .segment = segment};
}

}  // namespace

// Roof and floor keep 0 and 1 in either segment, while side wall 2 of the lower one becomes 34.
// Numbers 0 and 1 still occur once per stepped hull, because panel_pieces drops the lower roof and
// the upper floor.
int panel_id(int face, bool lower_segment) {
  return lower_segment && face >= 2 ? LOWER_PANELS + face : face;
}

ArmorPanels panel_pieces(std::span<const Shared<ArmorSolid>> solids, bool cutaway) {
  if (solids.empty()) return {};
  if (solids[0]->kind == ArmorSolid::Kind::FREE) return free_panels(*solids[0], cutaway);

  const bool stepped = solids.size() == 2;
  ArmorPanels panels;
  panels.reserve(solids[0]->faces.size() * solids.size() + 1);
  for (std::size_t i = 0; i < solids.size(); ++i) {
    const ArmorSolid& solid = *solids[i];
    for (const ArmorFace& wall : solid.faces) {
      if (cutaway && wall.index == Armor::ROOF) continue;
      // Solids come lower first, so i = 0 drops the lower roof and i = 1 the upper floor. What
      // overhangs of that floor comes back through ledges.
      if (stepped && wall.index == int(i)) continue;  // the seam
      const bool cast = solid.kind == ArmorSolid::Kind::CAST;
      ArmorPanel& panel =
          panels.emplace_back(cast ? cast_panel(wall) : plate_panel(solid, wall, stepped ? int(i) + 1 : 0));
      panel.plane_index = wall.index;
      panel.points = wall.points;
      panel.normal = solid.planes[wall.index].normal * (cutaway ? -1.0 : 1.0);
      panel.inner = cast && cutaway;
    }
  }
  if (std::vector<Vec3> step = ledges(solids); !step.empty()) {
    panels.push_back({.face = Armor::STEP_UNDERSIDE,
                      .panel = LEDGE_PANEL,
                      .points = std::move(step),
                      .normal = cutaway ? UP : -UP,
                      .triangles = true});
  }
  return panels;
}

// The upper floor without what stands on the lower segment.
std::vector<Vec3> ledges(std::span<const Shared<ArmorSolid>> solids) {
  constexpr double ON_PLANE = 1e-9;  // m
  const ArmorFace* floor = solids.size() == 2 ? solids[1]->face(Armor::FLOOR) : nullptr;
  if (!floor) return {};
  std::vector<Vec3> triangles, rest = floor->points;
  const std::vector<Plane>& lower = solids[0]->planes;
  // Each lower side wall splits off what lies outside it, and only the remainder goes on to the
  // next wall, so strips do not overlap. An upper floor 3 m wide centred over a lower part 2 m
  // wide gives a strip of 0.5 m on either side. Planes 0 and 1 are level and bound nothing
  // sideways.
  for (std::size_t i = 2; i < lower.size() && rest.size() > 2; ++i) {
    const std::vector<Vec3> strip = clip(rest, lower[i].flipped(), ON_PLANE);
    for (std::size_t j = 2; j < strip.size(); ++j)
      triangles.insert(triangles.end(), {strip[0], strip[j - 1], strip[j]});
    rest = clip(rest, lower[i], ON_PLANE);
  }
  return triangles;
}

ArmorPanel cut_panel(const ArmorPanel& panel, std::vector<Vec3> points, bool hole) {
  ArmorPanel cut = panel;
  cut.port = hole;
  // The first cut of a cast panel keeps its whole outline. Later cuts inherit that copy and blend
  // from it, not from corners that were blended already.
  if (panel.cast && !panel.clipped) {
    cut.clipped = true;
    cut.source_points = panel.points;
    cut.source_back = panel.back;
    cut.source_normals = panel.smooth;
  }
  if (!panel.back.empty()) {
    cut.back.clear();
    cut.smooth.clear();
    for (const Vec3& point : points) {
      if (!panel.cast) {
        // A plate's back is parallel to its front, so one offset, taken at the first corner,
        // serves every new corner.
        cut.back.push_back(point + panel.back[0] - panel.points[0]);
      } else if (cut.source_normals.empty()) {  // roof and floor
        cut.back.push_back(point + UP * (cut.source_back[0].y - cut.source_points[0].y));
      } else {
        cut.back.push_back(Free::blended(cut.source_points, cut.source_back, point));
        // A blend of differing unit vectors is shorter than one, hence the second normalizing.
        cut.smooth.push_back(normalized(Free::blended(cut.source_points, cut.source_normals, point)));
      }
    }
  }
  cut.points = std::move(points);
  return cut;
}

}  // namespace tess::Hull
