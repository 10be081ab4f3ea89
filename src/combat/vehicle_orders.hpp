#pragma once

// What a driver's orders do to his vehicle, wherever that is driven: on his own machine, or
// on the host's when he is a guest in an online battle. One more is a row in the source.

#include "vehicle/simulation/vehicle.hpp"

namespace tess::VehicleOrders {

struct Answer {
  std::string text = {};        // for the driver to read
  bool refused = false;         // he hears that, too
  std::string_view voice = {};  // what his crew speaks of
};
// Nothing happens when the vehicle has no such thing, or the value is none of the word's.
Answer obey(Vehicle& vehicle, std::string_view word, const Value& value = {});

struct RoofOrder {  // to one cover, or to a cupola
  int hatch = 0, cover = 0;
  bool open = false;
  double turn = 0;   // °; not 0: the cupola turns by that
  std::string text;  // as a line of a menu, and when it is carried out

  Value value() const;  // of the order "roof"
};
std::vector<RoofOrder> roof_orders(const Vehicle& vehicle);  // all that are possible now

}  // namespace tess::VehicleOrders
