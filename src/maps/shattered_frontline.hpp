#pragma once

// What months of shelling left of two villages and the fields between them: craters full of
// water, a burnt wood in the west, ruins on a rise in the east.
//
// What lies where is made by tools/makers/town (front_plan.cpp).

#include "maps/front_plan.hpp"
#include "world/battlefield.hpp"

namespace tess {

class ShatteredFrontline : public Battlefield {
 public:
  explicit ShatteredFrontline(std::shared_ptr<const FrontPlan> plan);

  void build_step(int step) override;
  double elevation(const Vec2& point) const override { return plan_->heights.at(point); }
  Transform spawn_pose(int team, int slot) const override;
  Vec3 support_point(int team) const override;
  Transform corner_pose(int player, const Vec2& inset) const override;
  std::vector<Vec3> road_route(const Vec3& start, const Vec3& destination, const Traveller& who,
                               const Vec3& blocked) const override;
  // Whether a vehicle of that width can drive there in a straight line.
  bool passage_open(const Vec3& from, const Vec3& to, double width, const Vec3& blocked = NOWHERE) const;

  void set_weather_wetness(double wetness) override;  // rain fills the craters

  const FrontPlan& plan() const { return *plan_; }

 private:
  static constexpr int ROW_STEPS = 8;
  struct Tile {
    Cell place;
    std::vector<const FrontPlan::Prop*> props;
  };

  void prepare();
  void place(const Tile& tile);
  void build_horizon();
  void plant_grass(int part);  // one of ROW_STEPS strips of it
  MeshRef pool(const Vec2& middle, double radius) const;
  void build_atmosphere();
  void add_smoke(const Vec3& at);
  Color meadow_color(const Vec2& point) const override;
  double smoke() const override { return 0.45; }
  MaterialRef wet_copy(const MaterialRef& dry);

  const std::shared_ptr<const FrontPlan> plan_;
  std::vector<Tile> tiles_;
  RoadGraph roads_;
  StaticBody* terrain_ = nullptr;
  MaterialRef ground_, grass_paint_;
  std::map<MaterialRef, MaterialRef> wet_;  // by the dry ones
  std::vector<MeshNode*> waters_;
  double wetness_ = 0;
};

}  // namespace tess
