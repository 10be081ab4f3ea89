#include "combat/headlights.hpp"

#include "engine/physics/world.hpp"
#include "ground/surfaces.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "world/lamp_glow.hpp"

namespace tess {

namespace {

constexpr Color LIGHT = rgb(0xfff4e2);
constexpr double RANGE = 60, LOOK_AGAIN = 0.2;  // m; s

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
        .color = LIGHT, .energy = 4.4, .range = RANGE, .falloff = 0.6, .cone = 27};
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
    reach_ = free_way();
  }
  beam_->range = lerp(beam_->range, reach_, ease(6, seconds));
}

// Lamps throw no shadows: a beam that ends soon behind a wall doesn't light what is farther away.
double Headlights::free_way() const {
  const Transform& lamp = beam_->world();
  const Vec3 view = lamp.direction(FORWARD), ahead = normalized(Vec3(view.x, 0, view.z));
  double farthest = 0;
  for (const double aside : {-0.25, 0.0, 0.25}) {
    Ray ray{.from = lamp.origin, .to = lamp.origin + (ahead + cross(ahead, UP) * aside) * RANGE};
    ray.mask = Layers::SUPPORT;
    RayHit hit;
    if (!World::current().cast(ray, hit)) return RANGE;
    farthest = std::max(farthest, distance(ray.from, hit.point));
  }
  return std::min(1.5 * farthest + 5, RANGE);
}

}  // namespace tess
