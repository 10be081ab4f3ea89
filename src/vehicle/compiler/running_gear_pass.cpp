// Wheels, tracks and suspension: on a wheeled chassis or on tracks.

#include "engine/core/text.hpp"
#include "kernels/track.hpp"
#include "vehicle/compiler/part_pass.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/running/running_layout.hpp"
#include "vehicle/running/wheels.hpp"

namespace tess::Compiler {

using enum MassRow::Category;

namespace {

// ---- Wheeled chassis

// The kinds of ground that tyres are judged on here.
enum Ground { SOIL = 1, WET_MUD = 2, ASPHALT = 5 };

// Adds up wheel by wheel straight into the report. Until finish() has run, the rolling and grip
// figures there are sums, not means, so it has to be called once, after the last wheel. The
// capacity stays a total.
struct RoadSums {
  RoadReport& road;
  int wheels = 0;
  double driven_radius = 0;
  Vec3 driven_center{0.0};

  void add(const Dict& axle, const Dict& wheel, const Vec3& center) {
    const RoadLayout::Tire& tire = RoadLayout::tire(wheel);
    const double radius = wheel.real("radius");
    ++wheels;
    road.capacity += RoadLayout::rated_load(wheel);
    road.rolling += tire.drag[ASPHALT];
    road.road_grip += tire.grip[ASPHALT];
    // A tyre with 0.6 on soil and 0.3 on wet mud counts as 0.402 + 0.099 = 0.501.
    road.field_grip += 0.67 * tire.grip[SOIL] + 0.33 * tire.grip[WET_MUD];
    road.ground_y = std::min(road.ground_y, center.y - radius);
    // Wheels of an undriven axle carry and grip but have no part in the shaft's place. `driven`
    // counts wheels, not axles.
    if (!axle.flag("drive")) return;
    ++road.driven;
    driven_radius += radius;
    driven_center += center;
  }

  void finish(double hull_height) {
    if (wheels > 0) {
      for (double* mean : {&road.rolling, &road.road_grip, &road.field_grip}) *mean /= wheels;
      // The hull's underside lies half its height below the origin: with ground_y at -0.9 and a
      // height of 1.2 m, 0.3 m remain. A hull that reaches below its wheels gets 0.
      road.clearance = std::max(0.0, -road.ground_y - hull_height / 2);
    }
    // Without a driven wheel there is nothing to divide by, and radius and shaft keep their
    // initial values.
    if (road.driven == 0) return;
    road.radius = driven_radius / road.driven;
    road.shaft = driven_center / double(road.driven);
    // Wheels that stand unevenly left and right must not draw the shaft off the middle line.
    road.shaft.x = 0;
  }
};

void weigh_axle_end(PartPass& pass, RoadSums& sums, const Dict& axle, int index, int side) {
  const Dict wheel = axle.array("wheels").dict(side);
  const Vec3 center = RoadLayout::center(axle, side);
  const RoadLayout::WheelWeight weight = RoadLayout::weight(axle, wheel);
  pass.add(center, weight.tire + weight.hub);
  // The suspension's weight sits 72 % of the way from the wheel to its anchor: between x = 1.5 and
  // x = 1.0 that is 1.14.
  pass.add(lerp(center, RoadLayout::anchor(axle, side), 0.72), weight.suspension);
  sums.add(axle, wheel, center);
  pass.row([&] {
    return MassRow{.category = RUNNING,
                   .collection = "road_wheels",
                   .index = index,
                   .side = side,
                   .title = Text::format("第 %d 轴%s车轮及悬挂", index + 1, Design::SIDE_NAMES[side])};
  });
}

// ---- Tracks

struct Side {
  // The infinities give way at the first take(). weigh_wheels() and weigh_belt() fill the same
  // Side, and the belt is then centred between front, the smallest z, and rear, the largest.
  int side = 0;
  double tread = 0;                 // m that the belt adds below a wheel
  double front = INF, rear = -INF;  // z that wheels and supports take

