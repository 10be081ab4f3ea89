#pragma once

// How a design rests on level ground: the load of every wheel, ground pressure
// and the margin against tipping.

#include <array>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/core/color.hpp"
#include "engine/core/polygon.hpp"
#include "engine/core/value.hpp"

namespace tess::Balance {

inline constexpr double CONTACT_LOAD = 1;  // N from which a wheel touches the ground

// One wheel that may carry load.
struct Station {
  bool road = false;        // of a wheeled chassis
  int index = 0, side = 0;  // axle, or road wheel of its side
  Vec3 anchor{0.0};
  double radius = 0, width = 0;              // m
  double rest = 0, stroke = 0, minimum = 0;  // m of spring length
  double spring_tuning = 1, damping_ratio = 0;
  double rating = 0;         // N of a tyre; 0 on tracks
  std::string_view name;     // of the suspension type
  bool progressive = false;  // hydropneumatic
  bool paired = false;       // beam axle: both ends move together
  bool eligible = true;      // tracks: the suspension is installed
  bool belt = false;         // tracks: a track runs over it
};

struct Slot : Station {
  std::string label;
  double foot = 0;         // height of its lowest point, unloaded
  double load = 0;         // N
  double compression = 0;  // m
  double rate = 0;         // N/m
  double damping = 0;      // N·s/m
  double maximum = 0;      // m
  double limit = 0;        // N it can carry
};

struct Strip {  // the ground under one track
  int side = 0;
  Polygon polygon;
  double area = 0, length = 0, load = 0, kpa = 0;
};

struct Result {
  std::vector<Slot> slots;
  bool valid = false;
  double offset = 0;   // height of the ground under the centre of mass
  Vec2 gradient{0.0};  // of the ground, in x and z
  Vec2 center{0.0};    // x and z of the centre of mass
  Polygon polygon;     // of support
  std::vector<Strip> strips;
  double tire_load = 0;   // N carried without a track
  double load_error = 0;  // share of the weight left over
  bool bottomed = false;  // the hull would touch the ground
};

struct Stability {
  double height = 0;  // m of the centre of mass above the ground
  Vec2 point{0.0};    // where its line of gravity meets it
  bool inside = false;
  double margin = 0;                                // m to the support's edge, negative outside
  std::optional<std::array<double, 4>> directions;  // m to the left, right, front and rear
};

std::vector<Station> geometry(const Dict& design);
Result solve(std::span<const Station> stations, double mass, const Vec3& center);
double floor_height(const Result& balance, const Vec2& at);
Stability stability(const Result& balance, const Vec3& center, const Vec3& gravity);
Color load_color(const Slot& slot, bool solved);
double reference_force(const Slot& slot);  // N

}  // namespace tess::Balance
