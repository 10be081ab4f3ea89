#pragma once

// Guns: patterns, performance, the rounds they fire and what those do to armour.

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/kind_table.hpp"
#include "engine/core/value.hpp"
#include "vehicle/design/weapon_kind.hpp"

namespace tess {

struct Round;
enum class RoundKind;

enum class GunFamily { RIFLED, SMOOTHBORE, HOWITZER };

// What a gun can do by itself.
struct GunProfile {
  WeaponKind kind = WeaponKind::MAIN_GUN;
  double mass = 0;                       // kg
  double caliber = 0;                    // mm
  double speed = 0;                      // m/s, for a plain armour-piercing round
  double pierce = 0;                     // mm, likewise
  double impulse = 0;                    // N·s
  double stroke = 0;                     // m of recoil
  double reload = 0;                     // s; of an automatic weapon, to change its feed
  double depression = 0, elevation = 0;  // °, depression negative

  // Main guns
  GunFamily family = GunFamily::RIFLED;
  double handling = 1;
  std::vector<RoundKind> allowed_ammo;

  // Autocannons and machine guns
  double interval = 0;  // s between shots
  double cooling = 0;   // heat lost a second; 1 is overheated
  double heat_per_shot = 0;
  double spread = 0;  // machine guns: radius of the scatter at unit distance
};

}  // namespace tess

namespace tess::Arms {

struct ImpactTraits;
enum class TerminalFamily;

// ---- Patterns of main guns

inline constexpr double MAIN_GUN_MAX_MM = 225, MAIN_GUN_BASE_SPEED = 160;
inline constexpr PerKind<GunFamily, std::string_view> FAMILIES({"rifled", "smoothbore", "howitzer"});
inline constexpr PerKind<GunFamily, std::string_view> FAMILY_NAMES({"线膛炮", "滑膛炮", "榴弹炮"});
inline constexpr auto BREECHES = std::to_array<std::string_view>({"垂直滑块", "横向滑块", "旋转炮闩"});
inline constexpr auto RECUPERATORS =
    std::to_array<std::string_view>({"单筒后坐机", "双筒后坐机", "紧凑摇架"});

struct RecoilTiming {
  double recovery = 1;      // factor
  double kick_hold = 0;     // s
  double return_curve = 1;  // exponent
};
struct Pattern {
  std::string_view name;
  std::array<double, 3> steps{};  // radius factors of root, tube and muzzle
  int breech = 0, recoil = 0;     // usual variants
  double mass = 1, speed = 1, impulse = 1, stroke = 1, handling = 1;
  RecoilTiming timing;
};
extern const std::array<Pattern, 5> PATTERNS;  // of rifled guns
const Pattern& pattern(const Dict& gun);

Dict gun_defaults();  // `profile`, `shape`, `wall`
GunFamily family(const Dict& gun);
void set_template(Dict gun, GunFamily family);
double howitzer_stand(const Dict& gun);  // m above the deck; 0 without a stand
RecoilTiming timing(const Dict& gun);

enum class Mechanism { BREECH, RECOIL_UNIT };
double mechanism_scale(const Dict& gun);               // 1 for 75 mm
int mechanism(const Dict& gun, Mechanism part);        // its variant 0 … 2; the gun's own choice wins
Vec3 mechanism_size(const Dict& gun, Mechanism part);  // m

std::array<double, 3> tube_radii(const Dict& gun);  // m: root, tube, muzzle
double barrel_length(const Dict& gun);              // m
double round_bulk(const Dict& gun);
GunProfile gun_profile(const Dict& gun);

struct CyclePose {
  double travel = 0;  // m the barrel stands back
  double breech = 0;  // 0 closed … 1 open
};
struct Cycle {  // of a weapon profile
  double kick_hold = 0, recovery = 0, return_curve = 1, stroke = 0;
};
CyclePose cycle_pose(const Cycle& cycle, double elapsed, double reload);

// ---- Rounds

extern const std::span<const RoundKind> MAIN_GUN_TYPES, LEGACY_TYPES;
extern const std::span<const RoundKind> STORAGE_TYPES;  // those of racks: autocannons' too
inline constexpr std::string_view MIX = "MIX";          // the `round_type` of a mixed load

std::string_view key(RoundKind kind);                        // its text in designs and messages
std::optional<RoundKind> round_kind(std::string_view text);  // none for "MIX" and unknown texts
std::optional<RoundKind> round_kind(int number);             // of a message
std::string_view ammo_name(RoundKind kind);
std::string_view ammo_name(std::string_view text);  // "MIX" too; an unknown text itself

std::vector<RoundKind> ammo_types(const Dict& gun);  // what it may load; an empty record means no gun
Round round_profile(const GunProfile& profile, RoundKind kind, bool high_arc = false);

const ImpactTraits& impact_traits(RoundKind kind);

// ---- Rounds against armour. Millimetres of rolled steel.

TerminalFamily terminal_family(RoundKind kind);
bool kinetic(RoundKind kind);

struct ArmorLayer {
  double thickness = 0;  // mm, worn
  int material = 0, joint = 0;
  bool edge = false;              // struck at the seam
  std::optional<double> path_mm;  // layered armour: the way through it, instead of the plate law
  Vec3 rating{0.0};               // with path_mm: per mm against kinetic, HEAT, other chemical rounds
};
struct StepResult {
  bool penetrated = false, ricochet = false;
  double effective = 0;  // mm that the layer offers
  double remaining = 0;  // mm left behind it
};
struct ImpactResult : StepResult {
  double damage = 0;
  double penetration = 0;  // mm at the start
  bool pass_through = false;
};

double impact_budget(const Round& round, double speed);
// `roll` is a uniform draw from [0, 1).
StepResult armor_step(const Round& round, const ArmorLayer& layer, double cosine, double available,
                      double roll);
// `carry`: the share of its penetration that the round still has.
ImpactResult impact(const Round& round, double plate_mm, double cosine, double speed, double roll,
                    double carry = 1);
// s, without gravity: an estimate for displays. The game's gunners need the whole arc, see ballistics.hpp.
double travel_time(double distance, double speed, double drag);

}  // namespace tess::Arms
