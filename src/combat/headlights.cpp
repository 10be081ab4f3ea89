#include "combat/headlights.hpp"

#include "world/lamp_glow.hpp"

namespace tess {

namespace {

constexpr Color LIGHT = rgb(0xfff0d0);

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
    LampNode& beam = lit_.add<LampNode>("Beam");
    beam.set_pose(pose_at(middle + Vec3(0, 1.9, -0.6), {-5, 0, 0}));
    static_cast<LampLight&>(beam) = {.color = LIGHT, .energy = 5, .range = 60, .falloff = 0.6, .cone = 27};
  }
  lit_.set_visible(wanted());
}

bool Headlights::wanted() const {
  return is_dark_() && vehicle_.electrical_online();
}

void Headlights::frame(double) {
  if (lit_.visible() != wanted()) lit_.set_visible(!lit_.visible());
}

}  // namespace tess
