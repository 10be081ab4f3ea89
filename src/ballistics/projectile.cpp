#include "ballistics/projectile.hpp"

#include "ballistics/terminal_style.hpp"
#include "engine/render/shapes.hpp"
#include "kernels/ballistics.hpp"
#include "settings/tick_profile.hpp"
#include "vehicle/model/guns/assets.hpp"

namespace tess {

namespace {

// How far speed and gravity carry a round that air slows down.
struct Carry {
  double decay, reach, fall;

  Carry(double drag, double seconds) {
    if (drag < 0.00001) {
      decay = 1;
      reach = seconds;
      fall = seconds * seconds / 2;
    } else {
      decay = std::exp(-drag * seconds);
      reach = (1 - decay) / drag;
      fall = (seconds - reach) / drag;
    }
  }
};

Vec3 gravity_of(const Round& round) {
  return Projectile::GRAVITY * round.gravity_scale;
}

// 1 m long and 1 m thick at the round, standing on its thin end; v tells how far along.
MeshRef streak_mesh() {
  static const MeshRef mesh = [] {
    MeshSurface cone =
        Shapes::cylinder({.bottom = 0.045, .top = 1, .height = 1, .sides = 6, .bottom_cap = false});
    cone.uv.clear();
    for (const Vec3& point : cone.positions) cone.uv.emplace_back(0, point.y + 0.5);
    return Mesh::make(std::move(cone));
  }();
  return mesh;
}

MaterialRef streak_material(const Color& tint) {
  static std::vector<std::pair<Color, MaterialRef>> made;
  for (const auto& [color, material] : made)
    if (color == tint) return material;
  const MaterialRef material = Material::make(Effect::named("ballistics/tracer"));
  material->mixing = Material::Mixing::ADDITIVE;
  material->set("tint", tint);
  made.emplace_back(tint, material);
  return material;
}

}  // namespace

struct Projectile::Contact {
  double distance = 0;         // m from the start of the segment
  Vehicle* vehicle = nullptr;  // else scenery
  std::optional<ShotTrace> trace;
  RayHit hit;
};

Projectile::Projectile(const Round& round, const Vec3& start, const Vec3& launch)
    : Node3D("Projectile"), velocity(launch), round_(round) {
  set_position(start);
  ray_.mask = Layers::SHOT;
}

// ---- Flight without a shell

double Projectile::lifetime(const Round& round) {
  return round.machine_gun ? MACHINE_GUN_LIFE : round.flight_life.value_or(SHELL_LIFE);
}

Vec3 Projectile::flight_position(const Vec3& origin, const Vec3& velocity, const Round& round,
                                 double seconds) {
  const Carry way(round.drag, seconds);
  return origin + velocity * way.reach + gravity_of(round) * way.fall;
}

std::optional<Vec3> Projectile::predict_impact(const Vec3& from, const Vec3& launch, const Round& round,
                                               const Handle<Body>& ignore,
                                               const std::vector<Handle<Vehicle>>& vehicles, double step) {
  Ray ray{.mask = Layers::SHOT};
  RayHit hit;
  Vec3 start = from, speed = launch;
  for (double left = lifetime(round); left > 0;) {
    const double seconds = std::min(left, step);
    const Carry way(round.drag, seconds);
    const Vec3 end = start + speed * way.reach + gravity_of(round) * way.fall;
    if (const std::optional<Contact> contact = meet(start, end, ray, hit, vehicles, {ignore}))
      return contact->vehicle ? start + normalized(end - start) * contact->distance : contact->hit.point;
    start = end;
    speed = speed * way.decay + gravity_of(round) * way.reach;
    left -= seconds;
  }
  return {};
}

std::optional<Projectile::Solution> Projectile::aim_solution(const Vec3& displacement, const Round& round,
                                                             const Vec3& carrier_velocity, bool high) {
  const Kernels::AimSolution found =
      Kernels::solve_game_trajectory(displacement, carrier_velocity, round.speed, round.drag,
                                     -GRAVITY.y * round.gravity_scale, lifetime(round), high);
  if (found.time <= 0) return {};
  return Solution{found.velocity, found.time};
}

// ---- A shell

void Projectile::entered() {
  life_ = lifetime(round_);
  if (!round_.machine_gun) {
    const double mm = round_.caliber * 0.001;
    const MeshRef shape = round_.flight_art.empty()
                              ? Style::legacy_mesh(round_.kind)
                              : Assets::mesh("flight_" + std::string(round_.flight_art));
    MeshNode& body = add<MeshNode>("Shell", shape);
    body.set_scale({mm, mm, mm * Style::slenderness(round_.kind)});
    body.shadow = Casting::OFF;
  }
  turn_along();
  if (!round_.machine_gun || round_.tracer) add_streak();
}

void Projectile::leaving() {
  if (trail_ && visual_pool) visual_pool->recycle(*trail_);
  trail_ = nullptr;
}

void Projectile::add_streak() {
  const Style::Flight style = Style::flight(round_.kind, round_.color);
  const double streak = clamp(length(velocity) * style.length, 0.54, style.longest);
  const double radius =
      (round_.machine_gun ? 0.03 : clamp(round_.caliber * 0.00083, 0.045, 0.148)) * style.radius;
  const MaterialRef material = streak_material(style.tint);
  trail_ = visual_pool ? visual_pool->acquire(*this, streak_mesh(), material, priority_visual)
                       : &add<MeshNode>("Ballistic light streak", streak_mesh(), material);
  if (!trail_) return;
  trail_->shadow = Casting::OFF;
  trail_->set_pose({Basis(RIGHT * radius, FORWARD * streak, UP * radius), BACK * (streak / 2)});
}

void Projectile::turn_along() {
  const Vec3 along = normalized(velocity);
  if (along != Vec3(0.0)) set_pose({facing(along, std::abs(along.y) > 0.995 ? RIGHT : UP), position()});
}

void Projectile::retire() {
  if (std::exchange(retired_, true)) return;
  flight_finished.emit();
  free();
}

std::optional<Projectile::Contact> Projectile::meet(const Vec3& start, const Vec3& end, Ray& ray, RayHit& hit,
                                                    const std::vector<Handle<Vehicle>>& vehicles,
                                                    const std::vector<Handle<Body>>& except) {
  std::optional<Contact> nearest;
  ray.from = start;
  ray.to = end;
  ray.except = except;
  double limit = distance(start, end);
  const Vec3 direction = (end - start) / std::max(limit, 0.0001);
  if (World::current().cast(ray, hit)) {
    limit = distance(start, hit.point);
    nearest = Contact{.distance = limit, .hit = hit};
  }
  for (const Handle<Vehicle>& vehicle : vehicles) {
    if (!vehicle || std::ranges::find(except, Handle<Body>(vehicle)) != except.end()) continue;
    const Box around = vehicle->damage.damage.world_bounds();
    if (!around.contains(start) && !around.entry(start, end)) continue;
    std::optional<ShotTrace> trace = vehicle->damage.trace_round(start, direction, limit);
    if (!trace) continue;
    limit = trace->distance;
    nearest = Contact{.distance = limit, .vehicle = vehicle.get(), .trace = std::move(trace)};
  }
  return nearest;
}

void Projectile::step(double seconds) {
  const TickProfile::Scope scope(TickProfile::BALLISTICS);
  if (life_ <= 0) return retire();
  const double time = std::min(life_, seconds);
  life_ -= time;
  const Vec3 before = velocity, start = position(), gravity = gravity_of(round_);
  const Carry way(round_.drag, time);
  const Vec3 travel = before * way.reach + gravity * way.fall;
  const double covered = length(travel);
  const Vec3 direction = normalized(travel);
  const Vec3 end = start + direction * std::min(covered, fuse_left_);
  velocity = before * way.decay + gravity * way.reach;

  if (!presentation_only) {
    static const std::vector<Handle<Vehicle>> nobody;
    std::vector<Handle<Body>> except = passed_;
    if (ignore) except.push_back(ignore);
    if (const std::optional<Projectile::Contact> contact =
            meet(start, end, ray_, hit_, vehicles ? *vehicles : nobody, except)) {
      const Carry reached(round_.drag, time * clamp(contact->distance / std::max(0.0001, covered), 0, 1));
      velocity = before * reached.decay + gravity * reached.reach;
      return strike(*contact, start, direction, length(velocity));
    }
    if (fuse_left_ <= covered) {
      impact_event.emit({.point = end,
                         .normal = -direction,
                         .direction = direction,
                         .speed = length(velocity),
                         .round = round_,
                         .detonated = true,
                         .air_burst = true,
                         .attacker_id = attacker_id,
                         .shot = shot});
      return retire();
    }
    fuse_left_ -= covered;
  }
  set_position(end);
  if (covered > 0.00001) turn_along();
  if (life_ <= 0) retire();
}

// ---- Contacts

void Projectile::strike(const Contact& contact, const Vec3& start, const Vec3& direction, double speed) {
  ImpactEvent event{
      .direction = direction, .speed = speed, .round = round_, .attacker_id = attacker_id, .shot = shot};
  if (contact.vehicle)
    strike_vehicle(event, contact, start);
  else
    strike_scenery(event, contact.hit);
}

void Projectile::strike_vehicle(ImpactEvent& event, const Contact& contact, const Vec3& start) {
  Round payload = round_;
  if (armed()) payload.fuse_left = fuse_left_;
  const std::optional<CombatResult> result = contact.vehicle->damage.receive_round(
      payload, start, event.direction, event.speed, &*contact.trace, carry_, attacker_id, shot.kind);
  if (!result) return retire();
  const Impact& impact = *result->impact;
  event.target = contact.vehicle;
  event.vehicle = contact.vehicle;
  event.point = result->point;
  event.normal = impact.normal;
  event.result = &*result;
  impact_event.emit(event);
  passed_.push_back(event.target);
  if (impact.ricochet && !impact.internal && impact.bounce) {
    bounce(impact.bounce->point, impact.bounce->normal);
  } else if (impact.pass_through) {
    pass(impact.remaining, impact.end, 0.025,
         impact.fuse == Fuse::EXITED ? std::optional(impact.fuse_left) : std::nullopt);
  } else {
    retire();
  }
}

void Projectile::strike_scenery(ImpactEvent& event, const RayHit& hit) {
  event.target = hit.body;
  event.point = hit.point;
  event.normal = hit.normal;
  event.surface = Surfaces::at(*hit.body, hit.point, hit.normal);
  event.detonated = armed();
  if (const std::optional<double> armor = surface_marks(*hit.body).armor)
    event.plate = Arms::impact(round_, *armor, dot(event.direction, hit.normal), event.speed, 1, carry_);
  impact_event.emit(event);
  passed_.push_back(hit.body);
  if (event.plate && event.plate->ricochet)
    bounce(hit.point, hit.normal);
  else if (event.plate && event.plate->pass_through)
    pass(event.plate->remaining, hit.point, 0.055, {});
  else
    retire();
}

void Projectile::bounce(const Vec3& point, const Vec3& normal) {
  velocity = mirror(velocity, normal) * 0.45;
  carry_ *= 0.38;
  set_position(point + normal * 0.025);
  life_ = std::min(life_, 0.55);
}

void Projectile::pass(double remaining, const Vec3& end, double beyond, std::optional<double> fuse) {
  const double budget = Arms::impact_budget(round_, length(velocity)) * carry_;
  velocity *= lerp(0.55, 0.96, clamp(remaining / std::max(1.0, budget), 0, 1));
  carry_ = remaining / std::max(1.0, Arms::impact_budget(round_, length(velocity)));
  fuse_left_ = fuse.value_or(INF);
  set_position(end + normalized(velocity) * beyond);
}

}  // namespace tess
