/*
 * Flattens the moving state of a vehicle into a row of floats, and brings a copy of it nearer to
 * such a row. pose writes the numbers in one fixed order and approach takes them in the same
 * order, so a change to one needs the same change in the other. Course keeps the last two rows
 * heard and works out one for a later time. That row has the same layout, so approach can take it
 * like any other.
 */
#include "online/battle/replica.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess::Replica {

namespace {

// Position fills 0 to 2, the quaternion 3 to 6, velocity 7 to 9. A number added before any of
// these places shifts the constants after it.
constexpr std::size_t TURN = 3, VELOCITY = 7, GEAR = 15, BODY_FIELDS = 21;  // where they begin
constexpr double JUMP = 112;       // m²: from this far it is set down where it belongs
constexpr float BEYOND = 1e7f;     // nothing in a battle is as large
constexpr double STILL = 0.00001;  // rad that nobody sees

// One turret and two weapons make 21 + 1 + 2 · 2 = 26 numbers. approach refuses a row of any other
// length.
std::size_t fields(const Vehicle& vehicle) {
  return BODY_FIELDS + vehicle.gunnery.turret_angles.size() + 2 * vehicle.model.weapons.size();
}

// No rotation when the pose holds none.
Basis attitude(const Floats& pose) {
  // Scaled to length 1 first, because Course::at adds to the four numbers one by one and leaves
  // them longer or shorter than a unit quaternion.
  const Vec4 turn(pose[TURN], pose[TURN + 1], pose[TURN + 2], pose[TURN + 3]);
  const double size = std::sqrt(dot(turn, turn));
  return size > 0 ? rotation(turn / size) : Basis(1.0);
}

// rad/s, in the world's axes
Vec3 turning(const Basis& from, const Basis& to, double seconds) {
  // Half the sum of the cross products is the axis times the sine of the angle, near enough to the
  // angle for small turns: 0.1 rad gives 0.0998.
  Vec3 turned(0.0);
  for (int axis = 0; axis < 3; ++axis) turned += cross(from[axis], to[axis]) / 2.0;
  return turned / std::max(0.001, seconds);
}

}  // namespace

Floats pose(const Vehicle& vehicle) {
  Floats pose;
  pose.reserve(fields(vehicle));
  const auto add = [&](auto... numbers) { (pose.push_back(float(numbers)), ...); };
  const Vec3 &at = vehicle.world().origin, &velocity = vehicle.linear_velocity();
  const Vec4 turn = quaternion(orthonormalized(vehicle.world().basis));
  const PowerPlant& plant = vehicle.plant;
  add(at.x, at.y, at.z, turn.x, turn.y, turn.z, turn.w, velocity.x, velocity.y, velocity.z);
  add(vehicle.speed_kph);
  if (vehicle.tracks)
    add(vehicle.tracks->speed[0], vehicle.tracks->speed[1]);
  else
    add(vehicle.road->steering, vehicle.road->spin);
  add(plant.rpm, plant.load, plant.gear, plant.fuel);
  add(plant.temperature, plant.fuel_lph, vehicle.damage.wreck_time, vehicle.electrics.reserve);
  for (const auto& [turret, angle] : vehicle.gunnery.turret_angles) add(angle);
  for (const WeaponStation& weapon : vehicle.model.weapons) {
    const GunFrame::Chain& gun = weapon.frame().outer;
    add(radians(gun.yaw->angles().yaw), radians(gun.pitch->angles().tilt));
  }
  return pose;
}

