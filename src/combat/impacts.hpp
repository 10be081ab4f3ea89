#pragma once

// What happens when a round arrives: sound, sparks and dust, a jolt, what the crew says,
// what the player reads, and the word that his own shot has hit.

#include <deque>
#include <set>

#include "ballistics/projectile.hpp"
#include "effects/impact_marks.hpp"

namespace tess {

class CombatScreen;

class Impacts {
 public:
  explicit Impacts(CombatScreen& screen) : screen_(screen) {}

  void watch(Projectile& shell);  // tells the player how it ended
  void present(const ImpactEvent& event);
  void flush_art();  // first thing in every frame
  void clear();      // before the screen goes
  void kick(const Vec3& point, double strength, double reach, double seconds);

  // The last vehicle that was hit, for those who want to look into it.
  struct Hit {
    Handle<Vehicle> target;
    std::optional<CombatResult> result;  // places in the target's space
  };
  Hit latest;
  int shots_hit = 0;

  // Where the driver's last shell struck.
  struct Marker {
    Vec3 point{0.0};
    double distance = 0, left = 0;  // m from the vehicle; s that it still shows
  };
  bool show_marker = false;
  Marker marker;
  void toggle_marker() {
    show_marker = !show_marker;
    marker.left = 0;
  }

  Signal<const Hit&> hit_recorded;

 private:
  struct Art {
    ImpactEvent event;
    std::optional<Impact> report;  // of a vehicle
  };
  void queue_art(const ImpactEvent& event);
  void show(const Art& art);
  void vehicle_hit(const ImpactEvent& event);
  void scenery_hit(const ImpactEvent& event);
  void target_hit(const ImpactEvent& event);
  bool by_driver(const ImpactEvent& event) const;

  CombatScreen& screen_;
  std::deque<Art> near_, far_;
  std::set<int> counted_;  // vehicles by combat id
};

}  // namespace tess
