// What can be hit of the things on a vehicle's roof and sides, and of its inner walls.

#include "engine/core/text.hpp"
#include "vehicle/damage/damage_model.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/weapons/hatch.hpp"

namespace tess {

namespace {

// A liner is thin, so a hit counts as a short stretch and not as the whole way through its box.
constexpr double LINER = 0.008;    // m that a ray is held up at most
constexpr double BESIDE = 0.001;   // m that it may be beside the box
// Has to stay a multiple of 3, or a triangle would be split between two blocks and never tested.
constexpr std::size_t BLOCK = 36;  // corners of a liner that are looked at together

// The point is inside when it lies on the same side of all three edges. Both windings are
// accepted, and a point on an edge counts as inside.
bool in_triangle(const Vec2& point, const Vec2& a, const Vec2& b, const Vec2& c) {
  const auto side = [&](const Vec2& from, const Vec2& to) {
    return (to.x - from.x) * (point.y - from.y) - (to.y - from.y) * (point.x - from.x);
  };
  const double u = side(a, b), v = side(b, c), w = side(c, a);
  return (u >= 0 && v >= 0 && w >= 0) || (u <= 0 && v <= 0 && w <= 0);
}

// A board lies in x and y. Rays pass through its doors and holes.
auto board_span(const InteriorLayout::BoardShape& board) {
  // The triangles are copied into the lambda, because it is kept in the zone's shape and outlives
  // this call.
  return [triangles = board.triangles](const Vec3& origin, const Vec3& heading, const Span& box) {
    // One point decides: the middle of the stretch through the box is tested against the board's
    // outline. A hit gives back the whole stretch, and a miss an empty Span, which reads as false.
    const Vec3 middle = origin + heading * ((box.near + box.far) / 2);
    for (std::size_t i = 0; i + 2 < triangles.size(); i += 3)
      if (in_triangle(Vec2(middle.x, middle.y), triangles[i], triangles[i + 1], triangles[i + 2])) return box;
    return Span{};
  };
}

// Finds the nearest triangle that the ray meets. Each block of 12 triangles has its own box, so
// blocks that the ray passes by are skipped without testing their triangles.
auto liner_span(const InteriorLayout::Patch& patch) {
  std::vector<Box> blocks;
  for (std::size_t first = 0; first < patch.triangles.size(); first += BLOCK) {
    const auto corners = std::span(patch.triangles).subspan(first);
    blocks.push_back(Box::of(corners.first(std::min(BLOCK, corners.size()))).grown(BESIDE));
  }
  return [triangles = patch.triangles, blocks](const Vec3& origin, const Vec3& heading, const Span& box) {
    // The stretch is widened a little, so that a triangle lying right on a face of the box is not
    // lost to rounding; it never starts behind the origin.
    const double near = std::max(0.0, box.near - BESIDE), far = box.far + BESIDE;
    const Vec3 from = origin + heading * near, to = origin + heading * far;
    double nearest = INF;
    for (std::size_t block = 0; block < blocks.size(); ++block) {
      if (!blocks[block].entry(from, to)) continue;
      const std::size_t end = std::min(triangles.size(), (block + 1) * BLOCK);
      for (std::size_t i = block * BLOCK; i + 2 < end; i += 3) {
        const std::optional<double> hit =
            ray_triangle(origin, heading, triangles[i], triangles[i + 1], triangles[i + 2]);
        if (hit && *hit >= near && *hit <= far) nearest = std::min(nearest, *hit);
      }
    }
    // The stretch ends at the box but keeps at least 0.1 mm, since a Span without length reads as
    // a miss. A hit at 2 m with the box ending at 2.003 gives 2 to 2.003; with the box ending at
    // 1.9995 it gives 2 to 2.0001.
    return nearest < INF ? Span{nearest, std::max(nearest + 0.0001, std::min(nearest + LINER, box.far))}
                         : Span{};
  };
}

}  // namespace

void DamageModel::add_smoke_launchers() {
  for (const auto& [id, launcher] : model_.accessories.smoke_launchers) {
    const std::string base = Smoke::group_name(launcher.part);
    // Only the carrier is set and host stays −1, which makes the launcher a thing out in the open.
    add({.key = {PartKind::SMOKE_MOUNT, id},
         .label = base + "支架",
         .anchor = launcher.root,
         .bounds = launcher.model.bounds,
         .carrier = launcher.host});
    int number = 0;
    for (const SmokeArt::LauncherModel::Tube& tube : launcher.model.tubes) {
      // The key counts tubes from 0, the label from 1.
      add({.key = {PartKind::SMOKE_TUBE, id, number},
           .label = Text::format("%s · 管 %02d", base, number + 1),
           .anchor = tube.axis,
           .bounds = tube.bounds,
           .carrier = launcher.host});
      ++number;
    }
  }
}

void DamageModel::add_interior_fittings() {
  for (const auto& [id, entry] : model_.interior.entries) {
    const bool board = entry.fitting.board.has_value();
    HitZone& zone = add({.key = {board ? PartKind::INTERIOR_BULKHEAD : PartKind::INTERIOR_LINER, id},
                         .label = InteriorLayout::name_of(entry.fitting.part),
                         .anchor = entry.anchor,
                         .bounds = entry.bounds,
                         .host = int(entry.fitting.part.whole("host"))});
    // A fitting without a board must have a liner, as it is read here without a test.
    if (board)
      zone.shape = board_span(*entry.fitting.board);
    else
      zone.shape = liner_span(*entry.fitting.liner);
  }
}

}  // namespace tess
