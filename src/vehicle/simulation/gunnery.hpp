#pragma once

// All weapons of one vehicle: aiming, loading and firing. Refusals are texts for the
// player; the last one stays in `last_fire_fault`.
//
// Its source lies in four files: gunnery.cpp (who can do what), aiming.cpp, main_guns.cpp
// and feed_lanes.cpp (autocannons and machine guns).

#include <map>
#include <optional>
#include <set>

#include "engine/core/random.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/simulation/power_plant.hpp"
#include "vehicle/simulation/stowage.hpp"
#include "vehicle/simulation/vehicle_events.hpp"
#include "vehicle/simulation/weapon_state.hpp"

namespace tess {

class RigidBody;
class VehicleBody;
class VehicleModel;

class Gunnery {
 public:
  // What it needs of the vehicle that it stands on.
  class Carrier {
   public:
    virtual ~Carrier() = default;
    virtual std::string operation_fault() const = 0;  // empty: it may be operated
    virtual std::optional<Vec3> aim() const = 0;      // a point in the world; none: the guns stay
    virtual bool electrical_online() const = 0;
    virtual bool generator_online() const = 0;
    virtual double hatch_opening(int cupola) const = 0;  // 0 … 1 of the lid that a gun needs open
  };
  struct Parts {
    Carrier& carrier;
    RigidBody& body;
    VehicleModel& model;
    const VehicleBody& frames;
    const Report& report;
    const Condition& condition;
    const PowerPlant& plant;
    SpentMass& spent;
    Random& random;
    VehicleEvents& events;
  };
  explicit Gunnery(const Parts& parts);

  void operate(double seconds);  // once in a fixed step
  void refresh_crew(std::span<const CrewMember> roster, const Staffing::Health& health);
  void fill_lanes();  // once the crew is there

  // ---- State

  std::vector<WeaponState> states;  // in the design's order
  WeaponState* state(int gun);
  const WeaponState* state(int gun) const;
  int active_gun = 0;             // 0: none
  std::vector<int> machine_guns;  // the preferred ones first
  int ammo = 0;                   // rounds on board for all guns
  Stowage stowage;
  std::map<int, PitchGroup> pitch_groups;  // by the gun whose drive moves them
  std::map<int, double> turret_angles;     // rad
  Vec2 aim_motion{0.0};  // of the active gun: share of the possible traverse and elevation, −1 … 1
  std::string last_fire_fault;

  // ---- Firing

  bool fire(int gun = 0);                             // 0: the active one
  std::string gun_failure(int gun) const;             // why it can't fire; empty when it can
  bool needs_hatch(const WeaponState& weapon) const;  // open, to stand there and fire it
  Node3D* muzzle_for(int gun) const;                  // null when there is none
  struct Expected {
    Vec3 origin{0.0}, velocity{0.0};
    Round round;
  };
  std::optional<Expected> sight_round(int gun) const;  // what it would fire next
  double spread(int gun) const;  // radius of its scatter at unit distance, as it and its gunner are now

  bool select_ammo(RoundKind kind);  // of the active gun
  std::string reload_status(const WeaponState& weapon) const;
  const WeaponState* current_weapon() const { return state(active_gun); }
  int sight_weapon() const;  // the active gun, else a machine gun; 0 for none
  bool high_arc(int gun) const;
  void set_high_arc(int gun, bool enabled);

  // ---- Automatic weapons

  std::vector<int> firing_order(const WeaponState& weapon) const;  // lanes
  double lane_health(const FeedLane& lane) const;
  int loaded_count(const FeedLane& lane) const;
  RoundKind next_round(const WeaponState& weapon, const FeedLane& lane) const;
  bool reload_autocannon();               // tops up the active gun's feeds
  void discard_lane(int gun, int side);   // its feed is destroyed
  int lose_rounds(int store, int count);  // from its end; how many there were
  std::string autocannon_status(const WeaponState& weapon) const;

  bool has_machine_gun() const { return !machine_guns.empty() || bow_index >= 0; }
  int usable_machine_gun() const;  // one that points at the aim, if there is one; 0 for none
  bool fire_machine_gun();
  struct MachineGunReadout {
    int count = 0, total = 0;
    std::string status;
    double reload = 0;
    bool hot = false;
  };
  MachineGunReadout machine_gun_readout() const;

