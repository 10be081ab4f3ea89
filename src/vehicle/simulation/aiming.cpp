// How guns follow the aim: on their own mount, with their turret, and up and down.

#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/simulation/gunnery.hpp"

namespace tess {

namespace {

constexpr double FASTEST_HELD = 1.65;                     // rad/s of the hull that a stabiliser takes back
constexpr double ON_ENGINE = 0.62, ON_COOL_ENGINE = 0.3;  // how well: and as much more while it runs cool
constexpr double ON_BATTERY = 0.92;
constexpr double ON_TARGET = 0.995;  // cosine of some 6°, since barrels stand beside each other

// To the left of where a frame looks (−z), radians.
double bearing(const Vec3& direction) {
  // A direction of (−1, 0, −1) gives 45°.
  return std::atan2(-direction.x, -direction.z);
}

// False when it was there already.
bool add_new(std::vector<int>& list, int id) {
  if (std::ranges::find(list, id) != list.end()) return false;
  list.push_back(id);
  return true;
}

}  // namespace

// Several weapons can share a turret or an elevation drive, so the lists in `done` let each move
// only once a call. The first weapon to claim one decides where it goes, which is why the active
// weapon comes before linked guns, its group and the machine guns.
void Gunnery::aim_at(const Vec3& target, double seconds) {
  // One for all Gunnery objects, so calls must not overlap.
  static Aimed done;  // keeps its memory
  done.guns.clear();
  done.turrets.clear();
  done.owners.clear();
  if (const WeaponState* active = current_weapon()) {
    aim_gun(*active, target, done, -1, seconds);
    const auto is_linked = [&](int gun) { return std::ranges::find(linked, gun) != linked.end(); };
    // Linked guns replace the group: the group follows only when the link doesn't apply. Group 0
    // means none.
    if (player_controls && link == WeaponLink::AIM && is_linked(active_gun)) {
      for (const int gun : linked)
        if (const WeaponState* weapon = state(gun)) aim_gun(*weapon, target, done, -1, seconds);
    } else if (const int group = active->group; group > 0) {
      for (const WeaponState& weapon : states)
        if (!weapon.machine_gun() && weapon.group == group && (active->automatic() || weapon.automatic()))
          aim_gun(weapon, target, done, -1, seconds);
    }
  }
  // Each that the last one can't stand in for.
  for (const int gun : machine_guns) {
    if (!can_fire_machine_gun(gun)) continue;
    aim_gun(*state(gun), target, done, -1, seconds);
    // Asked after this gun has moved; once one points at the target, those later in the list stay
    // as they are.
    if (points_at(gun, target)) break;
  }
}

bool Gunnery::points_at(int gun, const Vec3& target) const {
  const GunFrame* frame = parts_.frames.gun(gun);
  if (!frame) return false;
  const Transform& bore = frame->outer.pitch->world();
  return dot(normalized(target - bore.origin), -bore.basis[2]) > ON_TARGET;
}

// `rate`: how well it is served; −1: by its own gunner.
void Gunnery::aim_gun(const WeaponState& weapon, const Vec3& target, Aimed& done, double rate,
                      double seconds) {
  // Marking the gun first also ends the recursion from a coaxial gun to its parent when that one
  // was aimed before.
  if (!add_new(done.guns, weapon.id)) return;
  const GunFrame* frame = parts_.frames.gun(weapon.id);
  if (!frame) return;
  // A coaxial gun hands its own rate on, so its parent is then served as well as the machine gun
  // is.
  if (rate < 0) rate = weapon.gunner * coordination();
  if (weapon.machine_gun()) {
    // A coaxial gun has no motion of its own; aiming it means aiming its parent.
    if (frame->coax_id != 0) {
      if (const WeaponState* parent = state(frame->coax_id)) aim_gun(*parent, target, done, rate, seconds);
      return;
    }
    if (!weapon.lanes.empty()) {
      const FeedLane& lane = weapon.lanes[0];
      rate *= parts_.condition.efficiency(lane.mount_key.value_or(lane.breech_key));
    }
  }
  if (rate <= 0) return;
  if (weapon.stats->yaw_arc != Vec2(0.0)) swivel(weapon, target, rate, seconds);
  // Machine guns never turn the turret they sit on, except through a coaxial gun's parent.
  if (frame->host != 0 && !weapon.machine_gun() && add_new(done.turrets, frame->host))
    traverse(weapon, target, rate, seconds);
  if (add_new(done.owners, weapon.stats->pitch_owner)) elevate(weapon, target, rate, seconds);
}

void Gunnery::swivel(const WeaponState& weapon, const Vec3& target, double rate, double seconds) {
  const WeaponProfile& stats = *weapon.stats;
  const GunFrame& frame = *parts_.frames.gun(weapon.id);
  // Seen from the yaw pivot in the mount's frame, so the gun's present swivel doesn't enter into
  // it.
  const Vec3 there = frame.outer.mount->world().inverse() * target - frame.outer.yaw->position();
  const double low = radians(stats.yaw_arc.x), high = radians(stats.yaw_arc.y);
  const double wanted = clamp(bearing(there), low, high), now = radians(frame.outer.yaw->angles().yaw);
  const double error = wrap_radians(wanted - now);
  double step = radians(stats.fixed_traverse_rate * rate * seconds);
  // Machine guns get neither stabiliser nor drive scale.
  if (!weapon.machine_gun()) {
    if (!stats.rigid)
      step += stabilizer_assist(stats.stabilizers[0], parts_.body.world().basis[1], error, seconds);
    step *= drive_scale_.x;
  }
  // A mount that turns all round takes the short way: from 170° to −170° is 20° onward. One with a
  // limited arc goes back through the middle, since the short way would leave the arc.
  const bool all_round = high >= PI - 0.001;
  const double next =
      all_round ? wrap_radians(now + clamp(error, -step, step)) : move_toward(now, wanted, step);
  const double moved = all_round ? wrap_radians(next - now) : next - now;
  if (moved == 0) return;
  // The share of the possible step that was used, signed: 1 or −1 at full speed.
  if (weapon.id == active_gun && step > 0) aim_motion.x = moved / step;
  parts_.model.swivel_gun(weapon.id, next);
}

void Gunnery::traverse(const WeaponState& weapon, const Vec3& target, double rate, double seconds) {
  const GunFrame& frame = *parts_.frames.gun(weapon.id);
  const TurretFrame* turret = parts_.frames.turret(frame.host);
  const auto profile = parts_.report.traverses.find(frame.host);
  if (!turret || turret->thrown || profile == parts_.report.traverses.end()) return;
  const TraverseProfile& drive = profile->second;
  double step = radians(aim_rate(drive.drive, drive.hand_speed, drive.speed) * seconds * rate);
  // This also catches zero seconds, which the division below couldn't take.
  if (step <= 0) return;

  const Transform inside = turret->exterior->world().inverse();
  const Transform& gun = frame.outer.pitch->world();
  // Compares where the bore looks with where the target lies from it, both in the turret's frame,
  // so a gun swivelled aside is accounted for.
  const double error =
      wrap_radians(bearing(inside.direction(target - gun.origin)) - bearing(inside.direction(-gun.basis[2])));
  if (drive.accel) {  // heavy: it has to be swung, and stopped in time
    const double accel = radians(*drive.accel * rate);
    // The highest speed from which it can still brake in time: with 0.2 rad/s² and 0.1 rad to go,
    // √(2·0.2·0.1) = 0.2 rad/s. The speed is kept between calls.
    const double wanted = std::min(step / seconds, std::sqrt(2 * accel * std::abs(error))) * sign(error);
    double& speed = turret_speed_[frame.host];
    speed = move_toward(speed, wanted, accel * seconds);
    // While the stored speed still points away from the target, the drive adds no step and only
    // the speed changes.
    step = speed * error >= 0 ? std::abs(speed) * seconds : 0;
  }
  if (!weapon.stats->rigid)
    step += stabilizer_assist(weapon.stats->stabilizers[0], parts_.body.world().basis[1], error, seconds);
  step *= drive_scale_.x;
  double& angle = turret_angles[frame.host];
  const double moved = clamp(error, -step, step);
  // Leaving here when nothing moved also avoids dividing by a step of 0.
  if (moved == 0) return;
  if (weapon.id == active_gun) aim_motion.x = moved / step;
  angle = wrap_radians(angle + moved);
  parts_.model.set_turret_angle(frame.host, angle);
}

void Gunnery::elevate(const WeaponState& weapon, const Vec3& target, double rate, double seconds) {
  const int owner = weapon.stats->pitch_owner;
  const WeaponProfile& drive = parts_.report.weapons.at(owner);
  // Degrees here, unlike the radians of swivel and traverse; the stabiliser's share is converted
  // to match.
  double step = aim_rate(drive.drive, drive.hand_elevate_rate, drive.elevate_rate) * seconds * rate;
  if (step <= 0) return;
  const Node3D& pitch = *parts_.frames.gun(weapon.id)->outer.pitch;
  // In the parent's frame, so the present pitch doesn't affect the wanted angle. The parent must
  // be a Node3D.
  const Vec3 there =
      static_cast<const Node3D*>(pitch.parent())->world().inverse() * target - pitch.position();
  // A target beside or behind the pivot leaves the barrel where it is.
  if (there.z >= 0) return;
  PitchGroup& group = pitch_groups[owner];
  const double wanted = degrees(std::atan2(there.y, std::hypot(there.x, there.z)));
  if (!weapon.stats->rigid) {
    const double error = radians(wanted - group.angle);
    step += degrees(stabilizer_assist(weapon.stats->stabilizers[1], pitch.world().basis[0], error, seconds));
  }
  if (!weapon.machine_gun()) step *= drive_scale_.y;
  const double next = move_toward(group.angle, clamp(wanted, group.low, group.high), step),
               moved = next - group.angle;
  if (moved == 0) return;
  if (weapon.id == active_gun) aim_motion.y = moved / step;
  group.angle = next;
  // The guns of a group share one angle and are raised together.
  for (const int gun : group.ids) parts_.model.elevate_gun(gun, next);
}

// Takes back what the hull turns away from the target.
double Gunnery::stabilizer_assist(int module, const Vec3& axis, double error, double seconds) const {
  if (module < 0 || !parts_.carrier.electrical_online()) return 0;
  // Positive only while the hull turns away from the target; turning toward it gives no help. At
  // 0.5 rad/s on battery with an intact module, 0.02 s give back 0.5·0.02·0.92 = 0.0092 rad.
  const double turning = clamp(-dot(parts_.body.angular_velocity(), axis) * sign(error), 0, FASTEST_HELD);
  const double response =
      parts_.carrier.generator_online() ? ON_ENGINE + ON_COOL_ENGINE * parts_.plant.output : ON_BATTERY;
  return turning * seconds * parts_.condition.module_efficiency(module) * response;
}

double Gunnery::aim_rate(int drive, double by_hand, double driven) const {
  if (drive < 0) return by_hand;
  const double works = parts_.condition.module_efficiency(drive);
  // A drive that is wholly out blocks the motion; hand speed is for mounts without a drive or with
  // one that lacks engine power.
  if (works == 0) return 0;
  const Module& part = modules_[drive];
  // Electric units have no hand speed to fall back on: without current they stand still.
  if (part.kind == ModuleKind::ELECTRIC_TRAVERSE_UNIT || part.kind == ModuleKind::ELECTRIC_ELEVATION_UNIT)
    return parts_.carrier.electrical_online() ? driven * works : 0;
  // A drive that needs no power loses only its gain over hand speed: 4 by hand, 20 driven and half
  // efficiency give 12.
  if (!part.powered) return by_hand + (driven - by_hand) * works;
  if (!parts_.plant.running) return by_hand;
  // The floor of 1 avoids dividing by a reported power of 0.
  const double power = clamp(parts_.plant.engine_power() / std::max(1.0, parts_.report.power), 0, 1);
  return by_hand + (driven - by_hand) * works * parts_.plant.output * power;
}

}  // namespace tess
