#pragma once

// Plain plates that are welded, riveted or bolted onto the structure, in one layer or several.

#include <map>

#include "vehicle/body/moving_contacts.hpp"
#include "vehicle/model/weapon_station.hpp"

namespace tess {

class Plates {
 public:
  // `number`: its place in the design's `armor`, from 1.
  Node3D& add(const ModelParts& parts, const Dict& plate, int number);

  void follow_host(const VehicleBody& body, int host);  // it has turned
  std::vector<Collider*> take_contacts(int host);

 private:
  std::map<int, MovingContacts> contacts_;  // by host
};

}  // namespace tess
