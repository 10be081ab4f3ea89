#pragma once

// A round in flight (exterior ballistics). It meets scenery by a ray and vehicles by their own armour,
// bounces, passes through or bursts, and tells of every contact.
//
//   auto shell = std::make_unique<Projectile>(round, muzzle, velocity);
//   shell->vehicles = &receivers;
//   shell->impact_event.connect(this, &CombatScreen::impact);

#include <optional>
#include <vector>

#include "effects/effect_pool.hpp"
#include "engine/physics/world.hpp"
#include "ground/surfaces.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

// One firing, as the battle knows it.
struct ShotRecord {
  int vehicle = -1;  // combat id
  int weapon = 0;    // gun id
  std::optional<WeaponKind> kind;
  int serial = 0;
  int lane = -1;
  Vec3 point{0.0}, direction{0.0}, velocity{0.0};
  double time = 0;  // ms
  RoundKind ammo = RoundKind::AP;
};

struct ImpactEvent {
  Vec3 point{0.0};
  Handle<Body> target;         // a vehicle or scenery; null for a burst in the air
  Vehicle* vehicle = nullptr;  // the target, when it is one
  Vec3 normal{0.0}, direction{0.0};
  double speed = 0;
  SurfaceKind surface = SurfaceKind::METAL;
  Round round;
  const CombatResult* result = nullptr;     // of a vehicle
  std::optional<Arms::ImpactResult> plate;  // of armoured scenery
  bool detonated = false, air_burst = false;
  int attacker_id = -1;
  ShotRecord shot;
};

class Projectile : public Node3D {
 public:
  static constexpr Vec3 GRAVITY{0, -9.81, 0};
  static constexpr double SHELL_LIFE = 6, MACHINE_GUN_LIFE = 3.1;  // s

  // Everything here is set before it comes into the tree, where it starts from its position.
  Projectile(const Round& round, const Vec3& start, const Vec3& velocity);

  Vec3 velocity{0.0};
  Handle<Body> ignore;                                     // who fired it
  const std::vector<Handle<Vehicle>>* vehicles = nullptr;  // that it can meet; the live list
  int attacker_id = -1;
  ShotRecord shot;
  bool laboratory = false;         // an experiment
  bool presentation_only = false;  // it meets nothing
  Handle<EffectPool> visual_pool;  // where its streak comes from
  bool priority_visual = false;

  Signal<const ImpactEvent&> impact_event;
  Signal<> flight_finished;  // once

  void retire();

  // ---- Without a shell

  static double lifetime(const Round& round);
  static Vec3 flight_position(const Vec3& origin, const Vec3& velocity, const Round& round, double seconds);
  // The first contact; none: it meets nothing in its life.
  static std::optional<Vec3> predict_impact(const Vec3& start, const Vec3& velocity, const Round& round,
                                            const Handle<Body>& ignore,
                                            const std::vector<Handle<Vehicle>>& vehicles, double step);
  struct Solution {
    Vec3 velocity{0.0};  // along the barrel
    double time = 0;     // s of flight
  };
  // How to fire to hit what lies that far away; none: it can't be reached.
  static std::optional<Solution> aim_solution(const Vec3& displacement, const Round& round,
                                              const Vec3& carrier_velocity = Vec3(0.0), bool high = false);

 private:
  struct Contact;
  void entered() override;
  void leaving() override;
  void step(double seconds) override;
  void add_streak();
  void turn_along();
  bool armed() const { return std::isfinite(fuse_left_); }
  void strike(const Contact& contact, const Vec3& start, const Vec3& direction, double speed);
  void strike_vehicle(ImpactEvent& event, const Contact& contact, const Vec3& start);
  void strike_scenery(ImpactEvent& event, const RayHit& hit);
  void bounce(const Vec3& point, const Vec3& normal);
  void pass(double remaining, const Vec3& end, double beyond, std::optional<double> fuse);
  static std::optional<Contact> meet(const Vec3& start, const Vec3& end, Ray& ray, RayHit& hit,
                                     const std::vector<Handle<Vehicle>>& vehicles,
                                     const std::vector<Handle<Body>>& except);

  Round round_;
  double life_ = 0, carry_ = 1, fuse_left_ = INF;
  std::vector<Handle<Body>> passed_;
  Handle<MeshNode> trail_;
  Ray ray_;
  RayHit hit_;
  bool retired_ = false;
};

}  // namespace tess
