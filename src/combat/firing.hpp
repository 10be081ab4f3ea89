#pragma once

// The driver's orders to his weapons. The vehicle decides whether a shot leaves; refusals
// are told to the player.

#include <string>
#include <vector>

#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class CombatScreen;

class Firing {
 public:
  explicit Firing(CombatScreen& screen) : screen_(screen) {}

  // ---- Triggers. Driving repeats them while they are held.

  void fire();
  void fire_machine_gun();
  void fire_group();

  // ---- Rounds and feeds

  void next_round();
  bool choose_round(RoundKind kind);
  bool has_twin() const;  // the chosen gun is a twin autocannon
  void next_twin_mode();
  void refill();

  // ---- Which gun, and what moves with it

  std::vector<int> guns() const;  // to choose from, in the design's order
  void choose_gun(int gun);
  void next_gun();
  bool has_group() const;  // other guns fire with the chosen one's salvo
  int group() const;       // its number

  void choose_link(int mode);  // the choice of Gunnery::link
  void apply_link(int mode);   // here, whoever has decided it
  std::string link_name() const;

 private:
  Vehicle* ready() const;  // the driven vehicle, unless a hit is being inspected
  void refuse(const std::string& fault) const;

  CombatScreen& screen_;
};

}  // namespace tess
