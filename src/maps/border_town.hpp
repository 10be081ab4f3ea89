#pragma once

// A village near a border that its people left yesterday: streets around a market, gardens
// behind stone walls, fields all around. The teams come from west and east.
//
// What stands where is made by tools/makers/town.

#include "ground/surfaces.hpp"
#include "maps/town_plan.hpp"
#include "world/battlefield.hpp"

namespace tess {

class BorderTown : public Battlefield {
 public:
  explicit BorderTown(std::shared_ptr<const TownPlan> plan);

  void build_step(int step) override;
  double elevation(const Vec2& point) const override { return plan_->heights.at(point); }
  Transform spawn_pose(int team, int slot) const override;
  Vec3 support_point(int team) const override;
  std::vector<Vec3> road_route(const Vec3& start, const Vec3& destination, const Traveller& who,
                               const Vec3& blocked) const override {
    return roads_.route(start, destination, who, blocked);
  }

  const TownPlan& plan() const { return *plan_; }

 private:
  void leaving() override;

  void build_ground();
  void build_roads();

  // ---- See border_town_dressing.cpp

  void build_houses();
  void build_props();
  struct Planting;
  void build_plants();
  void build_horizon();
  Node3D& place(Node& parent, const TownPlan::Thing& thing, const Vec3& shift = {});
  void stop_shots(MeshNode& part, SurfaceKind surface);

  const std::shared_ptr<const TownPlan> plan_;
  std::map<const Mesh*, Shape> outlines_;  // of the plan's models
  RoadGraph roads_;
  StaticBody* terrain_ = nullptr;
  MaterialRef ground_;
  std::optional<SurfacePlan> cover_;
  bool hides_by_houses_ = false;  // leaves out what stands behind them
  bool hid_before_ = false;
};

}  // namespace tess
