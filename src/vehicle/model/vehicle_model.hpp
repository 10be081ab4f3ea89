#pragma once

// How a vehicle looks: everything that is seen hangs on the frames of its VehicleBody and
// moves with them. The steps of building one are in files of their own, model_*.cpp.

#include <array>
#include <deque>
#include <map>

#include "vehicle/model/ammo_art.hpp"
#include "vehicle/model/running_side.hpp"
#include "vehicle/model/weapon_station.hpp"

namespace tess {

class VehicleModel : public Node {
 public:
  enum class Detail {
    WORKSHOP,  // everything can be opened and looked at
    BATTLE     // what nobody sees is plain, what stands still is drawn together
  };

  // Adds itself to the body. Armoured parts that are modelled (mantlets, hatches, devices …)
  // join the shell. `solid` takes their contacts; without one it is a model for the workshop.
  static VehicleModel& dress(VehicleBody& body, ArmorShell& armor, RigidBody* solid);

  VehicleModel(VehicleBody& body, ArmorShell& armor, RigidBody* solid);

  const Detail detail;

  // ---- Turning and firing; see VehicleBody for the angles

  void set_turret_angle(int id, double radians);
  void swivel_gun(int id, double radians);
  void elevate_gun(int id, double degrees);
  WeaponStation* weapon(int gun);     // null when there is none
  std::deque<WeaponStation> weapons;  // coaxial ones last
  Handle<Node3D> bow_muzzle;          // of the first machine gun in the hull; null without one

  RigidBody& detach_turret(int id, double mass);  // thrown off; the body that it is now

  void update_ammo(int module, const Magazine& rounds);  // what lies there now

  // ---- Running
  std::array<RunningSide*, 2> running_sides{};  // null on wheels

  // Speeds in m/s of the belts, and of the ground for wheels without one.
  void move_belts(const std::array<double, 2>& speed, double seconds,
                  const std::array<double, 2>& rolling = {});

  const Metals& metals() const { return metals_; }

 private:
  void build();
  void add_shell(int host);
  void add_ring(const TurretFrame& turret);
  void add_running_gear();

  void move_gun_contacts(int gun);

  struct Store {
    double caliber = 0;  // mm
    Ammo::RoundBatches rounds;
  };
  std::map<int, Store> stores_;  // by module

  VehicleBody& body_;
  ArmorShell& armor_;
  RigidBody* solid_;
  Metals metals_;  // the vehicle's coat, machined accents, and what is dark
};

}  // namespace tess
