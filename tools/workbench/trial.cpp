/*
 * Drives a blueprint through simulated trials and writes down what was measured. Each trial builds
 * its own Ground with a scene tree and a fresh vehicle, so nothing carries over from one to the
 * next. Ground::run() advances the scene in fixed steps and calls a watcher after each, which
 * samples the vehicle or gives it new controls. Most trials let the vehicle settle first and
 * measure from that state. Every trial returns text, and the pieces are joined in a fixed order.
 */
#include "trial.hpp"

#include "engine/core/text.hpp"
#include "engine/scene/tree.hpp"
#include "vehicle/simulation/rough_ground.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

namespace {

constexpr double SLOPE = 25;  // °

// seconds is simulated time and runs on over several calls of run(), so a trial takes differences
// from a moment it has noted.
class Ground {
 public:
  SceneTree tree;
  double seconds = 0;

  explicit Ground(Shape shape, const Transform& pose = {}) {
    auto& floor = tree.add<StaticBody>("Ground");
    floor.add_shape(shape, pose);
    surface_marks(floor).travel = TravelGround::ASPHALT;
  }
  void run(double time, const std::function<void()>& watch = {}) {
    // The watcher runs after the step but before seconds is raised, so on the first step it still
    // sees the time at which run() began.
    for (int i = 0; i < time * SceneTree::STEPS_PER_SECOND; ++i, seconds += SceneTree::STEP) {
      tree.frame(SceneTree::STEP);
      if (watch) watch();
    }
  }
};

// Positive with the nose up: the vehicle faces along minus z, hence the sign. If that direction
// rises by 0.174 per unit, the result is 10°. The clamp keeps rounding from pushing asin out of
// its range.
double pitch(const Vehicle& vehicle) {
  return degrees(std::asin(clamp(-vehicle.world().basis[2].y, -1, 1)));
}

std::string sprint(const Blueprint& blueprint) {
  // The box is 2 high and lowered by 1, so the road's surface lies at y = 0 and heights can be
  // compared with spawn directly.
  Ground road(Shape::box({8000, 2, 8000}), at({0, -1, 0}));
  Vehicle& vehicle = road.tree.top().add(Vehicle::prepare(blueprint));
  road.run(3);
  std::string story = Text::format("stands %+.1f° nose up, %.0f mm from its design height\n", pitch(vehicle),
                                   (vehicle.position().y - blueprint.report->spawn) * 1000);
  vehicle.set_engine(true, true);
  vehicle.controls = {0, 1};
  story += "  s     km/h   gear   rpm   pitch\n";
  double half = 0, squat = 0, next = 0;
  // All later angles are differences from this pitch at rest, so a vehicle that stands nose up
  // doesn't seem to squat.
  const double rest = pitch(vehicle), began = road.seconds;
  road.run(60, [&] {
    const double time = road.seconds - began;
    // half stays 0 until the speed first passes half the report's figure, and is then left alone.
    if (half == 0 && vehicle.speed_kph > blueprint.report->estimated_kph / 2) half = time;
    squat = std::max(squat, pitch(vehicle) - rest);
    if (time < next) return;
    story += Text::format("%5.1f  %5.1f  %3d  %6.0f  %+5.2f\n", time, vehicle.speed_kph, vehicle.plant.gear,
                          vehicle.plant.rpm, pitch(vehicle) - rest);
    // Rows come every half second up to 3 s, then ever further apart: about 4.5, 6.8, 10.1 and so
    // on.
    next = time < 3 ? time + 0.5 : time * 1.5;
  });
  // The speed at the end of the 60 s, not the highest on the way.
  const double top = vehicle.speed_kph;
  story +=
      Text::format("top speed %.1f km/h, its report says %.1f (%+.0f %%); half of it after %.1f s\n", top,
                   blueprint.report->estimated_kph, 100 * (top / blueprint.report->estimated_kph - 1), half);

  vehicle.controls = {0, 0};
  vehicle.braking = true;
  const Vec3 spot = vehicle.position();
  const double brakes = road.seconds;
  double dive = 0, rise = 0, stopped = 0;
  road.run(12, [&] {
    dive = std::min(dive, pitch(vehicle) - rest);
    // Below 0.5 km/h it counts as standing. The first such moment is kept, and from then on rise
    // catches how far the nose swings back up.
    if (vehicle.speed_kph > 0.5) return;
    if (stopped == 0) stopped = road.seconds;
    rise = std::max(rise, pitch(vehicle) - rest);
  });
  return story + Text::format("stops in %.1f m and %.1f s; squats %.1f°, dives %.1f°, swings back %.1f°\n",
                              distance(vehicle.position(), spot), stopped - brakes, squat, -dive, rise);
}

std::string turn(const Blueprint& blueprint) {
  Ground road(Shape::box({2000, 2, 2000}), at({0, -1, 0}));
  Vehicle& vehicle = road.tree.top().add(Vehicle::prepare(blueprint));
  road.run(2);
  vehicle.set_engine(true, true);
  // With wheels it needs a little throttle to go round in a circle; otherwise it turns on the spot
  // with none.
  vehicle.controls = {1, vehicle.road ? 0.08 : 0};
  const Vec3 spot = vehicle.position();
  road.run(10);
  // A turn to the right is negative about y, so the sign is changed to make it positive.
  const double rate = -vehicle.angular_velocity().y;
  std::string story;
  if (vehicle.road)
    story = Text::format("circle of %.1f m, its report says %.1f for the wheels inside\n",
                         vehicle.speed_kph / 3.6 / rate, vehicle.report.road->turn.radius);
  else
    story = Text::format("turns on the spot at %.0f°/s, %.2f m away after 10 s\n", degrees(rate),
                         distance(vehicle.position(), spot));
  // As with two keys held: forward and right.
  vehicle.controls = {0, 1};
  road.run(12);
  const double before = vehicle.speed_kph;
  // Both parts are the root of a half, so together they have length 1, no more than full throttle
  // alone.
  vehicle.controls = {std::sqrt(0.5), std::sqrt(0.5)};
  story += Text::format("from %.0f km/h into a bend:", before);
  double lean = 0;
  // The pauses add up: readings come 0.5, 1, 2, 4 and 8 s into the bend.
  for (const double pause : {0.5, 0.5, 1.0, 2.0, 4.0}) {
    road.run(pause, [&] {
      lean = std::max(lean, std::abs(degrees(std::asin(clamp(vehicle.world().basis[0].y, -1, 1)))));
    });
    const double bend = -vehicle.angular_velocity().y;
    story += Text::format(" %.0f°/s at %.0f km/h;", degrees(bend), vehicle.speed_kph);
  }
  return story + Text::format(" leans %.1f°\n", lean);
}

// The brakes hold while the vehicle settles for 3 s and are then released; what it moves in the
// next 60 s, without engine or controls, is the creep.
std::string stand(const Blueprint& blueprint) {
  std::string story;
  for (const double heading : {0.0, 90.0, 180.0}) {
    const Transform slope = pose_at({}, {SLOPE, 0, 0});
    Ground hill(Shape::box({400, 2, 400}), slope * at({0, -1, 0}));
    Vehicle& vehicle = hill.tree.top().add(Vehicle::prepare(blueprint));
    // The slope is applied last, so the spawn height is measured at right angles to the slope and
    // not straight up.
    vehicle.set_pose(slope * pose_at({0, blueprint.report->spawn, 0}, {0, heading, 0}));
    vehicle.braking = true;
    hill.run(3);
    vehicle.braking = false;
    const Vec3 spot = vehicle.position();
    hill.run(60);
    story += Text::format("creeps %.1f mm in a minute on %.0f°, turned by %.0f°\n",
                          distance(vehicle.position(), spot) * 1000, SLOPE, heading);
  }
  return story;
}

// The steepest slope that it still climbs from a standing start, straight and in a bend.
std::string climb(const Blueprint& blueprint) {
  std::string story = "climbs";
  for (const double steer : {0.0, std::sqrt(0.5)}) {
    double best = 0;
    // Goes up in steps of 4° and ends at the first failure, so best is the last slope climbed
    // before it, or 0 if even 4° was too much.
    for (double angle = 4; angle <= 36; angle += 4) {
      const Transform slope = pose_at({}, {angle, 0, 0});
      Ground hill(Shape::box({400, 2, 400}), slope * at({0, -1, 0}));
      Vehicle& vehicle = hill.tree.top().add(Vehicle::prepare(blueprint));
      vehicle.set_pose(slope * pose_at({0, blueprint.report->spawn, 0}, {0, steer > 0 ? 45.0 : 0.0, 0}));
      vehicle.braking = true;
      hill.run(2);
      vehicle.braking = false;
      vehicle.set_engine(true, true);
      vehicle.controls = {steer, steer > 0 ? steer : 1};
      const double from = vehicle.position().y;
      hill.run(steer > 0 ? 3 : 6);
      // The height gained must match 1.5 m along the slope: at 24° that is 1.5 * 0.407, or 0.61 m.
      // Measuring height keeps sliding sideways from counting as climbing.
      if (vehicle.position().y - from < 1.5 * std::sin(radians(angle))) break;
      best = angle;
    }
    story += Text::format(" %.0f° %s", best, steer > 0 ? "steering\n" : "straight,");
  }
  return story;
}

std::string roam(const Blueprint& blueprint, double minutes, int seed) {
  const HeightGrid field = rough_ground(600);
  Ground ground(Shape::field(field));
  Vehicle& vehicle = ground.tree.top().add(Vehicle::prepare(blueprint, {0, field.at({0, 0}) + 0.3, 0}));
  vehicle.set_engine(true, true);
  Random random{std::uint64_t(seed)};
  double upright = 1, lowest = INF, highest = -INF, jolt = 0, way = 0, airborne = 0, quickest = 0, stuck = 0;
  Vec3 before = vehicle.position(), speed(0.0);
  int step = 0;
  ground.run(minutes * 60, [&] {
    const Vec3 place = vehicle.position();
    // The first steps are left out, because the vehicle starts 0.3 above the ground and its
    // landing would spoil the extremes.
    if (step > 120) {
      const double above = place.y - field.at({place.x, place.z}) - vehicle.report.spawn;
      // The up axis' y is the cosine of the lean, so the smallest value belongs to the largest
      // lean: 0.5 means 60°.
      upright = std::min(upright, vehicle.world().basis[1].y);
      lowest = std::min(lowest, above);
      highest = std::max(highest, above);
      // The greatest change of velocity within a single step.
      jolt = std::max(jolt, length(vehicle.linear_velocity() - speed));
      way += distance(place, before);
      quickest = std::max(quickest, vehicle.speed_kph);
      if (vehicle.tracks && vehicle.tracks->ground.contacts == 0) airborne += SceneTree::STEP;
      // Stuck means that it is told to move hard, hardly moves, and counts as parked.
      if (length(vehicle.controls) > 0.9 && std::abs(vehicle.speed_kph) < 0.3 && vehicle.is_parked())
        stuck += SceneTree::STEP;
    }
    // Both must be renewed on every step, before the return below, or way and jolt would compare
    // with an old state.
    before = place;
    speed = vehicle.linear_velocity();
    if (step++ % 150 != 0) return;
    // New orders every 150 steps: full throttle, backwards one time in four, with any steering.
    vehicle.controls = {random.real(-1, 1), random.chance(0.25) ? -1.0 : 1.0};
    vehicle.braking = random.chance(0.1);
    if (std::max(std::abs(place.x), std::abs(place.z)) > 200) {  // back before the ground ends
      // Overrides the random orders beyond 200 from the centre. If the vehicle's right side points
      // back towards the centre, the product is negative and it steers right, otherwise left.
      vehicle.controls = {dot(vehicle.world().basis[0], place) < 0 ? 0.8 : -0.8, 0.7};
      vehicle.braking = false;
    }
  });
  return Text::format(
      "%.0f minutes over rough ground: %.1f km, up to %.0f km/h, leans up to %.0f°, %+.2f … %+.2f m above "
      "the "
      "ground,\n  hardest jolt %.2f m/s, %.1f s in the air, stuck %.0f s, then: %s\n",
      minutes, way / 1000, quickest, degrees(std::acos(upright)), lowest, highest, jolt, airborne, stuck,
      vehicle.combat_status().c_str());
}

}  // namespace

std::string trial(const Blueprint& blueprint, double minutes, int seed) {
  return sprint(blueprint) + turn(blueprint) + stand(blueprint) + climb(blueprint) +
         roam(blueprint, minutes, seed);
}

}  // namespace tess
