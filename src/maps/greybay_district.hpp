#pragma once

// A district of high houses around a crossing. One fights along the avenue, or around it
// through the shopping street, a car park and a building site. All of it is flat.
//
// What stands where is made by tools/makers/city.

#include "maps/city_plan.hpp"
#include "world/battlefield.hpp"

namespace tess {

class GreybayDistrict : public Battlefield {
 public:
  explicit GreybayDistrict(std::shared_ptr<const CityPlan> plan);

  void build_step(int step) override;
  double elevation(const Vec2&) const override { return 0; }
  Transform spawn_pose(int team, int slot) const override;
  Vec3 support_point(int team) const override { return on_ground(plan_->support[team]); }
  Transform corner_pose(int player, const Vec2& inset) const override;
  Vec3 patrol_point(int player, int step) const override;
  std::vector<Vec3> road_route(const Vec3& start, const Vec3& destination, const Traveller& who,
                               const Vec3& blocked) const override;
  // Whether a vehicle of that width can drive there in a straight line.
  bool passage_open(const Vec3& from, const Vec3& to, double width, const Vec3& blocked = NOWHERE) const;

  void set_time_of_day(TimeOfDay time) override;  // windows shine in the dark

 private:
  struct Zone {
    std::vector<const CityPlan::House*> houses;
    std::vector<const CityPlan::Prop*> props;
  };

  Color meadow_color(const Vec2&) const override { return LAWN; }
  void prepare();
  MaterialRef street_paint() const;
  void build_streets();
  void build_zone(const Zone& zone);
  void park(Node& parent, const CityPlan::Prop& prop, const CityPlan::Solid& solid);
  void build_outskirts(const CityPlan::Block& block);
  void build_lanes();
  void plant_trees();
  void grow_lawns();
  void build_hills();
  void light_streets();

  MeshRef mesh(const std::string& model);  // in this map's paint; null when there is none
  void show_house(Node& parent, const CityPlan::House& house, bool in_background = false);
  MeshNode* show_prop(Node& parent, const CityPlan::Prop& prop);  // null when there is none
  std::optional<Vec3> reachable_lane(const Vec3& point, double width) const;

  static constexpr Color LAWN = rgb(0x646842);
  const std::shared_ptr<const CityPlan> plan_;
  std::array<Zone, 8> zones_;
  std::map<std::string, MeshRef, std::less<>> kit_;  // while it is built
  MaterialRef walls_, lamps_;
  std::vector<Vec3> lane_points_;
  RoadGraph lanes_;
  bool seen_ = false;  // somebody looks at it
};

}  // namespace tess
