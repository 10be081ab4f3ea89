#pragma once

// A player looks for the vehicle of one of his sorties, by name.

#include <deque>

#include "online/lobby/lobby_dialog.hpp"
#include "online/lobby/lobby_garage.hpp"

namespace tess {

class VehicleSearch : public LobbyDialog {
 public:
  VehicleSearch(LobbyGarage& garage, int sortie) : garage_(garage), sortie_(sortie) {}

  Signal<int> chosen;  // its id

 private:
  void ready() override;
  void frame(double) override { check_next(); }
  void list(const std::string& sought);
  void add_vehicle(const ListedVehicle& vehicle);
  void check_next();
  void show_picture(int id);

  LobbyGarage& garage_;
  const int sortie_;
  Scroll* scroll_ = nullptr;
  Column* rows_ = nullptr;
  // To see whether a vehicle may fight takes a moment, so a long list fills itself bit by bit.
  struct Unchecked {
    const ListedVehicle& vehicle;
    Label& about;
    Button& choose;
  };
  std::deque<Unchecked> unchecked_;
  std::map<int, PictureBox*> pictures_;  // of those in the list that have none yet, by id
};

}  // namespace tess