bool approach(Vehicle& copy, const Floats& pose, double share, double seconds) {
  // A comparison with NaN is false, so it fails here too. Both refusals come before the first
  // change to the copy, which stays as it was when the answer is false.
  const auto sound = [](float x) { return std::abs(x) < BEYOND; };  // no number is not
  if (pose.size() != fields(copy) || !std::ranges::all_of(pose, sound)) return false;
  const float* next = pose.data();
  const auto take = [&] { return double(*next++); };
  const auto take_point = [&] {
    // Separate declarations fix the order of reading; as arguments of one call they could be
    // evaluated in any order.
    const double x = take(), y = take(), z = take();
    return Vec3(x, y, z);
  };

  const Vec3 to = take_point(), axis = take_point();
  Vec4 turn(axis, take());
  const double size = std::sqrt(dot(turn, turn));
  if (size < 0.5) return false;
  const Transform from = copy.world();
  const bool jumps = length_squared(to - from.origin) > JUMP;
  // Beyond about 10.6 m a share of 1 puts everything below at its target at once, turrets and guns
  // included.
  if (jumps) share = 1;
  copy.set_world(
      {slerp(orthonormalized(from.basis), rotation(turn / size), share), lerp(from.origin, to, share)});
  if (jumps) copy.reset_smoothing();

  // It turns a moment later than it should; so does the way it goes, or it would seem to slide aside.
  copy.set_linear_velocity(copy.world().basis * (glm::transpose(attitude(pose)) * take_point()));
  // After a jump the difference of the two attitudes is no real turning, and would give a huge
  // spin.
  copy.set_angular_velocity(jumps ? Vec3(0.0) : turning(from.basis, copy.world().basis, seconds));
  copy.speed_kph = take();
  const auto follow = [&](double& now) { now = lerp(now, take(), share); };
  follow(copy.tracks ? copy.tracks->speed[0] : copy.road->steering);
  follow(copy.tracks ? copy.tracks->speed[1] : copy.road->spin);
  PowerPlant& plant = copy.plant;
  plant.rpm = take();
  plant.load = take();
  plant.gear = int(take());
  plant.fuel = take();
  plant.temperature = take();
  plant.fuel_lph = take();
  copy.damage.wreck_time = take();
  copy.electrics.reserve = take();

  for (auto& [turret, angle] : copy.gunnery.turret_angles) {
    // The number is taken and the angle stored whether or not the model moves, so the next turret
    // still reads its own place. exchange hands back the old angle for the comparison.
    const double before = std::exchange(angle, wrap_radians(lerp_angle(angle, take(), share)));
    if (std::abs(angle - before) > STILL && !copy.body.turret(turret)->thrown)
      copy.model.set_turret_angle(turret, angle);
  }
  for (const WeaponStation& weapon : copy.model.weapons) {
    const GunFrame::Chain& gun = weapon.frame().outer;
    const double yaw = radians(gun.yaw->angles().yaw), pitch = radians(gun.pitch->angles().tilt);
    const double next_yaw = lerp_angle(yaw, take(), share), next_pitch = lerp_angle(pitch, take(), share);
    if (std::abs(next_yaw - yaw) > STILL) copy.model.swivel_gun(weapon.id(), next_yaw);
    // swivel_gun is given radians, elevate_gun degrees.
    if (std::abs(next_pitch - pitch) > STILL) copy.model.elevate_gun(weapon.id(), degrees(next_pitch));
  }
  copy.follow_ground(seconds);
  copy.model.accessories.sway(seconds);
  return true;
}

void Course::hear(const Floats& pose, double time) {
  // The gap has to be worked out before time_ is overwritten.
  between_ = time - time_;
  before_ = std::exchange(pose_, pose);
  time_ = time;
}

Floats Course::at(double time) const {
  constexpr double LONGEST_GUESS = 0.25, LONGEST_GAP = 0.3, LONGEST_SILENCE = 1;  // s
  Floats pose = pose_;
  if (pose.size() < BODY_FIELDS) return pose;
  if (time - time_ > LONGEST_SILENCE) {
    // After a second of silence it stands still where it was last heard: velocity, speed, running
    // gear, rpm and load become 0, the rest stays.
    std::fill(pose.begin() + VELOCITY, pose.begin() + GEAR, 0.f);
    return pose;
  }
  const double since = clamp(time - time_, 0, LONGEST_GUESS);
  for (std::size_t axis = 0; axis < 3; ++axis) pose[axis] += float(pose[VELOCITY + axis] * since);

  // Nobody tells how fast it turns, nor its turrets and guns; two poses do.
  if (before_.size() != pose.size() || between_ <= 0 || between_ > LONGEST_GAP) return pose;
  // This may exceed 1: with poses 0.1 s apart and 0.25 s gone by, the last turn is carried on 2.5
  // times.
  const double share = since / between_;
  double alike = 0;  // 1 and −1 are the same attitude
  for (std::size_t i = TURN; i < VELOCITY; ++i) alike += pose_[i] * before_[i];
  for (std::size_t i = TURN; i < VELOCITY; ++i)
    pose[i] += float((pose_[i] - (alike < 0 ? -before_[i] : before_[i])) * share);
  const Vec3 velocity(pose_[VELOCITY], pose_[VELOCITY + 1], pose_[VELOCITY + 2]);
  // Velocity is brought into the axes of the heard attitude and out again along the guessed one,
  // so it turns with the hull.
  const Vec3 turned = attitude(pose) * (glm::transpose(attitude(pose_)) * velocity);
  for (int axis = 0; axis < 3; ++axis) pose[VELOCITY + std::size_t(axis)] = float(turned[axis]);
  // Wrapping the difference keeps a turret that passes from 3.1 to −3.1 rad going on by 0.08
  // instead of back by 6.2.
  for (std::size_t i = BODY_FIELDS; i < pose.size(); ++i)
    pose[i] += float(wrap_radians(pose_[i] - before_[i]) * share);
  return pose;
}

}  // namespace tess::Replica