  void take(const Vec3& center, double radius) {
    front = std::min(front, center.z - radius);
    rear = std::max(rear, center.z + radius);
  }
};

// The vehicle's origin stands high enough for this wheel to clear the ground.
void raise_over_wheel(PartPass& pass, const Vec3& center, double radius, double tread) {
  constexpr double GAP = 0.032;  // m
  // A centre at y = -0.5 with a radius of 0.3 and a tread of 0.05 asks for 0.882 m. As the height
  // can only grow here, the most demanding wheel decides, whatever the order.
  pass.report.spawn = std::max(pass.report.spawn, -center.y + radius + tread + GAP);
}

void weigh_wheels(PartPass& pass, Side& at) {
  const Dict running = pass.design.dict("running");
  const double suspension = Power::suspension(running).mass;
  const Array wheels = pass.design.array("wheels").array(at.side);
  for (int i = 0; i < std::ssize(wheels); ++i) {
    const Dict wheel = wheels.dict(i);
    const double radius = wheel.real("radius");
    const Vec3 center = Design::wheel_center(pass.design, at.side, wheel);
    // A radius of 0.4 m gives 42 + 41.6 = 83.6 kg before the scale of the wheel's type.
    pass.add(center, (42 + 260 * radius * radius) * Power::wheel(running, wheel).mass_scale);
    // The suspension weighs at the hull end of its arm, not at the wheel, yet shares the wheel's
    // row.
    pass.add(Design::wheel_anchor(pass.design, at.side, wheel), suspension);
    pass.row([&] {
      return MassRow{.category = RUNNING,
                     .collection = "wheels",
                     .index = i,
                     .side = at.side,
                     .title = Text::format("%s负重轮及悬挂 %d", Design::SIDE_NAMES[at.side], i + 1)};
    });
    at.take(center, radius);
    raise_over_wheel(pass, center, radius, at.tread);
  }
}

// Comes after weigh_wheels() for the same side, whose extent it widens by the end supports before
// it places the belt.
void weigh_belt(PartPass& pass, Side& at) {
  const Dict running = pass.design.dict("running");
  for (const RunningLayout::EndSupport& support : RunningLayout::fixed_layout(pass.design, at.side)) {
    // A radius of 0.3 m gives 18 + 21.15 = 39.15 kg.
    pass.add(support.point, 18 + 235 * support.radius * support.radius);
    at.take(support.point, support.radius);
    raise_over_wheel(pass, support.point, support.radius, at.tread);
  }
  const Kernels::BeltRoute route = RunningLayout::rest_route(pass.design, at.side);
  // The last entry is taken as the length of the whole belt; a route without entries counts as 0
  // m.
  const double length = route.lengths.empty() ? 0 : route.lengths.back();
  const double mass = Tracks::mass_kg(length, running.real("width"), running.real("belt_thickness"),
                                      int(running.whole("track_style")));
  const double height = pass.design.dict("hull").real("height");
  // The factor is -1 for side 0 and 1 for side 1, which puts the left belt at negative x. The
  // whole belt weighs as one point 0.12 m under the hull: at a hull height of 1 m, y is -0.62.
  pass.add({(2 * at.side - 1) * running.real("offset"), -height / 2 - 0.12, (at.front + at.rear) / 2}, mass);
  pass.row([&] {
    return MassRow{.category = RUNNING,
                   .collection = "tracks",
                   .index = at.side,
                   .side = at.side,
                   .title = Text::format("%s履带及导轮", Design::SIDE_NAMES[at.side])};
  });
}

// Of the left side; a vehicle that is still being built may not have a sprocket there.
Vec3 drive_center(const Dict& design) {
  // Three cases: the first fixed support where there is a left belt, else the mean of the left
  // wheels, else a point a third of the hull's length behind the origin. The x is dropped in each
  // case, as the drive sits on the middle line.
  Vec3 center{0, 0, design.dict("hull").real("length") / 3};
  if (TrackWheels::has_belt(design, 0)) {
    center = RunningLayout::fixed_layout(design, 0).front().point;
  } else if (const Array wheels = design.array("wheels").array(0); !wheels.empty()) {
    center = Vec3(0.0);
    for (const Dict& wheel : records(wheels)) center += Design::wheel_center(design, 0, wheel);
    center /= double(wheels.size());
  }
  return {0, center.y, center.z};
}

}  // namespace

void weigh_wheeled_chassis(PartPass& pass) {
  constexpr double GAP = 0.037;  // m
  if (!RoadLayout::active(pass.design)) return;
  const Dict chassis = pass.design.dict("road");
  const Vec2 footprint = RoadLayout::dimensions(pass.design);
  // Its presence marks the vehicle as wheeled for the chapters that follow. `road` and the sums
  // refer to the report's own record, so everything below writes there directly.
  RoadReport& road = pass.report.road.emplace(
      RoadReport{.width = footprint.x, .length = footprint.y, .turn = RoadLayout::turning(chassis)});
  RoadSums sums{road};
  const Array axles = chassis.array("axles");
  for (int i = 0; i < std::ssize(axles); ++i)
    for (const int side : {0, 1}) weigh_axle_end(pass, sums, axles.dict(i), i, side);
  sums.finish(pass.design.dict("hull").real("height"));
  // Valid only after finish(), which turns the sum of the driven centres into the shaft.
  pass.drive_center = road.shaft;
  // A lowest tyre point at y = -0.9 asks for 0.937 m; a greater height already found for the
  // armour stays.
  pass.report.spawn = std::max(pass.report.spawn, GAP - road.ground_y);
}

void weigh_tracked_gear(PartPass& pass) {
  if (pass.report.road) return;
  for (const int side : {0, 1}) {
    const bool tracked = pass.design.array("tracks").flag(side);
    const double belt = pass.design.dict("running").real("belt_thickness");
    // The belt lies under the wheels only where this side has its track, so a bare side stands on
    // the wheels themselves.
    Side at{.side = side, .tread = tracked ? Tracks::ground_clearance(belt) : 0};
    weigh_wheels(pass, at);
    // Wheels first: the belt's centre needs their extent.
    if (TrackWheels::has_belt(pass.design, side)) weigh_belt(pass, at);
  }
  pass.drive_center = drive_center(pass.design);
}

}  // namespace tess::Compiler
