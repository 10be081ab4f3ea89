#include "battle/crews/feelers.hpp"

#include <algorithm>
#include <cmath>

#include "battle/crews/level.hpp"
#include "ground/crushable.hpp"

namespace tess {

namespace {

constexpr double LOW = 0.4;                                // m below the middle of a vehicle
constexpr double REACH = 12, REACH_A_KPH = 0.2, MORE = 9;  // m ahead; the faster, the farther, but no more
constexpr double BESIDE = 0.42, BEHIND_BESIDE = 0.35;      // widths from its middle to the outer rays
constexpr double NEAR = 10.5;                              // m ahead that close a side
constexpr double BEHIND = 3.2;                             // m free behind it that it needs to back
constexpr double NOSE = 0.55, TIGHT = 1.25;                // lengths from the middle, m before that
constexpr double DRIVABLE = 0.61;  // upward share of a slope's normal: no more than 52° steep

}  // namespace

Feelers::Feelers(Vehicle& tank, const Vec2& span) : tank_(tank), span_(span) {
  ray_.mask = Layers::SUPPORT | Layers::VEHICLE | Layers::BORDER;
  ray_.except = {&tank};
  if (Crushable::yields_to(tank.report.mass)) ray_.passes = Layers::CRUSHABLE;
  ray_.back_faces = false;
}

// Not ground that one can drive up; sloping armour isn't.
bool Feelers::meets(const Vec3& from, const Vec3& way) {
  ray_.from = from;
  ray_.to = from + way;
  return World::current().cast(ray_, hit_) &&
         (hit_.normal.y <= DRIVABLE || dynamic_cast<const Vehicle*>(hit_.body.get()));
}

void Feelers::feel() {
  const Vec3 forward = level(-tank_.world().basis[2]), aside(-forward.z, 0, forward.x);
  ahead = INF;
  left = right = gives_way = false;
  for (const int side : {-1, 0, 1}) {
    const Vec3 from = tank_.world_position() + aside * (side * BESIDE * span_.x) - UP * LOW;
    if (!meets(from, forward * (REACH + clamp(REACH_A_KPH * std::abs(tank_.speed_kph), 0, MORE)))) continue;
    const double gap = distance(from, hit_.point);
    if (gap < ahead) {
      const auto* other = dynamic_cast<const Vehicle*>(hit_.body.get());
      gives_way = other && !other->wrecked() && !other->is_parked();
      ahead = gap;
    }
    if (gap >= NEAR) continue;
    left |= side <= 0;
    right |= side >= 0;
  }
  rear_clear = rear_free(BEHIND);
}

bool Feelers::rear_free(double room) {
  const Basis& axes = tank_.world().basis;
  for (const double side : {-BEHIND_BESIDE, 0.0, BEHIND_BESIDE})
    if (meets(tank_.world_position() - UP * LOW + axes[0] * (side * span_.x),
              axes[2] * (0.5 * span_.y + room)))
      return false;
  return true;
}

bool Feelers::tight() const {
  return ahead <= NOSE * span_.y + TIGHT;
}

}  // namespace tess
