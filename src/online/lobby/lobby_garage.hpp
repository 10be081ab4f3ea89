#pragma once

// The vehicles that a player may bring into a room, and those that he brings.

#include <array>
#include <map>

#include "battle/vehicle_lists.hpp"
#include "online/room/session.hpp"

namespace tess {

class LobbyGarage : public Node {
 public:
  static constexpr int SORTIES = OnlineProtocol::MAX_SORTIES;

  LobbyGarage(const Session& session, Thumbnails* thumbnails);

  Signal<int> picture_changed;  // of which vehicle

  const std::vector<ListedVehicle>& vehicles() const { return vehicles_; }
  const ListedVehicle* chosen(int sortie) const;  // null: none
  void choose(int sortie, int id) { chosen_[sortie] = id; }
  Session::Vehicles choice() const;

  Shared<PreparedVehicle> check(const ListedVehicle& vehicle) { return formation_.prepare(vehicle.entry); }
  const std::string& hash(const ListedVehicle& vehicle);  // its identity online; empty when it is too large
  void want_picture(const ListedVehicle& vehicle);        // told when it is there

 private:
  void choose_line_up();
  void choose_again(const Session& session, const VehicleChoices& published);
  int find(const Session& session, const VehicleChoice& published);
  void take_picture(int id, const TextureRef& picture);

  Formation formation_;
  std::vector<ListedVehicle> vehicles_;
  std::array<int, SORTIES> chosen_{};  // ids; 0: none
  std::map<int, std::string> hashes_;  // by id
  Handle<Thumbnails> thumbnails_;
};

}  // namespace tess
