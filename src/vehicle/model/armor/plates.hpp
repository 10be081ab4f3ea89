#pragma once

// Plain plates that are welded, riveted or bolted onto the structure, in one layer or several.

#include <map>

#include "vehicle/body/moving_contacts.hpp"
#include "vehicle/model/common/model_parts.hpp"

namespace tess {

class Plates {
 public:
  // `number`: its place in the design's `armor`, from 1.
  Node3D& add(const ModelParts& parts, const Dict& plate, int number);

  // Colours them by their steel between the thinnest and the thickest, in mm; or no longer.
  void show_thickness(const std::optional<Vec2>& limits);

  void follow_host(const VehicleBody& body, int host);  // it has turned
  std::vector<Collider*> take_contacts(int host);

 private:
  std::map<int, MovingContacts> contacts_;  // by host
  struct Slab {
    Handle<MeshNode> node;
    double mm = 0;
  };
  std::vector<Slab> slabs_;
};

}  // namespace tess
