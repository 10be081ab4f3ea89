#include "battle/crews/perception.hpp"

#include <algorithm>
#include <cmath>

#include "ballistics/projectile.hpp"
#include "ground/surfaces.hpp"

namespace tess {

namespace {

constexpr double FASTEST = 19;  // m/s that anybody is believed

// 1 in the middle of the view, 0.54 at its border, 0 beyond.
double clarity_of(const Transform& eye, const Vec2& angles, const Vec3& point) {
  const Vec3 seen = eye.inverse() * point;
  if (seen.z >= 0) return 0;
  const double bearing = std::abs(std::atan2(seen.x, -seen.z));
  const double elevation = std::abs(std::atan2(seen.y, std::hypot(seen.x, seen.z)));
  const double edge = std::max(bearing / radians(angles.x / 2), elevation / radians(angles.y / 2));
  return edge <= 1 ? 1 - 0.46 * edge : 0;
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
  constexpr Vec2 GUN_SIGHT(31, 27);
  std::vector<View> all;
  for (const Duty role : {Duty::DRIVER, Duty::COMMANDER}) {
    for (const Optics::View& view : observer.optics.views(role)) {
      if (view.sight) all.push_back({view.sight->world(), view.angles});
    }
  }
  const Gunnery& guns = observer.gunnery;
  const int gun = guns.sight_weapon();
  const Node3D* muzzle = guns.muzzle_for(gun);
  const WeaponState* weapon = guns.state(gun);
  if (muzzle && weapon && weapon->gunner > 0.08 && guns.gun_failure(gun).empty())
    all.push_back({muzzle->world(), GUN_SIGHT, 0.87});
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
    if (contact.distance > 1.18 * reach || !spot(contact, views, smoke, reach)) continue;

    const auto known = previous.find(member->number);
    if (known != previous.end() && known->second.combat_id == contact.combat_id &&
        now - known->second.time <= SIGHT_LIFE) {
      const Contact& before = known->second;
      contact.first_seen = before.first_seen;
      contact.samples = std::min(8, before.samples + 1);
      if (now > before.time) {
        Vec3 measured = (contact.center - before.center) / (now - before.time);
        if (length(measured) > FASTEST) measured *= FASTEST / length(measured);
        contact.velocity = glm::mix(before.velocity, measured, 0.68);
      }
    }
    found[member->number] = contact;
  }
  return found;
}

bool Perception::spot(Contact& contact, const std::vector<View>& views, const SmokeField& smoke,
                      double reach) {
  const Vehicle& vehicle = *contact.vehicle;
  const Vec3 middle = contact.center + vehicle.world().basis[1] * (0.28 * contact.height);
  const Vec3 high = middle + UP * (vehicle.design().array("turrets").empty() ? 0.26 : 0.72);
  const double silhouette = clamp(contact.width / 3.1, 0.77, 1.11);
  const double motion = std::abs(vehicle.speed_kph) > 6 ? 1.07 : 0.94;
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
