#pragma once

// What the driver chooses for his weapons.

#include <string>
#include <vector>

#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class CombatScreen;

class Firing {
 public:
  explicit Firing(CombatScreen& screen) : screen_(screen) {}

  // ---- Rounds and feeds

  void next_round();
  void choose_round(RoundKind kind);
  bool has_twin() const;  // the chosen gun is a twin autocannon

  // ---- Which gun, and what moves with it

  std::vector<int> guns() const;  // to choose from, in the design's order
  void choose_gun(int gun);
  void next_gun();
  bool has_group() const;  // other guns fire with the chosen one's salvo
  int group() const;       // its number

  std::string link_name() const;

 private:
  Vehicle* ready() const;  // the driven vehicle, unless a hit is being inspected

  CombatScreen& screen_;
};

}  // namespace tess
