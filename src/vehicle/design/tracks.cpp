/*
 * Looks up a running gear's link profile and derives belt mass and shoe length from the profile
 * table.
 */
#include "vehicle/design/tracks.hpp"

namespace tess::Tracks {

const Profile& profile(const Dict& running) {
  return PROFILES[running["track_style"].whole(0, 0, PROFILES.size() - 1)];
}

// `style` must be a row of PROFILES. A belt of 10 × 0.5 × 0.05 m in style 1 gives 1095 × 1.14 =
// 1248.3 kg.
double mass_kg(double length, double width, double thickness, int style) {
  constexpr double DENSITY = 4380;  // kg/m³ of a belt, gaps included
  return length * width * thickness * DENSITY * PROFILES[style].mass_scale;
}

double shoe_length(const Dict& running) {
  const double chosen = running.real("shoe_length");
  return chosen > 0 ? chosen : profile(running).pitch;
}

}  // namespace tess::Tracks
