#pragma once

// How well a vehicle's parts and people are: the one place that knows. Everything
// else that runs on board asks here how much it can still do.

#include <map>
#include <span>

#include "vehicle/body/part_key.hpp"
#include "vehicle/crew/staffing.hpp"

namespace tess {

class Condition {
 public:
  static constexpr double PART_FAILS = 0.05, CREW_FAILS = 0.2;  // at this health or less a part does nothing
  static constexpr double UNMANNED = 0.05;                      // a duty done this badly is not done

  // Every member of the roster is well. Other modules and parts are whole until something is set.
  void setup(std::span<const CrewMember> roster);

  double health(const PartKey& key) const;      // 0 … 1, of a crew seat too
  double efficiency(const PartKey& key) const;  // the health, or 0 for what has failed
  double module_efficiency(int module) const;   // 0 for −1
  void set_health(const PartKey& key, double health);

  bool is_seat(int module) const { return crew.contains(module); }
  bool able(int seat) const;  // conscious: above 20 health

  Staffing::Health crew;            // seat → 0 … 100
  std::map<int, double> stun;       // seat → seconds left
  std::map<PartKey, double> parts;  // 0 … 1, only of what was ever damaged

  DutyRates rates{};  // how well each duty is done now
};

}  // namespace tess
