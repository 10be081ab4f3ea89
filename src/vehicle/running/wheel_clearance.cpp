/*
 * Finds the wheels whose sweep enters the hull and cuts room for them. Sample points of a wheel's
 * sweep are counted inside the hull: conflicts reports the counts, and way_out shifts the points
 * outward until none is left. Both ask the hull profile's shells, whereas opening works on a mesh:
 * it gathers arches from the wheels that strike, then cuts them one after another, each into the
 * result of the last.
 */
#include "vehicle/running/wheel_clearance.hpp"

#include <algorithm>

#include "kernels/closed_solid.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/structure/structure_operations.hpp"

namespace tess::WheelClearance {

namespace {

// Takes the points by value because it drops those beyond the bounds first; only the rest go to
// the solid, and those it reports outside are subtracted.
int count_inside(const Kernels::ClosedSolid& solid, const Box& bounds, std::vector<Vec3> points) {
  std::erase_if(points, [&](const Vec3& point) { return !bounds.contains(point); });
  return int(points.size() - solid.outside(points).size());
}

// Needs at least one shell, since the first one's kind decides: a free-form hull is tested as one
// solid, others plate by plate. A point within several plates counts once.
int count_contacts(const ArmorSolids& shells, const std::vector<Vec3>& points) {
  constexpr double SKIN = -0.003;  // m; a wheel may graze the plates
  if (shells[0]->kind == ArmorSolid::Kind::FREE)
    return count_inside(*shells[0]->space, shells[0]->bounds, points);
  return int(std::ranges::count_if(points, [&](const Vec3& point) {
    return std::ranges::any_of(shells, [&](const auto& shell) { return inside(shell->planes, point, SKIN); });
  }));
}

// The room that a wheel needs from the hull, open to the side and downward. Nothing
// when it would be too narrow to cut.
std::optional<Box> arch_room(const Box& sweep, int side, const Box& hull, bool slot) {
  // The middle strip stays out of both sides' rooms, which leaves at least 0.26 m between them.
  constexpr double MIDDLE = 0.13, MIN_WIDTH = 0.075;  // m
  // On the right side of the vehicle; the left one is its mirror image.
  const double in = side > 0 ? sweep.low.x : -sweep.high.x, out = side > 0 ? sweep.high.x : -sweep.low.x;
  const double edge = side > 0 ? hull.high.x : -hull.low.x;
  // With a sweep from 1.2 to 1.6 and a hull edge at 1.5, the room runs from 1.158 to 1.665. Its
  // outer face always lies beyond the hull's edge, which keeps the arch open to the side.
  const double inner = std::max(MIDDLE, in - 0.042), outer = std::max(out + 0.065, edge + 0.085);
  if (outer - inner < MIN_WIDTH) return {};

  // A sweep 1 m long gets a room of 1.05 m as a slot and 1.19 m otherwise.
  const double middle = sweep.center().z, half = sweep.size().z / 2 * (slot ? 1.05 : 1.19);
  // Reaching below the hull's underside keeps the arch open downward.
  const double bottom = std::min(sweep.low.y, hull.low.y - 0.045), top = sweep.high.y + 0.055;
  return Box{{side > 0 ? inner : -outer, bottom, middle - half},
             {side > 0 ? outer : -inner, top, middle + half}};
}

// An arch over some wheels.
struct Arch {
  Box room;
  std::vector<Vec3> sweep;  // of the wheels
};

Box grown_arch(Box room, double scale) {
  const double half = room.size().z / 2 * scale, middle = room.center().z;
  room.low.z = middle - half;
  room.high.z = middle + half;
  room.high.y = room.low.y + room.size().y * scale;
  return room;
}

// Cuts an arch. A round one may have to grow until it reaches the hull, and until the corners
// of a steered wheel go through.
StructureOperations::Edit cut_arch(const Free::Mesh& mesh, const Arch& arch, const Box& hull, int side,
                                   int style, double arc) {
  constexpr double LARGEST = 1.6, STEP = 0.06;
  // Each try cuts the mesh as it was given, so growing replaces the smaller arch instead of adding
  // to it.
  const auto cut = [&](double scale) {
    return StructureOperations::wheel_clearance(mesh, grown_arch(arch.room, scale), side, style, arc);
  };
  const auto is_struck = [&](const Free::Mesh& left) {
    return count_inside(Kernels::ClosedSolid(StructureOperations::triangles(left)), hull, arch.sweep) > 0;
  };
  StructureOperations::Edit best = cut(1);
  // Goes on while no cut has worked or the sweep still hits what is left. A larger cut that fails
  // after one has worked ends the search and the last good one is kept, even if still struck; if
  // none works, the empty edit is returned.
  for (double scale = 1 + STEP; scale < LARGEST && (!best || is_struck(best.mesh)); scale += STEP) {
    StructureOperations::Edit larger = cut(scale);
    if (larger)
      best = std::move(larger);
    else if (best)
      break;
  }
  return best;
}

}  // namespace

std::map<std::pair<int, int>, int> conflicts(const DesignContext& context) {
  std::map<std::pair<int, int>, int> found;
  if (!RoadLayout::active(context.design)) return found;
  const Shared<Hull::Profile> hull = Hull::profile(context);
  for (const Dict& axle : records(context.design.dict("road"), "axles")) {
    for (const int side : {0, 1}) {
      // Wheels that miss the hull get no entry, so an empty map means no conflicts.
      const int contacts = count_contacts(hull->shells, RoadLayout::sweep_points(axle, side));
      if (contacts > 0) found[{int(axle.whole("id")), side}] = contacts;
    }
  }
  return found;
}

std::optional<double> way_out(const DesignContext& context, const Dict& axle, int side, double most) {
  constexpr double STEP = 0.01;  // m
  const Shared<Hull::Profile> hull = Hull::profile(context);
  const std::vector<Vec3> sweep = RoadLayout::sweep_points(axle, side);
  // Tries 0 first, then whole centimetres, each from the unmoved sweep: a wheel that needs 3.2 cm
  // gets 0.04. A negative limit gives nothing without a test.
  for (int steps = 0; steps * STEP <= most; ++steps) {
    std::vector<Vec3> moved = sweep;
    for (Vec3& point : moved) point.x += steps * STEP * (side == 0 ? -1 : 1);
    if (count_contacts(hull->shells, moved) == 0) return steps * STEP;
  }
  return {};
}

Opening opening(const Dict& hull, const Free::Mesh& mesh, const Array& axles, int style, double arc) {
  constexpr int SLOT = 4;
  const Box bounds =
      Free::active(hull)
          ? Free::solid(hull)->bounds
          : Box::around(Vec3(0.0), {hull.real("width"), hull.real("height"), hull.real("length")});
  // Built once from the uncut mesh, so whether a wheel strikes doesn't depend on arches cut for
  // others.
  const Kernels::ClosedSolid solid(StructureOperations::triangles(mesh));
  Opening result{.mesh = mesh};
  for (const int side : {0, 1}) {
    // RoadLayout takes sides as 0 and 1, the cutting functions as −1 and 1.
    const int sign = side == 0 ? -1 : 1;
    std::vector<Arch> arches;
    for (const Dict& axle : records(axles)) {
      const std::vector<Vec3> sweep = RoadLayout::sweep_points(axle, side);
      if (count_inside(solid, bounds, sweep) == 0) continue;
      const std::optional<Box> room = arch_room(RoadLayout::extent(axle, side), sign, bounds, style == SLOT);
      if (!room) {
        ++result.skipped;
        continue;
      }
      // A slot joins all striking wheels of a side in one arch, other styles give each its own:
      // three striking axles make one arch or three.
      if (style != SLOT || arches.empty()) arches.emplace_back();
      arches.back().room.add(*room);
      arches.back().sweep.insert(arches.back().sweep.end(), sweep.begin(), sweep.end());
    }
    for (const Arch& arch : arches) {
      // Cuts add up in the result; a failed one leaves it as it was and counts as skipped.
      StructureOperations::Edit cut = cut_arch(result.mesh, arch, bounds, sign, style, arc);
      if (cut) result.mesh = std::move(cut.mesh);
      ++(cut ? result.created : result.skipped);
    }
  }
  return result;
}

}  // namespace tess::WheelClearance
