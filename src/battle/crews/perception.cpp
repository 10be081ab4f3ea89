#include "battle/crews/perception.hpp"

#include <algorithm>
#include <cmath>

#include "ballistics/projectile.hpp"
#include "ground/surfaces.hpp"

namespace tess {

namespace {

// How far it sees, in shares of its crew's reach
constexpr double FARTHEST = 1.18;                           // whatever speaks for it
constexpr double USUAL_WIDTH = 3.1, WIDTH[]{0.77, 1.11};    // m; narrow and wide vehicles
constexpr double MOVES = 6, MOVING = 1.07, RESTING = 0.94;  // km/h; an enemy who does
constexpr double GUN_SIGHT_REACH = 0.87;
constexpr Vec2 GUN_SIGHT(31, 27);  // °
constexpr double GUNNER = 0.08;    // of his skill: he can look through it
constexpr double BORDER = 0.46;    // less clear at the border of a view than in its middle

// Of an enemy, in m
constexpr double MIDDLE = 0.28;                    // heights above his middle, where it looks for him first
constexpr double TURRET = 0.72, NO_TURRET = 0.26;  // above that, where it looks next

constexpr double FASTEST = 19;   // m/s that anybody is believed
constexpr double BELIEF = 0.68;  // share of a new speed against the old one

// 1 in the middle of the view, 0.54 at its border, 0 beyond.
double clarity_of(const Transform& eye, const Vec2& angles, const Vec3& point) {
  const Vec3 seen = eye.inverse() * point;
  if (seen.z >= 0) return 0;
  const double bearing = std::abs(std::atan2(seen.x, -seen.z));
  const double elevation = std::abs(std::atan2(seen.y, std::hypot(seen.x, seen.z)));
  const double edge = std::max(bearing / radians(angles.x / 2), elevation / radians(angles.y / 2));
  return edge <= 1 ? 1 - BORDER * edge : 0;
}

}  // namespace

Perception::Perception() {
  ray_.mask = Layers::SIGHT;
  ray_.back_faces = false;
}

// ---- Seeing

double Perception::width(const Vehicle& vehicle) {
  return std::max(vehicle.design().dict("hull").real("width"), vehicle.report.external_size.x);
}

std::vector<Perception::View> Perception::views(const Vehicle& observer) {
  std::vector<View> all;
  for (const Duty role : {Duty::DRIVER, Duty::COMMANDER}) {
    for (const Optics::View& view : observer.optics.views(role))
      if (view.sight) all.push_back({view.sight->world(), view.angles});
  }
  const Gunnery& guns = observer.gunnery;
  const int gun = guns.sight_weapon();
  const Node3D* muzzle = guns.muzzle_for(gun);
  const WeaponState* weapon = guns.state(gun);
  if (muzzle && weapon && weapon->gunner > GUNNER && guns.gun_failure(gun).empty())
    all.push_back({muzzle->world(), GUN_SIGHT, GUN_SIGHT_REACH});
  return all;
}

Contacts Perception::contacts(Vehicle& observer, const Members& opponents, const SmokeField& smoke,
                              double now, double reach, const Contacts& previous) {
  Contacts found;
  if (observer.operation_locked()) return found;
  const std::vector<View> views = Perception::views(observer);
  if (views.empty()) return found;
  ray_.except = {&observer};
  for (const EncounterPlan::Member* member : opponents) {
    Vehicle* vehicle = member->vehicle.get();
    if (!vehicle || vehicle->wrecked()) continue;
    Contact contact{.number = member->number,
                    .combat_id = vehicle->combat_id,
                    .vehicle = vehicle,
                    .center = vehicle->world_position(),
                    .heading = -vehicle->world().basis[2],
                    .time = now,
                    .first_seen = now,
                    .width = width(*vehicle),
                    .height = vehicle->design().dict("hull").real("height")};
    contact.distance = distance(observer.world_position(), contact.center);
    if (contact.distance > FARTHEST * reach || !spot(contact, views, smoke, reach)) continue;

    const auto known = previous.find(member->number);
    if (known != previous.end() && known->second.combat_id == contact.combat_id &&
        now - known->second.time <= SIGHT_LIFE) {
      const Contact& before = known->second;
      contact.first_seen = before.first_seen;
      contact.samples = std::min(8, before.samples + 1);
      if (now > before.time) {
        Vec3 measured = (contact.center - before.center) / (now - before.time);
        if (length(measured) > FASTEST) measured *= FASTEST / length(measured);
        contact.velocity = glm::mix(before.velocity, measured, BELIEF);
      }
    }
    found[member->number] = contact;
  }
  return found;
}

bool Perception::spot(Contact& contact, const std::vector<View>& views, const SmokeField& smoke,
                      double reach) {
  const Vehicle& vehicle = *contact.vehicle;
  const Vec3 middle = contact.center + vehicle.world().basis[1] * (MIDDLE * contact.height);
  const Vec3 high = middle + UP * (vehicle.design().array("turrets").empty() ? NO_TURRET : TURRET);
  const double silhouette = clamp(contact.width / USUAL_WIDTH, WIDTH[0], WIDTH[1]);
  const double motion = std::abs(vehicle.speed_kph) > MOVES ? MOVING : RESTING;
  for (const View& view : views) {
    if (contact.distance > reach * view.range * silhouette * motion) continue;
    for (const Vec3& point : {middle, high}) {
      const double clarity = clarity_of(view.pose, view.angles, point);
      if (clarity <= 0 || smoke.transmission(view.pose.origin, point) < SmokeField::DETECTION_LIMIT) continue;
      ray_.from = view.pose.origin;
      ray_.to = point;
      if (World::current().cast(ray_, hit_) && hit_.body.get() != &vehicle) continue;
      contact.point = point;
      contact.clarity = clarity;
      return true;
    }
  }
  return false;
}

// ---- A way for a shot

std::string_view Perception::what_stops(const Vec3& from, const Vec3& to, const Vehicle* target,
                                        const Friends& friends) {
  ray_.from = from;
  ray_.to = to;
  if (!World::current().cast(ray_, hit_)) return {};
  const auto* vehicle = dynamic_cast<const Vehicle*>(hit_.body.get());
  if (!vehicle) return "建筑或地形遮挡";
  if (vehicle == target) return {};
  const bool own = std::ranges::any_of(friends, [&](auto& body) { return body.get() == vehicle; });
  return own ? "友军挡住弹道" : "其他车辆遮挡";
}

std::string_view Perception::line_blocker(Vehicle& source, const Vec3& from, const Vec3& to,
                                          const Vehicle* target, const SmokeField& smoke,
                                          const Friends& friends) {
  if (smoke.transmission(from, to) < SmokeField::DETECTION_LIMIT) return "烟幕遮挡";
  ray_.except = {&source};
  return what_stops(from, to, target, friends);
}

std::string_view Perception::flight_blocker(Vehicle& source, const Vec3& from, const Vec3& velocity,
                                            const Round& round, double seconds, const Vehicle* target,
                                            const Friends& friends) {
  constexpr int LEGS = 4;
  ray_.except = {&source};
  Vec3 last = from;
  for (int leg = 1; leg <= LEGS; ++leg) {
    const Vec3 next = Projectile::flight_position(from, velocity, round, seconds * leg / LEGS);
    const std::string_view blocker = what_stops(last, next, target, friends);
    if (!blocker.empty() || hit_) return blocker;
    last = next;
  }
  return {};
}

}  // namespace tess
