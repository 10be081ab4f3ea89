#pragma once

// How a tracked vehicle drives over the ground: engine, gears and brakes, grip, and the speed of
// both belts. Forces in newtons, speeds in m/s, side 0 is the left one.

#include <array>
#include <vector>

#include "vehicle/simulation/power_plant.hpp"
#include "vehicle/simulation/track_ground.hpp"

namespace tess {

class TrackDrive {
 public:
  TrackDrive(const Dict& design, const Report& report, const std::array<RunningSide*, 2>& sides);

  // Once in a fixed step. Runs the gears and the engine too.
  void step(RigidBody& body, const DriveOrder& order, PowerPlant& plant, const Condition& condition,
            std::span<const int> burning, double ground_wetness, double seconds);
  // Instead of it for a copy that follows its original, once it has moved and its belts' speed is told.
  void follow(const RigidBody& body, const Condition& condition, double ground_wetness, double seconds,
              Seen seen);
  double drive_efficiency(const Condition& condition, int side) const;  // 0 … 1
  bool can_drive(const Condition& condition) const;                     // on one side at least
  void halt();

  TrackGround ground;
  std::array<double, 2> speed{};  // of the belts

  std::vector<ContactRecord>* records = nullptr;  // to be filled while somebody looks

 private:
  struct Drive;  // what both tracks are asked in this step
  struct Hold;   // how a footing holds on to the ground

  Drive engage(const RigidBody& body, const DriveOrder& order, PowerPlant& plant, const Condition& condition,
               std::span<const int> burning, double ground_wetness, double seconds) const;
  Vec2 steered_forces(double force, const Vec2& demand, const Vec2& able) const;

  // `share` of the track's push that goes through the footing. Answers how much the ground can take, N.
  double press(RigidBody& body, int side, const Drive& drive, const TrackGround::Footing& footing,
               double share);
  Hold hold(int side, const Drive& drive, const TrackGround::Footing& footing, double share);
  void turn_belt(int side, const Drive& drive, double traction_cap);
  void note(int side, const Drive& drive, const TrackGround::Footing& footing, const Hold& held);

  const Report& report_;
  std::array<double, 2> sprockets_{};  // radius, m
  Vec2 held_{0.0};                     // N by which the gears braked each track in the last step
  double grip_ = 1;
};

}  // namespace tess
