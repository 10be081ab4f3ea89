// What can be hit of a wheeled chassis.

#include "engine/core/text.hpp"
#include "vehicle/damage/damage_model.hpp"

namespace tess {

namespace {

// The share of a ray inside a circle around the x axis; empty when it misses.
Span in_circle(const Vec3& origin, const Vec3& heading, double radius) {
  // Only y and z matter, as the circle stretches along x without end. The rest solves a quadratic
  // for the two crossings: radius 0.5, origin z = −2 and heading +z give a = 1, b = −2, c = 3.75,
  // so 1.5 to 2.5.
  const Vec2 from{origin.y, origin.z}, way{heading.y, heading.z};
  const double a = dot(way, way), b = dot(from, way), c = dot(from, from) - radius * radius;
  // A ray along the axis never crosses the circle: it is inside for its whole length or not at
  // all.
  if (a < 1e-12) return c <= 0 ? Span{-INF, INF} : Span{};
  const double root = b * b - a * c;
  if (root <= 0) return {};
  return {(-b - std::sqrt(root)) / a, (-b + std::sqrt(root)) / a};
}

// A tyre, or with an inner radius of 0 the hub inside it.
auto ring(double outer, double inner) {
  return [outer, inner](const Vec3& origin, const Vec3& heading, const Span& box) {
    const Span disc = in_circle(origin, heading, outer);
    Span span{std::max(box.near, disc.near), std::min(box.far, disc.far)};
    const Span hole = inner > 0 ? in_circle(origin, heading, inner) : Span{};
    if (!span || !hole || hole.far <= span.near || hole.near >= span.far) return span;
    // A Span holds one stretch, so of a tyre cut in two by the hole only the near part is kept:
    // 1.5 to 2.5 with a hole from 1.7 to 2.3 gives 1.5 to 1.7. A ray that starts in the hole
    // begins at its far edge.
    if (hole.near <= span.near)
      span.near = hole.far;
    else
      span.far = hole.near;
    return span;
  };
}

}  // namespace

void DamageModel::add_road_gear() {
  if (!model_.road_gear) return;
  for (const RoadGear::Station& station : model_.road_gear->stations) {
    const int id = int(station.axle.whole("id")), side = station.side;
    const std::string base = Text::format("轴 %d · %s", id, side == 0 ? "左" : "右");
    const double radius = station.wheel.real("radius"), width = station.wheel.real("width"),
                 hub = station.wheel.real("hub") * radius;
    const auto part = [&](PartKind kind, std::string_view label, Node3D& anchor,
                          const Vec3& size) -> HitZone& {
      return add({.key = {kind, id, side},
                  .label = base + std::string(label),
                  .anchor = &anchor,
                  .bounds = Box::around({}, size)});
    };
    // The tyre reaches slightly into the hub, so no gap is left between them: radius 0.5 and a hub
    // share of 0.6 make a hub of 0.3 m and a tyre from 0.282 m.
    part(PartKind::TIRE, "轮胎", *station.tire, {1.06 * width, 2 * radius, 2 * radius}).shape =
        ring(radius, 0.94 * hub);
    part(PartKind::HUB, "轮毂", *station.spinning[1], {1.07 * width, 2 * hub, 2 * hub}).shape = ring(hub, 0);
    part(PartKind::ROAD_SPRING, "悬挂", *station.spring, {0.22, 0.33, 0.19});
    part(PartKind::ROAD_JOINT, station.axle.flag("drive") ? "传动转向节" : "车轴转向节", *station.joint,
         {0.23, 0.2, 0.23});
  }
}

}  // namespace tess
