#pragma once

#include <utility>
#include <vector>

#include "vehicle/model/vehicle_model.hpp"

namespace tess {

// Sights and tiles hang on a gun to nod with it, but stand where the design has them. While one
// lives, those below a node stay where they are, wherever that is moved.
class GunRiders {
 public:
  GunRiders(const VehicleModel& model, const Node3D& mount) {
    for (const auto* nodes : {&model.accessories.nodes, &model.add_on.nodes}) {
      for (const Handle<Node3D>& rider : *nodes)
        if (rider && rider->is_below(mount)) riders_.emplace_back(rider, rider->world());
    }
  }
  ~GunRiders() {
    for (const auto& [rider, stood] : riders_) rider->set_world(stood);
  }
  GunRiders(const GunRiders&) = delete;
  GunRiders& operator=(const GunRiders&) = delete;

 private:
  std::vector<std::pair<Handle<Node3D>, Transform>> riders_;
};

}  // namespace tess
