/*
 * Draws what the vehicle rolls on, either road axles with tyres and arms or two tracked sides. A
 * tracked side places its road wheels first, then the fixed wheels at the ends of the belt and
 * last the belt itself as instanced shoes. Side 0 lies at negative x and side 1 at positive x
 * throughout.
 */
#include "kernels/track.hpp"
#include "showroom/parts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/model/track_wheel_art.hpp"
#include "vehicle/model/tracks_art.hpp"
#include "vehicle/running/running_layout.hpp"
#include "vehicle/running/wheels.hpp"

namespace tess::Showroom {

namespace {

void add_wheel(const Subject& subject, const Vec3& at, double radius, double width, const Dict& record) {
  // Wheels at negative x get half a turn about the vertical, so that the same model shows its
  // outer face on both sides.
  Node3D& node = subject.part("Wheel", {rotation(Angles{0, at.x < 0 ? 180.0 : 0.0, 0}), at});
  if (const MeshRef mesh = WheelArt::mesh_for(record)) {
    // The model is scaled by width along x and by radius along y and z, so it has to be of unit
    // size with its axle along x.
    node.add<MeshNode>("Model", mesh).set_scale({width, radius, radius});
    return;
  }
  auto& disc = Geometry::cylinder(node, "Disc", radius, width, {}, subject.paints.rubber, 28);
  // A quarter turn lays the cylinder's axis along the axle.
  disc.set_angles({0, 0, 90});
}

void add_belt(const Subject& subject, int side) {
  const Dict& design = subject.context.design;
  const Dict running = design.dict("running");
  const Kernels::BeltRoute route = RunningLayout::rest_route(design, side);
  // No route means no belt, and lengths.back() below needs at least one entry.
  if (route.lengths.empty()) return;
  const double pitch = Tracks::shoe_length(running), length = route.lengths.back();
  // A belt has a whole number of shoes, stretched a little to close the loop. A route of 10.1 m at
  // a pitch of 0.15 m gives 67.3, so 67 shoes of about 0.151 m. The minimum of 1 keeps length /
  // count defined.
  const int count = std::max(1, int(std::round(length / pitch)));
  const double x = (2 * side - 1) * running.real("offset");
  std::vector<float> numbers;
  Kernels::shoe_buffer(
      route, std::array{Vec2(-20, x), Vec2(20, x)},
      {.count = count, .size = {running.real("width"), running.real("belt_thickness"), length / count}},
      numbers);
  const auto shoes = InstanceSet::make(
      Tracks::shoe_mesh(int(running.whole("track_style")), TrackWheels::arrangement(running, side)));
  shoes->load(numbers, true);
  subject.root.add<BatchNode>("Track", shoes);
}

void add_tracked_side(const Subject& subject, int side) {
  const Dict& design = subject.context.design;
  const Dict running = design.dict("running");
  for (const Dict& wheel : records(design.array("wheels").array(side))) {
    add_wheel(subject, Design::wheel_center(design, side, wheel), wheel.real("radius"),
              TrackWheels::road_width(running, wheel), wheel);
  }
  // Without a belt the side ends with its road wheels: neither the fixed wheels nor the shoes are
  // drawn.
  if (!TrackWheels::has_belt(design, side)) return;
  for (const auto& end : RunningLayout::fixed_layout(design, side))
    add_wheel(subject, end.point, end.radius, end.width, end.record);
  add_belt(subject, side);
}

// A tyre with its hub, and the arm that holds it.
void add_road_wheel(const Subject& subject, const Dict& axle, int side) {
  const Dict wheel = axle.array("wheels").dict(side);
  // Tyre and hub share the rim radius, so they meet without a gap: a wheel of 0.5 m has its rim at
  // 0.29 m.
  const double radius = wheel.real("radius"), width = wheel.real("width"), rim = 0.58 * radius;
  const Vec3 center = RoadLayout::center(axle, side), out = RIGHT * (side == 0 ? -1.0 : 1.0);
  Node3D& node = subject.part("Road wheel", {facing(-out, UP), center});  // +z outward
  const std::array tyre{
      Geometry::Station{rim, -0.5 * width},          Geometry::Station{0.93 * radius, -0.5 * width},
      Geometry::Station{radius, -0.34 * width},      Geometry::Station{radius, 0.34 * width},
      Geometry::Station{0.93 * radius, 0.5 * width}, Geometry::Station{rim, 0.5 * width}};
  // The tyre is listed from the inner face to the outer one. Reversed, it runs from +z to -z as
  // the hub's outline does, so both are turned in the same sense.
  std::vector<Geometry::Station> outline(tyre.rbegin(), tyre.rend());
  node.add<MeshNode>("Tyre", Mesh::make(Geometry::lathe(outline, 36)), subject.paints.rubber);
  const std::array hub{
      Geometry::Station{0, 0.46 * width},         Geometry::Station{0.3 * rim, 0.46 * width},
      Geometry::Station{0.36 * rim, 0.3 * width}, Geometry::Station{0.86 * rim, 0.26 * width},
      Geometry::Station{rim, 0.48 * width},       Geometry::Station{rim, -0.5 * width},
      Geometry::Station{0, -0.5 * width}};
  node.add<MeshNode>("Hub", Mesh::make(Geometry::lathe(hub, 24)), subject.paints.coat);
  const Vec3 anchor = RoadLayout::anchor(axle, side), middle = (anchor + center) * 0.5;
  // Both points are in vehicle space, so the arm hangs on the root. It spans only their distance
  // along x, with 0.1 m as the least: from 0.9 to 1.3 it is 0.4 m long around 1.1.
  Geometry::box(subject.root, "Arm", {std::max(0.1, std::abs(anchor.x - center.x)), 0.12, 0.16}, middle,
                subject.paints.dark);
}

}  // namespace

void add_running_gear(const Subject& subject) {
  // Axles and tracks exclude each other; an active road layout returns before any track is looked
  // at.
  if (RoadLayout::active(subject.context.design)) {
    for (const Dict& axle : records(subject.context.design.dict("road"), "axles")) {
      for (const int side : {0, 1}) add_road_wheel(subject, axle, side);
    }
    return;
  }
  for (const int side : {0, 1}) add_tracked_side(subject, side);
}

}  // namespace tess::Showroom
