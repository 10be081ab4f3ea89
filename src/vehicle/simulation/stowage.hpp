#pragma once

// The rounds on board: which module holds them, which gun may take them, and what the
// vehicle weighs without those that are gone.

#include <map>
#include <span>
#include <vector>

#include "vehicle/compiler/blueprint.hpp"

namespace tess {

// What has left the vehicle since it was set up, or moved inside it. Points in vehicle space.
struct SpentMass {
  double mass = 0;   // kg
  Vec3 moment{0.0};  // kg·m

  void lose(double kg, const Vec3& at) {
    mass += kg;
    moment += at * kg;
  }
  void shift(double kg, const Vec3& from, const Vec3& to) { moment += (from - to) * kg; }
};

class Stowage {
 public:
  Stowage(const DesignContext& context, const Report& report, SpentMass& spent);

  std::map<int, Magazine> magazines;           // by module
  std::span<const int> stores(int gun) const;  // modules that feed it, in the order they are asked
  int gun_of(int module) const;                // 0 for none

  Vec3 place(int module, const Vec3& at) const;  // vehicle space
  double round_mass(int module, RoundKind kind) const;
  // Takes a round out of its module and off the vehicle.
  RoundKind remove(int module, int entry);

 private:
  struct Store {
    int gun = 0;
    double caliber = 75;
    Transform pose;
  };
  std::map<int, Store> known_;
  std::map<int, std::vector<int>> by_gun_;
  SpentMass& spent_;
};

}  // namespace tess
