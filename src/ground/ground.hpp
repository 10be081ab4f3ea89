#pragma once

// What wheels and tracks run on, and how well they grip there.
//
//   auto kind = Ground::classify(*hit.body, hit.point, hit.normal);
//   auto grip = Ground::grip_limits(kind, wetness, tyre_grip, true);
//
// Maps say what their bodies are made of by surface_marks(), see surfaces.hpp.
// Nothing here allocates: it is asked for every wheel in every step.

#include "ground/surfaces.hpp"

namespace tess {

// The numbers are places in the tables of tyres too.
enum class TravelGround : std::uint8_t {
  GRASS,
  SOIL,
  WET_MUD,
  SAND,
  GRAVEL,
  ASPHALT,
  COBBLES,
  CONCRETE,
  PUDDLE
};

namespace Ground {

enum class RollingSound : std::uint8_t { TURF, MUD, GRAVEL, CONCRETE };

struct Profile {
  std::string_view name;
  Color mark, dust, chip;  // prints, thrown dust, thrown bits
  double alpha = 0;        // of fresh prints
  double puff = 0;         // how much dust
  double bits = 0;         // how many bits
  double dirt = 0;         // how fast running gear gets dirty; below CLEANING it is washed
  double grip = 0;         // of tracks on dry ground; tyres bring their own
  RollingSound sound{};
  double wet_tire = 0, wet_track = 0;  // what is left of the grip when it is soaked
};
const Profile& profile(TravelGround kind);

inline constexpr double CLEANING = 0.064;

TravelGround classify(const Body& body, const Vec3& point, const Vec3& normal);

// How much holds a patch that stands, and one that slides: as friction coefficients.
struct GripLimits {
  double still = 0, sliding = 0;
};
// `dry`: the coefficient on dry ground. `wetness`: 0 dry … 1 soaked by rain.
GripLimits grip_limits(TravelGround kind, double wetness, double dry, bool tire);

double moisture(TravelGround kind, double wetness);  // that running gear picks up, 0 … 1

}  // namespace Ground
}  // namespace tess
