// Crashes, and the end of a vehicle.

#include "ground/surfaces.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/simulation/damage_control.hpp"

namespace tess {

namespace {

// ---- Crashes, by the speed that is lost at once, m/s

constexpr double CRASH = 3.5, BREAKS = 16;             // hurts somebody; breaks the hull
// Together with HURT this gives a loss of 0.13 at the 3.5 m/s where a crash begins, 0.845 at 10
// m/s, and the ceiling of 0.86 from about 10.1 m/s.
constexpr double LEAST_HURT = 0.13, MOST_HURT = 0.86;  // of his health …
constexpr double HURT = 0.11;                          // … and as much more for each m/s
constexpr double REST = 0.8;                           // s until a crash can hurt again

// ---- Wrecks

constexpr double STILL = 0.14;                         // m/s and rad/s
// Added to the vehicle's own velocity along the vehicle's up axis, so the turret of a tilted wreck
// leaves at a slant.
constexpr double THROWN_UP = 8.1;                      // m/s of a turret that is blown off …
constexpr double LEAST_ASIDE = 2.5, MOST_ASIDE = 5.8;  // … and sideways, away from the blast

}  // namespace

// With the remembered velocity at zero the next check finds no speed to lose, so a sudden change
// made on purpose, such as placing the vehicle anew, does not count as a crash.
void DamageControl::forget_motion() {
  last_velocity_ = Vec3(0.0);
  crash_left_ = 0;
}

// Compares the velocity with that of the previous call. A sharp loss is remembered for 0.1 s, and
// does harm only once the body also touches something and the rest since the last injury is over.
void DamageControl::check_crash(double seconds) {
  injury_wait_ = std::max(0.0, injury_wait_ - seconds);
  if (wrecked) return;
  crash_left_ = std::max(0.0, crash_left_ - seconds);
  const Vec3 way = normalized(last_velocity_), now = parts_.solid.linear_velocity();
  const double before = length(last_velocity_);
  // Only motion along the old direction counts as kept: 10 m/s that become 6 lose 4, while a
  // rebound at 3 would give 13 and is held to 10.
  const double lost_speed = std::min(before, before - dot(now, way));  // rebounding costs no more
  last_velocity_ = now;
  // Nobody can see the wall around the map, and trees, fences and cars are no houses: these hurt nobody.
  constexpr std::uint32_t SOFT = Layers::BORDER | Layers::LOW | Layers::FRAIL | Layers::CRUSHABLE;
  const Body* stopped_by = parts_.solid.pressed_by();
  // When nothing is known to press on the body, the loss still counts. Only a known soft obstacle
  // excuses it.
  if (lost_speed >= CRASH && !(stopped_by && stopped_by->layer() & SOFT)) {
    crash_left_ = 0.1;
    crash_energy_ = lost_speed;
    crash_point_ = parts_.solid.world_position() + way * 2.0;
  }
  if (crash_left_ <= 0 || injury_wait_ > 0 || !parts_.solid.touching()) return;

  CombatResult result{.type = CombatResult::Type::COLLISION, .point = crash_point_};
  // A crash this hard ends here with a structural failure, and no single crew member is picked for
  // injury.
  if (crash_energy_ >= BREAKS) {
    result.structural_failure = true;
    finish(result);
    return;
  }
  // One crash hurts one person: the able crew member whose zone is still present and lies closest
  // to the crash point.
  const HitZone* nearest = nullptr;
  double gap = INF;
  for (const auto& [seat, health] : parts_.condition.crew) {
    const HitZone* zone = parts_.condition.able(seat) ? damage.module_zone(seat) : nullptr;
    if (!zone || !damage_zone_present(*zone)) continue;
    const double away = distance(zone->anchor->world_position(), crash_point_);
    if (away >= gap) continue;
    gap = away;
    nearest = zone;
  }
  if (!nearest) return;
  const double loss = clamp(LEAST_HURT + HURT * (crash_energy_ - CRASH), LEAST_HURT, MOST_HURT);
  damage_part(*nearest, loss, Harm::CRASH, nearest->anchor->world_position(), result);
  // Clearing the rest of the 0.1 s window keeps the same impact from being charged again, and the
  // wait does the same for the bounces that follow it.
  crash_left_ = 0;
  injury_wait_ = REST;
  finish(result);
}

// Fewer than two effective crew members are too few to go on. The result names the crew as its
// cause and the body's own position as its place.
void DamageControl::check_first_crew() {
  if (wrecked || effective_crew() >= 2) return;
  CombatResult result{.type = CombatResult::Type::CREW, .point = parts_.solid.world_position()};
  finish(result);
}

// Runs once, since a vehicle that is already wrecked returns at once. A negative thrown_turret
// means that no turret is blown off, and a real one makes the strongest scorch.
void DamageControl::destroy(WreckReason why, const Vec3& point, int thrown_turret) {
  if (wrecked) return;
  wrecked = true;
  reason = why;
  // Kept in the vehicle's own space, so the point stays in place on a wreck that still rolls or
  // slides.
  wreck_point = parts_.solid.world().rigid_inverse() * point;
  const bool hot = thrown_turret >= 0 || !fires.empty();
  const double strength = thrown_turret >= 0 ? 1 : hot || why == WreckReason::STRUCTURE ? 0.64 : 0.41;
  parts_.model.scorch(point, strength, -1, hot ? 1 : 0.6);
  lost.emit();
  if (thrown_turret >= 0)
    tess::call_later(&parts_.solid, [this, point, thrown_turret] { throw_turret(point, thrown_turret); });
  parts_.events.destroyed.emit();
}

// Prefers the turret named by host, else takes the one nearest to the blast. Turrets already
// thrown, or without ring clearance, are passed over even when they are the host.
void DamageControl::throw_turret(const Vec3& point, int host) {
  const TurretFrame* chosen = nullptr;
  double gap = INF;
  for (const TurretFrame& turret : parts_.frames.turrets()) {
    if (turret.thrown || turret.ring_clearance <= 0) continue;
    // A distance of -1 is below every real one, so the host wins wherever it stands in the list.
    const double away = turret.id == host ? -1 : distance(turret.exterior->world_position(), point);
    if (away >= gap) continue;
    gap = away;
    chosen = &turret;
  }
  const Vec3 up = parts_.solid.world().basis[1];
  if (!chosen) {  // the blast goes through the roof
    // Only the first structural layer that the upward path leaves is marked. Openings and surfaces
    // being entered are skipped, so the hole appears where the blast comes out.
    for (const PathLayer& layer : parts_.armor.path(point, up, 3)) {
      if (!layer.structure || layer.opening || layer.entering) continue;
      parts_.armor.mark(layer, {.caliber = 160, .heading = up, .penetrated = true});
      break;
    }
    if (const int device = parts_.model.burst_cover(point); device >= 0)
      parts_.condition.set_health({PartKind::OPTIC, device}, 0);
    return;
  }
  const auto traverse = parts_.report.traverses.find(chosen->id);
  const double mass =
      traverse == parts_.report.traverses.end() ? 500 : std::max(100.0, traverse->second.mass);
  // Taken before the turret is detached, because the lost mass is booked at the ring and not where
  // the debris flies.
  const Vec3 ring = chosen->ring_pose.origin;
  RigidBody& debris = parts_.model.detach_turret(chosen->id, mass);
  Vec3 offset = debris.world_position() - point;
  offset.y = 0;
  // Within 0.2 m of the blast the horizontal direction means little, so the vehicle's sideways
  // axis is used instead.
  const Vec3 sideways = length_squared(offset) > 0.04 ? normalized(offset) : parts_.solid.world().basis[0];
  // A turret 2 m aside gets 2.5 + 0.85 × 2 = 4.2 m/s. The ceiling of 5.8 is reached at about 3.9
  // m.
  debris.set_linear_velocity(parts_.solid.linear_velocity() + up * THROWN_UP +
                             sideways * clamp(LEAST_ASIDE + 0.85 * length(offset), LEAST_ASIDE, MOST_ASIDE));
  debris.set_angular_velocity(parts_.solid.angular_velocity() + cross(sideways, up) * 2.4 + up * 1.3);
  debris.touched
      .connect(&debris, [this, &debris] { parts_.events.debris_landed.emit(debris.world_position()); })
      .once();
  parts_.spent.lose(debris.mass(), ring);
  lighter.emit();
}

// The wreck must stay slow in both movement and turning for one unbroken second. One faster step
// sets the count back to zero, so a pause at the top of a bounce does not pass for rest.
bool DamageControl::settle(double seconds) {
  const RigidBody& body = parts_.solid;
  const bool still = length(body.linear_velocity()) < STILL && length(body.angular_velocity()) < STILL;
  quiet_ = still ? quiet_ + seconds : 0;
  return quiet_ >= 1;
}

}  // namespace tess
