/*
 * Reads a crew module's posture, body and duties from its part data, and rates how well a roster
 * does its work. efficiency() rates the duties of the whole vehicle, weapon_efficiency() those at
 * one gun. Both weigh the seat by capacity(), which falls with wounds and with the number of
 * roles. The best member counts; efforts aren't added up.
 */
#include "vehicle/crew/staffing.hpp"

#include <algorithm>

#include "vehicle/design/module_kind.hpp"

namespace tess {

bool CrewMember::has(Duty role) const {
  return std::ranges::find(roles, role) != roles.end();
}

}  // namespace tess

namespace tess::Staffing {

// ---- Members

int posture(const Dict& part) {
  const ModuleKind kind = module_kind(part);
  const bool crouches = kind == ModuleKind::LOADER || kind == ModuleKind::COMMANDER;
  return int(part["pose"].whole(crouches ? 2 : 0, 0, POSES.size() - 1));
}

Box local_space(const Dict& part) {
  const Vec3 raised = UP * part.real("seat_height");
  const Box& body = Anatomy::neutral(posture(part)).bounds;
  return {body.low + raised, body.high + raised};
}

Anatomy::Body body(const Dict& part, const Transform& frame) {
  return Anatomy::body(posture(part), frame * at(UP * part.real("seat_height")));
}

// Both are in the same order.
Duty main_role(ModuleKind kind) {
  // Crew kinds must also follow each other without a gap from DRIVER on.
  return Duty(int(kind) - int(ModuleKind::DRIVER));
}

std::vector<Duty> roles(const Dict& part) {
  const ModuleKind kind = module_kind(part);
  if (!is_crew(kind)) return {};
  // The primary duty must stay first, since capacity() takes roles[0] for it. A gunner with
  // `duties` 12 (bits 2 and 3) gets GUNNER, LOADER; the repeated bit is skipped.
  std::vector<Duty> all{main_role(kind)};
  const std::int64_t added = part.whole("duties");
  for (int bit = 0; bit < DUTIES; ++bit) {
    const Duty role = Duty(bit);
    if (added >> bit & 1 && role != all[0]) all.push_back(role);
  }
  return all;
}

// ---- Their work

namespace {

// What a member can still give to one of his roles.
double capacity(const CrewMember& member, Duty role, const Health& health) {
  constexpr double DISABLED = 0.2, ADDED_DUTY = 0.76, EXTRA_ROLE = 0.22;
  const auto own = health.find(member.index);
  const double stamina = own == health.end() ? 1 : own->second / 100;
  // has() also makes sure that roles[0] below exists.
  if (stamina <= DISABLED || !member.has(role)) return 0;
  const double skill = role == member.roles[0] ? 1 : ADDED_DUTY;
  // At health 50, an added duty of a member with two roles gives 0.76 * 0.74 / 1.22, about 0.46.
  return skill * (0.48 + 0.52 * stamina) / (1 + EXTRA_ROLE * double(member.roles.size() - 1));
}

}  // namespace

DutyRates efficiency(std::span<const CrewMember> roster, const Health& health) {
  DutyRates rates{};
  for (const CrewMember& member : roster) {
    for (const Duty role : member.roles) {
      const auto duty = std::size_t(role);
      rates[duty] = std::max(rates[duty], member.placement[duty] * capacity(member, role, health));
    }
  }
  return rates;
}

GunRates weapon_efficiency(std::span<const CrewMember> roster, const Health& health, int gun) {
  GunRates best;
  for (const CrewMember& member : roster) {
    const auto found = member.stations.find(gun);
    if (found == member.stations.end()) continue;
    const CrewStation& station = found->second;
    // A gun with its own duty asks that one for both aiming and loading; other guns ask for a
    // gunner and a loader.
    const double gunner = capacity(member, station.operated_by.value_or(Duty::GUNNER), health);
    const double loader = capacity(member, station.operated_by.value_or(Duty::LOADER), health);
    best.gunner = std::max(best.gunner, station.gunner * gunner);
    best.loader = std::max(best.loader, station.loader * loader);
  }
  return best;
}

double fit_range(double distance, double ideal, double far) {
  // Full up to `ideal`, 0.74 halfway, and 0.48 from `far` on.
  return 1 - 0.52 * smoothstep(ideal, far, distance);
}

}  // namespace tess::Staffing
