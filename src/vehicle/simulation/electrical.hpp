#pragma once

// The battery packs. Their charge is counted in seconds for which powered devices run
// on it while the engine stands still.

#include <set>
#include <vector>

namespace tess {

class Electrical {
 public:
  static const double SECONDS_PER_PACK;        // as the battery's row in part_kind.cpp has it
  static constexpr double CHARGE_RATE = 0.25;  // seconds gained a second

  struct Pack {
    int module = 0;
    double charge = 0;  // s; below 0 once it has failed
  };

  void install(int module);                    // a new, full pack
  void set_health(int module, double health);  // 0 … 1
  void step(bool generator, double seconds);

  std::vector<Pack> charges;  // in the order of installation; the first is emptied first
  std::set<int> damaged;      // modules of packs that are not quite whole
  double reserve = 0;         // s in all working packs
  int working = 0;            // packs
  bool has_devices = false;   // something on board draws from them
};

}  // namespace tess
