#pragma once

// The rangefinder in the gunner's hands: one reading is kept, and the gun is laid for the
// distance that it says. High-arc fire of howitzers is laid here too.

#include <optional>
#include <string>

#include "engine/physics/world.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class CombatScreen;

class Ranging {
 public:
  explicit Ranging(CombatScreen& screen) : screen_(screen) {}

  // ---- For keys and buttons

  void measure();  // what the sight points at, in the next step
  void forget();   // aims without a distance again
  void toggle_automatic();
  void toggle_high_arc();

  bool automatic() const { return automatic_; }  // a laser measures all the time
  bool can_measure() const;                      // the aiming gun has a rangefinder that works
  bool can_measure_by_laser() const;
  bool has_high_arc() const;  // the chosen gun is a howitzer

  // ---- For displays

  struct Sample {
    int readout = 0;      // m, as shown
    double distance = 0;  // m from the muzzle, as the gun is laid
    int accessory = -1;   // the rangefinder that took it
    bool laser = false;
    Vec3 along{0.0};  // that the sight pointed
  };
  const std::optional<Sample>& sample() const { return sample_; }
  bool aim_has_moved() const;                                    // since the reading was taken
  const std::string& arc_status() const { return arc_status_; }  // of high-arc fire; may be empty

  // ---- Once in a fixed step

  // `hit`: what the sight rests on; nothing in smoke or in the open. Answers the point that
  // the gun has to look at; none: the sight's own.
  std::optional<Vec3> lay(int gun, const Vec3& muzzle, const RayHit& hit, double seconds);

 private:
  void check();  // drops a reading whose device is gone
  void take(int gun, const Vec3& muzzle, const RayHit& hit, bool by_hand);
  bool covered(const Optics::Ranger& device, const RayHit& hit);

  CombatScreen& screen_;
  std::optional<Sample> sample_;
  std::string arc_status_;
  bool automatic_ = false, requested_ = false;
  double wait_ = 0;  // s until it can measure again
  Ray ray_;
  RayHit seen_;
};

}  // namespace tess
