/*
 * A small battlefield for tests, built in a single step, where every height is zero and each road
 * is a straight line from start to destination. It borrows the town's minimap so that there is a
 * picture to show.
 */
#pragma once

#include "maps/battle_maps.hpp"
#include "world/battlefield.hpp"

namespace tess {

// Flat ground, an objective between two sides that start out of each other's reach, and a parked car.
class Meadow : public Battlefield {
 public:
  Meadow() {
    bounds = {{-140, -140}, {140, 140}};
    build_steps = 1;
    minimap_picture = open_minimap = BattleMaps::find("town")->minimap();
  }
  void build_step(int) override {
    // Two thick and centred at -1, so its top lies at 0, as elevation() says.
    add<StaticBody>("Floor").add_shape(Shape::box({4000, 2, 4000}), at({0, -1, 0}));
    build_objective({0, 0}, 15);
    add_crushable(*this, at({60, 0, 60}), {1.8, 1.4, 4.3}, SurfaceKind::METAL);
  }
  double elevation(const Vec2&) const override { return 0; }
  Transform spawn_pose(int team, int slot) const override {
    const double side = team == 0 ? 1 : -1;
    // Team 0 stands at z = 125 and looks towards -z, team 1 at -125 the other way. Slots 0, 1 and
    // 2 stand at x = -12, 0 and 12, inside the bounds of 140.
    return {facing({0, 0, -side}), {12.0 * (slot - 1), 0, 125 * side}};
  }
  Vec3 support_point(int team) const override { return {0, 0, team == 0 ? 60.0 : -60.0}; }
  std::vector<Vec3> road_route(const Vec3& start, const Vec3& destination, const Traveller&,
                               const Vec3&) const override {
    return {start, destination};
  }
};

}  // namespace tess
