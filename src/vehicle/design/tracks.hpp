#pragma once

// The four kinds of track link and the radii that follow from the belt's thickness.

#include <array>
#include <string_view>

#include "engine/core/value.hpp"

namespace tess::Tracks {

struct Profile {
  std::string_view name, file;
  double pitch = 0;  // m
  double mass_scale = 1, grip_scale = 1;
};
inline constexpr auto PROFILES = std::to_array<Profile>({{"传统钢制履带", "steel", 0.148, 1.0, 1.0},
                                                         {"加强防滑履带", "grouser", 0.168, 1.14, 1.08},
                                                         {"橡胶衬垫履带", "rubber", 0.158, 1.1, 1.04},
                                                         {"现代重型履带", "heavy", 0.184, 1.28, 1.07}});

inline constexpr double MIN_SHOE_LENGTH = 0.1, MAX_SHOE_LENGTH = 0.36;  // m
inline constexpr double OUTER_SHOE = 0.62, INNER_WEB = 0.32;            // shares of the belt's thickness
inline constexpr double ASSEMBLY_CLEARANCE = 0.006;                     // m between rim and belt

// How far the pitch line runs outside a wheel's rim, and the tread below it.
constexpr double pitch_radius(double thickness) {
  return thickness * INNER_WEB + ASSEMBLY_CLEARANCE;
}
constexpr double ground_clearance(double thickness) {
  return pitch_radius(thickness) + thickness * OUTER_SHOE;
}
const Profile& profile(const Dict& running);
double mass_kg(double length, double width, double thickness, int style);
double shoe_length(const Dict& running);  // m

}  // namespace tess::Tracks
