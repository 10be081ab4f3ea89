#include "combat/headlights.hpp"

#include "engine/physics/world.hpp"
#include "ground/surfaces.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "world/lamp_glow.hpp"

namespace tess {

namespace {

constexpr Color LIGHT = rgb(0xfff4e2);
constexpr double RANGE = 60, LOOK_AGAIN = 0.2;  // m; s
constexpr double ENERGY = 4.4, FALLOFF = 0.6;

}  // namespace

Headlights::Headlights(Vehicle& vehicle, std::function<bool()> is_dark)
    : Node3D("Headlights"), vehicle_(vehicle), is_dark_(std::move(is_dark)), lit_(add<Node3D>("Lit")) {
  const std::vector<Vec3>& lamps = vehicle.model.headlamps;
  static const MeshRef glow = LampGlow::make(LIGHT, 0.42, true);
  Vec3 middle(0.0);
  for (const Vec3& lamp : lamps) {
    MeshNode& shown = lit_.add<MeshNode>("Glow", glow);
    shown.set_position(lamp);
    shown.shadow = Casting::OFF;
    middle += lamp / double(lamps.size());
  }
  if (!lamps.empty()) {
    // One beam for all. It comes from above, as lamps so low would hardly touch the ground.
    beam_ = &lit_.add<LampNode>("Beam");
    beam_->set_pose(pose_at(middle + Vec3(0, 1.9, -0.6), {-5, 0, 0}));
    static_cast<LampLight&>(*beam_) = {
        .color = LIGHT, .energy = ENERGY, .range = RANGE, .falloff = FALLOFF, .cone = 27};
  }
  lit_.set_visible(wanted());
}

bool Headlights::wanted() const {
  return is_dark_() && vehicle_.electrical_online();
}

void Headlights::frame(double seconds) {
  if (lit_.visible() != wanted()) lit_.set_visible(!lit_.visible());
  if (!lit_.visible() || !beam_) return;
  look_again_ -= seconds;
  if (look_again_ <= 0) {
    look_again_ = LOOK_AGAIN;
    look_ahead();
  }
  beam_->range = lerp(beam_->range, reach_, ease(6, seconds));
  beam_->energy = lerp(beam_->energy, energy_, ease(6, seconds));
}

// Lamps throw no shadows: a beam that ends soon behind a wall doesn't light what is farther away.
void Headlights::look_ahead() {
  const Transform& lamp = beam_->world();
  const Vec3 view = lamp.direction(FORWARD), ahead = normalized(Vec3(view.x, 0, view.z));
  std::array<double, 3> free{};
  for (int i = 0; i < 3; ++i) {
    const double aside = 0.25 * (i - 1);
    Ray ray{.from = lamp.origin, .to = lamp.origin + (ahead + cross(ahead, UP) * aside) * RANGE};
    ray.mask = Layers::SUPPORT;
    RayHit hit;
    free[i] = World::current().cast(ray, hit) ? distance(ray.from, hit.point) : INF;
  }
  std::ranges::sort(free);
  reach_ = std::min(1.5 * free[2] + 5, RANGE);
  // A wall close by gets no more light than one far away: else it would be nothing but white. One
  // post alone doesn't count.
  energy_ = ENERGY * std::pow(std::min(free[1], RANGE) / RANGE, FALLOFF);
}

}  // namespace tess
