// The vehicle's paint.

#include "engine/core/run_facts.hpp"
#include "settings/graphics.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

// Of the hull's origin above the ground, m.
double height_of(const std::array<RunningSide*, 2>& sides) {
  double height = 0;
  for (const RunningSide* side : sides) {
    for (std::size_t i = 0; side && i < side->wheels.size(); ++i)
      height = std::max(height, side->road_radii[i] - side->wheels[i]->position().y);
  }
  return height > 0 ? height : 1;
}

}  // namespace

void VehicleModel::set_livery(const Dict& configured) {
  livery_ = configured;
  if (!coat_) {
    LiveryArt::Subject subject{.shell = body_.shell(), .height = height_of(running_sides)};
    for (const TurretFrame& turret : body_.turrets()) subject.bodies.push_back({turret.exterior, turret.id});
    for (const GunFrame& gun : body_.guns()) subject.bodies.push_back({gun.outer.barrel, gun.host});
    for (const RunningSide* side : running_sides) subject.running_sides.push_back(side);
    if (road_gear)
      for (const RoadGear::Station& station : road_gear->stations) subject.rims.push_back(station.rim);
    coat_.emplace(subject);
  }
  coat_->apply(configured, LiveryArt::Bare::WORN);
}

void VehicleModel::clear_livery_targets() {
  if (coat_) coat_->apply({});
  coat_.reset();
}

// The coat itself shows it: no surface is drawn twice.
void VehicleModel::running_dirt(double amount, double wetness) {
  constexpr double LEAST = 0.025, STEP = 0.01;
  const Vec2 soil{amount, wetness};
  if (RunFacts::has("android") && Graphics::level(Graphics::TRACKS) < Graphics::MEDIUM) return;
  if (soiled_.empty()) {
    if (amount < LEAST) return;
    soiled_.emplace_back(body_.shell().child<MeshNode>("Hull armor"));
    for (const Handle<Node3D>& part : add_on.nodes) {
      if (!part || part->parent() != &body_.shell()) continue;
      for (MeshNode* mesh : part->below<MeshNode>()) soiled_.emplace_back(mesh);
    }
  } else if (std::abs(soil.x - soil_.x) < STEP && std::abs(soil.y - soil_.y) < STEP) {
    return;
  }
  soil_ = soil;
  const double line = height_of(running_sides) - 0.3 * body_.design().dict("hull").real("height");
  for (const Handle<Drawable>& node : soiled_)
    if (node) node->set_input("soil", Vec3(soil, line));
}

}  // namespace tess
