#pragma once

// A vehicle that drives, fights and suffers: one rigid body, stepped 60 times a second.
//
// It is the order of things, not the things: each subject is a small object of its own
// that can be tried without a vehicle. Their state may be read by everybody; whoever
// plays a peer's vehicle writes it too. What a subject needs of another comes in as an
// argument.
//
//   auto vehicle = Vehicle::prepare(blueprint, spot);
//   vehicle->combat_id = 3;
//   Vehicle& mine = tree.top().add(std::move(vehicle));
//   mine.set_engine(true);
//   mine.controls = {0, 1};

#include <memory>
#include <optional>

#include "engine/core/random.hpp"
#include "vehicle/body/armor_shell.hpp"
#include "vehicle/compiler/blueprint.hpp"
#include "vehicle/crew/crew_change.hpp"
#include "vehicle/simulation/battle_work.hpp"
#include "vehicle/simulation/crew_motion.hpp"
#include "vehicle/simulation/damage_control.hpp"
#include "vehicle/simulation/hatches.hpp"
#include "vehicle/simulation/optics.hpp"
#include "vehicle/simulation/rescue.hpp"
#include "vehicle/simulation/road_motion.hpp"
#include "vehicle/simulation/smoke_control.hpp"
#include "vehicle/simulation/track_drive.hpp"

namespace tess {

class Vehicle : public RigidBody,
                public VehicleEvents,
                private Gunnery::Carrier,
                private CrewChange::Carrier {
 public:
  // Not in the tree yet; stands on the ground at `origin`. The blueprint must be ready.
  static std::unique_ptr<Vehicle> prepare(const Blueprint& blueprint, const Vec3& origin = Vec3(0.0));

  explicit Vehicle(const Blueprint& blueprint);

  // ---- What screens, computer crews and peers want of it

  int combat_id = -1;  // its number in shots, results and messages; set before it enters the tree
  Vec2 controls{0.0};  // x steering to the right, y throttle forward; no longer than 1
  bool braking = false;
  std::optional<Vec3> aim_target;  // where the guns are to point, in the world; none: they stay
  bool battle_hold = false;        // nobody may do anything yet
  double ground_wetness = 0;       // 0 dry … 1

  bool set_engine(bool enabled, bool ready = false);  // false when it is refused
  void halt_motion();                                 // after it was placed somewhere
  // Of a copy that takes no steps, once it was moved: its wheels stand on the ground and stir it up as
  // those of its original do.
  void follow_ground(double seconds);

  // ---- What it is

  const Shared<DesignContext> context;  // the compiled design with all that was measured on it
  Report report;                        // its own copy: what it loses changes it
  const Dict& design() const { return context->design; }
  double camera_length() const;  // m that a following camera should frame

  VehicleBody& body;
  ArmorShell armor;
  VehicleModel& model;
  Condition condition;
  Electrical electrics;
  PowerPlant plant;
  std::optional<TrackDrive> tracks;  // one of these two
  std::optional<RoadMotion> road;    // on tyres
  SpentMass spent;
  Random damage_rng = Random::by_chance();
  Gunnery gunnery;
  DamageControl damage;
  CrewChange crew_change;
  CrewMotion crew_motion;
  BattleWork work;
  SmokeControl smoke;
  Optics optics;
  Hatches hatches;

  double speed_kph = 0;  // forward
  bool wrecked() const { return damage.wrecked; }

  // ---- How it is

  bool operation_locked() const override;
  std::string operation_fault() const override;  // why, as players read it; empty when it is not
  std::string trouble() const;                   // what is wrong with it; empty when nothing is
  std::string combat_status() const;             // its condition in words
  bool is_parked() const;
  bool generator_online() const override { return plant.running && plant.can_start(); }
  bool electrical_online() const override;

 private:
  void entered() override;
  void step(double seconds) override;
  std::optional<Vec3> aim() const override { return aim_target; }
  double hatch_opening(int cupola) const override;
  const Staffing::Health& crew_health() const override { return condition.crew; }
  bool has_lanes(int gun) const override;
  bool detached(int turret) const override;
  void transfer_crew(int source, int target, int person) override;
  void refresh_crew_rates() override;
  void give_up();  // it is destroyed
  void show_running(double seconds);
  void update_mass(bool at_once);

  Rescue rescue_{*this, design(), report};
  double unfelt_ = 0;  // s that a copy has not looked at the ground
};

}  // namespace tess
