#pragma once

// The card at the upper left: speed, gear, fuel and the chosen gun; engine and supply
// when they are unfolded.

#include "ui/kit/widgets.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class Instruments : public Panel {
 public:
  Instruments(const std::string& title, const Color& surface);

  void show(const Vehicle& vehicle, const std::string& arc_status);

  Row& header() const { return *header_; }  // its title bar

  Signal<> unfolded;  // it wants to be shown anew

 private:
  Row* header_ = nullptr;
  void add_fuel(Node& card);

  Label *speed_ = nullptr, *gear_ = nullptr, *liters_ = nullptr, *weapon_ = nullptr;
  ProgressBar* fuel_ = nullptr;
  Control* details_ = nullptr;
  Label *supply_ = nullptr, *drive_ = nullptr;
};

}  // namespace tess
