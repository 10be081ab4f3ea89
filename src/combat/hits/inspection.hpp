#pragma once

// Looks into the vehicle that was hit last: opened, with the round's way drawn in it.

#include <optional>

#include "combat/sight/gun_sight.hpp"
#include "vehicle/damage/combat_result.hpp"

namespace tess {

class CombatScreen;
class DamageView;

// Where the camera stood, to come back to it.
struct CameraPlace {
  double heading = 0, pitch = 0, distance = 0;
  bool free = false;
  std::optional<GunSight::Setting> sight;

  static CameraPlace of(const CombatScreen& screen);
  void restore(CombatScreen& screen) const;
};

class HitInspection {
 public:
  explicit HitInspection(CombatScreen& screen) : screen_(screen) {}

  void toggle();
  void close();
  void toggle_cutaway();  // of the driven vehicle, while he drives on
  void show_latest();     // the vehicle that he looks into was hit again

  bool possible() const;       // something was hit, and still stands there
  Vehicle* vehicle() const;    // that is looked into; null: none
  std::string report() const;  // in words
  bool details = false;        // all of them
  void refresh();              // the parts' boxes, as they are now

  Signal<> changed;  // opened or closed

 private:
  void open();

  CombatScreen& screen_;
  Handle<Vehicle> vehicle_;
  Handle<DamageView> view_;
  std::optional<CombatResult> hit_;
  CameraPlace camera_;
  bool was_open_ = false;  // the vehicle's inside
};

}  // namespace tess
