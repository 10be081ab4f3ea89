#pragma once

// The one authority on visual detail:
//
//   if (Graphics::level(Graphics::EFFECTS) <= Graphics::LOW) return;
//
// Whoever builds something to look at asks for its level then; a change shows in
// what is built afterwards.

#include <string>
#include <vector>

#include "engine/core/kind_table.hpp"
#include "engine/core/value.hpp"
#include "settings/graphics_options.hpp"

namespace tess {
class Camera;
class SceneView;
class SunNode;
}  // namespace tess

namespace tess::Graphics {

// Levels 0 to 3 read as the first four tiers; the fourth level of long options is "超高".
enum Tier { ULTRA_LOW, LOW, MEDIUM, HIGH, CUSTOM, ULTRA_HIGH };
inline constexpr int TIER_COUNT = count_kinds<Tier>();

extern const PerKind<Tier, const char*> NAMES, DESCRIPTIONS;
inline constexpr Tier PRESET_ORDER[] = {ULTRA_LOW, LOW, MEDIUM, HIGH, ULTRA_HIGH};
inline constexpr Tier MENU_ORDER[] = {ULTRA_LOW, LOW, MEDIUM, HIGH, ULTRA_HIGH, CUSTOM};

// The player's own level of each option; −1 where there is none.
struct Profile {
  std::array<int, OPTION_COUNT> levels;

  Profile() { levels.fill(-1); }
  bool empty() const { return *this == Profile(); }
  bool operator==(const Profile&) const = default;
  Dict record() const;  // key → level, for the settings file
};

// ---- What the player chose. Preferences load and save it.

inline Tier tier = MEDIUM;
inline Profile custom;          // counts while the tier is CUSTOM, and is kept otherwise
inline bool safe_mode = false;  // a start without risks: everything at its lowest

struct Choice {
  Tier tier;
  Profile custom;  // empty unless it counts
  bool operator==(const Choice&) const = default;
};
Choice current();  // to see whether anything visible has changed

// ---- Levels

int level(Option option);  // now in force
int preset(Option option, Tier tier);
int most(Option option);  // its highest level
std::vector<std::string> tier_names(std::span<const Tier> order);

// A whole profile from what a file held. Levels beyond the range are cut to it, what
// is missing or no whole number is taken from the base tier.
Profile profile_from(const Value& stored, Tier base = MEDIUM);

int particle_count(double count);  // never below 1

// ---- The renderer is the same one everywhere, with one of three sets of features:
// "desktop" has all; "mobile" smooths edges on the finished picture instead of sampling
// them; "compatibility" also asks little of the driver for its shadows: one small map of
// 16 bits. "--renderer=mobile" tries one out.

inline constexpr const char* DRIVER = "OpenGL";
// As the player chose it for this start: the device's own, mobile, compatibility.
inline int preferred_renderer = 0;
std::string renderer();
bool smooths_picture();  // instead of sampling edges; also where there is no graphics card
std::vector<std::string> antialiasing_names();  // of the levels of MSAA

// ---- What acts on drawing itself

void apply(SceneView& view);  // at once: scale, edges, mesh detail and shadow maps
void apply_antialiasing(SceneView& view, int level);
void light_shadows(SunNode& sun, double maximum);  // `maximum`: how far they are wanted, m

// The distance at which a 62° lens would show the point as large; 0 without a camera.
double projected_distance(const Camera* camera, const Vec3& point);

}  // namespace tess::Graphics
