#pragma once

// How a tracked vehicle stands on the ground and drives over it: suspension, grip and
// the speed of both belts. Forces in newtons, speeds in m/s, side 0 is the left one.

#include <array>
#include <optional>
#include <vector>

#include "vehicle/simulation/power_plant.hpp"
#include "vehicle/simulation/running_gear.hpp"

namespace tess {

class RunningSide;

// The ground under one belt in one step, gathered over all its wheels.
struct TrackContact {
  Vec3 position{0.0}, normal{0.0}, velocity{0.0};  // means by load, in the world
  double load = 0;                                 // N; 0: it touches nothing, the rest says nothing
  double along = 0;                                // load × speed along the track, summed
  double slip = 0;                                 // mean sideways speed
  double peak = 0;                                 // largest load of one wheel
  double dirt = 0;                                 // mean of the ground
  double wet = 0;                                  // load × moisture, summed
  double traction_cap = 0;                         // N that the ground can take
  TravelGround kind = TravelGround::SOIL;          // under the wheel with the largest load
};

class TrackDrive {
 public:
  TrackDrive(const Dict& design, const Report& report, const std::array<RunningSide*, 2>& sides);

  // Once in a fixed step. Runs the gears and the engine too.
  void step(RigidBody& body, const DriveOrder& order, PowerPlant& plant, const Condition& condition,
            std::span<const int> burning, double ground_wetness, double seconds);
  double drive_efficiency(const Condition& condition, int side) const;  // 0 … 1
  bool can_drive(const Condition& condition) const;                     // on one side at least
  void halt();

  std::array<double, 2> speed{}, slip{}, roll{};  // of the belts; and of the ground below them
  std::array<TrackContact, 2> contact;
  int contacts = 0;               // wheels that carry load
  std::array<int, 4> surfaces{};  // of them, by Ground::RollingSound
  double knock = 0;               // the hardest of this step, m/s
  Vec3 knock_at{0.0};

  std::vector<ContactRecord>* records = nullptr;  // to be filled while somebody looks

 private:
  // A road wheel, by where its suspension hangs.
  struct Station {
    Vec3 anchor{0.0};
    double radius = 0, rest = 0;  // m
    double spring_scale = 1;
    PartKey wheel, suspension;
    double share = 0;              // of the vehicle's weight
    double rate = 0, damping = 0;  // while it is whole
  };
  struct Footing {  // a place where the ground bears a track
    RayHit hit;
    double load = 0;     // N; 0: it hangs in the air
    double nominal = 0;  // kg that it carries at rest
    double health = 1;   // share of the grip
    ContactRecord record;
    void bear(double spring, double damper, double most);  // N
  };
  struct Drive;  // what both tracks are asked in this step
  struct Hold;   // how a footing holds on to the ground

  Drive engage(const RigidBody& body, const DriveOrder& order, PowerPlant& plant, const Condition& condition,
               std::span<const int> burning, double ground_wetness, double seconds) const;
  Vec2 steered_forces(double force, const Vec2& demand, const Vec2& able) const;

  void refresh_springs(double mass);
  void stand(const RigidBody& body, int side, const Drive& drive, const Condition& condition);
  void carry(const RigidBody& body, int side, int wheel, const Drive& drive, const Condition& condition);
  void carry_edge(const RigidBody& body, const RayHit& hit, double extension, double nominal,
                  const Drive& drive);

  // `share` of the track's push that goes through the footing.
  void press(RigidBody& body, int side, const Drive& drive, Footing& footing, double share);
  Hold hold(int side, const Drive& drive, const Footing& footing, double share, TravelGround kind,
            const Vec2& motion, const Vec3& grade);
  void gather(int side, const Drive& drive, const Footing& footing, TravelGround kind, const Vec3& velocity,
              const Vec2& motion, double grip);
  void note(int side, const Drive& drive, const Footing& footing, TravelGround kind, const Vec2& motion,
            const Hold& held, const Vec3& friction);
  void turn_belt(int side, const Drive& drive);

  void feel_ground(const RigidBody& body, int side);
  std::optional<std::pair<RayHit, double>> bridge(const RigidBody& body, int side, const Vec3& up);
  bool cast(const Vec3& from, const Vec3& to);

  const Report& report_;
  std::array<RunningSide*, 2> sides_;
  std::array<std::vector<Station>, 2> stations_;
  Vec2 held_{0.0};                            // N by which the gears braked each track in the last step
  std::array<std::optional<Vec2>, 2> bumps_;  // x, z on the body: what a span between wheels rolls over
  double clearance_ = 0;                      // m of belt below a wheel
  double travel_ = 0;                         // m
  double spring_ = 1, damper_ = 1, grip_ = 1;
  int wheels_ = 0;
  double springs_for_ = -1;        // kg
  std::vector<Footing> footings_;  // of the side that is being looked at
  std::vector<Vec2> felt_;
  Ray ray_;
  RayHit hit_;
};

}  // namespace tess
