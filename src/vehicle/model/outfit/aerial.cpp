#include "vehicle/model/outfit/aerial.hpp"

namespace tess {

namespace {

constexpr double SEEN = 46, JUMP = 45;            // m; m/s: it was placed somewhere else
constexpr double HARDEST = 27;                    // m/s²
constexpr double DAMPING = 7.4, FREQUENCY = 7.9;  // 1/s, of a mast 1 m long

template <class V>
V shortened(const V& v, double most) {
  const double size = length(v);
  return size > most ? v * (most / size) : v;
}

}  // namespace

void Aerial::sway(const Vec3* camera, double seconds) {
  if (!root || seconds <= 0) return;
  const Vec3 at = root->world_position();
  Vec3 move = place_ ? (at - *place_) / seconds : Vec3(0.0);
  place_ = at;
  const bool far = camera && distance(*camera, at) > SEEN;
  if (far || tess::length(move) > JUMP) move = Vec3(0.0);
  const Vec3 before = velocity_;
  velocity_ = lerp(velocity_, move, ease(16, seconds));

  const Basis own = glm::transpose(orthonormalized(root->world().basis));
  const Vec3 speed = own * velocity_, push = shortened(own * ((velocity_ - before) / seconds), HARDEST);
  if (banner) {
    const double airflow = std::round(clamp(tess::length(speed) * 0.0625, 0, 1) * 20) / 20;
    if (airflow != airflow_)
      for (const MaterialRef& material : materials) material->set("airflow", airflow);
    airflow_ = airflow;
  }

  const double response = std::sqrt(strength);
  Vec2 target = -Vec2(speed.x, speed.z) * 0.004 - Vec2(push.x, push.z) * 0.012 + Vec2(0, push.y * 0.004);
  target = far ? Vec2(0.0) : shortened(target * strength, length * 0.12 * response);

  // A damped spring, exact however long the step is.
  const double slower = std::sqrt(length) / lerp(0.75, 1.25, strength / 2), damping = DAMPING / slower,
               frequency = FREQUENCY / slower;
  const double c = std::cos(frequency * seconds), s = std::sin(frequency * seconds),
               decay = std::exp(-damping * seconds);
  const Vec2 off = bend_ - target, momentum = (rate_ + off * damping) / frequency,
             swing = off * c + momentum * s;
  const Vec2 old = bend_;
  bend_ = shortened(target + swing * decay, length * 0.14 * response);
  rate_ = ((momentum * c - off * s) * frequency - swing * damping) * decay;
  // The speed that it remembers fades without ever ending.
  const bool still = dot(target, target) < 1e-12 && dot(bend_, bend_) < 3e-7 && dot(rate_, rate_) < 4e-5;
  if (still) bend_ = rate_ = Vec2(0.0);
  if (bend_ == old) return;
  for (const MaterialRef& material : materials) material->set("bend", bend_);
}

}  // namespace tess
