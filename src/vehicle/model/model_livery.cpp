// The vehicle's paint.

#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/running/running_layout.hpp"

namespace tess {

void VehicleModel::find_paint() {
  LiveryArt::Subject subject{.shell = body_.shell(), .height = RunningLayout::resting_height(body_.design())};
  for (const TurretFrame& turret : body_.turrets()) subject.bodies.push_back({turret.exterior, turret.id});
  for (const GunFrame& gun : body_.guns()) subject.bodies.push_back({gun.outer.barrel, gun.host});
  for (const RunningSide* side : running_sides) subject.running_sides.push_back(side);
  if (road_gear)
    for (const RoadGear::Station& station : road_gear->stations) subject.rims.push_back(station.rim);
  coat_.emplace(subject);
}

void VehicleModel::set_livery(const Dict& configured) {
  livery_ = configured;
  // The painted parts are gathered once and kept until clear_livery_targets(), so a further livery
  // goes onto the same parts without another search.
  if (!coat_) find_paint();
  coat_->apply(configured, LiveryArt::Bare::WORN);
}

// Applies an empty livery before it lets go of the coat, so that the next set_livery() gathers the
// parts afresh. livery_ keeps the last configuration.
void VehicleModel::clear_livery_targets() {
  if (coat_) coat_->apply({});
  coat_.reset();
}

}  // namespace tess
