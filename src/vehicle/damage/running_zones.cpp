// What can be hit of a running gear, on tracks or on tyres.

#include "engine/core/text.hpp"
#include "vehicle/damage/damage_model.hpp"
#include "vehicle/damage/turned_form.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

// A tyre, or with an inner radius of 0 the hub inside it.
auto ring(double outer, double inner) {
  return [outer, inner](const Vec3& origin, const Vec3& heading, const Span& box) {
    const Span disc = TurnedForm::within(outer, origin, heading);
    Span span{std::max(box.near, disc.near), std::min(box.far, disc.far)};
    const Span hole = inner > 0 ? TurnedForm::within(inner, origin, heading) : Span{};
    // If the hole misses the stretch, nothing is cut away. If it covers the whole stretch, near
    // ends up at or past far, and the Span reads as a miss.
    if (!span || !hole || hole.far <= span.near || hole.near >= span.far) return span;
    if (hole.near <= span.near)
      span.near = hole.far;
    else
      span.far = hole.near;
    return span;
  };
}

// Where a ray meets the belt, piece by piece: it may pass through where the track is broken.
Span meet_belt(const RunningSide& gear, const Vec3& origin, const Vec3& heading, double farthest) {
  // Treats each piece between two belt points as a turned box and keeps the nearest one hit.
  Span nearest;
  const std::vector<Vec2>& points = gear.belt.points;
  // Belt points are flat: their x runs along the vehicle's z, and the sideways place comes from
  // track_x_at.
  const auto place = [&](const Vec2& p) { return Vec3(gear.track_x_at(p.x), p.y, p.x); };
  for (std::size_t i = 1; i < points.size(); ++i) {
    const Vec3 a = place(points[i - 1]), b = place(points[i]);
    const double way = distance(a, b);
    // Points that almost coincide give no direction, and the division below would blow up.
    if (way < 0.0001) continue;
    const Vec3 along = (b - a) / way, across = normalized(slide(RIGHT, along));
    const Transform piece{Basis(across, along, cross(across, along)), (a + b) * 0.5};
    // Pieces are 2 cm longer than the gap between their points, so that neighbours overlap and no
    // ray slips through a joint.
    const std::optional<RegionHit> hit =
        ray_turned_box(origin, heading, {gear.track_width, way + 0.02, gear.track_thickness + 0.05}, piece);
    if (!hit || hit->exit < 0 || hit->entry > farthest || hit->entry >= nearest.near) continue;
    // An origin inside the box has its entry behind it, so the stretch starts at 0.
    const double entry = std::max(0.0, hit->entry);
    // A piece struck where the track is broken is passed over without ending the search, so the
    // ray can still meet another run of the belt behind it.
    if (!gear.track_gap(origin + heading * entry)) nearest = {entry, hit->exit};
  }
  return nearest;
}

}  // namespace

void DamageModel::add_running_gear() {
  for (const int side : {0, 1}) {
    RunningSide* gear = model_.running_sides[side];
    if (!gear) continue;
    const std::string base = side == 0 ? "左" : "右";
    // Grows around the road wheels and then the fixed wheels, so the track can be added only after
    // both.
    Box belt;
    const auto add_to_belt = [&](const Node3D& wheel, double radius) {
      belt.add(Box::around(wheel.position(), {gear->track_width, 2 * radius, 2 * radius}));
    };
    for (int i = 0; i < int(gear->wheels.size()); ++i) {
      add_turned({PartKind::WHEEL, side, i}, Text::format("%s负重轮 %02d", base, i + 1), *gear->wheels[i]);
      add_to_belt(*gear->wheels[i], gear->road_radii[i]);
      // There may be fewer arms than wheels; a wheel without one still has its own zone and its
      // share of the belt box.
      if (i >= int(gear->arms.size())) continue;
      add({.key = {PartKind::SUSPENSION, side, i},
           .label = Text::format("%s悬挂 %02d", base, i + 1),
           .anchor = gear->arms[i],
           .bounds = Box::around({}, Vec3(1.0))});
    }
    // Without a belt there is no track, sprocket or side transmission to add.
    if (!gear->has_belt()) continue;
    for (const RunningSide::FixedWheel& wheel : gear->fixed) add_to_belt(*wheel.pivot, wheel.radius);
    HitZone& track =
        add({.key = {PartKind::TRACK, side}, .label = base + "履带", .anchor = gear, .bounds = belt});
    // The belt moves about, so its box is widened by this much; meet_belt then decides whether the
    // track itself is struck.
    track.slack = 0.45;
    // Keeps the pointer and not a copy, so that each ray sees the belt and its gaps as they are
    // now. The gear must therefore outlive the zone.
    track.shape = [gear](const Vec3& origin, const Vec3& heading, const Span& box) {
      return meet_belt(*gear, origin, heading, box.far);
    };
    // The first fixed wheel is taken as the sprocket, so a side with a belt needs at least one, in
    // that order.
    add_turned({PartKind::SPROCKET, side}, base + "主动轮", *gear->fixed[0].pivot);
    add({.key = {PartKind::TRANSMISSION, side},
         .label = base + "侧传动",
         .anchor = gear->drive_axle,
         .bounds = gear->drive_axle->bounds()});
  }
}

void DamageModel::add_road_gear() {
  // A vehicle without road gear simply gets no such zones.
  if (!model_.road_gear) return;
  for (const RoadGear::Station& station : model_.road_gear->stations) {
    const int id = int(station.axle.whole("id")), side = station.side;
    const std::string base = Text::format("轴 %d · %s", id, side == 0 ? "左" : "右");
    const double radius = station.wheel.real("radius"), width = station.wheel.real("width"),
                 hub = station.wheel.real("hub") * radius;
    const auto part = [&](PartKind kind, std::string_view label, Node3D& anchor,
                          const Vec3& size) -> HitZone& {
      // Axle id and side make the key, so the four parts of a station differ only in their kind.
      return add({.key = {kind, id, side},
                  .label = base + std::string(label),
                  .anchor = &anchor,
                  .bounds = Box::around({}, size)});
    };
    part(PartKind::TIRE, "轮胎", *station.tire, {1.06 * width, 2 * radius, 2 * radius}).shape =
        ring(radius, 0.94 * hub);
    // An inner radius of 0 skips the hole and leaves a full disc.
    part(PartKind::HUB, "轮毂", *station.spinning[1], {1.07 * width, 2 * hub, 2 * hub}).shape = ring(hub, 0);
    // Spring and joint get no shape, so a ray through any part of their boxes counts as a hit.
    part(PartKind::ROAD_SPRING, "悬挂", *station.spring, {0.22, 0.33, 0.19});
    part(PartKind::ROAD_JOINT, station.axle.flag("drive") ? "传动转向节" : "车轴转向节", *station.joint,
         {0.23, 0.2, 0.23});
  }
}

}  // namespace tess
