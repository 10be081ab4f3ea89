#pragma once

// The battle that the graphics quality test measures: the same six vehicles on the same map in
// the same weather, always. A script holds the camera and the player's vehicle, and sees to it
// that there is fire, smoke and reactive armour to be drawn. It also counts what really happened,
// so that a test without all that is worth nothing.

#include "battle/encounter.hpp"
#include "ui/pages/quality_battle.hpp"
#include "vehicle/body/armor_shell.hpp"

namespace tess {

class Scenario : public Encounter, public QualityScenario {
 public:
  static constexpr const char* FIELD = "town";
  static constexpr std::uint32_t SEED = 451270;
  static constexpr int PRESETS[]{-21, -10, -16, -12, -13, -14};  // the first is the player's
  static constexpr double LANE_Z[]{-14, 2, 10};                  // m from the objective

  static EncounterPlan plan(const Formation::Vehicles& presets);  // in the order of PRESETS
  explicit Scenario(const EncounterPlanRef& plan);

  // ---- For the test
  Node& scene() override { return *this; }
  double load_progress() override;
  bool advance_loading() override;
  void prepare_presentation() override;
  void begin_segment(const std::string& key) override;
  int reactive_hits() override { return reactive_hits_; }
  Dict coverage() override;

 protected:
  void entered() override;
  std::unique_ptr<MatchHud> make_match_hud() override;
  void step(double seconds) override;
  void frame(double seconds) override;
  void impact(const ImpactEvent& event) override;
  void driver_input(InputEvent&) override {}

 private:
  struct Pose {
    double yaw = 0, pitch = 0;
  };
  static Pose weapon_pose(const Vehicle& vehicle);
  static Vehicle* fit(const Member& member);  // null when it can't fight any more
  Member* opposite(const Member& member);
  Vec3 objective() const;

  using Lane = std::array<Vec2, 2>;  // x and z of both ends
  Lane find_lane(int lane, double distance, std::span<const Lane> taken) const;
  void place(double distance);
  void prime_effects();
  void present();
  void drive();
  void select_reactive_target();
  static bool would_burst(const Vehicle& vehicle, const ReactiveTile& tile, const Gunnery::Expected& next);
  void cross_fire();
  void lay_smoke();
  void take_turn(Member& member, bool volley);

  std::string measurement_ = "warm";
  double segment_time_ = 0;  // s
  double volley_at_ = 0;     // s of the segment
  int volleys_ = 0;
  bool exercised_fire_ = false;

  int shots_ = 0, hits_ = 0, reactive_hits_ = 0, fires_ = 0, smoke_clouds_ = 0, damage_reports_ = 0;
  std::vector<Vec3> fleet_starts_;
  int fleet_moved_ = 0;
  Vec3 player_start_{0.0};
  Pose gun_start_, gun_swing_;  // swing: the largest departures
  double travel_ = 0;           // m

  Handle<Node3D> warm_effects_;
  std::optional<PartKey> target_tile_;  // for one shot that sets it off
  Handle<Vehicle> tile_shooter_;
};

// Prepares the vehicles, and starts as many runs as the test wants.
class ScenarioBattle : public QualityBattle {
 public:
  std::span<const int> presets() override { return Scenario::PRESETS; }
  std::string prepare(const StoredVehicle& vehicle) override;
  QualityScenario& start(Node& parent) override;

 private:
  Formation formation_;
  Formation::Vehicles vehicles_;
};

}  // namespace tess
