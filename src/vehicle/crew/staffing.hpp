#pragma once

// Crew: duties, postures and how well the members do their work.

#include <array>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/kind_table.hpp"
#include "engine/core/value.hpp"
#include "vehicle/crew/anatomy.hpp"

namespace tess {

enum class ModuleKind;

// The order is that of the bits of `duties`. A crew module's kind is its
// primary duty; the bow gunner's is an added duty only.
enum class Duty { DRIVER, COMMANDER, GUNNER, LOADER, RADIO_OPERATOR, HULL_GUNNER };
inline constexpr int DUTIES = count_kinds<Duty>();
using DutyRates = std::array<double, DUTIES>;  // 0 … 1

// What a member can do for one gun.
struct CrewStation {
  double gunner = 0, loader = 0;    // 0 … 1
  std::optional<Duty> operated_by;  // machine guns: the duty that works it
};

struct CrewMember {
  int index = 0;            // of the crew module; also the seat's number
  std::vector<Duty> roles;  // primary first
  DutyRates placement{};    // how well the seat suits each duty
  Vec3 position{0.0};       // vehicle space
  std::string zone;
  int host = 0;
  std::map<int, CrewStation> stations;  // by gun id

  bool has(Duty role) const;
};

}  // namespace tess

namespace tess::Staffing {

inline constexpr PerKind<Duty, std::string_view> ROLES({"driver", "commander", "gunner", "loader",
                                                        "radio_operator", "hull_gunner"});
inline constexpr double REACH = 2.1;  // m, from a seat in the hull to a gun in a turret
inline constexpr auto POSES = std::to_array<std::string_view>({"坐姿", "站姿", "半蹲", "半躺"});

int posture(const Dict& part);
Box local_space(const Dict& part);  // its body's box, seat height included
Anatomy::Body body(const Dict& part, const Transform& frame);
Duty main_role(ModuleKind kind);  // of crew
std::vector<Duty> roles(const Dict& part);

using Health = std::map<int, double>;  // seat → 0 … 100; a missing member is well
DutyRates efficiency(std::span<const CrewMember> roster, const Health& health = {});
struct GunRates {
  double gunner = 0, loader = 0;
};
GunRates weapon_efficiency(std::span<const CrewMember> roster, const Health& health, int gun);
double fit_range(double distance, double ideal, double far);  // 1 … 0.48

}  // namespace tess::Staffing
