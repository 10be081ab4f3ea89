/*
 * Keeps one distance reading and turns it into the point at which the gun is laid. measure() only
 * leaves a request; lay() first lets check() drop a reading that no longer holds, then takes a new
 * one through take() if it is asked for or automatic, and at last solves the trajectory. Howitzers
 * in high arc use the same solver but need no reading.
 */
#include "combat/ranging.hpp"

#include "combat/combat_screen.hpp"
#include "engine/core/text.hpp"
#include "vehicle/body/vehicle_body.hpp"

namespace tess {

namespace {

constexpr double RETRY_SECONDS = 0.3;
constexpr double LEAST_HEALTH = 0.4;  // below it readings get no worse
constexpr double NEAR_ENOUGH = 0.45;  // m between the target and what hides it
constexpr double ARC_SLACK = 0.25;    // ° beyond the mount's limit that still do
constexpr double LEAST_REACH = 45;    // m at which guns are laid

// ° above the plane that the gun rises from.
double elevation(const GunFrame& gun, const Vec3& direction) {
  // mount[1] is the up axis of the pitch node's parent, so the arcsine of its dot product with a
  // unit direction is the angle above that plane. The clamp keeps rounding from pushing the
  // argument past 1, which would give NaN.
  const auto& mount = static_cast<const Node3D&>(*gun.outer.pitch->parent()).world().basis;
  return degrees(std::asin(clamp(dot(normalized(mount[1]), direction), -1, 1)));
}

}  // namespace

// ---- Orders

bool Ranging::can_measure() const {
  const Vehicle* vehicle = screen_.driven();
  return vehicle && vehicle->optics.rangefinder(vehicle->gunnery.sight_weapon());
}

bool Ranging::can_measure_by_laser() const {
  const Vehicle* vehicle = screen_.driven();
  return vehicle && vehicle->optics.rangefinder(vehicle->gunnery.sight_weapon(), {}, true);
}

bool Ranging::has_high_arc() const {
  const Vehicle* vehicle = screen_.driven();
  const WeaponState* weapon = vehicle ? vehicle->gunnery.current_weapon() : nullptr;
  return weapon && weapon->stats->family == GunFamily::HOWITZER;
}

void Ranging::measure() {
  if (!screen_.can_operate()) return;
  if (screen_.camera().free_look || screen_.camera().observing()) return screen_.tell("返回瞄准视角后测距。");
  if (!can_measure()) return;
  // lay() drops a request that meets a running pause, so the pause is ended here.
  wait_ = 0;
  requested_ = true;
}

void Ranging::forget() {
  sample_.reset();
  arc_status_.clear();
  requested_ = false;
}

void Ranging::toggle_automatic() {
  automatic_ = !automatic_;
  forget();
  screen_.tell(automatic_ ? "已启用激光自动测距" : "已关闭激光自动测距");
}

void Ranging::toggle_high_arc() {
  if (!screen_.can_operate() || !has_high_arc()) return;
  screen_.driving.forget_prediction();
  arc_status_.clear();
  screen_.order("arc", screen_.driven()->gunnery.active_gun);
}

// ---- Laying the gun

std::optional<Vec3> Ranging::lay(int gun, const Vec3& muzzle, const RayHit& hit, double seconds) {
  Vehicle& vehicle = *screen_.driven();
  check();
  wait_ = std::max(0.0, wait_ - seconds);
  if ((requested_ || (automatic_ && wait_ == 0)) && can_measure()) {
    const bool by_hand = std::exchange(requested_, false);
    if (wait_ == 0) take(gun, muzzle, hit, by_hand);
  }
  const bool high = vehicle.gunnery.high_arc(gun);
  // Flat fire has nothing to lay for without a reading; high arc goes on with the hit point
  // itself.
  if (!high && !sample_) return {};
  arc_status_.clear();
  if (!hit) {
    if (high) arc_status_ = "请瞄准可见地面或目标";
    return {};
  }
  Vec3 point = hit.point;
  // The line to the target stays and only its length is replaced: a point 812 m away with a kept
  // distance of 800 m moves to 800 m on the same line.
  if (!high && can_measure()) point = muzzle + normalized(point - muzzle) * sample_->distance;
  const std::optional<Gunnery::Expected> round = vehicle.gunnery.sight_round(gun);
  const std::optional<Projectile::Solution> solution =
      round ? Projectile::aim_solution(point - muzzle, round->round, vehicle.linear_velocity(), high)
            : std::nullopt;
  if (!solution) {
    if (high) arc_status_ = "曲射距离超出射程";
    return {};
  }
  const Vec3 direction = normalized(solution->velocity);
  if (high) {
    const WeaponState& weapon = *vehicle.gunnery.state(gun);
    const double needed = elevation(*vehicle.body.gun(gun), direction),
                 most = vehicle.gunnery.pitch_groups.at(weapon.stats->pitch_owner).high;
    // With a limit of 60°, 60.2° still counts as within reach and 60.3° is told as too steep. The
    // laying point is returned in both cases.
    arc_status_ = needed > most + ARC_SLACK ? Text::format("仰角不足 · 需要 %.0f° / 可用 %.0f°", needed, most)
                                            : Text::format("曲射 · 预计飞行 %.1f 秒", solution->time);
  }
  // The point lies along the launch direction, not on the target, so the barrel takes the angle
  // that the solution asks for. A target 20 m away gives a point at 45 m.
  return muzzle + direction * std::max(LEAST_REACH, distance(point, muzzle));
}

// ---- Readings

bool Ranging::aim_has_moved() const {
  constexpr double SAME_TARGET = 0.03;  // rad
  // The cosine falls as the angle grows, so below means further aside. 0.03 rad is about 30 m at
  // 1000 m.
  return sample_ && dot(sample_->along, screen_.camera().aim_direction()) < std::cos(SAME_TARGET);
}

void Ranging::check() {
  if (!sample_) return;
  const Vehicle& vehicle = *screen_.driven();
  if ((sample_->laser && !vehicle.electrical_online()) ||
      vehicle.condition.efficiency({PartKind::RANGEFINDER, sample_->accessory}) <= 0)
    sample_.reset();
}

bool Ranging::covered(const Optics::Ranger& device, const RayHit& hit) {
  const Vec3 eye = device.axis->world_position();
  if (screen_.smoke().transmission(eye, hit.point) < SmokeField::DETECTION_LIMIT) return true;
  ray_ = {.from = eye, .to = hit.point, .mask = Layers::SIGHT, .except = {Handle<Body>(screen_.driven())}};
  // Another body just in front of the hit point does not count as cover; it has to be more than
  // 0.45 m away from it.
  return World::current().cast(ray_, seen_) && seen_.body != hit.body &&
         distance(seen_.point, hit.point) > NEAR_ENOUGH;
}

void Ranging::take(int gun, const Vec3& muzzle, const RayHit& hit, bool by_hand) {
  const auto fail = [&](const char* why) {
    if (by_hand) screen_.tell(std::string("测距失败 · ") + why);
  };
  // Set before the checks, so a failed attempt also has to wait. Success replaces it with the
  // device's own refresh time.
  wait_ = RETRY_SECONDS;
  if (!hit) return fail("准星前没有可见目标");
  const std::optional<Optics::Ranger> device = screen_.driven()->optics.rangefinder(gun, hit.point, !by_hand);
  if (!device) return fail("检查镜头方向、有效距离和设备状态");
  if (covered(*device, hit)) return fail("镜头与目标之间有遮挡");

  wait_ = device->stats.refresh;
  // With a precision of 5 m and health 0.5 the step is 10 m, and 1234 m reads as 1230 m. Health
  // 0.1 counts as 0.4, so the step stops growing at 12.5 m.
  const double step = device->stats.precision / std::max(LEAST_HEALTH, device->health);
  const double real = distance(device->axis->world_position(), hit.point);
  const double measured = std::max(1.0, std::round(real / step) * step);
  // The readout counts from the device, the laying distance from the muzzle, and both carry the
  // same rounding error: 1234 m read as 1230 m turns a muzzle distance of 1231 m into 1227 m.
  sample_ = Sample{.readout = int(std::lround(measured)),
                   .distance = std::max(1.0, distance(muzzle, hit.point) + measured - real),
                   .accessory = device->accessory,
                   .laser = device->laser,
                   .along = screen_.camera().aim_direction()};
  if (!by_hand) return;
  screen_.tell(Text::format("%s测距 · %d m", device->laser ? "激光" : "光学", sample_->readout));
  const auto* target = dynamic_cast<const Vehicle*>(hit.body.get());
  if (target && !target->wrecked() && screen_.voice_enemy_target(*target))
    screen_.driven()->crew_voice_event.emit({.event = "range_tank", .gun = gun});
}

}  // namespace tess