  // The machine gun in the bow is a module, not a station.
  static const Round BOW_ROUND;
  int bow_ammo = 0, bow_index = -1;  // module of its mount
  double bow_cooldown = 0;
  bool fire_bow();
  std::string bow_fault() const;

  // ---- Several guns on one trigger

  using WeaponLink = Design::WeaponLink;
  bool player_controls = false;  // the links count for the player only
  WeaponLink link = WeaponLink::INDEPENDENT;
  std::vector<int> linked;
  bool set_link(int mode);
  int fire_linked(bool automatic_only = false);  // guns that fired; `automatic_only`: the trigger is held
  int fire_group(bool automatic_only = false);

  // ---- Of a copy whose shots are decided elsewhere: its barrels recoil all the same

  void show_shot(int gun, std::optional<int> side);  // the barrel of an automatic gun
  void move_barrels(double seconds);                 // instead of operate()

  // ---- How fast guns move

  double coordination() const;                                      // how well the commander leads
  double aim_rate(int drive, double by_hand, double driven) const;  // °/s that a drive gives now

 private:
  struct Aimed {  // what has been moved in this step
    std::vector<int> guns, turrets, owners;
  };
  void setup();
  void add_weapon(const Dict& gun);

  void aim_at(const Vec3& target, double seconds);
  bool points_at(int gun, const Vec3& target) const;
  bool can_fire_machine_gun(int gun) const;
  void aim_gun(const WeaponState& weapon, const Vec3& target, Aimed& done, double rate, double seconds);
  void swivel(const WeaponState& weapon, const Vec3& target, double rate, double seconds);
  void traverse(const WeaponState& weapon, const Vec3& target, double rate, double seconds);
  void elevate(const WeaponState& weapon, const Vec3& target, double rate, double seconds);
  double stabilizer_assist(int module, const Vec3& axis, double error, double seconds) const;

  void tick_main_gun(WeaponState& weapon, double seconds);
  void begin_cycle(WeaponState& weapon, double loading);
  void move_barrel(WeaponState& weapon, double seconds);
  void tell_cycle(const WeaponState& weapon, double before) const;
  double loading_duration(const WeaponState& weapon) const;
  void begin_reload(WeaponState& weapon, RoundKind kind);
  bool draw_round(WeaponState& weapon, RoundKind kind);
  double spread(const WeaponState& weapon, double barrel) const;
  void emit_round(const WeaponState& weapon, const Round& round, const Node3D& muzzle, double barrel,
                  double recoil = 1);
  double free_stroke(const WeaponState& weapon) const;
  bool autoloader_failed(const WeaponState& weapon) const;
  std::string autoloader_fault(const WeaponState& weapon) const;
  bool loader_holds(const WeaponState& weapon, RoundKind kind) const;
  int free_cell(const WeaponState& weapon) const;
  bool stage_round(WeaponState& weapon);
  void show_store(int module);
  bool module_gone(int module) const;  // with a turret that was thrown off

  void move_lane(const WeaponState& weapon, FeedLane& lane, double seconds);
  void tick_lanes(WeaponState& weapon, double seconds);
  bool fire_lanes(WeaponState& weapon);
  void start_lane_reload(const WeaponState& weapon, FeedLane& lane);
  void refill(WeaponState& weapon, FeedLane& lane);
  void unload(WeaponState& weapon, FeedLane& lane, bool discard);
  void spend(WeaponState& weapon, const FeedLane& lane, RoundKind kind, int rounds = 1);
  Vec3 feed_point(const WeaponState& weapon, const FeedLane& lane) const;  // vehicle space
  double lane_round_mass(const WeaponState& weapon, RoundKind kind) const;

  struct Module {
    ModuleKind kind{};
    int host = 0;
    bool powered = false;  // a gun's drive that the engine moves
  };

  Parts parts_;
  std::vector<Module> modules_;         // in the design's order
  std::map<int, double> turret_speed_;  // rad/s, of those that have to be swung
  Vec2 drive_scale_{1.0};
};

}  // namespace tess
