#pragma once

// What happens when a weapon fires: flame, smoke, sound, the jolt, the empty case, and
// the shell that flies off.

#include "ballistics/projectile.hpp"
#include "vehicle/model/guns/weapon_lane.hpp"

namespace tess {

class CombatScreen;

class Gunfire {
 public:
  explicit Gunfire(CombatScreen& screen) : screen_(screen) {}

  // `authoritative`: the shot is decided here and a shell flies. Otherwise it is only seen
  // and heard.
  void launch(const Shot& shot, Vehicle& source, bool authoritative = true);
  // `laboratory`: an experiment that nobody fired.
  Projectile& spawn_shell(const Shot& shot, const ShotRecord& record, bool laboratory = false);

  int next_shot_id = 1;  // the serial that the coming shot will get

 private:
  struct Barrel;
  Barrel barrel_of(const Shot& shot, Vehicle& source) const;
  bool blocked_by_own_tile(const Shot& shot, const ShotRecord& record, const Vec3& muzzle, Vehicle& source);
  void show(const Shot& shot, const Barrel& barrel, Vehicle& source);
  void play(const Shot& shot, const Barrel& barrel, const Vehicle& source);
  void eject_casing(const Vehicle& source, const Lane& lane, double caliber, int sequence);

  CombatScreen& screen_;
  MeshRef casing_;
};

}  // namespace tess
