/*
 * Works out where the fixed supports of a track stand, the route of the belt at rest and how high
 * the vehicle rests above the ground. It starts from the road wheels of a side: the end wheels are
 * placed beyond them, and the return rollers are strung between the tops of the end wheels. The
 * route and the resting height reuse that layout, so a change to the placement moves both. Nothing
 * is cached; each call derives the layout from the design again.
 */
#include "vehicle/running/running_layout.hpp"

#include <algorithm>
#include <cmath>

#include "kernels/track.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/wheels.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess::RunningLayout {

using TrackWheels::Role;

namespace {

struct RoadWheel {
  Vec3 center;
  double radius;
};

std::vector<RoadWheel> road_wheels(const Dict& design, int side) {
  std::vector<RoadWheel> wheels;
  for (const Dict& wheel : records(design.array("wheels").array(side)))
    wheels.push_back({Design::wheel_center(design, side, wheel), wheel.real("radius")});
  return wheels;
}

EndSupport end_wheel(const Dict& running, int side, Role role) {
  const bool drive = role == Role::DRIVE;
  EndSupport end;
  end.name = drive ? "Drive sprocket" : "Idler";
  end.role = role;
  end.record = TrackWheels::fixed_record(running, side, role);
  // A radius in the wheel's own record takes precedence over the one shared by both sides.
  end.radius = end.record.real("radius", running.real(drive ? "drive_radius" : "idler_radius"));
  end.width = TrackWheels::fixed_width(running, end.record);
  end.lift = running.real(drive ? "drive_lift" : "idler_lift");
  end.trim = running.real(drive ? "drive_trim" : "idler_trim");
  return end;
}

// How far an end wheel must stand before a road wheel `above` it to leave 15 mm between them.
double clearance(double above, double radii) {
  const double apart = radii + 0.015;
  // Pythagoras on the distance between centers. With radii of 0.65 together and 0.3 of height
  // between them, the end wheel must stand about 0.59 away. If the height alone is enough, the
  // maximum keeps the root at 0.
  return std::sqrt(std::max(0.0, apart * apart - above * above));
}

// Puts an end wheel beyond all road wheels; `way` is −1 for the front end, 1 for the rear one.
void place(EndSupport& end, std::span<const RoadWheel> wheels, double way, double gap) {
  // Multiplying z by `way` lets both ends be solved as "farthest out". At least one road wheel is
  // needed, since without any these infinities would end up in the position.
  double outermost = -INF, low = INF;
  for (const RoadWheel& wheel : wheels) {
    outermost = std::max(outermost, wheel.center.z * way);
    low = std::min(low, wheel.center.y);
  }
  // The height has to be settled first, because the clearance below depends on it. Lift counts
  // from the lowest road wheel.
  end.point.y = low + end.lift + end.record.real("y_trim");
  double z = outermost + gap + end.trim;
  for (const RoadWheel& wheel : wheels) {
    const double room = clearance(wheel.center.y - end.point.y, wheel.radius + end.radius);
    z = std::max(z, wheel.center.z * way + room);
  }
  // The trim comes after the clearance and is not mirrored: it shifts either end the same way
  // along the vehicle, and may bring it nearer to a road wheel.
  end.point.z = z * way + end.record.real("z_trim");
}

EndSupport return_roller(const Dict& running, int side, int slot, const Vec3& top) {
  EndSupport roller;
  roller.name = "Upper return roller";
  roller.role = Role::ROLLER;
  roller.slot = slot;
  roller.record = TrackWheels::fixed_record(running, side, Role::ROLLER, slot);
  roller.radius = roller.record.real("radius", 0.17);
  roller.width = TrackWheels::fixed_width(running, roller.record);
  const double drop = running.real("roller_trim") - 0.145;
  roller.point = top + Vec3(0, drop + roller.record.real("y_trim"), roller.record.real("z_trim"));
  return roller;
}

}  // namespace

std::vector<EndSupport> fixed_layout(const Dict& design, int side) {
  const Dict running = design.dict("running");
  const double handed = side == 0 ? -1 : 1;
  // The gap is stored for a hull 5.65 m long and scales with the length, so a hull twice as long
  // gets twice the gap.
  const double gap = running.real("end_gap") * design.dict("hull").real("length") / 5.65;
  const std::vector<RoadWheel> wheels = road_wheels(design, side);

  EndSupport drive = end_wheel(running, side, Role::DRIVE), idler = end_wheel(running, side, Role::IDLER);
  const bool rear_drive = running.flag("rear_drive");
  // These refer to the two objects above, so placing front and rear fills in drive and idler. Both
  // must be placed before they are copied into the list.
  EndSupport& front = rear_drive ? idler : drive;
  EndSupport& rear = rear_drive ? drive : idler;
  place(front, wheels, -1, gap);
  place(rear, wheels, 1, gap);

  // The drive wheel comes first and the idler second, whichever of them is in front; the rollers
  // follow from front to rear.
  std::vector<EndSupport> supports{drive, idler};
  const int rollers = TrackWheels::roller_count(running);
  const Vec3 front_top = front.point + UP * front.radius, rear_top = rear.point + UP * rear.radius;
  for (int slot = 0; slot < rollers; ++slot) {
    // Divides the line between the end wheels' tops evenly without using its ends: two rollers
    // stand at 1/3 and 2/3.
    const double share = double(slot + 1) / (rollers + 1);
    supports.push_back(return_roller(running, side, slot, lerp(front_top, rear_top, share)));
  }
  for (EndSupport& support : supports)
    support.point.x = handed * (running.real("offset") + support.record.real("x_trim"));
  return supports;
}

Kernels::BeltRoute rest_route(const Dict& design, int side) {
  const double pitch = Tracks::pitch_radius(design.dict("running").real("belt_thickness"));
  std::vector<Vec3> circles;  // z, y, radius of the pitch line
  const std::vector<RoadWheel> wheels = road_wheels(design, side);
  for (const RoadWheel& wheel : wheels)
    circles.emplace_back(wheel.center.z, wheel.center.y, wheel.radius + pitch);
  for (const EndSupport& support : fixed_layout(design, side))
    circles.emplace_back(support.point.z, support.point.y, support.radius + pitch);
  // The road wheels come first in the circles, and their number tells the route where the supports
  // begin.
  return Kernels::belt_route(circles, int(wheels.size()), {}, 0);
}

double resting_height(const Dict& design) {
  double low = -Hull::planes(design.dict("hull"))[Armor::FLOOR].d;  // the belly
  if (RoadLayout::active(design)) {
    for (const Value& axle : design.dict("road").array("axles")) {
      for (const int side : {0, 1})
        low = std::min(low, RoadLayout::center(axle.dict(), side).y -
                                axle.dict().array("wheels").dict(side).real("radius"));
    }
    // The lowest point is below the origin, so its negative is how high the origin stands when
    // that point touches the ground.
    return -low;
  }
  for (const int side : {0, 1}) {
    const bool belt = TrackWheels::has_belt(design, side);
    const double tread = belt ? Tracks::ground_clearance(design.dict("running").real("belt_thickness")) : 0;
    const std::vector<RoadWheel> wheels = road_wheels(design, side);
    for (const RoadWheel& wheel : wheels) low = std::min(low, wheel.center.y - wheel.radius - tread);
    // The end wheels count only when a belt runs round them. This also keeps fixed_layout from
    // being asked about a side without road wheels.
    if (!belt || wheels.size() < 2) continue;
    for (const EndSupport& support : fixed_layout(design, side))
      low = std::min(low, support.point.y - support.radius - tread);
  }
  return -low;
}

}  // namespace tess::RunningLayout
