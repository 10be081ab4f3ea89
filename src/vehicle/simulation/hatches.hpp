#pragma once

// Hatch covers and cupolas, and whether they can be moved. Orders answer why not; an empty
// text means done.

#include <string>

#include "vehicle/simulation/gunnery.hpp"

namespace tess {

class RoofFittings;

class Hatches {
 public:
  struct Parts {
    const Gunnery::Carrier& carrier;
    RoofFittings& roof;
    const VehicleBody& frames;
    const Condition& condition;
  };
  explicit Hatches(const Parts& parts) : parts_(parts) {}

  std::string command(int hatch, int cover, bool open);
  std::string turn_cupola(int hatch, double degrees);
  std::string toggle_all();  // opens all, or closes them when one is open; tells the player what it did

  struct Summary {
    int covers = 0, working = 0, open = 0;  // the open ones among the working
  };
  Summary summary() const;
  double opening(int hatch) const;  // 0 … 1 of the cover that its machine gunner stands in

 private:
  bool thrown(int host) const;
  bool works(int hatch, int cover) const;

  Parts parts_;
};

}  // namespace tess
