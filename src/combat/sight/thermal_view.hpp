#pragma once

// Lets vehicles glow by their heat while somebody looks through a thermal sight: a film over
// their armour that the sight's picture turns into brightness.

#include <map>
#include <vector>

#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class ThermalView {
 public:
  void update(const std::vector<Handle<Vehicle>>& vehicles, const Vehicle* observer);
  void clear();  // all films come off

 private:
  struct Film {
    Handle<MeshNode> mesh;
    MaterialRef heat, before;  // what the mesh wore there
    bool hull = false;
  };
  struct Entry {
    Handle<Vehicle> vehicle;
    std::vector<Film> films;
  };
  static Entry cover(Vehicle& vehicle);
  static void warm(const Entry& entry);
  static void uncover(const Entry& entry);

  std::vector<Entry> entries_;
};

}  // namespace tess
