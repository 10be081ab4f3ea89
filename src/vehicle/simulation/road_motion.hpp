#pragma once

// What moves a wheeled vehicle: engine, brakes and steering, and for every wheel its
// spring and its tyre.

#include <vector>

#include "vehicle/compiler/blueprint.hpp"
#include "vehicle/model/running/road_gear.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/simulation/condition.hpp"
#include "vehicle/simulation/power_plant.hpp"
#include "vehicle/simulation/running_gear.hpp"

namespace tess {

// One tyre that carries load, as prints and dust need it.
struct TireContact {
  PartKey id;
  Vec3 position{0.0}, normal{0.0};
  Vec3 forward{0.0}, velocity{0.0};  // along the ground, the way the wheel points
  double along = 0;                  // m/s
  double load = 0;                   // of its usual share of the weight
  double slip = 0;                   // 0 … 2
  TravelGround kind = TravelGround::SOIL;
  double width = 0;  // m
  int tread = 0;     // type of tyre
};

class RoadMotion {
 public:
  static constexpr double PUNCTURE = 0.34;  // health of a tyre that is flat

  struct Wheel {
    RoadGear::Station* station = nullptr;
    int side = 0;
    bool driven = false;
    RoadLayout::Steering steering;
    RoadLayout::SuspensionType suspension{};
    int tread = 0;  // type of tyre
    PartKey tire, hub, spring, joint;
    Vec3 anchor{0.0};                                    // on the hull
    double rest = 0, stroke = 0, radius = 0, width = 0;  // m
    double share = 0;                                    // of the vehicle's weight
    double inertia = 0.7;                                // kg·m²
    double rated = 0;                                    // kg
    double stiffness = 1, damping = 1;
    const RoadLayout::Tire* type = nullptr;

    double omega = 0, phase = 0, yaw = 0;   // rad/s, rad, rad
    double extension = 0, compression = 0;  // m: as seen, and as felt
    double dirt = 0, wetness = 0;           // 0 … 1
  };

  RoadMotion(RoadGear& gear, const Report& report);

  void step(RigidBody& body, const DriveOrder& order, PowerPlant& plant, const Condition& condition,
            std::span<const int> burning, double ground_wetness, double seconds);
  // Instead of it for a copy that follows its original, once it has moved and `steering` and `spin` are
  // told: its wheels stand on the ground and stir it up, but nothing is pushed.
  void follow(const RigidBody& body, const Condition& condition, double ground_wetness, double seconds);
  void halt();
  void show_damage(const Condition& condition, const PartKey& part);  // when it was hurt or mended

  double drive_health(const Condition& condition, int side) const;  // 0 … 1
  double steering_health(const Condition& condition) const;         // 0 without a steered axle
  bool can_drive(const Condition& condition) const;                 // and turn

  std::vector<Wheel> wheels;
  double steering = 0;  // −1 … 1, to the right
  // Means over the wheels that bear.
  double rolling = 0;   // m/s
  double spin = 0;      // m/s by which tyres run faster than the ground below them, by load
  double slipping = 0;  // 0 … 2
  double wetness = 0;
  double carried = 0;  // N on all wheels
  std::vector<TireContact> contacts;
  std::array<double, 4> surfaces{};  // loads by Ground::RollingSound
  double bump = 0;                   // 0 … 1, the hardest of this step
  Vec3 bump_at{0.0};
  std::vector<ContactRecord>* records = nullptr;  // to be filled while somebody looks

 private:
  struct Drive;   // what all wheels share in a step
  struct Health;  // of one wheel's parts
  struct WheelStep;
  struct Footing;
  struct Torque {
    double drive = 0, brake = 0;  // N·m
  };
  Health health_of(const Condition& condition, const Wheel& wheel) const;
  double shaft_health(const Health& health) const;

  void begin();
  double other_side(std::size_t wheel) const;
  WheelStep prepare(const RigidBody& body, Wheel& wheel, const Health& health, const Drive& drive) const;
  Footing stand(const RigidBody& body, const WheelStep& now, double other);
  void stir(const WheelStep& now, const Footing& footing, double slip);
  void place(const WheelStep& now, const Footing& footing);
  void conclude();

  void move(RigidBody& body, const WheelStep& now, double other);
  double roll(RigidBody& body, const WheelStep& now, const Footing& footing, const Torque& torque,
              ContactRecord& record);
  void push_off(RigidBody& body, const WheelStep& now, double length);
  bool cast(const Vec3& from, const Vec3& to);

  RoadGear& gear_;
  const Report& report_;
  std::vector<double> fractions_;  // of each wheel's stroke, before the step
  Ray ray_;
  RayHit hit_;
};

}  // namespace tess
